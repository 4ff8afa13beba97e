/*
 * Runs propagation, depth bisection and branch and bound through their handle-based functions and
 * compares the outcome with answers worked out by hand or by a second run. A test builds a model
 * from text or operator calls, unfolds it, writes ranges, attaches a method, then initialises and
 * runs it. Propagation and bisection leave their results in the model's current value table, while
 * branch and bound hands out a solution as a table of its own, which the test frees. Methods
 * attached to one model share its value table, so the order of writes, runs and restarts decides
 * what is seen.
 */
#include "interval/solver/solver.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>
#include <random>
#include <set>
#include <string>

// Methods as programs drive them, on small models whose answers are plain to see.
namespace {

// Owns the environment, the model and the methods passed to method(). Members are initialised in
// the order they stand in, so env and u exist before the constructor parses anything.
struct Program {
    boxarith::env* env = boxarith::env_create(1e-4);
    unsigned u = uir_create();
    std::vector<unsigned> methods;

    explicit Program(const std::string& text) {
        slv_init();
        // Parsing answers nonzero for success, the reverse of uir_unfold, which answers 0. The
        // error text may be null, hence the fallback in the message.
        EXPECT_NE(uir_parse_system(u, env, text.c_str()), 0) << (uir_get_error(u) ? uir_get_error(u) : "");
    }
    ~Program() { // models may go before their methods
        uir_destroy(u);
        for (unsigned m : methods) meth_destroy(m);
        // The environment goes last, after the model that was parsed with it and the methods that
        // were given it.
        boxarith::env_destroy(env);
    }
    unsigned integer(const char* name) {
        return uir_scope_create_var(u, uir_get_scope(u, uir_get_main_system(u)), name, kind_integer);
    }
    // A failed ASSERT leaves just this function, so the calling test goes on with the failure
    // recorded.
    void unfold() { ASSERT_EQ(uir_unfold(u, env), 0) << uir_get_error(u); }
    // Notes a fresh method for the destructor and ties it to this model and environment. The tests
    // do this before meth_init.
    unsigned method(unsigned m) {
        methods.push_back(m);
        meth_set_uir(m, u);
        meth_set_env(m, env);
        return m;
    }
    // The address is fetched anew at each call, here and in value(), so that both follow a table
    // put in by uir_set_val_tbl.
    void set(unsigned x, int low, int high) { uir_addr_set_int(uir_get_value(u, x), low, high); }
    boxarith::int_ival value(unsigned x) { return uir_addr_get_int(uir_get_value(u, x)); }
    int low(unsigned x) { return value(x).low; }
};

using Pair = boxarith::int_ival;

// x + y = 3 with x and y from 0 to 3.
struct SumOfThree : Program {
    unsigned x, y;
    SumOfThree() : Program("") {
        // The variables are made before the text is parsed, so that x and y in it mean these two
        // integers, whose numbers the tests keep.
        x = integer("x");
        y = integer("y");
        EXPECT_NE(uir_parse_system(u, env, "x + y = 3;"), 0) << uir_get_error(u);
        // The models here are unfolded before ranges are written into them.
        unfold();
        set(x, 0, 3);
        set(y, 0, 3);
    }
};

TEST(Propagation, NarrowsWhatIsWritten) {
    SumOfThree p;
    const unsigned cp = p.method(meth_create_cp());
    meth_init(cp);
    // x from 1 to 3 leaves y from 3 - 3 to 3 - 1, which is 0 to 2.
    p.set(p.x, 1, 3);
    meth_run(cp);
    EXPECT_EQ(meth_get_attr_int(cp, attr_inconsistent), 0);
    EXPECT_EQ(p.value(p.y), (Pair{0, 2}));

    // This would need y from -5 to -4, but the run before left 0 to 2. The write replaces the
    // range of x without a check, so the clash shows up in the next run.
    p.set(p.x, 7, 8);
    meth_run(cp);
    EXPECT_NE(meth_get_attr_int(cp, attr_inconsistent), 0);
}

TEST(Propagation, RestartKeepsOnlyWhatWasWrittenSinceTheLastRun) {
    SumOfThree p;
    const unsigned cp = p.method(meth_create_cp());
    meth_init(cp);
    meth_run(cp);
    // After the pass with x = 1, y is 2. The restart has to give y its 0 to 3 back while it keeps
    // the newly written x = 3, or else 3 + 2 would be refuted.
    for (int start : {1, 3, 0}) { // one try after the other, each fixed by hand
        p.set(p.x, start, start);
        meth_restart(cp);
        meth_run(cp);
        EXPECT_EQ(meth_get_attr_int(cp, attr_inconsistent), 0) << start;
        EXPECT_EQ(p.value(p.y), (Pair{3 - start, 3 - start}));
    }
    // Nothing was written since the last run, so this restart also undoes the x = 0 of the last
    // pass.
    meth_restart(cp);
    EXPECT_EQ(p.value(p.x), (Pair{0, 3}));
}

TEST(Propagation, GoesBackToASavedTable) {
    SumOfThree p;
    const unsigned cp = p.method(meth_create_cp());
    meth_init(cp);
    meth_run(cp);
    // The copy holds both variables at 0 to 3, before x is fixed to 2.
    uir_table* saved = uir_clone_val_tbl(p.u);
    p.set(p.x, 2, 2);
    meth_run(cp);
    // The current table is freed while the model can still name it. The saved one then takes its
    // place and belongs to the model, so the test doesn't free it.
    uir_free_val_tbl(uir_get_val_tbl(p.u));
    uir_set_val_tbl(p.u, saved);
    p.set(p.y, 0, 0);
    // The method has to notice that the table was exchanged. With x = 2 still in mind it would
    // refute y = 0, whereas from the saved ranges x = 3 follows.
    meth_run(cp);
    EXPECT_EQ(meth_get_attr_int(cp, attr_inconsistent), 0);
    EXPECT_EQ(p.value(p.x), (Pair{3, 3}));
}

TEST(Bisection, FindsEverySolutionOnce) {
    SumOfThree p;
    const unsigned bisect = p.method(meth_create_depth_bisect());
    // In steps, a run also returns after a choice, not just at a solution. The loop below skips
    // those answers.
    meth_set_attr_int(bisect, attr_stepwise, 1);
    ASSERT_NE(meth_init(bisect), bisect_refused);
    std::vector<int> found;
    int answer;
    while ((answer = meth_run(bisect)) != bisect_finished) {
        if (answer != bisect_solution) continue;
        EXPECT_EQ(p.low(p.x) + p.low(p.y), 3);
        found.push_back(p.low(p.x));
    }
    // A vector compares order and number as well, so a solution that came twice or out of turn
    // would fail here.
    EXPECT_EQ(found, (std::vector<int>{0, 1, 2, 3}));

    // A restart after the end brings the first ranges back and lets the search begin again with a
    // choice.
    meth_restart(bisect);
    EXPECT_EQ(p.value(p.x), (Pair{0, 3}));
    EXPECT_EQ(meth_run(bisect), bisect_choice);
}

TEST(Bisection, FollowsItsCaller) {
    SumOfThree p;
    const unsigned bisect = p.method(meth_create_depth_bisect());
    meth_set_attr_int(bisect, attr_stepwise, 1);
    meth_init(bisect);
    meth_set_attr(bisect, attr_next, p.y);
    // Order 2 takes the upper half first: y from 0 to 3 is split, and 2 to 3 comes before 0 to 1.
    meth_set_attr_int(bisect, attr_order, 2);
    EXPECT_EQ(meth_run(bisect), bisect_choice);
    EXPECT_EQ(p.value(p.y), (Pair{2, 3}));
    meth_set_attr_int(bisect, attr_fail, 1); // give this half up
    EXPECT_EQ(meth_run(bisect), bisect_choice);
    EXPECT_EQ(p.value(p.y), (Pair{0, 1}));
    p.set(p.y, 1, 1); // what the caller finds out counts in this branch
    EXPECT_EQ(meth_run(bisect), bisect_solution);
    EXPECT_EQ(p.value(p.x), (Pair{2, 2}));
    // x = 3 with y = 0 is not reported: the caller's y = 1 took it out of this branch, and the
    // other half was given up before.
    EXPECT_EQ(meth_run(bisect), bisect_finished);
}

TEST(BranchAndBound, BestSolutionFirstThenItsEqualsThenTheEnd) {
    Program p("");
    const unsigned x = p.integer("x"), y = p.integer("y"), cost = p.integer("cost");
    ASSERT_NE(uir_parse_system(p.u, p.env, "x + y >= 4; cost = x + 2 * y; x != 3;"), 0) << uir_get_error(p.u);
    p.unfold();
    p.set(x, 0, 4);
    p.set(y, 0, 4);
    const unsigned best = p.method(meth_create_b_and_b());
    const unsigned one = 1;
    meth_set_param(best, param_objective, &cost);
    meth_set_param(best, param_optimal, &one);
    meth_set_param(best, param_learning, &one);
    ASSERT_EQ(meth_init(best), 1);
    // A multiset, so that a solution handed out twice is noticed.
    std::multiset<std::pair<int, int>> found;
    while (meth_run(best) == bound_found) {
        uir_table* table = meth_b_and_b_get_first_solution(best);
        ASSERT_NE(table, nullptr);
        const auto value = [&](unsigned v) { return uir_addr_get_int(uir_get_value_from_tbl(p.u, v, table)).low; };
        EXPECT_EQ(value(cost), 4);
        found.insert({value(x), value(y)});
        uir_free_val_tbl(table);
    }
    // 4 + 2 * 0 = 4 is the least cost. With y = 1, x would have to be 3, which is excluded, and x
    // = 2 needs y = 2 and costs 6.
    EXPECT_EQ(found, (std::multiset<std::pair<int, int>>{{4, 0}}));
}

// Ten jobs for one machine, all wanted at the same moment. The longest ends then or begins there, and the others lie
// around it, the shorter the farther away (J. J. Kanet, 1981). Each unit of time that one is off costs 1.25.
TEST(BranchAndBound, PricesMayHaveDecimals) {
    constexpr int jobs = 10, wanted = 100;
    constexpr unsigned fairWork = 30'000;
    Program p("");
    std::mt19937 random(1);
    const unsigned main = uir_get_main_system(p.u);
    const unsigned cost = uir_scope_create_var(p.u, main, "cost", kind_real);
    const auto apply = [&](int code, unsigned a, unsigned b) { return uir_create_binary_op(p.u, code, a, b); };
    const unsigned price = uir_create_literal_real(p.u, {1.25, 1.25}),
                   date = uir_create_literal_int(p.u, wanted, wanted);
    std::vector<int> durations;
    std::vector<unsigned> starts;
    std::vector<uir_task> tasks;
    // The sum begins at 0.1, so that the total is no multiple of the price and the constant has to
    // come through as well.
    unsigned sum = uir_create_literal_real(p.u, {0.1, 0.1});
    for (int i = 0; i < jobs; ++i) {
        durations.push_back(1 + static_cast<int>(random() % 9));
        const unsigned lasts = uir_create_literal_int(p.u, durations[i], durations[i]);
        starts.push_back(p.integer(""));
        const unsigned finish = apply(op_plus, starts.back(), lasts);
        tasks.push_back({starts.back(), lasts, finish, 0, 0});
        // The larger of finish - date and date - finish is the distance, whichever side the job
        // ends on.
        const unsigned distance = apply(op_maximum, apply(op_minus, finish, date), apply(op_minus, date, finish));
        sum = apply(op_plus, sum, apply(op_times, price, distance));
    }
    uir_add_arg(p.u, main, uir_create_no_overlap(p.u, tasks.data(), tasks.size()));
    uir_add_arg(p.u, main, apply(op_equal, cost, sum));
    p.unfold();
    // Ten durations of 1 to 9 add up to at most 90, so there is room for all of them on either
    // side of 100.
    for (const unsigned start : starts) p.set(start, 0, 2 * wanted);
    std::sort(durations.rbegin(), durations.rend());
    int off = 0; // the longest isn't, the next two are by one duration each, and so on
    // The whole-number division comes first and gives weights 0, 1, 1, 2, 2 and so on up to 5: for
    // how many jobs this duration lies between their finish and the wanted date. The longest
    // duration gets the smallest weight. Durations 5, 4 and 3 give 0 + 4 + 3 = 7: the 5 ends 3
    // early, the 3 on time and the 4 ends 4 late.
    for (int i = 0; i < jobs; ++i) off += (i + 1) / 2 * durations[i];

    const unsigned best = p.method(meth_create_b_and_b());
    meth_set_param(best, param_objective, &cost);
    meth_set_param(best, param_work, &fairWork);
    for (const unsigned& start : starts) meth_set_param(best, param_variable, &start);
    ASSERT_EQ(meth_init(best), 1);
    ASSERT_EQ(meth_run(best), bound_found);
    uir_table* table = meth_b_and_b_get_first_solution(best);
    // One unit of time more or less changes the cost by 1.25, so this tolerance forgives rounding
    // but no worse schedule.
    EXPECT_NEAR(uir_addr_get_real(uir_get_value_from_tbl(p.u, cost, table)).low, 0.1 + 1.25 * off, 1e-3);
    uir_free_val_tbl(table);
}

// Seven jobs that run over seven machines in orders of their own: the proof takes a search.
struct SmallShop : Program {
    std::vector<unsigned> starts;
    unsigned length;

