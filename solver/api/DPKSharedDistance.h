#pragma once

#include "solver/core/DPKDistance.h"

// A constraint's part in the distance of two objects, which all constraints on the pair share.
class DPKSharedDistance {
public:
    // DPKFailed when such objects have no distance.
    int Acquire(DPKIntModel& model, uint32_t first, uint32_t second, DPKConstraintModel& user) {
        distance_ = model.FindDistanceEntity(first, second);
        if (!distance_) distance_ = model.CreateDistanceEntity(first, second);
        return distance_ ? distance_->Acquire(user) : DPKFailed;
    }

    void Release(DPKIntModel& model, DPKConstraintModel& user) {
        if (!distance_) return;
        distance_->Release(user);
        if (!distance_->HasUsers()) model.RemoveDistanceEntity(distance_);
        distance_ = nullptr;
    }

    DPKDistance* operator->() const { return distance_; }
    bool operator==(const DPKSharedDistance&) const = default;

private:
    DPKDistance* distance_ = nullptr;
};
