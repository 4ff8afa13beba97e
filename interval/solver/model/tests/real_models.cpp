/*
 * Tests the solver on models with real numbers. The first tests plant a random solution in random
 * terms and check that propagation keeps it and that points found by search satisfy the terms. The
 * later ones state small models as text with a known outcome, covering undefined values, exact
 * decimals, contradictory sums, open bounds and a proven optimum. The Reals fixture owns one
 * environment and a current model, which build and some tests replace. The usual path is to
 * declare variables, add statements, unfold, start a method, run it, read the values and destroy
 * the method.
 */
#include "interval/solver/solver.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>
#include <numeric>
#include <random>

// Models over real numbers, and over both kinds together.

namespace {

// A random term that a double can work out, to plant a solution with and to check found ones.
struct Term {
    // Any other code is an operation on one or two parts. In a leaf, a variable of -1 means that
    // the number counts.
    unsigned code = 0; // 0: a number or a variable
    int variable = -1;
    double number = 0;
    std::vector<Term> parts;

    // Not a number when any part of it has no value.
    double at(const std::vector<double>& values) const {
        if (code == 0) return variable < 0 ? number : values[variable];
        const double x = parts[0].at(values), y = parts.size() > 1 ? parts[1].at(values) : 0;
        const double value = apply(x, y);
        // Infinite intermediate results count as no value too, or a later step could hide them:
        // atan(1 / 0) would be a finite 1.57.
        return std::isfinite(x) && std::isfinite(y) && std::isfinite(value) ? value : std::nan("");
    }

    double apply(double x, double y) const {
        for (const auto& [name, function] : functions)
            if (code == uir_parse_get_intrinsic_func(name)) return function(x);
        switch (code) {
        case op_plus:
            return x + y;
        case op_minus:
            return parts.size() == 1 ? -x : x - y;
        case op_times:
            return x * y;
        case op_divide:
            return x / y;
        case op_power:
            return std::pow(x, y);
        case op_minimum:
            return std::min(x, y);
        case op_maximum:
            return std::max(x, y);
        default:
            return std::max(x, 0.0);
        }
    }

    unsigned build(unsigned u, const std::vector<unsigned>& variables) const {
        if (code == 0) return variable < 0 ? uir_create_literal_real(u, {number, number}) : variables[variable];
        const unsigned x = parts[0].build(u, variables);
        if (parts.size() == 1) return uir_create_unary_op(u, code, x);
        return uir_create_binary_op(u, code, x, parts[1].build(u, variables));
    }

    static constexpr std::array<std::pair<const char*, double (*)(double)>, 7> functions{{{"abs", std::fabs},
                                                                                          {"sqrt", std::sqrt},
                                                                                          {"exp", std::exp},
                                                                                          {"log", std::log},
                                                                                          {"sin", std::sin},
                                                                                          {"cos", std::cos},
                                                                                          {"atan", std::atan}}};
};

constexpr int variableCount = 3; // the last one is whole

struct RealModel {
    std::vector<double> planted;
    std::vector<Term> terms;
    std::vector<double> values, slack; // term = value, give or take

    // Draws the point first and the terms around it, so the model has at least this solution. The
    // generator is declared last but is seeded in the initializer list, before the body draws from
    // it.
    explicit RealModel(unsigned seed, double leastSlack) : random(seed) {
        for (int i = 0; i < variableCount; ++i) planted.push_back(between(-4, 4));
        planted.back() = std::round(planted.back());
        for (int i = 1 + random() % 3; i > 0;) {
            const Term term = draw(3);
            const double value = term.at(planted);
            // A term without a value at the point, or with a large one, is dropped and drawn
            // again, as i falls only for accepted terms.
            if (!std::isfinite(value) || std::abs(value) > 100) continue;
            terms.push_back(term);
            values.push_back(value);
            slack.push_back(leastSlack * std::pow(10, between(0, 3)));
            --i;
        }
    }

