#include "solver/foundation/DPKEPDescent.h"

#include "solver/foundation/sparse.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {
constexpr int MostAttempts = 60;                              // at a step, in a run
constexpr double LeastStiffness = 1e-6, MostStiffness = 1e10; // the targets themselves have 1
constexpr double Regularisation = 1e-11;
constexpr double Worthwhile = 0.1; // a step or gain, as a part of the tolerance: less can't be told from rounding
constexpr double MostStretch = 2;  // the longest step, by the way that is asked for
constexpr int MostIdle = 3;
constexpr int MostPushes = 3;
constexpr double PushLength = 1e-3;
} // namespace

// The conditions of Lagrange at one place. From one place to the next, other numbers stand in the same matrix.
class DPKEPDescent::Conditions {
public:
    explicit Conditions(DPKEPSystem& system) : system_(system), place_(system.UnknownCount(), -1) {}

    void Enter(const Block& constraints, std::span<const int> targets);
    void Leave();

    double Sum() const; // of the targets' squares

    void Build();
    // False when the step would lead to a saddle or a maximum.
    bool Solve(double stiffness);
    // Whether a limit has joined or left the others because of the step, which then is another.
    bool ChangeLimit();

    double StepLength() const { return step_.head(unknownCount()).cwiseAbs().maxCoeff(); }
    double Part(int unknown) const { return step_[unknown]; }
    // By how much the step lets the sum fall if that is as it looks from here.
    double Promised(double stiffness) const {
        const auto step = step_.head(unknownCount());
        return step.dot(right_.head(unknownCount())) + stiffness * step.squaredNorm();
    }
    void KeepForces() { forces_ = step_.tail(equationCount()); }

private:
    int unknownCount() const { return static_cast<int>(constraints_.unknowns.size()); }
    int equationCount() const { return static_cast<int>(constraints_.equations.size()); }
    void addTarget(int target);
    template <class Use>
    void visitSlopes(int equation, const Use& use);
    bool doesStepBreak(int limit);
    void add(int row, int column, double value) {
        if (row >= column && column >= 0) entries_.push_back({row, column, value});
    }
    bool areArranged() const;
    void arrange();

    DPKEPSystem& system_;
    Block constraints_{};
    std::span<const int> targets_;
    std::vector<int> limits_; // places among the equations
    std::vector<int> place_;  // of an unknown in the block, -1 outside
    Vector forces_, right_, step_;

    std::vector<double> slopes_;
    std::vector<std::pair<int, double>> row_;
    std::vector<EPEntry> curvature_;
    std::vector<EPEntry> entries_;  // of the lower half, all but the stiffness; several for one place add up
    std::vector<EPEntry> arranged_; // those for which the matrix was laid out
    std::vector<int> places_;       // where these stand among its values
    std::vector<int> diagonal_;     // and the unknowns themselves
    std::vector<double> sums_;      // the values without stiffness
    SparseMatrix matrix_;
    Eigen::SimplicialLDLT<SparseMatrix> factorisation_;
};

void DPKEPDescent::Conditions::Enter(const Block& constraints, std::span<const int> targets) {
    constraints_ = constraints;
    targets_ = targets;
    for (int i = 0; i < unknownCount(); ++i) place_[constraints_.unknowns[i]] = i;
    forces_ = Vector::Zero(equationCount());
    limits_.clear();
    for (int k = 0; k < equationCount(); ++k)
        if (system_.IsLimit(constraints_.equations[k])) limits_.push_back(k);
}

void DPKEPDescent::Conditions::Leave() {
    for (const int unknown : constraints_.unknowns) place_[unknown] = -1;
    for (const int limit : limits_) system_.Press(constraints_.equations[limit], false);
}

double DPKEPDescent::Conditions::Sum() const {
    double sum = 0;
    for (const int target : targets_) sum += system_.Residual(target) * system_.Residual(target);
    return sum;
}

template <class Use>
void DPKEPDescent::Conditions::visitSlopes(int equation, const Use& use) {
    const auto unknowns = system_.UnknownsOf(equation);
    slopes_.resize(unknowns.size());
    system_.Slopes(equation, slopes_.data());
    for (std::size_t i = 0; i < unknowns.size(); ++i)
        if (place_[unknowns[i]] >= 0) use(place_[unknowns[i]], slopes_[i]); // all others stay
}

