/*
 * Searches by branch and bound over a heap of parts, each with windows, orders, prices and a lower
 * bound. The part with the lowest bound is narrowed, solved by SoloWork with orders that may be
 * broken for a price, and turned into a real schedule where that goes; smaller parts then go back
 * on the heap, unless the bound reaches the limit. Solved schedules are remembered, and new prices
 * are fitted to them. Bounds count in fractions, but the limit and the prices of parts in whole
 * units. What is left stays in the heap, so run() can go on later.
 */
#include "interval/solver/smallplans/SoloSchedules.h"
#include <cmath>

namespace interval {

SoloSchedules::SoloSchedules(const SmallPlan& plan)
    : LongSchedules(plan),
      solo(plan),
      hasHelpers(std::any_of(plan.tasks.begin(), plan.tasks.end(), [](const SmallPlan::Task& task) {
          return std::any_of(task.crews.begin(), task.crews.end(), [](const auto& crew) { return crew.size() > 1; });
      })) {
    open.push_back({plan.windows, plan.orders, std::vector<double>(plan.orders.size()), 0});
    constexpr Value most = LeastCost::impossible / 8; // that all orders together may cost
    const std::size_t pairs = plan.tasks.size() * plan.tasks.size() / 2;
    const auto moments = static_cast<Value>(plan.orders.size() + pairs + 1) * plan.length; // one task has no orders
    // Prices times moments, summed over all orders, must stay well below what counts as
    // impossible, or a dear schedule couldn't be told from none.
    highestPrice = std::min(solo.steepest(), static_cast<double>(most / SoloWork::fractions / moments));
}

bool SoloSchedules::run(Core& core, Value below, long& work) {
    limit = std::min(limit, below);
    while (!open.empty()) {
        // Asked before a part is taken, so that none gets lost here: the heap goes on covering all
        // that is undecided.
        if (work <= 0 || core.stopped()) return false;
        std::pop_heap(open.begin(), open.end());
        Part part = std::move(open.back());
        open.pop_back();
        explore(std::move(part), core, work);
    }
    return true;
}

// Holds between runs, too: what was dropped can't beat the limit, and all else lies in parts whose
// bounds are no lower than that of the first. Costs are whole, so a bound of 41.2 is as good as
// 42.
Value SoloSchedules::leastCost() const {
    const Value least = limit * SoloWork::fractions;
    return ceilOf(open.empty() ? least : std::min(least, open.front().least), SoloWork::fractions);
}

void SoloSchedules::add(Part part) {
    open.push_back(std::move(part));
    std::push_heap(open.begin(), open.end());
}

// Any prices give a valid bound, since a schedule that keeps all orders never pays for them. So
// the part keeps the highest bound of a few tries, and is divided around the schedule that belongs
// to its prices.
void SoloSchedules::explore(Part part, Core& core, long& work) {
    if (!narrow(part)) return;
    constexpr int mostTries = 4;
    constexpr std::size_t mostKnown = 200; // the last ones tell most
    const auto isDear = [&] { return part.least > (limit - 1) * SoloWork::fractions; };
    std::optional<Known> best;
    std::vector<double> prices = part.prices;
    for (int tries = 0; tries < mostTries && !isDear(); ++tries) {
        // The first try goes ahead even where prices can't be raised, as dividing needs a schedule
        // to start from.
        if (!raisePrices(part, prices) && best) break;
        // rounded() changes the prices, too, so that knownOf() later takes the cost apart with the
        // very prices it was made of.
        const std::optional<SoloWork::Schedule> schedule =
            solo.solve(core, part.windows, part.orders, rounded(prices), work);
        // solve() also returns nothing when the search is stopped. So this comes before a missing
        // schedule is taken as proof that the part is empty.
        if (core.stopped()) return add(std::move(part));
        work -= static_cast<long>(known.size() * (prices.size() + 1));
        if (!schedule) return;
        offer(part, *schedule);
        if (known.size() == mostKnown) known.erase(known.begin());
        known.push_back(knownOf(part, *schedule, prices));
        if (best && schedule->cost <= part.least) continue;
        best = known.back();
        part.prices = prices;
        part.least = std::max(part.least, schedule->cost);
    }
    if (!isDear()) divide(part, *best);
}

// Those of which one is over soonest when the other starts, or longest before that.
static std::pair<int, int> leastTogether(const std::vector<int>& tasks, const std::vector<int>& times) {
    std::pair<int, int> best{tasks[0], tasks[1]};
    const auto overlap = [&](std::pair<int, int> pair) {
        return times[SmallPlan::finishOf(pair.first)] - times[SmallPlan::startOf(pair.second)];
    };
    for (const int first : tasks)
        for (const int second : tasks)
            if (first != second && overlap({first, second}) < overlap(best)) best = {first, second};
    return best;
}

// The cheapest times for who does what in which order. Where too many need a helper at once, two of them that had to
// take turns there do so here: if that schedule is possible, this one costs no more.
void SoloSchedules::offer(const Part& part, const SoloWork::Schedule& schedule) {
    std::vector<const StartCosts*> costs;
    for (const SoloWork::Way* way : schedule.ways) costs.push_back(&way->costs);
    std::vector<SmallPlan::Order> orders;
    for (const auto& [first, second] : schedule.inTurn) orders.push_back({first, second, costs[first]->duration});
    CheapestTimes::addOrders(plan, part.orders, costs, orders);
    // Each round adds an order between two tasks that ran at the same moment, so this pair can't
    // clash again. It ends when there are enough helpers, or no times are left.
    for (;;) {
        const std::vector<int> found = CheapestTimes::find(costs, orders);
        if (found.empty()) return;
        const std::vector<int> together = tooMany(part, found);
        if (together.empty()) return take(schedule, costs, found);
        const auto [first, second] = leastTogether(together, schedule.times);
        orders.push_back({first, second, costs[first]->duration});
    }
}

void SoloSchedules::take(const SoloWork::Schedule& schedule, const std::vector<const StartCosts*>& costs,
                         const std::vector<int>& found) {
    std::vector<int> own;
    for (int task = 0; task < plan.size(); ++task) own.push_back(schedule.ways[task]->way);
    if (!keepCheaper(costs, found, std::move(own))) return;
    times.clear();
    for (int task = 0; task < plan.size(); ++task)
        times.insert(times.end(), {found[task], found[task] + costs[task]->duration});
    times.insert(times.end(), found.begin() + plan.size(), found.end());
}

// Tasks that need more helpers at one moment than there are, though no order keeps them apart. None: it can be done so.
std::vector<int> SoloSchedules::tooMany(const Part& part, const std::vector<int>& startsOfTasks) const {
    if (!hasHelpers) return {};
    // Only orders behind those of the plan count, which divideByHelpers() added. SoloWork may
    // still break them, but that is for prices and divide() to mend, not for another order.
    const auto areApart = [&](int a, int b) {
        return std::any_of(part.orders.begin() + static_cast<std::ptrdiff_t>(plan.orders.size()), part.orders.end(),
                           [&](const SmallPlan::Order& order) {
                               const int first = plan.taskOf(order.first), second = plan.taskOf(order.second);
                               return (first == a && second == b) || (first == b && second == a);
                           });
    };
    for (int kind = 0; kind < static_cast<int>(plan.counts.size()); ++kind)
        for (int last = 0; last < plan.size() && solo.mayBeHelper(kind); ++last) {
            std::vector<int> together;
            // Begins at minus what there is. With 2 helpers and three tasks that need one each it
            // goes -2, -1, 0, 1, and above 0 the tasks gathered are too many. Needs only grow at
            // starts, so no other moments are looked at.
            int missing = -plan.counts[kind];
            for (int task = 0; task < plan.size() && missing <= 0; ++task) {
                const int since = startsOfTasks[last] - startsOfTasks[task];
                // A task that finishes just when the other starts is no overlap. The first way and
                // crew stand for all, as SoloWork::suits() takes helpers only where all ways last
                // equally long and crews differ in their chief alone.
                if (since < 0 || since >= plan.tasks[task].ways[0].duration) continue;
                if (std::any_of(together.begin(), together.end(), [&](int other) { return areApart(task, other); }))
                    continue;
                for (const Need& need : plan.tasks[task].crews[0]) {
                    if (need.kind != kind) continue;
                    missing += need.count;
                    together.push_back(task);
                }
            }
            if (missing > 0) return together;
        }
    return {};
}

// ---- prices

std::vector<Value> SoloSchedules::rounded(std::vector<double>& prices) {
    std::vector<Value> all;
    for (double& price : prices) {
        all.push_back(std::llround(price * SoloWork::fractions));
        price = static_cast<double>(all.back()) / SoloWork::fractions;
    }
    return all;
}

SoloSchedules::Known SoloSchedules::knownOf(const Part& part, const SoloWork::Schedule& schedule,
                                            const std::vector<double>& prices) {
    Known own{static_cast<double>(schedule.cost) / SoloWork::fractions, schedule.times};
    // Without the prices, the cost can be weighed with others, and in other parts. A cost of 10 at
    // a price of 2, for an order broken for 3, leaves 4; at a price of 3 that makes 13.
    for (std::size_t i = 0; i < prices.size(); ++i) own.cost -= prices[i] * own.broken(part.orders[i]);
    return own;
}

bool SoloSchedules::Known::isIn(const std::vector<SmallPlan::Window>& windows) const {
    for (std::size_t i = 0; i < times.size(); ++i)
        if (times[i] < windows[i].first || times[i] > windows[i].last) return false;
    return true;
}

double SoloSchedules::Known::costWith(const Part& part, const std::vector<double>& prices) const {
    double sum = cost;
    for (std::size_t i = 0; i < prices.size(); ++i) sum += prices[i] * broken(part.orders[i]);
    return sum;
}

// So that all that is known costs too much, or more than the least so far at any rate. False: that hardly goes.
bool SoloSchedules::raisePrices(const Part& part, std::vector<double>& prices) const {
    constexpr double noticeable = 0.01;
    std::vector<const Known*> inside;
    for (const Known& own : known)
        if (own.isIn(part.windows)) inside.push_back(&own);
    const double least = static_cast<double>(part.least) / SoloWork::fractions;
    const double missing = static_cast<double>(limit) - least;
    // Aims at the limit first, then at a third of the way, and so on. From 40 with a limit of 100
    // it tries 100, 60, 46.7, 42.2 and 40.7.
    for (double gain = missing; gain > noticeable * missing; gain /= 3) {
        std::vector<double> raised = part.prices;
        if (!raisePrices(part, inside, least + gain, raised)) continue;
        prices = std::move(raised);
        return true;
    }
    return false;
}

// Takes the known schedule that is cheapest at the present prices and changes them until it costs
// as much as wanted. That may make others cheap again, hence the many steps. True once none of
// them is too cheap.
bool SoloSchedules::raisePrices(const Part& part, const std::vector<const Known*>& all, double towards,
                                std::vector<double>& prices) const {
    constexpr int mostSteps = 60;
    constexpr double enough = 1e-3;
    for (int step = 0; step < mostSteps; ++step) {
        const Known* cheapest = nullptr;
        double least = towards - enough;
        for (const Known* own : all) {
            const double cost = own->costWith(part, prices);
            if (cost >= least) continue;
            least = cost;
            cheapest = own;
        }
        if (!cheapest) return true;
        std::vector<double> broken;
        double square = 0;
        for (std::size_t i = 0; i < prices.size(); ++i) {
            broken.push_back(cheapest->broken(part.orders[i]));
            if (prices[i] == 0) broken.back() = std::max(broken.back(), 0.0); // it can't get any less
            square += broken.back() * broken.back();
        }
        // The schedule breaks no order, and has time to spare only where the price is 0 already,
        // so no price makes it dearer.
        if (square == 0) return false;
        // The smallest change that does it. With 20 missing, one order broken for 3 and another
        // with 1 to spare, the squares add up to 10, so the prices change by 6 and -2: 3 * 6 + 1 *
        // 2 is 20. Where clamp() cuts this short, later steps go on.
        for (std::size_t i = 0; i < prices.size(); ++i)
            prices[i] = std::clamp(prices[i] + (towards - least) / square * broken[i], 0.0, highestPrice);
    }
    return false;
}

// ---- parts

void SoloSchedules::divide(const Part& part, const Known& best) {
    if (divideByHelpers(part, best)) return;
    constexpr double ofEnd = 16; // many tasks depend on it, like those of a phase on where that begins
    std::size_t chosen = 0;
    double most = 0;
    for (std::size_t i = 0; i < part.orders.size(); ++i) {
        const auto& [first, second, lag] = part.orders[i];
        const double broken = best.broken(part.orders[i]);
        const double wrong = (broken > 0 ? broken : -broken * std::min(part.prices[i], 1.0)) *
                             (std::max(first, second) >= 2 * plan.size() ? ofEnd : 1);
        if (wrong <= most) continue;
        most = wrong;
        chosen = i;
    }
    // Then the schedule keeps all orders and earns nothing by them, so its cost is real. offer()
    // has had it, and nothing here is cheaper.
    if (most == 0) return;
    const auto& [first, second, lag] = part.orders[chosen];
    const int moment = momentBetween(best.times[first] + lag, best.times[second], second);
    // With a lag of 5, first at 10 and second at 12, half-way gives 14. Before has first up to 8
    // and second up to 13, between has first up to 8 and second from 14, after has first from 9
    // and second from 14. The broken schedule is in none of them, and what is left out breaks the
    // order.
    Part before = part, between = part, after = part;
    for (Part* early : {&before, &between})
        early->windows[first].last = std::min(early->windows[first].last, moment - 1 - lag);
    for (Part* late : {&between, &after}) late->windows[second].first = std::max(late->windows[second].first, moment);
    before.windows[second].last = std::min(before.windows[second].last, moment - 1);
    after.windows[first].first = std::max(after.windows[first].first, moment - lag);
    between.prices[chosen] = 0; // there the order always holds
    for (Part* next : {&between, &before, &after}) add(std::move(*next));
}

// False: there are enough of them.
bool SoloSchedules::divideByHelpers(const Part& part, const Known& best) {
    std::vector<int> startsOfTasks;
    for (int task = 0; task < plan.size(); ++task) startsOfTasks.push_back(best.times[SmallPlan::startOf(task)]);
    const std::vector<int> together = tooMany(part, startsOfTasks);
    // If each two of these tasks overlapped, all would share a moment and lack helpers again. So
    // some pair has to take turns, and a part for each order of each pair, 6 for three tasks,
    // loses no schedule, though some may be in several parts.
    for (const int first : together)
        for (const int second : together) {
            if (first == second) continue;
            Part next = part;
            next.orders.push_back(
                {SmallPlan::startOf(first), SmallPlan::startOf(second), plan.tasks[first].ways[0].duration});
            next.prices.push_back(0);
            add(std::move(next));
        }
    return !together.empty();
}

// The best schedule's own, where it can be: close to that, other schedules cost hardly more, and smaller and smaller
// windows around it would be needed to tell. Else half-way.
int SoloSchedules::momentBetween(int a, int b, int time) const {
    if (!times.empty() && times[time] > std::min(a, b) && times[time] <= std::max(a, b)) return times[time];
    // Above the lesser and at most the greater of the two, so that it parts them: 12 and 13 give
    // 13.
    return static_cast<int>(floorOf(a + b, 2)) + 1;
}

// To times that orders allow, and at which nothing costs too much by itself. False: there are none.
bool SoloSchedules::narrow(Part& part) const {
    std::vector<SmallPlan::Window>& windows = part.windows;
    const auto isPossible = [](const SmallPlan::Window& window) { return window.first <= window.last; };
    for (int task = 0; task < plan.size(); ++task) {
        SmallPlan::Window cheap{plan.length, -1};
        for (const SmallPlan::Way& way : plan.tasks[task].ways) addCheap(way.bends, cheap);
        windows[SmallPlan::startOf(task)].narrow(cheap);
    }
    for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end) {
        SmallPlan::Window cheap{plan.length, -1};
        addCheap(plan.ends[end].bends, cheap);
        windows[plan.timeOf(end)].narrow(cheap);
    }
    if (!std::all_of(windows.begin(), windows.end(), isPossible)) return false;
    plan.followOrders(windows);
    // As many rounds as there are added orders: even a chain of all of them passes its limits on
    // by one order or more each time, and followOrders() carries them along the plan's own orders.
    for (std::size_t i = plan.orders.size(); i < part.orders.size(); ++i) {
        for (std::size_t j = plan.orders.size(); j < part.orders.size(); ++j) {
            const auto& [first, second, lag] = part.orders[j];
            windows[second].first = std::max(windows[second].first, windows[first].first + lag);
            windows[first].last = std::min(windows[first].last, windows[second].last - lag);
        }
        plan.followOrders(windows);
    }
    return std::all_of(windows.begin(), windows.end(), isPossible);
}

void SoloSchedules::addCheap(const std::vector<SmallPlan::Bend>& bends, SmallPlan::Window& cheap) const {
    for (const SmallPlan::Bend& bend : bends)
        if (bend.cost < limit) cheap.add(bend.start);
    for (std::size_t i = 1; i < bends.size(); ++i) { // from a cheap bend to a dear one, up to where it is dear
        const auto &a = bends[i - 1], &b = bends[i];
        const Value slope = (b.cost - a.cost) / (b.start - a.start);
        // The last start that costs less than the limit. From 2 at 10 up to 32 at 20, with a limit
        // of 12, the slope is 3, and (11 - 2) / 3 leads to 13, which costs 11. Downhill the slope
        // is negative, so the next line counts back from b.
        if (a.cost < limit && b.cost >= limit) cheap.add(a.start + static_cast<int>((limit - 1 - a.cost) / slope));
        if (b.cost < limit && a.cost >= limit) cheap.add(b.start + static_cast<int>((limit - 1 - b.cost) / slope));
    }
}

} // namespace interval
