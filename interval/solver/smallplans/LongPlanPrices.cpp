/*
 * Puts prices on people's time and on orders, step by step, so that each task can choose its
 * cheapest way and start without regard to the others. With no price below zero, the total is a
 * lower bound for plans that keep the rules and use the starts looked at. improve() moves the
 * prices by what broken() finds and remembers the best ones. Tables, choices and total come from
 * fill(), which has to follow each change of prices or windows; leastFrom() needs fillLater()
 * after that, too.
 */
#include "interval/solver/smallplans/LongPlanPrices.h"
#include <algorithm>
#include <cmath>

namespace interval {

static constexpr int mostSteps = 300;

// There are at most 300 steps: a length of 1000 gives steps of 1000 / 300 + 1 = 4, and 1000 / 4 +
// 1 = 251 of them. The ways keep pointers to the bends of the plan given, so it has to outlive
// this.
LongPlanPrices::LongPlanPrices(const SmallPlan& plan)
    : plan(plan),
      length(plan.length / mostSteps + 1),
      count(plan.length / length + 1),
      limits(WorkLimit::allOf(plan)),
      tasks(plan.tasks.size() + plan.ends.size()) {
    // wayOf() reads the orders of a task, so they have to be there before the first way.
    readOrders();
    for (int i = 0; i < plan.size(); ++i)
        for (const SmallPlan::Way& way : plan.tasks[i].ways) {
            tasks[i].ways.push_back(wayOf(tasks[i], way.duration, way.bends));
            tasks[i].ways.back().uses = WorkLimit::usesOf(limits, plan.tasks[i].crews[way.crew]);
        }
    for (std::size_t i = 0; i < plan.ends.size(); ++i) {
        Task& end = tasks[plan.size() + i];
        end.ways.push_back(wayOf(end, 0, plan.ends[i].bends));
    }
    // One entry more than there are steps: left sums up from a step to the end, and its last entry
    // stays 0.
    const Table none(count + 1);
    prices = {std::vector<Table>(limits.size(), none), std::vector<Table>(orders.size(), none)};
    best = direction = left = prices;
    fill();
    highest = total;
}

void LongPlanPrices::readOrders() {
    for (const auto& [first, second, lag] : plan.orders) {
        tasks[plan.taskOf(first)].first.push_back(static_cast<int>(orders.size()));
        tasks[plan.taskOf(second)].second.push_back(static_cast<int>(orders.size()));
        orders.push_back({plan.isFinish(first), plan.isFinish(second), lag});
    }
}

// With steps of 4, time 10 is halfway through step 2, so {2, 0.5}. A time outside counts as the
// nearest edge.
LongPlanPrices::Place LongPlanPrices::placeOf(int time) const {
    if (time <= 0) return {0, 0};
    if (time >= count * length) return {count - 1, 1};
    return {time / length, static_cast<double>(time % length) / length};
}

// So long after its start, the second may come.
int LongPlanPrices::pushOf(int order, int duration) const {
    return orders[order].lag + (orders[order].fromFinish ? duration : 0);
}

LongPlanPrices::Way LongPlanPrices::wayOf(const Task& task, int duration,
                                          const std::vector<SmallPlan::Bend>& bends) const {
    // The cost can only bend where the start, the finish or a push meets the border of a step, or
    // at a bend of the plan. So these starts are enough to find the cheapest one.
    std::vector<int> shifts{0, duration}, starts;
    for (const int order : task.first) shifts.push_back(pushOf(order, duration));
    for (const int shift : shifts)
        for (int step = 0; step <= count; ++step) starts.push_back(step * length - shift);
    std::erase_if(starts, [&](int start) { return start < bends.front().start || start > bends.back().start; });
    for (const SmallPlan::Bend& bend : bends) starts.push_back(bend.start);
    std::sort(starts.begin(), starts.end());
    starts.erase(std::unique(starts.begin(), starts.end()), starts.end());
    Way way{duration, {}, &bends, {}, {}, {}, 0, 0, false, Table(count + 1), Table(count + 1), {}};
    for (const int start : starts) way.points.push_back(pointAt(way, start));
    for (int step = 0; step < count; ++step)
        way.firstPoints.push_back(static_cast<int>(std::ranges::lower_bound(starts, step * length) - starts.begin()));
    // Two more places, for the first and the last start of a window; narrow() fills them, in the
    // pushes as well.
    way.points.resize(starts.size() + 2);
    for (const int order : task.first) {
        way.pushes.emplace_back();
        for (const int start : starts) way.pushes.back().push_back(placeOf(start + pushOf(order, duration)));
        way.pushes.back().resize(starts.size() + 2);
    }
    narrow(task, way, wholeWindow(way));
    return way;
}

LongPlanPrices::Point LongPlanPrices::pointAt(const Way& way, int start) const {
    return {start, static_cast<double>(SmallPlan::costAt(*way.bends, start)), placeOf(start),
            placeOf(start + way.duration)};
}

// A total over other starts can't be compared with the highest so far. So highest, best, the
// direction and the moves begin anew, while the prices stay.
void LongPlanPrices::lookOnlyAt(const Starts& starts) {
    for (int i = 0; i < plan.size(); ++i)
        for (std::size_t way = 0; way < tasks[i].ways.size(); ++way)
            narrow(tasks[i], tasks[i].ways[way], starts[i][way]);
    for (std::vector<Table>* all : {&direction.time, &direction.orders})
        for (Table& table : *all) std::fill(table.begin(), table.end(), 0);
    moves = {memory, patience};
    fill();
    highest = total;
    best = prices;
}

void LongPlanPrices::begin(const Prices& others, const Starts& starts) {
    prices = others;
    lookOnlyAt(starts);
}

void LongPlanPrices::lookAtAll() {
    for (Task& task : tasks)
        for (Way& way : task.ways) narrow(task, way, wholeWindow(way));
    fill();
}

// The first one from there on, but for the first and the last start that count.
int LongPlanPrices::pointFrom(const Way& way, int start) const {
    const int usual = static_cast<int>(way.points.size()) - 2;
    int point = way.firstPoints[placeOf(start).step];
    while (point < usual && way.points[point].start < start) ++point;
    return point;
}

void LongPlanPrices::narrow(const Task& task, Way& way, SmallPlan::Window starts) const {
    starts.narrow(wholeWindow(way));
    way.isPossible = starts.first <= starts.last;
    if (!way.isPossible) return;
    const std::size_t usual = way.points.size() - 2;
    // last is one past the end. With points at 0, 4, 8 and 12 and a window from 3 to 9, first is
    // the point at 4, last the one at 12, and the edges are 3 and 9.
    way.first = pointFrom(way, starts.first);
    way.last = pointFrom(way, starts.last + 1);
    for (const std::size_t edge : {0, 1}) {
        const int start = edge == 0 ? starts.first : starts.last;
        way.points[usual + edge] = pointAt(way, start);
        for (std::size_t i = 0; i < task.first.size(); ++i)
            way.pushes[i][usual + edge] = placeOf(start + pushOf(task.first[i], way.duration));
    }
}

// ---- the sum

// At each moment, the second of an order pays if it has come, and the first gets as much if it has been for long
// enough.
void LongPlanPrices::fillTables(const Task& task, Way& way) const {
    // A way pays what is left at its begin and gets back what is left at its end. Prices of 1, 2
    // and 3 leave 6, 5, 3 and 0, so 2 people from step 0 to step 2 cost 2 * (6 - 3) = 6.
    for (int step = 0; step <= count; ++step) {
        double time = 0;
        for (const auto& [limit, people] : way.uses) time += people * left.time[limit][step];
        way.begin[step] = time;
        way.end[step] = -time;
    }
    for (const int order : task.second) {
        Table& own = orders[order].toFinish ? way.end : way.begin;
        for (int step = 0; step <= count; ++step) own[step] += left.orders[order][step];
    }
}

double LongPlanPrices::of(const Task& task, const Way& way, int point) const {
    const Point& own = way.points[point];
    double sum = own.cost + at(way.begin, own.begin) + at(way.end, own.end);
    for (std::size_t i = 0; i < task.first.size(); ++i) sum -= at(left.orders[task.first[i]], way.pushes[i][point]);
    return sum;
}

double LongPlanPrices::of(int number, int way, int start) const {
    const Task& task = tasks[number];
    const Way& own = task.ways[way];
    double sum = static_cast<double>(SmallPlan::costAt(*own.bends, start)) + at(own.begin, placeOf(start)) +
                 at(own.end, placeOf(start + own.duration));
    for (const int order : task.first) sum -= at(left.orders[order], placeOf(start + pushOf(order, own.duration)));
    return sum;
}

void LongPlanPrices::fill() {
    const auto addUp = [this](const std::vector<Table>& all, std::vector<Table>& sums) {
        for (std::size_t i = 0; i < all.size(); ++i)
            for (int step = count; step-- > 0;) sums[i][step] = sums[i][step + 1] + all[i][step];
    };
    addUp(prices.time, left.time);
    addUp(prices.orders, left.orders);
    total = 0;
    for (std::size_t i = 0; i < limits.size(); ++i) total -= limits[i].count() * left.time[i][0];
    for (Task& task : tasks) {
        task.least = HUGE_VAL;
        for (int way = 0; way < static_cast<int>(task.ways.size()); ++way) {
            Way& own = task.ways[way];
            // Ways without a possible start get their tables, too, as leastBySteps() reads them
            // without asking.
            fillTables(task, own);
            if (!own.isPossible) continue;
            const auto look = [&](int point) {
                const double cost = of(task, own, point);
                // Of equal costs, the first one found stays. If a task has no possible way, its
                // least stays HUGE_VAL, and total becomes infinite.
                if (cost >= task.least) return;
                task.least = cost;
                task.way = way;
                task.point = point;
            };
            for (int point = own.first; point < own.last; ++point) look(point);
            // A window may begin or end between two points, and its edge may then be the cheapest
            // start.
            const int edges = static_cast<int>(own.points.size()) - 2;
            look(edges);
            look(edges + 1);
        }
        total += task.least;
    }
}

int LongPlanPrices::chosenStart(int number) const {
    const Task& task = tasks[number];
    return task.ways[task.way].points[task.point].start;
}

// Between two points the cost is a straight line: the next step's first one counts, too.
std::vector<double> LongPlanPrices::leastBySteps(int number, int way) const {
    const Task& task = tasks[number];
    const std::vector<Point>& points = task.ways[way].points;
    std::vector<double> least(count, HUGE_VAL);
    for (int point = 0; point + 2 < static_cast<int>(points.size()); ++point) {
        const double cost = of(task, task.ways[way], point);
        const int start = points[point].start, step = std::min(start / length, count - 1);
        least[step] = std::min(least[step], cost);
        // With steps of 4, the point at 8 belongs to step 2, but the costs from 4 to 7 lead up to
        // it, so step 1 needs it as a bound.
        if (start % length == 0 && point > 0) least[step - 1] = std::min(least[step - 1], cost);
    }
    return least;
}

// Goes from the last start back to the first, so that least is the cheapest from each point on.
// This uses the tables of the last fill() and has to be repeated after another one.
void LongPlanPrices::fillLater() {
    for (Task& task : tasks)
        for (Way& way : task.ways) {
            if (!way.isPossible) continue;
            way.later.resize(way.points.size());
            double least = HUGE_VAL;
            const auto add = [&](int point) {
                const double cost = of(task, way, point);
                least = std::min(least, cost);
                way.later[point] = {cost, least};
            };
            const int firstStart = static_cast<int>(way.points.size()) - 2, lastStart = firstStart + 1;
            add(lastStart);
            for (int point = way.last; point-- > way.first;) add(point);
            add(firstStart);
        }
}

// Between two points the cost is a straight line.
double LongPlanPrices::leastFrom(int number, int way, int start) const {
    const Way& own = tasks[number].ways[way];
    const int firstStart = static_cast<int>(own.points.size()) - 2, lastStart = firstStart + 1;
    if (!own.isPossible || start > own.points[lastStart].start) return HUGE_VAL;
    if (start <= own.points[firstStart].start) return own.later[firstStart].least;
    int next = pointFrom(own, start);
    const int before = next > own.first ? next - 1 : firstStart;
    if (next == own.last) next = lastStart;
    const auto& [cost, least] = own.later[next];
    const int length = own.points[next].start - own.points[before].start;
    // If the cost is 10 at 4 and 6 at 8, a start at 5 has 3 / 4 of the way left and costs 6 + 0.75
    // * 4 = 9. Something later may still be cheaper.
    const double left = static_cast<double>(own.points[next].start - start) / std::max(length, 1);
    return std::min(least, cost + left * (own.later[before].cost - cost));
}

// ---- better prices

// By how much the cheapest starts break each rule, step by step.
LongPlanPrices::Prices LongPlanPrices::broken() const {
    Prices all{std::vector<Table>(limits.size(), Table(count + 1)),
               std::vector<Table>(orders.size(), Table(count + 1))};
    // An amount counts from its place to the end, so the finish of a task takes back what its
    // start adds. For 2 people from a quarter into step 3, that step gets 1.5 and the later ones
    // 2.
    const auto addFrom = [this](Table& table, Place from, double amount) {
        table[from.step] += amount * (1 - from.part);
        for (int step = from.step + 1; step < count; ++step) table[step] += amount;
    };
    for (std::size_t i = 0; i < limits.size(); ++i) addFrom(all.time[i], {0, 0}, -limits[i].count());
    for (const Task& task : tasks) {
        const Way& way = task.ways[task.way];
        const Point& point = way.points[task.point];
        for (const auto& [limit, people] : way.uses) {
            addFrom(all.time[limit], point.begin, people);
            addFrom(all.time[limit], point.end, -people);
        }
        // The sum is above 0 where the second has come before the first allows it, and below 0
        // where it could have come already.
        for (const int order : task.second)
            addFrom(all.orders[order], orders[order].toFinish ? point.end : point.begin, 1);
        for (std::size_t i = 0; i < task.first.size(); ++i)
            addFrom(all.orders[task.first[i]], way.pushes[i][task.point], -1);
    }
    return all;
}

// False means that there is nothing left to try or to gain; true doesn't mean that the total rose.
// What the caller has left of work shrinks with the number of points and orders looked at.
bool LongPlanPrices::improve(double towards, long& work) {
    if (moves.areOver() || highest >= towards) return false;
    const auto forAll = [this](const Prices& other, const auto& action) {
        for (std::size_t i = 0; i < limits.size(); ++i)
            for (int step = 0; step < count; ++step)
                action(prices.time[i][step], direction.time[i][step], other.time[i][step]);
        for (std::size_t i = 0; i < orders.size(); ++i)
            for (int step = 0; step < count; ++step)
                action(prices.orders[i][step], direction.orders[i][step], other.orders[i][step]);
    };
    const Prices wrong = broken();
    moves.begin();
    forAll(wrong, [&](double price, double& own, double amount) { moves.turn(own, amount, price == 0); });
    if (moves.areBest()) return false;
    const double far = moves.length(towards + 1 - total);
    // A rule may be kept with room to spare, so its price stops at 0; below that, the total would
    // no longer be a lower bound.
    forAll(wrong, [far](double& price, double own, double) { price = std::max(0.0, price + far * own); });
    fill();
    for (const Task& task : tasks)
        for (const Way& way : task.ways) work -= static_cast<long>(way.points.size() * (1 + task.first.size()) / 2);
    moves.end(total - highest, towards - highest);
    // A move can also lower the total. The next one goes on from there all the same, and best
    // keeps the prices to return to.
    if (total > highest) {
        highest = total;
        best = prices;
    }
    return true;
}

// After improve(), the prices are those of the last move, not the best. fill() makes tables,
// choices and total fit again, but later isn't renewed.
void LongPlanPrices::takeBest() {
    prices = best;
    fill();
}

} // namespace interval
