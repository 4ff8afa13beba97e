#pragma once
#include "interval/solver/core/Inequality.h"
#include "interval/solver/model/Operand.h"
#include "interval/solver/model/quadratics.h"
#include <array>
#include <cmath>
#include <vector>

// What a polynomial (Polynomial.h) does, in numbers that are wide enough for all that is computed: 64 bits are several
// times faster than 128.
namespace interval::products {

constexpr std::size_t mostVariables = 12;

template <class Number>
class ProductSum {
public:
    ProductSum(const WholeSum& sum, Variable value);

    bool propagate(Core& core, const Statement& by);
    void explain(const Core& core, Literal needed, int before, Literals& because) const;
    std::optional<Inequality> inequalityOf(const Core& core, Side moved, int position) const;

private:
    static constexpr Number beyond = Number{1} << (sizeof(Number) * 8 - 3); // no sum comes so far

    using Span = products::Span<Number>;
    using Box = std::array<Span, mostVariables>; // by place in `variables`
    struct Places {
        std::array<int, mostVariables> places;
        int count = 0;
        void add(int place) { places[count++] = place; }
        const int* begin() const { return places.data(); }
        const int* end() const { return places.data() + count; }
    };
    struct Power {
        int place, exponent;
    };
    struct Monomial {
        Number factor;
        int count = 0;
        std::array<Power, mostFactors> powers{};

        const Power* begin() const { return powers.data(); }
        const Power* end() const { return powers.data() + count; }
        void multiply(int place);
        int exponentOf(int place) const;
        Monomial without(int place, int exponent) const;
    };

    // The sum while at most two variables are open: its factors of x^i * y^j.
    struct Curve {
        int x, y; // places; -1: none
        Number factors[mostFactors + 1][mostFactors + 1]{};
        int degreeOfX = 0, degreeOfY = 0;

        void swap();
        bool isPlainLine() const; // y = x + c, or such
        bool isOfUnequalSquares(Number sum) const;
    };

    static Span times(Span a, Span b);
    static Span power(Span x, int exponent);
    static Span product(const Monomial& monomial, const Box& box);
    Span slope(int place, const Box& box) const;
    Places openIn(const Box& box) const;
    Number least(Box box, int sign, Number enough = beyond) const;
    std::optional<Number> leastAtCorners(const Box& box, const Places& open, int sign) const;
    Number bend(int place, const Box& box, int sign) const;
    Number leastAlong(int place, Span span, Box point, int sign) const;
    Number at(const Box& point) const;

    template <class BoundOf>
    Box boxOf(BoundOf bound) const;
    template <class BoundOf>
    Span wanted(BoundOf bound) const;

    bool isLinear(const Box& box) const;
    static bool isWorth(Number steps, Span span, Number from);
    bool shave(Core& core, Box& box, int place, int end, bool creeps, const Statement& by);
    bool keepMultiples(Core& core, const Box& box);
    bool round(Core& core, Variable x, Number rest, Number step, const Literals& known);
    Curve curveOf(const Box& box, const Places& open) const;
    bool mayBeZeros(Core& core, const Box& box, const Places& open) const;
    template <class HasSolution>
    bool failAround(Core& core, const Box& box, const Curve& curve, HasSolution hasSolution) const;
    bool settle(Core& core, const Box& box, const Places& open, const Statement& by);
    static void addBounds(const Core& core, Variable x, Literals& because);
    Literals whyFixed(const Core& core, const Box& box) const;
    Literals reason(const Core& core) const;

