/*
 * Builds schedules layer by layer. `run` lets goOnFrom list the next placements of each beginning,
 * tryStep bounds their cost and keeps the promising ones as steps, and keepBest makes the next
 * layer from these. A step holds only the number of the beginning it comes from, so the layer has
 * to stay as it is until keepBest has built the new beginnings. A complete schedule that is
 * cheaper than the limit lowers it, and later bounds are held against the new one. Layer, position
 * and steps outlast a pause.
 */
#include "interval/solver/smallplans/PromptSchedules.h"
#include <bit>
#include <cmath>

namespace interval {

// Members are set up in the order of their declaration: the windows are moved into the placements
// first, since dominance and inTime look at those. The search sets out from a single beginning.
PromptSchedules::PromptSchedules(const SmallPlan& plan, const Placements::Ways& ways, const LongPlanPrices& prices,
                                 std::vector<SmallPlan::Window> windows, Tasks urgent)
    : plan(plan),
      prices(prices),
      placements(plan, ways, std::move(windows)),
      dominance(plan, placements),
      urgent(urgent),
      inTime(plan, placements.windows, urgent),
      layer{{placements.begin(), 0, 0, {}, {}}} {}

// False leaves position and steps as they are, so the next call goes on with the same beginning.
// The limit can only fall: a higher `below` in a later call changes nothing. Work may end below
// zero, as it is looked at only between beginnings.
bool PromptSchedules::run(Core& core, Value below, long& work) {
    limit = std::min(limit, below);
    while (!layer.empty()) {
        for (; position < layer.size(); ++position) {
            if (work <= 0 || core.stopped()) return false;
            goOnFrom(static_cast<int>(position), work);
        }
        keepBest(work);
    }
    return true;
}

// ---- one task more

void PromptSchedules::goOnFrom(int number, long& work) {
    constexpr long workToLook = 20;
    const Beginning& beginning = layer[number];
    std::vector<Placements::Step> next = placements.stepsFrom(beginning, 0, waitingIn(beginning));
    std::erase_if(next, [&](const auto& step) { return step.start < beginning.last; }); // it comes before others
    std::sort(next.begin(), next.end(), [](const auto& a, const auto& b) { return a.start < b.start; });
    Beginning later = beginning; // nothing else starts before then
    const auto isInTime = [&](const Placements::Step& step) {
        work -= workToLook;
        later.last = step.start;
        // The gain comes off, as those already placed may still wait and so cost less.
        return leastOf(later) - static_cast<double>(beginning.gain) <= highest();
    };
    // A binary search, so few of the steps are bounded here. It needs the sort by start, and a
    // bound that doesn't fall as `last` moves on: once one start is too late, so are those after
    // it.
    next.erase(std::partition_point(next.begin(), next.end(), isInTime), next.end());
    for (const Placements::Step& step : next) tryStep({0, number, step}, work);
}

// Goes from cheap to dear: first the bound less the most that waiting could bring, then less the
// gain that findGain works out. A beginning with nothing undone is completed at once and makes no
// step.
void PromptSchedules::tryStep(Step step, long& work) {
    constexpr long workOfStep = 40, workOfGain = 120;
    Beginning next = after(step);
    work -= workOfStep;
    step.atLeast = leastOf(next);
    const Value mostGain = mostGainOf(next, step);
    if (step.atLeast - static_cast<double>(mostGain) > highest()) return;
    if (mostGain > 0) {
        findGain(next);
        work -= workOfGain;
        step.atLeast -= static_cast<double>(next.gain);
        if (step.atLeast > highest()) return;
    }
    if (next.undone == 0)
        complete(next);
    else if (inTime.isPossible(next.undone & urgent, next.staff, next.last))
        steps.push_back(step);
}

// Builds the beginning anew from the layer, both when a step is tried and when keepBest takes it
// up. The gain starts at zero and the new task's best start is its own, until findGain replaces
// both where waiting may pay.
PromptSchedules::Beginning PromptSchedules::after(const Step& step) const {
    Beginning beginning = layer[step.from];
    placements.place(beginning, step.next);
    beginning.sum += step.next.start;
    beginning.gain = 0;
    beginning.best[step.next.task] = step.next.start;
    return beginning;
}

// What the whole plan costs with the prices of what is left, if nobody waits.
double PromptSchedules::leastOf(const Beginning& beginning) const {
    double sum = static_cast<double>(beginning.cost);
    for (int i = 0; i < static_cast<int>(prices.workLimits().size()); ++i) {
        const WorkLimit& limit = prices.workLimits()[i];
        Staff::Times free;
        auto end = free.begin();
        for (std::size_t kind = 0; kind < plan.counts.size(); ++kind)
            if ((limit.kinds >> kind & 1) != 0)
                for (int place = placements.places[kind]; place < placements.places[kind + 1]; ++place)
                    *end++ = beginning.freeFrom(place);
        // Once sorted, each group counts from when its last member is free: with two together and
        // people free at 8, 3, 9 and 5, the first group counts from 5 and the second from 9.
        if (limit.together > 1) std::sort(free.begin(), end);
        for (int group = 1; group <= limit.count(); ++group) sum -= prices.ofTime(i, free[group * limit.together - 1]);
    }
    for (int task = 0; task < plan.size(); ++task)
        if (beginning.isUndone(task)) sum += leastOf(beginning, task);
    for (int i = 0; i < static_cast<int>(plan.orders.size()); ++i) { // the second pays more than it has to
        const auto& [first, second, lag] = plan.orders[i];
        const int task = plan.taskOf(first);
        // An order counts only while its first task is placed and its second isn't. From a finish,
        // the duration is added: start 10, duration 4 and lag 2 give 16.
        if (beginning.isUndone(task) || !beginning.isUndone(plan.taskOf(second))) continue;
        const int duration = plan.isFinish(first) ? placements.costsOf(beginning, task).duration : 0;
        sum -= prices.ofOrder(i, beginning.starts[task] + duration + lag);
    }
    return sum;
}

// Each way is bounded from the moment when both the task may start and its crew is free. Without
// any way the result is HUGE_VAL, which puts the beginning above the limit.
double PromptSchedules::leastOf(const Beginning& beginning, int task) const {
    double least = HUGE_VAL;
    for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way) {
        const std::vector<Need>& crew = plan.tasks[task].crews[plan.tasks[task].ways[way].crew];
        const int start = std::max(beginning.startOf(task), beginning.staff.freeFor(crew, placements.places));
        least = std::min(least, prices.leastFrom(task, way, start));
    }
    return least;
}

