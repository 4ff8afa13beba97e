#pragma once
#include "interval/boxarith/boxarith.h"
#include "interval/solver/core/Core.h"

struct uir_table;

// What the search methods see of a model.
namespace interval {

// The value of one variable in the model's current table.
struct Given {
    Variable variable;
    Value low, high; // reals as cells; low > high: inconsistent
    bool written;    // set from outside since the last `store`
};

class Problem {
public:
    virtual ~Problem() = default;

    virtual Core* core() = 0;                               // null before the first successful unfolding
    virtual unsigned unfoldings() const = 0;                // changes whenever `core` is another one
    virtual Variable variableOf(unsigned handle) const = 0; // -1: it has no value
    // The whole variable that a real one is a share of: both are least at the same time. None: -1.
    virtual Variable wholeOf(Variable real) const = 0;
    // All variables with a value that were declared by name or handle, in order of their handles.
    virtual void read(std::vector<Given>& given) const = 0;
    // Writes the core's bounds into the current table, and clears `written`.
    virtual void store() = 0;
    // A new table, owned by the caller (uir_free_val_tbl), with these bounds by core variable.
    virtual uir_table* newTable(const std::vector<Value>& low, const std::vector<Value>& high) const = 0;
};

Problem* findProblem(unsigned model); // null: no such model

} // namespace interval
