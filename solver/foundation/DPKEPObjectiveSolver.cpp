#include "solver/foundation/DPKEPObjectiveSolver.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {
constexpr double MostStretch = 2;       // the farthest that anything had better go, by the way that is asked for
constexpr double MostRestStretch = 1.2; // the same when points rest
constexpr double MostSwing = 5;         // the same of the ends of lines then
constexpr double MostTurn = 0.15;       // the same for directions that no points hold
} // namespace

DPKEPObjectiveSolver::DPKEPObjectiveSolver(DPKEPSystem& system, int targetCount, DPKEPNewton::AbortCallback abort,
                                           void* userData)
    : system_(system),
      firstTarget_(system.EquationCount() - targetCount),
      newton_(system, abort, userData),
      descent_(system, newton_) {
    blocks_.Analyse(system);
}

void DPKEPObjectiveSolver::SetTolerance(double tolerance) {
    tolerance_ = tolerance;
    descent_.SetTolerance(tolerance);
}

DPKEPFront::Result DPKEPObjectiveSolver::Solve(Aim aim) {
    const std::vector<double> start = system_.Values();
    newton_.SetTolerance(tolerance_);
    NoteSizes();
    bool solved = true;
    for (const Block& all : blocks_.Components()) {
        // Equations are listed in ascending order, so the targets come last.
        auto middle = std::lower_bound(all.equations.begin(), all.equations.end(), firstTarget_);
        if (middle == all.equations.end()) continue; // nothing there is dragged
        Block constraints = all;
        constraints.equations = {all.equations.begin(), middle};
        constraints.free = constraints.equations.size() < all.unknowns.size();
        DPKEPNewton::Outcome outcome = SolveComponent(all, constraints, {middle, all.equations.end()}, aim);
        if (outcome == DPKEPNewton::Stopped) {
            system_.SetValues(start.data());
            return DPKEPFront::Aborted;
        }
        if (outcome == DPKEPNewton::Stuck) solved = false;
    }
    left_ = system_.Values();
    return solved ? DPKEPFront::Solved : DPKEPFront::NotConverged;
}

// A hand moves by small steps: from one to the next, nothing ever seems to vanish. Where a size isn't what the last
// step left, it has been edited, and counts from there.
void DPKEPObjectiveSolver::NoteSizes() {
    constexpr double edit = 1e-3; // as a part of the size
    std::vector<double> drawn = system_.Values();
    for (int unknown = 0; unknown < system_.UnknownCount() && !left_.empty(); ++unknown) {
        const int size = system_.Tag(unknown) > 0 ? system_.PlainVariable(unknown) : -1;
        if (size >= 0 && std::fabs(drawn[size] - left_[size]) <= edit * std::fabs(left_[size]))
            drawn[size] = drawn_[size];
    }
    drawn_ = std::move(drawn);
}

DPKEPNewton::Outcome DPKEPObjectiveSolver::SolveComponent(const Block& all, const Block& constraints,
                                                          std::span<const int> targets, Aim aim) {
    if (const double missing = newton_.WorstResidual(constraints.equations); !newton_.IsWithinTolerance(missing)) {
        const bool isGentle = aim == Aim::ReachGently;
        // Where the constraints miss by more than the hand has to go, no short step begins.
        if (isGentle && missing > MostStretch * newton_.WorstResidual(targets)) return DPKEPNewton::Stuck;
        DPKEPNewton::Outcome outcome = isGentle ? newton_.RunBriefly(constraints, true) : newton_.Run(constraints);
        if (outcome != DPKEPNewton::Converged) return outcome;
    }
    if (newton_.IsTiny(newton_.WorstResidual(targets))) return DPKEPNewton::Converged;

    const std::vector<double> before = system_.Values();
    const double wanted = newton_.WorstResidual(targets);
    DPKEPNewton::Outcome outcome = SolveNearby(targets, wanted);
    if (outcome == DPKEPNewton::Stuck) {
        Block reached = all;
        reached.free = constraints.free; // targets that repeat each other take no freedom
        const Block nearestFirst = surroundings_.at(targets.front()).AsBlock();
        if (nearestFirst.unknowns.size() == all.unknowns.size()) reached.unknowns = nearestFirst.unknowns;
        outcome = Reach(reached, wanted, aim == Aim::Reach);
        if (outcome == DPKEPNewton::Converged) surroundings_.at(targets.front()).NoteStep();
    }
    if (aim == Aim::Reach) return outcome;
    if (outcome == DPKEPNewton::Stuck && aim == Aim::ComeNear) outcome = descent_.Run(constraints, targets);
    const bool isAnyLost = system_.IsAnyLengthLost(drawn_) || system_.IsAnyLengthLost(before);
    if (outcome != DPKEPNewton::Converged || !isAnyLost || !system_.IsAnyLengthLost(SizesToKeep(targets, before)))
        return outcome;
    // Nobody drags a circle to make it vanish: sizes stay. Where that can't be, the target is missed.
    system_.PutBack(all.unknowns, before);
    std::vector<int> others(all.unknowns.begin(), all.unknowns.end());
    std::erase_if(others, [this](int unknown) { return system_.Tag(unknown) > 0; });
    Block sized = all;
    sized.unknowns = others;
    outcome = newton_.RunBriefly(sized, true);
    if (outcome == DPKEPNewton::Stopped) return outcome;
    if (outcome == DPKEPNewton::Converged && !IsStretched(sized, MostStretch * wanted, before)) return outcome;
    newton_.Undo();
    if (aim == Aim::ReachGently) return DPKEPNewton::Stuck;
    sized.equations = constraints.equations;
    return descent_.Run(sized, targets);
}

