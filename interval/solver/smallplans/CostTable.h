#pragma once
#include "interval/solver/smallplans/SmallPlan.h"
#include <algorithm>
#include <memory>

// What a small plan costs at least from any point on: by resource, by the tasks that are still to be done, and by the
// time from which the resource is free.
//
// The resources take their tasks one after the other: what the first leaves undone is for the next one, whose time
// begins anew. So a table over all sets of tasks (M. Held, R. M. Karp) knows the best way to share them out, too, and
// costs 2^tasks * tasks steps for each time and resource.
//
// It knows nothing of orders between tasks of different resources. Each has a price instead, for each step of time by
// which the second task starts too early; who starts later than he must gets as much back. Whatever the prices are, no
// schedule that keeps the orders costs less than the table says (Lagrangian relaxation).
namespace interval {

class CostTable {
public:
    using Cost = std::int32_t; // in fractions of the plan's unit
    using Set = unsigned;      // of tasks, a bit each
    static constexpr Value fractions = 32;

    explicit CostTable(const SmallPlan& plan);

    // For schedules within the windows. Those above `most`, in the plan's units, don't matter any more. False: the
    // prices are out of proportion.
    bool fill(const std::vector<SmallPlan::Window>& windows, const std::vector<Value>& prices, Value most);

    // Beside what each task costs at least; so nothing here is negative.
    Cost left(int resource, Set undone, int time) const { return rowOf(resource, undone)[time]; }
    Cost of(int resource, int task, int start) const { return priced[placeOf(resource, task) + start]; }
    Set tasksOf(int resource) const { return able[resource]; } // that it can do
    // Some task that comes before it is left, and no later resource can do that.
    bool mustWait(int resource, int task, Set undone) const {
        return (before[task] & undone & ~ableLater[resource + 1]) != 0;
    }
    Cost limitFor(Value cost) const {
        return static_cast<Cost>(std::clamp<Value>(cost * fractions - base, -1, tooMuch - 1));
    }
    Value least() const { return base + left(0, all, 0); } // in fractions

    SmallPlan::Window affordableStarts(int task) const;
    // By resource, task and start: whether some schedule up to `most` has it, if orders count no more than their
    // prices.
    std::vector<char> startsUpTo(Value most) const;
    // One of the cheapest schedules, if orders count no more than their prices.
    void follow(std::vector<int>& starts, std::vector<int>& chosen) const;

    const Set all;
    long steps() const { return stepsOfFill; } // in units of Core::work

private:
    static constexpr Cost tooMuch = Cost{1} << 29;
    static constexpr int block = 8; // of times that are looked at together

    const SmallPlan& plan;
    const int width;
    long stepsOfFill = 0;
    Value base = 0;
    std::unique_ptr<Cost[]> rows; // by resource and set; most are never touched when tasks have no choice
    std::vector<Cost> priced;
    std::vector<SmallPlan::Window> affordable;   // by resource and task
    std::vector<Set> able, ableSoFar, ableLater; // tasks, by resource: from the first to it, from it to the last
    std::vector<Set> before;                     // by task

    std::size_t placeOf(int resource, int task) const {
        return (static_cast<std::size_t>(resource) * plan.size() + task) * width;
    }
    Cost* rowOf(int resource, Set undone) const {
        return rows.get() + ((static_cast<std::size_t>(resource) << plan.size()) + undone) * width;
    }
    bool price(const std::vector<SmallPlan::Window>& windows, const std::vector<Value>& prices, Value most);
    void fillRow(int resource, Set undone);
};

} // namespace interval
