/*
 * Turns prices into a lower bound on what a plan costs, and raises it by changing the prices.
 * begin() sizes and clears the tables for the present windows, and fill() then computes from the
 * prices what each start and end costs, the sum, and the cheapest choices. improve() repeats
 * turn(), move() and fill(): the choices of one fill tell where rules are broken, and so where
 * prices go next. The best prices are then put back and all tables made anew, as callers read them
 * afterwards. cheapWindows() uses the bound to rule out starts, and halves() splits the windows on
 * a copy of the whole object.
 */
#include "interval/solver/smallplans/TimePrices.h"
#include <algorithm>
#include <cmath>
#include <numeric>

namespace interval {

// Plan and refusals have to outlive this object. All prices begin at zero, so the first sum is
// what tasks and ends cost when each is as cheap as its window allows.
TimePrices::TimePrices(const SmallPlan& plan, const Refusals& refusals)
    : plan(plan),
      refusals(refusals),
      windows(plan.windows),
      itsLimits(WorkLimit::allOf(plan)),
      at(plan.size()),
      later(plan.size()),
      ends(plan.ends.size()),
      cheapest(plan.size()),
      lowest(plan.size()),
      chosen(plan.size()),
      endTimes(plan.ends.size()),
      averages(plan.times()) {
    for (const SmallPlan::Task& task : plan.tasks) {
        uses.emplace_back();
        for (const std::vector<Need>& crew : task.crews) uses.back().push_back(WorkLimit::usesOf(itsLimits, crew));
    }
    // One entry more than there are moments to work in, so that a sum of prices from a moment on
    // can also be read at the very end, where it is zero.
    prices.time.assign(itsLimits.size(), std::vector<Value>(plan.length + 1));
    prices.orders.assign(plan.orders.size(), std::vector<Value>(plan.length + 1));
    prices.rules.resize(refusals.size());
    prices.rations.resize(plan.rations.size());
    timeLeft = prices.time;
    for (int i = 0; i < plan.size(); ++i) {
        at[i].resize(plan.tasks[i].ways.size());
        later[i].resize(plan.tasks[i].crews.size());
    }
    ordersAt.assign(plan.times(), std::vector<Value>(plan.length + 1));
    begin();
}

// ---- the sum

// The windows are others than before: some prices can't tell anything any more.
void TimePrices::begin() {
    // Here the tables are left as they were and must not be read for costs. improve() and
    // cheapWindows() look at the total first and return at once.
    if (std::any_of(windows.begin(), windows.end(), [](Window window) { return window.first > window.last; })) {
        total = impossible;
        return;
    }
    // fillTask() writes only starts that the windows allow, so whatever earlier windows left
    // behind has to go here. Between two rounds of improve() the windows stay the same and this
    // isn't needed.
    for (int task = 0; task < plan.size(); ++task) {
        for (auto& row : at[task]) row.assign(plan.length + 1, impossible);
        cheapest[task].assign(plan.length + 1, impossible);
    }
    // From the earliest start to the latest finish of all tasks: outside of it nobody can be at
    // work.
    Window all{plan.length, 0};
    for (int task = 0; task < plan.size(); ++task) {
        all.add(windows[SmallPlan::startOf(task)].first);
        all.add(windows[SmallPlan::finishOf(task)].last);
    }
    matters.time.assign(prices.time.size(), all);
    matters.orders.clear();
    // Before the second can come nothing is broken, and once the first must have been for long
    // enough nothing can be either. If the second comes at 5 or later, and the first at 8 at the
    // latest with a lag of 2, moments 5 to 9 matter. If the beginning isn't before the end, the
    // windows alone keep the order.
    for (const auto& [first, second, lag] : plan.orders)
        matters.orders.push_back(
            {std::clamp(windows[second].first, 0, plan.length), std::clamp(windows[first].last + lag, 0, plan.length)});
    // Clears the prices outside the range. For a reversed range both fills meet at its first
    // moment, so the entire row becomes zero.
    const auto forget = [](std::vector<Value>& row, Window range) {
        const int last = std::max(range.first, range.last);
        std::fill(row.begin(), row.begin() + range.first, 0);
        std::fill(row.begin() + last, row.end(), 0);
    };
    for (std::size_t i = 0; i < prices.time.size(); ++i) forget(prices.time[i], all);
    for (std::size_t i = 0; i < prices.orders.size(); ++i) forget(prices.orders[i], matters.orders[i]);
    fill();
    // Kept out of fill(), as the rounds of improve() don't need these tables. They are right again
    // once begin() has run.
    fillLater();
}

// The steps build on each other: tasks need the costs of orders, the set of priced refusals and
// the sums of time prices, and phases need the finished costs of their tasks.
void TimePrices::fill() {
    fillOrders();
    rulesAlone = 0;
    pricedRefusals = 0;
    // A refusal of three tasks at price 10 starts with -20, and each task that meets it pays 10.
    // With two of them the sum is 0, with all three it is 10 too much, which is the penalty.
    for (std::size_t i = 0; i < prices.rules.size(); ++i) {
        if (prices.rules[i] != 0) pricedRefusals |= Refusals::Set{1} << i;
        rulesAlone -= prices.rules[i] * (refusals.tasksOf(static_cast<int>(i)) - 1);
    }
    // The whole ration is given back here, and each task pays for the share that it takes, in
    // ofRefusals().
    for (const Value price : prices.rations) rulesAlone -= price;
    for (std::size_t i = 0; i < sums.size(); ++i)
        rulesAlone += static_cast<Value>(std::floor(prices.sums[i] * sums[i].constant));
    total = rulesAlone;
    // With prices 2, 3 and 1 the sums from each moment on are 6, 4, 1 and 0. What a stretch of
    // time costs is then the difference of two entries: both moments from 1 on cost 4 - 0 = 4. The
    // first entry is the price of all moments, paid back for as many as the limit has.
    for (std::size_t i = 0; i < prices.time.size(); ++i) {
        const auto [first, last] = matters.time[i];
        std::fill(timeLeft[i].begin() + last, timeLeft[i].end(), 0);
        for (int t = last; t-- > first;) timeLeft[i][t] = timeLeft[i][t + 1] + prices.time[i][t];
        std::fill(timeLeft[i].begin(), timeLeft[i].begin() + first, timeLeft[i][first]);
        total -= itsLimits[i].count() * timeLeft[i][0];
    }
    for (int task = 0; task < plan.size(); ++task) fillTask(task);
    for (int end = 0; end < static_cast<int>(ends.size()); ++end) fillEnd(end);
}

// At each moment, the second pays if it has come, and the first gets as much if it has been for long enough.
void TimePrices::fillOrders() {
    // Only moments within the windows are reset, as no others are read.
    for (int time = 0; time < plan.times(); ++time) {
        const auto [first, last] = windows[time];
        std::fill(ordersAt[time].begin() + first, ordersAt[time].begin() + std::min(last, plan.length) + 1, 0);
    }
    for (std::size_t i = 0; i < sums.size(); ++i)
        for (const TimeSum::Part& part : sums[i].parts)
            for (int t = windows[part.time].first; prices.sums[i] > 0 && t <= windows[part.time].last; ++t)
                ordersAt[part.time][t] += static_cast<Value>(std::floor(prices.sums[i] * plan.leastOf(part, t)));
    // Shared by all orders: just the entries from begin to end belong to the present one, and the
    // clamp below keeps to them.
    std::vector<Value> left(plan.length + 1);
    for (std::size_t i = 0; i < plan.orders.size(); ++i) {
        const auto& [first, second, lag] = plan.orders[i];
        const auto [begin, end] = matters.orders[i];
        if (begin >= end) continue;
        left[end] = 0;
        // With a price of 3 at each moment from 5 to 9, a second that comes at 6 pays 12. A first
        // at 5 with a lag of 2 gets back what is left from 7 on, 9. The difference of 3 is for
        // moment 6, the one at which the order is broken.
        for (int t = end; t-- > begin;) left[t] = left[t + 1] + prices.orders[i][t];
        for (int t = begin; t < end; ++t) ordersAt[second][t] += left[t];
        const Window window = windows[first];
        for (int t = window.first; t <= window.last; ++t) ordersAt[first][t] -= left[std::clamp(t + lag, begin, end)];
    }
}

// These are the same terms that fillTask() adds to the plan's costs and the time prices, so a
// change to one belongs in both.
Value TimePrices::ofRules(int task, int way, int start) const {
    const int finish = start + plan.tasks[task].ways[way].duration;
    return ordersAt[SmallPlan::startOf(task)][start] + ordersAt[SmallPlan::finishOf(task)][finish] +
           ofRefusals(task, way, start);
}

Value TimePrices::ofRefusals(int task, int way, int start) const {
    Value sum = 0;
    // Each turn takes the lowest bit off the set, and its position is the number of the refusal.
    for (Refusals::Set left = refusals.metBy(task, way, start) & pricedRefusals; left != 0; left &= left - 1)
        sum += prices.rules[std::countr_zero(left)];
    // Multiplied first, then divided, so that it is rounded just once: at price 10, a task that
    // takes 3 of 4 pays 7. Rounding down keeps the sum a lower bound.
    for (std::size_t i = 0; i < prices.rations.size(); ++i)
        if (prices.rations[i] > 0)
            sum += prices.rations[i] * plan.rations[i].takenBy(task, start, plan.tasks[task].ways[way].duration) /
                   plan.rations[i].whole();
    return sum;
}

// Fills the costs of each way and start, the cheapest by start, and the cheapest of all. Among
// equals the first way wins, and in it the earliest start, as only a lower cost replaces the
// choice.
void TimePrices::fillTask(int task) {
    lowest[task] = impossible;
    const auto [first, last] = windows[SmallPlan::startOf(task)];
    const auto [soonest, latest] = windows[SmallPlan::finishOf(task)];
    std::vector<Value>& least = cheapest[task];
    std::fill(least.begin() + first, least.begin() + last + 1, impossible);
    for (int way = 0; way < static_cast<int>(at[task].size()); ++way) {
        const auto& [crew, duration, costs, teams, bends] = plan.tasks[task].ways[way];
        std::vector<Value>& own = at[task][way];
        const std::vector<Value>&ofStart = ordersAt[SmallPlan::startOf(task)],
              &ofFinish = ordersAt[SmallPlan::finishOf(task)];
        // Both windows bind the start. With starts from 0 to 10, finishes from 6 to 12 and a
        // duration of 4, those from 2 to 8 are left, if the plan is long enough.
        const int until = std::min({last, latest - duration, plan.length - 1});
        for (int t = std::max(first, soonest - duration); t <= until; ++t) {
            // Left out before it would be multiplied by the fractions. The entry stays impossible,
            // as begin() set it.
            if (costs[t] == SmallPlan::impossible) continue;
            Value cost = costs[t] * fractions + ofStart[t] + ofFinish[t + duration];
            if (!prices.rules.empty() || !prices.rations.empty()) cost += ofRefusals(task, way, t);
            // People may be held for another time than the task's own duration, so the limit tells
            // how long they are paid for.
            for (const auto& [limit, count] : uses[task][crew])
                cost += count * (timeLeft[limit][t] - timeLeft[limit][t + itsLimits[limit].heldFor(duration)]);
            own[t] = cost;
            least[t] = std::min(least[t], cost);
            if (cost >= lowest[task]) continue;
            lowest[task] = cost;
            chosen[task] = {t, way};
        }
    }
    // If the task belongs to a phase, fillPhase() takes this off again.
    total += lowest[task];
}

// For those who ask from when on a task costs how much.
void TimePrices::fillLater() {
    // First the least of all ways of a crew at each start, then, backwards, the least from there
    // on: 9, 4, 7 becomes 4, 4, 7. Starts before the window get the least of the whole window,
    // those after it stay impossible.
    for (int task = 0; task < plan.size(); ++task) {
        const auto [first, last] = windows[SmallPlan::startOf(task)];
        for (auto& row : later[task]) row.assign(plan.length + 1, impossible);
        for (int way = 0; way < static_cast<int>(at[task].size()); ++way) {
            std::vector<Value>& least = later[task][plan.tasks[task].ways[way].crew];
            for (int t = first; t <= last; ++t) least[t] = std::min(least[t], at[task][way][t]);
        }
        for (auto& row : later[task])
            for (int t = last; t-- > 0;) row[t] = std::min(row[t], row[t + 1]);
    }
}

// Until the minima are taken, the row for later times holds the cost of each single moment. It has
// to be copied for the earlier ones before that, and the total needs the cheapest moment.
void TimePrices::fillEnd(int end) {
    std::vector<Value>&later = ends[end].later, &earlier = ends[end].earlier;
    const std::vector<Value>&early = plan.ends[end].early, &late = plan.ends[end].late;
    const int time = plan.timeOf(end);
    const auto [first, last] = windows[time];
    later.assign(plan.length + 1, impossible);
    endTimes[end] = first;
    for (int t = first; t <= last; ++t) {
        const Value cost = std::max(early[t], late[t]);
        if (cost == SmallPlan::impossible) continue;
        later[t] = cost * fractions + ordersAt[time][t];
        if (later[t] < later[endTimes[end]]) endTimes[end] = t;
    }
    // As if the end had no tasks; fillPhase() replaces it where it has some.
    total += later[endTimes[end]];
    earlier = later;
    for (int t = plan.length; t-- > 0;) later[t] = std::min(later[t], later[t + 1]);
    for (int t = 1; t <= plan.length; ++t) earlier[t] = std::min(earlier[t], earlier[t - 1]);
    if (!plan.ends[end].tasks.empty()) fillPhase(end);
}

// None of the tasks starts before the end, and one just then: the one that loses least by it.
void TimePrices::fillPhase(int end) {
    const std::vector<int>& tasks = plan.ends[end].tasks;
    const std::vector<Value>&early = plan.ends[end].early, &late = plan.ends[end].late;
    const int time = plan.timeOf(end);
    const auto [first, last] = windows[time];
    std::vector<Value>& least = ends[end].withTasks;
    least.assign(plan.length + 1, impossible);
    std::vector<int> starts(tasks.size(), plan.length), best; // the cheapest ones from there on
    // Backwards, so that the cheapest start of each task from t on is known at t. Moments after
    // the phase's window count too, as tasks may start later than the phase can begin.
    for (int t = plan.length; t-- > first;) {
        Value sum = 0, loss = impossible;
        std::size_t soonest = 0;
        for (std::size_t i = 0; i < tasks.size(); ++i) {
            const std::vector<Value>& own = cheapest[tasks[i]];
            if (own[t] <= own[starts[i]]) starts[i] = t;
            sum += own[starts[i]];
            // If two tasks cost 5 and 8 at t, but 3 and 7 at best, they lose 2 and 1 by starting
            // now. The second does so, and both together cost 3 + 7 + 1 = 11.
            if (own[t] - own[starts[i]] >= loss) continue;
            loss = own[t] - own[starts[i]];
            soonest = i;
        }
        // The least from t on, also where the phase can't begin at t itself.
        least[t] = least[t + 1];
        if (t > last || std::max(early[t], late[t]) == SmallPlan::impossible) continue;
        const Value cost = sum + loss + std::max(early[t], late[t]) * fractions + ordersAt[time][t];
        if (cost >= least[t]) continue;
        least[t] = cost;
        // A copy, as the starts go on changing at earlier moments. The task that opens the phase
        // is moved to t in it.
        best = starts;
        best[soonest] = endTimes[end] = t;
    }
    std::fill(least.begin(), least.begin() + first, least[first]);
    // No moment was possible for all together, so tasks and end stay in the total one by one.
    if (best.empty()) return;
    // The end and its tasks were added apart; their common cost takes the place of both. This
    // relies on no task being in two phases, as its own cost would be taken off twice. The choices
    // change too, since turn() goes by them.
    total += least[0] - ends[end].later[0];
    for (std::size_t i = 0; i < tasks.size(); ++i) {
        total -= lowest[tasks[i]];
        choose(tasks[i], best[i]);
    }
}

// A way is found, as the cheapest cost at this start was taken from these same rows. So fillTask()
// must have run with the present prices.
void TimePrices::choose(int task, int start) {
    const auto isCheapest = [&](const std::vector<Value>& way) { return way[start] == cheapest[task][start]; };
    const auto way = std::find_if(at[task].begin(), at[task].end(), isCheapest);
    chosen[task] = {start, static_cast<int>(way - at[task].begin())};
}

// Without one of its tasks a phase can't be held to begin with the first of them, as that may be
// the one left out. So its end and the others count apart: if the total is 100, the phase 20, its
// end alone 4 and the other task 7, the rest costs 91.
Value TimePrices::leastWithout(int task) const {
    for (int end = 0; end < static_cast<int>(ends.size()); ++end) {
        const std::vector<int>& tasks = plan.ends[end].tasks;
        if (std::find(tasks.begin(), tasks.end(), task) == tasks.end()) continue;
        Value sum = total - ends[end].withTasks[0] + ends[end].later[0];
        for (const int other : tasks) sum += other == task ? 0 : lowest[other];
        return sum;
    }
    return total - lowest[task];
}

// A rough measure of the work, by rows and moments. It is above zero even for tiny plans, so the
// rounds of improve() use up their work.
long TimePrices::stepsOfFill() const {
    long ways = 0;
    for (const auto& own : at) ways += static_cast<long>(own.size());
    return 10 + (ways + static_cast<long>(ends.size() + prices.time.size() + plan.orders.size())) * plan.length / 4;
}

// ---- better prices

void TimePrices::improve(Value towards, long& work) {
    constexpr int mostRounds = 300, patience = 3;
    constexpr double memory = 0.3;
    if (total == impossible) return;
    // Costs of the plan are whole units, so a sum just above the goal is enough: towards 100 the
    // goal is 6400, and 6401 already means 101 or more.
    const Value goal = towards * fractions;
    // There may be more refusals than last time; the new ones begin without a price.
    prices.rules.resize(refusals.size());
    Direction direction{std::vector(prices.time.size(), std::vector<double>(plan.length)),
                        std::vector(plan.orders.size(), std::vector<double>(plan.length)),
                        std::vector<double>(prices.rules.size()), std::vector<double>(prices.rations.size()),
                        std::vector<double>(sums.size())};
    Prices bestPrices = prices;
    Value best = total;
    PriceSteps steps(memory, patience);
    for (int round = 0; round < mostRounds && best <= goal && !steps.areOver() && work > 0; ++round) {
        turn(direction, steps);
        if (steps.areBest()) break;
        // Aims one unit beyond the goal. As the total isn't above the goal here, the distance is
        // at least one unit and never zero.
        move(direction, steps.length(static_cast<double>(goal + fractions - total)));
        fill();
        average();
        // Taken off after the round, so the work can end a little below zero.
        work -= stepsOfFill();
        steps.end(static_cast<double>(total - best), static_cast<double>(goal - best));
        // A step may also lower the sum, so the best prices are kept apart.
        if (total <= best) continue;
        best = total;
        bestPrices = prices;
    }
    prices = std::move(bestPrices);
    // The tables still belong to the last round, which needn't be the best one.
    begin();
}

void TimePrices::narrow(Value most) {
    windows = cheapWindows(most);
    begin();
}

// Reads the costs of the last fill and changes nothing. A window only has a first and a last
// moment, so dear starts between two cheap ones stay in it.
std::vector<SmallPlan::Window> TimePrices::cheapWindows(Value most) const {
    std::vector<Window> cheap = windows;
    if (total == impossible) return cheap;
    for (int task = 0; task < plan.size(); ++task) {
        // Reversed at first. If no start is cheap enough it stays so, first after last, which is
        // how begin() knows that nothing is possible.
        Window start{plan.length, -1}, finish = start;
        const auto [first, last] = windows[SmallPlan::startOf(task)];
        // What is left for this task if all others are as cheap as can be. With 640 at most and
        // 500 for the others, a start that costs 141 is out.
        const Value highest = most * fractions - leastWithout(task);
        for (int way = 0; way < static_cast<int>(at[task].size()); ++way)
            for (int t = first; t <= last; ++t) {
                if (at[task][way][t] > highest) continue;
                start.add(t);
                finish.add(t + plan.tasks[task].ways[way].duration);
            }
        cheap[SmallPlan::startOf(task)].narrow(start);
        cheap[SmallPlan::finishOf(task)].narrow(finish);
    }
    plan.followOrders(cheap);
    return cheap;
}

int TimePrices::timeOf(int time) const {
    // Times are numbered by task, two for each, and then come the ends: with five tasks, 10 is the
    // first end.
    if (time >= 2 * plan.size()) return endTimes[time - 2 * plan.size()];
    const auto [start, way] = chosen[time / 2];
    return time == SmallPlan::startOf(time / 2) ? start : start + plan.tasks[time / 2].ways[way].duration;
}

// Measures how far the cheapest choices break each rule: above zero its price should rise, below
// zero it may fall. It goes by the choices of the last fill(), so it has to come before the prices
// move.
void TimePrices::turn(Direction& direction, PriceSteps& steps) const {
    steps.begin();
    const auto add = [&](double& own, double broken, Value price) { steps.turn(own, broken, price == 0); };
    std::vector<std::vector<int>> used(prices.time.size(), std::vector<int>(plan.length));
    for (int task = 0; task < plan.size(); ++task) {
        const auto [start, way] = chosen[task];
        const auto& [crew, duration, costs, teams, bends] = plan.tasks[task].ways[way];
        for (const auto& [limit, count] : uses[task][crew])
            for (int t = start; t < start + itsLimits[limit].heldFor(duration); ++t) used[limit][t] += count;
    }
    for (std::size_t i = 0; i < prices.time.size(); ++i)
        for (int t = matters.time[i].first; t < matters.time[i].last; ++t)
            add(direction.time[i][t], used[i][t] - itsLimits[i].count(), prices.time[i][t]);
    // The same balance as in fillOrders(). If the first is over long enough at 7, a second at 6
    // gives 1 at moment 6, and a second at 9 gives -1 at 7 and 8.
    for (std::size_t i = 0; i < plan.orders.size(); ++i) {
        const auto& [first, second, lag] = plan.orders[i];
        const int until = std::clamp(timeOf(first) + lag, 0, plan.length), from = timeOf(second);
        for (int t = matters.orders[i].first; t < matters.orders[i].last; ++t)
            add(direction.orders[i][t], (from <= t) - (until <= t), prices.orders[i][t]);
    }
    std::vector<int> met(refusals.size());
    for (int task = 0; task < plan.size(); ++task)
        for (Refusals::Set left = refusals.metBy(task, chosen[task].way, chosen[task].start); left != 0;
             left &= left - 1)
            ++met[std::countr_zero(left)];
    // Above zero only if all tasks of the refusal meet it: of three, all give 1, two give 0 and
    // one gives -1.
    for (int i = 0; i < refusals.size(); ++i)
        add(direction.rules[i], met[i] - refusals.tasksOf(i) + 1, prices.rules[i]);
    for (std::size_t i = 0; i < prices.rations.size(); ++i) {
        int taken = 0;
        for (int task = 0; task < plan.size(); ++task) {
            const auto [start, way] = chosen[task];
            taken += plan.rations[i].takenBy(task, start, plan.tasks[task].ways[way].duration);
        }
        // In parts of the whole ration, as its price is for all of it: 6 taken of 4 gives 0.5.
        add(direction.rations[i], static_cast<double>(taken) / plan.rations[i].whole() - 1, prices.rations[i]);
    }
    for (std::size_t i = 0; i < sums.size(); ++i) {
        double sum = sums[i].constant;
        for (const TimeSum::Part& part : sums[i].parts) sum += plan.leastOf(part, timeOf(part.time));
        steps.turn(direction.sums[i], sum, prices.sums[i] == 0);
    }
}

void TimePrices::move(const Direction& direction, double length) {
    const auto add = [length](Value& price, double own) {
        // No price falls below zero: these rules only set a limit to one side, and with a negative
        // price for one the sum would be no lower bound any more.
        price = std::max<Value>(0, price + std::llround(length * own));
    };
    for (std::size_t kind = 0; kind < prices.time.size(); ++kind)
        for (int t = matters.time[kind].first; t < matters.time[kind].last; ++t)
            add(prices.time[kind][t], direction.time[kind][t]);
    for (std::size_t i = 0; i < plan.orders.size(); ++i)
        for (int t = matters.orders[i].first; t < matters.orders[i].last; ++t)
            add(prices.orders[i][t], direction.orders[i][t]);
    for (std::size_t i = 0; i < prices.rules.size(); ++i) add(prices.rules[i], direction.rules[i]);
    for (std::size_t i = 0; i < prices.rations.size(); ++i) add(prices.rations[i], direction.rations[i]);
    // These stay fractional; fill() and fillOrders() round down what comes of them.
    for (std::size_t i = 0; i < sums.size(); ++i)
        prices.sums[i] = std::max(0.0, prices.sums[i] + length * direction.sums[i]);
}

// ---- parts

void TimePrices::begin(Part part) {
    windows = std::move(part.windows);
    prices = std::move(part.prices);
    // Refusals may have been added since the part was made, and its sums may be more than its
    // prices. What is new gets a price of zero, and must have one before the tables are filled.
    prices.rules.resize(refusals.size());
    sums = std::move(part.sums);
    prices.sums.resize(sums.size());
    begin();
}

// Each round moves the average by a twentieth of the way: from 10 towards 30 it gets to 11.
// Choices tend to jump from round to round, and this tells around which moment they do.
void TimePrices::average() {
    constexpr double share = 0.05;
    for (int time = 0; time < plan.times(); ++time) averages[time] += share * (timeOf(time) - averages[time]);
}

// Where some cheap schedules have a task early and others late, prices can only tell what it costs in between. In both
// halves they soon tell more. A few steps to better prices show in which ones they do so most.
std::vector<TimePrices::Part> TimePrices::halves(Value towards, long& work) const {
    constexpr long steps = 10, longest = 100'000; // a stop waits for all of it
    const long each = std::min(steps * stepsOfFill(), longest);
    // One unit beyond the aim. A half that gets further, or turns out impossible, counts no more
    // than this.
    const Value highest = (towards + 1) * fractions;
    // All trials run on this copy, which takes over the windows, prices and sums of each half in
    // turn. The object itself stays as it is.
    TimePrices trial = *this;
    std::vector<Part> best;
    double most = 0;
    for (int time = 0; time < plan.times(); ++time) {
        // A single moment can't be halved.
        if (!tellsAll(time) || windows[time].first == windows[time].last) continue;
        std::vector<Part> parts = halvesAt(time);
        double gain = 1;
        for (Part& part : parts) {
            long left = each;
            trial.begin(std::move(part));
            trial.improve(towards, left);
            // The half keeps the better prices and the bound from its trial, so whoever goes on
            // with it needn't begin anew.
            part = trial.part();
            work -= each - left;
            // Multiplied, so that a time is preferred where both halves gain: 30 and 30 make 900,
            // but 80 and 2 only 160. At least 1 each, so that a half without gain doesn't wipe out
            // the other.
            gain *= static_cast<double>(std::max<Value>(std::min(part.least, highest) - total, 1));
        }
        if (gain <= most) continue;
        most = gain;
        best = std::move(parts);
    }
    return best;
}

// The first or last of some tasks can't be told to lie somewhere: then one of them would have to.
bool TimePrices::tellsAll(int time) const {
    // Of a task's two times only the start is halved.
    if (time < 2 * plan.size()) return !plan.isFinish(time);
    return plan.ends[time - 2 * plan.size()].extreme == Extreme::none;
}

std::vector<TimePrices::Part> TimePrices::halvesAt(int time) const {
    const auto [first, last] = windows[time];
    // Needs a window of at least two moments, and leaves one or more to each half. From 4 to 9, an
    // average of 6.7 gives 4 to 6 and 7 to 9; one of 12 gives 4 to 8 and 9 alone. The halves don't
    // overlap and leave no moment out, so no schedule is lost or counted twice.
    const int middle = std::clamp(static_cast<int>(std::floor(averages[time])), first, last - 1);
    std::vector<Part> parts(2, part());
    parts[0].windows[time].last = middle;
    parts[1].windows[time].first = middle + 1;
    for (Part& part : parts) plan.followOrders(part.windows);
    return parts;
}

} // namespace interval
