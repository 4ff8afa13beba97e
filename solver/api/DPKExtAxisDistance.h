#pragma once

#include "solver/api/DPKExtValueConstraint.h"
#include "solver/core/DPKIntPointLineDistance.h"

// How far the second point lies to the right of the first (horizontal distance) or above it (vertical distance).
// Negative values are the other way.
class DPKExtAxisDistance final : public DPKExtValueConstraint {
public:
    using DPKExtValueConstraint::DPKExtValueConstraint;

    int Translate() override;
    int InitFromGeometry() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;

private:
    int ApplyValue(double value) override;

    DPKInPlace<DPKIntVariable> coordinates_[2];
    DPKInPlace<DPKIntPointLineDistance> places_[2];
    DPKInPlace<DPKIntEngConstraint> equation_;
};
