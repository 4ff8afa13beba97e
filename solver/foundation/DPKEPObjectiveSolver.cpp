#include "solver/foundation/DPKEPObjectiveSolver.h"

#include "solver/foundation/sparse.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {
constexpr int MostSteps = 100;
constexpr double LeastStiffness = 1e-6, MostStiffness = 1e10; // what H is raised by; the targets themselves have 1
constexpr double Regularisation = 1e-11;
constexpr double Worthwhile = 0.1;      // a step or gain, as a part of the tolerance: less can't be told from rounding
constexpr double MostStretch = 2;       // the farthest that anything had better go, by the way that is asked for
constexpr double MostRestStretch = 1.2; // the same when points rest
constexpr double MostSwing = 5;         // the same of the ends of lines then
constexpr double MostTurn = 0.15;       // the same for directions that no points hold
constexpr int MostPushes = 3;
constexpr double PushLength = 1e-3;
} // namespace

// The conditions of Lagrange at one place. From one place to the next, other numbers stand in the same matrix.
struct DPKEPObjectiveSolver::Conditions {
    std::vector<int> place; // of an unknown in the component, -1 outside
    Vector forces, right, step;

    void Build(DPKEPSystem& system, const Block& constraints, std::span<const int> targets);
    // False when the step would lead to a saddle or a maximum.
    bool Solve(double stiffness);

private:
    void Add(int row, int column, double value) {
        if (row >= column && column >= 0) entries_.push_back({row, column, value});
    }
    bool AreArranged() const;
    void Arrange(int unknowns, int equations);

    std::vector<double> slopes_;
    std::vector<EPEntry> curvature_;
    std::vector<EPEntry> entries_;  // of the lower half, all but the stiffness; several for one place add up
    std::vector<EPEntry> arranged_; // those for which the matrix was laid out
    std::vector<int> places_;       // where these stand among its values
    std::vector<int> diagonal_;     // and the unknowns themselves
    std::vector<double> sums_;      // the values without stiffness
    SparseMatrix matrix_;
    Eigen::SimplicialLDLT<SparseMatrix> factorisation_;
};

void DPKEPObjectiveSolver::Conditions::Build(DPKEPSystem& system, const Block& constraints,
                                             std::span<const int> targets) {
    const int n = static_cast<int>(constraints.unknowns.size()), m = static_cast<int>(constraints.equations.size());
    entries_.clear();
    curvature_.clear();
    right = Vector::Zero(n + m);
    auto addSlopes = [&](int equation, auto use) {
        auto unknowns = system.UnknownsOf(equation);
        slopes_.resize(unknowns.size());
        system.Slopes(equation, slopes_.data());
        for (size_t i = 0; i < unknowns.size(); ++i)
            if (place[unknowns[i]] >= 0) use(place[unknowns[i]], slopes_[i]); // all others stay
    };
    for (int t : targets) {
        double distance = system.Residual(t);
        std::vector<std::pair<int, double>> row;
        addSlopes(t, [&](int i, double slope) { row.emplace_back(i, slope); });
        for (auto [i, a] : row) {
            right[i] -= distance * a;
            for (auto [j, b] : row) Add(i, j, a * b);
        }
        system.AddCurvature(t, distance, curvature_);
    }
    for (int k = 0; k < m; ++k) {
        addSlopes(constraints.equations[k], [&](int i, double slope) { Add(n + k, i, slope); });
        // Also where no force acts yet, so that the pattern stays the same.
        system.AddCurvature(constraints.equations[k], forces[k], curvature_);
        Add(n + k, n + k, -Regularisation);
    }
    for (const EPEntry& e : curvature_) Add(place[e.row], place[e.column], e.value);

    if (!AreArranged()) Arrange(n, m);
    sums_.assign(matrix_.nonZeros(), 0.0);
    for (size_t i = 0; i < entries_.size(); ++i) sums_[places_[i]] += entries_[i].value;
}

bool DPKEPObjectiveSolver::Conditions::AreArranged() const {
    return std::ranges::equal(
        entries_, arranged_, [](const EPEntry& a, const EPEntry& b) { return a.row == b.row && a.column == b.column; });
}

