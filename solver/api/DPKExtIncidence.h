#pragma once

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKSharedDistance.h"

// Incidences of points, lines and circles. Two points meet as concentric objects do; points on ellipses and curves are
// contacts.

class DPKExtIncidencePointLine final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    // On a segment the point lies anywhere on the carrying line; that isn't judged.
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
};

class DPKExtIncidencePointCircle final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
};

class DPKExtIncidenceCircleCircle final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
};

// The same as a distance of 0.
class DPKExtIncidenceLineLine final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    void ReleaseInternal() override;
    int InitFromGeometry() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
    void LeaveToRigidSet(bool left) override;

private:
    DPKSharedDistance distance_;
};
