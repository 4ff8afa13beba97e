/*
 * Decides whether the rules of a model are of kinds that keep times at whole steps, and bounds how
 * many moments beside a step they may lie. The constructor marks goals and times, finds the
 * variables that are lengths between two times, then asks precedences and statements whether they
 * are known, and reads dates only if they all are. Later stages read the marks of earlier ones, so
 * this order matters. On the way isPushed and farthest gather what momentsBeside adds up, while
 * pairs of tasks that share a scarce stock go to `exceptions`.
 */
#include "interval/solver/smallplans/WholeSteps.h"
#include "interval/solver/core/Sum.h"
#include "interval/solver/smallplans/PriceBound.h"
#include "interval/solver/smallplans/SmallPlan.h"
#include "interval/solver/statements/Capacity.h"
#include "interval/solver/statements/EdgeFinding.h"
#include "interval/solver/statements/FullPool.h"
#include "interval/solver/statements/Largest.h"
#include "interval/solver/statements/NoOverlap.h"
#include "interval/solver/statements/Pools.h"
#include "interval/solver/statements/Stock.h"
#include <algorithm>
#include <cmath>
#include <limits>

namespace interval {

template <class Kind>
static const Kind* as(const Statement& statement) {
    return dynamic_cast<const Kind*>(&statement);
}

// Empty for a statement without tasks, which knows then turns down unless it accepts that kind for
// another reason.
static std::vector<Task> tasksOf(const Statement& statement) {
    if (const auto* machine = as<NoOverlap>(statement)) return machine->members().tasks;
    if (const auto* crew = as<Capacity>(statement)) return crew->members();
    std::vector<Task> tasks;
    if (const auto* pools = as<Pools>(statement))
        for (const PoolUse& use : pools->members()) tasks.push_back(use.task);
    if (const auto* stock = as<Stock>(statement))
        for (const StockUse& use : stock->users()) tasks.push_back(use.task);
    return tasks;
}

static bool takesEvenly(const StockUse& use) { return use.taking == Taking::evenly; }

// Not a number: it is open.
static double amountOf(const Core& core, const Quantity& quantity) {
    // Comparisons with NaN are false, so countsInSteps turns down a stock with an open amount
    // without a check of its own.
    const Value amount = core.low(quantity.term);
    return amount == core.high(quantity.term) ? quantity.lowAt(amount) : std::numeric_limits<double>::quiet_NaN();
}

// One rises when the other one falls.
static bool areTurned(Side a, Side b) { return ((a ^ b) & 1) != 0; }

WholeSteps::WholeSteps(const Core& core, const std::vector<SidePart>& objective, Value step, Value end)
    : core(core),
      step(step),
      end(end),
      isGoal(core.variableCount()),
      isOfTask(core.variableCount()),
      isTime(core.variableCount()),
      isPushed(core.variableCount()),
      lengths(core.variableCount()) {
    for (const SidePart& goal : objective) isGoal[variableOf(goal.side)] = true;
    findTimes();
    findLengths();
    // After one unknown rule the rest are no longer asked, so isPushed and farthest are complete
    // only while areAllKnown holds.
    for (const Precedence& order : core.precedences()) areAllKnown = areAllKnown && knows(order);
    for (const auto& statement : core.statements())
        areAllKnown = areAllKnown && (statement->isImplied || knows(*statement));
    if (areAllKnown) addDates();
}

std::optional<Value> WholeSteps::momentsBeside() const {
    // A chain of pushed times has one push fewer than it has times, and a date may add farthest: 3
    // pushed times and farthest 1 give 2 + 1 = 3. With none pushed and farthest 2 there is no
    // answer, as 2 > 0 + 1.
    const Value pushed = std::count(isPushed.begin(), isPushed.end(), true);
    return areAllKnown && farthest <= pushed + 1 ? std::optional(std::max<Value>(pushed - 1, 0) + farthest)
                                                 : std::nullopt;
}

// ---- times, and how long it is from one to another

// Those of tasks, and all that is compared with one.
void WholeSteps::findTimes() {
    for (const auto& statement : core.statements())
        for (const Task& task : tasksOf(*statement))
            for (const Term time : {task.start, task.finish}) isOfTask[variableOf(time.side)] = true;
    isOfTask[0] = false; // a date
    isTime = isOfTask;
    // A precedence may be read before either end is known to be a time, so passes repeat until no
    // mark spreads. Afterwards both ends of a precedence are times or neither is, and knows has to
    // look at one only.
    for (bool changed = true; std::exchange(changed, false);)
        for (const Precedence& order : core.precedences()) {
            const Variable first = variableOf(order.from), second = variableOf(order.to);
            if (isTime[first] != isTime[second]) isTime[first] = isTime[second] = changed = true;
        }
}

void WholeSteps::findLengths() {
    for (const auto& statement : core.statements()) {
        Variable length = 0;
        const auto* sum = as<Sum>(*statement);
        const Length found = sum ? lengthIn(*sum, length) : Length{};
        if (!found.exists()) continue;
        // The same pair of times may turn up twice, but one length for two different pairs would
        // couple these, so the rules then don't count as known.
        areAllKnown = areAllKnown && (!lengths[length].exists() || lengths[length] == found);
        lengths[length] = found;
    }
}

// start + length = finish
WholeSteps::Length WholeSteps::lengthIn(const Sum& sum, Variable& length) const {
    const std::vector<SidePart>& parts = sum.summands();
    const auto isOfTime = [this](const SidePart& part) { return part.factor == 1 && isTime[variableOf(part.side)]; };
    const auto own = std::find_if_not(parts.begin(), parts.end(), isOfTime);
    const bool hasTwoTimes = parts.size() == 3 && std::count_if(parts.begin(), parts.end(), isOfTime) == 2;
    // hasTwoTimes has to be tested first: with two times among three parts, `own` surely points to
    // the third.
    if (!hasTwoTimes || own->factor != 1 || sum.upperLimit() != 0 || sum.onlyIf().exists()) return {};
    length = variableOf(own->side);
    Length found;
    // In start + length - finish <= 0 the start goes the way of the length and the finish against
    // it, and so it stays with all signs turned. If both go the same way, start or finish remains
    // 0 and the result doesn't exist.
    for (const SidePart& part : parts)
        if (&part != &*own) (areTurned(part.side, own->side) ? found.finish : found.start) = variableOf(part.side);
    return found.start != 0 ? found : Length{};
}

// ---- rules

bool WholeSteps::knows(const Precedence& order) {
    const Variable first = variableOf(order.from), second = variableOf(order.to);
    if (order.lag < -end) return true; // nothing lies so far apart
    if (isTime[first]) { // the distance from a date rises in both directions: that does no harm if nothing else is said
        const bool isPlain = !areTurned(order.from, order.to) || isTiedToOne(first) || isTiedToOne(second);
        return isPlain && addDistance(order.lag, first, second);
    }
    if (!lengths[first].exists() && !lengths[second].exists()) return true;
    // From a high side the rule reads second <= first, otherwise first <= second, so `inner` is
    // the smaller length. If it also lies within `outer`, the rule follows from the order of the
    // times and adds nothing.
    const bool isOfHighs = order.from == highSide(first);
    const Length &inner = lengths[isOfHighs ? second : first], &outer = lengths[isOfHighs ? first : second];
    return order.lag == 0 && !areTurned(order.from, order.to) && isBefore(outer.start, inner.start) &&
           isBefore(inner.finish, outer.finish);
}

bool WholeSteps::knows(const Statement& statement) {
    if (const auto* sum = as<Sum>(statement)) return knowsSum(*sum);
    if (statement.isDefinition(core)) return true;
    if (const auto* stock = as<Stock>(statement); stock && !knowsStock(*stock)) return false;
    const std::vector<Task> tasks = tasksOf(statement);
    // A start is negated because distances run from a finish to a start. With steps of 60, a
    // finish of x + 61 is one moment beyond a step and passes, while a start of x + 1 gives -1,
    // which is 59 beyond the step below, and fails.
    const auto areKnown = [this](const Task& task) { return knowsTime(-task.start) && knowsTime(task.finish); };
    const bool isImplied = as<EdgeFinding>(statement) || as<FullPool>(statement) || as<PriceBound>(statement);
    return isImplied || as<Largest>(statement) || // tells its times by precedences
           (!tasks.empty() && std::all_of(tasks.begin(), tasks.end(), areKnown));
}

bool WholeSteps::knowsStock(const Stock& stock) {
    const auto arrives = [this](const Supply& supply) { return knowsTime(supply.time); };
    if (!std::all_of(stock.arrivals().begin(), stock.arrivals().end(), arrives)) return false;
    if (std::none_of(stock.users().begin(), stock.users().end(), takesEvenly)) return true;
    if (!countsInSteps(stock)) return false;
    // countsInSteps has made sure that these times are fixed, so the low bound is the date itself.
    for (const Supply& supply : stock.arrivals()) addExceptions(stock, core.low(supply.time));
    addExceptions(stock, valueLimit);
    return true;
}

// All amounts are so many of what a task takes evenly from one step to the next.
bool WholeSteps::countsInSteps(const Stock& stock) const {
    const std::vector<StockUse>& users = stock.users();
    // Someone does take evenly, as knowsStock returns earlier otherwise.
    const double each = amountOf(core, std::find_if(users.begin(), users.end(), takesEvenly)->amount);
    const auto isWhole = [&](double amount) {
        constexpr double rounding = 1e-9;
        // If 2 are taken per moment and a step is 30, a unit is 60: an amount of 180 is 3 units,
        // but 90 is 1.5 and not whole.
        const double units = amount / (each * static_cast<double>(step));
        return std::abs(units - std::round(units)) < rounding;
    };
    const auto isCounted = [&](const StockUse& use) {
        const double amount = amountOf(core, use.amount);
        const bool isSure = !use.task.used.exists() || core.isTrue(use.task.used);
        return isSure && amount > 0 && (takesEvenly(use) ? amount == each : isWhole(amount));
    };
    const auto isSupplied = [&](const Supply& supply) {
        return core.low(supply.time) == core.high(supply.time) &&
               isWhole(stock.mostBefore(core, core.low(supply.time)));
    };
    return std::all_of(users.begin(), users.end(), isCounted) && isWhole(stock.mostBefore(core, valueLimit)) &&
           std::all_of(stock.arrivals().begin(), stock.arrivals().end(), isSupplied);
}

// Any two tasks that may be at work at this date, or have taken longer than they must, if there isn't enough for all.
void WholeSteps::addExceptions(const Stock& stock, Value date) {
    double most = 0;
    std::vector<Literals> atWork; // by task that takes evenly
    for (const StockUse& use : stock.users()) {
        const Value longest = core.high(use.task.duration);
        // The most that could be asked for: two tasks that take 2 for up to 30 moments and one
        // that takes 20 at once come to 140. If 150 are there by this date, nobody has to wait and
        // there is no exception.
        most += amountOf(core, use.amount) * static_cast<double>(takesEvenly(use) ? longest : 1);
        if (!takesEvenly(use)) continue;
        atWork.push_back({atMost(use.task.start, date - 1)});
        // With a fixed duration, a task is at work if it starts before the date and finishes after
        // it. With an open one the early start is enough, as it may have taken longer than it
        // must.
        if (core.low(use.task.duration) == longest) atWork.back().push_back(atLeast(use.task.finish, date + 1));
    }
    if (most <= stock.mostBefore(core, date)) return;
    for (std::size_t i = 0; i < atWork.size(); ++i)
        for (std::size_t j = 0; j < i; ++j) {
            Literals both = atWork[i];
            both.insert(both.end(), atWork[j].begin(), atWork[j].end());
            // A pair with a bound that is already false can't come about.
            if (std::none_of(both.begin(), both.end(), [this](Literal l) { return core.isFalse(l); }))
                exceptions.push_back(std::move(both));
        }
}

bool WholeSteps::knowsTime(Term time) {
    const Variable x = variableOf(time.side);
    if (x != 0) return addDistance(time.offset, x, x);
    // A fixed date isn't turned down here but raises farthest, which momentsBeside weighs at the
    // end: date 125 with steps of 60 gives 5.
    farthest = std::max(farthest, behindStep(time.offset));
    return true;
}

// It defines something, or doesn't speak of times, or some time that nobody wants to be early makes it true.
bool WholeSteps::knowsSum(const Sum& sum) const {
    const std::vector<SidePart>& parts = sum.summands();
    const auto isDefined = [&](const SidePart& part) { return isDefinedBy(sum, part); };
    const auto isOther = [this](const SidePart& part) {
        return !isTime[variableOf(part.side)] && !lengths[variableOf(part.side)].exists();
    };
    // A high side enters the sum negated, so moving this time later lowers the sum until it holds.
    const auto isFree = [this](const SidePart& part) {
        return part.side == highSide(variableOf(part.side)) && canBeLater(variableOf(part.side));
    };
    Variable length = 0;
    return lengthIn(sum, length).exists() || std::any_of(parts.begin(), parts.end(), isDefined) ||
           std::all_of(parts.begin(), parts.end(), isOther) || std::any_of(parts.begin(), parts.end(), isFree);
}

// A goal, or what may have any value that the sum gives it.
bool WholeSteps::isDefinedBy(const Sum& sum, const SidePart& part) const {
    // Two sums can be the two directions of one equation; with a third, something else limits x,
    // too.
    constexpr int bothSides = 2;
    const Variable x = variableOf(part.side);
    if (isTime[x] || part.factor != 1 || sum.onlyIf().exists()) return false;
    const auto speaksOfIt = [x](const auto& statement) {
        const auto* other = statement->isImplied ? nullptr : as<Sum>(*statement);
        return other && std::any_of(other->summands().begin(), other->summands().end(),
                                    [x](const SidePart& own) { return variableOf(own.side) == x; });
    };
    if (std::count_if(core.statements().begin(), core.statements().end(), speaksOfIt) > bothSides) return false;
    // Takes x where it helps the sum most and the others at their worst. For a + b - c <= 0 with a
    // up to 3 and b up to 4, a c of up to 10 gives -10 + 7 = -3 and fits; up to 5 it gives 2 and
    // doesn't.
    auto highest = static_cast<double>(core.bound(part.side));
    for (const SidePart& other : sum.summands()) {
        const Value high = -core.rootBound(opposite(other.side));
        const Value most = isTime[variableOf(other.side)] ? std::min(high, end) : high;
        if (&other != &part) highest += static_cast<double>(other.factor) * static_cast<double>(most);
    }
    return isGoal[x] || highest <= static_cast<double>(sum.upperLimit());
}

// Several precedences with the same partner count as one. A time of a task fails in any case.
bool WholeSteps::isTiedToOne(Variable x) const {
    Variable one = 0;
    for (const Precedence& order : core.precedences()) {
        const Variable first = variableOf(order.from), second = variableOf(order.to);
        if (first != x && second != x) continue;
        const Variable other = first == x ? second : first;
        if (one != 0 && other != one) return false;
        one = other;
    }
    return !isOfTask[x];
}

// Only a direct precedence without a condition counts, not a chain, so false means that it isn't
// shown.
bool WholeSteps::isBefore(Variable first, Variable second) const {
    const auto saysSo = [&](const Precedence& order) {
        return order.from == lowSide(first) && order.to == lowSide(second) && order.lag >= 0 &&
               !order.condition.exists();
    };
    return first == second || std::any_of(core.precedences().begin(), core.precedences().end(), saysSo);
}

// As the end of a project whose length costs nothing, with all that has to follow.
bool WholeSteps::canBeLater(Variable time) const {
    // A time is held if it belongs to a task or a goal, has no room past `end`, is the result of a
    // Largest, or would raise a sum by moving later.
    const auto isHeld = [this](Variable x) {
        const auto holds = [&](const auto& statement) {
            const auto* largest = as<Largest>(*statement);
            const auto* sum = statement->isImplied ? nullptr : as<Sum>(*statement);
            const auto limits = [x](const SidePart& part) { return part.side == lowSide(x); };
            return (largest && variableOf(largest->result().side) == x) ||
                   (sum && std::any_of(sum->summands().begin(), sum->summands().end(), limits));
        };
        return isOfTask[x] || isGoal[x] || core.high(x) <= end ||
               std::any_of(core.statements().begin(), core.statements().end(), holds);
    };
    // Grows while it is walked, as a later time pushes those behind it and they must be free to
    // move, too. Variables already listed aren't added again, so cycles end. Precedences with a
    // condition are taken as if they held.
    std::vector<Variable> moved{time};
    for (std::size_t i = 0; i < moved.size(); ++i) {
        if (isHeld(moved[i])) return false;
        for (const Precedence& order : core.precedences()) {
            if (order.from != lowSide(moved[i])) continue;
            if (areTurned(order.from, order.to)) return false;
            const Variable next = variableOf(order.to);
            if (std::find(moved.begin(), moved.end(), next) == moved.end()) moved.push_back(next);
        }
    }
    return true;
}

// ---- distances and dates

Value WholeSteps::behindStep(Value time) const { return time - floorOf(time, step) * step; }

// False: it is no whole step, nor a moment more. With a moment less, something might cost less than at any step.
bool WholeSteps::addDistance(Value distance, Variable first, Variable second) {
    const Value moments = behindStep(distance);
    // Both ends are marked, since momentsBeside counts variables and not distances.
    if (moments == 1) isPushed[first] = isPushed[second] = true;
    return moments <= 1;
}

void WholeSteps::addDates() {
    const auto matters = [this](Variable x) { return isTime[x] || lengths[x].exists(); };
    for (Side side = 0; side < 2 * core.variableCount(); ++side) {
        // Bounds of high sides are negated: a latest date of 119 with steps of 60 is -119, one
        // moment beyond -120.
        const Value date = core.bound(side), moments = behindStep(date);
        // canBeLater walks through the precedences, so it is asked last, and only for a date that
        // would raise farthest.
        if (matters(variableOf(side)) && std::abs(date) <= end && moments > farthest && !canBeLater(variableOf(side)))
            farthest = moments;
    }
    // Permanent clauses name dates as well, and a time may come to rest at one of these.
    for (const Clauses::Place place : core.clauses().all())
        for (const Literal l : core.clauses()[place])
            if (core.clauses()[place].permanent && matters(variableOf(l.side)))
                farthest = std::max(farthest, behindStep(l.bound));
}

} // namespace interval
