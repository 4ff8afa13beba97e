/*
 * Writes solved values back to the drawn objects and sets the state bits that tell what changed
 * and what holds. Write goes through everything; for a drag, NoteMoving lists the geometry that
 * can change and its constraints, and WriteMoving handles just these. A constraint whose arguments
 * are unchanged can keep its last verdict, as long as areStatesTrue_ is set. Write empties the
 * list and sets that flag, so NoteMoving has to come after it, and Restore clears the flag.
 */
#include "solver/api/DPKWriteBack.h"

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/api/DPKExtSegment.h"
#include "solver/api/shared_points.h"
#include "solver/core/DPKClusterDrag.h"
#include "solver/core/DPKIntPoint.h"

#include <algorithm>
#include <utility>

DPKWriteBack::DPKWriteBack(DPKExtContext& context) : context_(context), objects_(context.Objects()) {}

// In one go through the drawing: each constraint is judged when all its objects have their values.
bool DPKWriteBack::Write(bool forgetChanges) {
    moving_ = {};
    bool allHold = true;
    std::vector<DPKExtConstraint*> early; // they speak of objects with higher handles
    objects_.ForEach<DPKExtObject>([&](DPKExtObject& object) {
        if (object.IsGeometry()) return write(static_cast<DPKExtGeoObject&>(object), forgetChanges);
        auto& constraint = static_cast<DPKExtConstraint&>(object);
        bool isAsBefore = areStatesTrue_;
        for (int i = 0; i < constraint.GetRefCount(); ++i) {
            const DPKHandle argument = constraint.GetRef(i);
            // An argument with a higher handle has not been written yet, so this constraint waits
            // until the end and is judged there in any case.
            if (argument > constraint.GetHandle()) return early.push_back(&constraint);
            isAsBefore =
                isAsBefore && !(objects_.RecordOf(argument).state & DPK_STATE_CHANGED) && !mayHaveMoved(argument);
        }
        // The right side of &= is evaluated even when allHold is already false, so no constraint
        // is passed over. Only a satisfied verdict is taken over; one that failed is judged again.
        allHold &= (isAsBefore && holdsAsBefore(constraint, forgetChanges)) || judge(constraint);
    });
    for (DPKExtConstraint* constraint : early) allHold &= judge(*constraint);
    areStatesTrue_ = true;
    // The call stands first, because && would skip it once a constraint has failed.
    return judgeRigidSets() && allHold;
}

// What moved by less than rounding leaves behind isn't told as changed.
void DPKWriteBack::write(DPKExtGeoObject& object, bool forgetChanges) {
    constexpr double fineness = 1e-3; // by the tolerances
    DPKObjectTable::Record& record = objects_.RecordOf(object.GetHandle());
    if (forgetChanges) record.state &= ~uint32_t{DPK_STATE_CHANGED};
    const bool isMoved = std::exchange(record.isMoved, false);
    // With a linear tolerance of 1e-6 the threshold is 1e-9. The update is the left operand, so it
    // runs even when isMoved alone would decide.
    if (object.UpdateFromSolution(fineness * context_.LinearTolerance(), fineness * context_.AngularTolerance()) ||
        isMoved)
        record.state = DPK_STATE_CHANGED;
}

bool DPKWriteBack::holdsAsBefore(const DPKExtConstraint& constraint, bool forgetChanges) {
    uint32_t& state = objects_.RecordOf(constraint.GetHandle()).state;
    if (forgetChanges) state &= ~uint32_t{DPK_STATE_CHANGED};
    return state & DPK_STATE_SATISFIED;
}

// Segments move with their ends, and of what only the application knows, nobody can tell.
bool DPKWriteBack::mayHaveMoved(DPKHandle unchanged) const {
    const auto isChanged = [this](DPKHandle handle) {
        return (objects_.RecordOf(handle).state & DPK_STATE_CHANGED) != 0;
    };
    // Asked about objects without the changed bit. For the first four kinds that bit is enough,
    // but a segment can lack it although an end has moved. Other kinds count as moved, which at
    // worst costs one more judging.
    switch (objects_.KindOf(unchanged)) {
    case DPK_POINT:
    case DPK_LINE:
    case DPK_CIRCLE:
    case DPK_ELLIPSE:
        return false;
    case DPK_SEGMENT: {
        const DPKExtObject& segment = *objects_.Get(unchanged);
        return isChanged(segment.GetRef(0)) || isChanged(segment.GetRef(1));
    }
    default:
        return true;
    }
}

