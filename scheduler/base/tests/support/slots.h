#pragma once

#include <bit>

// Plug-ins and programs that were built apart call an operation by its place in the table of its class. So every place
// is fixed, and what is added comes behind them.
//
// How many operations stand from the first to the last, as pointers to them tell.
template <class First, class Last>
long countOperations(First first, Last last) {
    struct Pointer {
        long place; // in bytes
        long adjustment;
    };
    return (std::bit_cast<Pointer>(last).place - std::bit_cast<Pointer>(first).place) / long(sizeof(void*)) + 1;
}
