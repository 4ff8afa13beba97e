// Narrowing that whole and real numbers share. `Arithmetic` supplies
//   sum(x, y), product(x, y)   all values of x + y, x * y
//   quotient(z, y)             all q with q * y = z, for a y that lies on one side of zero
//   least                      the smallest positive number
#pragma once

#include <type_traits>

#include "interval/boxarith/Box.h"

namespace boxarith::relations {

template <class Number>
Box<Number> negated(Box<Number> x) {
    return {-x.high, -x.low};
}

template <class Number>
bool cut(Box<Number>& x, Box<Number> by) {
    x = x.shared(by);
    return !x.empty();
}

template <class Arithmetic, class Number>
bool narrow_sum(Box<Number>& x, Box<Number>& y, Box<Number>& z) {
    return cut(z, Arithmetic::sum(x, y)) && cut(x, Arithmetic::sum(z, negated(y))) &&
           cut(y, Arithmetic::sum(z, negated(x)));
}

// Cuts x to the numbers that times some y give some z.
template <class Arithmetic, class Number>
bool narrow_factor(Box<Number>& x, Box<Number> y, Box<Number> z) {
    if (y.contains(0) && z.contains(0)) return true;
    Box<Number> possible = Box<Number>::nothing();
    if (y.low < 0) possible = Arithmetic::quotient(z, {y.low, std::min(y.high, -Arithmetic::least)}).shared(x);
    if (y.high > 0) {
        const Box<Number> right{std::max(y.low, Arithmetic::least), y.high};
        possible = possible.hull(Arithmetic::quotient(z, right).shared(x));
    }
    x = possible;
    return !x.empty();
}

template <class Arithmetic, class Number>
bool narrow_product(Box<Number>& x, Box<Number>& y, Box<Number>& z) {
    return cut(z, Arithmetic::product(x, y)) && narrow_factor<Arithmetic>(x, y, z) &&
           narrow_factor<Arithmetic>(y, x, z) && cut(z, Arithmetic::product(x, y));
}

// z = x / y says z * y = x and y is not zero.
template <class Arithmetic, class Number>
bool narrow_quotient(Box<Number>& x, Box<Number>& y, Box<Number>& z) {
    if (y.low == 0 && y.high == 0) return false;
    if (x.low == 0 && x.high == 0) return cut(z, {0, 0}); // even where y comes close to zero
    if constexpr (std::is_integral_v<Number>) {
        if (y.low == 0) y.low = 1;
        if (y.high == 0) y.high = -1;
        const Number size = std::max(-x.low, x.high);
        if (!cut(z, {-size, size})) return false;
    }
    return narrow_product<Arithmetic>(z, y, x);
}

template <class Number>
bool narrow_minimum(Box<Number>& x, Box<Number>& y, Box<Number>& z) {
    if (!cut(z, {std::min(x.low, y.low), std::min(x.high, y.high)})) return false;
    x.low = std::max(x.low, z.low);
    y.low = std::max(y.low, z.low);
    // Where one operand is too large, the other one is the minimum.
    if (x.low > z.high) y.high = std::min(y.high, z.high);
    if (y.low > z.high) x.high = std::min(x.high, z.high);
    return !x.empty() && !y.empty();
}

template <class Number>
bool narrow_maximum(Box<Number>& x, Box<Number>& y, Box<Number>& z) {
    Box<Number> a = negated(x), b = negated(y), c = negated(z);
    const bool possible = narrow_minimum(a, b, c);
    x = negated(a);
    y = negated(b);
    z = negated(c);
    return possible;
}

// Cuts x to the numbers whose distance from zero lies in `size`.
template <class Number>
bool narrow_by_size(Box<Number>& x, Box<Number> size) {
    if (!cut(x, {-size.high, size.high})) return false;
    if (size.low > 0) {
        if (x.low > -size.low) x.low = std::max(x.low, size.low);
        if (x.high < size.low) x.high = std::min(x.high, -size.low);
    }
    return !x.empty();
}

template <class Number>
Box<Number> size_of(Box<Number> x) {
    if (x.low >= 0) return x;
    if (x.high <= 0) return negated(x);
    return {0, std::max(-x.low, x.high)};
}

template <class Number>
bool narrow_absolute(Box<Number>& x, Box<Number>& z) {
    return cut(z, size_of(x)) && narrow_by_size(x, z) && cut(z, size_of(x));
}

// The operations that are the same for both; false for all others.
template <class Arithmetic, class Number>
bool narrow_plain(Operation operation, Box<Number>& x, Box<Number>& y, Box<Number>& z) {
    switch (operation) {
    case Operation::plus:
        return narrow_sum<Arithmetic>(x, y, z);
    case Operation::minus:
        return narrow_sum<Arithmetic>(z, y, x);
    case Operation::times:
        return narrow_product<Arithmetic>(x, y, z);
    case Operation::divide:
        return narrow_quotient<Arithmetic>(x, y, z);
    case Operation::minimum:
        return narrow_minimum(x, y, z);
    case Operation::maximum:
        return narrow_maximum(x, y, z);
    case Operation::absolute:
        return narrow_absolute(x, z);
    case Operation::positive: {
        Box<Number> zero{0, 0};
        return narrow_maximum(x, zero, z);
    }
    default:
        return false;
    }
}

} // namespace boxarith::relations
