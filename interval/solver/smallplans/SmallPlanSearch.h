#pragma once
#include "interval/solver/search/LocalSearch.h"
#include "interval/solver/smallplans/CheapSchedules.h"

// Solves small plans whose objective adds up costs: distances from wished dates, finishes, who works.
//
// In turn it finds better prices for the orders (subgradient steps, as M. Held and R. M. Karp took them), which raises
// the bound, and goes through the schedules that cost little more than it. Mostly these are few: the best is found, and
// nothing below it is left. Where they are many, the plan is divided: the first task of an order that the prices can't
// keep starts early in one part, and late in the other.
//
// What the model knows beyond the plan is for the tree search, which starts from the bound.
namespace interval {

class SmallPlanSearch final : public LocalSearch {
public:
    using Values = std::vector<std::pair<Variable, Value>>;

    SmallPlanSearch(SmallPlan all, Variable objective);

    Value bound() const override { return plan.objectiveOf(proven); }
    bool improve(Core& core, Value best, long& work, Values& found) override;
    void learn(const std::vector<Value>&) override {}
    bool wantsTree() const override { return isDone || isHopeless || spent > patience(); }

private:
    struct Part {
        std::vector<SmallPlan::Window> windows;
        std::vector<Value> prices; // by order
        Value atLeast = 0;         // costs each schedule in it
        bool operator<(const Part& other) const { return atLeast > other.atLeast; }
    };

    const Variable objective;
    const SmallPlan plan;
    CostTable table;
    CheapSchedules schedules;
    std::vector<Part> others;              // a heap, the cheapest first
    Part part;                             // that is looked at
    bool isDone = false;                   // no part is left
    bool isHopeless = false;               // its costs are out of all proportion
    Value proven = 0;                      // no schedule costs less
    Value refused = SmallPlan::impossible; // by the model: the cheapest schedule so far
    Value offered = SmallPlan::impossible;
    Value sought = SmallPlan::impossible;     // schedules that cost less, among those that fit the whole model
    Value restricted = SmallPlan::impossible; // the core knows what schedules need that cost less
    std::vector<Value> wholePrices;           // the best ones for the undivided plan

    long spent = 0; // work
    // How much of it before the tree may try, too: little when the model refuses schedules that the plan allows.
    long patience() const { return refused == SmallPlan::impossible ? 40'000'000 : 4'000'000; }

    // Of this part.
    std::vector<Value> prices;
    double stride = 1; // of their next change
    int vainRounds = 0;
    bool isPriced = false, isWhole = true;
    long allowance = 0; // of work, for the schedules up to a limit
    Value limit = 0, gap = 0;

    bool prove(Core& core, Value most, long& work, Values& found);
    Values valuesOfFound() const;
    bool seek(Core& core, Value most, long& work, Values& found);
    void restrict(Core& core, Value best);
    void nextPart();
    void price(Value most, long& work);
    void changePrices(Value most);
    void lookUpTo(Value cost, double share = 0.25); // of the table's work
    void endRound(Value most);
    void divide();
};

} // namespace interval
