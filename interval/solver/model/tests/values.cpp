/*
 * Drives the solver through its handle interface and checks the ranges it leaves behind. A typical
 * test declares variables, states constraints, unfolds the model, then gives ranges and narrows
 * them, reading the results from the same value table that took the input. The fixture owns the
 * environment, the model and one narrowing method, which is kept from run to run so that later
 * runs start from changed values. The last test makes its own models and runs a bisecting search
 * on them instead.
 */
#include "interval/solver/solver.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

// Models and value tables as programs use them: built by calls, given values, unfolded again, copied and stopped.

namespace {

using boxarith::int_ival;

class Values : public testing::Test {
protected:
    // The method goes first because it was set up with the model and the environment. It is still
    // 0 where a test never narrowed.
    ~Values() override {
        meth_destroy(narrowing);
        uir_destroy(model);
        boxarith::env_destroy(environment);
    }

    unsigned declare(const char* name, unsigned kind = kind_integer) {
        return uir_scope_create_var(model, main, name, kind);
    }
    unsigned number(int low, int high) { return uir_create_literal_int(model, low, high); }
    unsigned number(int value) { return number(value, value); }
    unsigned binary(unsigned code, unsigned a, unsigned b) { return uir_create_binary_op(model, code, a, b); }
    // ASSERT_TRUE leaves only this helper when it fails; the test that called it goes on.
    void state(unsigned node) { ASSERT_TRUE(uir_add_arg(model, main, node)) << uir_get_error(model); }

    // Replaces the range in the model's value table; nothing is worked out from it before the next
    // narrow.
    void give(unsigned variable, int low, int high) { uir_addr_set_int(uir_get_value(model, variable), low, high); }
    int_ival value(unsigned variable) { return uir_addr_get_int(uir_get_value(model, variable)); }

    // False: inconsistent.
    bool narrow() {
        // Made on the first call, which the tests place after unfolding. Later calls run the same
        // method again without another meth_init, even when the model has been unfolded anew.
        if (narrowing == 0) {
            narrowing = meth_create_cp();
            meth_set_uir(narrowing, model);
            meth_set_env(narrowing, environment);
            meth_init(narrowing);
        }
        meth_run(narrowing);
        return !meth_get_attr_int(narrowing, attr_inconsistent);
    }

    boxarith::env* environment = boxarith::env_create(1e-4);
    unsigned model = uir_create();
    // Must stay below model, since members are initialised in the order of their declaration.
    const unsigned main = uir_get_main_system(model);
    unsigned narrowing = 0;
};

} // namespace

TEST_F(Values, OpenOnesShowTheBounds) {
    const unsigned x = declare("x"), p = declare("p", kind_boolean), same = declare("x");
    ASSERT_EQ(uir_unfold(model, environment), 0);
    ASSERT_TRUE(narrow());
    // An integer without a given range shows 2^31 - 2 to either side.
    EXPECT_EQ(value(x), (int_ival{-2147483646, 2147483646}));
    // 2 stands for an open truth, beside 0 and 1 for settled ones.
    EXPECT_EQ(uir_addr_get_bool(uir_get_value(model, p)), 2u);
    EXPECT_FALSE(uir_is_exact_value(model, environment, x));
    EXPECT_EQ(uir_get_value_type(model, p), unsigned(kind_boolean));
    give(same, 3, 3); // equal names, two variables
    ASSERT_TRUE(narrow());
    EXPECT_EQ(value(x).low, -2147483646);
    EXPECT_TRUE(uir_is_exact_value(model, environment, same));
}

TEST_F(Values, GivenOnesCountFromTheNextRun) {
    const unsigned start = declare("start"), length = declare("length"), finish = declare("finish");
    state(binary(op_equal, binary(op_plus, start, length), finish));
    ASSERT_EQ(uir_unfold(model, environment), 0);
    give(start, 0, 10);
    give(length, 5, 5);
    ASSERT_TRUE(narrow());
    // 0 + 5 and 10 + 5.
    EXPECT_EQ(value(finish), (int_ival{5, 15}));

    uir_table* before = uir_clone_val_tbl(model);
    give(finish, 7, 7);
    ASSERT_TRUE(narrow());
    // 7 - 5 leaves a single start.
    EXPECT_EQ(value(start), (int_ival{2, 2}));
    uir_set_val_tbl(model, before);
    uir_free_val_tbl(before); // the current one belongs to the model
    // Read after the copy was freed: the model must still hold the restored range, not the 2 from
    // the run in between.
    EXPECT_EQ(value(start), (int_ival{0, 10}));

    // Wider than all that was known before.
    give(length, 6, 8);
    give(start, 20, 30);
    // The restored table has finish at 5..15 from the first run, which shares nothing with the
    // expected 20 + 6 to 30 + 8, so finish is opened again as well.
    give(finish, 0, 100);
    ASSERT_TRUE(narrow());
    EXPECT_EQ(value(finish), (int_ival{26, 38}));
    // A low end above the high end is an empty range, which must come out as inconsistent.
    give(start, 4, 3);
    EXPECT_FALSE(narrow());
}

