#include "interval/solver/smallplans/SmallPlanSearch.h"
#include "interval/solver/smallplans/LongPlanSearch.h"
#include "interval/solver/smallplans/RulePrices.h"
#include "interval/solver/smallplans/StockCases.h"
#include <algorithm>

namespace interval {

namespace {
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
        if (std::optional<SmallPlan> alone = SmallPlan::read(core, {{1, lowSide(x)}}, {})) // or it is a task's own time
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
        gain += price * std::clamp<Value>(value - alone.objectiveOf(0), 0, highestGoal);
    }
    return costs;
}
} // namespace

std::unique_ptr<LocalSearch> SmallPlanSearch::make(Core& core, Variable objective, const Literals& within, Value best) {
    std::unique_ptr<LocalSearch> search = make(core, objective, within, best, {});
    const auto* const own = dynamic_cast<SmallPlanSearch*>(search.get());
    if (!own || own->plan.exceptions.empty()) return search;
    const auto makeAnywhere = [objective](Core& core, const Literals& within, Value best) {
        return make(core, objective, within, best, {.exceptions = true});
    };
    std::vector<Literals> cases = own->plan.exceptions;
    return std::make_unique<StockCases>(std::move(search), objective, within, std::move(cases), makeAnywhere);
}

std::unique_ptr<LocalSearch> SmallPlanSearch::make(Core& core, Variable objective, const Literals& within, Value best,
                                                   SmallPlan::Extent extent) {
    if (core.kind(objective) == Kind::real) return nullptr;
    std::unique_ptr<LocalSearch> search;
    Literals all = within;
    if (extent.rules) all.push_back(atMost(objective, best - 1));
    if (core.assume(all) && core.propagate() && core.low(objective) <= best) {
        const std::vector<Reached> goals = reachedGoals(core, within);
        Costs costs = costsOf(core, objective, goals, best, highestPrice);
        std::optional<SmallPlan> plan = SmallPlan::read(core, costs.sum, extent);
        const bool isTooHigh = !plan || (plan->isLong && !LongPlanSearch::suits(*plan));
        if (isTooHigh && !goals.empty()) { // the sum may be too high to reckon with: mostly lower prices do, too
            constexpr Value muchMore = 1 << 10;
            costs = costsOf(core, objective, goals, best, muchMore);
            plan = SmallPlan::read(core, costs.sum, extent);
        }
        if (extent.rules) {
            if (plan && RulePrices::suits(core, *plan))
                search = std::make_unique<RulePrices>(core, *plan, objective, costs.reached, std::move(all));
        } else if (plan && plan->isLong && LongPlanSearch::suits(*plan))
            search = std::make_unique<LongPlanSearch>(std::move(*plan), objective, costs.reached, within);
        else if (plan && !plan->isLong)
            search.reset(new SmallPlanSearch(std::move(*plan), objective, costs.reached, within));
    }
    core.backTo(0);
    return search;
}

SmallPlanSearch::SmallPlanSearch(SmallPlan all, Variable objective, Value reached, const Literals& within)
    : objective(objective), plan(std::move(all)), reached(reached), elsewhere(opposites(within)), rounds(plan) {}

Value SmallPlanSearch::bound() const {
    Value highest = std::min(plan.objectiveOf(rounds.proven()) - reached, validBelow);
    for (const LocalSearch* other :
         std::initializer_list<const LocalSearch*>{finer.get(), whole.get(), stocks.get(), rules.get()})
        if (other) highest = std::max(highest, other->bound());
    return highest;
}

bool SmallPlanSearch::wantsTree() const {
    return asked && asked != stocks.get() ? asked->wantsTree() : isDone || spent > patience();
}

bool SmallPlanSearch::improve(Core& core, Value best, long& work, Values& found) {
    const Value cheapest = plan.costOf(best + reached);
    asked = successor(core, best, cheapest);
    const long before = work;
    if (asked) {
        const bool isBetter = asked->improve(core, best, work, found);
        spent += before - work;
        return isBetter;
    }
    if (refused != SmallPlan::impossible && core.work() > retryAt) retry(core);
    const Value most = std::min(cheapest, refused) - 1;
    const bool isBetter = rounds.find(core, most, cheapest, work);
    spent += before - work;
    if (isBetter) {
        found = plan.valuesOf(rounds.starts(), rounds.ways());
        return true;
    }
    isDone = rounds.isDone(most);
    if (isDone && work > 0 && rounds.proven() < cheapest && restricted > cheapest) restrict(core, best);
    return false;
}

// ---- refused schedules

// Who goes on, if the model has refused something cheaper.
LocalSearch* SmallPlanSearch::successor(Core& core, Value best, Value cheapest) {
    constexpr long longestFiner = 100'000'000; // the tree may tell sooner
    if (isForRules(core, best)) return rules.get();
    if (refused >= cheapest) return nullptr;
    const bool isProven = rounds.isDone(refused - 1);
    if (isForFiner() && isProven && !makeFiner(core, best)) {
        beginAgain();
        return nullptr;
    }
    if (plan.leavesOut && !isForFiner() && !finer && !std::exchange(knowsWhole, true))
        whole = make(core, objective, opposites(elsewhere), best,
                     {.all = true, .moments = plan.partsOfStep() > 1, .exceptions = plan.exceptions.empty()});
    if (finer && (plan.isAnywhere || finer->spent < longestFiner)) return finer.get();
    if (whole) return whole.get();
    return stocks && isProven && !stocks->isOver() ? stocks.get() : nullptr;
}

