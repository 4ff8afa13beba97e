#include "sketch/app/PlacedPoints.h"

#include "sketch/adapter/shapes.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/ScriptRecorder.h"

#include <TDF_LabelMap.hxx>

#include <algorithm>

void PlacedPoints::Add(const std::vector<Move>& moves, const TopoDS_Shape& old, bool wasSolved) {
    if (moves.empty()) return ForgetOrigins();
    const auto hasOrigin = [](const Placed& each) { return each.origin.has_value(); };
    const bool held = wasSolved || (!places_.empty() && std::ranges::all_of(places_, hasOrigin));
    const TopoDS_Shape edge = FindEdge(moves.front().point).value_or(old);
    for (const auto& [point, from, to] : moves) {
        const auto earlier = Find(point);
        std::optional<gp_Pnt2d> origin = held ? std::optional(from) : std::nullopt;
        if (earlier != places_.end()) {
            origin = earlier->origin;
            places_.erase(earlier);
        }
        places_.push_back({{point, to}, origin, edge});
    }
}

// As it was before one of its ends was put somewhere for the first time.
std::optional<TopoDS_Shape> PlacedPoints::FindEdge(const TDF_Label& end) const {
    if (document_.IsObjectLabel(end)) return std::nullopt;
    const auto found = std::ranges::find_if(places_, [&](const Placed& each) {
        return !document_.IsObjectLabel(each.put.first) && each.put.first.Father() == end.Father();
    });
    return found == places_.end() ? std::nullopt : std::optional(found->edge);
}

std::vector<PlacedPoints::Placed>::const_iterator PlacedPoints::Find(const TDF_Label& point) const {
    return std::ranges::find(places_, point, [](const Placed& each) { return each.put.first; });
}

void PlacedPoints::ForgetOrigins() {
    for (Placed& placed : places_) placed.origin.reset();
}

// Of what is gone or was moved on in another way.
void PlacedPoints::ForgetLeft() {
    std::erase_if(places_, [this](const Placed& placed) {
        const auto& [point, place] = placed.put;
        const TopoDS_Shape shape = GetLabelShape(point);
        return shape.IsNull() || FindCentre(shape, document_.GetSketchFace())->Distance(place) > samePlace;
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
    updates_.push_back({object, *solver.FindShape(object), shape});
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

bool PlacedPoints::CanGoBack(const Placed& placed) const {
    return placed.origin && CanFollow(placed.put.first, placed.put.first);
}

void PlacedPoints::GoBack(const Placed& placed, SketchSolver& solver) {
    const TDF_Label& point = placed.put.first;
    if (document_.IsObjectLabel(point))
        MoveInSolver({point, *placed.origin}, solver);
    else
        UpdateInSolver(point.Father(), placed.edge, solver);
}

// An arc counts only as a whole: with one end alone it has a new radius, which it keeps if it can.
bool PlacedPoints::WereMovedTogether() const {
    if (places_.empty()) return false;
    const auto wayOf = [](const Placed& placed) { return placed.put.second.XY() - placed.origin->XY(); };
    const auto isWhole = [&](const TDF_Label& point) {
        return document_.IsObjectLabel(point) ||
               GetEdgeCurveType(GetLabelShape(point.Father()), document_.GetSketchFace()) == GeomAbs_Line ||
               Find(point.Father()) != places_.end();
    };
    return std::ranges::all_of(places_, [&](const Placed& placed) {
        return CanGoBack(placed) && isWhole(placed.put.first) &&
               (wayOf(placed) - wayOf(places_.front())).Modulus() <= samePlace;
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
    for (const Placed& placed : places_)
        if (areDragged_)
            GoBack(placed, solver);
        else
            TakeAlong(placed.put, solver);
}

// After it -----------------------------------------------------------------------------------------------------------

std::vector<SketchSolver::Step> PlacedPoints::Bring(SketchSolver& solver) const {
    if (areDragged_) {
        SketchSolver::Places together;
        for (const Placed& placed : places_) together.push_back(placed.put);
        return solver.Bring(together, {}).steps;
    }
    constexpr int mostOutOfReach = 20; // in a large sketch each takes a while
    int outOfReach = 0;
    std::vector<SketchSolver::Step> steps;
    SketchSolver::Places there;
    for (const Placed& placed : places_) {
        const SketchSolver::Brought result = solver.Bring({placed.put}, there);
        steps.insert(steps.end(), result.steps.begin(), result.steps.end());
        if (result.areThere)
            there.push_back(placed.put);
        else if (++outOfReach == mostOutOfReach)
            break;
    }
    return steps;
}

bool PlacedPoints::StartAnew(SketchSolver& solver) {
    constexpr double mostAlong = 2; // times the way of what was put somewhere: others that go farther seem to jump
    if (areDragged_ || places_.empty()) return false;
    double longest = 0;
    for (const Placed& placed : places_) {
        if (!CanGoBack(placed)) return false;
        longest = std::max(longest, placed.put.second.Distance(*placed.origin));
    }
    if (solver.FindLongestWay() <= mostAlong * longest) return false;
    solver.GoBack();
    updates_.clear();
    for (const Placed& placed : places_) GoBack(placed, solver);
    return true;
}

void PlacedPoints::Write(ScriptRecorder& script) const {
    for (const auto& [object, old, shape] : updates_)
        script.ModifyShape(object, old, shape,
                           HasAttributedChildren(object) ? CollectVertices(old) : std::vector<TopoDS_Shape>());
}

// Undo and redo ------------------------------------------------------------------------------------------------------

void PlacedPoints::Forget() {
    places_.clear();
    placesOfStates_.clear();
}

void PlacedPoints::OnCommit(int state) {
    ForgetLeft();
    placesOfStates_.erase(state); // Redo may still lead to later ones: the command may have changed nothing
    placesOfStates_.erase(placesOfStates_.begin(), placesOfStates_.lower_bound(state - CDPKTestDoc::undoLimit));
    if (!places_.empty()) placesOfStates_.emplace(state, places_);
}

void PlacedPoints::OnReturn(int state) {
    const auto found = placesOfStates_.find(state);
    places_ = found == placesOfStates_.end() ? std::vector<Placed>() : found->second;
}
