#include "interval/solver/model/ProductSum.h"

namespace interval::products {

// Gives the variables their places.
template <class Number>
static BoxedPolynomial<Number> polynomialOf(const WholeSum& sum, std::vector<Variable>& variables) {
    std::vector<Monomial<Number>> monomials;
    const auto multiply = [&](Variable x) {
        const auto found = std::find(variables.begin(), variables.end(), x);
        const auto place = static_cast<int>(found - variables.begin());
        if (found == variables.end()) variables.push_back(x);
        monomials.back().multiply(place);
    };
    for (const Product& product : sum.products) {
        monomials.push_back({product.factor});
        for (const Variable x : product.variables)
            if (x != 0) multiply(x);
    }
    for (const Summand& part : sum.parts) {
        monomials.push_back({part.factor});
        multiply(part.variable);
    }
    return {std::move(monomials), sum.constant, variables.size()};
}

template <class Number>
ProductSum<Number>::ProductSum(const WholeSum& sum, Variable value)
    : polynomial(polynomialOf<Number>(sum, variables)), value(value) {}

template <class Number>
template <class BoundOf>
Box<Number> ProductSum<Number>::boxOf(BoundOf bound) const {
    Box<Number> box;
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

static void addBounds(const Core& core, Variable x, Literals& because) {
    for (const Side side : {lowSide(x), highSide(x)})
        if (core.bound(side) > core.rootBound(side)) because.push_back({side, core.bound(side)});
}

// That the fixed variables are what they are.
template <class Number>
Literals ProductSum<Number>::whyFixed(const Core& core, const Box<Number>& box) const {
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

// ---- narrowing

template <class Number>
bool ProductSum<Number>::propagate(Core& core, const Statement& by) {
    const auto now = [&](Side side) { return core.bound(side); };
    Box<Number> box = boxOf(now);
    if (!core.set(atLeast(value, limited(polynomial.least(box, 1))), by) ||
        !core.set(atMost(value, limited(-polynomial.least(box, -1))), by))
        return false;
    Places open = openIn(box, variables.size());
    if (open.count == 0) return true;
    const bool linear = polynomial.isLinear(box);
    for (const int place : open)
        for (const int end : {1, -1})
            if (!shave(core, box, place, end, linear, by)) return false;
    open = openIn(box, variables.size());
    if (open.count == 0) return true; // its own moves call it again
    return open.count <= 2 ? settle(core, box, open, by) : keepMultiples(core, box);
}

// Creeping costs more than it tells: so a move takes some share of the values, or of the way from zero.
template <class Number>
static bool isWorth(Number steps, Span<Number> span, Number from) {
    constexpr int leastShare = 20;
    return steps * leastShare >= std::min(span.high - span.low, from < 0 ? -from : from);
}

// Moves one end of a variable inward as far as the sum needs it to come back within its limits. While the sum is linear
// it may creep: the core sees what that comes to.
template <class Number>
bool ProductSum<Number>::shave(Core& core, Box<Number>& box, int place, int end, bool creeps,
                               const Statement& by) const {
    const Span<Number> limits = wanted([&](Side side) { return core.bound(side); });
    for (const int sign : {1, -1}) {
        const Number limit = sign > 0 ? limits.high : -limits.low;
        if (limit >= beyond || box[place].fixed()) continue;
        const Span<Number> rise = polynomial.slope(place, box);
        const Number fall = sign * end > 0 ? -rise.low : rise.high; // for each step inward, at most
        if (fall <= 0) continue;
        Box<Number> side = box;
        const Number from = end > 0 ? box[place].low : box[place].high;
        side[place] = {from, from};
        const Number excess = polynomial.least(side, sign) - limit;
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

namespace {

// What is open in a polynomial: variables that stand alone, with a factor each, and products.
template <class Number>
struct OpenParts {
    Number rest;                                 // of what is known
    std::array<Number, mostVariables> factors{}; // of those that stand alone, too
    std::array<bool, mostVariables> inProducts{};
    Number divisorOfProducts = 0; // 0: there are none

    OpenParts(const BoxedPolynomial<Number>& polynomial, const Box<Number>& box) : rest(polynomial.constantPart()) {
        for (const Monomial<Number>& monomial : polynomial.parts()) {
            const Monomial<Number> open = monomial.within(box);
            if (open.count == 0) {
                rest += open.factor;
            } else if (open.degree() == 1) {
                factors[open.powers[0].place] += open.factor;
            } else {
                divisorOfProducts = commonDivisor(divisorOfProducts, open.factor);
                for (const auto& power : open) inProducts[power.place] = true;
            }
        }
    }

    // Of all of them but one variable that stands alone; -1: of all.
    Number divisorWithout(int skipped) const {
        Number divisor = divisorOfProducts;
        for (int place = 0; place < static_cast<int>(mostVariables); ++place)
            if (place != skipped) divisor = commonDivisor(divisor, factors[place]);
        return divisor;
    }
};

} // namespace

// Where all other parts are multiples of a number, what remains for a variable, or for the value, comes in steps.
template <class Number>
bool ProductSum<Number>::keepMultiples(Core& core, const Box<Number>& box) const {
    constexpr Value largestStep = Value{1} << 62; // two numbers below it have a product of 128 bits
    const OpenParts<Number> open(polynomial, box);
    if (open.divisorOfProducts == 1) return true;
    if (!core.fixed(value)) {
        const Number step = open.divisorWithout(-1);
        return step <= 1 || round(core, value, open.rest, step, whyFixed(core, box));
    }
    if (core.low(value) <= -valueLimit || core.low(value) >= valueLimit) return true; // or beyond
    const Number wanted = core.low(value) - open.rest;
    for (int place = 0; place < static_cast<int>(variables.size()); ++place) {
        const Number factor = open.factors[place];
        if (open.inProducts[place] || factor == 0) continue;
        Number step = open.divisorWithout(place);
        if (step <= 1) continue;
        const Number divisor = commonDivisor(step, factor);
        Literals because = whyFixed(core, box);
        addBounds(core, value, because);
        if (wanted % divisor != 0) return core.fail(because);
        step /= divisor;
        if (step == 1 || step > largestStep) continue;
        const Number first = static_cast<Number>(static_cast<__int128>(wanted / divisor % step) *
                                                 inverseOf<Number>(factor / divisor, step) % step);
        if (!round(core, variables[place], first, step, because)) return false;
    }
    return true;
}

// x is `rest` and a multiple of `step`.
template <class Number>
bool ProductSum<Number>::round(Core& core, Variable x, Number rest, Number step, const Literals& known) const {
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

// Whether the open variables can be zero, all of them. If not, nothing is left.
template <class Number>
bool ProductSum<Number>::mayBeZeros(Core& core, const Box<Number>& box, const Places& open) const {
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

// None of x's values has a solution. Mostly none around them has one, either: that is learnt for all of them, as far as
// the numbers have room there.
template <class Number>
template <class HasSolution>
bool ProductSum<Number>::failAround(Core& core, const Box<Number>& box, const Curve<Number>& curve,
                                    HasSolution hasSolution) const {
    constexpr int most = 64;
    const Variable x = variables[curve.x];
    const Number first = core.rootBound(lowSide(x)), last = -core.rootBound(highSide(x));
    const Span<Number> ys = curve.y < 0 ? Span<Number>{0, 0} : box[curve.y];
    const auto isExcluded = [&](Number x) {
        return curve.sizeAt(x, ys) < static_cast<double>(beyond / 2) && !hasSolution(x);
    };
    auto [low, high] = box[curve.x];
    for (int i = 0; i < most && low > first && isExcluded(low - 1); ++i) --low;
    for (int i = 0; i < most && high < last && isExcluded(high + 1); ++i) ++high;
    Literals because = whyFixed(core, box);
    addBounds(core, value, because);
    if (curve.y >= 0) addBounds(core, variables[curve.y], because);
    if (low > first) because.push_back(atLeast(x, static_cast<Value>(low)));
    if (high < last) because.push_back(atMost(x, static_cast<Value>(high)));
    return core.fail(because);
}

// At most two variables are open: tries the one with fewer values until the other one has a solution, from both ends.
template <class Number>
bool ProductSum<Number>::settle(Core& core, const Box<Number>& box, const Places& open, const Statement& by) const {
    const Number mostTried = core.level() == 0 ? 1 << 19 : 1 << 13; // the search divides what is wider
    Curve<Number> curve(polynomial, box, open);
    const auto width = [&](int place) { return place < 0 ? 0 : box[place].high - box[place].low; };
    if (!curve.isSolvable() || (curve.degreeOfX <= 2 && width(curve.x) > width(curve.y))) curve.swap();
    if (curve.isPlainLine()) return true;
    const Span<Number> limits = wanted([&](Side side) { return core.bound(side); });
    if (limits.fixed() && curve.isOfUnequalSquares(limits.low) && !mayBeZeros(core, box, open)) return false;
    if (!curve.isSolvable() || width(curve.x) > mostTried) return keepMultiples(core, box);
    const Span<Number> ys = curve.y < 0 ? Span<Number>{0, 0} : box[curve.y];
    const auto solveAt = [&](Number x) { return curve.solveAt(x, limits, ys); };
    const auto keep = [&](int place, Span<Number> left) {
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
    Span<Number> left = box[curve.x];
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
        Box<Number> box = boxOf(bound);
        Span<Number> limits = wanted(bound);
        const auto place = std::find(variables.begin(), variables.end(), variableOf(excluded.side));
        Span<Number>& span = place == variables.end() ? limits : box[place - variables.begin()];
        if (excluded.side & 1)
            span.high = std::min<Number>(span.high, -excluded.bound);
        else
            span.low = std::max<Number>(span.low, excluded.bound);
        const Number limit = sign > 0 ? limits.high : -limits.low;
        return span.empty() || polynomial.least(box, sign, limit) > limit;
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
    const Box<Number> box = boxOf([&](Side side) { return core.boundBefore(side, position); });
    if (!polynomial.isLinear(box)) return {};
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
    Number rest = polynomial.constantPart();
    for (const Monomial<Number>& monomial : polynomial.parts()) {
        const Monomial<Number> open = monomial.within(box);
        if (open.count == 0)
            rest += open.factor;
        else if (open.factor > valueLimit || open.factor < -valueLimit)
            return {};
        else
            add(variables[open.powers[0].place], static_cast<Value>(open.factor));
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

template class ProductSum<Value>;
template class ProductSum<__int128>;

} // namespace interval::products
