#pragma once

#include "solver/api/DPKExtConstraint.h"
#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/core/DPKIntPointsDistance.h"

// A circle touches a line. Integer: 0 when it stays on the side where it is drawn, 1 for the side that the line's
// normal points to (its left), 2 for the other one. On a segment the contact lies anywhere on the carrying line; that
// isn't judged.
class DPKExtCircleLineTangency final : public DPKExtConstraint {
public:
    DPKExtCircleLineTangency(DPKExtContext& context, const DPKObjectData& data);

    int Translate() override;
    int InitFromGeometry() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
    int GetIntCount() const override { return 1; }
    int32_t GetInt(int index) const override { return index == 0 ? side_ : -1; }
    int SetInt(int index, int32_t side) override;
    bool KeepsSide() const override { return side_ == AsDrawn; }
    int SetParam(int, double) override { return DPK_REFUSED; }

private:
    void chooseSide();

    enum Side : int32_t { AsDrawn = 0, Left = 1, Right = 2 };

    int32_t side_;
    DPKInPlace<DPKIntVariable> offset_; // of the centre from the line
    DPKInPlace<DPKIntPointLineDistance> distance_;
    DPKInPlace<DPKIntEngConstraint> equation_;
};

// Two circles touch, from outside or one within the other. Which of the two follows the drawing, with the radii that
// other constraints give.
class DPKExtTwoCirclesTangency final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    int InitFromGeometry() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
    int SetInt(int, int32_t) override { return DPK_REFUSED; }
    bool KeepsSide() const override { return true; }
    int SetParam(int, double) override { return DPK_REFUSED; }

private:
    void chooseContact();

    DPKInPlace<DPKIntVariable> signs_[2]; // of each radius in the distance of the centres
    DPKInPlace<DPKIntVariable> distance_;
    DPKInPlace<DPKIntPointsDistance> centres_;
    DPKInPlace<DPKIntEngConstraint> equation_;
};