void DPKEPObjectiveSolver::Conditions::Arrange(int unknowns, int equations) {
    std::vector<Eigen::Triplet<double>> triplets;
    for (const EPEntry& e : entries_) triplets.emplace_back(e.row, e.column, 0.0);
    for (int i = 0; i < unknowns; ++i) triplets.emplace_back(i, i, 0.0);
    matrix_.resize(unknowns + equations, unknowns + equations);
    matrix_.setFromTriplets(triplets.begin(), triplets.end());
    factorisation_.analyzePattern(matrix_);

    const int *starts = matrix_.outerIndexPtr(), *rows = matrix_.innerIndexPtr();
    const auto placeOf = [&](int row, int column) {
        return static_cast<int>(std::lower_bound(rows + starts[column], rows + starts[column + 1], row) - rows);
    };
    places_.clear();
    for (const EPEntry& e : entries_) places_.push_back(placeOf(e.row, e.column));
    diagonal_.clear();
    for (int i = 0; i < unknowns; ++i) diagonal_.push_back(placeOf(i, i));
    arranged_ = entries_;
}

bool DPKEPObjectiveSolver::Conditions::Solve(double stiffness) {
    std::copy(sums_.begin(), sums_.end(), matrix_.valuePtr());
    for (const int place : diagonal_) matrix_.valuePtr()[place] += stiffness;
    factorisation_.factorize(matrix_);
    if (factorisation_.info() != Eigen::Success) return false;
    if ((factorisation_.vectorD().array() > 0.0).count() != std::ssize(diagonal_)) return false;
    step = factorisation_.solve(right);
    return step.allFinite();
}

DPKEPObjectiveSolver::DPKEPObjectiveSolver(DPKEPSystem& system, int targetCount, DPKEPNewton::AbortCallback abort,
                                           void* userData)
    : system_(system),
      firstTarget_(system.EquationCount() - targetCount),
      newton_(system, abort, userData),
      conditions_(std::make_unique<Conditions>()) {
    blocks_.Analyse(system);
    conditions_->place.assign(system.UnknownCount(), -1);
}

DPKEPObjectiveSolver::~DPKEPObjectiveSolver() = default;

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

void DPKEPObjectiveSolver::GoTowards(const std::vector<double>& values, double most) {
    std::vector<char> takesPart(system_.EquationCount());
    for (const Block& all : blocks_.Components()) {
        if (all.equations.empty() || all.equations.back() < firstTarget_) continue; // nothing there is dragged
        std::vector<int> unknowns, equations;
        for (int unknown : all.unknowns) {
            if (std::fabs(system_.WayTo(unknown, values)) <= tolerance_) continue;
            unknowns.push_back(unknown);
            for (int equation : system_.EquationsOf(unknown))
                if (!std::exchange(takesPart[equation], true)) equations.push_back(equation);
        }
        if (unknowns.empty()) continue;
        Block away = all;
        away.unknowns = unknowns;
        away.equations = equations;
        newton_.GoTowards(away, values, most);
    }
    left_ = system_.Values();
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
    if (outcome == DPKEPNewton::Stuck && aim == Aim::ComeNear) outcome = Descend(constraints, targets);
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
    return Descend(sized, targets);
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
    return FarthestWay(block, before) > most || std::ranges::any_of(block.unknowns, [&](int unknown) {
               return system_.LooseTurn(unknown, before) > MostTurn;
           });
}

double DPKEPObjectiveSolver::FarthestWay(const Block& block, const std::vector<double>& before) const {
    double farthest = 0;
    const auto count = [&](int variable) {
        farthest = std::max(farthest, std::fabs(system_.Values()[variable] - before[variable]));
    };
    for (int unknown : block.unknowns) {
        if (const int variable = system_.PlainVariable(unknown); variable >= 0) count(variable);
        for (int definition : system_.DefinitionsOf(unknown))
            if (system_.IsPlace(definition)) count(system_.DefinedBy(definition));
    }
    return farthest;
}

bool DPKEPObjectiveSolver::IsAnySwung(const Block& block, double most, const std::vector<double>& before) const {
    return std::ranges::any_of(block.unknowns, [&](int unknown) { return system_.Swing(unknown, before) > most; });
}

