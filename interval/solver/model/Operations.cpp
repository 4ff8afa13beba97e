/*
 * Turns one operation on unfolded operands into a result operand plus the rules and statements
 * that tie it to the core. `apply` sends minimum, maximum and what rests on them to `extreme`, and
 * the rest to `applyWhole` or `applyReal`; the real way first tries to scale its operands to whole
 * numbers and falls back on `relate`. Sums and products stay open as long as they can, and a
 * result gets a variable where they can't. `results`, `extremes` and `reals` remember what was
 * built, so equal questions share a variable. `wanted` offers a variable to hold the result, and
 * `defined` collects the conditions under which there is one.
 */
#include "interval/solver/model/Operations.h"
#include "interval/boxarith/relations.h"
#include "interval/solver/model/Element.h"
#include "interval/solver/model/Relation.h"
#include "interval/solver/model/quadratics.h"
#include "interval/solver/model/sums.h"
#include "interval/solver/statements/Largest.h"
#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace interval {

using boxarith::Ints;
using boxarith::Operation;
using boxarith::Reals;
using boxarith::relations::negated;

bool Operations::isBit(Term term) const { return core.low(term) >= 0 && core.high(term) <= 1; }

// Products are looked at apart from the range, so x * y isn't taken for a bit here even where its
// values are just 0 and 1.
bool Operations::isBit(const WholeSum& sum) const {
    const Ints box = rangeOf(core, sum);
    return sum.products.empty() && box.low >= 0 && box.high <= 1;
}

// Uses the wanted variable itself where the wanted sum is that variable or its negative plus a
// constant: for 5 - x it answers the high side of x with offset 5. The box counts for a new
// variable alone; a wanted one keeps its own bounds, so the caller's rules have to tie it to the
// operands.
Term Operations::resultTerm(Ints box, const Operand* wanted) {
    if (wanted != nullptr && wanted->type == Type::whole && wanted->whole.parts.size() == 1 &&
        std::abs(wanted->whole.parts[0].factor) == 1) {
        const Summand& part = wanted->whole.parts[0];
        return {part.factor > 0 ? lowSide(part.variable) : highSide(part.variable), wanted->whole.constant};
    }
    return interval::term(core.newVariable(box.low, box.high));
}

// Stricter than `resultTerm`: a wanted real is taken over if it is one real variable with factor 1
// and constant 0. With another factor or a constant a place couldn't stand for it, and a new
// variable is made.
Place Operations::resultPlace(Reals box, const Operand* wanted) {
    if (wanted != nullptr && wanted->type == Type::real && wanted->real.parts.size() == 1 &&
        !wanted->real.parts[0].place.whole && isOne(wanted->real.parts[0].factor) &&
        wanted->real.constant == Reals{0, 0})
        return wanted->real.parts[0].place;
    return {interval::term(core.newVariable(cellOf(box.low), cellOf(box.high), Kind::real)), false};
}

// The same number as a real variable.
Place Operations::realPlace(Place place) {
    if (!place.whole) return place;
    // Side of variable 0 means a plain number, which becomes a constant of the core and needs
    // neither a rule nor an entry in `reals`.
    if (variableOf(place.term.side) == 0) {
        const Reals number = boxarith::to_reals({place.term.offset, place.term.offset});
        return {core.constant(cellOf(number.low)), false};
    }
    // One real twin for each whole term: asking again must give the same variable, or terms that
    // are equal would look different to `keepLargest` and to the keys of `extremes`.
    const Key key{place.term.side, place.term.offset};
    if (const Term* known = reals.find(key)) return {*known, false};
    const Place result = resultPlace(realBox(place, [&](Side side) { return core.bound(side); }), nullptr);
    RealTerms difference = termsOf(place);
    // Whole term minus twin is 0, without a condition, so bounds found for one reach the other.
    difference.parts.push_back({{-1, -1}, result});
    rules.requireZero(std::move(difference), noLiteral);
    reals[key] = result.term;
    return result;
}