    double between(double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); }

    Term draw(int depth) {
        Term term;
        // Depth 0 forces a leaf, which ends the recursion; above it one node in four is a leaf.
        // Numbers are halves from -4 to 4.
        if (depth == 0 || random() % 4 == 0) {
            if (random() % 3 == 0)
                term.number = std::round(between(-8, 8)) / 2;
            else
                term.variable = random() % variableCount;
            return term;
        }
        constexpr unsigned codes[] = {op_plus,  op_plus,   op_minus,   op_times,
                                      op_times, op_divide, op_minimum, op_maximum};
        switch (random() % 4) {
        case 0:
            term.code = uir_parse_get_intrinsic_func(Term::functions[random() % Term::functions.size()].first);
            term.parts = {draw(depth - 1)};
            break;
        case 1:
            term.code = op_power;
            term.parts = {draw(depth - 1), {}};
            term.parts[1].number = 2 + random() % 2;
            break;
        default:
            term.code = codes[random() % std::size(codes)];
            term.parts = {draw(depth - 1), draw(depth - 1)};
        }
        return term;
    }

    std::mt19937 random;
};

class Reals : public testing::Test {
protected:
    ~Reals() override {
        uir_destroy(model);
        boxarith::env_destroy(environment);
    }

    // Replaces the current model and its handles, so it can be called once per seed. The tests
    // destroy their method before the next call.
    void build(const RealModel& real) {
        uir_destroy(model);
        model = uir_create();
        variables.clear();
        const unsigned main = uir_get_main_system(model);
        for (int i = 0; i < variableCount; ++i)
            variables.push_back(
                uir_scope_create_var(model, main, "", i + 1 < variableCount ? kind_real : kind_integer));
        for (std::size_t i = 0; i < real.terms.size(); ++i) {
            const unsigned term = real.terms[i].build(model, variables);
            const auto end = [&](double value) { return uir_create_literal_real(model, {value, value}); };
            const double low = real.values[i] - real.slack[i], high = real.values[i] + real.slack[i];
            ASSERT_TRUE(uir_add_arg(model, main, uir_create_binary_op(model, op_greater_equal, term, end(low))));
            ASSERT_TRUE(uir_add_arg(model, main, uir_create_binary_op(model, op_less_equal, term, end(high))));
        }
        ASSERT_EQ(uir_unfold(model, environment), 0);
        // Wider than the -4..4 of the planted point, so that point lies well inside the box. The
        // whole variable gets its bounds through the same real call.
        for (const unsigned variable : variables) uir_addr_set_real(uir_get_value(model, variable), {-5, 5});
    }

    // Includes meth_init, so tests set parameters such as the objective on the method before they
    // pass it in.
    unsigned start(unsigned method) {
        meth_set_uir(method, model);
        meth_set_env(method, environment);
        meth_init(method);
        return method;
    }

    boxarith::real_ival value(unsigned variable) { return uir_addr_get_real(uir_get_value(model, variable)); }

    unsigned declare(const char* name, unsigned kind = kind_real) {
        return uir_scope_create_var(model, uir_get_main_system(model), name, kind);
    }

    // A failed ASSERT here leaves only this function, and the calling test goes on.
    void read(const char* text) { ASSERT_TRUE(uir_parse_system(model, environment, text)) << uir_get_error(model); }

    boxarith::env* environment = boxarith::env_create(1e-6);
    unsigned model = uir_create();
    std::vector<unsigned> variables;
};

} // namespace

TEST_F(Reals, PropagationKeepsEverySolution) {
    for (unsigned seed = 0; seed < 4000; ++seed) {
        // The slack is tiny here, from 1e-9 to 1e-6, so bounds rounded the wrong way could lose
        // the planted point.
        const RealModel real(seed, 1e-9);
        build(real);
        const unsigned method = start(meth_create_cp());
        meth_run(method);
        ASSERT_FALSE(meth_get_attr_int(method, attr_inconsistent)) << seed;
        for (int i = 0; i < variableCount; ++i) {
            const auto box = value(variables[i]);
            ASSERT_TRUE(box.low <= real.planted[i] && real.planted[i] <= box.high) << seed;
        }
        meth_destroy(method);
    }
}

