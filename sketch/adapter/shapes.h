#pragma once
// Edges and vertices on a sketch face out of plane geometry, and back.
//
// The face is plane; (x, y) is the point x·X + y·Y of its axes. Degenerate input is pulled slightly apart instead of
// refused, so that a solver result with coinciding points still gives a valid edge. Impossible input (a negative
// radius, a direction between equal points) raises Standard_ConstructionError.

#include <Geom2dAdaptor_Curve.hxx>
#include <Geom2d_Curve.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shape.hxx>
#include <TopoDS_Vertex.hxx>
#include <gp_Ax2.hxx>
#include <gp_Ax2d.hxx>
#include <gp_Circ2d.hxx>
#include <gp_Elips2d.hxx>
#include <gp_Hypr2d.hxx>
#include <gp_Parab2d.hxx>
#include <gp_Pln.hxx>
#include <gp_Pnt2d.hxx>

#include <cmath>
#include <optional>
#include <vector>

inline constexpr double pi = 3.14159265358979323846;
// Closer points are one place.
inline constexpr double samePlace = 1e-7;
// Parameters from here on stand for the end of an infinite line.
inline constexpr double infiniteParameter = 1e100;

inline bool IsFiniteParameter(double parameter) { return std::abs(parameter) < infiniteParameter; }
inline bool IsUsableValue(double value) { return std::abs(value) < 2e100; }
// What people may enter. The solver takes nothing larger.
inline bool IsSketchValue(double value) { return std::abs(value) <= 1e12; }
// False for equal angles and for a whole turn between them.
bool AnglesDiffer(double a, double b);

// The plane of the face ----------------------------------------------------------------------------------------------
gp_Pln GetFacePlane(const TopoDS_Face& face);
gp_Ax2 GetFacePlaneAxes(const TopoDS_Face& face); // right-handed, with the plane's X
gp_Pnt PointOnFace(const gp_Pnt2d& point, const TopoDS_Face& face);
gp_Pnt2d GetVertexPoint(const TopoDS_Shape& vertex, const gp_Pln& plane);

// Reading edges -------------------------------------------------------------------------------------------------------
// The curve of an edge in the plane, and the part of it that the edge covers.
struct EdgeCurve {
    Handle(Geom2d_Curve) curve;
    double first = 0;
    double last = 0;

    Geom2dAdaptor_Curve Adaptor() const { return Geom2dAdaptor_Curve(curve); }
    GeomAbs_CurveType GetType() const { return Adaptor().GetType(); }
    // A line with both ends.
    bool IsBounded() const { return IsFiniteParameter(first) && IsFiniteParameter(last); }
};
EdgeCurve GetEdgeCurve(const TopoDS_Shape& edge, const TopoDS_Face& face);
GeomAbs_CurveType GetEdgeCurveType(const TopoDS_Shape& edge, const TopoDS_Face& face);
bool IsSplineEdge(const TopoDS_Shape& shape, const TopoDS_Face& face);
// The direct sub-shapes, in their order.
std::vector<TopoDS_Shape> CollectVertices(const TopoDS_Shape& shape);

// Building edges -----------------------------------------------------------------------------------------------------
TopoDS_Vertex MakeVertex(const gp_Pnt2d& point, const TopoDS_Face& face);
// The part of the curve between two vertices, which other edges may share. They may lie a little beside the curve, and
// the start may be its farther end.
TopoDS_Edge JoinVertices(const Handle(Geom2d_Curve) & curve, double first, double last, const TopoDS_Vertex& start,
                         const TopoDS_Vertex& end, const TopoDS_Face& face);
// With an end of its own on either side, also where both meet.
TopoDS_Edge MakeOpenArc(const EdgeCurve& arc, const TopoDS_Face& face);
TopoDS_Edge MakeSegmentEdge(gp_Pnt2d first, const gp_Pnt2d& last, const TopoDS_Face& face);
// The segment with its ends elsewhere. Where its line pointed from the last to the first, it still does: constraints
// count on its direction.
TopoDS_Edge MoveSegmentEdge(const TopoDS_Shape& segment, const gp_Pnt2d& first, const gp_Pnt2d& last,
                            const TopoDS_Face& face);
