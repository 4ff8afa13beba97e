/*
 * Fills a table of the least remaining costs backwards, from the last resource and the smallest
 * sets of undone tasks, and reads schedules off it. Costs and order prices first become small
 * non-negative numbers beside a common base. Each row is then built from rows of smaller sets and
 * from the next resource, and the queries walk through the result forwards. They need a fill()
 * that returned true, as rows of sets that can't occur stay uninitialised.
 */
#include "interval/solver/smallplans/CostTable.h"
#include <algorithm>
#include <bit>

namespace interval {

// Of the costs in the row and the sums; the compiler makes vectors of it.
template <int block, class Cost>
static void keepLower(Cost* __restrict row, const Cost* __restrict a, const Cost* __restrict b) {
    // Both summands are at most tooMuch, 2^29, so the sum fits into 32 bits. The row never
    // overlaps b, which belongs to a smaller set.
    for (int i = 0; i < block; ++i) {
        const Cost sum = a[i] + b[i];
        row[i] = sum < row[i] ? sum : row[i];
    }
}

// The width is a multiple of the block and at least length + 9, so a block that begins at or
// before the last start stays inside the row, even when shifted by the duration of a task that
// ends in time. A length of 20 gives 32.
CostTable::CostTable(const SmallPlan& plan)
    : all((Set{1} << plan.size()) - 1),
      plan(plan),
      width((plan.length + 2 * block) / block * block),
      rows(std::make_unique_for_overwrite<Cost[]>((static_cast<std::size_t>(plan.resources) << plan.size()) * width)),
      priced(static_cast<std::size_t>(plan.resources) * plan.size() * width),
      affordable(static_cast<std::size_t>(plan.resources) * plan.size()),
      able(plan.resources),
      ableSoFar(plan.resources),
      ableLater(plan.resources + 1),
      before(plan.size()) {
    for (int task = 0; task < plan.size(); ++task)
        for (int resource : plan.tasks[task].resources) able[resource] |= Set{1} << task;
    for (int resource = 0; resource < plan.resources; ++resource)
        ableSoFar[resource] = able[resource] | (resource > 0 ? ableSoFar[resource - 1] : 0);
    // There is one entry more than there are resources, and it stays 0: mustWait reads it for the
    // last resource, after which nobody can do anything.
    for (int resource = plan.resources; resource-- > 0;) ableLater[resource] = ableLater[resource + 1] | able[resource];
    // Only a lag that covers the whole duration of the first task settles who goes first on a
    // shared resource.
    for (const SmallPlan::Order& order : plan.orders)
        if (order.lag >= plan.tasks[order.first].duration) before[order.second] |= Set{1} << order.first;
}

bool CostTable::fill(const std::vector<SmallPlan::Window>& windows, const std::vector<Value>& prices, Value most) {
    if (!price(windows, prices, most)) return false;
    stepsOfFill = 0;
    // A task can be done already only if some resource up to this one is able to do it, so other
    // sets are skipped. Counting up, each set comes after all its subsets, whose rows fillRow
    // reads.
    for (int resource = plan.resources; resource-- > 0;)
        for (Set undone = 0; undone <= all; ++undone)
            if ((undone | ableSoFar[resource]) == all) fillRow(resource, undone);
    return true;
}

// With the prices, each order makes starting its first task late dearer, and starting the second one late cheaper.
bool CostTable::price(const std::vector<SmallPlan::Window>& windows, const std::vector<Value>& prices, Value most) {
    std::vector<Value> slopes(plan.size());
    base = 0;
    // Together this adds price * (first start + lag - second start): at price 2 and lag 3, starts
    // 4 and 5 add 8 - 10 + 6 = 4, for being 2 too early.
    for (std::size_t i = 0; i < prices.size(); ++i) {
        const auto& [first, second, lag] = plan.orders[i];
        slopes[first] += prices[i];
        slopes[second] -= prices[i];
        base += prices[i] * lag;
    }
    const auto costOf = [&](int resource, int task, int start) {
        return plan.cost(resource, task, start) * fractions + slopes[task] * start;
    };
    std::vector<Value> lowest(plan.size(), valueLimit);
    const auto forAll = [&](auto action) {
        for (int task = 0; task < plan.size(); ++task)
            for (int resource : plan.tasks[task].resources)
                for (int start = windows[task].first; start <= windows[task].last; ++start)
                    if (plan.cost(resource, task, start) != SmallPlan::impossible) action(resource, task, start);
    };
    forAll([&](int resource, int task, int start) {
        lowest[task] = std::min(lowest[task], costOf(resource, task, start));
    });
    for (Value& cost : lowest) {
        if (cost == valueLimit) cost = 0; // the task has no start
        base += cost;
    }
    // What a schedule may cost beyond the base. Dearer starts are left out below, so what is
    // stored stays under tooMuch and fits into Cost. If this is negative, no start remains.
    const Value limit = most * fractions - base;
    if (limit >= tooMuch) return false;

    std::fill(priced.begin(), priced.end(), tooMuch);
    std::fill(affordable.begin(), affordable.end(), SmallPlan::Window{plan.length, -1});
    forAll([&](int resource, int task, int start) {
        const Value cost = costOf(resource, task, start) - lowest[task];
        if (cost > limit) return;
        priced[placeOf(resource, task) + start] = static_cast<Cost>(cost);
        auto& [first, last] = affordable[resource * plan.size() + task];
        first = std::min(first, start);
        // Starts come in rising order for each resource, so the latest seen is the last. Dearer
        // ones in between keep tooMuch.
        last = start;
    });
    return true;
}

void CostTable::fillRow(int resource, Set undone) {
    Cost* const row = rowOf(resource, undone);
    const bool isLast = resource + 1 == plan.resources;
    const bool possible = (undone & ~ableLater[resource]) == 0;
    const Cost leftToOthers = undone == 0 ? 0 : isLast || !possible ? tooMuch : left(resource + 1, undone, 0);
    std::fill(row, row + width, leftToOthers);
    if (!possible) return;
    for (Set rest = undone & able[resource]; rest != 0; rest &= rest - 1) {
        const int task = std::countr_zero(rest);
        if (mustWait(resource, task, undone)) continue;
        const auto [first, last] = affordable[resource * plan.size() + task];
        const Cost* const next = rowOf(resource, undone & ~(Set{1} << task)) + plan.tasks[task].duration;
        const Cost* const price = &priced[placeOf(resource, task)];
        // The first start is rounded down to a block, 13 to 8. Starts that aren't affordable are
        // priced at tooMuch, and as nothing in the table is negative, their sums can't lower the
        // row.
        for (int start = first / block * block; start <= last; start += block)
            keepLower<block>(row + start, price + start, next + start);
        stepsOfFill += (last - first) / 64 + 1;
    }
    // A resource may wait, so a point never costs more than the next one in time.
    for (int time = plan.length; time-- > 0;) row[time] = std::min(row[time], row[time + 1]);
    stepsOfFill += plan.length / 16;
}

SmallPlan::Window CostTable::affordableStarts(int task) const {
    SmallPlan::Window window{plan.length, -1};
    for (int resource : plan.tasks[task].resources) {
        const auto [first, last] = affordable[resource * plan.size() + task];
        window = {std::min(window.first, first), std::max(window.last, last)};
    }
    return window;
}

// What it costs to come to each point, from the plan's beginning on, and from there to the end.
std::vector<char> CostTable::startsUpTo(Value most) const {
    const Cost limit = limitFor(most);
    std::vector<char> possible(static_cast<std::size_t>(plan.resources) * plan.size() * plan.length);
    std::vector<Cost> spent((static_cast<std::size_t>(all) + 1) * width, tooMuch); // for the present resource
    spent[static_cast<std::size_t>(all) * width] = 0;
    for (int resource = 0; resource < plan.resources; ++resource) {
        // Counting down, since doing a task leads to a smaller number: all ways to a set are known
        // before it is left.
        for (Set undone = all; undone != 0; --undone) {
            Cost* const row = &spent[static_cast<std::size_t>(undone) * width];
            for (int time = 1; time <= plan.length; ++time) row[time] = std::min(row[time], row[time - 1]);
            if (row[plan.length] > limit) continue;
            for (Set rest = undone & able[resource]; rest != 0; rest &= rest - 1) {
                const int task = std::countr_zero(rest), duration = plan.tasks[task].duration;
                if (mustWait(resource, task, undone)) continue;
                const Set then = undone & ~(Set{1} << task);
                const auto [first, last] = affordable[resource * plan.size() + task];
                for (int start = first; start <= last; ++start) {
                    const Cost after = row[start] + of(resource, task, start);
                    // The first test also keeps the sum in the second one within 32 bits.
                    if (after > limit || after + left(resource, then, start + duration) > limit) continue;
                    possible[(static_cast<std::size_t>(resource) * plan.size() + task) * plan.length + start] = true;
                    Cost& there = spent[static_cast<std::size_t>(then) * width + start + duration];
                    there = std::min(there, after);
                }
            }
        }
        for (Set undone = 0; undone <= all; ++undone) { // the next one begins anew with what is left
            Cost* const row = &spent[static_cast<std::size_t>(undone) * width];
            const Cost least = row[plan.length];
            std::fill(row, row + width, tooMuch);
            row[0] = least;
        }
    }
    return possible;
}

void CostTable::follow(std::vector<int>& starts, std::vector<int>& chosen) const {
    int resource = 0, time = 0;
    for (Set undone = all; undone != 0;) {
        // Goes as late as this cost allows; there, either a task starts at this very time or the
        // resource is finished. Some full schedule must cost less than tooMuch, or the walk would
        // run out of resources.
        const Cost cost = left(resource, undone, time);
        while (time < plan.length && left(resource, undone, time + 1) == cost) ++time;
        Set rest = undone & able[resource];
        const auto isNext = [&](int task) {
            const int end = time + plan.tasks[task].duration;
            return end <= plan.length &&
                   of(resource, task, time) + left(resource, undone & ~(Set{1} << task), end) == cost;
        };
        while (rest != 0 && !isNext(std::countr_zero(rest))) rest &= rest - 1;
        if (rest == 0) {
            ++resource;
            time = 0;
            continue;
        }
        const int task = std::countr_zero(rest);
        starts[task] = time;
        chosen[task] = resource;
        time += plan.tasks[task].duration;
        undone &= ~(Set{1} << task);
    }
}

} // namespace interval
