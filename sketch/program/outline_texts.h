#pragma once
// How the outline names the objects of a sketch.

#include <QStringList>
#include <TDF_Label.hxx>
#include <TopoDS_Shape.hxx>

class CDPKTestDoc;

enum class OutlineKind {
    Point,
    Segment,
    Circle,
    Ellipse,
    Constraint,
    CircularArc,
    EllipticArc,
    Geometry,
    Constraints,
    Line,
    Parabola,
    Hyperbola,
    RigidSet,
    Spline,
    FaultyConstraint, // surplus or in conflict
};

struct OutlineText {
    QString text;
    OutlineKind kind = OutlineKind::Point;
};
OutlineText DescribeLine(const CDPKTestDoc& sketch, const TDF_Label& label);
// More lines below that one: how long or wide it is, the objects that a constraint ties, and why it is red.
QStringList DescribeWhole(const CDPKTestDoc& sketch, const TDF_Label& label);
// "Length: 5" of a segment, "Radius: 3" of a circle, "Radii: 4, 2" of an ellipse, also of arcs; empty for others.
QString TellSize(const CDPKTestDoc& sketch, const TopoDS_Shape& shape);
