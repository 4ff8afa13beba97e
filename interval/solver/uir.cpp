/*
 * Turns the numeric handles of the public interface into System objects and passes each request on
 * to the model inside. A program creates a model, fills it from text or node by node, unfolds it,
 * and then reads or writes values through a table whose slots belong to variables. An unknown
 * handle makes find return null, which the calls answer with 0, null or no action. When the model
 * refuses a node, report keeps its reason for uir_get_error. Only the list of models is locked,
 * not the work on a model.
 */
#include "interval/solver/core/reals.h"
#include "interval/solver/model/System.h"
#include "interval/solver/solver.h"
#include "interval/solver/text/Parser.h"
#include "interval/solver/text/print.h"
#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <shared_mutex>

// The public calls on models: from handles to models, with every argument checked at the door.

using namespace interval;

namespace {

// Models are never handed from place to place, so a found one stays valid as long as its own thread keeps it.
std::shared_mutex guard;
// Braces with 1 make one empty entry here, so handle 0 finds no model and can mean failure
// everywhere.
std::vector<std::unique_ptr<System>> systems{1}; // by handle

// The lock covers the lookup alone. Another thread may make the vector grow afterwards, but that
// moves only the owning pointers, so the System stays where it is.
System* find(unsigned u) {
    const std::shared_lock lock(guard);
    return u < systems.size() ? systems[u].get() : nullptr;
}

// Passes a handle through and, if it is 0, copies the model's reason into the error. A success
// leaves an earlier error in place; parsing and unfolding clear it.
Handle report(System& system, Handle made) {
    if (made == 0) system.error = system.model.problem;
    return made;
}

// Keeps a bound one short of the largest int, on both sides alike. Infinite bounds come out
// finite, so the later casts to int cannot overflow.
double withinBound(double value) {
    const double bound = 2147483646;
    return std::clamp(value, -bound, bound);
}

// A profile counts as whole here; its own kind is kept in the code of the variable. An unknown
// kind becomes a statement, which uir_scope_create_var refuses.
Type typeOf(unsigned kind) {
    switch (kind) {
    case kind_boolean:
        return Type::boolean;
    case kind_integer:
    case kind_profile:
        return Type::whole;
    case kind_real:
        return Type::real;
    case kind_set:
        return Type::set;
    default:
        return Type::statement;
    }
}

Handle operation(unsigned u, unsigned code, std::span<const Handle> operands) {
    System* system = find(u);
    return system ? report(*system, system->model.addOperation(code, operands)) : 0;
}

} // namespace

Problem* interval::findProblem(unsigned model) { return find(model); }

// ---- models

void slv_init() {}

// The System is built before the lock is taken, to hold it briefly. The handle is the index of the
// new entry and must be read under the same lock, or another thread's model could be counted in.
unsigned uir_create() {
    auto system = std::make_unique<System>();
    const std::lock_guard lock(guard);
    systems.push_back(std::move(system));
    return static_cast<unsigned>(systems.size() - 1);
}

void uir_destroy(unsigned u) {
    // Declared before the lock, so it is destroyed after it: the model is taken down while other
    // threads can already look up theirs. The emptied entry stays, so a handle is not given out
    // twice.
    std::unique_ptr<System> last;
    const std::lock_guard lock(guard);
    if (u < systems.size()) last = std::move(systems[u]);
}

void uir_print(unsigned u, std::ostream& stream) {
    if (const System* system = find(u)) print(system->model, stream);
}

unsigned uir_get_main_system(unsigned u) {
    const System* system = find(u);
    return system ? system->model.mainBlock() : 0;
}

unsigned uir_get_scope(unsigned u, unsigned node) {
    const System* system = find(u);
    return system && system->model.isScope(node) ? node : 0;
}

// The main block is its own body; for other nodes the stored body is returned, and 0 for a node
// that does not exist.
unsigned uir_get_body(unsigned u, unsigned node) {
    const System* system = find(u);
    if (!system || !system->model.exists(node)) return 0;
    return node == system->model.mainBlock() ? node : system->model[node].body;
}

unsigned uir_add_arg(unsigned u, unsigned node, unsigned argument) {
    System* system = find(u);
    if (!system) return 0;
    Model& model = system->model;
    // The range of a profile is given by its length alone.
    const bool profile = model.exists(node) && model[node].kind == Node::variable && model[node].code == kind_profile;
    // A profile gets 1 as its first argument and the length as its second: a length of 5 is stored
    // as 1 and 5.
    if (profile && !model.addArgument(node, model.addNumber({1, 1}, Type::whole))) return 0;
    if (model.addArgument(node, argument)) return argument;
    return report(*system, 0);
}