// Wherever the search ends, the point is a solution up to what the accuracy makes of it.
TEST_F(Reals, FoundSolutionsHold) {
    int found = 0;
    for (unsigned seed = 0; seed < 1000; ++seed) {
        const RealModel real(seed, 1e-3);
        build(real);
        const unsigned method = start(meth_create_depth_bisect());
        // Each run may return after a choice, which lets the loop give up after 3000 steps.
        meth_set_attr_int(method, attr_stepwise, 1);
        int answer = bisect_choice;
        for (int step = 0; answer == bisect_choice && step < 3000; ++step) answer = meth_run(method);
        meth_destroy(method);
        // Finishing without a solution is an error, as one was planted. Running out of steps is
        // not, and such a model is skipped; the count at the end keeps these few.
        ASSERT_NE(answer, bisect_finished) << "the planted solution is lost: " << seed;
        if (answer != bisect_solution) continue;
        ++found;
        std::vector<double> point;
        for (const unsigned variable : variables) {
            ASSERT_TRUE(uir_is_exact_value(model, environment, variable));
            const auto box = value(variable);
            point.push_back(box.low + (box.high - box.low) / 2);
        }
        for (std::size_t i = 0; i < real.terms.size(); ++i) {
            // How far the term can move while the variables stay within the accuracy.
            double steepest = 0;
            for (int k = 0; k < variableCount; ++k)
                for (const double step : {-1e-6, 1e-6}) {
                    std::vector<double> moved = point;
                    moved[k] += step;
                    // A move to where the term has no value gives NaN, which std::max leaves out
                    // here because steepest < NaN is false.
                    steepest = std::max(steepest, std::abs(real.terms[i].at(moved) - real.terms[i].at(point)));
                }
            // How far the term lies outside its slack, negative inside it. If the moves change the
            // term by 0.002 at most, an error up to about 0.02 passes. NaN passes too, for a
            // midpoint where the term has no value.
            const double error = std::abs(real.terms[i].at(point) - real.values[i]) - real.slack[i];
            ASSERT_TRUE(error <= 10 * steepest + 1e-9 || std::isnan(error)) << seed << ": " << error;
        }
    }
    EXPECT_GT(found, 900);
}

// Where dividend and divisor vanish together, any result would fit.
TEST_F(Reals, ZeroByZeroIsNoSolution) {
    // For y other than 0, r equals y * y, so r in 4..9 leaves just y in 2..3, and the checks below
    // follow from that.
    const unsigned y = declare("y"), r = declare("r");
    read("y >= 0; y <= 10; r = y * y * y / y; r >= 4; r <= 9;");
    ASSERT_EQ(uir_unfold(model, environment), 0);
    for (const auto create : {meth_create_depth_bisect, meth_create_b_and_b}) {
        const unsigned method = create();
        meth_set_param(method, param_objective, &y);
        start(method);
        ASSERT_EQ(meth_run(method), 1);
        // Branch and bound returns its solution in a table of its own. Making it the model's table
        // lets value read it as after bisection.
        if (create == meth_create_b_and_b) uir_set_val_tbl(model, meth_b_and_b_get_first_solution(method));
        EXPECT_NEAR(value(y).low, std::sqrt(value(r).low), 1e-3);
        EXPECT_GE(value(y).low, 2 - 1e-3);
        meth_destroy(method);
    }
}

