/*
 * Turns plane geometry into edges and vertices on a sketch face and reads it back from them. The
 * functions share no state; what ties them together is the frame of GetFacePlaneAxes, in which
 * points go to space and come back. Reading goes through GetEdgeCurve, which gives a plane curve
 * with its range. Bounded pieces of lines and conics end in JoinVertices, which puts a curve
 * between two vertices, while whole conics, unbounded lines and splines come straight from Open
 * CASCADE's builder. Input that is nearly degenerate is parted by small steps on the way.
 */
#include "sketch/adapter/shapes.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepLib.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <ElCLib.hxx>
#include <ElSLib.hxx>
#include <Geom2dAPI_Interpolate.hxx>
#include <Geom2dAPI_ProjectPointOnCurve.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Circle.hxx>
#include <Geom2d_Ellipse.hxx>
#include <Geom2d_Hyperbola.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_Parabola.hxx>
#include <GeomAPI.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Geom_Curve.hxx>
#include <Geom_Plane.hxx>
#include <ProjLib.hxx>
#include <Standard_Failure.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt2d.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <gp_Trsf.hxx>

#include <algorithm>
#include <utility>

namespace {

constexpr double sameAngle = 1e-12;

// The frame's X is the major axis, so the parameters of a conic in it start there and run
// counter-clockwise in the sketch's (x, y).
gp_Ax2 FrameAt(const gp_Pnt2d& centre, double axisAngle, const TopoDS_Face& face) {
    const gp_Ax2 axes = GetFacePlaneAxes(face);
    const gp_Dir2d major(std::cos(axisAngle), std::sin(axisAngle));
    return gp_Ax2(ElCLib::To3d(axes, centre), axes.Direction(), ElCLib::To3d(axes, major));
}

// The curve of an edge whose space curve is a line or conic. Null for others.
Handle(Geom2d_Curve) PlaneCurve(const Handle(Geom_Curve) & curve, const gp_Pln& plane) {
    // GetEdgeCurve uses the result with the range of the space curve and doesn't convert it, so
    // parameters have to mean the same on both curves.
    const GeomAdaptor_Curve adaptor(curve);
    switch (adaptor.GetType()) {
    case GeomAbs_Line:
        return new Geom2d_Line(ProjLib::Project(plane, adaptor.Line()));
    case GeomAbs_Circle:
        return new Geom2d_Circle(ProjLib::Project(plane, adaptor.Circle()));
    case GeomAbs_Ellipse:
        return new Geom2d_Ellipse(ProjLib::Project(plane, adaptor.Ellipse()));
    case GeomAbs_Hyperbola:
        return new Geom2d_Hyperbola(ProjLib::Project(plane, adaptor.Hyperbola()));
    case GeomAbs_Parabola:
        return new Geom2d_Parabola(ProjLib::Project(plane, adaptor.Parabola()));
    default:
        return {};
    }
}

} // namespace

bool AnglesDiffer(double a, double b) {
    const double difference = std::abs(a - b);
    // Just one turn counts as equal: 0 and 2 pi don't differ here, 0 and 4 pi do.
    return difference >= sameAngle && std::abs(difference - 2 * pi) >= sameAngle;
}

gp_Pln GetFacePlane(const TopoDS_Face& face) {
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
    const Handle(Geom_Plane) plane = Handle(Geom_Plane)::DownCast(surface);
    return plane.IsNull() ? GeomAdaptor_Surface(surface).Plane() : plane->Pln(); // such as a part of one
}

gp_Ax2 GetFacePlaneAxes(const TopoDS_Face& face) {
    const gp_Ax3 position = GetFacePlane(face).Position();
    // In a left-handed plane the normal is turned round and X stays. The Y that gp_Ax2 derives is
    // then the plane's own, so points put on the face and points read by GetVertexPoint have the
    // same coordinates.
    const gp_Dir normal = position.Direct() ? position.Direction() : position.Direction().Reversed();
    return gp_Ax2(position.Location(), normal, position.XDirection());
}

gp_Pnt PointOnFace(const gp_Pnt2d& point, const TopoDS_Face& face) {
    return ElCLib::To3d(GetFacePlaneAxes(face), point);
}

