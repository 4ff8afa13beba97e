/*
 * Builds one schedule task by task, without ever taking a step back. make repeatedly picks the
 * first task that waits for no other one left, and place gives it the way and start with the
 * lowest price; the times set so far then narrow the room of the rest. The ends come last, when
 * all tasks have their times. If anything finds no room, there is no schedule at all.
 */
#include "interval/solver/smallplans/GreedySchedule.h"
#include <algorithm>
#include <cmath>
#include <numeric>

namespace interval {

GreedySchedule::GreedySchedule(const SmallPlan& plan, const LongPlanPrices& prices)
    : starts(plan.size()), ways(plan.size()), plan(plan), prices(prices), times(plan.times()) {
    for (const int people : plan.counts) freeFrom.emplace_back(people);
}

std::optional<GreedySchedule> GreedySchedule::make(const SmallPlan& plan, const LongPlanPrices& prices) {
    GreedySchedule schedule(plan, prices);
    std::vector<int> left(plan.size());
    std::iota(left.begin(), left.end(), 0);
    std::stable_sort(left.begin(), left.end(),
                     [&](int a, int b) { return prices.chosenStart(a) < prices.chosenStart(b); });
    while (!left.empty()) {
        auto next = std::find_if(left.begin(), left.end(), [&](int task) {
            return std::none_of(left.begin(), left.end(), [&](int other) { return schedule.waitsFor(task, other); });
        });
        if (next == left.end()) next = left.begin(); // they start together
        if (!schedule.place(*next)) return {};
        left.erase(next);
    }
    for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end)
        if (!schedule.placeEnd(end)) return {};
    return schedule;
}

bool GreedySchedule::waitsFor(int task, int other) const {
    const auto isLater = [&](int time) {
        // lags[a][b] is how long after a the time b comes at the earliest, so 0 or more from
        // either time of the other task means waiting for it.
        return std::max(plan.lags[time][SmallPlan::startOf(task)], plan.lags[time][SmallPlan::finishOf(task)]) >= 0;
    };
    return other != task && (isLater(SmallPlan::startOf(other)) || isLater(SmallPlan::finishOf(other)));
}

// For its start, as far as the orders tell that tie it to what is placed.
SmallPlan::Window GreedySchedule::roomOf(int time, int duration) const {
    SmallPlan::Window room{0, plan.length};
    // later is how far the time lies behind the start. If a placed time is 10 and the finish has
    // to come 3 after it, a duration of 4 lets the start be 10 + 3 - 4 = 9 or later. The room may
    // turn out empty, with first > last; callers have to check.
    const auto narrow = [&](int own, int later) {
        for (int other = 0; other < plan.times(); ++other) {
            if (!times[other]) continue;
            if (const int lag = plan.lags[other][own]; lag != SmallPlan::noOrder)
                room.first = std::max(room.first, *times[other] + lag - later);
            if (const int lag = plan.lags[own][other]; lag != SmallPlan::noOrder)
                room.last = std::min(room.last, *times[other] - lag - later);
        }
    };
    narrow(time, 0);
    if (time < 2 * plan.size()) narrow(SmallPlan::finishOf(time / 2), duration);
    return room;
}

bool GreedySchedule::place(int task) {
    double least = HUGE_VAL;
    for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way) {
        const auto& [crew, duration, costs, teams, bends] = plan.tasks[task].ways[way];
        SmallPlan::Window room = roomOf(SmallPlan::startOf(task), duration);
        room.narrow({bends.front().start, bends.back().start});
        // The times are sorted, so the one at count - 1 tells when enough people are free at once.
        for (const auto& [kind, count] : plan.tasks[task].crews[crew])
            room.first = std::max(room.first, freeFrom[kind][count - 1]);
        const auto tryStart = [&, way = way](int start) {
            if (start < room.first || start > room.last) return;
            const double price = prices.of(task, way, start);
            if (price >= least) return;
            least = price;
            starts[task] = start;
            ways[task] = way;
        };
        tryStart(room.first);
        for (const SmallPlan::Bend& bend : bends) tryStart(bend.start);
    }
    if (least == HUGE_VAL) return false;
    const SmallPlan::Way& way = plan.tasks[task].ways[ways[task]];
    const int finish = starts[task] + way.duration;
    // Prices only guide the choice; what is summed up is the cost by the plan itself.
    cost += SmallPlan::costAt(way.bends, starts[task]);
    times[SmallPlan::startOf(task)] = starts[task];
    times[SmallPlan::finishOf(task)] = finish;
    for (const auto& [kind, count] : plan.tasks[task].crews[way.crew]) {
        std::vector<int>& free = freeFrom[kind];
        // With people free from 0, 4 and 9, one who works from 5 to 8 is the one free from 4,
        // which leaves 0, 8 and 9. At least count people stand before busy, as the start is no
        // earlier than room.first.
        const auto busy = std::upper_bound(free.begin(), free.end(), starts[task]);
        std::fill(busy - count, busy, finish); // those who were busy last
        std::sort(free.begin(), free.end());
    }
    return true;
}

bool GreedySchedule::placeEnd(int end) {
    const std::vector<SmallPlan::Bend>& bends = plan.ends[end].bends;
    SmallPlan::Window room = roomOf(plan.timeOf(end), 0);
    room.narrow({bends.front().start, bends.back().start});
    if (room.first > room.last) return false;
    const auto costAt = [&](int time) { return SmallPlan::costAt(bends, time); };
    // Just the borders of the room and the bends within it are tried. If both borders cost the
    // same, the earlier one is kept.
    int best = costAt(room.first) <= costAt(room.last) ? room.first : room.last;
    for (const SmallPlan::Bend& bend : bends)
        if (room.first < bend.start && bend.start < room.last && bend.cost < costAt(best)) best = bend.start;
    cost += costAt(best);
    times[plan.timeOf(end)] = best;
    return true;
}

} // namespace interval
