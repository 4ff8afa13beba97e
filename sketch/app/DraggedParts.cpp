/*
 * Works out what has to move when labels of a sketch are dragged, and makes the tools for it. Add
 * sorts a label by what it is: rigid sets are spread out into their members, edges go to AddEdge,
 * picked ends of edges to AddEnd, and Hold stores the resulting tool. These steps call each other
 * and share the maps of sets and labels already in the drag, which end the recursion and turn away
 * what comes up again. Under constraints, Hold also notes what the solver has to move.
 */
#include "sketch/app/DraggedParts.h"

#include "sketch/app/moving_tools.h"

#include <algorithm>

DraggedParts::DraggedParts(CDPKTestDoc& document, const gp_XY& grabbed)
    : document_(document),
      sketch_(document.GetSketchLabel()),
      face_(document.GetSketchFace()),
      constrained_(document.MovesUnderConstraints()),
      x_(grabbed.X()),
      y_(grabbed.Y()) {}

void DraggedParts::Add(const TDF_Label& label, bool several, Origin origin) {
    if (!constrained_) {
        // Without constraints the whole rigid set is added first. The label itself then goes on
        // below, where IsHeld turns it away if it got its tool through the set.
        if (const TDF_Label member = document_.FindMembership(label); !member.IsNull()) {
            several = true;
            Add(member.Father(), true, Origin::Selected);
        }
    }
    if (IsRigidSetLabel(label)) {
        // Each member leads back to its set through FindMembership, so a set seen before has to
        // end here, or the recursion wouldn't.
        if (!sets_.Add(label)) return;
        for (const TDF_Label& member : CollectChildLabels(label))
            Add(GetReferencedLabel(member), true, Origin::InRigidSet);
        return;
    }
    const TopoDS_Shape shape = GetLabelShape(label);
    if (shape.IsNull() || IsHeld(label)) return;
    // A vertex that is an object of its own, or came with its spline, is moved by itself. Others
    // are ends and go to AddEnd, except those from a rigid set, which are skipped.
    if (shape.ShapeType() == TopAbs_EDGE)
        AddEdge(label, shape);
    else if (shape.ShapeType() == TopAbs_VERTEX && (document_.IsObjectLabel(label) || origin == Origin::OfSpline))
        Hold(label, label, several || constrained_ ? Translate(shape) : Follow(shape));
    else if (shape.ShapeType() == TopAbs_VERTEX && origin != Origin::InRigidSet)
        AddEnd(label, several);
}

void DraggedParts::AddEdge(const TDF_Label& label, const TopoDS_Shape& edge) {
    if (!IsSplineEdge(edge, face_)) {
        // One tool shows the whole edge, but the solver gets the handles of the ends besides that
        // of the edge.
        for (const TDF_Label& end : CollectChildLabels(label)) MoveInSolver(end);
        Hold(label, label, Translate(edge));
        return;
    }
    auto tool = std::make_unique<CDPKTestMovingSpline>(sketch_, edge, x_, y_, face_);
    // The spline's tool gets all points, also those that are held already and get no new tool from
    // Add.
    for (const CDPKTestWeightedPoint& point : GetSplinePoints(label, face_)) {
        tool->AddPoint(point.point);
        Add(point.label, true, Origin::OfSpline);
    }
    Hold(label, label, std::move(tool));
}

// An end of an edge or a point of a spline: the rest stays, unless all of it is selected.
void DraggedParts::AddEnd(const TDF_Label& label, bool several) {
    const TDF_Label edge = label.Father();
    if (IsHeld(edge) || (several && document_.IsLabelSelected(edge))) return;
    const TopoDS_Shape shape = GetLabelShape(edge);
    const bool isSpline = IsSplineEdge(shape, face_);
    std::vector<TDF_Label> labels = CollectChildLabels(edge);
    if (isSpline) {
        labels.clear();
        for (const CDPKTestWeightedPoint& point : GetSplinePoints(edge, face_)) labels.push_back(point.label);
    }
    const auto isSelected = [this](const TDF_Label& each) { return document_.IsLabelSelected(each); };
    // With both ends of a segment selected, the first adds the whole edge, and the second finds
    // that edge held and returns above.
    if (several && std::all_of(labels.begin(), labels.end(), isSelected))
        Add(edge, true, Origin::Selected);
    else if (constrained_)
        Hold(edge, label, Translate(shape));
    else if (isSpline)
        AddSplinePoints(edge, shape, labels, label, several);
    else if (labels.size() == 2)
        AddMovedEnd(edge, shape, labels, label, several);
}

void DraggedParts::AddMovedEnd(const TDF_Label& edge, const TopoDS_Shape& shape, const std::vector<TDF_Label>& labels,
                               const TDF_Label& moved, bool several) {
    const ArcEnds ends{document_.GetLabelPoint2d(labels[0]), document_.GetLabelPoint2d(labels[1])};
    // Without a tool from MakeEndTool, the edge stays out of the drag.
    if (Tool tool = MakeEndTool(sketch_, shape, x_, y_, ends, moved == labels[1], !several, face_))
        Hold(edge, moved, std::move(tool));
}

// Each moved point has a tool of its own before the spline's.
void DraggedParts::AddSplinePoints(const TDF_Label& spline, const TopoDS_Shape& shape,
                                   const std::vector<TDF_Label>& labels, const TDF_Label& picked, bool several) {
    std::vector<gp_Pnt2d> points;
    std::vector<int> selected;
    int pickedIndex = 0;
    for (const TDF_Label& label : labels) {
        const int index = static_cast<int>(points.size());
        points.push_back(document_.GetLabelPoint2d(label));
        if (document_.IsLabelSelected(label)) selected.push_back(index);
        if (label == picked) pickedIndex = index;
    }
    const bool pickedIsSelected = std::find(selected.begin(), selected.end(), pickedIndex) != selected.end();
    // A picked point takes the selected ones along only if it is one of them: with 1 and 3
    // selected, picking 3 moves both, but picking 0 moves 0 alone.
    const std::vector<int> moving = pickedIsSelected ? selected : std::vector<int>{pickedIndex};
    several = several || moving.size() > 1;
    for (const int index : moving) {
        const TopoDS_Shape vertex = GetLabelShape(labels[index]);
        Hold(labels[index], labels[index], several ? Translate(vertex) : Follow(vertex));
    }
    Hold(spline, spline,
         std::make_unique<CDPKTestMovingVertexOnSpline>(sketch_, shape, x_, y_, points, moving, !several, face_));
}

// The shown label counts as held, not the moved one: an end dragged under constraints marks its
// edge, which is what AddEnd asks about.
void DraggedParts::Hold(const TDF_Label& shown, const TDF_Label& moved, Tool tool) {
    MoveInSolver(moved);
    tools_.push_back({std::move(tool), shown, GetLabelName(shown)});
    held_.Add(shown);
}

void DraggedParts::MoveInSolver(const TDF_Label& label) {
    if (!constrained_) return;
    if (const DPKHandle handle = document_.GetSolver()->HandleOf(label)) movedHandles_.push_back(handle);
}

DraggedParts::Tool DraggedParts::Translate(const TopoDS_Shape& shape) const {
    return std::make_unique<CDPKTestMovingShape>(sketch_, shape, x_, y_, face_);
}

DraggedParts::Tool DraggedParts::Follow(const TopoDS_Shape& vertex) const {
    return std::make_unique<CDPKTestMovingVertex>(sketch_, vertex, x_, y_, face_);
}
