// Dimensions, and symbols that compare distances or lead from one object to the other.

#include "sketch/app/CDPKTestDoc.h"
#include "sketch/view/constraint_presentations.h"
#include "sketch/view/symbol_parts.h"

#include <Geom2dAPI_InterCurveCurve.hxx>
#include <Geom2d_Line.hxx>

namespace {

// Both lengths are in sketch units, as they are added to sketch points. Extension lines therefore
// run 0.15 past the dimension line, and that difference also lifts the text where two points
// coincide.
constexpr double reach = 1.5;   // of extension lines
constexpr double lineAt = 1.35; // where the dimension line crosses them
constexpr double contactTolerance = 1e-6;
constexpr double contactSine = 0.01; // solved curves touch about this well

bool IsVertex(const TopoDS_Shape& shape) { return shape.ShapeType() == TopAbs_VERTEX; }

// The edge must be a straight line, since only then can its adaptor answer Line(). Parameters on a
// line are lengths from its location, so first and last carry over to the axis unchanged.
AxisLine AxisOf(const EdgeCurve& line) { return {line.Adaptor().Line().Position(), line.first, line.last, true}; }

// With a at (0, 0), b at (4, 0) and a normal of (0, 1), the dimension line runs from (0, 1.35) to
// (4, 1.35), the extension lines end at y = 1.5 and the text stands at (2, 1.5).
void DrawBetweenPoints(SymbolBox& box, double value, const gp_Pnt2d& a, const gp_Pnt2d& b) {
    // Coinciding points give no direction for a normal or an axis. The arrows then meet at the
    // point, along x, and the text goes 0.15 above it.
    if (a.Distance(b) < rounding) {
        AddArrowPair(box, gp_Ax2d(a, gp::DX2d()), 0, 0);
        SetText(box, ValueText(value), a.XY() + gp_XY(0, reach - lineAt), {0, 1});
        return;
    }
    const gp_XY aside = NormalOf(a, b);
    const gp_XY from = a.XY() + lineAt * aside, to = b.XY() + lineAt * aside;
    box.AddSegment(from, to);
    box.AddSegment(a.XY(), a.XY() + reach * aside);
    box.AddSegment(b.XY(), b.XY() + reach * aside);
    // Both ends were moved by the same offset, so the distance between the points is also the
    // length of the dimension line.
    AddArrowPair(box, MakeAxis2d(from, to), 0, a.Distance(b));
    SetText(box, ValueText(value), MidPoint2d(a, b).XY() + reach * aside, aside);
}

void DrawToLine(SymbolBox& box, double value, const gp_Pnt2d& point, const AxisLine& line, int side) {
    const PointToLine dimension = AddPointToLineDimension(box, point, line, side, true);
    const double length = dimension.from.Distance(dimension.to);
    const gp_Dir2d along = line.axis.Direction();
    // A point on the line leaves from and to in one place, which gives no direction. The arrows
    // then take the normal of the line: (1, 0) along it becomes (0, 1).
    const gp_Ax2d way = length > samePlace ? MakeAxis2d(dimension.from, dimension.to)
                                           : gp_Ax2d(dimension.from, gp_Dir2d(-along.Y(), along.X()));
    AddArrowPair(box, way, 0, length);
    const gp_XY& offset = dimension.offset;
    SetText(box, ValueText(value), MidPoint2d(point, dimension.foot).XY() + offset, offset);
}

// The shortest way between two objects. Answers its middle.
gp_Pnt2d Connect(SymbolBox& box, const TopoDS_Shape& a, const TopoDS_Shape& b, const CDPKTestDoc& document) {
    // Puts a vertex first, so that the cases below need not look for one in b. It recurses once at
    // most, as a is a vertex from then on.
    if (!IsVertex(a) && IsVertex(b)) return Connect(box, b, a, document);
    if (IsVertex(a)) {
        const gp_Pnt2d point = document.GetVertexPoint2d(a);
        return MidPoint2d(point, AddLeader(box, point, b, document));
    }
    const EdgeCurve first = GetEdgeCurve(a, document.GetSketchFace()),
                    second = GetEdgeCurve(b, document.GetSketchFace());
    if (first.GetType() == GeomAbs_Line && second.GetType() == GeomAbs_Line) {
        // Two lines are joined from the end of the first that FindEndTowards picks, and the leader
        // finds its own place on the second.
        const gp_Pnt2d end = FindEndTowards(AxisOf(first).Bounded(), AxisOf(second).Bounded()).point;
        return MidPoint2d(end, AddLeader(box, end, b, document));
    }
    const auto [onFirst, onSecond] = NearestPoints(first, second);
    box.AddSegment(onFirst.XY(), onSecond.XY());
    AddArcComplement(box, first);
    AddArcComplement(box, second);
    return MidPoint2d(onFirst, onSecond);
}

// A point on the first curve with that curve's derivative there, which is not of unit length.
struct Contact {
    gp_Pnt2d place;
    gp_Vec2d way;
};

// Where two curves touch each other.
std::optional<Contact> FindContact(const EdgeCurve& a, const EdgeCurve& b) {
    // The curves go in without the limits of their edges, so a contact may lie where neither edge
    // is drawn. The tangent symbol adds extensions up to it.
    const Geom2dAPI_InterCurveCurve crossing(a.curve, b.curve, contactTolerance);
    for (int i = 1; i <= crossing.NbPoints(); ++i) {
        Contact contact;
        gp_Pnt2d onB;
        gp_Vec2d wayOfB;
        // Intersection points come without a direction. Projecting them back gives the parameter
        // at which D1 answers both the point and the tangent.
        a.curve->D1(ProjectPointOnCurve(crossing.Point(i), a.curve), contact.place, contact.way);
        b.curve->D1(ProjectPointOnCurve(crossing.Point(i), b.curve), onB, wayOfB);
        const double angle = std::abs(contact.way.Angle(wayOfB));
        // Curves may run the same way or against each other where they touch, so angles near 0 and
        // near pi both count: 3.1415926 is within 1e-7 of pi and passes. The first such point
        // wins, and mere crossings are passed over.
        if (std::min(angle, pi - angle) <= contactTolerance) return contact;
    }
    return std::nullopt;
}

// Marks where a line touches a curve. The line is intersected as if it had no ends, so a contact
// beyond them is found too and then joined to the nearer end.
void DrawTangentLine(SymbolBox& box, const EdgeCurve& line, const EdgeCurve& curve) {
    const AxisLine axis = AxisOf(line).Bounded();
    const Geom2dAPI_InterCurveCurve crossing(new Geom2d_Line(axis.axis), curve.curve, contactTolerance);
    // Where they only cross is worse than where they touch, then the nearer place is better.
    const auto rank = [&](const gp_Pnt2d& point) {
        gp_Pnt2d place;
        gp_Vec2d way;
        curve.curve->D1(ProjectPointOnCurve(point, curve.curve), place, way);
        // The cross product with a unit direction is the derivative's length times the sine of the
        // angle, hence the factor on the right. A derivative of (10, 0.05) against (1, 0) gives
        // 0.05, below 0.1, and counts as touching.
        const bool crosses = std::abs(way.XY() ^ axis.axis.Direction().XY()) > contactSine * way.Magnitude();
        // Pairs compare their first member first, and false is less than true. A touching point 8
        // units off the segment thus still beats a crossing on it.
        return std::pair(crosses, DistanceToSegment(point.XY(), axis.At(axis.first).XY(), axis.At(axis.last).XY()));
    };
    gp_Pnt2d place;
    if (crossing.NbPoints() > 0) {
        place = crossing.Point(1);
        for (int i = 2; i <= crossing.NbPoints(); ++i)
            if (rank(crossing.Point(i)) < rank(place)) place = crossing.Point(i);
        if (line.IsBounded() && !axis.Covers(axis.ParameterOf(place)))
            box.AddSegment(axis.NearerEnd(place).XY(), place.XY());
    } else {
        // Without a common point, the mark goes to the place on the curve nearest to the line, and
        // a dimension without arrows or text bridges the gap.
        place = NearestPoints(line, curve).second;
        AddPointToLineDimension(box, place, AxisOf(line), 1, true);
    }
    AddParallelMark(box, place, axis.axis.Direction());
    AddArcComplement(box, curve);
    AddCurveExtension(box, curve, place);
}

} // namespace

