// What a solve or a step of a drag has found, as the application sees it.
//
// The external geometry takes over where its internal objects lie by now, and then every constraint and rigid set is
// judged by that geometry. The findings go into the states of the objects.
//
// Most of a drawing lies still while something is dragged. So a constraint is judged again only when something that it
// speaks of has changed, and from a drag's second step on, only what the first one could move is looked at.
#pragma once

#include "solver/api/DPKObjectTable.h"

#include <cstdint>
#include <vector>

class DPKClusterDrag;
class DPKExtContext;

class DPKWriteBack {
public:
    explicit DPKWriteBack(DPKExtContext& context);

    // True when all holds. Unless changes are to be forgotten, objects that an earlier write-back of the same solve has
    // changed are still told as such.
    bool Write(bool forgetChanges);
    // Values of constraints may have been edited, so what held before is no sign.
    void JudgeAllAnew() { areStatesTrue_ = false; }
    // Constraints that follow from others were left out of the solve. They are judged all the same.
    void SetSurplusLeftOut(bool leftOut) { isSurplusLeftOut_ = leftOut; }

    // The geometry as it was when the solve began.
    void Restore();
    // A polyline's lines go where its points were moved, or stayed when a solve failed, and a line with two points
    // where these were joined with others: solved as they stand, they would pull the points along.
    void MoveLinesWithEnds();

    // --- the steps of a drag ---
    // The last step has shown what the drag can move.
    void NoteMoving(const DPKClusterDrag& drag);
    // Whether the next step, which may be by another drag, can have moved only that.
    bool IsMovingKnown(const DPKClusterDrag* drag) const;
    void WriteMoving();
    // On what the drag moves.
    const std::vector<DPKHandle>& MovingConstraints() const { return moving_.constraints; }

private:
    void moveLinesWithJoined(const DPKExtGeoObject& point);
    void write(DPKExtGeoObject& object, bool forgetChanges);
    bool holdsAsBefore(const DPKExtConstraint& constraint, bool forgetChanges);
    bool mayHaveMoved(DPKHandle unchanged) const;
    bool judge(DPKExtConstraint& constraint);
    bool judgeRigidSets();

    DPKExtContext& context_;
    DPKObjectTable& objects_;
    bool areStatesTrue_ = false; // those of constraints, for the geometry as it is
    bool isSurplusLeftOut_ = false;
    struct Moving {
        uint64_t drag = 0; // its number
        std::vector<DPKHandle> geometry, constraints;
    } moving_;
};
