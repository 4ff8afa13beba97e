/*
 * Solves the same system for one step of a drag after another and measures how far its places
 * move. Solve loads the start values, derives levers and target lines from them and runs the
 * solver, at once or in parts of the way to the targets. The outcome stays in the system, where
 * Found reads it until the next Solve replaces it.
 */
#include "solver/foundation/DPKEPDragging.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Members are initialised in the order of their declaration, so system_ must stay ahead of
// solver_, which is built from it.
DPKEPDragging::DPKEPDragging(std::unique_ptr<DPKEPSystem> system, const DPKEPFigure& figure, DPKEPTargets& targets,
                             double precision, DPKEPNewton::AbortCallback abort, void* userData)
    : system_(std::move(system)),
      figure_(figure),
      targets_(targets),
      precision_(precision),
      solver_(*system_, targets.Count(), abort, userData) {
    solver_.SetTolerance(precision);
    for (int unknown = 0; unknown < system_->UnknownCount(); ++unknown)
        if (const int variable = system_->PlainVariable(unknown); variable >= 0 && !system_->IsDerived(unknown))
            places_.push_back(variable);
    for (int definition = 0; definition < system_->DefinitionCount(); ++definition)
        if (system_->IsPlace(definition)) places_.push_back(system_->DefinedBy(definition));
    for (int equation = 0; equation < system_->EquationCount(); ++equation)
        if (system_->IsLimit(equation)) hasLimits_ = true;
}

DPKEPFront::Result DPKEPDragging::Solve(const Values& from, Aim aim) {
    system_->SetValues(from.data());
    // SetLevers reads the values of the system, so they have to be set first.
    targets_.PlaceLines(figure_.SetLevers(*system_));
    if (aim != Aim::ReachGently) return solver_.Solve(aim);
    if (hasLimits_) return reachInParts(from); // at once, it may come out on the other side of an arc
    const DPKEPFront::Result result = solver_.Solve(aim);
    return result == DPKEPFront::NotConverged && !IsLarge() ? reachInParts(from) : result;
}

// Things turn on a long way: where it is too much for Newton's method at once, it can often be gone in parts.
DPKEPFront::Result DPKEPDragging::reachInParts(const Values& from) {
    constexpr int mostParts = 12, mostFailures = 3;
    const DPKEPTargets::Way way = targets_.WayFrom(from);
    double gone = 0, part = 0.25;
    DPKEPFront::Result result = DPKEPFront::NotConverged;
    // If all goes well, the ends are 0.25, 0.75 and 1, in three solves. A failure at 0.25 is
    // followed by a try at 0.0625. Failures are counted over the whole way, not in a row.
    for (int tried = 0, failed = 0; tried < mostParts && failed < mostFailures && gone < 1; ++tried) {
        const double next = std::min(gone + part, 1.0);
        targets_.AimAt(way, next);
        result = solver_.Solve(Aim::ReachGently);
        if (result == DPKEPFront::Aborted) break;
        if (result == DPKEPFront::Solved) {
            gone = next;
            part *= 2;
            // The levers depend on where things lie, and the solved part has moved them.
            figure_.SetLevers(*system_);
        } else {
            part /= 4;
            ++failed;
        }
    }
    // Reached after an abort too, so the targets are never left at a part of the way.
    targets_.AimAt(way, 1);
    return result == DPKEPFront::Solved && gone < 1 ? DPKEPFront::NotConverged : result;
}

DPKEPDragging::Values DPKEPDragging::Fitted(Values earlier, const Values& drawn) const {
    for (int variable = 0; variable < static_cast<int>(system_->Values().size()); ++variable)
        if (system_->IsKnown(variable)) earlier[variable] = drawn[variable];
    // Comes after the known values are put in, so that the frames fit the mixture and not the
    // earlier state.
    figure_.FitBodies(earlier);
    return earlier;
}

double DPKEPDragging::WayBetween(const Values& one, const Values& other) const {
    double farthest = 0;
    // Coordinates count singly: a point moved by (3, 4) has gone 4, not 5.
    for (int variable : places_) farthest = std::max(farthest, std::fabs(one[variable] - other[variable]));
    return farthest;
}
