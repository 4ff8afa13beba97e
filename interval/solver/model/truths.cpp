// Comparisons and connections as literals, and what has to hold whenever a condition does.
#include "interval/boxarith/relations.h"
#include "interval/solver/model/Rules.h"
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

namespace {

// What the key of a truth is about; it comes first in the key.
enum About : Value { aboutSum, aboutRealSum, aboutAll, aboutSame };

// Integer division cuts towards zero, one too high for a negative quotient with a remainder: -7 /
// 2 gives -3, while this gives -4.
Value floorOf(Value a, Value b) { return a / b - (a % b != 0 && (a < 0) != (b < 0)); }

} // namespace

// ---- truths

Literal Rules::all(Literals literals, Literal wanted) {
    // In this order the loop has to look at the last kept literal only, and the same literals
    // given in another order lead to the same key.
    std::sort(literals.begin(), literals.end(),
              [](Literal a, Literal b) { return a.side != b.side ? a.side < b.side : a.bound > b.bound; });
    Literals kept;
    for (const Literal l : literals) {
        if (core.isTrue(l)) continue;
        if (core.isFalse(l)) return never;
        if (!kept.empty() && kept.back().side == l.side) continue; // the stronger one came first
        // Both sides of one variable that exclude each other. The upper side counts in negated
        // values: x >= 5 and x <= 3 have the bounds 5 and -3, and their sum 2 is above zero.
        if (!kept.empty() && kept.back().side == opposite(l.side) && kept.back().bound + l.bound > 0) return never;
        kept.push_back(l);
    }
    if (kept.empty()) return always;
    if (kept.size() == 1) return kept[0];
    Key key{aboutAll};
    for (const Literal l : kept) key.insert(key.end(), {l.side, l.bound});
    // `wanted` is a proposal: where a constant, a single literal or a known truth is returned,
    // nothing here ties it to `wanted`. Callers have to go on with the result.
    if (const auto known = truths.find(key); known != truths.end()) return known->second;
    const Literal b = wanted.exists() ? wanted : holds(core.newBoolean());
    Literals back{b};
    // The first clauses let b imply each literal, the last lets all of them imply b. Without the
    // last, b could be false while all of them hold.
    for (const Literal l : kept) {
        core.addClause({~b, l});
        back.push_back(~l);
    }
    core.addClause(std::move(back));
    return truths[std::move(key)] = b;
}

Literal Rules::any(Literals literals, Literal wanted) {
    // One of them holds unless all their negations do. An empty list gives never, as all of
    // nothing is always.
    for (Literal& l : literals) l = ~l;
    return ~all(std::move(literals), wanted.exists() ? ~wanted : noLiteral);
}

Literal Rules::same(Literal a, Literal b) {
    if (core.isTrue(a)) return b;
    if (core.isFalse(a)) return ~b;
    if (core.isTrue(b)) return a;
    if (core.isFalse(b)) return ~a;
    if (a == b) return always;
    if (a == ~b) return never;
    // The relation is symmetric: in a fixed order, (a, b) and (b, a) share one key and one
    // boolean.
    if (b.side < a.side || (b.side == a.side && b.bound < a.bound)) std::swap(a, b);
    const Key key{aboutSame, a.side, a.bound, b.side, b.bound};
    if (const auto known = truths.find(key); known != truths.end()) return known->second;
    const Literal e = holds(core.newBoolean());
    core.addClause({~e, ~a, b});
    core.addClause({~e, a, ~b});
    core.addClause({e, a, b});
    core.addClause({e, ~a, ~b});
    return truths[key] = e;
}

// sum <= 0
Literal Rules::atMostZero(WholeSum sum, Literal wanted) {
    normalise(sum);
    join(sum);
    if (sum.parts.empty()) return sum.constant <= 0 ? always : never;
    Value divisor = 0;
    // Dividing by the common divisor and rounding the constant up loses no whole solution: 2x + 4y
    // - 5 <= 0 becomes x + 2y - 2 <= 0, as -floorOf(5, 2) is -2. A lone factor is then 1 or -1, so
    // what remains is a bound of its variable.
    for (const Summand& part : sum.parts) divisor = std::gcd(divisor, part.factor);
    for (Summand& part : sum.parts) part.factor /= divisor;
    sum.constant = -floorOf(-sum.constant, divisor);
    if (sum.parts.size() == 1) {
        const Variable x = sum.parts[0].variable;
        return sum.parts[0].factor > 0 ? atMost(x, -sum.constant) : atLeast(x, sum.constant);
    }
    const Ints box = range(sum);
    if (box.high <= 0) return always;
    if (box.low > 0) return never;

    // A sum and its opposite share one entry, the one whose first factor is positive: -x + y <= 0
    // is stored as x - y + 1 <= 0 and returned negated. As b then stands for the swapped sum,
    // `wanted` has to turn with it.
    const bool turned = sum.parts[0].factor < 0; // s <= 0 is not (1 - s <= 0)
    WholeSum opposite{{}, 1};
    add(opposite, sum, true);
    if (turned) {
        std::swap(sum, opposite);
        if (wanted.exists()) wanted = ~wanted;
    }
    Key key{aboutSum, sum.constant};
    for (const Summand& part : sum.parts) key.insert(key.end(), {part.factor, part.variable});
    auto known = truths.find(key);
    if (known == truths.end()) {
        const Literal b = wanted.exists() ? wanted : holds(core.newBoolean());
        known = truths.emplace(std::move(key), b).first;
        // Either value of b puts a limit on the variables: b on the sum, not b on its opposite.
        // With one of them alone, the other value would leave the variables free.
        limit(std::move(sum), b);
        limit(std::move(opposite), ~b);
    }
    return turned ? ~known->second : known->second;
}