TEST_F(Values, UnfoldingAgainTakesInWhatIsNew) {
    const unsigned x = declare("x");
    ASSERT_EQ(uir_unfold(model, environment), 0);
    give(x, 0, 100);
    ASSERT_TRUE(narrow());
    const unsigned y = declare("y");
    // The names in the text mean the variables declared by calls, x from before the first
    // unfolding and y from after it.
    ASSERT_TRUE(uir_parse_system(model, environment, "y = 2 * x; y > 50;"));
    ASSERT_EQ(uir_unfold(model, environment), 0);
    ASSERT_TRUE(narrow());
    // y > 50 and y = 2 * x make 52 the smallest y, so x starts at 26. The upper end of 100 shows
    // that the range given before the second unfolding is still there.
    EXPECT_EQ(value(x), (int_ival{26, 100}));
    EXPECT_EQ(value(y), (int_ival{52, 200}));
}

TEST_F(Values, WrongHandlesAndOperandsAreRefused) {
    const unsigned x = declare("x"), p = declare("p", kind_boolean);
    // Refused calls return 0 instead of a handle. The cases are an integer where a truth is
    // needed, the handle 0, handles and a code that don't exist, and a number stated as a
    // constraint.
    EXPECT_EQ(binary(op_and, x, p), 0u);
    EXPECT_EQ(binary(op_plus, x, 0), 0u);
    EXPECT_EQ(binary(op_plus, x, 12345), 0u);
    EXPECT_EQ(binary(99, x, x), 0u);
    EXPECT_EQ(uir_add_arg(model, main, x), 0u);
    EXPECT_NE(uir_get_error(model), nullptr);
    EXPECT_EQ(uir_create_model_ref(model, x), 0u);
    EXPECT_EQ(uir_get_value(model, 12345), nullptr);
    EXPECT_EQ(uir_get_value(999999, x), nullptr);
    EXPECT_EQ(uir_parse_system(999999, environment, "x = 1;"), 0);
    // After all the refusals the model still takes a proper constraint and unfolds.
    ASSERT_TRUE(uir_add_arg(model, main, uir_create_unary_op(model, op_not, p)));
    EXPECT_EQ(uir_unfold(model, environment), 0);
}

// Two users of one pool: where both take the same resource they don't overlap, and "res" tells which comes first.
TEST_F(Values, DefinitionsAreCalledWithVariables) {
    const unsigned shared = uir_scope_create_model(model, main, "Shared", 0, 0), scope = uir_get_scope(model, shared);
    const char* names[] = {"aStart", "aFinish", "bStart", "bFinish", "a", "b", "res"};
    unsigned in[7];
    for (int i = 0; i < 7; ++i) {
        in[i] = uir_scope_create_var(model, scope, names[i], i < 6 ? kind_integer : kind_boolean);
        // Arguments are matched by position, so this order has to be the same as in the call
        // below. before, after and conflict are not added here and stay inside the definition.
        ASSERT_TRUE(uir_add_arg(model, shared, in[i]));
    }
    const unsigned before = uir_scope_create_var(model, scope, "before", kind_boolean);
    const unsigned after = uir_scope_create_var(model, scope, "after", kind_boolean);
    const unsigned conflict = uir_scope_create_var(model, scope, "conflict", kind_boolean);
    const unsigned body = uir_get_body(model, shared);
    uir_add_arg(model, body, binary(op_equal, before, binary(op_less_equal, in[1], in[2])));
    uir_add_arg(model, body, binary(op_equal, after, binary(op_less_equal, in[3], in[0])));
    // Resource 0 never conflicts, even when both users have it.
    const unsigned both = binary(op_and, binary(op_not_equal, in[4], number(0)), binary(op_equal, in[4], in[5]));
    uir_add_arg(model, body, binary(op_equal, conflict, both));
    uir_add_arg(model, body, binary(op_implies, conflict, binary(op_or, before, after)));
    // In a conflict res is the opposite of before: 0 when a comes first, 1 when b does.
    uir_add_arg(model, body, binary(op_implies, conflict, binary(op_not_equal, before, in[6])));

    unsigned out[7];
    const unsigned call = uir_create_model_ref(model, shared);
    for (int i = 0; i < 7; ++i) {
        out[i] = declare(names[i], i < 6 ? kind_integer : kind_boolean);
        ASSERT_TRUE(uir_add_arg(model, call, out[i]));
    }
    state(call);
    ASSERT_EQ(uir_unfold(model, environment), 0);
    const int_ival given[] = {{0, 4}, {5, 9}, {3, 10}, {8, 15}, {1, 1}, {0, 1}};
    for (int i = 0; i < 6; ++i) give(out[i], given[i].low, given[i].high);
    ASSERT_TRUE(narrow());
    // b may still be 0, so a conflict is not certain and the order stays open.
    EXPECT_EQ(uir_addr_get_bool(uir_get_value(model, out[6])), 2u);
    give(out[5], 1, 1);
    ASSERT_TRUE(narrow());
    // With b = 1 there is a conflict. b finishes at 8 or later and a starts at 4 or earlier, so
    // after is false and before must hold. That makes res 0 and moves the start of b up to 5, the
    // earliest finish of a.
    EXPECT_EQ(uir_addr_get_bool(uir_get_value(model, out[6])), 0u); // a comes first
    EXPECT_EQ(value(out[2]).low, 5);
}

