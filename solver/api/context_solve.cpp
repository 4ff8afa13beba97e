// Applying changes: from the pending edits to solved, checked geometry.
//
// After a structural change the model is laid out as a tree of clusters (DPKDecomposition). An edited value only solves
// again what depends on it. The values that a solve finds are carried down the tree into the global frame and written
// back, and then every constraint is judged by the written geometry.

#include "solver/api/DPKArcs.h"
#include "solver/api/DPKDecomposition.h"
#include "solver/api/DPKExtSegment.h"
#include "solver/api/DPKSurplusSearch.h"
#include "solver/api/visit_objects.h"
#include "solver/core/DPKIntFigures.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t SolveBits = DPKStatus::Satisfied | DPKStatus::Violated | DPKStatus::NoRealSolution |
                               DPKStatus::CheckFailed | DPKStatus::NotConverged;

} // namespace

// --- roads to a solution ---------------------------------------------------------------------------------------------

int DPKExtContext::ApplyChanges() {
    ClearAborted();
    if (PollAbort()) return DPKStopped;
    if (!Pending()) return DPKDone;
    const bool wasSolved = !mayAnythingMiss_ && !IsStructureChanged();
    // What equations gave for values that failed says nothing about the drawing; nor does what stood in for an answer.
    if ((Status() & DPKStatus::Violated) || (Fallback() & DPKFallback::Unanswered)) SetPending(DPKPending::Structure);
    ++solveNumber_;
    ClearFallback(~0u);
    isBeginning_ = true;
    const int result = walkRoads();
    // One that was stopped early has left the status of the solve before.
    mayAnythingMiss_ = result == DPKStopped || !(Status() & DPKStatus::Satisfied);
    const bool hasFailed = mayAnythingMiss_ && result == DPKDone;
    if (hasFailed && ((wasSolved && isAnyMovedInVain()) || isAnyOutOfSight())) leaveAsDrawn();
    changed_.clear();
    return result;
}

// Each road begins from the drawing as it was.
int DPKExtContext::walkRoads() {
    int result = DPKDone;
    bool isFirst = true;
    for (const DPKRoad road : {DPKRoad::RigidParts, DPKRoad::OtherSides, DPKRoad::Whole, DPKRoad::WithoutSurplus}) {
        if (!isOpen(road)) continue;
        if (!std::exchange(isFirst, false)) restart();
        result = walk(road);
        // A model that contradicts itself does so on every road.
        if (result == DPKRejected) return DPKDone;
        if (result == DPKStopped || (result == DPKDone && (Status() & DPKStatus::Satisfied))) return result;
    }
    return result;
}

void DPKExtContext::restart() {
    restoreParams();
    figures_->NoteDrawing();
    SetPending(DPKPending::Structure | DPKPending::Values);
}

bool DPKExtContext::isOpen(DPKRoad road) {
    switch (road) {
    case DPKRoad::RigidParts:
        return solveMode_ & FirstPass;
    case DPKRoad::OtherSides:
        return (solveMode_ & FirstPass) && !collectSided().empty();
    case DPKRoad::Whole:
        return (solveMode_ & SecondPass) || Options().retryFailed || (Fallback() & DPKFallback::Construction);
    case DPKRoad::WithoutSurplus:
        if (!decomposition_) return false; // no other road is open
        if (!isSurplusKnown_) findSurplusAsDrawn();
        return !surplus_.empty();
    }
    return false;
}

int DPKExtContext::walk(DPKRoad road) {
    // The clusters of the last two don't serve any other.
    if (road != lastRoad_ && std::max(road, lastRoad_) >= DPKRoad::Whole)
        SetPending(DPKPending::Structure | DPKPending::Values);
    lastRoad_ = road;
    ++walked_[static_cast<std::size_t>(road)];
    switch (road) {
    case DPKRoad::OtherSides:
        return changeSides();
    case DPKRoad::WithoutSurplus:
        return solveWithoutSurplus();
    default:
        return pass(road == DPKRoad::RigidParts);
    }
}

std::vector<DPKExtConstraint*> DPKExtContext::collectSided() const {
    std::vector<DPKExtConstraint*> sided;
    forEachObject<DPKExtConstraint>([&](DPKExtConstraint& constraint) {
        if (constraint.KeepsSide() && !constraint.IsLeftToRigidSet()) sided.push_back(&constraint);
    });
    return sided;
}

