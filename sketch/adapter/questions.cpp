// What the solver holds: its objects by their kinds, and what each of them is.

#include "sketch/adapter/OCDPKSolver.h"

#include <algorithm>
#include <array>

// The count and the walk below it use the same kind and the same state mask, so they cover the
// same objects. The zero stands where NoteMoved passes DPK_STATE_CHANGED: no state is asked for.
int OCDPKSolver::GetGeometryCount() { return DPKGetObjectCount(context_, DPK_ANY_GEOMETRY, 0); }
DPKHandle OCDPKSolver::GetFirstGeometry() { return geometryCursor_ = DPKGetFirstObject(context_, DPK_ANY_GEOMETRY, 0); }
DPKHandle OCDPKSolver::GetNextGeometry() {
    // Goes on from the handle returned last, so GetFirstGeometry has to come before it. Geometry,
    // constraints and rigid sets each have a cursor of their own and can be walked within one
    // another; two walks over the same kind would move one cursor.
    return geometryCursor_ = DPKGetNextObject(context_, DPK_ANY_GEOMETRY, 0, geometryCursor_);
}
int OCDPKSolver::GetConstraintCount() { return DPKGetObjectCount(context_, DPK_ANY_CONSTRAINT, 0); }
DPKHandle OCDPKSolver::GetFirstConstraint() {
    return constraintCursor_ = DPKGetFirstObject(context_, DPK_ANY_CONSTRAINT, 0);
}
DPKHandle OCDPKSolver::GetNextConstraint() {
    return constraintCursor_ = DPKGetNextObject(context_, DPK_ANY_CONSTRAINT, 0, constraintCursor_);
}
int OCDPKSolver::GetRigidSetCount() { return DPKGetObjectCount(context_, DPK_RIGID_SET, 0); }
DPKHandle OCDPKSolver::GetFirstRigidSet() { return rigidSetCursor_ = DPKGetFirstObject(context_, DPK_RIGID_SET, 0); }
DPKHandle OCDPKSolver::GetNextRigidSet() {
    return rigidSetCursor_ = DPKGetNextObject(context_, DPK_RIGID_SET, 0, rigidSetCursor_);
}

int OCDPKSolver::GetObjectFlag(DPKHandle object) { return DPKGetObjectState(context_, object) & 1; }

// What is left to a rigid set isn't judged.
bool OCDPKSolver::IsMissed(DPKHandle constraint) {
    // With another status the answer is false without a look at the constraint. One of the two
    // bits is enough to clear it.
    return status_ == AdapterStatus::NotSatisfied &&
           !(DPKGetObjectState(context_, constraint) & (DPK_STATE_SATISFIED | DPK_STATE_ABSORBED));
}

bool OCDPKSolver::IsGeometry(DPKHandle object) {
    const int kind = DPKGetObjectType(context_, object);
    // The kinds of geometry have to stay one unbroken run of the solver's constants, as those of
    // the constraints below do.
    return kind >= DPK_POINT && kind <= DPK_CURVE;
}
bool OCDPKSolver::IsConstraint(DPKHandle object) {
    const int kind = DPKGetObjectType(context_, object);
    return kind >= DPK_FIXATION && kind <= DPK_VERTICAL_DISTANCE;
}
bool OCDPKSolver::IsRigidSet(DPKHandle object) { return DPKGetObjectType(context_, object) == DPK_RIGID_SET; }

int OCDPKSolver::GetConstraintInfo(DPKHandle constraint, DPKTestConstraintKind& kind, double& value, DPKHandle& first,
                                   DPKHandle& second, DPKHandle& third, DPKHandle& fourth) {
    using Kind = DPKTestConstraintKind;
    // By the solver's kinds, from fixation on.
    static constexpr Kind kinds[] = {Kind::Fix,
                                     Kind::Coincidence,
                                     Kind::Distance,
                                     Kind::Angle,
                                     Kind::AngleOX,
                                     Kind::Tangency,
                                     Kind::Horizontal,
                                     Kind::Vertical,
                                     Kind::Perpendicular,
                                     Kind::Parallel,
                                     Kind::Concentric,
                                     Kind::MidPoint,
                                     Kind::Symmetry,
                                     Kind::EqualDistance,
                                     Kind::Radius,
                                     Kind::MajorRadius,
                                     Kind::MinorRadius,
                                     Kind::EqualRadii,
                                     Kind::HorizontalDistance,
                                     Kind::VerticalDistance};
    // For anything else the outputs keep what they held, so the caller has to look at the result
    // first. The test also keeps the index below within the table.
    if (!IsConstraint(constraint)) return 0;
    // The table must follow the solver's order without a gap: a type two above DPK_FIXATION gives
    // kinds[2], a distance.
    kind = kinds[DPKGetObjectType(context_, constraint) - DPK_FIXATION];
    value = DPKGetObjectParamCount(context_, constraint) > 0 ? DPKGetObjectParam(context_, constraint, 0) : 0;

    // Starts out as zeros, so places without a reference come back as null handles. References
    // past the fourth are left out.
    std::array<DPKHandle, 4> arguments{};
    const int count = std::min(4, DPKGetObjectRefCount(context_, constraint));
    for (int i = 0; i < count; ++i) arguments[i] = DPKGetObjectRef(context_, constraint, i);
    // The solver has the mid point or the axis first.
    if (kind == Kind::MidPoint || kind == Kind::Symmetry)
        std::rotate(arguments.begin(), arguments.begin() + 1, arguments.begin() + 3);
    // For a mid point, the solver's (m, a, b, 0) has become (a, b, m, 0) by now; the fourth place
    // takes no part in the turn.
    first = arguments[0];
    second = arguments[1];
    third = arguments[2];
    fourth = arguments[3];
    return 1;
}
