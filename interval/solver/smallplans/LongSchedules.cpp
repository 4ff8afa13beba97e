/*
 * Finds the cheapest times for given ways and orders, and keeps them as the best schedule if their
 * sum is below the limit, which then falls to that sum.
 */
#include "interval/solver/smallplans/LongSchedules.h"

namespace interval {

bool LongSchedules::keepCheaper(const std::vector<const StartCosts*>& costs, const std::vector<int>& times,
                                std::vector<int> own) {
    Value sum = 0;
    for (std::size_t i = 0; i < times.size(); ++i) sum += costs[i]->at(times[i]);
    if (sum >= limit) return false;
    limit = cost = sum;
    // The times of the ends come last: they count in the sum, but aren't kept.
    starts.assign(times.begin(), times.begin() + plan.size());
    ways = std::move(own);
    return true;
}

bool LongSchedules::findCheaper(const std::vector<const StartCosts*>& costs, std::vector<SmallPlan::Order> inTurn,
                                std::vector<int> own) {
    CheapestTimes::addOrders(plan, plan.orders, costs, inTurn);
    const std::vector<int> times = CheapestTimes::find(costs, std::move(inTurn));
    return !times.empty() && keepCheaper(costs, times, std::move(own));
}

} // namespace interval
