/*
 * Keeps the places the hand has passed, with the values solved there, and draws from them a start
 * for a new step. SetHand opens a step, the queries compare its two ends with the list, and
 * NoteStep appends its outcome, which ForgetStep can take back until the next SetHand. Homewards
 * relies on the first place being home, at distance 0.
 */
#include "solver/foundation/DPKEPDragMemory.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

double DPKEPDragMemory::lengthOf(const Values& way) {
    double squares = 0;
    for (const double part : way) squares += part * part;
    return std::sqrt(squares);
}

double DPKEPDragMemory::wayBetween(const Values& from, const Values& to) {
    Values way = to;
    for (std::size_t i = 0; i < way.size(); ++i) way[i] -= from[i];
    return lengthOf(way);
}

// Home gets a zero vector as long as hand_.to, so SetHand has to come before.
void DPKEPDragMemory::BeginDrag(Values home) { places_ = {{Values(hand_.to.size()), std::move(home)}}; }

// Where it is pulled on from, rounding makes a way of its own, which leads nowhere.
bool DPKEPDragMemory::standsStill() const {
    constexpr double most = 0.5; // of what was asked for
    // If 10 was asked for and the hand moves 4, it stands still, as 4 < 5. With the default
    // infinite way it always does.
    return wayBetween(hand_.from, hand_.to) < most * hand_.way;
}

double DPKEPDragMemory::ShareOfWayHome() const {
    if (standsStill()) return 0;
    const double before = lengthOf(hand_.from);
    // From 10 away to 8 away gives 0.2; a step outwards would be negative and becomes 0.
    return before > 0 ? std::clamp(1 - WayFromHome() / before, 0.0, 1.0) : 0;
}

const DPKEPDragMemory::Values* DPKEPDragMemory::Recall() const {
    if (standsStill()) return nullptr;
    const Values* nearest = nullptr;
    double least = wayBetween(hand_.from, hand_.to);
    for (const Place& place : places_)
        if (const double distance = wayBetween(place.hand, hand_.to); distance < least) {
            least = distance;
            nearest = &place.values;
        }
    return nearest;
}

DPKEPDragMemory::Values DPKEPDragMemory::Homewards(const Values& now) const {
    if (ShareOfWayHome() == 0) return {};
    const double distance = WayFromHome();
    const auto isAsFar = [&](const Place& place) { return lengthOf(place.hand) > distance; };
    const auto farther = std::ranges::find_if(places_, isAsFar);
    const bool isKnown = farther != places_.end();
    const Values &hand = isKnown ? farther->hand : hand_.from, &values = isKnown ? farther->values : now;
    // A share above 0 means the hand comes nearer, so hand lies farther out than distance and the
    // divisor below is positive. With places 0, 4 and 10 away and a distance of 7, the share is (7
    // - 4) / (10 - 4) = 0.5.
    const Place& nearer = *std::prev(farther);
    const double from = lengthOf(nearer.hand), share = (distance - from) / (lengthOf(hand) - from);
    Values there = nearer.values;
    for (std::size_t i = 0; i < there.size(); ++i) there[i] = std::lerp(there[i], values[i], share);
    return there;
}

void DPKEPDragMemory::NoteStep(const Values& values) {
    constexpr std::size_t most = 100;
    if (places_.size() == most) {
        // Home stays at index 0; of the rest, 2, 4 ... 98 move up, which leaves 50 places in their
        // order.
        std::size_t kept = 1;
        for (std::size_t i = 2; i < most; i += 2) places_[kept++] = std::move(places_[i]);
        places_.resize(kept);
    }
    places_.push_back({hand_.to, values});
    isStepNoted_ = true;
}

void DPKEPDragMemory::ForgetStep() {
    // Clearing the flag keeps a second call from removing an earlier place, or home.
    if (std::exchange(isStepNoted_, false)) places_.pop_back();
}
