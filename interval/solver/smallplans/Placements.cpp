/*
 * Builds a schedule by adding one task at a time to a Beginning: begin makes the empty one,
 * stepsFrom lists what can come next, and place adds one of these steps. All that changes is in
 * the Beginning, so whoever goes through schedules can copy it and try another step. Steps have to
 * be placed in the order of their starts, as place takes the newest one for `last`. At the end,
 * ordersOf turns who follows whom into orders from which cheaper times can be found.
 */
#include "interval/solver/smallplans/Placements.h"
#include <bit>

namespace interval {

Placements::Ways Placements::allWaysOf(const SmallPlan& plan) {
    Ways all;
    for (const SmallPlan::Task& task : plan.tasks) {
        all.emplace_back();
        // A way whose costs come in several pieces gets an entry for each, all with the same
        // number. So an index in this list need not be the plan's number of the way.
        for (int way = 0; way < static_cast<int>(task.ways.size()); ++way)
            for (StartCosts& costs : StartCosts::of(task.ways[way].bends, task.ways[way].duration))
                all.back().push_back({way, std::move(costs)});
    }
    return all;
}

Placements::Placements(const SmallPlan& plan, Ways all, std::vector<SmallPlan::Window> within)
    : windows(std::move(within)),
      places(Staff::placesOf(plan)),
      plan(plan),
      ways(std::move(all)),
      firstTasks(plan.tasks.size()) {
    for (int task = 0; task < plan.size(); ++task)
        for (Way& way : ways[task]) {
            const auto [first, last] = windows[SmallPlan::finishOf(task)];
            SmallPlan::Window possible = windows[SmallPlan::startOf(task)];
            possible.narrow({first - way.costs.duration, last - way.costs.duration});
            // Ways without a start left stay in the list, without lines, so that indexes remain
            // valid.
            way.costs = way.costs.within(possible);
        }
    // One bit for each task: if task 2 waits for tasks 0 and 1, its entry is 0b011. Orders to the
    // ends hold up no task.
    for (const auto& [first, second, lag] : plan.orders)
        if (const int task = plan.taskOf(second); task < plan.size())
            firstTasks[task] |= static_cast<Tasks>(1 << plan.taskOf(first));
}

Placements::Beginning Placements::begin() const {
    Beginning none{};
    none.undone = static_cast<Tasks>((1 << plan.size()) - 1);
    for (int task = 0; task < plan.size(); ++task) none.earliest[task] = windows[SmallPlan::startOf(task)].first;
    for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end)
        none.earliest[plan.size() + end] = windows[plan.timeOf(end)].first;
    return none;
}

std::vector<Placements::Step> Placements::stepsFrom(const Beginning& beginning, int earliest, Tasks waiting) const {
    std::vector<Step> steps;
    for (int task = 0; task < plan.size(); ++task) {
        // Tasks that it waits for have to be placed first, since place is what puts their lags
        // into `earliest`.
        if (!beginning.isUndone(task) || (firstTasks[task] & beginning.undone) != 0) continue;
        for (int way = 0; way < static_cast<int>(ways[task].size()); ++way) {
            const StartCosts& costs = ways[task][way].costs;
            // Without this check, lines[0] below would not exist.
            if (costs.lines.empty()) continue;
            const int from = std::max({earliest, beginning.earliest[task], costs.lines[0].begin});
            for (const auto& [start, team] :
                 beginning.staff.teamsFor(crewOf(task, ways[task][way]), places, from, waiting))
                if (start <= costs.last)
                    steps.push_back({static_cast<std::int16_t>(task), static_cast<std::int16_t>(way), start, team});
        }
    }
    return steps;
}

void Placements::place(Beginning& beginning, const Step& step) const {
    const auto& [task, way, start, team] = step;
    const StartCosts& costs = ways[task][way].costs;
    beginning.undone &= ~static_cast<Tasks>(1 << task);
    beginning.last = beginning.starts[task] = start;
    beginning.cost += costs.at(start);
    beginning.ways[task] = way;
    // Remembers the tasks that this team comes from; ordersOf needs them.
    beginning.before[task] = beginning.staff.occupy(team, places, task, start + costs.duration);
    for (const auto& [first, second, lag] : plan.orders) {
        if (plan.taskOf(first) != task) continue;
        int& earliest = beginning.earliest[plan.taskOf(second)];
        // After a start at 100 with a duration of 30, a lag of 5 gives 135 if it counts from the
        // finish, and 105 from the start.
        earliest = std::max(earliest, start + lag + (plan.isFinish(first) ? costs.duration : 0));
    }
}

std::vector<SmallPlan::Order> Placements::ordersOf(const Beginning& beginning) const {
    std::vector<SmallPlan::Order> orders;
    const auto durationOf = [&](int task) { return costsOf(beginning, task).duration; };
    // Ends have no bit in `undone`, so they are ruled out first.
    const auto isPlaced = [&](int task) { return task < plan.size() && !beginning.isUndone(task); };
    for (int task = 0; task < plan.size(); ++task) {
        if (!isPlaced(task)) continue;
        // Takes the lowest bit off each time: 0b101 gives tasks 0 and 2, and this one starts no
        // earlier than either's start plus its duration.
        for (Tasks left = beginning.before[task]; left != 0; left &= left - 1)
            orders.push_back({std::countr_zero(left), task, durationOf(std::countr_zero(left))});
    }
    for (const auto& [first, second, lag] : plan.orders)
        if (const int task = plan.taskOf(first), later = plan.taskOf(second); isPlaced(task) && isPlaced(later))
            orders.push_back({task, later, lag + (plan.isFinish(first) ? durationOf(task) : 0)});
    return orders;
}

} // namespace interval
