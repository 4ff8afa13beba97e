#include "solver/foundation/DPKEPSurroundings.h"

#include <algorithm>
#include <utility>

DPKEPSurroundings::DPKEPSurroundings(const DPKEPSystem& system, std::span<const int> equations)
    : system_(system), hasEquation_(system.EquationCount()), hasUnknown_(system.UnknownCount()) {
    constexpr int firstReach = 5;
    for (int equation : equations) enter(equation);
    growTo(firstReach);
}

void DPKEPSurroundings::Widen() { growTo(2 * reach_); }

void DPKEPSurroundings::enter(int equation) {
    if (std::exchange(hasEquation_[equation], true)) return;
    equations_.push_back(equation);
    edge_.push_back(equation);
}

void DPKEPSurroundings::growTo(int reach) {
    constexpr std::size_t veryMany = 24;
    for (; reach_ < reach && !isAll_; ++reach_) {
        const std::size_t before = unknowns_.size();
        for (int equation : std::exchange(edge_, {}))
            for (int unknown : system_.UnknownsOf(equation))
                if (system_.EquationsOf(unknown).size() <= veryMany && !std::exchange(hasUnknown_[unknown], true))
                    unknowns_.push_back(unknown);
        for (std::size_t i = before; i < unknowns_.size(); ++i)
            for (int equation : system_.EquationsOf(unknowns_[i])) enter(equation);
        isAll_ = unknowns_.size() == before;
    }
    std::sort(equations_.begin(), equations_.end());
    std::sort(unknowns_.begin(), unknowns_.end());
}
