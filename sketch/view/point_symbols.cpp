// Small symbols at, or beside, the geometry that they bind.

#include "sketch/adapter/arc_refits.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/view/constraint_presentations.h"
#include "sketch/view/symbol_parts.h"

namespace {

// How far the centre of a ring lies from the middle between the points. It stays the same at every
// zoom.
constexpr double markDistance = 2.25; // millimetres
constexpr double ringSize = 3;

bool IsVertex(const TopoDS_Shape& shape) { return shape.ShapeType() == TopAbs_VERTEX; }

// Circles beside the middle between two points.
void AddRings(SymbolBox& box, const gp_Pnt2d& a, const gp_Pnt2d& b, std::initializer_list<double> sizes) {
    // Coinciding points have no normal, so the rings go diagonally up to the right. The halves add
    // up to 1 under the root, so the direction has unit length, and each coordinate moves by about
    // 1.59 mm.
    const gp_XY aside = a.Distance(b) > rounding ? NormalOf(a, b) : gp_XY(std::sqrt(0.5), std::sqrt(0.5));
    for (const double size : sizes)
        box.marks.push_back({MarkKind::Circle, size, MidPoint2d(a, b).XY(), markDistance * aside});
}

void AddPart(SymbolBox& box, const gp_Pnt2d& anchor, std::vector<BoxSegment> strokes) {
    box.parts.push_back({anchor.XY(), std::move(strokes)});
}

// Where a fixed object shows that it is fixed.
gp_Pnt2d FixedPlace(const TopoDS_Shape& shape, const CDPKTestDoc& document) {
    // A vertex is its own place. For an edge it depends on the curve: the middle of a line, a
    // vertex of a circle or ellipse, and halfway through the parameter range for other curves.
    if (IsVertex(shape)) return document.GetVertexPoint2d(shape);
    const EdgeCurve edge = GetEdgeCurve(shape, document.GetSketchFace());
    const std::vector<TopoDS_Shape> ends = CollectVertices(shape);
    switch (edge.GetType()) {
    case GeomAbs_Line:
        // Without two ends there is no middle, so the line's location stands in.
        if (!edge.IsBounded() || ends.size() < 2) return edge.Adaptor().Line().Location();
        return MidPoint2d(document.GetVertexPoint2d(ends[0]), document.GetVertexPoint2d(ends[1]));
    case GeomAbs_Circle:
    case GeomAbs_Ellipse:
        // A closed curve may have no vertex. The start of its parameter range is then used.
        return ends.empty() ? edge.curve->Value(edge.first) : document.GetVertexPoint2d(ends[0]);
    default:
        return edge.curve->Value((edge.first + edge.last) / 2);
    }
}

} // namespace

// Once the constraint holds, both locations coincide: the segment shrinks to nothing, and only the
// two rings beside the point remain to be seen.
void CDPKTestAISConcentric::Draw(SymbolBox& box) const {
    const gp_Pnt2d a = ShapeLocation(shapes[0], document), b = ShapeLocation(shapes[1], document);
    box.AddSegment(a.XY(), b.XY());
    AddRings(box, a, b, {ringSize / 2, ringSize});
}

void CDPKTestAISFix::Draw(SymbolBox& box) const {
    // The strokes below are offsets from this place, with x from 0 to 5 and y from 0 to -5, so the
    // symbol stands beside the geometry and doesn't cover it.
    const gp_Pnt2d place = FixedPlace(shapes[0], document);
    // An anchor.
    AddPart(box, place, {{{2.5, 0}, {2.5, -5}}, {{2, -0.5}, {3.3, -0.5}}, {{1, -1.5}, {4.3, -1.5}}});
    AddPart(box, place, {{{1, -4.5}, {4.3, -4.5}}, {{1, -4.5}, {0, -3.5}}, {{4, -4.5}, {5, -3.5}}});
}

void CDPKTestAISIncidence::Draw(SymbolBox& box) const {
    // Prefers a vertex as the start, because a leader needs a point to come from. Without one the
    // index is 0, which is why the other branch can take shapes[1].
    const int first = IsVertex(shapes[0]) || !IsVertex(shapes[1]) ? 0 : 1;
    const gp_Pnt2d point = ShapeLocation(shapes[first], document);
    gp_Pnt2d other;
    if (IsVertex(shapes[first])) {
        // The leader answers where it ends on the other shape, and the ring is placed by the
        // middle of that way.
        other = AddLeader(box, point, shapes[1 - first], document);
    } else {
        other = ShapeLocation(shapes[1], document);
        box.AddSegment(point.XY(), other.XY());
    }
    AddRings(box, point, other, {ringSize});
}

// The third shape must be the vertex in the middle; the first two are what it lies between. Each
// side gets a leader and the same mark halfway along it, so equal marks stand for equal distances.
void CDPKTestAISMidPoint::Draw(SymbolBox& box) const {
    const gp_Pnt2d middle = document.GetVertexPoint2d(shapes[2]);
    for (const int i : {0, 1}) {
        const gp_Pnt2d foot = AddLeader(box, middle, shapes[i], document);
        AddPart(box, MidPoint2d(middle, foot),
                {{{-1.7, -2}, {-1.7, 2}},
                 {{-1.5, -2}, {-1.5, 2}},
                 {{1.5, -2}, {1.5, 2}},
                 {{1.7, -2}, {1.7, 2}},
                 {{-1.5, 0}, {1.5, 0}},
                 {{0, -1}, {0, 1}},
                 {{-0.2, -0.5}, {-0.2, 0.5}},
                 {{0.2, -0.5}, {0.2, 0.5}}});
    }
}

void CDPKTestAISRadius::Draw(SymbolBox& box) const {
    constexpr double textDistance = 0.3;
    const EdgeCurve edge = GetEdgeCurve(shapes[0], document.GetSketchFace());
    const gp_Pnt2d centre = CurveLocation(edge.Adaptor()), end = edge.curve->Value(parameter_);
    // Has to come before the axis and the normal, which need two different points. Such a small
    // radius shows neither line nor text.
    if (centre.Distance(end) < samePlace) return;
    const gp_Ax2d way = MakeAxis2d(centre, end);
    box.AddSegment(centre.XY(), end.XY());
    for (const int side : {1, 1, -1, -1}) AddArrowHead(box, way, centre.Distance(end), side, true);

    // The text stands above the line.
    const gp_XY aside = textDistance * NormalOf(centre, end);
    SetText(box, letter_ + ValueText(value), MidPoint2d(centre, end).XY() + aside, aside);
    // The end was chosen by parameter_ and may lie beyond the arc. For an arc from 0 to 1.57, a
    // parameter of 3 is past its sweep and the rest of the circle is added; a parameter of 1 needs
    // nothing.
    if (AngleDifference(edge.first, parameter_) > edge.last - edge.first) AddArcComplement(box, edge);
}
