#pragma once
#include "interval/solver/smallplans/LeastCost.h"
#include "interval/solver/smallplans/LongSchedules.h"
#include "interval/solver/smallplans/Staff.h"
#include <array>
#include <unordered_map>

// Finds the best schedule of a long plan that leaves little time to spare, as all is to be over as soon as possible.
//
// Tasks are placed one after the other, in the order of their starts, each as soon as it can start. Then some may gain
// by waiting, as far as the others leave them time for that (CheapestTimes). All orders are tried, depth first, and all
// people who can do a task. But a beginning doesn't go on where the people can't do the rest in time, where it costs
// too much, or where another one with the same tasks costs no more and leaves everybody free as soon.
namespace interval {

class TightSchedules final : public LongSchedules {
public:
    static bool suits(const SmallPlan& plan); // a long one
    explicit TightSchedules(const SmallPlan& plan);

    bool run(Core& core, Value below, long& work) override;
    Value leastCost() const override { return levels.empty() ? limit : 0; }

private:
    static constexpr std::size_t mostPeople = 16, mostTimes = SmallPlan::mostTasks + SmallPlan::mostEnds;
    using Set = std::uint32_t; // of tasks or people, a bit each
    struct Way {               // to do a task
        int number;
        StartCosts costs; // they rise ever faster

        int first() const { return costs.lines[0].begin; }
        Value leastWithin(int first, int last) const; // none before the first one
    };
    struct Step {
        int task, start;
        const Way* way;
        Set people;
        Value busy; // for so long they were, together
    };
    struct Beginning { // some tasks are placed
        Set undone;
        int last;                            // start: no further task comes earlier
        std::array<int, mostPeople> free;    // from when on, by person
        std::array<int, mostTimes> earliest; // start of each task as orders let it, then each end
        Value cost;                          // so far, if nobody waits

        bool isUndone(int task) const { return (undone >> task & 1) != 0; }
        int freeFrom(int person) const { return std::max(free[person], last); }
        int startOf(int task) const { return std::max(earliest[task], last); }
    };
    struct Level {
        Beginning beginning;
        std::vector<Step> next; // the soonest one comes last
    };
    struct Known {
        Value cost;
        std::vector<int> times; // from when on people and tasks are free
    };

    const SmallPlan& plan;
    const int endThatCosts;               // negative: none
    const std::vector<int> firsts;        // people, by kind
    std::vector<std::vector<Way>> waysOf; // by task, then by end
    std::vector<int> tails;               // by task: from its start on, all takes at least so long
    std::vector<Value> alone, paired;     // by task: working time of single people, and of pairs

    Value limit = SmallPlan::impossible;               // cheaper ones count
    int end;                                           // by then all of them are over
    std::vector<Level> levels;                         // one for each task more
    std::vector<Step> steps;                           // that led there
    std::unordered_map<Set, std::vector<Known>> known; // from which it went on, by what is undone

    void readTask(int task);
    void setLimit(Value below);
    void goOnFrom(const Beginning& beginning, bool mayWait);
    void addSteps(const Beginning& beginning, int task, const Way& way, bool mayWait, std::vector<Step>& next) const;
    void place(Beginning& beginning, const Step& step) const;
    int timeToSpare(const Beginning& beginning) const;
    Value leastOfDone(const Beginning& beginning, int toSpare) const;
    Value leastOfRest(const Beginning& beginning) const;
    bool isNew(const Beginning& beginning, Value least, long& work);
    void finish();
};

} // namespace interval
