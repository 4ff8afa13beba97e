#pragma once
#include "interval/solver/smallplans/CheapestTimes.h"

// Goes through the schedules of a long plan, until none can be cheaper than the best one: SoloSchedules by who does
// which tasks, TightSchedules by the order of their starts, PhasedSchedules by when a phase begins.
namespace interval {

class LongSchedules {
public:
    virtual ~LongSchedules() = default;

    // Goes on with schedules that cost less than that. False: paused, as the work is done. Takes off what it used.
    virtual bool run(Core& core, Value below, long& work) = 0;
    virtual Value leastCost() const = 0; // of all schedules

    // The cheapest one so far, if any.
    Value cost = SmallPlan::impossible;
    std::vector<int> starts, ways;

protected:
    explicit LongSchedules(const SmallPlan& plan) : plan(plan) {}

    // Of the tasks, then of the ends. False: they don't cost less than the limit.
    bool keepCheaper(const std::vector<const StartCosts*>& costs, const std::vector<int>& times, std::vector<int> own);
    // The same with the cheapest times, if there are any, where some tasks come after others.
    bool findCheaper(const std::vector<const StartCosts*>& costs, std::vector<SmallPlan::Order> inTurn,
                     std::vector<int> own);

    const SmallPlan& plan;
    Value limit = SmallPlan::impossible; // cheaper ones count
};

} // namespace interval
