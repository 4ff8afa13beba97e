#include "interval/solver/search/Search.h"
#include "interval/solver/statements/statements.h"
#include "interval/solver/statements/tasks.h"
#include <array>
#include <gtest/gtest.h>
#include <random>
#include <vector>

using namespace interval;

// Plans whose durations and dates are whole steps, though the best schedule isn't: tasks on a conveyor start a moment
// apart, and who takes evenly from a stock leaves just enough for the others. Against every start at every moment.
namespace {

constexpr Value step = 36, latest = 3 * step;
constexpr int mostJobs = 5;
using Starts = std::array<Value, mostJobs>;

struct Job {
    Value duration, wish, weight;
    bool isOnConveyor;
    std::optional<Taking> taking; // from the stock: a part in each moment, or as much as in a whole step
    Value longer = 0, until = 0;  // it may take so much longer, and had better end then
};

struct StepPlan {
    std::vector<Job> jobs;
    Value crew;                      // so many at a time
    Value inStock = 0, delivery = 0; // the rest comes then
    bool isLastHidden = false;       // only the search finds out that the last job takes part
    bool areLastTied = false;        // the last two jobs start together
};

StepPlan randomPlan(unsigned seed, int count = 3) {
    std::mt19937 random(seed);
    const auto pick = [&](Value low, Value high) { return low + static_cast<Value>(random() % (high - low + 1)); };
    StepPlan plan;
    plan.jobs.resize(count);
    for (Job& job : plan.jobs) {
        job = {step * pick(1, 2), step * pick(0, 3), pick(1, 5), pick(0, 2) > 0, {}};
        if (seed % 2 && pick(0, 3) > 0) job.taking = static_cast<Taking>(pick(0, 1) * pick(0, 2));
    }
    plan.crew = pick(1, 3);
    plan.inStock = step * pick(1, 3);
    plan.delivery = step * pick(1, 4);
    return plan;
}

Value takenBefore(Value time, const Job& job, Value start) {
    if (!job.taking) return 0;
    if (*job.taking == Taking::evenly) return std::clamp<Value>(time - start, 0, job.duration);
    return (*job.taking == Taking::atStart ? start : start + job.duration) < time ? step : 0;
}

bool isPossible(const StepPlan& plan, const Starts& starts) {
    Value taken = 0;
    const int count = static_cast<int>(plan.jobs.size());
    for (int i = 0; i < count; ++i) {
        taken += takenBefore(plan.delivery, plan.jobs[i], starts[i]);
        Value atWork = 0; // when this one starts
        for (int j = 0; j < count; ++j) {
            atWork += starts[j] <= starts[i] && starts[i] < starts[j] + plan.jobs[j].duration;
            if (i != j && plan.jobs[i].isOnConveyor && plan.jobs[j].isOnConveyor && starts[i] == starts[j])
                return false;
        }
        if (atWork > plan.crew) return false;
    }
    return taken <= plan.inStock && (!plan.areLastTied || starts[count - 1] == starts[count - 2]);
}

// Only the first job may take longer.
Value leastOfAll(StepPlan plan) {
    Value least = valueLimit;
    Starts starts;
    const auto costOf = [&](int i) { return plan.jobs[i].weight * std::abs(starts[i] - plan.jobs[i].wish); };
    Job& first = plan.jobs[0];
    const Value longest = first.duration + first.longer;
    for (; first.duration <= longest; ++first.duration)
        for (starts[0] = 0; starts[0] <= latest; ++starts[0]) {
            const Value late = first.longer > 0 ? std::abs(starts[0] + first.duration - first.until) : 0;
            if (costOf(0) + late >= least) continue;
            for (starts[1] = 0; starts[1] <= latest; ++starts[1])
                for (starts[2] = 0; starts[2] <= latest; ++starts[2])
                    if (const Value cost = costOf(0) + costOf(1) + costOf(2) + late;
                        cost < least && isPossible(plan, starts))
                        least = cost;
        }
    return least;
}

// Of the schedules whose starts are whole or half steps.
Value leastHalfway(const StepPlan& plan) {
    Value least = valueLimit;
    Starts starts;
    const std::function<void(std::size_t, Value)> place = [&](std::size_t i, Value cost) {
        if (cost >= least) return;
        if (i == plan.jobs.size()) {
            if (isPossible(plan, starts)) least = cost;
            return;
        }
        const Job& job = plan.jobs[i];
        for (Value& start = starts[i] = 0; start <= latest; start += step / 2)
            place(i + 1, cost + job.weight * std::abs(start - job.wish));
    };
    place(0, 0);
    return least;
}

// It holds in any solution, but no single rule tells.
Literal hiddenTruth(Core& core) {
    const auto truth = [&core] { return atLeast(core.newVariable(0, 1), 1); };
    const Literal hidden = truth(), a = truth(), b = truth();
    for (const Literal x : {a, ~a})
        for (const Literal y : {b, ~b}) core.addClause({hidden, x, y});
    return hidden;
}

Value leastFound(const StepPlan& plan, Value most = 10'000) {
    Core core;
    std::vector<Task> tasks, onConveyor;
    std::vector<StockUse> uses;
    std::vector<Variable> asked;
    const Variable cost = core.newVariable(0, most);
    std::vector<Summand> sum{{-1, cost}};
    const auto addDistance = [&](Term time, Value wish, Value weight) {
        const Variable distance = core.newVariable(0, 2 * latest);
        core.addPrecedence(time, -wish, term(distance));
        core.addPrecedence(-time, wish, term(distance));
        sum.push_back({weight, distance});
    };
    for (const auto& [duration, wish, weight, isOnConveyor, taking, longer, until] : plan.jobs) {
        asked.push_back(core.newVariable(0, latest));
        const Term start = term(asked.back());
        tasks.push_back({start, start + duration, core.constant(duration), noLiteral, core.constant(1)});
        if (longer > 0) {
            tasks.back().finish = term(core.newVariable(duration, latest + duration + longer));
            tasks.back().duration = term(core.newVariable(duration, duration + longer));
            addDistance(tasks.back().finish, until, 1);
        }
        if (plan.isLastHidden && tasks.size() == plan.jobs.size()) tasks.back().used = hiddenTruth(core);
        if (isOnConveyor) onConveyor.push_back({start, start + 1, core.constant(1), tasks.back().used});
        if (taking) uses.push_back({tasks.back(), {core.constant(*taking == Taking::evenly ? 1 : step)}, *taking});
        addDistance(start, wish, weight);
    }
    postCapacity(core, tasks, core.constant(plan.crew));
    postNoOverlap(core, onConveyor);
    if (plan.areLastTied) {
        core.addPrecedence(tasks.end()[-1].start, 0, tasks.end()[-2].start);
        core.addPrecedence(tasks.end()[-2].start, 0, tasks.end()[-1].start);
    }
    const Supply supply{core.constant(plan.delivery), {core.constant(100 * step)}};
    if (!uses.empty()) postStock(core, {core.constant(plan.inStock)}, {supply}, uses);
    core.addSum(sum, 0);
    Search search(core, cost, asked);
    return search.next() == Search::Answer::solution ? search.low()[cost] : valueLimit;
}

} // namespace

