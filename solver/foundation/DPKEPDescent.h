#pragma once

#include "solver/foundation/DPKEPNewton.h"

#include <limits>
#include <memory>

// Brings the sum of squares of a few functions, the targets, as low as the equations allow.
//
// It walks on the surface where the equations hold. Each step comes from the conditions of Lagrange for the least sum,
//     [H J'] [ d]   [-g]      g, H  slopes and second derivatives of the sum, H with the bending of the surface
//     [J 0 ] [ y] = [ 0]      J     slopes of the equations, y the forces with which they hold against the pull
// and is then put back on the surface. H is raised until the step leads to a minimum (the factorisation shows it by
// the signs of its pivots), goes no farther than that is worth, and the sum really falls. So every place on the way
// satisfies the equations, and however far the targets lie, the answer is a true one.
//
// A limit (DPKEPFunction::IsLimit) takes part as long as the pull presses against it: one that a step would break joins
// the equations, and one that would have to hold back what leaves it is free again.
class DPKEPDescent {
public:
    using Block = DPKEPBlockSolver::Block;

    // Newton's method puts back on the surface.
    DPKEPDescent(DPKEPSystem& system, DPKEPNewton& newton);
    ~DPKEPDescent();
    void SetTolerance(double tolerance) { tolerance_ = tolerance; }
    // How far anything may go in one run.
    void SetMostWay(double way) { mostWay_ = way; }
    // What nobody sees. Where a taut figure can't but fold, the surface has a corner, and each step brings next to
    // nothing: after a few of that kind, the run ends.
    void SetLeastGain(double gain) { leastGain_ = gain; }

    // Begins where the equations hold. Only the unknowns of the block move.
    DPKEPNewton::Outcome Run(const Block& constraints, std::span<const int> targets);

private:
    class Conditions;

    DPKEPNewton::Outcome Walk(const Block& constraints, double longest);
    DPKEPNewton::Outcome Step(const Block& constraints, double longest);
    bool IsSaddle();
    void Push(const Block& constraints);

    DPKEPSystem& system_;
    DPKEPNewton& newton_;
    double tolerance_ = 1e-8, mostWay_ = std::numeric_limits<double>::infinity(), leastGain_ = 0;
    double stiffness_ = 0; // what H is raised by
    int attempts_ = 0;
    std::unique_ptr<Conditions> conditions_;
};