// Decimals stand for what they say, but doubles only come near: 0.3 - 0.2 is a little less than 0.1. So a limit that
// several of them make is that much wider, and "below" that much narrower: it stays the opposite. A single one, as in
// "x >= 0.1", is its double.
void Rules::allowRounding(RealTerms& sum, RealSum::Relation relation) {
    const auto around = [](double rounding) { return Reals{-rounding, rounding}; };
    if (relation == RealSum::Relation::equal)
        for (RealPart& part : sum.parts)
            if (part.factor.fixed() && roundingOf(part.factor.low) > 0)
                part.factor = boxarith::apply(Operation::plus, part.factor, around(roundingOf(part.factor.low)));
    // The allowance is used up here, so a second call on the same sum adds nothing to the
    // constant. Whoever needs it again has to copy the sum before.
    const double rounding = std::exchange(sum.rounding, 0);
    const bool single = sum.parts.size() == 1 && sum.constant.fixed() && rounding <= roundingOf(sum.constant.low);
    if (rounding == 0 || single) return;
    const Reals wider = // the variables' own decimals count, too
        boxarith::apply(Operation::plus, sum.constant, around(2 * rounding));
    // With r for twice the rounding, s <= 0 turns into s - r <= 0, and "below" for -s into -s + r
    // < 0, which is s > r: still one or the other. atMost is judged by the low end of the
    // constant, so just that end moves.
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

// factor * x + constant <= 0 as a bound of x.
Literal Rules::boundLiteral(const RealPart& part, Reals constant) const {
    // The factor must not contain 0; the callers check that. Of the range of possible bounds the
    // weaker end counts: 2x - 7 <= 0 gives 3.5 and so x <= 3 for a whole x, -2x + 7 <= 0 gives x
    // >= 4.
    const Reals bound = boxarith::apply(Operation::divide, negated(constant), part.factor);
    // Clamped first, since casting a double beyond the range of the integer type is undefined.
    const auto wholeNumber = [](double number) { return static_cast<Value>(std::clamp(number, -0x1p61, 0x1p61)); };
    const Ints numbers = part.place.whole ? Ints{wholeNumber(std::ceil(bound.low)), wholeNumber(std::floor(bound.high))}
                                          : Ints{cellOf(bound.low), cellOf(bound.high)};
    return part.factor.low > 0 ? atMost(part.place.term, numbers.high) : atLeast(part.place.term, numbers.low);
}

Literal Rules::atMostZero(RealTerms sum, Literal wanted) {
    sum = inWhole(sum);
    if (std::optional<WholeSum> whole = wholeSum(sum, RealSum::Relation::atMost))
        return atMostZero(std::move(*whole), wanted);
    // allowRounding takes the rounding out of the sum, but the opposite needs it again for its own
    // relation.
    const RealTerms exact = sum;
    allowRounding(sum, RealSum::Relation::atMost);
    if (sum.parts.empty()) return sum.constant.low <= 0 ? always : never;
    if (sum.parts.size() == 1 && !sum.parts[0].factor.contains(0)) return boundLiteral(sum.parts[0], sum.constant);
    const auto keyOf = [](const RealTerms& terms) {
        Key key{aboutRealSum, std::bit_cast<Value>(terms.constant.low), std::bit_cast<Value>(terms.constant.high)};
        for (const RealPart& part : terms.parts)
            key.insert(key.end(), {std::bit_cast<Value>(part.factor.low), std::bit_cast<Value>(part.factor.high),
                                   part.place.term.side});
        return key;
    };
    // Taken before the sum is moved away. Doubles enter by their bits, so a truth is shared only
    // between sums whose factors and constants are the very same.
    Key key = keyOf(sum);
    if (const auto known = truths.find(key); known != truths.end()) return known->second;
    const Literal b = wanted.exists() ? wanted : holds(core.newBoolean());
    RealTerms opposite = exact;
    opposite.negate();
    requireAtMostZero(std::move(sum), RealSum::Relation::atMost, b);
    requireAtMostZero(opposite, RealSum::Relation::below, ~b);
    // x <= y or y <= x: bounds alone would find that out for one small piece after the other.
    allowRounding(opposite, RealSum::Relation::atMost);
    // Widened as atMost, the opposite has the key under which the reverse comparison would be
    // stored. If x - y <= 0 has a truth already, y - x <= 0 adds that at least one of the two
    // holds.
    if (const auto reverse = truths.find(keyOf(opposite)); reverse != truths.end())
        core.addClause({b, reverse->second});
    return truths[std::move(key)] = b;
}

Literal Rules::compare(std::uint32_t code, Operand a, Operand b, Literal wanted) {
    if (code == codeNotEqual)
        return ~compare(codeEqual, std::move(a), std::move(b), wanted.exists() ? ~wanted : noLiteral);
    if (code == codeGreater || code == codeGreaterEqual) {
        std::swap(a, b);
        code = code == codeGreater ? codeLess : codeLessEqual;
    }
    const bool equality = code == codeEqual || code == codeTie;
    if (equality && a.type == Type::boolean && b.type == Type::boolean) return same(a.truth, b.truth);
    if (a.type == Type::real || b.type == Type::real) {
        RealTerms difference = real(std::move(a));
        add(difference, real(std::move(b)), true);
        if (code == codeLessEqual) return atMostZero(std::move(difference), wanted);
        if (equality) {
            difference = inWhole(difference);
            if (std::optional<WholeSum> whole = wholeSum(difference, RealSum::Relation::equal))
                return compare(codeEqual, std::move(*whole), WholeSum{}, wanted);
        }
        RealTerms opposite = difference;
        opposite.negate();
        // a < b is the negation of b - a <= 0, so `wanted` is negated on the way in and the result
        // on the way out.
        if (code == codeLess) return ~atMostZero(std::move(opposite), wanted.exists() ? ~wanted : noLiteral);
        return all({atMostZero(std::move(difference), noLiteral), atMostZero(std::move(opposite), noLiteral)}, wanted);
    }
    WholeSum difference = whole(std::move(a));
    add(difference, whole(std::move(b)), true);
    // In whole numbers a < b is a - b + 1 <= 0: 3 < 5 gives -1, which holds, and 5 < 5 gives 1,
    // which does not.
    if (code == codeLess) difference.constant += 1;
    if (!equality) return atMostZero(std::move(difference), wanted);

    normalise(difference);
    join(difference);
    difference = multiplesAsOne(std::move(difference));
    Value divisor = 0;
    for (const Summand& part : difference.parts) divisor = std::gcd(divisor, part.factor);
    // The parts add up to a multiple of the divisor, so another constant can't be met: 2x + 4y - 5
    // = 0 has no whole solution. Without parts the divisor stays 0, and the constant alone decides
    // below.
    if (divisor != 0 && difference.constant % divisor != 0) return never;
    WholeSum opposite;
    add(opposite, difference, true);
    const Literal notAbove = atMostZero(std::move(difference), noLiteral);
    const Literal notBelow = atMostZero(std::move(opposite), noLiteral);
    // No number is both above and below zero: once one of these truths is false, the other follows
    // at once.
    core.addClause({notAbove, notBelow});
    return all({notAbove, notBelow}, wanted);
}

Literal Rules::isIn(const Operand& x, const boxarith::set& elements) {
    // One truth for each run, and x is in the set if one of them holds. A set without runs gives
    // never.
    Literals runs;
    for (const boxarith::int_ival& run : elements.runs)
        runs.push_back(all(
            {compare(codeGreaterEqual, x, WholeSum{{}, run.low}), compare(codeLessEqual, x, WholeSum{{}, run.high})}));
    return any(std::move(runs));
}

// ---- requirements

// Within the hull, and in no gap.
void Rules::requireIn(const Operand& x, const boxarith::set& elements, Literal condition) {
    if (elements.runs.empty()) return require(never, condition);
    const auto atLeast = [&](Value v) { return compare(codeGreaterEqual, x, WholeSum{{}, v}); };
    const auto atMost = [&](Value v) { return compare(codeLessEqual, x, WholeSum{{}, v}); };
    require(atLeast(elements.low), condition);
    require(atMost(elements.high), condition);
    // The runs have to be in ascending order. For 1..3 and 7..9 the clause says x <= 3 or x >= 7;
    // together with the outer bounds that is enough, and no run needs a truth of its own as in
    // isIn.
    for (std::size_t i = 1; i < elements.runs.size(); ++i) {
        Literals around{atMost(elements.runs[i - 1].high), atLeast(elements.runs[i].low)};
        if (condition.exists()) around.push_back(~condition);
        core.addClause(std::move(around));
    }
}

void Rules::require(Literal truth, Literal condition) {
    // The clause says that the condition implies the truth. A truth that is never thus refutes the
    // condition or, without one, the whole problem.
    if (condition.exists())
        core.addClause({truth, ~condition});
    else
        core.addClause({truth});
}

void Rules::requireAtMostZero(WholeSum sum, Literal condition) {
    // One direction only: the condition limits the sum, but a sum below zero says nothing about
    // the condition. So no boolean and no opposite are needed, unlike in atMostZero.
    normalise(sum);
    join(sum);
    if (sum.parts.empty()) return require(sum.constant <= 0 ? always : never, condition);
    limit(std::move(sum), condition);
}

void Rules::requireZero(WholeSum sum, Literal condition) {
    if (condition.exists())
        sum = multiplesAsOne(std::move(sum));
    else
        keepFactors(sum);
    // Zero is at most zero from both sides. The opposite is taken before the sum is moved away.
    WholeSum opposite;
    add(opposite, sum, true);
    requireAtMostZero(std::move(sum), condition);
    requireAtMostZero(std::move(opposite), condition);
}

void Rules::requireAtMostZero(RealTerms sum, RealSum::Relation relation, Literal condition) {
    using enum RealSum::Relation;
    sum = inWhole(sum);
    if (std::optional<WholeSum> whole = wholeSum(sum, relation))
        return relation == equal ? requireZero(std::move(*whole), condition)
                                 : requireAtMostZero(std::move(*whole), condition);
    if (relation == equal && !condition.exists()) rememberWhole(sum);
    joinWhole(sum);
    const bool oneBound = sum.parts.size() == 1 && !sum.parts[0].factor.contains(0);
    // A strict bound of one variable is made from its opposite further down, which has to bring
    // its rounding along; allowed here, it would be used up.
    if (relation != below || !oneBound) allowRounding(sum, relation);
    if (sum.parts.empty()) {
        const bool holds = relation == equal ? sum.constant.contains(0)
                                             : sum.constant.low < 0 || (relation == atMost && sum.constant.low == 0);
        return require(holds ? always : never, condition);
    }
    RealTerms opposite = sum;
    opposite.negate();
    if (oneBound) {
        // Bound literals include their limit, so a strict one is the negation of the opposite: for
        // a whole x, 2x - 6 < 0 is the negation of x >= 3, which leaves x <= 2.
        if (relation == below) {
            allowRounding(opposite, atMost);
            return require(~boundLiteral(opposite.parts[0], opposite.constant), condition);
        }
        require(boundLiteral(sum.parts[0], sum.constant), condition);
        if (relation == equal) require(boundLiteral(opposite.parts[0], opposite.constant), condition);
        return;
    }
    const bool difference = sum.parts.size() == 2 && sum.constant == Reals{0, 0} && !sum.parts[0].place.whole &&
                            !sum.parts[1].place.whole && sum.parts[0].factor.fixed() &&
                            sum.parts[0].factor == negated(sum.parts[1].factor);
    if (difference) { // cells are ordered as the numbers in them
        // The common factor doesn't matter, but its sign does: -2a + 2b <= 0 says b <= a, hence
        // the swap.
        Term a = sum.parts[0].place.term, b = sum.parts[1].place.term;
        if (sum.parts[0].factor.low < 0) std::swap(a, b);
        core.addPrecedence(a, 0, b, condition);
        if (relation == equal) core.addPrecedence(b, 0, a, condition);
        // Two numbers in the same cell pass the precedence, so "below" needs the sum as well to
        // tell them apart.
        if (relation != below) return;
    }
    RealSum::post(core, std::move(sum.parts), sum.constant, relation, condition);
}

void Rules::requireComparison(std::uint32_t code, Operand a, Operand b, Literal condition) {
    if (code == codeGreater || code == codeGreaterEqual) {
        std::swap(a, b);
        code = code == codeGreater ? codeLess : codeLessEqual;
    }
    const bool equality = code == codeEqual || code == codeTie;
    if (a.type == Type::boolean && b.type == Type::boolean && (equality || code == codeNotEqual)) {
        // Being unequal to b is being equal to ~b, so both cases share two clauses: p implies q,
        // and q implies p.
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
        if (code == codeNotEqual) return require(compare(code, std::move(a), std::move(b)), condition);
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
    WholeSum opposite;
    // Taken before the 1 is added: with d = a - b, less is d + 1 <= 0 and greater is -d + 1 <= 0.
    // Taken afterwards, the second would become -d <= 0 and let equal values pass.
    add(opposite, difference, true);
    difference.constant += 1;
    opposite.constant += 1;
    normalise(difference);
    join(difference);
    // With fewer than two variables both truths are bounds or constants and cost no boolean. Under
    // a condition the clause demands nothing once that is false, while the boolean below would
    // enforce one side regardless.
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