    std::vector<Variable> variables;
    std::vector<Monomial> monomials;
    std::vector<std::vector<Monomial>> slopes; // by place: how fast the sum rises with that variable
    Number constant;
    Variable value;
};

template <class Number>
void ProductSum<Number>::Monomial::multiply(int place) {
    for (int i = 0; i < count; ++i)
        if (powers[i].place == place) {
            ++powers[i].exponent;
            return;
        }
    powers[count++] = {place, 1};
}

template <class Number>
int ProductSum<Number>::Monomial::exponentOf(int place) const {
    for (const Power& power : *this)
        if (power.place == place) return power.exponent;
    return 0;
}

template <class Number>
typename ProductSum<Number>::Monomial ProductSum<Number>::Monomial::without(int place, int exponent) const {
    Monomial rest{factor};
    for (Power power : *this) {
        if (power.place == place) power.exponent -= exponent;
        if (power.exponent > 0) rest.powers[rest.count++] = power;
    }
    return rest;
}

template <class Number>
ProductSum<Number>::ProductSum(const WholeSum& sum, Variable value) : constant(sum.constant), value(value) {
    const auto placeOf = [this](Variable x) {
        const auto found = std::find(variables.begin(), variables.end(), x);
        if (found != variables.end()) return static_cast<int>(found - variables.begin());
        variables.push_back(x);
        return static_cast<int>(variables.size()) - 1;
    };
    for (const Product& product : sum.products) {
        monomials.push_back({product.factor});
        for (const Variable x : product.variables)
            if (x != 0) monomials.back().multiply(placeOf(x));
    }
    for (const Summand& part : sum.parts) {
        monomials.push_back({part.factor});
        monomials.back().multiply(placeOf(part.variable));
    }
    slopes.resize(variables.size());
    for (int place = 0; place < static_cast<int>(variables.size()); ++place)
        for (const Monomial& monomial : monomials) {
            const int exponent = monomial.exponentOf(place);
            if (exponent == 0) continue;
            slopes[place].push_back(monomial.without(place, 1));
            slopes[place].back().factor *= exponent;
        }
}

// ---- the sum over a box

template <class Number>
Span<Number> ProductSum<Number>::times(Span a, Span b) {
    if (a.fixed()) std::swap(a, b);
    if (b.fixed()) return b.low >= 0 ? Span{a.low * b.low, a.high * b.low} : Span{a.high * b.low, a.low * b.low};
    if (a.low >= 0 && b.low >= 0) return {a.low * b.low, a.high * b.high};
    const auto [low, high] = std::minmax({a.low * b.low, a.low * b.high, a.high * b.low, a.high * b.high});
    return {low, high};
}

template <class Number>
Span<Number> ProductSum<Number>::power(Span x, int exponent) {
    Span result = x;
    for (int i = 1; i < exponent; ++i) result = {result.low * x.low, result.high * x.high};
    if (exponent % 2 == 1 || x.low >= 0) return result;
    if (x.high <= 0) return {result.high, result.low};
    return {0, std::max(result.low, result.high)};
}

template <class Number>
Span<Number> ProductSum<Number>::product(const Monomial& monomial, const Box& box) {
    Span result{monomial.factor, monomial.factor};
    for (const auto [place, exponent] : monomial) result = times(result, power(box[place], exponent));
    return result;
}

template <class Number>
Span<Number> ProductSum<Number>::slope(int place, const Box& box) const {
    Span sum{0, 0};
    for (const Monomial& monomial : slopes[place]) {
        const Span span = product(monomial, box);
        sum = {sum.low + span.low, sum.high + span.high};
    }
    return sum;
}

template <class Number>
typename ProductSum<Number>::Places ProductSum<Number>::openIn(const Box& box) const {
    Places open;
    for (int place = 0; place < static_cast<int>(variables.size()); ++place)
        if (!box[place].fixed()) open.add(place);
    return open;
}

template <class Number>
Number ProductSum<Number>::at(const Box& point) const {
    Number sum = constant;
    for (const Monomial& monomial : monomials) {
        Number product = monomial.factor;
        for (auto [place, exponent] : monomial)
            for (; exponent > 0; --exponent) product *= point[place].low;
        sum += product;
    }
    return sum;
}

// A lower bound of sign * sum in the box; exact in most cases, unless more than `enough` is seen sooner.
template <class Number>
Number ProductSum<Number>::least(Box box, int sign, Number enough) const {
    Places open = openIn(box);
    for (bool changed = true; changed && open.count > 0;) {
        changed = false;
        for (const int place : open) {
            Span rise = slope(place, box);
            if (sign < 0) rise = {-rise.high, -rise.low};
            if (rise.low >= 0)
                box[place].high = box[place].low;
            else if (rise.high <= 0)
                box[place].low = box[place].high;
            else
                continue;
            changed = true;
        }
        if (changed) open = openIn(box);
    }
    if (open.count == 0) return sign * at(box);
    Number sum = sign * constant;
    for (const Monomial& monomial : monomials) {
        const Span span = product(monomial, box);
        sum += sign > 0 ? span.low : -span.high;
    }
    if (sum > enough) return sum;
    return std::max(sum, leastAtCorners(box, open, sign).value_or(sum));
}

// Where the sum is straight or bends down along each variable, its least value lies in a corner. One variable may bend
// it up: for that one the lowest point is known.
template <class Number>
std::optional<Number> ProductSum<Number>::leastAtCorners(const Box& box, const Places& open, int sign) const {
    constexpr int most = 4;
    if (open.count > most) return {};
    int curved = -1;
    Places straight;
    for (const int place : open) {
        const auto isSteep = [&](const Monomial& monomial) { return monomial.exponentOf(place) > 2; };
        if (std::any_of(monomials.begin(), monomials.end(), isSteep)) return {};
        if (bend(place, box, sign) <= 0)
            straight.add(place);
        else if (std::exchange(curved, place) >= 0)
            return {};
    }
    Number least = beyond;
    for (int corner = 0; corner < 1 << straight.count; ++corner) {
        Box point = box;
        for (int i = 0; i < straight.count; ++i) {
            const auto [low, high] = box[straight.places[i]];
            point[straight.places[i]].low = corner >> i & 1 ? high : low;
        }
        least = std::min(least, curved < 0 ? sign * at(point) : leastAlong(curved, box[curved], point, sign));
    }
    return least;
}

// The factor of the variable's square in sign * sum, at most.
template <class Number>
Number ProductSum<Number>::bend(int place, const Box& box, int sign) const {
    Number sum = 0;
    for (const Monomial& monomial : monomials) {
        if (monomial.exponentOf(place) != 2) continue;
        const Span factor = product(monomial.without(place, 2), box);
        sum += sign > 0 ? factor.high : -factor.low;
    }
    return sum;
}

// The least value of sign * sum while one variable moves in a span, and the others stay where the point is.
template <class Number>
Number ProductSum<Number>::leastAlong(int place, Span span, Box point, int sign) const {
    const auto value = [&](Number x) {
        point[place].low = x;
        return sign * at(point);
    };
    Number least = std::min(value(span.low), value(span.high));
    // a*x*x + b*x + c through three neighbouring points
    const Number c = value(0), up = value(1) - c, down = value(-1) - c;
    const Number a = (up + down) / 2, b = (up - down) / 2;
    if (a <= 0) return least;
    const Number bottom = floorOf<Number>(-b, 2 * a);
    for (const Number x : {bottom, bottom + 1})
        if (x > span.low && x < span.high) least = std::min(least, value(x));
    return least;
}

template <class Number>
template <class BoundOf>
typename ProductSum<Number>::Box ProductSum<Number>::boxOf(BoundOf bound) const {
    Box box;
    for (std::size_t i = 0; i < variables.size(); ++i)
        box[i] = {bound(lowSide(variables[i])), -bound(highSide(variables[i]))};
    return box;
}

template <class Number>
template <class BoundOf>
Span<Number> ProductSum<Number>::wanted(BoundOf bound) const {
    const Value low = bound(lowSide(value)), high = -bound(highSide(value));
    return {low <= -valueLimit ? -beyond : low, high >= valueLimit ? beyond : high};
}

// ---- narrowing

template <class Number>
bool ProductSum<Number>::propagate(Core& core, const Statement& by) {
    const auto now = [&](Side side) { return core.bound(side); };
    Box box = boxOf(now);
    if (!core.set(atLeast(value, limited(least(box, 1))), by) || !core.set(atMost(value, limited(-least(box, -1))), by))
        return false;
    Places open = openIn(box);
    if (open.count == 0) return true;
    const bool linear = isLinear(box);
    for (const int place : open)
        for (const int end : {1, -1})
            if (!shave(core, box, place, end, linear, by)) return false;
    open = openIn(box);
    if (open.count == 0) return true; // its own moves call it again
    return open.count <= 2 ? settle(core, box, open, by) : keepMultiples(core, box);
}

// In what is open.
template <class Number>
bool ProductSum<Number>::isLinear(const Box& box) const {
    return std::all_of(monomials.begin(), monomials.end(), [&](const Monomial& monomial) {
        int degree = 0;
        for (const auto [place, exponent] : monomial)
            if (!box[place].fixed()) degree += exponent;
        return degree <= 1;
    });
}

// Creeping costs more than it tells: so a move takes some share of the values, or of the way from zero.
template <class Number>
bool ProductSum<Number>::isWorth(Number steps, Span span, Number from) {
    constexpr int leastShare = 20;
    return steps * leastShare >= std::min(span.high - span.low, from < 0 ? -from : from);
}

// Moves one end of a variable inward as far as the sum needs it to come back within its limits. While the sum is linear
// it may creep: the core sees what that comes to.
template <class Number>
bool ProductSum<Number>::shave(Core& core, Box& box, int place, int end, bool creeps, const Statement& by) {
    const Span limits = wanted([&](Side side) { return core.bound(side); });
    for (const int sign : {1, -1}) {
        const Number limit = sign > 0 ? limits.high : -limits.low;
        if (limit >= beyond || box[place].fixed()) continue;
        const Span rise = slope(place, box);
        const Number fall = sign * end > 0 ? -rise.low : rise.high; // for each step inward, at most
        if (fall <= 0) continue;
        Box side = box;
        const Number from = end > 0 ? box[place].low : box[place].high;
        side[place] = {from, from};
        const Number excess = least(side, sign) - limit;
        if (excess <= 0) continue;
        const Number steps = std::min(box[place].high - box[place].low + 1, ceilOf(excess, fall));
        if (!creeps && !isWorth(steps, box[place], from)) continue;
        const Variable x = variables[place];
        const Value to = static_cast<Value>(from + end * steps);
        if (!core.set(end > 0 ? atLeast(x, to) : atMost(x, to), by)) return false;
        (end > 0 ? box[place].low : box[place].high) = to;
    }
    return true;
}

// Where all other parts are multiples of a number, what remains for a variable, or for the value, comes in steps.
template <class Number>
bool ProductSum<Number>::keepMultiples(Core& core, const Box& box) {
    constexpr Value largestStep = Value{1} << 62; // two numbers below it have a product of 128 bits
    std::array<Number, mostVariables> factors{};  // of variables that stand alone
    std::array<bool, mostVariables> alone;
    alone.fill(true);
    Number rest = constant, products = 0;
    for (const Monomial& monomial : monomials) {
        Number factor = monomial.factor;
        int single = -1, degree = 0;
        for (auto [place, exponent] : monomial)
            if (box[place].fixed()) {
                for (; exponent > 0; --exponent) factor *= box[place].low;
            } else {
                single = place;
                degree += exponent;
            }
        if (degree == 0) {
            rest += factor;
        } else if (degree == 1) {
            factors[single] += factor;
        } else {
            products = commonDivisor(products, factor);
            if (products == 1) return true;
            for (const Power& power : monomial) alone[power.place] = false;
        }
    }
    const int count = static_cast<int>(variables.size());
    const bool fixed = core.fixed(value);
    const auto divisorWithout = [&](int skipped) {
        Number divisor = products;
        for (int place = 0; place < count; ++place)
            if (place != skipped) divisor = commonDivisor(divisor, factors[place]);
        return divisor;
    };
    if (!fixed) {
        const Number step = divisorWithout(-1);
        return step <= 1 || round(core, value, rest, step, whyFixed(core, box));
    }
    if (core.low(value) <= -valueLimit || core.low(value) >= valueLimit) return true; // or beyond
    rest = core.low(value) - rest;
    for (int place = 0; place < count; ++place) {
        if (!alone[place] || factors[place] == 0) continue;
        Number step = divisorWithout(place);
        if (step <= 1) continue;
        const Number divisor = commonDivisor(step, factors[place]);
        Literals because = whyFixed(core, box);
        addBounds(core, value, because);
        if (rest % divisor != 0) return core.fail(because);
        step /= divisor;
        if (step == 1 || step > largestStep) continue;
        const Number first = static_cast<Number>(static_cast<__int128>(rest / divisor % step) *
                                                 inverseOf<Number>(factors[place] / divisor, step) % step);
        if (!round(core, variables[place], first, step, because)) return false;
    }
    return true;
}

// x is `rest` and a multiple of `step`.
template <class Number>
bool ProductSum<Number>::round(Core& core, Variable x, Number rest, Number step, const Literals& known) {
    const Value low = core.low(x), high = core.high(x);
    if (low <= -valueLimit || high >= valueLimit) return true;
    const Number first = rest + ceilOf<Number>(low - rest, step) * step;
    const Number last = rest + floorOf<Number>(high - rest, step) * step;
    if (first == low && last == high) return true;
    Literals because = known;
    because.push_back(atLeast(x, low));
    because.push_back(atMost(x, high));
    if (first > last) return core.fail(because);
    return core.set(atLeast(x, static_cast<Value>(first)), because) &&
           core.set(atMost(x, static_cast<Value>(last)), because);
}

template <class Number>
void ProductSum<Number>::addBounds(const Core& core, Variable x, Literals& because) {
    for (const Side side : {lowSide(x), highSide(x)})
        if (core.bound(side) > core.rootBound(side)) because.push_back({side, core.bound(side)});
}

// That the fixed variables are what they are.
template <class Number>
Literals ProductSum<Number>::whyFixed(const Core& core, const Box& box) const {
    Literals because;
    for (std::size_t i = 0; i < variables.size(); ++i)
        if (box[i].fixed()) addBounds(core, variables[i], because);
    return because;
}

// All present bounds.
template <class Number>
Literals ProductSum<Number>::reason(const Core& core) const {
    Literals because;
    for (const Variable x : variables) addBounds(core, x, because);
    addBounds(core, value, because);
    return because;
}

template <class Number>
void ProductSum<Number>::Curve::swap() {
    std::swap(x, y);
    std::swap(degreeOfX, degreeOfY);
    for (int i = 0; i <= mostFactors; ++i)
        for (int j = 0; j < i; ++j) std::swap(factors[i][j], factors[j][i]);
}

template <class Number>
bool ProductSum<Number>::Curve::isPlainLine() const {
    const auto isOne = [](Number factor) { return factor == 1 || factor == -1; };
    return degreeOfX == 1 && degreeOfY == 1 && factors[1][1] == 0 && (isOne(factors[1][0]) || isOne(factors[0][1]));
}

// a*x*x = b*y*y, or with higher even powers, only holds for zeros unless a*b is a square.
template <class Number>
bool ProductSum<Number>::Curve::isOfUnequalSquares(Number sum) const {
    Number a = 0, b = 0;
    for (int i = 0; i <= mostFactors; ++i)
        for (int j = 0; j <= mostFactors; ++j) {
            if (factors[i][j] == (i + j == 0 ? sum : 0)) continue;
            Number& factor = i > 0 ? a : b;
            if ((i > 0) == (j > 0) || i % 2 == 1 || j % 2 == 1 || factor != 0) return false;
            factor = factors[i][j];
        }
    if (a == 0 || b == 0) return false;
    const Number common = commonDivisor(a, b);
    return (a < 0) == (b < 0) || !isSquare<Number>((a < 0 ? -a : a) / common) ||
           !isSquare<Number>((b < 0 ? -b : b) / common);
}

template <class Number>
typename ProductSum<Number>::Curve ProductSum<Number>::curveOf(const Box& box, const Places& open) const {
    Curve curve{open.count > 1 ? open.places[1] : -1, open.places[0]};
    curve.factors[0][0] = constant;
    for (const Monomial& monomial : monomials) {
        Number factor = monomial.factor;
        for (auto [place, exponent] : monomial)
            if (place != curve.x && place != curve.y)
                for (; exponent > 0; --exponent) factor *= box[place].low;
        curve.factors[monomial.exponentOf(curve.x)][monomial.exponentOf(curve.y)] += factor;
    }
    for (int i = 0; i <= mostFactors; ++i)
        for (int j = 0; j <= mostFactors; ++j)
            if (curve.factors[i][j] != 0) {
                curve.degreeOfX = std::max(curve.degreeOfX, i);
                curve.degreeOfY = std::max(curve.degreeOfY, j);
            }
    return curve;
}

// Whether the open variables can be zero, all of them. If not, nothing is left.
template <class Number>
bool ProductSum<Number>::mayBeZeros(Core& core, const Box& box, const Places& open) const {
    for (const int place : open)
        for (const Literal l : {atLeast(variables[place], 1), atMost(variables[place], -1)}) {
            if (!core.isTrue(l)) continue;
            Literals because = whyFixed(core, box);
            addBounds(core, value, because);
            because.push_back(l);
            return core.fail(because);
        }
    return true;
}

// None of x's values has a solution. Mostly none around them has one, either: that is learnt for all of them.
template <class Number>
template <class HasSolution>
bool ProductSum<Number>::failAround(Core& core, const Box& box, const Curve& curve, HasSolution hasSolution) const {
    constexpr int most = 64;
    const Variable x = variables[curve.x];
    const Number first = core.rootBound(lowSide(x)), last = -core.rootBound(highSide(x));
    auto [low, high] = box[curve.x];
    for (int i = 0; i < most && low > first && !hasSolution(low - 1); ++i) --low;
    for (int i = 0; i < most && high < last && !hasSolution(high + 1); ++i) ++high;
    Literals because = whyFixed(core, box);
    addBounds(core, value, because);
    if (curve.y >= 0) addBounds(core, variables[curve.y], because);
    if (low > first) because.push_back(atLeast(x, static_cast<Value>(low)));
    if (high < last) because.push_back(atMost(x, static_cast<Value>(high)));
    return core.fail(because);
}

// At most two variables are open: tries the one with fewer values until the other one has a solution, from both ends.
template <class Number>
bool ProductSum<Number>::settle(Core& core, const Box& box, const Places& open, const Statement& by) {
    const Number mostTried = core.level() == 0 ? 1 << 19 : 1 << 13; // the search divides what is wider
    Curve curve = curveOf(box, open);
    const auto width = [&](int place) { return place < 0 ? 0 : box[place].high - box[place].low; };
    if (curve.degreeOfY > 2 || (curve.degreeOfX <= 2 && width(curve.x) > width(curve.y))) curve.swap();
    if (curve.isPlainLine()) return true;
    const Span limits = wanted([&](Side side) { return core.bound(side); });
    if (limits.fixed() && curve.isOfUnequalSquares(limits.low) && !mayBeZeros(core, box, open)) return false;
    if (curve.degreeOfY > 2 || width(curve.x) > mostTried) return keepMultiples(core, box);
    const Span ys = curve.y < 0 ? Span{0, 0} : box[curve.y];
    const auto solveAt = [&](Number x) { // the first and the last y there
        Number sums[3]{};                // factors of y^j
        for (int j = 0; j <= curve.degreeOfY; ++j)
            for (int i = curve.degreeOfX; i >= 0; --i) sums[j] = sums[j] * x + curve.factors[i][j];
        return solve(sums[2], sums[1], sums[0], limits, ys);
    };
    const auto keep = [&](int place, Span left) {
        if (left.empty()) return core.fail(reason(core));
        const Variable v = variables[place];
        const auto move = [&](Literal l, Number steps, Number from) { // else they creep with the ends of the value
            return !(limits.fixed() || isWorth(steps, box[place], from)) || core.set(l, by);
        };
        const auto [low, high] = box[place];
        return move(atLeast(v, static_cast<Value>(left.low)), left.low - low, low) &&
               move(atMost(v, static_cast<Value>(left.high)), high - left.high, high);
    };
    if (curve.x < 0) return keep(curve.y, solveAt(0));
    Span left = box[curve.x];
    while (!left.empty() && solveAt(left.low).empty()) ++left.low;
    if (left.empty()) return failAround(core, box, curve, [&](Number x) { return !solveAt(x).empty(); });
    while (left.high > left.low && solveAt(left.high).empty()) --left.high;
    return keep(curve.x, left);
}

// ---- explanations

// The bounds that count, at that time; one after the other goes back as far as that does no harm: to its root value, or
// by halves. What is learnt from it holds for many values then.
template <class Number>
void ProductSum<Number>::explain(const Core& core, Literal needed, int before, Literals& because) const {
    constexpr int mostHalves = 4;
    Literals bounds;
    const auto add = [&](Variable x) {
        for (const Side side : {lowSide(x), highSide(x)})
            if (const Value bound = core.boundBefore(side, before); bound > core.rootBound(side))
                bounds.push_back({side, bound});
    };
    add(value);
    for (const Variable x : variables) add(x);
    const auto bound = [&](Side side) {
        for (const Literal l : bounds)
            if (l.side == side) return l.bound;
        return core.rootBound(side);
    };
    // What is needed follows when its opposite leaves the sum no value.
    const Literal excluded = ~needed;
    const auto follows = [&](int sign) {
        Box box = boxOf(bound);
        Span limits = wanted(bound);
        const auto place = std::find(variables.begin(), variables.end(), variableOf(excluded.side));
        Span& span = place == variables.end() ? limits : box[place - variables.begin()];
        if (excluded.side & 1)
            span.high = std::min<Number>(span.high, -excluded.bound);
        else
            span.low = std::max<Number>(span.low, excluded.bound);
        const Number limit = sign > 0 ? limits.high : -limits.low;
        return span.empty() || least(box, sign, limit) > limit;
    };
    const int sign = follows(1) ? 1 : -1;
    if (sign > 0 || follows(sign))
        for (Literal& l : bounds) {
            Value tooWeak = core.rootBound(l.side), enough = std::exchange(l.bound, tooWeak);
            if (follows(sign)) continue;
            for (int halves = 0; halves < mostHalves && tooWeak + 1 < enough; ++halves) {
                l.bound = tooWeak + (enough - tooWeak) / 2;
                (follows(sign) ? enough : tooWeak) = l.bound;
            }
            l.bound = enough;
        }
    for (const Literal l : bounds)
        if (l.bound > core.rootBound(l.side)) because.push_back(l);
}

// While all factors are known but one in each product.
template <class Number>
std::optional<Inequality> ProductSum<Number>::inequalityOf(const Core& core, Side moved, int position) const {
    const Box box = boxOf([&](Side side) { return core.boundBefore(side, position); });
    if (!isLinear(box)) return {};
    Inequality result;
    const auto add = [&](Variable x, Value factor) {
        for (Summand& part : result.parts)
            if (part.variable == x) {
                part.factor += factor;
                return;
            }
        result.parts.push_back({factor, x});
    };
    add(value, -1);
    Number rest = constant;
    for (const Monomial& monomial : monomials) {
        Number factor = monomial.factor;
        int open = -1;
        for (auto [place, exponent] : monomial)
            if (box[place].fixed())
                for (; exponent > 0; --exponent) factor *= box[place].low;
            else
                open = place;
        if (open < 0)
            rest += factor;
        else if (factor > valueLimit || factor < -valueLimit)
            return {};
        else
            add(variables[open], static_cast<Value>(factor));
    }
    std::erase_if(result.parts, [](const Summand& part) { return part.factor == 0; });
    // The sum is zero: of its two directions, the one that pushes this side.
    result.limit = -rest;
    if ((result.factorOf(variableOf(moved)) < 0) == (moved & 1)) {
        for (Summand& part : result.parts) part.factor = -part.factor;
        result.limit = rest;
    }
    result.conditions = whyFixed(core, box);
    return result;
}

} // namespace interval::products
