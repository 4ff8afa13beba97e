/*
 * Draws thousands of small random models and checks three methods against an enumeration: depth
 * bisection must list each solution exactly once, propagation may not exclude one, and branch and
 * bound must list exactly the optima. Small holds a model as data, prints it as text and
 * enumerates it; Solver turns the same data into a solver model, by parsing or by direct calls.
 * The seed decides both the model and the route, so a failing number can be replayed.
 */
#include "interval/solver/model/tests/support/Formula.h"
#include "interval/solver/solver.h"

#include <gtest/gtest.h>

#include <set>

// Random models of every operation against counting all assignments.

namespace {

using Values = Formula::Values;

struct Small {
    int numbers = 0, truths = 0;
    std::vector<std::pair<int, int>> ranges; // of the numbers
    std::vector<Formula> statements;

    // Numbers come first, then truths, the order that Values, the enumeration and
    // Solver::variables share. Array indices start at 1, so number 0 is x[1].
    std::vector<std::string> names() const {
        std::vector<std::string> result;
        for (int i = 0; i < numbers; ++i) result.push_back("x[" + std::to_string(i + 1) + "]");
        for (int i = 0; i < truths; ++i) result.push_back("p" + std::to_string(i));
        return result;
    }

    // Holds ranges and statements but no declarations, so Solver creates x and the truths before
    // parsing.
    std::string text() const {
        std::string result;
        for (int i = 0; i < numbers; ++i)
            result +=
                names()[i] + " in " + std::to_string(ranges[i].first) + ".." + std::to_string(ranges[i].second) + "; ";
        for (const Formula& statement : statements) result += statement.text(names()) + ";\n";
        return result;
    }

    std::set<Values> solutions() const {
        std::set<Values> found;
        Values values(numbers + truths);
        // Each level runs through the values of one variable. A full assignment counts if each
        // statement is exactly 1 there, so any other result rejects it.
        const auto visit = [&](auto& self, int i) -> void {
            if (i == numbers + truths) {
                for (const Formula& statement : statements)
                    if (statement.at(values) != 1) return;
                found.insert(values);
                return;
            }
            const auto [low, high] = i < numbers ? ranges[i] : std::pair(0, 1);
            for (values[i] = low; values[i] <= high; ++values[i]) self(self, i + 1);
        };
        visit(visit, 0);
        return found;
    }
};

// Models with an odd number are read from text.
Small draw(unsigned seed) {
    Small model;
    // The shape comes from one source and the statements from a second, seeded differently. Ranges
    // lie within -4..7 and hold at most 6 values, which keeps the enumeration small: at most 6 * 6
    // * 6 * 4 = 864 assignments.
    FormulaSource size(seed, 1, 0);
    model.numbers = size.between(1, 3);
    model.truths = size.between(0, 2);
    for (int i = 0; i < model.numbers; ++i) {
        const int low = size.between(-4, 2);
        model.ranges.emplace_back(low, low + size.between(0, 5));
    }
    FormulaSource source(seed + 1, model.numbers, model.truths, seed % 2);
    for (int i = size.between(1, 3); i > 0; --i) model.statements.push_back(source.truth(size.between(1, 4)));
    return model;
}

class Solver {
public:
    // The order matters: variables first, as text and formulas refer to them, then the statements,
    // then unfolding, and for built models the ranges last.
    Solver(const Small& small, bool asText) : count(small.numbers + small.truths) {
        const unsigned main = uir_get_main_system(model);
        unsigned array = 0; // the numbers of a text
        if (asText) {
            array = uir_scope_create_var(model, main, "x", kind_profile);
            uir_add_arg(model, array, uir_create_literal_int(model, small.numbers, small.numbers));
        }
        for (int i = 0; i < count; ++i) {
            if (asText && i < small.numbers) {
                variables.push_back(uir_create_array_ref(model, array));
                uir_add_arg(model, variables.back(), uir_create_literal_int(model, i + 1, i + 1));
                continue;
            }
            variables.push_back(uir_scope_create_var(model, main, small.names()[i].c_str(),
                                                     i < small.numbers ? kind_integer : kind_boolean));
        }
        if (asText) {
            EXPECT_TRUE(uir_parse_system(model, environment, small.text().c_str())) << uir_get_error(model);
        } else {
            for (const Formula& statement : small.statements)
                EXPECT_TRUE(uir_add_arg(model, main, statement.build(model, variables)));
        }
        EXPECT_EQ(uir_unfold(model, environment), 0);
        if (!asText)
            for (int i = 0; i < small.numbers; ++i)
                uir_addr_set_int(uir_get_value(model, variables[i]), small.ranges[i].first, small.ranges[i].second);
    }
    ~Solver() {
        meth_destroy(method);
        uir_destroy(model);
        boxarith::env_destroy(environment);
    }

