/*
 * Keeps methods in a map under numbers, and passes each call to the method that its number names.
 * A number that isn't in the map is ignored, with 0 or null as the answer where one is due. The
 * mutex covers only the map, so methods run side by side without waiting for each other.
 */
#include "interval/solver/search/Method.h"
#include <map>
#include <mutex>

// The handles of methods. Several threads may use methods of their own at once; one method belongs to one thread.

namespace {

using namespace interval;

std::mutex guard;
std::map<unsigned, std::unique_ptr<Method>> methods;
// Raised before use, so the first handle is 1, and a destroyed one isn't given out again until the
// count wraps.
unsigned lastHandle = 0;

template <class Kind>
unsigned create() {
    const std::lock_guard lock(guard);
    methods[++lastHandle] = std::make_unique<Kind>();
    return lastHandle;
}

// The pointer is used after the lock is gone. Changes to other entries don't move the object, but
// meth_destroy with the same handle ends it.
Method* find(unsigned m) {
    const std::lock_guard lock(guard);
    const auto place = methods.find(m);
    return place == methods.end() ? nullptr : place->second.get();
}

} // namespace

unsigned meth_create_cp() { return create<Propagation>(); }
unsigned meth_create_depth_bisect() { return create<Bisection>(); }
unsigned meth_create_b_and_b() { return create<BranchAndBound>(); }

void meth_destroy(unsigned m) {
    // Declared before the lock and so destroyed after it: the method's destructor runs when the
    // mutex is free again.
    std::unique_ptr<Method> last;
    const std::lock_guard lock(guard);
    if (const auto place = methods.find(m); place != methods.end()) {
        last = std::move(place->second);
        methods.erase(place);
    }
}

void meth_set_uir(unsigned m, unsigned u) {
    if (Method* method = find(m)) method->setModel(u);
}

void meth_set_env(unsigned m, const boxarith::env* e) {
    if (Method* method = find(m)) method->setEnvironment(e);
}

void meth_set_param(unsigned m, unsigned parameter, const void* value) {
    if (Method* method = find(m); method && value) method->setParameter(parameter, value);
}

void meth_set_attr(unsigned m, unsigned attribute, unsigned value) {
    meth_set_attr_int(m, attribute, static_cast<int>(value));
}

void meth_set_attr_int(unsigned m, unsigned attribute, int value) {
    if (Method* method = find(m)) method->setAttribute(attribute, value);
}

int meth_get_attr_int(unsigned m, unsigned attribute) {
    const Method* method = find(m);
    if (!method) return 0;
    switch (attribute) {
    case attr_inconsistent:
        return method->inconsistent();
    case attr_work:
        return method->workOfLastRun();
    case attr_settled:
        return method->settled();
    }
    // An unknown attribute gives 0, just as an unknown handle does.
    return 0;
}

int meth_init(unsigned m) {
    Method* method = find(m);
    return method ? method->init() : 0;
}

int meth_run(unsigned m) {
    Method* method = find(m);
    return method ? method->run() : 0;
}

void meth_restart(unsigned m) {
    if (Method* method = find(m)) method->restart();
}

uir_table* meth_b_and_b_get_first_solution(unsigned m) {
    Method* method = find(m);
    return method ? method->takeSolution() : nullptr;
}

int meth_b_and_b_offer(unsigned m, uir_table* solution) {
    Method* method = find(m);
    // The answer is 0 or 1, and 0 for a null solution too.
    return method && solution && method->offer(*solution);
}

int meth_b_and_b_get_lower_bound(unsigned m) {
    const Method* method = find(m);
    return method ? method->lowerBound() : 0;
}
