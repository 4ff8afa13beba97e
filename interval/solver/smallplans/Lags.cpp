/*
 * Finds the longest ways between times by following the precedences again and again until nothing
 * grows. read() fills one row for each earlier time, and longestWait() then searches a row for
 * waits that no third time explains. Each read() begins the table anew.
 */
#include "interval/solver/smallplans/Lags.h"
#include "interval/solver/smallplans/TaskCosts.h"

namespace interval {

// Precedences that hold, and sums that are some.
static std::vector<Precedence> precedencesOf(const Core& core) {
    std::vector<Precedence> all = ordersInSums(core);
    for (const Precedence& order : core.precedences())
        if (!order.condition.exists() || core.isTrue(order.condition)) all.push_back(order);
    return all;
}

bool Lags::read(const Core& core, const std::vector<Work>& works) {
    lags.clear();
    const std::vector<Precedence> orders = precedencesOf(core);
    std::vector<std::optional<Term>> times;
    for (const Work& work : works) {
        times.push_back(work.start);
        // The empty place keeps the start and finish of work i at 2 * i and 2 * i + 1.
        times.push_back(work.isOpen() ? std::optional(work.finish) : std::nullopt);
    }
    for (const std::optional<Term>& from : times) {
        lags.emplace_back(times.size(), none);
        if (!from) continue;
        std::vector<Value> way(2 * core.variableCount(), none);
        // Ways run between sides without offsets. From x + 2 to y + 5, with y at least 3 after x,
        // way[y] is 1 and the lag 1 + 5 = 6.
        way[from->side] = -from->offset;
        bool changed = true;
        for (std::size_t round = 0; changed && round < way.size(); ++round) {
            changed = false;
            for (const Precedence& order : orders) {
                if (way[order.from] == none) continue;
                const Value longer = way[order.from] + order.lag;
                if (longer <= way[order.to]) continue;
                way[order.to] = longer;
                changed = true;
            }
        }
        // Without a growing circle, no longest way needs as many rounds as there are sides. If the
        // last round still changed something, there is one, and the table stays unfinished.
        if (changed) return false;
        for (std::size_t to = 0; to < times.size(); ++to)
            if (times[to] && &times[to] != &from && way[times[to]->side] != none)
                lags.back()[to] = way[times[to]->side] + times[to]->offset;
    }
    return true;
}

// For the next time that waits for this one; those that wait for a time between them don't count.
Value Lags::longestWait(int from) const {
    Value longest = 0;
    for (std::size_t to = 0; to < lags.size(); ++to) {
        const Value lag = lags[from][to];
        if (lag <= longest) continue;
        bool isNext = true;
        // If 3 and 4 lead over a time between, a lag of 7 doesn't count, but one of 9 does.
        for (std::size_t between = 0; isNext && between < lags.size(); ++between)
            isNext =
                lags[from][between] <= 0 || lags[between][to] <= 0 || lags[from][between] + lags[between][to] < lag;
        if (isNext) longest = lag;
    }
    return longest;
}

} // namespace interval
