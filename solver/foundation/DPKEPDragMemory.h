#pragma once

#include <vector>

// What a drag remembers of its way, so that whoever comes back finds things as they were.
//
// Each step of a drag moves the rest as little as it can. Such steps needn't lead back: a corner that was dragged about
// is home again, and what hangs on it lies elsewhere. So a step to a place where the hand has been begins with the
// values of then. Beside the way, everything comes home by as much as the hand does.
//
// The hand is given by the values that are wanted of what it holds.
class DPKEPDragMemory {
public:
    using Values = std::vector<double>;

    bool IsEmpty() const { return places_.empty(); }
    // What is held, and all values, where the drag began.
    void BeginDrag(const Values& held, const Values& values) { places_ = {{held, values}}; }
    // Something else may be held from now on. Calls heldAt(values).
    template <class HeldAt>
    void Hold(std::size_t size, const HeldAt& heldAt) {
        if (places_.front().hand.size() == size) return;
        places_.resize(1);
        places_.front().hand = heldAt(places_.front().values);
        hand_.clear();
        turn_ = {};
    }
    // Where the hand wants to go, and where what it holds lies now. A step may be tried several times.
    void BeginStep(const Values& hand, const Values& held);
    // How far the hand goes in this step.
    double Step() const { return step_; }
    // The values at the remembered place nearest to the hand, if that is nearer than where it comes from; else null.
    const Values* Recall() const;
    // Where everything would be if it went home as the hand does; empty when the hand doesn't.
    Values Homewards(const Values& values);
    bool IsHome(double tolerance) const;
    // After the step. Who has been brought on the way home goes on from there.
    void Note(const Values& values, bool isBrought);
    // All but where the drag began: a step turned out to be no good.
    void ForgetWay();

private:
    struct Place {
        Values hand, values;
    };

    static double way(const Values& from, const Values& to);

    std::vector<Place> places_; // the first is where the drag began
    Values hand_, from_;        // of this step
    double step_ = 0;
    Place turn_, turnBefore_; // where the hand turned back, or what lay off the way was last brought along
};