// A resource of 2 over 6 units of time, as a table of what each task takes at each time.
TEST_F(Values, ProfilesAndLoops) {
    const unsigned profile = declare("profile", kind_profile);
    uir_add_arg(model, profile, number(6));
    uir_add_arg(model, profile, number(3));
    const unsigned loop = uir_create_for(model, main), t = declare("__t");
    for (const unsigned argument : {t, number(1), number(1), number(6)})
        ASSERT_TRUE(uir_add_arg(model, loop, argument));
    unsigned starts[3];
    for (int task = 0; task < 3; ++task) {
        starts[task] = declare("");
        const unsigned finish = declare("");
        state(binary(op_equal, binary(op_plus, starts[task], number(2 + task % 2)), finish));
        // A task takes the units after its start up to and including its finish: start 0 with
        // length 2 is active at t = 1 and t = 2.
        const unsigned active = binary(op_and, binary(op_less, starts[task], t), binary(op_greater_equal, finish, t));
        const unsigned taken = uir_create_array_ref(model, profile);
        uir_add_arg(model, taken, t);
        uir_add_arg(model, taken, number(task + 1));
        // This goes into the loop's body and the next one to the loop itself, behind its four
        // leading arguments; both ways are accepted. Together they fix the cell to 1 or 0.
        ASSERT_TRUE(uir_add_arg(model, uir_get_body(model, loop),
                                binary(op_implies, active, binary(op_equal, taken, number(1)))));
        ASSERT_TRUE(uir_add_arg(
            model, loop,
            binary(op_implies, uir_create_unary_op(model, op_not, active), binary(op_equal, taken, number(0)))));
    }
    const unsigned sum = uir_create_sum(model, main), column = declare("");
    for (const unsigned argument : {column, number(1), number(1), number(3)}) uir_add_arg(model, sum, argument);
    const unsigned each = uir_create_array_ref(model, profile);
    uir_add_arg(model, each, t);
    uir_add_arg(model, each, column);
    ASSERT_TRUE(uir_add_arg(model, sum, each));
    ASSERT_TRUE(uir_add_arg(model, loop, binary(op_less_equal, sum, number(2))));
    state(loop);
    ASSERT_EQ(uir_unfold(model, environment), 0);
    give(starts[0], 0, 0);
    give(starts[1], 1, 1);
    give(starts[2], 0, 4);
    ASSERT_TRUE(narrow());
    // Task 0 is active at 1..2 and task 1 at 2..4, so time 2 is full. Starting at 0 or 1 would
    // make task 2 active there too; from 2 on it takes 3..4, where only task 1 is running.
    EXPECT_EQ(value(starts[2]).low, 2);
    EXPECT_FALSE(uir_get_value_ind(model, t));
}

TEST_F(Values, AbortEndsUnfoldingOfAnyLoop) {
    declare("x");
    ASSERT_TRUE(uir_parse_system(model, environment, "for (i in 1..2000000000, j in 1..2000000000) x != i + j;"));
    // Must return although the loop has 4 * 10^18 turns, as no abort is set yet.
    ASSERT_EQ(uir_unfold(model, environment), 0);
    std::atomic<bool> stop = false;
    // The flag is atomic because the solver reads it through this callback while another thread
    // sets it.
    uir_set_abort(
        model, [](void* data) { return static_cast<std::atomic<bool>*>(data)->load(); }, &stop);
    std::thread user([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        stop = true;
    });
    narrow(); // would run for years
    user.join();
}

// Circles and differences end at once, wherever the numbers are.
TEST_F(Values, NothingCountsUnits) {
    // None of these has a solution. Over ranges of about 2^32 numbers, a solver that moved a bound
    // by one per step, as x < y; y < x invites, would need billions of steps to find that out.
    const char* endless[] = {
        "x < y; y < x;",
        "x < y and y < x;",
        "x + z < y + z; y < x;",
        "2 * x + 1 = 2 * y;",
        "x - y > 3 * z; y >= x; z >= 0;",
        "p <-> x < y; q <-> y < x; p; q;",
        "x = y + 1; x = y;",
        "max(x, z) < y; y < x;",
    };
    for (const char* text : endless) {
        // Each text gets a model of its own, so that no contradiction carries over to the next.
        const unsigned other = uir_create();
        ASSERT_TRUE(uir_parse_system(other, environment, "int x, y, z; bool p, q;"));
        ASSERT_TRUE(uir_parse_system(other, environment, text)) << uir_get_error(other);
        ASSERT_EQ(uir_unfold(other, environment), 0);
        const unsigned method = meth_create_depth_bisect();
        meth_set_uir(method, other);
        meth_set_env(method, environment);
        meth_init(method);
        EXPECT_EQ(meth_run(method), bisect_finished) << text;
        meth_destroy(method);
        uir_destroy(other);
    }
}
