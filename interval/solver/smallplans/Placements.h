#pragma once
#include "interval/solver/smallplans/LeastCost.h"
#include "interval/solver/smallplans/Staff.h"

namespace interval {

// Places the tasks of a long plan one after the other, in the order of their starts, each as soon as its people are
// free and orders let it. TightSchedules and PromptSchedules go through what comes of that.
class Placements {
public:
    using Tasks = Staff::Tasks;
    struct Way { // to do a task
        int number;
        StartCosts costs; // they rise ever faster; no lines: it has no start here
    };
    using Ways = std::vector<std::vector<Way>>; // by task
    static Ways allWaysOf(const SmallPlan& plan);

    struct Step { // one task more
        std::int16_t task, way;
        int start;
        Staff::People team;
    };
    struct Beginning { // some tasks are placed
        Tasks undone;
        int last;   // start: no further task comes earlier
        Value cost; // if nobody waits
        Staff staff;
        std::array<int, SmallPlan::mostTasks + SmallPlan::mostEnds> earliest; // as orders let them; then the ends
        std::array<int, SmallPlan::mostTasks> starts;
        std::array<std::int16_t, SmallPlan::mostTasks> ways;
        std::array<Tasks, SmallPlan::mostTasks> before; // which their people did last

        bool isUndone(int task) const { return (undone >> task & 1) != 0; }
        int startOf(int time) const { return std::max(earliest[time], last); }
        int freeFrom(int place) const { return std::max(staff.free[place], last); }
    };

    Placements(const SmallPlan& plan, Ways ways, std::vector<SmallPlan::Window> windows);

    const std::vector<SmallPlan::Window> windows; // by time
    const std::vector<int> places;                // of people
    const std::vector<Way>& waysOf(int task) const { return ways[task]; }
    const StartCosts& costsOf(const Beginning& beginning, int task) const {
        return ways[task][beginning.ways[task]].costs;
    }
    const std::vector<Need>& crewOf(int task, const Way& way) const {
        return plan.tasks[task].crews[plan.tasks[task].ways[way.number].crew];
    }

    Beginning begin() const;
    // All that start no earlier than that. Some tasks that are placed may wait.
    std::vector<Step> stepsFrom(const Beginning& beginning, int earliest, Tasks waiting) const;
    void place(Beginning& beginning, const Step& step) const;
    std::vector<SmallPlan::Order> ordersOf(const Beginning& beginning) const; // between starts of those placed

private:
    const SmallPlan& plan;
    Ways ways;                     // within the windows
    std::vector<Tasks> firstTasks; // by task: orders let it wait for these
};

} // namespace interval
