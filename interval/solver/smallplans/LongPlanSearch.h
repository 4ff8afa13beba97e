#pragma once
#include "interval/solver/search/LocalSearch.h"
#include "interval/solver/smallplans/PriceBound.h"

// Solves small plans whose times have no steps in common, like durations of 3,671 seconds.
//
// Better and better prices of time give better and better schedules, and a bound that holds anywhere in the tree search
// (PriceBound). That one proves: mostly the best schedule is known by then, and few decisions are left open.
namespace interval {

class LongPlanSearch final : public LocalSearch {
public:
    // The plan adds up the objective and `reached`, while all of `within` holds.
    LongPlanSearch(SmallPlan plan, Variable objective, Value reached, Literals within);

    Value bound() const override { return lowest; }
    bool improve(Core& core, Value best, long& work, std::vector<std::pair<Variable, Value>>& found) override;
    void learn(const std::vector<Value>&) override {}

private:
    const SmallPlan plan;
    const Variable objective;
    const Value reached;
    const Literals within;
    LongPlanPrices prices;
    PriceBound* inTree = nullptr; // the core's
    Value lowest = -valueLimit;
    std::vector<std::vector<int>> offered; // starts

    void tellTree(Core& core);
};

} // namespace interval