// -3, 0 and whatever lies beyond -0.6: these are all that it comes to.
TEST_F(Reals, ZeroTimesInfinityIsNoSolution) {
    const unsigned x = declare("x");
    declare("n", kind_integer);
    // For x > 0 the product is at most -3. For x < 0 it is -3 where x is the maximum, 0 for n = 0,
    // and otherwise at most -0.6, as for n = -1 and x = -5: -1 * 0.6. So -0.12..-0.09 stays empty
    // unless 0 * infinity at x = 0 is taken for a value.
    read("x >= -5; x <= 5; n >= -5; n <= 5; max(x, n) * (-3 / x) <= -0.09; max(x, n) * (-3 / x) >= -0.12;");
    ASSERT_EQ(uir_unfold(model, environment), 0);
    for (const auto create : {meth_create_depth_bisect, meth_create_b_and_b}) {
        const unsigned method = create();
        meth_set_param(method, param_objective, &x);
        start(method);
        EXPECT_EQ(meth_run(method), 0);
        meth_destroy(method);
    }
}

TEST_F(Reals, NumbersThatADoubleHoldsStayExact) {
    const unsigned a = declare("a"), b = declare("b"), c = declare("c"), n = declare("n", kind_integer);
    // Worked through: b = 2.5 * 2 + 1 = 6, c is the positive root 2.5, and n = 6 / 3 + 2.5 - 0.5 =
    // 4. Each step is exact in a double, so the bounds are compared for equality, and propagation
    // alone must reach them.
    read("a = 2.5; b = a * 2 + 1; c * c = 6.25; c > 0; n = b / 3 + c - 0.5;");
    ASSERT_EQ(uir_unfold(model, environment), 0);
    const unsigned method = start(meth_create_cp());
    meth_run(method);
    EXPECT_EQ(value(a), (boxarith::real_ival{2.5, 2.5}));
    EXPECT_EQ(value(b), (boxarith::real_ival{6, 6}));
    EXPECT_EQ(value(c), (boxarith::real_ival{2.5, 2.5}));
    EXPECT_EQ(uir_addr_get_int(uir_get_value(model, n)), (boxarith::int_ival{4, 4}));
    meth_destroy(method);
}

