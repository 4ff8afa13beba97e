#pragma once

#include "solver/api/DPKExtConstraint.h"

// Two objects of one kind are mirror images of each other. References: the axis, which is a line, and the two objects.
//
// Two mirrored points lie on one line at right angles to the axis, at opposite distances from it. Of circles and
// ellipses the centres do, and the sizes are equal. Lines and ellipses have opposite angles to the axis, whichever way
// they point; a line is placed by a point on it, whose mirror image lies on the other line.
class DPKExtSymmetric final : public DPKExtCompoundConstraint {
public:
    using DPKExtCompoundConstraint::DPKExtCompoundConstraint;

    int Translate() override;
    int InitFromGeometry() override;
    bool KeepsSide() const override { return sense_ != nullptr; }
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;

private:
    void mirrorPoints(DPKIntPoint* first, DPKIntPoint* second);
    void mirrorDirections(DPKIntLine* first, DPKIntLine* second);
    DPKIntPoint* pointOn(DPKIntLine* line);
    Geo2DPoint footOnFirst(const Geo2DLine& line) const;
    DPKIntLine* axis() const;
    int32_t mirroredKind() const;

    DPKIntLine* across_ = nullptr;            // through both points
    DPKIntPoint* feet_[2] = {};               // on mirrored lines
    DPKIntVariable* sense_ = nullptr;         // 1, or -1 when the second line points the other way
    std::vector<DPKIntConstraint*> measures_; // of unknown value
};
