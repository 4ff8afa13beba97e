// Edits between solves: dragging objects and changing single values.

#include "solver/api/DPKArcs.h"
#include "solver/api/visit_objects.h"
#include "solver/core/DPKClusterDrag.h"
#include "solver/core/DPKIntFigures.h"

#include <algorithm>
#include <array>
#include <cmath>

// What no block places is solved as a whole. From some size on that takes longer than a hand waits at each step.
static bool isSlow(const DPKCluster& root) {
    constexpr std::size_t many = 1000;
    return !root.Block() && root.GeoConstraints().size() + root.EngConstraints().size() > many;
}

int DPKExtContext::ModifyParam(DPKHandle handle, uint32_t index, double value) {
    DPKExtObject* object = GetObject(handle);
    if (!object) return DPK_INVALID_HANDLE;
    if (!std::isfinite(value)) return DPK_REFUSED;
    const int refused = object->SetParam(static_cast<int>(index), value);
    if (object->IsGeometry())
        noteEdited(static_cast<DPKExtGeoObject&>(*object));
    else
        noteChanged(static_cast<DPKExtConstraint&>(*object));
    if (!refused) SetPending(DPKPending::Values);
    return refused;
}

int DPKExtContext::ObjectModified(DPKHandle handle) {
    DPKExtObject* object = GetObject(handle);
    if (!object) return DPK_INVALID_HANDLE;
    if (object->GetKind() == DPK_CURVE) noteEdited(static_cast<DPKExtGeoObject&>(*object));
    SetPending(DPKPending::Values);
    return DPK_OK;
}

void DPKExtContext::noteEdited(DPKExtGeoObject& object) {
    isGeometryEdited_ = mayAnythingMiss_ = true;
    for (DPKExtConstraint* constraint : object.GetConstraints()) RefreshBeforeSolve(*constraint);
}

// The constraint, and what speaks of the same values.
void DPKExtContext::noteChanged(const DPKExtConstraint& constraint) {
    constexpr std::size_t many = 100; // then the next solve had better look at all
    if (mayAnythingMiss_ || changed_.size() > many) {
        mayAnythingMiss_ = true;
        return;
    }
    const auto add = [this](const auto& constraints) {
        changed_.insert(changed_.end(), constraints.begin(), constraints.end());
    };
    add(constraint.GetIntConstraints());
    for (const DPKIntGenericConstraint* part : constraint.GetIntConstraints())
        for (int i = 0; i < part->VariableCount(); ++i) {
            add(part->Variable(i)->Constraints());
            add(part->Variable(i)->EngConstraints());
        }
}

void DPKExtContext::RefreshBeforeSolve(DPKExtConstraint& constraint) {
    if (constraint.IsEdited()) return;
    constraint.SetEdited(true);
    edited_.push_back(&constraint);
}

// A figure keeps its way of being put together as long as any part of the step can be gone like that: who comes back
// finds it as it was. Only then may shapes touch on other sides, and what stands in the way come along.
int DPKExtContext::MoveObjects(std::span<const DPKHandle> handles, double dx, double dy) {
    if (Pending() || !Status()) return DPK_REFUSED; // what isn't solved can't be dragged
    if (!DPKAreUsable(std::array{dx, dy})) return DPK_OK;
    beginDrag(handles);
    if (dx == 0 && dy == 0) return DPK_OK; // where the hand stands still, so does the rest
    const Geo2DMotion wayBefore = handWay_;
    handWay_.tx += dx;
    handWay_.ty += dy;
    mayRegroup_ = hasDependentCurves() && !isSlow(root()); // these take all or nothing
    int result = follow(dx, dy);
    if (result == DPKFailed && !mayRegroup_ && !isSlow(root())) {
        mayRegroup_ = true;
        result = follow(dx, dy);
    }
    if (result != DPK_OK) handWay_ = wayBefore;
    dragStep_ = solveNumber_;
    return result;
}

