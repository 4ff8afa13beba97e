#pragma once

#include "solver/api/DPKExtConstraint.h"

// Two objects share one centre; a point is its own. This is the incidence of two points, too. Their internal points are
// merged into one.
class DPKExtConcentric final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
};
