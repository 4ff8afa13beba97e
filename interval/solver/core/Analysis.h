#pragma once
#include "interval/solver/core/Activity.h"
#include "interval/solver/core/Core.h"
#include "interval/solver/core/Marks.h"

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

    // The learnt clause: its first literal follows on level `target`. False: the conflict refutes the root, or the core
    // was stopped.
    bool run(long conflictNumber);
    // Where several literals were assumed on one level, none is the first: on such a level `run` has nothing to teach.
    int conflictLevel() const;
    // Which of all that was decided or assumed can't be true together; each bound only as far as it is needed.
    Literals causes();

    Literals clause;
    int target = 0;
    int levels = 0;

private:
    enum : signed char { unknown = 0, follows = 1, stands = -1 };

    Core& core;
    Activity& activity;
    struct Need {
        Value bound = 0;
        int entry = -1; // that gave it, -1: not needed
        int lookup = 0; // the entry that was looked up last: what is asked next mostly lies just before it
    };
    std::vector<Need> needs;                     // by side
    Marks entries;                               // of all needs
    Side first = -1;                             // from which the conflict follows, together with earlier levels
    std::vector<std::pair<Side, Need>> replaced; // by a merge
    std::vector<char> spans;                     // by level: the clause has a literal there
    std::vector<long> counted;                   // by level: in which count it was met last
    long counts = 0;
    std::vector<signed char> known; // by entry
    std::vector<int> knownEntries;
    Literals reasons; // used as a stack

    int entryOf(Literal l); // as Core::entryOf
    void need(Side side, Value bound, int entry);
    int latestBefore(int entry) const { return entries.lastBefore(entry); }
    void explain(int entry);
    Literal origin(const Core::Entry& pushed, Value bound);
    bool resolve(int conflictLevel, long conflictNumber);
    void mergeLevels(int conflictLevel);
    bool mergeLevel(int level);
    void dropImplied();
    bool impliedBefore(int entry, Literal l, int depth);
    bool reasonImplied(int entry, Value bound, int depth);
    void collect();
    void countLevels(Clause& clause, int conflictLevel);
    bool isNew(int level);
};

} // namespace interval
