#pragma once
#include "interval/solver/search/LocalSearch.h"
#include "interval/solver/smallplans/PlanRounds.h"
#include "interval/solver/smallplans/StockPrices.h"

// Solves small plans whose objective adds up costs: distances from wished dates, finishes, who works. All others here
// work for it.
//
// PlanReader makes a SmallPlan of the model. Where its times have steps in common, PlanRounds finds the cheapest
// schedule and proves that it is; else LongPlanSearch takes over.
//
// The model may know more than the plan, and refuse that schedule. Where it tells why, the rounds go on without all
// like it. Else the first of these goes on that can:
// - a fuller plan, with a search like this one, where something lies between the steps, or tasks were left out;
// - StockPrices, where tasks took too much from a stock;
// - the tree search, which starts from the bound.
// Where rules tie times in other ways than by orders, RulePrices takes turns with all of these.
//
// Goals that were reached before are part of the sum, each at such a price that it doesn't pay to fall behind in it.
namespace interval {

class SmallPlanSearch final : public LocalSearch {
public:
    using Values = std::vector<std::pair<Variable, Value>>;

    // Null where the model is no small plan. Long ones, and those with exceptions, have a search of their own.
    static std::unique_ptr<LocalSearch> make(Core& core, Variable objective, const Literals& within, Value best);

    Value bound() const override;
    bool proves() const override { return true; }
    bool wantsLikeness() const override { return !asked || asked->wantsLikeness(); }
    bool improve(Core& core, Value best, long& work, Values& found) override;
    bool avoid(const Exhaust& exhaust) override;
    void learn(const std::vector<Value>&) override {}
    bool wantsTree() const override;

private:
    SmallPlanSearch(SmallPlan all, Variable objective, Value reached, const Literals& within);
    static std::unique_ptr<LocalSearch> make(Core& core, Variable objective, const Literals& within, Value best,
                                             SmallPlan::Extent extent);

    const Variable objective;
    const SmallPlan plan;
    const Value reached;      // what earlier goals cost, which the plan adds up, too
    const Literals elsewhere; // one of these holds where all this doesn't count
    PlanRounds rounds;
    Value validBelow = valueLimit; // of the objective: what the rounds exclude holds there

    Value refused = SmallPlan::impossible;    // the cheapest one that the model didn't take, without telling why
    Value restricted = SmallPlan::impossible; // the core knows the starts of all that costs less
    long retryAt = 0, pause = 0;              // work of the core
    bool isDone = false;

    // They go on when the model has refused a schedule: a plan that tells moments apart, one that leaves nothing out,
    // and prices for what a stock lacked.
    std::unique_ptr<SmallPlanSearch> finer;
    std::unique_ptr<LocalSearch> whole;
    std::unique_ptr<StockPrices> stocks;
    bool knowsFiner = false, knowsWhole = false; // whether there are such plans
    LocalSearch* asked = nullptr;

    // It takes turns with these, and with the tree, where other rules than orders tie times.
    std::unique_ptr<LocalSearch> rules;
    bool knowsRules = false;
    int timesRefused = 0;
    long workOfRules = 0, workOfOthers = 0, workBefore = 0;

    long spent = 0;       // work
    long triedInVain = 0; // to leave a task out of a refusal
    // How much of it before the tree may try, too: little when the model refuses schedules that the plan allows.
    long patience() const { return refused == SmallPlan::impossible && !rounds.excludesAny() ? 10'000'000 : 4'000'000; }

    LocalSearch* successor(Core& core, Value best, Value cheapest);
    bool isForFiner() const { return plan.ignoresMoments && !knowsFiner && (plan.isAnywhere || !plan.leavesOut); }
    bool makeFiner(Core& core, Value best);
    bool isForRules(Core& core, Value best);
    Literals refusalOfPresent(const Exhaust& exhaust); // the schedule that was found last
    bool lacksStock();
    bool exclude(const Literals& together);
    void beginAgain();
    void retry(const Core& core);
    void restrict(Core& core, Value best);
};

} // namespace interval
