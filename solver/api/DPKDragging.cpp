#include "solver/api/DPKDragging.h"

#include "solver/api/DPKArcs.h"
#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtGeoObject.h"
#include "solver/api/DPKSolving.h"
#include "solver/api/DPKWriteBack.h"
#include "solver/core/DPKClusterDrag.h"
#include "solver/core/DPKIntFigures.h"

#include <algorithm>
#include <cmath>
#include <iterator>

DPKDragging::DPKDragging(DPKExtContext& context, DPKSolving& solving)
    : context_(context), objects_(context.Objects()), solving_(solving), writeBack_(solving.WriteBack()) {}

// --- the hand --------------------------------------------------------------------------------------------------------

int DPKDragging::MoveObjects(std::span<const DPKHandle> handles, double dx, double dy) {
    if (!std::ranges::equal(handles, dragged_) || context_.SolveNumber() != lastStep_) begin(handles);
    if (dx == 0 && dy == 0) return DPK_OK; // where the hand stands still, so does the rest
    const Geo2DMotion wayBefore = handWay_;
    const Geo2DPoint from = heldAt();
    handWay_.tx = from.x + dx;
    handWay_.ty = from.y + dy;
    mayRegroup_ = solving_.HasDependentCurves() && !isSlow(); // these take all or nothing
    int result = follow(wayBefore, dx, dy);
    if (result == DPKFailed && !mayRegroup_ && !isSlow()) {
        mayRegroup_ = true;
        result = follow(wayBefore, dx, dy);
    }
    if (result != DPK_OK) handWay_ = wayBefore;
    lastStep_ = context_.SolveNumber();
    return result;
}

void DPKDragging::begin(std::span<const DPKHandle> handles) {
    dragged_.assign(handles.begin(), handles.end());
    context_.Drag().Begin(context_.NextStamp());
    solving_.Arcs().Begin();
    handWay_ = {};
    begun_.clear();
    // A polyline bends and turns, so no point of it says where the hand is: each goes on from its place.
    if (handles.size() == 1 && objects_.KindOf(handles.front()) == DPK_POLYLINE) return;
    for (DPKIntGeoObject* part : collectParts(handles)) begun_.emplace_back(part, part->Values());
}

// How far the hand has come. A single object is moved from where it is, several go by as much as the hand goes.
Geo2DPoint DPKDragging::heldAt() const {
    if (dragged_.size() == 1)
        for (const auto& [part, begun] : begun_)
            if (part->GetKind() == DPKIntKindPoint) return part->Values().point - begun.point;
    return {handWay_.tx, handWay_.ty};
}

// By where it is, a point that is dragged alone tells how far it was left behind.
bool DPKDragging::isHeldByPlace() const {
    return begun_.size() == 1 && begun_.front().first->GetKind() == DPKIntKindPoint;
}

// What no block places is solved as a whole. From some size on that takes longer than a hand waits at each step.
bool DPKDragging::isSlow() const {
    constexpr std::size_t many = 1000;
    const DPKCluster& root = solving_.Root();
    return !root.Block() && root.GeoConstraints().size() + root.EngConstraints().size() > many;
}

// An arc that would vanish, because its ends come together, stays open and takes along what it must. What can't follow
// all the way goes a part of it.
int DPKDragging::follow(const Geo2DMotion& from, double dx, double dy) {
    constexpr int mostTries = 8;
    constexpr double shorter = 0.25;
    const double way = std::hypot(handWay_.tx - from.tx, handWay_.ty - from.ty);
    const bool goesOn = way <= context_.LinearTolerance(); // who pulls again from the same place means to
    int result = DPK_OK;
    double part = 1;
    for (int tries = 0; tries < mostTries; ++tries) {
        if (part == 1 && !isHeldByPlace()) aimAtHand(std::hypot(dx, dy));
        context_.Drag().SetHand({{from.tx, from.ty},
                                 {std::lerp(from.tx, handWay_.tx, part), std::lerp(from.ty, handWay_.ty, part)},
                                 part * (goesOn ? std::hypot(dx, dy) : way)});
        result = moveBy(part * dx, part * dy);
        context_.Drag().ForgetTargets(); // a part of the way begins where they are
        if (result == DPK_OK) {
            const std::vector<DPKIntDrag::Opening> lost = solving_.Arcs().FindLost();
            if (lost.empty()) {
                context_.Drag().LetGoOfOpened();
                return DPK_OK;
            }
            result = DPKNotSolved;
            stayAsDrawn();
            writeBack_.Write(true); // nothing has moved yet
            if (context_.Drag().KeepOpen(lost)) continue;
        } else if (result != DPKFailed || mayRegroup_) {
            break;
        }
        part *= shorter;
    }
    return result;
}

// Of several objects, or the parts of one, each may be left behind by another way, and a line tells no way at all. So
// they are wanted where the hand has them by now, but no farther off than some steps: a pull from far away overshoots,
// and the rest would leap from step to step.
void DPKDragging::aimAtHand(double way) {
    constexpr double mostSteps = 8;
    DPKIntDrag::Targets targets;
    double farthest = 0;
    for (const auto& [part, begun] : begun_) {
        DPKValues& target = targets[part] = begun;
        part->Transform(&target, handWay_);
        if (part->GetKind() == DPKIntKindPoint)
            farthest = std::max(farthest, Geo2DPointsDistance(&target.point, &part->Values().point));
    }
    const double share = mostSteps * way / farthest;
    const bool isHome = std::hypot(handWay_.tx, handWay_.ty) <= context_.LinearTolerance();
    if (share < 1 && !isHome)
        for (auto& [part, target] : targets) {
            const DPKValues now = part->Values();
            if (part->GetKind() == DPKIntKindPoint)
                target.point = {std::lerp(now.point.x, target.point.x, share),
                                std::lerp(now.point.y, target.point.y, share)};
            else
                target = now;
        }
    context_.Drag().SetTargets(std::move(targets));
}

