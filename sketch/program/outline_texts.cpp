/*
 * Puts the labels of a sketch into words: one line with a kind for a label, and more lines about
 * its size or its constraint. DescribeLine() sorts a label by what it carries, which is a shape, a
 * constraint, a rigid set or a reference to another label. Shapes go through DescribeGeometry() to
 * DescribeShape(), which picks the wording by the type of curve. DescribeWhole() starts from that
 * line and looks at its kind to decide what to add. Nothing is kept between calls.
 */
#include "sketch/program/outline_texts.h"

#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/texts.h"

namespace {

// The six decimals of %f matter beyond looks: DescribeGeometry() searches for exactly "-0.000000".
QString PointValues(const gp_Pnt2d& point) { return QString::asprintf("(%f, %f)", point.X(), point.Y()); }

QString RangeValues(double from, double to) { return QString::asprintf(" From: %f, To: %f", from, to); }

struct Kind {
    OutlineKind kind;
    // Number of the text for desktop::GetText(), not the text itself.
    int name;
    QString values;
};

Kind DescribeCircle(const EdgeCurve& edge) {
    const gp_Circ2d circle = edge.Adaptor().Circle();
    const QString values = QStringLiteral("Center: ") + PointValues(circle.Location()) +
                           QString::asprintf(", Radius: %f", circle.Radius());
    // A whole circle starts and ends at the same angle: 0 and 2 pi do not differ, so no range is
    // shown. An edge from 0 to 1 is an arc and gets " From: 0.000000, To: 1.000000", in radians.
    if (!AnglesDiffer(edge.first, edge.last))
        return {OutlineKind::Circle, CircleText, QLatin1Char('[') + values + QLatin1Char(']')};
    return {OutlineKind::CircularArc, CircularArcText,
            QLatin1Char('[') + values + RangeValues(edge.first, edge.last) + QLatin1Char(']')};
}

Kind DescribeEllipse(const EdgeCurve& edge) {
    const gp_Elips2d ellipse = edge.Adaptor().Ellipse();
    const QString values =
        QStringLiteral("Center: ") + PointValues(ellipse.Location()) +
        QString::asprintf(", Major radius: %f, Minor radius: %f, X axis angle: %f", ellipse.MajorRadius(),
                          ellipse.MinorRadius(), gp::DX2d().Angle(ellipse.XAxis().Direction()));
    if (!AnglesDiffer(edge.first, edge.last))
        return {OutlineKind::Ellipse, EllipseText, QLatin1Char('[') + values + QLatin1Char(']')};
    // The parameter of an ellipse is not its polar angle except on the axes. With radii 5 and 3,
    // parameter pi / 4 lies at atan(3 / 5), about 0.54 instead of 0.79, so both ends are converted
    // before they are shown.
    const QString range = RangeValues(EllipsePolarAngle(ellipse, edge.first), EllipsePolarAngle(ellipse, edge.last));
    return {OutlineKind::EllipticArc, EllipticArcText, QLatin1Char('[') + values + range + QLatin1Char(']')};
}

Kind DescribeShape(const CDPKTestDoc& sketch, const TopoDS_Shape& shape) {
    // Vertices must be dealt with first, because everything below takes the shape for an edge with
    // a curve.
    if (shape.ShapeType() == TopAbs_VERTEX)
        return {OutlineKind::Point, PointText, PointValues(sketch.GetVertexPoint2d(shape))};
    const EdgeCurve edge = GetEdgeCurve(shape, sketch.GetSketchFace());
    const Geom2dAdaptor_Curve curve = edge.Adaptor();
    switch (curve.GetType()) {
    case GeomAbs_Line: {
        // Segments and endless lines share one curve type; only the bounds tell them apart.
        if (!edge.IsBounded()) {
            const gp_Dir2d way = curve.Line().Direction();
            return {OutlineKind::Line, LineText,
                    QStringLiteral("Position: ") + PointValues(curve.Line().Location()) +
                        QStringLiteral(", Direction: ") + PointValues({way.X(), way.Y()})};
        }
        QStringList ends;
        // The ends come from the vertices, not from the curve's parameters.
        for (const TopoDS_Shape& end : CollectVertices(shape)) ends << PointValues(sketch.GetVertexPoint2d(end));
        return {OutlineKind::Segment, SegmentText, ends.join(QStringLiteral(", "))};
    }
    case GeomAbs_Circle:
        return DescribeCircle(edge);
    case GeomAbs_Ellipse:
        return DescribeEllipse(edge);
    case GeomAbs_Parabola:
        return {OutlineKind::Parabola, ParabolaText,
                QStringLiteral("Focus: ") + PointValues(curve.Parabola().Focus()) + QStringLiteral(", Apex: ") +
                    PointValues(curve.Parabola().Location())};
    case GeomAbs_Hyperbola:
        return {OutlineKind::Hyperbola, HyperbolaText,
                QStringLiteral("Center: ") + PointValues(curve.Hyperbola().Location()) + QStringLiteral(", Focus: ") +
                    PointValues(curve.Hyperbola().Focus1()) +
                    QString::asprintf(", Eccentricity: %f", curve.Hyperbola().Eccentricity())};
    case GeomAbs_BSplineCurve:
        return {OutlineKind::Spline, SplineText, {}};
    default:
        return {OutlineKind::Spline, 0, {}};
    }
}

OutlineText DescribeGeometry(const CDPKTestDoc& sketch, const TDF_Label& label, const QString& owner) {
    QString prefix = GetLabelName(label);
    // An object without a name drops its owner's name as well, so no lone "Owner." is left in
    // front.
    if (!prefix.isEmpty()) prefix = owner + prefix + QStringLiteral(": ");
    Kind kind = DescribeShape(sketch, GetLabelShape(label));
    // Only the values are changed, never the name. A coordinate of -1e-9 is printed as "-0.000000"
    // and would otherwise show a minus sign before zero.
    kind.values.replace(QStringLiteral("-0.000000"), QStringLiteral("0.000000")); // a little less than zero
    return {prefix + desktop::GetText(kind.name) + QLatin1Char(' ') + kind.values, kind.kind};
}

} // namespace