void DPKEPDescent::Conditions::Build() {
    const int n = unknownCount();
    entries_.clear();
    curvature_.clear();
    right_ = Vector::Zero(n + equationCount());
    for (const int target : targets_) addTarget(target);
    for (int k = 0; k < equationCount(); ++k) {
        const int equation = constraints_.equations[k];
        visitSlopes(equation, [&](int i, double slope) { add(n + k, i, slope); });
        // Also where no force acts yet, so that the pattern stays the same.
        system_.AddCurvature(equation, forces_[k], curvature_);
        add(n + k, n + k, -Regularisation);
    }
    for (const int limit : limits_) right_[n + limit] = -system_.Residual(constraints_.equations[limit]);
    for (const EPEntry& e : curvature_) add(place_[e.row], place_[e.column], e.value);

    if (!areArranged()) arrange();
    sums_.assign(matrix_.nonZeros(), 0.0);
    for (std::size_t i = 0; i < entries_.size(); ++i) sums_[places_[i]] += entries_[i].value;
}

void DPKEPDescent::Conditions::addTarget(int target) {
    const double distance = system_.Residual(target);
    row_.clear();
    visitSlopes(target, [&](int i, double slope) { row_.emplace_back(i, slope); });
    for (const auto& [i, a] : row_) {
        right_[i] -= distance * a;
        for (const auto& [j, b] : row_) add(i, j, a * b);
    }
    system_.AddCurvature(target, distance, curvature_);
}

bool DPKEPDescent::Conditions::areArranged() const {
    return std::ranges::equal(
        entries_, arranged_, [](const EPEntry& a, const EPEntry& b) { return a.row == b.row && a.column == b.column; });
}

