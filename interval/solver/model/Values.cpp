/*
 * Fills tables with the widest values each type allows, and copies tables so that every copy has
 * sets of its own.
 */
#include "interval/solver/model/Values.h"

using interval::Type;

// The copied values still point at the other table's sets, so each pointer is moved to a fresh
// copy; `current` starts as false again.
uir_table::uir_table(const uir_table& other) : values(other.values) {
    if (other.sets.empty()) return;
    for (uir_value& value : values) {
        if (value.elements == nullptr) continue;
        sets.push_back(std::make_unique<boxarith::set>(*value.elements));
        value.elements = sets.back().get();
    }
}

void uir_table::append(Type type, const boxarith::env& environment) {
    uir_value value{{0, 1}, type, false, nullptr};
    if (type == Type::real) value.bounds = {-environment.real_bound, environment.real_bound};
    if (type == Type::whole || type == Type::set) {
        const double bound = environment.int_bound;
        value.bounds = {-bound, bound};
    }
    if (type == Type::set) {
        sets.push_back(std::make_unique<boxarith::set>());
        sets.back()->add(-environment.int_bound, environment.int_bound);
        // The set lives behind a pointer, so this address outlasts growth of `sets`.
        value.elements = sets.back().get();
    }
    values.push_back(value);
}
