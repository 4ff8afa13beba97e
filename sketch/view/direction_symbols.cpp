// Symbols between the directions of straight edges, or of the main axes of conics.

#include "sketch/view/constraint_presentations.h"
#include "sketch/view/symbol_parts.h"

namespace {

constexpr double besideLine = 1.5;
// Counted to each side of the line's location, so such a line takes part with a length of 10.
constexpr double infiniteHalf = 5; // how much of an infinite line a symbol minds
constexpr double cornerSize = 3;   // millimetres

void AddAxis(SymbolBox& box, const AxisLine& line) {
    // A true line gets no segment here, as it may have no finite ends.
    if (!line.isTrueLine) box.AddSegment(line.At(line.first).XY(), line.At(line.last).XY());
}

// The other two sides of a small square in the corner.
void AddRightAngleMark(SymbolBox& box, const gp_XY& corner, gp_XY wayA, gp_XY wayB) {
    // Only the directions of the ways matter, but both need a length because it is divided by.
    wayA *= cornerSize / wayA.Modulus();
    wayB *= cornerSize / wayB.Modulus();
    for (const gp_XY& way : {wayA, wayB}) {
        box.parts.push_back({corner, {}});
        // Relative to the corner. With ways (3, 0) and (0, 3) the sides run from each of them to
        // (3, 3).
        box.parts.back().AddSegment(way, wayA + wayB);
    }
}

// The end that is farther from the corner, and the line prolonged there to the radius.
gp_Pnt2d ExtendToRadius(SymbolBox& box, const AxisLine& line, const gp_Pnt2d& corner, double radius) {
    const gp_Pnt2d end = line.FartherEnd(corner);
    const double at = line.ParameterOf(corner);
    // Parameters count lengths along the line, so the radius can be added directly. With the
    // corner at 0, the farther end at 4 and radius 6, the line is prolonged from 4 to 6. An end on
    // the negative side goes the other way.
    const gp_Pnt2d reached = line.At(line.ParameterOf(end) > at ? at + radius : at - radius);
    if (line.IsBounded()) box.AddSegment(end.XY(), reached.XY());
    return reached;
}

} // namespace

void CDPKTestAISAngleBase::Draw(SymbolBox& box) const {
    const std::optional<AxisLine> a = GetEdgeAxisLine(shapes[0], document), b = GetEdgeAxisLine(shapes[1], document);
    // Without both axis lines nothing is drawn, not even the edge that was found.
    if (!a || !b) return;
    AddAxis(box, *a);
    AddAxis(box, *b);
    const AxisCrossing crossing = Cross(*a, *b);
    // A crossing point alone isn't enough: the symbol may still decline it, and the edges are then
    // treated as lying apart.
    if (crossing.point && DrawAtIntersection(box, crossing.point->XY(), *a, *b)) return;

    const AxisLine first = a->Bounded(-infiniteHalf, infiniteHalf), second = b->Bounded(-infiniteHalf, infiniteHalf);
    const gp_Pnt2d start = first.At(first.first), end = first.At(first.last);
    const gp_Pnt2d left1 = LeftmostPoint(start, end);
    const gp_Pnt2d left2 = LeftmostPoint(second.At(second.first), second.At(second.last));
    const gp_Pnt2d middle1 = MidPoint2d(start, end);
    const gp_Pnt2d middle2 = MidPoint2d(second.At(second.first), second.At(second.last));
    // By default the way joins the leftmost points of both edges and the symbol stands halfway.
    Apart apart{left1.XY(), left2.XY(), MidPoint2d(left1, left2).XY(), middle1.XY(), middle2.XY(), left2.XY(), true};
    // On a common line there is no gap to span, so the symbol moves off the line and its way leads
    // back to the anchor.
    if (crossing.overlap) {
        apart.to = OverlapAnchor(LeftmostPoint(left1, left2).XY(), MidPoint2d(middle1, middle2).XY());
        apart.place = apart.from = OffsetPointLeft(first.axis, apart.to, besideLine).XY();
        // Takes the end of the first edge that left1 is not.
        apart.textFrom = (left1.Distance(start) == 0 ? end : start).XY();
        apart.across = false;
    }
    DrawApart(box, apart);
    box.AddSegment(apart.place, apart.middle1);
    box.AddSegment(apart.place, apart.middle2);
}

