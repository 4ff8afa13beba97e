#pragma once
#include "interval/solver/smallplans/CheapestTimes.h"
#include "interval/solver/smallplans/InTime.h"
#include "interval/solver/smallplans/LongPlanPrices.h"

namespace interval {

// Finds the cheapest schedule of a long plan without phases, whose times lie in some windows.
//
// Tasks are placed in the order of their starts, each as soon as its people are free: first all ways to place one task,
// from these all ways to place two, and so on. Once all are placed, some may gain by waiting (CheapestTimes). One way
// doesn't go on where another one leaves the same to be done, nobody free later, and costs no more (dynamic programming
// over sets of tasks); nor where it costs too much with what is left, says the least price of it.
//
// Who would gain by waiting may do so later, as far as those after him let it. So a way counts for no more than it
// would cost if nobody came after it; unless the other one can wait for just the same.
class PromptSchedules {
public:
    using Tasks = Staff::Tasks;
    struct Way { // to do a task
        int number;
        StartCosts costs; // they rise ever faster
    };
    using Ways = std::vector<std::vector<Way>>; // by task

    // The prices are those for these windows. It is hard to be over with some tasks in time.
    PromptSchedules(const SmallPlan& plan, const Ways& ways, const LongPlanPrices& prices,
                    std::vector<SmallPlan::Window> windows, Tasks urgent);
    PromptSchedules(const PromptSchedules&) = delete; // its members look at each other

    // Looks for schedules that cost less than that. False: paused, as the work is done.
    bool run(Core& core, Value below, long& work);

    Value cost = SmallPlan::impossible;
    std::vector<int> starts;
    std::vector<int> ways;                // by task, as they were given
    std::vector<SmallPlan::Order> inTurn; // between starts: somebody does one task after the other

private:
    static constexpr std::size_t mostTasks = SmallPlan::mostTasks;
    struct Step { // one task more
        double atLeast;
        int from; // number of the beginning before
        std::int16_t task, way;
        int start;
        Staff::People team;
    };
    struct Beginning { // some tasks are placed
        Tasks undone;
        int last;        // start: no further task comes earlier
        Value cost, sum; // of all starts
        Staff staff;
        std::array<int, mostTasks> earliest, starts;
        std::array<std::int16_t, mostTasks> ways;
        std::array<Tasks, mostTasks> before; // which their people did last

        Value gain;                        // if nobody came after them
        Tasks waiting;                     // for that
        std::array<int, mostTasks> latest; // start of these, as others let it that don't wait

        bool isUndone(int task) const { return (undone >> task & 1) != 0; }
        int startOf(int task) const { return std::max(earliest[task], last); }
    };

    const SmallPlan& plan;
    const LongPlanPrices& prices;
    const std::vector<SmallPlan::Window> windows;
    const std::vector<int> places;
    const Tasks urgent;
    InTime inTime;
    Ways waysOf;                   // within the windows
    std::vector<Tasks> firstTasks; // by task: orders let it wait for these
    Value limit = SmallPlan::impossible;

    std::vector<Beginning> layer; // all with as many tasks placed
    std::size_t position = 0;     // the next one from which it goes on
    std::vector<Step> steps;      // to the next layer

    void goOnFrom(int number, long& work);
    void tryStep(Step step, long& work);
    void place(Beginning& beginning, const Step& step) const;
    double leastOf(const Beginning& beginning) const;
    Value mostGainOf(const Beginning& beginning) const;
    void findGain(Beginning& beginning) const;
    std::vector<SmallPlan::Order> ordersOf(const Beginning& beginning) const;
    std::vector<int> bestStarts(const Beginning& beginning, std::vector<SmallPlan::Order> orders) const;
    Value costOf(const Beginning& beginning, const std::vector<int>& starts) const;
    void keepBest(long& work);
    bool covers(const Beginning& own, const Beginning& other) const;
    bool waitsLike(const Beginning& own, const Beginning& other) const;
    void complete(const Beginning& beginning);
};

} // namespace interval