// Where rules tie times, it takes turns with all others, the tree among them: mostly it is much faster.
bool SmallPlanSearch::isForRules(Core& core, Value best) {
    constexpr int patience = 6;
    constexpr long share = 4;
    if (timesRefused >= patience && !std::exchange(knowsRules, true))
        rules = make(core, objective, opposites(elsewhere), best, {.all = true, .exceptions = true, .rules = true});
    const long now = core.work() + spent;
    (rules && asked == rules.get() ? workOfRules : workOfOthers) += now - std::exchange(workBefore, now);
    return rules && !rules->wantsTree() && workOfRules <= share * workOfOthers;
}

bool SmallPlanSearch::makeFiner(Core& core, Value best) {
    knowsFiner = true;
    std::unique_ptr<LocalSearch> search =
        make(core, objective, opposites(elsewhere), best,
             {.all = !plan.leavesOut, .moments = true, .exceptions = plan.exceptions.empty()});
    auto* const own = dynamic_cast<SmallPlanSearch*>(search.get());
    if (!own || own->plan.partsOfStep() == 1) return false;
    search.release();
    finer.reset(own);
    finer->validBelow = validBelow;
    finer->rounds.beginFrom(rounds);
    return true;
}

bool SmallPlanSearch::avoid(const Exhaust& exhaust) {
    if (asked) return asked->avoid(exhaust);
    ++timesRefused;
    const bool isForOther = (plan.isAnywhere && (plan.leavesOut || isForFiner())) || lacksStock();
    if (!isForOther && exclude(refusalOfPresent(exhaust))) return true;
    refused = std::min(refused, rounds.cost());
    return isForOther;
}

// The fewer tasks it is about, the more schedules it excludes. So each is left out where the others are refused all the
// same: as long as that takes less than to find schedules.
Literals SmallPlanSearch::refusalOfPresent(const Exhaust& exhaust) {
    constexpr long easy = 1'000'000, workInVain = 300'000;
    Literals refusal = exhaust(plan.around(rounds.starts(), rounds.ways()), false);
    for (int task = 0; task < plan.size() && easy + triedInVain * workInVain < spent; ++task) {
        Literals others = refusal;
        const std::size_t ofTask = std::erase_if(others, [&](Literal l) {
            const std::optional<SmallPlan::Condition> condition = plan.conditionOf(l);
            return condition && condition->task == task;
        });
        if (ofTask == 0) continue;
        if (Literals fewer = exhaust(others, true); !fewer.empty())
            refusal = std::move(fewer);
        else
            ++triedInVain;
    }
    return refusal;
}

// Then prices can tell more of it.
bool SmallPlanSearch::lacksStock() {
    if (stocks) return !stocks->isOver() && stocks->add(rounds.starts(), rounds.ways(), rounds.cost());
    auto prices = std::make_unique<StockPrices>(plan, reached);
    if (!prices->add(rounds.starts(), rounds.ways(), rounds.cost())) return false;
    stocks = std::move(prices);
    return true;
}

// What these bounds have in common with the schedule. False: they don't tell enough.
bool SmallPlanSearch::exclude(const Literals& together) {
    Literals own;
    Value below = valueLimit;
    for (const Literal l : together) {
        const auto isGiven = [l](Literal other) { return (~other).side == l.side && (~other).bound >= l.bound; };
        if (l.side == highSide(objective))
            below = std::min(below, 1 - l.bound);
        else if (std::none_of(elsewhere.begin(), elsewhere.end(), isGiven))
            own.push_back(l);
    }
    if (!rounds.exclude(own)) return false;
    validBelow = std::min(validBelow, below);
    isDone = false;
    return true;
}

// By now the model may know why it refused that schedule. In between, the tree had as much time.
void SmallPlanSearch::retry(const Core& core) {
    constexpr long firstPause = 10'000'000;
    const bool isDue = retryAt > 0;
    pause = std::max(2 * pause, firstPause);
    retryAt = core.work() + pause;
    if (!isDue || !rounds.canExclude()) return;
    beginAgain();
}

void SmallPlanSearch::beginAgain() {
    refused = SmallPlan::impossible;
    isDone = false;
    rounds.beginAgain();
}

// The best solution is for the tree to find. It need not look at starts that no schedule has which costs less than the
// best so far. Where only those near steps were excluded, others may be as good as the best one.
void SmallPlanSearch::restrict(Core& core, Value best) {
    if (plan.isBestNearSteps() && (rounds.excludesAny() || !plan.exceptions.empty())) return;
    restricted = plan.costOf(best + reached);
    Literals unless = elsewhere;
    unless.push_back(atLeast(objective, std::min(best, validBelow)));
    const std::vector<std::vector<char>> possible = rounds.possibleStarts(restricted);
    for (int task = 0; task < plan.size(); ++task) plan.restrict(core, task, possible[task], unless);
}

} // namespace interval
