#include "interval/solver/search/Search.h"
#include "interval/solver/core/reals.h"
#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace interval {

namespace {
constexpr long restartUnit = 100;
constexpr std::size_t learntGrowth = 500;

// 1 1 2 1 1 2 4 1 1 2 1 1 2 4 8 ...
long luby(long i) {
    for (long k = 1;; ++k) {
        const long end = (1L << k) - 1;
        if (i + 1 == end) return 1L << (k - 1);
        if (i + 1 < end) return luby(i - ((1L << (k - 1)) - 1));
    }
}
} // namespace

bool isExact(const Core& core, Variable x, double accuracy) {
    const Value low = core.low(x), high = core.high(x);
    if (low == high) return true;
    if (core.kind(x) != Kind::real) return false;
    if (isInfinite(low) && isInfinite(high) && (low > 0) == (high > 0)) return true;
    if (isInfinite(low) || isInfinite(high)) return !core.mentioned(x);
    return cellHigh(high) - cellLow(low) <= accuracy || low + 1 >= high;
}

bool resultsKnown(const Core& core, Variable firstResult, double accuracy) {
    constexpr double share = 0.01; // of the value
    for (Variable x = firstResult; x >= 0 && x < core.variableCount(); ++x) {
        if (core.kind(x) != Kind::real || core.fixed(x)) continue;
        const double low = cellLow(core.low(x)), high = cellHigh(core.high(x));
        if (!(high - low <= std::max(accuracy, share * std::max(std::abs(low), std::abs(high))))) return false;
    }
    return true;
}

Search::Search(Core& core, Variable objective, std::vector<Variable> asked, Literals within, SearchOptions options)
    : core(core),
      objective(objective),
      asked(std::move(asked)),
      within(std::move(within)),
      options(options),
      activity(core),
      analysis(core, activity),
      lookAhead(core, activity) {}

Search::~Search() = default; // the core may be gone already

Search::Answer Search::next(long work) {
    core.resume();
    if (finished) return Answer::none;
    if (!core.enter(this)) descending = false;
    if (!descending) returnTo(0);
    workBefore = workDone();
    workEnd = work < unlimited - workBefore ? workBefore + work : unlimited;
    const Answer answer = listing ? list() : optimise();
    if (answer == Answer::none) finished = true;
    if (answer == Answer::paused) return answer;
    descending = false;
    returnTo(0);
    return answer;
}

// ---- the two tasks

Search::Answer Search::optimise() {
    for (;;) {
        if (!descending) {
            if (!atRoot()) return bestOrNone();
            if (core.stopping()) return Answer::stopped;
            if (proven()) return bestOrNone();
            if (!started) {
                if (objective >= 0 && within.empty() && options.learning) local = makeLocalSearch(core, objective);
                if (core.stopping()) return Answer::stopped;
                started = true;
            }
            if (!offered.empty()) {
                adopt(std::exchange(offered, {}), hasSolution() ? bestLow[objective] - 1 : core.high(objective));
                if (core.stopping()) return Answer::stopped;
                if (proven()) return bestOrNone();
            }
            if (local) {
                askLocalSearch();
                if (core.stopping()) return Answer::stopped;
                if (proven() || isContent()) return bestOrNone();
                if (workIsDone()) return Answer::paused;
                if (local && !local->wantsTree()) continue;
            }
            if (!treeReady()) {
                if (!prepareTree()) return Answer::none;
                continue;
            }
            tidy();
            aim();
            beginDescent();
        }
        const Descent end = descend();
        if (end == Descent::stopped) return Answer::stopped;
        if (end == Descent::paused) return Answer::paused;
        if (end == Descent::solved) {
            keepSolution();
            stride *= 2;
            if (objective < 0 || isContent()) return bestOrNone();
            continue;
        }
        stride = 1;
        if (end == Descent::restart) continue;
        if (!hasGoal()) return Answer::none;
        provenBound = std::max(provenBound, target + 1);
    }
}

Search::Answer Search::bestOrNone() {
    if (!hasSolution() || (objective >= 0 && bestLow[objective] >= ceiling)) return Answer::none;
    listing = true;
    return Answer::solution;
}

