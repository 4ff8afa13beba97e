#pragma once
#include "interval/solver/smallplans/LongPlanPrices.h"
#include <optional>

// Makes a schedule of a long plan, guided by prices of time: the better they are, the better it mostly is.
//
// Tasks are placed in the order in which they would start if each took what is cheapest for itself. Each goes where it
// costs least with these prices: as soon as its people and all orders allow it, or at a later bend of its costs.
namespace interval {

class GreedySchedule {
public:
    // Nothing: some task found no place.
    static std::optional<GreedySchedule> make(const SmallPlan& plan, const LongPlanPrices& prices);

    Value cost = 0;
    std::vector<int> starts, ways;

private:
    const SmallPlan& plan;
    const LongPlanPrices& prices;
    std::vector<std::optional<int>> times;  // as the plan numbers them; those placed so far
    std::vector<std::vector<int>> freeFrom; // by kind: the first come first

    GreedySchedule(const SmallPlan& plan, const LongPlanPrices& prices);
    bool waitsFor(int task, int other) const;
    SmallPlan::Window roomOf(int time, int duration) const;
    bool place(int task);
    bool placeEnd(int end);
};

} // namespace interval
