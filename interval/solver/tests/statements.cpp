/*
 * Checks that the statements for capacities, machines, pools and stocks let through exactly the
 * right assignments. For small plans every assignment is enumerated, a search without an objective
 * has to find the same set, and bounds, clauses and inequalities in the core are then tried on
 * known solutions. For large plans a schedule is built first and propagation alone has to judge it
 * or narrow it correctly. The enumeration counts in units of time, while the core gets the same
 * times multiplied by the unit.
 */
#include "interval/solver/statements/statements.h"
#include "interval/solver/core/Inequality.h"
#include "interval/solver/search/Search.h"
#include "interval/solver/statements/Capacity.h"
#include "interval/solver/statements/NoOverlap.h"
#include <functional>
#include <gtest/gtest.h>
#include <numeric>
#include <random>
#include <set>

using namespace interval;

// Small random plans against all assignments: crews, machines, pools, stocks, with whatever may be open. A third counts
// time in days of 86,400 seconds, so nothing may creep. All that is learnt has to hold for every solution.
namespace {

// Bounds are inclusive and counted in units; the core gets them multiplied by unit.
struct Domain {
    Value low, high;
    Value unit = 1;
};
using Assignment = std::vector<Value>;

// A random problem together with its own judge. A test adds domains and tasks, sets holds and
// state, and then calls check() once. The index that add() returns is the place of that number in
// domains, in every Assignment and in terms, so the three must stay in step.
class Plan {
public:
    const Value unit; // of times
    explicit Plan(unsigned seed) : unit(seed % 3 ? 1 : 86400), random(seed) {}

    Value pick(Value low, Value high) { return std::uniform_int_distribution<Value>(low, high)(random); }
    bool oneIn(int n) { return pick(1, n) == 1; }

    int add(Value low, Value high) { return add({low, high}); }
    int addTime(Value low, Value high) { return add({low, high, unit}); }

    // Four numbers each: start, duration, amount, whether it takes part.
    int addTask(Value longest, Value mostAmount) {
        // The four numbers are added one right after the other, and the index of the first is
        // returned. build() and SmallTask read them at first + 0 to first + 3, so their order here
        // must not change.
        const Value start = pick(0, 3), duration = pick(0, longest), amount = pick(0, mostAmount);
        const int first = addTime(start, start + pick(0, 3));
        addTime(duration, duration + (oneIn(3) ? pick(0, 2) : 0));
        add(amount, amount + (mostAmount > 0 && oneIn(3)));
        // One task in four may be left out: its last number is 0 or 1, otherwise fixed to 1.
        add(oneIn(4) ? 0 : 1, 1);
        tasks.push_back(first);
        return first;
    }

    // What holds for an assignment, in units.
    std::function<bool(const Assignment&)> holds;
    // States the same for the core.
    std::function<void(Core&, const std::vector<Term>&, const std::vector<Task>&)> state;

    // Finds all solutions by enumeration, then by search with and without learning, and tries the
    // facts of the core on a sample before it compares the two sets.
    void check() {
        std::set<Assignment> expected;
        Assignment at;
        for (const Domain& domain : domains) at.push_back(domain.low);
        // Counts like an odometer whose first digit turns fastest: two domains of 0 to 1 give 00,
        // 10, 01, 11. A digit that overflows goes back to its low and carries on to the next. When
        // all have overflowed, i reaches the end and the outer loop stops.
        for (std::size_t i = 0; i < domains.size();) {
            if (holds(at)) expected.insert(at);
            for (i = 0; i < domains.size(); ++i) {
                if (++at[i] <= domains[i].high) break;
                at[i] = domains[i].low;
            }
        }
        for (bool learning : {true, false}) {
            build();
            SearchOptions options;
            options.learning = learning;
            std::vector<Variable> asked;
            for (Term t : terms) asked.push_back(variableOf(t.side));
            // The -1 stands where other tests pass a variable to minimise, so the search lists
            // solutions instead of improving one. It is asked about the plan's own numbers, not
            // about variables made for finishes.
            Search search(*core, -1, asked, {}, options);
            std::set<Assignment> found;
            // One solution more than expected is enough to show a mistake, so a statement that is
            // too lax can't keep the search going.
            while (found.size() <= expected.size() && search.next() == Search::Answer::solution) {
                Assignment seen;
                // The division leaves no remainder, as build() admits multiples of the unit alone.
                for (std::size_t i = 0; i < terms.size(); ++i) seen.push_back(search.low()[asked[i]] / domains[i].unit);
                ASSERT_TRUE(found.insert(seen).second) << "a solution came twice";
            }
            constexpr std::size_t most = 50; // solutions to try the facts on
            // With 120 solutions the step is 120 / 50 + 1 = 3, so 40 of them are tried. The step
            // is never 0, and at most 50 are tried.
            const std::size_t step = expected.size() / most + 1;
            std::size_t i = 0;
            for (const Assignment& solution : expected)
                if (i++ % step == 0) expectFactsHold(solution);
            ASSERT_EQ(found, expected) << "learning " << learning;
        }
    }

private:
    std::mt19937 random;
    std::vector<Domain> domains;
    std::vector<int> tasks;
    std::unique_ptr<Core> core;
    std::vector<Term> terms;
    std::vector<Task> posted;

