#pragma once
#include <algorithm>
#include <cmath>
#include <utility>

// Arithmetic of whole numbers that polynomials need: divisions that round, and the whole y for which a*y*y + b*y + c
// lies in a span. Number is a signed type that holds all that comes up on the way.
namespace interval::products {

template <class Number>
struct Span {
    Number low, high;
    bool fixed() const { return low == high; }
    bool empty() const { return low > high; }
};

template <class Number>
Number floorOf(Number a, Number b) {
    return a / b - (a % b != 0 && (a < 0) != (b < 0));
}
template <class Number>
Number ceilOf(Number a, Number b) {
    return -floorOf<Number>(-a, b);
}

template <class Number>
Number commonDivisor(Number a, Number b) {
    while (b != 0) a = std::exchange(b, a % b);
    return a < 0 ? -a : a;
}

template <class Number>
bool isSquare(Number x) {
    const auto root = static_cast<Number>(std::sqrt(static_cast<long double>(x)));
    return root * root == x || (root + 1) * (root + 1) == x;
}

// The x from 0 to modulus - 1 with factor * x = 1 + a multiple of the modulus; both have no common divisor.
template <class Number>
Number inverseOf(Number factor, Number modulus) {
    Number a = modulus, b = factor % modulus, x = 0, y = 1;
    if (b < 0) b += modulus;
    while (b > 1) {
        const Number q = a / b;
        a = std::exchange(b, a - q * b);
        x = std::exchange(y, x - q * y);
    }
    return modulus == 1 ? 0 : y < 0 ? y + modulus : y;
}

// ---- the y of a span with a*y*y + b*y + c in another one: the first and the last

template <class Number>
Span<Number> solveLinear(Number b, Span<Number> wanted, Span<Number> y) {
    if (b == 0) return wanted.low <= 0 && wanted.high >= 0 ? y : Span<Number>{1, 0};
    if (b < 0) {
        b = -b;
        wanted = {-wanted.high, -wanted.low};
    }
    return {std::max(y.low, ceilOf(wanted.low, b)), std::min(y.high, floorOf(wanted.high, b))};
}

// Where the values rise from y.low to y.high.
template <class Number>
Span<Number> solveRising(Number a, Number b, Number c, Span<Number> wanted, Span<Number> y) {
    const auto at = [&](Number v) { return (a * v + b) * v + c; };
    if (y.empty() || at(y.high) < wanted.low || at(y.low) > wanted.high) return {1, 0};
    const auto firstFrom = [&](Number limit) {
        Number below = y.low - 1, above = y.high + 1;
        while (above - below > 1) {
            const Number middle = below + (above - below) / 2;
            (at(middle) < limit ? below : above) = middle;
        }
        return above;
    };
    return {firstFrom(wanted.low), firstFrom(wanted.high + 1) - 1};
}

template <class Number>
Span<Number> solve(Number a, Number b, Number c, Span<Number> wanted, Span<Number> y) {
    if (a == 0) return solveLinear(b, {wanted.low - c, wanted.high - c}, y);
    if (a < 0) return solve<Number>(-a, -b, -c, {-wanted.high, -wanted.low}, y);
    const Number bottom = floorOf<Number>(-b, 2 * a);
    const Span<Number> rising = solveRising(a, b, c, wanted, {std::max(y.low, bottom + 1), y.high});
    const Span<Number> mirrored = solveRising<Number>(a, -b, c, wanted, {-std::min(y.high, bottom), -y.low});
    if (mirrored.empty()) return rising;
    return {-mirrored.high, rising.empty() ? -mirrored.low : rising.high};
}

} // namespace interval::products