    SmallShop() : Program("") {
        constexpr int jobs = 7, steps = 7;
        std::mt19937 random(3);
        const unsigned main = uir_get_main_system(u);
        length = integer("length");
        unsigned next = 0;
        std::vector<uir_task> machines[steps];
        for (int job = 0; job < jobs; ++job) {
            std::vector<int> order(steps);
            std::iota(order.begin(), order.end(), 0);
            std::shuffle(order.begin(), order.end(), random);
            for (int step = 0; step < steps; ++step) {
                const int d = 1 + static_cast<int>(random() % 20);
                // A later step starts at the variable that the step before it made as its
                // successor. The successor of the last step is length, which therefore can't be
                // less than the finish of any job.
                starts.push_back(step == 0 ? integer("") : next);
                const unsigned duration = uir_create_literal_int(u, d, d);
                const unsigned finish = uir_create_binary_op(u, op_plus, starts.back(), duration);
                machines[order[step]].push_back({starts.back(), duration, finish, 0, 0});
                next = step + 1 < steps ? integer("") : length;
                uir_add_arg(u, main, uir_create_precedence(u, starts.back(), d, next, 0));
            }
        }
        for (const auto& machine : machines)
            uir_add_arg(u, main, uir_create_no_overlap(u, machine.data(), machine.size()));
        unfold();
        for (unsigned start : starts) set(start, 0, 200);
    }

