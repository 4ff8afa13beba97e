#include "interval/solver/core/Core.h"
#include "interval/solver/core/Inequality.h"
#include <algorithm>
#include <numeric>
#include <optional>

// x < y and y < x push each other one unit at a time: over 2^31 values that never ends. A side that moves again and
// again within one propagation is suspect, and the reasons of its last moves tell whether it runs in a circle.
namespace interval {

// Follows the pushes of precedences back. A way that returns to the side is a circle with a gain: impossible, whatever
// the bounds are.
bool Core::endlessCycle(Side side) {
    constexpr int longest = 2000;
    Literals conditions;
    int i = newest[side];
    for (int steps = 0; i >= 0 && isPush(trail[i].reason) && steps < longest; ++steps) {
        const Precedence& arc = arcs[trail[i].reason.note];
        if (arc.condition.exists()) conditions.push_back(arc.condition);
        if (arc.from == side) return !fail(conditions);
        const Value needed = trail[i].value - arc.lag;
        int from = newest[arc.from];
        while (from >= i || (from >= 0 && trail[from].old >= needed)) from = trail[from].previous;
        i = from;
    }
    return false;
}

namespace {

void put(Inequality& row, Value factor, Side side) {
    row.parts.push_back({side & 1 ? -factor : factor, variableOf(side)});
}

// a * first + b * second; nothing when the numbers grow too large to go on.
std::optional<Inequality> combine(const Inequality& first, Value a, const Inequality& second, Value b) {
    constexpr __int128 largest = __int128{1} << 40;
    Inequality sum;
    sum.limit = first.limit * a + second.limit * b;
    sum.conditions = first.conditions;
    sum.conditions.insert(sum.conditions.end(), second.conditions.begin(), second.conditions.end());
    std::vector<Variable> variables;
    for (const Inequality* row : {&first, &second})
        for (const Summand& part : row->parts) variables.push_back(part.variable);
    std::sort(variables.begin(), variables.end());
    variables.erase(std::unique(variables.begin(), variables.end()), variables.end());
    for (Variable x : variables) {
        const __int128 factor = __int128{first.factorOf(x)} * a + __int128{second.factorOf(x)} * b;
        if (factor > largest || factor < -largest) return {};
        if (factor != 0) sum.parts.push_back({static_cast<Value>(factor), x});
    }
    return sum;
}

} // namespace

// Adds up the sums that pushed the side and those that pushed them, so that what creeps cancels out. If the rest can't
// hold at the present bounds, that is the contradiction that creeping would reach at the end of the domains.
bool Core::endlessSums(Side side) {
    constexpr int longest = 50;

    const auto rowOf = [this](int position) -> std::optional<Inequality> {
        const Entry& entry = trail[position];
        Inequality row;
        const auto putOrder = [&row](Side from, Value lag, Side to) {
            put(row, 1, from);
            put(row, 1, opposite(to));
            row.limit = -lag;
        };
        if (isPush(entry.reason)) {
            const Precedence& arc = arcs[entry.reason.note];
            putOrder(arc.from, arc.lag, arc.to);
            if (arc.condition.exists()) row.conditions.push_back(arc.condition);
            return row;
        }
        if (entry.reason.cause != Cause::statement) return {};
        const Statement* statement = posted[entry.reason.source].get();
        if (const auto push = statement->pushOf(entry.reason.note, row.conditions)) {
            putOrder(push->from, push->lag, push->to);
            return row;
        }
        const auto* sum = dynamic_cast<const InequalityStatement*>(statement);
        return sum ? sum->inequalityOf(*this, entry.side, position, entry.reason.note) : std::nullopt;
    };
    // What pushes in a row: the side whose low counts.
    const auto pushing = [](const Summand& part) {
        return part.factor > 0 ? lowSide(part.variable) : highSide(part.variable);
    };

    int i = newest[side];
    std::optional<Inequality> row = i < 0 ? std::nullopt : rowOf(i);
    for (int steps = 0; row && steps < longest; ++steps) {
        __int128 least = 0;
        for (const Summand& part : row->parts) least += __int128{std::abs(part.factor)} * bounds[pushing(part)];
        if (least > row->limit) {
            Literals because = row->conditions;
            for (const Summand& part : row->parts) because.push_back({pushing(part), bounds[pushing(part)]});
            return !fail(because);
        }
        // The latest mover of those that creep, and the row that moved it.
        int latest = -1;
        Summand mover{};
        for (const Summand& part : row->parts) {
            const Side s = pushing(part);
            if (moves[s] < 2) continue;
            int entry = newest[s];
            while (entry >= i) entry = trail[entry].previous;
            if (entry > latest) {
                latest = entry;
                mover = part;
            }
        }
        if (latest < 0) return false;
        const std::optional<Inequality> earlier = rowOf(latest);
        if (!earlier) return false;
        const Value a = std::abs(mover.factor), b = std::abs(earlier->factorOf(mover.variable));
        const Value common = std::gcd(a, b);
        row = combine(*row, b / common, *earlier, a / common);
        i = latest;
    }
    return false;
}

} // namespace interval
