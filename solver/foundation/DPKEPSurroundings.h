#pragma once

#include "solver/foundation/DPKEPBlockSolver.h"
#include "solver/foundation/DPKSurroundings.h"

// The part of a system that a drag is solved in: the surroundings of its targets, in rings that are twice as large each
// time.
class DPKEPSurroundings {
public:
    DPKEPSurroundings(const DPKEPSystem& system, std::span<const int> targets);

    void Widen();
    // A step went well here. A wide reach is often needed for a moment only: now and then, the next one begins nearer.
    void NoteStep();
    // Whether nothing lies beyond that could move.
    bool IsAll() const { return around_.IsExhausted() && ring_ + 1 == rings_.size(); }
    DPKEPBlockSolver::Block AsBlock() const {
        const Ring& ring = rings_[ring_];
        return {{around_.Constraints().data(), ring.equationCount},
                {around_.Released().data(), ring.unknownCount},
                0,
                true};
    }

private:
    struct Ring {
        std::size_t equationCount, unknownCount;
    };

    void growTo(std::size_t equations);

    DPKSurroundings around_;
    std::vector<Ring> rings_;
    std::size_t ring_ = 0;          // the one that is used
    int steps_ = 0, patience_ = 10; // steps there, and how many before less is tried
    bool isTrial_ = false;
};