// The statements make their order booleans. Those are no part of a solution: fixed times leave them fixed, or free.
bool Search::prepareTree() {
    if (modelSize == 0) modelSize = core.variableCount();
    for (; readyStatements < core.statements().size(); ++readyStatements) {
        if (core.stopped()) return true;
        if (!core.statements()[readyStatements]->prepareTree(core)) return false;
    }
    if (!core.tieOrders()) return false;
    activity.ignore(core.followingOrders());
    factors.read(core);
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

void Search::excludeLast() {
    Literals other;
    if (whileListing.exists())
        other.push_back(~whileListing);
    else
        other.push_back(~(whileListing = holds(core.newBoolean())));
    for (Variable x : asked) {
        Value low = bestLow[x] - 1, high = bestHigh[x] + 1;
        if (core.kind(x) == Kind::real) { // what lies closer than the accuracy is the same solution
            low = cellOf(cellLow(bestLow[x]) - options.accuracy);
            high = cellOf(cellHigh(bestHigh[x]) + options.accuracy);
        }
        other.push_back(atMost(x, low));
        other.push_back(atLeast(x, high));
    }
    core.addClause(std::move(other));
    if (objective >= 0) target = core.kind(objective) == Kind::real ? bestHigh[objective] : bestLow[objective];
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
    activity.compact();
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
        if (counts.restarts % 2) target = middleCell(provenBound, std::max(target, provenBound + 1));
        return;
    }
    const double share = wideGap() ? 0.5 : 0.1;
    const double allowed = share * static_cast<double>(counts.conflicts - raisesBoundAfter);
    aimsLow = target > provenBound && static_cast<double>(lowConflicts) < allowed;
    if (aimsLow) target = provenBound + (best() - 1 - provenBound) / (wideGap() ? 4 : 2);
}

void Search::prepareFirstDecisions() {
    firstDecisions.clear();
    if (!within.empty()) firstDecisions.push_back(within);
    if (objective >= 0 && hasGoal()) firstDecisions.push_back({atMost(objective, target)});
    if (whileListing.exists()) firstDecisions.push_back({whileListing});
}

// ---- one descent

void Search::beginDescent() {
    prepareFirstDecisions();
    conflictsLeft = restartUnit * luby(counts.restarts++);
    learnsNothing = true;
    delays.clear();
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
            if (!resolveConflict()) return Descent::refuted;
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
            if (core.trailBytes() > longestTrail) {   // bounds that creep fill it: looking back over it takes long
                if (learnsNothing) longestTrail *= 2; // or the next descent would be the same
                return Descent::restart;
            }
        }
        const std::optional<Literal> next = choose();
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
    if (level == 0 || (level == 1 && !within.empty())) return false;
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
    activity.returnTo(level);
    if (firstOpen.size() > static_cast<std::size_t>(level) + 1) firstOpen.resize(level + 1);
}

// ---- where to branch

// Short proofs are over before it pays.
bool Search::looksAhead() const {
    constexpr long paysAfter = 200; // conflicts
    return options.learning && activity.byOrders() && core.resting() && counts.conflicts > paysAfter &&
           core.level() < static_cast<int>(firstDecisions.size() + LookAhead::deepest) && !followsBest();
}

// In one of so many descents the orders are those of the best solution. Once none better has come for long, what is
// left is a proof, and that needs no solution.
bool Search::followsBest() const {
    constexpr int oneOf = 4;
    constexpr long patience = 5000; // conflicts
    return hasSolution() && counts.restarts % oneOf == 2 && counts.conflicts < 2 * lastGain + patience;
}

// Nothing: what was tried ahead can't be, and the core stands in that contradiction.
std::optional<Literal> Search::choose() {
    constexpr int roundOneOf = 3; // from the first descent on
    if (counts.restarts % roundOneOf == 1)
        if (const Literal l = factors.choose(core); l.exists()) return l;
    if (counts.restarts % 2 == 0) { // in every second descent: such points may break other rules again and again
        if (const Literal l = towardsSums(); l.exists()) return l;
        if (const Literal l = core.resting() ? noLiteral : openTruth(); l.exists()) return l;
    }
    if (looksAhead()) {
        const std::size_t first = firstDecisions.size();
        const auto next = lookAhead.choose({decisions.data() + first, core.level() - first}, counts.conflicts);
        if (!next || next->exists()) return next;
    }
    // Staying where the search last was leads to a proof, the side of the best solution to a better one.
    if (const Literal l = activity.topOrder(); l.exists()) {
        const Variable x = variableOf(l.side);
        const bool known = x < static_cast<Variable>(bestLow.size());
        if (known && followsBest()) return towardsBest(holds(x));
        const Literal last = core.lastStand(x);
        return last.exists() ? last : l;
    }
    if (const Literal l = activity.top(); l.exists()) return towardsBest(l);
    if (const Literal l = mendLowest(); l.exists()) return hurry(l);
    if (lowestPause > 0)
        --lowestPause;
    else if (tryLowest())
        return noLiteral;
    return nextOpen();
}

