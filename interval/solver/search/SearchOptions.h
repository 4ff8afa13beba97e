#pragma once
#include "interval/solver/core/Literal.h"
#include <cstddef>

// What a search is told, and what it counts.
namespace interval {

struct SearchOptions {
    bool learning = true;
    bool provesOptimum = true; // false: the first solution will do
    double accuracy = 1e-4;    // width at which a real is exact
    long patience = 3'000'000; // work of the tree for the next solution, before schedules are looked for again
    Variable firstResult = -1; // variables from this one on follow from those before; -1: none
    std::size_t learntBytes = std::size_t{256} << 20;
};

struct SearchCounts {
    long conflicts = 0, decisions = 0, restarts = 0, solutions = 0;
    long schedules = 0, localWork = 0; // of the local search; work as Core::work counts it
    long lastGain = 0;                 // the conflicts before the last solution
};

} // namespace interval