// The order of the questions decides: a label's own shape wins over a constraint, and a reference
// is followed only when the label is none of the other three. A label that fits nothing gives an
// empty text, with the kind at its default, Point.
OutlineText DescribeLine(const CDPKTestDoc& sketch, const TDF_Label& label) {
    if (!GetLabelShape(label).IsNull()) return DescribeGeometry(sketch, label, {});
    if (const auto constraint = GetLabelConstraint(label); !constraint.IsNull()) {
        const CDPKTestConstrProp& type = GetConstraintTypes()[ConstraintTypeIndex(constraint->GetType())];
        QString text = desktop::GetText(ConstraintText) + QStringLiteral(": ") + type.GetName();
        // The value is shown as stored, so angles appear here in radians; DescribeWhole() adds the
        // degrees.
        if (type.hasValue) text += QString::asprintf(", Value: %f", GetLabelReal(label).value_or(0));
        const bool isFaulty = GetLabelInteger(label) == ConstraintFaulty;
        return {text, isFaulty ? OutlineKind::FaultyConstraint : OutlineKind::Constraint};
    }
    if (IsRigidSetLabel(label)) return {RigidSetName(label), OutlineKind::RigidSet};
    const TDF_Label member = GetReferencedLabel(label);
    if (member.IsNull()) return {};
    if (IsRigidSetLabel(member)) return {RigidSetName(member), OutlineKind::RigidSet};
    if (GetLabelShape(member).IsNull()) return {};
    // The owner's name tells apart parts that have the same name in different objects, as in
    // "owner.part: ".
    const QString owner = GetLabelName(member.Father());
    return DescribeGeometry(sketch, member, owner.isEmpty() ? owner : owner + QLatin1Char('.'));
}

QString TellSize(const CDPKTestDoc& sketch, const TopoDS_Shape& shape) {
    // The shape must not be null, as its type is asked at once.
    if (shape.ShapeType() != TopAbs_EDGE) return {};
    const EdgeCurve edge = GetEdgeCurve(shape, sketch.GetSketchFace());
    const Geom2dAdaptor_Curve curve = edge.Adaptor();
    switch (curve.GetType()) {
    case GeomAbs_Line:
        // A line's parameter runs in units of length, so the difference of the bounds is the
        // length: 5 for a segment from (0, 0) to (3, 4).
        return edge.IsBounded() ? QStringLiteral("Length: %1").arg(edge.last - edge.first) : QString();
    case GeomAbs_Circle:
        return QStringLiteral("Radius: %1").arg(curve.Circle().Radius());
    case GeomAbs_Ellipse:
        return QStringLiteral("Radii: %1, %2").arg(curve.Ellipse().MajorRadius()).arg(curve.Ellipse().MinorRadius());
    default:
        return {};
    }
}

QStringList DescribeWhole(const CDPKTestDoc& sketch, const TDF_Label& label) {
    const OutlineText line = DescribeLine(sketch, label);
    QStringList lines{line.text};
    // Only segments need this, since the first line of circles, ellipses and their arcs already
    // has the radii. The label may merely refer to the segment, hence it is resolved before its
    // shape is read.
    if (line.kind == OutlineKind::Segment) lines << TellSize(sketch, GetLabelShape(sketch.ResolveObjectLabel(label)));
    const Handle(TDataXtd_Constraint) constraint = GetLabelConstraint(label);
    if (constraint.IsNull()) return lines;
    // Stored in radians: pi / 2 becomes "90°".
    if (GetConstraintTypes()[ConstraintTypeIndex(constraint->GetType())].HasAngle())
        lines << QString::number(GetLabelReal(label).value_or(0) * 180 / pi) + QStringLiteral("°");
    // The children of a constraint stand for the objects it ties; resolving them gives the path of
    // the object itself.
    for (const TDF_Label& copy : CollectChildLabels(label))
        lines << sketch.LabelPathText(sketch.ResolveObjectLabel(copy));
    if (line.kind == OutlineKind::FaultyConstraint) lines << QStringLiteral("Surplus, or in conflict with others");
    return lines;
}
