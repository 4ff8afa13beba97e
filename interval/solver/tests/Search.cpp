/*
 * Runs the search on random models small enough to list all their assignments, and compares the
 * answers. SmallModel draws domains, clauses and sums, enumerates the solutions, may then stretch
 * all numbers by a unit, and builds the same model in a Core. The first test asks for solutions
 * until none is left, with and without learning, and then holds the facts in the core against the
 * list; the second lowers the limit while the search pauses. The last two drive a Core by hand,
 * through changes made between two descents.
 */
#include "interval/solver/search/Search.h"
#include <gtest/gtest.h>
#include <random>
#include <set>

using namespace interval;

// Small random models against all assignments: the optimum, the number of solutions, and every learnt fact.
namespace {

// The sum is at most the limit wherever the condition holds. With noLiteral as condition it has to
// hold everywhere.
struct SumFact {
    std::vector<Summand> sum;
    Value limit;
    Literal condition;
};

struct SmallModel {
    std::vector<std::pair<Value, Value>> domains;
    std::vector<Literals> clauses;
    std::vector<SumFact> sums;
    std::vector<std::vector<Value>> solutions; // by variable, [0] is the number 0

    explicit SmallModel(std::mt19937& random) {
        const auto pick = [&](Value a, Value b) { return std::uniform_int_distribution<Value>(a, b)(random); };
        const int count = static_cast<int>(pick(2, 5));
        // A wide domain of few possible values tests that nothing creeps; the widest leaves 32 bits on both sides.
        constexpr Value units[] = {1, 1, 1, 1, 86400, Value{1} << 30};
        const Value unit = units[pick(0, 5)];
        domains.push_back({0, 0});
        for (int i = 0; i < count; ++i) {
            const Value low = pick(-3, 3);
            domains.push_back({low, low + pick(0, 4)});
        }
        const auto literal = [&] {
            const Variable x = static_cast<Variable>(pick(1, count));
            const Value v = pick(domains[x].first, domains[x].second);
            return pick(0, 1) ? atLeast(x, v) : atMost(x, v);
        };
        for (Value i = pick(0, 3); i > 0; --i) {
            Literals clause;
            for (Value k = pick(1, 3); k > 0; --k) clause.push_back(literal());
            clauses.push_back(clause);
        }
        for (Value i = pick(1, 5); i > 0; --i) {
            SumFact fact{{}, pick(-4, 6), pick(0, 1) ? literal() : noLiteral};
            const bool difference = pick(0, 1);
            // A difference gets the factors -1 and 1, in this order. The same variable may be
            // drawn twice and a factor may be 0, so a sum can cancel to 0; with a limit of -4 it
            // then forbids whatever meets its condition.
            for (Value k = difference ? 2 : pick(1, 4); k > 0; --k)
                fact.sum.push_back(
                    {difference ? (k == 1 ? 1 : -1) : pick(-3, 3), static_cast<Variable>(pick(1, count))});
            sums.push_back(fact);
        }
        // Enumerating has to come before scaling, as it walks the domains in steps of 1. A domain
        // of 0 to 4 has 5 values now, but would have more than 4 billion after scaling by the
        // widest unit.
        enumerate();
        scale(unit);
    }

    bool holdsFor(const std::vector<Value>& values) const {
        const auto holds = [&](Literal l) {
            return (l.side & 1 ? -values[l.side >> 1] : values[l.side >> 1]) >= l.bound;
        };
        for (const Literals& clause : clauses)
            if (std::none_of(clause.begin(), clause.end(), holds)) return false;
        for (const SumFact& fact : sums) {
            Value total = 0;
            for (const Summand& s : fact.sum) total += s.factor * values[s.variable];
            if (total > fact.limit && (!fact.condition.exists() || holds(fact.condition))) return false;
        }
        return true;
    }

