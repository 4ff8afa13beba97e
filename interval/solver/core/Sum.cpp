/*
 * Narrows the upper ends of a weighted sum's parts from the lows of the others, and explains each
 * step. `propagate` picks the number type for `narrow`, which gives `Core::set` the part's place
 * as the note; `explain` later reads that note to know which part to leave out. Conflicts and
 * explanations both end in `addBounds`, which weakens the bounds as far as the conclusion allows.
 */
#include "interval/solver/core/Sum.h"
#include <algorithm>

namespace interval {

Sum::Sum(std::vector<SidePart> parts, Value limit, Literal condition, bool wide)
    : parts(std::move(parts)), limit(limit), condition(condition), wide(wide) {
    // A run reads the lows and moves the opposite ends, so the spare amount stays the same, as
    // long as no two parts are opposite sides of one variable.
    restsAfterRun = true;
}

bool Sum::propagate(Core& core) { return wide ? narrow<Wide>(core) : narrow<Value>(core); }

template <class Number>
bool Sum::narrow(Core& core) {
    Number spare = limit;
    for (const SidePart& part : parts) spare -= Number{part.factor} * core.bound(part.side);
    const bool active = !condition.exists() || core.isTrue(condition);
    if (spare < 0) {
        if (!active) return core.set(~condition, *this, conditionFails);
        Literals because;
        // The lows exceed the limit by -spare; they may fall by one less and still be too much.
        addBounds(core, -1, core.position(), -Wide{spare} - 1, because);
        if (condition.exists()) because.push_back(condition);
        return core.fail(because);
    }
    if (!active) return true;
    for (int i = 0; i < static_cast<int>(parts.size()); ++i) {
        const auto [factor, side] = parts[i];
        const Value low = core.bound(side);
        const Number room = Number{-core.bound(opposite(side))} - low;
        // Where the room alone exceeds the spare amount, the product needn't be formed.
        if (room <= spare && (factor == 1 || room * factor <= spare)) continue;
        // For 3x + 2y <= 12 with lows 1 and 2, 12 - 3 - 4 = 5 is spare: x gets at most 1 + 5 / 3 =
        // 2, y at most 2 + 5 / 2 = 4.
        const Value highest = low + static_cast<Value>(factor == 1 ? spare : spare / factor);
        if (!core.set({opposite(side), -highest}, *this, i)) return false;
    }
    return true;
}

void Sum::explain(const Core& core, Literal needed, int before, int note, Literals& because) const {
    Wide excess = -Wide{limit} - 1; // how far the bounds may fall and still imply what is needed
    for (int i = 0; i < static_cast<int>(parts.size()); ++i)
        if (i != note) excess += Wide{parts[i].factor} * core.boundBefore(parts[i].side, before);
    if (note == conditionFails) {
        addBounds(core, -1, before, excess, because);
        return;
    }
    // Supposes the part one beyond what is needed. In that example, x <= 2 is needed, so x = 3
    // gives 9 + 4 - 13 = 0: y >= 2 can't be weakened.
    excess += Wide{parts[note].factor} * (1 - needed.bound);
    addBounds(core, note, before, excess, because);
    if (condition.exists()) because.push_back(condition);
}

std::optional<Inequality> Sum::inequalityOf(const Core&, Side, int, int note) const {
    constexpr std::size_t widest = 30;
    // A failed condition gives no inequality, nor does a sum of more than 30 parts.
    if (note == conditionFails || parts.size() > widest) return {};
    return inequality();
}

void Sum::addPlanes(const Core& core, std::vector<Plane>& planes) const {
    if (condition.exists() && !core.isTrue(condition)) return;
    planes.push_back({{}, static_cast<double>(limit)});
    // An odd side is the negated variable, so its factor changes sign.
    for (const auto& [factor, side] : parts)
        planes.back().add(variableOf(side), static_cast<double>(side & 1 ? -factor : factor));
}

Inequality Sum::inequality() const {
    Inequality row{{}, limit, {}};
    for (const auto& [factor, side] : parts) row.parts.push_back({side & 1 ? -factor : factor, variableOf(side)});
    if (condition.exists()) row.conditions.push_back(condition);
    return row;
}

void Sum::addBounds(const Core& core, int skipped, int before, Wide spare, Literals& because) const {
    for (int i = 0; i < static_cast<int>(parts.size()); ++i) {
        if (i == skipped) continue;
        const auto [factor, side] = parts[i];
        const Value bound = core.boundBefore(side, before);
        // For x + 2y <= 10 with bounds 6 and 4, 3 may be spent: x falls to 3, y stays, and 3 + 8
        // is still above 10. A part that reaches its root bound needs no literal, and what it
        // didn't use passes to the next.
        const Value fall = static_cast<Value>(std::clamp<Wide>(spare / factor, 0, bound - core.rootBound(side)));
        spare -= Wide{fall} * factor;
        if (bound - fall > core.rootBound(side)) because.push_back({side, bound - fall});
    }
}

} // namespace interval
