/*
 * Fails when the time from the first start to the last finish is too short for tasks that would
 * fill all resources evenly. Without idle time, starts would lie whole steps apart, a step being
 * the common divisor of the durations; known sums of times can rule that out, and then more room
 * is needed. Posting checks once whether this can apply and turns the known sums into sums of
 * starts; after that, propagation only compares the window with the least room and moves no
 * bounds.
 */
#include "interval/solver/statements/FullPool.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <numeric>

namespace interval {

namespace {
constexpr Value ceilOf(Value a, Value b) { return (a + b - 1) / b; } // neither is negative
} // namespace

void FullPool::post(Core& core, std::vector<Task> tasks, int resources) {
    constexpr Value longest = Value{1} << 40;
    Value step = 0, work = 0;
    for (const Task& task : tasks) {
        const Value duration = core.low(task.duration);
        if (duration > longest) return;
        step = std::gcd(step, duration);
        work += duration;
    }
    // An equal share has to be a whole number of steps. Durations 4, 6 and 2 on two resources:
    // step 2, work 12, 12 % 4 = 0, a share of 6; with 4, 6 and 4 the rest is 2, and nothing is
    // posted. Testing for 0 first avoids dividing by a step of 0.
    if (work == 0 || work % (step * resources) != 0) return; // somebody is idle for longer
    std::unique_ptr<FullPool> pool(new FullPool(std::move(tasks), step, work / resources));
    pool->readSums(core);
    if (pool->sums.empty()) return;
    std::vector<Side> watched;
    for (const Task& task : pool->tasks) watched.insert(watched.end(), {task.start.side, opposite(task.finish.side)});
    interval::post(core, std::move(pool), std::move(watched));
}

// What lies at a known distance from a start, like the finish, counts as that start.
void FullPool::readSums(const Core& core) {
    const std::map<Weighted, Value> known = knownSumsOf(core);
    std::map<Variable, Time> times;
    for (int i = 0; i < static_cast<int>(tasks.size()); ++i)
        if (const Term start = tasks[i].start; start.side % 2 == 0) times[variableOf(start.side)] = {i, -start.offset};
    // A copy, so that only variables one sum away from a start are added, whatever the order of
    // the map.
    const std::map<Variable, Time> starts = times;
    for (const auto& [parts, total] : known) {
        if (parts.size() != 2 || parts[0].second != 1 || parts[1].second != -1) continue;
        const auto [later, earlier] = std::pair{parts[0].first, parts[1].first};
        if (const auto start = starts.find(earlier); start != starts.end())
            times.insert({later, {start->second.task, start->second.distance + total}});
        if (const auto start = starts.find(later); start != starts.end())
            times.insert({earlier, {start->second.task, start->second.distance - total}});
    }
    for (const auto& [parts, total] : known)
        if (const std::optional<TimeSum> sum = read(parts, total, times)) sums.push_back(*sum);
}

std::optional<FullPool::TimeSum> FullPool::read(const Weighted& parts, Value total,
                                                const std::map<Variable, Time>& times) {
    constexpr Value highest = Value{1} << 10, latest = Value{1} << 40;
    if (std::abs(total) > latest) return {};
    std::map<int, Value> factors; // by task
    TimeSum sum{total};
    for (const auto& [x, factor] : parts) {
        const auto time = times.find(x);
        if (time == times.end() || std::abs(factor) > highest || std::abs(time->second.distance) > latest) return {};
        // The distance moves into the total: 2x = 20 with x 3 behind its start becomes 2 * start =
        // 14.
        sum.total -= factor * time->second.distance;
        factors[time->second.task] += factor;
    }
    for (const auto& [task, factor] : factors) {
        (factor > 0 ? sum.rising : sum.falling) += std::abs(factor);
        sum.factorStep = std::gcd(sum.factorStep, factor);
    }
    // A sum that ties only times of the same task cancels to factor 0 and says nothing.
    return sum.factorStep > 0 ? std::optional(sum) : std::nullopt;
}

bool FullPool::propagate(Core& core) {
    Value first = valueLimit, last = -valueLimit;
    for (const Task& task : tasks) {
        first = std::min(first, core.low(task.start));
        last = std::max(last, core.high(task.finish));
    }
    constexpr Value farAway = Value{1} << 40;
    // The least room is at most a step above the shortest, so a window this wide can't fail.
    if (std::abs(first) > farAway || last - first >= shortest + step) return true;
    const Value room = leastRoom(first);
    if (last - first >= room) return true;
    Literals because;
    for (const Task& task : tasks) {
        because.push_back(atLeast(task.start, first));
        // One less than the room is still too little, so finishes needn't be asked for more
        // tightly. The starts keep to first, for which the room was worked out.
        because.push_back(atMost(task.finish, first + room - 1));
    }
    return core.fail(because);
}

// From the first start on, for all tasks.
Value FullPool::leastRoom(Value first) const {
    Value rest = 0;
    for (const TimeSum& sum : sums) rest = std::max(rest, leastRest(sum, first));
    return shortest + std::min(rest, step);
}

// Each start may lie up to so much behind a whole step.
Value FullPool::leastRest(const TimeSum& sum, Value first) const {
    // Counted from first, whole steps vanish modulo sumStep; the rest must come from starts behind
    // a step. With step 5 and first 0, a + b = 7 leaves 2, shared by two: 1. For a - b = 3, a is 3
    // behind or b is 2, so 2.
    const Value sumStep = sum.factorStep * step;
    const Value odd =
        static_cast<Value>((sum.total - static_cast<__int128>(first) * (sum.rising - sum.falling)) % sumStep);
    // A remainder takes the sign of the dividend: -2 modulo 5 becomes 3.
    const Value above = odd < 0 ? odd + sumStep : odd;
    if (above == 0) return 0;
    const Value byRising = sum.rising > 0 ? ceilOf(above, sum.rising) : step;
    const Value byFalling = sum.falling > 0 ? ceilOf(sumStep - above, sum.falling) : step;
    return std::min(byRising, byFalling);
}

} // namespace interval
