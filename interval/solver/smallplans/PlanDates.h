#pragma once
#include "interval/solver/smallplans/Lags.h"
#include "interval/solver/smallplans/TaskCosts.h"

// The dates at which it may pay to start or finish a task of a small plan: where a cost bends or jumps, somebody comes
// back, or something arrives. After the last one, all tasks had better follow each other without a gap.
namespace interval {

class PlanDates {
public:
    struct Length {            // if one task came after the other, at most
        Value ofAll, ofOthers; // the latter are left out of the plan
    };
    // It may pay for some works to take longer than they must: these stretch. After the tasks come the ends. Rules may
    // want some tasks to be so late.
    PlanDates(const Core& core, const Crews& crews, const TaskCosts& costs, const Lags& lags,
              const std::vector<char>& stretches, int tasks, Length length, Value latestTied);

    Value length() const { return end - first; }
    Value first = valueLimit, last = -valueLimit;
    Value end = -valueLimit;             // of all work
    std::vector<Value> bends;            // of costs: steps of time have to meet them
    std::vector<Value> others;           // these needn't be met
    Value unit = 0;                      // divides all durations
    std::vector<Value> longestDurations; // of tasks that may take longer: mostly other times limit them
    bool areAnywhere = false;            // only a length counts: all can lie earlier or later by as much
    Value roomBefore = 0;                // the phase whose length counts, then

private:
    const Core& core;
    const std::vector<Work>& works;
    const TaskCosts& costs;
    const Lags& lags;
    const int tasks;

    template <class ForAll>
    void waitForFallingCosts(const ForAll& forAll);
    std::vector<Value> datesToWaitFor(const Work& work) const;
    void beginAnywhere(Length length);
    void addDates(const std::vector<Value>& dates, Value earliest, Value latest, std::vector<Value>& to);
};

} // namespace interval
