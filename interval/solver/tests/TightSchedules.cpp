#include "interval/solver/smallplans/TightSchedules.h"
#include "interval/solver/tests/support/AllSchedules.h"
#include <gtest/gtest.h>
#include <random>

using namespace interval;

// Small plans whose tasks have dates that they like best, but hardly room to wait for them. Against all starts.
namespace {

constexpr int count = 4, end = 9;

int pick(std::mt19937& random, int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); }

// Some need two of three people, or the only machine; some wait for the one before.
SmallPlan randomPlan(unsigned seed) {
    std::mt19937 random(seed);
    SmallPlan plan;
    plan.isLong = true;
    plan.length = end;
    plan.counts = {3, 1};
    plan.lags.assign(2 * count, std::vector<int>(2 * count, SmallPlan::noOrder));
    for (int task = 0; task < count; ++task) {
        const int duration = pick(random, 1, 5), last = end - duration, wish = pick(random, 0, last);
        std::vector<Need> crew{{0, pick(random, 1, 2)}};
        if (pick(random, 0, 3) == 0) crew.push_back({1, 1});
        std::vector<SmallPlan::Bend> bends;
        if (wish > 0) bends.push_back({0, wish * pick(random, 0, 4)});
        bends.push_back({wish, 0});
        if (wish < last) bends.push_back({last, (last - wish) * pick(random, 0, 4)});
        plan.tasks.push_back({{crew}, {{0, duration, {}, {0}, bends}}, false});
        plan.windows.insert(plan.windows.end(), {{0, last}, {duration, end}});
        if (task > 0 && pick(random, 0, 3) == 0)
            plan.orders.push_back({SmallPlan::startOf(task - 1), SmallPlan::startOf(task), pick(random, 0, 3)});
    }
    return plan;
}

} // namespace

TEST(TightSchedules, CostLeastOfAll) {
    for (unsigned seed = 0; seed < 1000; ++seed) {
        const SmallPlan plan = randomPlan(seed);
        AllSchedules all(plan);
        Core core;
        long work = 100'000'000;
        TightSchedules schedules(plan);
        EXPECT_TRUE(schedules.run(core, SmallPlan::impossible, work));
        ASSERT_EQ(schedules.cost, all.least) << "seed " << seed;
        if (all.least == SmallPlan::impossible) continue;
        EXPECT_EQ(all.costOf(schedules.starts, schedules.ways), all.least) << "seed " << seed;
    }
}

// Whichever of them came first, the other one could be late.
TEST(TightSchedules, SuitNoTasksThatStartTogether) {
    constexpr int duration = 4, last = 4, length = last + duration, crews[] = {2, 1, 1};
    SmallPlan plan;
    plan.isLong = true;
    plan.length = length;
    plan.counts = {2};
    for (const int people : crews) {
        plan.tasks.push_back({{{{0, people}}}, {{0, duration, {}, {0}, {{0, 0}, {last, last}}}}, false});
        plan.windows.insert(plan.windows.end(), {{0, last}, {duration, length}});
    }
    plan.lags.assign(plan.times(), std::vector<int>(plan.times(), SmallPlan::noOrder));
    const auto order = [&plan](int first, int second) {
        plan.orders.push_back({SmallPlan::startOf(first), SmallPlan::startOf(second), 0});
        plan.lags[SmallPlan::startOf(first)][SmallPlan::startOf(second)] = 0;
    };
    order(1, 2);
    EXPECT_TRUE(TightSchedules::suits(plan));
    order(2, 1);
    EXPECT_FALSE(TightSchedules::suits(plan));
}
