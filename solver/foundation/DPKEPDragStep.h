#pragma once

#include "solver/foundation/DPKEPDragging.h"

// One step of a drag, from where things lie or from where they lay when the hand was here before (DPKEPDragMemory). On
// the way home, what lags behind is brought along. Of a large drawing, only who is home brings all else there: a hand
// would wait for the second solve.
//
// Whatever would leap goes a part of its way, and the next steps go on with it.
class DPKEPDragStep {
public:
    using Values = DPKEPDragging::Values;
    using Result = DPKEPFront::Result;

    DPKEPDragStep(DPKEPDragging& dragging, const DPKEPDragMemory& memory, DPKEPDragging::Aim aim, const Values& drawn);

    Result Run();
    // What it has led to, and from where that was solved.
    const Values& Found() const { return found_; }
    const Values& Start() const { return start_; }

private:
    Result solveFrom(const Values& values, double mostFollowing);
    Result followHand();
    Result comeHome();
    bool lagsBehind(const Values& there) const;
    bool leavesHand(const Values& found, double missing, const Values& there) const;
    double missingWay() const { return dragging_.Targets().MissingWay(found_); }
    double wayGone() const { return dragging_.WayBetween(found_, drawn_); }

    DPKEPDragging& dragging_;
    const DPKEPDragMemory& memory_;
    const DPKEPDragging::Aim aim_;
    const Values& drawn_;
    Values start_, found_;
    const double handWay_;
    const bool isHome_;
};
