// Solving, dragging, and new values for what is there.

#include "sketch/adapter/OCDPKSolver.h"

bool OCDPKSolver::Take(int result, uint32_t state) {
    switch (result) {
    case DPK_OK:
        status_ = state & DPK_STATUS_SATISFIED ? AdapterStatus::Solved : AdapterStatus::NotSatisfied;
        break;
    case DPK_REFUSED:
        status_ = AdapterStatus::NotSatisfied;
        break;
    case DPK_STOPPED:
        status_ = AdapterStatus::Stopped;
        break;
    case DPK_INVALID_HANDLE:
        status_ = AdapterStatus::Refused;
        break;
    case DPK_INVALID_INDEX:
        status_ = AdapterStatus::InvalidRequest;
        break;
    default:
        return false;
    }
    return status_ == AdapterStatus::Solved;
}

int OCDPKSolver::Solve() {
    if (DPKGetObjectCount(context_, DPK_ANY_OBJECT, 0) == 0) { // an empty sketch holds all it has to
        status_ = AdapterStatus::Solved;
        return 1;
    }
    // Without changes, the solver would tell again what it moved before.
    const int result = IsUpToDate() ? DPK_OK : Finish(ApplyChanges());
    return Take(result, DPKGetStatus(context_)) ? ReadBack() : 0;
}

int OCDPKSolver::ApplyChanges() {
    const int result = DPKApplyChanges(context_);
    hasEdits_ = result != DPK_OK;
    return result;
}

// After a solve or a step of a drag.
int OCDPKSolver::Finish(int result) {
    NoteMoved();
    if (result != DPK_OK || !OrderRadii()) return result;
    result = ApplyChanges();
    NoteMoved();
    return result;
}

// To the solver an ellipse has two radii, whichever is longer. A given one that would end on the other axis takes the
// free one along. True: something is to be solved again.
bool OCDPKSolver::OrderRadii() {
    constexpr uint32_t majorIndex = 4, minorIndex = 5;
    bool ordered = false;
    for (const int kind : {DPK_GIVEN_MAJOR_RADIUS, DPK_GIVEN_MINOR_RADIUS})
        for (DPKHandle given = DPKGetFirstObject(context_, kind, 0); given;
             given = DPKGetNextObject(context_, kind, 0, given)) {
            const DPKHandle ellipse = DPKGetObjectRef(context_, given, 0);
            const double major = DPKGetObjectParam(context_, ellipse, majorIndex);
            const double minor = DPKGetObjectParam(context_, ellipse, minorIndex);
            if (minor <= major) continue;
            const bool isMajorGiven = kind == DPK_GIVEN_MAJOR_RADIUS;
            DPKModifyObjectParamValue(context_, ellipse, isMajorGiven ? minorIndex : majorIndex,
                                      isMajorGiven ? major : minor);
            ordered = true;
        }
    return ordered;
}

// What is new or gone takes the status back.
bool OCDPKSolver::IsUpToDate() const { return DPKGetStatus(context_) && !hasEdits_; }

// Only what is solved can be dragged.
bool OCDPKSolver::SolvePending() { return IsUpToDate() || Solve(); }

int OCDPKSolver::MoveObjects(int count, const DPKHandle* objects, double dx, double dy) {
    if (!SolvePending()) return 0;
    const int result = Finish(DPKMoveObjects(context_, count, objects, dx, dy));
    return result == DPK_OK ? ReadBack() : 0;
}

int OCDPKSolver::MovePointTo(DPKHandle point, double x, double y) {
    if (!SolvePending()) return 0;
    const gp_Pnt2d from = Place(point);
    const int result = Finish(DPKMoveObjects(context_, 1, &point, x - from.X(), y - from.Y()));
    return Take(result, DPKGetStatus(context_)) ? ReadBack() : 0;
}

gp_Pnt2d OCDPKSolver::Place(DPKHandle object) const {
    return {DPKGetObjectParam(context_, object, 0), DPKGetObjectParam(context_, object, 1)};
}

// The whole value is set even when the last solve left constraints broken, which the answer then tells.
int OCDPKSolver::SetParams(DPKHandle object, uint32_t index, std::initializer_list<double> values) {
    const uint32_t state = DPKGetStatus(context_);
    hasEdits_ = true;
    int result = DPK_OK;
    for (const double value : values) {
        const int set = DPKModifyObjectParamValue(context_, object, index++, value);
        if (result == DPK_OK) result = set;
    }
    if (records_.contains(object)) moved_.insert(object);
    return Take(result, state);
}

int OCDPKSolver::SetLocation(DPKHandle object, double x, double y) { return SetParams(object, 0, {x, y}); }
int OCDPKSolver::SetDirection(DPKHandle object, double x, double y) { return SetParams(object, 2, {x, y}); }
int OCDPKSolver::SetRadius(DPKHandle circle, double radius) { return SetParams(circle, 2, {radius}); }
int OCDPKSolver::SetMajorRadius(DPKHandle ellipse, double radius) { return SetParams(ellipse, 4, {radius}); }
int OCDPKSolver::SetMinorRadius(DPKHandle ellipse, double radius) { return SetParams(ellipse, 5, {radius}); }
int OCDPKSolver::SetConstraintValue(DPKHandle constraint, double value) { return SetParams(constraint, 0, {value}); }

DPKAbortCallback OCDPKSolver::SetAbortCallback(DPKAbortCallback callback, void* userData) {
    abortCallback_ = callback;
    abortData_ = userData;
    return DPKSetAbortCallback(context_, callback, userData);
}
