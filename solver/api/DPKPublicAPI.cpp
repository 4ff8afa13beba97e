/*
 * Forms the border between plain C callers and the context: each function deals with a null
 * context, turns pointer and count into a span where it takes a list, and leaves the work to the
 * context or its object table. Calls that edit, solve or drag are noted in the journal before they
 * are carried out, so refused ones are noted, too. Creations are noted afterwards, because the
 * journal needs the handle that came out. Questions about objects leave no note here.
 */
#include "solver/api/DPKPublicAPI.h"

#include "solver/api/DPKExtContext.h"
#include "solver/api/DPKExtGeoObject.h"

#include <initializer_list>
#include <new>
#include <span>

namespace {

// A null array or a count that isn't above 0 becomes an empty span. Without the test, a count of
// -1 would turn into an enormous size.
template <typename T>
std::span<const T> Span(int32_t count, const T* items) {
    return count > 0 && items ? std::span<const T>(items, static_cast<std::size_t>(count)) : std::span<const T>();
}

using Object = DPKScriptJournal::Object;

// Creates an object and notes the call that asked for it, with the arguments as they were given.
template <typename... Arguments>
DPKHandle Create(DPKContext context, int32_t kind, std::initializer_list<double> reals,
                 std::initializer_list<DPKHandle> references, const char* name, const Arguments&... arguments) {
    if (!context) return 0;
    const DPKObjectData data{kind, {reals.begin(), reals.size()}, {references.begin(), references.size()}, {}};
    // Unusable reals never get as far as an object. The result is then 0, and the journal still
    // gets the call with that 0.
    const DPKHandle created = DPKAreUsable(data.reals) ? context->AddHandle(context->CreateObject(data)) : 0;
    return context->Journal().Create(created, name, arguments...);
}

using Pair = DPKScriptJournal::Pair;
using Frame = DPKScriptJournal::Frame;

// Null for a handle that names nothing; without a context none does.
DPKExtObject* Find(DPKContext context, DPKHandle object) { return context ? context->GetObject(object) : nullptr; }

// The count is tested before the cast, since -1 as an unsigned number would let nearly every index
// pass. With a count of 3, the indices 0 to 2 pass; a caller's -1 arrives as the largest index and
// fails.
bool HasIndex(int count, uint32_t index) { return count > 0 && index < static_cast<uint32_t>(count); }

// The comparison is false for a NaN as well as for 0 and negative values.
bool IsTolerance(double value) { return value > 0 && DPKAreUsable({&value, 1}); }

} // namespace

DPKContext DPKCreateContext(double linearTolerance, double angularTolerance) {
    return DPKCreateContextWithCallback(linearTolerance, angularTolerance, nullptr);
}