unsigned uir_scope_create_var(unsigned u, unsigned scope, const char* name, unsigned kind) {
    System* system = find(u);
    const Type type = typeOf(kind);
    if (!system || type == Type::statement) return 0;
    // The code is set for profiles only, because uir_add_arg recognises them by it.
    return report(*system, system->model.addVariable(scope, name ? name : "", type, kind == kind_profile ? kind : 0));
}

unsigned uir_scope_find(unsigned u, unsigned scope, const char* name) {
    System* system = find(u);
    return system && name ? system->model.findWithin(scope, name) : 0;
}

unsigned uir_scope_create_model(unsigned u, unsigned scope, const char* name, unsigned, unsigned) {
    System* system = find(u);
    return system ? report(*system, system->model.addDefinition(scope, name ? name : "")) : 0;
}

unsigned uir_create_model_ref(unsigned u, unsigned model) {
    System* system = find(u);
    return system ? report(*system, system->model.addCall(model)) : 0;
}

unsigned uir_create_literal_int(unsigned u, int low, int high) {
    System* system = find(u);
    if (!system) return 0;
    const boxarith::Reals value{double(low), double(high)};
    const boxarith::Reals range{withinBound(low), withinBound(high)};
    // A single number is kept exactly as given, since clamping would change its value, while the
    // ends of a range are clamped: 2147483647 alone stays, but 0..2147483647 becomes
    // 0..2147483646.
    return system->model.addNumber(low == high ? value : range, Type::whole);
}

unsigned uir_create_literal_real(unsigned u, boxarith::real_ival value) {
    System* system = find(u);
    if (!system || std::isnan(value.low) || std::isnan(value.high)) return 0;
    return system->model.addNumber({value.low, value.high}, Type::real);
}

unsigned uir_create_unary_op(unsigned u, unsigned code, unsigned a) { return operation(u, code, {&a, 1}); }

unsigned uir_create_binary_op(unsigned u, unsigned code, unsigned a, unsigned b) {
    const Handle operands[] = {a, b};
    return operation(u, code, operands);
}

// Differs from uir_create_sum only in the code that joins the instances: conjunction here,
// addition there.
unsigned uir_create_for(unsigned u, unsigned scope) {
    System* system = find(u);
    return system ? report(*system, system->model.addAggregate(scope, codeAnd)) : 0;
}

unsigned uir_create_sum(unsigned u, unsigned scope) {
    System* system = find(u);
    return system ? report(*system, system->model.addAggregate(scope, op_plus)) : 0;
}

unsigned uir_create_array_ref(unsigned u, unsigned array) {
    System* system = find(u);
    return system ? report(*system, system->model.addElement(array)) : 0;
}

// Answers 1 for success, whereas uir_unfold answers 0. Further texts go into the same model, so
// they can use names that earlier texts or calls have declared.
int uir_parse_system(unsigned u, const boxarith::env*, const char* text) {
    System* system = find(u);
    if (!system || !text) return 0;
    system->error.clear();
    if (parse(system->model, text)) return 1;
    system->error = system->model.problem;
    return 0;
}

int uir_unfold(unsigned u, const boxarith::env* e) {
    System* system = find(u);
    if (!system || !e) return 1;
    system->error.clear();
    return system->unfold(*e) ? 0 : 1;
}

int uir_fits_runs(unsigned u) {
    const System* system = find(u);
    return system && system->fitsCore();
}

// Null means that there is no error. The characters belong to the model, so copy them before the
// next call that may change the error or destroy the model.
const char* uir_get_error(unsigned u) {
    const System* system = find(u);
    return system && !system->error.empty() ? system->error.c_str() : nullptr;
}

unsigned uir_parse_get_intrinsic_func(const char* name) { return name ? functionNamed(name) : 0; }

void uir_set_abort(unsigned u, bool (*requested)(void*), void* data) {
    if (System* system = find(u)) system->onAbort(requested, data);
}

// ---- native statements

namespace {

// The order of these five handles is fixed: uir_create_stock finds the amount by its offset,
// taskAmount, from the start of a task.
void append(std::vector<Handle>& arguments, const uir_task& task) {
    arguments.insert(arguments.end(), {task.start, task.duration, task.finish, task.used, task.amount});
}

// A task needs start, duration and finish; used and amount may be 0 and are passed on like that.
bool isWhole(const uir_task& task) { return task.start != 0 && task.duration != 0 && task.finish != 0; }

// The numbers in reals are positions within arguments, not handles.
Handle native(unsigned u, Native statement, std::vector<Handle> arguments, std::span<const std::size_t> reals = {}) {
    System* system = find(u);
    return system ? report(*system, system->model.addNative(statement, std::move(arguments), reals)) : 0;
}

} // namespace