    // Takes over the method, which the destructor destroys before its model and environment.
    // Parameters can still follow, since meth_init is left to the caller.
    void start(unsigned created) {
        method = created;
        meth_set_uir(method, model);
        meth_set_env(method, environment);
    }

    // The table is a parameter because branch and bound hands out solutions in tables of their
    // own, while bisection leaves them in the model's current one. Each variable must be fixed by
    // then, so low and high have to agree.
    Values values(uir_table* table) {
        Values result;
        for (const unsigned variable : variables) {
            const auto value = uir_addr_get_int(uir_get_value_from_tbl(model, variable, table));
            EXPECT_EQ(value.low, value.high);
            result.push_back(value.low);
        }
        return result;
    }

    const int count;
    boxarith::env* environment = boxarith::env_create(1e-4);
    unsigned model = uir_create();
    unsigned method = 0;
    std::vector<unsigned> variables;
};

constexpr unsigned models = 12000;

} // namespace

TEST(RandomModels, BisectionFindsAllSolutionsOnce) {
    for (unsigned seed = 0; seed < models; ++seed) {
        const Small small = draw(seed);
        Solver solver(small, seed % 2);
        solver.start(meth_create_depth_bisect());
        meth_init(solver.method);
        std::set<Values> found;
        // A choice is an intermediate answer. The short circuit keeps its values from being read,
        // as they need not be fixed yet.
        for (int answer; (answer = meth_run(solver.method)) == bisect_solution || answer == bisect_choice;)
            ASSERT_TRUE(answer == bisect_choice || found.insert(solver.values(uir_get_val_tbl(solver.model))).second)
                << "twice: model " << seed << "\n"
                << small.text();
        ASSERT_EQ(found, small.solutions()) << "model " << seed << "\n" << small.text();
    }
}

TEST(RandomModels, PropagationLosesNothing) {
    for (unsigned seed = 0; seed < models; ++seed) {
        const Small small = draw(seed);
        Solver solver(small, seed % 2);
        solver.start(meth_create_cp());
        meth_init(solver.method);
        meth_run(solver.method);
        const std::set<Values> solutions = small.solutions();
        if (meth_get_attr_int(solver.method, attr_inconsistent)) {
            ASSERT_TRUE(solutions.empty()) << "model " << seed << "\n" << small.text();
            continue;
        }
        // Bounds may stay wider than the solutions need; they just must contain each one.
        for (const Values& solution : solutions)
            for (int i = 0; i < solver.count; ++i) {
                const auto value = uir_addr_get_int(uir_get_value(solver.model, solver.variables[i]));
                ASSERT_TRUE(value.low <= solution[i] && solution[i] <= value.high) << "model " << seed << "\n"
                                                                                   << small.text();
            }
    }
}

TEST(RandomModels, BranchAndBoundListsAllOptima) {
    for (unsigned seed = 0; seed < models; ++seed) {
        const Small small = draw(seed);
        std::set<Values> best;
        for (const Values& solution : small.solutions()) {
            // Variable 0 is the objective. A smaller value discards the optima collected so far,
            // an equal one joins them: objectives 2, 2, 3 leave two.
            if (!best.empty() && solution[0] < (*best.begin())[0]) best.clear();
            if (best.empty() || solution[0] == (*best.begin())[0]) best.insert(solution);
        }
        Solver solver(small, seed % 2);
        solver.start(meth_create_b_and_b());
        // Seeds 0 to 3 cover built and text models, each with learning off and on.
        const int learning = seed / 2 % 2;
        meth_set_param(solver.method, param_objective, &solver.variables[0]);
        meth_set_param(solver.method, param_learning, &learning);
        // All variables are named, so optima that agree in the objective but differ elsewhere are
        // listed apart.
        for (const unsigned& variable : solver.variables) meth_set_param(solver.method, param_variable, &variable);
        ASSERT_EQ(meth_init(solver.method), 1);
        std::set<Values> found;
        while (meth_run(solver.method) == bound_found) {
            uir_table* table = meth_b_and_b_get_first_solution(solver.method);
            ASSERT_TRUE(found.insert(solver.values(table)).second) << "twice: model " << seed << "\n" << small.text();
            uir_free_val_tbl(table);
        }
        ASSERT_EQ(found, best) << "model " << seed << "\n" << small.text();
    }
}