// The way back from PointOnFace. A vertex beside the plane is read as its foot on it; the distance
// is lost.
gp_Pnt2d GetVertexPoint(const TopoDS_Shape& vertex, const gp_Pln& plane) {
    double x = 0, y = 0;
    ElSLib::Parameters(plane, BRep_Tool::Pnt(TopoDS::Vertex(vertex)), x, y);
    return {x, y};
}

EdgeCurve GetEdgeCurve(const TopoDS_Shape& shape, const TopoDS_Face& face) {
    const TopoDS_Edge edge = TopoDS::Edge(shape);
    EdgeCurve result;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, result.first, result.last);
    if (!curve.IsNull()) result.curve = PlaneCurve(curve, GetFacePlane(face));
    // Reached by curves other than lines and conics, and by edges without a space curve. It
    // overwrites first and last, since the curve on the surface comes with its own range.
    if (result.curve.IsNull()) result.curve = BRep_Tool::CurveOnSurface(edge, face, result.first, result.last);
    if (result.curve.IsNull()) throw Standard_ConstructionError("an edge without a curve on the sketch face");
    return result;
}

GeomAbs_CurveType GetEdgeCurveType(const TopoDS_Shape& edge, const TopoDS_Face& face) {
    // Lines and conics are the same in space: nobody has to bring them onto the face to tell.
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(TopoDS::Edge(edge), first, last);
    const GeomAbs_CurveType type = curve.IsNull() ? GeomAbs_OtherCurve : GeomAdaptor_Curve(curve).GetType();
    // Relies on Open CASCADE's order of the types, in which line, circle, ellipse, hyperbola and
    // parabola come first.
    return type <= GeomAbs_Parabola ? type : GetEdgeCurve(edge, face).GetType();
}

bool IsSplineEdge(const TopoDS_Shape& shape, const TopoDS_Face& face) {
    return !shape.IsNull() && shape.ShapeType() == TopAbs_EDGE && GetEdgeCurveType(shape, face) == GeomAbs_BSplineCurve;
}

std::vector<TopoDS_Shape> CollectVertices(const TopoDS_Shape& shape) {
    std::vector<TopoDS_Shape> parts;
    for (TopoDS_Iterator part(shape); part.More(); part.Next()) parts.push_back(part.Value());
    return parts;
}

TopoDS_Vertex MakeVertex(const gp_Pnt2d& point, const TopoDS_Face& face) {
    return BRepBuilderAPI_MakeVertex(PointOnFace(point, face));
}

TopoDS_Edge JoinVertices(const Handle(Geom2d_Curve) & curve, double first, double last, const TopoDS_Vertex& start,
                         const TopoDS_Vertex& end, const TopoDS_Face& face) {
    const BRep_Builder builder;
    const Handle(Geom_Curve) spaceCurve = GeomAPI::To3d(curve, gp_Pln(GetFacePlaneAxes(face)));
    TopoDS_Edge edge;
    builder.MakeEdge(edge, spaceCurve, samePlace);
    const auto add = [&](const TopoDS_Vertex& vertex, double parameter, TopAbs_Orientation side) {
        const double gap = BRep_Tool::Pnt(vertex).Distance(spaceCurve->Value(parameter));
        // A vertex 0.001 off the curve gets a tolerance of 0.0011, so that the curve's end lies
        // inside it. The tolerance belongs to the vertex, so other edges that share it see the
        // larger one, too.
        if (gap > samePlace) builder.UpdateVertex(vertex, 1.1 * gap);
        builder.Add(edge, vertex.Oriented(side));
    };
    // An edge's range must ascend, so a start at the higher parameter is told by the orientations:
    // for 6 and 0 the range is 0 to 6 and the start is REVERSED. The start is still added first,
    // and MoveSegmentEdge reads the direction from that.
    const bool backwards = first > last;
    add(start, first, backwards ? TopAbs_REVERSED : TopAbs_FORWARD);
    add(end, last, backwards ? TopAbs_FORWARD : TopAbs_REVERSED);
    builder.Range(edge, std::min(first, last), std::max(first, last));
    return edge;
}

TopoDS_Edge MakeOpenArc(const EdgeCurve& arc, const TopoDS_Face& face) {
    return JoinVertices(arc.curve, arc.first, arc.last, MakeVertex(arc.curve->Value(arc.first), face),
                        MakeVertex(arc.curve->Value(arc.last), face), face);
}

