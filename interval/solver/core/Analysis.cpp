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
        if (entry.reason.cause == Core::Cause::clause)
            core.store[entry.reason.note].lastUse = static_cast<std::uint32_t>(conflictNumber);
        reasons.clear();
        core.explain(entry.reason, met, i, reasons);
        for (Literal l : reasons) need(l, levelStart);
    }

    std::erase_if(seen, [this](Side side) { return place[side] < 0; });
    std::sort(seen.begin(), seen.end());
    seen.erase(std::unique(seen.begin(), seen.end()), seen.end());
    dropImplied(first);
    collect(first);
    for (Side side : seen)
        if (place[side] >= 0 && side != first) activity.meet({side, needed[side]}, metInClause);
    for (Side side : seen) place[side] = -1;
    activity.endConflict();
    return true;
}

void Analysis::collect(Side first) {
    clause.assign(1, ~Literal{first, needed[first]});
    target = 0;
    std::vector<int> spanned{core.trail[place[first]].level};
    for (Side side : seen) {
        if (place[side] < 0 || side == first) continue;
        clause.push_back(~Literal{side, needed[side]});
        const int level = core.trail[place[side]].level;
        spanned.push_back(level);
        if (level > target) {
            target = level;
            std::swap(clause[1], clause.back());
        }
    }
    std::sort(spanned.begin(), spanned.end());
    levels = static_cast<int>(std::unique(spanned.begin(), spanned.end()) - spanned.begin());
}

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
