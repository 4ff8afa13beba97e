#include "solver/foundation/DPKEPDragMemory.h"

#include <cmath>
#include <utility>

double DPKEPDragMemory::way(const Values& from, const Values& to) {
    double squares = 0;
    for (std::size_t i = 0; i < from.size(); ++i) squares += (to[i] - from[i]) * (to[i] - from[i]);
    return std::sqrt(squares);
}

void DPKEPDragMemory::BeginDrag(Place home) {
    places_ = {std::move(home)};
    last_.clear();
    turn_ = {};
}

void DPKEPDragMemory::ForgetWay() {
    if (!HasBegun()) return;
    places_.resize(1);
    last_ = cameFrom_;
    turn_ = {};
}

void DPKEPDragMemory::BeginStep(const Values& hand, Place now) {
    hand_ = hand;
    from_ = std::move(now);
    // What is held may lag far behind the hand, or another hand has taken it.
    if (!last_.empty() && way(last_, hand_) < way(from_.hand, hand_)) from_.hand = last_;
    cameFrom_ = from_.hand;
}

const DPKEPDragMemory::Values* DPKEPDragMemory::Recall() const {
    const Values* nearest = nullptr;
    double least = Step();
    for (const Place& place : places_)
        if (const double distance = way(place.hand, hand_); distance < least) {
            least = distance;
            nearest = &place.values;
        }
    return nearest;
}

DPKEPDragMemory::Values DPKEPDragMemory::Homewards() const {
    if (!goesHome()) return {};
    const Place& turn = turn_.hand.empty() ? from_ : turn_;
    const double share = way(Home().hand, hand_) / way(Home().hand, turn.hand);
    Values there = turn.values;
    for (std::size_t i = 0; i < there.size(); ++i) there[i] = Home().values[i] + share * (there[i] - Home().values[i]);
    return there;
}

void DPKEPDragMemory::NoteStep(const Values& values, StepStart start) {
    if (start == StepStart::Homewards)
        turn_ = {hand_, values}; // the rest of the way begins here
    else if (start == StepStart::Drawn && !goesHome())
        turn_ = {};
    else if (start == StepStart::Drawn && turn_.hand.empty())
        turn_ = std::move(from_);

    constexpr std::size_t most = 100;
    if (places_.size() == most) {
        std::size_t kept = 1;
        for (std::size_t i = 2; i < most; i += 2) places_[kept++] = std::move(places_[i]);
        places_.resize(kept);
    }
    places_.push_back({hand_, values});
    last_ = hand_;
}
