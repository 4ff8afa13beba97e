#pragma once

#include "solver/core/DPKCommonPerp.h"

// A constraint's part in the direction that two straight objects share.
class DPKSharedDirection {
public:
    // DPKRejected when the pair has to point another way already, DPKFailed when one of the two isn't straight. Then
    // nothing is held.
    int Acquire(DPKIntModel& model, uint32_t first, uint32_t second, DPKCommonPerp::Mode mode,
                DPKConstraintModel& user) {
        direction_ = model.CommonPerps().Find(first, second);
        if (!direction_) direction_ = model.CommonPerps().Create(first, second);
        const int refused = direction_->Attach(mode);
        if (refused) {
            drop(model);
            return refused;
        }
        mode_ = mode;
        direction_->AddWish();
        for (DPKIntConstraint* constraint : direction_->Constraints()) user.AddIntConstraint(constraint);
        return DPKDone;
    }

    void Release(DPKIntModel& model, DPKConstraintModel& user) {
        if (!direction_) return;
        for (DPKIntConstraint* constraint : direction_->Constraints()) user.RemoveIntConstraint(constraint);
        direction_->RemoveWish();
        direction_->Detach(mode_);
        drop(model);
    }

    explicit operator bool() const { return direction_ != nullptr; }
    DPKCommonPerp* operator->() const { return direction_; }

private:
    void drop(DPKIntModel& model) {
        if (!direction_->HasUsers()) model.CommonPerps().Remove(direction_);
        direction_ = nullptr;
    }

    DPKCommonPerp* direction_ = nullptr;
    DPKCommonPerp::Mode mode_ = DPKCommonPerp::Free;
};
