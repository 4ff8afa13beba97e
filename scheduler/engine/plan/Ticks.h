#pragma once

#include "scheduler/engine/plan/ProjectPlan.h"

// Time as a proof counts it: in whole units of the plan.
//
// Starts that only have to differ, and orders that only exclude the same moment, make times of a few moments more or
// less than whole units. How these moments add up doesn't depend on how long a unit is, as long as it is longer than
// all of them. So a unit counts just so many ticks then, and an hour of 3,600 seconds perhaps 20.
class Ticks {
public:
    using Time = ProjectPlan::Time;

    explicit Ticks(const ProjectPlan& plan);

    bool CountMoments() const { return perUnit_ > 1 || unit_ == 1; } // false: they have to be left out
    int Of(Time time) const;                                         // rounded down where it lies between
    Time TimeOf(int ticks) const;

private:
    const Time unit_;
    Time moments_ = 0, perUnit_ = 1;
};
