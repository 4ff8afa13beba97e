#include "solver/foundation/DPKEPDragMemory.h"

#include <cmath>
#include <utility>

void DPKEPDragMemory::BeginStep(const Values& hand, const Values& held) {
    if (hand == hand_) { // once more
        if (places_.size() > 1) places_.pop_back();
        turn_ = turnBefore_;
        return;
    }
    // What is held may lag far behind the hand, or another hand has taken it.
    from_ = !hand_.empty() && way(hand_, hand) < way(held, hand) ? hand_ : held;
    hand_ = hand;
    step_ = way(from_, hand_);
    turnBefore_ = turn_;
}

double DPKEPDragMemory::way(const Values& from, const Values& to) {
    double squares = 0;
    for (std::size_t i = 0; i < from.size(); ++i) squares += (to[i] - from[i]) * (to[i] - from[i]);
    return std::sqrt(squares);
}

const DPKEPDragMemory::Values* DPKEPDragMemory::Recall() const {
    const Values* nearest = nullptr;
    double least = step_;
    for (const Place& place : places_)
        if (const double distance = way(place.hand, hand_); distance < least) {
            least = distance;
            nearest = &place.values;
        }
    return nearest;
}

DPKEPDragMemory::Values DPKEPDragMemory::Homewards(const Values& values) {
    const Place& home = places_.front();
    const double left = way(home.hand, hand_);
    if (left >= way(home.hand, from_)) {
        turn_ = {};
        return {};
    }
    if (turn_.hand.empty()) turn_ = {from_, values};
    const double share = left / way(home.hand, turn_.hand);
    Values there = turn_.values;
    for (std::size_t i = 0; i < there.size(); ++i) there[i] = home.values[i] + share * (there[i] - home.values[i]);
    return there;
}

bool DPKEPDragMemory::IsHome(double tolerance) const { return way(places_.front().hand, hand_) <= tolerance; }

void DPKEPDragMemory::Note(const Values& values, bool isBrought) {
    constexpr std::size_t most = 100;
    if (isBrought) turn_ = {hand_, values};
    if (places_.size() == most) {
        std::size_t kept = 1;
        for (std::size_t i = 2; i < most; i += 2) places_[kept++] = std::move(places_[i]);
        places_.resize(kept);
    }
    places_.push_back({hand_, values});
}

void DPKEPDragMemory::ForgetWay() {
    if (places_.empty()) return;
    places_.resize(1);
    hand_.clear();
    turn_ = {};
}
