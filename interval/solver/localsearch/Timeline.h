#pragma once
#include "interval/solver/core/Literal.h"
#include <array>

namespace interval {

// What is free of some resources, over time: one entry for each change, whatever the times are. Resources that the same
// tasks need lie side by side, so that one look answers for all. A task that looks for its time keeps the place where
// it got to.
class Timeline {
public:
    static constexpr int width = 4;
    using Amounts = std::array<Value, width>;
    using Place = std::size_t;

    void clear(const Amounts& capacities) { changes = {{-valueLimit, capacities}, {valueLimit, capacities}}; }

    // Where a time lies; tasks mostly go near the end.
    Place find(Value time) const {
        Place place = changes.size() - 2;
        while (changes[place].time > time) --place;
        return place;
    }

    // The first time from `earliest` on at which all this is free for so long. `place`: not behind `earliest`; moves to
    // where the answer lies.
    Value fit(Value earliest, Value duration, const Amounts& amounts, Place& place) const {
        while (changes[place + 1].time <= earliest) ++place;
        if (changes[place].time < earliest && changes[place].lacks(amounts)) earliest = changes[++place].time;
        for (Place i = place; changes[i].time < earliest + duration; ++i)
            if (changes[i].lacks(amounts)) earliest = changes[place = i + 1].time;
        return earliest;
    }

    void take(Value begin, Value end, const Amounts& amounts, Place place) {
        if (changes[place].time < begin) insert(++place, begin);
        for (; changes[place].time < end; ++place)
            for (int i = 0; i < width; ++i) changes[place].free[i] -= amounts[i];
        if (changes[place].time == end) return;
        insert(place, end);
        for (int i = 0; i < width; ++i) changes[place].free[i] += amounts[i];
    }

private:
    struct Change {
        Value time;
        Amounts free;

        bool lacks(const Amounts& amounts) const { // one sign tells
            return ((free[0] - amounts[0]) | (free[1] - amounts[1]) | (free[2] - amounts[2]) | (free[3] - amounts[3])) <
                   0;
        }
    };
    std::vector<Change> changes; // the last one lies at the end of time

    void insert(Place place, Value time) {
        const Amounts free = changes[place - 1].free;
        changes.insert(changes.begin() + static_cast<std::ptrdiff_t>(place), {time, free});
    }
};

} // namespace interval