// A circle touches a line on the side where it was drawn, and equal distances keep their signs. Where that can't be,
// the rest is solved without such constraints first: they begin on the side where it leads. What is new, or has another
// value, leads as well if it can.
int DPKExtContext::changeSides() {
    const std::vector<DPKExtConstraint*> sided = collectSided();
    std::vector<DPKExtConstraint*> holding = sided;
    std::erase_if(holding, [this](auto* c) { return !c->IsSatisfied(LinearTolerance(), AngularTolerance()); });
    if (!holding.empty() && holding.size() < sided.size()) {
        const int result = changeSides(holding);
        if (result != DPKDone || (Status() & DPKStatus::Satisfied)) return result;
        restart();
    }
    return changeSides(sided);
}

int DPKExtContext::changeSides(const std::vector<DPKExtConstraint*>& sided) {
    const std::vector<DPKExtConstraint*> leftOut = leftOut_;
    leftOut_.insert(leftOut_.end(), sided.begin(), sided.end());
    int result = pass(true);
    leftOut_ = leftOut;
    SetPending(DPKPending::Structure | DPKPending::Values);
    if (result == DPKDone) {
        if (Status() & DPKStatus::Satisfied)
            for (DPKExtConstraint* constraint : sided) constraint->InitForRetry();
        else
            restoreParams();
        result = pass(true, false);
    }
    if (result == DPKStopped) {
        restoreParams();
        ClearStatusBits(SolveBits);
    } else if (!(Status() & DPKStatus::Satisfied)) {
        for (DPKExtConstraint* constraint : sided) constraint->InitFromGeometry(); // what stayed as drawn has its sides
    }
    return result;
}

// A surplus constraint that contradicts the others is told, and they hold.
int DPKExtContext::solveWithoutSurplus() {
    leftOut_ = surplus_;
    int result = pass(true);
    if (result == DPKDone && !doOthersHold() && !collectSided().empty()) {
        restart();
        result = changeSides();
    }
    leftOut_.clear();
    return result;
}

bool DPKExtContext::doOthersHold() const {
    bool allHold = true;
    forEachObject<DPKExtConstraint>([&](const DPKExtConstraint& constraint) {
        allHold &= constraint.IsLeftToRigidSet() || (constraint.GetState() & DPK_STATE_SATISFIED);
    });
    return allHold;
}

int DPKExtContext::pass(bool clustering, bool forgetChanges) {
    Options().clustering = clustering;
    moving_ = {};
    if (PollAbort()) return DPKStopped;
    ClearStatusBits(SolveBits);
    if (IsStructureChanged()) {
        if (const int result = buildDecomposition()) return result;
        ClearPending(DPKPending::Structure);
    }
    if (const int result = refreshEdited()) return result;
    if (std::exchange(isBeginning_, false)) beginFigures();

    const int result = solveRoot();
    // Geometry that curves depend on has taken its new values already.
    if (result == DPKStopped && hasDependentCurves()) restoreParams();
    if (result != DPKDone && result != DPKNotSolved) return result;
    place(result == DPKDone || !leftOut_.empty());
    areStatesTrue_ = false; // values may have been edited
    if (writeBack(forgetChanges)) {
        if (leftOut_.empty()) NoteSolved();
        ClearStatusBits(DPKStatus::Violated);
        SetStatusBits(DPKStatus::Satisfied);
        if (leftOut_.empty()) findSurplus();
    } else {
        ClearStatusBits(DPKStatus::Satisfied);
        SetStatusBits(DPKStatus::Violated | DPKStatus::CheckFailed);
    }
    if (isAnyInvolved_) SetStatusBits(DPKStatus::Rejected);
    ClearPending(~0u);
    return DPKDone;
}

int DPKExtContext::buildDecomposition() {
    decomposition_.reset();
    arcs_.reset();
    ClearStatusBits(DPKStatus::Rejected);
    SetSurplusMayHide(CommonPerps().MayAnyBeSurplus());
    for (Record& record : records_)
        if (record.kind > DPK_ANY_CONSTRAINT) record.state = 0;
    // On all roads the figures are those of the first.
    if (isBeginning_) {
        mayAnythingMiss_ = true;
        forgetSurplus();
        figures_.reset();
        chooseJoints();
        figures_ = std::make_unique<DPKIntFigures>(*this);
    }
    decomposition_ = std::make_unique<DPKDecomposition>(*this, leftOut_, isBeginning_ ? figures_.get() : nullptr);
    return decomposition_->TakeApart();
}