// Where the point of all lowest values breaks a statement, that says what to do. Those with orders come first: an order
// that leads nowhere is refuted once and for all, while a delay that does may be followed by the next, a second later.
Literal Search::mendLowest() const {
    for (bool byOrders : {true, false})
        for (const auto& statement : core.statements()) {
            if (statement->decidesByOrders != byOrders) continue;
            if (const Literal l = statement->branch(core, hasSolution() ? &bestLow : nullptr); l.exists()) return l;
        }
    return noLiteral;
}

// A time that is delayed again and again in one descent may go on so to the end of time, second by second. Then each
// delay is twice as long as the one before.
Literal Search::hurry(Literal delay) {
    constexpr int patience = 100;
    if (core.kind(variableOf(delay.side)) != Kind::integer) return delay;
    const int often = ++delays[delay.side] - patience;
    if (often <= 0) return delay;
    const Value longest = -core.bound(opposite(delay.side)) - delay.bound;
    return {delay.side, delay.bound + std::min(longest, Value{1} << std::min(often, 60))};
}

Literal Search::towardsBest(Literal l) const {
    const Variable x = variableOf(l.side);
    return hasSolution() && x < static_cast<Variable>(bestLow.size()) && bestLow[x] >= l.bound ? l : ~l;
}

// No statement objects to the point of all lowest values: if it is a solution, it takes one step.
bool Search::tryLowest() {
    Literals lowest;
    for (Variable x = 0; x < branchable(); ++x) {
        if (core.fixed(x) || (core.kind(x) == Kind::real && (isResult(x) || !open(x)))) continue;
        Value lowestValue = core.low(x);
        if (core.kind(x) == Kind::real && isInfinite(lowestValue)) { // then the one next to zero
            lowestValue = std::min<Value>(core.high(x), 0);
            lowest.push_back(atLeast(x, lowestValue));
        }
        lowest.push_back(atMost(x, lowestValue));
    }
    if (lowest.empty()) return true;
    const int level = core.level();
    if (core.assume(lowest) && core.propagate() && core.resting()) {
        decisions.resize(core.level());
        secondSide.resize(core.level(), true);
        return true;
    }
    returnTo(level);
    lowestPause = 1 << std::min(++lowestFailures, 20);
    return false;
}

// Where bounds creep, it is because several things are possible: once one is chosen, they come to rest.
Literal Search::openTruth() const {
    for (Variable x = 0; x < core.variableCount(); ++x)
        if (core.kind(x) == Kind::boolean && !core.fixed(x)) return towardsBest(holds(x));
    return noLiteral;
}

// Where the search would creep to a point that satisfies all sums, the core may know one: then it goes there.
Literal Search::towardsSums() {
    if (const auto point = core.takeSolutionOfSums(); !point.empty()) {
        way.clear();
        for (const auto& [x, value] : point) way.insert(way.end(), {atMost(x, value), atLeast(x, value)});
    }
    while (!way.empty()) {
        const Literal next = way.back();
        way.pop_back();
        if (core.isFalse(next)) way.clear();
        if (!core.isTrue(next) && !core.isFalse(next)) return next;
    }
    return noLiteral;
}

