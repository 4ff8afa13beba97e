// External objects of the context: making, registering and removing them, and their rigid sets.

#include "solver/api/DPKExtCircle.h"
#include "solver/api/DPKExtContext.h"
#include "solver/api/DPKExtCurve.h"
#include "solver/api/DPKExtEllipse.h"
#include "solver/api/DPKExtLine.h"
#include "solver/api/DPKExtPoint.h"
#include "solver/api/DPKExtPolyline.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/api/DPKExtSegment.h"
#include "solver/api/DPKSolving.h"
#include "solver/api/constraint_classes.h"

#include <algorithm>
#include <cmath>

namespace {

// Of those that a caller may choose: the table reaches up to it.
constexpr DPKHandle HighestHandle = 4194303;

// --- what objects of a kind are made of ------------------------------------------------------------------------------

constexpr int Many = 1 << 30;

// Both bounds are included, so equal ones demand an exact count. Only counts are told here, not
// what the values mean or what the references lead to.
struct KindData {
    int32_t kind;
    int minReals, maxReals;
    int minReferences, maxReferences;
    int minIntegers, maxIntegers;
};

// Searched by kind, so the order of rows is free. A kind without a row is refused by FitsKind
// before CreateObject looks at it.
constexpr KindData kinds[] = {
    {DPK_POINT, 2, 2, 0, 0, 0, 0},
    {DPK_LINE, 4, 4, 0, 0, 0, 0},
    {DPK_CIRCLE, 3, 3, 0, 0, 0, 0},
    {DPK_ELLIPSE, 6, 6, 0, 0, 0, 0},
    {DPK_CURVE, 4, 4, 0, 0, 0, 0},
    {DPK_RIGID_SET, 0, Many, 0, Many, 0, Many},
    {DPK_SEGMENT, 0, 0, 2, 2, 1, 1},
    {DPK_POLYLINE, 0, 0, 1, Many, 1, 1},
    {DPK_FIXATION, 0, 0, 1, 1, 0, 0},
    {DPK_INCIDENCE, 0, 1, 2, 2, 0, 1},
    {DPK_DISTANCE, 1, 1, 2, 2, 0, 0},
    {DPK_ANGLE, 1, 1, 2, 2, 0, 0},
    {DPK_ANGLE_OX, 1, 1, 1, 1, 0, 0},
    {DPK_TANGENCY, 0, 2, 2, 2, 0, 2},
    {DPK_HORIZONTALITY, 0, 0, 1, 1, 0, 0},
    {DPK_VERTICALITY, 0, 0, 1, 1, 0, 0},
    {DPK_PERPENDICULARITY, 0, 0, 2, 2, 0, 0},
    {DPK_PARALLELITY, 0, 0, 2, 2, 0, 0},
    {DPK_CONCENTRIC, 0, 0, 2, 2, 0, 0},
    {DPK_MID_POINT, 0, 0, 3, 3, 0, 0},
    {DPK_SYMMETRIC, 0, 0, 3, 3, 0, 0},
    {DPK_EQUAL_DISTANCE, 0, 0, 4, 4, 0, 0},
    {DPK_GIVEN_RADIUS, 1, 1, 1, 1, 0, 0},
    {DPK_GIVEN_MAJOR_RADIUS, 1, 1, 1, 1, 0, 0},
    {DPK_GIVEN_MINOR_RADIUS, 1, 1, 1, 1, 0, 0},
    {DPK_EQUAL_RADIUS, 0, 0, 2, 2, 0, 0},
    {DPK_HORIZONTAL_DISTANCE, 1, 1, 2, 2, 0, 0},
    {DPK_VERTICAL_DISTANCE, 1, 1, 2, 2, 0, 0},
    {DPK_CURVE_DEPENDENCY, 0, 0, 1, Many, 0, 0},
};

// Judges counts alone, and CreateObject counts on it before it indexes references. A segment
// passes with 2 references and 1 integer, and fails with 3 references.
bool FitsKind(const DPKObjectData& data) {
    const auto within = [](std::size_t count, int least, int most) {
        return count >= static_cast<std::size_t>(least) && count <= static_cast<std::size_t>(most);
    };
    const auto kind = std::find_if(std::begin(kinds), std::end(kinds), [&](auto& k) { return k.kind == data.kind; });
    // The test for the end must stay first, since the others read through the iterator.
    if (kind == std::end(kinds) || !within(data.reals.size(), kind->minReals, kind->maxReals) ||
        !within(data.references.size(), kind->minReferences, kind->maxReferences) ||
        !within(data.integers.size(), kind->minIntegers, kind->maxIntegers))
        return false;
    // Each contact of a tangency has a parameter and a mode; that of a circle and a line only has a side.
    const bool countsAgree =
        data.integers.size() == data.reals.size() || (data.reals.empty() && data.integers.size() == 1);
    // The table bounds reals and integers separately; this ties them together. For a tangency 0
    // and 0, 1 and 1, 2 and 2, or no real and 1 integer pass, but 1 real and 2 integers don't.
    return data.kind != DPK_TANGENCY || countsAgree;
}

// Matches the kinds of the references with the masks of a class, for two references in either
// order. The data isn't reordered, so the class's create gets the references as the caller gave
// them.
bool FitsClass(const DPKConstraintClass& candidate, const DPKExtContext& context, const DPKObjectData& data) {
    if (candidate.kind != data.kind) return false;
    // A mask of 0 or Any accepts before the reference is read. That is why the third place can be
    // asked of data with only two references; a class with a real demand there needs a kind with
    // at least three.
    const auto is = [&](std::size_t reference, uint32_t allowed) {
        if (allowed == 0 || allowed == DPKKinds::Any) return true;
        const int32_t kind = context.GetObjectKind(data.references[reference]);
        // Kinds beyond DPK_POLYLINE match no mask, whatever bit Of would give them.
        return kind <= DPK_POLYLINE && (DPKKinds::Of(kind) & allowed) != 0;
    };
    if (is(0, candidate.first) && is(1, candidate.second) && is(2, candidate.third)) return true;
    // With masks for a point and a line, the references (line, point) fail above and pass here.
    // The third mask isn't asked again.
    return data.references.size() == 2 && is(1, candidate.first) && is(0, candidate.second);
}

} // namespace