void DPKExtContext::chooseJoints() {
    joined_.clear();
    if (!FirstObject(DPK_TANGENCY, 0)) return;
    for (DPKHandle handle = 1; handle < records_.size(); ++handle) {
        if (records_[handle].kind != DPK_TANGENCY) continue;
        auto& tangency = static_cast<DPKExtConstraint&>(*GetObject(handle));
        tangency.ChooseJoint();
        if (tangency.Joint()) joined_.push_back(&tangency);
    }
}

void DPKExtContext::leaveJoints(const DPKExtObject& removed) {
    if (removed.GetKind() != DPK_POINT && removed.GetKind() != DPK_TANGENCY) return;
    const DPKIntPoint* point = GetIntPointOf(removed.GetHandle()); // null of a constraint
    std::erase_if(joined_, [&](DPKExtConstraint* constraint) {
        if (constraint == &removed) return true;
        if (constraint->Joint() != point) return false;
        constraint->LeaveJoint();
        return true;
    });
}

// --- constraints that follow from others -----------------------------------------------------------------------------

// The first solution of a structure shows them.
void DPKExtContext::findSurplus() {
    if (std::exchange(isSurplusKnown_, true) || !MaySurplusHide()) return;
    noteSurplus(DPKSurplusSearch(*this, false));
}

// Where nothing can be solved, the drawing shows them as well.
void DPKExtContext::findSurplusAsDrawn() {
    isSurplusKnown_ = true;
    figures_->Swap();
    noteSurplus(DPKSurplusSearch(*this, true));
    figures_->Swap();
}

void DPKExtContext::noteSurplus(const DPKSurplusSearch& search) {
    surplus_ = search.Surplus();
    isAnyInvolved_ = !search.Involved().empty();
    for (const DPKExtConstraint* constraint : search.Involved())
        records_[constraint->GetHandle()].surplusState = DPK_STATE_ACTIVE;
    for (const DPKExtConstraint* constraint : surplus_)
        records_[constraint->GetHandle()].surplusState |= DPK_STATE_ABSORBED;
    for (Record& record : records_) record.state |= record.surplusState;
}

void DPKExtContext::forgetSurplus() {
    if (std::exchange(isAnyInvolved_, false))
        for (Record& record : records_) record.surplusState = 0;
    surplus_.clear();
    isSurplusKnown_ = false;
}

// --- solving ---------------------------------------------------------------------------------------------------------

int DPKExtContext::refreshEdited() {
    moveSegmentsWithEnds();
    if (isGeometryEdited_) {
        defaultRigidSet_->RefreshCluster();
        forEachObject<DPKExtRigidSet>([](DPKExtRigidSet& set) { set.RefreshCluster(); });
        isGeometryEdited_ = false;
    }
    for (DPKExtConstraint* constraint : edited_)
        if (!constraint->IsLeftToRigidSet())
            if (const int refused = constraint->InitFromGeometry()) return refused;
    for (DPKExtConstraint* constraint : std::exchange(edited_, {})) constraint->SetEdited(false);
    return DPKDone;
}

// A polyline's lines go where its points were moved, or stayed when a solve failed: solved as they stand, they would
// pull the points along.
void DPKExtContext::moveSegmentsWithEnds() {
    if (counts_[DPK_SEGMENT] == 0) return;
    for (DPKHandle handle = 1; handle < records_.size(); ++handle) {
        if (records_[handle].kind != DPK_SEGMENT) continue;
        auto& segment = static_cast<DPKExtSegment&>(*GetObject(handle));
        if (!segment.FollowEnds()) continue;
        for (DPKExtConstraint* constraint : segment.GetConstraints()) RefreshBeforeSolve(*constraint);
    }
}

void DPKExtContext::NoteMiss(const DPKIntObject& object) { figures_->NoteMiss(object); }

void DPKExtContext::beginFigures() {
    mayAnythingMiss_ ? figures_->Begin() : figures_->Begin(changed_);
    if (hasDependentCurves()) figures_->NoteDrawing(); // what they depend on is written during the solve
}

