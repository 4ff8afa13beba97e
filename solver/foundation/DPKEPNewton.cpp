#include "solver/foundation/DPKEPNewton.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace {
constexpr int MostIterations = 50;
constexpr int BriefIterations = 8;
constexpr int RoughIterations = 3; // with which a long way begins; later ones come nearer, or lead nowhere
constexpr int MostHalvings = 12;
constexpr double LongestStep = 500000.0;
constexpr double FarBelow = 1e-4; // no need to come nearer to 0 than this part of the tolerance
constexpr double Rounding = 4e-16;
// A step that halves the residual is worth another one.
constexpr double WorthIt = 0.5;

double longestOf(const std::vector<double>& step) {
    double longest = 0.0;
    for (double part : step) longest = std::max(longest, std::fabs(part));
    return longest;
}
} // namespace

void DPKEPNewton::SetTolerance(double tolerance) {
    double largest = 0.0;
    for (double x : system_.Values()) largest = std::max(largest, std::fabs(x));
    tolerance_ = tolerance;
    tiny_ = std::min(std::max(tolerance * FarBelow, largest * Rounding), tolerance);
}

double DPKEPNewton::WorstResidual(std::span<const int> equations) const {
    double worst = 0.0;
    for (int e : equations) worst = std::max(worst, std::fabs(system_.Residual(e)));
    return worst;
}

DPKEPNewton::Outcome DPKEPNewton::Run(const DPKEPBlockSolver::Block& block) {
    Enter(block);
    const bool holdsSome = !levels_.empty();
    Outcome outcome = Iterate(block, MostIterations, false);
    if (outcome == Stuck && holdsSome) {
        // What was to stay may have led the others astray: a circle of given size, into the gap between two points that
        // are too far apart for it.
        Undo();
        levels_.clear();
        outcome = Iterate(block, MostIterations, false);
    }
    return outcome;
}

DPKEPNewton::Outcome DPKEPNewton::RunBriefly(const DPKEPBlockSolver::Block& block, bool contradictionsEndIt) {
    Enter(block);
    return Iterate(block, BriefIterations, contradictionsEndIt);
}

void DPKEPNewton::Enter(const DPKEPBlockSolver::Block& block) {
    if (!std::ranges::equal(unknowns_, block.unknowns) || !std::ranges::equal(equations_, block.equations))
        EnterAnother(block);
    levels_.clear();
    letGo_.clear();
    isLetGo_.resize(system_.UnknownCount());
    if (!block.free) return;
    for (int u : block.unknowns)
        if (const int tag = TagOf(u); levels_.empty() || tag != levels_.back()) levels_.push_back(tag);
    std::sort(levels_.begin(), levels_.end());
    levels_.erase(std::unique(levels_.begin(), levels_.end()), levels_.end());
    if (!levels_.empty()) levels_.pop_back();     // nothing lies above the highest tag
    std::reverse(levels_.begin(), levels_.end()); // FindStep begins at the back, with the lowest
}

void DPKEPNewton::EnterAnother(const DPKEPBlockSolver::Block& block) {
    for (int u : unknowns_) place_[u] = -1;
    for (int definition : following_) isFollowing_[definition] = false;
    slopes_.serve = false;
    equations_.assign(block.equations.begin(), block.equations.end());
    unknowns_.assign(block.unknowns.begin(), block.unknowns.end());
    variables_.clear();
    following_.clear();
    int place = 0;
    for (int u : unknowns_) {
        place_[u] = place++;
        auto moved = system_.VariablesOf(u);
        variables_.insert(variables_.end(), moved.begin(), moved.end());
        for (int definition : system_.DefinitionsOf(u))
            if (!std::exchange(isFollowing_[definition], true)) following_.push_back(definition);
    }
    std::sort(following_.begin(), following_.end());
    for (int definition : following_) variables_.push_back(system_.DefinedBy(definition));
}

void DPKEPNewton::Evaluate(const DPKEPBlockSolver::Block& block, State& state) {
    state.worst = state.squares = 0.0;
    state.right.clear();
    for (int e : block.equations) {
        double r = system_.Residual(e);
        state.right.push_back(-r);
        state.worst = std::max(state.worst, std::fabs(r));
        state.squares += r * r;
    }
    state.values.clear();
    for (int v : variables_) state.values.push_back(system_.Values()[v]);
}

void DPKEPNewton::Restore(const std::vector<double>& values) {
    for (size_t i = 0; i < variables_.size(); ++i) system_.Value(variables_[i]) = values[i];
}

void DPKEPNewton::Undo() {
    Restore(before_);
    for (int u : letGo_) isLetGo_[u] = false;
    letGo_.clear();
}

