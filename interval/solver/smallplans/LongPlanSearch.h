#pragma once
#include "interval/solver/search/LocalSearch.h"
#include "interval/solver/smallplans/LongSchedules.h"
#include "interval/solver/smallplans/PriceBound.h"

// Solves small plans whose times have no steps in common, like durations of 3,671 seconds.
//
// 1. Prices of time give a first schedule (GreedySchedule).
// 2. Who suits the plan goes through all cheaper ones: TightSchedules, where only the length of all counts,
//    SoloSchedules, where hardly anybody needs help, and PhasedSchedules, where a phase or all has to be over soon;
//    that one takes turns with the tree, and follows where SoloSchedules take too long.
// 3. For other plans, where that takes too long, or where the model refuses what was found so, better and better prices
//    give better and better schedules, and a bound that holds anywhere in the tree search (PriceBound). That one
//    proves: mostly the best schedule is known by then, and few decisions are left open. Where the tree still goes on,
//    prices of their own are made for places that it has come to: a few decisions change much.
namespace interval {

class LongPlanSearch final : public LocalSearch {
public:
    static bool suits(const SmallPlan& plan);       // a long one; or it costs too much to reckon with
    static bool goesThrough(const SmallPlan& plan); // all schedules, at first
    // The plan adds up the objective and `reached`, while all of `within` holds.
    LongPlanSearch(SmallPlan plan, Variable objective, Value reached, Literals within);

    Value bound() const override { return lowest; }
    bool improve(Core& core, Value best, long& work, std::vector<std::pair<Variable, Value>>& found) override;
    bool avoid(const Exhaust& exhaust) override;
    void learn(const std::vector<Value>&) override {}
    bool proves() const override { return schedules != nullptr; }
    bool wantsTree() const override { return !schedules || areTuned; }

private:
    const SmallPlan plan;
    const Variable objective;
    const Value reached;
    const Literals within;
    std::unique_ptr<LongSchedules> schedules; // while it goes through all of them
    static constexpr long mostWork = 100'000'000;
    long left = mostWork;      // for that
    bool phasesFollow = false; // PhasedSchedules, if it is done before
    bool racesTree = false;    // it is open who is faster
    std::optional<LongPlanPrices> prices;
    bool areTuned = false;        // for the whole plan
    PriceBound* inTree = nullptr; // the core's
    int depth = 3;                // at which the tree's next place is taken
    Value lowest = -valueLimit;
    std::vector<std::vector<int>> offered; // starts
    Literals lastOffered;                  // all that it says

    struct Found {
        Value cost; // all that counts is cheaper
        std::vector<int> starts, ways;
    };
    void usePhases();
    void findFirst(Core& core, Found& best, long& work);
    void goThrough(Core& core, Found& best, long& work);
    void usePrices(Core& core, Found& best, long& work);
    bool isNew(const std::vector<int>& starts) const;
    bool tune(Core& core, Found& best, long& work);
    void tuneForTree(Core& core, Found& best, long& work);
    void tellTree(Core& core);
};

} // namespace interval