TopoDS_Edge MakeSegmentEdge(gp_Pnt2d first, const gp_Pnt2d& last, const TopoDS_Face& face) {
    // Without this step the direction could have no length, and gp_Dir2d would raise. The step
    // leads away from last: with both at (5, 2), first becomes (5.000000001, 2).
    if (std::abs(first.X() - last.X()) < samePlace && std::abs(first.Y() - last.Y()) < samePlace)
        first.SetX(first.X() + (first.X() < last.X() ? -1e-9 : 1e-9));
    const Handle(Geom2d_Curve) line = new Geom2d_Line(MakeAxis2d(first, last));
    return JoinVertices(line, 0, first.Distance(last), MakeVertex(first, face), MakeVertex(last, face), face);
}

TopoDS_Edge MoveSegmentEdge(const TopoDS_Shape& segment, const gp_Pnt2d& first, const gp_Pnt2d& last,
                            const TopoDS_Face& face) {
    const bool isBackwards = CollectVertices(segment).front().Orientation() == TopAbs_REVERSED;
    // Ends on one place have no direction to keep, and MakeAxis2d needs two different points.
    if (!isBackwards || first.Distance(last) < samePlace) return MakeSegmentEdge(first, last, face);
    const Handle(Geom2d_Line) line = new Geom2d_Line(MakeAxis2d(last, first));
    return JoinVertices(line, first.Distance(last), 0, MakeVertex(first, face), MakeVertex(last, face), face);
}

// The edge has no ends. Its line keeps the location at parameter 0, where CurveLocation finds it
// again.
TopoDS_Edge MakeLineEdge(const gp_Pnt2d& location, const gp_Dir2d& direction, const TopoDS_Face& face) {
    return BRepBuilderAPI_MakeEdge(ElCLib::To3d(GetFacePlaneAxes(face), gp_Lin2d(location, direction)));
}

// The builder would give ends that meet one vertex.
template <class Conic>
static TopoDS_Edge MakeConicEdge(const Conic& conic, double first, double last, const TopoDS_Face& face) {
    const TopoDS_Edge edge = BRepBuilderAPI_MakeEdge(conic, first, last);
    // Angles that are equal or a whole turn apart keep the builder's closed edge; an arc is built
    // again with two vertices.
    return AnglesDiffer(first, last) ? MakeOpenArc(GetEdgeCurve(edge, face), face) : edge;
}

TopoDS_Edge MakeCircleEdge(const gp_Pnt2d& centre, double radius, double first, double last, const TopoDS_Face& face) {
    if (radius < 0) throw Standard_ConstructionError("a circle with a negative radius");
    // Zero and anything else below 1e-7 becomes 2e-7, so a circle that shrank to a point still
    // gives an edge.
    if (radius < samePlace) radius = 2 * samePlace;
    return MakeConicEdge(gp_Circ(FrameAt(centre, 0, face), radius), first, last, face);
}

TopoDS_Edge MakeEllipseEdge(const gp_Pnt2d& centre, double major, double minor, double axisAngle, double firstAngle,
                            double lastAngle, const TopoDS_Face& face) {
    SeparateRadii(minor, major);
    const gp_Elips2d ellipse(gp_Ax2d(centre, gp::DX2d()), major, minor);
    // The ellipse here lies along X, since the angles are counted from the major axis; the axis
    // angle comes in only with FrameAt.
    const double first = EllipseParameterAtAngle(ellipse, firstAngle);
    const bool isArc = AnglesDiffer(firstAngle, lastAngle); // of a flat ellipse, the angles wouldn't tell
    const double last = isArc ? EllipseParameterAtAngle(ellipse, lastAngle) : first + 2 * pi;
    return MakeEllipseArcEdge(centre, major, minor, axisAngle, first, last, face);
}

TopoDS_Edge MakeEllipseArcEdge(const gp_Pnt2d& centre, double major, double minor, double axisAngle, double first,
                               double last, const TopoDS_Face& face) {
    SeparateRadii(minor, major);
    return MakeConicEdge(gp_Elips(FrameAt(centre, axisAngle, face), major, minor), first, last, face);
}

TopoDS_Edge MakeParabolaEdge(const gp_Parab2d& parabola, double first, double last, const TopoDS_Face& face) {
    // Ends that are too close are set 1e-7 apart, forwards from first. Otherwise last may be below
    // first, which JoinVertices allows.
    if (std::abs(first - last) < samePlace) last = first + samePlace;
    return MakeOpenArc({new Geom2d_Parabola(parabola), first, last}, face);
}

