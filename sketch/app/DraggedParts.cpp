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
        if (const TDF_Label member = document_.FindMembership(label); !member.IsNull()) {
            several = true;
            Add(member.Father(), true, Origin::Selected);
        }
    }
    if (IsRigidSetLabel(label)) {
        if (!sets_.Add(label)) return;
        for (const TDF_Label& member : CollectChildLabels(label))
            Add(GetReferencedLabel(member), true, Origin::InRigidSet);
        return;
    }
    const TopoDS_Shape shape = GetLabelShape(label);
    if (shape.IsNull() || IsHeld(label)) return;
    if (shape.ShapeType() == TopAbs_EDGE)
        AddEdge(label, shape);
    else if (shape.ShapeType() == TopAbs_VERTEX && (document_.IsObjectLabel(label) || origin == Origin::OfSpline))
        Hold(label, label, several || constrained_ ? Translate(shape) : Follow(shape));
    else if (shape.ShapeType() == TopAbs_VERTEX && origin != Origin::InRigidSet)
        AddEnd(label, several);
}

void DraggedParts::AddEdge(const TDF_Label& label, const TopoDS_Shape& edge) {
    if (!IsSplineEdge(edge, face_)) {
        for (const TDF_Label& end : CollectChildLabels(label)) MoveInSolver(end);
        Hold(label, label, Translate(edge));
        return;
    }
    auto tool = std::make_unique<CDPKTestMovingSpline>(sketch_, edge, x_, y_, face_);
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
    const EdgeCurve curve = GetEdgeCurve(shape, face_);
    const bool isSpline = curve.GetType() == GeomAbs_BSplineCurve;
    std::vector<TDF_Label> labels = CollectChildLabels(edge);
    if (isSpline) {
        labels.clear();
        for (const CDPKTestWeightedPoint& point : GetSplinePoints(edge, face_)) labels.push_back(point.label);
    }
    const auto isSelected = [this](const TDF_Label& each) { return document_.IsLabelSelected(each); };
    if (several && std::all_of(labels.begin(), labels.end(), isSelected))
        Add(edge, true, Origin::Selected);
    else if (constrained_)
        Hold(edge, label, Translate(shape));
    else if (isSpline)
        AddSplinePoints(edge, shape, labels, label, several);
    else if (labels.size() == 2)
        Hold(edge, label, MoveEnd(shape, curve.Adaptor(), labels, label, several));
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
    const std::vector<int> moving = pickedIsSelected ? selected : std::vector<int>{pickedIndex};
    several = several || moving.size() > 1;
    for (const int index : moving) {
        const TopoDS_Shape vertex = GetLabelShape(labels[index]);
        Hold(labels[index], labels[index], several ? Translate(vertex) : Follow(vertex));
    }
    Hold(spline, spline,
         std::make_unique<CDPKTestMovingVertexOnSpline>(sketch_, shape, x_, y_, points, moving, !several, face_));
}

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

DraggedParts::Tool DraggedParts::MoveEnd(const TopoDS_Shape& edge, const Geom2dAdaptor_Curve& curve,
                                         const std::vector<TDF_Label>& labels, const TDF_Label& moved,
                                         bool several) const {
    const ArcEnds ends{document_.GetLabelPoint2d(labels[0]), document_.GetLabelPoint2d(labels[1])};
    const int moving = moved == labels[1];
    const auto onConic = [&]<class Conic>(const Conic& conic) -> Tool {
        return std::make_unique<MovingVertexOnConic<Conic>>(sketch_, edge, conic, x_, y_, ends, moving, !several,
                                                            face_);
    };
    switch (curve.GetType()) {
    case GeomAbs_Circle:
        return onConic(curve.Circle());
    case GeomAbs_Ellipse:
        return onConic(curve.Ellipse());
    case GeomAbs_Hyperbola:
        return onConic(curve.Hyperbola());
    case GeomAbs_Parabola:
        return onConic(curve.Parabola());
    default:
        return std::make_unique<CDPKTestMovingVertexOnSegment>(sketch_, edge, x_, y_, ends, moving, !several, face_);
    }
}
