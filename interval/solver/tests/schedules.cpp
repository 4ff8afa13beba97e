/*
 * Compares the least value that Search finds for a variable, mostly the end of a schedule, with an
 * enumeration, a known answer or a second way to state the same problem. A test draws a plan from
 * a seed, makes its variables, precedences and resource statements in a Core, and then builds a
 * Search on it. The first solution from next() has to be optimal already and is read through
 * search.low(). The enumerations are kept simple and apart from the solver's code, as they decide
 * what is right.
 */
#include "interval/solver/search/Search.h"
#include "interval/solver/statements/statements.h"
#include <functional>
#include <gtest/gtest.h>
#include <numeric>
#include <random>

using namespace interval;

// Shortest schedules of small random plans, machines and crews mixed, against all orders of their tasks: placed one
// after the other as early as possible, some order gives the optimum. In hours, days and odd seconds; with empty tasks,
// earliest times, and links that leave a pause.
namespace {

// A random plan that can judge itself. Links run from a lower to a higher index, so they form no
// cycle, and no task asks for more than a capacity has. Some schedule therefore always exists.
struct SmallPlan {
    struct Task {
        Value duration, release;
        std::vector<Value> amounts; // by resource
    };
    struct Link {
        int from, to;
        Value lag; // from start to start
    };
    std::vector<Task> tasks;
    std::vector<Link> links;
    std::vector<Value> capacities; // 0: a machine

    explicit SmallPlan(unsigned seed) {
        std::mt19937 random(seed);
        const auto pick = [&](Value low, Value high) {
            return std::uniform_int_distribution<Value>(low, high)(random);
        };
        // Every third seed counts in days, and half of those add odd seconds below. A length of 0
        // stays 0, so that empty tasks remain empty.
        const Value unit = seed % 3 == 0 ? 86400 : 1;
        const auto length = [&](Value low, Value high) {
            const Value n = pick(low, high) * unit;
            return n > 0 && seed % 6 == 0 ? n + pick(0, 3600) : n;
        };
        for (Value r = pick(1, 3); r > 0; --r) capacities.push_back(pick(0, 1) ? 0 : pick(2, 4));
        for (Value i = pick(3, 6); i > 0; --i) {
            Task task{length(0, 6), pick(0, 3) ? 0 : length(0, 5), {}};
            // On a machine the amount just says whether the task uses it.
            for (Value capacity : capacities) task.amounts.push_back(capacity == 0 ? pick(0, 1) : pick(0, capacity));
            tasks.push_back(task);
        }
        // A lag contains the duration of the first task, so the second can't start before the
        // first has finished. About one link in four may add a pause of up to two units or so.
        for (int i = 0; i < size(); ++i)
            for (int j = i + 1; j < size(); ++j)
                if (pick(0, 3) == 0) links.push_back({i, j, tasks[i].duration + (pick(0, 3) ? 0 : length(0, 2))});
    }

    int size() const { return static_cast<int>(tasks.size()); }

    // Tells whether task i, at start[i], goes together with the placed ones on all resources. It
    // must not be among the placed itself, or it would clash with its own time. Starts of tasks
    // that aren't placed are not looked at.
    bool fits(int i, const std::vector<Value>& start, const std::vector<int>& placed) const {
        const auto end = [&](int j) { return start[j] + tasks[j].duration; };
        for (std::size_t r = 0; r < capacities.size(); ++r) {
            if (tasks[i].amounts[r] == 0) continue;
            for (int j : placed) {
                if (tasks[j].amounts[r] == 0) continue;
                // An empty task counts on a machine when it lies strictly inside another: at 3
                // within 2 to 5 it clashes, at 2 or at 5 it doesn't.
                if (capacities[r] == 0 && start[i] < end(j) && start[j] < end(i)) return false;
                if (capacities[r] == 0) continue;
                // A load rises at starts alone, so it is enough to look at the start of i and at
                // the starts of others while i runs. An empty task i has no such moment and takes
                // nothing from a capacity.
                const Value moment = std::max(start[i], start[j]);
                if (moment >= end(i)) continue;
                Value load = tasks[i].amounts[r];
                for (int k : placed)
                    if (start[k] <= moment && moment < end(k)) load += tasks[k].amounts[r];
                if (load > capacities[r]) return false;
            }
        }
        return true;
    }

