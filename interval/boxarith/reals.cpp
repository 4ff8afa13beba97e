/*
 * Interval arithmetic on doubles whose bounds are rounded outward, so that no solution is lost.
 * `narrow` sends functions with an inverse to `narrow_monotone`, handles powers, remainders,
 * rounding and waves with their own helpers, and leaves the rest to `narrow_plain` with the `Real`
 * primitives. The helpers cut z by what the operands can give before they use z to cut an operand;
 * false means that nothing fits. `apply` is `narrow` with an unbounded z. The error tests hold
 * only while the processor rounds to nearest, which a living `NearestRounding` provides.
 */
#include <array>
#include <bit>
#include <cfenv>
#include <cmath>
#include <limits>
#include <numbers>

#include "interval/boxarith/Box.h"
#include "interval/boxarith/relations.h"

// Outward rounding without touching the processor's mode: every result is computed to nearest, then the exact error
// of that computation tells whether the bound has to move by one step. Exact results therefore stay exact.

namespace boxarith {

using namespace relations;

namespace {

constexpr double infinite = std::numeric_limits<double>::infinity();
constexpr double largest = std::numeric_limits<double>::max();
// Below this the error of a product is itself too small for a double.
constexpr double tiny = 1e-290;

double above(double x) {
    if (x == infinite) return x;
    // Zero needs its own case, because -0.0 has a bit pattern from which the step below would not
    // lead to the smallest positive number.
    if (x == 0) return std::numeric_limits<double>::denorm_min();
    const auto bits = std::bit_cast<std::int64_t>(x);
    // Read as integers, neighbouring doubles of one sign differ by 1 and grow with their size. Up
    // therefore means +1 for positive and -1 for negative numbers.
    return std::bit_cast<double>(bits + (x > 0 ? 1 : -1));
}

double below(double x) { return -above(-x); }

double sum_low(double a, double b) {
    const double sum = a + b;
    // A finite sum that overflows is still at least `largest`, so infinity would be too high for a
    // lower bound.
    if (!std::isfinite(sum)) return sum == infinite && std::isfinite(a) && std::isfinite(b) ? largest : sum;
    const double part = sum - a;
    // The left side is the exact rounding error, true sum less computed sum. With a = 1 and b =
    // -1e-20 the sum is 1 and the error -1e-20, so the bound steps below 1; with b = 1e-20 it
    // stays.
    return (a - (sum - part)) + (b - part) < 0 ? below(sum) : sum;
}

double product_low(double a, double b) {
    // 0 times infinity would be NaN; as a bound of an interval it counts as 0.
    if (a == 0 || b == 0) return 0;
    const double product = a * b;
    if (!std::isfinite(product)) return product == infinite && std::isfinite(a) && std::isfinite(b) ? largest : product;
    if (std::abs(product) < tiny) return below(product);
    // `fma` rounds only once and so yields the exact error of the product. Negative means that the
    // product was rounded up.
    return std::fma(a, b, -product) < 0 ? below(product) : product;
}

double quotient_low(double a, double b) {
    if (a == 0) return 0;
    const double quotient = a / b;
    // Infinity over infinity may be anything, so the bound opens fully.
    if (std::isnan(quotient)) return -infinite;
    if (!std::isfinite(quotient)) return quotient == infinite && std::isfinite(a) ? largest : quotient;
    if (std::abs(quotient) < tiny || std::abs(a) < tiny || !std::isfinite(b)) return below(quotient);
    // What is left of a after quotient * b. The true quotient is lower when this and b have
    // opposite signs: for 1 / 10 the nearest double is slightly above a tenth, the error is
    // negative, b positive, and the bound steps down.
    const double error = std::fma(-quotient, b, a);
    return error != 0 && (error < 0) != (b < 0) ? below(quotient) : quotient;
}

// An upper bound is the negated lower bound of the negated result, so the care taken above serves
// both directions. For products and quotients, negating one operand is enough.
double sum_high(double a, double b) { return -sum_low(-a, -b); }
double product_high(double a, double b) { return -product_low(-a, b); }
double quotient_high(double a, double b) { return -quotient_low(-a, b); }

struct Real {
    static constexpr double least = std::numeric_limits<double>::denorm_min();

    static Reals sum(Reals x, Reals y) { return {sum_low(x.low, y.low), sum_high(x.high, y.high)}; }

