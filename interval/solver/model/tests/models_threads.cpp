/*
 * Solves eight small queens puzzles at once, one per thread, and compares the counts of solutions,
 * so state shared between models would show up as a wrong number. slv_init runs once before the
 * threads start; environment, model and method belong to the thread that made them.
 */
#include "interval/solver/solver.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

namespace {

// Counts the solutions of a small puzzle, with a model and methods of its own.
int countQueens(int size) {
    boxarith::env* environment = boxarith::env_create(1e-4);
    const unsigned model = uir_create();
    const std::string n = std::to_string(size);
    const std::string text = "int row[1.." + n + "] in 1.." + n + "; for (i in 1.." + n + ", j in i + 1.." + n +
                             ") { row[i] != row[j]; abs(row[i] - row[j]) != j - i; }";
    EXPECT_TRUE(uir_parse_system(model, environment, text.c_str()));
    EXPECT_EQ(uir_unfold(model, environment), 0);
    const unsigned method = meth_create_depth_bisect();
    meth_set_uir(method, model);
    meth_set_env(method, environment);
    meth_init(method);
    int found = 0;
    while (meth_run(method) == bisect_solution) ++found;
    meth_destroy(method);
    uir_destroy(model);
    boxarith::env_destroy(environment);
    return found;
}

} // namespace

TEST(Threads, ModelsDoNotMeet) {
    slv_init();
    std::vector<int> found(8);
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i) threads.emplace_back([&found, i] { found[i] = countQueens(5 + i % 3); });
    for (std::thread& thread : threads) thread.join();
    // Sizes run 5, 6, 7 in turn, so i = 4 solves size 6 and expects 4.
    for (int i = 0; i < 8; ++i) EXPECT_EQ(found[i], (std::vector{10, 4, 40})[i % 3]);
}