void DPKEPDescent::Conditions::arrange() {
    const int unknowns = unknownCount(), all = unknowns + equationCount();
    std::vector<Eigen::Triplet<double>> triplets;
    for (const EPEntry& e : entries_) triplets.emplace_back(e.row, e.column, 0.0);
    for (int i = 0; i < unknowns; ++i) triplets.emplace_back(i, i, 0.0);
    matrix_.resize(all, all);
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

bool DPKEPDescent::Conditions::Solve(double stiffness) {
    std::copy(sums_.begin(), sums_.end(), matrix_.valuePtr());
    for (const int place : diagonal_) matrix_.valuePtr()[place] += stiffness;
    factorisation_.factorize(matrix_);
    if (factorisation_.info() != Eigen::Success) return false;
    if ((factorisation_.vectorD().array() > 0.0).count() != std::ssize(diagonal_)) return false;
    step_ = factorisation_.solve(right_);
    return step_.allFinite();
}

bool DPKEPDescent::Conditions::ChangeLimit() {
    for (const int limit : limits_) {
        const int equation = constraints_.equations[limit];
        const bool isPressed = system_.IsPressed(equation);
        if (isPressed ? step_[unknownCount() + limit] >= 0 : !doesStepBreak(equation)) continue;
        system_.Press(equation, !isPressed);
        forces_[limit] = 0;
        return true;
    }
    return false;
}

bool DPKEPDescent::Conditions::doesStepBreak(int limit) {
    system_.Press(limit, true); // it has slopes then
    double after = system_.Residual(limit);
    visitSlopes(limit, [&](int i, double slope) { after += slope * step_[i]; });
    system_.Press(limit, false);
    return after > 0;
}

DPKEPDescent::DPKEPDescent(DPKEPSystem& system, DPKEPNewton& newton)
    : system_(system), newton_(newton), conditions_(std::make_unique<Conditions>(system)) {}

DPKEPDescent::~DPKEPDescent() = default;

DPKEPNewton::Outcome DPKEPDescent::Run(const Block& constraints, std::span<const int> targets) {
    conditions_->Enter(constraints, targets);
    const DPKEPNewton::Outcome outcome = Walk(constraints, MostStretch * newton_.WorstResidual(targets));
    conditions_->Leave();
    return outcome;
}

DPKEPNewton::Outcome DPKEPDescent::Walk(const Block& constraints, double longest) {
    const std::vector<double> begun = system_.Values();
    stiffness_ = LeastStiffness;
    int pushes = 0, mostPushes = MostPushes;
    int idle = 0;
    double lastGain = 0;
    attempts_ = 0;
    bool areForcesKnown = false;
    std::vector<double> unpushed;
    double distanceUnpushed = 0;
    while (attempts_ < MostAttempts && idle < MostIdle) {
        if (newton_.IsToStop()) return DPKEPNewton::Stopped;
        const double before = std::sqrt(conditions_->Sum());
        if (before < Worthwhile * tolerance_) break; // they are met
        const double left = mostWay_ - system_.FarthestWay(constraints.unknowns, begun);
        if (left < Worthwhile * mostWay_) break; // the next step of the hand goes on
        const DPKEPNewton::Outcome outcome = Step(constraints, std::min(longest, left));
        if (outcome == DPKEPNewton::Stopped) return outcome;
        if (!std::exchange(areForcesKnown, true) && outcome == DPKEPNewton::Stuck) {
            // Without them, a step goes too far where the surface bends.
            conditions_->Build();
            if (constexpr double firm = 1; conditions_->Solve(firm)) conditions_->KeepForces();
            stiffness_ = LeastStiffness;
            continue;
        }
        const double gain = before - std::sqrt(conditions_->Sum());
        // Gains that grow lead away from the farthest place, and those that dwindle fast end soon by themselves.
        constexpr double fast = 0.25;
        const double earlier = std::exchange(lastGain, gain);
        idle += gain < leastGain_ && gain <= earlier && gain > fast * earlier;
        if (gain >= Worthwhile * tolerance_) {
            mostPushes = 1; // who came here downhill is hardly on a saddle
            continue;
        }
        if (pushes++ >= mostPushes || !IsSaddle()) break;
        if (unpushed.empty()) {
            unpushed = system_.Values();
            distanceUnpushed = std::sqrt(conditions_->Sum());
        }
        Push(constraints);
        stiffness_ = LeastStiffness;
    }
    // What may move freely looks like a saddle, too, and would stay where it was pushed.
    if (!unpushed.empty() && std::sqrt(conditions_->Sum()) > distanceUnpushed - Worthwhile * tolerance_)
        system_.PutBack(constraints.unknowns, unpushed);
    return DPKEPNewton::Converged;
}

// One step to a lower sum, or none when there is none; H is raised until it works.
DPKEPNewton::Outcome DPKEPDescent::Step(const Block& constraints, double longest) {
    const double sum = conditions_->Sum();
    const std::vector<double> here = system_.Values();
    constexpr double tooLong = 1.5;
    constexpr int mostChanges = 8;
    conditions_->Build();
    int changes = 0;
    // Each time more, or it would take dozens of attempts where the surface has a corner.
    for (double stiffer = 4; stiffness_ < MostStiffness; stiffness_ *= stiffer, stiffer *= 2) {
        ++attempts_;
        bool leadsDown = conditions_->Solve(stiffness_);
        for (; leadsDown && changes < mostChanges && conditions_->ChangeLimit(); ++changes) {
            conditions_->Build();
            leadsDown = conditions_->Solve(stiffness_);
        }
        if (!leadsDown) continue;
        const double length = conditions_->StepLength();
        if (length > tooLong * longest) continue;
        const double promise = conditions_->Promised(stiffness_);
        const double part = length > longest ? longest / length : 1;
        for (int k = 0; const int unknown : constraints.unknowns) system_.Move(unknown, part * conditions_->Part(k++));
        system_.Follow();
        const DPKEPNewton::Outcome outcome = newton_.RunBriefly(constraints, false);
        if (outcome == DPKEPNewton::Stopped) return outcome;
        const double gain = sum - conditions_->Sum();
        const bool isLower = outcome == DPKEPNewton::Converged && gain > 0;
        if (!isLower) system_.PutBack(constraints.unknowns, here);
        if (isLower || length < Worthwhile * tolerance_) {
            conditions_->KeepForces();
            constexpr double well = 0.25, softer = 0.25;
            if (gain > well * promise) stiffness_ = std::max(softer * stiffness_, LeastStiffness);
            return DPKEPNewton::Converged;
        }
        if (promise < leastGain_ * std::sqrt(sum)) break;
    }
    return DPKEPNewton::Stuck;
}

// A place without slope can be the farthest instead of the nearest: a crank that points straight away from its target.
bool DPKEPDescent::IsSaddle() {
    conditions_->Build();
    return !conditions_->Solve(LeastStiffness);
}

void DPKEPDescent::Push(const Block& constraints) {
    const std::vector<double> here = system_.Values();
    for (const int unknown : constraints.unknowns) system_.Move(unknown, PushLength * std::cos(unknown));
    system_.Follow();
    if (newton_.RunBriefly(constraints, false) != DPKEPNewton::Converged) system_.PutBack(constraints.unknowns, here);
}
