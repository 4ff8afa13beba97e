/*
 * Checks polynomial constraints and the rounding of bounds by remainders, from outside, through
 * Core and Search. The random tests build small models, list all solutions by plain enumeration
 * and compare: the search must find exactly these, and rounding must not cut one off. The others
 * post chosen equations and limit the number of conflicts, or allow propagation only, so that a
 * correct answer found by trying values fails too. Cases written with bare numbers rely on a new
 * Core numbering its variables from 1 in the order they are made.
 */
#include "interval/solver/model/Polynomial.h"
#include "interval/solver/model/remainders.h"
#include "interval/solver/search/Search.h"
#include <gtest/gtest.h>
#include <random>
#include <set>

using namespace interval;

namespace {

using Wide = __int128;
using Point = std::vector<Value>;

// Evaluates the sum independently of the solver, in 128 bits. point holds the values in the order
// of variables, so each variable of the sum must occur in that list: the position found there is
// used as an index unchecked.
Wide valueAt(const WholeSum& sum, const std::vector<Variable>& variables, const Point& point) {
    const auto at = [&](Variable x) {
        return point[static_cast<std::size_t>(std::find(variables.begin(), variables.end(), x) - variables.begin())];
    };
    Wide result = sum.constant;
    for (const Summand& part : sum.parts) result += Wide{part.factor} * at(part.variable);
    for (const Product& product : sum.products) {
        Wide one = product.factor;
        for (const Variable x : product.variables)
            if (x != 0) one *= at(x);
        result += one;
    }
    return result;
}

// Text for the trace of a failing model: the constant, then the parts, then the products, such as
// -4 + 3600*x2 + 1*x2*x1.
std::string describe(const WholeSum& sum) {
    std::string text = std::to_string(sum.constant);
    const auto add = [&text](Value factor, std::span<const Variable> variables) {
        text += " + " + std::to_string(factor);
        for (const Variable x : variables)
            if (x != 0) text += "*x" + std::to_string(x);
    };
    for (const Summand& part : sum.parts) add(part.factor, {&part.variable, 1});
    for (const Product& product : sum.products) add(product.factor, product.variables);
    return text;
}

// Near zero and so far away that products need 64, 128 or more bits.
TEST(Polynomial, HasAllItsSolutionsWhereverTheyLie) {
    constexpr int models = 3000;
    constexpr Value widest = 9;
    constexpr Value places[] = {-4, 0, 3600, -100'000, 2'147'483'000};
    for (unsigned seed = 0; seed < models; ++seed) {
        // Every model has a generator of its own, so the seed in the trace is enough to build a
        // failing one again.
        std::mt19937 random(seed);
        const auto pick = [&](Value low, Value high) { return low + static_cast<Value>(random() % (high - low + 1)); };
        Core core;
        std::vector<Variable> variables;
        Point some;
        // All variables of a model start at the same place and have 2 to 10 values. That makes at
        // most 1000 points, few enough to visit them all.
        const Value start = places[pick(0, 4)];
        for (Value count = pick(1, 3); count > 0; --count) {
            variables.push_back(core.newVariable(start, start + pick(1, widest)));
            some.push_back(pick(start, core.high(variables.back())));
        }
        const auto anyVariable = [&] { return variables[static_cast<std::size_t>(pick(0, variables.size() - 1))]; };
        WholeSum sum{{}, pick(-9, 9)};
        // No two products of a sum get the same variables; a repeated draw is left out. The sort
        // from the back puts larger numbers first and the empty slots last, so that x1*x2 and
        // x2*x1 count as the same.
        std::set<std::array<Variable, mostFactors>> used;
        for (Value count = pick(1, 3); count > 0; --count) {
            Product product{pick(0, 1) ? pick(1, 3) : -pick(1, 3)};
            for (Value i = pick(2, mostFactors) - 1; i >= 0; --i)
                product.variables[static_cast<std::size_t>(i)] = anyVariable();
            std::sort(product.variables.rbegin(), product.variables.rend());
            if (used.insert(product.variables).second) sum.products.push_back(product);
        }
        if (pick(0, 1)) sum.parts.push_back({pick(1, 3600), anyVariable()});

        // Around the value of some point, so that there are solutions.
        const auto limited = [](Wide v) { return static_cast<Value>(std::clamp<Wide>(v, -valueLimit, valueLimit)); };
        const Value low = limited(valueAt(sum, variables, some) - pick(0, 1)), high = limited(Wide{low} + pick(0, 9));
        SCOPED_TRACE("seed " + std::to_string(seed) + ": " + describe(sum));
        std::multiset<Point> expected;
        Point point;
        const auto visit = [&](auto& self) -> void {
            if (point.size() == variables.size()) {
                // Limited just as low and high are: where the true value lies beyond valueLimit,
                // the point is judged by the limit.
                const Value value = limited(valueAt(sum, variables, point));
                if (value >= low && value <= high) expected.insert(point);
                return;
            }
            const Variable x = variables[point.size()];
            for (Value v = core.low(x); v <= core.high(x); ++v) {
                point.push_back(v);
                self(self);
                point.pop_back();
            }
        };
        // Must run before the polynomial is posted, while core still holds the domains as they
        // were drawn.
        visit(visit);

        postPolynomial(core, sum, core.newVariable(low, high));
        std::multiset<Point> found;
        Search search(core, -1, variables);
        // Stops at one solution more than expected, so that a search which repeats itself or finds
        // wrong points ends, too. As found is a multiset, a solution reported twice makes the
        // comparison fail.
        while (found.size() <= expected.size() && search.next() == Search::Answer::solution) {
            found.emplace();
            Point solution;
            for (const Variable x : variables) solution.push_back(search.low()[x]);
            found.erase(found.find({}));
            found.insert(solution);
        }
        ASSERT_EQ(found, expected);
    }
}

struct Equation { // of three variables, by number: the products and parts make the value
    const char* name;
    Value value;
    std::vector<Product> products;
    std::vector<Summand> parts;
    bool isPossible;
};

// Whole numbers on a curve, among millions.
TEST(Polynomial, IsSettledWithoutTryingAllPoints) {
    constexpr Value day = 86'400;
    // Some of the numbers: 50'000 squared is 30'000 squared plus 40'000 squared. Squares leave 0
    // or 1 of 4, so two of them never leave 3. x * (y - z - 7200) = 1 forces x = 1 and y = z +
    // 7201. The last sum is always a multiple of 3600, which 18'001 isn't.
    const Equation cases[] = {
        {"x*y is a product of two primes", Value{10'007} * 20'011, {{1, {2, 1}}}, {}, true},
        {"x*y is a prime beyond the day", 99'991, {{1, {2, 1}}}, {}, false},
        {"x*x + y*y leaves the rest 3 of 4", 40'000'003, {{1, {1, 1}}, {1, {2, 2}}}, {}, false},
        {"x*x + y*y of a triple", Value{50'000} * 50'000, {{1, {1, 1}}, {1, {2, 2}}}, {}, true},
        {"x*y - x*z = 7200*x + 1, so x is 1", 1, {{1, {2, 1}}, {-1, {3, 1}}}, {{-7200, 1}}, true},
        {"x*x*x*x + x*x = 2*y*y for ones", 0, {{1, {1, 1, 1, 1}}, {1, {1, 1}}, {-2, {2, 2}}}, {}, true},
        {"a sum of hours", 3600 * 5 + 1, {{3600, {2, 1}}}, {{-7200, 3}}, false},
    };
    for (const auto& [name, value, products, parts, isPossible] : cases) {
        SCOPED_TRACE(name);
        Core core;
        std::vector<Variable> variables;
        for (int i = 0; i < 3; ++i) variables.push_back(core.newVariable(1, day));
        // The result is a variable with a single value, which makes the polynomial an equation.
        postPolynomial(core, {parts, 0, products}, core.newVariable(value, value));
        Search search(core, -1, variables);
        EXPECT_EQ(search.next(), isPossible ? Search::Answer::solution : Search::Answer::none);
        // Each variable has 86'400 values, so this limit rules out going through them one by one.
        EXPECT_LT(search.counts.conflicts, 1000);
    }
}

// (z + y) * x*x*x = 59*59*59 has no solution for x = 2 or 3. That is learnt for their neighbours, too, but not beyond
// 59: also where x*x*x*z no longer has room in 64 bits there.
TEST(Polynomial, LearnsNothingAgainstASolution) {
    // The cube has no divisors but 1, 59, 59*59 and itself, so among x from 2 on only 59 works,
    // with z + y = 1. x*x*x*z at x = 59 is about 2^17.6 * 2^bits: it fits into 64 bits with a sign
    // up to bits = 45, and no longer from 46 on. The loop covers both.
    constexpr Value root = 59, cube = root * root * root;
    for (int bits = 40; bits < 56; ++bits) {
        SCOPED_TRACE(bits);
        const Value large = Value{1} << bits;
        Core core;
        const Variable x = core.newVariable(2, 1 << 20), y = core.newVariable(-large - 10, -large + cube),
                       z = core.newVariable(large, large);
        postPolynomial(core, {{}, 0, {{1, {x, x, x, y}}, {1, {x, x, x, z}}}}, core.newVariable(cube, cube));
        // Has to succeed, because x = 59 is still open. Only the decision below makes the equation
        // impossible, as neither 8 nor 27 divides the cube.
        ASSERT_TRUE(core.propagate());
        core.decide(atMost(x, 3));
        ASSERT_FALSE(core.propagate());
        // A literal on the high side carries its bound negated, so -l.bound is the upper bound of
        // x that the conflict rests on. If that were 59 or more, what is learnt would also exclude
        // the solution x = 59.
        for (const Literal l : core.conflict())
            if (l.side == highSide(x)) {
                EXPECT_LT(-l.bound, root);
            }
    }
}

// Over endless time no search would get there.
TEST(Polynomial, IsRefutedByRemainders) {
    // Squares leave 0, 1, 2 or 4 of 7. Cubes leave 0, 1 or 8 of 9, so two of them leave 0, 1, 2, 7
    // or 8. Fourth powers leave 0 or 1 of 16. The second case differs from the first only in its
    // value and must survive.
    const Equation cases[] = {
        {"no square leaves 3 of 7", 3, {{1, {1, 1}}, {-7, {2, 2}}}, {}, false},
        {"3 * 3 - 7", 2, {{1, {1, 1}}, {-7, {2, 2}}}, {}, true},
        {"two cubes never leave 4 of 9", 4, {{1, {1, 1, 1}}, {1, {2, 2, 2}}}, {{-9, 3}}, false},
        {"x*x*x*x = 16*y + 3", 3, {{1, {1, 1, 1, 1}}}, {{-16, 2}}, false},
    };
    for (const auto& [name, value, products, parts, isPossible] : cases) {
        SCOPED_TRACE(name);
        Core core;
        for (int i = 0; i < 3; ++i) core.newVariable(0, 2'000'000'000);
        postPolynomial(core, {parts, 0, products}, core.newVariable(value, value));
        // Propagation alone has to decide, without a search. For the possible case, true only
        // means that nothing was refuted.
        EXPECT_EQ(core.propagate(), isPossible);
    }
}

// One equality leaves the factors odd, or no multiples of 3; the next one doesn't.
TEST(Remainders, TellWhatSeveralEqualitiesLeave) {
    constexpr Value endless = 2'000'000'001; // odd, and a multiple of 3
    struct Case {
        const char* name;
        std::vector<WholeSum> zeros;
        Value first, last; // of x; none where these are impossible
    };
    // x*y - 2*z - 1 = 0: the product is odd, and so are x and y.
    const WholeSum oddProduct{{{-2, 3}}, -1, {{1, {2, 1}}}};
    // 7*x = 3*u makes x a multiple of 3, and the least odd one is 3. 3*x = 8*u needs a multiple of
    // 8, which can't be odd; dividing 10'800 and 28'800 by 3600 gives the same equation. In the
    // last case x*x leaves 1 of 3, though x is a multiple of 3.
    const Case cases[] = {
        {"x*y = 2*z + 1", {oddProduct}, 1, endless},
        {"and 7*x = 3*u", {oddProduct, {{{7, 1}, {-3, 4}}}}, 3, endless},
        {"and 3*x = 8*u", {oddProduct, {{{3, 1}, {-8, 4}}}}, 1, 0},
        {"and 10800*x = 28800*u", {oddProduct, {{{10'800, 1}, {-28'800, 4}}}}, 1, 0},
        {"x*x = 3*y + 1 and x = 3*z", {{{{-3, 2}}, -1, {{1, {1, 1}}}}, {{{1, 1}, {-3, 3}}}}, 1, 0},
    };
    for (const auto& [name, zeros, first, last] : cases) {
        SCOPED_TRACE(name);
        Core core;
        for (int i = 0; i < 4; ++i) core.newVariable(0, endless);
        ASSERT_EQ(roundByRemainders(core, zeros), first <= last);
        if (first > last) continue;
        EXPECT_EQ(core.low(1), first);
        // endless is itself odd and a multiple of 3, so it stays. 7*x = 3*u with u up to endless
        // would allow x only up to 857'142'857, but here remainders count, not the bounds of the
        // other variables.
        EXPECT_EQ(core.high(1), last);
    }
}

TEST(Remainders, LeaveAllSolutions) {
    constexpr int models = 3000, variables = 3;
    for (unsigned seed = 0; seed < models; ++seed) {
        std::mt19937 random(seed);
        const auto pick = [&](Value low, Value high) { return low + static_cast<Value>(random() % (high - low + 1)); };
        Core core;
        Point some;
        std::vector<Variable> all;
        for (int i = 0; i < variables; ++i) {
            const Value low = pick(-20, 20);
            all.push_back(core.newVariable(low, low + pick(0, 12)));
            some.push_back(pick(low, core.high(all.back())));
        }
        const auto any = [&] { return all[static_cast<std::size_t>(pick(0, variables - 1))]; };
        std::vector<WholeSum> zeros;
        for (Value count = pick(1, 3); count > 0; --count) {
            WholeSum zero{{{pick(-9, 9), any()}}, 0, {{pick(1, 9), {any(), any()}}}};
            // Three times out of four the constant is chosen so that the equation holds at some;
            // it must still be 0 when valueAt is called. The remaining ones get a constant at
            // random, so systems without a solution can occur as well.
            zero.constant = pick(0, 3) == 0 ? pick(-9, 9) : -static_cast<Value>(valueAt(zero, all, some));
            zeros.push_back(std::move(zero));
        }
        // Listed before the rounding, since the loops read the bounds that roundByRemainders may
        // change.
        std::vector<Point> solutions;
        for (Value x = core.low(all[0]); x <= core.high(all[0]); ++x)
            for (Value y = core.low(all[1]); y <= core.high(all[1]); ++y)
                for (Value z = core.low(all[2]); z <= core.high(all[2]); ++z)
                    if (std::all_of(zeros.begin(), zeros.end(), [&](const WholeSum& zero) {
                            return valueAt(zero, all, {x, y, z}) == 0;
                        }))
                        solutions.push_back({x, y, z});
        SCOPED_TRACE("seed " + std::to_string(seed));
        // It may call the system impossible only if enumeration found no solution. Otherwise each
        // solution must still lie within the bounds, though values that solve nothing may remain
        // there, too.
        ASSERT_TRUE(roundByRemainders(core, zeros) || solutions.empty());
        for (const Point& solution : solutions)
            for (std::size_t i = 0; i < all.size(); ++i) {
                ASSERT_GE(solution[i], core.low(all[i]));
                ASSERT_LE(solution[i], core.high(all[i]));
            }
    }
}

// x*x*x*x = 3*y*y*z*day has few solutions among so many seconds, but some in whole quarters.
TEST(Polynomial, HasRoundFactors) {
    constexpr Value day = 86'400;
    Core core;
    // One solution is x = y = z = 259'200, which is 3 * day: then both sides are its fourth power.
    // Each of the three domains contains it.
    const Variable x = core.newVariable(200'001, 3 * day), y = core.newVariable(250'001, 320'000);
    const Variable z = core.newVariable(150'001, 3 * day);
    postPolynomial(core, {{}, 0, {{1, {x, x, x, x}}, {-3 * day, {z, y, y}}}}, core.newVariable(0, 0));
    Search search(core, -1, {x, y, z});
    ASSERT_EQ(search.next(), Search::Answer::solution);
    // 259'200 to the fourth is about 4.5 * 10^21, beyond 64 bits, so the check multiplies in 128.
    const auto at = [&](Variable variable) { return Wide{search.low()[variable]}; };
    EXPECT_TRUE(at(x) * at(x) * at(x) * at(x) == at(y) * at(y) * at(z) * 3 * day);
    EXPECT_LT(search.counts.conflicts, 100);
}

// a >= c and b >= d, so a*b isn't below c*d: bounds alone find that out moment by moment.
TEST(Polynomial, IsComparedWithAnotherAtOnce) {
    constexpr Value day = 86'400;
    Core core;
    const Variable a = core.newVariable(2 * day, 3 * day), b = core.newVariable(3 * day, 5 * day);
    const Variable c = core.newVariable(2 * day, 3 * day), d = core.newVariable(2 * day, 3 * day);
    const Variable ab = core.newVariable(0, valueLimit / 2), cd = core.newVariable(0, valueLimit / 2);
    postPolynomial(core, {{}, 0, {{1, {b, a}}}}, ab);
    postPolynomial(core, {{}, 0, {{1, {d, c}}}}, cd);
    // c - a <= 0, so a is at least c. For b and d the domains say the same: one begins at 3 * day,
    // where the other ends.
    core.addSum({{1, c}, {-1, a}}, 0);
    // 8*a*b + a - 8*c*d <= -1 can't hold: a*b is at least c*d, and a is above zero, so the left
    // side is above zero.
    core.addSum({{8, ab}, {1, a}, {-8, cd}}, -1);
    Search search(core, -1, {a, b, c, d});
    EXPECT_EQ(search.next(), Search::Answer::none);
    EXPECT_LT(search.counts.conflicts, 100);
}

// The same for the least d with a*b <= c*d: what refutes a smaller one are only the bounds of that moment.
TEST(Polynomial, IsComparedWithinPresentBounds) {
    constexpr Value day = 86'400;
    Core core;
    const Variable a = core.newVariable(day, 5 * day), b = core.newVariable(2 * day, 5 * day);
    const Variable c = core.newVariable(0, 5 * day), d = core.newVariable(0, 5 * day);
    const Variable ab = core.newVariable(0, valueLimit / 2), cd = core.newVariable(0, valueLimit / 2);
    postPolynomial(core, {{}, 0, {{1, {b, a}}}}, ab);
    postPolynomial(core, {{}, 0, {{1, {d, c}}}}, cd);
    // With c <= a, a*b <= c*d <= a*d requires d >= b, and b is at least 2 * day. That value is
    // reached with c = a and d = b.
    core.addSum({{1, c}, {-1, a}}, 0);
    core.addSum({{1, ab}, {-1, cd}}, 0);
    Search search(core, d, {a, b, c, d});
    ASSERT_EQ(search.next(), Search::Answer::solution);
    EXPECT_EQ(search.low()[d], 2 * day);
    EXPECT_LT(search.counts.conflicts, 1000);
}

// What the other parts leave for x comes in steps beyond 64 bits.
TEST(Polynomial, KeepsSolutionsWhereStepsAreHuge) {
    constexpr Value far = 2'147'483'647, some = 1'500'000'000'000'000'000;
    Core core;
    const Variable u = core.newVariable(far, far), x = core.newVariable(some - 9, some + 9);
    const Variable y = core.newVariable(0, 2), z = core.newVariable(0, 2);
    // A step of y or z changes the sum by 1024*u*u, about 2^72, while 3*x strays from 3 * some by
    // at most 27. Hence y must equal z, and x must be some.
    postPolynomial(core, {{{3, x}}, 0, {{1024, {y, u, u}}, {-1024, {z, u, u}}}}, core.newVariable(3 * some, 3 * some));
    Search search(core, -1, {x, y, z});
    ASSERT_EQ(search.next(), Search::Answer::solution);
    EXPECT_EQ(search.low()[x], some);
}

// x = x*y says that y is 1, whatever x is.
TEST(Polynomial, MayBeOneOfItsFactors) {
    constexpr Value last = 50;
    Core core;
    const Variable x = core.newVariable(1, last), y = core.newVariable(0, 9);
    // x is both a factor and the result. Its domain starts at 1, because x = 0 would leave y open.
    // So there are exactly 50 solutions, one for each x, and then none.
    postPolynomial(core, {{}, 0, {{1, {y, x}}}}, x);
    Search search(core, y, {x, y});
    for (Value found = 0; found < last; ++found) ASSERT_EQ(search.next(), Search::Answer::solution) << found;
    EXPECT_EQ(search.next(), Search::Answer::none);
}

// Where millions of values are open, none is tried before the search has come near.
TEST(Polynomial, FindsSmallFactorsInWideDomains) {
    constexpr Value far = 2'000'000'000;
    Core core;
    const Variable x = core.newVariable(-far, far), y = core.newVariable(-far, far);
    postPolynomial(core, {{}, 0, {{1, {y, x}}}}, core.newVariable(12, 12));
    Search search(core, -1, {x, y});
    ASSERT_EQ(search.next(), Search::Answer::solution);
    // Only the product is checked, since 12 has several pairs of factors, negative ones included.
    EXPECT_EQ(search.low()[x] * search.low()[y], 12);
    EXPECT_LT(search.counts.conflicts, 100);
}

} // namespace