// An arc that would vanish, because its ends come together, is dragged along as it is. What can't follow all the way
// goes a part of it.
int DPKExtContext::follow(double dx, double dy) {
    constexpr int mostTries = 5;
    constexpr std::size_t few = 9; // three arcs with their ends
    std::vector<DPKHandle> held = dragged_;
    int result = DPK_OK;
    if (!begun_.empty()) aimAtHand(std::hypot(dx, dy));
    for (int tries = 0; tries < mostTries; ++tries) {
        result = moveBy(held, dx, dy);
        Drag().ForgetTargets(); // a part of the way begins where they are
        if (result == DPK_OK) {
            const std::vector<DPKHandle> lost = arcs_->FindLost();
            if (lost.empty()) return DPK_OK;
            result = DPKNotSolved;
            stayAsDrawn();
            writeBack(true); // nothing has moved yet
            const std::size_t before = held.size();
            held.insert(held.end(), lost.begin(), lost.end());
            std::ranges::sort(held);
            held.erase(std::ranges::unique(held).begin(), held.end());
            if (lost.size() <= few && held.size() > before) continue;
        } else if (result != DPKFailed || (mayRegroup_ && held == dragged_)) {
            break;
        }
        held = dragged_;
        dx /= 4;
        dy /= 4;
    }
    return result;
}

// Of several objects, each may be left behind by another way. So they are wanted where the hand has them by now, but no
// farther off than some steps: a pull from far away overshoots, and the rest would leap from step to step.
void DPKExtContext::aimAtHand(double way) {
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
    if (share < 1)
        for (auto& [part, target] : targets) {
            const DPKValues now = part->Values();
            if (part->GetKind() == DPKIntKindPoint)
                target.point = {std::lerp(now.point.x, target.point.x, share),
                                std::lerp(now.point.y, target.point.y, share)};
            else
                target = now;
        }
    Drag().SetTargets(std::move(targets), way);
}

// Unless it goes on.
void DPKExtContext::beginDrag(std::span<const DPKHandle> handles) {
    if (!arcs_) arcs_ = std::make_unique<DPKArcs>(*this);
    if (std::ranges::equal(handles, dragged_) && solveNumber_ == dragStep_) return;
    dragged_.assign(handles.begin(), handles.end());
    Drag().Begin(NextStamp());
    arcs_->Begin();
    handWay_ = {};
    begun_.clear();
    if (handles.size() > 1)
        for (DPKIntGeoObject* part : collectParts(handles)) begun_.emplace_back(part, part->Values());
}

// The solver brings the dragged objects as near to the hand as it can, and what held has to hold again. A drag goes on
// moving the same: from its second step on, only that is looked at.
int DPKExtContext::moveBy(std::span<const DPKHandle> handles, double dx, double dy) {
    const std::vector<DPKIntGeoObject*> moved = collectParts(handles);
    if (moved.empty()) return DPK_OK;

    ClearAborted();
    ++solveNumber_;
    const uint32_t status = Status();
    // A drag begins from the drawing, also where that contradicts what was asked for.
    if (!root().IsSolved() && root().Solve() != DPKDone) {
        restoreParams();
        root().PrepareSolve();
    }
    if (!root().Drag() || !root().Drag()->IsFor(moved)) figures_->BeginDrag(moved);
    const Geo2DMotion way{dx, dy, 1, 0};
    keepSizes(handles, moved.size() > 1); // who drags a whole shape means it as it is, but a circle by its centre
    int result = root().MoveObjects(moved, way);
    keepSizes(handles, false);

    const bool isRestStill = result == DPKDone && isMovingKnown();
    const std::vector<DPKHandle> holding = isRestStill ? collectHolding(moving_.constraints) : collectHolding();
    result = isRestStill ? showMoving(holding) : showAll(result, holding, way);
    if (result != DPKDone) {
        stayAsDrawn();
        // They hold again, and the next step has to keep them.
        for (const DPKHandle handle : holding) records_[handle].state |= DPK_STATE_SATISFIED;
    }
    ClearStatusBits(~0u);
    SetStatusBits(status);
    return result == DPKFailed && isRestStill ? moveBy(handles, dx, dy) : result; // now all is looked at
}

int DPKExtContext::showMoving(const std::vector<DPKHandle>& holding) {
    root().Drag()->UpdateMoving(framePlacement());
    writeBackMoving();
    return doHold(holding) ? DPKDone : DPKFailed;
}

int DPKExtContext::showAll(int result, const std::vector<DPKHandle>& holding, const Geo2DMotion& way) {
    result = settle(result, holding);
    if (result == DPKDone) noteMoving();
    if (result != DPKFailed || !mayRegroup_) return result;
    // Something stands in the way that may as well come along.
    restoreParams();
    figures_->Carry(way);
    root().NotifyChanged();
    return settle(root().Solve(), holding);
}

void DPKExtContext::stayAsDrawn() {
    Drag().ForgetWay();
    restoreParams();
    root().PrepareSolve();
}

