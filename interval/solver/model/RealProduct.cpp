/*
 * Compares x * y with z at a given point and, where they differ, builds linear rows that true
 * products keep and the point breaks. The sign of missingAt picks which ends of x and y to pair;
 * endOf shortens these to binary fractions, and rowOf multiplies them out into whole factors.
 * Where the ranges are too wide for close rows, split cuts one in two. The core is only read: rows
 * and literals go back to the caller.
 */
#include "interval/solver/model/RealProduct.h"
#include "interval/solver/model/sums.h"
#include <cmath>
#include <limits>
#include <optional>

namespace interval {

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double close = 1e-6; // to a product: there

bool isNumber(const Place& place) { return variableOf(place.term.side) == 0; }

double valueAt(const Place& place, const RealProduct::Point& point) {
    if (isNumber(place)) return realBox(place, [](Side) { return Value{0}; }).low;
    const double value = point(variableOf(place.term.side));
    return (place.term.side & 1 ? -value : value) + static_cast<double>(place.term.offset);
}

boxarith::Reals boxOf(const Core& core, const Place& place) {
    return realBox(place, [&](Side side) { return core.bound(side); });
}

// A number on one side of x or y: numerator / 2^places.
struct End {
    Value numerator;
    int places;
    bool isLow;                    // nothing lies below it
    Literal condition = noLiteral; // for that; none: it holds anywhere

    double value() const { return std::ldexp(static_cast<double>(numerator), -places); }
};

// Short, as rows have whole factors. None: the number is too large for them.
std::optional<End> endBeside(double number, bool isLow, int bits) {
    constexpr int mostPlaces = 20;
    constexpr double smallest = 1e-6;
    // Negated, so that NaN is turned away along with infinity.
    if (!(std::fabs(number) < std::ldexp(1.0, 2 * bits))) return {};
    // Small numbers get more places, so that the numerator is about as long as bits says. With 10
    // bits, 0.3 gets 11 places and is 614.4 there: 614 / 2048 as a low end, 615 / 2048 as a high
    // one.
    const int places = std::clamp(bits - 1 - std::ilogb(std::fabs(number) + smallest), 0, mostPlaces);
    const double scaled = std::ldexp(number, places);
    return End{static_cast<Value>(isLow ? std::floor(scaled) : std::ceil(scaled)), places, isLow};
}

std::optional<End> endOf(const Core& core, const Place& place, bool isLow, int bits) {
    const boxarith::Reals box = boxOf(core, place);
    std::optional<End> end = endBeside(isLow ? box.low : box.high, isLow, bits);
    if (!end) return {};
    // Taken from the rounded end, not from the bound itself: it may ask for less than the core
    // knows now. If the root grants it already, the row needn't depend on it.
    const Literal condition = isLow ? atLeast(place, numbersIn(place, {end->value(), infinity}))
                                    : atMost(place, numbersIn(place, {-infinity, end->value()}));
    if (condition.bound > core.rootBound(condition.side)) end->condition = condition;
    return end;
}

// (x - a) * (y - b) is at least 0 where both are no less or both no more; else it is at most 0.
std::optional<RealRow> rowOf(const RealProduct& product, const End& a, const End& b, int bits) {
    // For low ends a = 2 and b = 3, (x - 2) * (y - 3) >= 0 becomes 3x + 2y - z - 6 <= 0; if one of
    // them is a high end, all signs flip. The power of two makes the factors whole.
    const Value sign = a.isLow == b.isLow ? -1 : 1, scale = sign * (Value{1} << (a.places + b.places));
    RealRow row{{}, RealSum::Relation::atMost, {}};
    const auto add = [&row](Value factor, const Place& place) {
        WholeSum part = sumOf(place.term);
        if (std::abs(factor) > largestFactor || !interval::scale(part, factor)) return false;
        interval::add(row.sum, std::move(part));
        return true;
    };
    if (!add(-sign * b.numerator * (Value{1} << a.places), product.x) ||
        !add(-sign * a.numerator * (Value{1} << b.places), product.y) ||
        !(isNumber(product.z) || add(scale, product.z)))
        return {};
    // Two numerators multiplied may exceed 64 bits, so the size is checked before the cast back.
    __int128 constant = __int128{sign * a.numerator} * b.numerator + row.sum.constant;
    if (isNumber(product.z)) {
        constexpr double farthest = 0x1p100;
        // A known z joins the constant. Rounding it down loosens the row, as its sum has to be at
        // most 0.
        const double z = static_cast<double>(scale) * valueAt(product.z, {});
        if (std::fabs(z) > farthest) return {};
        constant += static_cast<__int128>(std::floor(z)) - 1; // rounded: a little less
    }
    const __int128 largest = __int128{1} << 2 * bits;
    if (constant > largest || constant < -largest) return {};
    row.sum.constant = static_cast<Value>(constant);
    for (const Literal condition : {a.condition, b.condition})
        if (condition.exists()) row.conditions.push_back(condition);
    return row;
}

} // namespace

