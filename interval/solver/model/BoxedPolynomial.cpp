/*
 * Finds lower bounds of a polynomial over a box, with spans that are multiplied, raised and added.
 * The constructor prepares the derivative by each variable; least() uses their spans to fix
 * variables that push the value one way only, then adds up the monomials' spans, and tries the
 * corners of what is still open if that sum doesn't exceed the caller's limit.
 */
#include "interval/solver/model/BoxedPolynomial.h"

namespace interval::products {

// ---- spans of products

template <class Number>
static Span<Number> times(Span<Number> a, Span<Number> b) {
    // After the swap a fixed span, if there is one, is b, and its sign alone orders the ends: 2..5
    // times -3 is -15..-6.
    if (a.fixed()) std::swap(a, b);
    if (b.fixed())
        return b.low >= 0 ? Span<Number>{a.low * b.low, a.high * b.low} : Span<Number>{a.high * b.low, a.low * b.low};
    if (a.low >= 0 && b.low >= 0) return {a.low * b.low, a.high * b.high};
    // With mixed signs the ends may come from different pairs: -2..3 times -4..5 gives 8, -10, -12
    // and 15, so -12..15.
    const auto [low, high] = std::minmax({a.low * b.low, a.low * b.high, a.high * b.low, a.high * b.high});
    return {low, high};
}

template <class Number>
static Span<Number> power(Span<Number> x, int exponent) {
    Span<Number> result = x;
    for (int i = 1; i < exponent; ++i) result = {result.low * x.low, result.high * x.high};
    // Expects an exponent of at least 1. Odd powers keep the order of the ends; even ones turn it
    // below 0, so -3..-2 squared is 4..9, and reach 0 in between: -3..2 squared is 0..9, where
    // times() would give -6..9.
    if (exponent % 2 == 1 || x.low >= 0) return result;
    if (x.high <= 0) return {result.high, result.low};
    return {0, std::max(result.low, result.high)};
}

template <class Number>
static Span<Number> valuesOf(const Monomial<Number>& monomial, const Box<Number>& box) {
    Span<Number> result{monomial.factor, monomial.factor};
    // Exact as long as a place comes once in a monomial, which multiply() sees to; adding
    // monomials that share a variable is what loosens bounds.
    for (const auto [place, exponent] : monomial) result = times(result, power(box[place], exponent));
    return result;
}

// ---- monomials

template <class Number>
int Monomial<Number>::degree() const {
    int sum = 0;
    for (const Power& power : *this) sum += power.exponent;
    return sum;
}

template <class Number>
int Monomial<Number>::exponentOf(int place) const {
    for (const Power& power : *this)
        if (power.place == place) return power.exponent;
    return 0;
}

template <class Number>
void Monomial<Number>::multiply(int place) {
    for (int i = 0; i < count; ++i)
        if (powers[i].place == place) {
            ++powers[i].exponent;
            return;
        }
    powers[count++] = {place, 1};
}

template <class Number>
Monomial<Number> Monomial<Number>::without(int place, int exponent) const {
    Monomial rest{factor};
    for (Power power : *this) {
        if (power.place == place) power.exponent -= exponent;
        if (power.exponent > 0) rest.powers[rest.count++] = power;
    }
    return rest;
}

// 2*x*x*y with x known as 3 becomes 18*y.
template <class Number>
Monomial<Number> Monomial<Number>::within(const Box<Number>& box) const {
    Monomial rest{factor};
    for (const Power& power : *this)
        if (box[power.place].fixed())
            for (int i = 0; i < power.exponent; ++i) rest.factor *= box[power.place].low;
        else
            rest.powers[rest.count++] = power;
    return rest;
}

// ---- the polynomial

template <class Number>
BoxedPolynomial<Number>::BoxedPolynomial(std::vector<Monomial<Number>> given, Number constant, std::size_t variables)
    : monomials(std::move(given)), slopes(variables), constant(constant) {
    for (std::size_t place = 0; place < variables; ++place)
        for (const Monomial<Number>& monomial : monomials) {
            const int exponent = monomial.exponentOf(static_cast<int>(place));
            if (exponent == 0) continue;
            // The derivative: 5*x^3*y leaves 15*x^2*y for x and 5*x^3 for y.
            slopes[place].push_back(monomial.without(static_cast<int>(place), 1));
            slopes[place].back().factor *= exponent;
        }
}

template <class Number>
Number BoxedPolynomial<Number>::at(const Box<Number>& point) const {
    Number sum = constant;
    for (const Monomial<Number>& monomial : monomials) {
        Number product = monomial.factor;
        for (const auto [place, exponent] : monomial)
            for (int i = 0; i < exponent; ++i) product *= point[place].low;
        sum += product;
    }
    return sum;
}

template <class Number>
Span<Number> BoxedPolynomial<Number>::slope(int place, const Box<Number>& box) const {
    Span<Number> sum{0, 0};
    for (const Monomial<Number>& monomial : slopes[place]) {
        const Span<Number> span = valuesOf(monomial, box);
        sum = {sum.low + span.low, sum.high + span.high};
    }
    return sum;
}

template <class Number>
bool BoxedPolynomial<Number>::isLinear(const Box<Number>& box) const {
    return std::all_of(monomials.begin(), monomials.end(),
                       [&](const Monomial<Number>& monomial) { return monomial.within(box).degree() <= 1; });
}

template <class Number>
Number BoxedPolynomial<Number>::least(Box<Number> box, int sign, Number enough) const {
    Places open = openIn(box, slopes.size());
    // If the slope's span doesn't cross 0, the least value lies at one end whatever the others
    // are, so the variable is fixed there. That may narrow other slopes, hence the repeat; each
    // round but the last fixes at least one. For x*y - x from 1 to 9, x has slope y - 1, 0..8, and
    // becomes 1; y then has slope 1 and becomes 1 too.
    for (bool changed = true; changed && open.count > 0;) {
        changed = false;
        for (const int place : open) {
            Span<Number> rise = slope(place, box);
            if (sign < 0) rise = {-rise.high, -rise.low};
            if (rise.low >= 0)
                box[place].high = box[place].low;
            else if (rise.high <= 0)
                box[place].low = box[place].high;
            else
                continue;
            changed = true;
        }
        if (changed) open = openIn(box, slopes.size());
    }
    if (open.count == 0) return sign * at(box);
    Number sum = sign * constant;
    for (const Monomial<Number>& monomial : monomials) {
        const Span<Number> span = valuesOf(monomial, box);
        sum += sign > 0 ? span.low : -span.high;
    }
    if (sum > enough) return sum;
    // Where the corners can be used they give the exact minimum, otherwise the sum stands.
    return std::max(sum, leastAtCorners(box, open, sign).value_or(sum));
}

// Where the polynomial is straight or bends down along each variable, its least value lies in a corner. One variable
// may bend it up: for that one the lowest point is known.
template <class Number>
std::optional<Number> BoxedPolynomial<Number>::leastAtCorners(const Box<Number>& box, const Places& open,
                                                              int sign) const {
    constexpr int most = 4;
    if (open.count > most) return {};
    int curved = -1;
    Places straight;
    for (const int place : open) {
        const auto isSteep = [&](const Monomial<Number>& monomial) { return monomial.exponentOf(place) > 2; };
        if (std::any_of(monomials.begin(), monomials.end(), isSteep)) return {};
        if (bend(place, box, sign) <= 0)
            straight.add(place);
        else if (std::exchange(curved, place) >= 0)
            return {};
    }
    Number least = beyond;
    // Each bit picks an end for one straight variable: corner 2 with two of them takes the low end
    // of the first and the high end of the second.
    for (int corner = 0; corner < 1 << straight.count; ++corner) {
        Box<Number> point = box;
        for (int i = 0; i < straight.count; ++i) {
            const auto [low, high] = box[straight.places[i]];
            const Number end = corner >> i & 1 ? high : low;
            point[straight.places[i]] = {end, end};
        }
        least = std::min(least, curved < 0 ? sign * at(point) : leastAlong(curved, box[curved], point, sign));
    }
    return least;
}

// The factor of the variable's square in sign * value, at most.
template <class Number>
Number BoxedPolynomial<Number>::bend(int place, const Box<Number>& box, int sign) const {
    Number sum = 0;
    for (const Monomial<Number>& monomial : monomials) {
        if (monomial.exponentOf(place) != 2) continue;
        const Span<Number> factor = valuesOf(monomial.without(place, 2), box);
        // The largest factor is taken, as the caller needs to know that it exceeds 0 nowhere in
        // the box: for x*x*y with y in -2..3 that is 3, and 2 when the sign is turned.
        sum += sign > 0 ? factor.high : -factor.low;
    }
    return sum;
}

// The least of sign * value while one variable moves in a span, and the others stay where the point is.
template <class Number>
Number BoxedPolynomial<Number>::leastAlong(int place, Span<Number> span, Box<Number> point, int sign) const {
    const auto value = [&](Number x) {
        point[place] = {x, x};
        return sign * at(point);
    };
    Number least = std::min(value(span.low), value(span.high));
    // a*x*x + b*x + c through three neighbouring points
    const Number c = value(0), up = value(1) - c, down = value(-1) - c;
    // Here up is a + b and down is a - b, so both halves are whole. The points -1, 0 and 1 needn't
    // lie in the span, as the formula holds everywhere.
    const Number a = (up + down) / 2, b = (up - down) / 2;
    if (a <= 0) return least;
    // The parabola's lowest whole point is next to -b / 2a: for x*x - 5*x that is 2.5, and 2 and 3
    // both give -6.
    const Number bottom = floorOf<Number>(-b, 2 * a);
    for (const Number x : {bottom, bottom + 1})
        if (x > span.low && x < span.high) least = std::min(least, value(x));
    return least;
}

// The templates are defined only here, so a further number type needs its own lines.
template struct Monomial<Value>;
template struct Monomial<__int128>;
template class BoxedPolynomial<Value>;
template class BoxedPolynomial<__int128>;

} // namespace interval::products
