#pragma once
#include "interval/solver/search/LocalSearch.h"
#include "interval/solver/smallplans/CheapSchedules.h"
#include "interval/solver/smallplans/PlanParts.h"

// Solves small plans whose objective adds up costs: distances from wished dates, finishes, who works.
//
// Goes through the schedules that are cheaper than the best one in rounds. The first take few ways at a time, and soon
// find good schedules; between them the prices are made better. The round after which nothing is left is the proof.
// Where too much is left, the schedules are parted, and each part has prices and rounds of its own.
//
// The model may know more than the plan, and refuse a schedule. Where it tells why, the search goes on without all like
// it; the rest is for the tree search, which starts from the bound.
//
// Goals that were reached before are part of the sum, each at such a price that it doesn't pay to fall behind in it.
namespace interval {

class SmallPlanSearch final : public LocalSearch {
public:
    using Values = std::vector<std::pair<Variable, Value>>;

    // Null where the model is no small plan. A long one has a search of its own.
    static std::unique_ptr<LocalSearch> make(Core& core, Variable objective, const Literals& within, Value best,
                                             SmallPlan::Extent extent = SmallPlan::Extent::whatMatters);

    Value bound() const override {
        const Value own = std::min(plan.objectiveOf(parts.proven()) - reached, validBelow);
        return whole ? std::max(own, whole->bound()) : own;
    }
    bool proves() const override { return true; }
    bool improve(Core& core, Value best, long& work, Values& found) override;
    bool avoid(const std::function<Literals(const Literals&)>& exhaust) override;
    void learn(const std::vector<Value>&) override {}
    bool wantsTree() const override { return asksWhole ? whole->wantsTree() : isDone || spent > patience(); }

private:
    SmallPlanSearch(SmallPlan all, Variable objective, Value reached, const Literals& within);

    const Variable objective;
    const SmallPlan plan;
    const Value reached;      // what earlier goals cost, which the plan adds up, too
    const Literals elsewhere; // one of these holds where all this doesn't count
    Refusals refusals;
    TimePrices prices; // of the present part
    PlanParts parts;
    Value validBelow = valueLimit; // of the objective: these hold there
    CheapSchedules schedules;

    Value refused = SmallPlan::impossible;    // the cheapest one that the model didn't take, without telling why
    Value restricted = SmallPlan::impossible; // the core knows the starts of all that costs less
    std::size_t width;                        // of the present round
    Value limit = 0;                          // the same
    long retryAt = 0, pause = 0;              // work of the core
    bool isRunning = false, isDone = false;
    bool hasBestPrices = false; // more work on them gained little
    std::size_t leftBefore = 0; // steps to go on from, after the last round
    bool isTooMuch = false;     // what is left of the present part
    // Where the plan leaves tasks out, and the model refuses a schedule because of them: one that has them all.
    std::unique_ptr<LocalSearch> whole;
    bool knowsWhole = false, asksWhole = false; // there is none yet that costs as little as the refused one

    long spent = 0; // work
    // How much of it before the tree may try, too: little when the model refuses schedules that the plan allows.
    long patience() const { return refused == SmallPlan::impossible && refusals.size() == 0 ? 10'000'000 : 4'000'000; }

    bool beginRound(Value most, Value cheapest, long& work);
    void choosePart(Value most, Value cheapest, long& work);
    void endRound();
    void beginAgain();
    void retry(const Core& core);
    void restrict(Core& core, Value best);
};

} // namespace interval