// Unusable tolerances are replaced one by one, not refused: (0, 1e-4) gives 1e-6 for lengths and
// keeps 1e-4 for angles. DPKSetPrecision, in contrast, refuses such a value and leaves the
// precision as it was.
DPKContext DPKCreateContextWithCallback(double linearTolerance, double angularTolerance, DPKRequestCallback callback) {
    constexpr double usual = 1e-6;
    // A C caller can't catch an exception, so running out of memory becomes a null context.
    try {
        return new DPKExtContext(IsTolerance(linearTolerance) ? linearTolerance : usual,
                                 IsTolerance(angularTolerance) ? angularTolerance : usual, callback);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

// Deleting null does nothing, so a null context is answered with DPK_OK here, unlike in the other
// calls that return a result code.
int32_t DPKRemoveContext(DPKContext context) {
    delete context;
    return DPK_OK;
}

int32_t DPKSetPrecision(DPKContext context, double precision) {
    if (!context) return DPK_REFUSED;
    context->Journal().Call("DPKSetPrecision", precision);
    if (!IsTolerance(precision)) return DPK_REFUSED;
    context->SetPrecision(precision);
    return DPK_OK;
}

double DPKGetPrecision(DPKContext context) { return context ? context->Precision() : DPKNoValue; }

DPKAbortCallback DPKSetAbortCallback(DPKContext context, DPKAbortCallback callback, void* userValue) {
    return context ? context->SetAbort(callback, userValue) : nullptr;
}

void DPKGetVersion(DPKVersion* version) {
    if (version) *version = {1, 1, 270};
}

int32_t DPKApplyChanges(DPKContext context) {
    if (!context) return DPK_REFUSED;
    context->Journal().Call("DPKApplyChanges");
    return context->ApplyChanges();
}

// A null context looks the same as a model that hasn't been solved since its last creation or
// removal: both give 0.
uint32_t DPKGetStatus(DPKContext context) { return context ? context->Status() : 0; }

// An empty span is what lets go of the dragged objects. A null array therefore does so, too,
// whatever its count says.
int32_t DPKMoveObjects(DPKContext context, int32_t count, const DPKHandle* objects, double dx, double dy) {
    if (!context) return DPK_REFUSED;
    context->Journal().Call("DPKMoveObjects", Span(count, objects), dx, dy);
    return context->MoveObjects(Span(count, objects), dx, dy);
}

int32_t DPKModifyObjectParamValue(DPKContext context, DPKHandle object, uint32_t index, double value) {
    if (!context) return DPK_INVALID_HANDLE;
    // The wrapper gives a handle a type of its own, so the journal can tell it from a plain number
    // such as the index beside it.
    context->Journal().Call("DPKModifyObjectParamValue", Object{object}, index, value);
    // The checks run from handle to index to value, and the first that fails decides the answer. A
    // bad index with a NaN as the value gives DPK_INVALID_INDEX, not DPK_REFUSED.
    const DPKExtObject* found = context->GetObject(object);
    if (!found) return DPK_INVALID_HANDLE;
    if (!HasIndex(found->GetParamCount(), index)) return DPK_INVALID_INDEX;
    return DPKAreUsable({&value, 1}) ? context->ModifyParam(object, index, value) : int32_t{DPK_REFUSED};
}

int32_t DPKObjectModified(DPKContext context, DPKHandle object) {
    if (!context) return DPK_INVALID_HANDLE;
    context->Journal().Call("DPKObjectModified", Object{object});
    return context->ObjectModified(object);
}

int32_t DPKGetObjectCount(DPKContext context, int32_t kind, uint32_t stateMask) {
    return context ? context->Objects().Count(kind, stateMask) : 0;
}

DPKHandle DPKGetFirstObject(DPKContext context, int32_t kind, uint32_t stateMask) {
    return context ? context->Objects().First(kind, stateMask) : 0;
}

// The previous object must still exist and pass the filter. A loop that removes objects has to ask
// for the next one before it removes the current one, and must expect that the next one goes along
// with it if it depends on it.
DPKHandle DPKGetNextObject(DPKContext context, int32_t kind, uint32_t stateMask, DPKHandle previous) {
    return context ? context->Objects().Next(kind, stateMask, previous) : 0;
}

// The general way to create: the kind is given as data, and the caller may choose the handle,
// which restores a model under its old handles. The journal gets both the handle that was asked
// for and the one that came out.
DPKHandle DPKCreateObject(DPKContext context, int32_t kind, DPKHandle handle, int32_t realCount, const double* reals,
                          int32_t referenceCount, const DPKHandle* references, int32_t integerCount,
                          const int32_t* integers) {
    if (!context) return 0;
    if (kind == DPK_CURVE && !context->HasRequestCallback()) return 0; // not a call that a journal could repeat
    const DPKObjectData data{kind, Span(realCount, reals), Span(referenceCount, references),
                             Span(integerCount, integers)};
    auto object = DPKAreUsable(data.reals) ? context->CreateObject(data) : nullptr;
    DPKHandle created = handle;
    // A null object goes through AddHandle even when a handle was asked for, so a refused creation
    // never takes up the caller's handle. Otherwise SetHandle decides: for 7 the result stays 7
    // when it answers 0, and becomes 0 when it answers anything else.
    if (!object || handle == 0)
        created = context->AddHandle(std::move(object));
    else if (context->SetHandle(handle, std::move(object)) != 0)
        created = 0;
    return context->Journal().Create(created, "DPKCreateObject", kind, handle, data.reals, data.references,
                                     data.integers);
}

int32_t DPKRemoveObject(DPKContext context, DPKHandle object) {
    if (!context) return DPK_INVALID_HANDLE;
    context->Journal().Call("DPKRemoveObject", Object{object});
    return context->RemoveObject(object);
}

int32_t DPKGetObjectType(DPKContext context, DPKHandle object) {
    const DPKExtObject* found = Find(context, object);
    return found ? found->GetKind() : 0;
}

// Null stands both for an unknown handle and for an object whose user data is null;
// DPKGetObjectType tells the two apart.
void* DPKGetObjectUserData(DPKContext context, DPKHandle object) {
    const DPKExtObject* found = Find(context, object);
    return found ? found->GetUserData() : nullptr;
}

// The pointer is only stored with the object. The journal gets no note of it, so a repeated
// program runs without user data.
int32_t DPKSetObjectUserData(DPKContext context, DPKHandle object, void* userData) {
    DPKExtObject* found = Find(context, object);
    if (!found) return DPK_INVALID_HANDLE;
    found->SetUserData(userData);
    return DPK_OK;
}

// -1 sets an unknown handle apart from an object that has no parameters, which gives 0. The counts
// of references and integers work the same way.
int32_t DPKGetObjectParamCount(DPKContext context, DPKHandle object) {
    const DPKExtObject* found = Find(context, object);
    return found ? found->GetParamCount() : -1;
}

// The target is written only on success; on any failure it keeps what it held. DPKGetObjectParam
// relies on this.
int32_t DPKGetObjectParamValue(DPKContext context, DPKHandle object, uint32_t index, double* value) {
    const DPKExtObject* found = Find(context, object);
    if (!found) return DPK_INVALID_HANDLE;
    if (!HasIndex(found->GetParamCount(), index)) return DPK_INVALID_INDEX;
    if (!value) return DPK_REFUSED;
    *value = found->GetParam(static_cast<int>(index));
    return DPK_OK;
}

double DPKGetObjectParam(DPKContext context, DPKHandle object, uint32_t index) {
    // The result code is dropped on purpose: when the call below fails, this starting value is
    // still there and becomes the answer.
    double value = DPKNoValue;
    DPKGetObjectParamValue(context, object, index, &value);
    return value;
}

int32_t DPKGetObjectRefCount(DPKContext context, DPKHandle object) {
    const DPKExtObject* found = Find(context, object);
    return found ? found->GetRefCount() : -1;
}

DPKHandle DPKGetObjectRef(DPKContext context, DPKHandle object, uint32_t index) {
    const DPKExtObject* found = Find(context, object);
    return found && HasIndex(found->GetRefCount(), index) ? found->GetRef(static_cast<int>(index)) : 0;
}

int32_t DPKGetObjectIntCount(DPKContext context, DPKHandle object) {
    const DPKExtObject* found = Find(context, object);
    return found ? found->GetIntCount() : -1;
}

// An object may hold -1 as a proper integer, so only DPKGetObjectIntCount tells for certain
// whether the index exists.
int32_t DPKGetObjectInt(DPKContext context, DPKHandle object, uint32_t index) {
    const DPKExtObject* found = Find(context, object);
    return found && HasIndex(found->GetIntCount(), index) ? found->GetInt(static_cast<int>(index)) : -1;
}

uint32_t DPKGetObjectState(DPKContext context, DPKHandle object) {
    const DPKExtObject* found = Find(context, object);
    return found ? found->GetState() : 0;
}

DPKHandle DPKCreatePoint(DPKContext context, const double point[2]) {
    // The array is read while the arguments for Create are built, before Create looks at the
    // context. So null has to be caught here, and such a call isn't noted in the journal.
    if (!point) return 0;
    return Create(context, DPK_POINT, {point[0], point[1]}, {}, "DPKCreatePoint", Pair{point});
}

// The order of the reals fixes their later indices: location at 0 and 1, direction at 2 and 3.
DPKHandle DPKCreateLine(DPKContext context, const double location[2], const double direction[2]) {
    if (!location || !direction) return 0;
    return Create(context, DPK_LINE, {location[0], location[1], direction[0], direction[1]}, {}, "DPKCreateLine",
                  Frame{location, direction});
}

DPKHandle DPKCreateCircle(DPKContext context, const double centre[2], double radius) {
    if (!centre) return 0;
    return Create(context, DPK_CIRCLE, {centre[0], centre[1], radius}, {}, "DPKCreateCircle", Pair{centre}, radius);
}

// The reals follow the arguments, so the major radius gets index 4 and the minor radius index 5.
DPKHandle DPKCreateEllipse(DPKContext context, const double centre[2], const double direction[2], double majorRadius,
                           double minorRadius) {
    if (!centre || !direction) return 0;
    return Create(context, DPK_ELLIPSE, {centre[0], centre[1], direction[0], direction[1], majorRadius, minorRadius},
                  {}, "DPKCreateEllipse", Frame{centre, direction}, majorRadius, minorRadius);
}

DPKHandle DPKCreateCurve(DPKContext context, const double location[2], const double direction[2]) {
    // A missing callback is refused before Create is reached, so the journal never holds a curve
    // that couldn't be evaluated. The context is tested first because it is asked for the callback
    // here.
    if (!context || !context->HasRequestCallback() || !location || !direction) return 0;
    return Create(context, DPK_CURVE, {location[0], location[1], direction[0], direction[1]}, {}, "DPKCreateCurve",
                  Frame{location, direction});
}

// As with all constraints below, the handles aren't checked here: whether they name objects that
// suit the kind is left to CreateObject, and a refusal comes back as 0.
DPKHandle DPKCreateFixation(DPKContext context, DPKHandle object) {
    return Create(context, DPK_FIXATION, {}, {object}, "DPKCreateFixation", Object{object});
}

// The value is the only real of the constraint, so DPKModifyObjectParamValue edits it later under
// index 0. The references keep the order of the arguments, which matters because the sign of the
// value depends on it.
DPKHandle DPKCreateDistance(DPKContext context, double value, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_DISTANCE, {value}, {first, second}, "DPKCreateDistance", value, Object{first},
                  Object{second});
}

DPKHandle DPKCreateIncidence(DPKContext context, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_INCIDENCE, {}, {first, second}, "DPKCreateIncidence", Object{first}, Object{second});
}