// All tenths up to 2: what holds for the decimals holds for the model, though doubles only come near them.
TEST_F(Reals, DecimalsStandForWhatTheySay) {
    const auto tenths = [](int n) { return std::to_string(n / 10) + "." + std::to_string(n % 10); };
    // Propagation alone decides: true means that no contradiction was found, not that a solution
    // was. Each text gets a model of its own and can use x, y and b without declaring them.
    const auto possible = [&](const std::string& text) {
        const unsigned u = uir_create();
        EXPECT_NE(uir_parse_system(u, environment, ("real x, y; bool b; " + text).c_str()), 0) << uir_get_error(u);
        EXPECT_EQ(uir_unfold(u, environment), 0);
        const unsigned method = meth_create_cp();
        meth_set_uir(method, u);
        meth_set_env(method, environment);
        meth_init(method);
        meth_run(method);
        const bool contradicts = meth_get_attr_int(method, attr_inconsistent) != 0;
        meth_destroy(method);
        uir_destroy(u);
        return !contradicts;
    };
    struct Relation {
        // The flags tell whether the sign holds when the left side is less than, equal to or more
        // than the right.
        const char* sign;
        bool less, equal, more;
    };
    const Relation relations[] = {{" <= ", true, true, false}, {" < ", true, false, false},
                                  {" = ", false, true, false}, {" >= ", false, true, true},
                                  {" > ", false, false, true}, {" != ", true, false, true}};
    for (int a = 1; a <= 20; a += 3)
        for (int b = 1; b <= 20; ++b)
            for (int sum = a + b - 1; sum <= a + b + 1; ++sum) {
                // x and y are bounded only from below and z only from above, so the least sum
                // decides. With 0.1, 0.2 and 0.3 the equality must be possible and the strict
                // relation not, though 0.1 + 0.2 exceeds 0.3 in doubles.
                const std::string ranges =
                    "real z; x >= " + tenths(a) + "; y >= " + tenths(b) + "; z <= " + tenths(sum) + "; ";
                EXPECT_EQ(possible(ranges + "x + y = z;"), a + b <= sum) << ranges;
                EXPECT_EQ(possible(ranges + "x + y < z;"), a + b < sum) << ranges;
                for (const auto& [sign, less, equal, more] : relations) {
                    const bool expected = a + b < sum ? less : a + b == sum ? equal : more;
                    const std::string x = "x = " + tenths(a) + "; ", y = "y = " + tenths(b) + "; ";
                    // One relation worded three ways: with a constant, between two fixed
                    // variables, and as the value of a boolean that must be true.
                    for (const std::string& text :
                         {x + "x + " + tenths(b) + sign + tenths(sum) + ";", x + y + "x + y" + sign + tenths(sum) + ";",
                          x + "b = (x + " + tenths(b) + sign + tenths(sum) + "); b;"})
                        EXPECT_EQ(possible(text), expected) << text;
                }
            }
    EXPECT_TRUE(possible("x + 0.2 <= 0.3; x >= 0.1;"));
    EXPECT_FALSE(possible("x + 0.2 < 0.3; x >= 0.1;"));
    EXPECT_FALSE(possible("x = abs(1.17); x < x;"));
    EXPECT_FALSE(possible("x = abs(1.17); y = max(x, 0.1); x > y;"));
    // With a common denominator, this one is beyond 64 bits.
    const std::string large = "max(i / 1000.0 + j / 999.0 + k / 997.0 + 500000000000.0, 1.0)";
    EXPECT_TRUE(possible("int i, j, k; i in 0..1; j in 0..1; k in 0..1; " + large + " > 2;"));
    const std::string wide = "int i, j, k; i in 9000000..10000000; j in 9000000..10000000; k in 9000000..10000000; ";
    // Each quotient lies in 9000..10000, so the product is at least 7.29e11 and the fourth power
    // below at least 6.561e15, far above the limits.
    EXPECT_TRUE(possible(wide + "i / 1000.0 * (j / 1000.0) * (k / 1000.0) > 10000000000.0;"));
    EXPECT_TRUE(possible(wide + "x = i / 1000.0 * (j / 1000.0) * (k / 1000.0); x > 10000000000.0;"));
    EXPECT_TRUE(possible(wide + "x = (i / 1000.0) ^ 4; x > 10000000000.0;"));
    EXPECT_FALSE(possible(wide + "x = (i / 1000.0) ^ 4; x < 5000000000.0;"));
    // The whole part of a sum may be known already.
    const std::string known = "int i; i in 0..4; i * i - i = 12; x + 0.1 * i * i - 0.1 * i >= 1.3; ";
    // i * i - i = 12 leaves i = 4, and then x + 1.6 - 0.4 >= 1.3 gives x >= 0.1, so 0.1 itself
    // passes and anything less does not.
    EXPECT_TRUE(possible(known + "x <= 0.1;"));
    EXPECT_FALSE(possible(known + "x < 0.1;"));
    // Sixty times 0.1 is exactly 6, which adding up doubles need not give.
    std::string many = "x = 0.1";
    for (int i = 1; i < 60; ++i) many += " + 0.1";
    EXPECT_TRUE(possible(many + "; x = 6;"));
    EXPECT_FALSE(possible(many + "; x >= 6.001;"));
    for (const std::string far : {"1e17", "1e20", "1e300"}) // from beyond 64 bits, too
        for (const std::string& out : {" >= " + far, " > " + far, " = " + far, " <= -" + far})
            EXPECT_FALSE(possible("int i; i in 0..100; i" + out + ";")) << out;
    EXPECT_TRUE(possible("int i; i in 0..100; i < 1e20; i > -1e20; i != 1e20;"));
}