bool DPKEPNewton::Linearise(const DPKEPBlockSolver::Block& block) {
    slopes_.serve = false;
    rows_.Clear(static_cast<int>(block.unknowns.size()));
    for (int e : block.equations) {
        auto unknowns = system_.UnknownsOf(e);
        row_.resize(unknowns.size());
        system_.Slopes(e, row_.data());
        for (size_t i = 0; i < unknowns.size(); ++i) {
            if (place_[unknowns[i]] < 0) continue;
            if (!std::isfinite(row_[i])) return false;
            rows_.column.push_back(place_[unknowns[i]]);
            rows_.value.push_back(row_[i]);
        }
        rows_.starts.push_back(static_cast<int>(rows_.column.size()));
    }
    return true;
}

// Whether the step makes the equations hold as far as they are linear, but for what is tiny anyway.
bool DPKEPNewton::StepSatisfies() const {
    return stepSolver_.Error(rows_, current_.right, step_) <= std::max(1e-6 * current_.worst, tiny_);
}

// How far the step sends a place, or changes a length. A line may turn: only what lies on it goes a way.
double DPKEPNewton::LongestWay() const {
    double longest = 0.0;
    for (std::size_t i = 0; i < step_.size(); ++i)
        if (system_.PlainVariable(unknowns_[i]) >= 0) longest = std::max(longest, std::fabs(step_[i]));
    return longest;
}

// Whether what is held sends the others much further than they would go without, and than was missing in the beginning.
// If so, the step is the one without.
bool DPKEPNewton::IsDetour() {
    constexpr double farOff = 2, muchFurther = 4;
    const double way = LongestWay();
    if (way <= farOff * missing_) return false;
    const std::vector<double> held = step_;
    slopes_.serve = false;
    if (stepSolver_.Solve(rows_, current_.right, nullptr, step_) && way > muchFurther * LongestWay()) return true;
    step_ = held;
    return false;
}

int DPKEPNewton::TagOf(int unknown) const {
    const bool rests = doPointsRest_ && system_.RestsWith(unknown) >= 0 && !isLetGo_[unknown];
    return rests ? std::max(system_.Tag(unknown), RestingTag) : system_.Tag(unknown);
}

// Of the points that rest, the nearest to the hand in whose equations the step misses something. False when there is
// none.
bool DPKEPNewton::LetGo(const DPKEPBlockSolver::Block& block) {
    const double enough = std::max(1e-6 * current_.worst, tiny_);
    std::vector<char> isInTheWay(block.unknowns.size());
    for (int i = 0; i < rows_.Count(); ++i) {
        double miss = -current_.right[i];
        for (int k = rows_.starts[i]; k < rows_.starts[i + 1]; ++k) miss += rows_.value[k] * step_[rows_.column[k]];
        if (std::fabs(miss) <= enough) continue;
        for (int k = rows_.starts[i]; k < rows_.starts[i + 1]; ++k) isInTheWay[rows_.column[k]] = true;
    }
    for (std::size_t i = 0; i < block.unknowns.size(); ++i) {
        const int unknown = block.unknowns[i];
        if (!isInTheWay[i] || TagOf(unknown) != RestingTag || system_.RestsWith(unknown) < 0) continue;
        for (const int coordinate : {unknown, system_.RestsWith(unknown)}) {
            isLetGo_[coordinate] = true;
            letGo_.push_back(coordinate);
        }
        return true;
    }
    return false;
}

// Of those that were let go, all but the last may have been in the way of nothing.
void DPKEPNewton::CallBack(const DPKEPBlockSolver::Block& block) {
    for (std::size_t i = 0; i + 2 < letGo_.size();) {
        const int point[] = {letGo_[i], letGo_[i + 1]};
        for (const int coordinate : point) isLetGo_[coordinate] = false;
        if (StepHolding(block)) {
            letGo_.erase(letGo_.begin() + i, letGo_.begin() + i + 2);
            continue;
        }
        for (const int coordinate : point) isLetGo_[coordinate] = true;
        i += 2;
    }
    StepHolding(block);
}

// Whether the equations can be satisfied while all above the level stay.
bool DPKEPNewton::StepHolding(const DPKEPBlockSolver::Block& block) {
    held_.clear();
    for (int u : block.unknowns) held_.push_back(TagOf(u) > levels_.back());
    return stepSolver_.Solve(rows_, current_.right, held_.data(), step_) && StepSatisfies();
}

bool DPKEPNewton::FindStep(const DPKEPBlockSolver::Block& block, bool mustSatisfy) {
    slopes_.serve = true;
    const std::size_t before = letGo_.size();
    while (!levels_.empty()) {
        slopes_.heldAbove = levels_.back();
        const bool satisfies = StepHolding(block);
        if (satisfies && letGo_.size() > before + 2) CallBack(block);
        if (satisfies && !IsDetour()) return true;
        if (!satisfies && doPointsRest_ && levels_.back() < RestingTag && LetGo(block)) continue;
        levels_.pop_back();
    }
    slopes_.heldAbove = HeldAbove();
    return stepSolver_.Solve(rows_, current_.right, nullptr, step_) && (!mustSatisfy || StepSatisfies());
}

