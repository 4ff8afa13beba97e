/*
 * Finds the best solution by halving the ranges of tied times into boxes and giving each box a
 * price from below. The outer improve takes the cheapest box from the heap `open`, part halves its
 * widest range, and add propagates a half, reads its windows and sums, raises its price and puts
 * it back unless it costs too much. A box too narrow to part becomes `last`, whose priced plan
 * offers schedules one by one; avoid then takes in what the model refuses near the schedule just
 * found. The core goes back to level 0 after each box, so a box carries its own bounds.
 */
#include "interval/solver/smallplans/RulePrices.h"
#include <cmath>

namespace interval {

RulePrices::RulePrices(const Core& core, const SmallPlan& given, Variable objective, Value reached, Literals within)
    : plan(given.inUnits()),
      objective(objective),
      reached(reached),
      origin(plan.timeAt(0)),
      step(plan.timeAt(1) - origin),
      rules(plan.rulesOf(core)) {
    open.push_back({std::move(within), prices.part()});
}

bool RulePrices::suits(const Core& core, const SmallPlan& plan) {
    // Costs are multiplied by TimePrices::fractions when boxes are priced, so they have to stay
    // far below the value that stands for impossible.
    constexpr Value tooHigh = TimePrices::impossible / TimePrices::fractions >> 6; // cost of a schedule
    constexpr Value farthest = Value{1} << 40;
    if (plan.isLong || plan.isAnywhere || plan.inUnits().highestCost() >= tooHigh) return false;
    const TimeRules rules = plan.rulesOf(core);
    const auto isNear = [&](Variable x) { return core.low(x) > -farthest && core.high(x) < farthest; };
    return !rules.variables().empty() && std::all_of(rules.variables().begin(), rules.variables().end(), isNear);
}

Value RulePrices::bound() const {
    // Until improve has set a limit nothing is known, and the bound is the lowest value there is.
    // Later it is the least of the limit, the cheapest open box and the box in `last`, which is no
    // longer in the heap.
    Value least = limit == valueLimit ? -valueLimit : limit;
    if (!open.empty()) least = std::min(least, objectiveOf(open.front()));
    return last ? std::min(least, objectiveOf(last->box)) : least;
}

bool RulePrices::improve(Core& core, Value best, long& work, Values& found) {
    limit = best;
    while (work > 0 && !isStuck && !core.stopped()) {
        if (last && !last->isTooMuch) {
            const Value cheapest = last->plan.costOf(best + reached);
            // Only schedules up to cheapest - 1 count, since one that costs `cheapest` would be no
            // better than `best`. When the rounds have none left at that cost, the whole box is
            // done.
            if (last->rounds.find(core, cheapest - 1, cheapest, work)) {
                found = last->plan.valuesOf(last->rounds.starts(), last->rounds.ways());
                return true;
            }
            if (last->rounds.isDone(cheapest - 1)) last.reset();
        } else if (last) {
            // `last` is emptied before its box is parted, so that the next turn goes on with the
            // heap. Parted as the last one, the box may be halved even where its ranges are no
            // wider than a step.
            const std::unique_ptr<Last> before = std::move(last);
            part(core, std::move(before->box), true, work);
        } else if (open.empty() || objectiveOf(open.front()) >= best) {
            // The heap's front is its cheapest box, so if that one can't beat `best`, the others
            // can't either.
            open.clear();
            break;
        } else {
            std::pop_heap(open.begin(), open.end());
            Box box = std::move(open.back());
            open.pop_back();
            part(core, std::move(box), false, work);
        }
    }
    return false;
}

// What holds in all of the box needn't be told.
bool RulePrices::avoid(const Exhaust& exhaust) {
    const Literals& given = last->box.bounds;
    Literals cell = given; // what comes first is kept in a refusal
    const Literals around = last->plan.around(last->rounds.starts(), last->rounds.ways());
    cell.insert(cell.end(), around.begin(), around.end());
    Literals refusal = exhaust(cell, false);
    const bool isRefused = !refusal.empty();
    std::erase_if(refusal, [&](Literal l) {
        // A bound on this side is negated: -99 stands for an objective of at most 99. If that is
        // refused, the limit falls to 100.
        if (l.side == highSide(objective)) limit = std::min(limit, 1 - l.bound); // nothing better is left there
        const auto implies = [l](Literal other) { return other.side == l.side && other.bound >= l.bound; };
        return variableOf(l.side) == objective || std::any_of(given.begin(), given.end(), implies);
    });
    // If only bounds of the box itself or of the objective were in the refusal, it holds wherever
    // in the box the schedule lies, and the box is finished. Otherwise the rounds exclude what is
    // left of it, and if they can't, the box is parted further.
    if (isRefused && refusal.empty())
        last.reset();
    else
        last->isTooMuch = !last->rounds.exclude(refusal);
    return true;
}

// ---- parts

// Once the tied times have no more than a step each, schedules tell more than halves.
void RulePrices::part(Core& core, Box box, bool isLast, long& work) {
    std::optional<Range> range;
    const bool isPossible = core.assume(box.bounds) && core.propagate();
    if (isPossible) range = widest(core, box, isLast);
    // The range has to be read before this, while the bounds of the box are in force. The halves
    // are assumed from level 0 again by add.
    core.backTo(0);
    if (range) {
        const Value middle = middleOf(*range);
        for (const Literal half : {atMost(range->x, middle), atLeast(range->x, middle + 1)}) {
            Box next = box;
            next.bounds.push_back(half);
            add(core, std::move(next), work);
        }
    } else if (isPossible && !isLast) {
        // This may leave `last` empty, if the priced plan has no schedule; then the box is gone
        // for good.
        last = lastOf(std::move(box));
    } else if (isPossible || core.stopping()) {
        open.push_back(std::move(box));
        std::push_heap(open.begin(), open.end());
        isStuck = !core.stopping(); // it can't be parted, and has too many schedules
    }
}

// Times whose rules cost nothing count less. What comes after the last date is all alike.
std::optional<RulePrices::Range> RulePrices::widest(const Core& core, const Box& box, bool isLast) const {
    constexpr double shareOfOthers = 0.2;
    const auto hasPrice = [&](const TimeSum& own) {
        for (std::size_t i = 0; i < box.part.sums.size(); ++i)
            for (const TimeSum::Part& part : box.part.sums[i].parts)
                if (box.part.prices.sums[i] > 0 && part.time == own.parts[0].time) return true;
        return false;
    };
    std::optional<Range> widest;
    // Ranges have to be wider than a step to be parted, unless the box is the last. A range of
    // four steps without a price counts as 0.8 steps and is left alone.
    double most = isLast ? 0 : static_cast<double>(step);
    for (const Variable x : rules.variables()) {
        const TimeSum& own = rules.sumOf(x);
        const bool isTime = own.parts.size() == 1 && own.parts[0].factor > 0;
        const Value end = plan.timeAt(plan.lastDate) + (isTime ? std::llround(own.constant) : 0);
        const Value low = core.low(x), high = isLast ? core.high(x) : std::clamp(end, low, core.high(x));
        const double width = static_cast<double>(high - low) * (hasPrice(own) ? 1 : shareOfOthers);
        if (width <= most) continue;
        widest = {x, low, high};
        most = width;
    }
    return widest;
}

// At a step, if there is one.
Value RulePrices::middleOf(const Range& range) const {
    const Value middle = range.low + (range.high - range.low) / 2;
    if (range.high - range.low <= 2 * step) return middle;
    const Value shift = origin + std::llround(rules.sumOf(range.x).constant);
    // Rounds to the nearest step, counted from where the rule's constant puts step 0. With steps
    // of 10 and no shift, the range 0 to 37 has its middle at 18 and is parted at 20.
    return floorOf(middle - shift + step / 2, step) * step + shift;
}

// Unless nothing in it counts.
void RulePrices::add(Core& core, Box box, long& work) {
    const long before = core.work();
    const bool isPossible = core.assume(box.bounds) && core.propagate() && look(core, box);
    core.backTo(0);
    work -= core.work() - before;
    // A box is dropped only if it is refuted. If the core was stopped instead, the box stays, with
    // the price it took over from the box it was cut from.
    if (!isPossible && !core.stopping()) return;
    if (isPossible) improve(box, work);
    if (objectiveOf(box) >= limit) return;
    open.push_back(std::move(box));
    std::push_heap(open.begin(), open.end());
}

// What the present bounds leave of the plan's times, and what the rules come to in steps. False: some time has no room.
bool RulePrices::look(const Core& core, Box& box) const {
    std::vector<TimeSum> sums = rules.sumsAt(core);
    std::vector<SmallPlan::Window>& windows = box.part.windows;
    for (const Variable x : rules.variables()) {
        const TimeSum& own = rules.sumOf(x);
        // Both sums are above zero just when a bound is broken: low - x and x - high. So they can
        // be priced like the other sums.
        TimeSum tooLow{{}, static_cast<double>(core.low(x))}, tooHigh{{}, -static_cast<double>(core.high(x))};
        tooLow.add(own, -1);
        tooHigh.add(own, 1);
        for (TimeSum* sum : {&tooLow, &tooHigh}) {
            for (TimeSum::Part& part : sum->parts) part.latest = static_cast<double>(rules.latestOf(core, part.time));
            sums.push_back(std::move(*sum));
        }
        if (own.parts.size() > 1) continue;
        const int time = own.parts[0].time;
        // Rounded outwards, so that the steps on both sides of a solution stay. With steps of 10
        // from origin 0, bounds of 23 and 47 leave steps 2 to 5.
        const Value first = floorOf(rules.earliestOf(core, time) - origin, step);
        const Value latest = ceilOf(rules.latestOf(core, time) - origin, step);
        windows[time].narrow({static_cast<int>(std::min<Value>(first, plan.lastDate)),
                              latest < plan.lastDate ? static_cast<int>(latest) : plan.length});
    }
    const auto inSteps = [this](double time) { return time / static_cast<double>(step); };
    for (TimeSum& sum : sums) {
        for (TimeSum::Part& part : sum.parts) {
            // A time is origin + step * t, so the origin goes into the constant before everything
            // is divided by the step. With origin 100 and step 10, 2 * x - 230 becomes 2 * t - 3.
            sum.constant += part.factor * static_cast<double>(origin);
            part.latest = inSteps(part.latest - static_cast<double>(origin));
        }
        sum.constant = inSteps(sum.constant);
    }
    plan.followOrders(windows);
    // Prices belong to sums by their place. If the number of sums has changed they fit no longer,
    // and start again from zero.
    if (sums.size() != box.part.prices.sums.size()) box.part.prices.sums.assign(sums.size(), 0);
    box.part.sums = std::move(sums);
    return std::all_of(windows.begin(), windows.end(), [](const auto& window) { return window.first <= window.last; });
}

// Better prices, and fewer times. The best solution may be a mixture of schedules that lie a step before and behind it:
// so a dear one counts as long as its neighbour is cheap.
void RulePrices::improve(Box& box, long& work) {
    constexpr int mostTurns = 3;
    constexpr long longest = 1'000'000;
    constexpr Value noticeable = 50; // a share of what is missing
    const Value most = plan.costOf(limit + reached) - 1, before = box.part.least;
    prices.begin(std::move(box.part));
    for (int turn = 0; turn < mostTurns && prices.least() <= most * TimePrices::fractions; ++turn) {
        const Value least = prices.least();
        long left = longest;
        prices.improve(most, left);
        work -= longest - left;
        // Another turn has to be worth it: if 5000 fractions are missing up to the limit, a gain
        // below 100 ends the loop.
        if (prices.least() - least < (most * TimePrices::fractions - least) / noticeable) break;
    }
    box.part = prices.part();
    const std::vector<SmallPlan::Window> cheap = prices.cheapWindows(most);
    for (std::size_t time = 0; time < cheap.size(); ++time) {
        const auto [first, last] = cheap[time];
        // Cheap steps 4 to 7 leave 3 to 8, or up to the plan's length if 8 is the last date or
        // later. A time without cheap steps keeps its window.
        if (first <= last)
            box.part.windows[time].narrow(
                {std::min(first - 1, plan.lastDate), last + 1 < plan.lastDate ? last + 1 : plan.length});
    }
    // The box lies within the one it was cut from, so the earlier bound still holds even if the
    // new prices prove less.
    box.part.least = std::max(box.part.least, before);
}

// None: there is no schedule.
std::unique_ptr<RulePrices::Last> RulePrices::lastOf(Box box) const {
    std::vector<double> own = box.part.prices.sums;
    for (double& price : own) price /= TimePrices::fractions;
    std::optional<SmallPlan> priced = plan.priced(box.part.sums, own, box.part.windows);
    return priced ? std::make_unique<Last>(std::move(box), std::move(*priced)) : nullptr;
}

} // namespace interval