    void enumerate() {
        std::vector<Value> values;
        for (auto [low, high] : domains) values.push_back(low);
        // Counts like an odometer: the first variable that can still go up ends the inner loop,
        // and those before it fall back to their lows. With domains {0, 0} and {0, 1} it visits
        // (0, 0) and (0, 1); then both wrap, i reaches 2 and the outer loop ends.
        for (std::size_t i = 0; i < domains.size();) {
            if (holdsFor(values)) solutions.push_back(values);
            for (i = 0; i < domains.size(); ++i) {
                if (++values[i] <= domains[i].second) break;
                values[i] = domains[i].first;
            }
        }
    }

    // All numbers times the unit, and every variable held to its multiples: the same solutions, far apart.
    void scale(Value by) {
        if (by == 1) return;
        const auto literal = [by](Literal& l) {
            if (l.exists()) l.bound *= by;
        };
        for (Literals& clause : clauses)
            for (Literal& l : clause) literal(l);
        for (SumFact& fact : sums) {
            // Factors stay as they are, since limit and values grow alike: 2x - y <= 3 becomes 2x
            // - y <= 259200 with the unit 86400.
            fact.limit *= by;
            literal(fact.condition);
        }
        for (auto& [low, high] : domains) low *= by, high *= by;
        for (auto& solution : solutions)
            for (Value& value : solution) value *= by;
        unit = by;
    }

    void build(Core& core) const {
        for (std::size_t x = 1; x < domains.size(); ++x) {
            // Clauses and sums name variables by their index in domains, so they must be created
            // in this order. For a wide unit, one clause per gap bars the values between two
            // multiples: x <= 0 or x >= 86400, and so on up to the high end.
            const Variable v = core.newVariable(domains[x].first, domains[x].second);
            for (Value at = domains[x].first; unit > 1 && at < domains[x].second; at += unit)
                core.addClause({atMost(v, at), atLeast(v, at + unit)});
        }
        for (const Literals& clause : clauses) core.addClause(clause);
        for (const SumFact& fact : sums) core.addSum(fact.sum, fact.limit, fact.condition);
    }

