#pragma once
#include "interval/boxarith/Box.h"
#include "interval/solver/core/Core.h"
#include "interval/solver/core/reals.h"

// How arithmetic sees the core's variables: as intervals of whole or of real numbers.
namespace interval {

struct Place {
    Term term; // of a real variable: the variable or its negation, without an offset
    bool whole = true;

    bool operator==(const Place&) const = default;
};

// Bounds by side, taken now or at an earlier position of the trail, or changed for a trial.
template <class BoundOf>
boxarith::Ints wholeBox(const Place& place, BoundOf bound) {
    return {bound(place.term.side) + place.term.offset, place.term.offset - bound(opposite(place.term.side))};
}

template <class BoundOf>
boxarith::Reals realBox(const Place& place, BoundOf bound) {
    const boxarith::Ints box = wholeBox(place, bound);
    if (place.whole) return boxarith::to_reals(box);
    return {cellLow(box.low), cellHigh(box.high)};
}

inline Literal atLeast(const Place& place, boxarith::Ints box) { return atLeast(place.term, box.low); }
inline Literal atMost(const Place& place, boxarith::Ints box) { return atMost(place.term, box.high); }

// The cells or whole numbers that a real interval leaves.
inline boxarith::Ints numbersIn(const Place& place, boxarith::Reals box) {
    if (place.whole) return boxarith::to_ints(box);
    return {cellOf(box.low), cellOf(box.high)};
}

} // namespace interval
