// What lies around some things that constraints speak of, the nearest first: points and lengths, or unknowns and their
// equations.
//
// Who drags a point doesn't mean what lies far away. So a drag is solved around the hand first, and further out only
// when that won't do: what is released may change, all constraints that speak of it have to hold, and everything else
// stays where it is.
//
// What very many constraints speak of, such as a radius that all arcs share, would lead everywhere at once: it stays,
// too, unless it is dragged itself or really everything is wanted.
#pragma once

#include "solver/foundation/DPKLists.h"

#include <cstddef>
#include <functional>

class DPKSurroundings {
public:
    // The things of each constraint, and the constraints on each thing; both are borrowed. A helper only says what
    // others have to do with each other: it is released with the first thing that leads to it.
    DPKSurroundings(const DPKLists& thingsOf, const DPKLists& constraintsOf, std::function<bool(int)> isHelper);

    void Hold(int thing) { isMet_[thing] = true; } // it is never released
    void Begin(std::span<const int> things);
    // Releases one thing after the other until so many constraints take part or nothing else hangs together with these.
    void GrowTo(std::size_t constraints);
    bool IsExhausted() const { return next_ == queue_.size(); }
    // The rest, with what very many constraints speak of.
    void ReleaseAll();

    // In the order in which they came.
    const std::vector<int>& Released() const { return released_; }
    const std::vector<int>& Constraints() const { return constraints_; }
    bool IsReleased(int thing) const { return isReleased_[thing] != 0; }
    bool TakesPart(int constraint) const { return takesPart_[constraint] != 0; }

private:
    void release(int thing);

    const DPKLists &thingsOf_, &constraintsOf_;
    std::function<bool(int)> isHelper_;
    std::vector<char> isMet_, isReleased_, takesPart_;
    std::vector<int> released_, constraints_;
    std::vector<int> queue_;  // things in the order in which they were met
    std::size_t next_ = 0;    // of these, to be released
    std::vector<int> shared_; // things of very many constraints
};
