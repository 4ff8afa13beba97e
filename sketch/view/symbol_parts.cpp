/*
 * Builds the pieces from which constraint symbols are drawn: it finds points on edges and axes,
 * then adds segments, curves, arrow heads and text to a SymbolBox that the caller passes in. Edges
 * are reduced to an AxisLine, a line with a range of parameters, and the dimension, corner and
 * crossing functions work on that alone. Choices between two ends or sides compare against
 * `handDrawn`, so that small changes don't flip them. Arrow heads are parts of the box, and the
 * order in which they are added matters.
 */
#include "sketch/view/symbol_parts.h"

#include "sketch/adapter/arc_refits.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/view/paint.h"

#include <Geom2dAPI_ExtremaCurveCurve.hxx>
#include <Geom2d_Circle.hxx>
#include <Standard_Failure.hxx>

#include <algorithm>
#include <array>
#include <charconv>

namespace {

constexpr double parallelSine = 1e-6; // solved lines are parallel to about 1e-12 and would meet far away
constexpr double sameLine = 1e-6;
constexpr double arrowLength = 3;
constexpr double arrowAngle = 0.2;
constexpr double pastInfiniteEnd = 5;
constexpr double dimensionReach = 1.5;  // how far extension lines go
constexpr double dimensionLineAt = 0.9; // of that
constexpr double farCorner = 5;         // lengths of an edge

// Two strokes that open towards `way`.
void AddBarbs(SymbolBox& box, const gp_Pnt2d& tip, const gp_Dir2d& way, bool withShaft) {
    // The tip is the anchor and the strokes are relative to it, so the head keeps its size on the
    // screen while the tip follows the sketch. With length 3 and angle 0.2, each barb ends about
    // 2.94 along `way` and 0.6 aside.
    CDPKTestGraphic2dUnscalable head{tip.XY(), {}};
    const gp_Vec2d shaft = arrowLength * gp_Vec2d(way);
    if (withShaft) head.AddSegment({0, 0}, shaft.XY());
    for (const double turn : {arrowAngle, -arrowAngle}) head.AddSegment({0, 0}, shaft.Rotated(turn).XY());
    box.parts.push_back(std::move(head));
}

bool IsRound(const EdgeCurve& edge) { return edge.GetType() == GeomAbs_Circle || edge.GetType() == GeomAbs_Ellipse; }

// An infinite end is replaced by the point at parameter 0, so an edge without both ends yields
// that point twice.
std::array<gp_Pnt2d, 2> EndsOf(const EdgeCurve& edge) {
    return {edge.curve->Value(IsFiniteParameter(edge.first) ? edge.first : 0),
            edge.curve->Value(IsFiniteParameter(edge.last) ? edge.last : 0)};
}

} // namespace

// Points and directions ----------------------------------------------------------------------------------------------

gp_Pnt2d LeftmostPoint(const gp_Pnt2d& a, const gp_Pnt2d& b) {
    // The difference in x must exceed 5% of the distance to decide; otherwise the pair counts as
    // upright and the upper point is taken. From (0, 0) and (0.4, 10) the answer is (0.4, 10),
    // though the other lies further left.
    if (std::abs(b.X() - a.X()) > handDrawn * a.Distance(b)) return b.X() < a.X() ? b : a;
    return b.Y() >= a.Y() ? b : a;
}

gp_Pnt2d MidPoint2d(const gp_Pnt2d& a, const gp_Pnt2d& b) { return (a.XY() + b.XY()) / 2; }

gp_Pnt2d ShapeLocation(const TopoDS_Shape& shape, const CDPKTestDoc& document) {
    if (shape.ShapeType() == TopAbs_VERTEX) return document.GetVertexPoint2d(shape);
    return CurveLocation(GetEdgeCurve(shape, document.GetSketchFace()).Adaptor());
}

gp_Pnt2d NearestPointOnCurve(const gp_Pnt2d& point, const Handle(Geom2d_Curve) & curve) {
    return curve->Value(ProjectPointOnCurve(point, curve));
}

