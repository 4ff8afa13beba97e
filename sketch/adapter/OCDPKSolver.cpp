/*
 * Keeps a solver context in step with the vertices and edges of a sketch on one face. AddShape
 * creates a solver object for a shape, or returns the one it already has, and files it both ways:
 * records_ leads from handle to shape, curve and neighbours, handles_ from shape to handle.
 * UpdateObject compares the old shape with the new and passes the differences to the solver, and
 * RemoveObject takes an object out together with its links. Objects touched by these edits are
 * noted in moved_, and the reason for a refusal in status_.
 */
#include "sketch/adapter/OCDPKSolver.h"

#include <algorithm>
#include <cmath>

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

// The body runs before the members are destroyed, so the curves in records_, which the solver
// holds as user data, outlive the context.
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
        // Several objects can share a shape; the lowest handle wins, so 12 and 7 give 7 whatever
        // order the map holds them in. Zero means nothing found yet. An edge seen from the other
        // side is no match, so AddShape creates a separate object for it.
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
    // The old pair is looked up by the old shape, so it has to go before record.shape is
    // overwritten.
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
    // Adding a shape again gives the known handle and no second solver object. Through AttachEnds
    // this also lets edges that share a vertex share its point.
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
    // Matters for circles and ellipses: a line gets its ends regardless, and a curve with its own
    // OCDPKCurve gets none here.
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
        // The solver keeps a plain pointer. The record takes ownership further down, and moving
        // the unique_ptr doesn't move the curve, so the pointer stays good.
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
        // A vertex that yields no point is skipped, so ends can hold fewer than two handles. The
        // link is stored in both directions because RemoveObject follows users from a point to its
        // edges and ends from an edge to its points.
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
    // The object may be a point or a spline, and dependencies_ is keyed by point. This range
    // covers the splines through a removed point, which lose it and are marked as moved; the
    // erase_if below covers a removed spline, whose handle sits in the values.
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
        // If edges 7 and 9 share the removed point, both lose it from ends and both go into
        // moved_. Splines are users too, but AddEdge gives them no ends, so it is the loop above
        // that marks them.
        for (const DPKHandle user : record->users) // an edge without both ends is all of its curve
            if (Record* edge = Find(user); edge && std::erase(edge->ends, object) > 0) moved_.insert(user);
        ForgetShape(object, record->shape);
        records_.erase(object);
    }
    moved_.erase(object);
    // The cursor may stand on the erased entry and would then be invalid, so it goes to the end.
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
    // A copy, because ReplaceShape overwrites the record and the comparison needs both shapes. The
    // new shape is filed even when nothing moved, so that later lookups by it find this object.
    const TopoDS_Shape old = record->shape;
    ReplaceShape(object, *record, shape);
    // Set before the comparison, which may replace it with UnknownShape. A return of 0 with Solved
    // thus means that nothing had to change.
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
        // The shape behind the user data can change while the frame parameters stay the same, so
        // the solver is told outright.
        DPKObjectModified(context_, object);
        hasEdits_ = true;
        moved_.insert(object);
        return 1;
    }

    if (after.GetType() == GeomAbs_Line) {
        const gp_Lin2d from = before.Line(), to = after.Line();
        const gp_Pnt2d place = to.Location();
        const gp_Dir2d direction = to.Direction();
        // The ranges are not compared. An edge that just grew along the same line gives 0, because
        // its ends are points with solver objects of their own.
        if (from.Location().Distance(place) <= samePlace && std::abs(from.Direction().Angle(direction)) <= sameDirection)
            return 0;
        // Both: the solver may have the line by another of its points, about which it would turn.
        SetLocation(object, place.X(), place.Y());
        SetDirection(object, direction.X(), direction.Y());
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
    // A circle has no direction to compare, since AddEdge creates it from centre and radius alone.
    // If its radius goes from 5 to 7 about the same centre, moveTo sends nothing, resize calls
    // SetRadius and the result is 1.
    moveTo(CurveLocation(before), CurveLocation(after));
    if (after.GetType() == GeomAbs_Circle) {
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
    // Points are appended, so the order of these calls is the order in which the spline is built
    // through them. The stored curve stays as it is until the solver asks for a reset.
    spline->curve->AddControlPoint(point);
    dependencies_.emplace(point, Dependency{curve, created});
    if (Record* record = Find(point)) record->users.push_back(curve);
    return created;
}

int OCDPKSolver::RemoveDependencies(DPKHandle curve) {
    // The map is keyed by point, so finding a curve's entries takes a pass over the whole of it.
    // The points stay in the solver; the dependency objects go.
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
    // With its points gone, the spline falls back on its last stored curve when MakeEdge runs.
    if (spline && spline->curve) spline->curve->ClearControlPoints();
    return 1;
}

DPKHandle OCDPKSolver::CreateRigidSet() { return DPKCreateRigidSet(context_, 0, nullptr); }

int OCDPKSolver::AddToRigidSet(DPKHandle set, DPKHandle object) {
    hasEdits_ = true;
    return DPKAddObjectsToRigidSet(context_, set, 1, &object) == DPK_OK;
}

int OCDPKSolver::RemoveFromRigidSet(DPKHandle set, DPKHandle object) {
    hasEdits_ = true;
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
    // Failure is -1 cast to the handle type, not the 0 that AddShape returns, so callers have to
    // test for that value.
    return static_cast<DPKHandle>(-1);
}
