#pragma once

#include "solver/api/DPKExtShapeConstraint.h"

// A point lies on an ellipse or on a curve of the application.
class DPKExtIncidencePointShape final : public DPKExtShapeConstraint {
public:
    using DPKExtShapeConstraint::DPKExtShapeConstraint;

private:
    bool build() override;
    void findContact(bool isInPlace) override;
    bool holds(double linearTolerance, double angularTolerance) const override;
};