Operand Operations::apply(Operation operation, Operand x, Operand y, const Operand* wanted, Literals* defined) {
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
        // The negation below works on the whole and the real part of an operand, not on its truth,
        // so a boolean has to become a sum first.
        if (operation == Operation::absolute) {
            if (x.type == Type::boolean) x = rules.whole(std::move(x));
            other = x;
            // Both parts are negated without asking for the type, since the one that isn't in use
            // is empty.
            other.real.negate();
            scale(other.whole, -1);
        }
        return apply(Operation::maximum, std::move(x), std::move(other), wanted, defined);
    }
    default:
        break;
    }
    // Two whole operands still take the real way if the operation can lead out of the whole
    // numbers.
    const bool real = x.type == Type::real || y.type == Type::real || !boxarith::keeps_whole(operation);
    if (!real) return applyWhole(operation, rules.whole(std::move(x)), rules.whole(std::move(y)), wanted, defined);
    return applyReal(operation, rules.real(std::move(x)), rules.real(std::move(y)), wanted, defined);
}

// The factors of products are single variables: what a difference of times may be says more than both times.
WholeSum Operations::factorOf(WholeSum sum) {
    // A sum with at most one variable, such as 3 * x + 5, stays as it is. From two on, the linear
    // part and its constant move into one new term, while products already in the sum are kept
    // beside it.
    if (sum.parts.size() < 2) return sum;
    WholeSum linear{std::move(sum.parts), std::exchange(sum.constant, 0)};
    sum.parts.clear();
    add(sum, sumOf(rules.termOf(std::move(linear))), false);
    return sum;
}

// x op y never has a value.
void Operations::leaveUndefined(Literals* defined) {
    // With a list, the caller learns that the condition for a value can't hold and may live with
    // that. Without one the value is required, and the empty clause makes the whole model
    // unsolvable.
    if (defined != nullptr)
        defined->push_back(never);
    else
        core.addClause({});
}

// A product or power of sums as one sum of products, where that works. Otherwise x and y become factors.
std::optional<WholeSum> Operations::multiply(Operation operation, WholeSum& x, WholeSum& y) {
    if (isNumber(x) && isNumber(y)) {
        const Ints result = boxarith::apply(operation, rangeOf(core, x), rangeOf(core, y));
        const auto open = [this](WholeSum& number) { // a sum has no room for the result, a product has
            number = sumOf(interval::term(core.newVariable(number.constant, number.constant)));
        };
        // The exponent of a power stays a number, since the steps further down read it from
        // `y.constant`.
        if (!result.empty() && std::max(std::abs(result.low), std::abs(result.high)) >= valueLimit) {
            open(x);
            if (operation == Operation::times) open(y);
        }
    }
    if (operation == Operation::times) {
        // Brings a lone number to the right, where it just scales the other sum. If the scaled
        // factors don't fit, the product goes on as one of two factors.
        if (isNumber(x)) std::swap(x, y);
        if (isNumber(y) && scale(x, y.constant)) return std::move(x);
        x = factorOf(std::move(x));
        y = factorOf(std::move(y));
        // Products with a bit are left to `applyWhole`, which has simpler rules for them. Note
        // that x and y have been changed by now, and the caller goes on with these factors.
        return isBit(x) || isBit(y) ? std::nullopt : expand(core, x, y);
    }
    // Exponents from 1 to `mostFactors` can be written out as products; others, or an exponent
    // that isn't fixed, need a statement of their own.
    if (!isNumber(y) || y.constant < 1 || y.constant > mostFactors || isBit(x)) return std::nullopt;
    x = factorOf(std::move(x));
    std::optional<WholeSum> power = x;
    // For x ^ 3 it runs twice: x * x, then that times x. It stops as soon as one step can't be
    // expanded.
    for (Value i = 1; power && i < y.constant; ++i) power = expand(core, *power, x);
    return power;
}

// What was asked before, with the condition under which it has a value.
std::optional<Term> Operations::recall(const Key& key, Literals* defined) {
    const Result* known = results.find(key);
    if (known == nullptr) return std::nullopt;
    // The first asker may have accepted a missing value while this one doesn't: then the stored
    // condition is now required outright.
    if (known->has != always) {
        if (defined != nullptr)
            defined->push_back(known->has);
        else
            rules.truths.require(known->has, noLiteral);
    }
    return known->term;
}

