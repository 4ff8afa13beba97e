/*
 * Turns the people of a small plan into limits on work at a time, and tells what a crew takes of
 * them. allOf makes them: for each kind the single people, then groups of a size that some task
 * finds scarcer than single people, then pairs across several kinds. usesOf must get the same
 * list, as its answers point into it by place.
 */
#include "interval/solver/smallplans/WorkLimit.h"
#include <algorithm>
#include <bit>

namespace interval {

// Of a crew of five, no two tasks at a time can have three. So groups of three tell more than the single people, where
// some task needs one.
static bool areGroupsScarcer(const SmallPlan& plan, int kind, int together) {
    // The shares are compared without division: a need of 3 among 5 people takes 1 of 1 groups of
    // three, 1 * 5 > 3 * 1, but only 3/5 of the people.
    const int people = plan.counts[kind], groups = people / together;
    if (groups == people / (together - 1)) return false; // smaller ones tell as much
    const auto isScarcer = [&](const Need& need) {
        return need.kind == kind && need.count / together * people > need.count * groups;
    };
    return std::any_of(plan.tasks.begin(), plan.tasks.end(), [&](const SmallPlan::Task& task) {
        return std::any_of(task.crews.begin(), task.crews.end(), [&](const std::vector<Need>& crew) {
            return std::any_of(crew.begin(), crew.end(), isScarcer);
        });
    });
}

std::vector<WorkLimit> WorkLimit::allOf(const SmallPlan& plan) {
    constexpr int mostKinds = 5; // more people seldom keep each other from working in pairs
    std::vector<WorkLimit> limits;
    const int kinds = static_cast<int>(plan.counts.size());
    // Size 1 is never asked about: areGroupsScarcer would divide by zero.
    for (int kind = 0; kind < kinds; ++kind)
        for (int together = 1; together <= plan.counts[kind]; ++together)
            if (together == 1 || areGroupsScarcer(plan, kind, together))
                limits.push_back({SmallPlan::Kinds{1} << kind, plan.counts[kind], together, plan.holds[kind]});
    const auto isPair = [&](const std::vector<Need>& crew) {
        int sum = 0;
        for (const auto& [kind, count] : crew) sum += plan.holds[kind] == 0 ? count : 0;
        return sum > 1;
    };
    const bool hasPairs = std::any_of(plan.tasks.begin(), plan.tasks.end(), [&](const SmallPlan::Task& task) {
        return std::any_of(task.crews.begin(), task.crews.end(), isPair);
    });
    for (SmallPlan::Kinds some = 1; hasPairs && kinds <= mostKinds && some < SmallPlan::Kinds{1} << kinds; ++some) {
        int people = 0;
        bool areHeld = true; // up to the finish
        for (int kind = 0; kind < kinds; ++kind) {
            if (!(some >> kind & 1)) continue;
            people += plan.counts[kind];
            areHeld = areHeld && plan.holds[kind] == 0;
        }
        // Kinds of 2 and 3 people make just two pairs, and one is left over. An even number tells
        // no more than the single people do. One kind alone was dealt with above.
        if (areHeld && !std::has_single_bit(some) && people % 2 == 1) limits.push_back({some, people, 2});
    }
    return limits;
}

std::vector<Need> WorkLimit::usesOf(const std::vector<WorkLimit>& limits, const std::vector<Need>& crew) {
    std::vector<Need> used;
    for (int i = 0; i < static_cast<int>(limits.size()); ++i) {
        int people = 0;
        for (const Need& need : crew) people += limits[i].kinds >> need.kind & 1 ? need.count : 0;
        if (people >= limits[i].together) used.push_back({i, people / limits[i].together});
    }
    return used;
}

} // namespace interval
