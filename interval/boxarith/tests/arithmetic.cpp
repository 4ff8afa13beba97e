/*
 * Checks apply, always_defined and narrow against values that are computed another way. Whole
 * numbers are compared with a full count over small random boxes, real numbers with long double
 * functions at random points. Fixed cases cover the ends of the whole range, results that a double
 * holds exactly, terms without a value, backward narrowing and the rounding mode. Both random
 * tests use a constant seed and pick the operation by the round number, so the same library build
 * repeats a failure.
 */
#include "interval/boxarith/Box.h"

#include <gtest/gtest.h>

#include <cfenv>
#include <cmath>
#include <optional>
#include <random>

using namespace boxarith;

namespace {

// Rounds cycle through these ten, so 40000 rounds give each operation 4000 boxes. A new entry
// needs a case in value_of, or its pairs count as undefined.
const std::vector<Operation> whole_operations = {
    Operation::plus,   Operation::minus,   Operation::times,   Operation::divide,   Operation::power,
    Operation::modulo, Operation::minimum, Operation::maximum, Operation::absolute, Operation::positive,
};

// The reference for whole numbers; an empty result means that no z fits this x and y. Plain 64-bit
// arithmetic is enough for the boxes below: x stays within 14 and y within 12 of zero, and 14^12
// is about 5.7e13.
std::optional<std::int64_t> value_of(Operation operation, std::int64_t x, std::int64_t y) {
    switch (operation) {
    case Operation::plus:
        return x + y;
    case Operation::minus:
        return x - y;
    case Operation::times:
        return x * y;
    case Operation::divide:
        // Division is exact or undefined: 6 / 3 gives 2, while 7 / 3 has no value. The test for
        // zero must come first, as x % 0 is undefined behavior.
        return y != 0 && x % y == 0 ? std::optional(x / y) : std::nullopt;
    case Operation::minimum:
        return std::min(x, y);
    case Operation::maximum:
        return std::max(x, y);
    case Operation::absolute:
        return std::abs(x);
    case Operation::positive:
        return std::max<std::int64_t>(x, 0);
    case Operation::modulo:
        // The result lies between 0 and |y| - 1 whatever the signs are: -7 and 3 give (-1 + 3) % 3
        // = 2.
        return y == 0 ? std::nullopt : std::optional((x % y + std::abs(y)) % std::abs(y));
    case Operation::power: {
        // With a negative exponent, 1 and -1 alone have a whole result; 0 would divide by zero.
        if (y < 0 && std::abs(x) != 1) return std::nullopt;
        std::int64_t result = 1;
        // For 1 and -1 the sign of the exponent does not matter, so |y| factors will do. An
        // exponent of 0 leaves 1, even for x = 0.
        for (int i = 0; i < std::abs(y); ++i) result *= x;
        return result;
    }
    default:
        return std::nullopt;
    }
}

} // namespace

// Every triple that satisfies the relation survives, no other single triple does, and the hulls hold all values.
TEST(WholeNumbers, AgreeWithCounting) {
    std::mt19937 random(1);
    // Draws the low end from -reach to reach and a width of up to 3 or up to reach, so box(40) may
    // end at 80. Narrow boxes make fixed operands and single solutions common enough to test.
    const auto box = [&](int reach) {
        Ints result{std::uniform_int_distribution<int>(-reach, reach)(random), 0};
        result.high = result.low + std::uniform_int_distribution<int>(0, random() % 2 ? 3 : reach)(random);
        return result;
    };
    for (int round = 0; round < 40000; ++round) {
        const Operation operation = whole_operations[round % whole_operations.size()];
        // The small reaches keep the count below cheap: at most 8 * 7 * 41 triples in a round.
        const Ints x = box(7), y = box(6), z = box(40), values = apply(operation, x, y);
        // narrow changes its arguments; the loops still need the boxes as they were.
        Ints a = x, b = y, c = z;
        const bool possible = narrow(operation, a, b, c);
        const bool defined = always_defined(operation, x, y);
        int solutions = 0;
        for (std::int64_t i = x.low; i <= x.high; ++i)
            for (std::int64_t j = y.low; j <= y.high; ++j) {
                const auto value = value_of(operation, i, j);
                // always_defined may be too careful, but where it says yes, no pair may lack a
                // value.
                ASSERT_TRUE(value || !defined);
                ASSERT_TRUE(!value || values.contains(*value)) << int(operation) << ": " << i << ", " << j;
                for (std::int64_t k = z.low; k <= z.high; ++k) {
                    // An empty value equals no k, so narrow must refuse each triple whose x and y
                    // have no result.
                    const bool holds = value == k;
                    // On three single numbers narrow has to be an exact test, in both directions.
                    // On wider boxes it may keep numbers that belong to no solution.
                    Ints p{i, i}, q{j, j}, r{k, k};
                    ASSERT_EQ(narrow(operation, p, q, r), holds)
                        << int(operation) << ": " << i << ", " << j << ", " << k;
                    solutions += holds;
                    ASSERT_TRUE(!holds || (possible && a.contains(i) && b.contains(j) && c.contains(k)))
                        << int(operation);
                }
            }
        // Where x and y are fixed and one z solves the relation, z must have shrunk to that
        // number.
        ASSERT_TRUE(c.fixed() || solutions != 1 || !x.fixed() || !y.fixed());
    }
}

