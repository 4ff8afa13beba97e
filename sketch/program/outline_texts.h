#pragma once
// How the outline names the objects of a sketch.

#include <QStringList>
#include <TDF_Label.hxx>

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
// The same, with the objects that a constraint ties and the reason why it is red, each in a line of its own.
QStringList DescribeWhole(const CDPKTestDoc& sketch, const TDF_Label& label);