TopoDS_Edge MakeLineEdge(const gp_Pnt2d& location, const gp_Dir2d& direction, const TopoDS_Face& face);
TopoDS_Edge MakeCircleEdge(const gp_Pnt2d& centre, double radius, double first, double last, const TopoDS_Face& face);
// The ends are angles about the centre, measured from the major axis.
TopoDS_Edge MakeEllipseEdge(const gp_Pnt2d& centre, double major, double minor, double axisAngle, double firstAngle,
                            double lastAngle, const TopoDS_Face& face);
// The ends are parameters of the ellipse.
TopoDS_Edge MakeEllipseArcEdge(const gp_Pnt2d& centre, double major, double minor, double axisAngle, double first,
                               double last, const TopoDS_Face& face);
TopoDS_Edge MakeParabolaEdge(const gp_Parab2d& parabola, double first, double last, const TopoDS_Face& face);
TopoDS_Edge MakeParabolaEdgeByFocus(const gp_Pnt2d& focus, const gp_Pnt2d& apex, double first, double last,
                                    const TopoDS_Face& face);
TopoDS_Edge MakeHyperbolaEdge(const gp_Hypr2d& hyperbola, double first, double last, const TopoDS_Face& face);
TopoDS_Edge MakeHyperbolaEdgeByFocus(const gp_Pnt2d& focus, const gp_Pnt2d& centre, const gp_Pnt2d& apex, double first,
                                     double last, const TopoDS_Face& face);
TopoDS_Edge MakeSplineEdge(const std::vector<gp_Pnt2d>& points, const TopoDS_Face& face);
// The same, but null where there is no spline through the points.
TopoDS_Shape MakeSplineThrough(const std::vector<gp_Pnt2d>& points, const TopoDS_Face& face);
// A copy farther on.
TopoDS_Shape TranslateShape(const TopoDS_Shape& shape, const gp_XY& way, const TopoDS_Face& face);
TopoDS_Edge MakeEdgeFromCurve(const Handle(Geom2d_Curve) & curve, const TopoDS_Face& face);

// Plane geometry -----------------------------------------------------------------------------------------------------
gp_Ax2d MakeAxis2d(const gp_Pnt2d& from, const gp_Pnt2d& to);
gp_Parab2d MakeParabola2d(const gp_Pnt2d& focus, const gp_Pnt2d& apex);
gp_Hypr2d MakeHyperbola2d(const gp_Pnt2d& focus, const gp_Pnt2d& centre, const gp_Pnt2d& apex);
Handle(Geom2d_Curve) MakeBSplineThroughPoints(const std::vector<gp_Pnt2d>& points);
// The parameter of the nearest point; without one, that of the nearer end.
double ProjectPointOnCurve(const gp_Pnt2d& point, const Handle(Geom2d_Curve) & curve);
// A line's location, the centre of a circle, ellipse or hyperbola, a parabola's apex; the origin for other curves.
gp_Pnt2d CurveLocation(const Geom2dAdaptor_Curve& curve);
// Of a circle or an ellipse; a point is its own. Others have none.
std::optional<gp_Pnt2d> FindCentre(const TopoDS_Shape& shape, const TopoDS_Face& face);

double EllipsePolarAngle(const gp_Elips2d& ellipse, double parameter);
double EllipseParameterAtAngle(const gp_Elips2d& ellipse, double polarAngle);
// Radii that are equal would come back from a file as a circle.
void SeparateRadii(double& minor, double& major);
// Raises radii to the smallest one and swaps them when the minor is the larger.
void NormaliseEllipseRadii(double& major, double& minor, double& axisAngle);