// The value counts from one line's direction to the other's. Where only one of them leads to the corner, that is the
// angle to the other line's continuation.
bool CDPKTestAISAngle::DrawAtIntersection(SymbolBox& box, const gp_XY& corner, const AxisLine& a,
                                          const AxisLine& b) const {
    // Compares the drawn angle and its supplement with the value, brings both legs to one radius
    // and then lays the arc between them.
    gp_Pnt2d endA = a.FartherEnd(corner), endB = b.FartherEnd(corner);
    double radiusA = endA.Distance(corner), radiusB = endB.Distance(corner);
    const double between = std::abs(gp_Vec2d(corner, endA).Angle(gp_Vec2d(corner, endB)));
    // Folds the value into 0 to pi, the range of between: 3 * pi / 2 becomes pi / 2.
    const double wanted = std::abs(std::remainder(value, 2 * pi));
    // With legs 60 degrees apart and a value of 120, the supplement fits exactly and is chosen.
    // The margin keeps the plain angle when both fit about equally, as near 90 degrees.
    if (std::abs(pi - between - wanted) < std::abs(between - wanted) - handDrawn) {
        const double radius = std::min(radiusA, radiusB) / 2;
        endA = corner + radius / radiusA * (endA.XY() - corner);
        // The minus puts this leg on the far side of the corner, where the next line draws the
        // continuation. Both legs end at half the shorter radius, so neither is prolonged below.
        endB = corner - radius / radiusB * (endB.XY() - corner);
        box.AddSegment(corner, endB.XY());
        radiusA = radiusB = radius;
    }
    // Only the shorter leg is prolonged, to the radius of the longer one. At equal radii neither
    // condition holds.
    if (radiusA < radiusB) endA = ExtendToRadius(box, a, corner, radiusB);
    if (radiusB < radiusA) endB = ExtendToRadius(box, b, corner, radiusA);
    const gp_Pnt2d place = AddAngleArc(box, value, corner, endA, endB, std::max(radiusA, radiusB));
    SetValueText(box, value, place, place, corner, false);
    return true;
}

void CDPKTestAISAngle::DrawApart(SymbolBox& box, const Apart& apart) const {
    const gp_Ax2d way = MakeAxis2d(apart.from, apart.to);
    // The position of the symbol along the way: half its length between edges, and 0 on a common
    // line, where from and place are the same point.
    const double at = (apart.place - apart.from) * way.Direction().XY();
    AddArrowHead(box, way, at, 1, false);
    AddArrowHead(box, way, at, -1, false);
    SetValueText(box, value, apart.place, apart.across ? apart.from : apart.middle1, apart.textFrom, apart.across);
}

bool CDPKTestAISPerpendicular::DrawAtIntersection(SymbolBox& box, const gp_XY& corner, const AxisLine& a,
                                                  const AxisLine& b) const {
    // When the corner can't be joined to the edges, false makes the base draw them apart.
    if (!AddCornerExtensions(box, corner, a, b)) return false;
    const auto wayAlong = [&](const AxisLine& line) {
        gp_Pnt2d end = line.NearerEnd(corner);
        // An edge that ends at the corner would give a way of almost no length, whose direction
        // means nothing; its other end shows where the edge leads.
        if (end.Distance(corner) < handDrawn * (line.last - line.first)) end = line.FartherEnd(corner);
        return end.XY() - corner;
    };
    AddRightAngleMark(box, corner, wayAlong(a), wayAlong(b));
    return true;
}

void CDPKTestAISPerpendicular::DrawApart(SymbolBox& box, const Apart& apart) const {
    const gp_XY way1 = apart.middle1 - apart.place, way2 = apart.middle2 - apart.place;
    // AddRightAngleMark divides by both lengths, so a middle that falls on the place means no
    // mark.
    if (way1.Modulus() > rounding && way2.Modulus() > rounding) AddRightAngleMark(box, apart.place, way1, way2);
}