double DPKEPObjectiveSolver::Sum(std::span<const int> targets) const {
    double sum = 0.0;
    for (int t : targets) sum += system_.Residual(t) * system_.Residual(t);
    return sum;
}

DPKEPNewton::Outcome DPKEPObjectiveSolver::Descend(const Block& constraints, std::span<const int> targets) {
    for (size_t i = 0; i < constraints.unknowns.size(); ++i)
        conditions_->place[constraints.unknowns[i]] = static_cast<int>(i);
    conditions_->forces = Vector::Zero(static_cast<int>(constraints.equations.size()));
    const double longest = MostStretch * newton_.WorstResidual(targets);
    const std::vector<double> begun = system_.Values();

    DPKEPNewton::Outcome outcome = DPKEPNewton::Converged;
    double stiffness = LeastStiffness;
    int pushes = 0, mostPushes = MostPushes;
    for (int i = 0; i < MostSteps && outcome != DPKEPNewton::Stopped; ++i) {
        if (newton_.IsToStop()) {
            outcome = DPKEPNewton::Stopped;
            break;
        }
        const double before = std::sqrt(Sum(targets));
        if (before < Worthwhile * tolerance_) break; // they are met
        const double left = mostWay_ - FarthestWay(constraints, begun);
        if (left < Worthwhile * mostWay_) break; // the next step of the hand goes on
        outcome = Step(constraints, targets, std::min(longest, left), stiffness);
        if (before - std::sqrt(Sum(targets)) >= Worthwhile * tolerance_) {
            mostPushes = 1; // who came here downhill is hardly on a saddle
            continue;
        }
        if (outcome == DPKEPNewton::Stopped || pushes++ >= mostPushes || !IsSaddle(constraints, targets)) break;
        Push(constraints);
        stiffness = LeastStiffness;
    }
    for (int u : constraints.unknowns) conditions_->place[u] = -1;
    return outcome == DPKEPNewton::Stopped ? outcome : DPKEPNewton::Converged;
}

// One step to a lower sum, or none when there is none; H is raised until it works.
DPKEPNewton::Outcome DPKEPObjectiveSolver::Step(const Block& constraints, std::span<const int> targets, double longest,
                                                double& stiffness) {
    const int n = static_cast<int>(constraints.unknowns.size()), m = static_cast<int>(constraints.equations.size());
    const double sum = Sum(targets);
    const std::vector<double> here = system_.Values();
    conditions_->Build(system_, constraints, targets);
    constexpr double stiffer = 4, tooLong = 1.5;
    for (; stiffness < MostStiffness; stiffness *= stiffer) {
        if (!conditions_->Solve(stiffness)) continue;
        const double length = conditions_->step.head(n).cwiseAbs().maxCoeff();
        if (length > tooLong * longest) continue;
        const double part = length > longest ? longest / length : 1;
        for (int k = 0; k < n; ++k) system_.Move(constraints.unknowns[k], part * conditions_->step[k]);
        system_.Follow();
        DPKEPNewton::Outcome outcome = newton_.RunBriefly(constraints, false);
        if (outcome == DPKEPNewton::Stopped) return outcome;
        const bool lower = outcome == DPKEPNewton::Converged && Sum(targets) < sum;
        if (!lower) system_.PutBack(constraints.unknowns, here);
        if (lower || length < Worthwhile * tolerance_) {
            conditions_->forces = conditions_->step.tail(m);
            stiffness = std::max(stiffness / stiffer, LeastStiffness);
            return DPKEPNewton::Converged;
        }
    }
    return DPKEPNewton::Stuck;
}

// A place without slope can be the farthest instead of the nearest: a crank that points straight away from its target.
bool DPKEPObjectiveSolver::IsSaddle(const Block& constraints, std::span<const int> targets) {
    conditions_->Build(system_, constraints, targets);
    return !conditions_->Solve(LeastStiffness);
}

void DPKEPObjectiveSolver::Push(const Block& constraints) {
    const std::vector<double> here = system_.Values();
    for (int u : constraints.unknowns) system_.Move(u, PushLength * std::cos(u));
    system_.Follow();
    if (newton_.RunBriefly(constraints, false) != DPKEPNewton::Converged) system_.PutBack(constraints.unknowns, here);
}
