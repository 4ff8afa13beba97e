#pragma once
#include "interval/solver/smallplans/LongSchedules.h"
#include "interval/solver/smallplans/Placements.h"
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
    using Beginning = Placements::Beginning;
    using Step = Placements::Step;
    struct Level {
        Beginning beginning;
        std::vector<Step> next; // the soonest one comes last
    };
    struct Known {
        Value cost;
        std::vector<int> times; // from when on people and tasks are free
    };

    const int endThatCosts; // negative: none
    const Placements placements;
    std::vector<StartCosts> costsOfEnds;
    std::vector<int> tails;           // by task: from its start on, all takes at least so long
    std::vector<Value> alone, paired; // by task: working time of single people, and of pairs

    int end;                                                    // by then all of them are over
    std::vector<Level> levels;                                  // one for each task more
    std::vector<Step> steps;                                    // that led there
    std::unordered_map<Staff::Tasks, std::vector<Known>> known; // from which it went on, by what is undone

    void readTask(int task);
    void setEnd();
    void goOnFrom(const Beginning& beginning, bool mayWait);
    int timeToSpare(const Beginning& beginning) const;
    Value leastOfDone(const Beginning& beginning, int toSpare) const;
    Value leastOfRest(const Beginning& beginning) const;
    Value leastOf(const Beginning& beginning, int task) const;
    bool isNew(const Beginning& beginning, Value least, long& work);
    void finish(const Beginning& beginning);
};

} // namespace interval