TEST(WholeNumbers, StayExactUpToTheLimit) {
    const std::int64_t bound = 2147483646;
    // The square of bound is about 4.6e18 and still fits into 64 bits.
    EXPECT_EQ(apply(Operation::times, Ints{-bound, bound}, Ints{-bound, bound}), (Ints{-bound * bound, bound * bound}));
    EXPECT_TRUE(always_defined(Operation::times, Ints{-bound, bound}, Ints{-bound, bound}));
    // 10^19 is beyond 64 bits, so both ends stop at largest_whole; the odd exponents supply the
    // negative side.
    EXPECT_EQ(apply(Operation::power, Ints{-10, 10}, Ints{19, 30}), (Ints{-largest_whole, largest_whole}));
    Ints a{1, bound * bound}, b{5, bound}, beyond{largest_whole, largest_whole}; // or more
    ASSERT_TRUE(narrow(Operation::times, a, b, beyond));
    // The low end is the smallest number that reaches largest_whole when multiplied by bound, the
    // high end of b; bound + 4 still falls short. The high end stays, as larger products count as
    // largest_whole too.
    EXPECT_EQ(a, (Ints{bound + 5, bound * bound}));
    Ints x{1, bound}, y{3, 3}, z{1'000'000'000'000'000, 1'000'000'000'000'000};
    ASSERT_TRUE(narrow(Operation::power, x, y, z));
    // The cube root of 10^15 is exactly 100000, so the two ends must meet there without being off
    // by one.
    EXPECT_EQ(x, (Ints{100000, 100000}));
    // A range of 2^62 numbers costs as much as one number.
    Ints dividend{-largest_whole, largest_whole}, divisor{7, 7}, quotient{3, largest_whole};
    // The quotient is at least 3, so the dividend starts at 3 * 7 = 21.
    ASSERT_TRUE(narrow(Operation::divide, dividend, divisor, quotient));
    EXPECT_EQ(dividend.low, 21);
}

// Outward rounding must not widen a result that a double can hold: a point goes in and a point
// comes out. Operations with one operand get 0 as the second.
TEST(RealNumbers, KeepExactResultsExact) {
    const Reals all{-1e300, 1e300};
    const auto value = [&](Operation operation, double x, double y) {
        return apply(operation, Reals{x, x}, Reals{y, y});
    };
    const auto exactly = [](double x) { return Reals{x, x}; };
    EXPECT_EQ(value(Operation::plus, 1.5, 2.25), exactly(3.75));
    EXPECT_EQ(value(Operation::times, 1.5, 2), exactly(3));
    EXPECT_EQ(value(Operation::divide, 3, 2), exactly(1.5));
    EXPECT_EQ(value(Operation::power, 1.5, 2), exactly(2.25));
    EXPECT_EQ(value(Operation::power, -2, 3), exactly(-8));
    EXPECT_EQ(value(Operation::power, 2, -1), exactly(0.5));
    EXPECT_EQ(value(Operation::sqrt, 2.25, 0), exactly(1.5));
    EXPECT_EQ(value(Operation::power, 0, 0.5), exactly(0));
    EXPECT_EQ(value(Operation::exp, 0, 0), exactly(1));
    EXPECT_EQ(value(Operation::log, 1, 0), exactly(0));
    EXPECT_EQ(value(Operation::cos, 0, 0), exactly(1));
    EXPECT_EQ(value(Operation::modulo, 7.5, 2), exactly(1.5));
    // No double equals 1/3, so the box needs two different ends around it.
    EXPECT_LT(value(Operation::divide, 1, 3).low, value(Operation::divide, 1, 3).high);

    // The start at 0 leaves out the other root, -3.
    Reals x{0, 100}, two = exactly(2), nine = exactly(9);
    ASSERT_TRUE(narrow(Operation::power, x, two, nine));
    EXPECT_EQ(x, exactly(3));
    Reals y = all, third = exactly(3), product = exactly(4.5);
    ASSERT_TRUE(narrow(Operation::times, y, third, product));
    EXPECT_EQ(y, exactly(1.5));
    // Zero is a valid base for a positive fraction as exponent; the backward steps must not lose
    // it.
    Reals zero = exactly(0), half = exactly(0.5), root = all;
    ASSERT_TRUE(narrow(Operation::power, zero, half, root));
}

