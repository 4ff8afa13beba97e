// Who gives a dimension another value, and then the old one again, means the drawing that was there before.
//
// Each solve moves things as little as it can, which needn't lead back: what the constraints leave free ends elsewhere.
// So with each edit is noted which values constraints had and where the solve took things from. As soon as all
// constraints have the values of before one of these edits again, things return there. Any other change means that the
// user goes on from what is drawn now, and the memory ends.
#pragma once

#include "solver/api/DPKPublicAPI.h"

#include <array>
#include <cstddef>
#include <vector>

class DPKExtContext;
class DPKSolving;

class DPKEditMemory {
public:
    DPKEditMemory(DPKExtContext& context, DPKSolving& solving) : context_(context), solving_(solving) {}

    void Forget();
    // Before a constraint gets another value.
    void NoteValue(DPKHandle constraint);

    // --- the solve of these values ---
    void BeginSolve() { isSolving_ = isOpen_; }
    // Before it moves an object for the first time.
    using Params = std::array<double, 6>;
    void NotePlace(DPKHandle shape, const Params& params) {
        if (isSolving_) places_.push_back({shape, params});
    }
    // Ends it, and puts things where they were when the constraints had the values of now. True when they weren't
    // there: the drawing is to be solved again.
    bool Return();
    // That solve was stopped: things are where they were before this one.
    void TakeBackReturn();

private:
    struct Value {
        DPKHandle constraint;
        double value;
    };
    struct Place {
        DPKHandle shape;
        Params params;
    };
    struct Edit {
        bool didAllHold; // before
        std::size_t firstValue, firstPlace;
    };

    bool doesAllHold() const;
    void forgetOldest();
    std::vector<Edit>::iterator findSameValues();
    bool isElsewhere(const Place& place) const;
    void exchangePlaces();

    DPKExtContext& context_;
    DPKSolving& solving_;
    // Those of all edits, one after the other, as they were before.
    std::vector<Edit> edits_;
    std::vector<Value> values_;
    std::vector<Place> places_;
    std::vector<Place> returned_;             // by the last return
    bool isOpen_ = false, isSolving_ = false; // the last edit
};