bool DPKExtContext::hasDependentCurves() const { return !ModelCluster()->Dependencies().empty(); }

int DPKExtContext::solveRoot() {
    const int result = root().Solve();
    if (result == DPKRejected) SetStatusBits(DPKStatus::Rejected);
    if (result == DPKStopped && !IsAborted()) return DPKNotSolved;
    return result;
}

// The cluster of the global frame lies there by itself, so the root is moved back by where the solve put that cluster.
Geo2DMotion DPKExtContext::framePlacement() const {
    DPKValues frame;
    return root().GetObjectValues(GetFrameCluster(), &frame) ? Geo2DInverseMotion(&frame.motion) : Geo2DMotion{};
}

// Every point and line gets its place in the global frame. What needn't move stays.
void DPKExtContext::place(bool doAllHold) {
    const Geo2DMotion placement = framePlacement();
    // Curves are computed from places that the solve found: these count, however little they differ from the drawn
    // ones.
    if (doAllHold && hasDependentCurves())
        root().UpdateMembers(placement);
    else
        figures_->Place(root(), placement, doAllHold);
}

// In one go through the drawing: each constraint is judged when all its objects have their values.
bool DPKExtContext::writeBack(bool forgetChanges) {
    moving_ = {};
    bool allHold = true;
    std::vector<DPKExtConstraint*> early; // they speak of objects with higher handles
    forEachObject<DPKExtObject>([&](DPKExtObject& object) {
        if (object.IsGeometry()) return writeBack(static_cast<DPKExtGeoObject&>(object), forgetChanges);
        auto& constraint = static_cast<DPKExtConstraint&>(object);
        bool isAsBefore = areStatesTrue_; // most of a drawing lies still while something is dragged
        for (int i = 0; i < constraint.GetRefCount(); ++i) {
            const DPKHandle argument = constraint.GetRef(i);
            if (argument > constraint.GetHandle()) return early.push_back(&constraint);
            isAsBefore = isAsBefore && !(records_[argument].state & DPK_STATE_CHANGED) && !mayHaveMoved(argument);
        }
        allHold &= (isAsBefore && holdsAsBefore(constraint, forgetChanges)) || judge(constraint);
    });
    for (DPKExtConstraint* constraint : early) allHold &= judge(*constraint);
    areStatesTrue_ = true;
    return judgeRigidSets() && allHold;
}

// The same for what a drag moves; all else lies still.
void DPKExtContext::writeBackMoving() {
    for (const DPKHandle handle : moving_.geometry) writeBack(*GetGeoObject(handle), true);
    for (const DPKHandle handle : moving_.constraints) {
        auto& constraint = static_cast<DPKExtConstraint&>(*GetObject(handle));
        bool isAsBefore = true;
        for (int i = 0; i < constraint.GetRefCount(); ++i)
            isAsBefore = isAsBefore && !(records_[constraint.GetRef(i)].state & DPK_STATE_CHANGED);
        if (!isAsBefore || !holdsAsBefore(constraint, true)) judge(constraint);
    }
}

bool DPKExtContext::holdsAsBefore(const DPKExtConstraint& constraint, bool forgetChanges) {
    uint32_t& state = records_[constraint.GetHandle()].state;
    if (forgetChanges) state &= ~uint32_t{DPK_STATE_CHANGED};
    return state & DPK_STATE_SATISFIED;
}

// Segments move with their ends, and of what only the application knows, nobody can tell.
bool DPKExtContext::mayHaveMoved(DPKHandle unchanged) const {
    switch (records_[unchanged].kind) {
    case DPK_POINT:
    case DPK_LINE:
    case DPK_CIRCLE:
    case DPK_ELLIPSE:
        return false;
    case DPK_SEGMENT: {
        const DPKExtObject& segment = *GetObject(unchanged);
        return ((records_[segment.GetRef(0)].state | records_[segment.GetRef(1)].state) & DPK_STATE_CHANGED) != 0;
    }
    default:
        return true;
    }
}

// What moved by less than rounding leaves behind isn't told as changed.
void DPKExtContext::writeBack(DPKExtGeoObject& object, bool forgetChanges) {
    constexpr double fineness = 1e-3; // by the tolerances
    Record& record = records_[object.GetHandle()];
    if (forgetChanges) record.state &= ~uint32_t{DPK_STATE_CHANGED};
    const bool isMoved = std::exchange(record.isMoved, false);
    if (object.UpdateFromSolution(fineness * LinearTolerance(), fineness * AngularTolerance()) || isMoved)
        record.state = DPK_STATE_CHANGED;
}

