#include "sketch/app/PlacedPoints.h"

#include "sketch/adapter/shapes.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/ScriptRecorder.h"

#include <TDF_LabelMap.hxx>

#include <algorithm>
#include <ranges>

void PlacedPoints::Add(const std::vector<Move>& moves, const TopoDS_Shape& old, bool wasSolved) {
    if (moves.empty()) return ForgetOrigins(); // also for a spline, whose edit follows those of its points
    if (waiting_.points.empty()) waiting_.heldAtOrigins = wasSolved;
    const Placed* onEdge = FindOnEdge(moves.front().point);
    const TopoDS_Shape edge = onEdge ? onEdge->edge : old;
    for (const auto& [point, from, to] : moves) {
        const Placed* earlier = Find(point);
        const gp_Pnt2d origin = earlier ? earlier->origin : from;
        waiting_.points.insert_or_assign(point, Placed{to, origin, edge, nextNumber_++});
    }
}

SketchSolver::Places PlacedPoints::InOrder() const {
    SketchSolver::Places places;
    for (const auto& [point, placed] : waiting_.points) places.emplace_back(point, placed.place);
    std::ranges::sort(places, {}, [this](const SketchSolver::Place& each) { return Find(each.first)->number; });
    return places;
}

const PlacedPoints::Placed* PlacedPoints::Find(const TDF_Label& point) const {
    const auto found = waiting_.points.find(point);
    return found == waiting_.points.end() ? nullptr : &found->second;
}

// This end of an edge, or the other one.
const PlacedPoints::Placed* PlacedPoints::FindOnEdge(const TDF_Label& end) const {
    if (document_.IsObjectLabel(end)) return nullptr;
    for (const TDF_Label& each : CollectChildLabels(end.Father()))
        if (const Placed* placed = Find(each)) return placed;
    return nullptr;
}

// Of what is gone or was moved on in another way.
void PlacedPoints::ForgetLeft() {
    std::erase_if(waiting_.points, [this](const auto& each) {
        const auto& [point, placed] = each;
        const TopoDS_Shape shape = GetLabelShape(point);
        return shape.IsNull() || FindCentre(shape, document_.GetSketchFace())->Distance(placed.place) > samePlace;
    });
}

// Before the solve ---------------------------------------------------------------------------------------------------

// The rigid set that the point belongs to, or its edge; null without one.
TDF_Label PlacedPoints::FindSet(const TDF_Label& point) const {
    TDF_Label member = document_.FindMembership(point);
    if (member.IsNull() && !document_.IsObjectLabel(point)) member = document_.FindMembership(point.Father());
    return member.IsNull() ? member : member.Father();
}

// What is fixed or part of another rigid set doesn't follow.
bool PlacedPoints::CanFollow(const TDF_Label& follower, const TDF_Label& point) const {
    const TDF_Label& sketch = document_.GetSketchLabel();
    if (IsFixed(sketch, follower) || (!document_.IsObjectLabel(follower) && IsFixed(sketch, follower.Father())))
        return false;
    const TDF_Label set = FindSet(follower);
    return set.IsNull() || set == FindSet(point);
}

// The point, and all that have to lie where it lies.
std::vector<TDF_Label> PlacedPoints::FindMeeting(const TDF_Label& point) const {
    std::vector<TDF_Label> meeting{point};
    TDF_LabelMap seen;
    seen.Add(point);
    for (std::size_t i = 0; i < meeting.size(); ++i)
        for (const TDF_Label& copy : FindLabelsOfShape(document_.GetSketchLabel(), GetLabelShape(meeting[i]))) {
            const Handle(TDataXtd_Constraint) constraint = GetLabelConstraint(copy.Father());
            if (constraint.IsNull() || constraint->GetType() != TDataXtd_COINCIDENT) continue;
            for (const TDF_Label& other : CollectChildLabels(copy.Father())) {
                const TopoDS_Shape shape = GetLabelShape(other);
                if (shape.IsNull() || shape.ShapeType() != TopAbs_VERTEX) continue;
                const TDF_Label object = document_.ResolveObjectLabel(other);
                const bool isInSketch = object != other; // not so in damaged files
                if (isInSketch && seen.Add(object)) meeting.push_back(object);
            }
        }
    return meeting;
}

void PlacedPoints::UpdateInSolver(const TDF_Label& object, const TopoDS_Shape& shape, SketchSolver& solver) {
    const TopoDS_Shape old = *solver.FindShape(object);
    if (old.IsSame(shape)) return; // both ends of an edge bring it back
    updates_.push_back({object, old, shape});
    solver.UpdateObject(object, shape, HasAttributedChildren(object));
}

// The point or circle, or the end of a segment. Ends of arcs go with their centre.
void PlacedPoints::MoveInSolver(const SketchSolver::Place& put, SketchSolver& solver) {
    const auto& [point, place] = put;
    const TopoDS_Face& face = document_.GetSketchFace();
    if (document_.IsObjectLabel(point)) {
        const TopoDS_Shape old = *solver.FindShape(point);
        return UpdateInSolver(point, TranslateShape(old, place.XY() - FindCentre(old, face)->XY(), face), solver);
    }
    const TDF_Label segment = point.Father();
    const TopoDS_Shape old = *solver.FindShape(segment);
    if (GetEdgeCurveType(old, face) != GeomAbs_Line) return;
    std::vector<gp_Pnt2d> ends;
    for (const TDF_Label& each : CollectChildLabels(segment))
        ends.push_back(each == point ? place : *FindCentre(*solver.FindShape(each), face));
    if (ends.size() == 2 && ends[0].Distance(ends[1]) > samePlace)
        UpdateInSolver(segment, MoveSegmentEdge(old, ends[0], ends[1], face), solver);
}

