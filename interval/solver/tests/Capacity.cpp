/*
 * Compares what Search finds under postCapacity with an enumeration of all assignments, for 1000
 * random crews of two or three tasks. Each round draws domains, collects the assignments whose
 * load fits at all times, then solves the same model in a fresh Core, once with learning and once
 * without. Solutions are compared by position and in unscaled numbers, so `asked` must be filled
 * in the same order as `domains`. After each search the core's clauses are checked against the
 * expected solutions, too.
 */
#include "interval/solver/search/Search.h"
#include "interval/solver/statements/statements.h"
#include <gtest/gtest.h>
#include <random>
#include <set>

using namespace interval;

// Small random crews against all assignments: durations, amounts, the capacity and who takes part may all be open.
namespace {

struct SmallTask {
    std::pair<Value, Value> start, duration, amount;
    bool optional;
};

TEST(Capacity, AgreesWithAllAssignments) {
    std::mt19937 random(11);
    const auto pick = [&](Value a, Value b) { return std::uniform_int_distribution<Value>(a, b)(random); };
    for (int round = 0; round < 1000; ++round) {
        SCOPED_TRACE(round);
        const bool wide = pick(0, 2) == 0; // everything in days of 86,400 seconds, but starts at any second of two days
        const Value unit = wide ? 86400 : 1;
        std::vector<SmallTask> tasks;
        for (Value i = pick(2, 3); i > 0; --i) {
            const Value start = pick(0, 3), duration = pick(0, 3), amount = pick(0, 2);
            tasks.push_back({{start, start + pick(0, 3)},
                             {duration, duration + (pick(0, 2) ? 0 : pick(0, 2))},
                             {amount, amount + (pick(0, 2) ? 0 : 1)},
                             pick(0, 3) == 0});
        }
        const std::pair<Value, Value> capacity{pick(1, 2), pick(2, 3)};

        // All assignments, one number after the other: start, duration, amount, used of each task; the capacity.
        std::vector<std::pair<Value, Value>> domains;
        for (const SmallTask& task : tasks) {
            domains.insert(domains.end(), {task.start, task.duration, task.amount});
            domains.push_back({task.optional ? 0 : 1, 1});
        }
        domains.push_back(capacity);
        std::set<std::vector<Value>> expected;
        std::vector<Value> at;
        for (auto [low, high] : domains) at.push_back(low);
        // `i` is both digit and loop condition: the inner loop leaves it at the digit it raised,
        // or at domains.size() once all have wrapped round, which ends the count.
        for (std::size_t i = 0; i < domains.size();) {
            bool fits = true;
            // Starts go up to 3 + 3 = 6 and durations to 3 + 2 = 5, so nothing runs from time 11
            // on and twelve moments see all loads.
            for (Value time = 0; time < 12; ++time) {
                Value load = 0;
                for (std::size_t k = 0; k < tasks.size(); ++k)
                    if (at[4 * k + 3] && at[4 * k] <= time && time < at[4 * k] + at[4 * k + 1]) load += at[4 * k + 2];
                fits = fits && load <= at.back();
            }
            if (fits) expected.insert(at);
            for (i = 0; i < domains.size(); ++i) {
                if (++at[i] <= domains[i].second) break;
                at[i] = domains[i].first;
            }
        }

        for (bool learning : {true, false}) {
            Core core;
            std::vector<Variable> asked;
            std::vector<Task> posted;
            std::vector<std::pair<Variable, std::size_t>> finishes; // those with a variable of their own, and the task
            const auto variable = [&](std::pair<Value, Value> domain, Value by) {
                const Variable x = core.newVariable(domain.first * by, domain.second * by);
                // Leaves only multiples of `by`: for 0 to 2 days, x <= 0 or x >= 86400, and x <=
                // 86400 or x >= 172800. Otherwise the search would find values that the
                // enumeration doesn't have.
                for (Value v = domain.first; by > 1 && v < domain.second; ++v)
                    core.addClause({atMost(x, v * by), atLeast(x, (v + 1) * by)});
                asked.push_back(x);
                return x;
            };
            for (const SmallTask& task : tasks) {
                const Variable start = variable(task.start, unit), duration = variable(task.duration, unit),
                               amount = variable(task.amount, 1), used = variable({task.optional ? 0 : 1, 1}, 1);
                Task t{term(start), {}, term(duration), task.optional ? holds(used) : noLiteral, term(amount)};
                if (task.duration.first == task.duration.second) {
                    // A fixed duration takes the form with one variable only, yet the duration's
                    // own variable stays in `asked`, so each task keeps its four places.
                    t.duration = core.constant(task.duration.first * unit);
                    t.finish = t.start + task.duration.first * unit;
                } else {
                    finishes.push_back({core.newVariable(0, 20 * unit), posted.size()});
                    t.finish = term(finishes.back().first);
                }
                if (task.amount.first == task.amount.second) t.amount = core.constant(task.amount.first);
                posted.push_back(t);
            }
            postCapacity(core, posted, term(variable(capacity, 1)));

            SearchOptions options;
            options.learning = learning;
            Search search(core, -1, asked, {}, options);
            std::set<std::vector<Value>> found;
            // One solution too many is enough to make the comparison fail, so a search that finds
            // wrong ones stops early.
            while (found.size() <= expected.size() && search.next() == Search::Answer::solution) {
                std::vector<Value> seen;
                // Places 0 and 1 of each four are start and duration, counted in units. The
                // capacity comes last, at 4 * tasks, where i % 4 is 0 too, so the second condition
                // keeps it from being divided.
                for (std::size_t i = 0; i < asked.size(); ++i)
                    seen.push_back(search.low()[asked[i]] / (i % 4 < 2 && i + 1 < asked.size() ? unit : 1));
                ASSERT_TRUE(found.insert(seen).second) << "a solution came twice";
            }
            for (const std::vector<Value>& solution : expected) {
                std::vector<Value> values(core.variableCount());
                const auto scaled = [&](std::size_t i) {
                    return solution[i] * (i % 4 < 2 && i + 1 < asked.size() ? unit : 1);
                };
                for (std::size_t i = 0; i < asked.size(); ++i) values[asked[i]] = scaled(i);
                // Finishes aren't asked for, so their values are worked out here; clauses may
                // speak of them.
                for (auto [finish, task] : finishes) values[finish] = scaled(4 * task) + scaled(4 * task + 1);
                const auto holds = [&](Literal l) {
                    // An odd side negates: x <= 3 is written as -x >= -3.
                    return (l.side & 1 ? -values[l.side >> 1] : values[l.side >> 1]) >= l.bound;
                };
                for (Clause* clause : core.clauses().all())
                    ASSERT_TRUE(std::any_of(clause->begin(), clause->end(), holds))
                        << "a learnt fact excludes a solution";
            }
            ASSERT_EQ(found, expected) << "learning " << learning;
        }
    }
}

} // namespace
