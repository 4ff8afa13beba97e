#include "interval/solver/smallplans/LongPlanSearch.h"
#include "interval/solver/smallplans/GreedySchedule.h"
#include <algorithm>
#include <cmath>

namespace interval {

LongPlanSearch::LongPlanSearch(SmallPlan all, Variable objective, Value reached, Literals within)
    : plan(std::move(all)), objective(objective), reached(reached), within(std::move(within)), prices(plan) {}

bool LongPlanSearch::improve(Core& core, Value best, long& work, std::vector<std::pair<Variable, Value>>& found) {
    constexpr long workOfSchedule = 500;
    const long granted = work;
    Value cheapest = plan.costOf(best + reached);
    std::optional<GreedySchedule> chosen;
    while (work > 0 && !core.stopped()) {
        std::optional<GreedySchedule> schedule = GreedySchedule::make(plan, prices);
        work -= workOfSchedule;
        if (schedule && schedule->cost < cheapest &&
            std::find(offered.begin(), offered.end(), schedule->starts) == offered.end()) {
            cheapest = schedule->cost;
            chosen.emplace(std::move(*schedule));
        }
        if (!prices.improve(static_cast<double>(cheapest), work)) break;
    }
    if (work < granted - workOfSchedule) tellTree(core);
    if (!chosen) return false;
    found = plan.valuesOf(chosen->starts, chosen->ways);
    offered.push_back(std::move(chosen->starts));
    return true;
}

void LongPlanSearch::tellTree(Core& core) {
    prices.takeBest();
    lowest = plan.objectiveOf(0) - reached + static_cast<Value>(std::ceil(prices.least() - 0.01));
    if (!inTree) inTree = &PriceBound::post(core, plan, objective, reached, within);
    inTree->setPrices(prices);
}

} // namespace interval
