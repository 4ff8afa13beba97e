#pragma once

#include "solver/foundation/DPKEPFront.h"
#include "solver/foundation/DPKEPSurroundings.h"

#include <limits>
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
// Otherwise the solver walks on the surface where the equations hold. Each step comes from the conditions of Lagrange
// for the least sum,
//     [H J'] [ d]   [-g]      g, H  slopes and second derivatives of the sum, H with the bending of the surface
//     [J 0 ] [ y] = [ 0]      J     slopes of the equations, y the forces with which they hold against the pull
// and is then put back on the surface. H is raised until the step leads to a minimum (the factorisation shows it by
// the signs of its pivots), goes no farther than that is worth, and the sum really falls. So every place on the way
// satisfies the equations, and however far the targets lie, the answer is a true one. A little gain may take a long
// way, though, and would be a jump to the eye: what is left of that is for the next steps of the hand.
class DPKEPObjectiveSolver {
public:
    DPKEPObjectiveSolver(DPKEPSystem& system, int targetCount, DPKEPNewton::AbortCallback abort, void* userData);
    ~DPKEPObjectiveSolver();
    void SetTolerance(double tolerance) { tolerance_ = tolerance; }
    // Whether points that had better stay do so (DPKEPSystem::SetResting).
    void LetPointsRest(bool doRest) { doPointsRest_ = doRest; }

    // How far anything may go in one step while it only comes nearer to the targets.
    void SetMostWay(double way) { mostWay_ = way; }

    DPKEPFront::Result Solve() { return Solve(Aim::ComeNear); }
    // The same, but not solved as soon as a target can't be reached; or, gently, also when something else would go much
    // farther or vanish.
    DPKEPFront::Result Reach() { return Solve(Aim::Reach); }
    DPKEPFront::Result ReachGently() { return Solve(Aim::ReachGently); }

    // Where the targets are met: brings all else nearer to other values, nothing farther than `most`. What has them
    // already stays.
    void GoTowards(const std::vector<double>& values, double most);

private:
    using Block = DPKEPBlockSolver::Block;
    struct Conditions;

    enum class Aim { ComeNear, Reach, ReachGently };

    DPKEPFront::Result Solve(Aim aim);
    DPKEPNewton::Outcome SolveComponent(const Block& all, const Block& constraints, std::span<const int> targets,
                                        Aim aim);
    DPKEPNewton::Outcome SolveNearby(std::span<const int> targets, double wanted);
    DPKEPNewton::Outcome Reach(const Block& block, double wanted, bool mayStretch);
    bool IsStretched(const Block& block, double most, const std::vector<double>& before) const;
    double FarthestWay(const Block& block, const std::vector<double>& before) const;
    bool IsAnySwung(const Block& block, double most, const std::vector<double>& before) const;
    DPKEPNewton::Outcome Descend(const Block& constraints, std::span<const int> targets);
    DPKEPNewton::Outcome Step(const Block& constraints, std::span<const int> targets, double longest,
                              double& stiffness);
    bool IsSaddle(const Block& constraints, std::span<const int> targets);
    void Push(const Block& constraints);
    void NoteSizes();
    std::vector<double> SizesToKeep(std::span<const int> targets, const std::vector<double>& before) const;
    double Sum(std::span<const int> targets) const;

    DPKEPSystem& system_;
    int firstTarget_;
    double tolerance_ = 1e-8, mostWay_ = std::numeric_limits<double>::infinity();
    DPKEPNewton newton_;
    bool doPointsRest_ = true;
    bool isRestInTheWay_ = false; // it has sent others far off
    DPKEPBlockSolver blocks_;
    std::unique_ptr<Conditions> conditions_;
    std::map<int, DPKEPSurroundings> surroundings_; // by the first target there: they serve a whole drag
    std::vector<double> drawn_;                     // the values before the step, but sizes before the drag
    std::vector<double> left_;                      // the values after the last step
};
