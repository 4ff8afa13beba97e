/*
 * Finds the starts with the least total cost under minimum distances between them, for costs that
 * are convex in the start. The starts are first raised until all orders hold; then findMove and
 * move take turns until no group gains by starting later. Both share isPushed: the search that
 * can't place a gain leaves the group there that move then shifts, so move may only follow a
 * findMove that returned true.
 */
#include "interval/solver/smallplans/CheapestTimes.h"

namespace interval {

CheapestTimes::CheapestTimes(const std::vector<const StartCosts*>& costs, std::vector<SmallPlan::Order> orders)
    : costs(costs), orders(std::move(orders)) {
    for (const StartCosts* own : costs) starts.push_back(own->lines.front().begin);
}

std::vector<int> CheapestTimes::find(const std::vector<const StartCosts*>& costs,
                                     std::vector<SmallPlan::Order> orders) {
    CheapestTimes times(costs, std::move(orders));
    if (!times.beginEarly()) return {};
    while (times.findMove()) times.move();
    return std::move(times.starts);
}

void CheapestTimes::addOrders(const SmallPlan& plan, const std::vector<SmallPlan::Order>& ofTimes,
                              const std::vector<const StartCosts*>& costs, std::vector<SmallPlan::Order>& orders) {
    const auto sinceStart = [&](int time) { return plan.isFinish(time) ? costs[plan.taskOf(time)]->duration : 0; };
    // A finish is the start plus the duration, so durations go into the lag: from the end of a
    // task of 5 to the start of another, a lag of 2 becomes 7.
    for (const auto& [first, second, lag] : ofTimes)
        orders.push_back({plan.taskOf(first), plan.taskOf(second), lag + sinceStart(first) - sinceStart(second)});
}

bool CheapestTimes::beginEarly() {
    // Starts only rise, and no further than an order demands, so the result is the earliest one
    // possible. Without a circle of demands, n tasks are settled after n - 1 rounds, and the next
    // round finds nothing to move.
    for (std::size_t round = 0; round <= starts.size(); ++round) {
        bool hasMoved = false;
        for (const auto& [first, second, lag] : orders) {
            if (starts[first] + lag <= starts[second]) continue;
            starts[second] = starts[first] + lag;
            if (starts[second] > costs[second]->last) return false;
            hasMoved = true;
        }
        if (!hasMoved) return true;
    }
    return false; // they wait for each other
}

bool CheapestTimes::findMove() {
    losses.clear();
    for (int task = 0; task < static_cast<int>(starts.size()); ++task)
        losses.push_back(starts[task] == costs[task]->last ? LeastCost::impossible
                                                           : costs[task]->lineAt(starts[task]).slope);
    passed.assign(orders.size(), 0);
    for (int task = 0; task < static_cast<int>(starts.size()); ++task)
        while (losses[task] < 0) {
            isPushed.assign(starts.size(), false);
            const Value gain = pass(task, -losses[task]);
            // No loss within reach takes any more, so those in isPushed gain together. With slopes
            // -5 and 3 and a tight order between them, 3 is passed on, 2 remains, and both move.
            if (gain == 0) return true;
            losses[task] += gain;
        }
    return false;
}

// How much of it makes good what others lose. Who is pushed can also take back what he passed on.
Value CheapestTimes::pass(int task, Value gain) {
    isPushed[task] = true;
    if (losses[task] > 0) {
        gain = std::min(gain, losses[task]);
        losses[task] -= gain;
        return gain;
    }
    for (std::size_t i = 0; i < orders.size(); ++i) {
        const auto& [first, second, lag] = orders[i];
        if (first == task && !isPushed[second] && starts[first] + lag == starts[second])
            if (const Value used = pass(second, gain); used > 0) {
                passed[i] += used;
                return used;
            }
        if (second == task && !isPushed[first] && passed[i] > 0)
            if (const Value used = pass(first, std::min(gain, passed[i])); used > 0) {
                passed[i] -= used;
                return used;
            }
    }
    return 0;
}

// Up to where a cost bends, or somebody else is in the way.
void CheapestTimes::move() {
    Value step = LeastCost::impossible;
    for (std::size_t task = 0; task < starts.size(); ++task) {
        if (!isPushed[task]) continue;
        step = std::min<Value>(step, costs[task]->last - starts[task]);
        for (const CostLine& line : costs[task]->lines)
            if (line.begin > starts[task]) step = std::min<Value>(step, line.begin - starts[task]);
    }
    // The second task of a tight order is in the group already, so the gap is at least 1: starts 3
    // and 8 with lag 2 allow a step of 3.
    for (const auto& [first, second, lag] : orders)
        if (isPushed[first] && !isPushed[second]) step = std::min<Value>(step, starts[second] - starts[first] - lag);
    for (std::size_t task = 0; task < starts.size(); ++task)
        if (isPushed[task]) starts[task] += static_cast<int>(step);
}

} // namespace interval
