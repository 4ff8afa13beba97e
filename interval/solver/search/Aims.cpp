/*
 * Picks the objective for the next descent between the proven bound and the best value, and fits
 * the stride to how the last one went. next() decides whether the aim is a low one, and spend()
 * and end() rely on that, so they belong after it.
 */
#include "interval/solver/search/Aims.h"
#include "interval/solver/core/reals.h"
#include <algorithm>

namespace interval {

Value Aims::oneStrideBelow(Value best) const {
    if (!isReal) return best - stride;
    return cellOf(cellLow(best) - options.accuracy * static_cast<double>(stride));
}

Value Aims::next(Value bound, Value best, bool multiplies) {
    constexpr long raisesBoundAfter = 5000;
    const Value near = std::max(oneStrideBelow(best), bound);
    if (isReal) {
        isLow = counts.restarts % 2 == 1;
        return isLow ? middleCell(bound, std::max(near, bound + 1)) : near;
    }
    // With bound 0 and best 101 the gap is 100: a low aim is 50 if `multiplies`, otherwise 25, as
    // the gap is wide.
    const Value gap = best - 1 - bound;
    if (multiplies) {
        isLow = counts.restarts % 2 == 0;
        return isLow ? bound + gap / 2 : near;
    }
    const bool wide = isWide(bound, best);
    // Negative during the first 5000 conflicts, so no low aim is taken before that.
    const double allowed = (wide ? 0.5 : 0.1) * static_cast<double>(counts.conflicts - raisesBoundAfter);
    isLow = near > bound && static_cast<double>(lowConflicts) < allowed;
    return isLow ? bound + gap / (wide ? 4 : 2) : near;
}

// Reals are better by the accuracy only: there the stride must not begin anew each time.
void Aims::end(bool isReached) {
    constexpr long faster = 4, slower = 8, longest = 1L << 40;
    if (!isReal)
        stride = isReached ? 2 * stride : 1;
    else if (!isLow)
        stride = isReached ? std::min(faster * stride, longest) : std::max(stride / slower, 1L);
}

} // namespace interval
