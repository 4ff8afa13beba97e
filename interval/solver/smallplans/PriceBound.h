#pragma once
#include "interval/solver/core/Core.h"
#include "interval/solver/smallplans/LongPlanPrices.h"

// Tells a tree search what its objective comes to at least by the prices of a long plan: the sum over all tasks of what
// each still costs at least, within the times and with the people that are left to it. Where that leaves too little, a
// task loses its dearest times at either end.
//
// So a few decisions on who comes first often refute all that follows, though no single rule of the model sees it.
// Costs a look at each way of each task a run. The explanation leaves out what the sum doesn't need: whole tasks where
// it can, else who does them, else parts of their windows.
namespace interval {

class PriceBound final : public Statement {
public:
    // The plan adds up the objective and `reached`, while all of `within` holds.
    static PriceBound& post(Core& core, const SmallPlan& plan, Variable objective, Value reached,
                            const Literals& within);
    // At the root; before, it says nothing.
    void setPrices(const LongPlanPrices& prices) { setPrices(0, prices); } // for the whole plan
    void addPrices(const LongPlanPrices& prices);                          // in place of the oldest of such
    // What is possible where the tree next comes to that level.
    void waitForPlace(int level) { levelOfPlace = level; }
    std::optional<LongPlanPrices::Starts> takePlace() { return std::exchange(place, std::nullopt); }

    bool propagate(Core& core) override;
    void explain(const Core& core, Literal needed, int before, int note, Literals& because) const override;

private:
    using Cost = Value; // in parts of the objective, rounded down
    struct Steps {
        int first, last;
    };
    struct Costs {                             // of a way, by some prices
        std::vector<std::vector<Cost>> leasts; // from a step on, over 1, 2, 4, 8 ... steps

        Cost least(Steps steps) const;
        int skipUp(Steps steps, Cost cost) const; // over all steps that cost no less
        int skipDown(Steps steps, Cost cost) const;
    };
    struct Way {
        std::vector<std::vector<Team::Choice>> teams; // what each of them means
        int later;                                    // than the start is the task's time here
        std::vector<Costs> costs;                     // by prices
    };
    struct Task {
        Term time; // start or finish
        std::vector<Way> ways;
    };
    struct Times {
        Value low, high;
    };

    PriceBound(const SmallPlan& plan, Variable objective, Value reached, Literals within);

    const Variable objective;
    const Literals within;
    const Value constant; // of the objective
    const int lastDate;   // later starts are no better than some soon after it
    std::vector<Task> tasks;
    std::vector<Cost> bases;   // by prices: of all but the tasks
    int length = 1, count = 0; // of the steps
    int added = 0;             // prices
    int levelOfPlace = -1;     // none is waited for
    std::optional<LongPlanPrices::Starts> place;

    void setPrices(int set, const LongPlanPrices& prices);
    int notes() const { return 1 + 2 * static_cast<int>(tasks.size()); } // for one set of prices
    LongPlanPrices::Starts possibleStarts(const Core& core) const;
    Cost sumFor(Value least) const;
    Steps stepsOf(const Way& way, Times times) const;
    template <class Bound>
    static bool isPossible(const Way& way, const Bound& bound);
    template <class Bound>
    static Times timesOf(const Task& task, const Bound& bound);
    template <class Bound>
    Cost least(int set, const Task& task, const Bound& bound, Times times) const;
    bool propagate(Core& core, int set);
    bool narrow(Core& core, int set, int task, Cost most);
    void weaken(const Core& core, int set, const Task& task, int before, Cost& spare, Literals& because) const;
    static void addChoices(const Core& core, const Task& task, int before, Literals& because);
};

} // namespace interval
