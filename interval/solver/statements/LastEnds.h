#pragma once
#include "interval/solver/core/Literal.h"
#include <algorithm>

// Tasks of one resource, asked which of those that can't start at some time or later ends last: that one has to be over
// before anybody else starts then. So n tasks tell in n log n steps whether one pushes another.
namespace interval {

class LastEnds {
public:
    static constexpr std::size_t fewMoved = 16; // tasks: so few are sooner compared with all others, one by one

    struct End { // of the tasks up to this one, by latest start
        Value latestStart;
        Value last, second; // the latest finishes
        int task;           // that of `last`
    };

    void clear() { ends.clear(); }
    void add(int task, Value latestStart, Value finish) { ends.push_back({latestStart, finish, -valueLimit, task}); }

    void sort() { // after the last `add`
        std::sort(ends.begin(), ends.end(), [](const End& a, const End& b) {
            return a.latestStart != b.latestStart ? a.latestStart < b.latestStart : a.last < b.last;
        });
        for (std::size_t i = 1; i < ends.size(); ++i) {
            const End& before = ends[i - 1];
            End& end = ends[i];
            if (end.last >= before.last) {
                end.second = before.last;
            } else {
                end.second = std::max(before.second, end.last);
                end.last = before.last;
                end.task = before.task;
            }
        }
    }

    const End* before(Value time) const { // null: all can start at `time` or later
        const auto behind = std::lower_bound(ends.begin(), ends.end(), time,
                                             [](const End& end, Value value) { return end.latestStart < value; });
        return behind == ends.begin() ? nullptr : &behind[-1];
    }
    // Whether another one has to be over first, but ends after the task's earliest start.
    bool pushes(int task, Value start, Value finish) const {
        const End* end = before(finish);
        return end && (end->task == task ? end->second : end->last) > start;
    }

private:
    std::vector<End> ends;
};

} // namespace interval