// As they were when the drag began. But who drags no more than a point may want to make what it lies on small, step by
// step.
std::vector<double> DPKEPObjectiveSolver::SizesToKeep(std::span<const int> targets,
                                                      const std::vector<double>& before) const {
    constexpr std::size_t ofAPoint = 2;
    std::vector<double> sizes = drawn_;
    if (targets.size() > ofAPoint) return sizes;
    std::vector<int> lengths;
    const auto letGo = [&](int equation) {
        for (int unknown : system_.UnknownsOf(equation))
            if (const int size = system_.PlainVariable(unknown); size >= 0 && system_.IsLength(size)) {
                sizes[size] = before[size];
                lengths.push_back(unknown);
            }
    };
    for (int target : targets) {
        const auto place =
            system_.DefinitionsIn(target); // of a point in a body: not all that speaks of the body counts
        for (int unknown : system_.UnknownsOf(target))
            for (int equation : system_.EquationsOf(unknown))
                if (std::ranges::includes(system_.DefinitionsIn(equation), place)) letGo(equation);
    }
    // A circle's radius equals the distance of the point from its centre.
    for (int length : std::exchange(lengths, {}))
        for (int equation : system_.EquationsOf(length)) letGo(equation);
    return sizes;
}

// By small steps, nothing goes farther than it must. Where points that rest send others far off, they come along from
// then on.
DPKEPNewton::Outcome DPKEPObjectiveSolver::Reach(const Block& block, double wanted, bool mayStretch) {
    const std::vector<double> before = system_.Values();
    constexpr std::size_t mostUnknowns = 150; // where more may move, the attempt costs more than it brings
    if (doPointsRest_ && !isRestInTheWay_ && block.unknowns.size() <= mostUnknowns) {
        newton_.LetPointsRest(true);
        const DPKEPNewton::Outcome outcome = newton_.RunBriefly(block, true);
        newton_.LetPointsRest(false);
        if (outcome == DPKEPNewton::Stopped) return outcome;
        if (outcome == DPKEPNewton::Converged) {
            isRestInTheWay_ =
                IsStretched(block, MostRestStretch * wanted, before) || IsAnySwung(block, MostSwing * wanted, before);
            if (!isRestInTheWay_) return outcome;
        }
        newton_.Undo();
        if (newton_.IsContradiction()) return DPKEPNewton::Stuck;
    }
    const DPKEPNewton::Outcome outcome = newton_.RunBriefly(block, true);
    if (outcome == DPKEPNewton::Stopped) return outcome;
    if (outcome == DPKEPNewton::Converged && (mayStretch || !IsStretched(block, MostStretch * wanted, before)))
        return outcome;
    newton_.Undo();
    return DPKEPNewton::Stuck;
}

DPKEPNewton::Outcome DPKEPObjectiveSolver::SolveNearby(std::span<const int> targets, double wanted) {
    DPKEPSurroundings& around = surroundings_.try_emplace(targets.front(), system_, targets).first->second;
    for (; !around.IsAll(); around.Widen()) {
        const DPKEPNewton::Outcome outcome = Reach(around.AsBlock(), wanted, false);
        if (outcome == DPKEPNewton::Converged) around.NoteStep();
        if (outcome != DPKEPNewton::Stuck) return outcome;
    }
    return DPKEPNewton::Stuck;
}

// Whether a point or a length goes much further than what is dragged: then more had better move, each by less.
bool DPKEPObjectiveSolver::IsStretched(const Block& block, double most, const std::vector<double>& before) const {
    return system_.FarthestWay(block.unknowns, before) > most || std::ranges::any_of(block.unknowns, [&](int unknown) {
               return system_.LooseTurn(unknown, before) > MostTurn;
           });
}

bool DPKEPObjectiveSolver::IsAnySwung(const Block& block, double most, const std::vector<double>& before) const {
    return std::ranges::any_of(block.unknowns, [&](int unknown) { return system_.Swing(unknown, before) > most; });
}