Operand Operations::applyWhole(Operation operation, WholeSum x, WholeSum y, const Operand* wanted, Literals* defined) {
    normalise(core, x);
    normalise(core, y);
    // Whole numbers are their own floor and ceiling.
    if (operation == Operation::floor || operation == Operation::ceil) return x;
    if (operation == Operation::times || operation == Operation::power)
        if (std::optional<WholeSum> product = multiply(operation, x, y)) return std::move(*product);

    const Ints xs = rangeOf(core, x), ys = rangeOf(core, y), values = boxarith::apply(operation, xs, ys);
    // No pair of values from the two ranges has a result. The 0 answered here merely fills the
    // place.
    if (values.empty()) {
        leaveUndefined(defined);
        return WholeSum{};
    }
    if (xs.fixed() && ys.fixed() && values.fixed()) return WholeSum{{}, values.low};
    // Total means that the result needs no condition: either nobody collects one, so that a value
    // is required, or all values in the ranges have a result.
    const bool total = defined == nullptr || boxarith::always_defined(operation, xs, ys);
    // The result is whole, so this also holds x to multiples of y: for x / 3 the rule is 3 *
    // result - x = 0, and x = 6 gives 2. As a sum it combines with others, which a statement for
    // the division wouldn't.
    if (operation == Operation::divide && total && isNumber(y)) { // y * result = x
        const Term result = resultTerm(values, wanted);
        WholeSum product = sumOf(result);
        scale(product, y.constant);
        add(product, std::move(x), true);
        rules.requireZero(std::move(product), noLiteral);
        return sumOf(result);
    }

    Term a = rules.termOf(std::move(x)), b = rules.termOf(std::move(y));
    if (operation == Operation::times) {
        // Puts a bit first, as `takeIf` below expects it in a, and otherwise the smaller side, so
        // that x * y and y * x get the same key. This has to come before the key is built.
        if (isBit(b) || (!isBit(a) && b.side < a.side)) std::swap(a, b);
        if (a == b) {
            operation = Operation::power;
            b = core.constant(2);
        } else if (isBit(a) && isBit(b)) {
            // Two bits multiply to 1 exactly where both are 1, so a conjunction of literals does,
            // with no new statement.
            return rules.whole(Operand(rules.truths.all({atLeast(a, 1), atLeast(b, 1)})));
        }
    }
    // The operation is part of the key, and may have turned from times into power just above.
    // These keys have five values and those of `floorOf` four, so the two can share `results`.
    const Key key{static_cast<Value>(codeOf(operation)), a.side, a.offset, b.side, b.offset};
    if (const std::optional<Term> known = recall(key, defined)) return sumOf(*known);

    Result made;
    if (!total) made.has = holds(core.newBoolean());
    // Without a value the result is set to 0, so its range must take in 0. A wanted variable isn't
    // used then: it would be forced to 0 as well.
    made.term = total ? resultTerm(values, wanted) : resultTerm(values.hull({0, 0}), nullptr);
    if (operation == Operation::times && isBit(a))
        takeIf(a, sumOf(made.term), sumOf(b));
    else if (operation == Operation::modulo && ys.fixed() && ys.low > 0 && Decimals::isWithinLimits(xs))
        divide(a, ys.low, made.term);
    else
        Relation::post(core, operation, {a, true}, {b, true}, {made.term, true}, made.has);
    // Fixes the result to 0 where the condition fails; otherwise the free variable would yield
    // many solutions that differ in nothing else. `defined` is set here, for without it the
    // operation counts as total.
    if (!total) {
        rules.requireZero(sumOf(made.term), ~made.has);
        defined->push_back(made.has);
    }
    results[key] = made;
    return sumOf(made.term);
}

// The product of a bit and a value: that value or nothing.
void Operations::takeIf(Term bit, const Operand& result, const Operand& value) {
    // Two conditional equations, one for each side of the bit. They ask for at least 1 and at most
    // 0, so a term with a wider range works too, as `addUp` needs it.
    rules.requireComparison(codeEqual, result, value, atLeast(bit, 1));
    rules.requireComparison(codeEqual, result, WholeSum{}, atMost(bit, 0));
}