// Unlimited reals that push each other on for ever. Sums are in tenths, planted around a point; every second model ends
// with one that contradicts all others together, if only as one of them says "below".
TEST_F(Reals, SumsThatCantHoldTogetherAreRefuted) {
    constexpr int count = 4;
    const auto isPossible = [&](const std::string& text) {
        uir_destroy(model);
        model = uir_create();
        read(text.c_str());
        EXPECT_EQ(uir_unfold(model, environment), 0);
        const unsigned method = meth_create_b_and_b(), x = uir_scope_find(model, uir_get_main_system(model), "x0");
        const int first = 0;
        const unsigned work = 100'000;
        meth_set_param(method, param_objective, &x);
        meth_set_param(method, param_optimal, &first);
        // The work limit turns an endless exchange of bounds into bound_paused, which fails the
        // test, so running out of work can't pass for a refutation.
        meth_set_param(method, param_work, &work);
        const int answer = meth_run(start(method));
        EXPECT_NE(answer, bound_paused) << text;
        meth_destroy(method);
        return answer == bound_found;
    };
    EXPECT_FALSE(isPossible("real x0, y; x0 >= y + 1.0; y >= x0 + 1.0;"));
    EXPECT_FALSE(isPossible("real x0, y; x0 > y; y > x0;"));
    EXPECT_FALSE(isPossible("real x0, y; x0 != y; x0 = y;"));
    EXPECT_FALSE(isPossible("real x0, y; x0 = y + 0.12345678; y = x0;"));
    EXPECT_FALSE(isPossible("real x0; int m, n; x0 >= m + 0.5; n >= x0; m >= n;"));
    EXPECT_TRUE(isPossible("real x0, y; x0 >= y + 0.1; y >= x0 - 0.1;"));
    // x0 is 9.4, and with n = 11 the sum is 9.4 + 1.1 = 10.5, exactly the limit.
    EXPECT_TRUE(isPossible("real x0; int n; 2 * x0 = 18.8; x0 + 0.1 * n <= 10.5; n >= 11;"));
    EXPECT_TRUE(isPossible("real x0; x0 >= 23.6; 0.1 * x0 <= 2.36;"));
    // More digits than a simple fraction tells.
    EXPECT_TRUE(isPossible("real x0; x0 <= 126.2653; 0.57 * x0 >= 71.971221;"));
    // The rows leave a single point: 2.21 * 969.5774 is exactly 2142.766054, and x0 and z sit on
    // their bounds as well. Rounding a row the wrong way would refute the model.
    EXPECT_TRUE(isPossible("real x0, y, z; x0 <= 923.5221; y <= 969.5774; z >= 51.2672; 2.21 * y = 2142.766054;"
                           "2.19 * x0 + 1.36 * z <= 2092.236791; 2.99 * x0 >= 2761.331079;"));
    EXPECT_TRUE(isPossible("real x0, y; x0 <= 234.5545; y <= 139.5104; 18.89 * x0 + 54.52 * y >= 12036.841513;"));
    EXPECT_TRUE(isPossible("real x0, y; x0 <= 7149736.3; y <= 665059.6; 642.4 * x0 + 118.5 * y >= 4671800161.72;"));

    std::string costs = "real x0, y; int n;"; // many, which have nothing to do with the others
    for (int i = 0; i < 500; ++i) {
        const std::string cost = "c" + std::to_string(i);
        costs += "real " + cost + "; " + cost + " = 12.5 * n;";
    }
    EXPECT_FALSE(isPossible(costs + "x0 >= y + 1.0; y >= x0 + 1.0;"));
    EXPECT_TRUE(isPossible(costs + "x0 >= y + 1.0; y >= x0 - 1.0;"));

    std::mt19937 random(1);
    const auto draw = [&](int low, int high) { return std::uniform_int_distribution<int>(low, high)(random); };
    for (int round = 0; round < 1000; ++round) {
        std::string text = "real x0, x1, x2, x3; bool b;";
        const auto add = [&](const std::array<int, count>& factors, int limit, const char* relation) {
            std::string sum = "0.0";
            for (int i = 0; i < count; ++i)
                if (factors[i] != 0) sum += " + " + std::to_string(factors[i]) + " / 10.0 * x" + std::to_string(i);
            sum += relation + std::to_string(limit) + " / 100.0;";
            // One row in four is stated under b and again under !b. It holds either way, but
            // neither half says so before b is decided.
            text += draw(0, 3) == 0 ? " b -> " + sum + " !b -> " + sum : " " + sum;
        };
        std::array<int, count> point{}, opposite{};
        for (int& each : point) each = draw(-300, 300); // tenths
        int most = 0;
        bool isBelow = false;
        for (int i = draw(2, 6); i > 0; --i) {
            std::array<int, count> factors{};
            // About half of the factors are forced to 0; the others are 0, 7, 10, 14 or 20 tenths
            // with either sign.
            for (int& factor : factors) factor = draw(0, 1) * draw(-2, 2) * (draw(0, 1) == 0 ? 10 : 7);
            const bool below = draw(0, 2) == 0;
            // A strict row gets at least 1 to spare, so the planted point satisfies it too.
            const int weight = draw(1, 2), spare = below + draw(0, 1) * draw(0, 50);
            const int limit = std::inner_product(point.begin(), point.end(), factors.begin(), spare);
            add(factors, limit, below ? " < " : " <= ");
            for (int k = 0; k < count; ++k) opposite[k] -= weight * factors[k];
            most += weight * limit;
            isBelow |= below;
        }
        const bool contradicts = round % 2 == 1;
        // The weighted rows add up to a sum that is at most `most`. This row demands at least most
        // + 1 of the same sum, or just most if a strict row already forbids equality. Against a
        // single row x0 <= 5.00 of weight 1 it would say -x0 <= -5.01.
        if (contradicts) add(opposite, -most - (isBelow ? 0 : 1), " <= ");
        ASSERT_EQ(isPossible(text), !contradicts) << text;
    }
}

