#pragma once
#include "interval/solver/core/Core.h"

// Finds good solutions fast, where a model has a shape that allows it; the tree search proves. Nothing it says is
// trusted but `bound`: each schedule is checked by the whole model before it counts.
namespace interval {

class LocalSearch {
public:
    virtual ~LocalSearch() = default;

    // A lower bound of the objective that holds for good.
    virtual Value bound() const = 0;

    // Whether it goes on to raise that bound until nothing is left: then it keeps half of the work.
    virtual bool proves() const { return false; }

    // Whether the tree had better look for solutions much like a schedule that the model refused.
    virtual bool wantsLikeness() const { return proves(); }

    // Searches for at most `work` steps (a step is some 10 nanoseconds; counted, never timed, so that runs repeat) for
    // a solution whose objective is below `best`. True: `found` holds a value for each variable it decides.
    // Takes off `work` what it used; it may stop earlier.
    virtual bool improve(Core& core, Value best, long& work, std::vector<std::pair<Variable, Value>>& found) = 0;

    // Finds the best solution within some bounds, and tells which of them exclude a better one; none: that isn't known.
    using Exhaust = std::function<Literals(const Literals& bounds, bool isBrief)>;

    // The whole model refused what was found last. True: from now on it finds nothing of that kind.
    virtual bool avoid(const Exhaust&) { return false; }

    // A solution of the tree, by variable.
    virtual void learn(const std::vector<Value>& solution) = 0;

    // Whether a tree search is worth its memory; false above some size: only the local search runs on.
    virtual bool wantsTree() const { return true; }
};

// Null when the model has no shape that a local search knows, or the search is stopped. The objective is minimised, and
// shall get below `best`, while all of `within` holds.
std::unique_ptr<LocalSearch> makeLocalSearch(Core& core, Variable objective, const Literals& within, Value best);

} // namespace interval