// x = divisor * quotient + remainder: as a sum it tells what two times of day have to do with each other. Answers the
// quotient.
Term Operations::divide(Term x, Value divisor, Term remainder) {
    // The divisor has to be positive. These bounds make the quotient unique: 23 with divisor 7 is
    // 7 * 3 + 2, and 7 * 2 + 9 is ruled out.
    rules.truths.require(atLeast(remainder, 0), noLiteral);
    rules.truths.require(atMost(remainder, divisor - 1), noLiteral);
    // The quotient rounds down for negative values too, as the remainder isn't negative: x from -5
    // to 23 with divisor 7 gives quotients from -1 to 3, where -5 = 7 * -1 + 2.
    const Term quotient = interval::term(
        core.newVariable(products::floorOf(core.low(x), divisor), products::floorOf(core.high(x), divisor)));
    WholeSum zero = sumOf(quotient);
    scale(zero, divisor);
    add(zero, sumOf(remainder), false);
    // If x stands for products, the same equation is stated once more with these written out.
    // `zero` is still needed afterwards, so it is subtracted here and not moved.
    if (WholeSum products = rules.opened(x); !products.products.empty()) { // no square leaves 2 of 4
        add(products, zero, true);
        rules.requireZero(std::move(products), noLiteral);
    }
    // The equation with x itself: divisor * quotient + remainder - x = 0.
    add(zero, sumOf(x), true);
    rules.requireZero(std::move(zero), noLiteral);
    return quotient;
}

// Of 48 hours / 24.0 the whole part is 2, though the product of 48 and the double next to 1 / 24 may lie below that.
std::optional<WholeSum> Operations::floorOf(const RealTerms& x) {
    // Writes x as a whole sum over a scale, so that the floor is a whole division without
    // rounding: 48 over 24 gives quotient 2 and remainder 0. Without such a scale there is no
    // answer, and `applyReal` goes on to `relate`.
    std::optional<Decimals::Scaled> scaled = rules.decimals().scaled(x);
    if (!scaled) return {};
    const Term numerator = rules.termOf(std::move(scaled->sum));
    const Key key{static_cast<Value>(codeOf(Operation::floor)), numerator.side, numerator.offset, scaled->scale};
    if (const Result* known = results.find(key)) return sumOf(known->term);
    // This remainder is of no use to the caller; it exists for the equation in `divide`, which
    // keeps it below the scale.
    const Term remainder = interval::term(core.newVariable(0, scaled->scale - 1));
    return sumOf((results[key] = {divide(numerator, scaled->scale, remainder)}).term);
}

// The ceiling is the negated floor of the negated value: for 2.3 the floor of -2.3 is -3, which
// gives 3. So both share the entries in `results`.
std::optional<WholeSum> Operations::ceilOf(RealTerms x) {
    x.negate();
    const std::optional<WholeSum> opposite = floorOf(x);
    return opposite ? std::optional(negative(*opposite)) : std::nullopt;
}

// `number` must have no parts, as its constant is all that is multiplied.
static RealTerms multiplied(RealTerms x, const RealTerms& number) {
    for (RealPart& part : x.parts) part.factor = times(part.factor, number.constant);
    // The doubt of each constant grows by the size of the other: 2 with a doubt of 0.1, times an
    // exact 5, has a doubt of 0.5. This must come before the next step, which overwrites the
    // constant of x.
    x.rounding = x.rounding * std::fabs(number.constant.high) + number.rounding * std::fabs(x.constant.high);
    x.constant = times(x.constant, number.constant);
    return x;
}

// (2.5 * x) * y is 2.5 times x * y: a sum with that may be linear.
static Reals takeFactor(RealTerms& x) {
    // Works for a single part without a constant, and leaves that part with factor 1. For any
    // other sum it answers 1 and changes nothing.
    if (x.parts.size() != 1 || x.constant != Reals{0, 0}) return {1, 1};
    return std::exchange(x.parts[0].factor, Reals{1, 1});
}

// By a number that isn't 0.
RealTerms Operations::quotientOf(RealTerms x, Reals divisor, const Operand* wanted) {
    x = rules.decimals().inWhole(x);
    // An interval: for 4 it is exactly 0.25, for 3 it encloses 1 / 3 with two different ends.
    const Reals inverse = boxarith::apply(Operation::divide, {1, 1}, divisor);
    // Multiplying by the inverse needs no new variable. Where the inverse isn't exact, its width
    // is passed on as rounding, so that later steps know how far the constant may be off.
    if (inverse.fixed() || rules.decimals().scaledParts(x))
        return multiplied(std::move(x), {{}, inverse, inverse.high - inverse.low});
    // The range of x, summed up from the constant and the range of each part, bounds the quotient.
    Reals values = x.constant; // divisor * result = x
    for (const RealPart& part : x.parts)
        values = plus(values, times(part.factor, realBox(part.place, [&](Side s) { return core.bound(s); })));
    const Place result = resultPlace(boxarith::apply(Operation::divide, values, divisor), wanted);
    // Has to see x before the next step turns it into the difference x - divisor * result.
    rules.formulas.define(result, Operation::divide, {x, {{}, divisor}});
    x.parts.push_back({negated(divisor), result});
    rules.requireZero(std::move(x), noLiteral);
    return termsOf(result);
}

