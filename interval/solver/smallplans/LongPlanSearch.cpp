/*
 * Looks for cheaper schedules of one small plan by three means: an exact search where one suits
 * the plan, greedy schedules made from prices, and a bound from these prices that is posted in the
 * tree. A call of improve picks the means, remembers the starts it offers, and keeps them as
 * literals for avoid. The search and the prices both raise `lowest`, and once that reaches the
 * best value, improve has nothing left to do. Prices have to be tuned for the whole plan before
 * places of the tree get prices of their own.
 */
#include "interval/solver/smallplans/LongPlanSearch.h"
#include "interval/solver/smallplans/GreedySchedule.h"
#include "interval/solver/smallplans/PhasedSchedules.h"
#include "interval/solver/smallplans/SoloSchedules.h"
#include "interval/solver/smallplans/TightSchedules.h"
#include <algorithm>
#include <cmath>

namespace interval {

static bool hasPrices(const SmallPlan& plan) {
    return plan.highestCost() < LongPlanPrices::tooHigh && !plan.isAnywhere;
}

bool LongPlanSearch::goesThrough(const SmallPlan& plan) { return SoloWork::suits(plan) || TightSchedules::suits(plan); }

bool LongPlanSearch::suits(const SmallPlan& plan) { return goesThrough(plan) || hasPrices(plan); }

LongPlanSearch::LongPlanSearch(SmallPlan all, Variable objective, Value reached, Literals within)
    : plan(std::move(all)), objective(objective), reached(reached), within(std::move(within)) {
    // The schedules get the member, not the argument, as LongSchedules keeps a reference to it.
    if (TightSchedules::suits(plan)) {
        schedules = std::make_unique<TightSchedules>(plan);
    } else if (SoloWork::suits(plan)) {
        constexpr long enough = 20'000'000;
        schedules = std::make_unique<SoloSchedules>(plan);
        phasesFollow = PhasedSchedules::suits(plan);
        // A fifth of the usual work, as PhasedSchedules can still take over.
        if (phasesFollow) left = enough;
    } else if (PhasedSchedules::suits(plan)) {
        usePhases();
    }
}

void LongPlanSearch::usePhases() {
    schedules = std::make_unique<PhasedSchedules>(plan);
    left = mostWork;
    racesTree = true;
    phasesFollow = false;
}

bool LongPlanSearch::improve(Core& core, Value best, long& work, std::vector<std::pair<Variable, Value>>& found) {
    Found cheapest{plan.costOf(best + reached), {}, {}};
    // The search has a cheaper schedule that was offered already, and still the best value didn't
    // fall to it: so the model refused it.
    const bool isRefused = schedules && schedules->cost < cheapest.cost && !isNew(schedules->starts);
    if (isRefused) schedules.reset(); // the model knows more than the plan
    if (lowest >= best) return false;
    const bool knowsNone = !prices && cheapest.cost > plan.highestCost();
    if (schedules && knowsNone && hasPrices(plan)) findFirst(core, cheapest, work);
    // While it is open who is faster, prices are tuned first, and the search gets its turns after
    // that.
    const bool isForPrices = !schedules || (racesTree && !areTuned);
    if (isForPrices && hasPrices(plan))
        usePrices(core, cheapest, work);
    else if (schedules && cheapest.starts.empty())
        goThrough(core, cheapest, work);
    if (cheapest.starts.empty() || core.stopping()) return false; // a model that stops can't try it
    found = plan.valuesOf(cheapest.starts, cheapest.ways);
    offered.push_back(std::move(cheapest.starts));
    lastOffered.clear();
    for (const auto& [x, value] : found) lastOffered.insert(lastOffered.end(), {atLeast(x, value), atMost(x, value)});
    return true;
}

// There may be room for the tasks that the plan leaves out, though not at the first try: the tree finds it.
bool LongPlanSearch::avoid(const Exhaust& exhaust) {
    if (plan.leavesOut) exhaust(lastOffered, false);
    return false;
}

// To go through all starts takes long where absences part them; good schedules tell that most of them are too dear.
void LongPlanSearch::findFirst(Core& core, Found& best, long& work) {
    constexpr long enough = 200'000;
    // Hides the member of that name: these rounds don't count as work of the exact search. At 500
    // for a schedule, there are 400 of them at most.
    long left = enough;
    prices.emplace(plan);
    tune(core, best, left);
    work -= enough - left;
}

void LongPlanSearch::goThrough(Core& core, Found& best, long& work) {
    const long before = work;
    const bool isOver = schedules->run(core, best.cost, work);
    left -= before - work;
    lowest = std::max(lowest, plan.objectiveOf(schedules->leastCost()) - reached);
    if (schedules->cost < best.cost) best = {schedules->cost, schedules->starts, schedules->ways};
    // Otherwise the search stays as it is, and the next call goes on with it.
    if (!isOver && left > 0) return;
    schedules.reset();
    if (!isOver && phasesFollow) usePhases();
}

void LongPlanSearch::usePrices(Core& core, Found& best, long& work) {
    if (areTuned) return tuneForTree(core, best, work);
    if (!prices) prices.emplace(plan);
    areTuned = tune(core, best, work);
    tellTree(core);
}

bool LongPlanSearch::isNew(const std::vector<int>& starts) const {
    return std::find(offered.begin(), offered.end(), starts) == offered.end();
}

// False: the work is done before the prices are.
bool LongPlanSearch::tune(Core& core, Found& best, long& work) {
    constexpr long workOfSchedule = 500;
    while (work > 0 && !core.stopped()) {
        std::optional<GreedySchedule> schedule = GreedySchedule::make(plan, *prices);
        work -= workOfSchedule;
        // Starts that were offered before are passed over, even if they look cheaper: the model
        // may have refused them.
        if (schedule && schedule->cost < best.cost && isNew(schedule->starts))
            best = {schedule->cost, std::move(schedule->starts), std::move(schedule->ways)};
        if (!prices->improve(static_cast<double>(best.cost), work)) return true;
    }
    return false;
}

// One place at a time: the higher in the tree, the more it refutes, if it does.
void LongPlanSearch::tuneForTree(Core& core, Found& best, long& work) {
    constexpr int highest = 3, deepest = 12;
    const std::optional<LongPlanPrices::Starts> place = inTree->takePlace();
    if (!place) return;
    prices->lookOnlyAt(*place);
    constexpr long enough = 10'000'000;
    long left = enough;
    tune(core, best, left);
    work -= enough - left;
    prices->takeBest();
    // Costs are whole numbers: if the best one is 100 and the prices ask for 99.2, a schedule
    // there costs 100 or more.
    const bool isRefuted = prices->least() > static_cast<double>(best.cost) - 1;
    depth = std::clamp(depth + (isRefuted ? -1 : 1), highest, deepest);
    // The place's windows go, but its prices stay and are handed to the tree.
    prices->lookAtAll();
    inTree->addPrices(*prices);
    inTree->waitForPlace(depth);
}

void LongPlanSearch::tellTree(Core& core) {
    constexpr double roundings = 0.1; // at most, of costs up to 2^40
    prices->takeBest();
    // A sum of 41.05 may be a rounded 41 and gives 41, while 41.2 gives 42.
    const Value least = static_cast<Value>(std::ceil(prices->least() - roundings));
    lowest = std::max(lowest, plan.objectiveOf(least) - reached);
    // Posted once; later calls just replace its prices.
    if (!inTree) inTree = &PriceBound::post(core, plan, objective, reached, within);
    inTree->setPrices(*prices);
    if (areTuned) inTree->waitForPlace(depth);
}

} // namespace interval