std::pair<gp_Pnt2d, gp_Pnt2d> NearestPoints(const EdgeCurve& a, const EdgeCurve& b) {
    // Starting with a real pair of ends means there is an answer even if the search below fails or
    // finds nothing.
    std::pair<gp_Pnt2d, gp_Pnt2d> nearest(EndsOf(a)[0], EndsOf(b)[0]);
    const auto take = [&](const gp_Pnt2d& onA, const gp_Pnt2d& onB) {
        // A later pair must be closer by more than `rounding`, so ends win over extrema that
        // merely equal them. Extrema may also be the largest distances; this comparison drops
        // those.
        if (onA.Distance(onB) < nearest.first.Distance(nearest.second) - rounding) nearest = {onA, onB};
    };
    for (const gp_Pnt2d& endA : EndsOf(a))
        for (const gp_Pnt2d& endB : EndsOf(b)) take(endA, endB);
    try {
        const Geom2dAPI_ExtremaCurveCurve extrema(a.curve, b.curve, a.first, a.last, b.first, b.last);
        for (int i = 1; i <= extrema.NbExtrema(); ++i) {
            gp_Pnt2d onA, onB;
            extrema.Points(i, onA, onB);
            take(onA, onB);
        }
    } catch (const Standard_Failure&) {
        // The ends will do.
    }
    return nearest;
}

gp_XY NormalOf(const gp_Pnt2d& a, const gp_Pnt2d& b) {
    const gp_XY way = b.XY() - a.XY();
    // Turning the direction upwards first makes the result independent of the order of the points.
    // From (3, 4) comes (-0.8, 0.6), from (-3, 4) comes (0.8, 0.6). The points must differ,
    // because the direction is divided by its length.
    const gp_XY up = (way.Y() < 0 ? -way : way) / way.Modulus();
    return up.X() < -handDrawn ? gp_XY(up.Y(), -up.X()) : gp_XY(-up.Y(), up.X());
}

AxisLine AxisLine::Bounded(double otherwiseFirst, double otherwiseLast) const {
    AxisLine bounded = *this;
    if (!IsFiniteParameter(first)) bounded.first = otherwiseFirst;
    if (!IsFiniteParameter(last)) bounded.last = otherwiseLast;
    return bounded;
}

bool AxisLine::IsFirstNearer(const gp_Pnt2d& point) const {
    // The last end is preferred: the first must be closer by more than 5% of the line's length. On
    // a line from 0 to 10, a point at 4.7 selects the first end, one at 4.8 the last.
    return At(first).Distance(point) < At(last).Distance(point) - handDrawn * (last - first);
}

gp_Pnt2d AxisLine::NearerEnd(const gp_Pnt2d& point) const {
    // One infinite end is enough to come here, and FartherEnd does the same, so both then answer
    // the same point, past the projection in the direction of the axis.
    if (!IsBounded()) return At(ParameterOf(point) + pastInfiniteEnd);
    return At(IsFirstNearer(point) ? first : last);
}

gp_Pnt2d AxisLine::FartherEnd(const gp_Pnt2d& point) const {
    if (!IsBounded()) return At(ParameterOf(point) + pastInfiniteEnd);
    return At(IsFirstNearer(point) ? last : first);
}

std::optional<AxisLine> GetEdgeAxisLine(const TopoDS_Shape& edge, const CDPKTestDoc& document) {
    if (edge.ShapeType() != TopAbs_EDGE) return std::nullopt;
    const EdgeCurve curve = GetEdgeCurve(edge, document.GetSketchFace());
    const Geom2dAdaptor_Curve adaptor = curve.Adaptor();
    // The part of a conic's axis that stands under the arc and its apex.
    const auto underArc = [&](const gp_Ax2d& axis) {
        // The range is empty at first because ParameterOf needs only the axis. Parameter 0 of the
        // curve is the apex, and it is included even when the arc doesn't reach it: an arc whose
        // ends project to 1 and 4 from an apex at 0 gives 0 to 4.
        AxisLine line{axis, 0, 0, false};
        const double apex = line.ParameterOf(curve.curve->Value(0));
        const double from = line.ParameterOf(curve.curve->Value(curve.first));
        const double to = line.ParameterOf(curve.curve->Value(curve.last));
        line.first = std::min({apex, from, to});
        line.last = std::max({apex, from, to});
        return line;
    };
    switch (adaptor.GetType()) {
    case GeomAbs_Line:
        // The direction has unit length, so the edge's own parameters serve as distances along the
        // axis. They may be infinite; callers check IsBounded or use Bounded.
        return AxisLine{adaptor.Line().Position(), curve.first, curve.last, true};
    case GeomAbs_Ellipse: {
        const gp_Elips2d ellipse = adaptor.Ellipse();
        // The whole major axis, however short the elliptical arc is.
        return AxisLine{ellipse.XAxis(), -ellipse.MajorRadius(), ellipse.MajorRadius(), false};
    }
    case GeomAbs_Hyperbola:
        return underArc(adaptor.Hyperbola().XAxis());
    case GeomAbs_Parabola:
        return underArc(adaptor.Parabola().MirrorAxis());
    default:
        return std::nullopt;
    }
}

