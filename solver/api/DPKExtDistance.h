#pragma once

#include "solver/api/DPKExtValueConstraint.h"
#include "solver/api/DPKSharedDistance.h"

// The distance of two objects: points, lines, segments and circles in any pair. The measured distance is shared with
// all other constraints on the same pair; an equation ties it to this constraint's value.
class DPKExtDistance final : public DPKExtValueConstraint {
public:
    using DPKExtValueConstraint::DPKExtValueConstraint;

    int Translate() override;
    void ReleaseInternal() override;
    int InitFromGeometry() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
    bool KeepsSide() const override { return distance_->KeepsSide(); }
    void LeaveToRigidSet(bool left) override;

private:
    int ApplyValue(double value) override;

    DPKSharedDistance distance_;
    DPKInPlace<DPKIntEngConstraint> equation_;
};