void CDPKTestAISDistance::Draw(SymbolBox& box) const {
    // Makes a the vertex if there is just one. With two vertices, or none, the given order stays.
    const int first = IsVertex(shapes[0]) || !IsVertex(shapes[1]) ? 0 : 1;
    const TopoDS_Shape &a = shapes[first], &b = shapes[1 - first];
    const TopoDS_Face& face = document.GetSketchFace();
    if (IsVertex(a)) {
        const gp_Pnt2d point = document.GetVertexPoint2d(a);
        if (IsVertex(b)) return DrawBetweenPoints(box, value, point, document.GetVertexPoint2d(b));
        const EdgeCurve edge = GetEdgeCurve(b, face);
        if (edge.GetType() == GeomAbs_Line) return DrawToLine(box, value, point, AxisOf(edge), 1);
        // The nearest point is sought on the curve without the edge's limits, so it may lie off
        // the drawn arc. The complement added next shows what it belongs to.
        DrawBetweenPoints(box, value, point, NearestPointOnCurve(point, edge.curve));
        AddArcComplement(box, edge);
        return;
    }
    EdgeCurve from = GetEdgeCurve(a, face), to = GetEdgeCurve(b, face);
    // A line, if there is one, has to end up in from, because DrawToLine measures at right angles
    // to it. Two lines are swapped as well, so the dimension starts at an end of the first and
    // leads to the second.
    if (to.GetType() == GeomAbs_Line) std::swap(from, to);
    if (from.GetType() == GeomAbs_Line && to.GetType() == GeomAbs_Line) {
        const EndTowards end = FindEndTowards(AxisOf(to).Bounded(), AxisOf(from).Bounded());
        return DrawToLine(box, value, end.point, AxisOf(from), end.side);
    }
    const auto [onFrom, onTo] = NearestPoints(from, to);
    if (from.GetType() == GeomAbs_Line)
        DrawToLine(box, value, onTo, AxisOf(from), 1);
    else
        DrawBetweenPoints(box, value, onFrom, onTo);
    AddArcComplement(box, from);
    AddArcComplement(box, to);
}

