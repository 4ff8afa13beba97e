#pragma once

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKSharedDistance.h"

// Two pairs of objects are equally far apart. With signed distances, either sign will do; the one that is drawn is
// kept. A mid point has as far to one object as to another: it needn't lie between them.
class DPKExtEqualDistance final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    void ReleaseInternal() override;
    int InitFromGeometry() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
    bool KeepsSide() const override { return true; }
    void LeaveToRigidSet(bool left) override;

private:
    bool canBe(int which, double value) const;
    void orient();

    DPKSharedDistance distances_[2];
    DPKInPlace<DPKIntEngConstraint> equation_;
};
