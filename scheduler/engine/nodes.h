#pragma once

#include "interval/solver/solver.h"

// Short ways to build the nodes of a solver's model.
struct Nodes {
    unsigned model;

    unsigned number(int value) const { return uir_create_literal_int(model, value, value); }
    unsigned real(double value) const { return uir_create_literal_real(model, {value, value}); }
    unsigned truth(bool value) const { return apply(op_equal, number(1), number(value)); }
    unsigned apply(unsigned operation, unsigned a, unsigned b) const {
        return uir_create_binary_op(model, operation, a, b);
    }
    unsigned variable(uir_kind kind) const {
        return uir_scope_create_var(model, uir_get_scope(model, uir_get_main_system(model)), "", kind);
    }
    // A whole number that equals the value: for times and amounts.
    unsigned whole(unsigned value) const {
        const unsigned equal = variable(kind_integer);
        require(apply(op_equal, equal, value));
        return equal;
    }
    // Joins one more operand to a chain that may still be empty (0).
    unsigned join(unsigned operation, unsigned chain, unsigned next) const {
        return chain ? apply(operation, chain, next) : next;
    }
    void require(unsigned statement) const {
        if (statement) uir_add_arg(model, uir_get_main_system(model), statement);
    }
};
