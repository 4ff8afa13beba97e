#pragma once

#include "solver/foundation/DPKEPBlockSolver.h"
#include "solver/foundation/DPKEPStepSolver.h"

#include <vector>

// Newton's method on one block of a system: every step is the shortest that satisfies the equations as they look from
// here, halved until it really comes nearer. Unknowns with a higher tag stay still as long as the others can do
// without them and needn't go much further for it. The iteration ends when the residual is tiny, or within the
// tolerance and no longer falling: figures of a few hundred units can't come closer than their coordinates are exact.
//
// Most of the time goes into slopes and their factorisation. So they serve again as long as the place is nearly the
// same: for the last steps of a run, and for the first one of the next when a drag goes on.
class DPKEPNewton {
public:
    enum Outcome { Converged, Stuck, Stopped };
    using AbortCallback = int (*)(void* userData);

    DPKEPNewton(DPKEPSystem& system, AbortCallback abort, void* userData)
        : system_(system),
          abort_(abort),
          userData_(userData),
          place_(system.UnknownCount(), -1),
          isFollowing_(system.DefinitionCount()) {}

    // Equations hold when no residual exceeds the tolerance. Also notes how large the system's values are now: that
    // limits how exact anything can become.
    void SetTolerance(double tolerance);
    // Whether a residual needs no improvement at all.
    bool IsTiny(double residual) const { return residual <= tiny_; }
    bool IsWithinTolerance(double residual) const { return residual <= tolerance_; }
    // Whether the caller wants the solve to end; asked once an iteration.
    bool IsToStop() const { return abort_ && abort_(userData_); }
    double WorstResidual(std::span<const int> equations) const;

    // Starts from the system's values and leaves the best ones found there.
    Outcome Run(const DPKEPBlockSolver::Block& block);
    // A few iterations, for a solution that must be near to be of use. If wanted, ends as soon as the equations
    // contradict each other.
    Outcome RunBriefly(const DPKEPBlockSolver::Block& block, bool contradictionsEndIt);
    // Puts back what the last run changed.
    void Undo();
    // Brings the block along with what has moved around it since it had the earlier values, as far as that is linear.
    void Accompany(const DPKEPBlockSolver::Block& block, const std::vector<double>& earlier);
    // Whether points that had better stay do so, as long as the others can do without them. A run that needs one of
    // them lets it go, and it may move from then on.
    void LetPointsRest(bool doRest) { doPointsRest_ = doRest; }
    // Whether the equations contradicted each other where the last run began, whatever moves.
    bool IsContradiction() const { return isContradiction_; }

private:
    static constexpr int RestingTag = 1; // of points: lengths had better stay even more

    struct State {
        double worst, squares;
        std::vector<double> values, right; // of the variables, and what the equations still miss
    };
    // What the step solver has factorised last.
    struct Slopes {
        bool serve = false;
        int heldAbove = 0;
        double off = 0; // how far the unknowns have gone from where the slopes were taken
    };

    void Enter(const DPKEPBlockSolver::Block& block);
    void EnterAnother(const DPKEPBlockSolver::Block& block);
    void Evaluate(const DPKEPBlockSolver::Block& block, State& state);
    void Restore(const std::vector<double>& values);
    bool Linearise(const DPKEPBlockSolver::Block& block);
    bool FindStep(const DPKEPBlockSolver::Block& block, bool mustSatisfy);
    int HeldAbove() const;
    int TagOf(int unknown) const;
    bool LetGo(const DPKEPBlockSolver::Block& block);
    void CallBack(const DPKEPBlockSolver::Block& block);
    bool StepHolding(const DPKEPBlockSolver::Block& block);
    bool StepSatisfies() const;
    double LongestWay() const;
    bool IsDetour();
    void Move(const DPKEPBlockSolver::Block& block, double factor);
    bool Try(const DPKEPBlockSolver::Block& block, double factor);
    bool StepByOldSlopes(const DPKEPBlockSolver::Block& block);
    void Begin(const DPKEPBlockSolver::Block& block);
    Outcome Iterate(const DPKEPBlockSolver::Block& block, int mostIterations, bool contradictionsEndIt);

    DPKEPSystem& system_;
    AbortCallback abort_;
    void* userData_;
    double tolerance_ = 1e-8, tiny_ = 1e-12;

    DPKEPStepSolver stepSolver_;
    // The block of the last run, which is often that of the next.
    std::vector<int> equations_, unknowns_;
    std::vector<int> place_;     // of an unknown in the block, -1 outside
    std::vector<int> variables_; // that the block moves; some more than once
    std::vector<int> following_; // definitions that depend on them, in ascending order
    std::vector<char> isFollowing_;
    std::vector<double> before_; // their values before the run
    double missing_ = 0;         // the largest residual then
    std::vector<int> levels_;    // tags to hold, the most first: every unknown above the level stays still
    bool doPointsRest_ = false, isContradiction_ = false;
    std::vector<char> isLetGo_; // by unknown: of a point that would rest but for the drag at hand
    std::vector<int> letGo_;    // in this run
    EPRows rows_;
    Slopes slopes_;
    std::vector<double> row_, step_;
    std::vector<std::pair<int, double>> around_; // variables that moved around the block, and where they are now
    std::vector<char> held_;
    State current_, trial_;
};