TopoDS_Edge MakeParabolaEdgeByFocus(const gp_Pnt2d& focus, const gp_Pnt2d& apex, double first, double last,
                                    const TopoDS_Face& face) {
    return MakeParabolaEdge(MakeParabola2d(focus, apex), first, last, face);
}

TopoDS_Edge MakeHyperbolaEdge(const gp_Hypr2d& hyperbola, double first, double last, const TopoDS_Face& face) {
    if (std::abs(first - last) < samePlace) last = first + samePlace;
    return MakeOpenArc({new Geom2d_Hyperbola(hyperbola), first, last}, face);
}

TopoDS_Edge MakeHyperbolaEdgeByFocus(const gp_Pnt2d& focus, const gp_Pnt2d& centre, const gp_Pnt2d& apex, double first,
                                     double last, const TopoDS_Face& face) {
    return MakeHyperbolaEdge(MakeHyperbola2d(focus, centre, apex), first, last, face);
}

TopoDS_Edge MakeSplineEdge(const std::vector<gp_Pnt2d>& points, const TopoDS_Face& face) {
    return MakeEdgeFromCurve(MakeBSplineThroughPoints(points), face);
}

TopoDS_Shape MakeSplineThrough(const std::vector<gp_Pnt2d>& points, const TopoDS_Face& face) {
    if (points.size() < 2) return {};
    try {
        // Interpolation and builder report failure by exceptions derived from Standard_Failure.
        // Here they end as a null shape, which the caller has to test for.
        return MakeSplineEdge(points, face);
    } catch (const Standard_Failure&) {
        return {};
    }
}

TopoDS_Shape TranslateShape(const TopoDS_Shape& shape, const gp_XY& way, const TopoDS_Face& face) {
    gp_Trsf motion;
    // As the difference of two points put on the face, the way loses the face's origin and keeps
    // its axes. The last argument of the transform below asks for a copy of the geometry, so the
    // original stays where it is.
    motion.SetTranslation(gp_Vec(PointOnFace({0, 0}, face), PointOnFace(way, face)));
    return BRepBuilderAPI_Transform(shape, motion, true).Shape();
}

TopoDS_Edge MakeEdgeFromCurve(const Handle(Geom2d_Curve) & curve, const TopoDS_Face& face) {
    // The builder gives the edge a curve on the surface only, and raises when no edge came about.
    const TopoDS_Edge edge = BRepBuilderAPI_MakeEdge(curve, BRep_Tool::Surface(face));
    // With a curve in space, too, the edge can be moved.
    BRepLib::BuildCurve3d(edge);
    return edge;
}

gp_Ax2d MakeAxis2d(const gp_Pnt2d& from, const gp_Pnt2d& to) { return gp_Ax2d(from, gp_Dir2d(to.XY() - from.XY())); }

gp_Parab2d MakeParabola2d(const gp_Pnt2d& focus, const gp_Pnt2d& apex) {
    // The axis runs from the apex to the focus, so the parabola opens that way.
    return gp_Parab2d(MakeAxis2d(apex, focus), focus.Distance(apex));
}

gp_Hypr2d MakeHyperbola2d(const gp_Pnt2d& focus, const gp_Pnt2d& centre, const gp_Pnt2d& apex) {
    constexpr double rounding = 1e-12; // with the apex in the focus, their distances may differ by this part
    const double major = centre.Distance(apex);
    // With the focus 5 and the apex 3 from the centre, this is 25 - 9 = 16 and the minor radius 4.
    // The apex gives just a distance; the direction comes from the focus.
    const double minorSquare = centre.SquareDistance(focus) - major * major;
    if (minorSquare < -rounding * major * major)
        throw Standard_ConstructionError("a hyperbola whose focus is nearer than its apex");
    return gp_Hypr2d(MakeAxis2d(centre, focus), major, std::sqrt(std::max(0.0, minorSquare)));
}