// --- what follows it -------------------------------------------------------------------------------------------------

// A drag goes on moving the same: from its second step on, only that is looked at.
int DPKDragging::moveBy(double dx, double dy) {
    const std::vector<DPKIntGeoObject*> moved = collectParts(dragged_);
    if (moved.empty()) return DPK_OK;

    context_.ClearAborted();
    context_.BeginStep();
    const uint32_t status = context_.Status();
    DPKCluster& root = solving_.Root();
    // A drag begins from the drawing, also where that contradicts what was asked for.
    if (!root.IsSolved() && root.Solve() != DPKDone) solving_.ReturnToDrawing();
    if (!root.Drag() || !root.Drag()->IsFor(moved)) solving_.Figures().BeginDrag(moved);
    const Geo2DMotion way{dx, dy, 1, 0};
    keepSizes(dragged_, moved.size() > 1); // who drags a whole shape means it as it is, but a circle by its centre
    int result = root.MoveObjects(moved, way);
    keepSizes(dragged_, false);

    const bool isRestStill = result == DPKDone && writeBack_.IsMovingKnown(root.Drag());
    const Handles holding = isRestStill ? collectHolding(writeBack_.MovingConstraints()) : collectHolding();
    result = isRestStill ? showMoving(holding) : showAll(result, holding, way);
    if (result != DPKDone) {
        stayAsDrawn();
        // They hold again, and the next step has to keep them.
        for (const DPKHandle handle : holding) objects_.RecordOf(handle).state |= DPK_STATE_SATISFIED;
    }
    context_.ClearStatusBits(~0u);
    context_.SetStatusBits(status);
    return result == DPKFailed && isRestStill ? moveBy(dx, dy) : result; // now all is looked at
}

int DPKDragging::showMoving(const Handles& holding) {
    solving_.Root().Drag()->UpdateMoving(solving_.FramePlacement());
    writeBack_.WriteMoving();
    return doHold(holding) ? DPKDone : DPKFailed;
}

int DPKDragging::showAll(int result, const Handles& holding, const Geo2DMotion& way) {
    DPKCluster& root = solving_.Root();
    result = settle(result, holding);
    if (result == DPKDone && root.Drag()) writeBack_.NoteMoving(*root.Drag());
    if (result != DPKFailed || !mayRegroup_) return result;
    // Something stands in the way that may as well come along.
    writeBack_.Restore();
    solving_.Figures().Carry(way);
    root.NotifyChanged();
    return settle(root.Solve(), holding);
}

// Shows what the solver found, and goes on from there while constraints miss: some nearly hold, others have to begin
// elsewhere.
int DPKDragging::settle(int result, const Handles& constraints) {
    const int mostRetries = mayRegroup_ ? 3 : 0;
    for (int retry = 0; result == DPKDone; ++retry) {
        solving_.Place(true);
        writeBack_.Write(retry == 0);
        if (doHold(constraints)) return DPKDone;
        if (retry == mostRetries) return DPKFailed;
        for (const DPKHandle handle : constraints)
            if (!holds(handle)) static_cast<DPKExtConstraint*>(objects_.Get(handle))->InitForRetry();
        solving_.Root().NotifyChanged();
        result = solving_.Root().Solve();
    }
    return result == DPKNotSolved ? DPKFailed : result;
}

void DPKDragging::stayAsDrawn() {
    context_.Drag().ForgetStep();
    solving_.ReturnToDrawing();
}

// --- what is dragged, and what has to hold ---------------------------------------------------------------------------

std::vector<DPKIntGeoObject*> DPKDragging::collectParts(std::span<const DPKHandle> objects) const {
    std::vector<DPKIntGeoObject*> parts;
    for (const DPKHandle handle : objects)
        if (const DPKExtGeoObject* object = objects_.GetGeometry(handle))
            for (int i = 0; i < object->GetIntObjectCount(); ++i)
                if (DPKIntGeoObject* part = object->GetIntObject(i, true); solving_.Root().ContainsObject(part))
                    parts.push_back(part);
    return parts;
}

void DPKDragging::keepSizes(std::span<const DPKHandle> shapes, bool keep) const {
    for (const DPKHandle handle : shapes)
        if (const DPKExtGeoObject* shape = objects_.GetGeometry(handle))
            for (DPKIntVariable* size : shape->GetSizeVariables()) size->KeepInDrag(keep);
}

bool DPKDragging::holds(DPKHandle constraint) const {
    return (objects_.RecordOf(constraint).state & DPK_STATE_SATISFIED) != 0;
}

bool DPKDragging::doHold(const Handles& constraints) const {
    return std::ranges::all_of(constraints, [this](DPKHandle handle) { return holds(handle); });
}

// The constraints that the geometry holds now, of these or of all.
DPKDragging::Handles DPKDragging::collectHolding(const Handles& constraints) const {
    Handles holding;
    std::ranges::copy_if(constraints, std::back_inserter(holding), [this](DPKHandle handle) { return holds(handle); });
    return holding;
}

DPKDragging::Handles DPKDragging::collectHolding() const {
    Handles holding;
    for (DPKHandle handle = 1; handle < objects_.End(); ++handle)
        if (DPKIsConstraintKind(objects_.KindOf(handle)) && holds(handle)) holding.push_back(handle);
    return holding;
}
