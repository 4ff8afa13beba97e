#pragma once
#include "interval/boxarith/boxarith.h"
#include <cstddef>
#include <iosfwd>

// The interval constraint solver, as programs call it.
//
// A model is a tree of nodes: variables, numbers, operations, statements. It is built by calls or read from text,
// then unfolded into the rules that the search runs on. Every variable has an interval of what is still possible, in
// a value table; a method narrows the current table, splits it, or finds the best solution:
//
//     unsigned u = uir_create(), scope = uir_get_scope(u, uir_get_main_system(u));
//     unsigned x = uir_scope_create_var(u, scope, "x", kind_integer);
//     uir_parse_system(u, env, "x * x = 49; x < 0;");
//     uir_unfold(u, env);
//     unsigned m = meth_create_cp();
//     meth_set_uir(m, u), meth_set_env(m, env), meth_init(m), meth_run(m);
//     uir_addr_get_int(uir_get_value(u, x));                                     // {-7, -7}
//
// Handles are numbers, 0 is none; a wrong handle is answered with 0 or ignored. Equal names are legal: handles decide,
// and text means the first of them. Two models may be used by two threads at once. The same calls give the same
// results, always.

// ---- Models ---------------------------------------------------------------------------------------------------------

enum uir_kind : unsigned { kind_boolean = 1, kind_integer = 2, kind_real = 3, kind_set = 4, kind_profile = 8 };

enum uir_operation : unsigned {
    op_plus = 4,
    op_times = 5,
    op_divide = 6, // of integers: result * divisor = dividend exactly
    op_minus = 7,  // with one operand: negation
    op_power = 8,
    op_equal = 9, // of statements: equivalence
    op_not_equal = 10,
    op_less = 11,
    op_less_equal = 12,
    op_greater = 13,
    op_greater_equal = 14,
    op_tie = 15, // initial value; holds as an equality
    op_and = 16,
    op_or = 17,
    op_implies = 18,
    op_not = 19,
    op_in = 20,
    op_positive_part = 30,
    op_minimum = 38,
    op_maximum = 39,
};

struct uir_value; // the place of one variable in a value table
struct uir_table; // the values of all variables

void slv_init(); // once in a program, before anything else; more often does no harm

unsigned uir_create();
void uir_destroy(unsigned u);
void uir_print(unsigned u, std::ostream& stream);

unsigned uir_get_main_system(unsigned u);
unsigned uir_get_scope(unsigned u, unsigned node);
unsigned uir_get_body(unsigned u, unsigned node);
// Appends an argument, or a statement to a system or body. Answers `argument`, or 0 when that can't be.
unsigned uir_add_arg(unsigned u, unsigned node, unsigned argument);

unsigned uir_scope_create_var(unsigned u, unsigned scope, const char* name, unsigned kind);
unsigned uir_scope_create_model(unsigned u, unsigned scope, const char* name, unsigned, unsigned);
unsigned uir_scope_find(unsigned u, unsigned scope, const char* name); // the first variable or model of that name
unsigned uir_create_model_ref(unsigned u, unsigned model);
unsigned uir_create_literal_int(unsigned u, int low, int high);
unsigned uir_create_literal_real(unsigned u, boxarith::real_ival value);
unsigned uir_create_unary_op(unsigned u, unsigned operation, unsigned a); // an operation's code or a function's handle
unsigned uir_create_binary_op(unsigned u, unsigned operation, unsigned a, unsigned b);
unsigned uir_create_for(unsigned u, unsigned scope); // arguments: variable, first, step, last; then its body
unsigned uir_create_sum(unsigned u, unsigned scope);
unsigned uir_create_array_ref(unsigned u, unsigned array); // arguments: the indexes

int uir_parse_system(unsigned u, const boxarith::env* e, const char* text); // non-zero: read; else uir_get_error
int uir_unfold(unsigned u, const boxarith::env* e);                         // 0: success; may run again after changes
// Zero: the current values lie beyond those that the model was unfolded for. The next method will unfold it anew, and
// those that have begun find nothing more.
int uir_fits_runs(unsigned u);
const char* uir_get_error(unsigned u); // null: none
unsigned uir_parse_get_intrinsic_func(const char* name);

// ---- Native statements ----------------------------------------------------------------------------------------------
// What plans are made of, stated whole: the solver reasons over all tasks of a machine or crew together, and never
// counts time units. Each call answers a statement for uir_add_arg. Times and amounts are nodes: variables, numbers or
// expressions; a node of 0 means "always" for `used`, and the amount 1.

struct uir_task {
    unsigned start, duration, finish; // start + duration = finish is part of the statement
    unsigned used;                    // boolean: takes part only when true
    unsigned amount;
};

// a + lag <= b, whenever the boolean `condition` holds.
unsigned uir_create_precedence(unsigned u, unsigned a, int lag, unsigned b, unsigned condition);
// No two of the tasks run at the same time. Tasks of duration 0 lie in no other's inside.
unsigned uir_create_no_overlap(unsigned u, const uir_task* tasks, std::size_t count);
// At no time do the tasks that run together take more than the capacity.
unsigned uir_create_capacity(unsigned u, const uir_task* tasks, std::size_t count, unsigned capacity);
// Tasks that take one resource of a pool each. Two that take the same one don't overlap, unless both share it. Needs no
// boolean for each task and resource.
struct uir_pool { // of resources, by any numbers of the caller's; several pools may have the same
    const unsigned* resources;
    std::size_t count;
};
struct uir_pool_use {
    uir_task task;
    unsigned choice; // n: the n-th resource of the pool, from 1; 0: none
    unsigned pool;   // its place in `pools`
    bool shares;
};
unsigned uir_create_pool_uses(unsigned u, const uir_pool* pools, std::size_t pool_count, const uir_pool_use* uses,
                              std::size_t use_count);