// --- making ----------------------------------------------------------------------------------------------------------

std::unique_ptr<DPKExtObject> DPKExtContext::CreateObject(const DPKObjectData& data) {
    const auto isFinite = [](double real) { return std::isfinite(real); };
    const auto isValid = [this](DPKHandle handle) { return IsValidHandle(handle); };
    // Counts come first, then finite reals and valid handles. Each case below relies on this and
    // checks only what is special to its kind.
    if (!FitsKind(data) || !std::all_of(data.reals.begin(), data.reals.end(), isFinite) ||
        !std::all_of(data.references.begin(), data.references.end(), isValid))
        return nullptr;

    switch (data.kind) {
    case DPK_POINT:
        return std::make_unique<DPKExtPoint>(*this, data);
    case DPK_LINE:
        return std::make_unique<DPKExtLine>(*this, data);
    case DPK_CIRCLE:
        return std::make_unique<DPKExtCircle>(*this, data);
    case DPK_ELLIPSE:
        return std::make_unique<DPKExtEllipse>(*this, data);
    case DPK_CURVE:
        // Request turns to the callback for a curve without a shape of its own, so no curve is
        // made while there is none.
        return HasRequestCallback() ? std::make_unique<DPKExtCurve>(*this, data) : nullptr;
    case DPK_RIGID_SET: {
        const auto canJoin = [this](DPKHandle handle) { return canJoinRigidSet(handle); };
        // One reference that can't join refuses the whole set. An empty list passes, so a set may
        // begin without members.
        const bool fit = std::all_of(data.references.begin(), data.references.end(), canJoin);
        return fit ? std::make_unique<DPKExtRigidSet>(*this, data) : nullptr;
    }
    case DPK_SEGMENT:
        // Both places exist, because FitsKind demands exactly two references.
        if (GetObjectKind(data.references[0]) != DPK_POINT || GetObjectKind(data.references[1]) != DPK_POINT)
            return nullptr;
        return std::make_unique<DPKExtSegment>(*this, data);
    case DPK_POLYLINE:
        return DPKExtPolyline::IsChain(*this, data.references) ? std::make_unique<DPKExtPolyline>(*this, data)
                                                               : nullptr;
    default:
        break;
    }
    // The first class that fits makes the constraint, so where masks overlap the order of the
    // classes decides.
    for (const DPKConstraintClass& candidate : DPKConstraintClasses())
        if (FitsClass(candidate, *this, data)) return candidate.create(*this, data);
    return nullptr;
}

// Gives 0 both for a null object, before anything is touched, and for one that registering
// refused, which is deleted by then.
DPKHandle DPKExtContext::AddHandle(std::unique_ptr<DPKExtObject> object) {
    if (!object) return 0;
    changeStructure();
    // From here no smart pointer owns the object; removeAlone deletes it.
    DPKExtObject& added = *object.release();
    objects_.Add(added);
    // Read before registering, because a refusal deletes the object.
    const DPKHandle handle = added.GetHandle();
    return registerObject(added) == DPK_OK ? handle : 0;
}