// A term without a value yields an empty box instead of NaN or an infinite bound. The last line
// guards the other side: a negative base is fine with a whole exponent.
TEST(RealNumbers, UndefinedTermsHaveNoValue) {
    const auto undefined = [](Operation operation, double x, double y) {
        return apply(operation, Reals{x, x}, Reals{y, y}).empty();
    };
    EXPECT_TRUE(undefined(Operation::divide, 0, 0));
    EXPECT_TRUE(undefined(Operation::divide, 1, 0));
    EXPECT_TRUE(undefined(Operation::modulo, 1, 0));
    EXPECT_TRUE(undefined(Operation::power, 0, -1));
    EXPECT_TRUE(undefined(Operation::power, -2, 0.5));
    EXPECT_TRUE(undefined(Operation::sqrt, -1, 0));
    EXPECT_TRUE(undefined(Operation::log, -1, 0));
    EXPECT_TRUE(undefined(Operation::log, 0, 0));
    EXPECT_TRUE(undefined(Operation::asin, 1.5, 0));
    EXPECT_FALSE(undefined(Operation::power, -2, 2));
}

namespace {

struct RealCase {
    Operation operation;
    // Lambdas without captures convert to this plain function pointer.
    long double (*value)(long double, long double);
    double low, high; // where the operands are drawn from
};

// Two operations come twice. The second range of power has negative bases, which have a value just
// where y is whole; the second range of atan reaches arguments where the result hardly differs
// from half of pi.
const std::vector<RealCase> real_cases = {
    {Operation::plus, [](long double x, long double y) { return x + y; }, -100, 100},
    {Operation::minus, [](long double x, long double y) { return x - y; }, -100, 100},
    {Operation::times, [](long double x, long double y) { return x * y; }, -100, 100},
    {Operation::divide, [](long double x, long double y) { return x / y; }, -100, 100},
    {Operation::minimum, [](long double x, long double y) { return std::min(x, y); }, -100, 100},
    {Operation::maximum, [](long double x, long double y) { return std::max(x, y); }, -100, 100},
    {Operation::absolute, [](long double x, long double) { return std::abs(x); }, -100, 100},
    {Operation::positive, [](long double x, long double) { return std::max(x, 0.0L); }, -100, 100},
    {Operation::power, [](long double x, long double y) { return std::pow(x, y); }, 0.01, 6},
    {Operation::power, [](long double x, long double y) { return std::pow(x, y); }, -4, 4},
    {Operation::modulo,
     [](long double x, long double y) {
         // With |y| the floor leaves a remainder that is not negative: -7 and 3 give -7 - 3 * -3 =
         // 2.
         y = std::abs(y);
         return x - y * std::floor(x / y);
     },
     -50, 50},
    {Operation::floor, [](long double x, long double) { return std::floor(x); }, -9, 9},
    {Operation::ceil, [](long double x, long double) { return std::ceil(x); }, -9, 9},
    {Operation::sqrt, [](long double x, long double) { return std::sqrt(x); }, 0, 100},
    {Operation::exp, [](long double x, long double) { return std::exp(x); }, -20, 20},
    {Operation::log, [](long double x, long double) { return std::log(x); }, 0, 100},
    {Operation::sin, [](long double x, long double) { return std::sin(x); }, -30, 30},
    {Operation::cos, [](long double x, long double) { return std::cos(x); }, -30, 30},
    {Operation::tan, [](long double x, long double) { return std::tan(x); }, -30, 30},
    {Operation::asin, [](long double x, long double) { return std::asin(x); }, -1, 1},
    {Operation::acos, [](long double x, long double) { return std::acos(x); }, -1, 1},
    {Operation::atan, [](long double x, long double) { return std::atan(x); }, -30, 30},
    {Operation::atan, [](long double x, long double) { return std::atan(x); }, -1e17, 1e17},
};

// Whether the box reaches the number, which itself is only known to the last places of a long double.
bool reaches(Reals box, long double x) {
    // The first part grows with the number; the second keeps some doubt where the number is 0.
    const long double doubt = std::abs(x) * 1e-18L + 1e-300L;
    return box.low <= x + doubt && x - doubt <= box.high;
}

} // namespace

