#include "interval/solver/smallplans/PromptSchedules.h"
#include <bit>
#include <cmath>

namespace interval {

PromptSchedules::PromptSchedules(const SmallPlan& plan, const Ways& ways, const LongPlanPrices& prices,
                                 std::vector<SmallPlan::Window> within, Tasks urgent)
    : plan(plan),
      prices(prices),
      windows(std::move(within)),
      places(Staff::placesOf(plan)),
      urgent(urgent),
      inTime(plan, places, windows),
      firstTasks(plan.tasks.size()) {
    Beginning none{};
    none.undone = static_cast<Tasks>((1 << plan.size()) - 1);
    for (int task = 0; task < plan.size(); ++task) {
        const SmallPlan::Window start = windows[SmallPlan::startOf(task)], finish = windows[SmallPlan::finishOf(task)];
        none.earliest[task] = start.first;
        waysOf.emplace_back();
        for (const auto& [number, costs] : ways[task]) {
            SmallPlan::Window possible = start;
            possible.narrow({finish.first - costs.duration, finish.last - costs.duration});
            waysOf.back().push_back({number, costs.within(possible)});
        }
    }
    for (const auto& [first, second, lag] : plan.orders)
        firstTasks[plan.taskOf(second)] |= static_cast<Tasks>(1 << plan.taskOf(first));
    layer.push_back(none);
}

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
    const Beginning& beginning = layer[number];
    for (int task = 0; task < plan.size(); ++task) {
        if (!beginning.isUndone(task) || (firstTasks[task] & beginning.undone) != 0) continue;
        for (int way = 0; way < static_cast<int>(waysOf[task].size()); ++way) {
            const StartCosts& costs = waysOf[task][way].costs;
            if (costs.lines.empty()) continue;
            const std::vector<Need>& crew =
                plan.tasks[task].crews[plan.tasks[task].ways[waysOf[task][way].number].crew];
            const int earliest = std::max(beginning.earliest[task], costs.lines[0].begin);
            for (const auto& [start, team] : beginning.staff.teamsFor(crew, places, earliest, beginning.waiting))
                if (start >= beginning.last && start <= costs.last) // or it comes before others
                    tryStep({0, number, static_cast<std::int16_t>(task), static_cast<std::int16_t>(way), start, team},
                            work);
        }
    }
}

void PromptSchedules::tryStep(Step step, long& work) {
    constexpr long workOfStep = 40, workOfGain = 120;
    constexpr double roundings = 0.1; // at most, of costs up to 2^40
    const double most = static_cast<double>(limit - 1) + roundings;
    Beginning next = layer[step.from];
    place(next, step);
    work -= workOfStep;
    step.atLeast = leastOf(next);
    const Value mostGain = mostGainOf(next);
    if (step.atLeast - static_cast<double>(mostGain) > most) return;
    if (mostGain > 0) {
        findGain(next);
        work -= workOfGain;
        step.atLeast -= static_cast<double>(next.gain);
        if (step.atLeast > most) return;
    }
    if (next.undone == 0)
        complete(next);
    else if (inTime.isPossible(next.undone & urgent, next.staff, next.last))
        steps.push_back(step);
}

void PromptSchedules::place(Beginning& beginning, const Step& step) const {
    const StartCosts& costs = waysOf[step.task][step.way].costs;
    beginning.undone &= ~static_cast<Tasks>(1 << step.task);
    beginning.last = beginning.starts[step.task] = step.start;
    beginning.cost += costs.at(step.start);
    beginning.sum += step.start;
    beginning.ways[step.task] = step.way;
    beginning.before[step.task] = beginning.staff.occupy(step.team, places, step.task, step.start + costs.duration);
    for (const auto& [first, second, lag] : plan.orders) {
        if (plan.taskOf(first) != step.task) continue;
        int& earliest = beginning.earliest[plan.taskOf(second)];
        earliest = std::max(earliest, step.start + lag + (plan.isFinish(first) ? costs.duration : 0));
    }
    beginning.gain = 0;
    beginning.waiting = 0;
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
                for (int place = places[kind]; place < places[kind + 1]; ++place)
                    *end++ = std::max(beginning.staff.free[place], beginning.last);
        if (limit.together > 1) std::sort(free.begin(), end);
        for (int group = 1; group <= limit.count(); ++group) sum -= prices.ofTime(i, free[group * limit.together - 1]);
    }
    for (int task = 0; task < plan.size(); ++task) {
        if (!beginning.isUndone(task)) continue;
        double least = HUGE_VAL;
        for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way) {
            const std::vector<Need>& crew = plan.tasks[task].crews[plan.tasks[task].ways[way].crew];
            const int start = std::max(beginning.startOf(task), beginning.staff.freeFor(crew, places));
            least = std::min(least, prices.leastFrom(task, way, start));
        }
        sum += least;
    }
    for (int i = 0; i < static_cast<int>(plan.orders.size()); ++i) { // the second pays more than it has to
        const auto& [first, second, lag] = plan.orders[i];
        const int task = plan.taskOf(first);
        if (beginning.isUndone(task) || !beginning.isUndone(plan.taskOf(second))) continue;
        const int duration = plan.isFinish(first) ? waysOf[task][beginning.ways[task]].costs.duration : 0;
        sum -= prices.ofOrder(i, beginning.starts[task] + duration + lag);
    }
    return sum;
}

// ---- who would wait

