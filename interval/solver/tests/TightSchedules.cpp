/*
 * Compares the schedules that TightSchedules finds for small random plans with the shortest length
 * that AllSchedules allows. planOf turns crews and ways into a plan whose cost is the time of its
 * end, so cost and length can be compared directly. randomPlan adds orders between neighbouring
 * tasks. The last test asks which plans are suited at all.
 */
#include "interval/solver/smallplans/TightSchedules.h"
#include "interval/solver/tests/support/AllSchedules.h"
#include <gtest/gtest.h>
#include <random>

using namespace interval;

// Small plans that are to be as short as possible. Against all starts.
namespace {

constexpr int count = 5, latest = 40; // end

int pick(std::mt19937& random, int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); }

// The end costs as much as it is late.
SmallPlan planOf(std::vector<int> people, std::vector<SmallPlan::Task> tasks) {
    SmallPlan plan;
    plan.isLong = true;
    plan.length = latest;
    plan.counts = std::move(people);
    plan.tasks = std::move(tasks);
    const int end = 2 * plan.size();
    plan.lags.assign(end + 1, std::vector<int>(end + 1, SmallPlan::noOrder));
    for (int task = 0; task < plan.size(); ++task) {
        const int shortest = plan.shortestOf(task);
        // Starting late costs nothing in itself. Only the end has a price, rising from 0 at 0 to
        // 40 at 40, so a plan that ends at 13 costs 13.
        for (SmallPlan::Way& way : plan.tasks[task].ways) way.bends = {{0, 0}, {latest - way.duration, 0}};
        // Windows go by point: start and finish of each task in turn, then the end, which so gets
        // the index 2 * size that the lags use.
        plan.windows.insert(plan.windows.end(), {{0, latest - shortest}, {shortest, latest}});
        plan.orders.push_back({SmallPlan::finishOf(task), end, 0});
        plan.lags[SmallPlan::startOf(task)][end] = shortest;
    }
    plan.ends.emplace_back();
    plan.ends[0].bends = {{0, 0}, {latest, latest}};
    plan.windows.push_back({0, latest});
    return plan;
}

// An order is kept twice, in the list and in the table of lags, and both must agree. The lag
// counts from start to start.
void addOrder(SmallPlan& plan, int first, int second, int lag) {
    plan.orders.push_back({SmallPlan::startOf(first), SmallPlan::startOf(second), lag});
    plan.lags[SmallPlan::startOf(first)][SmallPlan::startOf(second)] = lag;
}

// Some need two people, or the only machine; some can be done by a third one alone, or in another time with the
// machine; some wait for the one before.
SmallPlan randomPlan(unsigned seed) {
    std::mt19937 random(seed);
    std::vector<SmallPlan::Task> tasks;
    for (int task = 0; task < count; ++task) {
        std::vector<Need> crew{{0, pick(random, 1, 2)}}, other{{1, 1}};
        if (pick(random, 0, 3) == 0)
            for (std::vector<Need>* own : {&crew, &other}) own->push_back({2, 1});
        tasks.push_back({{crew}, {{0, pick(random, 1, 4), {}, {0}, {}}}, false});
        if (pick(random, 0, 1) == 0) continue;
        if (crew.size() == 1 && pick(random, 0, 1) == 0) (other = crew).push_back({2, 1});
        tasks.back().crews.push_back(other);
        tasks.back().ways.push_back({1, pick(random, 1, 4), {}, {0}, {}});
    }
    SmallPlan plan = planOf({2, 1, 1}, std::move(tasks));
    // Orders lead only from a task to the next, so they can't form a circle.
    for (int task = 1; task < count; ++task)
        if (pick(random, 0, 3) == 0) addOrder(plan, task - 1, task, pick(random, 0, 3));
    return plan;
}

// Tries the lengths from 0 upwards, so the first one with a schedule is the shortest. It ends by
// 20 for these plans: five tasks in a row take at most 4 each, and no lag exceeds 3. The plan
// comes by value, since its length is changed.
int shortestOf(SmallPlan plan) {
    for (plan.length = 0; AllSchedules(plan).least == SmallPlan::impossible;) ++plan.length;
    return plan.length;
}

} // namespace

TEST(TightSchedules, AreTheShortest) {
    for (unsigned seed = 0; seed < 1000; ++seed) {
        SmallPlan plan = randomPlan(seed);
        const int shortest = shortestOf(plan);
        Core core;
        long work = 100'000'000;
        TightSchedules schedules(plan);
        EXPECT_TRUE(schedules.run(core, SmallPlan::impossible, work));
        ASSERT_EQ(schedules.cost, shortest) << "seed " << seed;
        // With the length cut to the optimum, the starts and ways found have to pass as a schedule
        // too, not just the cost.
        plan.length = shortest;
        EXPECT_TRUE(AllSchedules(plan).costOf(schedules.starts, schedules.ways)) << "seed " << seed;
    }
}

// Whichever of them came first, the other one could be late.
TEST(TightSchedules, SuitNoTasksThatStartTogether) {
    const auto needing = [](int people) { return SmallPlan::Task{{{{0, people}}}, {{0, 4, {}, {0}, {}}}, false}; };
    SmallPlan plan = planOf({2}, {needing(2), needing(1), needing(1)});
    addOrder(plan, 1, 2, 0);
    EXPECT_TRUE(TightSchedules::suits(plan));
    // Task 2 already starts no earlier than task 1. The reverse order forces both to start at the
    // same moment, and that is what suits has to turn down.
    addOrder(plan, 2, 1, 0);
    EXPECT_FALSE(TightSchedules::suits(plan));
}