gp_Pnt2d OffsetPointLeft(const gp_Ax2d& axis, const gp_Pnt2d& point, double distance) {
    // Axes that point left by more than 5% are reversed, so that a level line gets its offset
    // above it either way. An upright axis isn't reversed: its left side depends on whether it
    // points up or down.
    const gp_Dir2d way = axis.Direction().X() < -handDrawn ? axis.Direction().Reversed() : axis.Direction();
    return point.XY() + distance * gp_XY(-way.Y(), way.X());
}

EndTowards FindEndTowards(const AxisLine& line, const AxisLine& other) {
    const gp_Pnt2d first = line.At(line.first), last = line.At(line.last);
    // Closeness is the sum of the distances to both ends of the other line, so all four ends must
    // be finite.
    const auto wayToOther = [&](const gp_Pnt2d& end) {
        return end.Distance(other.At(other.first)) + end.Distance(other.At(other.last));
    };
    // The last end wins unless it is worse by more than 5% of this line's length: by more than 0.5
    // for a length of 10. The side is -1 at the first end and 1 at the last, pointing out of the
    // line.
    if (wayToOther(last) > wayToOther(first) + rounding + handDrawn * (line.last - line.first)) return {first, -1};
    return {last, 1};
}

AxisCrossing Cross(const AxisLine& a, const AxisLine& b) {
    const gp_XY wayA = a.axis.Direction().XY(), wayB = b.axis.Direction().XY();
    const gp_XY between = b.axis.Location().XY() - a.axis.Location().XY();
    const double sine = wayA ^ wayB;
    // For parallel directions the division below would give a huge or undefined parameter.
    // `overlap` then says only that both lie on one infinite line, not that their ranges meet.
    if (std::abs(sine) < parallelSine) return {{}, std::abs(wayA ^ between) < sameLine};
    // Crossing both sides of the line equation with `wayB` leaves the parameter on `a`. For `a`
    // along x from the origin and `b` upwards through (3, -2), it is 3 / 1, hence (3, 0). The
    // ranges are ignored, so the point may lie outside both edges.
    return {a.At((between ^ wayB) / sine), false};
}

// Arrows and texts ---------------------------------------------------------------------------------------------------

void AddArrowHead(SymbolBox& box, const gp_Ax2d& axis, double parameter, int side, bool withShaft) {
    const gp_XY tip = axis.Location().XY() + parameter * axis.Direction().XY();
    AddBarbs(box, tip, side > 0 ? axis.Direction() : axis.Direction().Reversed(), withShaft);
}

void AddArrowPair(SymbolBox& box, const gp_Ax2d& axis, double from, double to) {
    const int inwards = from < to - rounding ? 1 : -1;
    // The two heads between the tips come first, their outward replacements after them in the same
    // order. VisibleParts of the box chooses between these pairs by position, so the order must
    // stay.
    AddArrowHead(box, axis, from, inwards, true);
    AddArrowHead(box, axis, to, -inwards, true);
    AddArrowHead(box, axis, from, -inwards, true);
    AddArrowHead(box, axis, to, inwards, true);
}

static std::pair<int, int> SideOf(const gp_XY& way) {
    // A component below 5% of the length counts as 0: (10, 0.3) gives (1, 0). The floor of
    // `rounding` makes a zero vector give (0, 0) instead of noise.
    const double least = std::max(handDrawn * way.Modulus(), rounding);
    const auto sign = [&](double part) { return std::abs(part) < least ? 0 : part > 0 ? 1 : -1; };
    return {sign(way.X()), sign(way.Y())};
}

static void SetText(SymbolBox& box, std::string text, const gp_Pnt2d& place, std::pair<int, int> side) {
    // Measured before the text is moved into the box, after which it could no longer be relied on.
    const double width = TextWidth(text);
    box.text = BoxText{std::move(text), place.XY(), side.first, side.second, width};
}

