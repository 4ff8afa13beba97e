/*
 * Draws random formulas in x, both as text and as a function for the same value, lets the engine
 * solve comparisons of them and checks their truth for x from -2 to 9. Speaker builds the formulas
 * from a seed, truthsOf() reads the text into a new project and returns rows of x and b, and the
 * tests compute the rows they expect themselves, in ascending order of x.
 */
#include "scheduler/engine/tests/support/NamedProject.h"

#include <cmath>
#include <functional>
#include <random>

// Comparisons of real formulas over a whole x. Doubles only come near to roots and thirds, yet each comparison is true
// or false for each x, as it is in exact arithmetic.
namespace {

using Number = long double;

struct Term {
    std::string text;
    std::function<Number(int)> value; // of x; not a number: it has none
};

struct Function {
    const char* before;
    const char* behind;
    Number (*value)(Number);
};

constexpr Number near = 1e-12L; // what differs less was the same in exact arithmetic

// The tolerance grows with the values: 1e-12 up to 1, but 1e-6 at a million. If either value is
// not a number, the result is false.
bool isNear(Number a, Number b) { return std::fabs(a - b) <= near * std::max({Number{1}, std::fabs(a), std::fabs(b)}); }

// Zero where rounding only left something next to it.
Number fromZero(Number value) { return isNear(value, 0) ? 0 : value; }

// Where a tiny error would change the result a lot, rounding is undone first: 2.9999999999999 has
// floor 3, and a tiny negative rest under a root counts as 0. A logarithm of zero or less has no
// value.
constexpr Function functions[] = {
    {"sqrt(", ")", [](Number v) { return std::sqrt(fromZero(v)); }},
    {"(", ") ^ 0.5", [](Number v) { return std::sqrt(fromZero(v)); }},
    {"(", ") ^ 2", [](Number v) { return v * v; }},
    {"(", ") / 3.0", [](Number v) { return v / 3; }},
    {"-(", ")", [](Number v) { return -v; }},
    {"abs(", ")", [](Number v) { return std::fabs(v); }},
    {"exp(", ")", [](Number v) { return std::exp(v); }},
    {"log(", ")", [](Number v) { return fromZero(v) > 0 ? std::log(v) : NAN; }},
    {"sin(", ")", [](Number v) { return std::sin(v); }},
    {"atan(", ")", [](Number v) { return std::atan(v); }},
    {"floor(", ")", [](Number v) { return isNear(v, std::round(v)) ? std::round(v) : std::floor(v); }},
    {"ceil(", ")", [](Number v) { return isNear(v, std::round(v)) ? std::round(v) : std::ceil(v); }},
};

const std::pair<const char*, Number (*)(Number, Number)> operations[] = {
    {" + ", [](Number a, Number b) { return a + b; }},
    {" - ", [](Number a, Number b) { return a - b; }},
    {" * ", [](Number a, Number b) { return a * b; }},
    {" * 1.0 / ", [](Number a, Number b) { return fromZero(b) == 0 ? NAN : a / b; }},
};

const std::pair<const char*, bool (*)(int)> comparisons[] = {
    // by the sign of the difference
    {" = ", [](int sign) { return sign == 0; }}, {" != ", [](int sign) { return sign != 0; }},
    {" < ", [](int sign) { return sign < 0; }},  {" <= ", [](int sign) { return sign <= 0; }},
    {" > ", [](int sign) { return sign > 0; }},  {" >= ", [](int sign) { return sign >= 0; }},
};

class Speaker {
public:
    explicit Speaker(unsigned seed) : random(seed) {}

    template <class Choices>
    const auto& oneOf(const Choices& choices) {
        return choices[random() % std::size(choices)];
    }

    // Text and value are put together side by side, so they stay the same formula. The lambdas
    // hold their operands by copy but the table entry by reference, which works because the tables
    // live as long as the program.
    Term draw(int depth) {
        if (depth == 0 || random() % 5 == 0) {
            if (random() % 2 == 0) return {"x", [](int x) { return Number(x); }};
            // From 0.5 to 4.0 in halves, which binary numbers hold exactly: 5 gives the text 2.5.
            const int halves = 1 + int(random() % 8);
            return {std::to_string(halves / 2) + (halves % 2 ? ".5" : ".0"), [=](int) { return halves / Number{2}; }};
        }
        const Term a = draw(depth - 1);
        if (random() % 3 != 0) {
            const Function& function = oneOf(functions);
            return {"(" + (function.before + a.text) + function.behind + ")",
                    [a, &function](int x) { return function.value(a.value(x)); }};
        }
        const Term b = draw(depth - 1);
        const auto& operation = oneOf(operations);
        return {"(" + a.text + operation.first + b.text + ")",
                [a, b, &operation](int x) { return operation.second(a.value(x), b.value(x)); }};
    }

private:
    std::mt19937 random;
};

constexpr int first = -2, last = 9;

// Each call uses a new project, so no declaration is left over from the last.
std::vector<std::vector<int>> truthsOf(const std::string& declarations, const std::string& condition) {
    NamedProject project;
    IQXEVariable &x = project.integer("x", first, last), &b = project.boolean("b");
    EXPECT_EQ(project.s.PreGenerate(), 0);
    EXPECT_EQ(project.read(declarations + "b = (" + condition + ");").code, 0);
    return project.solutions({&x, &b});
}

} // namespace

TEST(Functions, DecideComparisonsAsExactArithmeticDoes) {
    for (unsigned seed = 0; seed < 1500; ++seed) {
        Speaker speaker(seed);
        const Term a = speaker.draw(3), b = speaker.draw(2);
        const auto& [sign, holds] = speaker.oneOf(comparisons);
        std::vector<std::vector<int>> expected;
        bool clear = true;
        for (int x = first; x <= last; ++x) {
            const Number left = a.value(x), right = b.value(x), difference = left - right;
            // Formulas too close to call are left out: a difference above the tolerance but below
            // 1e-7 could be real or mere rounding. One that is not a number passes, as its
            // comparison with 1e-7 is false.
            clear &=
                !std::isinf(left) && !std::isinf(right) && (isNear(left, right) || !(std::fabs(difference) < 1e-7L));
            const int order = isNear(left, right) ? 0 : difference < 0 ? -1 : 1;
            // Without a value the comparison counts as false, even for !=, although order has
            // become 1 by then.
            expected.push_back({x, !std::isnan(difference) && holds(order)});
        }
        if (!clear) continue;
        EXPECT_EQ(truthsOf("", a.text + sign + b.text), expected) << seed << ": " << a.text << sign << b.text;
    }
}

// The same through variables of the text.
TEST(Functions, DecideComparisonsOfWhatTheyDefine) {
    // The listed x get the opposite of isTrue. Rows begin at 0 because sqrt(x) has no value for a
    // negative x, so the declarations leave no solution there.
    const auto allBut = [](std::initializer_list<int> xs, bool isTrue) {
        std::vector<std::vector<int>> result;
        for (int x = 0; x <= last; ++x) result.push_back({x, (std::count(xs.begin(), xs.end(), x) > 0) != isTrue});
        return result;
    };
    EXPECT_EQ(truthsOf("real r = sqrt(x);", "r * r != 3"), allBut({3}, true));
    // At x = 3 the root is 1 and s is 2; no other x gives that.
    EXPECT_EQ(truthsOf("real r; r = sqrt(x / 3.0); real s = r + 1;", "s = 2"), allBut({3}, false));
    EXPECT_EQ(truthsOf("real r = sqrt(x); real s; r * r = s;", "floor(s) = 7"), allBut({7}, false));
}
