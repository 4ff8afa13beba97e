#pragma once
#include "interval/solver/core/Activity.h"
#include "interval/solver/core/Core.h"
#include "interval/solver/search/LookAhead.h"
#include "interval/solver/search/RoundFactors.h"
#include "interval/solver/search/SearchOptions.h"
#include "interval/solver/search/exactness.h"
#include <unordered_map>

// Where a search decides next:
//   1. on the literal that conflicts meet most, to the side of the best solution; where orders of tasks decide
//      everything, mostly to the side where it last stood: most of what was learnt is about that place. In long
//      proofs the first few of these decisions are tried before (LookAhead);
//   2. on what a statement asks for when the point of all lowest values breaks it;
//   3. to that point, and else variable by variable, by halves.
// In a small model, some descents decide all choices before any time: one that creeps ends there. Where a model
// multiplies, some begin with round values of the factors (RoundFactors).
namespace interval {

class Branching {
public:
    // `asked` are decided before others; `best` is the best solution by variable, or empty. Both stay the search's.
    Branching(Core& core, const std::vector<Variable>& asked, const std::vector<Value>& best,
              const SearchOptions& options, const SearchCounts& counts);

    // Variables from this one on were made by statements, for their orders: no values are chosen for them.
    void setModelSize(int size) { modelSize = size; }
    bool multiplies() const { return !factors.empty(); } // times, or other variables
    void beginTree();                                    // once they are all there
    // In place of the best solution, all descents keep to these values from now on; null: to that again.
    void keepTo(const std::vector<Value>* values) { guide = values; }
    void beginDescent() {
        delays.clear();
        proposalsSeen = 0;
        pointsLeft = mostPoints;
    }
    void returnTo(int level); // with the core
    void compact() { activity.compact(); }

    // The next decision after those of this descent; noLiteral: none is needed. Nothing at all when one that was tried
    // ahead can't be: the core then stands in that contradiction.
    std::optional<Literal> choose(std::span<const Literal> decisions);
    // The same for what a solution from elsewhere leaves open.
    Literal complete();

    Activity activity; // conflicts add to it

private:
    Core& core;
    const std::vector<Variable>& asked;
    const std::vector<Value>& bestSolution;
    const std::vector<Value>* guide = nullptr;
    const SearchOptions& options;
    const SearchCounts& counts;
    LookAhead lookAhead;
    RoundFactors factors;
    int modelSize = 0;                    // 0: all variables are the model's own
    std::unordered_map<Side, int> delays; // of this descent
    std::vector<int> firstOpen;           // by level: where to look for the next open variable
    std::vector<Variable> order;
    std::vector<Variable> choices; // none: there are too many variables
    int lowestFailures = 0, lowestPause = 0;
    Literals way;           // to a point that satisfies all sums, the next step last
    bool wayIsExact = true; // else it ends where all values are known up to the accuracy
    int proposalsSeen = 0;  // by statements, in this descent
    // Proposed points may break a limit by their last digits: each refutes only itself, and the next lies just beside.
    static constexpr int mostPoints = 8;
    int pointsLeft = mostPoints; // in this descent

    const std::vector<Value>& best() const { return guide ? *guide : bestSolution; }
    int branchable() const { return modelSize > 0 ? modelSize : core.variableCount(); }
    bool isKnown(Variable x) const { return x < static_cast<Variable>(best().size()); } // in the best solution
    bool isResult(Variable x) const { return options.firstResult >= 0 && x >= options.firstResult; }
    bool open(Variable x) const { return !isExact(core, x, options.accuracy); }
    bool looksAhead(std::size_t decided) const;
    bool followsBest() const;
    Literal towardsBest(Literal l) const;
    Literal towardsSums();
    Literal nearestTo(Literal l) const;
    Literal openTruth() const;
    void findChoices();
    Literal openChoice() const;
    Literal mendLowest() const;
    Literal hurry(Literal delay);
    bool tryLowest();
    Literal nextOpen();
    Literal split(Variable x) const;
};

} // namespace interval
