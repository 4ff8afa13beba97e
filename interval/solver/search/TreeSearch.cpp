/*
 * Walks down the tree of decisions: it propagates, assumes the given levels one by one, lets
 * Branching choose, and deals with each contradiction until the descent ends. prepare comes first,
 * then beginDescent sets the limits and descend works within them; a paused descent goes on with
 * the next descend, without a new beginDescent. Entry i of decisions and secondSide belongs to
 * level i + 1, assumed levels included.
 */
#include "interval/solver/search/TreeSearch.h"
#include <algorithm>
#include <utility>

namespace interval {

// 1 1 2 1 1 2 4 1 1 2 1 1 2 4 8 ...
static long luby(long i) {
    // Index 2 ends a block, as 2 + 1 = 2^2 - 1, and gives 2. Index 4 lies in the block that ends
    // at 7, so it becomes index 1, then 0, and gives 1.
    for (long k = 1;; ++k) {
        const long end = (1L << k) - 1;
        if (i + 1 == end) return 1L << (k - 1);
        if (i + 1 < end) return luby(i - ((1L << (k - 1)) - 1));
    }
}

// What they make is no part of a solution: fixed times leave it fixed, or free.
bool TreeSearch::prepare() {
    // Counted before any statement makes variables for the tree, as those are not to count as the
    // model's.
    if (!isBegun) branching.setModelSize(core.variableCount());
    isBegun = true;
    for (; readyStatements < core.statements().size(); ++readyStatements) {
        // True doesn't mean ready here: readyStatements keeps its place, isReady stays false, and
        // the next call goes on from there.
        if (core.stopped()) return true;
        if (!core.statements()[readyStatements]->prepareTree(core)) return false;
    }
    if (!core.tieOrders()) return false;
    branching.beginTree();
    return true;
}

void TreeSearch::tidy() {
    constexpr std::size_t growth = 500;
    branching.compact();
    const bool tooLarge = core.clauses().bytes() > options.learntBytes;
    if (core.clauses().learntCount() <= learntLimit && !tooLarge) return;
    core.reduceLearnt(core.clauses().learntCount() / 2, counts.conflicts);
    // Only a limit reached by count grows, first from 4000 to 4500; where the bytes were too many
    // it stays.
    if (!tooLarge) learntLimit += growth;
}

void TreeSearch::beginDescent(std::vector<Literals> levels, bool within) {
    constexpr long unit = 100;
    assumed = std::move(levels);
    isWithin = within;
    // The third descent has index 2 and so 100 * 2 conflicts. endAfter has to come after this, or
    // its number is overwritten.
    conflictsLeft = unit * luby(counts.restarts++);
    learnsNothing = true;
    workAtBegin = core.work();
    branching.beginDescent();
}

TreeSearch::End TreeSearch::descend(long workEnd, bool doOthersWait) {
    const End end = goDown(workEnd, doOthersWait);
    paused = end == End::paused;
    return end;
}

TreeSearch::End TreeSearch::goDown(long workEnd, bool doOthersWait) {
    bool refutedAhead = false; // the core stands in a contradiction already
    for (;;) {
        // The flag lives only in this call, so a pause now would lose the contradiction that
        // Branching has just reported.
        if (!refutedAhead && core.work() >= workEnd) return End::paused;
        if (std::exchange(refutedAhead, false) || !core.propagate()) {
            ++counts.conflicts;
            --conflictsLeft;
            learnsNothing = false;
            if (!resolveConflict()) return core.stopping() ? End::stopped : End::refuted;
            continue;
        }
        if (core.stopping()) return End::stopped;
        if (core.level() < static_cast<int>(assumed.size())) {
            if (!assumeNext()) return End::refuted;
            continue;
        }
        // Without learning, a restart would only walk through the same tree again.
        if (options.learning && isTooLong(doOthersWait)) return End::restart;
        const std::size_t first = assumed.size();
        const auto decided = std::span(decisions).subspan(first, core.level() - first);
        // No value means a contradiction; a literal that doesn't exist means nothing is left to
        // choose. Then it is solved only if the core rests, else the loop propagates again.
        const std::optional<Literal> next = branching.choose(decided);
        if (!next)
            refutedAhead = true;
        else if (next->exists())
            decide(*next);
        else if (core.resting())
            return End::solved;
    }
}

bool TreeSearch::assumeNext() {
    const Literals& next = assumed[core.level()];
    if (std::any_of(next.begin(), next.end(), [this](Literal l) { return core.isFalse(l); })) return false;
    if (!core.assume(next)) return false;
    decisions.resize(core.level());
    secondSide.resize(core.level());
    return true;
}

// Each limit doubles where nothing was learnt: else the next descent would be the same.
bool TreeSearch::isTooLong(bool doOthersWait) {
    if (conflictsLeft <= 0) return true;
    const auto isOver = [this](auto length, auto& limit) {
        if (length <= limit) return false;
        if (learnsNothing) limit *= 2;
        return true;
    };
    if (doOthersWait && isOver(core.work() - workAtBegin, longest)) return true;
    return isOver(core.trailBytes(), longestTrail); // bounds that creep fill it: looking back over it takes long
}

// False: the descent is refuted, or stopped.
bool TreeSearch::resolveConflict() {
    if (!options.learning) return takeOtherSide();
    const int level = analysis.conflictLevel();
    if (level == 0 || (level == 1 && isWithin)) return false;
    if (!analysis.run(counts.conflicts)) return false;
    branching.returnTo(analysis.target);
    return core.learn(analysis.clause, analysis.levels, counts.conflicts);
}

// Without learning: the deepest decision whose other side has not been seen is turned round.
bool TreeSearch::takeOtherSide() {
    // Levels with both sides done are dropped on the way up. Assumed levels are never turned
    // round, so reaching them refutes the descent.
    while (core.level() > static_cast<int>(assumed.size())) {
        const Literal last = decisions[core.level() - 1];
        const bool both = secondSide[core.level() - 1];
        branching.returnTo(core.level() - 1);
        if (both) continue;
        decide(~last);
        secondSide.back() = true;
        return true;
    }
    return false;
}

void TreeSearch::decide(Literal l) {
    ++counts.decisions;
    core.decide(l);
    // After a jump back this also cuts off what deeper levels left behind.
    decisions.resize(core.level());
    secondSide.resize(core.level());
    decisions.back() = l;
    secondSide.back() = false;
}

// ---- refusals

Literals TreeSearch::refusalOf(const Literals& bounds) {
    Literals refusal = refute(bounds);
    for (std::size_t i = refusal.size(); i-- > 0 && !core.stopped();) {
        Literals others = refusal;
        others.erase(others.begin() + static_cast<std::ptrdiff_t>(i));
        if (Literals fewer = refute(others); !fewer.empty()) refusal = std::move(fewer);
        // One refutation may drop several bounds: if {a, b, c} shrinks to {a} at i = 2, i becomes
        // 1 and a is tried next.
        i = std::min(i, refusal.size());
    }
    return refusal;
}

Literals TreeSearch::refute(const Literals& bounds) {
    const auto wrong = std::find_if(bounds.begin(), bounds.end(), [this](Literal l) { return core.isFalse(l); });
    if (wrong != bounds.end()) return {*wrong};
    const bool isRefuted = core.assume(bounds) && !core.propagate();
    // The causes are read before returnTo undoes the levels they come from. Empty means that
    // propagation alone found no contradiction.
    Literals causes = isRefuted ? analysis.causes() : Literals{};
    branching.returnTo(0);
    return causes;
}

} // namespace interval
