/*
 * Gathers the open tasks of a model with the resources that may do them and the breaks in which
 * these are busy. The constructor makes groups from pools, machines and crews, sorts them by tasks
 * per resource and takes them in turn, so a task found in several groups gets its resources from
 * the first of them. Pools are read first, and the stable sort keeps them ahead among equally
 * loaded groups. No further group is taken once the limit of a small plan is passed.
 */
#include "interval/solver/smallplans/Uses.h"
#include "interval/solver/smallplans/SmallPlan.h"
#include "interval/solver/statements/Capacity.h"
#include "interval/solver/statements/NoOverlap.h"
#include "interval/solver/statements/Pools.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <numeric>

namespace interval {

// A break rules a resource out only if it hits every start in the range. With a break from 10 to
// 15 and a duration of 4, starts from 7 to 14 aren't free, but from 6 to 14 they are, as a start
// at 6 ends at 10.
bool Use::isFree(const Core& core, int resource, Value from, Value to) const {
    return std::none_of(breaks.begin(), breaks.end(), [&](const Break& pause) {
        return (pause.resource < 0 || pause.resource == resource) && from > pause.before(duration(core)) &&
               to < pause.after();
    });
}

Uses::Uses(const Core& core) : core(core) {
    for (const auto& statement : core.statements()) // first, as these know who does what
        if (const auto* pools = dynamic_cast<const Pools*>(statement.get())) add(*pools);
    for (const auto& statement : core.statements()) {
        if (const auto* machine = dynamic_cast<const NoOverlap*>(statement.get())) {
            std::vector<Task> tasks = machine->members().tasks;
            for (Task& task : tasks) task.amount = core.constant(1);
            add(tasks, 1);
        }
        if (const auto* crew = dynamic_cast<const Capacity*>(statement.get()))
            add(crew->members(), core.high(crew->limit()));
    }
    // Cross multiplication compares tasks per resource: 6 tasks on 2 go before 4 on 4, as 6 * 4 >
    // 4 * 2.
    std::stable_sort(groups.begin(), groups.end(), [](const Group& a, const Group& b) {
        return a.uses.size() * b.resources > b.uses.size() * a.resources;
    });
    for (const Group& group : groups) take(group);
}

void Uses::add(Variable end) {
    all.push_back({{term(end), term(end), core.constant(0)}, core.constant(0), 0, {resources++}, {}});
}

std::vector<TaskCosts::Moment> Uses::moments() const {
    std::vector<TaskCosts::Moment> result;
    for (const Use& use : all) result.push_back({use.task.start, use.choice});
    return result;
}

bool Uses::counts(const Task& task) const { return surelyUsed(core, task) && core.low(task.duration) > 0; }

// Needs a fixed start, which both callers check first.
Break Uses::breakOf(const Task& task, int resource) const {
    return {resource, core.low(task.start), core.low(task.start) + core.low(task.duration)};
}

void Uses::add(const Pools& pools) {
    Group group;
    group.resources = static_cast<std::size_t>(pools.resourceCount());
    for (const PoolUse& use : pools.members()) {
        if (use.shares || core.low(use.choice) < 1 || !counts(use.task)) continue;
        const auto [first, last] = pools.placesOf(core, use);
        // A task with a known start is a break, yet only if one place is left: with several it is
        // open whom it keeps busy.
        if (core.fixed(use.task.start)) {
            if (first == last) group.breaks.push_back(breakOf(use.task, pools.resourceAt(use, first)));
            continue;
        }
        group.uses.push_back({use.task, use.choice, first, {}, {}});
        for (Value choice = first; choice <= last; ++choice)
            group.uses.back().resources.push_back(pools.resourceAt(use, choice));
        if (group.uses.size() > SmallPlan::mostTasks) break;
    }
    if (!group.uses.empty()) groups.push_back(std::move(group));
}

void Uses::add(const std::vector<Task>& tasks, Value capacity) {
    Group group;
    Value least = valueLimit;
    for (const Task& task : tasks) {
        if (!counts(task) || core.fixed(task.start) || core.low(task.amount) <= 0) continue;
        least = std::min(least, core.low(task.amount));
        group.uses.push_back({task, core.constant(0), 0, {}, {}});
        if (group.uses.size() > SmallPlan::mostTasks) break;
    }
    if (group.uses.empty()) return;
    // Counts as if each task took the least amount: capacity 10 and amounts 3 and 4 give 10 / 3 =
    // 3, cut to 2 as there are just two tasks.
    group.resources = std::clamp<Value>(capacity / least, 1, static_cast<Value>(group.uses.size()));
    std::vector<int> any(group.resources);
    std::iota(any.begin(), any.end(), 0);
    for (Use& use : group.uses) use.resources = any;
    for (const Task& task : tasks) // beside which none of the others can run
        if (counts(task) && core.fixed(task.start) && capacity - core.low(task.amount) < least)
            group.breaks.push_back(breakOf(task, -1));
    groups.push_back(std::move(group));
}

Use* Uses::find(const Use& other) {
    const auto isSame = [&](const Use& use) { return use.task.start == other.task.start; };
    const auto found = std::find_if(all.begin(), all.end(), isSame);
    return found == all.end() ? nullptr : &*found;
}

void Uses::take(const Group& group) {
    if (all.size() > SmallPlan::mostTasks) return;
    const std::size_t before = all.size();
    for (const Use& use : group.uses) {
        Use* known = find(use);
        const bool isNew = known == nullptr;
        if (isNew) {
            all.push_back(use);
            known = &all.back();
            // Groups number their resources from 0, so these move behind the ones given out so
            // far.
            for (int& resource : known->resources) resource += resources;
        }
        for (Break pause : group.breaks) {
            if (pause.resource >= 0 && !isNew) continue; // these numbers belong to this group
            if (pause.resource >= 0) pause.resource += resources;
            known->breaks.push_back(pause);
        }
    }
    // Raised after the loop, so that the whole group shares one offset, and only if a new task
    // uses these numbers.
    if (all.size() > before) resources += static_cast<int>(group.resources);
}

} // namespace interval
