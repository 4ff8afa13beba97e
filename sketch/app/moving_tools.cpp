/*
 * Drags a shape by showing previews under the mouse, while the shape it started from stays
 * unchanged in the tool. A move is worked out from the starting geometry and the grabbed point,
 * not from the preview before, so rounding doesn't pile up over a long drag. For one end of an
 * edge, MakeEndTool picks a tool by the type of curve; its MouseMove computes both ends and hands
 * them to the virtual RebuildEdge, which the conic tools override. The spline tools move points
 * and draw a new curve through them. Where MouseMove returns false, the last preview stays.
 */
#include "sketch/app/moving_tools.h"

#include "sketch/app/CDPKTestDoc.h"

CDPKTestMovingShape::CDPKTestMovingShape(const TDF_Label& sketch, const TopoDS_Shape& shape, double x, double y,
                                         const TopoDS_Face& face)
    : CDPKTestDraggingShape(sketch, face), grab_(x, y), shape_(shape), parts_(CollectVertices(shape)) {
    AddPreview(shape);
}

bool CDPKTestMovingShape::MouseMove(double x, double y) {
    ReplacePreview(0, TranslateShape(shape_, GetDragPoint(x, y), face_));
    return true;
}

CDPKTestMovingSpline::CDPKTestMovingSpline(const TDF_Label& sketch, const TopoDS_Shape& shape, double x, double y,
                                           const TopoDS_Face& face)
    : CDPKTestMovingShape(sketch, shape, x, y, face) {
    // The base class has collected the spline's vertices as parts. Emptying the list makes
    // GetPreviewShapes return none.
    parts_.clear();
}

bool CDPKTestMovingSpline::MouseMove(double x, double y) {
    std::vector<gp_Pnt2d> moved;
    // The points must have come in through AddPoint before. Grabbed at (2, 3) with the mouse at
    // (5, 4), the drag is (3, 1), and a point at (1, 1) goes to (4, 2).
    for (const gp_Pnt2d& point : points_) moved.emplace_back(point.XY() + GetDragPoint(x, y));
    const TopoDS_Shape spline = MakeSplineThrough(moved, face_);
    if (spline.IsNull()) return false;
    ReplacePreview(0, spline);
    return true;
}

bool CDPKTestMovingVertex::MouseMove(double x, double y) {
    // The point lands on the mouse itself; the distance between it and the grabbed place is
    // dropped.
    ReplacePreview(0, MakeVertex({x, y}, face_));
    return true;
}

// One end of an edge -------------------------------------------------------------------------------------------------

CDPKTestMovingVertexOnSegment::CDPKTestMovingVertexOnSegment(const TDF_Label& sketch, const TopoDS_Shape& edge,
                                                             double x, double y, const ArcEnds& ends, int moving,
                                                             bool absolute, const TopoDS_Face& face)
    : CDPKTestMovingShape(sketch, edge, x, y, face), ends_(ends), moving_(moving), absolute_(absolute) {}

bool CDPKTestMovingVertexOnSegment::MouseMove(double x, double y) {
    ArcEnds ends = ends_;
    // With the moving end at (10, 0), grabbed at (9, 1) and the mouse at (12, 5), absolute gives
    // (12, 5), relative (13, 4).
    ends[moving_] = absolute_ ? gp_Pnt2d(x, y) : gp_Pnt2d(ends[moving_].XY() + GetDragPoint(x, y));
    // Ends that nearly coincide would leave no edge to build, so RebuildEdge isn't even called
    // then.
    return ends[0].Distance(ends[1]) >= samePlace && RebuildEdge(ends);
}

bool CDPKTestMovingVertexOnSegment::RebuildEdge(const ArcEnds& ends) {
    ReplacePreview(0, MoveSegmentEdge(GetMovedShape(), ends[0], ends[1], face_));
    return true;
}

template <>
bool CDPKTestMovingVertexOnCircArc::RebuildEdge(const ArcEnds& ends) {
    ReplacePreview(0, RefitCircularArc(conic_, ends, face_));
    return true;
}

