/*
 * Checks the types and functions that callers use directly: the layout and bounds of env, sets
 * made of runs, and the result codes of assign. The layout is checked when compiling, the sets
 * against std::set with random runs, the rest with fixed numbers.
 */
#include "interval/boxarith/boxarith.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <memory>
#include <random>
#include <set>

using namespace boxarith;

// Programs read the record by these places.
static_assert(offsetof(env, accuracy) == 0 && offsetof(env, real_infinity) == 8 && offsetof(env, int_infinity) == 16);
static_assert(offsetof(env, real_bound) == 24 && offsetof(env, int_bound) == 32);

TEST(Environment, HoldsAccuracyAndBounds) {
    env* e = env_create(1e-4);
    EXPECT_EQ(e->accuracy, 1e-4);
    EXPECT_EQ(e->int_infinity, 2147483647);
    EXPECT_EQ(e->int_bound, 2147483646);
    set_accuracy(e, 1e-7);
    EXPECT_EQ(e->accuracy, 1e-7);
    set_accuracy(e, 0); // no search would end
    EXPECT_GT(e->accuracy, 0);
    env_destroy(e);
}

TEST(Sets, AgreeWithSingleNumbers) {
    std::mt19937 random(3);
    for (int round = 0; round < 2000; ++round) {
        boxarith::set runs[2];
        std::set<int> numbers[2];
        for (int i = 0; i < 12; ++i) {
            // The length runs from 0 to 5, so about one run in six has high = low - 1 and must add
            // nothing.
            const int which = i % 2, low = int(random() % 60) - 30, high = low + int(random() % 6) - 1;
            runs[which].add(low, high);
            for (int k = low; k <= high; ++k) numbers[which].insert(k);
        }
        boxarith::set both = runs[0];
        both.keep(runs[1]);
        // The runs lie between -30 and 33, so this also asks for numbers outside them.
        for (int k = -40; k < 40; ++k) {
            ASSERT_EQ(runs[0].contains(k), numbers[0].contains(k));
            ASSERT_EQ(both.contains(k), numbers[0].contains(k) && numbers[1].contains(k));
        }
        if (!numbers[0].empty()) {
            EXPECT_EQ(runs[0].low, *numbers[0].begin());
            EXPECT_EQ(runs[0].high, *numbers[0].rbegin());
        }
        // Runs are sorted and at least one missing number apart: 1..3 and 4..6 have to become
        // 1..6.
        for (std::size_t i = 1; i < runs[0].runs.size(); ++i)
            ASSERT_GT(runs[0].runs[i].low, runs[0].runs[i - 1].high + 1);
    }
}

// The lowest int is written as a difference because 2147483648 does not fit into an int. Adding to
// a full set must neither change it nor overflow at its ends.
TEST(Sets, CopyAndReachTheEndsOfTheRange) {
    boxarith::set* all = new_set(-2147483647 - 1, 2147483647, set_full);
    boxarith::set* copy = new_set(0, 5, set_empty);
    EXPECT_GT(copy->low, copy->high);
    cp_set(copy, all);
    EXPECT_TRUE(copy->contains(2147483647));
    copy->add(3, 4);
    EXPECT_EQ(*copy, *all);
    free_set(all);
    free_set(copy);
}

// The code is 0 if the target stays as it is, 1 if it shrinks to the shared part, and 3 if nothing
// is shared; the target then keeps its old bounds.
TEST(Assignment, SaysWhatItDid) {
    int_ival target{0, 10};
    const int_ival same{-5, 20}, less{3, 20}, apart{11, 12};
    EXPECT_EQ(assign(nullptr, &target, &same), 0u);
    EXPECT_EQ(assign(nullptr, &target, &less), 1u);
    EXPECT_EQ(target, (int_ival{3, 10}));
    EXPECT_EQ(assign(nullptr, &target, &apart), 3u);
    EXPECT_EQ(target, (int_ival{3, 10}));
}
