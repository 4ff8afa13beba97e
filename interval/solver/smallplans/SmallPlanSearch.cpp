#include "interval/solver/smallplans/SmallPlanSearch.h"
#include <algorithm>
#include <cmath>

namespace interval {

SmallPlanSearch::SmallPlanSearch(SmallPlan all, Variable objective)
    : objective(objective),
      plan(std::move(all)),
      table(plan),
      schedules(plan, table),
      part{plan.windows, std::vector<Value>(plan.orders.size()), 0},
      isDone(!plan.narrow(part.windows)),
      wholePrices(part.prices),
      prices(part.prices) {}

bool SmallPlanSearch::improve(Core& core, Value best, long& work, Values& found) {
    const Value cheapest = plan.costOf(best);
    if (offered < cheapest) refused = std::min(refused, offered);
    offered = SmallPlan::impossible;
    if (cheapest > tooDear) return false;
    isHopeless = false;
    if (!isDone) {
        const long before = work;
        const bool isFound = prove(core, std::min(cheapest, refused) - 1, work, found);
        spent += before - work;
        if (isFound) return true;
    }
    if (!isDone || proven >= cheapest || restricted <= cheapest || work <= 0) return false;
    // What was sought last time is refused if nothing has become better.
    if (cheapest < std::exchange(sought, cheapest) && seek(core, cheapest - 1, work, found)) return true;
    restrict(core, best);
    return false;
}

// Among the schedules that cost at most so much. Each turn of the loop is a step of the work on one part.
bool SmallPlanSearch::prove(Core& core, Value most, long& work, Values& found) {
    constexpr long atOnce = 1'000'000; // then it is asked whether the search is stopped
    while (!isDone && !isHopeless && work > 0 && !core.stopped()) {
        if (part.atLeast > most) {
            nextPart();
            continue;
        }
        proven = std::max(proven, std::min(part.atLeast, others.empty() ? most : others.front().atLeast));
        if (!isPriced) {
            price(most, work);
            continue;
        }
        const long granted = std::min({work, allowance, atOnce});
        long left = granted;
        const CheapSchedules::Answer answer = schedules.next(left);
        work -= granted - left;
        allowance -= granted - left;
        if (answer == CheapSchedules::Answer::found) {
            offered = schedules.cost;
            found = valuesOfFound();
            return true;
        }
        if (answer == CheapSchedules::Answer::none) part.atLeast = std::max(part.atLeast, limit + 1);
        if (answer == CheapSchedules::Answer::none || allowance <= 0) endRound(most);
    }
    if (isDone) proven = std::max(proven, most + 1);
    return false;
}

SmallPlanSearch::Values SmallPlanSearch::valuesOfFound() const {
    Values values;
    for (int task = 0; task < plan.size(); ++task) {
        const Values own = plan.valuesOf(task, schedules.starts[task], schedules.chosen[task]);
        values.insert(values.end(), own.begin(), own.end());
    }
    return values;
}

// The model knows more than the plan. So it is asked after each task whether the schedule fits so far.
bool SmallPlanSearch::seek(Core& core, Value most, long& work, Values& found) {
    constexpr long longest = 3'000'000;
    limit = proven - 1;
    std::vector<SmallPlan::Window> windows = plan.windows;
    if (!plan.narrow(windows) || !table.fill(windows, wholePrices, most)) return false;
    const auto fits = [&](int others, int task) {
        core.backTo(others);
        Literals values;
        for (const auto& [x, value] : plan.valuesOf(task, schedules.starts[task], schedules.chosen[task]))
            values.insert(values.end(), {atLeast(x, value), atMost(x, value)});
        return core.assume(values) && core.propagate();
    };
    const long before = core.work();
    long left = longest;
    auto answer = CheapSchedules::Answer::none;
    for (Value gap = 1; answer == CheapSchedules::Answer::none && limit < most; gap *= 2) {
        limit = std::min(most, proven + gap);
        schedules.begin(limit);
        do {
            long some = 1000;
            answer = schedules.next(some, fits);
            left -= 1000 - some;
        } while (answer == CheapSchedules::Answer::paused && core.work() - before < left && !core.stopped());
    }
    core.backTo(0);
    work -= core.work() - before + longest - left + table.steps();
    if (answer != CheapSchedules::Answer::found) return false;
    found = valuesOfFound();
    return true;
}

// The best solution is for the tree to find. It need not look at starts that no schedule has which costs less than the
// best so far.
void SmallPlanSearch::restrict(Core& core, Value best) {
    constexpr long longest = 1'000'000; // a stop is to be answered at once
    restricted = plan.costOf(best);
    if (table.steps() > longest) return;
    std::vector<SmallPlan::Window> windows = plan.windows;
    if (plan.narrow(windows) && table.fill(windows, wholePrices, restricted - 1))
        plan.restrict(core, table.startsUpTo(restricted - 1), atLeast(objective, best));
}

void SmallPlanSearch::nextPart() {
    isDone = others.empty();
    if (isDone) return;
    std::pop_heap(others.begin(), others.end());
    part = std::move(others.back());
    others.pop_back();
    prices = part.prices;
    isPriced = isWhole = false;
    stride = 0.25;
    vainRounds = 0;
}

void SmallPlanSearch::price(Value most, long& work) {
    if (!table.fill(part.windows, prices, most)) {
        isHopeless = prices == part.prices;
        if (isHopeless) tooDear = most;
        prices = part.prices;
        stride /= 2;
        return;
    }
    work -= table.steps();
    const Value reached = (table.least() + CostTable::fractions - 1) / CostTable::fractions;
    if (reached > part.atLeast) {
        part.atLeast = reached;
        part.prices = prices;
        if (isWhole) wholePrices = prices;
        vainRounds = 0;
    } else {
        ++vainRounds;
    }
    for (int task = 0; task < plan.size(); ++task) part.windows[task] = table.affordableStarts(task);
    if (!plan.narrow(part.windows)) part.atLeast = most + 1;
    if (part.atLeast > most) return;
    isPriced = true;
    gap = 0;
    lookUpTo(isWhole ? part.atLeast : most);
}

void SmallPlanSearch::lookUpTo(Value cost, double share) {
    constexpr long least = 2000;
    limit = cost;
    allowance = static_cast<long>(share * static_cast<double>(table.steps())) + least;
    schedules.begin(limit);
}

// There is none up to the limit, or it takes long to tell. Then there may be one a little above it.
void SmallPlanSearch::endRound(Value most) {
    constexpr int patient = 3;
    constexpr double fine = 0.1, lastShare = 16;
    if (limit < most) {
        gap = 2 * gap + 1;
        return lookUpTo(std::min(most, part.atLeast + gap));
    }
    if (part.atLeast > most) return;
    if (vainRounds >= patient) {
        stride /= 2;
        vainRounds = 0;
        if (stride < fine) return lookUpTo(most, lastShare);
    }
    if (stride < fine) return divide();
    changePrices(most);
    isPriced = false;
}

// An order that the cheapest schedule breaks becomes dearer, one with time to spare cheaper.
void SmallPlanSearch::changePrices(Value most) {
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
    if (square == 0) {
        stride = 0;
        return;
    }
    const double missing = static_cast<double>((most + 1) * CostTable::fractions - table.least());
    for (std::size_t i = 0; i < prices.size(); ++i)
        prices[i] = std::max<Value>(0, prices[i] + std::llround(stride * missing * broken[i] / square));
}

// The order that the cheapest schedule breaks by most: its first task starts early, or else the second one late.
void SmallPlanSearch::divide() {
    std::vector<int> starts(plan.size()), chosen(plan.size());
    table.follow(starts, chosen);
    int task = -1, latest = 0, most = 0;
    for (const auto& [first, second, lag] : plan.orders) {
        const int broken = starts[first] + lag - starts[second];
        if (broken <= most) continue;
        most = broken;
        task = first;
        latest = starts[first] - (broken + 1) / 2;
    }
    if (task < 0) {
        const auto width = [this](int i) { return part.windows[i].last - part.windows[i].first; };
        task = 0;
        for (int i = 1; i < plan.size(); ++i)
            if (width(i) > width(task)) task = i;
        latest = (part.windows[task].first + part.windows[task].last) / 2;
        if (width(task) == 0) return lookUpTo(limit, 1e6); // it can't be divided any more
    }
    isPriced = false;
    Part early = part, late = std::move(part);
    early.windows[task].last = latest;
    late.windows[task].first = latest + 1;
    for (Part* half : {&early, &late}) {
        if (!plan.narrow(half->windows)) continue;
        others.push_back(std::move(*half));
        std::push_heap(others.begin(), others.end());
    }
    nextPart();
}

} // namespace interval