Value PromptSchedules::mostGainOf(const Beginning& beginning) const {
    Value sum = 0;
    for (int task = 0; task < plan.size(); ++task) {
        if (beginning.isUndone(task)) continue;
        const StartCosts& costs = waysOf[task][beginning.ways[task]].costs;
        const Value own = costs.at(beginning.starts[task]);
        Value least = std::min(own, costs.at(costs.last));
        for (const CostLine& line : costs.lines)
            if (line.begin > beginning.starts[task]) least = std::min(least, line.cost);
        sum += own - least;
    }
    return sum;
}

void PromptSchedules::findGain(Beginning& beginning) const {
    const std::vector<SmallPlan::Order> orders = ordersOf(beginning);
    const std::vector<int> best = bestStarts(beginning, orders);
    beginning.gain = beginning.cost - costOf(beginning, best);
    for (int task = 0; task < plan.size(); ++task)
        if (!beginning.isUndone(task) && best[task] > beginning.starts[task])
            beginning.waiting |= static_cast<Tasks>(1 << task);
    beginning.latest.fill(plan.length);
    for (const auto& [first, second, lag] : orders)
        if ((beginning.waiting >> second & 1) == 0)
            beginning.latest[first] = std::min(beginning.latest[first], beginning.starts[second] - lag);
}

// Between the starts of tasks that are placed.
std::vector<SmallPlan::Order> PromptSchedules::ordersOf(const Beginning& beginning) const {
    std::vector<SmallPlan::Order> orders;
    const auto durationOf = [&](int task) { return waysOf[task][beginning.ways[task]].costs.duration; };
    for (int task = 0; task < plan.size(); ++task) {
        if (beginning.isUndone(task)) continue;
        for (Tasks left = beginning.before[task]; left != 0; left &= left - 1)
            orders.push_back({std::countr_zero(left), task, durationOf(std::countr_zero(left))});
    }
    for (const auto& [first, second, lag] : plan.orders)
        if (const int task = plan.taskOf(first); !beginning.isUndone(task) && !beginning.isUndone(plan.taskOf(second)))
            orders.push_back({task, plan.taskOf(second), lag + (plan.isFinish(first) ? durationOf(task) : 0)});
    return orders;
}

// By task; nothing is known of those that aren't placed.
std::vector<int> PromptSchedules::bestStarts(const Beginning& beginning, std::vector<SmallPlan::Order> orders) const {
    static const StartCosts nothing{{{0, 0, 0}}, 0, 0};
    std::vector<const StartCosts*> costs;
    for (int task = 0; task < plan.size(); ++task)
        costs.push_back(beginning.isUndone(task) ? &nothing : &waysOf[task][beginning.ways[task]].costs);
    return CheapestTimes::find(costs, std::move(orders));
}

Value PromptSchedules::costOf(const Beginning& beginning, const std::vector<int>& times) const {
    Value sum = 0;
    for (int task = 0; task < plan.size(); ++task)
        if (!beginning.isUndone(task)) sum += waysOf[task][beginning.ways[task]].costs.at(times[task]);
    return sum;
}

void PromptSchedules::complete(const Beginning& beginning) {
    std::vector<SmallPlan::Order> orders = ordersOf(beginning);
    std::vector<int> times = bestStarts(beginning, orders);
    const Value sum = costOf(beginning, times);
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
        if (step.atLeast >= static_cast<double>(limit)) break;
        Beginning beginning = layer[step.from];
        place(beginning, step);
        if (mostGainOf(beginning) > 0) findGain(beginning);
        std::vector<int>& others = known[beginning.undone];
        work -= static_cast<long>(others.size()) / comparedAtOnce;
        if (std::any_of(others.begin(), others.end(), [&](int other) { return covers(next[other], beginning); }))
            continue;
        others.push_back(static_cast<int>(next.size()));
        next.push_back(beginning);
    }
    layer = std::move(next);
    steps.clear();
    position = 0;
}

// Whatever the other one still can do, this one can do as soon and for no more. Of two that are as good, the one with
// earlier starts goes on: so no best schedule is lost for another one that is lost for it.
bool PromptSchedules::covers(const Beginning& own, const Beginning& other) const {
    if (own.cost > other.cost) return false;
    for (int place = 0; place < places.back(); ++place)
        if (std::max(own.staff.free[place], own.last) > std::max(other.staff.free[place], other.last)) return false;
    for (int task = 0; task < plan.size(); ++task)
        if (other.isUndone(task) && own.startOf(task) > other.startOf(task)) return false;
    const Value least = other.gain == 0 || waitsLike(own, other) ? other.cost : other.cost - other.gain;
    return own.cost < least || (own.cost == least && own.sum <= other.sum);
}

// Those who wait in the other one can do so here as well, and nobody else has to move for that.
bool PromptSchedules::waitsLike(const Beginning& own, const Beginning& other) const {
    for (Tasks left = other.waiting; left != 0; left &= left - 1) {
        const int task = std::countr_zero(left);
        const Tasks before = own.before[task] & other.waiting & ~other.before[task];
        if (before != 0 || own.starts[task] != other.starts[task] || own.ways[task] != other.ways[task] ||
            own.staff.countWith(task) != other.staff.countWith(task))
            return false;
    }
    const std::vector<SmallPlan::Order> orders = ordersOf(own);
    return std::none_of(orders.begin(), orders.end(), [&](const SmallPlan::Order& order) {
        const auto& [first, second, lag] = order;
        const auto waits = [&](int task) { return (other.waiting >> task & 1) != 0; };
        return waits(first) && !waits(second) && own.starts[second] - lag < other.latest[first];
    });
}

} // namespace interval