// For a vertical distance between (2, 1) and (5, 4), the second point is farther to the right. The
// dimension line stands at x = 6.35 from y = 4 to y = 1, with the text at (6.5, 2.5).
void CDPKTestAISHVDistance::Draw(SymbolBox& box) const {
    const gp_XY a = ShapeLocation(shapes[0], document).XY(), b = ShapeLocation(shapes[1], document).XY();
    // Beside the point that lies farther to the right, or above the higher one.
    const gp_XY aside = isVertical_ ? gp_XY(1, 0) : gp_XY(0, 1), along = isVertical_ ? gp_XY(0, 1) : gp_XY(1, 0);
    // Products of two gp_XY are dot products. The slack lets the first point win when both are
    // level, so that rounding errors don't make the choice.
    const bool firstIsFarther = a * aside >= b * aside - rounding;
    const gp_XY farther = firstIsFarther ? a : b, other = firstIsFarther ? b : a;
    // Keeps only the part of the farther point across the dimension line. The other part comes
    // from each point in the function below.
    const gp_XY level = (farther * aside) * aside;
    const auto at = [&](const gp_XY& point, double distance) {
        return level + distance * aside + (point * along) * along;
    };
    box.AddSegment(at(farther, lineAt), at(other, lineAt));
    box.AddSegment(farther, at(farther, reach));
    box.AddSegment(other, at(other, reach));
    // The axis starts where the coordinate along it is zero, so the points' own coordinates serve
    // as the arrows' parameters.
    AddArrowPair(box, gp_Ax2d(level + lineAt * aside, gp_Dir2d(along)), farther * along, other * along);
    SetText(box, ValueText(value), MidPoint2d(at(farther, reach), at(other, reach)), aside);
}

// Needs four shapes: the first two make one distance, the last two the other. Connect draws each
// and answers its middle, and a line joins the middles.
void CDPKTestAISEqualDistance::Draw(SymbolBox& box) const {
    const gp_Pnt2d first = Connect(box, shapes[0], shapes[1], document);
    const gp_Pnt2d second = Connect(box, shapes[2], shapes[3], document);
    box.AddSegment(first.XY(), second.XY());
    // Two double arrows with an equals sign between them.
    for (const double side : {-1, 1}) {
        const double x = 2 * side;
        CDPKTestGraphic2dUnscalable half{MidPoint2d(first, second).XY(), {}};
        half.AddSegment(x, -2.5, x, 2.5);
        for (const double end : {-1, 1})
            for (const double barb : {-0.5, 0.5}) half.AddSegment(x, 2.5 * end, x + barb, 2 * end);
        // Each half brings one stroke of the equals sign: the left one at y = 0.5, the right one
        // at y = -0.5.
        half.AddSegment(-0.5, -0.5 * side, 0.5, -0.5 * side);
        box.parts.push_back(std::move(half));
    }
}

