#pragma once
#include "interval/solver/smallplans/SmallPlan.h"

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
};

} // namespace interval