// By the written geometry; the result goes into the state.
bool DPKWriteBack::judge(DPKExtConstraint& constraint) {
    DPKObjectTable::Record& record = objects_.RecordOf(constraint.GetHandle());
    uint32_t state = 0;
    if (constraint.IsLeftToRigidSet()) {
        // Between fixed objects there is nothing to solve, but what doesn't fit is told; so is what was left out.
        const bool isSurplus = isSurplusLeftOut_ && (record.surplusState & DPK_STATE_ABSORBED);
        // One that is left to a rigid set other than the default returns here with its state
        // untouched.
        if (!isSurplus && !constraint.IsInRigidSet(context_.DefaultRigidSet())) return true;
        if (!isSurplus) constraint.InitFromGeometry();
        state = DPK_STATE_ABSORBED;
    } else {
        if (constraint.UpdateFromSolution(context_.LinearTolerance(), context_.AngularTolerance()))
            state |= DPK_STATE_CHANGED;
        // Without internal constraints the join is passed over by DPKSurplus, so its absorbed bit
        // has to be set here.
        if (record.joinsPoints && constraint.GetIntConstraints().empty() && constraint.AreIncidencesSurplus())
            state |= DPK_STATE_ABSORBED;
    }
    // state was started from 0, so the bits that DPKSurplus found have to be added again.
    state |= record.surplusState;
    const bool holds = constraint.IsSatisfied(context_.LinearTolerance(), context_.AngularTolerance()) &&
                       (objects_.CountOfKind(DPK_SEGMENT) == 0 || constraint.DoSegmentsHold());
    // A misfit among those left out is shown as active too, beside the absorbed bit set above.
    if (!holds && constraint.IsLeftToRigidSet()) state |= DPK_STATE_ACTIVE;
    record.state = holds ? state | DPK_STATE_SATISFIED : state;
    return holds;
}

bool DPKWriteBack::judgeRigidSets() {
    bool allHold = true;
    objects_.ForEach<DPKExtRigidSet>([&](DPKExtRigidSet& set) {
        uint32_t& state = objects_.RecordOf(set.GetHandle()).state;
        const bool holds = set.CheckRigidity(context_.LinearTolerance(), context_.AngularTolerance());
        state = holds ? state | DPK_STATE_SATISFIED : state & ~uint32_t{DPK_STATE_SATISFIED};
        allHold &= holds;
    });
    return allHold;
}

// --- back to the drawing ---------------------------------------------------------------------------------------------

void DPKWriteBack::Restore() {
    areStatesTrue_ = false;
    // Constraints are started from the geometry, so the drawn values have to be back, and lines
    // moved to their ends, before the last step.
    objects_.ForEach<DPKExtGeoObject>([](DPKExtGeoObject& object) { object.RestoreParams(); });
    MoveLinesWithEnds();
    objects_.ForEach<DPKExtConstraint>([](DPKExtConstraint& constraint) { constraint.InitFromGeometry(); });
}

void DPKWriteBack::MoveLinesWithEnds() {
    for (DPKHandle handle = objects_.First(DPK_SEGMENT, 0); handle; handle = objects_.Next(DPK_SEGMENT, 0, handle)) {
        auto& segment = static_cast<DPKExtSegment&>(*objects_.Get(handle));
        if (!segment.FollowEnds()) continue;
        for (DPKExtConstraint* constraint : segment.GetConstraints()) context_.RefreshBeforeSolve(*constraint);
    }
    for (DPKHandle handle = 1; handle < objects_.End(); ++handle) {
        if (!objects_.RecordOf(handle).joinsPoints) continue;
        const DPKExtObject& join = *objects_.Get(handle);
        for (int i = 0; i < join.GetRefCount(); ++i)
            if (objects_.KindOf(join.GetRef(i)) == DPK_POINT)
                moveLinesWithJoined(*objects_.GetGeometry(join.GetRef(i)));
    }
}