// Tries the cheap forms in turn: a plain factor, a division by a number, whole numbers behind
// decimals. What is left goes to `relate` with two places.
Operand Operations::applyReal(Operation operation, RealTerms x, RealTerms y, const Operand* wanted, Literals* defined) {
    normalise(core, x);
    normalise(core, y);
    const bool isProduct = operation == Operation::times;
    // A number goes to the right, where `multiplied` expects it.
    if (isProduct && x.parts.empty()) std::swap(x, y);
    if (isProduct && y.parts.empty()) return multiplied(std::move(x), y);
    if (operation == Operation::divide && y.parts.empty() && !y.constant.contains(0))
        return quotientOf(std::move(x), y.constant, wanted);
    if (operation == Operation::floor)
        if (std::optional<WholeSum> whole = floorOf(x)) return std::move(*whole);
    if (operation == Operation::ceil)
        if (std::optional<WholeSum> whole = ceilOf(x)) return std::move(*whole);
    // These have exact rules over whole numbers, which are preferred to statements on rounded
    // reals.
    if (isProduct || operation == Operation::power || operation == Operation::modulo)
        if (std::optional<RealTerms> whole = wholeResult(operation, x, y, defined)) return std::move(*whole);

    // Both factors are taken out even if their product is 1, which is still right: (2 * x) * (0.5
    // * y) is x * y. The inner call finds factors of 1 and so doesn't come here again. It gets no
    // wanted variable, since that should hold the full product and not the part without its
    // factor.
    if (isProduct)
        if (const Reals factor = times(takeFactor(x), takeFactor(y)); !isOne(factor))
            return multiplied(rules.real(applyReal(operation, std::move(x), std::move(y), nullptr, defined)),
                              {{}, factor});

    Place a = rules.placeOf(std::move(x)), b = rules.placeOf(std::move(y));
    // `relate` looks for a whole factor in the first place when it decides whether to call
    // `addUp`.
    if (isProduct && b.whole && !a.whole) std::swap(a, b);
    // Seen as a square, x * x can't be negative; as a product of two unrelated factors it could.
    if (isProduct && a == b) return relate(Operation::power, a, {core.constant(2), true}, wanted, defined);
    return relate(operation, a, b, wanted, defined);
}

// Rounding alone would leave open whether the root or the logarithm of a difference that is 0 has a value.
void Operations::settleDomain(Operation operation, Place a, Place b, Literal has) {
    const auto compare = [&](std::uint32_t code, Place place, Value number) {
        return rules.compare(code, termsOf(place), WholeSum{{}, number});
    };
    // Only a fixed exponent is recognised: 0.5 counts as a root, while 2 or -0.5 don't.
    const auto isRoot = [&] { // x ^ 0.5 is one, too
        if (operation != Operation::power || !core.fixed(b.term)) return operation == Operation::sqrt;
        const double exponent = realBox(b, [&](Side side) { return core.bound(side); }).low;
        return exponent > 0 && exponent != std::floor(exponent);
    };
    // Each clause gives the one direction that intervals can't settle at the edge. For roots, asin
    // and acos it says that a value exists unless the argument is outside the domain: sqrt has one
    // or a < 0. For log, division and modulo it says that a value needs an argument within it: log
    // has none or a > 0. Whole arguments are skipped, as their bounds aren't rounded.
    if (!a.whole && isRoot())
        core.addClause({has, compare(codeLess, a, 0)});
    else if (!a.whole && operation == Operation::log)
        core.addClause({~has, compare(codeGreater, a, 0)});
    else if (!a.whole && (operation == Operation::asin || operation == Operation::acos))
        core.addClause({has, compare(codeLess, a, -1), compare(codeGreater, a, 1)});
    else if (!b.whole && (operation == Operation::divide || operation == Operation::modulo))
        core.addClause({~has, compare(codeNotEqual, b, 0)});
}

