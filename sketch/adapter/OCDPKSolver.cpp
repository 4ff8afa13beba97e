#include "sketch/adapter/OCDPKSolver.h"

#include <Standard_Failure.hxx>
#include <TopoDS.hxx>

#include <algorithm>
#include <array>

namespace {

constexpr double linearTolerance = 1e-6;
constexpr double angularTolerance = 1e-6;
constexpr double sameDirection = 1e-12;

} // namespace

DPK_SolverEx* OCDPKCreateSolver(const TopoDS_Face& face) { return new OCDPKSolver(face); }

void OCDPKDeleteSolver(DPK_SolverEx* solver) { delete static_cast<OCDPKSolver*>(solver); }

OCDPKSolver::OCDPKSolver(const TopoDS_Face& face)
    : face_(face),
      plane_(GetFacePlane(face)),
      context_(DPKCreateContextWithCallback(linearTolerance, angularTolerance, AnswerCurveRequest)) {}

OCDPKSolver::~OCDPKSolver() { DPKRemoveContext(context_); }

// Shapes and handles -------------------------------------------------------------------------------------------------

OCDPKSolver::Record* OCDPKSolver::Find(DPKHandle object) {
    const auto found = records_.find(object);
    return found == records_.end() ? nullptr : &found->second;
}

// The very shape if it is there; otherwise, for a vertex, the same one seen from the other side: the end of one edge is
// the start of the next.
DPKHandle OCDPKSolver::FindHandle(const TopoDS_Shape& shape) const {
    DPKHandle same = 0, equal = 0;
    const auto [first, last] = handles_.equal_range(shape);
    for (auto entry = first; entry != last; ++entry) {
        DPKHandle& found = entry->first.IsEqual(shape) ? equal : same;
        found = found ? std::min(found, entry->second) : entry->second;
    }
    if (equal) return equal;
    return shape.ShapeType() == TopAbs_VERTEX ? same : 0;
}

void OCDPKSolver::AddRecord(DPKHandle object, const TopoDS_Shape& shape) {
    records_[object].shape = shape;
    handles_.emplace(shape, object);
}

void OCDPKSolver::ForgetShape(DPKHandle object, const TopoDS_Shape& shape) {
    const auto [first, last] = handles_.equal_range(shape);
    const auto entry = std::find_if(first, last, [&](const auto& each) { return each.second == object; });
    if (entry != last) handles_.erase(entry);
}

void OCDPKSolver::ReplaceShape(DPKHandle object, Record& record, const TopoDS_Shape& shape) {
    ForgetShape(object, record.shape);
    record.shape = shape;
    handles_.emplace(shape, object);
}

const TopoDS_Shape* OCDPKSolver::FindShape(DPKHandle geometry) {
    const Record* record = Find(geometry);
    return record ? &record->shape : nullptr;
}

DPKHandle OCDPKSolver::AddShape(const TopoDS_Shape& shape) {
    const bool isVertex = !shape.IsNull() && shape.ShapeType() == TopAbs_VERTEX;
    if (!isVertex && (shape.IsNull() || shape.ShapeType() != TopAbs_EDGE)) {
        status_ = AdapterStatus::UnknownShape;
        return 0;
    }
    if (const DPKHandle known = FindHandle(shape)) return known;
    if (!isVertex) return AddEdge(shape);

    const gp_Pnt2d place = GetVertexPoint(shape, plane_);
    const double point[] = {place.X(), place.Y()};
    const DPKHandle created = DPKCreatePoint(context_, point);
    if (created) AddRecord(created, shape);
    return created;
}