int DPKEPNewton::HeldAbove() const { return levels_.empty() ? std::numeric_limits<int>::max() : levels_.back(); }

// False, with nothing changed, when new slopes are needed.
bool DPKEPNewton::StepByOldSlopes(const DPKEPBlockSolver::Block& block) {
    constexpr double near = 0.1;    // beside what was missing
    constexpr double serving = 0.1; // the part that a step may leave of the residual
    if (!slopes_.serve || slopes_.off > near * missing_ || slopes_.heldAbove != HeldAbove()) return false;
    slopes_.serve = stepSolver_.SolveAgain(rows_, current_.right, step_) && StepSatisfies() && Try(block, 1.0);
    if (!slopes_.serve) return false;
    slopes_.serve = trial_.worst < serving * current_.worst;
    slopes_.off += longestOf(step_);
    std::swap(current_, trial_);
    return true;
}

void DPKEPNewton::Move(const DPKEPBlockSolver::Block& block, double factor) {
    for (size_t i = 0; i < step_.size(); ++i)
        if (step_[i] != 0.0) system_.Move(block.unknowns[i], factor * step_[i]);
    for (int definition : following_) system_.Follow(definition);
}

// Comes nearer to the solution, or changes nothing.
bool DPKEPNewton::Try(const DPKEPBlockSolver::Block& block, double factor) {
    Move(block, factor);
    Evaluate(block, trial_);
    if (trial_.squares < current_.squares) return true;
    Restore(current_.values);
    return false;
}

void DPKEPNewton::Begin(const DPKEPBlockSolver::Block& block) {
    Evaluate(block, trial_);
    std::swap(current_, trial_);
    before_ = current_.values;
    missing_ = current_.worst;
    if (!slopes_.serve) return;
    double farthest = 0.0; // from where the last run has ended
    for (std::size_t i = 0; i < before_.size(); ++i)
        farthest = std::max(farthest, std::fabs(before_[i] - trial_.values[i]));
    slopes_.off += farthest;
}

// The slopes where all was still in place tell how the block follows. From where it lies now, it might come to the
// other side of what has passed it.
void DPKEPNewton::Accompany(const DPKEPBlockSolver::Block& block, const std::vector<double>& earlier) {
    Enter(block);
    around_.clear();
    for (int e : block.equations)
        for (int u : system_.UnknownsOf(e))
            if (place_[u] < 0)
                for (int v : system_.VariablesOf(u))
                    if (system_.Values()[v] != earlier[v]) around_.emplace_back(v, system_.Values()[v]);
    if (around_.empty()) return;

    Begin(block);
    const auto evaluateAt = [&](double part) { // of the way that the others went
        for (const auto& [variable, now] : around_) system_.Value(variable) = std::lerp(earlier[variable], now, part);
        for (int e : block.equations)
            for (int definition : system_.DefinitionsIn(e)) system_.Follow(definition);
        Evaluate(block, trial_);
    };
    constexpr double little = 1e-3;
    evaluateAt(0);
    const std::vector<double> before = trial_.right;
    const bool hasSlopes = Linearise(block);
    evaluateAt(little);
    for (std::size_t i = 0; i < before.size(); ++i) trial_.right[i] = (trial_.right[i] - before[i]) / little;
    const bool hasStep = hasSlopes && stepSolver_.Solve(rows_, trial_.right, nullptr, step_);
    evaluateAt(1);
    if (hasStep) Try(block, 1.0);
}

DPKEPNewton::Outcome DPKEPNewton::Iterate(const DPKEPBlockSolver::Block& block, int mostIterations,
                                          bool contradictionsEndIt) {
    Begin(block);
    isContradiction_ = false;
    double earlier = HUGE_VAL, lately = HUGE_VAL; // the residual two steps ago, and one
    for (int iteration = 0; iteration < mostIterations && !IsTiny(current_.worst); ++iteration) {
        if (IsToStop()) return Stopped;
        if (!std::isfinite(current_.squares)) break;
        if (contradictionsEndIt && iteration > RoughIterations && current_.worst > WorthIt * earlier) break;
        earlier = std::exchange(lately, current_.worst);
        if (StepByOldSlopes(block)) continue;
        if (!Linearise(block) || !FindStep(block, contradictionsEndIt)) {
            isContradiction_ = iteration == 0;
            break;
        }

        const double longest = longestOf(step_);
        double factor = longest > LongestStep ? LongestStep / longest : 1.0;
        bool nearer = false;
        for (int i = 0; i < MostHalvings && !nearer; ++i, factor /= 2) {
            nearer = Try(block, factor);
            if (!nearer && IsWithinTolerance(current_.worst)) return Converged;
        }
        if (!nearer) break;
        slopes_.off = longest;
        const bool settled = IsWithinTolerance(trial_.worst) && trial_.worst > WorthIt * current_.worst;
        std::swap(current_, trial_);
        if (settled) break;
    }
    return IsWithinTolerance(current_.worst) ? Converged : Stuck;
}