// x * y is y once more for each step of x. Said so where x has few values, it takes part in sums.
void Operations::addUp(Term x, const Operand& product, Place y) {
    constexpr Value few = 8;
    constexpr int mostSteps = 50; // of all products: sums of more aren't taken together
    const Value low = core.low(x), high = core.high(x);
    // `steps` adds up over all calls and also counts the product that goes beyond the limit, so
    // later ones with a range of more than one value are turned down too.
    if (high - low > few || (steps += static_cast<int>(high - low)) > mostSteps) return;
    const Reals box = realBox(y, [&](Side side) { return core.bound(side); });
    // Starts from the part that is sure: x is at least `low`, so y counts that often.
    RealTerms sum = multiplied(termsOf(y), {{}, {static_cast<double>(low), static_cast<double>(low)}});
    // With x from 2 to 5 the sum is 2 * y plus steps for 2, 3 and 4. If x is 4, the steps for 2
    // and 3 are y and the one for 4 is 0: together 4 * y.
    for (Value value = low; value < high; ++value) {
        const RealTerms step = termsOf(resultPlace(box.hull({0, 0}), nullptr));
        // The term is x - value: at least 1 means that x is beyond this step.
        takeIf({x.side, x.offset - value}, step, termsOf(y));
        add(sum, step);
    }
    rules.requireComparison(codeEqual, product, std::move(sum), noLiteral);
}

// Where z = x op y says so.
void Operations::noteProduct(Operation operation, Place x, Place y, Place z) {
    // An exponent that is exactly 2 makes a square, noted as x * x = z. A quotient z = x / y is
    // noted as z * y = x, and a root as z * z = x.
    const bool isSquare =
        operation == Operation::power && realBox(y, [&](Side side) { return core.bound(side); }) == Reals{2, 2};
    if (operation == Operation::times || isSquare)
        rules.noteProduct({x, isSquare ? x : y, z});
    else if (operation == Operation::divide)
        rules.noteProduct({z, y, x});
    else if (operation == Operation::sqrt)
        rules.noteProduct({z, z, x});
}

// With a statement of its own.
Operand Operations::relate(Operation operation, Place a, Place b, const Operand* wanted, Literals* defined) {
    // These two answer a whole result from a real argument, so the result's place and the answer's
    // type differ from the others.
    const bool toWhole = operation == Operation::floor || operation == Operation::ceil;
    const auto bound = [&](Side side) { return core.bound(side); };
    const Reals as = realBox(a, bound), bs = realBox(b, bound), values = boxarith::apply(operation, as, bs);
    if (values.empty()) {
        leaveUndefined(defined);
        return toWhole ? Operand(WholeSum{}) : Operand(RealTerms{});
    }
    const bool total = defined == nullptr || boxarith::always_defined(operation, as, bs);
    // As in `applyWhole`, a result that may lack a value gets its own variable, with 0 in its
    // range, for it is set to 0 further down.
    const Operand* given = total ? wanted : nullptr;
    const Reals box = total ? values : values.hull({0, 0});
    const Place result = toWhole ? Place{resultTerm(boxarith::to_ints(box), given), true} : resultPlace(box, given);
    const Operand answer = toWhole ? Operand(sumOf(result.term)) : Operand(termsOf(result));
    // Floor and ceiling share one rule: the ceiling of a is settled as the floor of -a, with the
    // result negated.
    if (operation == Operation::floor)
        rules.formulas.settleFloor(termsOf(a), result.term);
    else if (operation == Operation::ceil)
        rules.formulas.settleFloor(termsOf({-a.term, a.whole}), -result.term);
    else
        rules.formulas.define(result, operation, {termsOf(a), termsOf(b)});
    if (operation == Operation::times && !b.whole && a.whole) addUp(a.term, answer, b);
    // Created before the statement, which is posted under this condition.
    const Literal has = total ? always : holds(core.newBoolean());
    Relation::post(core, operation, a, b, result, has);
    // Left out for partial results: where the condition fails the result is 0, and the product
    // wouldn't hold.
    if (total) noteProduct(operation, a, b, result);
    settleDomain(operation, a, b, has);
    if (!total) {
        rules.requireComparison(codeEqual, answer, WholeSum{}, ~has);
        defined->push_back(has);
    }
    return answer;
}