void SetText(SymbolBox& box, std::string text, const gp_Pnt2d& place, const gp_XY& side) {
    SetText(box, std::move(text), place, SideOf(side));
}

std::string ValueText(double value) {
    std::array<char, 32> text{};
    // Six significant digits without trailing zeros, whatever the locale: 12.5 stays "12.5" and
    // 1234567 becomes "1.23457e+06". The buffer has room for the longest such result.
    const auto end = std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::general, 6).ptr;
    return {text.data(), end};
}

void SetValueText(SymbolBox& box, double value, const gp_Pnt2d& place, const gp_Pnt2d& towards, const gp_Pnt2d& from,
                  bool across) {
    auto side = SideOf(towards.XY() - from.XY());
    if (across) {
        const auto [h, v] = side;
        // Opposite directions get the same side: level ones put the text above, upright ones to
        // the left, rising ones to the upper left and falling ones to the lower left. Coinciding
        // points count as rising.
        side = h == v ? std::pair(-1, 1) : h == 0 ? std::pair(-1, 0) : v == 0 ? std::pair(0, 1) : std::pair(-1, -1);
    }
    SetText(box, ValueText(value), place, side);
}

// Lines that lead to geometry ----------------------------------------------------------------------------------------

gp_Pnt2d AddLeader(SymbolBox& box, const gp_Pnt2d& point, const TopoDS_Shape& shape, const CDPKTestDoc& document) {
    if (shape.ShapeType() == TopAbs_VERTEX) {
        const gp_Pnt2d other = document.GetVertexPoint2d(shape);
        box.AddSegment(point.XY(), other.XY());
        return other;
    }
    const EdgeCurve curve = GetEdgeCurve(shape, document.GetSketchFace());
    // The projection is onto the whole curve, not just the edge, so the foot may lie outside the
    // edge's range; the branches below then draw what is needed to reach it.
    const double at = ProjectPointOnCurve(point, curve.curve);
    const gp_Pnt2d foot = curve.curve->Value(at);
    if (curve.GetType() == GeomAbs_Line) {
        if (at < curve.first) box.AddSegment(curve.curve->Value(curve.first).XY(), foot.XY());
        if (at > curve.last) box.AddSegment(curve.curve->Value(curve.last).XY(), foot.XY());
    } else if (IsRound(curve)) {
        // The foot is measured from the arc's start and compared with its sweep. For an arc from 0
        // to pi/2, a foot at pi lies in the gap, so the rest of the circle is drawn.
        if (AngleDifference(curve.first, at) > curve.last - curve.first) AddArcComplement(box, curve);
    } else {
        AddCurveExtension(box, curve, foot);
    }
    box.AddSegment(point.XY(), foot.XY());
    return foot;
}

void AddArcComplement(SymbolBox& box, const EdgeCurve& arc) {
    // The complement runs on from the arc's end to its start one turn later: 0 to pi/2 leaves pi/2
    // to 2 pi.
    if (IsRound(arc) && AnglesDiffer(arc.first, arc.last))
        box.curves.emplace_back(arc.curve, arc.last, arc.first + 2 * pi, true);
}

void AddCurveExtension(SymbolBox& box, const EdgeCurve& curve, const gp_Pnt2d& to) {
    if (IsRound(curve) || curve.curve->IsClosed() || !curve.IsBounded()) return;
    const double at = ProjectPointOnCurve(to, curve.curve);
    // Both ranges run upwards, whichever end is prolonged. A point within the edge's range adds
    // nothing.
    if (at < curve.first) box.curves.emplace_back(curve.curve, at, curve.first, true);
    if (at > curve.last) box.curves.emplace_back(curve.curve, curve.last, at, true);
}

bool AddCornerExtensions(SymbolBox& box, const gp_Pnt2d& corner, const AxisLine& a, const AxisLine& b) {
    const auto isFar = [&](const AxisLine& line) {
        return line.IsBounded() &&
               line.NearerEnd(corner).Distance(corner) > farCorner * std::abs(line.last - line.first);
    };
    // One near line is enough to go on, and an unbounded line never counts as far. A line of
    // length 2 is far when its nearer end is more than 10 from the corner. This comes before any
    // drawing, so false leaves the box unchanged.
    if (isFar(a) && isFar(b)) return false;
    for (const AxisLine* line : {&a, &b}) {
        const gp_Pnt2d end = line->NearerEnd(corner);
        if (end.Distance(corner) > 0 && !line->Covers(line->ParameterOf(corner))) box.AddSegment(corner.XY(), end.XY());
    }
    return true;
}

