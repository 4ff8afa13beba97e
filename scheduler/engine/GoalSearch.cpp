#include "scheduler/engine/GoalSearch.h"

Snapshot GoalSearch::Improve(unsigned objective, const Snapshot& root, Snapshot best) const {
    constexpr int mostFailures = 5; // then a small gap is left, or the plan knows too little of the goal
    int low = values_.RangeOf(objective, root).low, high = values_.RangeOf(objective, best).high;
    for (int failures = 0; failures < mostFailures && low < high && !task_.stops();) {
        const int target = failures == 0 ? low : int(low + (std::int64_t(high) - 1 - low) / 2);
        if (const Snapshot found = Reach(objective, target, root, best)) {
            best = found;
            high = values_.RangeOf(objective, found).high;
        } else {
            low = target + 1;
            ++failures;
        }
    }
    return best;
}

// A solution with no more than that value; null: none was found soon.
Snapshot GoalSearch::Reach(unsigned objective, int value, const Snapshot& root, const Snapshot& best) const {
    constexpr long patience = 10'000; // for each job, in units of 10 nanoseconds
    values_.Use(root);
    values_.Limit(objective, values_.RangeOf(objective).low, value);
    if (!values_.Narrow()) return nullptr;
    const Snapshot imagined = values_.Take();
    const std::optional<ProjectPlan> plan = task_.readPlan();
    if (!plan) return nullptr;
    PlanSearch search(*plan, task_.stops);
    adoption_.Show(best, *plan, search);
    if (!search.FindFirst()) search.Improve(patience * plan->jobs, ProjectPlan::never);
    return search.HasSchedule() ? adoption_.Adopt(*plan, search.Best(), imagined) : nullptr;
}
