/*
 * Draws small scheduling tasks, states one native constraint over them and compares what the depth
 * search finds with the plans that a plain predicate accepts. Each test hands compare two lambdas:
 * one builds the statement from the task handles, the other judges a finished Plan. compare makes
 * and destroys a model per call, while the environment and the random generator live as long as
 * the fixture. The model, the choices and the pools flag are fixture state that the lambdas or
 * tests share with compare.
 */
#include "interval/solver/solver.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <set>

// The native statements through the public calls, against counting all plans of three small tasks.

namespace {

constexpr int horizon = 6;

struct Job {
    int duration, amount;
    bool optional;
};

struct Plan {
    int start[3];
    bool used[3];
    int choice[3];
    // The end is exclusive, so a job of duration 0 runs at no time and takes no capacity.
    bool runs(int i, const std::vector<Job>& jobs, int t) const {
        return used[i] && start[i] <= t && t < start[i] + jobs[i].duration;
    }
};

class Native : public testing::Test {
protected:
    ~Native() override { boxarith::env_destroy(environment); }

    unsigned number(int value) { return uir_create_literal_int(model, value, value); }
    unsigned declare(unsigned kind) { return uir_scope_create_var(model, uir_get_main_system(model), "", kind); }

    // Counts the plans of the model that `build` states, and those that `holds` accepts.
    void compare(const std::vector<Job>& jobs, const std::function<unsigned(const uir_task*)>& build,
                 const std::function<bool(const Plan&)>& holds) {
        model = uir_create();
        std::vector<unsigned> variables;
        uir_task tasks[3];
        for (int i = 0; i < 3; ++i) {
            const unsigned start = declare(kind_integer), finish = declare(kind_integer);
            const unsigned used = declare(kind_boolean);
            choices[i] = declare(kind_integer);
            // Finish times are neither passed as search variables nor compared, so two answers
            // that differ in a finish time alone would fail as duplicates below.
            variables.insert(variables.end(), {start, used, choices[i]});
            // A 0 in place of the used variable marks a task that is not optional. The variable
            // still exists and is pinned to 1 below, so each plan keeps the same three values per
            // task.
            tasks[i] = {start, number(jobs[i].duration), finish, jobs[i].optional ? used : 0, number(jobs[i].amount)};
            finishes[i] = finish;
        }
        const unsigned statement = build(tasks);
        ASSERT_TRUE(uir_add_arg(model, uir_get_main_system(model), statement)) << uir_get_error(model);
        ASSERT_EQ(uir_unfold(model, environment), 0);
        for (int i = 0; i < 3; ++i) {
            const auto set = [&](unsigned variable, int low, int high) {
                uir_addr_set_int(uir_get_value(model, variable), low, high);
            };
            set(tasks[i].start, 0, horizon - jobs[i].duration);
            set(variables[3 * i + 1], !jobs[i].optional, 1);
            set(choices[i], 0, pools ? 2 : 0);
        }

        const unsigned method = meth_create_depth_bisect();
        meth_set_uir(method, model);
        meth_set_env(method, environment);
        for (const unsigned& variable : variables) meth_set_param(method, param_variable, &variable);
        meth_init(method);
        std::set<std::vector<int>> found, expected;
        for (int answer; (answer = meth_run(method)) == bisect_solution || answer == bisect_choice;) {
            if (answer == bisect_choice) continue;
            std::vector<int> values;
            for (const unsigned variable : variables)
                values.push_back(uir_addr_get_int(uir_get_value(model, variable)).low);
            ASSERT_TRUE(found.insert(values).second);
        }

        Plan plan;
        // Each level fixes one task's start, used and choice, and level 3 tests the whole plan.
        // Unused tasks still range over all their starts, so each of these counts as a plan of its
        // own, and the search must list them too.
        const std::function<void(int)> visit = [&](int i) {
            if (i == 3) {
                if (!holds(plan)) return;
                std::vector<int> values;
                for (int k = 0; k < 3; ++k) values.insert(values.end(), {plan.start[k], plan.used[k], plan.choice[k]});
                expected.insert(values);
                return;
            }
            for (plan.start[i] = 0; plan.start[i] <= horizon - jobs[i].duration; ++plan.start[i])
                for (int used = !jobs[i].optional; used < 2; ++used)
                    for (plan.choice[i] = 0; plan.choice[i] <= (pools ? 2 : 0); ++plan.choice[i]) {
                        plan.used[i] = used;
                        visit(i + 1);
                    }
        };
        visit(0);
        EXPECT_EQ(found, expected);
        meth_destroy(method);
        uir_destroy(model);
    }

    std::vector<Job> draw() {
        std::vector<Job> jobs;
        for (int i = 0; i < 3; ++i) jobs.push_back({int(random() % 4), int(random() % 3) + 1, random() % 3 == 0});
        return jobs;
    }

