#include "sketch/app/PlacedPoints.h"

#include "sketch/adapter/shapes.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/ScriptRecorder.h"

#include <TDF_LabelMap.hxx>

#include <algorithm>

void PlacedPoints::Add(const std::vector<Move>& moves, bool wasSolved) {
    if (moves.empty()) return ForgetOrigins();
    const auto hasOrigin = [](const Placed& each) { return each.origin.has_value(); };
    const bool held = wasSolved || (!places_.empty() && std::ranges::all_of(places_, hasOrigin));
    for (const auto& [point, from, to] : moves) {
        const auto earlier = Find(point);
        std::optional<gp_Pnt2d> origin = held ? std::optional(from) : std::nullopt;
        if (earlier != places_.end()) {
            origin = earlier->origin;
            places_.erase(earlier);
        }
        places_.push_back({{point, to}, origin});
    }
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

// The point or circle, or the segment that it ends: all of it at once, as its ends may change places. The ends of arcs
// go with their centre.
void PlacedPoints::MoveInSolver(const TDF_Label& point, const SketchSolver::Places& places, SketchSolver& solver,
                                ScriptRecorder* script) const {
    const TopoDS_Face& face = document_.GetSketchFace();
    const auto placeOf = [&](const TDF_Label& each) {
        const auto found = std::ranges::find(places, each, &SketchSolver::Place::first);
        return found == places.end() ? *FindCentre(*solver.FindShape(each), face) : found->second;
    };
    const bool isObject = document_.IsObjectLabel(point);
    const TDF_Label object = isObject ? point : point.Father();
    const bool hasEnds = HasAttributedChildren(object);
    const TopoDS_Shape old = *solver.FindShape(object);
    TopoDS_Shape moved;
    if (isObject) {
        moved = TranslateShape(old, placeOf(point).XY() - FindCentre(old, face)->XY(), face);
    } else if (GetEdgeCurveType(old, face) == GeomAbs_Line) {
        std::vector<gp_Pnt2d> ends;
        for (const TDF_Label& each : CollectChildLabels(object)) ends.push_back(placeOf(each));
        if (ends.size() == 2 && ends[0].Distance(ends[1]) > samePlace)
            moved = MoveSegmentEdge(old, ends[0], ends[1], face);
    }
    if (moved.IsNull()) return;
    if (script) script->ModifyShape(object, old, moved, hasEnds ? CollectVertices(old) : std::vector<TopoDS_Shape>());
    solver.UpdateObject(object, moved, hasEnds);
}

// An arc goes back as a whole: with one end alone it would lose its new radius.
bool PlacedPoints::CanGoBack(const Placed& placed) const {
    const TDF_Label& point = placed.put.first;
    if (!placed.origin || !CanFollow(point, point)) return false;
    return document_.IsObjectLabel(point) ||
           GetEdgeCurveType(GetLabelShape(point.Father()), document_.GetSketchFace()) == GeomAbs_Line ||
           Find(point.Father()) != places_.end();
}

bool PlacedPoints::WereMovedTogether() const {
    if (places_.empty()) return false;
    const auto wayOf = [](const Placed& placed) { return placed.put.second.XY() - placed.origin->XY(); };
    return std::ranges::all_of(places_, [&](const Placed& placed) {
        return CanGoBack(placed) && (wayOf(placed) - wayOf(places_.front())).Modulus() <= samePlace;
    });
}

void PlacedPoints::TakeAlong(const SketchSolver::Place& put, SketchSolver& solver, ScriptRecorder* script) const {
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
        if (placeOf(each).Distance(start) > samePlace) MoveInSolver(each, {{each, start}}, solver, script);
}

void PlacedPoints::Prepare(SketchSolver& solver, ScriptRecorder* script) {
    ForgetLeft();
    areDragged_ = WereMovedTogether();
    SketchSolver::Places origins;
    if (areDragged_)
        for (const Placed& placed : places_) origins.emplace_back(placed.put.first, *placed.origin);
    for (const Placed& placed : places_)
        if (areDragged_)
            MoveInSolver(placed.put.first, origins, solver, script);
        else
            TakeAlong(placed.put, solver, script);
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