unsigned uir_create_precedence(unsigned u, unsigned a, int lag, unsigned b, unsigned condition) {
    if (a == 0 || b == 0) return 0;
    return native(u, Native::precedence, {a, uir_create_literal_int(u, lag, lag), b, condition});
}

unsigned uir_create_no_overlap(unsigned u, const uir_task* tasks, std::size_t count) {
    std::vector<Handle> arguments;
    for (const uir_task& task : std::span(tasks, count)) {
        if (!isWhole(task)) return 0;
        append(arguments, task);
    }
    return native(u, Native::noOverlap, std::move(arguments));
}

// The capacity comes first, then five handles for each task, so task i starts at 1 + 5 * i. One
// incomplete task refuses the whole statement.
unsigned uir_create_capacity(unsigned u, const uir_task* tasks, std::size_t count, unsigned capacity) {
    std::vector<Handle> arguments{capacity};
    for (const uir_task& task : std::span(tasks, count)) {
        if (!isWhole(task)) return 0;
        append(arguments, task);
    }
    return capacity == 0 ? 0 : native(u, Native::capacity, std::move(arguments));
}

unsigned uir_create_pool_uses(unsigned u, const uir_pool* pools, std::size_t pool_count, const uir_pool_use* uses,
                              std::size_t use_count) {
    // One literal node serves all equal numbers. A reference into a map stays valid while other
    // entries are added.
    std::map<unsigned, Handle> numbers;
    const auto number = [&](std::size_t value) {
        Handle& node = numbers[static_cast<unsigned>(value)];
        if (node == 0) node = uir_create_literal_int(u, static_cast<int>(value), static_cast<int>(value));
        return node;
    };
    std::map<unsigned, std::size_t> places; // resources in the order in which they come
    std::vector<Handle> arguments{number(pool_count)};
    // Each pool is written as its size and the places of its resources, where a resource seen
    // before keeps its first place. Pools {7, 9} and {9, 4} give 2 for the pool count, then 2, 0,
    // 1 and 2, 1, 2, all as literals.
    for (const uir_pool& pool : std::span(pools, pool_count)) {
        arguments.push_back(number(pool.count));
        for (unsigned resource : std::span(pool.resources, pool.count))
            arguments.push_back(number(places.emplace(resource, places.size()).first->second));
    }
    // Each use takes eight handles: five for the task, then its choice, the index of its pool and
    // its shares.
    for (const uir_pool_use& use : std::span(uses, use_count)) {
        if (!isWhole(use.task) || use.choice == 0 || use.pool >= pool_count) return 0;
        append(arguments, use.task);
        arguments.insert(arguments.end(), {use.choice, number(use.pool), number(use.shares)});
    }
    return native(u, Native::poolUses, std::move(arguments));
}

unsigned uir_create_stock(unsigned u, unsigned initial, const uir_supply* supplies, std::size_t supply_count,
                          const uir_task* tasks, const unsigned* taking, std::size_t task_count, unsigned total) {
    const int supplied = static_cast<int>(supply_count);
    // The number of supplies is written down because it tells where the pairs of time and quantity
    // end and the tasks begin.
    std::vector<Handle> arguments{initial, total, uir_create_literal_int(u, supplied, supplied)};
    std::vector<std::size_t> quantities{0, 1}; // their places
    for (const uir_supply& supply : std::span(supplies, supply_count)) {
        if (supply.time == 0 || supply.quantity == 0) return 0;
        // Taken before the pair is appended: the time lands at size(), the quantity one further.
        // The first supply has its time at 3 and its quantity at 4.
        quantities.push_back(arguments.size() + 1);
        arguments.insert(arguments.end(), {supply.time, supply.quantity});
    }
    for (std::size_t i = 0; i < task_count; ++i) {
        if (!isWhole(tasks[i]) || taking[i] > taken_at_finish) return 0;
        // This too must come before append, while size() is still the place where the task begins.
        quantities.push_back(arguments.size() + taskAmount);
        append(arguments, tasks[i]);
        const int kind = static_cast<int>(taking[i]);
        arguments.push_back(uir_create_literal_int(u, kind, kind));
    }
    return initial == 0 ? 0 : native(u, Native::stock, std::move(arguments), quantities);
}

// ---- values

int uir_get_value_ind(unsigned u, unsigned variable) {
    System* system = find(u);
    return system && system->slotOf(variable) >= 0;
}

