#pragma once

#include "interval/solver/solver.h"

#include <memory>
#include <utility>

// Owners of what the solver hands out, and short ways to ask it.

struct FreeTable {
    void operator()(uir_table* table) const { uir_free_val_tbl(table); }
};
using Table = std::unique_ptr<uir_table, FreeTable>;

// One of the solver's methods, at work on a model.
class Method {
public:
    Method() = default;
    Method(unsigned handle, unsigned model, const boxarith::env* environment) : handle_(handle) {
        meth_set_uir(handle, model);
        meth_set_env(handle, environment);
    }
    Method(Method&& other) : handle_(std::exchange(other.handle_, 0)) {}
    Method& operator=(Method&& other) {
        std::swap(handle_, other.handle_);
        return *this;
    }
    ~Method() {
        if (handle_) meth_destroy(handle_);
    }
    operator unsigned() const { return handle_; }

private:
    unsigned handle_ = 0;
};

// What the model's current values leave of an integer or a choice.
inline boxarith::int_ival RangeOf(unsigned model, unsigned variable) {
    return uir_addr_get_int(uir_get_value(model, variable));
}

// Narrows the model's current values. False: they contradict it, or the solver was stopped.
// `settles`: also when bounds still moved in the end, so that a contradiction may have been missed.
inline bool Propagate(unsigned model, const boxarith::env* environment, bool settles = false) {
    const Method propagation(meth_create_cp(), model, environment);
    return meth_init(propagation) == 0 && meth_run(propagation) == 0 &&
           meth_get_attr_int(propagation, attr_inconsistent) == 0 &&
           (!settles || meth_get_attr_int(propagation, attr_settled) != 0);
}
