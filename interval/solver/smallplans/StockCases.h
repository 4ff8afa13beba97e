#pragma once
#include "interval/solver/search/LocalSearch.h"

// Solves small plans that are best near whole steps of time, but for exceptions: where several tasks are taking from a
// stock when something arrives there, they may share what is left in any way.
//
// First comes the search that only knows solutions near steps: mostly it finds the best one. Then each exception has a
// search of its own for something better. These are soon over, as two tasks are tied to one date there.
namespace interval {

class StockCases final : public LocalSearch {
public:
    // Within some bounds, wherever between the steps.
    using Make = std::function<std::unique_ptr<LocalSearch>(Core& core, const Literals& within, Value best)>;

    StockCases(std::unique_ptr<LocalSearch> nearSteps, Variable objective, Literals within, std::vector<Literals> cases,
               Make make)
        : present(std::move(nearSteps)),
          objective(objective),
          within(std::move(within)),
          left(std::move(cases)),
          make(std::move(make)) {}

    Value bound() const override { return proven; }
    bool proves() const override { return true; }
    bool improve(Core& core, Value best, long& work, std::vector<std::pair<Variable, Value>>& found) override;
    bool avoid(const Exhaust& exhaust) override { return present->avoid(exhaust); }
    void learn(const std::vector<Value>&) override {}
    bool wantsTree() const override { return !present || present->wantsTree(); }

private:
    std::unique_ptr<LocalSearch> present; // null: the tree is on its own
    const Variable objective;
    const Literals within;
    std::vector<Literals> left;
    const Make make;
    Value proven = -valueLimit;

    bool beginNext(Core& core, Value best);
};

} // namespace interval
