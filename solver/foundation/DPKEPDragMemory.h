#pragma once

#include <limits>
#include <utility>
#include <vector>

// What a drag remembers of its way, so that whoever comes back finds things as they were.
//
// Each step of a drag moves the rest as little as it can. Such steps needn't lead back: a corner that was dragged about
// is home again, and what hangs on it lies elsewhere. So
//  - a step to a place where the hand has been begins with the values of then (Recall);
//  - beside the way, things have to be as near to home as they were when the hand first was as far from there
//    (Homewards).
class DPKEPDragMemory {
public:
    using Values = std::vector<double>;
    // Places of the hand are seen from where the drag began. Who pulls again from the same place means to go on, so the
    // way is what was asked for.
    struct HandStep {
        Values from, to;
        double way = std::numeric_limits<double>::infinity();
    };
    struct Place {
        Values hand, values;
    };
    void SetHand(HandStep hand) {
        hand_ = std::move(hand);
        isStepNoted_ = false;
    }

    bool HasBegun() const { return !places_.empty(); }
    // With the values where everything is home. They may come to be seen from elsewhere.
    void BeginDrag(Values home);
    void SetHome(Values home) { places_.front().values = std::move(home); }
    const Values& Home() const { return places_.front().values; }
    const std::vector<Place>& Way() const { return places_; }
    void SetWay(std::vector<Place> way) { places_ = std::move(way); }

    // How far the hand goes in this step.
    double HandWay() const { return hand_.way; }
    // How far it is from home then, and which part of the way there the step is.
    double WayFromHome() const { return lengthOf(hand_.to); }
    double ShareOfWayHome() const;
    bool IsHome(double tolerance) const { return WayFromHome() <= tolerance; }
    // The values at the remembered place nearest to the hand, if that is nearer than where it comes from; else null.
    const Values* Recall() const;
    // On the way home from what the values are now, those when the hand first was as far from there; else empty.
    Values Homewards(const Values& now) const;
    // The step has led to these values.
    void NoteStep(const Values& values);
    // It turned out to be no good.
    void ForgetStep();

private:
    static double lengthOf(const Values& way);
    static double wayBetween(const Values& from, const Values& to);
    bool standsStill() const;

    std::vector<Place> places_; // on the way; the first is where the drag began
    HandStep hand_;
    bool isStepNoted_ = false;
};
