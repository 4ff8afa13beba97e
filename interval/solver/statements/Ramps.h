#pragma once
#include "interval/solver/core/Literal.h"
#include <algorithm>
#include <vector>

// Adds up what grows evenly from one time to another, like what tasks take from a stock. Asked for one time after the
// other, it looks only at those that are growing just then.
namespace interval {

class Ramps {
public:
    void clear() {
        ramps.clear();
        growing.clear();
        next = 0;
        over = 0;
    }
    void add(Value begin, Value length, double each) { ramps.push_back({begin, begin + length, each}); }
    void sort() { // after the last `add`
        std::sort(ramps.begin(), ramps.end(), [](const Ramp& a, const Ramp& b) { return a.begin < b.begin; });
    }

    double before(Value time) { // not before the one that was asked for last
        for (; next < ramps.size() && ramps[next].begin < time; ++next) growing.push_back(ramps[next]);
        double sum = 0;
        std::erase_if(growing, [&](const Ramp& ramp) {
            const bool isOver = ramp.end <= time;
            (isOver ? over : sum) += ramp.each * static_cast<double>(std::min(ramp.end, time) - ramp.begin);
            return isOver;
        });
        return over + sum;
    }

private:
    struct Ramp {
        Value begin, end;
        double each; // in a unit of time
    };
    std::vector<Ramp> ramps, growing;
    std::size_t next = 0;
    double over = 0;
};

} // namespace interval
