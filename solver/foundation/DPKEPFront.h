#pragma once

#include "solver/foundation/DPKEPNewton.h"

// Solves a whole system: block after block, each with what the earlier ones have settled. After an edit it begins where
// it lies when it follows what they moved. Where a block has no solution that way, everything that hangs together with
// it is tried again as one block, then from other starts. What already holds is not touched, and what can't be solved
// ends no worse than it began.
class DPKEPFront {
public:
    enum Result { Solved = 0, NotConverged = 2, Aborted = 3 };

    DPKEPFront(DPKEPSystem& system, DPKEPNewton::AbortCallback abort, void* userData);
    void SetTolerance(double tolerance) { tolerance_ = tolerance; }

    // From the system's values to the best ones found. An aborted solve changes nothing.
    Result Solve();
    // Gives up soon: for a problem that may well have no solution, when another way is left.
    Result SolveBriefly();

private:
    using Block = DPKEPBlockSolver::Block;

    Result Solve(bool briefly);
    bool DoesLittleMiss() const;
    DPKEPNewton::Outcome SolveBlock(const Block& block);
    DPKEPNewton::Outcome SolveComponent(const Block& component);
    // Moves every unknown a little, each time the same way.
    void Perturb(const Block& block, double scale);
    DPKEPSystem& system_;
    double tolerance_ = 1e-8;
    DPKEPNewton newton_;
    DPKEPBlockSolver blocks_;
    std::vector<int> withoutUnknowns_; // equations between known values
    std::vector<double> start_;
};
