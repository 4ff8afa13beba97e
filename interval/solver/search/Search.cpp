#include "interval/solver/search/Search.h"
#include "interval/solver/core/reals.h"
#include <algorithm>
#include <utility>

namespace interval {

Search::Search(Core& core, Variable objective, std::vector<Variable> asked, Literals within, SearchOptions options)
    : core(core),
      objective(objective),
      asked(std::move(asked)),
      within(std::move(within)),
      options(options),
      branching(core, this->asked, bestLow, this->options, counts),
      tree(core, branching, this->options, counts),
      aims(objective >= 0 && core.kind(objective) == Kind::real, this->options, counts) {}

Search::~Search() = default; // the core may be gone already

Search::Answer Search::next(long work) {
    core.resume();
    if (finished) return Answer::none;
    if (!another && !core.enter(this)) tree.drop();
    if (!another && !tree.isPaused()) branching.returnTo(0);
    core.minimise(objective >= 0 && core.kind(objective) == Kind::real ? objective : -1);
    workBefore = workDone();
    workEnd = work < unlimited - workBefore ? workBefore + work : unlimited;
    const Answer answer = another ? findAnother() : listing ? list() : optimise();
    if (answer == Answer::none) finished = true;
    if (answer == Answer::paused) return answer;
    tree.drop();
    branching.returnTo(0);
    return answer;
}

// ---- the two tasks

Search::Answer Search::optimise() {
    for (;;) {
        if (!tree.isPaused())
            if (const std::optional<Answer> end = prepareDescent()) return *end;
        const End end = descend();
        if (end == End::stopped) return Answer::stopped;
        if (end == End::paused) return Answer::paused;
        aims.end(end == End::solved);
        if (end == End::solved) {
            keepSolution();
            if (objective < 0 || isContent()) return bestOrNone();
            offered = core.improvedBySums(objective); // else the next ones may be better by a unit each
        } else if (end == End::refuted) {
            if (!hasGoal()) return Answer::none;
            provenBound = std::max(provenBound, target + 1);
        }
    }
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
        if (tree.isReady()) break;
        if (!tree.prepare()) return Answer::none;
    }
    tree.tidy();
    if (objective >= 0 && hasGoal()) target = aims.next(provenBound, best(), branching.multiplies());
    beginDescent();
    return {};
}

std::optional<Search::Answer> Search::settled() {
    if (core.stopping()) return Answer::stopped;
    return proven() ? std::optional(bestOrNone()) : std::nullopt;
}

