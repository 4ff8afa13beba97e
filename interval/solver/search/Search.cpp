#include "interval/solver/search/Search.h"
#include "interval/solver/core/reals.h"
#include <algorithm>
#include <utility>

namespace interval {

namespace {
constexpr long restartUnit = 100;
constexpr std::size_t learntGrowth = 500;
constexpr std::size_t mostGoals = 6; // who gives more bounds mostly has a schedule: the tree soon finds what is missing

// 1 1 2 1 1 2 4 1 1 2 1 1 2 4 8 ...
long luby(long i) {
    for (long k = 1;; ++k) {
        const long end = (1L << k) - 1;
        if (i + 1 == end) return 1L << (k - 1);
        if (i + 1 < end) return luby(i - ((1L << (k - 1)) - 1));
    }
}
} // namespace

Search::Search(Core& core, Variable objective, std::vector<Variable> asked, Literals within, SearchOptions options)
    : core(core),
      objective(objective),
      asked(std::move(asked)),
      within(std::move(within)),
      options(options),
      branching(core, this->asked, bestLow, this->options, counts),
      analysis(core, branching.activity) {}

Search::~Search() = default; // the core may be gone already

Search::Answer Search::next(long work) {
    core.resume();
    if (finished) return Answer::none;
    if (!another && !core.enter(this)) descending = false;
    if (!another && !descending) returnTo(0);
    core.minimise(objective >= 0 && core.kind(objective) == Kind::real ? objective : -1);
    workBefore = workDone();
    workEnd = work < unlimited - workBefore ? workBefore + work : unlimited;
    const Answer answer = another ? findAnother() : listing ? list() : optimise();
    if (answer == Answer::none) finished = true;
    if (answer == Answer::paused) return answer;
    descending = false;
    returnTo(0);
    return answer;
}

// ---- the two tasks

Search::Answer Search::optimise() {
    for (;;) {
        if (!descending)
            if (const std::optional<Answer> end = prepareDescent()) return *end;
        const Descent end = descend();
        if (end == Descent::stopped) return Answer::stopped;
        if (end == Descent::paused) return Answer::paused;
        setStride(end);
        if (end == Descent::solved) {
            keepSolution();
            if (objective < 0 || isContent()) return bestOrNone();
            offered = core.improvedBySums(objective); // else the next ones may be better by a unit each
        } else if (end == Descent::refuted) {
            if (!hasGoal()) return Answer::none;
            provenBound = std::max(provenBound, target + 1);
        }
    }
}

// Goes further down while that goes well. Reals are better by the accuracy only: there it must not begin anew each
// time.
void Search::setStride(Descent end) {
    constexpr long faster = 4, slower = 8, longest = 1L << 40;
    const bool isSolved = end == Descent::solved;
    if (objective < 0 || core.kind(objective) != Kind::real)
        stride = isSolved ? 2 * stride : 1;
    else if (!aimsLow)
        stride = isSolved ? std::min(faster * stride, longest) : std::max(stride / slower, 1L);
}

// What may save the descent: the root's own bounds, a solution from elsewhere, a turn of the local search. Nothing: it
// has begun.
std::optional<Search::Answer> Search::prepareDescent() {
    for (;;) {
        if (!atRoot()) return bestOrNone();
        if (const std::optional<Answer> end = settled()) return end;
        startLocalSearch();
        if (core.stopping()) return Answer::stopped;
        if (!offered.empty()) {
            adopt(std::exchange(offered, {}), hasSolution() ? bestLow[objective] - 1 : core.high(objective));
            if (const std::optional<Answer> end = settled()) return end;
        }
        if (local) {
            askLocalSearch();
            if (const std::optional<Answer> end = settled()) return end;
            if (isContent()) return bestOrNone();
            if (workIsDone()) return Answer::paused;
            if (local && !local->wantsTree() && localBudget.left() > 0) continue; // else only the tree earns more
        }
        if (treeReady()) break;
        if (!prepareTree()) return Answer::none;
    }
    tidy();
    aim();
    beginDescent();
    return {};
}

std::optional<Search::Answer> Search::settled() {
    if (core.stopping()) return Answer::stopped;
    return proven() ? std::optional(bestOrNone()) : std::nullopt;
}

void Search::startLocalSearch() {
    if (started || (within.size() > mostGoals && counts.restarts == 0)) return;
    if (objective >= 0 && options.learning)
        local = makeLocalSearch(core, objective, within, hasGoal() ? best() : core.high(objective));
    started = !core.stopping();
}

Search::Answer Search::bestOrNone() {
    if (!hasSolution() || (objective >= 0 && bestLow[objective] >= ceiling)) return Answer::none;
    listing = true;
    return Answer::solution;
}

// The statements make their order booleans. Those are no part of a solution: fixed times leave them fixed, or free.
bool Search::prepareTree() {
    if (!treeBegun) branching.setModelSize(core.variableCount());
    treeBegun = true;
    for (; readyStatements < core.statements().size(); ++readyStatements) {
        if (core.stopped()) return true;
        if (!core.statements()[readyStatements]->prepareTree(core)) return false;
    }
    if (!core.tieOrders()) return false;
    branching.beginTree();
    return true;
}

Search::Answer Search::list() {
    if (!descending) {
        if (!treeReady() && !prepareTree()) return Answer::none;
        excludeLast();
    }
    for (;;) {
        if (!descending) {
            if (!atRoot()) return Answer::none;
            if (core.stopping()) return Answer::stopped;
            if (local && local->proves() && core.work() - workAtLast > options.patience) return beginAnother();
            tidy();
            beginDescent();
        }
        const Descent end = descend();
        if (end == Descent::stopped) return Answer::stopped;
        if (end == Descent::paused) return Answer::paused;
        if (end == Descent::refuted) return Answer::none;
        if (end != Descent::solved) continue;
        keepSolution();
        return Answer::solution;
    }
}

// The tree takes long for the next solution. The local search knows nothing of those that were excluded: a search that
// begins anew has one that learns it.
Search::Answer Search::beginAnother() {
    Literals all = within;
    all.push_back(whileListing);
    SearchOptions any = options;
    any.provesOptimum = false;
    another = std::make_unique<Search>(core, objective, asked, std::move(all), any);
    another->lookBelow(target + 1);
    another->provenBound = target; // what is as good will do: it need not look for better ones
    return findAnother();
}

Search::Answer Search::findAnother() {
    const long before = another->counts.localWork;
    const Answer answer = another->next(workEnd == unlimited ? unlimited : workEnd - workDone());
    counts.localWork += another->counts.localWork - before;
    if (answer == Answer::paused || answer == Answer::stopped) return answer;
    if (answer == Answer::solution) {
        ++counts.solutions;
        bestLow = another->low();
        bestHigh = another->high();
    }
    another.reset();
    return answer;
}

// Reals as good as the best may differ from it in their last digits.
void Search::beginListing() {
    whileListing = holds(core.newBoolean());
    if (objective < 0) return;
    const bool isReal = core.kind(objective) == Kind::real;
    target = isReal ? cellOf(cellHigh(bestHigh[objective]) + options.accuracy / 100) : bestLow[objective];
}

void Search::excludeLast() {
    workAtLast = core.work();
    if (!whileListing.exists()) beginListing();
    Literals other{~whileListing};
    for (Variable x : asked) {
        Value low = bestLow[x] - 1, high = bestHigh[x] + 1;
        if (core.kind(x) == Kind::real) { // what lies closer than the accuracy is the same solution
            low = std::min(low, cellOf(cellLow(bestLow[x]) - options.accuracy));
            high = std::max(high, cellOf(cellHigh(bestHigh[x]) + options.accuracy));
        }
        other.push_back(atMost(x, low));
        other.push_back(atLeast(x, high));
    }
    core.addClause(std::move(other));
}

// ---- between two descents

bool Search::atRoot() {
    returnTo(0);
    constexpr int patience = 10; // where bounds creep, splitting helps more
    for (int round = 0; round == 0 || (round < patience && !core.resting() && !core.stopping()); ++round)
        if (!core.propagate()) return false;
    core.settleRoot();
    if (objective >= 0) provenBound = std::max(provenBound, core.low(objective));
    return true;
}

void Search::tidy() {
    branching.compact();
    const bool tooLarge = core.clauses().bytes() > options.learntBytes;
    if (core.clauses().learntCount() <= learntLimit && !tooLarge) return;
    core.reduceLearnt(core.clauses().learntCount() / 2, counts.conflicts);
    if (!tooLarge) learntLimit += learntGrowth;
}

Value Search::oneStepBelow(Value value) const {
    if (core.kind(objective) != Kind::real) return value - stride;
    return cellOf(cellLow(value) - options.accuracy * static_cast<double>(stride));
}

bool Search::proven() const {
    if (objective < 0 || !hasGoal()) return false;
    if (provenBound >= best()) return true; // also where both are infinite
    return core.kind(objective) == Kind::real && cellLow(best()) - cellLow(provenBound) <= options.accuracy;
}

// Where the next descent looks: just below the best, further down while that goes well. In long searches a share of the
// work goes far down, where a refutation raises the bound: counted in conflicts, as descents differ 500-fold in length.
void Search::aim() {
    constexpr long raisesBoundAfter = 5000;
    if (objective < 0 || !hasGoal()) return;
    target = std::max(oneStepBelow(best()), provenBound);
    if (core.kind(objective) == Kind::real) {
        aimsLow = counts.restarts % 2 == 1;
        if (aimsLow) target = middleCell(provenBound, std::max(target, provenBound + 1));
        return;
    }
    if (branching.multiplies()) { // each solution would be the best by some seconds only
        aimsLow = counts.restarts % 2 == 0;
        if (aimsLow) target = provenBound + (best() - 1 - provenBound) / 2;
        return;
    }
    const double share = wideGap() ? 0.5 : 0.1;
    const double allowed = share * static_cast<double>(counts.conflicts - raisesBoundAfter);
    aimsLow = target > provenBound && static_cast<double>(lowConflicts) < allowed;
    if (aimsLow) target = provenBound + (best() - 1 - provenBound) / (wideGap() ? 4 : 2);
}

void Search::prepareFirstDecisions() {
    firstDecisions.clear();
    if (!inside.empty()) {
        firstDecisions.push_back(inside);
        firstDecisions.back().push_back(atMost(objective, target));
        return;
    }
    if (!within.empty()) firstDecisions.push_back(within);
    if (objective >= 0 && hasGoal()) firstDecisions.push_back({atMost(objective, target)});
    if (whileListing.exists()) firstDecisions.push_back({whileListing});
}

// ---- one descent

void Search::beginDescent() {
    prepareFirstDecisions();
    conflictsLeft = restartUnit * luby(counts.restarts++);
    learnsNothing = true;
    workAtDescent = core.work();
    branching.beginDescent();
}

Search::Descent Search::descend() {
    const Descent end = goDown();
    descending = end == Descent::paused;
    return end;
}

Search::Descent Search::goDown() {
    bool refutedAhead = false; // the core stands in a contradiction already
    for (;;) {
        if (!refutedAhead && workIsDone()) return Descent::paused;
        if (std::exchange(refutedAhead, false) || !core.propagate()) {
            ++counts.conflicts;
            --conflictsLeft;
            lowConflicts += aimsLow;
            learnsNothing = false;
            if (!resolveConflict()) return core.stopping() ? Descent::stopped : Descent::refuted;
            continue;
        }
        if (core.stopping()) return Descent::stopped;
        const std::size_t level = core.level();
        if (level < firstDecisions.size()) {
            const Literals& first = firstDecisions[level];
            if (std::any_of(first.begin(), first.end(), [this](Literal l) { return core.isFalse(l); }))
                return Descent::refuted;
            if (!core.assume(first)) return Descent::refuted;
            decisions.resize(core.level());
            secondSide.resize(core.level());
            continue;
        }
        if (options.learning) {
            if (conflictsLeft <= 0) return Descent::restart;
            if (local && local->proves() && core.work() - workAtDescent > longestDescent) { // it has to wait too long
                if (learnsNothing) longestDescent *= 2;
                return Descent::restart;
            }
            if (core.trailBytes() > longestTrail) {   // bounds that creep fill it: looking back over it takes long
                if (learnsNothing) longestTrail *= 2; // or the next descent would be the same
                return Descent::restart;
            }
        }
        const std::size_t first = firstDecisions.size();
        const std::optional<Literal> next = branching.choose(std::span(decisions).subspan(first, level - first));
        if (!next)
            refutedAhead = true;
        else if (next->exists())
            decide(*next);
        else if (core.resting())
            return Descent::solved;
    }
}

bool Search::resolveConflict() {
    if (!options.learning) return takeOtherSide();
    const int level = analysis.conflictLevel();
    if (level == 0 || (level == 1 && (!within.empty() || !inside.empty()))) return false;
    if (!analysis.run(counts.conflicts)) return false;
    returnTo(analysis.target);
    return core.learn(analysis.clause, analysis.levels, counts.conflicts);
}

// Without learning: the deepest decision whose other side has not been seen is turned round.
bool Search::takeOtherSide() {
    while (core.level() > static_cast<int>(firstDecisions.size())) {
        const Literal last = decisions[core.level() - 1];
        const bool both = secondSide[core.level() - 1];
        returnTo(core.level() - 1);
        if (both) continue;
        decide(~last);
        secondSide.back() = true;
        return true;
    }
    return false;
}

void Search::decide(Literal l) {
    ++counts.decisions;
    core.decide(l);
    decisions.resize(core.level());
    secondSide.resize(core.level());
    decisions.back() = l;
    secondSide.back() = false;
}

void Search::returnTo(int level) {
    core.backTo(level);
    branching.returnTo(level);
}

// ---- solutions

void Search::keepSolution() {
    ++counts.solutions;
    counts.lastGain = counts.conflicts;
    bestLow.resize(core.variableCount());
    bestHigh.resize(core.variableCount());
    for (Variable x = 0; x < core.variableCount(); ++x) {
        bestLow[x] = core.low(x);
        bestHigh[x] = core.high(x);
    }
    if (local && !listing) local->learn(bestLow);
}

bool Search::wideGap() const { return !hasGoal() || best() - 1 - provenBound > best() / 32; }

// After seconds of work the bound is still so far from the best that a proof would take hours. With orders as many as
// in shops of 20 x 20 that is clear sooner.
double Search::leastLocalShare() const {
    struct OutOfReach {
        long work;
        int gap; // a share of the best
        double localShare;
    };
    constexpr int manyOrders = 3000;
    constexpr OutOfReach large{30'000'000, 100, 0.97}, others{300'000'000, 25, 0.85};
    constexpr double half = 0.5, wide = 0.3, close = 0.1;
    if (local->proves()) return half;
    const auto& [work, gap, share] = core.orderCount() > manyOrders ? large : others;
    if (hasGoal() && core.work() > work && best() - 1 - provenBound > best() / gap) return share;
    return wideGap() ? wide : close;
}

// A turn of the local search. Whatever it finds, the whole model has to take.
void Search::askLocalSearch() {
    constexpr int mostRejected = 20;
    if (local->bound() > provenBound) {
        provenBound = local->bound();
        Literals bound = opposites(within);
        bound.push_back(atLeast(objective, provenBound));
        core.addClause(std::move(bound));
    }
    localBudget.beginTurn(core.work());
    const double leastShare = leastLocalShare();
    bool hasGained = false;
    while (!proven() && !core.stopped() && localBudget.left() > 0) {
        if (workIsDone()) return;
        const long granted = std::min(localBudget.left(), workEnd - workDone());
        long left = granted;
        Values schedule;
        const bool isBetter = local->improve(core, std::min(best(), core.high(objective) + 1), left, schedule);
        const long used = granted - left;
        counts.localWork += used;
        if (used == 0 && !isBetter) break; // it has nothing left to try
        if (local->wantsTree()) localBudget.spend(used);
        if (!isBetter) continue;
        ++counts.schedules;
        const Value most = std::min(best() - 1, core.high(objective));
        if (adopt(schedule, most)) {
            localBudget.gain(leastShare);
            hasGained = true;
            rejected = 0;
            if (!treeReady()) localBudget.extendTo(counts.localWork);
            continue;
        }
        if (core.stopping()) return; // it wasn't refused
        if (local->proves()) lookNear(schedule);
        if (!local->avoid([&](const Literals& bounds) { return exhaust(bounds); }) && ++rejected > mostRejected) {
            local.reset();
            return;
        }
    }
    if (!hasGained) localBudget.fade(leastShare);
}

// The model refused that schedule. Where it multiplies times, no cheap one may do for long, but the tree soon finds
// others like it: one that is better, and from there on each by a share of what the bound leaves.
void Search::lookNear(const Values& schedule) {
    constexpr long mostConflicts = 100, mostWork = 2'000'000;
    constexpr Value share = 4;
    if ((!treeReady() && !prepareTree()) || !branching.multiplies()) return;
    std::vector<Value> values = bestLow;
    for (Variable x = static_cast<Variable>(values.size()); x < core.variableCount(); ++x)
        values.push_back(core.low(x));
    for (const auto& [x, value] : schedule) values[x] = value;
    branching.keepTo(&values);
    const long end = std::exchange(workEnd, workDone() + mostWork);
    const auto most = [this] { return std::min(best() - 1, core.high(objective)); };
    for (target = most(); provenBound <= target; target = most() - (most() - provenBound) / share) {
        beginDescent();
        conflictsLeft = mostConflicts;
        if (descend() != Descent::solved) break;
        keepSolution();
        const Values better = core.improvedBySums(objective);
        returnTo(0);
        if (!better.empty()) adopt(better, most());
    }
    branching.keepTo(nullptr);
    returnTo(0);
    descending = false;
    workEnd = end;
}

Literals Search::boundsOf(const Values& solution, Value most) const {
    Literals all = within;
    for (auto [x, value] : solution) {
        all.push_back(atLeast(x, value));
        all.push_back(atMost(x, value));
    }
    all.push_back(atMost(objective, most));
    return all;
}

// As good as these values allow, if what they leave open can be so. Else any that is better.
bool Search::adopt(const Values& solution, Value most) {
    bool holds = false;
    if (core.assume(boundsOf(solution, most)) && core.propagate()) {
        const int level = core.level();
        core.decide(atMost(objective, core.low(objective)));
        holds = core.propagate() && complete();
        if (!holds && !core.stopping()) {
            returnTo(level);
            holds = !core.fixed(objective) && complete();
        }
    }
    if (holds) keepSolution();
    returnTo(0);
    return holds;
}

// Decides what is left open: it follows, or is free. False: not so.
bool Search::complete() {
    branching.beginDescent();
    while (!core.stopping()) {
        const Literal next = branching.complete();
        if (!next.exists()) break;
        core.decide(next);
        if (!core.propagate()) return false;
    }
    return core.resting() && !core.stopping();
}

// Looks for the best solution within these bounds, and tells which of them exclude a better one. None: that takes too
// long.
Literals Search::exhaust(const Literals& bounds) {
    inside = within;
    inside.insert(inside.end(), bounds.begin(), bounds.end());
    if (Literals refusal = refusalOf(inside); !refusal.empty() || (!treeReady() && !prepareTree())) {
        inside.clear();
        return refusal;
    }
    const long end = std::exchange(workEnd, workDone() + workInside);
    const bool isOver = findBestInside();
    returnTo(0);
    descending = false;
    workEnd = end;
    if (!isOver) workInside *= 2;
    Literals all = std::exchange(inside, {});
    all.push_back(atMost(objective, target));
    return isOver ? refusalOf(all) : Literals{};
}

// False: not soon. As many values may lie close together, it looks further down while that goes well.
bool Search::findBestInside() {
    const auto most = [this] { return std::min(best() - 1, -core.rootBound(highSide(objective))); };
    Value lowest = provenBound;
    target = most();
    for (Value step = 1; lowest <= most(); target = std::max(most() + 1 - step, lowest)) {
        returnTo(0);
        beginDescent();
        const Descent end = descend();
        if (end == Descent::solved) {
            keepSolution();
            const Values better = core.improvedBySums(objective);
            returnTo(0);
            if (!better.empty()) adopt(better, most());
            step *= 2;
        } else if (end != Descent::restart) {
            if (end != Descent::refuted || target == most()) return end == Descent::refuted;
            lowest = target + 1;
            step = 1;
        }
    }
    target = most(); // all below is refuted
    return true;
}

// Which of these bounds can't be true together, though they could without any one of them; none: perhaps they can.
Literals Search::refusalOf(const Literals& bounds) {
    Literals refusal = refute(bounds);
    for (std::size_t i = refusal.size(); i-- > 0 && !core.stopped();) {
        Literals others = refusal;
        others.erase(others.begin() + static_cast<std::ptrdiff_t>(i));
        if (Literals fewer = refute(others); !fewer.empty()) refusal = std::move(fewer);
        i = std::min(i, refusal.size());
    }
    return refusal;
}

Literals Search::refute(const Literals& bounds) {
    const auto wrong = std::find_if(bounds.begin(), bounds.end(), [this](Literal l) { return core.isFalse(l); });
    if (wrong != bounds.end()) return {*wrong};
    const bool isRefuted = core.assume(bounds) && !core.propagate();
    Literals causes = isRefuted ? analysis.causes() : Literals{};
    returnTo(0);
    return causes;
}

} // namespace interval
