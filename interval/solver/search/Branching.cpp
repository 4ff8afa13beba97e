#include "interval/solver/search/Branching.h"
#include "interval/solver/core/reals.h"
#include <algorithm>

namespace interval {

Branching::Branching(Core& core, const std::vector<Variable>& asked, const std::vector<Value>& best,
                     const SearchOptions& options, const SearchCounts& counts)
    : activity(core),
      core(core),
      asked(asked),
      bestSolution(best),
      options(options),
      counts(counts),
      lookAhead(core, activity) {}

void Branching::beginTree() {
    activity.ignore(core.followingOrders());
    factors.read(core);
    findChoices();
}

// What is neither a time nor an order of two tasks: those would be decided one by one, and in a project they are many.
void Branching::findChoices() {
    constexpr int mostVariables = 1000;
    choices.clear();
    if (core.variableCount() > mostVariables) return;
    std::vector<char> isTime(core.variableCount());
    for (const Precedence& order : core.precedences())
        for (const Side side : {order.from, order.to}) isTime[variableOf(side)] = true;
    for (Variable x = 0; x < core.variableCount(); ++x)
        if (core.kind(x) != Kind::real && !isTime[x] && !core.orderOf(x)) choices.push_back(x);
}

void Branching::returnTo(int level) {
    core.backTo(level);
    activity.returnTo(level);
    if (firstOpen.size() > static_cast<std::size_t>(level) + 1) firstOpen.resize(level + 1);
}

// Short proofs are over before it pays.
bool Branching::looksAhead(std::size_t decided) const {
    constexpr long paysAfter = 200; // conflicts
    return options.learning && activity.byOrders() && core.resting() && counts.conflicts > paysAfter &&
           decided < LookAhead::deepest && !followsBest();
}

// In one of so many descents the orders are those of the best solution. Once none better has come for long, what is
// left is a proof, and that needs no solution.
bool Branching::followsBest() const {
    constexpr int oneOf = 4;
    constexpr long patience = 5000; // conflicts
    return guide ||
           (!bestSolution.empty() && counts.restarts % oneOf == 2 && counts.conflicts < 2 * counts.lastGain + patience);
}

std::optional<Literal> Branching::choose(std::span<const Literal> decisions) {
    constexpr int roundOneOf = 3, choicesOneOf = 8; // from the first descent on
    if (counts.restarts % roundOneOf == 1)
        if (const Literal l = factors.choose(core); l.exists()) return l;
    // Such points may break other rules again and again: so only in every second descent, but those of a real goal are
    // the best ones.
    if (counts.restarts % 2 == 0 || core.minimised() >= 0) {
        if (const Literal l = towardsSums(); l.exists()) return l;
        if (const Literal l = core.resting() ? noLiteral : openTruth(); l.exists()) return l;
    }
    if (looksAhead(decisions.size())) {
        const auto next = lookAhead.choose(decisions, counts.conflicts);
        if (!next || next->exists()) return next;
    }
    // Staying where the search last was leads to a proof, the side of the best solution to a better one.
    if (const Literal l = activity.topOrder(); l.exists()) {
        const Variable x = variableOf(l.side);
        if (isKnown(x) && followsBest()) return towardsBest(holds(x));
        const Literal last = core.lastStand(x);
        return last.exists() ? last : l;
    }
    if (counts.restarts % choicesOneOf == 1)
        if (const Literal l = openChoice(); l.exists()) return l;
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
Literal Branching::mendLowest() const {
    for (bool byOrders : {true, false})
        for (const auto& statement : core.statements()) {
            if (statement->decidesByOrders != byOrders) continue;
            if (const Literal l = statement->branch(core, best().empty() ? nullptr : &best()); l.exists()) return l;
        }
    return noLiteral;
}

// A time that is delayed again and again in one descent may go on so to the end of time, second by second. Then each
// delay is twice as long as the one before.
Literal Branching::hurry(Literal delay) {
    constexpr int patience = 100;
    if (core.kind(variableOf(delay.side)) != Kind::integer) return delay;
    const int often = ++delays[delay.side] - patience;
    if (often <= 0) return delay;
    const Value longest = -core.bound(opposite(delay.side)) - delay.bound;
    return {delay.side, delay.bound + std::min(longest, Value{1} << std::min(often, 60))};
}

Literal Branching::towardsBest(Literal l) const {
    const Variable x = variableOf(l.side);
    return isKnown(x) && best()[x] >= l.bound ? l : ~l;
}

// No statement objects to the point of all lowest values: if it is a solution, it takes one step.
bool Branching::tryLowest() {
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
    if (core.assume(lowest) && core.propagate() && core.resting()) return true;
    returnTo(level);
    lowestPause = 1 << std::min(++lowestFailures, 20);
    return false;
}

// Where bounds creep, it is because several things are possible: once one is chosen, they come to rest.
Literal Branching::openTruth() const {
    for (Variable x = 0; x < core.variableCount(); ++x)
        if (core.kind(x) == Kind::boolean && !core.fixed(x)) return towardsBest(holds(x));
    return noLiteral;
}

// Once it is known who does what, sums tell whether there are times for it (AllSums). A search that decides on times
// would find that out moment by moment.
Literal Branching::openChoice() const {
    constexpr Value mostValues = 64; // more aren't a choice
    for (const Variable x : choices)
        if (!core.fixed(x) && core.high(x) - core.low(x) < mostValues) return towardsBest(atLeast(x, core.low(x) + 1));
    return noLiteral;
}

// Where the search would creep to a point that satisfies all sums, the core may know one: then it goes there.
Literal Branching::towardsSums() {
    if (proposalsSeen != core.proposalCount()) {
        if (way.empty() && pointsLeft > 0) { // what follows from each step changes the proposal a little
            way = core.lastProposal();
            wayIsExact = core.lastProposalIsExact();
            proposalsSeen = core.proposalCount();
            pointsLeft -= way.size() > 1;
        }
    } else if (const auto point = core.takeSolutionOfSums(); !point.empty()) {
        way.clear();
        wayIsExact = true;
        for (const auto& [x, value] : point) way.insert(way.end(), {atMost(x, value), atLeast(x, value)});
    }
    while (!way.empty()) {
        const Literal next = nearestTo(way.back());
        way.pop_back();
        if (core.isFalse(next)) way.clear();
        const bool counts = wayIsExact || open(variableOf(next.side));
        if (counts && !core.isTrue(next) && !core.isFalse(next)) return next;
    }
    return noLiteral;
}

// Points are rounded: a real that was to be 5.48420836 may have come to 5.48420835.
Literal Branching::nearestTo(Literal l) const {
    if (!core.isFalse(l) || core.kind(variableOf(l.side)) != Kind::real) return l;
    const Literal farthest{l.side, -core.bound(opposite(l.side))};
    return cellHigh(l.bound) - cellLow(farthest.bound) <= options.accuracy ? farthest : l;
}

// The asked variables first, then all others; among the next few open ones that with the fewest values. Reals come
// last, the widest first: halving one down to a point would take all others slice by slice.
Literal Branching::nextOpen() {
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
    Variable narrowest = -1, widest = -1, widestFollowing = -1;
    const auto width = [this](Variable x) { return cellHigh(core.high(x)) - cellLow(core.low(x)); };
    int seen = 0;
    for (std::size_t i = start; i < order.size() && seen < fewest; ++i) {
        const Variable x = order[i];
        if (!open(x)) continue;
        if (core.kind(x) == Kind::real) {
            if (isResult(x)) continue;
            Variable& found = core.isFollowing(x) ? widestFollowing : widest;
            if (found < 0 || width(x) > width(found)) found = x;
            continue;
        }
        ++seen;
        if (narrowest < 0 || core.high(x) - core.low(x) < core.high(narrowest) - core.low(narrowest)) narrowest = x;
    }
    if (narrowest < 0) narrowest = widest >= 0 ? widest : widestFollowing;
    return narrowest < 0 ? noLiteral : split(narrowest);
}

Literal Branching::split(Variable x) const {
    constexpr Value few = 8;
    const Value low = core.low(x), high = core.high(x);
    if (core.kind(x) == Kind::real) {
        const Value middle = middleCell(low, high);
        const bool upper = isKnown(x) ? best()[x] > middle : upperHalfFirst(low, high);
        return upper ? atLeast(x, middle + 1) : atMost(x, middle);
    }
    if (isKnown(x) && best()[x] >= low && best()[x] <= high)
        return best()[x] < high ? atMost(x, best()[x]) : atLeast(x, high);
    return atMost(x, high - low < few ? low : low + (high - low) / 2);
}

Literal Branching::complete() {
    if (const Literal l = mendLowest(); l.exists()) return hurry(l);
    return tryLowest() ? noLiteral : nextOpen();
}

} // namespace interval
