/*
 * Plants random whole points on the surface product = x * (y + offset) and demands that each row
 * derived for the product is at most zero there, so that no row cuts off a solution. A second test
 * checks which variable a product picks for splitting when one factor has no finite value. Both
 * tests fill a Core by hand and run no search.
 */
#include "interval/solver/model/RealProduct.h"
#include "interval/solver/core/reals.h"
#include <gtest/gtest.h>
#include <random>

using namespace interval;

// Also far from zero, where doubles no longer tell whole numbers apart.
TEST(RealProduct, SumsAroundItLeaveAllSolutions) {
    constexpr int models = 20'000, bits = 20;
    constexpr Value width = 1000;
    std::mt19937 random(1);
    const auto pick = [&](Value low, Value high) { return std::uniform_int_distribution<Value>(low, high)(random); };
    for (int model = 0; model < models; ++model) {
        Core core;
        const Value farthest = Value{1} << pick(1, 30), offset = pick(-farthest, farthest);
        const Value low = pick(-farthest, farthest), x = low + pick(0, width), y = pick(0, width);
        const Variable a = core.newVariable(low, low + width), b = core.newVariable(0, width),
                       product = core.newVariable(-valueLimit, valueLimit);
        const auto valueOf = [&](Variable v) { return v == a ? x : v == b ? y : x * (y + offset); };
        const Value miss = pick(-farthest, farthest);
        // Rows are requested against this point, which misses the surface by a random amount in
        // the product alone, while they are checked at the true point from valueOf.
        const auto beside = [&](Variable v) { return static_cast<double>(valueOf(v) + (v == product ? miss : 0)); };
        for (const RealRow& row :
             RealProduct{{term(a)}, {term(b) + offset}, {term(product)}}.rowsAgainst(core, beside, bits)) {
            __int128 sum = row.sum.constant;
            // 128 bits keep the check exact: the product alone can reach about 2^60, so
            // multiplying it by a factor could overflow 64 bits.
            for (const Summand& part : row.sum.parts) sum += __int128{part.factor} * valueOf(part.variable);
            ASSERT_LE(static_cast<double>(sum), 0) << x << " * (" << y << " + " << offset << ")";
        }
    }
}

// 3 / x is infinite at 0. Then only the other factor can be divided.
TEST(RealProduct, IsDividedWhereSomethingIsOpen) {
    Core core;
    const Variable infinite = core.newVariable(realInfinity, realInfinity, Kind::real),
                   open = core.newVariable(cellOf(1), cellOf(2), Kind::real),
                   product = core.newVariable(cellOf(3), cellOf(4), Kind::real);
    const RealProduct all{{term(infinite), false}, {term(open), false}, {term(product), false}};
    EXPECT_EQ(variableOf(all.split(core, [](Variable) { return 1.5; }).side), open);
}
