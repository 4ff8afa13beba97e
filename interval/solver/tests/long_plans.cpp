#include "interval/solver/search/Search.h"
#include "interval/solver/statements/statements.h"
#include "interval/solver/statements/tasks.h"
#include <gtest/gtest.h>
#include <random>

using namespace interval;

// Small plans whose durations are to the second, so that no steps of time suit them all. Everybody wants to be early:
// then some best schedule places one task after the other, each as soon as its person is free and what it waits for is
// over. All these are tried.
namespace {

class LatenessInSeconds {
public:
    explicit LatenessInSeconds(unsigned seed) : random(seed) {
        constexpr Value hour = 3600;
        const auto pick = [&](Value low, Value high) {
            return std::uniform_int_distribution<Value>(low, high)(random);
        };
        for (Value i = pick(7, 8); i > 0; --i) {
            Task task{pick(hour, 8 * hour), pick(0, 12 * hour), pick(1, 5), 1, people};
            if (pick(0, 3) == 0) task.firstPerson = task.lastPerson = pick(1, people);
            if (!tasks.empty() && pick(0, 2) == 0) task.waitsFor = static_cast<int>(pick(0, size() - 1));
            tasks.push_back(task);
        }
        finishes.resize(tasks.size());
        place(0, 0);
    }

    Value least = valueLimit;

    Value solve() const {
        constexpr Value end = 1'000'000;
        Core core;
        std::vector<Variable> starts;
        std::vector<PoolUse> uses;
        const Variable objective = core.newVariable(0, valueLimit);
        std::vector<Summand> sum{{-1, objective}};
        for (const Task& task : tasks) {
            const Term start = term(starts.emplace_back(core.newVariable(0, end))), finish = start + task.duration;
            const Variable person = core.newVariable(task.firstPerson, task.lastPerson);
            uses.push_back(
                {{start, finish, core.constant(task.duration), noLiteral, core.constant(1)}, term(person), 0});
            if (task.waitsFor >= 0) core.addPrecedence(uses[task.waitsFor].task.finish, 0, start);
            const Variable late = core.newVariable(0, end);
            core.addPrecedence(finish, -task.due, term(late));
            sum.push_back({task.weight, late});
        }
        postPools(core, {{0, 1}}, uses);
        core.addSum(sum, 0);
        Search search(core, objective, starts);
        return search.next() == Search::Answer::solution ? search.low()[objective] : -1;
    }

private:
    static constexpr Value people = 2;
    struct Task {
        Value duration, due, weight, firstPerson, lastPerson;
        int waitsFor = -1;
    };
    std::mt19937 random;
    std::vector<Task> tasks;
    std::vector<Value> finishes; // 0: not placed
    Value freeFrom[people + 1] = {};

    int size() const { return static_cast<int>(tasks.size()); }
    void place(int placed, Value cost) {
        if (cost >= least) return;
        if (placed == size()) least = cost;
        for (int i = 0; i < size(); ++i) {
            const Task& task = tasks[i];
            if (finishes[i] > 0 || (task.waitsFor >= 0 && finishes[task.waitsFor] == 0)) continue;
            for (Value person = task.firstPerson; person <= task.lastPerson; ++person) {
                const Value before = freeFrom[person];
                const Value start = std::max(before, task.waitsFor >= 0 ? finishes[task.waitsFor] : 0);
                freeFrom[person] = finishes[i] = start + task.duration;
                place(placed + 1, cost + task.weight * std::max<Value>(finishes[i] - task.due, 0));
                freeFrom[person] = before;
                finishes[i] = 0;
            }
        }
    }
};

TEST(LongPlans, HaveTheLeastLateness) {
    for (unsigned seed = 1; seed <= 100; ++seed) {
        const LatenessInSeconds plan(seed);
        EXPECT_EQ(plan.solve(), plan.least) << "seed " << seed;
    }
}

} // namespace