    int add(Domain domain) {
        domains.push_back(domain);
        return static_cast<int>(domains.size()) - 1;
    }

    // Makes a fresh core from the domains, so that nothing learnt in the round before is left. The
    // plan's own statements come last, when all terms and tasks exist.
    void build() {
        core = std::make_unique<Core>();
        terms.clear();
        posted.clear();
        for (const auto& [low, high, by] : domains) {
            const Variable x = core->newVariable(low * by, high * by);
            // For times in days, each clause closes one gap: x is at most v days or at least v +
            // 1. What is left are whole days, as in the enumeration. With a unit of 1 there is no
            // gap and no clause.
            for (Value v = low; by > 1 && v < high; ++v) core->addClause({atMost(x, v * by), atLeast(x, (v + 1) * by)});
            terms.push_back(term(x));
        }
        for (int first : tasks) {
            const Domain &duration = domains[first + 1], &amount = domains[first + 2];
            Task task{terms[first], {}, terms[first + 1]};
            // A task that may be left out gets the literal that its fourth number is 1. For the
            // others used keeps its default.
            if (domains[first + 3].low == 0) task.used = atLeast(terms[first + 3], 1);
            // A fixed amount is posted as a constant and an open one as a variable, so that
            // statements meet both.
            task.amount = amount.low == amount.high ? core->constant(amount.low) : terms[first + 2];
            if (duration.low == duration.high) {
                // With a fixed duration the finish is the start plus an offset, on the same
                // variable. expectFactsHold() tells the two cases apart by that.
                task.duration = core->constant(duration.low * unit);
                task.finish = task.start + duration.low * unit;
            } else {
                // Starts reach 6 and durations 5 at most, so 20 units leave room. This variable
                // isn't among the terms; the statement has to tie it to start and duration.
                task.finish = term(core->newVariable(0, 20 * unit));
            }
            posted.push_back(task);
        }
        state(*core, terms, posted);
    }

