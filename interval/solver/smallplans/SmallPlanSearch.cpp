#include "interval/solver/smallplans/SmallPlanSearch.h"
#include <algorithm>

namespace interval {

namespace {
constexpr std::size_t narrowest = 10, widest = 50'000, growth = 4;
}

SmallPlanSearch::SmallPlanSearch(SmallPlan all, Variable objective)
    : objective(objective), plan(std::move(all)), schedules(plan, prices), width(narrowest) {
    prices.emplace_back(plan, TimePrices::Orders::all);
    if (!plan.ends.empty()) prices.emplace_back(plan, TimePrices::Orders::betweenTasks);
}

bool SmallPlanSearch::improve(Core& core, Value best, long& work, Values& found) {
    constexpr long atOnce = 1'000'000; // then it is asked whether the search is stopped
    const Value cheapest = plan.costOf(best);
    if (offered < cheapest) refused = std::min(refused, offered);
    offered = SmallPlan::impossible;
    const Value most = std::min(cheapest, refused) - 1;
    const long before = work;
    while (!isDone && proven <= most && work > 0 && !core.stopped()) {
        if (!isRunning) {
            for (TimePrices& own : prices) {
                long left = atOnce;
                own.improve(most, left);
                work -= atOnce - left;
            }
            limit = most;
            schedules.begin(limit, width);
            isRunning = true;
        }
        const long granted = std::min(work, atOnce);
        long left = granted;
        const bool isOver = schedules.run(left);
        work -= granted - left;
        if (!isOver || !endRound()) continue;
        offered = schedules.cost;
        found = plan.valuesOf(schedules.starts, schedules.ways);
        break;
    }
    spent += before - work;
    if (!found.empty()) return true;
    isDone = isDone || proven > most;
    if (isDone && work > 0 && proven < cheapest && restricted > cheapest) restrict(core, best);
    return false;
}

// True: a cheaper schedule was found.
bool SmallPlanSearch::endRound() {
    isRunning = false;
    proven = std::max(proven, std::min({schedules.cost, schedules.leftOut, limit + 1}));
    width *= growth;
    isDone = width > widest;
    return schedules.cost <= limit;
}

// The best solution is for the tree to find. It need not look at starts that no schedule has which costs less than the
// best so far.
void SmallPlanSearch::restrict(Core& core, Value best) {
    restricted = plan.costOf(best);
    const Value limitOfCost = (restricted - 1) * TimePrices::fractions;
    for (int task = 0; task < plan.size(); ++task) {
        std::vector<char> possible(plan.length);
        const Value others = prices[0].least() - prices[0].leastOf(task);
        for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way)
            for (int start = 0; start < plan.length; ++start)
                if (others + prices[0].of(task, way, start) <= limitOfCost) possible[start] = true;
        plan.restrict(core, task, possible, atLeast(objective, best));
    }
}

} // namespace interval
