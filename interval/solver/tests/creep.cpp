#include "interval/solver/core/AllSums.h"
#include "interval/solver/core/BalancedSums.h"
#include "interval/solver/search/Search.h"
#include "interval/solver/statements/Largest.h"
#include "interval/solver/statements/statements.h"
#include <gtest/gtest.h>

using namespace interval;

// Contradictions that simple bounds reach only after 2^31 steps. Each must end at once, however it is written.
namespace {

struct WideModel {
    Core core;
    std::vector<Variable> x;

    WideModel() {
        for (int i = 0; i < 6; ++i) x.push_back(core.newVariable(-2147483646, 2147483646));
    }
    // sum of factors[i] * x[i] < 0
    void below(std::vector<Value> factors, Literal condition = noLiteral) {
        std::vector<Summand> sum;
        for (std::size_t i = 0; i < factors.size(); ++i) sum.push_back({factors[i], x[i]});
        core.addSum(sum, -1, condition);
    }
    void expectNone() {
        Search search(core, -1, x);
        EXPECT_EQ(search.next(), Search::Answer::none);
        EXPECT_LT(search.counts.conflicts, 100);
        EXPECT_LT(core.work(), 1'000'000);
    }
};

TEST(Creep, TwoVariables) {
    WideModel m;
    m.below({1, -1});
    m.below({-1, 1});
    m.expectNone();
}

TEST(Creep, CircleOfPrecedences) {
    WideModel m;
    for (std::size_t i = 0; i < 6; ++i) m.core.addPrecedence(term(m.x[i]), 1, term(m.x[(i + 1) % 6]));
    m.expectNone();
}

TEST(Creep, InsideSums) {
    WideModel m;
    m.below({1, 1, -1}); // x0 + x1 < x2 < x0 + x1
    m.below({-1, -1, 1});
    m.expectNone();
}

TEST(Creep, ThroughSeveralSums) {
    WideModel m;
    m.below({1, 1, -1});         // x0 + x1 < x2
    m.below({0, 0, 2, -1, 1});   // 2 x2 + x4 < x3
    m.below({-2, -2, 0, 1, -1}); // x3 < 2 x0 + 2 x1 + x4
    m.expectNone();
}

TEST(Creep, UnderConditions) {
    WideModel m;
    const Variable a = m.core.newBoolean(), b = m.core.newBoolean();
    m.below({1, 1, -1}, holds(a));
    m.below({-1, -1, 1}, holds(b));
    m.below({1, -1, 0, 1}, fails(a));
    m.below({-1, 1, 0, -1}, fails(a));
    m.core.addClause({holds(b)});
    m.expectNone();
}

TEST(Creep, ThroughTheLargestOfTwo) {
    WideModel m;
    Largest::post(m.core, {term(m.x[0]), term(m.x[1])}, term(m.x[2]));
    const Variable less = m.core.newBoolean();
    m.below({1, 0, -1}, holds(less)); // x0 is below it, or else x3; and so is x1
    m.below({0, 0, -1, 1}, fails(less));
    m.below({0, 1, -1});
    m.below({1, 0, 0, -1}, fails(less));
    m.expectNone();
}

// Two are later than the earlier of both: bounds alone tell, whichever it is.
TEST(Creep, ThroughTheSmallestOfTwo) {
    WideModel m;
    Largest::post(m.core, {-term(m.x[0]), -term(m.x[1])}, -term(m.x[2]));
    m.below({-1, 0, 1});
    m.below({0, -1, 1});
    EXPECT_FALSE(m.core.propagate());
    EXPECT_LT(m.core.work(), 100'000);
}

// The same with a third that stands still: the circle ends there.
TEST(Creep, EndsWhereSomethingStandsStill) {
    constexpr Value still = 1'000'000'000;
    WideModel m;
    m.core.addClause({atLeast(m.x[3], still)});
    Largest::post(m.core, {-term(m.x[0]), -term(m.x[1]), -term(m.x[3])}, -term(m.x[2]));
    m.below({-1, 0, 1});
    m.below({0, -1, 1});
    EXPECT_TRUE(m.core.propagate() && m.core.resting());
    EXPECT_EQ(m.core.low(m.x[2]), still);
    EXPECT_EQ(m.core.low(m.x[0]), still + 1);
    EXPECT_LT(m.core.work(), 100'000);
}

// Each of 300 is later than halfway between two others. Only all of these sums together are impossible.
TEST(Creep, AroundAWideCircle) {
    constexpr int count = 300;
    for (const Value missing : {0, 1}) {
        Core core;
        std::vector<Variable> x;
        for (int i = 0; i < count; ++i) x.push_back(core.newVariable(0, 2'000'000'000));
        for (int i = 0; i < count; ++i)
            core.addSum({{1, x[i]}, {1, x[(i + 7) % count]}, {-2, x[(i + 1) % count]}}, i == 0 ? -missing : 0);
        core.addClause({atLeast(x[5], 1'000'000'000)});
        EXPECT_EQ(core.propagate(), missing == 0);
        EXPECT_LT(core.work(), 100'000'000);
    }
}

// The way is long, and 200 sums say of each point that it is no lower than the middle of its neighbours.
TEST(Creep, TowardsAStraightLine) {
    constexpr int count = 400, step = 1'000'000;
    Core core;
    std::vector<Variable> x;
    for (int i = 0; i <= count; ++i) x.push_back(core.newVariable(0, 2'000'000'000));
    for (int i = 1; i < count; ++i) core.addSum({{1, x[i - 1]}, {1, x[i + 1]}, {-2, x[i]}}, 0);
    core.addClause({atLeast(x[count], count * step)});
    EXPECT_TRUE(core.propagate() && core.resting());
    for (int i = 0; i <= count; ++i) EXPECT_NEAR(core.low(x[i]), i * step, count);
    EXPECT_LT(core.work(), 100'000'000);
}

// Each is at least three times the one before, less 20. That excludes nothing, though the weight of the first sum is 3
// to the power of 39 times that of the last.
TEST(Creep, AroundACircleThatGrows) {
    constexpr int count = 40;
    Core core;
    std::vector<Side> sides;
    std::vector<Inequality> rows;
    for (int i = 0; i < count; ++i) sides.push_back(lowSide(core.newVariable(1, 2)));
    for (int i = 0; i < count; ++i)
        rows.push_back({{{3, variableOf(sides[i])}, {-1, variableOf(sides[(i + 1) % count])}}, 20, {}});
    std::rotate(sides.begin(), sides.begin() + 1, sides.end());
    EXPECT_TRUE(BalancedSums(core, sides, rows).raise());
}

// x0 and x1 differ by a number that leaves 1 of 3, but only once it is decided which.
TEST(Creep, BetweenWholeNumbers) {
    WideModel m;
    const Variable less = m.core.newBoolean();
    for (const Value sign : {1, -1}) {
        m.core.addSum({{sign, m.x[0]}, {-sign, m.x[1]}, {-3 * sign, m.x[2]}, {3 * sign, m.x[3]}}, sign * 1,
                      holds(less));
        m.core.addSum({{sign, m.x[0]}, {-sign, m.x[1]}}, 0, holds(less));
        m.core.addSum({{sign, m.x[0]}, {sign, m.x[1]}, {-2 * sign, m.x[2]}}, sign * 1, fails(less));
        m.core.addSum({{sign, m.x[0]}, {-sign, m.x[1]}, {2 * sign, m.x[4]}}, 0, fails(less));
    }
    m.expectNone();
}

// Six sums that leave a single point, far from all ends.
TEST(Creep, TowardsTheOnlySolution) {
    const std::vector<Value> solution{123456789, -98765432, 55555555, 1, -77777777, 2000000000};
    WideModel m;
    for (std::size_t i = 0; i < 6; ++i) {
        std::vector<Summand> sum{{1, m.x[i]}, {2, m.x[(i + 1) % 6]}, {-1, m.x[(i + 2) % 6]}}, opposite = sum;
        for (Summand& part : opposite) part.factor = -part.factor;
        const Value total = solution[i] + 2 * solution[(i + 1) % 6] - solution[(i + 2) % 6];
        m.core.addSum(sum, total);
        m.core.addSum(opposite, -total);
    }
    Search search(m.core, -1, m.x);
    ASSERT_EQ(search.next(), Search::Answer::solution);
    for (std::size_t i = 0; i < 6; ++i) EXPECT_EQ(search.low()[m.x[i]], solution[i]);
    EXPECT_LT(m.core.work(), 1'000'000);
}

// Before the first task, the second one would have to end before it starts.
TEST(Creep, BetweenAMachineAndAPrecedence) {
    constexpr Value day = 86400;
    Core core;
    const Variable start = core.newVariable(0, 5 * day), other = core.newVariable(0, 6 * day);
    const Variable duration = core.newVariable(0, 4 * day), finish = core.newVariable(0, 6 * day);
    core.addPrecedence(term(start), 0, term(other));
    postNoOverlap(core,
                  {{term(start), term(start) + day, {lowSide(0), day}}, {term(other), term(finish), term(duration)}});
    const Variable shortness = core.newVariable(-4 * day, 0);
    core.addSum({{1, duration}, {1, shortness}}, 0);
    core.addSum({{-1, duration}, {-1, shortness}}, 0);
    Search search(core, shortness, {start, other, duration});
    ASSERT_EQ(search.next(), Search::Answer::solution);
    EXPECT_EQ(search.low()[duration], 4 * day);
    EXPECT_LT(core.work(), 1'000'000);
}

// Six jobs on one machine, all wanted at noon: the longest ends then, and the others lie around it, the shorter the
// farther away. Once their order is right, so are their times, not just a few seconds better than before.
TEST(Creep, TowardsTheBestTimesOfAnOrder) {
    constexpr Value hour = 3600, noon = 36 * hour;
    Core core;
    std::vector<Task> tasks;
    std::vector<Variable> starts;
    const Variable cost = core.newVariable(0, 1'000'000'000);
    std::vector<Summand> sum{{-1, cost}};
    for (const Value hours : {3, 7, 2, 5, 8, 4}) {
        const Variable start = core.newVariable(0, 72 * hour), distance = core.newVariable(0, 72 * hour);
        const Value end = hours * hour;
        tasks.push_back({term(start), term(start) + end, core.constant(end)});
        core.addSum({{1, start}, {-1, distance}}, noon - end);
        core.addSum({{-1, start}, {-1, distance}}, end - noon);
        sum.push_back({1, distance});
        starts.push_back(start);
    }
    core.addSum(sum, 0);
    postNoOverlap(core, tasks);
    Search search(core, cost, starts);
    ASSERT_EQ(search.next(), Search::Answer::solution);
    EXPECT_EQ(search.low()[cost], (7 + 5 + 2 * 4 + 2 * 3 + 3 * 2) * hour);
    EXPECT_LT(search.counts.solutions, 25);
}

// Three hours of work for two people, wherever the phase lies: a second less is too little.
TEST(Creep, WorkInAPhaseThatMayLieAnywhere) {
    constexpr Value hour = 3600;
    for (const Value missing : {0, 1}) {
        Core core;
        const Variable start = core.newVariable(0, 2147483646), finish = core.newVariable(0, 2147483646);
        core.addPrecedence(term(finish), missing - 3 * hour, term(start));
        std::vector<Variable> starts;
        std::vector<Task> tasks;
        for (int i = 0; i < 5; ++i) {
            starts.push_back(core.newVariable(0, 2147483646));
            const Term begin = term(starts.back());
            tasks.push_back({begin, begin + hour, core.constant(hour)});
            core.addPrecedence(term(start), 0, begin);
            core.addPrecedence(begin + hour, 0, term(finish));
        }
        postCapacity(core, tasks, core.constant(2));
        Search search(core, -1, starts);
        EXPECT_EQ(search.next(), missing ? Search::Answer::none : Search::Answer::solution);
        EXPECT_LT(search.counts.conflicts, 1000);
    }
}

// One works at a bench of a hall, the other needs the whole hall: whichever bench it is, they follow each other.
TEST(Creep, WhateverIsChosen) {
    constexpr Value hour = 3600, never = 1000 * hour;
    for (const Value missing : {0, 1}) {
        Core core;
        const Variable start = core.newVariable(0, never), finish = core.newVariable(0, never);
        core.addPrecedence(term(finish), missing - 9 * hour, term(start));
        std::vector<Variable> asked{core.newVariable(1, 2)};
        const auto task = [&](Value duration) -> Task {
            asked.push_back(core.newVariable(0, never));
            const Term begin = term(asked.back());
            core.addPrecedence(term(start), 0, begin);
            core.addPrecedence(begin + duration, 0, term(finish));
            return {begin, begin + duration, core.constant(duration)};
        };
        const Task one = task(4 * hour), all = task(5 * hour);
        postPools(core, {{0, 1}},
                  {{one, term(asked[0]), 0}, {all, core.constant(1), 0, true}, {all, core.constant(2), 0, true}});
        Search search(core, -1, asked);
        EXPECT_EQ(search.next(), missing ? Search::Answer::none : Search::Answer::solution);
        EXPECT_LT(search.counts.conflicts, 1000);
    }
}

// A fountain takes 101 litres a second from its basin, and a drain gives 100 back, for a minute longer. Whatever they
// use up must be there before it rains; and the fountain has to begin a day before that.
TEST(Creep, BetweenWhoTakesFromAStockAndWhoGives) {
    constexpr Value minute = 60, day = 86400, rain = 50 * day;
    for (const Value missing : {0, 1}) {
        Core core;
        std::vector<Variable> asked;
        const auto task = [&](Value latest) -> Task {
            asked.push_back(core.newVariable(0, latest));
            asked.push_back(core.newVariable(rain, 100 * day));
            return {term(asked[asked.size() - 2]), term(asked.back()), term(core.newVariable(0, 100 * day))};
        };
        const Task fountain = task(rain - day), drain = task(rain);
        core.addPrecedence(fountain.start, -minute, drain.start);
        postStock(core, {core.constant(day - 100 * minute - missing)},
                  {{core.constant(rain), {core.constant(1 << 30)}}},
                  {{fountain, {core.constant(101)}, Taking::evenly}, {drain, {core.constant(-100)}, Taking::evenly}});
        Search search(core, -1, asked);
        EXPECT_EQ(search.next(), missing ? Search::Answer::none : Search::Answer::solution);
        EXPECT_LT(search.counts.conflicts, 1000);
    }
}

// Else searches go on beyond the work that they were allowed.
TEST(AllSums, CountTheirWorkOnWhenThereAreMore) {
    Core core;
    const Variable x = core.newVariable(0, 9), y = core.newVariable(0, 9);
    AllSums sums;
    core.addSum({{-1, x}, {-1, y}}, -5);
    EXPECT_TRUE(sums.hold(core, true));
    const long before = sums.work();
    core.addSum({{1, x}, {1, y}}, 7);
    EXPECT_TRUE(sums.hold(core, true));
    EXPECT_GT(sums.work(), before);
}

} // namespace