// The handle must lie in 1 to 4194303 and be unused. A refusal on the first line changes nothing
// and the object dies with its pointer; a later one passes on the code from Translate.
int DPKExtContext::SetHandle(DPKHandle handle, std::unique_ptr<DPKExtObject> object) {
    if (!object || handle == 0 || handle > HighestHandle || IsValidHandle(handle)) return DPK_REFUSED;
    changeStructure();
    DPKExtObject& added = *object.release();
    objects_.Set(handle, added);
    return registerObject(added);
}

// The object must be in the table already, as its record is found by its handle. After a nonzero
// result the reference is dead.
int DPKExtContext::registerObject(DPKExtObject& object) {
    objects_.RecordOf(object.GetHandle()).number = NextNumber();
    const int refused = object.Translate();
    if (refused) {
        // The loop below hasn't attached a refused constraint yet, so DetachConstraint is called
        // on its arguments all the same.
        removeAlone(object);
    } else if (object.IsConstraint()) {
        // These links back from the arguments are how removeAlone finds the constraints that must
        // go with a piece of geometry.
        auto& constraint = static_cast<DPKExtConstraint&>(object);
        for (int i = 0; i < constraint.GetRefCount(); ++i)
            if (DPKExtGeoObject* argument = GetGeoObject(constraint.GetRef(i))) argument->AttachConstraint(constraint);
        // Kept in the record, because removeAlone needs it after ReleaseInternal.
        objects_.RecordOf(object.GetHandle()).joinsPoints = !constraint.GetIncidences().empty();
    }
    // Clears every status bit, after a refusal too.
    ClearStatusBits(~0u);
    return refused;
}

// The state lives in the record, so a solve can reset or mark states by going through the records
// alone.
uint32_t DPKExtObject::GetState() const { return context_.Objects().RecordOf(handle_).state; }
void DPKExtObject::SetState(uint32_t state) { context_.Objects().RecordOf(handle_).state = state; }

// --- removing --------------------------------------------------------------------------------------------------------

int DPKExtContext::RemoveObject(DPKHandle handle) {
    DPKExtObject* object = GetObject(handle);
    if (!object) return DPK_INVALID_HANDLE;
    changeStructure();
    // Copied out first, since the polyline is deleted before its parts. Other kinds leave their
    // references standing: the points of a removed segment stay.
    std::vector<DPKHandle> parts;
    if (object->GetKind() == DPK_POLYLINE)
        for (int i = 0; i < object->GetRefCount(); ++i) parts.push_back(object->GetRef(i));
    removeAlone(*object);
    // Looked up again by handle, because removing one part may have taken another along.
    for (const DPKHandle part : parts)
        if (DPKExtObject* left = GetObject(part)) removeAlone(*left);
    ClearStatusBits(~0u);
    return DPK_OK;
}

// Removes the object and whatever refers to it, but nothing that it is made of itself.
void DPKExtContext::removeAlone(DPKExtObject& object) {
    const DPKHandle handle = object.GetHandle();
    // Each loop takes the last entry until its list is empty, so every removal must shorten the
    // list. The recursion goes depth first: for a point with a dependent segment that carries a
    // constraint, the constraint goes first, then the segment, then the point.
    if (object.IsGeometry()) {
        auto& geometry = static_cast<DPKExtGeoObject&>(object);
        while (!geometry.GetConstraints().empty()) removeAlone(*geometry.GetConstraints().back());
        while (!geometry.GetDependents().empty()) removeAlone(*geometry.GetDependents().back());
        while (!geometry.GetRigidSets().empty()) RemoveRigidSetMember(*geometry.GetRigidSets().back(), handle);
    }
    // Told while the object still has its internal parts, which are released next.
    solving_->Forget(object);
    object.ReleaseInternal();
    if (object.IsConstraint()) {
        auto& constraint = static_cast<DPKExtConstraint&>(object);
        const auto forEachArgument = [&](const auto& visit) {
            for (int i = 0; i < constraint.GetRefCount(); ++i)
                if (DPKExtGeoObject* argument = GetGeoObject(constraint.GetRef(i))) visit(*argument);
        };
        // Must come before the refresh below, which would otherwise meet the dying constraint in
        // its arguments' lists.
        forEachArgument([&](DPKExtGeoObject& argument) { argument.DetachConstraint(constraint); });
        // Points that were one may part now.
        if (objects_.RecordOf(handle).joinsPoints)
            forEachArgument([this](const DPKExtGeoObject& argument) {
                for (DPKExtConstraint* other : argument.GetConstraints()) solving_->RefreshBeforeSolve(*other);
            });
    }
    // The record was still needed above for joinsPoints. Now the handle is freed before the object
    // is deleted.
    objects_.Remove(handle);
    delete &object;
}