DPKHandle OCDPKSolver::AddEdge(const TopoDS_Shape& edge) {
    const EdgeCurve edgeCurve = GetEdgeCurve(edge, face_);
    const Geom2dAdaptor_Curve adaptor = edgeCurve.Adaptor();
    const gp_Pnt2d centre = CurveLocation(adaptor);
    const double location[] = {centre.X(), centre.Y()};
    bool hasEnds = AnglesDiffer(edgeCurve.first, edgeCurve.last);
    std::unique_ptr<OCDPKCurve> curve;
    DPKHandle created = 0;

    switch (adaptor.GetType()) {
    case GeomAbs_Line: {
        const gp_Dir2d axis = adaptor.Line().Direction();
        const double direction[] = {axis.X(), axis.Y()};
        created = DPKCreateLine(context_, location, direction);
        hasEnds = true;
        break;
    }
    case GeomAbs_Circle:
        created = DPKCreateCircle(context_, location, adaptor.Circle().Radius());
        break;
    case GeomAbs_Ellipse: {
        const gp_Elips2d ellipse = adaptor.Ellipse();
        const double direction[] = {ellipse.XAxis().Direction().X(), ellipse.XAxis().Direction().Y()};
        created = DPKCreateEllipse(context_, location, direction, ellipse.MajorRadius(), ellipse.MinorRadius());
        break;
    }
    default: {
        curve = OCDPKCurve::FromEdge(edgeCurve);
        if (!curve) {
            status_ = AdapterStatus::UnknownShape;
            return 0;
        }
        const double place[] = {curve->GetLocation().X(), curve->GetLocation().Y()};
        const double direction[] = {curve->GetDirection().X(), curve->GetDirection().Y()};
        created = DPKCreateCurve(context_, place, direction);
        if (created) DPKSetObjectUserData(context_, created, curve.get());
        hasEnds = false;
    }
    }
    if (!created) return 0;
    AddRecord(created, edge);
    records_[created].curve = std::move(curve);
    if (hasEnds) AttachEnds(created);
    return created;
}

void OCDPKSolver::AttachEnds(DPKHandle edge) {
    for (const TopoDS_Shape& vertex : CollectVertices(records_[edge].shape)) {
        const DPKHandle point = AddShape(vertex);
        if (!point) continue;
        CreateIncidence(point, edge);
        records_[edge].ends.push_back(point);
        records_[point].users.push_back(edge);
    }
}

int OCDPKSolver::RemoveObject(DPKHandle object) {
    if (DPKRemoveObject(context_, object)) {
        status_ = AdapterStatus::Refused;
        return 0;
    }
    const auto [first, last] = dependencies_.equal_range(object);
    for (auto dependency = first; dependency != last; ++dependency) {
        if (Record* spline = Find(dependency->second.curve)) {
            spline->curve->RemoveControlPoint(object);
            moved_.insert(dependency->second.curve);
        }
    }
    dependencies_.erase(first, last);
    std::erase_if(dependencies_, [&](const auto& dependency) { return dependency.second.curve == object; });

    if (Record* record = Find(object)) {
        for (const DPKHandle end : record->ends)
            if (Record* point = Find(end)) std::erase(point->users, object);
        for (const DPKHandle user : record->users) // an edge without both ends is all of its curve
            if (Record* edge = Find(user); edge && std::erase(edge->ends, object) > 0) moved_.insert(user);
        ForgetShape(object, record->shape);
        records_.erase(object);
    }
    moved_.erase(object);
    if (changed_.erase(object)) changedCursor_ = changed_.end();
    return 1;
}

int OCDPKSolver::UpdateObject(DPKHandle object, const TopoDS_Shape& shape) {
    Record* record = Find(object);
    if (!record || !IsGeometry(object)) {
        status_ = AdapterStatus::Refused;
        return 0;
    }
    if (shape.IsNull() || record->shape.ShapeType() != shape.ShapeType()) {
        status_ = AdapterStatus::UnknownShape;
        return 0;
    }
    const TopoDS_Shape old = record->shape;
    ReplaceShape(object, *record, shape);
    status_ = AdapterStatus::Solved;
    if (shape.ShapeType() == TopAbs_EDGE)
        return UpdateEdge(object, GetEdgeCurve(old, face_), GetEdgeCurve(shape, face_));

    const gp_Pnt2d place = GetVertexPoint(shape, plane_);
    if (place.Distance(GetVertexPoint(old, plane_)) <= samePlace) return 0;
    SetLocation(object, place.X(), place.Y());
    return 1;
}