// All of them times the same number.
std::optional<std::vector<Operand>> Operations::scaledAlike(const std::vector<Operand>& operands, Value& scale) {
    std::vector<Decimals::Scaled> all;
    for (const Operand& operand : operands) {
        const std::optional<Decimals::Scaled> scaled = rules.decimals().scaled(rules.real(operand));
        if (!scaled) return {};
        // The least common multiple of the scales so far: 4 and 6 give 4 * (6 / 2) = 12. It is
        // computed in 128 bits, so that it can be compared with the limit before it is narrowed.
        const __int128 common = __int128{scale} * (scaled->scale / std::gcd(scale, scaled->scale));
        if (common > largestFactor) return {};
        scale = static_cast<Value>(common);
        all.push_back(*scaled);
    }
    std::vector<Operand> result;
    for (Decimals::Scaled& scaled : all) {
        // Brings each sum from its own scale to the common one: with 4 and 6 under 12, by factors
        // 3 and 2. The namespace is spelled out because the parameter `scale` hides the function.
        if (!interval::scale(scaled.sum, scale / scaled.scale) || !Decimals::isWithinLimits(rangeOf(core, scaled.sum)))
            return {};
        result.emplace_back(std::move(scaled.sum));
    }
    return result;
}

// x * y, |x|, or x ^ y for y = 2, 3 ...; none when reals take part.
std::optional<RealTerms> Operations::wholeResult(Operation operation, const RealTerms& x, const RealTerms& y,
                                                 Literals* defined) {
    // A remainder needs both sides on one scale and keeps it: 7.5 modulo 2 on scale 2 is 15 modulo
    // 4 = 3, and 3 / 2 is 1.5.
    if (operation == Operation::modulo) {
        Value scale = 1;
        const std::optional<std::vector<Operand>> both = scaledAlike({x, y}, scale);
        if (!both) return {};
        return rules.divided(applyWhole(operation, (*both)[0].whole, (*both)[1].whole, nullptr, defined), scale);
    }
    const std::optional<Decimals::Scaled> a = rules.decimals().scaled(x),
                                          b = a ? rules.decimals().scaled(y) : std::nullopt;
    if (!b) return {};
    // Scales multiply in a product: 10 and 100 give 1000. As a double it can't overflow before it
    // is compared with `largestFactor`, and below that limit doubles hold whole numbers exactly.
    double scale = static_cast<double>(a->scale) * static_cast<double>(b->scale);
    if (operation == Operation::power) {
        // Just a fixed whole exponent from 2 to `mostFactors` will do. The scale is raised along
        // with the base: 10 with exponent 3 gives 1000.
        if (!y.parts.empty() || b->scale != 1 || b->sum.constant < 2 || b->sum.constant > mostFactors) return {};
        scale = std::pow(static_cast<double>(a->scale), static_cast<double>(b->sum.constant));
    }
    if (scale > static_cast<double>(largestFactor) ||
        !Decimals::isWithinLimits(boxarith::apply(operation, rangeOf(core, a->sum), rangeOf(core, b->sum))))
        return {};
    return rules.divided(applyWhole(operation, a->sum, b->sum, nullptr, defined), static_cast<Value>(scale));
}

// Of x + 1 and x + 2 the second.
static void keepLargest(std::vector<Term>& terms) {
    // Within one side the largest offset comes first, and that is the one `unique` keeps. The
    // fixed order also makes the key in `extreme` independent of the order of the operands.
    std::sort(terms.begin(), terms.end(),
              [](Term a, Term b) { return a.side != b.side ? a.side < b.side : a.offset > b.offset; });
    terms.erase(std::unique(terms.begin(), terms.end(), [](Term a, Term b) { return a.side == b.side; }), terms.end());
}

// Expects the order that `keepLargest` leaves, as only neighbours are compared for opposite sides.
static Ints rangeOfLargest(const Core& core, const std::vector<Term>& terms) {
    Ints range{-valueLimit, -valueLimit};
    for (const Term& term : terms) {
        range.low = std::max(range.low, core.low(term));
        range.high = std::max(range.high, core.high(term));
    }
    // The larger of x + a and b - x is at least half of a + b: the distance of two times is never below 0.
    for (std::size_t i = 1; i < terms.size(); ++i)
        if (terms[i].side == opposite(terms[i - 1].side)) {
            // For x + 3 and 4 - x the offsets add up to 7, so the larger is at least 4, whatever x
            // is. The sum is taken in 128 bits because two offsets together may leave 64.
            const __int128 sum = __int128{terms[i].offset} + terms[i - 1].offset;
            range.low = std::max(range.low, limited(products::ceilOf<__int128>(sum, 2)));
        }
    return range;
}