bool PlacedPoints::CanGoBack() const {
    return waiting_.heldAtOrigins &&
           std::ranges::all_of(std::views::keys(waiting_.points),
                               [this](const TDF_Label& each) { return CanFollow(each, each); });
}

// An arc goes with its ends: its centre may have been elsewhere already when that was put somewhere.
void PlacedPoints::GoBack(SketchSolver& solver) {
    for (const auto& [point, place] : InOrder())
        if (!document_.IsObjectLabel(point))
            UpdateInSolver(point.Father(), Find(point)->edge, solver);
        else if (!HasAttributedChildren(point))
            MoveInSolver({point, Find(point)->origin}, solver);
}

// An arc counts only as a whole: with one end alone it has a new radius, which it keeps if it can.
bool PlacedPoints::WereMovedTogether() const {
    if (waiting_.points.empty() || !CanGoBack()) return false;
    const auto wayOf = [](const Placed& placed) { return placed.place.XY() - placed.origin.XY(); };
    const gp_XY way = wayOf(waiting_.points.begin()->second);
    return std::ranges::all_of(waiting_.points, [&](const auto& each) {
        const auto& [point, placed] = each;
        const bool isWhole = document_.IsObjectLabel(point) || Find(point.Father()) ||
                             GetEdgeCurveType(GetLabelShape(point.Father()), document_.GetSketchFace()) == GeomAbs_Line;
        return isWhole && (wayOf(placed) - way).Modulus() <= samePlace;
    });
}

void PlacedPoints::TakeAlong(const SketchSolver::Place& put, SketchSolver& solver) {
    const auto& [point, place] = put;
    if (GetLabelShape(point).ShapeType() != TopAbs_VERTEX) return;
    const auto placeOf = [&](const TDF_Label& each) {
        return *FindCentre(*solver.FindShape(each), document_.GetSketchFace());
    };
    const std::vector<TDF_Label> meeting = FindMeeting(point);
    // All begin where something holds them: from there they can be dragged.
    const auto holder = std::find_if(meeting.begin() + 1, meeting.end(),
                                     [&](const TDF_Label& follower) { return !CanFollow(follower, point); });
    const gp_Pnt2d start = holder == meeting.end() ? place : placeOf(*holder);
    for (const TDF_Label& each : meeting)
        if (placeOf(each).Distance(start) > samePlace) MoveInSolver({each, start}, solver);
}

void PlacedPoints::Prepare(SketchSolver& solver) {
    ForgetLeft();
    updates_.clear();
    areDragged_ = WereMovedTogether();
    if (areDragged_) return GoBack(solver);
    for (const SketchSolver::Place& put : InOrder()) TakeAlong(put, solver);
}

// After it -----------------------------------------------------------------------------------------------------------

std::vector<SketchSolver::Step> PlacedPoints::Bring(SketchSolver& solver) const {
    if (areDragged_) return solver.Bring(InOrder(), {}).steps;
    // In a large sketch each takes a while, and who drops much of it doesn't mean every single end.
    constexpr int mostOutOfReach = 20;
    constexpr int mostPassed = 1'000'000; // objects, in all drags together
    int outOfReach = 0, passed = 0;
    std::vector<SketchSolver::Step> steps;
    SketchSolver::Places there;
    for (const SketchSolver::Place& put : InOrder()) {
        if (outOfReach == mostOutOfReach || passed > mostPassed) break;
        const SketchSolver::Brought result = solver.Bring({put}, there);
        steps.insert(steps.end(), result.steps.begin(), result.steps.end());
        if (!result.steps.empty()) passed += solver.GetAdapter().GetGeometryCount();
        if (result.areThere)
            there.push_back(put);
        else
            ++outOfReach;
    }
    return steps;
}

bool PlacedPoints::StartAnew(SketchSolver& solver) {
    constexpr double mostAlong = 2; // times the way of what was put somewhere: others that go farther seem to jump
    if (areDragged_ || waiting_.points.empty() || !CanGoBack()) return false;
    double longest = 0;
    for (const Placed& placed : std::views::values(waiting_.points))
        longest = std::max(longest, placed.place.Distance(placed.origin));
    if (solver.FindLongestWay() <= mostAlong * longest) return false;
    solver.GoBack();
    updates_.clear();
    GoBack(solver);
    return true;
}

void PlacedPoints::Write(ScriptRecorder& script) const {
    for (const auto& [object, old, shape] : updates_)
        script.ModifyShape(object, old, shape,
                           HasAttributedChildren(object) ? CollectVertices(old) : std::vector<TopoDS_Shape>());
}

// Undo and redo ------------------------------------------------------------------------------------------------------

void PlacedPoints::Forget() {
    waiting_ = {};
    waitingInStates_.clear();
}

void PlacedPoints::OnCommit(int state) {
    ForgetLeft();
    waitingInStates_.erase(state); // Redo may still lead to later ones: the command may have changed nothing
    waitingInStates_.erase(waitingInStates_.begin(), waitingInStates_.lower_bound(state - CDPKTestDoc::undoLimit));
    if (!waiting_.points.empty()) waitingInStates_.emplace(state, waiting_);
}

void PlacedPoints::OnReturn(int state) {
    const auto found = waitingInStates_.find(state);
    waiting_ = found == waitingInStates_.end() ? Waiting() : found->second;
}
