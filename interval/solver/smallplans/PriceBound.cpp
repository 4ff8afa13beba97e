/*
 * Bounds the objective from below by adding up the least that each task can cost under given
 * prices, and cuts off task times that would cost too much. setPrices() turns each set of prices
 * into tables that give the least cost over a range of steps at once; propagate() applies the sets
 * one after the other. explain() later repeats the same sums with the bounds of that earlier
 * moment, and spends what they exceed the need by on weaker reasons. Both therefore have to round
 * and map times to steps alike.
 */
#include "interval/solver/smallplans/PriceBound.h"
#include <algorithm>
#include <bit>
#include <cmath>

namespace interval {

namespace {
constexpr Value parts = 64; // of the objective
// Far below the largest Value, so that adding to it doesn't overflow.
constexpr Value impossible = Value{1} << 58;
constexpr int boundsObjective = 0; // the note; then come each task's first and last time, and the same by other prices

// Infinity can't be cast to an integer, hence its own case. The rest is rounded down and lowered
// by one more, so that inexact doubles don't make a bound too high: 2.5 becomes 159, not 160.
Value partsOf(double cost) { return cost == HUGE_VAL ? impossible : static_cast<Value>(std::floor(cost * parts)) - 1; }
} // namespace

PriceBound::PriceBound(const SmallPlan& plan, Variable objective, Value reached, Literals within)
    : objective(objective),
      within(std::move(within)),
      constant(plan.objectiveOf(0) - reached),
      lastDate(plan.lastDate) {
    for (int i = 0; i < plan.size(); ++i) {
        tasks.push_back({plan.timeOfTask(i), {}});
        for (const SmallPlan::Way& way : plan.tasks[i].ways) {
            // If a task is known by its finish, its time lies a duration after its start; `later`
            // is subtracted to get the start.
            tasks[i].ways.push_back({{}, plan.isKnownByFinish(i) ? way.duration : 0, {}});
            for (const int team : way.teams) tasks[i].ways.back().teams.push_back(plan.choicesOf(i, team));
        }
    }
    rank = Rank::sets;
    decidesByOrders = true;
}

PriceBound& PriceBound::post(Core& core, const SmallPlan& plan, Variable objective, Value reached,
                             const Literals& within) {
    std::unique_ptr<PriceBound> bound(new PriceBound(plan, objective, reached, within));
    PriceBound& posted = *bound;
    std::vector<Side> watched{highSide(objective)};
    for (const Literal l : within) watched.push_back(l.side);
    const auto watch = [&](Term term) { watched.insert(watched.end(), {term.side, opposite(term.side)}); };
    for (const Task& task : bound->tasks) {
        watch(task.time);
        // Only the terms of the first team of the first way are watched, and addChoices() takes
        // its reasons from the same ones. This relies on the other teams and ways choosing by the
        // same terms, and on each task having a way with a team.
        for (const Team::Choice& choice : task.ways[0].teams[0]) watch(choice.term);
    }
    core.post(std::move(bound), watched);
    return posted;
}

void PriceBound::addPrices(const LongPlanPrices& prices) {
    constexpr int most = 8;
    // Set 0 is left to setPrices(); these go to 1 up to 8, and the ninth replaces the first.
    setPrices(1 + added++ % most, prices);
}

void PriceBound::setPrices(int set, const LongPlanPrices& prices) {
    if (set >= static_cast<int>(bases.size())) {
        bases.resize(set + 1);
        for (Task& task : tasks)
            for (Way& way : task.ways) way.costs.resize(set + 1);
    }
    // One step length and number of steps serve all sets, so prices given later have to agree in
    // both.
    length = prices.stepLength();
    count = prices.steps();
    double others = prices.least();
    for (int i = 0; i < static_cast<int>(tasks.size()); ++i) {
        // What remains belongs to no task: if the whole is 100 at least and two tasks have 30 and
        // 50 of it, the base is 20.
        others -= prices.leastOf(i);
        for (int way = 0; way < static_cast<int>(tasks[i].ways.size()); ++way) {
            std::vector<std::vector<Cost>>& leasts = tasks[i].ways[way].costs[set].leasts;
            leasts.assign(1, {});
            for (const double cost : prices.leastBySteps(i, way)) leasts[0].push_back(partsOf(cost));
            // Level k holds the least of 2^k steps from each step on, made of two halves of the
            // level before. With 5 steps, the levels have 5, 4 and 2 entries.
            for (int half = 1; 2 * half <= count; half *= 2) {
                const std::vector<Cost>& before = leasts.back();
                std::vector<Cost> next(count - 2 * half + 1);
                for (int step = 0; step < static_cast<int>(next.size()); ++step)
                    next[step] = std::min(before[step], before[step + half]);
                leasts.push_back(std::move(next));
            }
        }
    }
    bases[set] = partsOf(others);
    cost = 10 * static_cast<int>(tasks.size() * bases.size());
}

// ---- what a task costs at least

PriceBound::Cost PriceBound::Costs::least(Steps steps) const {
    if (steps.first > steps.last) return impossible;
    // Two ranges of the same level cover the steps, and may overlap since a minimum isn't harmed
    // by that. For steps 2 to 6, level 2 gives 2 to 5 and 3 to 6.
    const int level = std::bit_width(static_cast<unsigned>(steps.last - steps.first + 1)) - 1;
    return std::min(leasts[level][steps.first], leasts[level][steps.last + 1 - (1 << level)]);
}

int PriceBound::Costs::skipUp(Steps steps, Cost cost) const {
    int first = steps.first;
    // Jumps over blocks without a cheaper step, the large ones first. For costs 9, 9, 4, 9 and a
    // cost of 5, it passes two at once and stops at step 2. If none is cheaper, the result is last
    // + 1, or first - 1 in skipDown().
    for (int level = static_cast<int>(leasts.size()); level-- > 0;)
        while (first + (1 << level) - 1 <= steps.last && leasts[level][first] >= cost) first += 1 << level;
    return first;
}

int PriceBound::Costs::skipDown(Steps steps, Cost cost) const {
    int last = steps.last;
    for (int level = static_cast<int>(leasts.size()); level-- > 0;)
        while (last + 1 - (1 << level) >= steps.first && leasts[level][last + 1 - (1 << level)] >= cost)
            last -= 1 << level;
    return last;
}

// None before the first one.
PriceBound::Steps PriceBound::stepsOf(const Way& way, Times times) const {
    const auto stepOf = [&](Value time, int least) {
        // The high end may become -1, which leaves an empty range if the time is up before the
        // first step.
        return static_cast<int>(std::clamp<Value>(floorOf(time - way.later, length), least, count - 1));
    };
    const Steps steps{stepOf(times.low, 0), stepOf(times.high, -1)};
    const int lastStep = lastDate / length;
    // From the step of lastDate on, a time may stand for any later step. If that is step 6 of 9,
    // then 4 to 6 becomes 4 to 8, and 7 to 7 becomes 6 to 8.
    return steps.last < lastStep ? steps : Steps{std::min(steps.first, lastStep), count - 1};
}

template <class Bound>
bool PriceBound::isPossible(const Way& way, const Bound& bound) {
    // One team is enough, but each of its choices must still be within the bounds of its term. The
    // bound of the opposite side is the negated upper bound: with a variable from 0 to 3 and
    // offset 2, values 2 to 5 pass.
    return std::any_of(way.teams.begin(), way.teams.end(), [&](const std::vector<Team::Choice>& choices) {
        return std::all_of(choices.begin(), choices.end(), [&](const Team::Choice& choice) {
            const auto& [term, value] = choice;
            return bound(term.side) + term.offset <= value && value <= term.offset - bound(opposite(term.side));
        });
    });
}

template <class Bound>
PriceBound::Times PriceBound::timesOf(const Task& task, const Bound& bound) {
    return {bound(task.time.side) + task.time.offset, task.time.offset - bound(opposite(task.time.side))};
}

template <class Bound>
PriceBound::Cost PriceBound::least(int set, const Task& task, const Bound& bound, Times times) const {
    Cost least = impossible;
    for (const Way& way : task.ways)
        if (isPossible(way, bound)) least = std::min(least, way.costs[set].least(stepsOf(way, times)));
    return least;
}

// ---- what follows

// So much the tasks and all else have to cost before the objective can't be less.
PriceBound::Cost PriceBound::sumFor(Value least) const {
    constexpr Value farAway = Value{1} << 50; // no plan costs as much
    // The smallest sum that rounds up to `least`: for 3 and a constant of 0 it is 129, as 128
    // parts make only 2. The cap keeps an unlimited objective from overflowing.
    return (std::min(least, farAway) - 1 - constant) * parts + 1;
}

bool PriceBound::propagate(Core& core) {
    // The prices hold only under the literals of `within`, so nothing follows until each is true.
    if (count == 0 || std::any_of(within.begin(), within.end(), [&](Literal l) { return !core.isTrue(l); }))
        return true;
    for (int set = 0; set < static_cast<int>(bases.size()); ++set)
        if (!propagate(core, set)) return false;
    // Taken once, after the sets have narrowed the times, and then the request is cleared.
    if (core.level() == levelOfPlace) {
        place = possibleStarts(core);
        levelOfPlace = -1;
    }
    return true;
}

LongPlanPrices::Starts PriceBound::possibleStarts(const Core& core) const {
    constexpr SmallPlan::Window none{1, 0};
    const int end = length * count;
    const auto bound = [&](Side side) { return core.bound(side); };
    LongPlanPrices::Starts all;
    for (const Task& task : tasks) {
        const Times times = timesOf(task, bound);
        all.emplace_back();
        for (const Way& way : task.ways) {
            const auto startAt = [&](Value time) {
                return static_cast<int>(std::clamp<Value>(time - way.later, -1, end));
            };
            SmallPlan::Window starts{startAt(times.low), startAt(times.high)};
            if (starts.last >= lastDate) starts = {std::min(starts.first, lastDate), end};
            // An impossible way gets an empty window instead of being skipped, so that the index
            // still tells the way.
            all.back().push_back(isPossible(way, bound) ? starts : none);
        }
    }
    return all;
}

bool PriceBound::propagate(Core& core, int set) {
    const auto bound = [&](Side side) { return core.bound(side); };
    std::vector<Cost> leasts;
    Cost sum = bases[set];
    for (const Task& task : tasks) {
        leasts.push_back(least(set, task, bound, timesOf(task, bound)));
        if (leasts.back() == impossible) return true; // another rule will tell why
        sum += leasts.back();
    }
    const Value lowest = constant + ceilOf(sum, parts);
    if (lowest > core.low(objective) && !core.set(atLeast(objective, lowest), *this, set * notes() + boundsObjective))
        return false;
    // How much one task may cost above its least while the others stay at theirs. If the objective
    // may be 10 and the constant is 0, the sum may be 640; at 600, 40 are spare, and a task with a
    // least cost of 100 may cost 140.
    const Cost spare = sumFor(core.high(objective) + 1) - 1 - sum;
    for (int i = 0; i < static_cast<int>(tasks.size()); ++i)
        if (!narrow(core, set, i, leasts[i] + spare)) return false;
    return true;
}

bool PriceBound::narrow(Core& core, int set, int number, Cost most) {
    // Task 3 has notes 7 and 8 within its set, and explain() gets both back to 3 by (finding - 1)
    // / 2; odd ones are lower bounds.
    const int note = set * notes() + 1 + 2 * number;
    const Task& task = tasks[number];
    const auto bound = [&](Side side) { return core.bound(side); };
    const Times times = timesOf(task, bound);
    const int lastStep = lastDate / length;
    // Spans the cheap steps of every possible way, as the task may still be done in any of them.
    Times cheap{valueLimit, -valueLimit};
    for (const Way& way : task.ways) {
        if (!isPossible(way, bound)) continue;
        const Steps steps = stepsOf(way, times);
        const int first = way.costs[set].skipUp(steps, most + 1), last = way.costs[set].skipDown(steps, most + 1);
        if (first > last) continue;
        // With steps of 10 and `later` 5, cheap steps 2 to 3 give times 25 to 44. From lastStep
        // on, the upper end can't be narrowed, since those times aren't told apart.
        cheap.low = std::min<Value>(cheap.low, std::min(first, lastStep) * length + way.later);
        cheap.high = std::max<Value>(cheap.high, last < lastStep ? (last + 1) * length - 1 + way.later : times.high);
    }
    if (cheap.low == valueLimit) return true;
    return (cheap.low <= times.low || core.set(atLeast(task.time, cheap.low), *this, note)) &&
           (cheap.high >= times.high || core.set(atMost(task.time, cheap.high), *this, note + 1));
}

// ---- why

void PriceBound::explain(const Core& core, Literal needed, int before, int note, Literals& because) const {
    const int set = note / notes(), finding = note % notes();
    const auto bound = [&](Side side) { return core.boundBefore(side, before); };
    because.insert(because.end(), within.begin(), within.end());
    const bool isLow = finding % 2 == 1;
    const int own = finding == boundsObjective ? -1 : (finding - 1) / 2;
    const Value highest = -bound(highSide(objective));
    // Starts as the base minus the sum that is needed; with the least costs of the tasks added
    // below, it becomes what the sum has in excess. For a task's time, the need is that the
    // objective goes above its highest value.
    Cost spare = bases[set] - sumFor(own < 0 ? needed.bound : highest + 1);
    if (own >= 0) { // what lies beyond costs too much
        const Task& task = tasks[own];
        // The times that the finding rules out: for "at least 8" those up to 7, for "at most 7"
        // those from 8 on. The other end keeps its old bound, which therefore belongs to the
        // reason if it isn't a root bound.
        Times beyond = timesOf(task, bound);
        (isLow ? beyond.high : beyond.low) = (isLow ? 1 : -1) * (needed.bound - 1) + task.time.offset;
        spare += least(set, task, bound, beyond);
        if (bound(needed.side) > core.rootBound(needed.side)) because.push_back({needed.side, bound(needed.side)});
        addChoices(core, task, before, because);
    }
    for (int i = 0; i < static_cast<int>(tasks.size()); ++i)
        if (i != own) spare += least(set, tasks[i], bound, timesOf(tasks[i], bound));
    // Only now is the excess complete. The tasks draw on it in turn, so the earlier ones can take
    // more of it.
    for (int i = 0; i < static_cast<int>(tasks.size()); ++i)
        if (i != own) weaken(core, set, tasks[i], before, spare, because);
    // What is still left loosens the bound of the objective: 130 parts allow 2 more.
    if (const Literal better = atMost(objective, highest + spare / parts);
        own >= 0 && better.bound > core.rootBound(better.side))
        because.push_back(better);
}

void PriceBound::addChoices(const Core& core, const Task& task, int before, Literals& because) {
    for (const Team::Choice& choice : task.ways[0].teams[0])
        for (const Side side : {choice.term.side, opposite(choice.term.side)})
            if (const Value bound = core.boundBefore(side, before); bound > core.rootBound(side))
                because.push_back({side, bound});
}

void PriceBound::weaken(const Core& core, int set, const Task& task, int before, Cost& spare, Literals& because) const {
    const auto now = [&](Side side) { return core.boundBefore(side, before); };
    const auto root = [&](Side side) { return core.rootBound(side); };
    const Times times = timesOf(task, now), all = timesOf(task, root);
    const Cost own = least(set, task, now, times);
    // If the excess pays for giving up all that is known of this task, it stays out of the reason.
    if (const Cost loss = own - least(set, task, root, all); loss <= spare) {
        spare -= loss;
        return;
    }
    addChoices(core, task, before, because);
    // Both ends may be widened down to this same cost: the task takes the cheapest step of either
    // side, so the losses don't add up.
    const Cost needed = own - spare;
    Times wide = all;
    for (const Way& way : task.ways) {
        if (!isPossible(way, now)) continue;
        // Goes back while the steps cost enough. For costs 9, 3, 7, 8 before the present step and
        // 6 needed, it stops at step 1, so the range may begin with step 2. The way that allows
        // least decides.
        const int first = way.costs[set].skipDown({0, stepsOf(way, times).first - 1}, needed) + 1;
        if (first > 0) wide.low = std::max<Value>(wide.low, first * length + way.later);
    }
    // Rounding to steps must not make the range narrower than the bounds that held then.
    wide.low = std::min(wide.low, times.low);
    const int lastStep = lastDate / length;
    for (const Way& way : task.ways) {
        if (!isPossible(way, now)) continue;
        const int last = way.costs[set].skipUp({stepsOf(way, {wide.low, times.high}).last + 1, count - 1}, needed);
        // If the first step that is too cheap lies beyond lastStep, the range still has to end
        // before lastStep, because any time from there on may stand for it.
        if (last < count) wide.high = std::min<Value>(wide.high, std::min(last, lastStep) * length - 1 + way.later);
    }
    wide.high = std::max(wide.high, times.high);
    if (wide.low > all.low) because.push_back(atLeast(task.time, wide.low));
    if (wide.high < all.high) because.push_back(atMost(task.time, wide.high));
    // Charges only what the wider range really loses; the rest goes to the next tasks.
    spare -= own - least(set, task, now, wide);
}

} // namespace interval
