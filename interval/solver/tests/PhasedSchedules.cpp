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

// The first tasks are the phase, if there is one. Some need several people, or a machine; some are slower with one team
// than with the other; one machine does as well as the other, but may cost more; some tasks wait for the one before.
SmallPlan randomPlan(unsigned seed, int people) {
    std::mt19937 random(seed);
    SmallPlan plan;
    plan.isLong = true;
    plan.length = end;
    plan.counts = {people, 1, 1};
    plan.holds = {0, 0, 0};
    const int beginning = 2 * count, longest = pick(random, 4, 8);
    const bool hasPhase = pick(random, 0, 1) > 0;
    plan.lags.assign(beginning + 1, std::vector<int>(beginning + 1, SmallPlan::noOrder));
    const auto order = [&](int first, int second, int lag) {
        plan.orders.push_back({first, second, lag});
        plan.lags[first][second] = lag;
    };
    for (int task = 0; task < count; ++task) {
        SmallPlan::Task next{{{{0, pick(random, 1, people)}}}, {}, false};
        if (pick(random, 0, 2) == 0) next.crews.push_back({{1, 1}});
        SmallPlan::Window start{0, 0}, finish{end, end};
        for (int crew = 0; crew < static_cast<int>(next.crews.size()); ++crew) {
            const int duration = pick(random, 1, 4), last = end - duration;
            next.ways.push_back({crew, duration, {}, {0}, randomCosts(random, last)});
            start.add(last);
            finish.add(duration);
        }
        if (next.crews.size() > 1 && pick(random, 0, 3) > 0) {
            next.crews.push_back({{2, 1}});
            next.ways.push_back(next.ways.back());
            next.ways.back().crew = 2;
            const int more = pick(random, 0, 2);
            for (SmallPlan::Bend& bend : next.ways.back().bends) bend.cost += more;
        }
        plan.tasks.push_back(next);
        plan.windows.insert(plan.windows.end(), {start, finish});
        if (hasPhase && task < phase) {
            order(beginning, SmallPlan::startOf(task), 0);
            order(SmallPlan::finishOf(task), beginning, -longest);
        }
        if (task > 0 && pick(random, 0, 3) == 0)
            order(SmallPlan::finishOf(task - 1), SmallPlan::startOf(task), pick(random, 0, 2));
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
        const SmallPlan plan = randomPlan(seed, seed % 2 ? 2 : 5);
        AllSchedules all(plan);
        Core core;
        long work = 1'000'000'000;
        PhasedSchedules schedules(plan);
        EXPECT_TRUE(schedules.run(core, dearest, work));
        ASSERT_EQ(schedules.cost, all.least) << "seed " << seed;
        if (all.least == SmallPlan::impossible) continue;
        EXPECT_EQ(all.costOf(schedules.starts, schedules.ways), all.least) << "seed " << seed;
    }
}