    // Goes through up to 6! = 720 orders. In each, a task starts as early as the tasks placed
    // before it allow, and the shortest complete schedule counts.
    Value shortest() const {
        std::vector<int> order(size());
        std::iota(order.begin(), order.end(), 0);
        Value best = valueLimit;
        do {
            std::vector<Value> start(size());
            std::vector<int> placed;
            Value length = 0;
            for (int i : order) {
                Value earliest = tasks[i].release;
                bool ready = true;
                for (const Link& link : links) {
                    if (link.to != i) continue;
                    // An order that has a task before one it must wait for is given up. The order
                    // by index is never given up, so best does get a value.
                    ready = ready && std::count(placed.begin(), placed.end(), link.from);
                    earliest = std::max(earliest, start[link.from] + link.lag);
                }
                if (!ready) break;
                // A task begins at its earliest time or when some placed task ends; in between
                // nothing becomes free. At the latest of these times all placed ones are over, so
                // the loop always finds a fit.
                std::vector<Value> times{earliest};
                for (int j : placed) times.push_back(start[j] + tasks[j].duration);
                std::sort(times.begin(), times.end());
                for (Value time : times) {
                    start[i] = time;
                    if (time >= earliest && fits(i, start, placed)) break;
                }
                placed.push_back(i);
                length = std::max(length, start[i] + tasks[i].duration);
            }
            if (static_cast<int>(placed.size()) == size()) best = std::min(best, length);
        } while (std::next_permutation(order.begin(), order.end()));
        return best;
    }
};

TEST(Schedules, AreShortest) {
    for (int seed = 1; seed <= 500; ++seed) {
        SCOPED_TRACE(seed);
        const SmallPlan plan(seed);
        const Value expected = plan.shortest();
        for (bool learning : {true, false}) { // without it there is no local search either
            Core core;
            // Six tasks of at most 522,000 seconds, with their pauses and releases, stay well
            // below these 9,000,000, so the horizon cuts off no optimum.
            const Value horizon = 100 * 90000;
            std::vector<Task> tasks;
            std::vector<Variable> starts;
            const Variable end = core.newVariable(0, horizon);
            for (const SmallPlan::Task& task : plan.tasks) {
                starts.push_back(core.newVariable(task.release, horizon));
                Task t{term(starts.back()), term(starts.back()) + task.duration, core.constant(task.duration)};
                if (seed % 4 == 0) t.finish = term(core.newVariable(0, horizon)); // tied by the statement
                tasks.push_back(t);
                // Start and duration are used rather than t.finish: a task without any resource
                // has no statement that would tie a separate finish to its start.
                core.addPrecedence(t.start, task.duration, term(end));
            }
            for (const SmallPlan::Link& link : plan.links)
                core.addPrecedence(tasks[link.from].start, link.lag, tasks[link.to].start);
            for (std::size_t r = 0; r < plan.capacities.size(); ++r) {
                std::vector<Task> users;
                for (int i = 0; i < plan.size(); ++i)
                    if (const Value amount = plan.tasks[i].amounts[r]; amount > 0) {
                        users.push_back(tasks[i]);
                        users.back().amount = core.constant(amount);
                    }
                if (plan.capacities[r] == 0)
                    postNoOverlap(core, users);
                else
                    postCapacity(core, users, core.constant(plan.capacities[r]));
            }
            SearchOptions options;
            options.learning = learning;
            Search search(core, end, starts, {}, options);
            ASSERT_EQ(search.next(), Search::Answer::solution);
            ASSERT_EQ(search.low()[end], expected) << "learning " << learning;
            std::vector<Value> start;
            std::vector<int> others;
            // Each task is tried against those of lower index, so after the last one the whole
            // schedule has been checked, independently of its length.
            for (int i = 0; i < plan.size(); ++i) {
                start.push_back(search.low()[starts[i]]);
                ASSERT_TRUE(plan.fits(i, start, others)) << "task " << i;
                others.push_back(i);
            }
        }
    }
}

// Tasks of whole hours whose times have to add up to an odd number: the shortest plan in which they do, against all
// starts there are.
TEST(Schedules, KeepSumsOfTimes) {
    for (unsigned seed = 1; seed <= 300; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        const auto pick = [&](int low, int high) { return std::uniform_int_distribution(low, high)(random); };
        const int people = pick(1, 2), count = people + pick(1, 2), hour = pick(2, 4), begin = pick(0, 2);
        std::vector<int> durations, factors, teams;
        int work = 0, total = 0;
        for (int i = 0; i < count; ++i) {
            durations.push_back(hour * pick(1, 2));
            factors.push_back(pick(-1, 2));
            teams.push_back(pick(0, 3) ? 1 : people);
            work += durations[i] * teams[i];
            // The total is made from times that each lie in reach but needn't go together. Some
            // plans therefore have no solution, which the search has to find out as well.
            total += factors[i] * (begin + pick(0, work / people));
        }
        const int horizon = begin + work / people + 2 * hour;

        // One beyond the horizon means that there is no schedule.
        int shortest = horizon + 1;
        std::vector<int> starts(count);
        // Places task i at each start in turn and goes on to the next one, with the end and the
        // weighted sum so far. A branch that can't beat the shortest plan is cut.
        const std::function<void(int, int, int)> place = [&](int i, int end, int sum) {
            if (end >= shortest) return;
            if (i == count) {
                if (sum == total) shortest = end;
                return;
            }
            for (int& start = starts[i] = begin; start + durations[i] <= horizon; ++start) {
                const auto areTooMany = [&](int moment) {
                    int busy = 0;
                    for (int j = 0; j <= i; ++j)
                        if (starts[j] <= moment && moment < starts[j] + durations[j]) busy += teams[j];
                    return busy > people;
                };
                // The load can only rise at a start, so the starts of the tasks placed so far are
                // all the moments that need a look.
                if (std::none_of(starts.begin(), starts.begin() + i + 1, areTooMany))
                    place(i + 1, std::max(end, start + durations[i]), sum + factors[i] * start);
            }
        };
        place(0, 0, 0);

        Core core;
        const Variable end = core.newVariable(0, horizon);
        std::vector<int> pool(people);
        std::iota(pool.begin(), pool.end(), 0);
        std::vector<PoolUse> uses;
        std::vector<Summand> sum, negative;
        int limit = total;
        for (int i = 0; i < count; ++i) {
            const Term start = term(core.newVariable(begin, horizon)), duration = core.constant(durations[i]);
            // Odd seeds express the finish by the variable of the start, even ones by a variable
            // of its own that the pool statement has to tie.
            const Term finish = seed % 2 ? start + durations[i] : term(core.newVariable(0, horizon));
            // A task for two people becomes two uses with the same times. As they overlap, they
            // have to choose different people.
            for (int j = 0; j < teams[i]; ++j)
                uses.push_back({{start, finish, duration}, term(core.newVariable(1, people)), 0});
            core.addPrecedence(start, durations[i], term(end));
            if (factors[i] == 0) continue;
            // With a separate finish the sum runs over finishes, so the limit grows by factor
            // times duration: 8 more for factor 2 and duration 4. Otherwise the variable is that
            // of the start and nothing is added.
            limit += factors[i] * (seed % 2 ? 0 : durations[i]); // the finishes add up
            sum.push_back({factors[i], variableOf(finish.side)});
            negative.push_back({-factors[i], variableOf(finish.side)});
        }
        // The two sums, at most limit and at least limit, make an equation. Posting may already
        // refute the plan, and then no search is run.
        const bool isPossible =
            postPools(core, {pool}, uses) && core.addSum(sum, limit) && core.addSum(negative, -limit);
        Search search(core, end, {});
        const bool isFound = isPossible && search.next() == Search::Answer::solution;
        ASSERT_EQ(isFound, shortest <= horizon);
        if (isFound) {
            ASSERT_EQ(search.low()[end], shortest);
        }
    }
}

TEST(Schedules, WaitForNobodyBeyondThePool) {
    constexpr Value duration = 5, horizon = 100;
    for (const Value lowestChoice : {1, 2}) {
        Core core;
        const Variable first = core.newVariable(0, horizon), second = core.newVariable(0, horizon);
        const Variable sum = core.newVariable(0, 2 * horizon);
        std::vector<Task> tasks;
        std::vector<PoolUse> uses;
        for (const Variable start : {first, second}) {
            tasks.push_back({term(start), term(start) + duration, core.constant(duration)});
            // The pool has a single resource, so choice 1 is that resource and choice 2 is nobody.
            // One task at least can go without, and both can start at 0.
            uses.push_back({tasks.back(), term(core.newVariable(lowestChoice, 2)), 0});
        }
        postPools(core, {{0}}, uses);
        postCapacity(core, tasks, core.constant(2));
        // This says just that the sum is no less than both starts together. That is enough, as the
        // search makes it as small as it can.
        core.addSum({{1, first}, {1, second}, {-1, sum}}, 0);
        Search search(core, sum, {});
        ASSERT_EQ(search.next(), Search::Answer::solution);
        EXPECT_EQ(search.low()[sum], 0);
    }
}

// Shops of 12 x 12 take hundreds of conflicts, so that the search tries orders ahead. As machines and as capacities of
// 1 they are refuted in different ways, and must agree.
TEST(Schedules, OfHardShopsAgree) {
    constexpr int size = 12;
    for (unsigned seed = 1; seed <= 4; ++seed) {
        SCOPED_TRACE(seed);
        Value lengths[2] = {};
        for (bool machines : {false, true}) {
            // Seeding anew for each way of stating it gives both the same shop.
            std::mt19937 random(seed);
            Core core;
            const Variable end = core.newVariable(0, 10'000);
            std::vector<Variable> starts;
            std::vector<std::vector<Task>> users(size);
            std::vector<int> route(size);
            std::iota(route.begin(), route.end(), 0);
            for (int job = 0; job < size; ++job) {
                // The shuffle is written out and draws from the generator directly, which fixes
                // the route of each job for a given seed.
                for (int i = size - 1; i > 0; --i) std::swap(route[i], route[random() % (i + 1)]);
                Term ready = core.constant(0);
                for (int machine : route) {
                    const Value duration = 1 + random() % 99;
                    starts.push_back(core.newVariable(0, 10'000));
                    const Term start = term(starts.back());
                    core.addPrecedence(ready, 0, start);
                    ready = start + duration;
                    // The amount of 1 matters to the capacity, which then lets one task run at a
                    // time just as the machine does.
                    users[machine].push_back({start, ready, core.constant(duration), noLiteral, core.constant(1)});
                }
                core.addPrecedence(ready, 0, term(end));
            }
            for (const auto& tasks : users)
                machines ? postNoOverlap(core, tasks) : postCapacity(core, tasks, core.constant(1));
            Search search(core, end, starts, {atMost(end, 9'999)}); // a limit: without the local search
            ASSERT_EQ(search.next(), Search::Answer::solution);
            lengths[machines] = search.low()[end];
        }
        // No optimum is known here, so agreement is all that can be asked.
        EXPECT_EQ(lengths[0], lengths[1]);
    }
}

} // namespace