void CDPKTestAISEqualRadii::Draw(SymbolBox& box) const {
    const gp_Pnt2d a = ShapeLocation(shapes[0], document), b = ShapeLocation(shapes[1], document);
    box.AddSegment(a.XY(), b.XY());
    const bool isConcentric = a.Distance(b) < rounding;
    // Equal centres have no normal between them, so the text then goes straight up by 0.15.
    const gp_XY aside = isConcentric ? gp_XY(0, reach - lineAt) : reach * NormalOf(a, b);
    SetText(box, "R=R", MidPoint2d(a, b).XY() + aside, aside);
    // SetText has to come first, as it fills the text that is marked here. Letters are painted
    // with their own lines, whether or not there is room.
    box.text->isLetter = true;
}

// The third shape is the mirror and has to be a line. The two others are each joined to one common
// point on its axis, halfway between their projections.
void CDPKTestAISSymmetric::Draw(SymbolBox& box) const {
    const TopoDS_Face& face = document.GetSketchFace();
    const EdgeCurve mirror = GetEdgeCurve(shapes[2], face);
    const AxisLine axis = AxisOf(mirror);
    std::array<gp_Pnt2d, 2> places;
    double at = 0;
    for (const int i : {0, 1}) {
        const std::optional<AxisLine> line = GetEdgeAxisLine(shapes[i], document);
        places[i] = ShapeLocation(shapes[i], document);
        // A bounded line is represented by its middle; everything else keeps its ShapeLocation.
        if (line && line->isTrueLine && line->IsBounded()) places[i] = line->At((line->first + line->last) / 2);
        // Adding halves gives the mean: parameters 2 and 6 make 4.
        at += axis.ParameterOf(places[i]) / 2;
    }
    const gp_Pnt2d middle = axis.At(at);
    if (axis.IsBounded() && !axis.Covers(at)) {
        const gp_Pnt2d end = axis.NearerEnd(middle);
        // Draws the axis on past the common point by as much as that point lies beyond the end.
        // With the end at 10 and the point at 12, the line reaches 14.
        box.AddSegment(end.XY(), axis.At(2 * at - axis.ParameterOf(end)).XY());
    }
    for (const int i : {0, 1}) {
        box.AddSegment(places[i].XY(), middle.XY());
        if (!IsVertex(shapes[i])) AddArcComplement(box, GetEdgeCurve(shapes[i], face));
        // A thick bar between two arrow heads.
        CDPKTestGraphic2dUnscalable mark{MidPoint2d(places[i], middle).XY(), {}};
        for (const double x : {0.0, -0.1, 0.1}) mark.AddSegment(x, -2.5, x, 2.5);
        for (const double side : {-1, 1}) {
            mark.AddSegment(side, -1.5, side, 1.5);
            mark.AddSegment(side, -1.5, 2.5 * side, 0);
            mark.AddSegment(2.5 * side, 0, side, 1.5);
        }
        box.parts.push_back(std::move(mark));
    }
}

void CDPKTestAISTangent::Draw(SymbolBox& box) const {
    const TopoDS_Face& face = document.GetSketchFace();
    const EdgeCurve a = GetEdgeCurve(shapes[0], face), b = GetEdgeCurve(shapes[1], face);
    // A line goes first whichever shape it is. If both are lines, the second is treated as the
    // curve.
    if (a.GetType() == GeomAbs_Line) return DrawTangentLine(box, a, b);
    if (b.GetType() == GeomAbs_Line) return DrawTangentLine(box, b, a);

    gp_Pnt2d place;
    gp_Vec2d way;
    if (const std::optional<Contact> contact = FindContact(a, b)) {
        place = contact->place;
        way = contact->way;
    } else {
        const auto [onA, onB] = NearestPoints(a, b);
        place = MidPoint2d(onA, onB);
        if (onA.Distance(onB) > samePlace) {
            box.AddSegment(onA.XY(), onB.XY());
            // GetNormal turns the gap by a right angle, so the mark runs as a common tangent
            // would, not across from one curve to the other.
            way = gp_Vec2d(onA, onB).GetNormal();
        } else {
            // The points are too close to give a direction, so the tangent of the first curve
            // serves. D1 also moves the place onto that curve.
            a.curve->D1(ProjectPointOnCurve(place, a.curve), place, way);
        }
    }
    AddParallelMark(box, place, way);
    for (const EdgeCurve& curve : {a, b}) {
        AddArcComplement(box, curve);
        AddCurveExtension(box, curve, place);
    }
}