    // Tries all that the core holds on one solution. It first assumes the solution, which must not
    // be refuted, and checks the inequalities in that state. Then it goes back to the root, works
    // out a value for each variable and checks root bounds and clauses against these.
    void expectFactsHold(const Assignment& solution) {
        Literals all;
        for (std::size_t i = 0; i < terms.size(); ++i)
            for (Literal l :
                 {atLeast(terms[i], solution[i] * domains[i].unit), atMost(terms[i], solution[i] * domains[i].unit)})
                all.push_back(l);
        ASSERT_TRUE(core->assume(all) && core->propagate()) << "a solution is refuted";
        std::vector<Inequality> rows;
        for (const auto& statement : core->statements()) statement->addPresentRows(*core, rows);
        for (const Inequality& row : rows) {
            // Factors are multiplied with times that may count seconds, so the sum is taken in 128
            // bits and can't wrap.
            __int128 sum = 0;
            for (const auto& [factor, x] : row.parts) sum += __int128{factor} * core->low(x);
            ASSERT_LE(sum, row.limit) << "an inequality excludes a solution";
        }
        // Must be read before backTo(0), which undoes the assumption and with it the values.
        Assignment values; // what the statements added for themselves follows
        for (Variable x = 0; x < core->variableCount(); ++x) values.push_back(core->low(x));
        core->backTo(0);
        const auto valueOf = [&](Term t) { return t.offset + values[variableOf(t.side)]; };
        for (std::size_t i = 0; i < terms.size(); ++i)
            values[variableOf(terms[i].side)] = solution[i] * domains[i].unit;
        // A finish with a variable of its own may still be open after propagation, for instance
        // when its task is left out. Its low bound would then be no proper value, so it is
        // computed from start and duration.
        for (const Task& task : posted)
            if (task.finish.side != task.start.side)
                values[variableOf(task.finish.side)] = valueOf(task.start) + valueOf(task.duration);
        for (const auto& statement : core->statements()) {
            // The same goes for the variables that say which of two tasks comes first: propagation
            // needn't have fixed them, so they are set to what the times of the solution say.
            if (const auto* crew = dynamic_cast<const Capacity*>(statement.get())) {
                const std::vector<Task>& members = crew->members();
                for (std::size_t i = 0; i < members.size(); ++i)
                    for (std::size_t j = 0; j < members.size(); ++j)
                        if (const Literal order = crew->orderOf(int(i), int(j)); order.exists()) {
                            const bool isBefore = valueOf(members[i].finish) <= valueOf(members[j].start);
                            // An odd side is the negation of its variable. The literal then means
                            // that i comes before j when the variable is 0, so the value is turned
                            // round.
                            values[variableOf(order.side)] = (order.side & 1) ? !isBefore : isBefore;
                        }
            }
            const auto* machine = dynamic_cast<const NoOverlap*>(statement.get());
            if (!machine || !machine->members().hasOrders()) continue;
            const auto& members = machine->members();
            // A machine has one variable for each pair with i below j. A value of 0 says that i
            // isn't over when j starts.
            for (int i = 0; i < members.size; ++i)
                for (int j = i + 1; j < members.size; ++j)
                    values[variableOf(members.order(i, j).side)] =
                        valueOf(members.tasks[i].finish) <= valueOf(members.tasks[j].start);
        }
        // Within this function the name hides the member of the same name. A literal is a lower
        // bound on a side, and an odd side stands for the negated variable: x at most 5 is -x at
        // least -5.
        const auto holds = [&](Literal l) {
            const Value x = values[variableOf(l.side)];
            return (l.side & 1 ? -x : x) >= l.bound;
        };
        for (Side side = 0; side <= 2 * static_cast<Side>(terms.size()); ++side)
            ASSERT_TRUE(holds({side, core->rootBound(side)})) << "the root excludes a solution";
        // These are the posted clauses as well as the learnt ones. A solution has to make at least
        // one literal of each true.
        for (Clauses::Place place : core->clauses().all()) {
            const Clause& clause = core->clauses()[place];
            ASSERT_TRUE(std::any_of(clause.begin(), clause.end(), holds)) << "a learnt fact excludes a solution";
        }
    }
};

// Reads the four numbers of addTask() back from an assignment, in units, with the finish worked
// out.
struct SmallTask {
    Value start, finish, amount;
    bool used;
    SmallTask(const Assignment& at, int first)
        : start(at[first]), finish(at[first] + at[first + 1]), amount(at[first + 2]), used(at[first + 3]) {}
    // An empty task on the border of another is apart from it, but not one strictly inside: 2 to 2
    // clashes with 0 to 4.
    bool apartFrom(const SmallTask& other) const {
        return !used || !other.used || finish <= other.start || other.finish <= start;
    }
};

// Makes and checks one plan for each seed, and names the seed in a failure.
void checkMany(int count, const std::function<void(Plan&)>& make) {
    for (int seed = 1; seed <= count; ++seed) {
        SCOPED_TRACE(seed);
        Plan plan(seed);
        make(plan);
        plan.check();
        // A fatal failure leaves just check(), so it has to be asked for here. Otherwise all later
        // seeds would run as well.
        if (testing::Test::HasFatalFailure()) return;
    }
}

TEST(Statements, Capacity) {
    checkMany(400, [](Plan& plan) {
        std::vector<int> tasks;
        for (Value i = plan.pick(2, 3); i > 0; --i) tasks.push_back(plan.addTask(3, 2));
        const Value least = plan.pick(1, 2);
        const int capacity = plan.add(least, plan.pick(least, 3));
        // Starts lie between 0 and 6, so a phase of 10 is no limit at all; half of the plans get a
        // real one of 0 to 3. The unit is copied because the lambdas below can't capture a copy of
        // the plan.
        const Value unit = plan.unit, phase = plan.oneIn(2) ? plan.pick(0, 3) : 10; // in which all of them begin
        plan.holds = [=](const Assignment& at) {
            // Both orders of each pair are looked at, so no two starts are farther apart than the
            // phase.
            for (int first : tasks)
                for (int second : tasks)
                    if (at[first] + phase < at[second]) return false;
            // No task ends later than 6 + 5 = 11, and in units all times are whole, so these
            // twelve moments see every load.
            for (Value time = 0; time < 12; ++time) {
                Value load = 0;
                for (int first : tasks)
                    if (const SmallTask t(at, first); t.used && t.start <= time && time < t.finish) load += t.amount;
                if (load > at[capacity]) return false;
            }
            return true;
        };
        plan.state = [=](Core& core, const std::vector<Term>& terms, const std::vector<Task>& posted) {
            // The phase again, now for the core: second.start less the phase is at most
            // first.start, for all pairs both ways.
            for (const Task& first : posted)
                for (const Task& second : posted) core.addPrecedence(second.start, -phase * unit, first.start);
            postCapacity(core, posted, terms[capacity]);
        };
    });
}

TEST(Statements, NoOverlap) {
    checkMany(400, [](Plan& plan) {
        std::vector<int> tasks;
        // Amounts are fixed to 0, since a machine doesn't look at them.
        for (Value i = plan.pick(2, 4); i > 0; --i) tasks.push_back(plan.addTask(2, 0));
        plan.holds = [=](const Assignment& at) {
            for (int i : tasks)
                for (int j : tasks)
                    if (i < j && !SmallTask(at, i).apartFrom(SmallTask(at, j))) return false;
            return true;
        };
        plan.state = [](Core& core, const std::vector<Term>&, const std::vector<Task>& posted) {
            postNoOverlap(core, posted);
        };
    });
}

// The last task always starts so long after the first one, and before the origin of time.
TEST(Statements, NoOverlapOfTasksThatMoveTogether) {
    constexpr Value first = -30, last = -18, duration = 2, distance = 3, limit = -110;
    std::set<Assignment> expected, found;
    for (Value a = first; a <= last; ++a)
        for (Value b = first; b <= last; ++b)
            for (Value c = first; c <= last; ++c) {
                // The fourth start is no number of its own but follows from a, so a solution is
                // three numbers.
                const Value starts[] = {a, b, c, a + distance};
                bool holds = 2 * a + 3 * b - c <= limit;
                for (int i = 0; i < 4; ++i)
                    for (int j = 0; j < i; ++j) holds = holds && std::abs(starts[i] - starts[j]) >= duration;
                if (holds) expected.insert({a, b, c});
            }
    Core core;
    std::vector<Variable> times;
    std::vector<Task> tasks;
    const auto add = [&](Term start) { tasks.push_back({start, start + duration, core.constant(duration)}); };
    for (int i = 0; i < 3; ++i) add(term(times.emplace_back(core.newVariable(first, last))));
    // This task uses the variable of the first one. Between the end of the first at a + 2 and this
    // start at a + 3 one unit is free, too little for any other task.
    add(tasks[0].start + distance);
    postNoOverlap(core, tasks);
    // The inequality keeps the solutions few and makes the starts depend on each other beyond the
    // machine.
    core.addSum({{2, times[0]}, {3, times[1]}, {-1, times[2]}}, limit);
    Search search(core, -1, times);
    // No limit is put on the loop: it relies on the search to come to its end.
    while (search.next() == Search::Answer::solution)
        found.insert({search.low()[times[0]], search.low()[times[1]], search.low()[times[2]]});
    EXPECT_EQ(found, expected);
}

// Fifty tasks that may move a little around a schedule that is known, and a few anywhere that may be left out: the
// bounds keep the schedule. Once all is fixed, an overlap is refuted and what doesn't fit is left out.
TEST(Statements, LargeMachine) {
    constexpr int sure = 50, uncertain = 5;
    std::mt19937 random(1);
    const auto pick = [&](Value low, Value high) { return std::uniform_int_distribution<Value>(low, high)(random); };
    for (int round = 0; round < 300; ++round) {
        Core core;
        std::vector<Task> tasks;
        std::vector<Value> times, durations;
        Value time = 10;
        // All tasks of a round may move equally far; with 0 the schedule is fixed from the
        // beginning.
        const Value slack = pick(0, 8);
        for (int i = 0; i < sure + uncertain; ++i) {
            durations.push_back(pick(0, 5));
            // The uncertain tasks are drawn when time has reached the end of the known schedule,
            // so they fall somewhere within it. Their starts are fixed; whether they take part is
            // open.
            times.push_back(i < sure ? time : pick(10, time));
            const bool fixed = i >= sure;
            const Term start = term(core.newVariable(times[i] - (fixed ? 0 : slack), times[i] + (fixed ? 0 : slack)));
            tasks.push_back({start, start + durations[i], core.constant(durations[i])});
            if (i < sure)
                time += durations[i] + pick(0, 2);
            else
                tasks[i].used = holds(core.newBoolean());
        }
        postNoOverlap(core, tasks);
        // The known schedule satisfies the machine, so propagation must neither fail nor cut any
        // of its times off.
        ASSERT_TRUE(core.propagate()) << round;
        for (int i = 0; i < sure; ++i) {
            ASSERT_LE(core.low(tasks[i].start), times[i]);
            ASSERT_GE(core.high(tasks[i].start), times[i]);
        }

        // Reads times by reference, so after the move below it judges the new time.
        const auto apart = [&](int i, int j) {
            return times[i] + durations[i] <= times[j] || times[j] + durations[j] <= times[i];
        };
        const int moved = static_cast<int>(pick(0, sure - 1));
        // Moves one task by at most one unit and keeps it within the bounds that propagation left.
        // The assumption then can't fail for a mere bound, and an overlap has to be recognised as
        // such.
        times[moved] =
            std::clamp(times[moved] + pick(-1, 1), core.low(tasks[moved].start), core.high(tasks[moved].start));
        bool possible = true;
        Literals schedule;
        for (int i = 0; i < sure; ++i) {
            // The others haven't moved and were apart before, so just the pairs with the moved
            // task need a look.
            possible = possible && (i == moved || apart(i, moved));
            schedule.insert(schedule.end(), {atLeast(tasks[i].start, times[i]), atMost(tasks[i].start, times[i])});
        }
        // With every sure start fixed, propagation has to decide without any search.
        ASSERT_EQ(core.assume(schedule) && core.propagate(), possible) << round;
        for (int k = sure; possible && k < sure + uncertain; ++k) {
            bool fits = true;
            for (int i = 0; i < sure; ++i) fits = fits && apart(i, k);
            // Left out exactly when it overlaps a sure task. Overlaps among the uncertain ones say
            // nothing yet about which of them goes.
            ASSERT_EQ(core.isFalse(tasks[k].used), !fits) << round;
        }
    }
}

// Two pools that have a resource in common, and tasks that may share theirs.
TEST(Statements, Pools) {
    // Resource 0 is choice 1 in the first pool and choice 2 in the second, so different choices
    // can still mean the same resource.
    const std::vector<std::vector<int>> pools{{0, 1}, {2, 0}};
    checkMany(200, [&pools](Plan& plan) {
        struct Use {
            int task, choice, pool;
            bool shares;
        };
        std::vector<Use> uses;
        for (Value i = plan.pick(2, 3); i > 0; --i) {
            const int task = plan.addTask(3, 0);
            const Value low = plan.pick(0, 2);
            const int choice = plan.add(low, plan.pick(low, 3)); // 3 is none, as 0
            uses.push_back({task, choice, plan.oneIn(3) ? 1 : 0, plan.oneIn(4)});
        }
        const auto resourceOf = [&pools](const Use& use, const Assignment& at) {
            const Value choice = at[use.choice];
            // Choices count from 1, so the place in the pool is choice - 1. Choices 0 and 3 lie
            // outside and give -1, which clashes with nothing.
            return choice == 1 || choice == 2 ? pools[use.pool][choice - 1] : -1;
        };
        plan.holds = [=](const Assignment& at) {
            for (const Use& a : uses)
                for (const Use& b : uses) {
                    const int resource = resourceOf(a, at);
                    // Two tasks on one resource may overlap if both share. One that shares and one
                    // that doesn't must be apart.
                    if (&a == &b || resource < 0 || resource != resourceOf(b, at) || (a.shares && b.shares)) continue;
                    if (!SmallTask(at, a.task).apartFrom(SmallTask(at, b.task))) return false;
                }
            return true;
        };
        plan.state = [=, &pools](Core& core, const std::vector<Term>& terms, const std::vector<Task>& posted) {
            std::vector<PoolUse> all;
            // Each use has added one task, so posted[i] belongs to uses[i].
            for (std::size_t i = 0; i < uses.size(); ++i)
                all.push_back({posted[i], terms[uses[i].choice], uses[i].pool, uses[i].shares});
            postPools(core, pools, all);
        };
    });
}

// Sixty tasks for five people: given who does what, and when, the statement tells whether it fits.
TEST(Statements, ManyTasksOfAPool) {
    constexpr int count = 60, people = 5;
    std::mt19937 random(1);
    const auto pick = [&](Value low, Value high) { return std::uniform_int_distribution<Value>(low, high)(random); };
    int possible = 0;
    for (int round = 0; round < 300; ++round) {
        Core core;
        std::vector<PoolUse> uses;
        // When each person is free again.
        Value free[people] = {};
        Literals schedule;
        bool fits = true;
        for (int i = 0; i < count; ++i) {
            const Value duration = pick(0, 5), person = pick(1, people);
            // One task in 120 or fewer slips, so that over 60 tasks a good part of the rounds
            // stays without a clash. A slip needs a duration and a person who isn't free from 0
            // on, or there could be no overlap or a start of -1.
            const bool slips = pick(1, 2 * count) == 1 && duration > 0 && free[person - 1] > 0;
            const Value at = free[person - 1] + (slips ? -1 : pick(0, 2));
            const Term start = term(core.newVariable(0, 1000)), choice = term(core.newVariable(1, people));
            uses.push_back({{start, start + duration, core.constant(duration)}, choice, 0});
            // Four literals for each task, in this order. The check below finds the start of task
            // k at 4 * k and its person at 4 * k + 2.
            for (Literal l : {atLeast(start, at), atMost(start, at), atLeast(choice, person), atMost(choice, person)})
                schedule.push_back(l);
            // A slip needn't clash. If an empty task at 5 was the last one, a task from 4 to 5 may
            // still fit, while one from 4 to 7 has the empty one inside it.
            if (slips) { // into the last one that wasn't empty
                for (int k = 0; k < i; ++k) {
                    const Value otherStart = schedule[4 * k].bound, otherPerson = schedule[4 * k + 2].bound;
                    const Value otherEnd = otherStart + uses[k].task.finish.offset;
                    if (otherPerson == person && otherStart < at + duration && at < otherEnd) fits = false;
                }
            }
            free[person - 1] = std::max(free[person - 1], at + duration);
        }
        possible += fits;
        postPools(core, {{0, 1, 2, 3, 4}}, uses);
        ASSERT_TRUE(core.propagate());
        // Everything is fixed by the assumption, so propagation alone must give the verdict.
        ASSERT_EQ(core.assume(schedule) && core.propagate(), fits) << round;
    }
    // Makes sure that the draws gave enough of both kinds; with nearly all of one kind the
    // comparison would say little.
    EXPECT_GT(possible, 50);
    EXPECT_LT(possible, 250);
}

// It may begin at any time: to try them all would take for ever.
TEST(Statements, PoolsTellThatAPhaseIsTooShort) {
    constexpr Value jobs = 9, work = jobs * (jobs + 1) / 2, people = 2, end = 1000, patience = 20'000'000;
    // Half of the work of 45, rounded up, is 23. The other one then does 7 + 5 + 4 + 3 + 2 + 1 =
    // 22 hours, so 23 can be reached.
    constexpr Value shortest = (work + people - 1) / people; // 9 + 8 + 6 hours for one of them
    for (const Value length : {shortest - 1, shortest}) {
        Core core;
        const Variable first = core.newVariable(0, end), last = core.newVariable(0, end);
        std::vector<Variable> starts;
        std::vector<PoolUse> uses;
        for (Value duration = 1; duration <= jobs; ++duration) {
            const Term start = term(starts.emplace_back(core.newVariable(0, end))), finish = start + duration;
            uses.push_back({{start, finish, core.constant(duration)}, term(core.newVariable(1, people)), 0});
            core.addPrecedence(term(first), 0, start);
            core.addPrecedence(finish, 0, term(last));
        }
        // Reads as last - length at most first, so all work lies within a window of that length,
        // wherever it begins.
        core.addPrecedence(term(last), -length, term(first));
        postPools(core, {{0, 1}}, uses);
        Search search(core, -1, starts);
        // With 22 hours the search has to prove within its patience that there is no solution.
        // Running out of it would give neither of the two answers.
        EXPECT_EQ(search.next(patience), length < shortest ? Search::Answer::none : Search::Answer::solution);
    }
}

TEST(Statements, Stock) {
    checkMany(400, [](Plan& plan) {
        std::vector<int> tasks;
        std::vector<Taking> takings;
        for (Value i = plan.pick(1, 3); i > 0; --i) {
            tasks.push_back(plan.addTask(3, 3));
            takings.push_back(static_cast<Taking>(plan.pick(0, 2)));
        }
        // What is taken for days is a lot.
        const Value unit = plan.unit, lot = plan.oneIn(2) ? unit : 1;
        const auto addQuantity = [&](Value least) {
            const Value most = least + plan.oneIn(3);
            return lot == 1 ? plan.add(least, most) : plan.addTime(least, most);
        };
        const int initial = addQuantity(plan.pick(0, 2));
        std::vector<std::pair<int, int>> supplies;
        for (Value i = plan.pick(0, 2); i > 0; --i) {
            const Value time = plan.pick(1, 6);
            const int arrival = plan.addTime(time, time + plan.oneIn(3));
            supplies.push_back({arrival, addQuantity(plan.pick(1, 3))});
        }
        plan.holds = [=](const Assignment& at) {
            // The stock only falls between supplies, so it is lowest just before one and at the
            // very end. Time 100 lies behind all tasks and supplies.
            std::vector<Value> times{100}; // before each supply and at the end
            for (auto [time, quantity] : supplies) times.push_back(at[time]);
            for (Value now : times) {
                Value left = at[initial] * lot;
                for (auto [time, quantity] : supplies)
                    if (at[time] < now) left += at[quantity] * lot;
                for (std::size_t i = 0; i < tasks.size(); ++i) {
                    const SmallTask t(at, tasks[i]);
                    if (!t.used) continue;
                    const Value moment = takings[i] == Taking::atFinish ? t.finish : t.start;
                    // What happens at now itself is left out, supplies as well as takings. A task
                    // may therefore take from a supply that arrives at the same moment.
                    if (moment >= now) continue;
                    const bool evenly = takings[i] == Taking::evenly;
                    // Just the part before now counts. Amount 2 from 1 to 4, seen at 3, has taken
                    // 2 * 2 times the unit.
                    left -= evenly ? t.amount * (std::min(now, t.finish) - t.start) * unit : t.amount;
                }
                if (left < 0) return false;
            }
            return true;
        };
        plan.state = [=](Core& core, const std::vector<Term>& terms, const std::vector<Task>& posted) {
            std::vector<Supply> all;
            for (auto [time, quantity] : supplies) all.push_back({terms[time], {terms[quantity]}});
            std::vector<StockUse> uses;
            for (std::size_t i = 0; i < posted.size(); ++i) uses.push_back({posted[i], {posted[i].amount}, takings[i]});
            postStock(core, {terms[initial]}, all, uses);
        };
    });
}

// One more takes its part as soon as all others still find theirs: at once, just behind some supply, or never.
TEST(Statements, StockForManyLetsOneMoreTakeWhatIsLeft) {
    constexpr int supplies = 40, tasks = 40, end = 300;
    for (unsigned seed = 0; seed < 200; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        const auto pick = [&](Value low, Value high) {
            return std::uniform_int_distribution<Value>(low, high)(random);
        };
        std::vector<Value> change(end + 1); // of what is there at each time, supplies first
        Core core;
        std::vector<Supply> all;
        for (int i = 0; i < supplies; ++i) {
            const Value time = pick(1, end - 1), quantity = pick(0, 9);
            all.push_back({core.constant(time), {core.constant(quantity)}});
            change[time] += quantity;
        }
        std::vector<StockUse> uses;
        for (int i = 0; i < tasks; ++i) {
            const Value start = pick(0, end - 10), duration = pick(1, 8), amount = pick(0, 3);
            const auto taking = static_cast<Taking>(pick(0, 2));
            const Task task{core.constant(start), core.constant(start + duration), core.constant(duration)};
            uses.push_back({task, {core.constant(amount)}, taking});
            // Taking evenly uses the amount once for each unit of time it lasts, the others use it
            // once in all. The latest start is 290 and the longest duration 8, so no index goes
            // beyond 300.
            for (Value time = start; time < start + duration; ++time)
                if (taking == Taking::evenly) change[time] -= amount;
            if (taking != Taking::evenly) change[taking == Taking::atStart ? start : start + duration] -= amount;
        }
        // From each time on, the least that will ever be there, beyond what is there at first.
        std::vector<Value> left(end + 1);
        // The running sum gives the level at each time. The pass from the end then replaces it by
        // the lowest level from that time on: 3, 1, 2 becomes 1, 1, 2. It never falls from left to
        // right, so the first time with enough is also the earliest start.
        std::partial_sum(change.begin(), change.end(), left.begin());
        for (int time = end; time-- > 0;) left[time] = std::min(left[time], left[time + 1]);
        // Just so much at first that the tasks above never run short. If the lowest level is -4,
        // it is 4. A refutation can then come from the new task alone.
        const Value initial = std::max<Value>(0, -left[0]), needed = pick(0, 30);
        const auto enough = std::find_if(left.begin(), left.end(), [&](Value l) { return initial + l >= needed; });

        const Variable start = core.newVariable(0, end);
        uses.push_back({{term(start), term(start) + 1, core.constant(1)}, {core.constant(needed)}, Taking::atStart});
        postStock(core, {core.constant(initial)}, all, uses);
        ASSERT_EQ(enough != left.end(), core.propagate());
        if (enough != left.end()) {
            // More than a valid bound is asked: propagation has to reach the earliest start
            // exactly.
            EXPECT_EQ(enough - left.begin(), core.low(term(start)));
        }
    }
}

TEST(Statements, StockMissesWhoDoesntComeToGive) {
    Core core;
    const Literal comes = holds(core.newBoolean());
    const auto at = [&](Value time) { return Task{core.constant(time), core.constant(time + 1), core.constant(1)}; };
    Task giving = at(0);
    giving.used = comes;
    postStock(core, {core.constant(0)}, {},
              {{at(1), {core.constant(1)}, Taking::atStart}, {giving, {core.constant(-1)}, Taking::atStart}});
    ASSERT_TRUE(core.propagate());
    // Without the giver the stock would fall to -1, so assuming that it stays away has to be
    // refuted.
    EXPECT_FALSE(core.assume({{~comes}}) && core.propagate());
}

} // namespace
