/*
 * Drives the search for a cheap schedule as a loop of rounds, which stops when the work is used up
 * and is taken up again by the next find(). Each round settles on a part, betters its prices until
 * that gains little, and lets the schedules run with a limited width. The end of a round raises
 * what is proven for the part and decides whether to go on wider, to halve the part or to leave
 * it. Prices, schedules and flags belong to the present part, so a change of part has to reset
 * them together.
 */
#include "interval/solver/smallplans/PlanRounds.h"
#include <algorithm>

namespace interval {

static constexpr std::size_t narrowest = 10, growth = 4;

PlanRounds::PlanRounds(const SmallPlan& plan)
    : plan(plan),
      refusals(plan),
      prices(plan, refusals),
      parts(prices),
      schedules(plan, prices, refusals),
      width(narrowest) {}

void PlanRounds::beginFrom(const PlanRounds& coarser) {
    // Refusals are taken over even where the tasks differ and nothing else can be used.
    refusals.add(coarser.refusals);
    if (!plan.hasTasksOf(coarser.plan)) return; // since then, the search found out that others take part
    prices.begin(pricesOf(coarser));
    const int parts = plan.partsOfStep();
    TimePrices::Part near = prices.part(); // the best schedule mostly lies beside the one in whole steps
    for (int task = 0; task < plan.size(); ++task) {
        // With 4 parts, start 5 in whole steps becomes 20, and the window goes from 18 to 21.
        const int start = coarser.starts()[task] * parts;
        near.windows[SmallPlan::startOf(task)].narrow({start - parts / 2, start + parts / 2 - 1});
    }
    this->parts.beginWith(std::move(near));
    hasBestPrices = true;
    const Value least = coarser.plan.objectiveOf(coarser.proven()), ofMoments = coarser.plan.costOfMoments();
    schedules.setLeastInSteps(plan.costOf(least - 2 * ofMoments) - 1);
}

// Half-way between two steps, a price counts for the same tasks as in whole steps: none starts or ends there but by the
// few moments that it has to wait for others.
TimePrices::Part PlanRounds::pricesOf(const PlanRounds& coarser) const {
    const SmallPlan& other = coarser.plan;
    // A unit of cost may be worth more in one plan than in the other: if it makes 6 of the
    // objective there and 2 here, prices are tripled.
    const Value times = (other.objectiveOf(1) - other.objectiveOf(0)) / (plan.objectiveOf(1) - plan.objectiveOf(0));
    const auto fill = [&](const std::vector<Value>& from, std::vector<Value>& to) {
        const std::size_t step = static_cast<std::size_t>(plan.partsOfStep());
        // With 4 parts, the prices of steps 0, 1 and 2 go to 1, 5 and 9, and the places between
        // keep theirs. The condition keeps the last index inside `to`.
        for (std::size_t t = 0; t < from.size() && t * step + step / 2 <= to.size(); ++t)
            to[t * step + step / 2 - 1] = times * from[t];
    };
    const TimePrices::Prices own = coarser.prices.part().prices;
    TimePrices::Part part = prices.part();
    const auto& limits = prices.limits();
    for (std::size_t i = 0; i < limits.size(); ++i) {
        // The two plans may number their limits differently, so they are matched by content; one
        // without a match keeps its price.
        const auto isSame = [&](const WorkLimit& limit) {
            return limit.kinds == limits[i].kinds && limit.together == limits[i].together;
        };
        const auto& all = coarser.prices.limits();
        const auto same = std::find_if(all.begin(), all.end(), isSame);
        if (same != all.end()) fill(own.time[same - all.begin()], part.prices.time[i]);
    }
    for (std::size_t i = 0; i < plan.orders.size(); ++i) {
        const auto isSame = [&](const SmallPlan::Order& order) {
            return order.first == plan.orders[i].first && order.second == plan.orders[i].second;
        };
        const auto same = std::find_if(other.orders.begin(), other.orders.end(), isSame);
        if (same != other.orders.end()) fill(own.orders[same - other.orders.begin()], part.prices.orders[i]);
    }
    return part;
}

bool PlanRounds::find(Core& core, Value most, Value cheapest, long& work) {
    constexpr long atOnce = 1'000'000; // then it is asked whether the search is stopped
    while (!parts.areDone(most) && schedules.cost > most && work > 0 && !core.stopped()) {
        // False means that the part was proven too dear, so the loop looks again at what is left
        // to do. A round that an earlier call cut short goes on here with its old limit.
        if (!isRunning && !beginRound(most, cheapest, work)) continue;
        const long granted = std::min(work, atOnce);
        long left = granted;
        if (schedules.run(left)) endRound();
        work -= granted - left;
    }
    return schedules.cost <= most;
}

bool PlanRounds::exclude(const Literals& together) {
    if (!refusals.add(together, schedules.starts, schedules.ways)) return false;
    // One size narrower, as from 640 to 160, but not the narrowest again: the width reached so far
    // still tells how hard the part is.
    width = std::max(width / growth, narrowest);
    beginAgain();
    return true;
}

void PlanRounds::beginAgain() {
    schedules.begin();
    parts.openAll();
    isRunning = hasBestPrices = isTooMuch = false;
}

// False: there is no schedule so cheap in this part.
bool PlanRounds::beginRound(Value most, Value cheapest, long& work) {
    constexpr long longest = 1'000'000;
    constexpr Value noticeable = 50; // a share of what is missing
    choosePart(most, cheapest, work);
    // Kept from before the prices change, since the schedules are told below whether they did.
    const bool hadBestPrices = hasBestPrices;
    if (!hadBestPrices) {
        const Value before = prices.least();
        long left = longest;
        prices.improve(most, left);
        prices.narrow(cheapest - 1);
        work -= longest - left;
        // If the bound was 1000 and 2000 is needed, a gain of less than 20 ends the work on prices
        // for this part.
        hasBestPrices = prices.least() - before < (most * TimePrices::fractions - before) / noticeable;
    }
    limit = most;
    // The prices give a lower bound, so above the limit no schedule of this part can cost `limit`
    // or less, and limit + 1 is proven without a round.
    isRunning = prices.least() <= limit * TimePrices::fractions;
    if (isRunning)
        schedules.beginRound(limit, width, !hadBestPrices);
    else
        parts.prove(limit + 1);
    return isRunning;
}

void PlanRounds::choosePart(Value most, Value cheapest, long& work) {
    // The flag is used up even if halving fails; the present part then goes on unless it is done.
    const bool isHalved = std::exchange(isTooMuch, false) && parts.halve(most, work);
    if (!isHalved && !parts.isPresentDone(most)) return;
    if (!isHalved) parts.turn(most, cheapest);
    schedules.begin();
    leftBefore = 0;
    width = narrowest;
    hasBestPrices = false;
}

// Wider rounds end what is left of most parts. Where they only find ever more, halves are sooner done.
void PlanRounds::endRound() {
    constexpr std::size_t widest = 640, widestOfPart = 160, many = 4000;
    const std::size_t left = schedules.left();
    const Value seen = std::min(schedules.cost, limit + 1), leftOut = schedules.leftOut();
    // With a limit of 100 and nothing found, 101 is proven if what was left out costs 105 at
    // least, but only 97 if that is its least cost.
    parts.prove(std::min(seen, leftOut));
    const bool isGrowing = left > many && left > 2 * leftBefore;
    isTooMuch = leftOut < seen && (left == 0 || (isGrowing && width >= (parts.areSeveral() ? widestOfPart : widest)));
    leftBefore = left;
    isRunning = false;
    width *= growth;
    // The next round goes on from these, four times as wide.
    if (left > 0) return;
    if (schedules.makeRoom()) {
        isTooMuch = false;
        return;
    }
    schedules.end();
    parts.endPresent();
}

std::vector<std::vector<char>> PlanRounds::possibleStarts(Value cheapest) const {
    // In the finer unit of the prices; a schedule as dear as `cheapest` is already too dear.
    const Value limitOfCost = (cheapest - 1) * TimePrices::fractions;
    std::vector<std::vector<char>> possible(plan.size(), std::vector<char>(plan.length));
    // A copy, as the prices of the present part are still needed by its rounds.
    TimePrices own = prices;
    for (TimePrices::Part& part : parts.cheaperThan(cheapest)) {
        own.begin(std::move(part));
        for (int task = 0; task < plan.size(); ++task) {
            // The least cost of the rest plus that of one start bounds every schedule of the part
            // with this start. One part that allows it is enough, so marks are only ever added.
            const Value others = own.leastWithout(task);
            for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way)
                for (int start = 0; start < plan.length; ++start)
                    if (others + own.of(task, way, start) <= limitOfCost) possible[task][start] = true;
        }
    }
    return possible;
}

} // namespace interval