    Value unit = 1;
};

// Solutions worse than the best one are checked too, so a fact that holds only below the current
// limit on the objective must not stand in the core without a condition.
void expectFactsHold(const Core& core, const SmallModel& model) {
    for (std::vector<Value> solution : model.solutions) {
        solution.resize(core.variableCount(), 0); // the search's own boolean: not listing
        const auto holds = [&](Literal l) {
            return (l.side & 1 ? -solution[l.side >> 1] : solution[l.side >> 1]) >= l.bound;
        };
        for (Clauses::Place place : core.clauses().all()) {
            const Clause& clause = core.clauses()[place];
            ASSERT_TRUE(std::any_of(clause.begin(), clause.end(), holds)) << "a learnt fact excludes a solution";
        }
        for (Side side = 0; side < 2 * static_cast<Side>(model.domains.size()); ++side)
            ASSERT_TRUE(holds({side, core.rootBound(side)})) << "the root excludes a solution";
    }
}

TEST(Search, AgreesWithAllAssignments) {
    std::mt19937 random(7);
    for (int round = 0; round < 12000; ++round) {
        SCOPED_TRACE(round);
        const SmallModel model(random);
        const Variable last = static_cast<Variable>(model.domains.size()) - 1;
        const Variable objective = round % 3 ? last : -1;
        std::vector<Variable> asked;
        // In every fifth round only the variables with odd numbers are asked for. Solutions that
        // differ just in the others, such as (1, 0) and (1, 1), then merge in the set, and the
        // search has to report them once.
        for (Variable x = 1; x <= last; ++x)
            if (round % 5 || x % 2) asked.push_back(x);

        std::set<std::vector<Value>> expected;
        Value best = valueLimit;
        if (objective >= 0)
            for (const auto& solution : model.solutions) best = std::min(best, solution[objective]);
        for (const auto& solution : model.solutions) {
            if (objective >= 0 && solution[objective] != best) continue;
            std::vector<Value> seen;
            for (Variable x : asked) seen.push_back(solution[x]);
            expected.insert(seen);
        }

        for (bool learning : {true, false}) {
            Core core;
            model.build(core);
            SearchOptions options;
            options.learning = learning;
            Search search(core, objective, asked, {}, options);
            std::set<std::vector<Value>> found;
            while (search.next() == Search::Answer::solution) {
                // The core may have more variables than the model, so the values are cut to those
                // that holdsFor knows.
                ASSERT_TRUE(model.holdsFor({search.low().begin(), search.low().begin() + last + 1}));
                std::vector<Value> seen;
                for (Variable x : asked) seen.push_back(search.low()[x]);
                ASSERT_TRUE(found.insert(seen).second) << "a solution came twice";
                ASSERT_LE(found.size(), expected.size());
            }
            ASSERT_EQ(found, expected) << "learning " << learning;
            expectFactsHold(core, model);
            // A failed ASSERT in expectFactsHold leaves only that function. Without this line the
            // rounds would go on.
            if (testing::Test::HasFatalFailure()) return;
        }
    }
}

// Whoever is content with any solution below a limit may lower it while the search pauses.
TEST(Search, KeepsToALimitThatWasLoweredOnTheWay) {
    std::mt19937 random(8);
    for (int round = 0; round < 4000; ++round) {
        SCOPED_TRACE(round);
        const SmallModel model(random);
        const Variable objective = static_cast<Variable>(model.domains.size()) - 1;
        const auto [low, high] = model.domains[objective];
        // The limit lies between low and high + 1. At low nothing can be below it, so the search
        // must answer none; at high + 1 any solution will do.
        const Value limit = low + static_cast<Value>(random() % static_cast<unsigned>(high - low + 2));
        const bool isPossible = std::any_of(model.solutions.begin(), model.solutions.end(),
                                            [&](const auto& solution) { return solution[objective] < limit; });
        Core core;
        model.build(core);
        SearchOptions options;
        options.provesOptimum = false;
        options.learning = round % 4 > 0;
        Search search(core, objective, {}, {}, options);
        Search::Answer answer = search.next(1);
        const bool hasPaused = answer == Search::Answer::paused;
        // A search that has its answer after the first step leaves no pause in which to lower the
        // limit.
        if (!hasPaused) continue;
        search.lookBelow(limit);
        while (answer == Search::Answer::paused) answer = search.next(1);
        ASSERT_EQ(answer, isPossible ? Search::Answer::solution : Search::Answer::none);
        if (isPossible) {
            ASSERT_LT(search.low()[objective], limit);
        }
    }
}

// A rule that is added between two descents may refute everything. What contradicted itself on the way before is no
// reason for that: a search that looks for one on the trail would never end.
TEST(Search, EndsWhenARuleRefutesTheRootMeanwhile) {
    Core core;
    const Variable x = core.newVariable(0, 10);
    ASSERT_FALSE(core.assume(Literals{atLeast(x, 8), atMost(x, 5)}));
    core.backTo(0);
    // The domain ends at 10, so this clause fails at the root, with no decision to blame. The
    // conflict therefore has to be empty, and must not keep 8 and 5 from the failed assumption.
    core.addClause({atLeast(x, 11)});
    EXPECT_FALSE(core.propagate());
    EXPECT_TRUE(core.conflict().empty());
}

// A bound that is new when somebody tries a decision counts for whoever looks at the model afterwards, too.
TEST(Core, BringsUpLaterWhatATrialSawFirst) {
    Core core;
    const Variable x = core.newVariable(0, 10), y = core.newVariable(0, 10), z = core.newVariable(0, 10);
    core.addSum({{1, x}, {1, y}, {1, z}}, 10);
    ASSERT_TRUE(core.propagate());
    core.settleRoot();
    core.addClause({atLeast(x, 8)});
    // The new clause hasn't been propagated yet, so x >= 8 first shows up below this decision.
    // There y is at most 10 - 8 - 1 = 1. Once the decision is undone, z may be 0 again but x >= 8
    // must still count, which leaves y at most 2.
    core.decide(atLeast(z, 1));
    ASSERT_TRUE(core.propagate());
    EXPECT_EQ(core.high(y), 1);
    core.backTo(0);
    ASSERT_TRUE(core.propagate());
    EXPECT_EQ(core.high(y), 2);
}

} // namespace
