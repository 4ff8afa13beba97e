#include "interval/solver/core/Analysis.h"
#include <algorithm>

namespace interval {

int Analysis::conflictLevel() const {
    int level = 0;
    for (Literal l : core.conflict()) {
        const int entry = core.entryOf(l);
        if (entry >= 0) level = std::max(level, core.trail[entry].level);
    }
    return level;
}

int Analysis::entryOf(Literal l) {
    if (l.bound <= core.rootBound(l.side)) return -1;
    auto& [run, entry] = lookups[l.side];
    if (run != runs || core.trail[entry].value < l.bound) entry = core.newest[l.side];
    run = runs;
    while (core.trail[entry].old >= l.bound) entry = core.trail[entry].previous;
    return entry;
}

void Analysis::need(Literal l, int levelStart) {
    if (l.bound <= core.rootBound(l.side)) return;
    int& at = place[l.side];
    if (at >= 0 && needed[l.side] >= l.bound) return;
    const int entry = entryOf(l);
    if (at < 0) seen.push_back(l.side);
    if (entry >= levelStart && at < levelStart) ++openOnLevel;
    needed[l.side] = l.bound;
    at = entry;
}

bool Analysis::run(long conflictNumber) {
    constexpr double metWhileResolving = 1, metInClause = 0.5;
    const int level = conflictLevel();
    if (level == 0) return false;
    core.backTo(level);
    needed.resize(core.bounds.size());
    place.resize(core.bounds.size(), -1);
    lookups.resize(core.bounds.size());
    ++runs;
    seen.clear();
    openOnLevel = 0;

    const int levelStart = core.levels[level - 1].trail;
    for (Literal l : core.conflict()) need(l, levelStart);
    Side first = -1;
    for (int i = core.position() - 1;; --i) {
        while (place[core.trail[i].side] != i) --i;
        const Core::Entry& entry = core.trail[i];
        const Literal met{entry.side, needed[entry.side]};
        activity.meet(met, metWhileResolving);
        if (openOnLevel == 1) {
            first = entry.side;
            break;
        }
        place[entry.side] = -1; // it may come back with a lower bound
        --openOnLevel;
        reasons.clear();
        core.explain(entry.reason, met, i, reasons);
        if (entry.reason.cause == Core::Cause::clause) {
            Clause& used = core.store[entry.reason.note];
            used.lastUse = static_cast<std::uint32_t>(conflictNumber);
            countLevels(used, level);
        }
        for (Literal l : reasons) need(l, levelStart);
    }

    forgetReplaced();
    dropImplied(first);
    if (activity.byOrders()) { // facts about times are shorter, and merging them gains nothing
        mergeLevels(level);
        forgetReplaced();
        dropImplied(first);
    }
    collect(first);
    for (Side side : seen)
        if (place[side] >= 0 && side != first) activity.meet({side, needed[side]}, metInClause);
    for (Side side : seen) place[side] = -1;
    activity.endConflict();
    return true;
}

void Analysis::forgetReplaced() {
    std::erase_if(seen, [this](Side side) { return place[side] < 0; });
    std::sort(seen.begin(), seen.end());
    seen.erase(std::unique(seen.begin(), seen.end()), seen.end());
}

void Analysis::collect(Side first) {
    clause.assign(1, ~Literal{first, needed[first]});
    target = 0;
    levelsOf.assign(1, core.trail[place[first]].level);
    for (Side side : seen) {
        if (place[side] < 0 || side == first) continue;
        clause.push_back(~Literal{side, needed[side]});
        const int level = core.trail[place[side]].level;
        levelsOf.push_back(level);
        if (level > target) {
            target = level;
            std::swap(clause[1], clause.back());
        }
    }
    levels = differentLevels();
}

int Analysis::differentLevels() {
    std::sort(levelsOf.begin(), levelsOf.end());
    return static_cast<int>(std::unique(levelsOf.begin(), levelsOf.end()) - levelsOf.begin());
}

// A learnt clause that by now spans fewer levels is worth more: the number decides what is forgotten. `reasons` holds
// its literals but the one that followed.
void Analysis::countLevels(Clause& clause, int conflictLevel) {
    constexpr int fewest = 2; // kept in any case
    if (clause.permanent || clause.levels <= fewest) return;
    levelsOf.assign(1, conflictLevel);
    for (Literal l : reasons)
        if (const int entry = entryOf(l); entry >= 0) levelsOf.push_back(core.trail[entry].level);
    clause.levels = std::min<int>(clause.levels, differentLevels());
}

// ---- merging

// The highest level first: what its reasons add to lower ones is merged there.
void Analysis::mergeLevels(int conflictLevel) {
    spans.assign(conflictLevel + 1, false);
    for (Side side : seen)
        if (place[side] >= 0) spans[core.trail[place[side]].level] = true;
    for (int level = conflictLevel - 1; level > 0; --level) {
        if (!spans[level] || mergeLevel(level)) continue;
        for (auto former = replaced.rbegin(); former != replaced.rend(); ++former) {
            place[former->side] = former->place;
            needed[former->side] = former->needed;
        }
    }
}

// False: it can't be done. Either a reason lies on a level that the clause doesn't span, and one more level is worse
// than some more literals; or several literals were assumed together, and have no common origin.
bool Analysis::mergeLevel(int level) {
    const int begin = core.levels[level - 1].trail, end = core.levels[level].trail;
    int left = 0;
    for (int i = begin; i < end; ++i) left += place[core.trail[i].side] == i;
    const auto replace = [this](Side side, int by, Value bound) {
        replaced.push_back({side, place[side], needed[side]});
        place[side] = by;
        needed[side] = bound;
    };
    replaced.clear();
    for (int i = end - 1; left > 1; --i) {
        const Core::Entry& entry = core.trail[i];
        if (place[entry.side] != i) continue;
        if (entry.reason.cause == Core::Cause::decision) return false;
        reasons.clear();
        core.explain(entry.reason, {entry.side, needed[entry.side]}, i, reasons);
        replace(entry.side, -1, needed[entry.side]);
        --left;
        for (Literal l : reasons) {
            const int known = place[l.side];
            if (l.bound <= core.rootBound(l.side) || (known >= 0 && needed[l.side] >= l.bound)) continue;
            const int source = entryOf(l);
            if (!spans[core.trail[source].level]) return false;
            if (known < 0) seen.push_back(l.side);
            if (source >= begin && known < begin) ++left; // else the side was counted already
            replace(l.side, source, l.bound);
        }
    }
    return true;
}

// ---- what follows from the rest

void Analysis::dropImplied(Side first) {
    known.resize(core.position(), unknown);
    std::vector<Side> latestFirst;
    for (Side side : seen)
        if (place[side] >= 0 && side != first) latestFirst.push_back(side);
    std::sort(latestFirst.begin(), latestFirst.end(), [this](Side a, Side b) { return place[a] > place[b]; });
    reasons.clear();
    for (Side side : latestFirst) {
        const int entry = place[side];
        if (core.trail[entry].reason.cause == Core::Cause::decision) continue;
        if (reasonImplied(entry, {side, needed[side]}, 0)) place[side] = -1;
    }
    for (int entry : knownEntries) known[entry] = unknown;
    knownEntries.clear();
}

bool Analysis::reasonImplied(int entry, Literal l, int depth) {
    const std::size_t start = reasons.size();
    core.explain(core.trail[entry].reason, l, entry, reasons);
    bool all = true;
    for (std::size_t i = start; all && i < reasons.size(); ++i) all = impliedBefore(entry, reasons[i], depth);
    reasons.resize(start);
    return all;
}

// Does this literal, true before the entry, follow from what the clause keeps?
bool Analysis::impliedBefore(int entry, Literal l, int depth) {
    constexpr int deepest = 12;
    if (l.bound <= core.rootBound(l.side)) return true;
    if (place[l.side] >= 0 && needed[l.side] >= l.bound && place[l.side] < entry) return true;
    if (depth > deepest) return false;
    const int source = entryOf(l);
    if (core.trail[source].reason.cause == Core::Cause::decision) return false;
    if (known[source] == unknown) {
        const bool implied = reasonImplied(source, {l.side, core.trail[source].value}, depth + 1);
        known[source] = implied ? follows : stands;
        knownEntries.push_back(source);
    }
    return known[source] == follows;
}

} // namespace interval
