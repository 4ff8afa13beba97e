#pragma once
#include "interval/solver/search/LocalSearch.h"
#include "interval/solver/smallplans/CheapSchedules.h"

// Solves small plans whose objective adds up costs: distances from wished dates, finishes, who works.
//
// In turn it finds better prices for the orders (subgradient steps, as M. Held and R. M. Karp took them), which raises
// the bound, and goes through the schedules that cost little more than it. Mostly these are few: the best is found, and
// nothing below it is left. What the model knows beyond the plan is for the tree search, which starts from that bound.
namespace interval {

class SmallPlanSearch final : public LocalSearch {
public:
    explicit SmallPlanSearch(SmallPlan all);

    Value bound() const override { return plan.objectiveOf(proven); }
    bool improve(Core& core, Value best, long& work, std::vector<std::pair<Variable, Value>>& found) override;
    void learn(const std::vector<Value>&) override {}
    bool wantsTree() const override { return finished; }

private:
    const SmallPlan plan;
    CostTable table;
    CheapSchedules schedules;
    std::vector<Value> prices, bestPrices; // by order
    Value proven = 0;                      // no schedule costs less
    Value refused = SmallPlan::impossible; // by the model: the cheapest schedule so far
    Value offered = SmallPlan::impossible;
    bool finished = false;

    enum class Stage { pricing, searching };
    Stage stage = Stage::pricing;
    double stride = 1; // of the next step
    int rounds = 0, vainRounds = 0;
    long patience = 0; // of this round's search
    Value limit = 0, gap = 1;

    bool price(Value most, long& work);
    void changePrices(Value most);
};

} // namespace interval
