#include "interval/solver/search/Search.h"
#include "interval/solver/smallplans/SoloSchedules.h"
#include "interval/solver/statements/statements.h"
#include "interval/solver/statements/tasks.h"
#include <gtest/gtest.h>
#include <numeric>
#include <random>

using namespace interval;

// Small plans for two people whose times have no steps in common, or too many of them.
namespace {

constexpr Value people = 2;

struct Job {
    Value duration, due, weight, firstPerson, lastPerson;
    int waitsFor = -1;
    Value earlyWeight = 0; // a finish before the due date costs, too
    Value haste = 0;       // what it costs to be an hour faster; twice as much: two hours
};
constexpr Value hour = 3600, mostHaste = 2;

// How much the late and early finishes cost at least, when all is done within such a time. Negative: it can't be.
Value leastCost(const std::vector<Job>& jobs, Value end, Value mostLength = valueLimit) {
    Core core;
    const Variable first = core.newVariable(0, end), last = core.newVariable(0, 2 * end);
    if (mostLength < end) core.addPrecedence(term(last), -mostLength, term(first));
    std::vector<Variable> starts;
    std::vector<PoolUse> uses;
    const Variable objective = core.newVariable(0, valueLimit);
    std::vector<Summand> sum{{-1, objective}};
    for (const Job& job : jobs) {
        const Term start = term(starts.emplace_back(core.newVariable(0, end)));
        Term finish = start + job.duration, duration = core.constant(job.duration);
        if (job.haste > 0) {
            finish = term(core.newVariable(0, 2 * end));
            duration = term(core.newVariable(job.duration - mostHaste * hour, job.duration));
            const Variable hours = core.newVariable(0, mostHaste);
            for (Value saved = 0; saved <= mostHaste; ++saved)
                for (const Literal l :
                     {atLeast(duration, job.duration - saved * hour), atMost(duration, job.duration - saved * hour)})
                    core.addClause({atMost(hours, saved - 1), atLeast(hours, saved + 1), l});
            sum.push_back({job.haste, hours});
        }
        const Variable person = core.newVariable(job.firstPerson, job.lastPerson);
        uses.push_back({{start, finish, duration, noLiteral, core.constant(1)}, term(person), 0});
        if (job.waitsFor >= 0) core.addPrecedence(uses[job.waitsFor].task.finish, 0, start);
        core.addPrecedence(term(first), 0, start);
        core.addPrecedence(finish, 0, term(last));
        const Variable late = core.newVariable(0, end), early = core.newVariable(0, end);
        core.addPrecedence(finish, -job.due, term(late));
        core.addPrecedence(-finish, job.due, term(early));
        sum.push_back({job.weight, late});
        if (job.earlyWeight > 0) sum.push_back({job.earlyWeight, early});
    }
    postPools(core, {{0, 1}}, uses);
    core.addSum(sum, 0);
    constexpr long enough = 200'000'000; // work
    Search search(core, objective, starts);
    return search.next(enough) == Search::Answer::solution ? search.low()[objective] : -1;
}

// Everybody wants to be early: then some best schedule places one job after the other, each as soon as its person is
// free and what it waits for is over. All these are tried.
class LatenessInSeconds {
public:
    explicit LatenessInSeconds(unsigned seed) : random(seed) {
        const auto pick = [&](Value low, Value high) {
            return std::uniform_int_distribution<Value>(low, high)(random);
        };
        for (Value i = pick(7, 8); i > 0; --i) {
            Job job{pick(hour, 8 * hour), pick(0, 12 * hour), pick(1, 5), 1, people};
            if (pick(0, 3) == 0) job.firstPerson = job.lastPerson = pick(1, people);
            if (!jobs.empty() && pick(0, 2) == 0) job.waitsFor = static_cast<int>(pick(0, size() - 1));
            jobs.push_back(job);
        }
        finishes.resize(jobs.size());
        place(0, 0);
    }

    std::vector<Job> jobs;
    Value least = valueLimit;

private:
    std::mt19937 random;
    std::vector<Value> finishes; // 0: not placed
    Value freeFrom[people + 1] = {};

