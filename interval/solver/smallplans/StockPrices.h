#pragma once
#include "interval/solver/search/LocalSearch.h"
#include "interval/solver/smallplans/PlanRounds.h"

// The cheapest solutions of a small plan whose tasks take evenly from stocks.
//
// Such a task may start between two steps, so that just enough is left for the others. The plan knows only schedules
// whose tasks start at steps, and has to allow them to take a little too much: then the model refuses the cheapest one.
//
// But each solution is a mixture of such schedules that together take no more than there is. So all that is taken gets
// a price, and what there is is paid back: with any prices, some schedule costs no more than the solution. The cheapest
// one is a bound. It joins those that were found before, and the next prices are those at which the cheapest mixture of
// these pays as much as it can (G. B. Dantzig and P. Wolfe's decomposition). The best solution often is that mixture,
// or the best schedule that takes no more than there is.
namespace interval {

class StockPrices final : public LocalSearch {
public:
    using Values = std::vector<std::pair<Variable, Value>>;

    StockPrices(const SmallPlan& plan, Value reached);

    // A schedule of the plan that the model refused. False: it takes no more than there is.
    bool add(const std::vector<int>& starts, const std::vector<int>& ways, Value cost);
    bool isOver() const { return isBest; } // no prices tell more

    Value bound() const override { return proven; }
    bool improve(Core& core, Value best, long& work, Values& found) override;
    bool avoid(const Exhaust&) override { return true; }
    void learn(const std::vector<Value>&) override {}

private:
    struct Schedule {
        std::vector<int> starts, ways;
        double objective;
        std::vector<double> lacks; // by ration, of all that there is
    };
    struct Mixture {
        double objective;
        std::vector<double> shares; // by schedule; less than 1 together, if no mixture is so cheap
        std::vector<double> prices; // by ration, for all of it
    };
    struct Variant { // of the plan
        SmallPlan plan;
        PlanRounds rounds{plan};
        Value cheapest = SmallPlan::impossible; // so far
        std::vector<int> starts, ways;          // of that schedule

        explicit Variant(SmallPlan made) : plan(std::move(made)) {}
        bool find(Core& core, Value best, long& work); // a cheaper one
        bool isDone(Value best) const { return rounds.isDone(most(best)); }
        Value most(Value best) const { return std::min(cheapest, plan.costOf(best)) - 1; }
    };
    const SmallPlan& plan;
    const Value reached;
    std::vector<Schedule> schedules;
    std::unique_ptr<Variant> withoutSlack, priced;
    long left = 3'000'000;      // work for the former
    std::vector<double> prices; // of the latter
    Value proven = -valueLimit;
    bool isBest = false;

    std::vector<double> lacksOf(const std::vector<int>& starts, const std::vector<int>& ways) const;
    Mixture cheapestMixture(Value most) const;
    static bool isWhole(const Mixture& mixture);
    Values valuesOf(const Mixture& mixture) const;
    bool findAtSteps(Core& core, Value best, long& work);
    void findPriced(Core& core, Value best, long& work);
};

} // namespace interval
