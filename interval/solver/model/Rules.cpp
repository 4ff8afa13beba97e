#include "interval/solver/model/Rules.h"
#include "interval/boxarith/relations.h"
#include "interval/solver/model/Element.h"
#include "interval/solver/model/Largest.h"
#include "interval/solver/model/Relation.h"
#include "interval/solver/model/quadratics.h"
#include <algorithm>
#include <cmath>
#include <utility>

namespace interval {

using boxarith::Ints;
using boxarith::Operation;
using boxarith::Reals;
using boxarith::relations::negated;
using Wide = __int128;

namespace {

// What the key of a term is about; it comes first in the key.
enum About : Value { aboutSum, aboutTerm, aboutOperation, aboutExtreme, aboutReal };

Reals product(Reals a, Reals b) { return boxarith::apply(Operation::times, a, b); }
Reals sum(Reals a, Reals b) { return boxarith::apply(Operation::plus, a, b); }
double widthOf(Reals x) { return x.high - x.low; }
double largestIn(Reals x) { return std::max(std::fabs(x.low), std::fabs(x.high)); }
bool isOne(Reals factor) { return factor == Reals{1, 1}; }

bool isNumber(const WholeSum& sum) { return sum.parts.empty() && sum.products.empty(); }

RealTerms termsOf(Place place) {
    if (variableOf(place.term.side) == 0) {
        const auto number = [&](Side) { return Value{0}; };
        return {{}, realBox(place, number)};
    }
    return {{{{1, 1}, place}}, {0, 0}};
}

} // namespace

std::size_t Rules::KeyHash::operator()(const Key& key) const {
    std::uint64_t hash = 0;
    for (const Value v : key) {
        hash = (hash ^ static_cast<std::uint64_t>(v)) * 0x9E3779B97F4A7C15ull;
        hash ^= hash >> 29;
    }
    return hash;
}

// ---- sums

// Sorts and joins the parts; what is fixed for good counts as a number.
void Rules::normalise(WholeSum& sum) const {
    if (!sum.products.empty()) normaliseProducts(sum);
    std::sort(sum.parts.begin(), sum.parts.end(),
              [](const Summand& a, const Summand& b) { return a.variable < b.variable; });
    std::size_t kept = 0;
    for (std::size_t i = 0; i < sum.parts.size();) {
        Summand joined{0, sum.parts[i].variable};
        for (; i < sum.parts.size() && sum.parts[i].variable == joined.variable; ++i)
            joined.factor = limited(Wide{joined.factor} + sum.parts[i].factor);
        if (core.fixed(joined.variable))
            sum.constant = limited(sum.constant + Wide{joined.factor} * core.low(joined.variable));
        else if (joined.factor != 0)
            sum.parts[kept++] = joined;
    }
    sum.parts.resize(kept);
}

// Every part becomes factor * variable, each variable once. A whole one at its limit may lie far beyond it: it is no
// number.
void Rules::normalise(RealTerms& sum) const {
    for (RealPart& part : sum.parts) {
        const Place place =
            std::exchange(part.place, {interval::term(variableOf(part.place.term.side)), part.place.whole});
        if (place.term.offset != 0) {
            const Reals offset = boxarith::to_reals({place.term.offset, place.term.offset});
            sum.constant = interval::sum(sum.constant, product(part.factor, offset));
        }
        if (place.term.side & 1) part.factor = negated(part.factor);
    }
    std::stable_sort(sum.parts.begin(), sum.parts.end(),
                     [](const RealPart& a, const RealPart& b) { return a.place.term.side < b.place.term.side; });
    std::size_t kept = 0;
    for (std::size_t i = 0; i < sum.parts.size();) {
        RealPart joined = sum.parts[i];
        double largest = largestIn(joined.factor);
        for (++i; i < sum.parts.size() && sum.parts[i].place.term == joined.place.term; ++i) {
            joined.factor = interval::sum(joined.factor, sum.parts[i].factor);
            largest = std::max(largest, largestIn(sum.parts[i].factor));
        }
        const Reals factor = joined.factor;
        if (largestIn(factor) <= decimalDoubt * largest) continue; // 3 * x / 3 - x is 0
        const bool isBeyond = joined.place.whole && std::abs(core.low(joined.place.term)) >= valueLimit;
        if (!core.fixed(joined.place.term) || isBeyond) {
            sum.parts[kept++] = joined;
            continue;
        }
        const Reals value = realBox(joined.place, [&](Side side) { return core.bound(side); });
        sum.constant = interval::sum(sum.constant, product(factor, value));
        if (value.fixed())
            sum.rounding += roundingOf(value.low) * std::fabs(factor.high) + widthOf(factor) * std::fabs(value.low);
    }
    sum.parts.resize(kept);
}

void Rules::add(WholeSum& sum, WholeSum other, bool negative) const {
    if (negative)
        for (Summand& part : other.parts) part.factor = -part.factor;
    sum.constant = limited(Wide{sum.constant} + (negative ? -other.constant : other.constant));
    if (sum.parts.empty())
        sum.parts = std::move(other.parts);
    else
        sum.parts.insert(sum.parts.end(), other.parts.begin(), other.parts.end());
    for (Product& product : other.products)
        sum.products.push_back({negative ? -product.factor : product.factor, product.variables});
}

void Rules::add(RealTerms& sum, RealTerms other, bool negative) const {
    if (negative) other.negate();
    sum.constant = interval::sum(sum.constant, other.constant);
    // The sum of two decimals is rounded, too: it never counts as one that was typed.
    if (sum.rounding > 0 && other.rounding > 0) sum.rounding += roundingOf(sum.constant.low);
    sum.rounding += other.rounding;
    if (sum.parts.empty())
        sum.parts = std::move(other.parts);
    else
        sum.parts.insert(sum.parts.end(), other.parts.begin(), other.parts.end());
}

bool Rules::scale(WholeSum& sum, Value factor) const {
    const auto fits = [&](Value v, Value largest = valueLimit) {
        return Wide{v} * factor <= largest && Wide{v} * factor >= -largest;
    };
    if (!fits(sum.constant)) return false;
    for (const Summand& part : sum.parts)
        if (!fits(part.factor)) return false;
    for (const Product& product : sum.products)
        if (!fits(product.factor, largestFactor)) return false;
    for (Summand& part : sum.parts) part.factor *= factor;
    for (Product& product : sum.products) product.factor *= factor;
    sum.constant *= factor;
    return true;
}

Ints Rules::range(const WholeSum& sum) const {
    Wide low = sum.constant, high = sum.constant;
    for (const Summand& part : sum.parts) {
        const Wide a = Wide{part.factor} * core.low(part.variable), b = Wide{part.factor} * core.high(part.variable);
        low += std::min(a, b);
        high += std::max(a, b);
    }
    bool endless[2]{};
    for (const Product& product : sum.products) {
        constexpr Wide far = Wide{1} << 64;
        Wide least = product.factor, most = product.factor;
        for (const Variable x : product.variables) {
            if (x == 0) break;
            const Wide a = core.low(x), b = core.high(x);
            const auto [next, last] = std::minmax({least * a, least * b, most * a, most * b});
            least = std::max(next, -far);
            most = std::min(last, far);
        }
        endless[0] |= least == -far;
        endless[1] |= most == far;
        low += least;
        high += most;
    }
    return {endless[0] ? -valueLimit : limited(low), endless[1] ? valueLimit : limited(high)};
}

// ---- values

WholeSum Rules::whole(Operand operand) {
    if (operand.type != Type::boolean) return std::move(operand.whole);
    const Literal l = operand.truth;
    const Variable x = variableOf(l.side);
    if (core.isTrue(l)) return {{}, 1};
    if (core.isFalse(l)) return {{}, 0};
    if (core.low(x) == 0 && core.high(x) == 1) return l.side & 1 ? WholeSum{{{-1, x}}, 1} : WholeSum{{{1, x}}, 0};
    // A bound of some variable: a boolean that says the same.
    const Key key{aboutTerm, l.side, l.bound};
    if (const auto known = terms.find(key); known != terms.end()) return sumOf(known->second);
    const Variable b = core.newBoolean();
    core.addClause({fails(b), l});
    core.addClause({holds(b), ~l});
    terms[key] = interval::term(b);
    return {{{1, b}}, 0};
}

RealTerms Rules::real(Operand operand) {
    if (operand.type == Type::real) return std::move(operand.real);
    WholeSum sum = whole(std::move(operand));
    normalise(sum);
    join(sum);
    RealTerms result;
    result.constant = boxarith::to_reals({sum.constant, sum.constant});
    for (const Summand& part : sum.parts)
        result.parts.push_back(
            {boxarith::to_reals({part.factor, part.factor}), Place{interval::term(part.variable), true}});
    return result;
}

Term Rules::termOf(WholeSum sum) {
    normalise(sum);
    join(sum);
    if (sum.parts.empty()) return core.constant(sum.constant);
    const Summand first = sum.parts[0];
    if (sum.parts.size() == 1 && std::abs(first.factor) == 1)
        return {first.factor > 0 ? lowSide(first.variable) : highSide(first.variable), sum.constant};
    Key key{aboutSum};
    for (const Summand& part : sum.parts) key.insert(key.end(), {part.factor, part.variable});
    const Value constant = std::exchange(sum.constant, 0);
    if (const auto known = terms.find(key); known != terms.end()) return known->second + constant;
    const Ints box = range(sum);
    const Variable x = core.newVariable(box.low, box.high);
    sum.parts.push_back({-1, x});
    requireZero(std::move(sum), noLiteral);
    return (terms[std::move(key)] = interval::term(x)) + constant;
}

Place Rules::placeOf(RealTerms sum) {
    normalise(sum);
    if (sum.parts.empty()) {
        const Value low = cellOf(sum.constant.low), high = cellOf(sum.constant.high);
        if (low == high) return {core.constant(low), false};
        return {interval::term(core.newVariable(low, high, Kind::real)), false};
    }
    if (sum.parts.size() == 1 && sum.constant == Reals{0, 0}) {
        const RealPart& part = sum.parts[0];
        if (isOne(part.factor)) return part.place;
        if (isOne(negated(part.factor))) return {-part.place.term, part.place.whole};
    }
    Reals box = sum.constant;
    for (const RealPart& part : sum.parts)
        box =
            interval::sum(box, product(part.factor, realBox(part.place, [&](Side side) { return core.bound(side); })));
    const Place result = resultPlace(box, nullptr);
    sum.parts.push_back({{-1, -1}, result});
    requireAtMostZero(std::move(sum), RealSum::Relation::equal, noLiteral);
    return result;
}

// The same number as a real variable.
Place Rules::realPlace(Place place) {
    if (!place.whole) return place;
    if (variableOf(place.term.side) == 0) {
        const Reals number = boxarith::to_reals({place.term.offset, place.term.offset});
        return {core.constant(cellOf(number.low)), false};
    }
    const Key key{aboutReal, place.term.side, place.term.offset};
    if (const auto known = terms.find(key); known != terms.end()) return {known->second, false};
    const Place result = resultPlace(realBox(place, [&](Side side) { return core.bound(side); }), nullptr);
    RealTerms difference = termsOf(place);
    difference.parts.push_back({{-1, -1}, result});
    requireAtMostZero(std::move(difference), RealSum::Relation::equal, noLiteral);
    terms[key] = result.term;
    return result;
}

Term Rules::resultTerm(Ints box, const Operand* wanted) {
    if (wanted != nullptr && wanted->type == Type::whole && wanted->whole.parts.size() == 1 &&
        std::abs(wanted->whole.parts[0].factor) == 1) {
        const Summand& part = wanted->whole.parts[0];
        return {part.factor > 0 ? lowSide(part.variable) : highSide(part.variable), wanted->whole.constant};
    }
    return interval::term(core.newVariable(box.low, box.high));
}

Place Rules::resultPlace(Reals box, const Operand* wanted) {
    if (wanted != nullptr && wanted->type == Type::real && wanted->real.parts.size() == 1 &&
        !wanted->real.parts[0].place.whole && isOne(wanted->real.parts[0].factor) &&
        wanted->real.constant == Reals{0, 0})
        return wanted->real.parts[0].place;
    return {interval::term(core.newVariable(cellOf(box.low), cellOf(box.high), Kind::real)), false};
}

// ---- operations

Operand Rules::apply(Operation operation, Operand x, Operand y, const Operand* wanted, Literals* defined) {
    switch (operation) {
    case Operation::minimum:
    case Operation::maximum: {
        std::vector<Operand> both;
        both.push_back(std::move(x));
        both.push_back(std::move(y));
        return extreme(std::move(both), operation == Operation::maximum, wanted);
    }
    case Operation::positive:
    case Operation::absolute: { // max(x, 0), max(x, -x)
        Operand other = WholeSum{};
        if (operation == Operation::absolute) {
            if (x.type == Type::boolean) x = whole(std::move(x));
            other = x;
            other.real.negate();
            scale(other.whole, -1);
        }
        return apply(Operation::maximum, std::move(x), std::move(other), wanted, defined);
    }
    default:
        break;
    }
    const bool real = x.type == Type::real || y.type == Type::real || !boxarith::keeps_whole(operation);
    if (!real) return applyWhole(operation, whole(std::move(x)), whole(std::move(y)), wanted, defined);
    const bool toWhole = operation == Operation::floor || operation == Operation::ceil;
    return applyReal(operation, this->real(std::move(x)), this->real(std::move(y)), toWhole, wanted, defined);
}

bool Rules::isBit(Term term) const { return core.low(term) >= 0 && core.high(term) <= 1; }

bool Rules::isBit(const WholeSum& sum) const {
    const Ints box = range(sum);
    return sum.products.empty() && box.low >= 0 && box.high <= 1;
}

// x op y never has a value.
void Rules::leaveUndefined(Literals* defined) {
    if (defined != nullptr)
        defined->push_back(never);
    else
        core.addClause({});
}

// A product or power of sums as one sum of products, where that works. Otherwise x and y become factors.
std::optional<WholeSum> Rules::multiply(Operation operation, WholeSum& x, WholeSum& y) {
    if (isNumber(x) && isNumber(y)) {
        const Ints result = boxarith::apply(operation, range(x), range(y));
        const auto open = [this](WholeSum& number) { // a sum has no room for the result, a product has
            number = sumOf(interval::term(core.newVariable(number.constant, number.constant)));
        };
        if (!result.empty() && std::max(std::abs(result.low), std::abs(result.high)) >= valueLimit) {
            open(x);
            if (operation == Operation::times) open(y);
        }
    }
    if (operation == Operation::times) {
        if (isNumber(x)) std::swap(x, y);
        if (isNumber(y) && scale(x, y.constant)) return std::move(x);
        x = factorOf(std::move(x));
        y = factorOf(std::move(y));
        return isBit(x) || isBit(y) ? std::nullopt : expand(x, y);
    }
    if (!isNumber(y) || y.constant < 1 || y.constant > mostFactors || isBit(x)) return std::nullopt;
    x = factorOf(std::move(x));
    std::optional<WholeSum> power = x;
    for (Value i = 1; power && i < y.constant; ++i) power = expand(*power, x);
    return power;
}

// What was asked before, with the condition under which it has a value.
std::optional<Term> Rules::recall(const Key& key, Literals* defined) {
    const auto known = terms.find(key);
    if (known == terms.end()) return std::nullopt;
    if (const auto condition = truths.find(key); condition != truths.end()) {
        if (defined != nullptr)
            defined->push_back(condition->second);
        else
            require(condition->second, noLiteral);
    }
    return known->second;
}

Operand Rules::applyWhole(Operation operation, WholeSum x, WholeSum y, const Operand* wanted, Literals* defined) {
    normalise(x);
    normalise(y);
    if (operation == Operation::floor || operation == Operation::ceil) return x;
    if (operation == Operation::times || operation == Operation::power)
        if (std::optional<WholeSum> product = multiply(operation, x, y)) return std::move(*product);

    const Ints xs = range(x), ys = range(y), values = boxarith::apply(operation, xs, ys);
    if (values.empty()) {
        leaveUndefined(defined);
        return WholeSum{};
    }
    if (xs.fixed() && ys.fixed() && values.fixed()) return WholeSum{{}, values.low};
    const bool total = defined == nullptr || boxarith::always_defined(operation, xs, ys);
    if (operation == Operation::divide && total && isNumber(y)) { // y * result = x
        const Term result = resultTerm(values, wanted);
        WholeSum product = sumOf(result);
        scale(product, y.constant);
        add(product, std::move(x), true);
        requireZero(std::move(product), noLiteral);
        return sumOf(result);
    }

    Term a = termOf(std::move(x)), b = termOf(std::move(y));
    if (operation == Operation::times) {
        if (isBit(b) || (!isBit(a) && b.side < a.side)) std::swap(a, b);
        if (a == b) {
            operation = Operation::power;
            b = core.constant(2);
        } else if (isBit(a) && isBit(b)) {
            return whole(Operand(all({atLeast(a, 1), atLeast(b, 1)})));
        }
    }
    const Key key{aboutOperation, static_cast<Value>(codeOf(operation)), a.side, a.offset, b.side, b.offset};
    if (const std::optional<Term> known = recall(key, defined)) return sumOf(*known);

    Term result;
    if (operation == Operation::times && isBit(a)) { // the other factor or nothing
        result = resultTerm(values, wanted);
        WholeSum difference = sumOf(result);
        add(difference, sumOf(b), true);
        requireZero(std::move(difference), atLeast(a, 1));
        requireZero(sumOf(result), atMost(a, 0));
    } else if (operation == Operation::modulo && ys.fixed() && ys.low > 0 && xs.low > -valueLimit &&
               xs.high < valueLimit) {
        result = resultTerm(values, wanted);
        requireRemainder(a, ys.low, result);
    } else if (total) {
        result = resultTerm(values, wanted);
        Relation::post(core, operation, {a, true}, {b, true}, {result, true}, always);
    } else {
        const Literal has = holds(core.newBoolean());
        result = resultTerm(values.hull({0, 0}), nullptr);
        Relation::post(core, operation, {a, true}, {b, true}, {result, true}, has);
        requireZero(sumOf(result), ~has);
        defined->push_back(has);
        truths[key] = has;
    }
    terms[key] = result;
    return sumOf(result);
}

// x = divisor * quotient + remainder: as a sum it tells what two times of day have to do with each other.
void Rules::requireRemainder(Term x, Value divisor, Term remainder) {
    require(atLeast(remainder, 0), noLiteral);
    require(atMost(remainder, divisor - 1), noLiteral);
    const auto quotient = [divisor](Value v) { return products::floorOf(v, divisor); };
    WholeSum zero{{{divisor, core.newVariable(quotient(core.low(x)), quotient(core.high(x)))}}};
    add(zero, sumOf(remainder), false);
    add(zero, sumOf(x), true);
    requireZero(std::move(zero), noLiteral);
}

Operand Rules::applyReal(Operation operation, RealTerms x, RealTerms y, bool toWhole, const Operand* wanted,
                         Literals* defined) {
    normalise(x);
    normalise(y);
    if (operation == Operation::times) {
        if (x.parts.empty()) std::swap(x, y);
        if (y.parts.empty()) {
            for (RealPart& part : x.parts) part.factor = product(part.factor, y.constant);
            x.rounding = x.rounding * std::fabs(y.constant.high) + y.rounding * std::fabs(x.constant.high);
            x.constant = product(x.constant, y.constant);
            return x;
        }
    }
    if (operation == Operation::divide && y.parts.empty() && !y.constant.contains(0)) { // y * result = x
        x = inWhole(x);
        const Reals inverse = boxarith::apply(Operation::divide, {1, 1}, y.constant);
        if (inverse.fixed() || scaledParts(x))
            return applyReal(Operation::times, std::move(x), {{}, inverse, widthOf(inverse)}, false, wanted, defined);
        Reals values = x.constant;
        for (const RealPart& part : x.parts)
            values = sum(values, product(part.factor, realBox(part.place, [&](Side s) { return core.bound(s); })));
        const Place result = resultPlace(boxarith::apply(Operation::divide, values, y.constant), wanted);
        x.parts.push_back({negated(y.constant), result});
        requireAtMostZero(std::move(x), RealSum::Relation::equal, noLiteral);
        return termsOf(result);
    }

    if (operation == Operation::times || operation == Operation::power || operation == Operation::absolute)
        if (std::optional<RealTerms> whole = wholeResult(operation, x, y, defined)) return std::move(*whole);

    Place a = placeOf(std::move(x)), b = placeOf(std::move(y));
    if (operation == Operation::times) {
        if (b.whole && isBit(b.term)) std::swap(a, b);
        if (a == b) {
            operation = Operation::power;
            b = {core.constant(2), true};
        }
    }
    const auto bound = [&](Side side) { return core.bound(side); };
    const Reals as = realBox(a, bound), bs = realBox(b, bound), values = boxarith::apply(operation, as, bs);
    if (values.empty()) {
        leaveUndefined(defined);
        return toWhole ? Operand(WholeSum{}) : Operand(RealTerms{});
    }
    const bool total = defined == nullptr || boxarith::always_defined(operation, as, bs);
    const Operand* given = total ? wanted : nullptr;
    const Reals box = total ? values : values.hull({0, 0});
    const Place result = toWhole ? Place{resultTerm(boxarith::to_ints(box), given), true} : resultPlace(box, given);
    const Operand answer = toWhole ? Operand(sumOf(result.term)) : Operand(termsOf(result));

    if (operation == Operation::times && a.whole && isBit(a.term)) {
        RealTerms difference = termsOf(result);
        add(difference, termsOf(b), true);
        requireAtMostZero(std::move(difference), RealSum::Relation::equal, atLeast(a.term, 1));
        requireAtMostZero(termsOf(result), RealSum::Relation::equal, atMost(a.term, 0));
        return answer;
    }
    const Literal has = total ? always : holds(core.newBoolean());
    Relation::post(core, operation, a, b, result, has);
    if (!total) {
        requireComparison(codeEqual, answer, WholeSum{}, ~has);
        defined->push_back(has);
    }
    return answer;
}

Operand Rules::extreme(std::vector<Operand> operands, bool largest, const Operand* wanted) {
    if (operands.size() == 1) return std::move(operands[0]);
    const bool real =
        std::any_of(operands.begin(), operands.end(), [](const Operand& o) { return o.type == Type::real; });
    if (real) {
        Value scale = 1;
        if (std::optional<std::vector<Operand>> whole = scaledAlike(operands, scale))
            return divided(extreme(std::move(*whole), largest, nullptr), scale);
    }
    std::vector<Term> candidates;
    for (Operand& operand : operands) {
        const Term term =
            real ? realPlace(placeOf(this->real(std::move(operand)))).term : termOf(whole(std::move(operand)));
        candidates.push_back(largest ? term : -term);
    }
    std::sort(candidates.begin(), candidates.end(),
              [](Term a, Term b) { return a.side != b.side ? a.side < b.side : a.offset > b.offset; });
    candidates.erase(std::unique(candidates.begin(), candidates.end(), [](Term a, Term b) { return a.side == b.side; }),
                     candidates.end());
    Key key{aboutExtreme, real};
    Value low = -valueLimit, high = -valueLimit;
    for (const Term& term : candidates) {
        key.insert(key.end(), {term.side, term.offset});
        low = std::max(low, core.low(term));
        high = std::max(high, core.high(term));
    }
    const auto answer = [&](Term result) {
        if (!largest) result = -result;
        return real ? Operand(termsOf({result, false})) : Operand(sumOf(result));
    };
    if (candidates.size() == 1) return answer(candidates[0]);
    if (const auto known = terms.find(key); known != terms.end()) return answer(known->second);

    Term result;
    if (real) {
        const Reals box = largest ? Reals{cellLow(low), cellHigh(high)} : negated(Reals{cellLow(low), cellHigh(high)});
        result = resultPlace(box, wanted).term;
    } else {
        result = resultTerm(largest ? Ints{low, high} : Ints{-high, -low}, wanted);
    }
    if (!largest) result = -result;
    Largest::post(core, std::move(candidates), result);
    terms[std::move(key)] = result;
    return answer(result);
}

Operand Rules::element(std::vector<Term> elements, Type type, Term index, const Operand* wanted) {
    if (core.fixed(index) && core.low(index) >= 0 && core.low(index) < static_cast<Value>(elements.size())) {
        const Term found = elements[core.low(index)];
        if (type == Type::boolean) return atLeast(found, 1);
        return type == Type::real ? Operand(termsOf({found, false})) : Operand(sumOf(found));
    }
    Value low = valueLimit, high = -valueLimit;
    const Value last = std::min<Value>(core.high(index), static_cast<Value>(elements.size()) - 1);
    for (Value i = std::max<Value>(core.low(index), 0); i <= last; ++i) {
        low = std::min(low, core.low(elements[i]));
        high = std::max(high, core.high(elements[i]));
    }
    Term result;
    if (type == Type::boolean)
        result = interval::term(core.newVariable(low, high, Kind::boolean));
    else if (type == Type::real)
        result = resultPlace({cellLow(low), cellHigh(high)}, wanted).term;
    else
        result = resultTerm({low, high}, wanted);
    Element::post(core, std::move(elements), index, result);
    if (type == Type::boolean) return atLeast(result, 1);
    return type == Type::real ? Operand(termsOf({result, false})) : Operand(sumOf(result));
}

} // namespace interval
