#pragma once
#include "interval/solver/smallplans/CheapestTimes.h"
#include "interval/solver/smallplans/Dominance.h"
#include "interval/solver/smallplans/InTime.h"
#include "interval/solver/smallplans/LongPlanPrices.h"

namespace interval {

// Finds the cheapest schedule of a long plan without phases, whose times lie in some windows.
//
// Tasks are placed in the order of their starts, each as soon as its people are free: first all ways to place one task,
// from these all ways to place two, and so on. Once all are placed, some may gain by waiting (CheapestTimes). One way
// doesn't go on where another one leaves the same to be done, nobody free later, and costs no more (dynamic programming
// over sets of tasks: Dominance); nor where it costs too much with what is left, says the least price of it.
//
// Who would gain by waiting may do so later, as far as those after him let it. So a way counts for no more than it
// would cost if nobody came after it.
class PromptSchedules {
public:
    using Tasks = Staff::Tasks;

    // The prices are those for these windows. It is hard to be over with some tasks in time.
    PromptSchedules(const SmallPlan& plan, const Placements::Ways& ways, const LongPlanPrices& prices,
                    std::vector<SmallPlan::Window> windows, Tasks urgent);
    PromptSchedules(const PromptSchedules&) = delete; // its members look at each other

    // Looks for schedules that cost less than that. False: paused, as the work is done.
    bool run(Core& core, Value below, long& work);

    Value cost = SmallPlan::impossible;
    std::vector<int> starts;
    std::vector<int> ways;                // by task, as they were given
    std::vector<SmallPlan::Order> inTurn; // between starts: somebody does one task after the other

private:
    struct Step {
        double atLeast;
        int from; // number of the beginning before
        Placements::Step next;
    };
    using Beginning = Dominance::Beginning;

    const SmallPlan& plan;
    const LongPlanPrices& prices;
    const Placements placements;
    Dominance dominance;
    const Tasks urgent;
    InTime inTime;
    Value limit = SmallPlan::impossible;

    std::vector<Beginning> layer; // all with as many tasks placed
    std::size_t position = 0;     // the next one from which it goes on
    std::vector<Step> steps;      // to the next layer

    void goOnFrom(int number, long& work);
    void tryStep(Step step, long& work);
    Beginning after(const Step& step) const;
    double leastOf(const Beginning& beginning) const;
    double leastOf(const Beginning& beginning, int task) const;
    double highest() const; // with room for roundings: a schedule that counts doesn't cost more
    Value mostGainOf(const Beginning& beginning, const Step& last) const;
    void findGain(Beginning& beginning) const;
    Tasks waitingIn(const Beginning& beginning) const;
    std::vector<int> bestStarts(const Beginning& beginning, std::vector<SmallPlan::Order> orders) const;
    Value costOf(const Beginning& beginning, const std::vector<int>& starts) const;
    void keepBest(long& work);
    void complete(const Beginning& beginning);
};

} // namespace interval
