#pragma once

#include "solver/api/DPKExtValueConstraint.h"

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

    DPKIntVariable* valueVariable_ = nullptr;
    DPKIntConstraint* places_[2] = {}; // the coordinates of the points
};