// --- geometry as the core sees it ------------------------------------------------------------------------------------

double DPKExtContext::GetObjectParam(uint32_t handle, int index) const {
    const DPKExtObject* object = GetObject(handle);
    return object ? object->GetParam(index) : DPKNoValue;
}

Geo2DPoint DPKExtContext::GetObjectPlace(uint32_t handle) const {
    const DPKExtObject* object = GetObject(handle);
    return object ? Geo2DPoint{object->GetParam(0), object->GetParam(1)} : Geo2DPoint{DPKNoValue, DPKNoValue};
}

bool DPKExtContext::IsInRigidSet(uint32_t handle) const {
    const DPKExtGeoObject* object = GetGeoObject(handle);
    return object && object->IsInRigidSet();
}

// Null means either that the handle leads to no geometry or that the geometry has no such part.
// The same holds for the next two.
DPKIntPoint* DPKExtContext::GetIntPointOf(uint32_t handle) const {
    const DPKExtGeoObject* object = GetGeoObject(handle);
    return object ? object->GetIntPoint() : nullptr;
}

DPKIntLine* DPKExtContext::GetIntLineOf(uint32_t handle) const {
    const DPKExtGeoObject* object = GetGeoObject(handle);
    return object ? object->GetIntLine() : nullptr;
}

DPKIntVariable* DPKExtContext::GetIntRadiusOf(uint32_t handle) const {
    const DPKExtGeoObject* object = GetGeoObject(handle);
    return object ? object->GetRadiusVariable() : nullptr;
}

// --- rigid sets ------------------------------------------------------------------------------------------------------

// Geometry can be in several sets; a set only in one.
bool DPKExtContext::canJoinRigidSet(DPKHandle handle) const {
    const DPKExtGeoObject* object = GetGeoObject(handle);
    // Doesn't look for sets nested in a circle; AddRigidSetMember does.
    return object && (object->GetKind() != DPK_RIGID_SET || object->GetRigidSets().empty());
}

// Refuses before changing anything. It doesn't ask canJoinRigidSet or look for a present member,
// which AddObjectsToRigidSet does beforehand.
int DPKExtContext::AddRigidSetMember(DPKExtRigidSet& set, DPKHandle member) {
    DPKExtGeoObject* object = GetGeoObject(member);
    if (!object) return DPK_REFUSED;
    if (object->GetKind() == DPK_CURVE && static_cast<DPKExtCurve*>(object)->IsDependent()) return DPK_REFUSED;
    // If A holds B, adding A to B would close a circle.
    if (object->GetKind() == DPK_RIGID_SET && static_cast<DPKExtRigidSet*>(object)->Contains(set)) return DPK_REFUSED;
    changeStructure();
    set.AddMember(*object);
    return DPK_OK;
}

void DPKExtContext::RemoveRigidSetMember(DPKExtRigidSet& set, DPKHandle member) {
    DPKExtGeoObject* object = GetGeoObject(member);
    // What isn't a member is passed over without marking the structure as changed.
    if (!object || !set.HasMember(member)) return;
    changeStructure();
    set.RemoveMember(*object);
}

// Adds all or nothing: a member refused midway takes back those added before it.
int DPKExtContext::AddObjectsToRigidSet(DPKHandle handle, std::span<const DPKHandle> members) {
    if (GetObjectKind(handle) != DPK_RIGID_SET ||
        !std::all_of(members.begin(), members.end(), [this](DPKHandle member) { return canJoinRigidSet(member); }))
        return DPK_REFUSED;
    auto& set = static_cast<DPKExtRigidSet&>(*GetObject(handle));
    std::vector<DPKHandle> added;
    for (const DPKHandle member : members) {
        // Keeps present members out of the undo list as well. With 7 in the set, the list 5, 7, 5
        // adds 5 once, and undoing would leave 7.
        if (set.HasMember(member)) continue;
        if (const int refused = AddRigidSetMember(set, member)) {
            for (const DPKHandle undone : added) RemoveRigidSetMember(set, undone);
            return refused;
        }
        added.push_back(member);
    }
    return DPK_OK;
}

int DPKExtContext::RemoveObjectsFromRigidSet(DPKHandle handle, std::span<const DPKHandle> members) {
    if (GetObjectKind(handle) != DPK_RIGID_SET) return DPK_REFUSED;
    for (const DPKHandle member : members)
        RemoveRigidSetMember(static_cast<DPKExtRigidSet&>(*GetObject(handle)), member);
    return DPK_OK;
}
