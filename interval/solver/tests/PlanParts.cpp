/*
 * Draws small one-machine problems, finds their least cost by trying all starts, and checks two
 * solvers against it. In Wishes, least() is the reference, while plan() states the same problem in
 * a Core and reads a SmallPlan from it. One test halves parts until a best schedule is left, the
 * other runs CheapSchedules in tiny pieces of work. The plan has its own scale of costs, so costOf
 * and objectiveOf convert between the two.
 */
#include "interval/solver/smallplans/PlanParts.h"
#include "interval/solver/smallplans/CheapSchedules.h"
#include "interval/solver/statements/tasks.h"
#include <array>
#include <gtest/gtest.h>
#include <random>

namespace interval {
namespace {

constexpr int count = 4, horizon = 14;

// One machine does all these tasks. Each has a date at which it wants to start, and the end of all costs, too.
struct Wishes {
    std::array<Value, count> durations{}, dates{}, weights{};
    Value weightOfEnd;

    explicit Wishes(unsigned seed) {
        std::mt19937 random(seed);
        for (int i = 0; i < count; ++i) {
            durations[i] = 1 + random() % 3;
            dates[i] = random() % 8;
            weights[i] = 1 + random() % 5;
        }
        durations[0] = 1; // so the plan counts in the same steps
        weightOfEnd = random() % 4;
    }

    Value costOf(const std::array<Value, count>& starts) const { // valueLimit: they can't be
        Value cost = 0, end = 0;
        for (int i = 0; i < count; ++i) {
            // A task may start just when another finishes: starts 2 and 5 with a first duration of
            // 3 don't overlap, as 5 < 2 + 3 is false.
            for (int j = 0; j < i; ++j)
                if (starts[i] < starts[j] + durations[j] && starts[j] < starts[i] + durations[i]) return valueLimit;
            cost += weights[i] * std::abs(starts[i] - dates[i]);
            end = std::max(end, starts[i] + durations[i]);
        }
        return cost + weightOfEnd * end;
    }

    Value least() const {
        Value least = valueLimit;
        std::array<Value, count> starts{};
        int next = 0;
        while (next < count) { // counts up like digits
            least = std::min(least, costOf(starts));
            // Starts run from 0 to 14, so 15^4 = 50,625 assignments are tried; `next` reaches
            // `count` only when all digits have wrapped.
            for (next = 0; next < count && ++starts[next] > horizon; ++next) starts[next] = 0;
        }
        return least;
    }

    std::optional<SmallPlan> plan() const {
        Core core;
        // Wide enough to cut nothing off: the distances cost at most 4 * 5 * 14 = 280 and the end
        // at most 3 * (14 + 3) = 51.
        const Variable cost = core.newVariable(0, 1000), end = core.newVariable(0, 2 * horizon);
        std::vector<Summand> sum{{-1, cost}, {weightOfEnd, end}};
        std::vector<Task> tasks;
        for (int i = 0; i < count; ++i) {
            const Variable start = core.newVariable(0, horizon), distance = core.newVariable(0, horizon);
            tasks.push_back({term(start), term(start) + durations[i], core.constant(durations[i])});
            core.addPrecedence(term(start), durations[i], term(end));
            // Together these give distance >= |start - date|: for date 5 and start 3, at least -2
            // and at least 2. Only the aim of a low cost holds it down to that.
            core.addSum({{1, start}, {-1, distance}}, dates[i]);
            core.addSum({{-1, start}, {-1, distance}}, -dates[i]);
            sum.push_back({weights[i], distance});
        }
        postNoOverlap(core, tasks);
        core.addSum(sum, 0);
        return core.propagate() ? SmallPlan::read(core, {{1, lowSide(cost)}}, {}) : std::nullopt;
    }
};

// Halving leads to a schedule that costs the least, whatever the prices rule out on the way.
TEST(PlanParts, LoseNoBestSchedule) {
    constexpr unsigned plans = 100;
    for (unsigned seed = 1; seed <= plans; ++seed) {
        const Wishes wishes(seed);
        const std::optional<SmallPlan> plan = wishes.plan();
        ASSERT_TRUE(plan && plan->size() == count) << "seed " << seed;
        const Value most = plan->costOf(wishes.least());
        const Refusals refusals(*plan);
        TimePrices prices(*plan, refusals);
        PlanParts parts(prices);
        long work = 1'000'000'000;
        for (;;) {
            // Being done before a best schedule turned up would mean that one was ruled out.
            ASSERT_FALSE(parts.areDone(most)) << "seed " << seed;
            prices.improve(most, work);
            prices.narrow(most);
            // Prices count in fractions of the plan's cost, so `most` is scaled. A part above it
            // can't hold a best schedule and goes straight to the proof below.
            if (prices.least() <= most * TimePrices::fractions) {
                if (parts.halve(most, work)) continue;
                std::array<Value, count> starts{}; // all that is left
                for (int i = 0; i < count; ++i) starts[i] = prices.part().windows[SmallPlan::startOf(i)].first;
                // Overlapping starts cost valueLimit here, so they don't pass for the best.
                if (wishes.costOf(starts) == wishes.least()) break;
            }
            parts.prove(most + 1);
            if (!parts.areDone(most)) parts.turn(most, most + 1);
        }
    }
}

// Wherever they pause, they go on from there.
TEST(CheapSchedules, FindTheBestOneInPieces) {
    constexpr unsigned plans = 50;
    for (unsigned seed = 1; seed <= plans; ++seed) {
        const Wishes wishes(seed);
        const std::optional<SmallPlan> plan = wishes.plan();
        ASSERT_TRUE(plan) << "seed " << seed;
        const Refusals refusals(*plan);
        const TimePrices prices(*plan, refusals);
        CheapSchedules schedules(*plan, prices, refusals);
        do {
            schedules.beginRound(plan->highestCost(), 10, false);
            // Each call gets a single unit of work; false means that it paused, and the next call
            // goes on with a fresh unit.
            for (long work = 1; !schedules.run(work);) work = 1;
        } while (schedules.left() > 0);
        EXPECT_EQ(plan->objectiveOf(schedules.cost), wishes.least()) << "seed " << seed;
    }
}

} // namespace
} // namespace interval