void Search::startLocalSearch() {
    constexpr std::size_t mostGoals = 6; // who gives more bounds mostly has a schedule: the tree soon finds the rest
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

Search::Answer Search::list() {
    if (!tree.isPaused()) {
        if (!tree.isReady() && !tree.prepare()) return Answer::none;
        excludeLast();
    }
    for (;;) {
        if (!tree.isPaused()) {
            if (!atRoot()) return Answer::none;
            if (core.stopping()) return Answer::stopped;
            if (local && local->proves() && core.work() - workAtLast > options.patience) return beginAnother();
            tree.tidy();
            beginDescent();
        }
        const End end = descend();
        if (end == End::stopped) return Answer::stopped;
        if (end == End::paused) return Answer::paused;
        if (end == End::refuted) return Answer::none;
        if (end != End::solved) continue;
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
    branching.returnTo(0);
    constexpr int patience = 10; // where bounds creep, splitting helps more
    for (int round = 0; round == 0 || (round < patience && !core.resting() && !core.stopping()); ++round)
        if (!core.propagate()) return false;
    core.settleRoot();
    if (objective >= 0) provenBound = std::max(provenBound, core.low(objective));
    return true;
}

bool Search::proven() const {
    if (objective < 0 || !hasGoal()) return false;
    if (provenBound >= best()) return true; // also where both are infinite
    return core.kind(objective) == Kind::real && cellLow(best()) - cellLow(provenBound) <= options.accuracy;
}

std::vector<Literals> Search::firstDecisions() const {
    std::vector<Literals> first;
    if (!inside.empty()) {
        first.push_back(inside);
        first.back().push_back(atMost(objective, target));
        return first;
    }
    if (!within.empty()) first.push_back(within);
    if (objective >= 0 && hasGoal()) first.push_back({atMost(objective, target)});
    if (whileListing.exists()) first.push_back({whileListing});
    return first;
}

// ---- one descent

void Search::beginDescent() { tree.beginDescent(firstDecisions(), !within.empty() || !inside.empty()); }

TreeSearch::End Search::descend() {
    const long before = counts.conflicts;
    const End end = tree.descend(workEnd - counts.localWork, local && local->proves());
    aims.spend(counts.conflicts - before);
    return end;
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

bool Search::wideGap() const { return !hasGoal() || Aims::isWide(provenBound, best()); }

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
            if (!tree.isReady()) localBudget.extendTo(counts.localWork);
            continue;
        }
        if (core.stopping()) return; // it wasn't refused
        if (local->wantsLikeness()) lookNear(schedule);
        const auto exhaustNow = [this](const Literals& bounds, bool isBrief) { return exhaust(bounds, isBrief); };
        if (!local->avoid(exhaustNow) && ++rejected > mostRejected) {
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
    if ((!tree.isReady() && !tree.prepare()) || !branching.multiplies()) return;
    std::vector<Value> values = bestLow;
    for (Variable x = static_cast<Variable>(values.size()); x < core.variableCount(); ++x)
        values.push_back(core.low(x));
    for (const auto& [x, value] : schedule) values[x] = value;
    branching.keepTo(&values);
    const long end = std::exchange(workEnd, workDone() + mostWork);
    const auto most = [this] { return std::min(best() - 1, core.high(objective)); };
    for (target = most(); provenBound <= target; target = most() - (most() - provenBound) / share) {
        beginDescent();
        tree.endAfter(mostConflicts);
        if (descend() != End::solved) break;
        keepSolution();
        const Values better = core.improvedBySums(objective);
        branching.returnTo(0);
        if (!better.empty()) adopt(better, most());
    }
    branching.keepTo(nullptr);
    branching.returnTo(0);
    tree.drop();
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
            branching.returnTo(level);
            holds = !core.fixed(objective) && complete();
        }
    }
    if (holds) keepSolution();
    branching.returnTo(0);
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
Literals Search::exhaust(const Literals& bounds, bool isBrief) {
    constexpr long brief = 300'000;
    inside = within;
    inside.insert(inside.end(), bounds.begin(), bounds.end());
    if (Literals refusal = tree.refusalOf(inside); !refusal.empty() || (!tree.isReady() && !tree.prepare())) {
        inside.clear();
        return refusal;
    }
    const long end = std::exchange(workEnd, workDone() + (isBrief ? brief : workInside));
    const bool isOver = findBestInside();
    branching.returnTo(0);
    tree.drop();
    workEnd = end;
    if (!isOver && !isBrief) workInside *= 2;
    Literals all = std::exchange(inside, {});
    all.push_back(atMost(objective, target));
    return isOver ? tree.refusalOf(all) : Literals{};
}

// False: not soon. As many values may lie close together, it looks further down while that goes well.
bool Search::findBestInside() {
    const auto most = [this] { return std::min(best() - 1, -core.rootBound(highSide(objective))); };
    Value lowest = provenBound;
    target = most();
    for (Value step = 1; lowest <= most(); target = std::max(most() + 1 - step, lowest)) {
        branching.returnTo(0);
        beginDescent();
        const End end = descend();
        if (end == End::solved) {
            keepSolution();
            const Values better = core.improvedBySums(objective);
            branching.returnTo(0);
            if (!better.empty()) adopt(better, most());
            step *= 2;
        } else if (end != End::restart) {
            if (end != End::refuted || target == most()) return end == End::refuted;
            lowest = target + 1;
            step = 1;
        }
    }
    target = most(); // all below is refuted
    return true;
}

} // namespace interval