// Handles both directions as a maximum: for the smallest, all candidates are negated and so is the
// result. Thus min(x, y) and max(-x, -y) share one entry in `extremes`.
Operand Operations::extreme(std::vector<Operand> operands, bool largest, const Operand* wanted) {
    if (operands.size() == 1) return std::move(operands[0]);
    const bool real =
        std::any_of(operands.begin(), operands.end(), [](const Operand& o) { return o.type == Type::real; });
    if (real) {
        Value scale = 1;
        // The inner call gets whole operands alone, so it doesn't try to scale again. It gets no
        // wanted variable, since its result is still to be divided by the scale.
        if (std::optional<std::vector<Operand>> whole = scaledAlike(operands, scale))
            return rules.divided(extreme(std::move(*whole), largest, nullptr), scale);
    }
    std::vector<Term> candidates;
    for (Operand& operand : operands) {
        const Term term = real ? realPlace(rules.placeOf(rules.real(std::move(operand)))).term
                               : rules.termOf(rules.whole(std::move(operand)));
        candidates.push_back(largest ? term : -term);
    }
    keepLargest(candidates);
    // Starts with whether the terms are real, so that entries of the two kinds stay apart.
    Key key{real};
    for (const Term& term : candidates) key.insert(key.end(), {term.side, term.offset});
    const auto answer = [&](Term result) {
        if (!largest) result = -result;
        return real ? Operand(termsOf({result, false})) : Operand(sumOf(result));
    };
    // After `keepLargest` one candidate may be left, as for x + 1 and x + 2: no variable is
    // needed.
    if (candidates.size() == 1) return answer(candidates[0]);
    if (const Term* known = extremes.find(key)) return answer(*known);

    const auto [low, high] = rangeOfLargest(core, candidates);
    Term result;
    if (real) {
        const Reals box = largest ? Reals{cellLow(low), cellHigh(high)} : negated(Reals{cellLow(low), cellHigh(high)});
        result = resultPlace(box, wanted).term;
        std::vector<RealTerms> all;
        for (const Term& term : candidates) all.push_back(termsOf({largest ? term : -term, false}));
        rules.formulas.define({result, false}, largest ? Operation::maximum : Operation::minimum, std::move(all));
    } else {
        // For the smaller of x in 2..5 and y in 3..9 the negated range is -5..-2, which turned
        // round gives 2..5.
        result = resultTerm(largest ? Ints{low, high} : Ints{-high, -low}, wanted);
    }
    // From here on the result is in the negated form of the candidates again, and so it is stored;
    // `answer` turns it back.
    if (!largest) result = -result;
    // Needed for a wanted variable, whose own bounds may be wider, and for the bound that
    // `rangeOfLargest` draws from opposite sides.
    rules.truths.require(atLeast(result, low), noLiteral);
    if (real) rules.noteLargest(candidates, result);
    // Takes the candidates over, so nothing after it may read them.
    Largest::post(core, std::move(candidates), result);
    extremes[std::move(key)] = result;
    return answer(result);
}

Operand Operations::element(std::vector<Term> elements, Type type, Term index, const Operand* wanted) {
    // A known index within the array picks its element directly. One outside goes on to the
    // statement below.
    if (core.fixed(index) && core.low(index) >= 0 && core.low(index) < static_cast<Value>(elements.size())) {
        const Term found = elements[core.low(index)];
        if (type == Type::boolean) return atLeast(found, 1);
        return type == Type::real ? Operand(termsOf({found, false})) : Operand(sumOf(found));
    }
    Value low = valueLimit, high = -valueLimit;
    // Just the elements that the index can still reach count for the range, which keeps the
    // result's bounds tight.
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
    // Posted last, as it takes over the elements whose bounds were read above. A boolean result is
    // a variable of 0 or 1 and is answered as the literal that it is at least 1.
    Element::post(core, std::move(elements), index, result);
    if (type == Type::boolean) return atLeast(result, 1);
    return type == Type::real ? Operand(termsOf({result, false})) : Operand(sumOf(result));
}

} // namespace interval