// The asked variables first, then all others; among the next few open ones that with the fewest values. Reals come
// last, the widest first: halving one down to a point would take all others slice by slice.
Literal Search::nextOpen() {
    constexpr int fewest = 32;
    if (static_cast<int>(order.size()) != branchable()) {
        order = asked;
        std::vector<char> listed(core.variableCount());
        for (Variable x : asked) listed[x] = true;
        for (Variable x = 0; x < branchable(); ++x)
            if (!listed[x]) order.push_back(x);
        firstOpen.clear();
    }
    const std::size_t level = core.level();
    if (firstOpen.size() <= level) firstOpen.resize(level + 1, firstOpen.empty() ? 0 : firstOpen.back());
    int& start = firstOpen[level];
    while (start < static_cast<int>(order.size()) && !open(order[start])) ++start;
    Variable best = -1, widest = -1;
    const auto width = [this](Variable x) { return cellHigh(core.high(x)) - cellLow(core.low(x)); };
    int seen = 0;
    for (std::size_t i = start; i < order.size() && seen < fewest; ++i) {
        const Variable x = order[i];
        if (!open(x)) continue;
        if (core.kind(x) == Kind::real) {
            if (isResult(x)) continue;
            if (widest < 0 || width(x) > width(widest)) widest = x;
            continue;
        }
        ++seen;
        if (best < 0 || core.high(x) - core.low(x) < core.high(best) - core.low(best)) best = x;
    }
    if (best < 0) best = widest;
    return best < 0 ? noLiteral : split(best);
}

Literal Search::split(Variable x) const {
    constexpr Value few = 8;
    const Value low = core.low(x), high = core.high(x);
    const bool known = hasSolution() && x < static_cast<Variable>(bestLow.size());
    if (core.kind(x) == Kind::real) {
        const Value middle = middleCell(low, high);
        const bool upper = known ? bestLow[x] > middle : upperHalfFirst(low, high);
        return upper ? atLeast(x, middle + 1) : atMost(x, middle);
    }
    if (known && bestLow[x] >= low && bestLow[x] <= high)
        return bestLow[x] < high ? atMost(x, bestLow[x]) : atLeast(x, high);
    return atMost(x, high - low < few ? low : low + (high - low) / 2);
}

// ---- solutions

void Search::keepSolution() {
    ++counts.solutions;
    lastGain = counts.conflicts;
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
    constexpr double wide = 0.3, close = 0.1;
    const auto& [work, gap, share] = core.orderCount() > manyOrders ? large : others;
    if (hasGoal() && core.work() > work && best() - 1 - provenBound > best() / gap) return share;
    return wideGap() ? wide : close;
}

// The local search comes first, as long again as its last gain took. Then it may use a share of the work: large after
// it found something, falling while it doesn't. Least where bound and best are close: there the tree search is about to
// prove.
void Search::askLocalSearch() {
    constexpr int mostRejected = 20;
    constexpr double most = 0.5, falls = 0.8;
    provenBound = std::max(provenBound, local->bound());
    core.addClause({atLeast(objective, provenBound)});
    localBudget += static_cast<long>(static_cast<double>(core.work() - treeWork) * localShare / (1 - localShare));
    treeWork = core.work();
    const double least = leastLocalShare();
    double share = std::max(least, localShare * falls);
    while (!proven() && !core.stopped() && localBudget > 0) {
        if (workIsDone()) return;
        const long granted = std::min(localBudget, workEnd - workDone());
        long left = granted;
        Values schedule;
        const bool better = local->improve(core, std::min(best(), core.high(objective) + 1), left, schedule);
        counts.localWork += granted - left;
        if (left == granted && !better) break;
        if (local->wantsTree()) localBudget -= granted - left;
        if (!better) continue;
        ++counts.schedules;
        if (adopt(schedule, std::min(best() - 1, core.high(objective)))) {
            localShare = share = std::max(least, most);
            if (!treeReady()) localBudget = std::max(localBudget, counts.localWork);
            rejected = 0;
        } else if (++rejected > mostRejected) {
            local.reset();
            return;
        }
    }
    localShare = share;
}

bool Search::adopt(const Values& solution, Value most) {
    Literals all = within;
    for (auto [x, value] : solution) {
        all.push_back(atLeast(x, value));
        all.push_back(atMost(x, value));
    }
    all.push_back(atMost(objective, most));
    bool holds = core.assume(all) && core.propagate();
    while (holds && !core.stopping()) { // what the solution leaves open follows, or is free
        Literal next = mendLowest();
        if (!next.exists() && tryLowest()) break;
        if (!next.exists()) next = nextOpen();
        if (!next.exists()) break;
        core.decide(next);
        holds = core.propagate();
    }
    holds = holds && core.resting() && !core.stopping();
    if (holds) keepSolution();
    returnTo(0);
    return holds;
}

} // namespace interval
