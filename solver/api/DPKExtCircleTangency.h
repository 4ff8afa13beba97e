#pragma once

#include "solver/api/DPKExtConstraint.h"
#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/core/DPKIntPointsDistance.h"

#include <memory>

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
    bool HasOtherContact() const override { return side_ == AsDrawn; }
    void TakeOtherContact() override { take(offset_->Value() > 0 ? -1 : 1); }
    // That tells the side as well; it may be put on both only after this constraint.
    void ChooseJoint() override { chooseSide(); }
    int SetParam(int, double) override { return DPK_REFUSED; }

private:
    void chooseSide();
    double drawnOffset() const;
    void take(double sign);

    enum Side : int32_t { AsDrawn = 0, Left = 1, Right = 2 };

    int32_t side_;
    DPKInPlace<DPKIntVariable> offset_; // of the centre from the line
    DPKInPlace<DPKIntPointLineDistance> distance_;
    DPKInPlace<DPKIntEngConstraint> equation_;
};

// Two circles touch, from outside or one within the other. Which of the two follows the drawing, with the radii that
// other constraints give. With a point on both, it lies on the line through their centres.
class DPKExtTwoCirclesTangency final : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    int InitFromGeometry() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;
    int SetInt(int, int32_t) override { return DPK_REFUSED; }
    bool KeepsSide() const override { return true; }
    bool HasOtherContact() const override { return !joint_; }
    void TakeOtherContact() override { take(signs_[0]->Value() == signs_[1]->Value()); }
    int SetParam(int, double) override { return DPK_REFUSED; }
    DPKIntPoint* Joint() const override { return joint_ ? joint_->point : nullptr; }
    void ChooseJoint() override;
    void LeaveJoint() override { rebuild(nullptr); }

private:
    struct AtJoint {
        AtJoint(DPKIntModel& model, DPKIntPoint* point, DPKIntPoint* first, DPKIntPoint* second)
            : point(point),
              throughCentres(&model),
              distances{{point, &throughCentres, 0.0}, {first, &throughCentres, 0.0}, {second, &throughCentres, 0.0}} {}
        DPKIntPoint* point;
        DPKIntLine throughCentres;
        DPKIntPointLineDistance distances[3];
    };
    void rebuild(DPKIntPoint* joint);
    void drawThroughCentres();
    void chooseContact();
    void take(bool isWithin);

    std::unique_ptr<AtJoint> joint_;      // in place of all the rest
    DPKInPlace<DPKIntVariable> signs_[2]; // of each radius in the distance of the centres
    DPKInPlace<DPKIntVariable> distance_;
    DPKInPlace<DPKIntPointsDistance> centres_;
    DPKInPlace<DPKIntEngConstraint> equation_;
};
