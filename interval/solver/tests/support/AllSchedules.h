/*
 * Tries each way of each task at each start that fits into the plan's length, depth first, and
 * keeps the least cost; the constructor runs the whole search. Pricing one given schedule uses the
 * same placing and checking. Both work on the list of placed tasks, where the index is the task's
 * number, so tasks have to be placed in the plan's order. The plan is only referred to and has to
 * outlive the object.
 */
#pragma once
#include "interval/solver/smallplans/SmallPlan.h"

namespace interval {

// All schedules of a long plan with few tasks, placing one after the other at each start. An end costs nothing here,
// and only says when a phase begins.
class AllSchedules {
public:
    explicit AllSchedules(const SmallPlan& plan) : plan(plan) { placeNext(0); }

    Value least = SmallPlan::impossible; // cost

    // Nothing: it can't be.
    std::optional<Value> costOf(const std::vector<int>& starts, const std::vector<int>& ways) {
        Value cost = 0;
        placed.clear();
        for (int task = 0; task < plan.size(); ++task) cost += place(plan.tasks[task].ways[ways[task]], starts[task]);
        return isPossible() ? std::optional(cost) : std::nullopt;
    }

private:
    struct Placed {
        int start, finish, crew;
    };
    const SmallPlan& plan;
    std::vector<Placed> placed; // the first tasks

    Value place(const SmallPlan::Way& way, int start) {
        placed.push_back({start, start + way.duration, way.crew});
        return SmallPlan::costAt(way.bends, start);
    }

    void placeNext(Value cost) {
        if (placed.size() == plan.tasks.size()) {
            // Reached only with a cost below the least so far, so nothing is compared here. A plan
            // without tasks costs 0.
            least = cost;
            return;
        }
        for (const SmallPlan::Way& way : plan.tasks[placed.size()].ways)
            for (int start = 0; start + way.duration <= plan.length; ++start) {
                const Value sum = cost + place(way, start);
                // Cutting off by cost holds as long as no later task costs less than zero.
                if (sum < least && isPossible()) placeNext(sum);
                placed.pop_back();
            }
    }

    bool isEnd(int time) const { return time >= plan.timeOf(0); }
    bool isKnown(int time) const { return isEnd(time) || plan.taskOf(time) < static_cast<int>(placed.size()); }

    int valueOf(int time) const {
        if (!isEnd(time)) {
            const Placed& task = placed[plan.taskOf(time)];
            return plan.isFinish(time) ? task.finish : task.start;
        }
        // An end goes as late as its known successors allow: with length 10 and a lag of 2 before
        // a start at 7 it is min(10, 5) = 5. The recursion needs orders without a cycle among
        // ends.
        int latest = plan.length;
        for (const auto& [first, second, lag] : plan.orders)
            if (first == time && isKnown(second)) latest = std::min(latest, valueOf(second) - lag);
        return latest;
    }

    bool isPossible() const {
        // Orders with a task not placed yet are passed over, so that the first tasks alone can be
        // judged.
        for (const auto& [first, second, lag] : plan.orders)
            if (isKnown(first) && isKnown(second) && valueOf(first) + lag > valueOf(second)) return false;
        for (int time = 0; time < plan.length; ++time) {
            std::vector<int> left = plan.counts;
            for (std::size_t task = 0; task < placed.size(); ++task)
                if (placed[task].start <= time && time < placed[task].finish)
                    for (const Need& need : plan.tasks[task].crews[placed[task].crew]) left[need.kind] -= need.count;
            if (std::ranges::any_of(left, [](int count) { return count < 0; })) return false;
        }
        return true;
    }
};

} // namespace interval
