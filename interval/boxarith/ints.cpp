/*
 * Interval arithmetic on 64-bit whole numbers. `apply` encloses the results of an operation, while
 * `narrow` shrinks x, y and z to what can still satisfy x op y = z and returns false when nothing
 * can. Power and remainder first cut z by what the operands allow, then cut operands by z, then
 * cut z once more if that paid off. Ends at plus or minus `largest_whole` stand for everything
 * beyond, so the helpers clamp results to them and treat them as open.
 */
#include <cmath>

#include "interval/boxarith/Box.h"
#include "interval/boxarith/relations.h"

namespace boxarith {

using namespace relations;

namespace {

using Wide = __int128;

// What lies beyond the largest whole number counts as that one.
Ints representable(Wide low, Wide high) {
    const auto limited = [](Wide x) {
        return static_cast<std::int64_t>(std::clamp<Wide>(x, -largest_whole, largest_whole));
    };
    return {limited(low), limited(high)};
}

// Division in C++ cuts toward zero, so one is taken off when there is a rest and the signs differ:
// -7 / 2 gives -3, then -4.
std::int64_t floor_quotient(std::int64_t a, std::int64_t b) {
    const std::int64_t q = a / b;
    return q - (a % b != 0 && (a < 0) != (b < 0));
}

std::int64_t ceil_quotient(std::int64_t a, std::int64_t b) { return -floor_quotient(-a, b); }

struct Whole {
    static constexpr std::int64_t least = 1;

    // Two 64-bit ends can overflow when added or multiplied, so the work is done in 128 bits and
    // clamped afterwards.
    static Ints sum(Ints x, Ints y) { return representable(Wide{x.low} + y.low, Wide{x.high} + y.high); }

    static Ints product(Ints x, Ints y) {
        const Wide a = Wide{x.low} * y.low, b = Wide{x.low} * y.high;
        const Wide c = Wide{x.high} * y.low, d = Wide{x.high} * y.high;
        return representable(std::min(std::min(a, b), std::min(c, d)), std::max(std::max(a, b), std::max(c, d)));
    }

