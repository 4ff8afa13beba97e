#pragma once
#include "interval/solver/smallplans/Staff.h"
#include "interval/solver/smallplans/WorkShares.h"
#include <unordered_map>

namespace interval {

// Whether people can be over with some tasks in time, whoever does what, from when they are free.
//
// Tries the tasks one after the other in the order of their starts, as long as everybody's time can be divided among
// those that are left (WorkShares). What it finds out holds for others, too: who is free sooner can do as much, and who
// is free later can't do more. People who can do the same of these tasks stand in for each other, whatever they cost.
class InTime {
public:
    using Tasks = Staff::Tasks;

    // Each task has its latest start and finish there.
    InTime(const SmallPlan& plan, const std::vector<SmallPlan::Window>& windows, Tasks all);

    bool isPossible(Tasks some, const Staff& staff, int from); // when the next one starts

private:
    using Times = Staff::Times; // from when on they are free, as they stand here; of those alike, the first come first
    struct Way {
        std::vector<Need> crew; // by group of people who are alike
        int duration, last;     // start
        bool operator==(const Way&) const = default;
    };
    struct Task {
        int first = 0; // start
        std::vector<Way> ways;
    };
    struct Circle { // of people: if a task needs some of them, none of the others can stand in for these
        int begin, end;
        WorkShares shares;
    };
    struct Known {
        std::vector<Times> possible, impossible;
    };

    static constexpr int none = -1;
    const SmallPlan& plan;
    std::vector<int> groups; // by kind of the plan; none: they can do none of the tasks
    std::vector<int> places; // where each group begins here, and the end
    std::vector<Task> tasks;
    std::vector<Circle> circles;
    int end = 0; // of all tasks
    std::unordered_map<Tasks, Known> known;

    void readWays(int task, const std::vector<SmallPlan::Window>& windows);
    void addCircle(int begin, int end);
    bool isPossible(Tasks some, Times free, int from);
    bool haveTime(Tasks some, const Times& free) const;
    bool tryAll(Tasks some, const Times& free, int from);
    void occupy(Times& free, const Way& way, int start) const;
};

} // namespace interval
