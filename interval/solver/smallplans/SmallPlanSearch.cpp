#include "interval/solver/smallplans/SmallPlanSearch.h"
#include "interval/solver/smallplans/LongPlanSearch.h"
#include <algorithm>

namespace interval {

namespace {
constexpr std::size_t narrowest = 10, growth = 4;

// What a plan adds up: its objective, and goals that were reached before and have to stay as good. These need no rule
// of their own: to fall behind in one costs more than all else can gain.
struct Costs {
    std::vector<SidePart> sum;
    Value reached = 0; // what those goals cost
};

constexpr Value highestPrice = Value{1} << 24, highestGoal = Value{1} << 36; // their products add up

struct Reached {
    Variable goal;
    Value behindRoot; // how much better it could be if the others didn't matter: nothing for the first one
    SmallPlan alone;
};

std::vector<Reached> reachedGoals(Core& core, const Literals& within) {
    constexpr std::size_t mostBounds = 6; // of a few goals; more belong to a part of the plan
    std::vector<Reached> goals;
    if (within.size() > mostBounds) return goals;
    for (const Literal l : within) {
        const Variable x = variableOf(l.side);
        const auto isKnown = [x](const Reached& other) { return other.goal == x; };
        if (core.kind(x) == Kind::real || !core.fixed(x) || std::any_of(goals.begin(), goals.end(), isKnown)) continue;
        if (std::abs(core.low(x)) > highestGoal) continue;
        if (std::optional<SmallPlan> alone = SmallPlan::read(core, {{1, lowSide(x)}})) // or it is a task's own time
            goals.push_back({x, core.low(x) - core.rootBound(lowSide(x)), std::move(*alone)});
    }
    std::stable_sort(goals.begin(), goals.end(),
                     [](const Reached& a, const Reached& b) { return a.behindRoot > b.behindRoot; });
    return goals;
}

// A goal's price is at most so many times that of the one after it.
Costs costsOf(const Core& core, Variable objective, const std::vector<Reached>& goals, Value best, Value mostTimes) {
    constexpr Value highestGain = Value{1} << 40;
    Costs costs{{{1, lowSide(objective)}}};
    Value gain = std::min(best - core.low(objective), highestGain), price = 1;
    for (const auto& [goal, behindRoot, alone] : goals) {
        const Value value = core.low(goal), next = alone.objectiveOf(alone.costOf(value + 1));
        price = std::min({gain / std::max<Value>(next - value, 1) + 1, price * mostTimes, highestPrice});
        costs.sum.push_back({price, lowSide(goal)});
        costs.reached += price * value;
        gain += price * std::min(value - alone.objectiveOf(0), highestGoal);
    }
    return costs;
}
} // namespace

std::unique_ptr<LocalSearch> SmallPlanSearch::make(Core& core, Variable objective, const Literals& within, Value best,
                                                   SmallPlan::Extent extent) {
    if (core.kind(objective) == Kind::real) return nullptr;
    std::unique_ptr<LocalSearch> search;
    if (core.assume(within) && core.propagate() && core.low(objective) <= best) {
        const std::vector<Reached> goals = reachedGoals(core, within);
        Costs costs = costsOf(core, objective, goals, best, highestPrice);
        std::optional<SmallPlan> plan = SmallPlan::read(core, costs.sum, extent);
        const bool isTooHigh = !plan || (plan->isLong && !LongPlanSearch::suits(*plan));
        if (isTooHigh && !goals.empty()) { // the sum may be too high to reckon with: mostly lower prices do, too
            constexpr Value muchMore = 1 << 10;
            costs = costsOf(core, objective, goals, best, muchMore);
            plan = SmallPlan::read(core, costs.sum, extent);
        }
        if (plan && plan->isLong && LongPlanSearch::suits(*plan))
            search = std::make_unique<LongPlanSearch>(std::move(*plan), objective, costs.reached, within);
        else if (plan && !plan->isLong)
            search.reset(new SmallPlanSearch(std::move(*plan), objective, costs.reached, within));
    }
    core.backTo(0);
    return search;
}

SmallPlanSearch::SmallPlanSearch(SmallPlan all, Variable objective, Value reached, const Literals& within)
    : objective(objective),
      plan(std::move(all)),
      reached(reached),
      elsewhere(opposites(within)),
      refusals(plan),
      prices(plan, refusals),
      parts(prices),
      schedules(plan, prices, refusals),
      width(narrowest) {}

bool SmallPlanSearch::improve(Core& core, Value best, long& work, Values& found) {
    constexpr long atOnce = 1'000'000; // then it is asked whether the search is stopped
    const Value cheapest = plan.costOf(best + reached);
    if (plan.leavesOut && refused < cheapest && !std::exchange(knowsWhole, true))
        whole = make(core, objective, opposites(elsewhere), best, SmallPlan::Extent::all);
    asksWhole = whole && refused < cheapest;
    if (asksWhole) return whole->improve(core, best, work, found);
    if (refused != SmallPlan::impossible && core.work() > retryAt) retry(core);
    const Value most = std::min(cheapest, refused) - 1;
    const long before = work;
    while (!parts.areDone(most) && schedules.cost > most && work > 0 && !core.stopped()) {
        if (!isRunning && !beginRound(most, cheapest, work)) continue;
        const long granted = std::min(work, atOnce);
        long left = granted;
        if (schedules.run(left)) endRound();
        work -= granted - left;
    }
    spent += before - work;
    if (schedules.cost <= most) {
        found = plan.valuesOf(schedules.starts, schedules.ways);
        return true;
    }
    isDone = parts.areDone(most);
    if (isDone && work > 0 && parts.proven() < cheapest && restricted > cheapest) restrict(core, best);
    return false;
}

bool SmallPlanSearch::avoid(const std::function<Literals(const Literals&)>& exhaust) {
    if (asksWhole) return whole->avoid(exhaust);
    if (plan.isAnywhere && plan.leavesOut) {
        refused = std::min(refused, schedules.cost);
        return true;
    }
    Literals own;
    Value below = valueLimit;
    for (const Literal l : exhaust(plan.around(schedules.starts, schedules.ways))) {
        const auto isGiven = [l](Literal other) { return (~other).side == l.side && (~other).bound >= l.bound; };
        if (l.side == highSide(objective))
            below = std::min(below, 1 - l.bound);
        else if (std::none_of(elsewhere.begin(), elsewhere.end(), isGiven))
            own.push_back(l);
    }
    if (!refusals.add(own, schedules.starts, schedules.ways)) {
        refused = std::min(refused, schedules.cost);
        return false;
    }
    validBelow = std::min(validBelow, below);
    width = std::max(width / growth, narrowest);
    beginAgain();
    return true;
}

void SmallPlanSearch::beginAgain() {
    schedules.begin();
    parts.openAll();
    isRunning = isDone = hasBestPrices = isTooMuch = false;
}

// By now the model may know why it refused that schedule. In between, the tree had as much time.
void SmallPlanSearch::retry(const Core& core) {
    constexpr long firstPause = 10'000'000;
    const bool isDue = retryAt > 0;
    pause = std::max(2 * pause, firstPause);
    retryAt = core.work() + pause;
    if (!isDue || refusals.isFull()) return;
    refused = SmallPlan::impossible;
    beginAgain();
}

// False: there is no schedule so cheap in this part.
bool SmallPlanSearch::beginRound(Value most, Value cheapest, long& work) {
    constexpr long longest = 1'000'000;
    constexpr Value noticeable = 50; // a share of what is missing
    choosePart(most, cheapest, work);
    const bool hadBestPrices = hasBestPrices;
    if (!hadBestPrices) {
        const Value before = prices.least();
        long left = longest;
        prices.improve(most, left);
        prices.narrow(cheapest - 1);
        work -= longest - left;
        hasBestPrices = prices.least() - before < (most * TimePrices::fractions - before) / noticeable;
    }
    limit = most;
    isRunning = prices.least() <= limit * TimePrices::fractions;
    if (isRunning)
        schedules.beginRound(limit, width, !hadBestPrices);
    else
        parts.prove(limit + 1);
    return isRunning;
}

void SmallPlanSearch::choosePart(Value most, Value cheapest, long& work) {
    const bool isHalved = std::exchange(isTooMuch, false) && parts.halve(most, work);
    if (!isHalved && !parts.isPresentDone(most)) return;
    if (!isHalved) parts.turn(most, cheapest);
    schedules.begin();
    leftBefore = 0;
    width = narrowest;
    hasBestPrices = false;
}

// Wider rounds end what is left of most parts. Where they only find ever more, halves are sooner done.
void SmallPlanSearch::endRound() {
    constexpr std::size_t widest = 640, widestOfPart = 160, many = 4000;
    const std::size_t left = schedules.left();
    const Value seen = std::min(schedules.cost, limit + 1), leftOut = schedules.leftOut();
    parts.prove(std::min(seen, leftOut));
    const bool isGrowing = left > many && left > 2 * leftBefore;
    isTooMuch = leftOut < seen && (left == 0 || (isGrowing && width >= (parts.areSeveral() ? widestOfPart : widest)));
    leftBefore = left;
    isRunning = false;
    width *= growth;
    if (left > 0) return;
    schedules.end();
    parts.endPresent();
}

// The best solution is for the tree to find. It need not look at starts that no schedule has which costs less than the
// best so far.
void SmallPlanSearch::restrict(Core& core, Value best) {
    restricted = plan.costOf(best + reached);
    const Value limitOfCost = (restricted - 1) * TimePrices::fractions;
    Literals unless = elsewhere;
    unless.push_back(atLeast(objective, std::min(best, validBelow)));
    std::vector<std::vector<char>> possible(plan.size(), std::vector<char>(plan.length));
    TimePrices own = prices;
    for (TimePrices::Part& part : parts.cheaperThan(restricted)) {
        own.begin(std::move(part));
        for (int task = 0; task < plan.size(); ++task) {
            const Value others = own.leastWithout(task);
            for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way)
                for (int start = 0; start < plan.length; ++start)
                    if (others + own.of(task, way, start) <= limitOfCost) possible[task][start] = true;
        }
    }
    for (int task = 0; task < plan.size(); ++task) plan.restrict(core, task, possible[task], unless);
}

} // namespace interval
