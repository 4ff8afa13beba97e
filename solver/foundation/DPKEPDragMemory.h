#pragma once

#include <algorithm>
#include <limits>
#include <utility>
#include <vector>

// What a drag remembers of its way, so that whoever comes back finds things as they were.
//
// Each step of a drag moves the rest as little as it can. Such steps needn't lead back: a corner that was dragged about
// is home again, and what hangs on it lies elsewhere. So
//  - a step to a place where the hand has been begins with the values of then (Recall);
//  - beside the way, everything goes home by the same share as the hand, from where that turned back (Homewards).
//
// The hand is given by the values that are wanted of what it holds.
class DPKEPDragMemory {
public:
    using Values = std::vector<double>;
    struct Place {
        Values hand, values; // where it is, and all values then
    };

    bool HasBegun() const { return !places_.empty(); }
    void BeginDrag(Place home);
    void SetHome(Place home) { places_.front() = std::move(home); }
    const Place& Home() const { return places_.front(); }
    // All but where the drag began: a step turned out to be no good.
    void ForgetWay();

    // Where the hand wants to go, and where everything lies now, with what it holds. A step may begin several times.
    void BeginStep(const Values& hand, Place now);
    // How far the hand goes in this step.
    double Step() const { return way(from_.hand, hand_); }
    // The same where it holds several things: what is wanted of them may go farther than the hand.
    void SetHandWay(double way) { handWay_ = way; }
    double HandWay() const { return std::min(handWay_, Step()); }
    // The values at the remembered place nearest to the hand, if that is nearer than where it comes from; else null.
    const Values* Recall() const;
    // Where everything would be if it went home as the hand does; empty when the hand doesn't.
    Values Homewards() const;
    // How far the hand is from where the drag began.
    double WayFromHome() const { return way(Home().hand, hand_); }
    bool IsHome(double tolerance) const { return WayFromHome() <= tolerance; }
    // The step has led to these values, and began with those that were drawn, or that one of the above gave.
    enum class StepStart { Drawn, Recalled, Homewards };
    void NoteStep(const Values& values, StepStart start);

private:
    static double way(const Values& from, const Values& to);
    bool goesHome() const { return way(Home().hand, hand_) < way(Home().hand, from_.hand); }

    std::vector<Place> places_; // on the way; the first is where the drag began
    Values last_;               // where the hand was after the last step, empty before the first
    Values cameFrom_;           // where it was before that
    Place turn_;                // from where all goes home with the hand, empty while that goes out
    Place from_;                // of this step
    Values hand_;
    double handWay_ = std::numeric_limits<double>::infinity();
};
