#pragma once
#include "interval/solver/core/Analysis.h"
#include "interval/solver/core/Core.h"
#include "interval/solver/search/Branching.h"
#include "interval/solver/search/SearchOptions.h"

// Goes down the tree of decisions until all is known, and learns from each dead end where to go on. After some hundred
// of them the descent ends; the next one begins at the root, with all that was learnt.
//
// Some literals are assumed before any decision, on levels of their own. Once one of those is refuted, so is the
// descent.
namespace interval {

class TreeSearch {
public:
    enum class End { solved, refuted, restart, stopped, paused };

    TreeSearch(Core& core, Branching& branching, const SearchOptions& options, SearchCounts& counts)
        : core(core), branching(branching), options(options), counts(counts), analysis(core, branching.activity) {}

    // The statements make their order booleans, once and at the root. False: the model is refuted.
    bool prepare();
    bool isReady() const { return isBegun && readyStatements == core.statements().size(); }

    // Between two descents: forgets what was learnt but is seldom used.
    void tidy();

    // `isWithin`: the first level only says where it looks; what refutes that is nothing to learn.
    void beginDescent(std::vector<Literals> levels, bool isWithin);
    void endAfter(long conflicts) { conflictsLeft = conflicts; }
    // Pauses when the core has done so much work. It ends early where others wait for their turn.
    End descend(long workEnd, bool doOthersWait);

    bool isPaused() const { return paused; }
    void drop() { paused = false; }

    // At the root: which of these bounds can't be true together, though they could without any one of them. None:
    // perhaps they can.
    Literals refusalOf(const Literals& bounds);

private:
    Core& core;
    Branching& branching;
    const SearchOptions& options;
    SearchCounts& counts;
    Analysis analysis;

    bool isBegun = false;            // variables were made for it
    std::size_t readyStatements = 0; // that made theirs
    std::size_t learntLimit = 4000;

    // The present descent, or the last one.
    std::vector<Literals> assumed; // by level
    bool isWithin = false;
    std::vector<Literal> decisions; // by level, and whether the other side is done: only without learning
    std::vector<char> secondSide;
    bool paused = false;
    long conflictsLeft = 0;
    bool learnsNothing = false; // so far
    long workAtBegin = 0, longest = 20'000'000;
    std::size_t longestTrail = std::size_t{64} << 20; // bytes

    End goDown(long workEnd, bool doOthersWait);
    bool assumeNext();
    bool isTooLong(bool doOthersWait);
    bool resolveConflict();
    bool takeOtherSide();
    void decide(Literal l);
    Literals refute(const Literals& bounds);
};

} // namespace interval
