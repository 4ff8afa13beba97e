/*
 * Judges, without changing the core, whether variables are narrowed enough: strictly for a single
 * one, more loosely for a whole run of reals.
 */
#include "interval/solver/search/exactness.h"
#include "interval/solver/core/reals.h"
#include <algorithm>
#include <cmath>

namespace interval {

bool isExact(const Core& core, Variable x, double accuracy) {
    const Value low = core.low(x), high = core.high(x);
    if (low == high) return true;
    if (core.kind(x) != Kind::real) return false;
    if (isInfinite(low) && isInfinite(high) && (low > 0) == (high > 0)) return true;
    if (isInfinite(low) || isInfinite(high)) return !core.mentioned(x);
    // Neighbouring values count as exact whatever their width, since nothing lies between them to
    // split at.
    return cellHigh(high) - cellLow(low) <= accuracy || low + 1 >= high;
}

bool resultsKnown(const Core& core, Variable firstResult, double accuracy) {
    constexpr double share = 0.01; // of the value
    for (Variable x = firstResult; x >= 0 && x < core.variableCount(); ++x) {
        if (core.kind(x) != Kind::real || core.fixed(x)) continue;
        const double low = cellLow(core.low(x)), high = cellHigh(core.high(x));
        const double width = high - low;
        // Bounds 199 and 201 pass: their width 2 is within 0.01 * 201 = 2.01.
        if (std::isinf(width) || width > std::max(accuracy, share * std::max(std::abs(low), std::abs(high))))
            return false;
    }
    return true;
}

} // namespace interval
