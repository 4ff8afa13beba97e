/*
 * Chooses how much of the system a drag is solved in: growTo() records each ring as counts into
 * lists that all rings share, Widen() goes one ring outward, and NoteStep() goes back inward after
 * enough good steps.
 */
#include "solver/foundation/DPKEPSurroundings.h"

#include <utility>

DPKEPSurroundings::DPKEPSurroundings(const DPKEPSystem& system, std::span<const int> targets)
    : around_(system.UnknownsOfEquations(), system.EquationsOfUnknowns(),
              [&system](int unknown) { return system.IsDerived(unknown); }) {
    constexpr std::size_t firstSize = 40; // in equations
    for (const int target : targets) around_.Begin(system.UnknownsOf(target));
    growTo(firstSize);
}

void DPKEPSurroundings::growTo(std::size_t equations) {
    around_.GrowTo(equations);
    rings_.push_back({around_.Constraints().size(), around_.Released().size()});
}

void DPKEPSurroundings::Widen() {
    steps_ = 0;
    // A nearer ring that fails on trial doubles the wait before the next trial, from 10 steps to
    // 20.
    if (std::exchange(isTrial_, false)) patience_ *= 2;
    if (ring_ + 1 == rings_.size()) growTo(2 * rings_.back().equationCount);
    ++ring_;
}

void DPKEPSurroundings::NoteStep() {
    isTrial_ = false;
    if (ring_ == 0 || ++steps_ < patience_) return;
    steps_ = 0;
    isTrial_ = true;
    --ring_;
}