// By the written geometry; the result goes into the state.
bool DPKExtContext::judge(DPKExtConstraint& constraint) {
    Record& record = records_[constraint.GetHandle()];
    uint32_t state = 0;
    if (constraint.IsLeftToRigidSet()) {
        // Between fixed objects there is nothing to solve, but what doesn't fit is told; so is what was left out.
        const bool isSurplus = lastRoad_ == DPKRoad::WithoutSurplus && (record.surplusState & DPK_STATE_ABSORBED);
        if (!isSurplus && !constraint.IsInRigidSet(*defaultRigidSet_)) return true;
        if (!isSurplus) constraint.InitFromGeometry();
        state = DPK_STATE_ABSORBED;
    } else {
        if (constraint.UpdateFromSolution(LinearTolerance(), AngularTolerance())) state |= DPK_STATE_CHANGED;
        if (record.joinsPoints && constraint.GetIntConstraints().empty() && constraint.AreIncidencesSurplus())
            state |= DPK_STATE_ABSORBED;
    }
    state |= record.surplusState;
    const bool holds = constraint.IsSatisfied(LinearTolerance(), AngularTolerance()) &&
                       (counts_[DPK_SEGMENT] == 0 || constraint.DoSegmentsHold());
    if (!holds && constraint.IsLeftToRigidSet()) state |= DPK_STATE_ACTIVE;
    record.state = holds ? state | DPK_STATE_SATISFIED : state;
    return holds;
}

bool DPKExtContext::judgeRigidSets() {
    bool allHold = true;
    forEachObject<DPKExtRigidSet>([&](DPKExtRigidSet& set) {
        uint32_t& state = records_[set.GetHandle()].state;
        const bool holds = set.CheckRigidity(LinearTolerance(), AngularTolerance());
        state = holds ? state | DPK_STATE_SATISFIED : state & ~uint32_t{DPK_STATE_SATISFIED};
        allHold &= holds;
    });
    return allHold;
}

// Some solutions fulfil equations only, as with a radius below 0. Then something was moved and misses all the same.
bool DPKExtContext::isAnyMovedInVain() const {
    bool isAny = false;
    forEachObject<DPKExtConstraint>([&](const DPKExtConstraint& constraint) {
        if (constraint.GetState() & (DPK_STATE_SATISFIED | DPK_STATE_ABSORBED)) return;
        for (int i = 0; i < constraint.GetRefCount(); ++i)
            isAny |= (records_[constraint.GetRef(i)].state & DPK_STATE_CHANGED) != 0;
    });
    return isAny;
}

// What contradicts itself may come ever nearer to holding the farther it goes.
bool DPKExtContext::isAnyOutOfSight() const {
    constexpr double farAway = 100; // by the size of the drawing
    const DPKExtGeoObject* first = nullptr;
    double size = 0, way = 0;
    forEachObject<DPKExtGeoObject>([&](const DPKExtGeoObject& object) {
        if (object.GetParamCount() < 2) return;
        if (!first) first = &object;
        const double x = object.GetSavedParam(0), y = object.GetSavedParam(1);
        size = std::max(size, std::hypot(x - first->GetSavedParam(0), y - first->GetSavedParam(1)));
        if (object.GetKind() == DPK_CIRCLE) size = std::max(size, std::fabs(object.GetSavedParam(2)));
        way = std::max(way, std::hypot(object.GetParam(0) - x, object.GetParam(1) - y));
    });
    return size > LinearTolerance() && way > farAway * size;
}

void DPKExtContext::leaveAsDrawn() {
    restoreParams();
    root().PrepareSolve();
    writeBack(true);
}

// --- before and after ------------------------------------------------------------------------------------------------

void DPKExtContext::restoreParams() {
    areStatesTrue_ = false;
    forEachObject<DPKExtGeoObject>([](DPKExtGeoObject& object) { object.RestoreParams(); });
    moveSegmentsWithEnds();
    forEachObject<DPKExtConstraint>([](DPKExtConstraint& constraint) { constraint.InitFromGeometry(); });
}
