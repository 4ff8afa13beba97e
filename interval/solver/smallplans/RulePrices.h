#pragma once
#include "interval/solver/search/LocalSearch.h"
#include "interval/solver/smallplans/PlanRounds.h"

// Solves small plans where rules tie times in other ways than by orders: x * y >= 3 * z, or x = 2 * y.
//
// The best solution then lies between the steps of the plan, where such a rule holds just so. The plan knows nothing of
// it, and offers one schedule after the other that the model refuses.
//
// But within narrow bounds a rule is nearly a plane: a sum of times that isn't above zero. Such a sum has a price like
// people's time, and with any prices some schedule in whole steps costs no more than the solution (TimePrices). So all
// solutions are parted by when the tied times are, until a part costs too much or has only a few steps left for them.
// The cheapest part comes next (branch and bound). What is left there are schedules of a plan whose costs hold those
// prices; the tree finds the best solution near each.
namespace interval {

class RulePrices final : public LocalSearch {
public:
    using Values = std::vector<std::pair<Variable, Value>>;

    // The plan as the core stands, which assumes `within`.
    RulePrices(const Core& core, const SmallPlan& plan, Variable objective, Value reached, Literals within);
    static bool suits(const Core& core, const SmallPlan& plan);

    Value bound() const override;
    bool improve(Core& core, Value best, long& work, Values& found) override;
    bool avoid(const Exhaust& exhaust) override;
    void learn(const std::vector<Value>&) override {}
    bool wantsLikeness() const override { return false; }
    bool wantsTree() const override { return isStuck || (open.empty() && !last); }

private:
    struct Box { // a part of all solutions
        Literals bounds;
        TimePrices::Part part;

        bool operator<(const Box& other) const { return part.least > other.part.least; }
    };
    struct Last { // it isn't parted any more
        Box box;
        SmallPlan plan;
        PlanRounds rounds{plan};
        bool isTooMuch = false; // to go through

        Last(Box box, SmallPlan plan) : box(std::move(box)), plan(std::move(plan)) {}
    };
    struct Range {
        Variable x;
        Value low, high;
    };
    const SmallPlan plan;
    const Variable objective;
    const Value reached; // what earlier goals cost
    const Value origin, step;
    const TimeRules rules;
    const Refusals none{plan};
    TimePrices prices{plan, none};
    std::vector<Box> open; // a heap: the cheapest comes first
    std::unique_ptr<Last> last;
    Value limit = valueLimit; // solutions that cost as much don't count
    bool isStuck = false;

    Value objectiveOf(const Box& box) const {
        return plan.objectiveOf(ceilOf(box.part.least, TimePrices::fractions)) - reached;
    }
    void part(Core& core, Box box, bool isLast, long& work);
    std::optional<Range> widest(const Core& core, const Box& box, bool isLast) const;
    Value middleOf(const Range& range) const;
    void add(Core& core, Box box, long& work);
    bool look(const Core& core, Box& box) const;
    void improve(Box& box, long& work);
    std::unique_ptr<Last> lastOf(Box box) const;
};

} // namespace interval
