#include "interval/solver/smallplans/SoloSchedules.h"
#include "interval/solver/smallplans/CheapestTimes.h"
#include <cmath>

namespace interval {

SoloSchedules::SoloSchedules(const SmallPlan& plan) : plan(plan), solo(plan) {
    open.push_back({plan.windows, std::vector<double>(plan.orders.size()), 0});
    constexpr Value most = LeastCost::impossible / 8; // that all orders together may cost
    const auto moments = static_cast<Value>((plan.orders.size() + 1)) * plan.length;
    highestPrice = std::min(solo.steepest(), static_cast<double>(most / SoloWork::fractions / moments));
}

bool SoloSchedules::run(Core& core, Value below, long& work) {
    limit = std::min(limit, below);
    while (!open.empty()) {
        if (work <= 0 || core.stopped()) return false;
        Part part = std::move(open.back());
        open.pop_back();
        explore(std::move(part), core, work);
    }
    return true;
}

Value SoloSchedules::leastCost() const {
    Value least = limit * SoloWork::fractions;
    for (const Part& part : open) least = std::min(least, part.least);
    return ceilOf(least, SoloWork::fractions);
}

void SoloSchedules::explore(Part part, Core& core, long& work) {
    if (!narrow(part.windows)) return;
    constexpr int mostTries = 10;
    constexpr std::size_t mostKnown = 200; // the last ones tell most
    const auto isDear = [&] { return part.least > (limit - 1) * SoloWork::fractions; };
    std::optional<Known> best;
    std::vector<double> prices = part.prices;
    for (int tries = 0; tries < mostTries && !isDear(); ++tries) {
        if (!raisePrices(part, prices) && best) break;
        const std::optional<SoloWork::Schedule> schedule = solo.solve(core, part.windows, rounded(prices), work);
        if (core.stopped()) return open.push_back(std::move(part));
        work -= static_cast<long>(known.size() * (prices.size() + 1));
        if (!schedule) return;
        offer(*schedule);
        if (known.size() == mostKnown) known.erase(known.begin());
        known.push_back(knownOf(*schedule, prices));
        if (best && schedule->cost <= part.least) continue;
        best = known.back();
        part.prices = prices;
        part.least = std::max(part.least, schedule->cost);
    }
    if (!isDear()) divide(part, *best);
}

void SoloSchedules::offer(const SoloWork::Schedule& schedule) {
    std::vector<const StartCosts*> costs;
    for (const SoloWork::Way* way : schedule.ways) costs.push_back(&way->costs);
    std::vector<SmallPlan::Order> orders;
    for (const auto& [first, second] : schedule.inTurn) orders.push_back({first, second, costs[first]->duration});
    const auto sinceStart = [&](int time) { return plan.isFinish(time) ? costs[plan.taskOf(time)]->duration : 0; };
    for (const auto& [first, second, lag] : plan.orders)
        orders.push_back({plan.taskOf(first), plan.taskOf(second), lag + sinceStart(first) - sinceStart(second)});
    const std::vector<int> found = CheapestTimes::find(costs, std::move(orders));
    if (found.empty()) return;
    Value sum = 0;
    for (std::size_t i = 0; i < costs.size(); ++i) sum += costs[i]->at(found[i]);
    if (sum >= limit) return;
    limit = cost = sum;
    starts.assign(found.begin(), found.begin() + plan.size());
    ways.clear();
    times.clear();
    for (int task = 0; task < plan.size(); ++task) {
        ways.push_back(schedule.ways[task]->way);
        times.insert(times.end(), {found[task], found[task] + costs[task]->duration});
    }
    times.insert(times.end(), found.begin() + plan.size(), found.end());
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

SoloSchedules::Known SoloSchedules::knownOf(const SoloWork::Schedule& schedule,
                                            const std::vector<double>& prices) const {
    Known own{static_cast<double>(schedule.cost) / SoloWork::fractions, schedule.times, {}};
    for (const auto& [first, second, lag] : plan.orders)
        own.broken.push_back(schedule.times[first] + lag - schedule.times[second]);
    for (std::size_t i = 0; i < prices.size(); ++i) own.cost -= prices[i] * own.broken[i];
    return own;
}

bool SoloSchedules::Known::isIn(const std::vector<SmallPlan::Window>& windows) const {
    for (std::size_t i = 0; i < times.size(); ++i)
        if (times[i] < windows[i].first || times[i] > windows[i].last) return false;
    return true;
}

double SoloSchedules::Known::costWith(const std::vector<double>& prices) const {
    double sum = cost;
    for (std::size_t i = 0; i < prices.size(); ++i) sum += prices[i] * broken[i];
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
    for (double gain = missing; gain > noticeable * missing; gain /= 3) {
        std::vector<double> raised = part.prices;
        if (!raisePrices(inside, least + gain, raised)) continue;
        prices = std::move(raised);
        return true;
    }
    return false;
}

bool SoloSchedules::raisePrices(const std::vector<const Known*>& all, double towards,
                                std::vector<double>& prices) const {
    constexpr int mostSteps = 60;
    constexpr double enough = 1e-3;
    for (int step = 0; step < mostSteps; ++step) {
        const Known* cheapest = nullptr;
        double least = towards - enough;
        for (const Known* own : all) {
            const double cost = own->costWith(prices);
            if (cost >= least) continue;
            least = cost;
            cheapest = own;
        }
        if (!cheapest) return true;
        const auto canMove = [&](std::size_t i) { return prices[i] > 0 || cheapest->broken[i] > 0; };
        double square = 0;
        for (std::size_t i = 0; i < prices.size(); ++i)
            if (canMove(i)) square += cheapest->broken[i] * cheapest->broken[i];
        if (square == 0) return false;
        for (std::size_t i = 0; i < prices.size(); ++i)
            if (canMove(i))
                prices[i] = std::clamp(prices[i] + (towards - least) / square * cheapest->broken[i], 0.0, highestPrice);
    }
    return false;
}

// ---- parts

void SoloSchedules::divide(const Part& part, const Known& best) {
    std::size_t chosen = 0;
    double most = 0;
    for (std::size_t i = 0; i < plan.orders.size(); ++i) {
        const double wrong = best.broken[i] > 0 ? best.broken[i] : -best.broken[i] * std::min(part.prices[i], 1.0);
        if (wrong <= most) continue;
        most = wrong;
        chosen = i;
    }
    if (most == 0) return;
    const auto& [first, second, lag] = plan.orders[chosen];
    const int moment = momentBetween(best.times[first] + lag, best.times[second], second);
    Part before = part, between = part, after = part;
    for (Part* early : {&before, &between})
        early->windows[first].last = std::min(early->windows[first].last, moment - 1 - lag);
    for (Part* late : {&between, &after}) late->windows[second].first = std::max(late->windows[second].first, moment);
    before.windows[second].last = std::min(before.windows[second].last, moment - 1);
    after.windows[first].first = std::max(after.windows[first].first, moment - lag);
    between.prices[chosen] = 0; // there the order always holds
    for (Part* next : {&between, &before, &after}) open.push_back(std::move(*next));
}

// The best schedule's own, where it can be: close to that, other schedules cost hardly more, and smaller and smaller
// windows around it would be needed to tell. Else half-way.
int SoloSchedules::momentBetween(int a, int b, int time) const {
    if (!times.empty() && times[time] > std::min(a, b) && times[time] <= std::max(a, b)) return times[time];
    return static_cast<int>(floorOf(a + b, 2)) + 1;
}

// To times that orders allow, and at which nothing costs too much by itself. False: there are none.
bool SoloSchedules::narrow(std::vector<SmallPlan::Window>& windows) const {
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
    return std::all_of(windows.begin(), windows.end(), isPossible);
}

void SoloSchedules::addCheap(const std::vector<SmallPlan::Bend>& bends, SmallPlan::Window& cheap) const {
    for (const SmallPlan::Bend& bend : bends)
        if (bend.cost < limit) cheap.add(bend.start);
    for (std::size_t i = 1; i < bends.size(); ++i) { // from a cheap bend to a dear one, up to where it is dear
        const auto &a = bends[i - 1], &b = bends[i];
        const Value slope = (b.cost - a.cost) / (b.start - a.start);
        if (a.cost < limit && b.cost >= limit) cheap.add(a.start + static_cast<int>((limit - 1 - a.cost) / slope));
        if (b.cost < limit && a.cost >= limit) cheap.add(b.start + static_cast<int>((limit - 1 - b.cost) / slope));
    }
}

} // namespace interval
