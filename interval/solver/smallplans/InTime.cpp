#include "interval/solver/smallplans/InTime.h"
#include <bit>

namespace interval {

static bool areNoLater(const Staff::Times& some, const Staff::Times& others) {
    return std::equal(some.begin(), some.end(), others.begin(), [](int a, int b) { return a <= b; });
}

bool InTime::isPossible(Tasks tasks, Staff staff, int from) {
    if (tasks == 0) return true;
    for (int place = 0; place < places.back(); ++place) staff.free[place] = std::max(staff.free[place], from);
    const Staff::Times& free = staff.free;
    const auto& [possible, impossible] = known[tasks];
    const auto areSooner = [&](const Staff::Times& others) { return areNoLater(others, free); };
    const auto areLater = [&](const Staff::Times& others) { return areNoLater(free, others); };
    if (std::any_of(impossible.begin(), impossible.end(), areSooner)) return false;
    if (std::any_of(possible.begin(), possible.end(), areLater)) return true;
    const bool isPossible = tryAll(tasks, staff, from);
    if (isPossible) {
        std::erase_if(known[tasks].possible, areSooner);
        known[tasks].possible.push_back(free);
    } else {
        std::erase_if(known[tasks].impossible, areLater);
        known[tasks].impossible.push_back(free);
    }
    return isPossible;
}

bool InTime::tryAll(Tasks tasks, const Staff& staff, int from) {
    for (Tasks left = tasks; left != 0; left &= left - 1) {
        const int task = std::countr_zero(left);
        const SmallPlan::Window starts = windows[SmallPlan::startOf(task)];
        for (const SmallPlan::Way& way : plan.tasks[task].ways) {
            const std::vector<Need>& crew = plan.tasks[task].crews[way.crew];
            const auto [start, team] = staff.teamsFor(crew, places, starts.first, 0)[0];
            const int finish = start + way.duration;
            if (start > starts.last || finish > windows[SmallPlan::finishOf(task)].last) continue;
            Staff next = staff;
            next.occupy(team, places, task, finish);
            if (isPossible(tasks & ~(Tasks{1} << task), next, std::max(start, from))) return true;
        }
    }
    return false;
}

} // namespace interval
