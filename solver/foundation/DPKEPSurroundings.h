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
    // A step went well here. A wide reach is often needed for a moment only: now and then, the next one begins nearer.
    void NoteStep();
    // Whether nothing lies beyond that could move.
    bool IsAll() const { return isAll_ && ring_ + 1 == rings_.size(); }
    DPKEPBlockSolver::Block AsBlock() const {
        const Ring& ring = rings_[ring_];
        return {{equations_.data(), ring.equationCount}, {unknowns_.data(), ring.unknownCount}, 0, true};
    }

private:
    struct Ring {
        std::size_t equationCount, unknownCount;
    };

    void growTo(int reach);
    void enter(int equation);

    const DPKEPSystem& system_;
    int reach_ = 0;
    bool isAll_ = false;
    std::vector<char> hasEquation_, hasUnknown_;
    std::vector<int> equations_, unknowns_; // the nearest first
    std::vector<int> edge_;                 // equations whose unknowns haven't all been entered
    std::vector<Ring> rings_;               // how many of them lie within each reach so far
    std::size_t ring_ = 0;                  // the reach that is used
    int steps_ = 0, patience_ = 10;         // steps there, and how many before less is tried
    bool isTrial_ = false;
};
