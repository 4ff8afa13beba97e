#include "interval/solver/core/Analysis.h"
#include <algorithm>
#include <utility>

namespace interval {

int Analysis::conflictLevel() const {
    int level = 0;
    for (Literal l : core.conflict()) {
        const int entry = core.entryOf(l);
        if (entry >= 0) level = std::max(level, core.entryLevels[entry]);
    }
    return level;
}

bool Analysis::run(long conflictNumber) {
    const int level = conflictLevel();
    if (level == 0) return false;
    core.backTo(level);
    needs.resize(core.bounds.size());
    entries.reach(core.position());

    if (!resolve(level, conflictNumber)) return false;
    if (activity.byOrders()) mergeLevels(level); // facts about times are shorter, and merging them gains nothing
    dropImplied();
    collect();
    activity.endConflict();
    return true;
}

Literals Analysis::causes() {
    needs.resize(core.bounds.size());
    entries.reach(core.position());
    const auto add = [&](Literal l) {
        const Need& known = needs[l.side];
        if (l.bound > core.rootBound(l.side) && (known.entry < 0 || known.bound < l.bound))
            need(l.side, l.bound, entryOf(l));
    };
    Literals causes;
    for (Literal l : core.conflict()) add(l);
    for (int i = latestBefore(core.position()); i >= 0; i = latestBefore(i)) {
        const Core::Entry& entry = core.trail[i];
        const Literal needed{entry.side, needs[entry.side].bound};
        explain(i);
        need(entry.side, 0, -1); // it may come back with a lower bound
        if (entry.reason.cause == Core::Cause::decision) causes.push_back(needed);
        for (Literal l : reasons) add(l);
    }
    std::reverse(causes.begin(), causes.end()); // as they were assumed
    return causes;
}

// ---- what is needed: of each side one bound, marked at the entry that gave it

int Analysis::entryOf(Literal l) {
    if (l.bound <= core.rootBound(l.side)) return -1;
    int& entry = needs[l.side].lookup;
    if (entry >= core.position() || core.trail[entry].side != l.side || core.trail[entry].value < l.bound)
        entry = core.newest[l.side];
    while (core.trail[entry].old >= l.bound) entry = core.trail[entry].previous;
    return entry;
}

void Analysis::need(Side side, Value bound, int entry) {
    Need& need = needs[side];
    if (need.entry >= 0) entries.clear(need.entry);
    if (entry >= 0) entries.set(entry);
    need.entry = entry;
    need.bound = bound;
}

// Puts into `reasons` why what is needed of this entry followed.
void Analysis::explain(int entry) {
    const Core::Entry& e = core.trail[entry];
    const Value bound = needs[e.side].bound;
    reasons.clear();
    if (e.reason.cause == Core::Cause::precedence)
        reasons.push_back(origin(e, bound));
    else
        core.explain(e.reason, {e.side, bound}, entry, reasons);
}

// Most entries are pushes by a plain precedence: as much earlier, on the side that pushed.
Literal Analysis::origin(const Core::Entry& pushed, Value bound) {
    const int source = pushed.reason.source;
    if (source < 0) return {pushed.side, core.rootBound(pushed.side)}; // true anyway
    const Core::Entry& cause = core.trail[source];
    needs[cause.side].lookup = source;
    return {cause.side, cause.value - (pushed.value - bound)};
}

// ---- from the conflict back to the first point from which it follows

// False: stopped. Where bounds creep, the way is long.
bool Analysis::resolve(int conflictLevel, long conflictNumber) {
    constexpr double metWhileResolving = 1;
    constexpr int asksAfter = 256;
    int steps = 0;
    const int levelStart = core.levels[conflictLevel - 1].trail;
    int open = 0; // needs on the conflict's level
    const auto add = [&](Literal l) {
        if (l.bound <= core.rootBound(l.side)) return;
        const Need& known = needs[l.side];
        if (known.entry >= 0 && known.bound >= l.bound) return;
        const int entry = entryOf(l);
        if (entry >= levelStart && known.entry < levelStart) ++open;
        need(l.side, l.bound, entry);
    };
    for (Literal l : core.conflict()) add(l);
    for (int i = latestBefore(core.position());; i = latestBefore(i)) {
        const Core::Entry& entry = core.trail[i];
        first = entry.side;
        activity.meet({first, needs[first].bound}, metWhileResolving);
        if (open == 1) return true;
        if (++steps % asksAfter == 0 && core.stopped()) break;
        explain(i);
        need(first, 0, -1); // it may come back with a lower bound
        --open;
        if (entry.reason.cause == Core::Cause::clause) {
            Clause& used = core.store[entry.reason.note];
            used.lastUse = static_cast<std::uint32_t>(conflictNumber);
            countLevels(used, conflictLevel);
        }
        for (Literal l : reasons) add(l);
    }
    for (int i = latestBefore(core.position()); i >= 0; i = latestBefore(i)) need(core.trail[i].side, 0, -1);
    return false;
}

// A learnt clause that by now spans fewer levels is worth more: the number decides what is forgotten. `reasons` holds
// its literals but the one that followed.
void Analysis::countLevels(Clause& clause, int conflictLevel) {
    constexpr int fewest = 2; // kept in any case
    if (clause.permanent || clause.levels <= fewest) return;
    ++counts;
    int different = isNew(conflictLevel);
    for (Literal l : reasons)
        if (const int entry = entryOf(l); entry >= 0) different += isNew(core.entryLevels[entry]);
    clause.levels = std::min<int>(clause.levels, different);
}

bool Analysis::isNew(int level) {
    if (counted.size() <= static_cast<std::size_t>(level)) counted.resize(level + 1);
    return std::exchange(counted[level], counts) != counts;
}

// ---- the clause

void Analysis::collect() {
    constexpr double metInClause = 0.5;
    std::vector<Side> others;
    for (int i = latestBefore(core.position()); i >= 0; i = latestBefore(i))
        if (core.trail[i].side != first) others.push_back(core.trail[i].side);
    std::sort(others.begin(), others.end());
    // The first are watched sooner. Times move often, so the orders of tasks, made last, are the better ones.
    if (activity.byOrders()) std::reverse(others.begin(), others.end());

    clause.assign(1, ~Literal{first, needs[first].bound});
    target = 0;
    ++counts;
    levels = isNew(core.entryLevels[needs[first].entry]);
    for (Side side : others) {
        const Literal met{side, needs[side].bound};
        activity.meet(met, metInClause);
        clause.push_back(~met);
        const int level = core.entryLevels[needs[side].entry];
        levels += isNew(level);
        if (level > target) {
            target = level;
            std::swap(clause[1], clause.back());
        }
        need(side, 0, -1);
    }
    need(first, 0, -1);
}

// ---- merging

// The highest level first: what its reasons add to lower ones is merged there.
void Analysis::mergeLevels(int conflictLevel) {
    spans.assign(conflictLevel + 1, false);
    for (int i = latestBefore(core.position()); i >= 0; i = latestBefore(i)) spans[core.entryLevels[i]] = true;
    for (int level = conflictLevel - 1; level > 0; --level) {
        if (!spans[level] || mergeLevel(level)) continue;
        for (auto former = replaced.rbegin(); former != replaced.rend(); ++former)
            need(former->first, former->second.bound, former->second.entry);
    }
}

// False: it can't be done. Either a reason lies on a level that the clause doesn't span, and one more level is worse
// than some more literals; or several literals were assumed together, and have no common origin.
bool Analysis::mergeLevel(int level) {
    const int begin = core.levels[level - 1].trail, end = core.levels[level].trail;
    const auto replace = [this](Side side, Value bound, int entry) {
        replaced.push_back({side, needs[side]});
        need(side, bound, entry);
    };
    replaced.clear();
    for (int i = latestBefore(end); i > begin && latestBefore(i) >= begin; i = latestBefore(i)) {
        const Core::Entry& entry = core.trail[i];
        if (entry.reason.cause == Core::Cause::decision) return false;
        explain(i);
        replace(entry.side, 0, -1);
        for (Literal l : reasons) {
            const Need& known = needs[l.side];
            if (l.bound <= core.rootBound(l.side) || (known.entry >= 0 && known.bound >= l.bound)) continue;
            const int source = entryOf(l);
            if (!spans[core.entryLevels[source]]) return false;
            replace(l.side, l.bound, source);
        }
    }
    return true;
}

// ---- what follows from the rest

void Analysis::dropImplied() {
    known.resize(core.position(), unknown);
    reasons.clear();
    for (int i = latestBefore(core.position()); i >= 0; i = latestBefore(i)) {
        const Side side = core.trail[i].side;
        if (side == first || core.trail[i].reason.cause == Core::Cause::decision) continue;
        if (reasonImplied(i, needs[side].bound, 0)) need(side, 0, -1);
    }
    for (int entry : knownEntries) known[entry] = unknown;
    knownEntries.clear();
}

bool Analysis::reasonImplied(int entry, Value bound, int depth) {
    const Core::Entry& e = core.trail[entry];
    if (e.reason.cause == Core::Cause::precedence) return impliedBefore(entry, origin(e, bound), depth);
    const std::size_t start = reasons.size();
    core.explain(e.reason, {e.side, bound}, entry, reasons);
    bool all = true;
    for (std::size_t i = start; all && i < reasons.size(); ++i) all = impliedBefore(entry, reasons[i], depth);
    reasons.resize(start);
    return all;
}

// Does this literal, true before the entry, follow from what the clause keeps?
bool Analysis::impliedBefore(int entry, Literal l, int depth) {
    constexpr int deepest = 3;
    if (l.bound <= core.rootBound(l.side)) return true;
    const Need& need = needs[l.side];
    if (need.entry >= 0 && need.bound >= l.bound && need.entry < entry) return true;
    if (depth > deepest) return false;
    const int source = entryOf(l);
    if (core.trail[source].reason.cause == Core::Cause::decision) return false;
    if (known[source] == unknown) {
        const bool implied = reasonImplied(source, core.trail[source].value, depth + 1);
        known[source] = implied ? follows : stands;
        knownEntries.push_back(source);
    }
    return known[source] == follows;
}

} // namespace interval
