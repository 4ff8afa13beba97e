/*
 * Measures how far one pixel lies from the drawn pieces of a dimension box and keeps the best
 * candidate. PickAt hands each piece to a Pointer, whose Meet methods bring the distance to pixels
 * and replace the held Pick only with a smaller one, so part precedence decides first and distance
 * second. PickInside works without a Pointer: it tests the pieces against a rectangle and stops at
 * the first that qualifies. Geometry is tested in sketch units, while marks, strokes and texts are
 * tested in window pixels.
 */
#include "sketch/view/Picker.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double tolerance = 3;          // pixels
constexpr double curveTolerance = 0.5;   // pixels
constexpr double surroundingsSize = 3;   // sketch units
// Keeps the surroundings from growing on the screen without end when the view is enlarged.
constexpr double widestSurroundings = 5; // millimetres: a rectangle may begin close to a point

// Clamping leaves a point inside unchanged, so the distance is exactly 0 there; MeetText relies on
// that.
double DistanceToBounds(const gp_XY& point, const Bounds& bounds) {
    const gp_XY nearest(std::clamp(point.X(), bounds.low.X(), bounds.high.X()),
                        std::clamp(point.Y(), bounds.low.Y(), bounds.high.Y()));
    return (point - nearest).Modulus();
}

// All distances are measured in pixels.
class Pointer {
public:
    Pointer(const ViewMapping& view, const gp_XY& pixel) : view_(view), pixel_(pixel), place_(view.ToSketch(pixel)) {}

    const Pick& GetPick() const { return pick_; }

    void Meet(PickedPart part, double distance) {
        // On a tie std::min returns its first argument, so the piece met earlier stays.
        if (distance <= tolerance) pick_ = std::min(pick_, Pick{part, distance});
    }
    void MeetSegment(PickedPart part, const gp_XY& from, const gp_XY& to) {
        Meet(part, DistanceToSegment(place_, from, to) * view_.PixelsPerUnit());
    }
    void MeetCurve(PickedPart part, const BoxCurve& curve) {
        // A cheap test before the curve is followed. The bounds grow by one pixel more than the
        // tolerance, since the followed points may stray a little from the curve.
        if (!curve.GetBounds().Grown((tolerance + 1) / view_.PixelsPerUnit()).Contains(place_)) return;
        const std::vector<gp_XY>& points = curve.Follow(curveTolerance / view_.PixelsPerUnit());
        // Starts just beyond the tolerance, so that Meet rejects a curve with fewer than two
        // points.
        double nearest = tolerance + 1;
        for (std::size_t i = 1; i < points.size(); ++i)
            nearest = std::min(nearest, DistanceToSegment(place_, points[i - 1], points[i]) * view_.PixelsPerUnit());
        Meet(part, nearest);
    }
    // Inside two marks the nearer one counts: of two points, or of a point and the ring beside it.
    void MeetMark(bool isSymbol, const BoxMark& mark) {
        const double half = mark.size / 2 * view_.PixelsPerMillimetre();
        const gp_XY centre = mark.InWindow(view_);
        const double distance = (pixel_ - centre).Modulus();
        // The square tested below reaches beyond the circle of radius half, so its corners and rim
        // count as Symbol for a constraint, but as Mark for a plain point.
        const PickedPart part = isSymbol && distance > half ? PickedPart::Symbol : PickedPart::Mark;
        // Doesn't go through Meet, because the distance kept is the one to the centre and may
        // exceed the tolerance. With half = 10, a pixel 12 to the right is 2 from the square and
        // is accepted with distance 12.
        if (DistanceToBounds(pixel_, Bounds::Around(centre, half, half)) <= tolerance)
            pick_ = std::min(pick_, Pick{part, distance});
    }
    void MeetStrokes(const CDPKTestGraphic2dUnscalable& part) {
        for (const BoxSegment& stroke : part.InWindow(view_))
            Meet(PickedPart::Symbol, DistanceToSegment(pixel_, stroke.from, stroke.to));
    }
    // Who points at a value means it, unless a point is right beneath the pointer.
    void MeetText(const BoxText& text) {
        const double distance = DistanceToBounds(pixel_, text.InWindow(view_));
        // Entering the tolerance as distance lets a point less than 3 pixels away win, while a
        // mark centre farther off loses to the value.
        if (distance == 0 && !text.isLetter) Meet(PickedPart::Mark, tolerance);
        Meet(text.isLetter ? PickedPart::Letter : PickedPart::Symbol, distance);
    }
    void MeetLine(const BoxLine& line) {
        const gp_XY direction = line.direction / line.direction.Modulus();
        // The cross product with a unit direction is the distance to the endless line. The
        // direction must have a length, as it is divided by it.
        Meet(PickedPart::Curve, std::abs((place_ - line.location) ^ direction) * view_.PixelsPerUnit());
    }
    void MeetSurroundings(const gp_XY& centre) {
        const gp_XY way = place_ - centre;
        // At 4 pixels per millimetre and 10 per unit the limit is 5 * 4 / 10 = 2 units, so the
        // square reaches 1 unit to each side. At 1 pixel per unit the limit would be 20, and 3
        // units apply.
        const double size =
            std::min(surroundingsSize, widestSurroundings * view_.PixelsPerMillimetre() / view_.PixelsPerUnit());
        if (std::max(std::abs(way.X()), std::abs(way.Y())) <= size / 2)
            pick_ = std::min(pick_, Pick{PickedPart::Surroundings, way.Modulus() * view_.PixelsPerUnit()});
    }

private:
    const ViewMapping& view_;
    const gp_XY pixel_;
    // Computed once from pixel_, so the view must neither change nor go away while the Pointer is
    // in use.
    const gp_XY place_;
    Pick pick_;
};

