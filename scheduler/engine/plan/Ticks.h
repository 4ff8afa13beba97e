#pragma once

#include "scheduler/engine/plan/ProjectPlan.h"

#include <vector>

// Time as a proof counts it: in whole units of the plan.
//
// A stated start or a delivery may lie off the whole hour. Then work can begin at that moment of an hour, too, but at
// no other: so each unit has one tick for each such moment.
//
// Starts that only have to differ, and orders that only exclude the same moment, make times of a few moments more or
// less than whole units. How these moments add up doesn't depend on how long a unit is, as long as it is longer than
// all of them. So a unit counts just so many ticks then, and an hour of 3,600 seconds perhaps 20.
class Ticks {
public:
    using Time = ProjectPlan::Time;

    explicit Ticks(const ProjectPlan& plan);

    Time Unit() const { return unit_; }
    bool CountMoments() const { return moments_ > 0 || unit_ == 1; } // false: they have to be left out
    int Of(Time span) const;                                         // rounded down where it lies between
    int At(Time time) const;                                         // from the project's start, likewise
    Time TimeOf(int ticks) const;                                    // as At
    Time FirstPlace(Time time) const; // from this time on at which a shortest plan can end, or an earlier one

private:
    Time unit_;
    Time moments_ = 0, perUnit_ = 1;
    bool leavesMoments_ = false;  // out, though there are some
    std::vector<Time> places_{0}; // in a unit where times are counted from; several: one tick for each

    void FindPlaces(const ProjectPlan& plan);
};
