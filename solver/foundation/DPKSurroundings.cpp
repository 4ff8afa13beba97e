/*
 * Walks breadth-first from the things given to Begin: releasing one takes in its constraints and
 * queues what else these speak of. GrowTo goes on where the last call stopped; a thing must be
 * held before it is met.
 */
#include "solver/foundation/DPKSurroundings.h"

#include <utility>

// The lists in constraintsOf count the things, those in thingsOf the constraints.
DPKSurroundings::DPKSurroundings(const DPKLists& thingsOf, const DPKLists& constraintsOf,
                                 std::function<bool(int)> isHelper)
    : thingsOf_(thingsOf),
      constraintsOf_(constraintsOf),
      isHelper_(std::move(isHelper)),
      isMet_(constraintsOf.Count()),
      isReleased_(constraintsOf.Count()),
      takesPart_(thingsOf.Count()) {}

void DPKSurroundings::Begin(std::span<const int> things) {
    for (const int thing : things)
        if (!std::exchange(isMet_[thing], true)) queue_.push_back(thing);
}

void DPKSurroundings::GrowTo(std::size_t constraints) {
    while (constraints_.size() < constraints && !IsExhausted()) release(queue_[next_++]);
}

void DPKSurroundings::ReleaseAll() {
    // Runs at least once, since shared things may wait behind an exhausted queue; releasing them
    // can meet further shared ones.
    do {
        while (!IsExhausted()) release(queue_[next_++]);
        queue_.insert(queue_.end(), shared_.begin(), shared_.end());
        shared_.clear();
    } while (!IsExhausted());
}

void DPKSurroundings::release(int thing) {
    constexpr std::size_t veryMany = 24;
    std::vector<int> open{thing};
    while (!open.empty()) {
        const int released = open.back();
        open.pop_back();
        isReleased_[released] = true;
        released_.push_back(released);
        for (const int constraint : constraintsOf_[released]) {
            if (std::exchange(takesPart_[constraint], true)) continue;
            constraints_.push_back(constraint);
            for (const int met : thingsOf_[constraint]) {
                if (std::exchange(isMet_[met], true)) continue;
                // Helpers are released within this call, so GrowTo may overshoot. Otherwise 24
                // constraints still queue a thing, 25 set it aside.
                if (isHelper_(met))
                    open.push_back(met);
                else
                    (constraintsOf_[met].size() <= veryMany ? queue_ : shared_).push_back(met);
            }
        }
    }
}
