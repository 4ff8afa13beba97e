#pragma once
#include "interval/boxarith/boxarith.h"
#include "interval/solver/model/Model.h"
#include <memory>
#include <vector>

// Value tables: what is still possible for each variable of a model. A table is one flat array, so a copy is cheap;
// only sets, which are few, live apart. The addresses that programs get point into it.

struct uir_value {
    boxarith::Reals bounds; // booleans and whole numbers fit a double exactly; low > high: contradictory
    interval::Type type;
    bool written;            // set from outside since the solver stored values here
    boxarith::set* elements; // of a set
};

struct uir_table {
    std::vector<uir_value> values;
    bool current = false; // a model owns it

    uir_table() = default;
    uir_table(const uir_table& other);
    uir_table& operator=(const uir_table&) = delete;

    void append(interval::Type type, const boxarith::env& environment);

private:
    std::vector<std::unique_ptr<boxarith::set>> sets;
};