int OCDPKSolver::UpdateEdge(DPKHandle object, const EdgeCurve& old, const EdgeCurve& now) {
    const Geom2dAdaptor_Curve before = old.Adaptor(), after = now.Adaptor();
    if (before.GetType() != after.GetType()) {
        status_ = AdapterStatus::UnknownShape;
        return 0;
    }
    if (OCDPKCurve* curve = Find(object)->curve.get()) {
        if (!curve->UpdateFromCurve(context_, object, now)) {
            status_ = AdapterStatus::UnknownShape;
            return 0;
        }
        DPKObjectModified(context_, object);
        hasNewValues_ = true;
        moved_.insert(object);
        return 1;
    }

    int changed = 0;
    const auto moveTo = [&](const gp_Pnt2d& from, const gp_Pnt2d& to) {
        if (from.Distance(to) <= samePlace) return;
        SetLocation(object, to.X(), to.Y());
        changed = 1;
    };
    const auto turnTo = [&](const gp_Dir2d& from, const gp_Dir2d& to) {
        if (std::abs(from.Angle(to)) <= sameDirection) return;
        SetDirection(object, to.X(), to.Y());
        changed = 1;
    };
    const auto resize = [&](double from, double to, int (OCDPKSolver::*set)(DPKHandle, double)) {
        if (std::abs(from - to) < samePlace) return;
        (this->*set)(object, to);
        changed = 1;
    };
    moveTo(CurveLocation(before), CurveLocation(after));
    if (after.GetType() == GeomAbs_Line) {
        turnTo(before.Line().Direction(), after.Line().Direction());
    } else if (after.GetType() == GeomAbs_Circle) {
        resize(before.Circle().Radius(), after.Circle().Radius(), &OCDPKSolver::SetRadius);
    } else if (after.GetType() == GeomAbs_Ellipse) {
        const gp_Elips2d from = before.Ellipse(), to = after.Ellipse();
        turnTo(from.XAxis().Direction(), to.XAxis().Direction());
        resize(from.MajorRadius(), to.MajorRadius(), &OCDPKSolver::SetMajorRadius);
        resize(from.MinorRadius(), to.MinorRadius(), &OCDPKSolver::SetMinorRadius);
    }
    return changed;
}

// Splines and rigid sets ---------------------------------------------------------------------------------------------

DPKHandle OCDPKSolver::CreateCurveDependency(DPKHandle curve, DPKHandle point) {
    Record* spline = Find(curve);
    if (!spline || !spline->curve) return 0;
    const DPKHandle created = DPKCreateCurveDependency(context_, curve, 1, &point);
    if (!created) return 0;
    spline->curve->AddControlPoint(point);
    dependencies_.emplace(point, Dependency{curve, created});
    if (Record* record = Find(point)) record->users.push_back(curve);
    return created;
}

int OCDPKSolver::RemoveDependencies(DPKHandle curve) {
    for (auto dependency = dependencies_.begin(); dependency != dependencies_.end();) {
        if (dependency->second.curve != curve) {
            ++dependency;
            continue;
        }
        DPKRemoveObject(context_, dependency->second.object);
        if (Record* point = Find(dependency->first)) std::erase(point->users, curve);
        dependency = dependencies_.erase(dependency);
    }
    const Record* spline = Find(curve);
    if (spline && spline->curve) spline->curve->ClearControlPoints();
    return 1;
}

DPKHandle OCDPKSolver::CreateRigidSet() { return DPKCreateRigidSet(context_, 0, nullptr); }

int OCDPKSolver::AddToRigidSet(DPKHandle set, DPKHandle object) {
    return DPKAddObjectsToRigidSet(context_, set, 1, &object) == DPK_OK;
}

