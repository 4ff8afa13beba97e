/*
 * Does branch and bound over the time when the phase begins. Parts wait in a heap, the one with
 * the lowest bound first; beginNext takes one, narrows its windows, raises its bound by prices,
 * and then drops it, halves it or starts PromptSchedules on it. When these are through, endPart
 * offers what they found as a schedule of the whole plan, and divides the part if something
 * cheaper may be left in it. All parts share `limit`, which never rises, and `schedules` is set
 * just while a part is being searched, so run can pause and go on later.
 */
#include "interval/solver/smallplans/PhasedSchedules.h"
#include <cmath>
#include <limits>
#include <numeric>

namespace interval {

// ---- the plan

static bool isOfTasks(const SmallPlan& plan, const SmallPlan::Order& order) {
    // Times of tasks have the lowest numbers, two for each task: with three tasks, these are 0 to
    // 5.
    return order.first < 2 * plan.size() && order.second < 2 * plan.size();
}

static SmallPlan leaveOutPhase(SmallPlan plan) {
    std::erase_if(plan.orders, [&](const SmallPlan::Order& order) { return !isOfTasks(plan, order); });
    plan.ends.clear();
    return plan;
}

// The least that a task takes of people's time: 2 people for 30 steps need 60, 3 people for 15
// need 45, so it is 45.
static Value workOf(const SmallPlan::Task& task) {
    Value least = valueLimit;
    for (const SmallPlan::Way& way : task.ways)
        least = std::min(least, Value{peopleOf(task.crews[way.crew])} * way.duration);
    return least;
}

// Half of all time is needed at least: else other searches are faster, if there is no phase.
static bool areOverSoon(const SmallPlan& plan) {
    int end = 0;
    for (int task = 0; task < plan.size(); ++task) end = std::max(end, plan.windows[SmallPlan::finishOf(task)].last);
    // Four people until 100 have 400, so the tasks have to need 200 or more.
    const Value all = std::accumulate(plan.counts.begin(), plan.counts.end(), Value{0}) * end;
    Value work = 0;
    for (const SmallPlan::Task& task : plan.tasks) work += workOf(task);
    return work >= all / 2;
}

bool PhasedSchedules::suits(const SmallPlan& plan) {
    constexpr int mostOfKind = 5; // or there are too many teams of them
    const int people = std::accumulate(plan.counts.begin(), plan.counts.end(), 0);
    const auto isPossible = [&](const SmallPlan::Order& order) {
        return !isOfTasks(plan, order) || plan.isForward(order);
    };
    const auto isUrgent = [&](const SmallPlan::Order& order) { // the phase is over soon after that
        return order.second == plan.timeOf(0) && plan.waitOf(order) < 0;
    };
    return people <= static_cast<int>(Staff::most) &&
           std::all_of(plan.counts.begin(), plan.counts.end(), [](int count) { return count <= mostOfKind; }) &&
           plan.highestCost() < LongPlanPrices::tooHigh &&
           std::all_of(plan.orders.begin(), plan.orders.end(), isPossible) &&
           (plan.ends.empty() ? areOverSoon(plan)
                              : (plan.ends.size() == 1 && SmallPlan::isFree(plan.ends[0].bends) &&
                                 std::any_of(plan.orders.begin(), plan.orders.end(), isUrgent)));
}

// The prices keep a reference to withoutPhase, so that member has to be declared, and thereby
// made, before them.
PhasedSchedules::PhasedSchedules(const SmallPlan& plan)
    : LongSchedules(plan),
      beginning(plan.timeOf(0)),
      withoutPhase(leaveOutPhase(plan)),
      prices(withoutPhase),
      waysOf(Placements::allWaysOf(plan)) {
    // Such an order says that the phase begins no earlier than the task's time plus the lag: with
    // a lag of -100 from its finish, the task is over at most 100 after the beginning.
    for (const auto& [first, second, lag] : plan.orders)
        if (second == beginning) urgent |= static_cast<Staff::Tasks>(1 << plan.taskOf(first));
    if (plan.ends.empty()) urgent = static_cast<Staff::Tasks>((1 << plan.size()) - 1);
    add({plan.windows, prices.bestPrices(), 0});
}

// ---- parts

static int middleOf(SmallPlan::Window window) { return window.first + (window.last - window.first) / 2; }

bool PhasedSchedules::run(Core& core, Value below, long& work) {
    // Schedules found here may already be cheaper than what the caller knows.
    limit = std::min(limit, below);
    while (schedules || !open.empty()) {
        if (work <= 0 || core.stopped()) return false;
        if (!schedules)
            beginNext(work);
        else if (schedules->run(core, limit, work))
            endPart();
    }
    return true;
}

Value PhasedSchedules::leastCost() const {
    // Whatever is not in an open part or in the present one costs at least `limit`, and the heap's
    // front has the lowest bound of those that wait.
    const Value least = schedules ? std::min(limit, part.least) : limit;
    return open.empty() ? least : std::min(least, open.front().least);
}

void PhasedSchedules::add(Part next) {
    open.push_back(std::move(next));
    std::push_heap(open.begin(), open.end());
}

void PhasedSchedules::beginNext(long& work) {
    std::pop_heap(open.begin(), open.end());
    part = std::move(open.back());
    open.pop_back();
    // The bound may have been good enough when the part was added, but the limit can have fallen
    // since.
    if (part.least >= limit) return;
    plan.followOrders(part.windows);
    const auto isEmpty = [](SmallPlan::Window window) { return window.first > window.last; };
    if (std::any_of(part.windows.begin(), part.windows.end(), isEmpty)) return;
    tune(work);
    if (part.least >= limit) return;
    // While the beginning can still move by more than a step of the prices, the part is halved
    // without a search: prices may be enough to drop the halves.
    if (!plan.ends.empty())
        if (const auto [first, last] = part.windows[beginning]; last - first > prices.stepLength())
            return divide(middleOf(part.windows[beginning]));
    schedules = std::make_unique<PromptSchedules>(withoutPhase, waysOf, prices, part.windows, urgent);
}

void PhasedSchedules::tune(long& work) {
    constexpr int fewRounds = 20;     // where the prices were good before
    constexpr double roundings = 0.1; // at most, of costs up to 2^40
    // The constructor gives the first part a least cost of 0. Its prices are tuned until they
    // hardly get better; halves start from the prices of their part, so few rounds do.
    const bool isFirst = part.least == 0;
    const auto isWithinStep = [&] { // of the prices: they hardly get better
        const auto [first, last] = part.windows[beginning];
        return last - first < prices.stepLength() / 2;
    };
    const int rounds = isFirst ? std::numeric_limits<int>::max() : isWithinStep() ? 1 : fewRounds;
    prices.begin(part.prices, startsOf(part.windows));
    for (int round = 0; round < rounds; ++round)
        if (!prices.improve(static_cast<double>(limit), work)) break;
    // The last moves may have lowered the bound, so the best prices come back before fillLater
    // works with them and the part passes them on.
    prices.takeBest();
    prices.fillLater();
    part.prices = prices.bestPrices();
    // Infinity can't be cast to a whole number. Cut to a limit of 500, it becomes ceil(499.9) =
    // 500, and beginNext drops the part.
    const double least = std::min(prices.least(), static_cast<double>(limit)); // infinite: a task has no start there
    part.least = std::max(part.least, static_cast<Value>(std::ceil(least - roundings)));
}

LongPlanPrices::Starts PhasedSchedules::startsOf(const Windows& windows) const {
    LongPlanPrices::Starts starts;
    for (int task = 0; task < plan.size(); ++task) {
        const auto [first, last] = windows[SmallPlan::finishOf(task)];
        starts.emplace_back();
        for (const SmallPlan::Way& way : plan.tasks[task].ways) {
            starts.back().push_back(windows[SmallPlan::startOf(task)]);
            // With starts in 0..50, finishes in 20..60 and a duration of 30, the finishes ask for
            // starts in -10..30, which leaves 0..30.
            starts.back().back().narrow({first - way.duration, last - way.duration});
        }
    }
    return starts;
}

void PhasedSchedules::divide(int moment) {
    // The copy is made before the part is moved from, as declarators are evaluated in turn. Both
    // halves inherit its bound and prices.
    Part early = part, late = std::move(part);
    early.windows[beginning].last = moment;
    late.windows[beginning].first = moment + 1;
    add(std::move(early));
    add(std::move(late));
}

// Where the best schedule there leaves room for the beginning of the phase, it is one of the whole plan.
void PhasedSchedules::endPart() {
    // Leaves `schedules` empty, so that run takes the next part.
    const std::unique_ptr<PromptSchedules> best = std::move(schedules);
    if (best->cost >= limit) return;
    offer(*best);
    // The whole plan can have this schedule at the same cost, so nothing cheaper is left in the
    // part.
    if (best->cost >= limit) return;
    part.least = best->cost;
    const auto timeOf = [&](int time) {
        const int task = plan.taskOf(time);
        return best->starts[task] + (plan.isFinish(time) ? waysOf[task][best->ways[task]].costs.duration : 0);
    };
    // `first` becomes the earliest beginning that the schedule's late tasks allow, `last` the
    // latest that its early ones do. If they are 120 and 100, the cut is at 109: up to there the
    // late tasks finish too late, and from 110 on the early ones start too early, so neither half
    // contains this schedule again.
    auto [first, last] = part.windows[beginning];
    for (const auto& [before, after, lag] : plan.orders) {
        if (after == beginning) first = std::max(first, timeOf(before) + lag);
        if (before == beginning) last = std::min(last, timeOf(after) - lag);
    }
    divide(middleOf({last, first - 1}));
}

// The cheapest times for who does what in which order.
void PhasedSchedules::offer(const PromptSchedules& best) {
    std::vector<const StartCosts*> costs;
    std::vector<int> own;
    for (int task = 0; task < plan.size(); ++task) {
        // best.ways are indexes into waysOf; the plan's own number of the way is what gets stored.
        const auto& [number, costsOfWay] = waysOf[task][best.ways[task]];
        costs.push_back(&costsOfWay);
        own.push_back(number);
    }
    // Outlives the loop, as `costs` points to it. One is enough, since suits allows one end at
    // most.
    StartCosts ofPhase;
    for (const SmallPlan::End& end : plan.ends) {
        ofPhase = StartCosts::of(end.bends, 0)[0];
        costs.push_back(&ofPhase);
    }
    findCheaper(costs, best.inTurn, std::move(own));
}

} // namespace interval