// Pieces of low degree: a single polynomial through many points would swing far beyond them. The ends stay at the
// parameters 0 and 1, so that what touches the curve finds its place again when a point moves.
Handle(Geom2d_Curve) MakeBSplineThroughPoints(const std::vector<gp_Pnt2d>& points) {
    const int count = static_cast<int>(points.size());
    std::vector<double> lengths{0};
    // Running chord lengths: (0, 0), (3, 4) and (3, 19) give 0, 5 and 20, and thus the parameters
    // 0, 0.25 and 1.
    for (int i = 1; i < count; ++i) lengths.push_back(lengths.back() + points[i - 1].Distance(points[i]));
    const Handle(TColgp_HArray1OfPnt2d) places = new TColgp_HArray1OfPnt2d(1, count);
    const Handle(TColStd_HArray1OfReal) parameters = new TColStd_HArray1OfReal(1, count);
    for (int i = 0; i < count; ++i) {
        places->SetValue(i + 1, points[i]);
        parameters->SetValue(i + 1, lengths[i] / lengths.back());
    }
    Geom2dAPI_Interpolate spline(places, parameters, false, samePlace);
    spline.Perform();
    return spline.Curve().get();
}

double ProjectPointOnCurve(const gp_Pnt2d& point, const Handle(Geom2d_Curve) & curve) {
    const Geom2dAPI_ProjectPointOnCurve projection(point, curve);
    // Without a perpendicular the search starts from the first end. For a straight spline from (0,
    // 0) to (10, 0) and the point (12, 1), the loop then moves on to the last end.
    double nearest = projection.NbPoints() > 0 ? projection.LowerDistanceParameter() : curve->FirstParameter();
    // Perpendiculars don't find the ends.
    for (const double end : {curve->FirstParameter(), curve->LastParameter()})
        if (IsFiniteParameter(end) && point.Distance(curve->Value(end)) < point.Distance(curve->Value(nearest)))
            nearest = end;
    return nearest;
}

gp_Pnt2d CurveLocation(const Geom2dAdaptor_Curve& curve) {
    switch (curve.GetType()) {
    case GeomAbs_Line:
        return curve.Line().Location();
    case GeomAbs_Circle:
        return curve.Circle().Location();
    case GeomAbs_Ellipse:
        return curve.Ellipse().Location();
    case GeomAbs_Hyperbola:
        return curve.Hyperbola().Location();
    case GeomAbs_Parabola:
        return curve.Parabola().Location();
    default:
        return {};
    }
}

std::optional<gp_Pnt2d> FindCentre(const TopoDS_Shape& shape, const TopoDS_Face& face) {
    if (shape.ShapeType() == TopAbs_VERTEX) return GetVertexPoint(shape, GetFacePlane(face));
    const Geom2dAdaptor_Curve curve = GetEdgeCurve(shape, face).Adaptor();
    // Has to be tested first: CurveLocation also answers for lines, and with the origin for
    // splines, which would pass for a centre.
    if (curve.GetType() != GeomAbs_Circle && curve.GetType() != GeomAbs_Ellipse) return {};
    return CurveLocation(curve);
}

double EllipsePolarAngle(const gp_Elips2d& ellipse, double parameter) {
    return std::atan2(ellipse.MinorRadius() * std::sin(parameter), ellipse.MajorRadius() * std::cos(parameter));
}

// With radii 2 and 1, a polar angle of 45 degrees gives atan2(2, 1), about 63.4 degrees, where the
// point is (0.894, 0.894). Results lie between -pi and pi, so the end of an arc can come out below
// its start.
double EllipseParameterAtAngle(const gp_Elips2d& ellipse, double polarAngle) {
    return std::atan2(ellipse.MajorRadius() * std::sin(polarAngle), ellipse.MinorRadius() * std::cos(polarAngle));
}

void SeparateRadii(double& minor, double& major) {
    if (std::abs(major - minor) >= samePlace) return;
    // 3 and 3 become 2.9999999 and 3.0000001. A minor radius of 1e-7 or less has nothing to give
    // away, so just the major one grows, by twice the step.
    if (minor > samePlace) {
        minor -= samePlace;
        major += samePlace;
    } else {
        major += 2 * samePlace;
    }
}

void NormaliseEllipseRadii(double& major, double& minor, double& axisAngle) {
    // Both are raised before they are compared, so zero or negative radii come out as 1e-7. Then 2
    // and 5 at angle 0 become 5 and 2 at pi / 2, which is the same ellipse. Equal radii stay
    // equal.
    major = std::max(major, samePlace);
    minor = std::max(minor, samePlace);
    if (minor <= major) return;
    std::swap(major, minor);
    axisAngle += pi / 2;
    if (axisAngle > 2 * pi) axisAngle -= 2 * pi;
}