std::vector<DPKIntGeoObject*> DPKExtContext::collectParts(std::span<const DPKHandle> objects) const {
    std::vector<DPKIntGeoObject*> parts;
    for (const DPKHandle handle : objects)
        if (const DPKExtGeoObject* object = GetGeoObject(handle))
            for (int i = 0; i < object->GetIntObjectCount(); ++i)
                if (DPKIntGeoObject* part = object->GetIntObject(i, true); root().ContainsObject(part))
                    parts.push_back(part);
    return parts;
}

void DPKExtContext::keepSizes(std::span<const DPKHandle> shapes, bool keep) const {
    for (const DPKHandle handle : shapes)
        if (const DPKExtGeoObject* shape = GetGeoObject(handle))
            for (DPKIntVariable* size : shape->GetSizeVariables()) size->KeepInDrag(keep);
}

// Shows what the solver found, and goes on from there while constraints miss: some nearly hold, others have to begin
// elsewhere.
int DPKExtContext::settle(int result, const std::vector<DPKHandle>& constraints) {
    const int mostRetries = mayRegroup_ ? 3 : 0;
    for (int retry = 0; result == DPKDone; ++retry) {
        place(true);
        writeBack(retry == 0);
        if (doHold(constraints)) return DPKDone;
        if (retry == mostRetries) return DPKFailed;
        for (const DPKHandle handle : constraints)
            if (!(records_[handle].state & DPK_STATE_SATISFIED))
                static_cast<DPKExtConstraint*>(GetObject(handle))->InitForRetry();
        root().NotifyChanged();
        result = root().Solve();
    }
    return result == DPKNotSolved ? DPKFailed : result;
}

// Whether the last step can have moved only what the one before it could.
bool DPKExtContext::isMovingKnown() const {
    return areStatesTrue_ && root().Drag() && root().Drag()->Number() == moving_.drag;
}

void DPKExtContext::noteMoving() {
    const DPKClusterDrag* drag = root().Drag();
    // These move with others.
    const int dependent = counts_[DPK_SEGMENT] + counts_[DPK_POLYLINE] + counts_[DPK_CURVE] + counts_[DPK_RIGID_SET];
    if (!drag || !drag->IsLocal() || dependent > 0) return;
    moving_ = {drag->Number(), {}, {}};
    const std::vector<const DPKIntObject*> moving = drag->Moving();
    const auto isMoving = [&](const DPKIntObject* part) { return std::ranges::binary_search(moving, part); };
    const auto mayChange = [&](const DPKExtGeoObject& object) {
        if (object.GetState() & DPK_STATE_CHANGED) return true; // no more after the next step
        for (int i = 0; i < object.GetIntObjectCount(); ++i)
            if (isMoving(object.GetIntObject(i, true))) return true;
        return std::ranges::any_of(object.GetSizeVariables(), isMoving);
    };
    forEachObject<DPKExtGeoObject>([&](const DPKExtGeoObject& object) {
        if (!mayChange(object)) return;
        moving_.geometry.push_back(object.GetHandle());
        for (const DPKExtConstraint* constraint : object.GetConstraints())
            moving_.constraints.push_back(constraint->GetHandle());
    });
    std::ranges::sort(moving_.constraints);
    const auto repeated = std::ranges::unique(moving_.constraints);
    moving_.constraints.erase(repeated.begin(), repeated.end());
}

// The constraints that the geometry holds now, of these or of all.
std::vector<DPKHandle> DPKExtContext::collectHolding(const std::vector<DPKHandle>& constraints) const {
    std::vector<DPKHandle> holding;
    std::ranges::copy_if(constraints, std::back_inserter(holding),
                         [this](DPKHandle handle) { return (records_[handle].state & DPK_STATE_SATISFIED) != 0; });
    return holding;
}

std::vector<DPKHandle> DPKExtContext::collectHolding() const {
    std::vector<DPKHandle> holding;
    for (DPKHandle handle = 1; handle < records_.size(); ++handle) {
        const Record& record = records_[handle];
        if (record.kind > DPK_ANY_CONSTRAINT && (record.state & DPK_STATE_SATISFIED)) holding.push_back(handle);
    }
    return holding;
}

bool DPKExtContext::doHold(const std::vector<DPKHandle>& constraints) const {
    return std::all_of(constraints.begin(), constraints.end(),
                       [this](DPKHandle handle) { return (records_[handle].state & DPK_STATE_SATISFIED) != 0; });
}