PointToLine AddPointToLineDimension(SymbolBox& box, const gp_Pnt2d& point, const AxisLine& line, int side,
                                    bool beside) {
    const double at = line.ParameterOf(point);
    const gp_Pnt2d foot = line.At(at);
    // A foot before the line's start leads further away from it, so that the prolonged line passes the foot.
    if (line.IsBounded() && at < line.first - dimensionLineAt * dimensionReach) side = -1;
    // `side` must be 1 or -1. A foot less than 1.35 before the start keeps its side, because a
    // dimension line beside it still lands on the edge: from -1 it goes to 0.35.
    const double reach = at + dimensionReach * side;
    gp_Pnt2d end = line.At(reach);
    PointToLine dimension{foot, {}, {}, end.XY() - foot.XY()};
    gp_XY& offset = dimension.offset;
    if (beside && point.Distance(foot) > 0) {
        dimension.from = point.XY() + dimensionLineAt * offset;
        dimension.to = foot.XY() + dimensionLineAt * offset;
    } else {
        // `end` must be moved before `offset` shrinks, since it uses the full length. The stubs
        // then go 0.15 past the dimension line, as they do in the other branch; `offset` refers
        // into the result, so callers get the shortened one.
        end = end.XY() - dimensionLineAt * offset;
        offset *= 1 - dimensionLineAt;
        dimension.from = point;
        dimension.to = foot;
    }
    box.AddSegment(point.XY(), point.XY() + offset);
    box.AddSegment(dimension.from.XY(), dimension.to.XY());
    // For an edge from 0 to 10 and a foot at 12, this line runs from 10 to 13.5 beside the point,
    // or to 12.15 otherwise.
    if (line.IsBounded() && !line.Covers(reach)) box.AddSegment(line.NearerEnd(end).XY(), end.XY());
    return dimension;
}

// Beside a thick edge, too, both strokes can be seen.
void AddParallelMark(SymbolBox& box, const gp_Pnt2d& place, const gp_Dir2d& direction) {
    const gp_XY half = 1.5 * direction.XY(), aside = 0.55 * gp_XY(-half.Y(), half.X());
    for (const gp_XY& shift : {aside, -aside}) {
        box.parts.push_back({place.XY(), {}});
        box.parts.back().AddSegment(shift + half, shift - half);
    }
}

gp_Pnt2d AddAngleArc(SymbolBox& box, double value, const gp_Pnt2d& centre, const gp_Pnt2d& from, const gp_Pnt2d& to,
                     double radius) {
    // The circle's parameter 0 lies in the direction of x, so the angles from atan2 below serve as
    // its parameters.
    const Handle(Geom2d_Circle) circle = new Geom2d_Circle(gp_Ax2d(centre, gp::DX2d()), radius);
    const auto angleOf = [&](const gp_Pnt2d& point) {
        const gp_XY way = point.XY() - centre.XY();
        const double angle = std::atan2(way.Y(), way.X());
        return angle < 0 ? angle + 2 * pi : angle;
    };
    double first = angleOf(from), last = angleOf(to);
    const double sweep = AngleDifference(first, last);
    // The value picks which of the two arcs is meant. With points at 0 and 90 degrees and a value
    // of 3 pi/2, the ends swap and the arc runs from 90 to 360. Near half a turn nothing swaps.
    if ((value < pi && sweep > pi + rounding) || (value > pi && sweep < pi - rounding)) std::swap(first, last);
    // Without this, an arc from 350 to 10 degrees would have its middle at 180 instead of 360, and
    // the text would stand opposite.
    if (last < first) last += 2 * pi;
    box.curves.emplace_back(circle, first, last);

    const auto addHead = [&](double angle, int side) {
        AddBarbs(box, circle->Value(angle), gp_Dir2d(-side * std::sin(angle), side * std::cos(angle)), false);
    };
    // Inward heads first, then outward ones, in the same order as AddArrowPair. They have no
    // shaft.
    addHead(first, 1);
    addHead(last, -1);
    addHead(first, -1);
    addHead(last, 1);
    return circle->Value((first + last) / 2);
}