// A point that was drawn elsewhere than the one that it is joined with takes along the sides that end in it.
void DPKWriteBack::moveLinesWithJoined(const DPKExtGeoObject& point) {
    // The parameters tell where the point was drawn, the representative where the joined points
    // lie. Within the tolerance no line has to follow.
    const Geo2DPoint drawn{point.GetParam(0), point.GetParam(1)};
    if (Geo2DPointsDistance(&drawn, &point.GetIntPoint()->Representative()->Place()) <= context_.LinearTolerance())
        return;
    for (const DPKExtConstraint* incidence : point.GetConstraints()) {
        if (incidence->GetKind() != DPK_INCIDENCE) continue;
        const bool isFirst = incidence->GetRef(0) == point.GetHandle();
        // isFirst serves as the index: if the point is argument 0, it picks argument 1, otherwise
        // argument 0.
        const DPKExtGeoObject& line = *context_.GetGeoObject(incidence->GetRef(isFirst));
        if (line.GetKind() != DPK_LINE || line.IsInRigidSet()) continue;
        const std::vector<DPKIntPoint*> ends = DPKFindPointsOn(context_, line);
        // Only two points on a line tell where its ends are; with fewer or more it stays.
        if (ends.size() != 2 ||
            !line.GetIntLine()->FollowEnds(ends[0]->Representative()->Place(), ends[1]->Representative()->Place(),
                                           context_.LinearTolerance()))
            continue;
        for (DPKExtConstraint* constraint : line.GetConstraints()) context_.RefreshBeforeSolve(*constraint);
    }
}

// --- the steps of a drag ---------------------------------------------------------------------------------------------

void DPKWriteBack::NoteMoving(const DPKClusterDrag& drag) {
    // These move with others.
    for (const int32_t dependent : {DPK_SEGMENT, DPK_POLYLINE, DPK_CURVE, DPK_RIGID_SET})
        if (objects_.CountOfKind(dependent) > 0) return;
    // Returning early leaves this drag's number unentered, and without it IsMovingKnown answers
    // false.
    if (!drag.IsLocal()) return;
    moving_ = {drag.Number(), {}, {}};
    const std::vector<const DPKIntObject*> moving = drag.Moving();
    const auto isMoving = [&](const DPKIntObject* part) { return std::ranges::binary_search(moving, part); };
    const auto mayChange = [&](const DPKExtGeoObject& object) {
        // What changed in the last write but stands still now has to be written once more, or its
        // changed bit would stay.
        if (object.GetState() & DPK_STATE_CHANGED) return true; // no more after the next step
        for (int i = 0; i < object.GetIntObjectCount(); ++i)
            if (isMoving(object.GetIntObject(i, true))) return true;
        return std::ranges::any_of(object.GetSizeVariables(), isMoving);
    };
    objects_.ForEach<DPKExtGeoObject>([&](const DPKExtGeoObject& object) {
        if (!mayChange(object)) return;
        moving_.geometry.push_back(object.GetHandle());
        for (const DPKExtConstraint* constraint : object.GetConstraints())
            moving_.constraints.push_back(constraint->GetHandle());
    });
    // A constraint between two moving points was entered twice; sorting brings the copies together
    // for unique.
    std::ranges::sort(moving_.constraints);
    const auto repeated = std::ranges::unique(moving_.constraints);
    moving_.constraints.erase(repeated.begin(), repeated.end());
}

bool DPKWriteBack::IsMovingKnown(const DPKClusterDrag* drag) const {
    // WriteMoving leaves all other records alone, so their states have to be true beforehand.
    return areStatesTrue_ && drag && drag->Number() == moving_.drag;
}

void DPKWriteBack::WriteMoving() {
    // All geometry is written before the first constraint, so none has to wait as in Write.
    for (const DPKHandle handle : moving_.geometry) write(*objects_.GetGeometry(handle), true);
    for (const DPKHandle handle : moving_.constraints) {
        auto& constraint = static_cast<DPKExtConstraint&>(*objects_.Get(handle));
        bool isAsBefore = true;
        // mayHaveMoved isn't asked here, because NoteMoving notes no drag while there are
        // segments, polylines, curves or rigid sets.
        for (int i = 0; i < constraint.GetRefCount(); ++i)
            isAsBefore = isAsBefore && !(objects_.RecordOf(constraint.GetRef(i)).state & DPK_STATE_CHANGED);
        if (!isAsBefore || !holdsAsBefore(constraint, true)) judge(constraint);
    }
}