// Takes the ends by value because Clip overwrites them.
bool Crosses(const Bounds& bounds, gp_XY from, gp_XY to) { return bounds.Clip(from, to); }

} // namespace

Pick PickAt(const CDPKTestGraphic2dDimensionBox& box, const ViewMapping& view, const gp_XY& pixel) {
    Pointer pointer(view, pixel);
    const PickedPart linePart = box.isSymbol ? PickedPart::Leader : PickedPart::Curve;
    for (const BoxSegment& segment : box.segments) pointer.MeetSegment(linePart, segment.from, segment.to);
    for (const BoxCurve& curve : box.curves) pointer.MeetCurve(linePart, curve);
    for (const BoxMark& mark : box.marks) pointer.MeetMark(box.isSymbol, mark);
    for (const CDPKTestGraphic2dUnscalable* part : box.VisibleParts(view))
        if (part) pointer.MeetStrokes(*part);
    if (box.line) pointer.MeetLine(*box.line);
    if (box.text) pointer.MeetText(*box.text);
    if (box.undrawn) pointer.MeetCurve(PickedPart::Surroundings, *box.undrawn);
    if (box.surroundings) pointer.MeetSurroundings(*box.surroundings);
    return pointer.GetPick();
}

bool PickInside(const CDPKTestGraphic2dDimensionBox& box, const ViewMapping& view, const Bounds& pixels) {
    // Window pixels count downwards, so the low corner becomes the upper one in the sketch;
    // Between sorts the coordinates again.
    const Bounds places = Bounds::Between(view.ToSketch(pixels.low), view.ToSketch(pixels.high));
    for (const BoxSegment& segment : box.segments)
        if (places.Contains(segment.from) && places.Contains(segment.to)) return true;
    for (const BoxCurve& curve : box.curves) {
        if (!curve.GetBounds().Meets(places)) continue;
        const std::vector<gp_XY>& points = curve.Follow(curveTolerance / view.PixelsPerUnit());
        const auto isInside = [&](const gp_XY& point) { return places.Contains(point); };
        if (std::all_of(points.begin(), points.end(), isInside)) return true;
        // An open curve has failed by now, since one of its points lies outside. A whole circle
        // goes on and needs only one piece that crosses the rectangle.
        if (!box.isWholeCircle) continue;
        for (std::size_t i = 1; i < points.size(); ++i)
            if (Crosses(places, points[i - 1], points[i])) return true;
    }
    for (const BoxMark& mark : box.marks)
        if (pixels.Meets(mark.RoomInWindow(view))) return true;
    for (const CDPKTestGraphic2dUnscalable* part : box.VisibleParts(view)) {
        if (!part) continue;
        for (const BoxSegment& stroke : part->InWindow(view))
            if (Crosses(pixels, stroke.from, stroke.to)) return true;
    }
    // The box's line, undrawn curve and surroundings take no part in this choice.
    return box.text && pixels.Meets(box.text->InWindow(view));
}
