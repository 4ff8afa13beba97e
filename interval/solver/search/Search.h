#pragma once
#include "interval/solver/core/Core.h"
#include "interval/solver/search/Aims.h"
#include "interval/solver/search/Branching.h"
#include "interval/solver/search/LocalBudget.h"
#include "interval/solver/search/LocalSearch.h"
#include "interval/solver/search/SearchOptions.h"
#include "interval/solver/search/TreeSearch.h"
#include <limits>
#include <optional>

// Finds the best solution of a model, proves it, and then lists all others that are as good.
//
// The first decision of every descent in the tree (TreeSearch) is "the objective is better than the best so far", or by
// how much it is to be better (Aims). So all that is learnt holds for good, and the proof is the refutation of that one
// decision. Branching chooses all others. A local search, where the model allows one, finds most schedules; each is
// checked by the whole model.
//
// A search may be paused after any amount of work, and goes on as if nothing had been: so several can take turns.
//
// To list solutions, a boolean of its own stands among the first decisions; each solution is then excluded "while that
// boolean holds". Dropping it leaves everything learnt in place.
namespace interval {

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
        tree.drop();
    }

    // The last solution, by variable. Only reals have low < high, by less than the accuracy.
    const std::vector<Value>& low() const { return bestLow; }
    const std::vector<Value>& high() const { return bestHigh; }
    bool hasSolution() const { return !bestLow.empty(); }

    SearchCounts counts;

private:
    using End = TreeSearch::End;

    Core& core;
    const Variable objective;
    const std::vector<Variable> asked;
    const Literals within;
    const SearchOptions options;
    std::vector<Value> bestLow, bestHigh;
    Branching branching;
    TreeSearch tree;
    Aims aims;
    std::unique_ptr<LocalSearch> local;

    Value provenBound = -valueLimit, ceiling = valueLimit;
    Value target = 0; // of this descent
    bool started = false, listing = false, finished = false;
    long workBefore = 0;
    long workEnd = unlimited; // of this call
    Values offered;
    Literal whileListing = noLiteral;
    long workAtLast = 0;             // solution that was listed
    std::unique_ptr<Search> another; // that looks for the next one; mostly none
    LocalBudget localBudget;
    int rejected = 0; // schedules of the local search that the model refused, in a row

    Literals inside;             // where a short search looks for the best solution; none: everywhere
    long workInside = 5'000'000; // for that, and twice as much once it was too little

    Answer optimise();
    std::optional<Answer> prepareDescent();
    std::optional<Answer> settled(); // nothing: there is more to look for
    void startLocalSearch();
    Answer list();
    Answer bestOrNone();
    void beginListing();
    void excludeLast();
    Answer beginAnother();
    Answer findAnother();
    long workDone() const { return core.work() + counts.localWork; }
    bool workIsDone() const { return workDone() >= workEnd; }
    bool atRoot();
    bool hasGoal() const { return hasSolution() || ceiling < valueLimit; }
    Value best() const { return hasSolution() ? std::min(bestLow[objective], ceiling) : ceiling; } // of the objective
    bool proven() const;
    bool isContent() const { // with any solution, but the limit may have been lowered since it was looked for
        return !options.provesOptimum && hasSolution() && (objective < 0 || bestLow[objective] < ceiling);
    }
    bool wideGap() const; // between bound and best
    double leastLocalShare() const;
    std::vector<Literals> firstDecisions() const;
    void beginDescent();
    End descend();

    void keepSolution();
    void askLocalSearch();
    void lookNear(const Values& schedule);
    bool adopt(const Values& solution, Value most);
    bool complete();
    Literals boundsOf(const Values& solution, Value most) const;
    Literals exhaust(const Literals& bounds, bool isBrief);
    bool findBestInside();
};

} // namespace interval