// A point that satisfies the relation lies in the narrowed boxes, wherever the boxes around it end.
TEST(RealNumbers, LoseNoSolution) {
    std::mt19937 random(2);
    const auto unit = [&] { return std::uniform_real_distribution<double>(0, 1)(random); };
    const auto around = [&](double x) {
        // One box in four is a single point; the others have widths from 1e-12 to 100, spread
        // evenly over the powers of ten.
        const double width = random() % 4 == 0 ? 0 : std::pow(10.0, -12 + 14 * unit());
        // Each end draws its own distance, so x may lie anywhere in the box, even at its edge.
        return Reals{x - width * unit(), x + width * unit()};
    };
    for (int round = 0; round < 400000; ++round) {
        const RealCase& c = real_cases[round % real_cases.size()];
        double x = c.low + (c.high - c.low) * unit(), y = c.low + (c.high - c.low) * unit();
        // Whole operands bring up cases that random fractions would miss: negative bases with a
        // power, exact multiples, ties and zero.
        if (random() % 3 == 0) x = std::round(x), y = std::round(y);
        const long double value = c.value(x, y);
        // Skips points without a value, such as the logarithm of 0 or a NaN from a negative base.
        if (!std::isfinite(value)) continue;
        const Reals x_box = around(x), y_box = around(y);
        Reals a = x_box, b = y_box, z = around(static_cast<double>(value));
        // Converting to double may move the value past either end, and a box of width 0 would then
        // exclude the true result. One step outward on both sides makes sure that a solution
        // exists.
        z.low = std::nextafter(z.low, -INFINITY);
        z.high = std::nextafter(z.high, INFINITY);
        // This has to run before narrow, which shrinks a and b.
        ASSERT_TRUE(reaches(apply(c.operation, a, b), value)) << int(c.operation) << ": " << x << ", " << y;
        ASSERT_TRUE(narrow(c.operation, a, b, z)) << int(c.operation) << ": " << x << ", " << y;
        ASSERT_TRUE(reaches(a, x) && reaches(b, y) && reaches(z, value)) << int(c.operation) << ": " << x << ", " << y;
    }
}

// Between 0 and 6 the sine is 0.5 at pi/6 and 5pi/6; the next place, 13pi/6, is about 6.8. The box
// must therefore end at these two solutions, although it still holds numbers between them.
TEST(RealNumbers, NarrowFunctionsBackward) {
    Reals x{0, 6}, none{0, 0}, half{0.5, 0.5};
    ASSERT_TRUE(narrow(Operation::sin, x, none, half));
    EXPECT_NEAR(x.low, M_PI / 6, 1e-12);
    EXPECT_NEAR(x.high, 5 * M_PI / 6, 1e-12);
    Reals y{-100, 100}, e{M_E, M_E};
    ASSERT_TRUE(narrow(Operation::exp, y, none, e));
    EXPECT_NEAR(y.low, 1, 1e-12);
    EXPECT_NEAR(y.high, 1, 1e-12);
}

// NearestRounding switches the mode for its lifetime and puts back what it found, here FE_UPWARD,
// when the inner block ends.
TEST(Rounding, CallersModeComesBack) {
    std::fesetround(FE_UPWARD);
    {
        NearestRounding nearest;
        EXPECT_EQ(std::fegetround(), FE_TONEAREST);
        EXPECT_EQ(apply(Operation::times, Reals{1.5, 1.5}, Reals{2, 2}), (Reals{3, 3}));
    }
    EXPECT_EQ(std::fegetround(), FE_UPWARD);
    // The mode belongs to the thread, so later tests would inherit it. The checks above are
    // EXPECT, which do not return early, so this line is reached even if one fails.
    std::fesetround(FE_TONEAREST);
}
