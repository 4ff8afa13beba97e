#pragma once

#include "solver/foundation/DPKEPObjectiveSolver.h"
#include "solver/foundation/DPKEPTargets.h"

#include <memory>
#include <vector>

// The system of a problem that is dragged, and how its places are measured. It serves all steps of a drag
// (DPKEPDragStep).
class DPKEPDragging {
public:
    using Values = std::vector<double>;
    using Aim = DPKEPObjectiveSolver::Aim;

    // The last equations of the system are the targets.
    DPKEPDragging(std::unique_ptr<DPKEPSystem> system, const DPKEPFigure& figure, DPKEPTargets& targets,
                  double precision, DPKEPNewton::AbortCallback abort, void* userData);

    DPKEPObjectiveSolver& Solver() { return solver_; }
    DPKEPTargets& Targets() { return targets_; }
    // From these values to the system's.
    DPKEPFront::Result Solve(const Values& from, Aim aim);
    const Values& Found() const { return system_->Values(); }

    // Values of an earlier step as they are seen now: what is known stays as it is drawn, and bodies lie where their
    // parts do.
    Values Fitted(Values earlier, const Values& drawn) const;

    double Precision() const { return precision_; }
    // A hand would wait if each step were solved several times.
    bool IsLarge() const { return system_->Values().size() > ManyVariables; }
    double SizeOf(const Values& values) const { return figure_.SizeOf(values); }
    // The farthest that a point goes, or a length changes.
    double WayBetween(const Values& one, const Values& other) const;

private:
    static constexpr std::size_t ManyVariables = 600;

    DPKEPFront::Result reachInParts(const Values& from);

    std::unique_ptr<DPKEPSystem> system_;
    const DPKEPFigure& figure_;
    DPKEPTargets& targets_;
    const double precision_;
    DPKEPObjectiveSolver solver_;
    std::vector<int> places_; // variables that are coordinates of points, or lengths
    bool hasLimits_ = false;
};
