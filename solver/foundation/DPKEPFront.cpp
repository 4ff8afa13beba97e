#include "solver/foundation/DPKEPFront.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double FarStart = 1.0, NearStart = 0.01;
constexpr int MostRelaxations = 50;
} // namespace

DPKEPFront::DPKEPFront(DPKEPSystem& system, DPKEPNewton::AbortCallback abort, void* userData)
    : system_(system), newton_(system, abort, userData) {
    blocks_.Analyse(system);
    for (int e = 0; e < system.EquationCount(); ++e)
        if (system.UnknownsOf(e).empty()) withoutUnknowns_.push_back(e);
}

DPKEPFront::Result DPKEPFront::Solve() {
    start_ = system_.Values();
    bool solved = newton_.IsWithinTolerance(newton_.WorstResidual(withoutUnknowns_));

    std::vector<int> blockCount(blocks_.Components().size(), 0);
    std::vector<char> failed(blocks_.Components().size(), 0);
    for (const Block& block : blocks_.Blocks()) {
        ++blockCount[block.component];
        if (failed[block.component] || newton_.IsTiny(newton_.WorstResidual(block.equations))) continue;
        DPKEPNewton::Outcome outcome = SolveBlock(block);
        if (outcome == DPKEPNewton::Stuck) failed[block.component] = 1;
        if (outcome == DPKEPNewton::Stopped) {
            system_.SetValues(start_.data());
            return Aborted;
        }
    }
    for (const Block& component : blocks_.Components()) {
        if (!failed[component.component]) continue;
        SetValues(component, start_);
        DPKEPNewton::Outcome outcome = SolveComponent(component, blockCount[component.component] == 1);
        if (outcome == DPKEPNewton::Stuck) solved = false;
        if (outcome == DPKEPNewton::Stopped) {
            system_.SetValues(start_.data());
            return Aborted;
        }
    }
    return solved ? Solved : NotConverged;
}

DPKEPNewton::Outcome DPKEPFront::SolveBlock(const Block& block) {
    DPKEPNewton::Outcome outcome = newton_.Run(block);
    if (outcome != DPKEPNewton::Stuck) return outcome;
    newton_.Undo();
    Perturb(block, FarStart);
    return newton_.Run(block);
}

DPKEPNewton::Outcome DPKEPFront::SolveComponent(const Block& component, bool wasOneBlock) {
    std::vector<double> best = start_;
    double bestResidual = newton_.WorstResidual(component.equations);

    struct Attempt {
        double perturbation;
        bool relax;
    };
    const Attempt attempts[] = {{0.0, false}, {FarStart, false}, {0.0, true}, {NearStart, true}};
    for (const Attempt& attempt : attempts) {
        if (wasOneBlock && !attempt.relax) continue; // has just been tried
        SetValues(component, start_);
        if (attempt.perturbation > 0.0) Perturb(component, attempt.perturbation);
        if (attempt.relax) Relax(component);
        DPKEPNewton::Outcome outcome = newton_.Run(component);
        if (outcome != DPKEPNewton::Stuck) return outcome;
        double residual = newton_.WorstResidual(component.equations);
        if (residual < bestResidual) {
            bestResidual = residual;
            best = system_.Values();
        }
    }
    SetValues(component, best);
    return DPKEPNewton::Stuck;
}

void DPKEPFront::SetValues(const Block& block, const std::vector<double>& values) {
    for (int u : block.unknowns)
        for (int v : system_.VariablesOf(u)) system_.Value(v) = values[v];
}

void DPKEPFront::Perturb(const Block& block, double scale) {
    for (int u : block.unknowns) {
        double seed = system_.Value(system_.VariablesOf(u)[0]) + u;
        system_.Move(u, scale * (std::sin(seed) + std::cos(seed)) / 2);
    }
}

void DPKEPFront::Relax(const Block& component) {
    std::vector<double> slopes;
    for (int i = 0; i < MostRelaxations; ++i) {
        int worst = component.equations[0];
        for (int e : component.equations)
            if (std::fabs(system_.Residual(e)) > std::fabs(system_.Residual(worst))) worst = e;
        if (newton_.IsWithinTolerance(std::fabs(system_.Residual(worst)))) return;

        auto unknowns = system_.UnknownsOf(worst);
        slopes.resize(unknowns.size());
        system_.Slopes(worst, slopes.data());
        bool moved = false;
        for (size_t k = 0; k < unknowns.size() && !moved; ++k) moved = RelaxOne(worst, unknowns[k], slopes[k]);
        if (!moved) return;
    }
}

bool DPKEPFront::RelaxOne(int equation, int unknown, double slope) {
    double step = -system_.Residual(equation) / slope;
    if (!std::isfinite(step)) return false;
    std::vector<double> residuals, values;
    for (int e : system_.EquationsOf(unknown)) residuals.push_back(std::fabs(system_.Residual(e)));
    for (int v : system_.VariablesOf(unknown)) values.push_back(system_.Values()[v]);

    const double before = std::fabs(system_.Residual(equation));
    system_.Move(unknown, step);
    bool better = std::fabs(system_.Residual(equation)) < before;
    const double* old = residuals.data();
    for (int e : system_.EquationsOf(unknown)) better = better && std::fabs(system_.Residual(e)) <= *old++;
    if (better) return true;
    old = values.data();
    for (int v : system_.VariablesOf(unknown)) system_.Value(v) = *old++;
    return false;
}