template <>
bool CDPKTestMovingVertexOnElArc::RebuildEdge(const ArcEnds& ends) {
    ReplacePreview(0, RefitEllipticArc(conic_, ends, face_));
    return true;
}

template <>
bool CDPKTestMovingVertexOnHyperbola::RebuildEdge(const ArcEnds& ends) {
    // The open conics are also told which end stays. Fixed() is the other index of the two: 0 when
    // moving_ is 1.
    ReplacePreview(0, RefitHyperbolicArc(conic_, ends, Fixed(), moving_, face_));
    return true;
}

template <>
bool CDPKTestMovingVertexOnParabola::RebuildEdge(const ArcEnds& ends) {
    ReplacePreview(0, RefitParabolicArc(conic_, ends, Fixed(), moving_, face_));
    return true;
}

std::unique_ptr<CDPKTestDraggingShape> MakeEndTool(const TDF_Label& sketch, const TopoDS_Shape& edge, double x,
                                                   double y, const ArcEnds& ends, int moving, bool absolute,
                                                   const TopoDS_Face& face) {
    // The class of conic follows from the argument: a gp_Circ2d makes a
    // MovingVertexOnConic<gp_Circ2d>.
    const auto onConic = [&]<class Conic>(const Conic& conic) {
        return std::make_unique<MovingVertexOnConic<Conic>>(sketch, edge, conic, x, y, ends, moving, absolute, face);
    };
    const Geom2dAdaptor_Curve curve = GetEdgeCurve(edge, face).Adaptor();
    switch (curve.GetType()) {
    case GeomAbs_Line:
        return std::make_unique<CDPKTestMovingVertexOnSegment>(sketch, edge, x, y, ends, moving, absolute, face);
    case GeomAbs_Circle:
        return onConic(curve.Circle());
    case GeomAbs_Ellipse:
        return onConic(curve.Ellipse());
    case GeomAbs_Hyperbola:
        return onConic(curve.Hyperbola());
    case GeomAbs_Parabola:
        return onConic(curve.Parabola());
    default:
        return nullptr;
    }
}

// Points of splines --------------------------------------------------------------------------------------------------

CDPKTestMovingVertexOnSpline::CDPKTestMovingVertexOnSpline(const TDF_Label& sketch, const TopoDS_Shape& spline,
                                                           double x, double y, const std::vector<gp_Pnt2d>& points,
                                                           const std::vector<int>& moving, bool absolute,
                                                           const TopoDS_Face& face)
    : CDPKTestDraggingSpline(sketch, face), moving_(moving), absolute_(absolute), grab_(x, y), shape_(spline) {
    points_ = points;
    AddPreview(spline);
}

bool CDPKTestMovingVertexOnSpline::MouseMove(double x, double y) {
    std::vector<gp_Pnt2d> moved = points_;
    // The indices must lie within points_. Several may move at once; absolute puts them all on the
    // same place.
    for (const int index : moving_)
        moved[index] = absolute_ ? gp_Pnt2d(x, y) : gp_Pnt2d(moved[index].XY() + gp_XY(x, y) - grab_.XY());
    return ShowSpline(moved);
}

CDPKTestRebuildingSpline::CDPKTestRebuildingSpline(const TDF_Label& sketch, const TDF_Label& spline,
                                                   const TopoDS_Shape& shape, CDPKTestDoc& document)
    : CDPKTestMovingShape(sketch, shape, 0, 0, document.GetSketchFace()), spline_(spline), document_(document) {
    // The base constructor has set up parts and a preview of the old spline. Both go, so that this
    // tool shows nothing until Click.
    parts_.clear();
    ClearPreview();
}

bool CDPKTestRebuildingSpline::Click() {
    shape_ = GetLabelShape(spline_); // it may have been edited since the tool began
    const TopoDS_Shape rebuilt = document_.RebuildSplineShape(spline_);
    // A failed rebuild adds no preview, but the click still counts as done.
    if (!rebuilt.IsNull()) AddPreview(rebuilt);
    return true;
}
