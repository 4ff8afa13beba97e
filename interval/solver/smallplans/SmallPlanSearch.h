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

    std::vector<Part> others;                 // a heap, the cheapest first
    Part part;                                // that is looked at
    bool isDone;                              // no part is left
    Value proven = 0;                         // no schedule costs less
    Value offered = SmallPlan::impossible;    // the last schedule that was found
    Value refused = SmallPlan::impossible;    // the cheapest one that the model didn't take
    Value sought = SmallPlan::impossible;     // what costs less, among schedules that fit the whole model
    Value restricted = SmallPlan::impossible; // the core knows the starts of all that costs less
    std::vector<Value> wholePrices;           // the best ones for the undivided plan
    Value tooDear = SmallPlan::impossible;    // with a limit above it, costs are out of proportion
    bool isHopeless = false;                  // and that is so now

    long spent = 0; // work
    // How much of it before the tree may try, too: little when the model refuses schedules that the plan allows.
    long patience() const { return refused == SmallPlan::impossible ? 40'000'000 : 4'000'000; }

    // Of this part.
    std::vector<Value> prices;
    double stride = 1; // of their next change
    int vainRounds = 0;
    bool isPriced = false, isWhole = true;
    Value limit = 0, gap = 0; // of the schedules that are looked at, and how far it lies above the bound
    long allowance = 0;       // of work for them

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