    // Needs a divisor of one sign without 0; a negative one is turned positive together with z.
    // Rounding goes inward because only whole quotients count: z = 7..20 and y = 2..3 give 3..10,
    // from 7 / 3 rounded up and 20 / 2. An open end of z stays open.
    static Ints quotient(Ints z, Ints y) {
        if (y.high < 0) return quotient(negated(z), negated(y));
        return {z.low == -largest_whole ? z.low : ceil_quotient(z.low, z.low >= 0 ? y.high : y.low),
                z.high == largest_whole ? z.high : floor_quotient(z.high, z.high >= 0 ? y.low : y.high)};
    }
};

constexpr std::int64_t beyond = largest_whole + 1;

// base ^ exponent for a base and an exponent from 0 on; `beyond` when it is too large.
std::int64_t raised(std::int64_t base, std::int64_t exponent) {
    if (exponent == 0 || base == 1) return 1;
    if (base == 0) return 0;
    Wide result = 1;
    // Stops at the first result that is too large. Before each step the result is below `beyond`,
    // so the product fits 128 bits, and with a base of at least 2 even a huge exponent ends soon.
    for (; exponent > 0 && result < beyond; --exponent) result *= base;
    return static_cast<std::int64_t>(std::min<Wide>(result, beyond));
}

// The largest r with r ^ exponent <= value, for a value from 0 on and an exponent from 1 on. None for the largest
// value: it stands for all beyond.
std::int64_t root(std::int64_t value, std::int64_t exponent) {
    if (exponent == 1 || value <= 1 || value == largest_whole) return value;
    // 2 ^ 63 is already more than a 64-bit number holds, which leaves 1 as the root.
    if (exponent > 62) return 1;
    // Only a guess, as `pow` may land just beside a whole root; the two loops below settle it in
    // exact arithmetic.
    auto r = static_cast<std::int64_t>(std::pow(static_cast<double>(value), 1.0 / static_cast<double>(exponent)));
    while (r > 1 && raised(r, exponent) > value) --r;
    while (raised(r + 1, exponent) <= value) ++r;
    return r;
}

// The smallest r >= 0 with r ^ exponent >= value.
std::int64_t root_up(std::int64_t value, std::int64_t exponent) {
    // One more than the largest root that is still too small: 27 with exponent 3 gives root(26) +
    // 1 = 3, and 28 gives root(27) + 1 = 4.
    return value <= 0 ? 0 : root(value - 1, exponent) + 1;
}

Ints powers_of_positive(Ints x, Ints y) {
    // 0 ^ 0 counts as 1 and 0 to a higher exponent as 0. So x = 0..0 with y = 0..2 gives 0..1.
    const std::int64_t low = x.low == 0 ? (y.high == 0) : raised(x.low, y.low);
    const std::int64_t high = x.high == 0 ? (y.low == 0) : raised(x.high, y.high);
    return representable(low, high);
}

Ints powers_of_negative(Ints x, Ints y) {
    const Ints size = negated(x);
    const std::int64_t high = raised(size.high, y.high);
    // With several exponents the sign may go either way, so the largest size bounds both sides.
    if (!y.fixed()) return representable(-Wide{high}, high);
    const std::int64_t low = raised(size.low, y.low);
    // An odd exponent mirrors the sizes: -3..-2 to the power 3 has sizes 8..27 and gives -27..-8.
    return y.low % 2 == 0 ? representable(low, high) : representable(-Wide{high}, -Wide{low});
}

Ints powers(Ints x, Ints y) {
    Ints result = Ints::nothing();
    if (y.high >= 0) {
        // Bases from 0 on and bases below 0 are treated apart, since only the latter change sign
        // with the exponent.
        const Ints exponent{std::max<std::int64_t>(y.low, 0), y.high};
        if (x.high >= 0) result = powers_of_positive({std::max<std::int64_t>(x.low, 0), x.high}, exponent);
        if (x.low < 0) result = result.hull(powers_of_negative({x.low, std::min<std::int64_t>(x.high, -1)}, exponent));
    }
    if (y.low < 0) { // only 1 and -1 have whole powers there
        if (x.contains(1)) result = result.hull({1, 1});
        if (x.contains(-1)) {
            const std::int64_t single = y.low % 2 == 0 ? 1 : -1;
            result = result.hull(y.fixed() ? Ints{single, single} : Ints{-1, 1});
        }
    }
    return result;
}

bool narrow_base(Ints& x, std::int64_t exponent, Ints z) {
    // Each base gives 1 here, so z says nothing about x.
    if (exponent == 0) return true;
    if (exponent < 0) {
        if (!cut(x, {-1, 1})) return false;
        // 0 has no negative power and is cut off at the ends. For x = 0..0 both lines act and
        // leave 1..-1, which is empty.
        if (x.low == 0) x.low = 1;
        if (x.high == 0) x.high = -1;
        return !x.empty();
    }
    if (exponent % 2 == 0) {
        if (z.high < 0) return false;
        // x and -x have the same even power, so the roots bound the size of x and not x itself.
        return narrow_by_size(x, {root_up(z.low, exponent), root(z.high, exponent)});
    }
    // Odd roots keep the sign, and rounding goes inward: z = -20..30 with exponent 3 gives -2..3.
    const std::int64_t low = z.low >= 0 ? root_up(z.low, exponent) : -root(-z.low, exponent);
    const std::int64_t high = z.high >= 0 ? root(z.high, exponent) : -root_up(-z.high, exponent);
    return cut(x, {low, high});
}

// For bases above 1 the power grows with the exponent, so bounds of z bound it. At most some 60 steps.
bool narrow_exponent(Ints x, Ints& y, Ints z) {
    if (x.low < 2) return true;
    // A base from 2 on has no whole power at a negative exponent. For x = 2..3 and z = 5..20, the
    // loops then leave y = 2..4: 2 ^ 5 exceeds 20, and 3 ^ 1 falls short of 5.
    if (!cut(y, {0, largest_whole})) return false;
    if (z.high < largest_whole) {
        y.high = std::min<std::int64_t>(y.high, 62);
        while (!y.empty() && raised(x.low, y.high) > z.high) --y.high;
    }
    while (!y.empty() && raised(x.high, y.low) < z.low) ++y.low;
    return !y.empty();
}

bool narrow_power(Ints& x, Ints& y, Ints& z) {
    if (!cut(z, powers(x, y)) || !narrow_exponent(x, y, z)) return false;
    // The base is narrowed for a single exponent only; the last cut passes its new bounds on to z.
    return (!y.fixed() || narrow_base(x, y.low, z)) && cut(z, powers(x, y));
}

std::int64_t remainder(std::int64_t x, std::int64_t divisor) {
    const std::int64_t rest = x % divisor;
    // C++ gives the rest the sign of x, so -7 with divisor 3 leaves -1, which becomes 2.
    return rest < 0 ? rest + divisor : rest;
}

// The rest, from 0 up to the size of the divisor, that is left when a multiple of the divisor is taken away.
Ints remainders(Ints x, Ints y) {
    const Ints divisor = size_of(y);
    if (divisor.high == 0) return Ints::nothing();
    if (x.low >= 0 && x.high < divisor.low) return x;
    // Both ends lie in the same multiple, so the rests rise along with x: 7..8 with divisor 5
    // gives 2..3.
    if (divisor.fixed() && floor_quotient(x.low, divisor.low) == floor_quotient(x.high, divisor.low))
        return {remainder(x.low, divisor.low), remainder(x.high, divisor.low)};
    return {0, x.low >= 0 ? std::min(x.high, divisor.high - 1) : divisor.high - 1};
}

bool narrow_remainder(Ints& x, Ints& y, Ints& z) {
    // A rest is smaller than its divisor, hence the divisor's size is at least z.low + 1. This
    // also rules out 0 before the divisions below.
    if (!cut(z, remainders(x, y)) || !narrow_by_size(y, {z.low + 1, largest_whole})) return false;
    const Ints divisor = size_of(y);
    if (!divisor.fixed()) return true;
    // Move both ends of x inward to the next number with a rest in z.
    const std::int64_t first = remainder(x.low, divisor.low), last = remainder(x.high, divisor.low);
    // With divisor 5 and z = 2..3, x.low = 5 has rest 0 and moves to 7, while 9 has rest 4 and
    // moves on to 12 in the next multiple. x.high is moved down likewise, 14 to 13 and 11 to 8.
    if (first < z.low) x.low += z.low - first;
    if (first > z.high) x.low += divisor.low - first + z.low;
    if (last > z.high) x.high -= last - z.high;
    if (last < z.low) x.high -= last + divisor.low - z.high;
    return !x.empty() && cut(z, remainders(x, y));
}

} // namespace

Ints apply(Operation operation, Ints x, Ints y) {
    switch (operation) {
    case Operation::plus:
        return Whole::sum(x, y);
    case Operation::minus:
        return Whole::sum(x, negated(y));
    case Operation::times:
        return Whole::product(x, y);
    case Operation::power:
        return powers(x, y);
    case Operation::modulo:
        return remainders(x, y);
    case Operation::absolute:
        return size_of(x);
    case Operation::positive:
        return {std::max<std::int64_t>(x.low, 0), std::max<std::int64_t>(x.high, 0)};
    case Operation::minimum:
        return {std::min(x.low, y.low), std::min(x.high, y.high)};
    case Operation::maximum:
        return {std::max(x.low, y.low), std::max(x.high, y.high)};
    case Operation::floor:
    case Operation::ceil:
        return x;
    case Operation::divide: {
        // `narrow` works on this function's own copies of x and y, so the caller's operands keep
        // their bounds.
        Ints all{-largest_whole, largest_whole};
        return narrow(Operation::divide, x, y, all) ? all : Ints::nothing();
    }
    default:
        return Ints::nothing();
    }
}

bool narrow(Operation operation, Ints& x, Ints& y, Ints& z) {
    switch (operation) {
    case Operation::power:
        return narrow_power(x, y, z);
    case Operation::modulo:
        return narrow_remainder(x, y, z);
    case Operation::floor:
    case Operation::ceil:
        // Whole numbers are their own floor and ceiling, so x and z become the same interval.
        return cut(x, z) && cut(z, x);
    default:
        return narrow_plain<Whole>(operation, x, y, z);
    }
}

bool always_defined(Operation operation, Ints x, Ints y) {
    if (x.fixed() && y.fixed()) return !apply(operation, x, y).empty();
    switch (operation) {
    case Operation::divide:
        // Division has to come out whole, which only 1 and -1 guarantee for each x.
        return y.fixed() && std::abs(y.low) == 1;
    case Operation::power:
        return y.low >= 0;
    case Operation::modulo:
        return !y.contains(0);
    default:
        return true;
    }
}

} // namespace boxarith
