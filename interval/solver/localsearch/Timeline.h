#pragma once
#include "interval/solver/core/Literal.h"
#include <algorithm>

namespace interval {

// How much of a resource is taken, over time: one entry for each change, whatever the times are.
class Timeline {
public:
    void clear() { changes.assign(1, {-valueLimit, 0}); }

    // The first time from `earliest` on at which so much is free for so long.
    Value fit(Value earliest, Value duration, Value mostTaken) const {
        std::size_t i = find(earliest);
        if (changes[i].taken > mostTaken && changes[i].time < earliest) earliest = changes[++i].time;
        for (; i < changes.size() && changes[i].time < earliest + duration; ++i)
            if (changes[i].taken > mostTaken) earliest = changes[i + 1].time;
        return earliest;
    }

    void take(Value begin, Value end, Value amount) {
        const std::size_t first = change(begin, find(begin)), last = change(end, find(end));
        for (std::size_t i = first; i < last; ++i) changes[i].taken += amount;
    }

    std::size_t size() const { return changes.size(); }

private:
    struct Change {
        Value time, taken;
    };
    std::vector<Change> changes; // the last one takes nothing

    std::size_t find(Value time) const {
        std::size_t i = changes.size() - 1; // tasks mostly go near the end
        while (changes[i].time > time) --i;
        return i;
    }
    std::size_t change(Value time, std::size_t i) {
        if (changes[i].time == time) return i;
        changes.insert(changes.begin() + static_cast<std::ptrdiff_t>(i) + 1, {time, changes[i].taken});
        return i + 1;
    }
};

} // namespace interval
