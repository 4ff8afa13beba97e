#include "solver/foundation/DPKEPFront.h"

#include <cmath>

namespace {
// How far the starts lie from the drawn one, measured by how wrong the drawn one is.
constexpr double Perturbations[] = {0.0, 0.3, 1.0, 3.0};
} // namespace

DPKEPFront::DPKEPFront(DPKEPSystem& system, DPKEPNewton::AbortCallback abort, void* userData)
    : system_(system), newton_(system, abort, userData) {
    blocks_.Analyse(system);
    for (int e = 0; e < system.EquationCount(); ++e)
        if (system.UnknownsOf(e).empty()) withoutUnknowns_.push_back(e);
}

DPKEPFront::Result DPKEPFront::Solve() { return Solve(false); }
DPKEPFront::Result DPKEPFront::SolveBriefly() { return Solve(true); }

DPKEPFront::Result DPKEPFront::Solve(bool briefly) {
    start_ = system_.Values();
    newton_.SetTolerance(tolerance_);
    bool solved = newton_.IsWithinTolerance(newton_.WorstResidual(withoutUnknowns_));

    const bool isEdit = DoesLittleMiss();
    std::vector<char> failed(blocks_.Components().size(), 0);
    for (const Block& block : blocks_.Blocks()) {
        if (failed[block.component] || newton_.IsTiny(newton_.WorstResidual(block.equations))) continue;
        if (isEdit && !block.free) newton_.Accompany(block, start_); // the others move as little as they can
        DPKEPNewton::Outcome outcome = briefly ? newton_.Run(block) : SolveBlock(block);
        if (outcome == DPKEPNewton::Stuck) failed[block.component] = 1;
        if (outcome == DPKEPNewton::Stopped) {
            system_.SetValues(start_.data());
            return Aborted;
        }
    }
    for (const Block& component : blocks_.Components()) {
        if (!failed[component.component]) continue;
        system_.PutBack(component.unknowns, start_);
        DPKEPNewton::Outcome outcome = briefly ? newton_.Run(component) : SolveComponent(component);
        if (outcome == DPKEPNewton::Stuck) solved = false;
        if (outcome == DPKEPNewton::Stopped) {
            system_.SetValues(start_.data());
            return Aborted;
        }
    }
    return solved ? Solved : NotConverged;
}

// As after an edit. A first drawing is rough all over, and what follows from it is near.
bool DPKEPFront::DoesLittleMiss() const {
    constexpr int few = 3, share = 10;
    int missing = 0;
    for (int e = 0; e < system_.EquationCount(); ++e)
        missing += !newton_.IsWithinTolerance(std::fabs(system_.Residual(e)));
    return missing <= few || share * missing < system_.EquationCount();
}

// A block that is stuck where it has no slope may only need a push. More is left to the whole component, since the
// reason may lie in what earlier blocks have settled.
DPKEPNewton::Outcome DPKEPFront::SolveBlock(const Block& block) {
    const double wrong = newton_.WorstResidual(block.equations);
    DPKEPNewton::Outcome outcome = newton_.Run(block);
    if (outcome != DPKEPNewton::Stuck) return outcome;
    newton_.Undo();
    Perturb(block, wrong);
    return newton_.Run(block);
}

DPKEPNewton::Outcome DPKEPFront::SolveComponent(const Block& component) {
    const double wrong = newton_.WorstResidual(component.equations);
    std::vector<double> best = start_;
    double bestResidual = wrong;
    for (double perturbation : Perturbations) {
        system_.PutBack(component.unknowns, start_);
        if (perturbation > 0.0) Perturb(component, perturbation * wrong);
        DPKEPNewton::Outcome outcome = newton_.Run(component);
        if (outcome != DPKEPNewton::Stuck) return outcome;
        double residual = newton_.WorstResidual(component.equations);
        if (!(residual < bestResidual)) continue;
        bestResidual = residual;
        best = system_.Values();
    }
    system_.PutBack(component.unknowns, best);
    return DPKEPNewton::Stuck;
}

void DPKEPFront::Perturb(const Block& block, double scale) {
    if (!std::isfinite(scale)) scale = 1.0;
    for (int u : block.unknowns) {
        double seed = system_.Value(system_.VariablesOf(u)[0]) + u;
        system_.Move(u, scale * (std::sin(seed) + std::cos(seed)) / 2);
    }
    system_.Follow();
}
