/*
 * Keeps each refusal as one bit and notes for each task, way and start whose conditions hold
 * there. The public `add` turns literals into conditions of the plan, and the private one enters
 * them in the tables. A search can then follow a schedule with a few operations on bits, task by
 * task.
 */
#include "interval/solver/smallplans/Refusals.h"
#include <algorithm>

namespace interval {

Refusals::Refusals(const SmallPlan& plan) : plan(plan), concerned(plan.size()) {
    // One start more than the plan has: it is left empty, so nothing is met there.
    for (const SmallPlan::Task& task : plan.tasks)
        met.emplace_back(task.ways.size(), std::vector<Set>(plan.length + 1));
}

bool Refusals::add(const Literals& together, const std::vector<int>& starts, const std::vector<int>& ways) {
    if (isFull() || together.empty()) return false;
    const std::vector<SmallPlan::Condition> conditions = conditionsOf(together);
    const auto holds = [&](const SmallPlan::Condition& condition) {
        return condition.holds(plan, ways[condition.task], starts[condition.task]);
    };
    // The given schedule has to meet each condition itself, else the refusal wouldn't exclude it.
    if (conditions.empty() || !std::all_of(conditions.begin(), conditions.end(), holds)) return false;
    add(together, conditions);
    return true;
}

void Refusals::add(const Refusals& others) {
    // The literals are read anew, as ways and starts may mean something else in this plan.
    for (const Literals& together : others.bounds)
        if (const auto conditions = conditionsOf(together); !conditions.empty()) add(together, conditions);
}

// None: one of them isn't about a task.
std::vector<SmallPlan::Condition> Refusals::conditionsOf(const Literals& together) const {
    std::vector<SmallPlan::Condition> conditions;
    for (const Literal l : together) {
        const std::optional<SmallPlan::Condition> condition = plan.conditionOf(l);
        if (!condition) return {};
        conditions.push_back(*condition);
    }
    return conditions;
}

void Refusals::add(const Literals& together, const std::vector<SmallPlan::Condition>& conditions) {
    bounds.push_back(together);
    // Has to come before the push below, since size() counts `tasks`.
    const Set own = Set{1} << size();
    tasks.push_back(0);
    for (const SmallPlan::Condition& condition : conditions) {
        const int task = condition.task;
        // The first condition of a task sets the bit where it holds, further ones only clear it,
        // so what stays meets them all: from 3 on and up to 5 leaves 3, 4 and 5.
        const bool isFirst = (concerned[task] & own) == 0;
        concerned[task] |= own;
        tasks.back() |= Tasks{1} << task;
        for (int way = 0; way < static_cast<int>(met[task].size()); ++way)
            for (int start = 0; start < plan.length; ++start) {
                Set& here = met[task][way][start];
                if (!condition.holds(plan, way, start))
                    here &= ~own;
                else if (isFirst)
                    here |= own;
            }
    }
}

// A refusal has happened when none of its tasks avoided it and none is still undone. Only those
// that concern the last task are looked at.
bool Refusals::hasHappened(int lastTask, Set avoided, Tasks undone) const {
    for (Set left = concerned[lastTask] & ~avoided; left != 0; left &= left - 1)
        if ((tasks[std::countr_zero(left)] & undone) == 0) return true;
    return false;
}

} // namespace interval
