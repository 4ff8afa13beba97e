/*
 * Writes the balance of a stock as linear rows over times. makeOrders has to run first, since
 * addRows adds nothing while there are no orders. For each supply and for the end of time, a Row
 * then sums the least that is taken, minus the most that can have come; with a total, a second row
 * sets that against what came before and what can be taken later. Present bounds that a row relies
 * on become its conditions, so it stays true wherever these hold.
 */
#include "interval/solver/statements/StockBalance.h"
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace interval {

namespace {
constexpr Literal always{lowSide(0), 0}; // the number 0 is at least 0
} // namespace

// A sum that is at most 0 as long as its conditions hold.
class StockBalance::Row {
public:
    explicit Row(const Core& core) : core(core) {}

    void add(double number) { constant += number; }

    // late - early isn't negative.
    void addDifference(double amount, Term late, Term early) {
        // Factors are whole grains. Rounding down, also for a negative amount, never makes the row
        // stricter, as the difference isn't negative: a third becomes 3333, minus a third -3334. A
        // product that misses a whole number only by floating-point error takes that number, or it
        // could lose a grain.
        const double scaled = amount * grains, nearest = std::round(scaled);
        const double rounding = 4 * std::numeric_limits<double>::epsilon() * std::fabs(scaled);
        const auto factor = static_cast<Value>(std::fabs(scaled - nearest) <= rounding ? nearest : std::floor(scaled));
        addTerm(factor, late);
        addTerm(-factor, early);
    }

    bool holds(Literal l) const { return core.isTrue(l); }
    void suppose(Literal l) {
        // What holds at the root holds everywhere and needs no condition.
        if (l.bound > core.rootBound(l.side)) conditions.push_back(l);
    }
    bool supposeIfTrue(Literal l) {
        if (holds(l)) suppose(l);
        return holds(l);
    }
    double least(const Quantity& q) {
        const Value value = core.low(q.term);
        suppose(atLeast(q.term, value));
        return q.lowAt(value);
    }
    double most(const Quantity& q) {
        const Value value = core.high(q.term);
        suppose(atMost(q.term, value));
        return q.highAt(value);
    }
    // Whether the first is surely no later.
    bool inOrder(Term first, Term second) {
        const Value latest = core.high(first);
        if (latest > core.low(second)) return false;
        // Both conditions meet at one time, so the row holds more widely than with the exact
        // bounds: with the first at most 5 and the second at least 8, they ask for 5 and 5.
        suppose(atMost(first, latest));
        suppose(atLeast(second, latest));
        return true;
    }

    void finish(std::vector<Inequality>& rows) {
        constexpr double rounding = 1e-6, largest = 1e12;
        // Written so that NaN is dropped too, like an infinite quantity.
        if (!(std::fabs(constant) < largest)) return;
        Inequality row{{}, offset, std::move(conditions)};
        // The allowance keeps a tiny error in the constant from costing a grain: -5 gives the
        // floor of 50000.01, so 50000.
        row.limit = static_cast<Value>(std::floor((rounding - constant) * grains)) - offset;
        std::copy_if(parts.begin(), parts.end(), std::back_inserter(row.parts),
                     [](const Summand& part) { return part.factor != 0; });
        // Without variables, a row is either true and says nothing, or it denies that its
        // conditions can hold together.
        if (row.parts.empty() && row.limit >= 0) return;
        if (row.parts.empty()) row.parts.push_back({1, 0}); // the number 0, which isn't below 0
        rows.push_back(std::move(row));
    }

private:
    static constexpr double grains = 1e4; // in one unit of the stock

    const Core& core;
    std::vector<Summand> parts;
    Literals conditions;
    double constant = 0;
    __int128 offset = 0; // in grains

    void addTerm(Value factor, Term t) {
        offset += __int128{factor} * t.offset;
        const Variable x = variableOf(t.side);
        if (x == 0) return;
        const auto known = std::find_if(parts.begin(), parts.end(), [x](const Summand& p) { return p.variable == x; });
        Summand& part = known == parts.end() ? parts.emplace_back(Summand{0, x}) : *known;
        part.factor += t.side & 1 ? -factor : factor;
    }
};

bool StockBalance::makeOrders(Core& core) {
    constexpr std::size_t most = 100;
    if (!orders.empty() || supplies.size() * uses.size() > most) return true;
    bool possible = true;
    const auto isBefore = [&](Term moment, Value lag, Term supply) {
        const Literal order = holds(core.newBoolean());
        // After a failure no more precedences are added, but each pair still gets its entry,
        // because orderOf finds them by position.
        possible =
            possible && core.addPrecedence(moment, lag, supply, order) && core.addPrecedence(supply, 0, moment, ~order);
        return order;
    };
    for (const Supply& supply : supplies)
        for (const auto& [task, amount, taking] : uses) {
            if (taking == Taking::evenly) {
                orders.push_back({isBefore(task.start, 0, supply.time), isBefore(task.finish, 0, supply.time)});
            } else {
                // The lag of 1 means strictly before: a task that takes at 7 comes after a supply
                // at 7.
                const Literal order = isBefore(taking == Taking::atStart ? task.start : task.finish, 1, supply.time);
                orders.push_back({order, order});
            }
        }
    return possible;
}

void StockBalance::addRows(const Core& core, std::vector<Inequality>& rows) const {
    if (orders.empty()) return;
    const int last = static_cast<int>(supplies.size()); // the end of time
    for (int supply = 0; supply <= last; ++supply) {
        Row taken(core); // before the supply: there was enough for it
        for (const StockUse& use : uses) addLeast(taken, supply, Part::before, use, taken.least(use.amount));
        if (supply == last && total)
            taken.add(-taken.most(*total));
        else
            addSupplied(taken, supply);
        taken.finish(rows);
        if (!total) continue;
        Row all(core); // no more than that, and what is taken later
        all.add(all.least(*total));
        // With the amount negated, the least is minus the most that can be taken after the supply.
        for (const StockUse& use : uses) addLeast(all, supply, Part::after, use, -all.most(use.amount));
        if (supply < last) addSupplied(all, supply);
        all.finish(rows);
    }
}

// Takes off what there is at most before that supply.
void StockBalance::addSupplied(Row& row, int before) const {
    row.add(-row.most(initial));
    for (int i = 0; i < static_cast<int>(supplies.size()); ++i) {
        const bool isLast = before == static_cast<int>(supplies.size());
        if (i == before || (!isLast && row.inOrder(supplies[before].time, supplies[i].time))) continue;
        const double quantity = row.most(supplies[i].quantity);
        // A negative quantity may yet come later, so it counts as 0 before another supply; at the
        // end of time it counts in full.
        row.add(isLast ? -quantity : -std::max(0.0, quantity));
    }
}

// Backward in time, what comes after the supply comes before it.
StockBalance::Order StockBalance::orderOf(const StockUse& use, int supply, Part part) const {
    if (supply == static_cast<int>(supplies.size())) return {always, always};
    // The position comes from the address, so the use must be an element of uses, not a copy.
    const Order& order = orders[supply * uses.size() + (&use - uses.data())];
    return part == Part::before ? order : Order{~order.endsBefore, ~order.startsBefore};
}

// The least that the amount comes to in that part of the task.
void StockBalance::addLeast(Row& row, int supply, Part part, const StockUse& use, double amount) const {
    const Task& task = use.task;
    const Literal used = task.used.exists() ? task.used : always;
    // A positive amount counts only if the task is surely used, a negative one unless it surely
    // isn't. Leaving out the negative one needs a condition.
    if (amount > 0 ? !row.supposeIfTrue(used) : row.supposeIfTrue(~used)) return;
    const auto [startsBefore, endsBefore] = orderOf(use, supply, part);
    if (use.taking != Taking::evenly) {
        if (amount > 0 ? row.supposeIfTrue(startsBefore) : !row.supposeIfTrue(~startsBefore)) row.add(amount);
        return;
    }
    if (row.supposeIfTrue(~startsBefore)) return;
    const Term supplied = supply == static_cast<int>(supplies.size()) ? Term{} : supplies[supply].time;
    // Negated times let the same differences serve both parts: for a task from 2 to 10 and a
    // supply at 6, before is 6 - 2 and after is -6 + 10.
    const auto [start, finish, time] = part == Part::before ? std::array{task.start, task.finish, supplied}
                                                            : std::array{-task.finish, -task.start, -supplied};
    if (amount > 0) {
        // Taking stops at the earlier of finish and time. While it is open which that is, either
        // difference could be too much, so nothing is added.
        if (row.supposeIfTrue(endsBefore))
            row.addDifference(amount, finish, start);
        else if (row.inOrder(time, finish) || row.supposeIfTrue(~endsBefore))
            row.addDifference(amount, time, start);
    } else if (!row.holds(endsBefore) && row.supposeIfTrue(startsBefore)) {
        // This bounds what is given even if the task ends sooner, so the end needs no condition.
        // The start does: a negative difference would turn giving into taking.
        row.addDifference(amount, time, start);
    } else {
        row.addDifference(amount, finish, start);
    }
}

} // namespace interval
