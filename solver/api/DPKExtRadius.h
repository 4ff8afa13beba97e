#pragma once

#include "solver/api/DPKExtValueConstraint.h"

// Gives a circle's radius, or the major or minor radius of an ellipse, a value.
class DPKExtRadius final : public DPKExtValueConstraint {
public:
    using DPKExtValueConstraint::DPKExtValueConstraint;

    int Translate() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;

private:
    int ApplyValue(double value) override;

    DPKInPlace<DPKIntEngConstraint> equation_;
};

// Two circles of one size.
class DPKExtEqualRadius final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;

private:
    DPKInPlace<DPKIntEngConstraint> equation_;
};