enum uir_taking : unsigned { taken_evenly = 0, taken_at_start = 1, taken_at_finish = 2 };
struct uir_supply {
    unsigned time, quantity;
};
// Before each supply and in the end, the tasks have taken no more than the initial quantity and the supplies up to
// then. Where tasks give something, empty supplies tell when the stock may rise by that. `taking` holds one uir_taking
// for each task; the amount of a task is what it takes then, or evenly in each unit of time. Quantities may be real. A
// variable that is stated to be all that the tasks take may be told as `total`: its bounds get closer.
unsigned uir_create_stock(unsigned u, unsigned initial, const uir_supply* supplies, std::size_t supply_count,
                          const uir_task* tasks, const unsigned* taking, std::size_t task_count, unsigned total = 0);

// ---- Values ---------------------------------------------------------------------------------------------------------
// Integers that nothing bounds come back with the environment's integer bound, reals with its real bound. A value set
// with low > high makes the model inconsistent.

int uir_get_value_ind(unsigned u, unsigned variable); // non-zero: has a value
int uir_is_exact_value(unsigned u, const boxarith::env* e, unsigned variable);
unsigned uir_get_value_type(unsigned u, unsigned variable); // a uir_kind
uir_value* uir_get_value(unsigned u, unsigned variable);
uir_value* uir_get_value_from_tbl(unsigned u, unsigned variable, uir_table* table);

unsigned uir_addr_get_bool(const uir_value* address); // 0 false, 1 true, 2 open, 3 contradictory
boxarith::int_ival uir_addr_get_int(const uir_value* address);
boxarith::real_ival uir_addr_get_real(const uir_value* address);
boxarith::set* uir_addr_get_set(const uir_value* address); // the table's own
void uir_addr_set_bool(uir_value* address, unsigned value);
void uir_addr_set_int(uir_value* address, int low, int high);
void uir_addr_set_real(uir_value* address, boxarith::real_ival value);
void uir_addr_set_set(uir_value* address, const boxarith::set* value); // copies it
boxarith::int_ival uir_get_set_bound(unsigned u);                      // what an unknown set may hold

uir_table* uir_get_val_tbl(unsigned u);             // the current one, not the caller's
uir_table* uir_clone_val_tbl(unsigned u);           // a copy that the caller frees
void uir_set_val_tbl(unsigned u, uir_table* table); // becomes the current one, which the model then owns
void uir_free_val_tbl(uir_table* table);

// ---- Methods --------------------------------------------------------------------------------------------------------

unsigned meth_create_cp();           // constraint propagation: narrows the current values
unsigned meth_create_depth_bisect(); // splits variables, one choice a run, and finds all solutions
unsigned meth_create_b_and_b();      // finds the best solution, then all others as good, each in one run
void meth_destroy(unsigned m);

void meth_set_uir(unsigned m, unsigned u);
void meth_set_env(unsigned m, const boxarith::env* e);

enum meth_parameter : unsigned {
    param_variable = 30,  // unsigned: a variable to make exact; one call each
    param_optimal = 32,   // int 1 (the default): proves the optimum; 0: the first solution will do
    param_objective = 33, // unsigned: the variable to minimise
    param_learning = 34,  // int 1 (the default); 0 searches without learnt facts
    param_work = 35,      // unsigned: how much one run may do, in units of some 10 microseconds; 0 (the default): all
    param_below = 36,     // int: from now on only solutions whose objective, a whole number, is smaller
};
void meth_set_param(unsigned m, unsigned parameter, const void* value);

enum meth_attribute : unsigned {
    attr_stepwise = 1,     // int 1: answer at every choice
    attr_inconsistent = 8, // read: the current values contradict the model
    attr_next = 10,        // unsigned: the variable to split next
    attr_order = 11,       // 1: lower half first, 2: upper half first
    attr_fail = 14,        // byte 1: give the current branch up
    attr_work = 15,        // read: what the last run did, in units of param_work
    attr_settled = 16,     // read, of propagation: nothing more follows; else bounds moved on and on, and it gave up
};
void meth_set_attr(unsigned m, unsigned attribute, unsigned value);
void meth_set_attr_int(unsigned m, unsigned attribute, int value);
int meth_get_attr_int(unsigned m, unsigned attribute);

enum bisect_answer { bisect_finished = 0, bisect_solution = 1, bisect_choice = 2, bisect_refused = 3 };
// Found: the best solution and the proof that none is better; run again for the next one as good.
// Stopped: the search was ended from outside, with the best solution so far.
// Paused: the work of this run (param_work) is done. The next run goes on from there, as if there had been no pause; a
// solution is there to be taken if this run found a better one. Work is counted, not timed: equal runs give equal
// answers.
enum bound_answer { bound_none = 0, bound_found = 1, bound_stopped = 2, bound_paused = 3 };

int meth_init(unsigned m);     // depth bisection: 3 refuses; branch and bound: 1 ready
int meth_run(unsigned m);      // a bisect_answer, a bound_answer; propagation: 0
void meth_restart(unsigned m); // back to the root values; what was set from outside since the last run stays
uir_table* meth_b_and_b_get_first_solution(unsigned m); // the best solution, owned by the caller
int meth_b_and_b_get_lower_bound(unsigned m);           // what is proven of a whole objective so far
// Between two runs: a solution found elsewhere, by the values of the variables asked for (param_variable). The next run
// checks it; if it is better than its own, it goes on from there. 0: there is nothing to take from it.
int meth_b_and_b_offer(unsigned m, uir_table* solution);

// Asked now and then by unfolding, propagation and search; true ends them within a tenth of a second.
void uir_set_abort(unsigned u, bool (*requested)(void*), void* data);