    int size() const { return static_cast<int>(jobs.size()); }
    void place(int placed, Value cost) {
        if (cost >= least) return;
        if (placed == size()) least = cost;
        for (int i = 0; i < size(); ++i) {
            const Job& job = jobs[i];
            if (finishes[i] > 0 || (job.waitsFor >= 0 && finishes[job.waitsFor] == 0)) continue;
            for (Value person = job.firstPerson; person <= job.lastPerson; ++person) {
                const Value before = freeFrom[person];
                const Value start = std::max(before, job.waitsFor >= 0 ? finishes[job.waitsFor] : 0);
                freeFrom[person] = finishes[i] = start + job.duration;
                place(placed + 1, cost + job.weight * std::max<Value>(finishes[i] - job.due, 0));
                freeFrom[person] = before;
                finishes[i] = 0;
            }
        }
    }
};

TEST(LongPlans, HaveTheLeastLateness) {
    for (unsigned seed = 1; seed <= 100; ++seed) {
        const LatenessInSeconds plan(seed);
        EXPECT_EQ(leastCost(plan.jobs, 1'000'000), plan.least) << "seed " << seed;
    }
}

// The model refuses the cheapest schedule, in which a moment's work lies inside another job. The second job can't be in
// time: it takes 54 seconds longer.
TEST(LongPlans, GoOnAfterARefusedSchedule) {
    const std::vector<Job> jobs{
        {109, 329, 1, 1, people}, {139, 85, 1, 1, people, -1, 3}, {0, 108, 1, 1, people, -1, 1}};
    EXPECT_EQ(leastCost(jobs, 5000), 54);
}

// The other one can wait, and so nothing has an order. Who could do it is busy at first.
TEST(LongPlans, MayCostOneJobOnly) {
    constexpr Value end = 1'000'000, duration = 4001, busy[people] = {2600, 2500}, dues[] = {7000, 8000};
    Core core;
    const auto use = [&](Term start, Value time, Term person) {
        return PoolUse{{start, start + time, core.constant(time), noLiteral, core.constant(1)}, person, 0};
    };
    std::vector<Variable> starts;
    std::vector<PoolUse> uses;
    for (Value person = 1; person <= people; ++person) {
        uses.push_back(use(core.constant(0), busy[person - 1], core.constant(person)));
        starts.push_back(core.newVariable(0, end));
        uses.push_back(use(term(starts.back()), duration, term(core.newVariable(1, people))));
    }
    postPools(core, {{0, 1}}, uses);
    const Variable objective = core.newVariable(0, valueLimit);
    std::vector<Summand> sum{{-1, objective}};
    for (const Value due : dues) {
        sum.push_back({2, core.newVariable(0, end)});
        core.addPrecedence(term(starts[0]), duration - due, term(sum.back().variable));
    }
    core.addSum(sum, 0);
    Search search(core, objective, starts);
    ASSERT_EQ(search.next(), Search::Answer::solution);
    EXPECT_EQ(search.low()[objective], 0);
}

// In hours, the same plan has few steps; and a job that is due a second later than on the hour, but costs nothing until
// then, makes them seconds. Every fifth one has to be over soon after it begins.
TEST(LongPlans, CostAsMuchAsInSteps) {
    constexpr Value end = 200;
    for (unsigned seed = 1; seed <= 200; ++seed) {
        std::mt19937 random(seed);
        const auto pick = [&](Value low, Value high) {
            return std::uniform_int_distribution<Value>(low, high)(random);
        };
        std::vector<Job> inHours;
        for (int i = 0; i < 8; ++i) {
            inHours.push_back({pick(1, 8), pick(4, 20), pick(1, 5), 1, people, -1, pick(0, 5)});
            if (i > 0 && pick(0, 2) > 0) inHours.back().waitsFor = static_cast<int>(pick(0, i - 1));
        }
        std::vector<Job> inSeconds = inHours;
        for (Job& job : inSeconds) {
            job.duration *= hour;
            job.due *= hour;
        }
        inHours.push_back({1, end / 2, 1, 1, people});
        inSeconds.push_back({hour, end / 2 * hour + 1, 1, 1, people});
        const Value sum = std::accumulate(inHours.begin(), inHours.end(), Value{0},
                                          [](Value sum, const Job& job) { return sum + job.duration; });
        const Value most = seed % 5 == 0 ? sum * 3 / 4 : end, least = leastCost(inHours, end, most);
        EXPECT_EQ(leastCost(inSeconds, end * hour, most * hour), least < 0 ? least : least * hour) << "seed " << seed;
    }
}

// The cheapest choice of how fast some are done, against all choices.
TEST(LongPlans, MayBeDoneFasterForMore) {
    constexpr Value end = 1'000'000;
    constexpr int hasty = 3, choices = 27;
    for (unsigned seed = 1; seed <= 10; ++seed) {
        std::mt19937 random(seed);
        const auto pick = [&](Value low, Value high) {
            return std::uniform_int_distribution<Value>(low, high)(random);
        };
        std::vector<Job> jobs;
        for (int i = 0; i < 2 * hasty; ++i)
            jobs.push_back({pick(3 * hour, 8 * hour), pick(0, 12 * hour), pick(1, 5), 1, people, -1, pick(0, 3),
                            i < hasty ? pick(1, 5) * hour : 0});
        Value least = valueLimit;
        for (int choice = 0; choice < choices; ++choice) {
            std::vector<Job> decided = jobs;
            Value price = 0;
            for (int i = 0, left = choice; i < hasty; ++i, left /= mostHaste + 1) {
                const Value saved = left % (mostHaste + 1);
                price += saved * std::exchange(decided[i].haste, 0);
                decided[i].duration -= saved * hour;
            }
            least = std::min(least, price + leastCost(decided, end));
        }
        EXPECT_EQ(leastCost(jobs, end), least) << "seed " << seed;
    }
}

// Who does what is all that counts then. The whole may have to begin at once, or whenever it likes.
TEST(LongPlans, TakeTheShortestTime) {
    for (unsigned seed = 1; seed <= 30; ++seed) {
        std::mt19937 random(seed);
        std::vector<Value> durations;
        for (int i = 0; i < 12; ++i) durations.push_back(std::uniform_int_distribution<Value>(3600, 36'000)(random));
        const Value sum = std::accumulate(durations.begin(), durations.end(), Value{0});
        Value shortest = sum;
        for (unsigned own = 0; own < 1U << durations.size(); ++own) {
            Value time = 0;
            for (std::size_t i = 0; i < durations.size(); ++i) time += own >> i & 1 ? durations[i] : 0;
            shortest = std::min(shortest, std::max(time, sum - time));
        }
        const Value farAway = 10 * sum;
        Core core;
        const Variable begin = core.newVariable(0, seed % 2 ? farAway : 0), end = core.newVariable(0, farAway);
        const Variable length = core.newVariable(0, farAway);
        core.addSum({{1, end}, {-1, begin}, {-1, length}}, 0);
        core.addSum({{-1, end}, {1, begin}, {1, length}}, 0);
        std::vector<PoolUse> uses;
        std::vector<Variable> starts;
        for (const Value duration : durations) {
            const Term start = term(starts.emplace_back(core.newVariable(0, farAway)));
            core.addPrecedence(term(begin), 0, start);
            core.addPrecedence(start, duration, term(end));
            uses.push_back({{start, start + duration, core.constant(duration), noLiteral, core.constant(1)},
                            term(core.newVariable(1, people)),
                            0});
        }
        postPools(core, {{0, 1}}, uses);
        Search search(core, length, starts);
        ASSERT_EQ(search.next(), Search::Answer::solution);
        EXPECT_EQ(search.low()[length], shortest) << "seed " << seed;
    }
}

// Some jobs need helpers as well, or two people. In some order the shortest schedule places one job after the other,
// each as early as there is room for it: all orders are tried.
class WithHelpers {
public:
    static constexpr Value helpers = 3;
    struct Work {
        Value duration, people, helpers, start;
    };

    explicit WithHelpers(unsigned seed) : crew(seed % 2 ? people : people + 1) {
        std::mt19937 random(seed);
        const auto pick = [&](Value low, Value high) {
            return std::uniform_int_distribution<Value>(low, high)(random);
        };
        for (int i = 0; i < 7; ++i)
            works.push_back({pick(3600, 36'000), pick(1, crew - 1), pick(0, 1) * pick(1, helpers), 0});
        place(0, 0);
    }

    const Value crew;
    std::vector<Work> works;
    Value shortest = valueLimit;

private:
    void place(std::size_t placed, Value length) {
        if (length >= shortest) return;
        if (placed == works.size()) shortest = length;
        for (std::size_t next = placed; next < works.size(); ++next) {
            std::swap(works[placed], works[next]);
            Work& own = works[placed];
            own.start = 0;
            while (!fits(placed)) own.start = nextFinish(placed);
            place(placed + 1, std::max(length, own.start + own.duration));
            std::swap(works[placed], works[next]);
        }
    }
    // At its start, and whenever another one starts beside it.
    bool fits(std::size_t placed) const {
        const Work& own = works[placed];
        for (std::size_t i = 0; i <= placed; ++i) {
            const Value moment = std::max(own.start, works[i].start);
            if (moment >= own.start + own.duration) continue;
            Value busy = 0, helping = 0;
            for (std::size_t j = 0; j <= placed; ++j) {
                if (works[j].start > moment || works[j].start + works[j].duration <= moment) continue;
                busy += works[j].people;
                helping += works[j].helpers;
            }
            if (busy > crew || helping > helpers) return false;
        }
        return true;
    }
    Value nextFinish(std::size_t placed) const {
        Value next = valueLimit;
        for (std::size_t i = 0; i < placed; ++i)
            if (const Value finish = works[i].start + works[i].duration; finish > works[placed].start)
                next = std::min(next, finish);
        return next;
    }
};

TEST(LongPlans, WaitForHelpers) {
    for (unsigned seed = 1; seed <= 100; ++seed) {
        const WithHelpers plan(seed);
        Core core;
        const Variable end = core.newVariable(0, 1'000'000);
        std::vector<Variable> starts;
        std::vector<Task> all, helped;
        for (const auto& [duration, people, helpers, start] : plan.works) {
            const Term begin = term(starts.emplace_back(core.newVariable(0, 1'000'000)));
            core.addPrecedence(begin, duration, term(end));
            all.push_back({begin, begin + duration, core.constant(duration), noLiteral, core.constant(people)});
            helped.push_back(all.back());
            helped.back().amount = core.constant(helpers);
        }
        postCapacity(core, all, core.constant(plan.crew));
        postCapacity(core, helped, core.constant(WithHelpers::helpers));
        Search search(core, end, starts);
        ASSERT_EQ(search.next(), Search::Answer::solution);
        EXPECT_EQ(search.low()[end], plan.shortest) << "seed " << seed;
    }
}

// All three want one of two people at 3, but only the longest has to be over before another begins: the first two had
// better end together at 5.
TEST(LongPlans, TakeTurnsOnlyWhereTheyMust) {
    constexpr int length = 13, durations[] = {1, 2, 4}, releases[] = {3, 0, 0};
    SmallPlan plan;
    plan.length = length;
    plan.counts = {people, 1}; // and a machine that the longest keeps busy
    for (int task = 0; task < 3; ++task) {
        std::vector<Need> crew{{0, 1}};
        if (task == 2) crew.push_back({1, 1});
        const int last = length - 1 - durations[task];
        plan.tasks.push_back({{crew}, {{0, durations[task], {}, {0}, {{releases[task], 0}, {last, 0}}}}, false});
        plan.windows.push_back({releases[task], last});
        plan.windows.push_back({releases[task] + durations[task], length - 1});
    }
    plan.ends.emplace_back().bends = {{0, 0}, {length - 1, length - 1}};
    plan.windows.push_back({0, length - 1});
    plan.lags.assign(plan.times(), std::vector<int>(plan.times(), SmallPlan::noOrder));
    plan.orders = {{SmallPlan::startOf(0), SmallPlan::startOf(1), durations[0] - durations[1]}}; // ends no later
    for (int task = 0; task < 3; ++task)
        plan.orders.push_back({SmallPlan::startOf(task), plan.timeOf(0), durations[task]});
    for (const auto& [first, second, lag] : plan.orders) plan.lags[first][second] = lag;

    Core core;
    SoloSchedules schedules(plan);
    long work = 10'000'000;
    EXPECT_TRUE(schedules.run(core, 6, work));
    EXPECT_EQ(schedules.cost, 5);
}

// The second person could do only the first job, but comes back when it has to be over. So the other one does both.
TEST(LongPlans, DontCountOnWhoIsAway) {
    constexpr int length = 11, duration = 2, last = 8, latest = 4;
    const auto way = [](int crew, int first, int until) {
        return SmallPlan::Way{crew, duration, {}, {crew}, {{first, 0}, {until, 0}}};
    };
    SmallPlan plan;
    plan.length = length;
    plan.counts = {1, 1};
    plan.tasks = {{{{{0, 1}}, {{1, 1}}}, {way(0, 0, latest), way(1, latest + 1, last)}, false},
                  {{{{0, 1}}}, {way(0, 0, last)}, false}};
    plan.ends.emplace_back().bends = {{0, 0}, {length - 1, length - 1}};
    plan.windows = {{0, latest}, {duration, latest + duration}, {0, last}, {duration, length - 1}, {0, length - 1}};
    plan.lags.assign(plan.times(), std::vector<int>(plan.times(), SmallPlan::noOrder));
    for (int task = 0; task < plan.size(); ++task) {
        plan.orders.push_back({SmallPlan::startOf(task), plan.timeOf(0), duration});
        plan.lags[SmallPlan::startOf(task)][plan.timeOf(0)] = duration;
    }
    Core core;
    SoloSchedules schedules(plan);
    long work = 10'000'000;
    EXPECT_TRUE(schedules.run(core, length, work));
    EXPECT_EQ(schedules.cost, 2 * duration);
}

} // namespace