int uir_is_exact_value(unsigned u, const boxarith::env* e, unsigned variable) {
    const uir_value* value = uir_get_value(u, variable);
    if (!value) return 0;
    if (value->type == Type::set) return 1;
    const double width = value->bounds.high - value->bounds.low;
    // A real counts as exact once it is no wider than the accuracy: with 1e-4, 2..2.00005 will do.
    // Without an environment it needs width 0, as whole numbers and booleans do. Crossed bounds
    // have a negative width and are not exact.
    return width == 0 || (value->type == Type::real && e && width > 0 && width <= e->accuracy);
}

unsigned uir_get_value_type(unsigned u, unsigned variable) {
    const uir_value* value = uir_get_value(u, variable);
    if (!value) return 0;
    switch (value->type) {
    case Type::boolean:
        return kind_boolean;
    case Type::whole:
        return kind_integer;
    case Type::real:
        return kind_real;
    default:
        return kind_set;
    }
}

uir_value* uir_get_value(unsigned u, unsigned variable) {
    System* system = find(u);
    return system ? uir_get_value_from_tbl(u, variable, &system->table()) : nullptr;
}

// The table need not be the current one, so the slot is checked against its size. The result
// points into the table and must not be used after it is gone.
uir_value* uir_get_value_from_tbl(unsigned u, unsigned variable, uir_table* table) {
    System* system = find(u);
    const int slot = system && table ? system->slotOf(variable) : -1;
    return slot >= 0 && slot < static_cast<int>(table->values.size()) ? &table->values[slot] : nullptr;
}

// Answers 0 or 1 for a decided value, 2 for an open one and 3 for a contradiction, the same codes
// that uir_addr_set_bool takes.
unsigned uir_addr_get_bool(const uir_value* address) {
    if (!address) return 2;
    const auto [low, high] = address->bounds;
    if (low > high) return 3;
    return low == high ? low != 0 : 2;
}

// Rounds outwards, so nothing is lost: 2.3..2.7 becomes 2..3. A null address gives the empty
// interval 1..0.
boxarith::int_ival uir_addr_get_int(const uir_value* address) {
    if (!address) return {1, 0};
    // A real between two whole numbers lies in the interval that both make.
    return {static_cast<int>(std::floor(withinBound(address->bounds.low))),
            static_cast<int>(std::ceil(withinBound(address->bounds.high)))};
}

boxarith::real_ival uir_addr_get_real(const uir_value* address) {
    if (!address) return {1, 0};
    return {address->bounds.low, address->bounds.high};
}

boxarith::set* uir_addr_get_set(const uir_value* address) { return address ? address->elements : nullptr; }

void uir_addr_set_bool(uir_value* address, unsigned value) {
    constexpr boxarith::Reals values[] = {{0, 0}, {1, 1}, {0, 1}, {1, 0}};
    if (!address || address->type == Type::set) return;
    address->bounds = values[std::min(value, 3u)];
    address->written = true;
}

void uir_addr_set_int(uir_value* address, int low, int high) {
    if (!address || address->type == Type::set) return;
    address->bounds = {withinBound(low), withinBound(high)};
    address->written = true;
}

// For types other than real the bounds are rounded inwards, to the whole numbers they contain:
// 2.3..4.7 becomes 3..4, and 2.3..2.7 becomes 3..2, which is empty.
void uir_addr_set_real(uir_value* address, boxarith::real_ival value) {
    if (!address || address->type == Type::set || std::isnan(value.low) || std::isnan(value.high)) return;
    address->bounds = {value.low, value.high};
    if (address->type != Type::real)
        address->bounds = {std::ceil(withinBound(value.low)), std::floor(withinBound(value.high))};
    address->written = true;
}

// Copies into the set that the address already refers to; the caller keeps its own.
void uir_addr_set_set(uir_value* address, const boxarith::set* value) {
    if (!address || !address->elements || !value) return;
    *address->elements = *value;
    address->written = true;
}

boxarith::int_ival uir_get_set_bound(unsigned) { return {-2147483646, 2147483646}; }

uir_table* uir_get_val_tbl(unsigned u) {
    System* system = find(u);
    return system ? &system->table() : nullptr;
}

// The copy is a separate allocation, to be given back through uir_free_val_tbl unless it becomes
// the model's table.
uir_table* uir_clone_val_tbl(unsigned u) {
    System* system = find(u);
    return system ? new uir_table(system->table()) : nullptr;
}

void uir_set_val_tbl(unsigned u, uir_table* table) {
    if (System* system = find(u)) system->setTable(table);
}

// The current table of a model goes with the model, or when another one takes its place.
void uir_free_val_tbl(uir_table* table) {
    if (table && !table->current) delete table;
}
