#pragma once

#include "solver/foundation/DPKEPDescent.h"
#include "solver/foundation/DPKEPFront.h"
#include "solver/foundation/DPKEPSurroundings.h"

#include <map>

// Dragging: satisfies all equations of a system but the last few, the targets, and brings the targets' sum of squares
// as low as the equations allow.
//
// Mostly the targets can be reached: then they are equations like the others, and the shortest steps move everything
// else least. That is tried near the targets first, where the rest of a large figure costs nothing; further away only
// when something would go much farther than it is asked to. Points that lines can spare rest at first. Where equations
// contradict each other by that, the nearest in one of these is let go, until the step exists; who was let go for
// nothing is called back (DPKEPNewton).
//
// Otherwise they are come near to (DPKEPDescent). A little gain may take a long way, though, and would be a jump to the
// eye: what is left of that is for the next steps of the hand.
class DPKEPObjectiveSolver {
public:
    // Reach is not solved as soon as a target can't be reached; or, gently, also when something else would go much
    // farther or vanish.
    enum class Aim { ComeNear, Reach, ReachGently };

    DPKEPObjectiveSolver(DPKEPSystem& system, int targetCount, DPKEPNewton::AbortCallback abort, void* userData);
    void SetTolerance(double tolerance);
    // Whether points that had better stay do so (DPKEPSystem::SetResting).
    void LetPointsRest(bool doRest) { doPointsRest_ = doRest; }

    // How far anything may go in one step while it only comes nearer to the targets.
    void SetMostWay(double way) { descent_.SetMostWay(way); }
    // How much nearer to the targets is worth a step.
    void SetLeastGain(double gain) { descent_.SetLeastGain(gain); }

    DPKEPFront::Result Solve(Aim aim);

private:
    using Block = DPKEPBlockSolver::Block;

    DPKEPNewton::Outcome SolveComponent(const Block& all, const Block& constraints, std::span<const int> targets,
                                        Aim aim);
    DPKEPNewton::Outcome SolveNearby(std::span<const int> targets, double wanted);
    DPKEPNewton::Outcome Reach(const Block& block, double wanted, bool mayStretch);
    bool IsStretched(const Block& block, double most, const std::vector<double>& before) const;
    bool IsAnySwung(const Block& block, double most, const std::vector<double>& before) const;
    void NoteSizes();
    std::vector<double> SizesToKeep(std::span<const int> targets, const std::vector<double>& before) const;

    DPKEPSystem& system_;
    int firstTarget_;
    double tolerance_ = 1e-8;
    DPKEPNewton newton_;
    DPKEPDescent descent_;
    bool doPointsRest_ = true;
    bool isRestInTheWay_ = false; // it has sent others far off
    DPKEPBlockSolver blocks_;
    std::map<int, DPKEPSurroundings> surroundings_; // by the first target there: they serve a whole drag
    std::vector<double> drawn_;                     // the values before the step, but sizes before the drag
    std::vector<double> left_;                      // the values after the last step
};
