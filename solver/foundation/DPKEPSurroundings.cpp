#include "solver/foundation/DPKEPSurroundings.h"

#include <utility>

DPKEPSurroundings::DPKEPSurroundings(const DPKEPSystem& system, std::span<const int> equations)
    : system_(system), hasEquation_(system.EquationCount()), hasUnknown_(system.UnknownCount()) {
    constexpr int firstReach = 5;
    for (int equation : equations) enter(equation);
    growTo(firstReach);
}

void DPKEPSurroundings::Widen() {
    steps_ = 0;
    if (std::exchange(isTrial_, false)) patience_ *= 2;
    if (ring_ + 1 == rings_.size()) growTo(2 * reach_);
    ++ring_;
}

void DPKEPSurroundings::NoteStep() {
    isTrial_ = false;
    if (ring_ == 0 || ++steps_ < patience_) return;
    steps_ = 0;
    isTrial_ = true;
    --ring_;
}

// With all that only helps to say it: that is no way further.
void DPKEPSurroundings::enter(int equation) {
    std::vector<int> open{equation};
    while (!open.empty()) {
        const int entered = open.back();
        open.pop_back();
        if (std::exchange(hasEquation_[entered], true)) continue;
        equations_.push_back(entered);
        edge_.push_back(entered);
        for (int unknown : system_.UnknownsOf(entered)) {
            if (!system_.IsDerived(unknown) || std::exchange(hasUnknown_[unknown], true)) continue;
            unknowns_.push_back(unknown);
            const auto others = system_.EquationsOf(unknown);
            open.insert(open.end(), others.begin(), others.end());
        }
    }
}

void DPKEPSurroundings::growTo(int reach) {
    constexpr std::size_t veryMany = 24;
    for (; reach_ < reach && !isAll_; ++reach_) {
        std::vector<int> freed;
        for (int equation : std::exchange(edge_, {}))
            for (int unknown : system_.UnknownsOf(equation))
                if (system_.EquationsOf(unknown).size() <= veryMany && !std::exchange(hasUnknown_[unknown], true))
                    freed.push_back(unknown);
        unknowns_.insert(unknowns_.end(), freed.begin(), freed.end());
        for (int unknown : freed)
            for (int equation : system_.EquationsOf(unknown)) enter(equation);
        isAll_ = freed.empty();
    }
    rings_.push_back({equations_.size(), unknowns_.size()});
}