TEST(Schedules, MayBeBestBetweenSteps) {
    for (unsigned seed = 0; seed < 100; ++seed) {
        const StepPlan plan = randomPlan(seed);
        EXPECT_EQ(leastFound(plan), leastOfAll(plan)) << "seed " << seed;
    }
}

TEST(Schedules, MayBeBestBetweenStepsWhereOneMayTakeLonger) {
    for (unsigned seed = 0; seed < 100; ++seed) {
        StepPlan plan = randomPlan(seed);
        Job& job = plan.jobs[0];
        job.longer = step * (1 + seed % 3);
        job.until = job.wish + job.duration + step * (seed % 4);
        EXPECT_EQ(leastFound(plan), leastOfAll(plan)) << "seed " << seed;
    }
}

TEST(Schedules, MayBeBestBetweenStepsWhereAnotherJobTurnsUpDuringTheSearch) {
    for (unsigned seed = 0; seed < 100; ++seed) {
        StepPlan plan = randomPlan(seed);
        plan.isLastHidden = true;
        EXPECT_EQ(leastFound(plan), leastOfAll(plan)) << "seed " << seed;
    }
}

// They share what is left in the stock: so both may have to start half a step late, though most others don't.
TEST(Schedules, MayBeBestHalfwayWhereTwoJobsStartTogether) {
    for (unsigned seed = 0; seed < 100; ++seed) {
        StepPlan plan = randomPlan(seed, mostJobs);
        plan.areLastTied = true;
        for (Job& job : plan.jobs) job.isOnConveyor = false;
        for (const std::size_t i : {3, 4}) plan.jobs[i].taking = Taking::evenly;
        EXPECT_LE(leastFound(plan), leastHalfway(plan)) << "seed " << seed;
    }
}

// Nothing limits the objective. In the second round, a moment costs so much that prices for a stock are out of reach.
TEST(Schedules, MayCostAnyNumber) {
    for (const Value times : {Value{1}, Value{1'000'000'000'000}})
        for (const unsigned seed : {199, 271}) {
            StepPlan plan = randomPlan(seed);
            const Value least = times * leastOfAll(plan);
            for (Job& job : plan.jobs) job.weight *= times;
            EXPECT_EQ(leastFound(plan, valueLimit), least) << "seed " << seed << ", times " << times;
        }
}

TEST(Schedules, MayBeBestAtTheLatestStartBetweenSteps) {
    const StepPlan plan{
        {{{2 * step, 0, 2, false, {}}, {2 * step, 0, 5, true, Taking::evenly}, {2 * step, 0, 3, true, Taking::evenly}}},
        2,
        3 * step,
        4 * step};
    EXPECT_EQ(leastFound(plan), leastOfAll(plan));
}