DPKHandle DPKCreateAngleOX(DPKContext context, double value, DPKHandle line) {
    return Create(context, DPK_ANGLE_OX, {value}, {line}, "DPKCreateAngleOX", value, Object{line});
}

DPKHandle DPKCreateHorizontality(DPKContext context, DPKHandle object) {
    return Create(context, DPK_HORIZONTALITY, {}, {object}, "DPKCreateHorizontality", Object{object});
}

// The order of the points counts. With the first at x = 1 and a value of 3, the second belongs at
// x = 4; with the handles swapped, it belongs at x = -2.
DPKHandle DPKCreateHorizontalDistance(DPKContext context, double value, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_HORIZONTAL_DISTANCE, {value}, {first, second}, "DPKCreateHorizontalDistance", value,
                  Object{first}, Object{second});
}

DPKHandle DPKCreateVerticality(DPKContext context, DPKHandle object) {
    return Create(context, DPK_VERTICALITY, {}, {object}, "DPKCreateVerticality", Object{object});
}

DPKHandle DPKCreateVerticalDistance(DPKContext context, double value, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_VERTICAL_DISTANCE, {value}, {first, second}, "DPKCreateVerticalDistance", value,
                  Object{first}, Object{second});
}

// The value is in radians and has a direction: a quarter turn to the left from first to second is
// about 1.5708, and with the handles swapped the same figure needs -1.5708.
DPKHandle DPKCreateAngle(DPKContext context, double value, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_ANGLE, {value}, {first, second}, "DPKCreateAngle", value, Object{first}, Object{second});
}

