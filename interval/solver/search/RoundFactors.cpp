/*
 * Steers multiplied variables towards values with large round divisors, one bound at a time,
 * narrowest open range first.
 */
#include "interval/solver/search/RoundFactors.h"
#include <algorithm>

namespace interval {

namespace {

// The multiple nearest to zero of the largest step that has one there.
Value roundestIn(Value low, Value high) {
    // Mirrored, so that rounding still goes towards zero: -100 to -50 becomes 50 to 100, which
    // gives 60 and so -60.
    if (high < 0) return -roundestIn(-high, -low);
    if (low <= 0) return 0;
    constexpr Value steps[] = {864'000, 432'000, 86'400, 43'200, 21'600, 7200, 3600, 720, 360, 120, 60, 12, 6, 2};
    for (const Value step : steps) {
        const Value first = (low + step - 1) / step * step;
        if (first <= high) return first;
    }
    // Only a single odd value gets here, as any two neighbours include a multiple of 2.
    return low;
}

} // namespace

void RoundFactors::read(const Core& core) {
    factors.clear();
    for (const auto& statement : core.statements()) statement->addFactors(factors);
    std::sort(factors.begin(), factors.end());
    factors.erase(std::unique(factors.begin(), factors.end()), factors.end());
}

Literal RoundFactors::choose(const Core& core) const {
    const auto width = [&](Variable x) { return core.high(x) - core.low(x); };
    Variable next = -1;
    for (const Variable x : factors)
        if (width(x) > 0 && (next < 0 || width(x) < width(next))) next = x;
    if (next < 0) return noLiteral;
    const Value round = roundestIn(core.low(next), core.high(next));
    // Fixing a value may take two calls: 50 to 100 is first raised to 60, then capped there.
    return round == core.low(next) ? atMost(next, round) : atLeast(next, round);
}

} // namespace interval
