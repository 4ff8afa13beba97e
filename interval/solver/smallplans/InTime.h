#pragma once
#include "interval/solver/smallplans/Staff.h"
#include <unordered_map>

namespace interval {

// Whether people can be over with some tasks in time, whoever does what, from when they are free.
//
// Tries the tasks one after the other in the order of their starts. What it finds out holds for others, too: who is
// free sooner can do as much, and who is free later can't do more.
class InTime {
public:
    using Tasks = Staff::Tasks;

    // Each task has its latest start and finish there.
    InTime(const SmallPlan& plan, const std::vector<int>& places, const std::vector<SmallPlan::Window>& windows)
        : plan(plan), places(places), windows(windows) {}

    bool isPossible(Tasks tasks, Staff staff, int from); // when the next one starts

private:
    struct Known {
        std::vector<Staff::Times> possible, impossible;
    };
    const SmallPlan& plan;
    const std::vector<int>& places;
    const std::vector<SmallPlan::Window>& windows; // by time
    std::unordered_map<Tasks, Known> known;

    bool tryAll(Tasks tasks, const Staff& staff, int from);
};

} // namespace interval
