#pragma once

#include "scheduler/base/dstring.h"
#include "scheduler/engine/QXEObject.h"

#include <string_view>
#include <vector>

// A text with all its names found, as steps of a machine that keeps its values on a stack. PDExpansion runs it, and
// what the machine "calculates" are the statements of the model: loops and calls are gone then.
struct PDStep {
    enum Kind {
        whole, // numbers
        real,
        truth,
        variable,
        local,     // a value of the text's own
        slot,      // of an object that a local stands for, by the name of `object`
        given,     // an object that the model knows
        operation, // of the solver, with `count` operands
        chain,     // the same between all of `count` values
        interval,  // sets: one of whole numbers from `code` to `count`,
        gather,    // of `count` elements,
        difference,
        in,
        compareSets,
        builtIn,
        call,
        members, // loops over objects, of `count` owners, up to `jump`
        range,   // and over numbers from `code` to `count`
        next,    // joins the value of a turn to those before
        declare,
        tie,      // gives a declared variable its first value
        require,  // what a statement says
        function, // skipped up to `jump`
        finish,
    };
    Kind kind;
    int code = 0;
    int count = 0;
    int place = 0; // of the local
    int jump = 0;
    int line = 0;
    double number = 0;
    QXEObject* object = nullptr;
    std::string_view name; // as the text calls it
};

struct PDProgram {
    struct Function {
        int begin; // its first step
        int outer; // the locals before this place are those around it; then come the result and the parameters
        int type;
        int parameters;
    };

    dstring text; // what the names are parts of
    std::vector<PDStep> steps;
    std::vector<Function> functions;
    int places = 0; // of locals outside functions
};