TEST_F(Reals, OpenVariablesShowTheBound) {
    const unsigned x = declare("x"), y = declare("y");
    read("x >= 1; y = y;");
    ASSERT_EQ(uir_unfold(model, environment), 0);
    const unsigned method = start(meth_create_cp());
    meth_run(method);
    // A side without a limit is reported as the environment's real_bound, not as an infinity. y =
    // y says nothing about y, so both its sides stay open.
    EXPECT_EQ(value(x), (boxarith::real_ival{1, environment->real_bound}));
    EXPECT_EQ(value(y), (boxarith::real_ival{-environment->real_bound, environment->real_bound}));
    meth_destroy(method);
}

// The least sum of two numbers with a product of at least 2 is twice the root of 2.
TEST_F(Reals, OptimaAreProven) {
    const unsigned x = declare("x"), y = declare("y"), sum = declare("sum");
    // At the optimum x = y = sqrt(2), so sum is about 2.83. Raising one and lowering the other
    // along x * y = 2 makes the sum larger.
    read("x in 0..100; y in 0..100; x * y >= 2; sum = x + y;");
    ASSERT_EQ(uir_unfold(model, environment), 0);
    const unsigned method = meth_create_b_and_b();
    meth_set_uir(method, model);
    meth_set_env(method, environment);
    meth_set_param(method, param_objective, &sum);
    for (const unsigned& variable : {x, y}) meth_set_param(method, param_variable, &variable);
    ASSERT_EQ(meth_init(method), 1);
    ASSERT_EQ(meth_run(method), bound_found);
    uir_table* best = meth_b_and_b_get_first_solution(method);
    // The objective is read from the solution's own table, which the test then has to free.
    EXPECT_NEAR(uir_addr_get_real(uir_get_value_from_tbl(model, sum, best)).low, 2 * std::sqrt(2.0), 1e-5);
    uir_free_val_tbl(best);
    meth_destroy(method);
}