    static Reals product(Reals x, Reals y) {
        const auto ends = [&](auto f) {
            return std::array{f(x.low, y.low), f(x.low, y.high), f(x.high, y.low), f(x.high, y.high)};
        };
        if (x.fixed() && y.fixed()) return {product_low(x.low, y.low), product_high(x.low, y.low)};
        // The extremes of a product stand in the corners, but which corner depends on the signs.
        // Each corner is rounded down for the low end and up for the high end.
        const auto low = ends(product_low), high = ends(product_high);
        return {*std::min_element(low.begin(), low.end()), *std::max_element(high.begin(), high.end())};
    }

    // Needs a divisor of one sign, like `Whole::quotient`, but rounds outward instead of inward.
    static Reals quotient(Reals z, Reals y) {
        if (y.high < 0) return quotient(negated(z), negated(y));
        return {quotient_low(z.low, z.low >= 0 ? y.high : y.low), quotient_high(z.high, z.high >= 0 ? y.low : y.high)};
    }
};

// The library's functions are wrong by less than a step or two in the last place; four are on the safe side.
constexpr int doubt = 4;

double lowered(double x) {
    for (int i = 0; i < doubt; ++i) x = below(x);
    return x;
}

// Moves a bound up by `doubt` steps; it has nothing to do with the power function of the same name
// in ints.cpp.
double raised(double x) { return -lowered(-x); }

Reals around(double value) { return {lowered(value), raised(value)}; }

using Function = double (*)(double);

// A function that only rises or only falls, on the interval where it is taken, with its inverse.
struct Monotone {
    Function value;
    Function inverse;
    Reals domain;
    Reals range;
    bool falls = false;
};

double square(double x) { return x * x; }

constexpr double half_pi = std::numbers::pi / 2;
constexpr Reals everything{-infinite, infinite};

// The inverse of the arc tangent, whose values may be rounded beyond a quarter of a turn: no tangent is left there.
double tangent(double x) { return std::fabs(x) > half_pi ? std::copysign(infinite, x) : std::tan(x); }

const Monotone* monotone(Operation operation) {
    static const Monotone sqrt{std::sqrt, square, {0, infinite}, {0, infinite}};
    static const Monotone exp{std::exp, std::log, everything, {0, infinite}};
    static const Monotone log{std::log, std::exp, {0, infinite}, everything};
    // The double nearest to a quarter turn is not exact, so the range reaches a few steps further
    // and keeps the true value inside.
    static const Monotone asin{std::asin, std::sin, {-1, 1}, {-raised(half_pi), raised(half_pi)}};
    static const Monotone acos{std::acos, std::cos, {-1, 1}, {0, raised(std::numbers::pi)}, true};
    static const Monotone atan{std::atan, tangent, everything, {-raised(half_pi), raised(half_pi)}};
    switch (operation) {
    case Operation::sqrt:
        return &sqrt;
    case Operation::exp:
        return &exp;
    case Operation::log:
        return &log;
    case Operation::asin:
        return &asin;
    case Operation::acos:
        return &acos;
    case Operation::atan:
        return &atan;
    default:
        // Tells `narrow` to go on to its own cases.
        return nullptr;
    }
}

bool zero_or_one(double x) { return x == 0 || x == 1; }

// The one value of a function at x. Where whole values meet (exp 0 = 1, sin 0 = 0) the library is exact, and so are
// squares and their roots when the way back gives x.
Reals value_at(Function function, double x) {
    const double value = function(x);
    // The function overflowed at a finite x, as exp does at 1000: the true value is finite but
    // beyond what a double holds.
    if (value == infinite && x != infinite) return {largest, infinite};
    if (!std::isfinite(value) || (zero_or_one(x) && zero_or_one(value))) return {value, value};
    if (function == square) return {product_low(x, x), product_high(x, x)};
    // The error of value * value is exactly 0, so the root is exact, as for 9 and 3. Close to zero
    // that error could itself vanish in rounding, hence the limit.
    if (function == Function{std::sqrt} && std::fma(value, value, -x) == 0 && x > tiny) return {value, value};
    return around(value);
}

Reals image(Function function, bool falls, Reals x) {
    const Reals first = value_at(function, x.low), last = x.fixed() ? first : value_at(function, x.high);
    // For a falling function the high end of x gives the low end of the image.
    return falls ? Reals{last.low, first.high} : Reals{first.low, last.high};
}

bool narrow_monotone(const Monotone& f, Reals& x, Reals& z) {
    // The order matters: x must be inside the domain before the function is taken of it. For sqrt,
    // x = -4..9 becomes 0..9 and z is then cut to 0..3.
    if (!cut(x, f.domain) || !cut(z, f.range) || !cut(z, image(f.value, f.falls, x))) return false;
    if (z.high == -infinite) return false; // the logarithm of 0
    // The ends of the range belong to values at infinity, where the inverse is of no use.
    Reals back = image(f.inverse, f.falls, z);
    // The end of z that belongs to the low end of x comes first, which is z.high for a falling
    // function.
    const double first = f.falls ? z.high : z.low, last = f.falls ? z.low : z.high;
    const auto at_end = [&](double value) { return value <= f.range.low || value >= f.range.high; };
    if (at_end(first) || std::isnan(back.low)) back.low = f.domain.low;
    if (at_end(last) || std::isnan(back.high)) back.high = f.domain.high;
    if (f.range.low == 0 && f.domain.low == 0 && z.low == 0) back.low = 0;
    return cut(x, back);
}

// Sine, cosine and tangent: where x may lie is a pattern of intervals that repeats with the period.
struct Periodic {
    double period;
    // Places within one period, of which the first `count` are in use.
    Reals branches[2];
    int count;
};

constexpr double far = 1e9; // beyond, a double knows too little of where in its period it is

Periodic preimage(Operation operation, Reals z) {
    constexpr double pi = std::numbers::pi;
    // The tangent rises through its whole period, so a single branch covers it.
    if (operation == Operation::tan) return {pi, {{std::atan(z.low), std::atan(z.high)}, {}}, 1};
    // Sine and cosine never leave -1..1, and `asin` and `acos` give NaN outside it.
    const double low = std::max(z.low, -1.0), high = std::min(z.high, 1.0);
    if (operation == Operation::sin)
        return {2 * pi, {{std::asin(low), std::asin(high)}, {pi - std::asin(high), pi - std::asin(low)}}, 2};
    // `acos` falls, so the ends change places, and the second branch mirrors the first. For the
    // sine above, the falling half is pi less the rising one: z = 0.5..1 gives about 0.52..1.57
    // and 1.57..2.62.
    return {2 * pi, {{std::acos(high), std::acos(low)}, {-std::acos(low), -std::acos(high)}}, 2};
}

bool narrow_preimage(Operation operation, Reals& x, Reals z) {
    if (x.low < -far || x.high > far) return true;
    if (x.fixed()) return true; // the forward step has decided
    const Periodic pattern = preimage(operation, z);
    // Allowance for rounding in pi, in the shifts and in the library. It grows with x because the
    // spacing of doubles does.
    const double doubtful = 1e-15 * (4 + std::max(std::abs(x.low), std::abs(x.high)));
    double first = infinite, last = -infinite;
    for (int i = 0; i < pattern.count; ++i) {
        const Reals branch{pattern.branches[i].low - doubtful, pattern.branches[i].high + doubtful};
        // `up` shifts the branch to its first copy that ends at or after x.low, `down` to its last
        // copy that starts at or before x.high. For the sine with z = 0.5..1 and x = 3..9 both are
        // one period, and x becomes about 6.81..8.90.
        const double up = std::ceil((x.low - branch.high) / pattern.period) * pattern.period;
        const double down = std::floor((x.high - branch.low) / pattern.period) * pattern.period;
        first = std::min(first, std::max(x.low, branch.low + up - doubtful));
        last = std::max(last, std::min(x.high, branch.high + down + doubtful));
    }
    return cut(x, {first, last});
}

// Whether some place + k * period lies in x, on the safe side.
bool passes(Reals x, double place, double period) {
    const double doubtful = 1e-15 * (4 + std::max(std::abs(x.low), std::abs(x.high)));
    // Compares the last k that fits below x.high with the first that fits above x.low. For x =
    // 1..2, place pi / 2 and period 2 pi both are 0, so it passes. The allowance leans toward yes,
    // which can only widen the result.
    return std::floor((x.high + doubtful - place) / period) >= std::ceil((x.low - doubtful - place) / period);
}

Reals waves(Operation operation, Reals x) {
    constexpr double pi = std::numbers::pi;
    if (operation == Operation::tan) {
        // A pole inside x, or a full period, lets the tangent take every value; without one it
        // rises from end to end.
        if (x.low < -far || x.high > far || x.high - x.low >= pi || passes(x, half_pi, pi)) return everything;
        return image(std::tan, false, x);
    }
    if (x.low < -far || x.high > far || x.high - x.low >= 2 * pi) return {-1, 1};
    const Function function = operation == Operation::sin ? Function{std::sin} : Function{std::cos};
    Reals result = value_at(function, x.low).hull(value_at(function, x.high));
    const double top = operation == Operation::sin ? half_pi : 0;
    // Between its ends a wave can exceed both of them only at a crest or trough. The cosine over
    // 3..4 has about -0.99 and -0.65 at the ends, but passes pi, so the low end becomes -1.
    if (!x.fixed() && passes(x, top, 2 * pi)) result.high = 1;
    if (!x.fixed() && passes(x, top + pi, 2 * pi)) result.low = -1;
    return result.shared({-1, 1});
}

// A whole power of numbers from 0 on, by squaring.
double whole_power(double base, double exponent, double (*times)(double, double)) {
    double result = 1;
    for (auto n = static_cast<std::uint64_t>(exponent); n > 0; n /= 2) {
        if (n % 2 == 1) result = times(result, base);
        if (n > 1) base = times(base, base);
        if (base == infinite && result == infinite) break;
    }
    return result;
}

constexpr double largest_exponent = 1 << 20;

// The limit keeps `whole_power` to 21 rounds at most; larger whole exponents go through `pow` and
// its margin.
bool is_whole(double x) { return std::abs(x) <= largest_exponent && x == std::floor(x); }

// base ^ exponent for a base from 0 on; rounded down or up.
double power_low(double base, double exponent) {
    if (is_whole(exponent) && exponent >= 0) return whole_power(base, exponent, product_low);
    // One over a power that was rounded up, itself rounded down, is a lower bound. 0 has no such
    // power and its neighbours grow without limit, hence infinity.
    if (is_whole(exponent)) return base == 0 ? infinite : quotient_low(1, whole_power(base, -exponent, product_high));
    const double value = std::pow(base, exponent);
    // Powers of 0 and 1 are exact; elsewhere the margin of `doubt` steps applies, but must not
    // lead below 0.
    return zero_or_one(base) ? value : std::max(0.0, lowered(value));
}

double power_high(double base, double exponent) {
    if (is_whole(exponent) && exponent >= 0) return whole_power(base, exponent, product_high);
    if (is_whole(exponent)) {
        const double inverse = whole_power(base, -exponent, product_low);
        return inverse == 0 ? infinite : quotient_high(1, inverse);
    }
    const double value = std::pow(base, exponent);
    return zero_or_one(base) ? value : raised(value);
}

// Bases from 0 on: the power rises or falls with either operand, so its extremes stand in the corners.
Reals corners(Reals x, Reals y) {
    const auto [low, high] = std::minmax(
        {power_low(x.low, y.low), power_low(x.low, y.high), power_low(x.high, y.low), power_low(x.high, y.high)});
    (void)high;
    // The high end needs corners of its own that are rounded up. x = 0.5..2 with y = -1..2 has the
    // corners 2, 0.25, 0.5 and 4 and gives 0.25..4.
    return {low, std::max({power_high(x.low, y.low), power_high(x.low, y.high), power_high(x.high, y.low),
                           power_high(x.high, y.high)})};
}

Reals real_powers(Reals x, Reals y) {
    Reals result = Reals::nothing();
    // 0 alone with only negative exponents has no power at all.
    const bool zero_needs_positive = x.high == 0 && y.high < 0;
    if (x.high >= 0 && !zero_needs_positive) result = corners({std::max(x.low, 0.0), x.high}, y);
    if (x.low >= 0) return result;
    const Reals size = negated(Reals{x.low, std::min(x.high, 0.0)});
    if (!y.fixed()) { // a negative base has a power at whole exponents only, of either sign
        // No whole exponent lies in y, as with 0.2..0.8, so the negative bases add nothing.
        if (std::floor(y.high) < y.low) return result;
        const double reach = corners(size, y).high;
        return result.hull({-reach, reach});
    }
    // A negative base has no real power at a fractional exponent, nor 0 at a negative one.
    if (y.low != std::floor(y.low) || (size.high == 0 && y.low < 0)) return result;
    const Reals power = corners(size, y);
    return result.hull(std::fmod(y.low, 2) == 0 ? power : negated(power));
}

// The bases from 0 on whose power lies in z.
Reals roots(Reals z, double exponent) {
    if (z.high < 0) return Reals::nothing();
    if (exponent < 0) {
        // r ^ -n = z means r ^ n = 1 / z. Inverting swaps the ends, and a z that reaches down to 0
        // leaves the inverse open above.
        const Reals inverse{quotient_low(1, z.high), z.low <= 0 ? infinite : quotient_high(1, z.low)};
        return roots({z.high == 0 ? infinite : inverse.low, inverse.high}, -exponent);
    }
    // From a near guess to bounds that are surely outside, then back to the exact root where there is one.
    const auto guess = [&](double value) {
        if (exponent == 2) return std::sqrt(value);
        const double first = std::pow(value, 1 / exponent), slope = exponent * std::pow(first, exponent - 1);
        // One Newton step makes up for 1 / exponent not being exact; it is dropped when it
        // overflows or leaves the positive numbers.
        const double better = first - (std::pow(first, exponent) - value) / slope;
        return std::isfinite(better) && better > 0 ? better : first;
    };
    constexpr int steps = 2 * doubt;
    double low = 0, high = infinite;
    if (z.low > 0) {
        low = lowered(guess(z.low));
        // Goes down in doubling steps until even the power rounded up is no more than z.low, which
        // proves the bound. The cap of 0.5 keeps it from turning negative.
        for (double step = 1e-15; low > 0 && power_high(low, exponent) > z.low; step = std::min(2 * step, 0.5))
            low = lowered(low * (1 - step));
        // Climbs back while that proof still holds. For z.low = 8 and exponent 3 this can reach
        // exactly 2, because 2 ^ 3 is no more than 8.
        for (int i = 0; i < steps && power_high(above(low), exponent) <= z.low; ++i) low = above(low);
    }
    // From `largest` on z counts as open, and so does the root.
    if (z.high < largest) {
        high = raised(guess(z.high));
        for (double step = 1e-15; high < infinite && power_low(high, exponent) < z.high; step *= 2)
            high = raised(high * (1 + step));
        for (int i = 0; i < steps && high > 0 && power_low(below(high), exponent) >= z.high; ++i) high = below(high);
    }
    return {std::max(low, 0.0), high};
}

bool narrow_real_base(Reals& x, double exponent, Reals z) {
    if (exponent == 0) return true;
    Reals possible = Reals::nothing();
    if (x.high >= 0) possible = roots(z, exponent).shared(x);
    if (x.low < 0 && exponent == std::floor(exponent)) {
        const bool even = std::fmod(exponent, 2) == 0;
        // Negative bases are found through their sizes. Exponent 3 with z = -27..-8 takes the
        // roots of 8..27, about 2..3, and negates them to -3..-2. The hull with the positive bases
        // may include a gap between both.
        possible = possible.hull(negated(roots(even ? z : negated(z), exponent)).shared(x));
    }
    x = possible;
    return !x.empty();
}

bool narrow_real_exponent(Reals x, Reals& y, Reals z) {
    // Uses y = log z / log x, which needs a base above 1, a positive z and finite upper ends. True
    // here means that nothing was learned, not that a solution exists.
    if (x.low <= 1 || z.low <= 0 || !std::isfinite(x.high) || !std::isfinite(z.high)) return true;
    const Reals numerator = image(std::log, false, z), denominator = image(std::log, false, x);
    // Rounding may push the logarithm of a base just above 1 down to 0, and `Real::quotient` needs
    // a positive divisor.
    if (denominator.low <= 0) return true;
    Reals possible = Real::quotient(numerator, denominator);
    // A whole exponent next to the computed one may be the exact answer; rounding must not lose it.
    return cut(y, {lowered(possible.low), raised(possible.high)});
}

bool narrow_real_power(Reals& x, Reals& y, Reals& z) {
    if (!cut(z, real_powers(x, y))) return false;
    // While the exponent is open, only the exponent is narrowed and the base keeps its bounds.
    if (!y.fixed()) return narrow_real_exponent(x, y, z);
    return narrow_real_base(x, y.low, z) && cut(z, real_powers(x, y));
}

bool narrow_real_remainder(Reals& x, Reals& y, Reals& z) {
    const Reals divisor = size_of(y);
    // The divisor's size itself is no rest, but a closed interval cannot leave out its end, so it
    // stays in.
    if (divisor.high == 0 || !cut(z, {0, divisor.high})) return false;
    if (x.low >= 0 && !cut(z, {0, x.high})) return false;
    if (!divisor.fixed()) return true;
    // Within one multiple the remainder is x less a constant.
    const double count = std::floor(quotient_low(x.low, divisor.low));
    // The ends lie in different multiples, or so many multiples away that the count is unreliable.
    // An infinite x ends here too.
    if (count != std::floor(quotient_high(x.high, divisor.low)) || std::abs(count) > far) return true;
    Reals whole = Real::product({count, count}, divisor);
    // Solves whole + z = x. For x = 7..8 and divisor 5 the count is 1, whole is 5, and z becomes
    // 2..3.
    return narrow_sum<Real>(whole, z, x);
}

bool narrow_floor(Reals& x, Reals& z) {
    // The floor of x stays z.high until just before the next whole number, which is kept as the
    // closed end: z = 2..3 allows x = 2..4.
    return cut(z, {std::floor(x.low), std::floor(x.high)}) &&
           cut(x, {std::ceil(z.low), sum_high(std::floor(z.high), 1)});
}

} // namespace

Reals apply(Operation operation, Reals x, Reals y) {
    Reals z = everything;
    return narrow(operation, x, y, z) ? z : Reals::nothing();
}

bool narrow(Operation operation, Reals& x, Reals& y, Reals& z) {
    if (const Monotone* function = monotone(operation)) return narrow_monotone(*function, x, z);
    switch (operation) {
    case Operation::power:
        return narrow_real_power(x, y, z);
    case Operation::modulo:
        return narrow_real_remainder(x, y, z);
    case Operation::floor:
        return narrow_floor(x, z);
    case Operation::ceil: {
        // The ceiling of x is minus the floor of -x, so both are mirrored, narrowed and mirrored
        // back.
        Reals a = negated(x), b = negated(z);
        const bool possible = narrow_floor(a, b);
        x = negated(a);
        z = negated(b);
        return possible;
    }
    case Operation::sin:
    case Operation::cos:
    case Operation::tan:
        // The second pass over the waves lets z profit from the narrowed x.
        return cut(z, waves(operation, x)) && narrow_preimage(operation, x, z) && cut(z, waves(operation, x));
    default:
        return narrow_plain<Real>(operation, x, y, z);
    }
}

bool always_defined(Operation operation, Reals x, Reals y) {
    if (x.fixed() && y.fixed()) return !apply(operation, x, y).empty();
    switch (operation) {
    case Operation::divide:
    case Operation::modulo:
        return !y.contains(0);
    case Operation::power:
        // A positive base has a power at each exponent. Otherwise the exponent must be a single
        // one from 0 on, and a base that may be negative needs it whole as well.
        return x.low > 0 || (y.fixed() && y.low >= 0 && (x.low >= 0 || y.low == std::floor(y.low)));
    case Operation::sqrt:
        return x.low >= 0;
    case Operation::log:
        return x.low > 0;
    case Operation::asin:
    case Operation::acos:
        return x.low >= -1 && x.high <= 1;
    default:
        return true;
    }
}

Reals to_reals(Ints whole) {
    constexpr std::int64_t exact = std::int64_t{1} << 53;
    const auto low = static_cast<double>(whole.low), high = static_cast<double>(whole.high);
    // Up to 2 ^ 53 a double holds each whole number exactly. Beyond, the conversion rounds to
    // nearest, and one step outward makes up for it.
    Reals result{whole.low < -exact || whole.low > exact ? below(low) : low,
                 whole.high < -exact || whole.high > exact ? above(high) : high};
    if (whole.low <= -largest_whole) result.low = -infinite; // that stands for all that lies beyond
    if (whole.high >= largest_whole) result.high = infinite;
    return result;
}

Ints to_ints(Reals real) {
    if (real.empty()) return Ints::nothing();
    const auto whole = [](double number) {
        constexpr auto limit = static_cast<double>(largest_whole);
        // Checked before the cast, which is undefined for numbers that do not fit 64 bits.
        if (std::fabs(number) >= limit) return number > 0 ? largest_whole : -largest_whole;
        return static_cast<std::int64_t>(number);
    };
    // Rounds inward, since only the whole numbers inside count: 1.2..3.9 gives 2..3, and 1.2..1.8
    // gives 2..1, which is empty.
    return {whole(std::ceil(real.low)), whole(std::floor(real.high))};
}

// Relies on the order in which `Operation` lists its members: those up to `ceil` count as keeping
// whole numbers whole, so a new member's place matters.
bool keeps_whole(Operation operation) { return operation <= Operation::ceil; }

// Remembers the caller's rounding mode and switches only if it differs; the destructor puts it
// back. Under another mode the error tests in `sum_low` and its companions would not hold.
NearestRounding::NearestRounding() : callers(std::fegetround()) {
    if (callers != FE_TONEAREST) std::fesetround(FE_TONEAREST);
}

NearestRounding::~NearestRounding() {
    if (callers != FE_TONEAREST) std::fesetround(callers);
}

} // namespace boxarith
