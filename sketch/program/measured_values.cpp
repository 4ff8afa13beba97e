/*
 * Works out the number a constraint would have on the present geometry. MeasureValue calls
 * Measure, which picks a formula by the type's code; distances go on to MeasureDistance, which
 * sorts points from edges. GetMeasuredObjects may first replace a lone selected object by its two
 * ends, ordered so that the value isn't negative. Distances and angles carry a sign, so the order
 * of the shapes matters.
 */
#include "sketch/program/measured_values.h"

#include "sketch/app/CDPKTestDoc.h"
#include "sketch/view/symbol_parts.h"

#include <algorithm>

namespace {

// Positive on the left of the line.
double SignedDistance(const gp_Lin2d& line, const gp_Pnt2d& point) {
    // The direction has length 1, so the cross product is the distance itself: for the X axis and
    // the point 3, 2 it is 2.
    return line.Direction().XY() ^ (point.XY() - line.Location().XY());
}

double DistanceToEdge(const gp_Pnt2d& point, const EdgeCurve& edge) {
    const Geom2dAdaptor_Curve curve = edge.Adaptor();
    switch (curve.GetType()) {
    case GeomAbs_Line: {
        const double distance = SignedDistance(curve.Line(), point);
        // On the line the sign would be mere rounding noise, so it is dropped.
        return std::abs(distance) <= samePlace ? std::abs(distance) : distance;
    }
    case GeomAbs_Circle:
        // Negative inside: 3 from the centre of a circle of radius 5 gives -2.
        return point.Distance(curve.Circle().Location()) - curve.Circle().Radius();
    default:
        return point.Distance(NearestPointOnCurve(point, edge.curve));
    }
}

double DistanceBetweenEdges(const EdgeCurve& a, const EdgeCurve& b) {
    const Geom2dAdaptor_Curve first = a.Adaptor(), second = b.Adaptor();
    const bool firstIsLine = first.GetType() == GeomAbs_Line, secondIsLine = second.GetType() == GeomAbs_Line;
    // Puts the line first, so the cases below needn't handle a circle followed by a line.
    if (!firstIsLine && secondIsLine) return DistanceBetweenEdges(b, a);
    if (firstIsLine && secondIsLine) {
        const AxisLine one{first.Line().Position(), a.first, a.last}, other{second.Line().Position(), b.first, b.last};
        const std::optional<gp_Pnt2d> crossing = Cross(one, other).point;
        if (!crossing) return SignedDistance(first.Line(), second.Line().Location());
        if (one.Covers(one.ParameterOf(*crossing)) && other.Covers(other.ParameterOf(*crossing))) return 0;
        // Parallels drawn by hand meet far away, and would fall together with a distance of 0.
        const double middle =
            b.IsBounded() ? (b.first + b.last) / 2 : other.ParameterOf(one.At((a.first + a.last) / 2));
        return SignedDistance(first.Line(), other.At(middle));
    }
    const gp_Circ2d circle = second.Circle();
    // Negative when the line cuts the circle. The side of the line doesn't count.
    if (firstIsLine) return std::abs(SignedDistance(first.Line(), circle.Location())) - circle.Radius();
    // The centres play no part: radii 5 and 3 give -2, in the other order 2.
    return circle.Radius() - first.Circle().Radius();
}

double MeasureDistance(const TopoDS_Shape& a, const TopoDS_Shape& b, const CDPKTestDoc& sketch) {
    const bool firstIsPoint = a.ShapeType() == TopAbs_VERTEX, secondIsPoint = b.ShapeType() == TopAbs_VERTEX;
    if (!firstIsPoint && secondIsPoint) return MeasureDistance(b, a, sketch);
    const TopoDS_Face& face = sketch.GetSketchFace();
    if (!firstIsPoint) return DistanceBetweenEdges(GetEdgeCurve(a, face), GetEdgeCurve(b, face));
    const gp_Pnt2d point = sketch.GetVertexPoint2d(a);
    return secondIsPoint ? point.Distance(sketch.GetVertexPoint2d(b)) : DistanceToEdge(point, GetEdgeCurve(b, face));
}

double Measure(const CDPKTestConstrProp& type, const std::vector<TopoDS_Shape>& shapes, const CDPKTestDoc& sketch) {
    // Lambdas, so that shapes[1] is read only for types that have a second shape.
    const auto curve = [&] { return GetEdgeCurve(shapes[0], sketch.GetSketchFace()).Adaptor(); };
    const auto direction = [&](int i) { return GetEdgeAxisLine(shapes[i], sketch)->axis.Direction(); };
    const auto way = [&] { return sketch.GetVertexPoint2d(shapes[1]).XY() - sketch.GetVertexPoint2d(shapes[0]).XY(); };
    switch (type.code) {
    case TDataXtd_RADIUS:
        return curve().Circle().Radius();
    case TDataXtd_MINOR_RADIUS:
        return curve().Ellipse().MinorRadius();
    case TDataXtd_MAJOR_RADIUS:
        return curve().Ellipse().MajorRadius();
    case angleOXCode:
        return gp::DX2d().Angle(direction(0));
    case TDataXtd_DISTANCE:
        return MeasureDistance(shapes[0], shapes[1], sketch);
    case TDataXtd_ANGLE:
        // Signed, in radians, from the first direction to the second; swapping them changes the
        // sign.
        return direction(0).Angle(direction(1));
    case horizontalDistanceCode:
        return way().X();
    case verticalDistanceCode:
        return way().Y();
    default:
        return 0;
    }
}

} // namespace

// What rounding leaves of a zero would be shown with all its digits.
double MeasureValue(const CDPKTestConstrProp& type, const std::vector<TopoDS_Shape>& shapes,
                    const CDPKTestDoc& sketch) {
    const double value = Measure(type, shapes, sketch);
    return std::abs(value) < samePlace ? 0 : value;
}

std::vector<TDF_Label> GetMeasuredObjects(const CDPKTestConstrProp& type, const std::vector<TDF_Label>& selection,
                                          const CDPKTestDoc& sketch) {
    // Only a single object can stand for the two arguments of a type with a value.
    if (selection.size() != 1 || !type.hasValue || type.argumentCount != 2) return selection;
    std::vector<TDF_Label> ends = CollectChildLabels(selection.front());
    if (ends.size() != 2) return selection;
    const std::vector<TopoDS_Shape> points{GetLabelShape(ends[0]), GetLabelShape(ends[1])};
    if (!type.Accepts(sketch.GetSketchFace(), points)) return selection;
    // From 5, 1 to 2, 4 the horizontal distance is -3; with the ends reversed it is 3.
    if (MeasureValue(type, points, sketch) < 0) std::ranges::reverse(ends);
    return ends;
}
