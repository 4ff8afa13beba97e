#pragma once
#include "interval/solver/smallplans/LongSchedules.h"
#include "interval/solver/smallplans/PromptSchedules.h"
#include <memory>

namespace interval {

// Finds the best schedule of a long plan in which some tasks have to be over soon after the first of them begins, like
// those of a phase that is to be as short as possible.
//
// If it were known when the phase begins, each of its tasks had a first start and a last finish, and none of them would
// mind the others any more: PromptSchedules finds the cheapest schedule for that. So it is asked for a part of all
// schedules at a time: those whose phase begins within a window. Where the best one there takes too long for the phase,
// the window is halved between what its first and its last task ask for (branch and bound). Mostly prices alone tell
// that a part is too dear. Where there is no phase, but little time to spare for all tasks, one part is enough.
class PhasedSchedules final : public LongSchedules {
public:
    static bool suits(const SmallPlan& plan); // a long one
    explicit PhasedSchedules(const SmallPlan& plan);

    bool run(Core& core, Value below, long& work) override;
    Value leastCost() const override;

private:
    using Windows = std::vector<SmallPlan::Window>; // by time
    struct Part {
        Windows windows;
        LongPlanPrices::Prices prices; // that were good for what it is a part of
        Value least;                   // cost

        bool operator<(const Part& other) const { return least > other.least; } // less promising
    };

    const int beginning; // of the phase: a time
    const SmallPlan withoutPhase;
    LongPlanPrices prices;
    const Placements::Ways waysOf;
    Staff::Tasks urgent = 0; // they have to be over soon after the phase begins

    std::vector<Part> open; // a heap: the most promising one comes first
    Part part;              // the present one
    std::unique_ptr<PromptSchedules> schedules;

    void add(Part next);
    void beginNext(long& work);
    LongPlanPrices::Starts startsOf(const Windows& windows) const;
    void tune(long& work);
    void endPart();
    void offer(const PromptSchedules& best);
    void divide(int moment);
};

} // namespace interval
