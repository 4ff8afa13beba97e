#pragma once
#include "interval/solver/core/Activity.h"
#include "interval/solver/core/Core.h"

// What does a dead end teach? From the literals that can't be true together, walks the trail back: the latest one is
// replaced by its reason until one literal of the last decision's level is left. The opposites of what remains are a
// clause that holds for good.
//
// Of each side only the strongest bound needed is kept. The reason is asked for that bound, not for the one reached,
// so weaker literals remain.
//
// What remains of an earlier level are mostly bounds that follow from one another, some ten for each level. So the
// literals of a level are merged: the latest one is replaced by its reason until one is left from which all follow.
// Long facts are slow to walk and take memory; a search learns as much from the short ones. At the end literals that
// follow from earlier ones are dropped; "earlier" compares positions on the trail, else two bounds of one variable
// could justify each other.
namespace interval {

class Analysis {
public:
    Analysis(Core& core, Activity& activity) : core(core), activity(activity) {}

    // The learnt clause: its first literal follows on level `target`. False: the conflict refutes the root.
    bool run(long conflictNumber);
    // Where several literals were assumed on one level, none is the first: on such a level `run` has nothing to teach.
    int conflictLevel() const;

    Literals clause;
    int target = 0;
    int levels = 0;

private:
    enum : signed char { unknown = 0, follows = 1, stands = -1 };

    Core& core;
    Activity& activity;
    // By side: the bound needed and the entry that gave it, -1: not needed.
    std::vector<Value> needed;
    std::vector<int> place;
    std::vector<Side> seen;
    std::vector<char> spans; // by level: the clause has a literal there
    int openOnLevel = 0;
    // By side: the entry that was looked up last in this run. What is needed next mostly lies just before it, and a
    // side that crept has thousands of entries.
    struct Lookup {
        long run = 0;
        int entry = 0;
    };
    std::vector<Lookup> lookups;
    long runs = 0;
    struct Former { // what a merge replaced
        Side side;
        int place;
        Value needed;
    };
    std::vector<Former> replaced;
    std::vector<int> levelsOf;      // to count them
    std::vector<signed char> known; // by entry
    std::vector<int> knownEntries;
    Literals reasons; // used as a stack

    int entryOf(Literal l); // as Core::entryOf
    void need(Literal l, int levelStart);
    void forgetReplaced();
    void mergeLevels(int conflictLevel);
    bool mergeLevel(int level);
    void dropImplied(Side first);
    bool impliedBefore(int entry, Literal l, int depth);
    bool reasonImplied(int entry, Literal l, int depth);
    void collect(Side first);
    void countLevels(Clause& clause, int conflictLevel);
    int differentLevels();
};

} // namespace interval