int OCDPKSolver::RemoveFromRigidSet(DPKHandle set, DPKHandle object) {
    return DPKRemoveObjectsFromRigidSet(context_, set, 1, &object) == DPK_OK;
}

int OCDPKSolver::GetRigidSetSize(DPKHandle set) {
    if (IsRigidSet(set)) return DPKGetObjectRefCount(context_, set);
    status_ = AdapterStatus::Refused;
    return -1;
}

DPKHandle OCDPKSolver::GetRigidSetMember(DPKHandle set, int index) {
    if (IsRigidSet(set)) return DPKGetObjectRef(context_, set, static_cast<uint32_t>(index));
    status_ = AdapterStatus::Refused;
    return static_cast<DPKHandle>(-1);
}

// Questions ----------------------------------------------------------------------------------------------------------

int OCDPKSolver::GetGeometryCount() { return DPKGetObjectCount(context_, DPK_ANY_GEOMETRY, 0); }
DPKHandle OCDPKSolver::GetFirstGeometry() { return geometryCursor_ = DPKGetFirstObject(context_, DPK_ANY_GEOMETRY, 0); }
DPKHandle OCDPKSolver::GetNextGeometry() {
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
    return status_ == AdapterStatus::NotSatisfied &&
           !(DPKGetObjectState(context_, constraint) & (DPK_STATE_SATISFIED | DPK_STATE_ABSORBED));
}

bool OCDPKSolver::IsGeometry(DPKHandle object) {
    const int kind = DPKGetObjectType(context_, object);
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
    if (!IsConstraint(constraint)) return 0;
    kind = kinds[DPKGetObjectType(context_, constraint) - DPK_FIXATION];
    value = DPKGetObjectParamCount(context_, constraint) > 0 ? DPKGetObjectParam(context_, constraint, 0) : 0;

    std::array<DPKHandle, 4> arguments{};
    const int count = std::min(4, DPKGetObjectRefCount(context_, constraint));
    for (int i = 0; i < count; ++i) arguments[i] = DPKGetObjectRef(context_, constraint, i);
    // The solver has the mid point or the axis first.
    if (kind == Kind::MidPoint || kind == Kind::Symmetry)
        std::rotate(arguments.begin(), arguments.begin() + 1, arguments.begin() + 3);
    first = arguments[0];
    second = arguments[1];
    third = arguments[2];
    fourth = arguments[3];
    return 1;
}

// Solving ------------------------------------------------------------------------------------------------------------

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
    int result = DPKApplyChanges(context_);
    if (result == DPK_OK) hasNewValues_ = false;
    NoteMoved();
    if (result == DPK_OK && OrderRadii()) {
        result = DPKApplyChanges(context_);
        NoteMoved();
    }
    return Take(result, DPKGetStatus(context_)) ? ReadBack() : 0;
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

// Only what is solved can be dragged.
bool OCDPKSolver::SolvePending() { return (DPKGetStatus(context_) && !hasNewValues_) || Solve(); }

int OCDPKSolver::MoveObjects(int count, const DPKHandle* objects, double dx, double dy) {
    if (!SolvePending()) return 0;
    const int result = DPKMoveObjects(context_, count, objects, dx, dy);
    NoteMoved();
    return result == DPK_OK ? ReadBack() : 0;
}

int OCDPKSolver::MovePointTo(DPKHandle point, double x, double y) {
    if (!SolvePending()) return 0;
    const gp_Pnt2d from = Place(point);
    const int result = DPKMoveObjects(context_, 1, &point, x - from.X(), y - from.Y());
    NoteMoved();
    return Take(result, DPKGetStatus(context_)) ? ReadBack() : 0;
}

gp_Pnt2d OCDPKSolver::Place(DPKHandle object) const {
    return {DPKGetObjectParam(context_, object, 0), DPKGetObjectParam(context_, object, 1)};
}

