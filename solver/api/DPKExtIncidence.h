#pragma once

#include "solver/api/DPKExtConcentric.h"
#include "solver/api/DPKSharedDistance.h"
#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/core/DPKIntPointsDistance.h"

// Incidences of points, lines and circles. Two points meet as concentric objects do; points on ellipses and curves are
// contacts.

class DPKExtIncidencePointLine final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    // On a segment the point lies anywhere on the carrying line; that isn't judged.
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;

private:
    DPKInPlace<DPKIntPointLineDistance> distance_;
};

class DPKExtIncidencePointCircle final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;

private:
    DPKInPlace<DPKIntVariable> fromCentre_;
    DPKInPlace<DPKIntPointsDistance> distance_;
    DPKInPlace<DPKIntEngConstraint> equation_;
};

class DPKExtIncidenceCircleCircle final : public DPKExtConcentric {
public:
    using DPKExtConcentric::DPKExtConcentric;

    int Translate() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;

private:
    DPKInPlace<DPKIntEngConstraint> equation_;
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
    DPKInPlace<DPKIntEngConstraint> equation_;
};
