#pragma once
#include "interval/solver/core/Activity.h"
#include "interval/solver/core/Analysis.h"
#include "interval/solver/core/Core.h"
#include "interval/solver/search/LocalSearch.h"
#include "interval/solver/search/LookAhead.h"
#include "interval/solver/search/RoundFactors.h"
#include <limits>
#include <unordered_map>

// Finds the best solution of a model, proves it, and then lists all others that are as good.
//
// The search descends by decisions, learns from each dead end, and starts again after some hundred of them. The first
// decision of every descent is "the objective is better than the best so far". So all that is learnt holds for good,
// and the proof is the refutation of that one decision. Where a descent branches:
//   1. on the literal that conflicts meet most, to the side of the best solution; where orders of tasks decide
//      everything, mostly to the side where it last stood: most of what was learnt is about that place. In long
//      proofs the first few of these decisions are tried before (LookAhead);
//   2. on what a statement asks for when the point of all lowest values breaks it;
//   3. to that point, and else variable by variable, by halves.
// Where a model multiplies, some descents begin with round values of the factors (RoundFactors).
// A local search, where the model allows one, finds most schedules; each is checked by the whole model.
//
// A search may be paused after any amount of work, and goes on as if nothing had been: so several can take turns.
//
// To list solutions, a boolean of its own stands among the first decisions; each solution is then excluded "while that
// boolean holds". Dropping it leaves everything learnt in place.
namespace interval {

// Nothing is left to decide about this variable: it has one value, a real one up to the accuracy. A real that nothing
// bounds and no rule mentions stays open.
bool isExact(const Core& core, Variable x, double accuracy);
// Whether the results of terms, all reals from this variable on, are known where their arguments are exact: 1/x isn't
// when x lies around 0. Then the box holds no solution for sure yet.
bool resultsKnown(const Core& core, Variable firstResult, double accuracy);

struct SearchOptions {
    bool learning = true;
    bool provesOptimum = true; // false: the first solution will do
    double accuracy = 1e-4;    // width at which a real is exact
    Variable firstResult = -1; // variables from this one on follow from those before; -1: none
    std::size_t learntBytes = std::size_t{256} << 20;
};

class Search {
public:
    enum class Answer { solution, none, stopped, paused };
    static constexpr long unlimited = std::numeric_limits<long>::max();

    // Minimises the objective (-1: none). Solutions differ in one of the `asked` variables; these are made exact.
    // `within`: bounds narrower than the core's root, for this search only.
    Search(Core& core, Variable objective, std::vector<Variable> asked, Literals within = {},
           SearchOptions options = {});
    ~Search();

    // Pauses when so much work is done, in units of Core::work.
    Answer next(long work = unlimited);

    long workOfLastCall() const { return workDone() - workBefore; }

    // From now on only solutions with a whole objective below this one count.
    void lookBelow(Value limit) {
        if (objective >= 0 && core.kind(objective) != Kind::real) ceiling = std::min(ceiling, limit);
    }
    Value lowerBound() const { return provenBound; } // of the objective, as far as it is proven
    // A solution found elsewhere, by the values of the variables that decide it. If the model takes it and it is
    // better, it becomes the best so far, and the search goes on from there.
    using Values = std::vector<std::pair<Variable, Value>>;
    void offer(Values values) {
        offered = std::move(values);
        descending = false;
    }

    // The last solution, by variable. Only reals have low < high, by less than the accuracy.
    const std::vector<Value>& low() const { return bestLow; }
    const std::vector<Value>& high() const { return bestHigh; }
    bool hasSolution() const { return !bestLow.empty(); }

    struct Counts {
        long conflicts = 0, decisions = 0, restarts = 0, solutions = 0;
        long schedules = 0, localWork = 0; // of the local search; work as Core::work counts it
    } counts;

private:
    enum class Descent { solved, refuted, restart, stopped, paused };

    Core& core;
    const Variable objective;
    const std::vector<Variable> asked;
    const Literals within;
    const SearchOptions options;
    Activity activity;
    Analysis analysis;
    LookAhead lookAhead;
    RoundFactors factors;
    std::unique_ptr<LocalSearch> local;

    std::vector<Value> bestLow, bestHigh;
    Value provenBound = -valueLimit, ceiling = valueLimit;
    Value target = 0;      // aim of this descent
    long stride = 1;       // how far below the best it lies, in steps
    bool aimsLow = false;  // to raise the bound; `target` then lies well below the best
    long lowConflicts = 0; // of such descents
    long lastGain = 0;     // the conflicts before the last solution
    bool started = false, listing = false, finished = false;
    long workBefore = 0;
    long workEnd = unlimited;                         // of this call
    bool descending = false;                          // paused within a descent
    long conflictsLeft = 0;                           // in it
    bool learnsNothing = false;                       // so far, in it
    std::size_t longestTrail = std::size_t{64} << 20; // bytes
    Values offered;
    Literal whileListing = noLiteral;
    int modelSize = 0;               // variables before the statements made theirs for the tree search
    std::size_t readyStatements = 0; // those that did; it begins when all are
    std::size_t learntLimit = 4000;
    double localShare = 0.5; // of the work, for the local search
    long localBudget = 200'000, treeWork = 0;
    int rejected = 0; // schedules of the local search that the model refused, in a row

    std::vector<Literals> firstDecisions;
    std::vector<Literal> decisions; // without learning: by level, and whether the other side is done
    std::vector<char> secondSide;
    std::unordered_map<Side, int> delays; // of this descent
    std::vector<int> firstOpen;           // by level: where to look for the next open variable
    std::vector<Variable> order;
    int lowestFailures = 0, lowestPause = 0;
    Literals way; // to a point that satisfies all sums, the next step last

    Answer optimise();
    Answer list();
    Answer bestOrNone();
    void excludeLast();
    long workDone() const { return core.work() + counts.localWork; }
    bool workIsDone() const { return workDone() >= workEnd; }
    bool treeReady() const { return modelSize > 0 && readyStatements == core.statements().size(); }
    bool prepareTree();
    int branchable() const { return modelSize > 0 ? modelSize : core.variableCount(); }
    bool atRoot();
    void tidy();
    bool hasGoal() const { return hasSolution() || ceiling < valueLimit; }
    Value best() const { return hasSolution() ? std::min(bestLow[objective], ceiling) : ceiling; } // of the objective
    bool proven() const;
    bool isContent() const { // with any solution, but the limit may have been lowered since it was looked for
        return !options.provesOptimum && hasSolution() && (objective < 0 || bestLow[objective] < ceiling);
    }
    bool wideGap() const; // between bound and best
    double leastLocalShare() const;
    void aim();
    Value oneStepBelow(Value value) const;
    void prepareFirstDecisions();

    void beginDescent();
    Descent descend();
    Descent goDown();
    bool resolveConflict();
    bool takeOtherSide();
    void decide(Literal l);
    void returnTo(int level);

    bool looksAhead() const;
    bool followsBest() const;
    std::optional<Literal> choose();
    Literal mendLowest() const;
    Literal hurry(Literal delay);
    Literal towardsBest(Literal l) const;
    Literal split(Variable x) const;
    bool isResult(Variable x) const { return options.firstResult >= 0 && x >= options.firstResult; }
    Literal nextOpen();
    bool open(Variable x) const { return !isExact(core, x, options.accuracy); }
    bool tryLowest();
    Literal towardsSums();
    Literal openTruth() const;

    void keepSolution();
    void askLocalSearch();
    bool adopt(const Values& solution, Value most);
};

} // namespace interval
