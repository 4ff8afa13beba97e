/*
 * Feeds models written as text to the scheduler and compares what it finds with answers worked out
 * in C++ or by hand. A test creates its named variables, jobs and goals in a NamedProject, calls
 * PreGenerate and then reads the text, which may use those names and declare more. The first tests
 * compare complete lists of solutions over small ranges. bestWorth and the tests that follow it
 * look for the optimum of a goal, mostly within a limited number of questions. The last ones deal
 * with equal optima, several goals in order, rounding, cancelling and very large numbers.
 */
#include "scheduler/engine/tests/support/NamedProject.h"
#include "scheduler/engine/tests/support/StopAfter.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <random>

namespace {

using Values = std::vector<std::vector<int>>;

TEST(PlandefModels, SolvesEquations) {
    NamedProject p;
    IQXEIntVariable &x = p.integer("x", 0, 100), &y = p.integer("y", 0, 100);
    p.s.PreGenerate();
    // The two equations allow 3 and 7 in either order; x < y leaves one of them.
    EXPECT_EQ(p.read("x + y = 10; x * y = 21; x < y;").code, 0);
    EXPECT_EQ(p.solutions({&x, &y}), (Values{{3, 7}}));
}

// Every construct on small numbers, against the same condition in C++.
TEST(PlandefModels, EveryConstructMeansWhatItSays) {
    struct Case {
        // Many texts pin down how operators group. -x ^ 2 is -(x ^ 2), so -4 is reached by 2 and
        // -2. 1 - 2 - -3 runs from the left and gives 2. x < y = b compares x with the truth of y
        // = b, while (x < y) = b compares two truth values. b -> x = 1 -> y = 1 also groups from
        // the left.
        const char* text;
        // Null where read must refuse the text. Otherwise it is the same condition in C++, asked
        // for every combination of the three values.
        std::function<bool(int x, int y, bool b)> holds;
    };
    // A negative exponent would give 1 here, so the case with x ^ y asks for y >= 0 first.
    const auto power = [](int base, int exponent) {
        int result = 1;
        while (exponent-- > 0) result *= base;
        return result;
    };
    // Division is exact even between whole numbers: x / 2 = y holds for no odd x. The C++ side
    // shifts before it divides, because C++ cuts towards zero: for x = -2, floor(x / 3.0) is (-2 +
    // 3) / 3 - 1 = -1. Loops over nothing give 0 for sum, 1 for prod, true for all and false for
    // exists, and the min of nothing is greater than any x. A declaration may hide an outer name
    // and still use it: int x = x + 1 reads the outer x.
    const Case cases[] = {
        {"", [](int, int, bool) { return true; }},
        {"x = 2 ^ 2 ^ 1;", [](int x, int, bool) { return x == 4; }},
        {"x = 1 - 2 - -3;", [](int x, int, bool) { return x == 2; }},
        {"-x ^ 2 = -4;", [](int x, int, bool) { return x == 2 || x == -2; }},
        {"x ^ y = 4;", [&](int x, int y, bool) { return y >= 0 && power(x, y) == 4; }},
        {"x / y = 2;", [](int x, int y, bool) { return y != 0 && x == 2 * y; }},
        {"x / 2 = y;", [](int x, int y, bool) { return x == 2 * y; }},
        {"x / 2.0 = y + .5;", [](int x, int y, bool) { return x == 2 * y + 1; }},
        {"min(x, y) / 2 = 0.5;", [](int x, int y, bool) { return std::min(x, y) == 1; }},
        {"x * y - x + 1 > +2;", [](int x, int y, bool) { return x * y - x + 1 > 2; }},
        {"x < y = b;", [](int x, int y, bool b) { return x < int(y == int(b)); }},
        {"(x < y) = b;", [](int x, int y, bool b) { return (x < y) == b; }},
        {"x != y;", [](int x, int y, bool) { return x != y; }},
        {"x <= y; x >= y; b;", [](int x, int y, bool b) { return x == y && b; }},
        {"x > 1; b;", [](int x, int, bool b) { return x > 1 && b; }},
        {"not b;", [](int, int, bool b) { return !b; }},
        {"x + 1 = y; not b;", [](int x, int y, bool b) { return x + 1 == y && !b; }},
        {"false;", [](int, int, bool) { return false; }},
        {"x > 0; false;", [](int, int, bool) { return false; }},
        {"true; indef;", [](int, int, bool) { return true; }},
        {"b -> x = 1 -> y = 1;", [](int x, int y, bool b) { return !(!b || x == 1) || y == 1; }},
        {"not b and x = 1;", [](int x, int, bool b) { return !b && x == 1; }},
        {"x = 1 or y = 1 and b;", [](int x, int y, bool b) { return x == 1 || (y == 1 && b); }},
        {"x = 1 | y = 1 & !b;", [](int x, int y, bool b) { return x == 1 || (y == 1 && !b); }},
        {"x in {1, 3..4};", [](int x, int, bool) { return x == 1 || x == 3 || x == 4; }},
        {"x in {-1, y};", [](int x, int y, bool) { return x == -1 || x == y; }},
        {"not x in {y + 1};", [](int x, int y, bool) { return x != y + 1; }},
        {"x in {};", [](int, int, bool) { return false; }},
        {"x in {0..4} \\ {2, 3} \\ {y};", nullptr}, // "in" holds together more strongly
        {"x in ({0..4} \\ {2, 3} \\ {y});", [](int x, int y, bool) { return (x == 0 || x == 1 || x == 4) && x != y; }},
        {"x in ({0..4} \\ ({0..2} \\ {y}));",
         [](int x, int y, bool) { return x == 3 || x == 4 || (x >= 0 && x <= 4 && x == y); }},
        {"set odd = {1, 3}; x in odd; not y in odd;",
         [](int x, int y, bool) { return (x == 1 || x == 3) && y != 1 && y != 3; }},
        {"set a; a = {1, 3}; b = (a = ({1..3} \\ {2})); x in (a \\ {1});",
         [](int x, int, bool b) { return b && x == 3; }},
        {"b = ({1, 3} = ({1..3} \\ {2})); x in ({1..3} \\ {1});",
         [](int x, int, bool b) { return b && (x == 2 || x == 3); }},
        {"int z = x + 1, w; w = z + z; y = w;", [](int x, int y, bool) { return y == 2 * (x + 1); }},
        {"int x = x + 1; y = x;", [](int x, int y, bool) { return y == x + 1; }},
        {"real z = x / 2.0; z = y;", [](int x, int y, bool) { return x == 2 * y; }},
        {"min(x, y, 1) = 0;", [](int x, int y, bool) { return std::min({x, y, 1}) == 0; }},
        {"max(x, y) = 3;", [](int x, int y, bool) { return std::max(x, y) == 3; }},
        {"abs(x) = 2;", [](int x, int, bool) { return std::abs(x) == 2; }},
        {"y = floor(x / 3.0);", [](int x, int y, bool) { return y == (x + 3) / 3 - 1; }}, // 3 / 3.0 is 1, and no less
        {"y = ceil(x / 1.5);", [](int x, int y, bool) { return y == (2 * x + 6 + 2) / 3 - 2; }},
        {"y = floor(207 / 9.0 - 20);", [](int, int y, bool) { return y == 3; }},
        {"mod(x / 3.0, 2) = 1;", [](int x, int, bool) { return x == 3; }},
        {"(for int i in <1..4> sum i * x) = 20;", [](int x, int, bool) { return x == 2; }},
        {"for int i in <1..3> sum i > 2; b;", [](int, int, bool b) { return b; }},
        {"for int i in <1..3> sum i * x > 6 + y;", [](int x, int y, bool) { return 6 * x > 6 + y; }},
        {"x = for int i in <1..2> prod i + 1;", [](int x, int, bool) { return x == 6; }},
        {"y = for int i in <1..3> min i * x;", [](int x, int y, bool) { return y == std::min(x, 3 * x); }},
        {"y = for int i in <1..3> max i * x;", [](int x, int y, bool) { return y == std::max(x, 3 * x); }},
        {"for int i in <1..3> all x != i and y != i;",
         [](int x, int y, bool) { return (x < 1 || x > 3) && (y < 1 || y > 3); }},
        {"for int i in <1..3> exists x = i and y = i + 1;",
         [](int x, int y, bool) { return x >= 1 && x <= 3 && y == x + 1; }},
        {"b -> for int i in <1..3> all x = i -> y = i;",
         [](int x, int y, bool b) { return !b || x < 1 || x > 3 || x == y; }},
        {"x = (for int i in <1..2> sum i) + (for int i in <1..2> prod y);",
         [](int x, int y, bool) { return x == 3 + y * y; }},
        {"int z = for int i in <1..2> sum y; x = z;", [](int x, int y, bool) { return x == 2 * y; }},
        {"x = for int i in <1..2> sum for int j in <i..2> sum y;", nullptr},
        {"x = for int i in <1..2> sum for int j in <1..2> sum i * j - 2;", [](int x, int, bool) { return x == 1; }},
        {"x = (for int i in <2..1> sum y) and b;", [](int x, int, bool b) { return x == 0 && b; }},
        {"x = for int i in <2..1> sum y;", [](int x, int, bool) { return x == 0; }},
        {"x = for int i in <2..1> prod y;", [](int x, int, bool) { return x == 1; }},
        {"for int i in <2..1> all false;", [](int, int, bool) { return true; }},
        {"for int i in <2..1> exists true;", [](int, int, bool) { return false; }},
        {"x < for int i in <2..1> min y;", [](int, int, bool) { return true; }},
        {"int constraint twice(int a) { twice = 2 * a; }; x = twice(y);",
         [](int x, int y, bool) { return x == 2 * y; }},
        {"int constraint twice(int a) { int c = a; twice = a + c; }; x = twice(twice(y) - 1) + twice(1);",
         [](int x, int y, bool) { return x == 2 * (2 * y - 1) + 2; }},
        {"int k = 2; int constraint f(int a, bool c) { f = k * a; c -> a > 0; }; x = f(y, b);",
         [](int x, int y, bool b) { return x == 2 * y && (!b || y > 0); }},
        {"int constraint f(int a) { f = for int i in <1..2> sum i * a; }; x = for int i in <0..1> sum f(i) + f(y);",
         [](int x, int y, bool) { return x == 3 + 6 * y; }},
        {"bool constraint f(set a) { f = (x in a); }; f({1, 2});", [](int x, int, bool) { return x == 1 || x == 2; }},
    };
    for (const Case& c : cases) {
        // A new project for each case, so that names declared by one text do not meet those of the
        // next.
        NamedProject p;
        IQXEIntVariable &x = p.integer("x", -2, 6), &y = p.integer("y", -2, 6);
        IQXEBoolVariable& b = p.boolean("b");
        p.s.PreGenerate();
        const PDParseError error = p.read(c.text);
        // Works both ways: a text with a condition must be read without error, and one without
        // must give an error.
        EXPECT_EQ(error.code == 0, c.holds != nullptr) << c.text << " " << error.code;
        if (error.code || !c.holds) continue;
        Values expected;
        // The loops run in ascending order with x outermost and false before true. The list of
        // solutions is compared as it is, so it has to come in this order and without duplicates.
        for (int i = -2; i <= 6; ++i)
            for (int j = -2; j <= 6; ++j)
                for (const bool truth : {false, true})
                    if (c.holds(i, j, truth)) expected.push_back({i, j, truth});
        EXPECT_EQ(p.solutions({&x, &y, &b}), expected) << c.text;
    }
}

TEST(PlandefModels, TheBestPriceIsFoundAlsoForProducts) {
    NamedProject p;
    IQXEIntVariable &x = p.integer("x", 1, 3), &y = p.integer("y", 1, 3), &z = p.integer("z", 1, 2);
    IQXERealVariable& price = IQXERealVariable::create("price", &p.s);
    price.SetValue(0.0, 100.0);
    // The variable is created directly, so it has to be entered by hand for the text to know it as
    // price.
    p.names["price"] = &price;
    IQXEMinimize::create(&price, &p.s);
    p.s.PreGenerate();
    EXPECT_EQ(p.read("x + y = 4; price = 20.1 - 1.25 * (x * y + z);").code, 0);
    // The lowest price needs the greatest x * y + z. With x + y = 4 that is 2 * 2 + 2 = 6 and a
    // price of 12.6; the next best, 5, costs 13.85. With a goal, solutions lists just the best.
    EXPECT_EQ(p.solutions({&x, &y, &z}), (Values{{2, 2, 2}}));
}

// The highest value of `worth`; -1: none is found soon.
double bestWorth(const std::string& text) {
    NamedProject p(1);
    StopAfter stop(300); // questions
    p.s.SetAbortProc(&stop);
    IQXERealVariable& worth = p.real("worth");
    IQXEMaximize::create(&worth, &p.s);
    p.s.PreGenerate();
    EXPECT_EQ(p.read(text).code, 0);
    // Covers both a search that ends without a solution and one that the stop cuts off.
    if (!p.findSolution()) return -1;
    double low = 0, high = 0;
    worth.GetValue(low, high);
    // The goal must be decided and not just bounded: a wide range fails here even if its lower end
    // is right.
    EXPECT_NEAR(low, high, 1e-3);
    return low;
}

// Reals that only the goal decides: by halves, the search would come near the best mixture slice by slice.
TEST(PlandefModels, TheBestMixtureIsFoundAtOnce) {
    std::string limits, sum, value;
    for (int i = 0; i < 10; ++i) { // 0.5 of the seventh best is left
        const std::string part = "a" + std::to_string(i);
        limits += "real " + part + "; " + part + " >= 0; " + part + " <= 1.5;";
        sum += (i ? " + " : "") + part;
        value += " + " + std::to_string(i + 1) + ".25 * " + part;
    }
    // The first case fills the six best parts up to 1.5 each, which makes 9, and gives the
    // remaining 0.5 to the one worth 4.25. The second reaches all three limits at a = 6.25, b =
    // 21.25, c = 1.75. The third is best with x = 1, y = 0 and b = 6, where the equation gives a =
    // 14.3 / 1.9. The fourth takes x = 2 and a = 3.5, which meets both limits exactly: 2 * 3.5 = 7
    // and 3.5 + 2 = 5.5.
    const std::pair<std::string, double> cases[] = {
        {limits + sum + " <= 9.5; worth = 0.0" + value + ";",
         1.5 * (10.25 + 9.25 + 8.25 + 7.25 + 6.25 + 5.25) + 0.5 * 4.25},
        {"real a; real b; real c; a >= 0; b >= 0; c >= 0; a + 2 * b + c <= 50.5; 3 * a + b <= 40; b + 5 * c <= 30;"
         "worth = 2 * a + 3 * b + 4 * c;",
         83.25},
        {"real a; real b; int x; int y; a >= 1; a <= 9; b >= 1.5; b <= 6; x in {0, 1}; y in {0, 1};"
         "0.5 + 1.3 * y * a + 2.3 * b = 1.9 * a; worth = 0.8 - 1.6 * a + 1.7 * b + 2.1 * x * b + 2.8 * y * b;",
         0.8 - 1.6 * 14.3 / 1.9 + 3.8 * 6},
        {"real a; int x; a >= 0.5; a <= 3.5; x in {1..5}; x * a <= 7; a + x <= 5.5; worth = 3 * x * a - 2 * x + a;",
         21 - 4 + 3.5},
    };
    for (const auto& [text, best] : cases) EXPECT_NEAR(bestWorth(text), best, 1e-3) << text;
}

// Prices of the limits prove what is best: no amount earns more than what it takes is worth, those that are used earn
// just that, and all limits are reached.
TEST(PlandefModels, TheBestOfManyAmountsIsKnownByItsPrices) {
    // The first 12 amounts are used in the best plan, the other 13 are zero in it.
    constexpr int amounts = 25, limits = 15, used = 12;
    std::mt19937 random(1);
    const auto pick = [&](int low, int high) { return low + int(random() % unsigned(high - low + 1)); };
    // Whole tenths add up exactly, so the limits in the text match the plan to the last digit.
    std::vector<int> left(limits), price(limits); // left: in tenths
    for (int& each : price) each = pick(1, 9);
    std::vector<std::string> sums(limits, "0.0");
    std::string text, worth = "worth = 0.0";
    double best = 0;
    for (int i = 0; i < amounts; ++i) {
        const std::string name = "a" + std::to_string(i);
        const int amount = i < used ? pick(1, 20) : 0;
        // The amounts not used start below zero and so earn 0.1 to 3.0 less than their needs are
        // worth. The used ones come out even: with 2.5 needed of a limit priced 3, value grows by
        // 75 tenths. For an amount of 4, that limit grows by 10.0 and best by 7.5 * 4 = 30, which
        // is again 10.0 * 3.
        int value = i < used ? 0 : -pick(1, 30); // in tenths
        for (int k = 0; k < limits; ++k) {
            const int needs = pick(0, 2) ? pick(1, 99) : 0; // in tenths
            sums[k] += " + " + std::to_string(needs / 10.0) + " * " + name;
            left[k] += needs * amount;
            value += needs * price[k];
        }
        text += "real " + name + "; " + name + " >= 0; ";
        worth += " + " + std::to_string(value / 10.0) + " * " + name;
        best += value / 10.0 * amount;
    }
    // Each limit is just what the planned amounts need. Any other choice is worth at most the sum
    // of limit times price, and that is best.
    for (int k = 0; k < limits; ++k) text += sums[k] + " <= " + std::to_string(left[k] / 10.0) + "; ";
    EXPECT_NEAR(bestWorth(text + worth + ";"), best, 1e-3);
}

// Whoever makes some of a thing pays for whole batches.
TEST(PlandefModels, AmountsComeInWholeBatches) {
    constexpr int things = 12, mostBatches = 2;
    constexpr double batch = 10.5, room = 87;
    const int gains[things] = {31, 45, 28, 52, 39, 47, 36, 25, 42, 33, 50, 30};
    const int costs[things] = {60, 190, 40, 240, 150, 210, 95, 12, 170, 71, 230, 55};
    std::string text, sum = "0.0", worth = "worth = 0.0"; // gains and costs in tenths
    for (int i = 0; i < things; ++i) {
        const std::string number = std::to_string(i);
        // The amount may not exceed the batches paid for: n = 1 allows up to 10.5, n = 0 nothing.
        text += "real a" + number + "; int n" + number + "; a" + number + " >= 0; n" + number + " in {0..2}; a" +
                number + " <= 10.5 * n" + number + "; ";
        sum += " + a" + number;
        worth += " + " + std::to_string(gains[i] / 10.0) + " * a" + number + " - " + std::to_string(costs[i] / 10.0) +
                 " * n" + number;
    }
    std::vector<int> byGain(things);
    std::iota(byGain.begin(), byGain.end(), 0);
    // Once the batches are chosen, their costs are settled, and filling the room in order of gain
    // is best. This is what lets take hand out amounts greedily.
    std::sort(byGain.begin(), byGain.end(), [&](int a, int b) { return gains[a] > gains[b]; });
    double best = 0;
    // Tries 0, 1 and 2 batches of each thing in turn, 3^12 = 531441 complete choices, and passes
    // on the room and the value so far. Every call updates best, since stopping there means taking
    // none of the rest. It is a std::function because it calls itself.
    std::function<void(int, double, double)> take = [&](int place, double left, double value) {
        best = std::max(best, value);
        for (int n = 0; place < things && n <= mostBatches; ++n) {
            const int i = byGain[place];
            const double amount = std::min(left, n * batch);
            // Two batches of the thing with gain 5.2 and cost 24.0 bring 21 * 5.2 - 48 = 61.2. The
            // costs need 10.0, as n * costs[i] is an int and would lose its tenths; the gain is
            // already a double through amount.
            take(place + 1, left - amount, value + amount * gains[i] / 10 - n * costs[i] / 10.0);
        }
    };
    take(0, room, 0);
    EXPECT_NEAR(bestWorth(text + sum + " <= 87.0; " + worth + ";"), best, 1e-3);
}

// 28 too much are spread where they cost the least.
TEST(PlandefModels, TheSmallestDeviationsAreFoundAtOnce) {
    // No amount may exceed its wish by more than room, so the surplus of 28 has to be spread over
    // at least six of them.
    constexpr int amounts = 12, room = 5, surplus = 28;
    int weights[amounts] = {7, 3, 9, 4, 12, 5, 8, 2, 11, 6, 10, 13}, total = surplus; // in tenths
    std::string text, sum = "0.0", worth = "worth = 0.0";
    for (int i = 0; i < amounts; ++i) {
        const std::string name = "a" + std::to_string(i), wished = std::to_string(3 + i) + ".5";
        text += "real " + name + "; " + name + " >= 0; " + name + " <= " + wished + " + 5; ";
        sum += " + " + name;
        worth += " - " + std::to_string(weights[i] / 10.0) + " * abs(" + name + " - " + wished + ")";
        total += 3 + i;
    }
    // The twelve halves of the wishes make amounts / 2 = 6. With 102 from the whole parts and the
    // surplus of 28, the sum has to be 136.
    text += sum + " = " + std::to_string(total + amounts / 2) + "; " + worth + ";";
    // Sorting waits until the text is complete, because weights[i] belongs to amount i there.
    std::sort(std::begin(weights), std::end(weights));
    double best = 0;
    // The cheapest weights take 5 each until the surplus is gone: 0.2 to 0.6 take 25, which costs
    // 10, and 0.7 takes the last 3 for 2.1, so best is -12.1.
    for (int i = 0, left = surplus; left > 0; left -= room) best -= weights[i++] / 10.0 * std::min(left, room);
    EXPECT_NEAR(bestWorth(text), best, 1e-3);
}

// Somebody has to carry each load: so one of them carries at least a share of all.
TEST(PlandefModels, LoadsAreSharedEvenlyAtOnce) {
    constexpr int carriers = 4, loads = 25, lightest = 5;
    NamedProject p(1);
    StopAfter stop(300); // questions
    p.s.SetAbortProc(&stop);
    IQXEIntVariable& most = p.integer("most", 0, 1000);
    IQXEMinimize::create(&most, &p.s);
    p.s.PreGenerate();
    std::string text;
    // Carriers count from 1 as in the text, so the sum at index 0 stays unused.
    std::vector<std::string> sums(carriers + 1, "0");
    int total = 0;
    for (int load = 0; load < loads; ++load) {
        const std::string name = "by" + std::to_string(load);
        text += "int " + name + "; " + name + " in {1.." + std::to_string(carriers) + "}; ";
        // A comparison in a sum counts as 1 or 0, so each load adds its weight to the carrier that
        // has it and nothing to the others.
        for (int i = 1; i <= carriers; ++i)
            sums[i] += " + " + std::to_string(lightest + load) + " * (" + name + " = " + std::to_string(i) + ")";
        total += lightest + load;
    }
    for (int i = 1; i <= carriers; ++i) text += "most >= " + sums[i] + "; ";
    ASSERT_EQ(p.read(text).code, 0);
    ASSERT_TRUE(p.findSolution());
    // The share rounded up: the loads weigh 5 to 29, together 425, and (425 + 3) / 4 = 107. The
    // loads can be split so that nobody carries more.
    EXPECT_EQ(p.valueOf(most), (total + carriers - 1) / carriers);
}

// Areas, prices, speeds, lots, squares: calculus knows the best.
TEST(PlandefModels, TheBestOfSmoothCurvesIsFoundAtOnce) {
    // A square of side 10 encloses 100. The price is best halfway between 8.5 and 50, at 29.25.
    // For lots, both costs are equal at 200, 300 each. The product with negative ranges is best at
    // -3 * -7. With count * side ^ 2 = 81, count * side is the root of 81 * count, so 20 is the
    // best count. The line through the five points has slope 1.99 and start 0.05, and -0.107 is
    // what remains of the squares. The cylinder is best where radius ^ 3 = 330 / 6.28318.
    const std::pair<const char*, double> cases[] = {
        {"real a; real b; a >= 0; b >= 0; 2 * a + 2 * b = 40; worth = a * b;", 100},
        {"real price; price >= 1; price <= 50; worth = (price - 8.5) * (1000 - 20 * price);", 20.75 * 415},
        {"real lot; lot >= 1; lot <= 10000; worth = 0.0 - 60000 / lot - 1.5 * lot;", -600},
        {"real a; real b; a >= 0 - 3; a <= 5; b >= 0 - 7; b <= 2; worth = a * b;", 21}, // 10 is the best around it
        {"real side; side >= 1; side <= 9; int count; count in {1..20}; count * side ^ 2 <= 81; worth = count * side;",
         std::sqrt(81.0 * 20)},
        {"real start; real slope; start >= 0 - 10; start <= 10; slope >= 0 - 10; slope <= 10;"
         "worth = 0.0 - (start + slope - 2.1) ^ 2 - (start + 2 * slope - 3.9) ^ 2 - (start + 3 * slope - 6.2) ^ 2"
         "            - (start + 4 * slope - 7.8) ^ 2 - (start + 5 * slope - 10.1) ^ 2;",
         -0.107},
        {"real radius; real height; radius >= 0.1; radius <= 100; height >= 0.1; height <= 100;"
         "3.14159 * radius ^ 2 * height = 330; worth = 0.0 - 6.28318 * radius ^ 2 - 6.28318 * radius * height;",
         -3 * std::cbrt(2 * 3.14159 * 330 * 330)},
        {"real rate; rate >= 0.01; rate <= 1; 1 + rate + rate ^ 2 + rate ^ 3 = 3; worth = rate;", 0.810536},
    };
    for (const auto& [text, best] : cases) EXPECT_NEAR(bestWorth(text), best, 1e-3) << text;
}

// One that is found to be better by the last digits must not keep the others out.
TEST(PlandefModels, AllThatAreAsGoodAreListed) {
    NamedProject p(5);
    p.s.QXIGetMainJob()->SetFinishValue(5);
    p.real("a");
    IQXEIntVariable& x = p.integer("x", 0, 3);
    IQXERealVariable *cheap = &p.real("cheap"), *large = &p.real("large");
    // The order of creation matters: cheap is decided first and wants a as small as possible,
    // large wants the opposite and comes second.
    for (IQXERealVariable* goal : {cheap, large}) IQXEMaximize::create(goal, &p.s);
    p.s.PreGenerate();
    // For x = 2 the condition gives a = 3.0 * 2 / 4.0 = 1.5, exactly the lower limit that cheap
    // leads to for every other x. All four are equally good, but this one gets its a by another
    // calculation.
    const char* text = "a >= 1.5; a <= 11; x = 2 -> 0.0 + (-4.0) * a + 3.0 * x = 0;"
                       "cheap = 0.0 + (-2.0) * a; large = (-1.0) + 1.0 * a;";
    ASSERT_EQ(p.read(text).code, 0);
    EXPECT_EQ(p.solutions({&x}), (Values{{0}, {1}, {2}, {3}}));
}

// Beyond 2^53 doubles have gaps; beyond 2^62 whole numbers with a common divisor would end.
TEST(PlandefModels, LargeNumbersLoseNoSolutions) {
    NamedProject p;
    // Both values of x still fit an int, but x * x is about 4 * 10^18, where neighbouring doubles
    // are hundreds apart.
    IQXEIntVariable &x = p.integer("x", 2'000'000'000, 2'000'000'001), &y = p.integer("y", 1, 3);
    IQXERealVariable& area = p.real("area");
    IQXEMaximize::create(&area, &p.s);
    p.s.PreGenerate();
    // The second condition holds for every y, so the largest area must come with each of the
    // three.
    EXPECT_EQ(p.read("area = x * x; max(x * 2000000000, 1.75) > y;").code, 0);
    EXPECT_EQ(p.solutions({&x, &y}), (Values{{2'000'000'001, 1}, {2'000'000'001, 2}, {2'000'000'001, 3}}));
}

// No number with few digits is 11 / 30: to tell one must not open again what the other goal decided.
TEST(PlandefModels, NarrowedSolutionsKeepToAllRealGoals) {
    NamedProject p(6);
    IQXEJob& a = p.job("A", 1);
    IQXEJob& b = p.job("B", 0);
    IQXEJobPool& together = IQXEJobPool::create(&p.s);
    for (const char* name : {"C", "D"}) together.QXIAddJob(p.job(name, 3));
    IQXEConstraintUnsimultJobs::create(&together, &p.s);
    IQXERealVariable &x = IQXERealVariable::create("x", &p.s), &y = IQXERealVariable::create("y", &p.s);
    p.names["x"] = &x;
    p.names["y"] = &y;
    IQXEMinimize::create(&x, &p.s);
    IQXEMaximize::create(&y, &p.s);
    p.s.SetSolutionOption(IQXEScheduler::soNarrowed);
    p.s.PreGenerate();
    // The smallest x has A at 0 to 1 and D finishing at 3: (0.4 + 0.6 * 3) / 6 = 11 / 30. C then
    // follows D. The second goal is left to push B, which has no duration, as late as 6, and must
    // not move A although y would gain from it.
    const char* text = "C.Start >= A.Finish; x = (0.4 * A.Finish + 0.1 * A.Start + 0.6 * D.Finish) / 6.0;"
                       "y = 0.9 * A.Finish + 0.9 * B.Finish;";
    ASSERT_EQ(p.read(text).code, 0);
    ASSERT_TRUE(p.findSolution());
    for (const auto& [job, start] : {std::pair(&a, 0), std::pair(&b, 6)}) {
        int low = 0, high = 0;
        job->GetStartValue(low, high);
        EXPECT_EQ(std::pair(low, high), std::pair(start, start));
    }
}

// Reals that are known to the last digits only: the next point lies just beside one that these refute, and a solution's
// own values may contradict what follows from them.
TEST(PlandefModels, NarrowedSolutionsShowWhatTwoRealGoalsReach) {
    struct Case {
        const char* text;
        bool isLargest; // the second goal
        // The expected values of the two goals, where the second is the best that the optimum of
        // the first still allows.
        double first, second;
    };
    // In the second case, the first goal takes y = 3, and b then goes to its lower end of -2.3. In
    // the last one, y = -2 would be better for the first goal but needs a of at least 3.77, beyond
    // 3.5. So y is -1, which makes a = x + 6.1 / 2.6; x = 0 and a start of 0 for A then allow the
    // largest b and with it the smallest second goal.
    const Case cases[] = {
        {"a >= 0.1; a <= 11.8; b >= 2.1; b <= 3.8; y <= 2; y >= 0;"
         "first = 1.4 - 0.9 * x * a + 2.2 * a + y; second = 0.7 - 0.2 * a + 1.6 * y * b + 2.7 * b;",
         true, 1.4 + 2.2 * 11.8 + 2, 0.7 - 0.2 * 11.8 + (1.6 * 2 + 2.7) * 3.8},
        {"a = 0.0; b >= (-2.3); b <= 8.0; first = 1.8 + 0.4 * y; second = 1.5 + 3.7 * y * b;", false, 3,
         1.5 - 3.7 * 3 * 2.3},
        {"a >= 1.4; a <= 4.2; b >= 2; b <= 4.7; (-1.0) + 3.4 * y * b = (-0.5) + 2.7 * a - 3.0 * a;"
         "first = 0.3 * b - 1.2 * x; second = 3.3 * b - 2.3 * y * b + 0.5 * A.Start;",
         true, 0.3 * 4.7, 3.3 * 4.7 + 0.5 * 2},
        {"a >= 1.9; a <= 3.5; b >= (-0.3); b <= 6.7; 1.6 + 1.5 * a + 2.8 * y * b - 2.7 * A.Start = (-1.8) + 1.5 * b + "
         "x * a;"
         "0.7 + 2.6 * x = (-1.7) + 2.6 * a + 3.7 * y; first = (-1.7) - 1.2 * y; second = 2.0 + 3.1 * y * b;",
         false, -0.5, 2 - 3.1 * (3.4 + 1.5 * 6.1 / 2.6) / 4.3},
    };
    for (const auto& [text, isLargest, first, second] : cases) {
        SCOPED_TRACE(text);
        NamedProject p(3);
        StopAfter stop(300); // questions
        p.s.SetAbortProc(&stop);
        p.integer("x", 0, 2);
        p.integer("y", -2, 3);
        p.job("A", 1);
        p.real("a");
        p.real("b");
        IQXERealVariable *one = &p.real("first"), *other = &p.real("second");
        // The first goal is created before the second and is the one that the expected values put
        // first.
        IQXEMaximize::create(one, &p.s);
        if (isLargest)
            IQXEMaximize::create(other, &p.s);
        else
            IQXEMinimize::create(other, &p.s);
        p.s.SetSolutionOption(IQXEScheduler::soNarrowed);
        p.s.PreGenerate();
        ASSERT_EQ(p.read(text).code, 0);
        ASSERT_TRUE(p.findSolution());
        // Both ends of the range are compared, since a narrowed solution has to show each goal's
        // value and not just a range that contains it.
        for (const auto& [goal, best] : {std::pair(one, first), std::pair(other, second)}) {
            double low = 0, high = 0;
            goal->GetValue(low, high);
            EXPECT_NEAR(low, best, 1e-3);
            EXPECT_NEAR(high, best, 1e-3);
        }
    }
}

// As a person reads it off and types it, for schedules that have 41 / 30 and the like.
TEST(PlandefModels, ManyDigitsWereRoundedAtTheLast) {
    // 41 / 30 * 6 is 8.2, which is 2.7 * 3 + 0.1 * 1: A finishes at 3 and B starts at 1. The first
    // two are off by less than 1e-12 and must still be found; 1.3666 and 1.3667 are off by more
    // than 1e-5 and must not be.
    for (const double typed : {1.36666666666667, 1.3666666666667, 41 / 30.0, 1.3666, 1.3667}) {
        NamedProject p(8);
        p.job("A", 3);
        p.job("B", 3);
        p.real("share").SetValue(typed);
        p.s.PreGenerate();
        ASSERT_EQ(p.read("real total; share = total / 6.0; total = 2.7 * A.Finish + 0.1 * B.Start;").code, 0);
        EXPECT_EQ(p.findSolution(), std::abs(typed - 41 / 30.0) < 1e-12) << typed;
    }
}

// What is left where they nearly cancel is known to fewer digits.
TEST(PlandefModels, DecimalsMayCancel) {
    // In the first, A finishes at 2 and 6.8 - 6.4 leaves 0.4; in the second, A starts at 6 and a
    // tenth of that is left. In the third, b has to be -3.5, so x and the start of B are both 0.
    // The difference keeps the error of the larger terms, so comparing it as strictly as a plain
    // number of its size would lose these solutions.
    const std::pair<const char*, double> cases[] = {
        {"a = 3.4 * A.Finish - 3.2 * A.Finish;", 0.4},
        {"a = abs(5.3 * A.Start - 5.4 * A.Start);", 0.6},
        {"b = 3 * x + B.Start - 3.5; a = 38.0 / 7.0 * b;", -19},
    };
    for (const auto& [text, value] : cases) {
        NamedProject p(8);
        p.job("A", 2);
        p.job("B", 1);
        p.integer("x", 0, 3);
        p.real("a").SetValue(value);
        p.real("b");
        p.s.PreGenerate();
        ASSERT_EQ(p.read(text).code, 0);
        EXPECT_TRUE(p.findSolution()) << text;
    }
}

TEST(PlandefModels, LargeWholeNumbersWereNotRounded) {
    // The two differ by 0.3, about 2.4e-12 of the amount. A margin that grew with the number could
    // let the whole one pass as 123456789012.3, yet only the second may satisfy the condition.
    for (const double typed : {123'456'789'012.0, 123'456'789'012.3}) {
        NamedProject p;
        p.real("amount").SetValue(typed);
        p.s.PreGenerate();
        ASSERT_EQ(p.read("amount >= 123456789012.3;").code, 0);
        EXPECT_EQ(p.calculate(), typed > 123'456'789'012) << typed;
    }
}

// Known before any search: goals add up many of these.
TEST(PlandefModels, NoDistanceIsNegative) {
    NamedProject p;
    p.integer("x", -2, 6);
    IQXEIntVariable& distance = p.integer("distance", -10, 10);
    p.s.PreGenerate();
    // x - 1 lies between -3 and 5, so the distance is 0 to 5. Calculating has to find this without
    // a search; taking the ends alone would give 3 to 5, and keeping the sign would give -3.
    EXPECT_EQ(p.read("distance = abs(x - 1);").code, 0);
    ASSERT_TRUE(p.calculate());
    int low = 0, high = 0;
    distance.GetValue(low, high);
    EXPECT_EQ(std::pair(low, high), std::pair(0, 5));
}

} // namespace
