#pragma once

#include "scheduler/engine/plan/Dice.h"
#include "scheduler/engine/plan/PartialSchedule.h"

// What it costs to take an item out of a schedule that is being mended.
//
// Who takes long and has little room is hard to place, and costs more. So does whoever was hard to place before: each
// time adds to the price. And all prices waver: two who want the same place would else take it from each other until
// both cost more than all others.
class Prices {
public:
    static constexpr double impossible = 1e9;

    explicit Prices(Dice& dice);

    void Reset(const ProjectPlan& plan, const PartialSchedule& schedule); // with nothing in it yet
    double Of(int item) const {
        return weights_[item] * prices_[item] * moods_[std::size_t(item + shift_) % moods_.size()];
    }
    void Raise(int item) { ++prices_[item]; }
    bool IsHigh(int item) const { return prices_[item] >= firstPrice + 10; }
    void Waver() { shift_ += 7; }

private:
    static constexpr double firstPrice = 6;

    std::vector<double> weights_, prices_; // by item
    std::vector<double> moods_;            // factors
    long shift_ = 0;
};