void CDPKTestAISAngleOX::Draw(SymbolBox& box) const {
    const std::optional<AxisLine> edge = GetEdgeAxisLine(shapes[0], document);
    if (!edge) return;
    AddAxis(box, *edge);
    AxisLine line = *edge;
    // Refers into line.axis, so it turns around with the Reverse below.
    const gp_Dir2d& way = line.axis.Direction();
    // Multiples of pi count as level, whichever way the edge runs.
    const auto isLevel = [](double turn) { return std::abs(std::remainder(turn, pi)) <= rounding; };
    if (isLevel(gp::DX2d().Angle(way)) || isLevel(value)) return DrawOnParallel(box, line);

    const auto isOff = [&](const gp_Dir2d& to) {
        return std::abs(std::remainder(gp::DX2d().Angle(to) - value, 2 * pi));
    };
    // An edge may run either way. The direction whose angle is nearer to the value is taken,
    // compared over a full turn.
    if (isOff(way.Reversed()) < isOff(way)) {
        line.axis.Reverse();
        // Turning the axis negates and swaps the parameters: 2 to 7 becomes -7 to -2. The exchange
        // reads the old first before it is overwritten.
        line.first = -std::exchange(line.last, -line.first);
    }
    // The vertex of the angle is the edge's start after any turning, or the axis location where
    // there is no finite start.
    const gp_Pnt2d base = IsFiniteParameter(line.first) ? line.At(line.first) : line.axis.Location();
    const gp_Pnt2d end = line.FartherEnd(base);
    const double radius = base.Distance(end);
    const gp_Pnt2d place = AddAngleArc(box, value, base, end, base.XY() + gp_XY(radius, 0), radius);
    // Half as long again as the radius, so the x direction shows beyond the arc.
    box.AddSegment(base.XY(), base.XY() + gp_XY(1.5 * radius, 0));
    SetValueText(box, value, place, place, base, false);
}

// A line that can't be told from the x axis, or has to lie there, gets a double arrow to a piece of it below.
void CDPKTestAISAngleOX::DrawOnParallel(SymbolBox& box, const AxisLine& line) const {
    constexpr double half = 2.25;
    // These serve a line without bounds; a bounded one replaces both.
    gp_Pnt2d on = line.axis.Location(), end = line.At(half);
    if (line.IsBounded()) {
        on = LeftmostPoint(line.At(line.first), line.At(line.last));
        end = MidPoint2d(line.At(line.first), line.At(line.last));
    }
    // From (0, 0), the symbol stands at (0, -2.25) and the piece of the x axis runs from (0, -4.5)
    // to (4.5, -4.5). Leads join the symbol to the edge and to the middle of that piece.
    const gp_XY below = on.XY() - gp_XY(0, 2 * half), place = on.XY() - gp_XY(0, half);
    const gp_Ax2d down(on, gp_Dir2d(0, -1));
    AddArrowHead(box, down, half, 1, false);
    AddArrowHead(box, down, half, -1, false);
    box.AddSegment(place, end.XY());
    box.AddSegment(place, below + gp_XY(half, 0));
    box.AddSegment(below, below + gp_XY(2 * half, 0));
    SetValueText(box, value, place, on, below, true);
}

void CDPKTestAISParallel::Draw(SymbolBox& box) const {
    const std::optional<AxisLine> a = GetEdgeAxisLine(shapes[0], document), b = GetEdgeAxisLine(shapes[1], document);
    if (!a || !b) return;
    AddAxis(box, *a);
    AddAxis(box, *b);
    // The finite pieces serve only to find middles and ends; the crossing and the gap below use
    // the lines as they were.
    const AxisLine first = a->Bounded(), second = b->Bounded();
    const auto middle = [](const AxisLine& line) { return MidPoint2d(line.At(line.first), line.At(line.last)); };
    if (Cross(*a, *b).overlap) {
        const gp_Pnt2d between = MidPoint2d(middle(first), middle(second));
        // Edges on one line have no gap, so the mark goes beside the point between their middles.
        AddParallelMark(box, OffsetPointLeft(first.axis, between, besideLine / 2), first.axis.Direction());
        return;
    }
    const EndTowards end = FindEndTowards(first, second);
    // Measures the gap from an end of the first edge to the second line, and the mark goes to its
    // middle.
    const PointToLine gap = AddPointToLineDimension(box, end.point, *b, end.side, true);
    AddParallelMark(box, MidPoint2d(gap.from, gap.to), second.axis.Direction());
}

void CDPKTestAISHorzVert::Draw(SymbolBox& box) const {
    const std::optional<AxisLine> line = GetEdgeAxisLine(shapes[0], document);
    if (!line) return;
    AddAxis(box, *line);
    const gp_Pnt2d anchor =
        line->IsBounded() ? MidPoint2d(line->At(line->first), line->At(line->last)) : line->axis.Location();
    const gp_Pnt2d place = OffsetPointLeft(line->axis, anchor, besideLine);
    // The last argument points away from the edge.
    SetText(box, std::string(1, letter_), place, place.XY() - anchor.XY());
    // Has to follow SetText, which provides the text. The picker then reports it as a letter, and
    // pointing inside it doesn't count as pointing at a value.
    box.text->isLetter = true;
    // Lets the edge's middle, or the line's location, be picked as surroundings though nothing is
    // drawn there for it.
    box.surroundings = anchor.XY();
}
