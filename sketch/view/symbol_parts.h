#pragma once
// What symbols of constraints are made of: arrow heads, dimension lines, leaders, texts, and the points of geometry
// that they start from. Lengths are sketch units, but for arrow heads and marks, which are millimetres on the screen.

#include "sketch/adapter/shapes.h"
#include "sketch/view/CDPKTestGraphic2dDimensionBox.h"

#include <TopoDS_Shape.hxx>

#include <optional>
#include <utility>

class CDPKTestDoc;

// Solved places are good to about this.
inline constexpr double rounding = 1e-6;
// Lines drawn by hand are level, upright or as long as each other to about this part. Symbols change sides only beyond
// it: no solve that straightens a sketch makes them hop.
inline constexpr double handDrawn = 0.05;

// Points and directions ----------------------------------------------------------------------------------------------

gp_Pnt2d LeftmostPoint(const gp_Pnt2d& a, const gp_Pnt2d& b);
gp_Pnt2d MidPoint2d(const gp_Pnt2d& a, const gp_Pnt2d& b);
// A vertex's point, or what CurveLocation says of an edge.
gp_Pnt2d ShapeLocation(const TopoDS_Shape& shape, const CDPKTestDoc& document);
gp_Pnt2d NearestPointOnCurve(const gp_Pnt2d& point, const Handle(Geom2d_Curve) & curve);
// Where two edges come closest; where that isn't told, their nearest ends.
std::pair<gp_Pnt2d, gp_Pnt2d> NearestPoints(const EdgeCurve& a, const EdgeCurve& b);
// Of the line through two points, the unit normal that points upwards; to the left of an upright one.
gp_XY NormalOf(const gp_Pnt2d& a, const gp_Pnt2d& b);

// A line, or the main axis of an ellipse, hyperbola or parabola, and the part of it that the edge covers.
struct AxisLine {
    gp_Ax2d axis;
    double first = 0;
    double last = 0;
    bool isTrueLine = true; // false: the edge doesn't show it itself

    gp_Pnt2d At(double parameter) const { return axis.Location().XY() + parameter * axis.Direction().XY(); }
    double ParameterOf(const gp_Pnt2d& point) const {
        return (point.XY() - axis.Location().XY()) * axis.Direction().XY();
    }
    bool IsBounded() const { return IsFiniteParameter(first) && IsFiniteParameter(last); }
    bool Covers(double parameter) const { return parameter >= first && parameter <= last; }
    // With these in the place of infinite ends.
    AxisLine Bounded(double otherwiseFirst = 0, double otherwiseLast = 0) const;
    // Without an end there, 5 units further on.
    gp_Pnt2d NearerEnd(const gp_Pnt2d& point) const;
    gp_Pnt2d FartherEnd(const gp_Pnt2d& point) const;

private:
    bool IsFirstNearer(const gp_Pnt2d& point) const;
};
std::optional<AxisLine> GetEdgeAxisLine(const TopoDS_Shape& edge, const CDPKTestDoc& document);
// To the left of the axis, taken to point to the right.
gp_Pnt2d OffsetPointLeft(const gp_Ax2d& axis, const gp_Pnt2d& point, double distance);

// The end of a line that lies closer to another line, and the side to which a dimension between them goes.
struct EndTowards {
    gp_Pnt2d point;
    int side;
};
EndTowards FindEndTowards(const AxisLine& line, const AxisLine& other);

struct AxisCrossing {
    std::optional<gp_Pnt2d> point;
    bool overlap = false;
};
AxisCrossing Cross(const AxisLine& a, const AxisLine& b);

// Parts ---------------------------------------------------------------------------------------------------------------

using SymbolBox = CDPKTestGraphic2dDimensionBox;

// Makes the next part of the box: an arrow with its tip on the axis that opens to that side.
void AddArrowHead(SymbolBox& box, const gp_Ax2d& axis, double parameter, int side, bool withShaft);
// Both ends of a dimension line, and their replacements when it is short.
void AddArrowPair(SymbolBox& box, const gp_Ax2d& axis, double from, double to);
// The text stands on that side of the place.
void SetText(SymbolBox& box, std::string text, const gp_Pnt2d& place, const gp_XY& side);
std::string ValueText(double value);
// On the side of `towards` away from `from`; or across that way.
void SetValueText(SymbolBox& box, double value, const gp_Pnt2d& place, const gp_Pnt2d& towards, const gp_Pnt2d& from,
                  bool across);

// From a point to the nearest one of a shape, which is prolonged where it ends before that. Answers the nearest point.
gp_Pnt2d AddLeader(SymbolBox& box, const gp_Pnt2d& point, const TopoDS_Shape& shape, const CDPKTestDoc& document);
// The rest of an arc's circle or ellipse.
void AddArcComplement(SymbolBox& box, const EdgeCurve& arc);
// An open curve from its end to a point beyond.
void AddCurveExtension(SymbolBox& box, const EdgeCurve& curve, const gp_Pnt2d& to);
// Lines from a corner to both edges. False when these are too far away.
bool AddCornerExtensions(SymbolBox& box, const gp_Pnt2d& corner, const AxisLine& a, const AxisLine& b);

struct PointToLine {
    gp_Pnt2d foot;
    gp_Pnt2d from, to; // the dimension line
    gp_XY offset;
};
PointToLine AddPointToLineDimension(SymbolBox& box, const gp_Pnt2d& point, const AxisLine& line, int side, bool beside);
void AddParallelMark(SymbolBox& box, const gp_Pnt2d& place, const gp_Dir2d& direction);
// From one point about the centre to the other, as the value says which way. Answers where its text stands.
gp_Pnt2d AddAngleArc(SymbolBox& box, double value, const gp_Pnt2d& centre, const gp_Pnt2d& from, const gp_Pnt2d& to,
                     double radius);