double RealProduct::missingAt(const Point& point) const {
    constexpr double digits = 1e-9;
    // Up to a product of 1000 the fixed allowance counts, then the relative one: 0.001 at a
    // million.
    const double product = valueAt(x, point) * valueAt(y, point), missing = product - valueAt(z, point);
    return std::fabs(missing) <= std::max(close, digits * std::fabs(product)) ? 0 : missing;
}

std::vector<RealRow> RealProduct::rowsAgainst(const Core& core, const Point& point, int bits) const {
    std::vector<RealRow> rows;
    const auto add = [&](const std::optional<End>& a, const std::optional<End>& b) {
        std::optional<RealRow> row = a && b ? rowOf(*this, *a, *b, bits) : std::nullopt;
        if (!row) return;
        double sum = static_cast<double>(row->sum.constant);
        for (const auto& [factor, variable] : row->sum.parts) sum += static_cast<double>(factor) * point(variable);
        // The row is scaled by both powers of two, so the allowance is, too: with 3 and 4 places,
        // 5e-7 becomes 6.4e-5.
        if (sum > std::ldexp(close / 2, a->places + b->places)) rows.push_back(std::move(*row));
    };
    const double missing = missingAt(point);
    if (missing > 0 && x == y) {
        // A square is at least 0 around any number, so this end needs no condition. At x = 3 the
        // row is 6x - z - 9 <= 0, which any z below 9 breaks.
        const std::optional<End> touching = endBeside(valueAt(x, point), true, bits);
        add(touching, touching);
    } else if (missing != 0) {
        // A z that is too small needs rows that hold it up: low with low, high with high. One that
        // is too large needs low with high; for a square the second such pair would repeat the
        // first.
        const bool isBelow = missing > 0;
        add(endOf(core, x, true, bits), endOf(core, y, isBelow, bits));
        if (x != y) add(endOf(core, x, false, bits), endOf(core, y, !isBelow, bits));
    }
    return rows;
}

Literal RealProduct::split(const Core& core, const Point& point) const {
    constexpr double least = 0.2; // share of a part: the point may lie next to a limit
    const auto width = [&](const Place& place) {
        if (core.fixed(place.term)) return 0.0; // perhaps at infinity
        const auto [low, high] = boxOf(core, place);
        return std::isfinite(high - low) ? (high - low) / (1 + std::fabs(low) + std::fabs(high)) : infinity;
    };
    const Place& wider = width(x) >= width(y) ? x : y;
    if (width(wider) < close) return noLiteral;
    const auto numberAt = [&](double value) { return numbersIn(wider, {value, infinity}).low; };
    const boxarith::Ints all = wholeBox(wider, [&](Side side) { return core.bound(side); });
    const double value = valueAt(wider, point);
    // The last number of the lower part. Halving before adding avoids an overflow between far
    // limits.
    Value last = wider.whole ? all.low / 2 + all.high / 2 : middleCell(all.low, all.high);
    if (const auto [low, high] = boxOf(core, wider); std::isfinite(high - low)) {
        const double margin = least * (high - low);
        // Cuts at the point, but leaves a fifth of the range on either side. For a whole number
        // from 0 to 10 and a point at 9.7 the cut is at 8, and the part with the point, at least
        // 9, is returned. The limit all.high - 1 keeps the upper part from being empty.
        last = std::clamp(numberAt(std::clamp(value, low + margin, high - margin)), all.low, all.high - 1);
    }
    return numberAt(value) <= last ? atMost(wider.term, last) : atLeast(wider.term, last + 1);
}

} // namespace interval
