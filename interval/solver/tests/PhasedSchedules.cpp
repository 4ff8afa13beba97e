#include "interval/solver/smallplans/PhasedSchedules.h"
#include "interval/solver/tests/support/AllSchedules.h"
#include <gtest/gtest.h>
#include <numeric>
#include <random>

using namespace interval;

// Small plans of a phase that must not take long, and others beside it; or without phases. Against all starts.
namespace {

constexpr Value dearest = 1000;
constexpr int count = 5, phase = 3, end = 11; // tasks of the plan and of its phase

int pick(std::mt19937& random, int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); }

// Mostly there is a best date; sometimes a worst one.
std::vector<SmallPlan::Bend> randomCosts(std::mt19937& random, int last) {
    const int date = pick(random, 0, last), before = date * pick(random, 0, 4),
              after = (last - date) * pick(random, 0, 4);
    const bool isBest = pick(random, 0, 3) > 0;
    std::vector<SmallPlan::Bend> bends;
    if (date > 0) bends.push_back({0, isBest ? before : after});
    bends.push_back({date, isBest ? 0 : before + after});
    if (date < last) bends.push_back({last, isBest ? after : before});
    return bends;
}

SmallPlan planOf(std::vector<int> people) {
    SmallPlan plan;
    plan.isLong = true;
    plan.length = end;
    plan.holds.resize(people.size());
    plan.counts = std::move(people);
    plan.lags.assign(2 * count + 1, std::vector<int>(2 * count + 1, SmallPlan::noOrder));
    return plan;
}

void add(SmallPlan& plan, SmallPlan::Task task) {
    SmallPlan::Window start{0, 0}, finish{end, end};
    for (const SmallPlan::Way& way : task.ways) {
        start.add(end - way.duration);
        finish.add(way.duration);
    }
    plan.windows.insert(plan.windows.end(), {start, finish});
    plan.tasks.push_back(std::move(task));
}

void addOrder(SmallPlan& plan, int first, int second, int lag) {
    plan.orders.push_back({first, second, lag});
    plan.lags[first][second] = lag;
}

void expectBest(const SmallPlan& plan) {
    AllSchedules all(plan);
    Core core;
    long work = 1'000'000'000;
    PhasedSchedules schedules(plan);
    EXPECT_TRUE(schedules.run(core, dearest, work));
    ASSERT_EQ(schedules.cost, all.least);
    if (all.least != SmallPlan::impossible) {
        EXPECT_EQ(all.costOf(schedules.starts, schedules.ways), all.least);
    }
}

// The first tasks are the phase, if there is one. Some need several people, or a machine; some are slower with one team
// than with the other; one machine does as well as the other, but may cost more; some tasks wait for the one before.
SmallPlan randomPlan(unsigned seed, int people) {
    std::mt19937 random(seed);
    SmallPlan plan = planOf({people, 1, 1});
    const int beginning = 2 * count, longest = pick(random, 4, 8);
    const bool hasPhase = pick(random, 0, 1) > 0;
    for (int task = 0; task < count; ++task) {
        SmallPlan::Task next{{{{0, pick(random, 1, people)}}}, {}, false};
        if (pick(random, 0, 2) == 0) next.crews.push_back({{1, 1}});
        for (int crew = 0; crew < static_cast<int>(next.crews.size()); ++crew) {
            const int duration = pick(random, 1, 4);
            next.ways.push_back({crew, duration, {}, {0}, randomCosts(random, end - duration)});
        }
        if (next.crews.size() > 1 && pick(random, 0, 3) > 0) {
            next.crews.push_back({{2, 1}});
            next.ways.push_back(next.ways.back());
            next.ways.back().crew = 2;
            const int more = pick(random, 0, 2);
            for (SmallPlan::Bend& bend : next.ways.back().bends) bend.cost += more;
        }
        add(plan, std::move(next));
        if (hasPhase && task < phase) {
            addOrder(plan, beginning, SmallPlan::startOf(task), 0);
            addOrder(plan, SmallPlan::finishOf(task), beginning, -longest);
        }
        if (task > 0 && pick(random, 0, 3) == 0)
            addOrder(plan, SmallPlan::finishOf(task - 1), SmallPlan::startOf(task), pick(random, 0, 2));
    }
    if (!hasPhase) return plan;
    plan.ends.emplace_back();
    plan.ends[0].bends = {{0, 0}, {end, 0}};
    plan.windows.push_back({0, end});
    return plan;
}

} // namespace

TEST(PhasedSchedules, CostLeastOfAll) {
    std::vector<unsigned> seeds(1000);
    std::iota(seeds.begin(), seeds.end(), 0u);
    seeds.insert(seeds.end(),
                 {5782, 37190}); // cheaper ones seem to exist as long as the phase may take a little longer
    for (const unsigned seed : seeds) {
        SCOPED_TRACE(seed);
        expectBest(randomPlan(seed, seed % 2 ? 2 : 5));
    }
}

// Either a person or the machine does the first task, but the last one needs both: then another person is no help in
// place of the machine.
TEST(PhasedSchedules, LeaveThoseFreeWhoAreNeeded) {
    const std::vector<SmallPlan::Bend> first{{0, 12}, {6, 0}, {7, 4}}, second{{0, 12}, {3, 0}, {7, 12}},
        last{{0, 18}, {6, 0}, {9, 3}};
    SmallPlan plan = planOf({2, 1});
    add(plan, {{{{1, 1}}, {{0, 1}}}, {{0, 4, {}, {0}, first}, {1, 4, {}, {0}, first}}, false});
    add(plan, {{{{0, 1}}}, {{0, 4, {}, {0}, second}}, false});
    add(plan, {{{{0, 1}, {1, 1}}}, {{0, 2, {}, {0}, last}}, false});
    expectBest(plan);
}