// Costs are whole, so a cheaper schedule costs at most limit - 1. With a limit of 500, a bound of
// 499.2 is out, while 499.05 may still stand for 499.
double PromptSchedules::highest() const {
    constexpr double roundings = 0.1; // at most, of costs up to 2^40
    return static_cast<double>(limit - 1) + roundings;
}

// ---- who would wait

// Those before the last one gain no more than without it.
Value PromptSchedules::mostGainOf(const Beginning& beginning, const Step& last) const {
    // If the beginning before gains 30, and this start costs 50 where a later one costs 45, the
    // most is 35.
    const StartCosts& costs = placements.costsOf(beginning, last.next.task);
    const int start = last.next.start;
    return layer[last.from].gain + costs.at(start) - costs.leastWithin(start, costs.last);
}

void PromptSchedules::findGain(Beginning& beginning) const {
    const std::vector<int> best = bestStarts(beginning, placements.ordersOf(beginning));
    // The cost is that of the starts as placed, so what the best starts save is the gain. They are
    // kept for waitingIn, which compares them with the placed ones.
    beginning.gain = beginning.cost - costOf(beginning, best);
    std::copy(best.begin(), best.end(), beginning.best.begin());
}

PromptSchedules::Tasks PromptSchedules::waitingIn(const Beginning& beginning) const {
    Tasks tasks = 0;
    for (int task = 0; task < plan.size(); ++task)
        if (!beginning.isUndone(task) && beginning.best[task] > beginning.starts[task])
            tasks |= static_cast<Tasks>(1 << task);
    return tasks;
}

// By task; nothing is known of those that aren't placed.
std::vector<int> PromptSchedules::bestStarts(const Beginning& beginning, std::vector<SmallPlan::Order> orders) const {
    // Stands in for undone tasks, so that places in the list stay task numbers. It is static, as
    // the list holds pointers.
    static const StartCosts nothing{{{0, 0, 0}}, 0, 0};
    std::vector<const StartCosts*> costs;
    for (int task = 0; task < plan.size(); ++task)
        costs.push_back(beginning.isUndone(task) ? &nothing : &placements.costsOf(beginning, task));
    return CheapestTimes::find(costs, std::move(orders));
}

Value PromptSchedules::costOf(const Beginning& beginning, const std::vector<int>& times) const {
    Value sum = 0;
    for (int task = 0; task < plan.size(); ++task)
        if (!beginning.isUndone(task)) sum += placements.costsOf(beginning, task).at(times[task]);
    return sum;
}

void PromptSchedules::complete(const Beginning& beginning) {
    std::vector<SmallPlan::Order> orders = placements.ordersOf(beginning);
    std::vector<int> times = bestStarts(beginning, orders);
    const Value sum = costOf(beginning, times);
    // A schedule of equal cost doesn't replace the one that was found first.
    if (sum >= limit) return;
    limit = cost = sum;
    starts = std::move(times);
    inTurn = std::move(orders);
    ways.assign(beginning.ways.begin(), beginning.ways.begin() + plan.size());
}

// ---- which ones go on

void PromptSchedules::keepBest(long& work) {
    constexpr long comparedAtOnce = 16;
    std::sort(steps.begin(), steps.end(), [](const Step& a, const Step& b) { return a.atLeast < b.atLeast; });
    std::vector<Beginning> next;
    std::unordered_map<Tasks, std::vector<int>> known; // by what is undone
    for (const Step& step : steps) {
        // The limit may have fallen since the step was tried. By the sort, those behind this one
        // are no cheaper.
        if (step.atLeast >= static_cast<double>(limit)) break;
        Beginning beginning = after(step);
        if (mostGainOf(beginning, step) > 0) findGain(beginning);
        dominance.sortPeople(beginning);
        std::vector<int>& others = known[beginning.undone];
        work -= static_cast<long>(others.size()) / comparedAtOnce;
        // Compares only with kept beginnings that leave the same tasks undone. They are known by
        // number, as `next` may move while it grows.
        const auto covers = [&](int other) { return dominance.covers(next[other], beginning); };
        if (std::any_of(others.begin(), others.end(), covers)) continue;
        others.push_back(static_cast<int>(next.size()));
        next.push_back(beginning);
    }
    // With no step left the layer becomes empty, which ends `run`.
    layer = std::move(next);
    steps.clear();
    position = 0;
}

} // namespace interval