DPKHandle DPKCreatePerpendicularity(DPKContext context, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_PERPENDICULARITY, {}, {first, second}, "DPKCreatePerpendicularity", Object{first},
                  Object{second});
}

DPKHandle DPKCreateParallelity(DPKContext context, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_PARALLELITY, {}, {first, second}, "DPKCreateParallelity", Object{first}, Object{second});
}

DPKHandle DPKCreateTangency(DPKContext context, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_TANGENCY, {}, {first, second}, "DPKCreateTangency", Object{first}, Object{second});
}

DPKHandle DPKCreateConcentric(DPKContext context, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_CONCENTRIC, {}, {first, second}, "DPKCreateConcentric", Object{first}, Object{second});
}

// The axis comes first and so is reference 0; the two mirror images are references 1 and 2.
DPKHandle DPKCreateSymmetric(DPKContext context, DPKHandle axis, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_SYMMETRIC, {}, {axis, first, second}, "DPKCreateSymmetric", Object{axis}, Object{first},
                  Object{second});
}

// The four handles are read as two pairs. For 1, 2, 3, 4 the distance from 1 to 2 equals that from
// 3 to 4; exchanging 2 and 3 asks for something else.
DPKHandle DPKCreateEqualDistance(DPKContext context, DPKHandle first, DPKHandle second, DPKHandle third,
                                 DPKHandle fourth) {
    return Create(context, DPK_EQUAL_DISTANCE, {}, {first, second, third, fourth}, "DPKCreateEqualDistance",
                  Object{first}, Object{second}, Object{third}, Object{fourth});
}

