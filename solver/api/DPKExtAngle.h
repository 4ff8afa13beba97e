#pragma once

#include "solver/api/DPKExtValueConstraint.h"
#include "solver/api/DPKSharedDirection.h"
#include "solver/core/DPKIntLinesAngle.h"

// The turn from the x axis to an object, or from one object to another. An object's direction is that of a line, of the
// line that carries a segment, or of the first axis of an ellipse or curve. Segments have no direction that could be
// judged.
//
// Two objects that point the same or the opposite way do so by the direction that they share with every other
// constraint on the pair.
class DPKExtAngle final : public DPKExtValueConstraint {
public:
    using DPKExtValueConstraint::DPKExtValueConstraint;

    int Translate() override;
    void ReleaseInternal() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
    void LeaveToRigidSet(bool left) override;

private:
    int ApplyValue(double value) override;
    int build(double value);
    DPKCommonPerp::Mode modeOf(double value) const;

    DPKInPlace<DPKIntLinesAngle> angle_;
    DPKSharedDirection direction_;
};

// Two objects at right angles, whichever way round; the one that is drawn is kept. A horizontal object is perpendicular
// to the y axis, a vertical one to the x axis.
class DPKExtPerpendicularity final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    int InitFromGeometry() override;
    bool KeepsSide() const override { return true; }
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;

private:
    DPKInPlace<DPKIntLinesAngle> angle_;
};

// Two objects in one direction, whichever way they point.
class DPKExtParallelity final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    void ReleaseInternal() override;
    int InitFromGeometry() override;
    bool KeepsSide() const override { return true; }
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
    void LeaveToRigidSet(bool left) override;

private:
    DPKSharedDirection direction_;
};
