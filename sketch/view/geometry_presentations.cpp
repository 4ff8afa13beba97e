/*
 * Turns vertices and edges into presentations, each of which fills a box with marks, segments or
 * curves in sketch coordinates. MakeShapePresentation picks the class from the kind of shape and
 * curve, and answers null for the rest. Vertices and bounded lines take their points from the
 * document, while other edges keep their curve with its parameter range and draw from that. The
 * flags for previews and dashes go through to the common base class.
 */
#include "sketch/view/geometry_presentations.h"

#include "sketch/adapter/shapes.h"
#include "sketch/app/CDPKTestDoc.h"

namespace {

constexpr double markSize = 3; // millimetres
constexpr double previewMarkSize = 6;
// The least sweep, in radians, that an arc keeps, so that its range never becomes empty or
// negative.
constexpr double closestAngles = 1e-9;

class CDPKTestAISVertex : public CDPKTestAISShape {
public:
    CDPKTestAISVertex(const gp_Pnt2d& point, bool isPreview, bool isDashed)
        : CDPKTestAISShape(isPreview, isDashed), point_(point.XY()) {}

private:
    void Compute(CDPKTestGraphic2dDimensionBox& box) const override {
        box.marks.push_back({MarkKind::Plus, isPreview ? previewMarkSize : markSize, point_});
        box.surroundings = point_;
    }

    gp_XY point_;
};

// A line with two ends. It is drawn between the positions of its vertices, not from the parameters
// of its curve.
class CDPKTestAISLine : public CDPKTestAISShape {
public:
    CDPKTestAISLine(const gp_Pnt2d& from, const gp_Pnt2d& to, bool isPreview, bool isDashed)
        : CDPKTestAISShape(isPreview, isDashed), from_(from.XY()), to_(to.XY()) {}

private:
    void Compute(CDPKTestGraphic2dDimensionBox& box) const override {
        box.width = LineWidth::Thick;
        box.AddSegment(from_, to_);
    }

    gp_XY from_, to_;
};

// Other edges show the part of their curve that they cover.
class CDPKTestAISCurve : public CDPKTestAISShape {
public:
    CDPKTestAISCurve(const EdgeCurve& edge, bool isPreview, bool isDashed)
        : CDPKTestAISShape(isPreview, isDashed), edge(edge) {}

protected:
    void Compute(CDPKTestGraphic2dDimensionBox& box) const override {
        box.width = LineWidth::Thick;
        box.curves.emplace_back(edge.curve, edge.first, edge.last);
    }

    const EdgeCurve edge;
};

// A line without ends can't be given as a segment, so the box gets a location and a unit
// direction. The painter decides how far to draw it.
class CDPKTestAISInfiniteLine : public CDPKTestAISCurve {
    using CDPKTestAISCurve::CDPKTestAISCurve;

    void Compute(CDPKTestGraphic2dDimensionBox& box) const override {
        const gp_Lin2d line = edge.Adaptor().Line();
        box.width = LineWidth::Thick;
        box.line = {line.Location().XY(), line.Direction().XY()};
    }
};

class CDPKTestAISCircle : public CDPKTestAISCurve {
    using CDPKTestAISCurve::CDPKTestAISCurve;

    void Compute(CDPKTestGraphic2dDimensionBox& box) const override {
        const gp_Circ2d circle = edge.Adaptor().Circle();
        // A circle shrunk to a point would leave nothing to see, so a plus of fixed size stands
        // for it.
        if (circle.Radius() <= samePlace) {
            box.marks.push_back({MarkKind::Plus, markSize, circle.Location().XY()});
            return;
        }
        box.width = LineWidth::Thick;
        // Angles that don't differ mean the full turn, not an empty arc. It is then drawn from 0
        // to 2 pi, wherever the edge starts.
        box.isWholeCircle = !AnglesDiffer(edge.first, edge.last);
        if (box.isWholeCircle) {
            box.curves.emplace_back(edge.curve, 0, 2 * pi);
            return;
        }
        const double last = std::max(edge.last, edge.first + closestAngles);
        box.curves.emplace_back(edge.curve, edge.first, last);
        // The rest of the turn, from the arc's end round to its start: an arc from 0 to pi / 2
        // leaves pi / 2 to 2 pi. Using the corrected last makes both parts meet exactly.
        box.undrawn.emplace(edge.curve, last, edge.first + 2 * pi);
    }
};

// Serves the classes that take over the constructor of CDPKTestAISCurve, so that each case names
// only its class.
template <class Presentation>
std::unique_ptr<CDPKTestAISShape> Show(const EdgeCurve& edge, bool isPreview, bool isDashed) {
    return std::make_unique<Presentation>(edge, isPreview, isDashed);
}

} // namespace

std::unique_ptr<CDPKTestAISShape> MakeShapePresentation(const TopoDS_Shape& shape, const CDPKTestDoc& document,
                                                        bool isPreview, bool isDashed) {
    // Has to come first, as a null shape has no type to ask for.
    if (shape.IsNull()) return nullptr;
    if (shape.ShapeType() == TopAbs_VERTEX)
        return std::make_unique<CDPKTestAISVertex>(document.GetVertexPoint2d(shape), isPreview, isDashed);
    if (shape.ShapeType() != TopAbs_EDGE) return nullptr;
    const EdgeCurve edge = GetEdgeCurve(shape, document.GetSketchFace());
    switch (edge.GetType()) {
    case GeomAbs_Line: {
        if (!edge.IsBounded()) return Show<CDPKTestAISInfiniteLine>(edge, isPreview, isDashed);
        const std::vector<TopoDS_Shape> ends = CollectVertices(shape);
        // Both vertices are needed to place the segment, so a bounded line with fewer is not
        // shown.
        if (ends.size() < 2) return nullptr;
        return std::make_unique<CDPKTestAISLine>(document.GetVertexPoint2d(ends[0]), document.GetVertexPoint2d(ends[1]),
                                                 isPreview, isDashed);
    }
    case GeomAbs_Circle:
        return Show<CDPKTestAISCircle>(edge, isPreview, isDashed);
    case GeomAbs_Ellipse:
    case GeomAbs_Hyperbola:
    case GeomAbs_Parabola:
    case GeomAbs_BSplineCurve:
        return Show<CDPKTestAISCurve>(edge, isPreview, isDashed);
    default:
        return nullptr;
    }
}
