#pragma once

#include "solver/foundation/DPKEPBlockSolver.h"

#include <vector>

// What lies around some equations of a system: the unknowns that a few equations lead to, and all equations that speak
// of these. Unknowns beyond stay where they are. Who drags a point doesn't mean what lies far away, so a drag is solved
// here first, and further out only when that won't do.
//
// An unknown in very many equations, such as a radius that all arcs share, would lead everywhere at once: it stays,
// too.
class DPKEPSurroundings {
public:
    DPKEPSurroundings(const DPKEPSystem& system, std::span<const int> equations);

    // Goes twice as far.
    void Widen();
    // Whether nothing lies beyond that could move.
    bool IsAll() const { return isAll_; }
    DPKEPBlockSolver::Block AsBlock() const { return {equations_, unknowns_, 0, true}; }

private:
    void growTo(int reach);
    void enter(int equation);

    const DPKEPSystem& system_;
    int reach_ = 0;
    bool isAll_ = false;
    std::vector<char> hasEquation_, hasUnknown_;
    std::vector<int> equations_, unknowns_; // in ascending order
    std::vector<int> edge_;                 // equations whose unknowns haven't all been entered
};