    // Gives a new branch and bound that is initialised and ready to run. Calling it again on the
    // same shop starts an independent search.
    unsigned shortest() {
        const unsigned best = method(meth_create_b_and_b());
        meth_set_param(best, param_objective, &length);
        for (unsigned start : starts) meth_set_param(best, param_variable, &start);
        EXPECT_EQ(meth_init(best), 1);
        return best;
    }
    // The next solution, taken in turns of so much work.
    std::vector<int> next(unsigned method, unsigned work, int& turns) {
        // Callers pass 0 to get the answer in one run, and 1 to be interrupted as often as
        // possible. Pauses are added to turns, which is not reset here.
        meth_set_param(method, param_work, &work);
        int answer;
        while ((answer = meth_run(method)) == bound_paused) ++turns;
        EXPECT_EQ(answer, bound_found);
        std::vector<int> values;
        uir_table* table = meth_b_and_b_get_first_solution(method);
        for (unsigned start : starts) values.push_back(uir_addr_get_int(uir_get_value_from_tbl(u, start, table)).low);
        // The length stands last, behind all starts. Callers read it with back().
        values.push_back(uir_addr_get_int(uir_get_value_from_tbl(u, length, table)).low);
        uir_free_val_tbl(table);
        return values;
    }
};

TEST(BranchAndBound, GoesOnAfterAPause) {
    SmallShop whole, inTurns, again;
    const unsigned methods[] = {whole.shortest(), inTurns.shortest(), again.shortest()};
    for (int solution = 0; solution < 20; ++solution) {
        int none = 0, turns = 0, sameTurns = 0;
        // The two searches that pause must agree in every start and in the number of turns. With
        // the uninterrupted one just the length is compared, as pauses may lead to another plan
        // that is equally good.
        const std::vector<int> expected = whole.next(methods[0], 0, none), found = inTurns.next(methods[1], 1, turns);
        EXPECT_EQ(found, again.next(methods[2], 1, sameTurns));
        EXPECT_EQ(found.back(), expected.back());
        EXPECT_EQ(none, 0);
        EXPECT_EQ(turns, sameTurns);
        // The first answer already needs the proof: it takes pauses, and the lower bound has met
        // the length.
        if (solution == 0) {
            EXPECT_GT(turns, 0);
            EXPECT_EQ(meth_b_and_b_get_lower_bound(methods[1]), expected.back());
        }
    }
}

TEST(BranchAndBound, LooksOnlyBelowWhatIsKnown) {
    SmallShop shop;
    int turns = 0;
    const int optimum = shop.next(shop.shortest(), 0, turns).back();
    for (int limit : {optimum + 1, optimum}) {
        const unsigned method = shop.shortest();
        // The limit itself is excluded. With optimum + 1 the optimum is still found, with optimum
        // nothing is left, and in both cases the bound ends at the optimum.
        meth_set_param(method, param_below, &limit);
        EXPECT_EQ(meth_run(method), limit > optimum ? bound_found : bound_none);
        EXPECT_EQ(meth_get_attr_int(method, attr_inconsistent), limit <= optimum);
        EXPECT_EQ(meth_b_and_b_get_lower_bound(method), optimum);
    }
}

TEST(BranchAndBound, GoesOnFromAnOfferedSolution) {
    SmallShop shop;
    int turns = 0;
    const int optimum = shop.next(shop.shortest(), 0, turns).back();
    // next() frees the table it reads, so another search is run to get a table that can be kept
    // and offered.
    const unsigned again = shop.shortest(), little = 1;
    meth_run(again);
    uir_table* best = meth_b_and_b_get_first_solution(again);

    const unsigned method = shop.shortest();
    EXPECT_EQ(meth_b_and_b_offer(method, best), 1);
    // After so little work the run may well end in a pause. The offered solution has to be there
    // to fetch even then.
    meth_set_param(method, param_work, &little);
    EXPECT_NE(meth_run(method), bound_none);
    uir_table* taken = meth_b_and_b_get_first_solution(method);
    ASSERT_NE(taken, nullptr);
    EXPECT_EQ(uir_addr_get_int(uir_get_value_from_tbl(shop.u, shop.length, taken)).low, optimum);
    uir_free_val_tbl(taken);

    // One that breaks the rules changes nothing.
    const unsigned other = shop.shortest();
    // With all starts at 0 the steps of a job overlap. The offer still answers 1, so that answer
    // doesn't tell whether a plan is valid; the search below shows that the plan wasn't taken.
    for (unsigned start : shop.starts) uir_addr_set_int(uir_get_value_from_tbl(shop.u, start, best), 0, 0);
    EXPECT_EQ(meth_b_and_b_offer(other, best), 1);
    EXPECT_EQ(shop.next(other, 0, turns).back(), optimum);
    uir_free_val_tbl(best);
}

// Another method that works on the same model in between finds the model as it is, and the search its way back.
TEST(BranchAndBound, SharesTheModelWhilePaused) {
    SmallShop shop;
    int turns = 0;
    const int optimum = shop.next(shop.shortest(), 0, turns).back();
    const unsigned method = shop.shortest(), propagation = shop.method(meth_create_cp()), little = 1;
    meth_set_param(method, param_work, &little);
    meth_init(propagation);
    meth_run(propagation);
    // The range that propagation alone leaves. It has to be found again at every pause, without
    // traces of the branch the search was in.
    const Pair untouched = shop.value(shop.starts[0]);
    int answer;
    while ((answer = meth_run(method)) == bound_paused) {
        meth_run(propagation);
        ASSERT_EQ(meth_get_attr_int(propagation, attr_inconsistent), 0);
        ASSERT_EQ(shop.value(shop.starts[0]), untouched);
    }
    EXPECT_EQ(answer, bound_found);
    EXPECT_EQ(meth_b_and_b_get_lower_bound(method), optimum);
}

// 30 pigeons in 29 holes: no search gets through by chance.
TEST(BranchAndBound, StopsWhenAsked) {
    Program p("");
    std::vector<unsigned> pigeons;
    const unsigned main = uir_get_main_system(p.u);
    for (int i = 0; i < 30; ++i) pigeons.push_back(p.integer(("p" + std::to_string(i)).c_str()));
    for (std::size_t i = 0; i < pigeons.size(); ++i)
        for (std::size_t k = 0; k < i; ++k)
            uir_add_arg(p.u, main, uir_create_binary_op(p.u, op_not_equal, pigeons[i], pigeons[k]));
    p.unfold();
    for (unsigned pigeon : pigeons) p.set(pigeon, 1, 29);
    const unsigned best = p.method(meth_create_b_and_b());
    meth_set_param(best, param_objective, &pigeons[0]);
    ASSERT_EQ(meth_init(best), 1);
    int asked = 0;
    // The callback answers true from its sixth call on. As the model has no solution anyway,
    // bound_none alone would prove little; the count shows that the search did ask and got its
    // yes.
    uir_set_abort(
        p.u, [](void* count) { return ++*static_cast<int*>(count) > 5; }, &asked);
    EXPECT_EQ(meth_run(best), bound_none);
    EXPECT_GT(asked, 5);
}

} // namespace