    std::mt19937 random{5};
    boxarith::env* environment = boxarith::env_create(1e-4);
    unsigned model = 0, choices[3], finishes[3];
    bool pools = false;
};

} // namespace

TEST_F(Native, Capacity) {
    for (int round = 0; round < 40; ++round) {
        const std::vector<Job> jobs = draw();
        const int capacity = 1 + static_cast<int>(random() % 5);
        compare(
            jobs, [&](const uir_task* tasks) { return uir_create_capacity(model, tasks, 3, number(capacity)); },
            [&](const Plan& plan) {
                for (int t = 0; t < horizon; ++t) {
                    int taken = 0;
                    for (int i = 0; i < 3; ++i) taken += plan.runs(i, jobs, t) * jobs[i].amount;
                    if (taken > capacity) return false;
                }
                return true;
            });
    }
}

TEST_F(Native, NoOverlap) {
    for (int round = 0; round < 40; ++round) {
        const std::vector<Job> jobs = draw();
        compare(
            jobs, [&](const uir_task* tasks) { return uir_create_no_overlap(model, tasks, 3); },
            [&](const Plan& plan) {
                for (int i = 0; i < 3; ++i)
                    for (int j = 0; j < i; ++j) {
                        const int a = plan.start[i], b = plan.start[j];
                        // Jobs that merely touch do not overlap. A job of duration 0 overlaps only
                        // strictly inside another: at 2 within 1..4 it does, as 2 < 4 and 1 < 2,
                        // but at 1 it does not, as 1 < 1 fails.
                        const bool overlap = a < b + jobs[j].duration && b < a + jobs[i].duration;
                        if (plan.used[i] && plan.used[j] && overlap) return false;
                    }
                return true;
            });
    }
}

// Two tasks take from a stock when they start, a supply comes in between.
TEST_F(Native, Stock) {
    for (int round = 0; round < 40; ++round) {
        const std::vector<Job> jobs = draw();
        const int initial = static_cast<int>(random() % 3), supplied = static_cast<int>(random() % 5);
        compare(
            jobs,
            [&](const uir_task* tasks) {
                const uir_supply supply{number(2), number(supplied)};
                const unsigned takings[] = {taken_at_start, taken_at_start, taken_at_start};
                return uir_create_stock(model, number(initial), &supply, 1, tasks, takings, 3);
            },
            [&](const Plan& plan) {
                // Unlike for capacity, the horizon itself counts, because a job of duration 0 may
                // start there and take its amount.
                for (int t = 0; t <= horizon; ++t) {
                    // With 1 at first and 3 supplied, a task that takes 1 can start at 0, but one
                    // that takes 2 must wait for time 2.
                    int left = initial + (t >= 2 ? supplied : 0);
                    for (int i = 0; i < 3; ++i) left -= plan.used[i] && plan.start[i] <= t ? jobs[i].amount : 0;
                    if (left < 0) return false;
                }
                return true;
            });
    }
}

TEST_F(Native, PoolUses) {
    pools = true;
    for (int round = 0; round < 10; ++round) {
        std::vector<Job> jobs = draw();
        for (Job& job : jobs) job = {job.duration + 1, 1, false};
        const unsigned people[] = {70, 50}, others[] = {50}; // the second of the one pool is the only one of the other
        compare(
            jobs,
            [&](const uir_task* tasks) {
                const uir_pool all[] = {{people, 2}, {others, 1}};
                const uir_pool_use uses[] = {{tasks[0], choices[0], 0, false}, {tasks[1], choices[1], 1, false}};
                return uir_create_pool_uses(model, all, 2, uses, 2);
            },
            [&](const Plan& plan) {
                const bool apart = plan.start[0] + jobs[0].duration <= plan.start[1] ||
                                   plan.start[1] + jobs[1].duration <= plan.start[0];
                // Choices count from 1: 2 in the first pool and 1 in the second both mean 50, and
                // just this pair must stay apart. Values that pick nobody, such as 0, or 2 in the
                // pool of one, bind nothing and stay solutions. The third task's choice is free as
                // well, since no use mentions it.
                return plan.choice[0] != 2 || plan.choice[1] != 1 || apart;
            });
    }
}

TEST_F(Native, Precedence) {
    for (int lag = -3; lag <= 3; ++lag) {
        const std::vector<Job> jobs{{1, 1, false}, {2, 1, true}, {0, 1, false}};
        compare(
            jobs,
            [&](const uir_task* tasks) {
                // The statement depends on task 1 being used: with lag 3, starts 0 and 2 break it
                // only then. A negative lag lets the second task begin up to that much earlier
                // than the first.
                return uir_create_precedence(model, tasks[0].start, lag, tasks[1].start, tasks[1].used);
            },
            [&](const Plan& plan) { return !plan.used[1] || plan.start[0] + lag <= plan.start[1]; });
    }
}