// The whole value is set even when the last solve left constraints broken, which the answer then tells.
int OCDPKSolver::SetParams(DPKHandle object, uint32_t index, std::initializer_list<double> values) {
    const uint32_t state = DPKGetStatus(context_);
    hasNewValues_ = true;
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

int OCDPKSolver::GetChangedCount() { return static_cast<int>(changed_.size()); }
DPKHandle OCDPKSolver::GetFirstChanged() {
    changedCursor_ = changed_.begin();
    return HasMoreChanged() ? *changedCursor_ : 0;
}
DPKHandle OCDPKSolver::GetNextChanged() {
    if (HasMoreChanged()) ++changedCursor_;
    return HasMoreChanged() ? *changedCursor_ : 0;
}
bool OCDPKSolver::HasMoreChanged() { return changedCursor_ != changed_.end(); }
void OCDPKSolver::ClearChanged() {
    changed_.clear();
    changedCursor_ = changed_.end();
}

DPKAbortCallback OCDPKSolver::SetAbortCallback(DPKAbortCallback callback, void* userData) {
    abortCallback_ = callback;
    abortData_ = userData;
    return DPKSetAbortCallback(context_, callback, userData);
}

// Files --------------------------------------------------------------------------------------------------------------

int OCDPKSolver::SaveToFile(const char* path) { return DPKSaveContextToFile(context_, path) == DPK_OK; }

int OCDPKSolver::LoadFromFile(const char* path) {
    const DPKContext loaded = DPKLoadContextFromFile(path, AnswerCurveRequest);
    std::vector<std::unique_ptr<OCDPKCurve>> curves = TakeLoadedCurves();
    if (!loaded) return 0;

    DPKRemoveContext(context_);
    context_ = loaded;
    DPKSetAbortCallback(context_, abortCallback_, abortData_);
    handles_.clear();
    records_.clear();
    dependencies_.clear();
    moved_.clear();
    ClearChanged();
    for (DPKHandle object = GetFirstGeometry(); object; object = GetNextGeometry()) {
        const auto curve = std::find_if(curves.begin(), curves.end(), [&](const auto& each) {
            return each && each.get() == DPKGetObjectUserData(context_, object);
        });
        if (curve != curves.end()) records_[object].curve = std::move(*curve);
        AddLoadedShape(object);
    }
    return 1;
}

void OCDPKSolver::AddLoadedShape(DPKHandle object) {
    TopoDS_Shape shape;
    try {
        shape = MakeLoadedShape(object);
    } catch (const Standard_Failure&) {
        // Values that make no shape: the object stays in the solver without one.
    }
    if (!shape.IsNull()) AddRecord(object, shape);
}

TopoDS_Shape OCDPKSolver::MakeLoadedShape(DPKHandle object) {
    const auto param = [&](uint32_t index) { return DPKGetObjectParam(context_, object, index); };
    const int count = DPKGetObjectParamCount(context_, object);
    for (int i = 0; i < count; ++i)
        if (!std::isfinite(param(i)) || !IsUsableValue(param(i))) return {};

    switch (DPKGetObjectType(context_, object)) {
    case DPK_POINT:
        return MakeVertex(Place(object), face_);
    case DPK_LINE:
        return MakeLineEdge(Place(object), gp_Dir2d(param(2), param(3)), face_);
    case DPK_CIRCLE:
        return MakeCircleEdge(Place(object), param(2), 0, 2 * pi, face_);
    case DPK_ELLIPSE: {
        double major = param(4), minor = param(5), angle = std::atan2(param(3), param(2));
        NormaliseEllipseRadii(major, minor, angle);
        return MakeEllipseArcEdge(Place(object), major, minor, angle, 0, 2 * pi, face_);
    }
    default: {
        const Record* record = Find(object);
        return record && record->curve ? record->curve->MakeEdge(context_, object, face_) : TopoDS_Edge();
    }
    }
}
