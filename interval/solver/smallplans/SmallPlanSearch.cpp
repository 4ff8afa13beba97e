#include "interval/solver/smallplans/SmallPlanSearch.h"
#include <algorithm>
#include <cmath>

namespace interval {

SmallPlanSearch::SmallPlanSearch(SmallPlan all)
    : plan(std::move(all)), table(plan), schedules(plan, table), prices(plan.orders.size()), bestPrices(prices) {}

bool SmallPlanSearch::improve(Core& core, Value best, long& work, std::vector<std::pair<Variable, Value>>& found) {
    constexpr long longest = 100'000'000;
    const Value cheapest = plan.costOf(best);
    if (offered < cheapest) refused = std::min(refused, offered);
    offered = SmallPlan::impossible;
    while (!finished && work > 0 && !core.stopped()) {
        const Value most = std::min(cheapest, refused) - 1;
        if (proven > most) {
            finished = true;
            break;
        }
        if (stage == Stage::pricing) {
            if (!price(most, work)) finished = true;
            continue;
        }
        const long before = work;
        long granted = std::min(work, patience);
        const long atFirst = granted;
        const CheapSchedules::Answer answer = schedules.next(granted);
        patience -= atFirst - granted;
        work = before - (atFirst - granted);
        if (answer == CheapSchedules::Answer::found) {
            offered = schedules.cost;
            limit = offered - 1;
            found = plan.valuesOf(schedules.starts, schedules.chosen);
            return true;
        }
        if (answer == CheapSchedules::Answer::none) {
            proven = std::max(proven, limit + 1);
            gap *= 2;
            limit = std::min(most, proven + gap - 1);
            schedules.begin(limit);
        } else if (patience <= 0) {
            stage = Stage::pricing;
            if (table.steps() > longest) finished = true;
        }
    }
    return false;
}

// False: the table has no more to say.
bool SmallPlanSearch::price(Value most, long& work) {
    constexpr int mostRounds = 60;
    if (rounds > 0 && !prices.empty()) changePrices(most);
    if (++rounds > mostRounds || !table.fill(prices, most)) return false;
    work -= table.steps();
    const Value reached = (table.least() + CostTable::fractions - 1) / CostTable::fractions;
    if (reached > proven) {
        proven = std::min(reached, most + 1);
        bestPrices = prices;
        vainRounds = 0;
    } else {
        ++vainRounds;
    }
    stage = Stage::searching;
    patience = 2 * table.steps();
    gap = 1;
    limit = std::min(most, proven + gap - 1);
    schedules.begin(limit);
    return true;
}

// An order that the cheapest schedule breaks becomes dearer, one with time to spare cheaper.
void SmallPlanSearch::changePrices(Value most) {
    constexpr int patient = 3;
    if (vainRounds >= patient) {
        stride /= 2;
        vainRounds = 0;
    }
    std::vector<int> starts(plan.size()), chosen(plan.size());
    table.follow(starts, chosen);
    std::vector<double> broken;
    double square = 0;
    for (std::size_t i = 0; i < prices.size(); ++i) {
        const auto& [first, second, lag] = plan.orders[i];
        broken.push_back(starts[first] + lag - starts[second]);
        if (prices[i] == 0) broken.back() = std::max(broken.back(), 0.0);
        square += broken.back() * broken.back();
    }
    if (square == 0) return;
    const double missing = static_cast<double>((most + 1) * CostTable::fractions - table.least());
    for (std::size_t i = 0; i < prices.size(); ++i)
        prices[i] = std::max<Value>(0, prices[i] + std::llround(stride * missing * broken[i] / square));
}

} // namespace interval
