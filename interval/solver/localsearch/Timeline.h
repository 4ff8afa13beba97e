#pragma once
#include "interval/solver/core/Literal.h"
#include <algorithm>
#include <bit>
#include <vector>

namespace interval {

// What is free of some resources, over time: one entry for each change, whatever the times are. Resources that the same
// tasks need share a word, so that one look answers for all.
class Timeline {
public:
    using Amounts = std::uint64_t; // of all its resources, each at its own place in the word
    struct Place {
        Value time;
        std::size_t change; // the last one up to then
    };

    bool hasRoomFor(Value capacity) const { return used + width(capacity) <= 64; }
    // One more resource; its amounts are shifted by the answer.
    int add(Value capacity) {
        const int shift = used;
        used += width(capacity);
        const Amounts guard = Amounts{1} << (used - 1);
        guards |= guard;
        capacities |= guard | static_cast<Amounts>(capacity) << shift;
        return shift;
    }

    void clear() { changes = {{-valueLimit, capacities}}; }

    // The first time from `earliest` on at which all this is free for so long. Looks from the end backward, as tasks
    // mostly go near it; without a branch for each change, as nobody could foresee them.
    Place fit(Value earliest, Value duration, Amounts amounts) const {
        Place found{};
        Value freeUntil = valueLimit;
        for (std::size_t i = changes.size(); i-- > 0;) {
            const auto [time, free] = changes[i];
            const bool lacks = ((free - amounts) & guards) != guards;
            freeUntil = lacks ? time : freeUntil;
            const Value start = std::max(time, earliest);
            const bool fits = start + duration <= freeUntil;
            found.time = fits ? start : found.time;
            found.change = fits ? i : found.change;
            if (time <= earliest) break;
        }
        return found;
    }

    // `at` may be older than the last calls.
    void take(Place at, Value duration, Amounts amounts) {
        const Value end = at.time + duration;
        std::size_t i = at.change;
        while (i + 1 < changes.size() && changes[i + 1].time <= at.time) ++i;
        if (changes[i].time < at.time) insert(++i, at.time);
        for (; i < changes.size() && changes[i].time < end; ++i) changes[i].free -= amounts;
        if (i < changes.size() && changes[i].time == end) return;
        insert(i, end);
        changes[i].free += amounts;
    }

private:
    struct Change {
        Value time;
        Amounts free; // each with its guard: a bit above it that vanishes when more is taken
    };
    std::vector<Change> changes;
    Amounts capacities = 0, guards = 0;
    int used = 0; // bits

    static int width(Value capacity) { return std::bit_width(static_cast<Amounts>(capacity)) + 1; }

    void insert(std::size_t place, Value time) {
        changes.push_back(changes.back());
        for (std::size_t i = changes.size() - 1; i > place; --i) changes[i] = changes[i - 1];
        changes[place] = {time, changes[place - 1].free};
    }
};

} // namespace interval
