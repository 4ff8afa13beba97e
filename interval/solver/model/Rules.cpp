/*
 * Turns comparisons and sums, whole or real, into bounds, clauses and sums of the core. A
 * comparison either becomes a literal that tells whether it holds, or is required, perhaps under a
 * condition. Both ways bring the two sides into one sum against zero, put products into variables,
 * and leave a single variable to a plain bound. Real sums become whole ones where their decimals
 * allow it. Sums and comparisons are kept in tables, so that one met again gets the variable or
 * literal it had.
 */
#include "interval/solver/model/Rules.h"
#include "interval/boxarith/relations.h"
#include "interval/solver/model/Polynomial.h"
#include "interval/solver/model/quadratics.h"
#include "interval/solver/model/sums.h"
#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>
#include <utility>

namespace interval {

using boxarith::Ints;
using boxarith::Operation;
using boxarith::Reals;
using boxarith::relations::negated;
using products::floorOf;

// ---- values

WholeSum Rules::whole(Operand operand) {
    // Reals have to be sorted out by the caller: whatever is no boolean is taken for a whole sum
    // here.
    if (operand.type != Type::boolean) return std::move(operand.whole);
    const Literal l = operand.truth;
    const Variable x = variableOf(l.side);
    if (core.isTrue(l)) return {{}, 1};
    if (core.isFalse(l)) return {{}, 0};
    // A variable of 0 and 1 is its own truth: the literal for 1 counts as x, the one for 0 as 1 -
    // x, and no further boolean is needed.
    if (core.low(x) == 0 && core.high(x) == 1) return l.side & 1 ? WholeSum{{{-1, x}}, 1} : WholeSum{{{1, x}}, 0};
    // A bound of some variable: a boolean that says the same.
    const Key key{l.side, l.bound};
    if (const Variable* known = bounds.find(key)) return {{{1, *known}}, 0};
    const Variable b = core.newBoolean();
    // The first clause says that b implies l, the second that l implies b. With one alone, the sum
    // could count a truth that doesn't hold or miss one that does.
    core.addClause({fails(b), l});
    core.addClause({holds(b), ~l});
    bounds[key] = b;
    return {{{1, b}}, 0};
}

RealTerms Rules::real(Operand operand) {
    if (operand.type == Type::real) return std::move(operand.real);
    WholeSum sum = whole(std::move(operand));
    // The loop below reads only the plain parts, so products must have become a variable by then.
    normalise(core, sum);
    join(sum);
    RealTerms result;
    result.constant = boxarith::to_reals({sum.constant, sum.constant});
    for (const Summand& part : sum.parts)
        result.parts.push_back(
            {boxarith::to_reals({part.factor, part.factor}), Place{interval::term(part.variable), true}});
    return result;
}

Term Rules::termOf(WholeSum sum) {
    normalise(core, sum);
    join(sum);
    if (sum.parts.empty()) return core.constant(sum.constant);
    // x + 3 and 5 - x need no variable of their own, since a term is a side with a constant and
    // the high side counts as -x.
    const Summand first = sum.parts[0];
    if (sum.parts.size() == 1 && std::abs(first.factor) == 1)
        return {first.factor > 0 ? lowSide(first.variable) : highSide(first.variable), sum.constant};
    Key key;
    for (const Summand& part : sum.parts) key.insert(key.end(), {part.factor, part.variable});
    // The constant stays out of the key: x + y + 1 and x + y + 4 share one variable and differ in
    // what is added to it.
    const Value constant = std::exchange(sum.constant, 0);
    if (const Variable* known = sums.find(key)) return interval::term(*known) + constant;
    const Ints box = rangeOf(core, sum);
    const Variable x = core.newVariable(box.low, box.high);
    sum.parts.push_back({-1, x});
    requireZero(std::move(sum), noLiteral);
    return interval::term(sums[std::move(key)] = x) + constant;
}

Variable Rules::wholeOf(Variable real) {
    const RealTerms sum = wholeDecimals.inWhole(termsOf({interval::term(real), false}));
    std::optional<Decimals::Scaled> scaled = wholeDecimals.scaledParts(sum);
    // -1 says that there is no such variable: the real is no decimal multiple of whole numbers, is
    // a mere number, or its whole counterpart could grow beyond the limits.
    if (!scaled || isNumber(scaled->sum) || !Decimals::isWithinLimits(rangeOf(core, scaled->sum))) return -1;
    const Term whole = termOf(std::move(scaled->sum));
    if (whole.side == lowSide(variableOf(whole.side))) return variableOf(whole.side);
    // The term runs against its variable, as 5 - x does, but a variable is asked for. A new one is
    // made equal to it by two precedences, one each way.
    const Variable opposite = core.newVariable(core.low(whole), core.high(whole));
    core.addPrecedence(interval::term(opposite), 0, whole);
    core.addPrecedence(whole, 0, interval::term(opposite));
    return opposite;
}

Place Rules::placeOf(RealTerms sum) {
    normalise(core, sum);
    if (sum.parts.empty()) {
        const Value low = cellOf(sum.constant.low), high = cellOf(sum.constant.high);
        // A number within one cell is a constant. One that spreads over several is known only as a
        // range, and becomes a variable between those cells.
        if (low == high) return {core.constant(low), false};
        const Place number{interval::term(core.newVariable(low, high, Kind::real)), false};
        formulas.define(number, Operation::plus, {std::move(sum)});
        return number;
    }
    if (sum.parts.size() == 1 && sum.constant == Reals{0, 0}) {
        const RealPart& part = sum.parts[0];
        if (isOne(part.factor)) return part.place;
        if (isOne(negated(part.factor))) return {-part.place.term, part.place.whole};
    }
    // The bounds of now give only the first range of the new variable; the equation below keeps it
    // tied to the sum when they move.
    Reals box = sum.constant;
    for (const RealPart& part : sum.parts)
        box = plus(box, times(part.factor, realBox(part.place, [&](Side side) { return core.bound(side); })));
    const Place result{interval::term(core.newVariable(cellOf(box.low), cellOf(box.high), Kind::real)), false};
    sum.parts.push_back({{-1, -1}, result});
    requireAtMostZero(std::move(sum), RealSum::Relation::equal, noLiteral);
    return result;
}

// One variable for all that has products in it.
void Rules::join(WholeSum& sum) {
    if (sum.products.empty()) return;
    // Of four products the last two go out first: termOf makes one variable of them, which comes
    // back as a plain part. With a single product left, the plain parts go out instead. termOf
    // calls join again, but each time for a smaller piece, so this ends.
    while (!isPolynomial(sum)) { // a part of it first
        WholeSum part;
        if (sum.products.size() > 1) {
            const auto middle = sum.products.begin() + static_cast<std::ptrdiff_t>(sum.products.size() / 2);
            part.products.assign(middle, sum.products.end());
            sum.products.erase(middle, sum.products.end());
        } else {
            std::swap(part.parts, sum.parts);
        }
        add(sum, sumOf(termOf(std::move(part))));
    }
    const Value constant = std::exchange(sum.constant, 0);
    sum = {{products.variableFor(std::move(sum))}, constant};
}

// In r = 0.2 * x + 0.3 * y + 1, the part of x and y becomes a whole variable, a tenth of which it is: what else is
// known of such sums reaches r, and bounds of r reach them, where all would creep from unit to unit.
void Rules::joinWhole(RealTerms& sum) {
    RealTerms whole;
    std::vector<RealPart> others;
    for (const RealPart& part : sum.parts) (part.place.whole ? whole.parts : others).push_back(part);
    // A single whole part is a variable already, and without real parts beside it there is nothing
    // to separate.
    if (whole.parts.size() < 2 || others.empty()) return;
    std::optional<Decimals::Scaled> scaled = wholeDecimals.scaledParts(whole);
    if (!scaled || !Decimals::isWithinLimits(rangeOf(core, scaled->sum))) return;
    RealTerms joined = divided(sumOf(termOf(std::move(scaled->sum))), scaled->scale); // a number, if it is known
    // Only the parts are replaced; the constant is still in sum and reaches the result when both
    // are added.
    sum.parts = std::move(others);
    add(joined, std::move(sum), false);
    sum = std::move(joined);
}

RealTerms Rules::divided(Operand whole, Value scale) {
    RealTerms result = real(std::move(whole));
    const auto by = [scale](Reals number) {
        const auto divisor = static_cast<double>(scale);
        return boxarith::apply(Operation::divide, number, {divisor, divisor});
    };
    for (RealPart& part : result.parts) part.factor = by(part.factor);
    result.constant = by(result.constant);
    return result;
}

// 2*x = 3*y + 1 holds for few multiples only, but the core sees bounds. Where it may hold or not, the sum becomes one
// variable: which values it can have is looked at always.
WholeSum Rules::multiplesAsOne(WholeSum sum) {
    Value divisor = 0;
    for (const Summand& part : sum.parts) divisor = std::gcd(divisor, part.factor);
    // In 2 * x - 3 * y the divisor is 1 and neither factor is, so the sum gets a variable. In 2 *
    // x - 4 * y it is 2, and x can make up for whatever y is: the sum stays.
    const auto isPlain = [&](const Summand& part) { return std::abs(part.factor) == divisor; };
    const bool hasPlain = std::any_of(sum.parts.begin(), sum.parts.end(), isPlain);
    return sum.parts.empty() || !sum.products.empty() || hasPlain ? sum : sumOf(termOf(std::move(sum)));
}

void Rules::limit(WholeSum sum, Literal condition) {
    // The note comes first, as the next line moves the parts away.
    secondLook.noteLimit(sum, condition);
    core.addSum(std::move(sum.parts), -sum.constant, condition);
}

// ---- comparisons as truths

// sum <= 0
Literal Rules::atMostZero(WholeSum sum, Literal wanted) {
    normalise(core, sum);
    join(sum);
    if (sum.parts.empty()) return sum.constant <= 0 ? always : never;
    // 2 * x + 4 * y - 3 <= 0 becomes x + 2 * y - 1 <= 0: the limit 3 / 2 is rounded down to 1,
    // which loses no whole solution.
    Value divisor = 0;
    for (const Summand& part : sum.parts) divisor = std::gcd(divisor, part.factor);
    for (Summand& part : sum.parts) part.factor /= divisor;
    sum.constant = -floorOf(-sum.constant, divisor);
    // A lone factor is 1 or -1 after the division, so -x + 4 <= 0 is simply x >= 4, a literal of x
    // itself.
    if (sum.parts.size() == 1) {
        const Variable x = sum.parts[0].variable;
        return sum.parts[0].factor > 0 ? atMost(x, -sum.constant) : atLeast(x, sum.constant);
    }
    const Ints box = rangeOf(core, sum);
    if (box.high <= 0) return always;
    if (box.low > 0) return never;

    // A sum and its opposite share one literal, and the sign of the first factor decides which is
    // stored. -x + y <= 0 is kept as x - y + 1 <= 0 and the literal is returned negated; the
    // wanted one is negated as well, so that it still stands for what was asked.
    const bool turned = sum.parts[0].factor < 0; // s <= 0 is not (1 - s <= 0)
    WholeSum opposite{{}, 1};
    add(opposite, sum, true);
    if (turned) {
        std::swap(sum, opposite);
        if (wanted.exists()) wanted = ~wanted;
    }
    Key key{sum.constant};
    for (const Summand& part : sum.parts) key.insert(key.end(), {part.factor, part.variable});
    // A comparison met before keeps its literal, and the wanted one is not tied to it here.
    // Callers have to go on with what is returned.
    if (const Literal* known = comparisons.find(key)) return turned ? ~*known : *known;
    const Literal b = wanted.exists() ? wanted : holds(core.newBoolean());
    comparisons[std::move(key)] = b;
    limit(std::move(sum), b);
    limit(std::move(opposite), ~b);
    return turned ? ~b : b;
}

// Decimals stand for what they say, but doubles only come near: 0.3 - 0.2 is a little less than 0.1. So a limit that
// several of them make is that much wider, and "below" that much narrower: it stays the opposite. A single one, as in
// "x >= 0.1", is its double.
static void allowRounding(RealTerms& sum, RealSum::Relation relation) {
    const auto around = [](double rounding) { return Reals{-rounding, rounding}; };
    // In an equation the factors are widened, too. They are no longer fixed afterwards, so a
    // second call leaves them alone.
    if (relation == RealSum::Relation::equal)
        for (RealPart& part : sum.parts)
            if (part.factor.fixed() && roundingOf(part.factor.low) > 0)
                part.factor = boxarith::apply(Operation::plus, part.factor, around(roundingOf(part.factor.low)));
    // Set to zero as it is read, so that a sum which comes here twice is widened once.
    const double rounding = std::exchange(sum.rounding, 0);
    const bool single = sum.parts.size() == 1 && sum.constant.fixed() && rounding <= roundingOf(sum.constant.low);
    if (rounding == 0 || single) return;
    const Reals wider = // the variables' own decimals count, too
        boxarith::apply(Operation::plus, sum.constant, around(2 * rounding));
    // A smaller constant makes "at most" easier to meet, a greater one makes "below" harder. As
    // the opposite sum has the negated constant, both move the same border: s <= r on one side, s
    // > r on the other.
    switch (relation) {
    case RealSum::Relation::atMost:
        sum.constant.low = wider.low;
        break;
    case RealSum::Relation::below:
        sum.constant = {wider.high, wider.high};
        break;
    case RealSum::Relation::equal:
        sum.constant = wider;
        break;
    }
}

// factor * x + constant <= 0 as a bound of x. 0.1 * x <= 2.36 is x <= 23.6, the double that stands for it. Where there
// are too many digits to tell, it is a little farther, so that what just fits does.
Literal Rules::boundLiteral(const RealPart& part, Reals constant) const {
    // The factor must not contain zero; callers see to that before they ask for a bound.
    Reals bound = boxarith::apply(Operation::divide, negated(constant), part.factor);
    if (constant.fixed() && std::fabs(part.factor.low) != 1) {
        // 0.1 * x - 2.36 in whole factors is 10 * x - 236 or a multiple of it. Dividing 236 by 10
        // rounds once and gives the double for 23.6, while 2.36 / 0.1 would start from two numbers
        // already rounded.
        if (const std::optional<WholeSum> exact = wholeDecimals.inWholeFactors({{part}, constant}))
            bound.low = bound.high =
                -static_cast<double>(exact->constant) / static_cast<double>(exact->parts[0].factor);
        else
            bound = {bound.low - decimalDoubt * std::fabs(bound.low),
                     bound.high + decimalDoubt * std::fabs(bound.high)};
    }
    // Clamped before the cast, as a double beyond the range of the whole type has no defined
    // conversion.
    const auto wholeNumber = [](double number) { return static_cast<Value>(std::clamp(number, -0x1p61, 0x1p61)); };
    const Ints numbers = part.place.whole ? Ints{wholeNumber(std::ceil(bound.low)), wholeNumber(std::floor(bound.high))}
                                          : Ints{cellOf(bound.low), cellOf(bound.high)};
    // A negative factor turns the comparison round: -x + 3 <= 0 is x >= 3. Of a range of bounds
    // the outer end is taken, so that nothing possible is cut off.
    return part.factor.low > 0 ? atMost(part.place.term, numbers.high) : atLeast(part.place.term, numbers.low);
}

Literal Rules::atMostZero(RealTerms sum, Literal wanted) {
    sum = wholeDecimals.inWhole(sum);
    if (std::optional<WholeSum> whole = wholeDecimals.wholeSum(sum, RealSum::Relation::atMost))
        return atMostZero(std::move(*whole), wanted);
    // requireAtMostZero allows for rounding by itself, so it gets this copy. The widened sum
    // serves only the bound and the key.
    const RealTerms exact = sum;
    allowRounding(sum, RealSum::Relation::atMost);
    if (sum.parts.empty()) return sum.constant.low <= 0 ? always : never;
    if (sum.parts.size() == 1 && !sum.parts[0].factor.contains(0)) {
        const Literal bound = boundLiteral(sum.parts[0], sum.constant);
        formulas.settleZero(exact, bound);
        return bound;
    }
    const auto keyOf = [](const RealTerms& terms) {
        // The bits of the doubles are compared, not their values: sums that differ in the last
        // digit get literals of their own.
        Key key{std::bit_cast<Value>(terms.constant.low), std::bit_cast<Value>(terms.constant.high)};
        for (const RealPart& part : terms.parts)
            key.insert(key.end(), {std::bit_cast<Value>(part.factor.low), std::bit_cast<Value>(part.factor.high),
                                   part.place.term.side});
        return key;
    };
    Key key = keyOf(sum);
    if (const Literal* known = realComparisons.find(key)) return *known;
    const Literal b = wanted.exists() ? wanted : holds(core.newBoolean());
    // b demands sum <= 0 and ~b demands -sum < 0, so either value of the literal says something
    // about the sum.
    RealTerms opposite = exact;
    opposite.negate();
    requireAtMostZero(exact, RealSum::Relation::atMost, b);
    requireAtMostZero(opposite, RealSum::Relation::below, ~b);
    // x <= y or y <= x: bounds alone would find that out for one small piece after the other.
    allowRounding(opposite, RealSum::Relation::atMost);
    if (const Literal* reverse = realComparisons.find(keyOf(opposite))) core.addClause({b, *reverse});
    return realComparisons[std::move(key)] = b;
}

Literal Rules::compare(std::uint32_t code, Operand a, Operand b, Literal wanted) {
    if (code == codeNotEqual)
        return ~compare(codeEqual, std::move(a), std::move(b), wanted.exists() ? ~wanted : noLiteral);
    // With the sides swapped, only "less", "less or equal" and equality are left to deal with.
    if (code == codeGreater || code == codeGreaterEqual) {
        std::swap(a, b);
        code = code == codeGreater ? codeLess : codeLessEqual;
    }
    const bool equality = code == codeEqual || code == codeTie;
    if (equality && a.type == Type::boolean && b.type == Type::boolean) return truths.same(a.truth, b.truth);
    if (a.type == Type::real || b.type == Type::real) {
        RealTerms difference = real(std::move(a));
        add(difference, real(std::move(b)), true);
        if (code == codeLessEqual) return atMostZero(std::move(difference), wanted);
        if (equality) {
            difference = wholeDecimals.inWhole(difference);
            if (std::optional<WholeSum> whole = wholeDecimals.wholeSum(difference, RealSum::Relation::equal))
                return compare(codeEqual, std::move(*whole), WholeSum{}, wanted);
        }
        RealTerms opposite = difference;
        opposite.negate();
        // a < b is taken as not b - a <= 0. That way both share one literal and can't disagree at
        // the border.
        if (code == codeLess) return ~atMostZero(std::move(opposite), wanted.exists() ? ~wanted : noLiteral);
        return truths.all({atMostZero(std::move(difference), noLiteral), atMostZero(std::move(opposite), noLiteral)},
                          wanted);
    }
    WholeSum difference = whole(std::move(a));
    add(difference, whole(std::move(b)), true);
    if (code == codeLess) difference.constant += 1;
    if (!equality) return atMostZero(std::move(difference), wanted);

    normalise(core, difference);
    join(difference);
    difference = multiplesAsOne(std::move(difference));
    Value divisor = 0;
    for (const Summand& part : difference.parts) divisor = std::gcd(divisor, part.factor);
    // 2 * x - 4 * y + 1 can't be zero: the parts add up to an even number, whatever x and y are.
    if (divisor != 0 && difference.constant % divisor != 0) return never;
    WholeSum opposite = negative(difference);
    const std::vector<Summand> parts = difference.parts;
    const Value constant = difference.constant;
    const Literal notAbove = atMostZero(std::move(difference), noLiteral);
    const Literal notBelow = atMostZero(std::move(opposite), noLiteral);
    // A sum is at most zero or at least zero. Said as a clause, one of them follows as soon as the
    // other fails, without waiting for bounds to clash.
    core.addClause({notAbove, notBelow});
    const Literal result = truths.all({notAbove, notBelow}, wanted);
    // The value for countValues. The division leaves no remainder, as that was ruled out above: 2
    // * x - 6 = 0 notes x = 3.
    if (parts.size() == 1) equalities[parts[0].variable][-constant / parts[0].factor] = result;
    return result;
}

// In 30 * (x = 1) + 40 * (x = 2) + 50 * (x = 3) one of them counts. Sums can't know that, unless one says so.
void Rules::countValues() {
    for (const auto& [x, truthOf] : std::exchange(equalities, {})) {
        // Starts at -1, so that requiring zero means that exactly one of the truths added holds.
        WholeSum count{{}, -1};
        const auto add = [&](Value value) {
            const auto found = truthOf.find(value);
            if (found == truthOf.end()) return false;
            const Literal l = found->second;
            // Only truths that are a boolean or already have one are counted; for others, whole
            // could make a new boolean just for this.
            const bool isCounted = core.kind(variableOf(l.side)) == Kind::boolean || bounds.find({l.side, l.bound});
            if (isCounted) interval::add(count, whole(Operand(l)));
            return isCounted;
        };
        Value value = core.low(x);
        // Fewer truths than values leave a gap: for 1 to 3, two are not enough. The sum is
        // required only if the loop got past the highest value, since x might otherwise take one
        // that isn't counted.
        if (core.high(x) - value >= static_cast<Value>(truthOf.size())) continue;
        while (value <= core.high(x) && add(value)) ++value;
        if (value > core.high(x)) requireZero(std::move(count), noLiteral);
    }
}

Literal Rules::isIn(const Operand& x, const boxarith::set& elements) {
    // One truth for each run of neighbouring values, made of two comparisons, however many values
    // the run has.
    Literals runs;
    for (const boxarith::int_ival& run : elements.runs)
        runs.push_back(truths.all(
            {compare(codeGreaterEqual, x, WholeSum{{}, run.low}), compare(codeLessEqual, x, WholeSum{{}, run.high})}));
    return truths.any(std::move(runs));
}

// ---- requirements

// Within the hull, and in no gap.
void Rules::requireIn(const Operand& x, const boxarith::set& elements, Literal condition) {
    if (elements.runs.empty()) return truths.require(never, condition);
    const auto atLeast = [&](Value v) { return compare(codeGreaterEqual, x, WholeSum{{}, v}); };
    const auto atMost = [&](Value v) { return compare(codeLessEqual, x, WholeSum{{}, v}); };
    truths.require(atLeast(elements.low), condition);
    truths.require(atMost(elements.high), condition);
    // For the runs 1 to 3 and 7 to 9 this adds x <= 3 or x >= 7. It relies on the runs being in
    // ascending order.
    for (std::size_t i = 1; i < elements.runs.size(); ++i) {
        Literals around{atMost(elements.runs[i - 1].high), atLeast(elements.runs[i].low)};
        if (condition.exists()) around.push_back(~condition);
        core.addClause(std::move(around));
    }
}

void Rules::requireAtMostZero(WholeSum sum, Literal condition) {
    normalise(core, sum);
    join(sum);
    if (sum.parts.empty()) return truths.require(sum.constant <= 0 ? always : never, condition);
    limit(std::move(sum), condition);
}

void Rules::requireZero(WholeSum sum, Literal condition) {
    // Only an equation under a condition is worth another variable; one that holds anyway is noted
    // as it stands.
    if (condition.exists())
        sum = multiplesAsOne(std::move(sum));
    else
        secondLook.noteZero(sum);
    // Made before the sum is moved away: zero is required as at most zero both ways.
    WholeSum opposite = negative(sum);
    requireAtMostZero(std::move(sum), condition);
    requireAtMostZero(std::move(opposite), condition);
}

// A single part.
void Rules::requireBound(RealTerms sum, RealSum::Relation relation, Literal condition) {
    using enum RealSum::Relation;
    // s < 0 is the negation of -s <= 0, so the strict bound comes from the literal of the other
    // one.
    if (relation == below) {
        sum.negate();
        return truths.require(~atMostZero(std::move(sum), noLiteral), condition);
    }
    allowRounding(sum, relation);
    truths.require(boundLiteral(sum.parts[0], sum.constant), condition);
    if (relation != equal) return;
    // An equation needs the bound from the other side, too. Rounding is in the constant already,
    // and negating keeps it there.
    sum.negate();
    truths.require(boundLiteral(sum.parts[0], sum.constant), condition);
}

// Cells are ordered as the numbers in them: for x - y that is all, but for x < y.
bool Rules::requireOrder(const RealTerms& sum, RealSum::Relation relation, Literal condition) {
    const bool isDifference = sum.parts.size() == 2 && sum.constant == Reals{0, 0} && !sum.parts[0].place.whole &&
                              !sum.parts[1].place.whole && sum.parts[0].factor.fixed() &&
                              sum.parts[0].factor == negated(sum.parts[1].factor);
    if (!isDifference) return false;
    Term a = sum.parts[0].place.term, b = sum.parts[1].place.term;
    // Equal factors cancel, and only their sign matters: -2 * x + 2 * y <= 0 is y <= x.
    if (sum.parts[0].factor.low < 0) std::swap(a, b);
    core.addPrecedence(a, 0, b, condition);
    if (relation == RealSum::Relation::equal) core.addPrecedence(b, 0, a, condition);
    // For x < y the precedence passes on x <= y only, so the caller has to post the strict sum as
    // well.
    return relation != RealSum::Relation::below;
}

// For RealSystem. Where the constant has many digits, it is a little less: what can't hold then can't hold either way.
void Rules::noteRow(RealTerms sum, RealSum::Relation relation, Literal condition) {
    std::optional<WholeSum> whole = wholeDecimals.inWholeFactors(sum);
    if (!whole) {
        // A constant can be loosened in one direction only, so an equation is split into two
        // limits, each with a constant of its own.
        if (relation == RealSum::Relation::equal) {
            relation = RealSum::Relation::atMost;
            RealTerms opposite = sum;
            opposite.negate();
            noteRow(std::move(opposite), relation, condition);
        }
        // 2.36 becomes 9666 / 4096, about 2.35986, and 12.7 becomes 12. A smaller constant makes
        // the limit weaker, so the row never forbids what the sum allows.
        const double fineness = std::fabs(sum.constant.low) < 10 ? 4096 : 1;
        const double less = std::floor((sum.constant.low - sum.rounding) * fineness) / fineness;
        sum.constant = {less, less};
        sum.rounding = 0;
        whole = wholeDecimals.inWholeFactors(sum);
    }
    if (whole) realRows.push_back({std::move(*whole), relation, condition.exists() ? Literals{condition} : Literals{}});
}

void Rules::noteProduct(const RealProduct& product) {
    if (!product.z.whole && variableOf(product.z.term.side) != 0) core.letFollow(variableOf(product.z.term.side));
    realProducts.push_back(product);
}

void Rules::noteLargest(const std::vector<Term>& reals, Term largest) {
    core.letFollow(variableOf(largest.side));
    // Says that none of them exceeds the largest, not that one of them reaches it.
    for (const Term real : reals) {
        RealTerms difference = termsOf({real, false});
        add(difference, termsOf({largest, false}), true);
        normalise(core, difference);
        noteRow(std::move(difference), RealSum::Relation::atMost, noLiteral);
    }
}

void Rules::requireAtMostZero(RealTerms sum, RealSum::Relation relation, Literal condition) {
    using enum RealSum::Relation;
    sum = wholeDecimals.inWhole(sum);
    if (std::optional<WholeSum> whole = wholeDecimals.wholeSum(sum, relation))
        return relation == equal ? requireZero(std::move(*whole), condition)
                                 : requireAtMostZero(std::move(*whole), condition);
    // A condition would make it unfit as a definition: it would be used where the equation needn't
    // hold.
    if (relation == equal && !condition.exists()) {
        wholeDecimals.remember(sum);
        formulas.defineBy(sum);
    }
    // Noted before the whole parts are joined and rounding is allowed for, so the row has the
    // sum's own variables and decimals.
    noteRow(sum, relation, condition);
    joinWhole(sum);
    if (sum.parts.size() == 1 && !sum.parts[0].factor.contains(0))
        return requireBound(std::move(sum), relation, condition);
    RealTerms opposite = sum;
    opposite.negate();
    allowRounding(sum, relation);
    if (sum.parts.empty()) {
        // Where the constant is a range, doubt speaks for "equal" and "at most" and against
        // "below", in line with the rounding above.
        const bool holds = relation == equal   ? sum.constant.contains(0)
                           : relation == below ? sum.constant.high < 0
                                               : sum.constant.low <= 0;
        return truths.require(holds ? always : never, condition);
    }
    if (requireOrder(sum, relation, condition)) return;
    if (relation == below) formulas.settleZero(opposite, condition.exists() ? ~condition : never);
    RealSum::post(core, std::move(sum.parts), sum.constant, relation, condition);
}

void Rules::requireComparison(std::uint32_t code, Operand a, Operand b, Literal condition) {
    if (code == codeGreater || code == codeGreaterEqual) {
        std::swap(a, b);
        code = code == codeGreater ? codeLess : codeLessEqual;
    }
    const bool equality = code == codeEqual || code == codeTie;
    if (a.type == Type::boolean && b.type == Type::boolean && (equality || code == codeNotEqual)) {
        // Unequal truths are p = ~b, so both cases take the same two clauses; a condition that
        // fails satisfies them.
        const Literal p = a.truth, q = equality ? b.truth : ~b.truth;
        if (p == q) return;
        Literals clause{~p, q}, back{p, ~q};
        if (condition.exists()) {
            clause.push_back(~condition);
            back.push_back(~condition);
        }
        core.addClause(std::move(clause));
        core.addClause(std::move(back));
        return;
    }
    if (a.type == Type::real || b.type == Type::real) {
        if (code == codeNotEqual) return truths.require(compare(code, std::move(a), std::move(b)), condition);
        RealTerms difference = real(std::move(a));
        add(difference, real(std::move(b)), true);
        using enum RealSum::Relation;
        return requireAtMostZero(std::move(difference),
                                 equality           ? equal
                                 : code == codeLess ? below
                                                    : atMost,
                                 condition);
    }
    WholeSum difference = whole(std::move(a));
    add(difference, whole(std::move(b)), true);
    if (equality) return requireZero(std::move(difference), condition);
    if (code != codeNotEqual) {
        if (code == codeLess) difference.constant += 1;
        return requireAtMostZero(std::move(difference), condition);
    }
    // Unequal: less or greater. Where nothing else hangs on it, one boolean tells which.
    WholeSum opposite = negative(difference);
    difference.constant += 1;
    opposite.constant += 1;
    normalise(core, difference);
    join(difference);
    // x != 3 is x <= 2 or x >= 4, two bounds in a clause. Under a condition the clause is needed
    // as well: the boolean below always demands one of its two sums and could not be switched off.
    if (condition.exists() || difference.parts.size() < 2) {
        Literals either{atMostZero(std::move(difference), noLiteral), atMostZero(std::move(opposite), noLiteral)};
        if (condition.exists()) either.push_back(~condition);
        core.addClause(std::move(either));
        return;
    }
    const Literal less = holds(core.newBoolean());
    requireAtMostZero(std::move(difference), less);
    requireAtMostZero(std::move(opposite), ~less);
}

} // namespace interval