// The middle is reference 0, ahead of the two objects that it is measured from.
DPKHandle DPKCreateMidPoint(DPKContext context, DPKHandle middle, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_MID_POINT, {}, {middle, first, second}, "DPKCreateMidPoint", Object{middle},
                  Object{first}, Object{second});
}

DPKHandle DPKCreateRadius(DPKContext context, double value, DPKHandle circle) {
    return Create(context, DPK_GIVEN_RADIUS, {value}, {circle}, "DPKCreateRadius", value, Object{circle});
}

// Sets up a lasting demand on the ellipse. Editing index 4 of the ellipse itself changes the
// present radius without adding a constraint.
DPKHandle DPKCreateMajorRadius(DPKContext context, double value, DPKHandle ellipse) {
    return Create(context, DPK_GIVEN_MAJOR_RADIUS, {value}, {ellipse}, "DPKCreateMajorRadius", value, Object{ellipse});
}

DPKHandle DPKCreateMinorRadius(DPKContext context, double value, DPKHandle ellipse) {
    return Create(context, DPK_GIVEN_MINOR_RADIUS, {value}, {ellipse}, "DPKCreateMinorRadius", value, Object{ellipse});
}

DPKHandle DPKCreateEqualRadius(DPKContext context, DPKHandle first, DPKHandle second) {
    return Create(context, DPK_EQUAL_RADIUS, {}, {first, second}, "DPKCreateEqualRadius", Object{first},
                  Object{second});
}

// Does the steps of Create by itself, since a list whose length is known only at run time can't be
// an initializer list. There are no reals, so nothing has to be tested for usability.
DPKHandle DPKCreateCurveDependency(DPKContext context, DPKHandle curve, int32_t count, const DPKHandle* points) {
    if (!context) return 0;
    // The curve goes in front of its points: curve 4 with points 7 and 9 gives the references 4,
    // 7, 9. Without points the curve stands alone, and CreateObject decides about that.
    std::vector<DPKHandle> references{curve};
    for (const DPKHandle point : Span(count, points)) references.push_back(point);
    return context->Journal().Create(
        context->AddHandle(context->CreateObject({DPK_CURVE_DEPENDENCY, {}, references, {}})),
        "DPKCreateCurveDependency", Object{curve}, Span(count, points));
}

DPKHandle DPKCreateRigidSet(DPKContext context, int32_t count, const DPKHandle* objects) {
    if (!context) return 0;
    // The inner calls are arguments, so the set has its handle, or 0 after a refusal, before the
    // journal writes the line.
    return context->Journal().Create(
        context->AddHandle(context->CreateObject({DPK_RIGID_SET, {}, Span(count, objects), {}})), "DPKCreateRigidSet",
        Span(count, objects));
}

// Whether the handle names a rigid set, and whether the objects may join it, is for the context to
// decide; by then the call is already in the journal.
int32_t DPKAddObjectsToRigidSet(DPKContext context, DPKHandle set, int32_t count, const DPKHandle* objects) {
    if (!context) return DPK_REFUSED;
    context->Journal().Call("DPKAddObjectsToRigidSet", Object{set}, Span(count, objects));
    return context->AddObjectsToRigidSet(set, Span(count, objects));
}

// The counterpart of DPKAddObjectsToRigidSet, with the same order of steps. A null array reaches
// the context as an empty list.
int32_t DPKRemoveObjectsFromRigidSet(DPKContext context, DPKHandle set, int32_t count, const DPKHandle* objects) {
    if (!context) return DPK_REFUSED;
    context->Journal().Call("DPKRemoveObjectsFromRigidSet", Object{set}, Span(count, objects));
    return context->RemoveObjectsFromRigidSet(set, Span(count, objects));
}
