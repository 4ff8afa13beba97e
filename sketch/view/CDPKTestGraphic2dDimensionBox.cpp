/*
 * Turns a drawing kept in sketch units and millimetres into what the window shows, and tells where
 * it lies. Curves become chains of points that are kept until the zoom asks for a different
 * fineness. Texts and strokes are placed in pixels around their anchors, with y turned over
 * because window rows grow downwards. UpdateBounds has to run after the drawing is filled or
 * changed, since IsVisible relies on the bounds it stores.
 */
#include "sketch/view/CDPKTestGraphic2dDimensionBox.h"

#include <gp_Pnt2d.hxx>

#include <algorithm>

namespace {

constexpr int pieces = 12; // so that no turn hides between two points
// Limits the recursion: a curve has at most 12 * 4096 = 49152 pieces, however small the tolerance.
constexpr int halvings = 12;
constexpr double shortSymbol = 7.5; // millimetres between the first two parts
constexpr double farthestPart = 12; // millimetres from its place
constexpr double rowHeight = 4.2;   // millimetres

} // namespace

// Curves ------------------------------------------------------------------------------------------------------------

BoxCurve::BoxCurve(const Handle(Geom2d_Curve) & curve, double first, double last, bool isContinuation)
    : curve_(curve), first_(first), last_(last), isContinuation_(isContinuation) {
    for (int i = 0; i <= 4 * pieces; ++i) bounds_.Add(curve->Value(first + (last - first) * i / (4 * pieces)).XY());
}

// Each piece is halved until its middle lies on the line between its ends.
const std::vector<gp_XY>& BoxCurve::Follow(double tolerance) const {
    // Asked for 0.8, it stores 0.4 and serves the same points for 0.4 up to just below 6.4. Any
    // other tolerance refills the vector, to which earlier callers may still hold a reference.
    if (!points_.empty() && tolerance >= tolerance_ && tolerance < 16 * tolerance_) return points_;
    tolerance_ = tolerance / 2;
    points_.clear();
    const auto at = [this](double parameter) { return curve_->Value(parameter).XY(); };
    // Adds only the end of each piece, as its start is there already. p0 may refer into points_,
    // which push_back can move, so it must not be read after the first inner call.
    const auto follow = [&](const auto& self, double t0, const gp_XY& p0, double t1, const gp_XY& p1,
                            int left) -> void {
        const double t = (t0 + t1) / 2;
        const gp_XY middle = at(t);
        if (left > 0 && DistanceToSegment(middle, p0, p1) > tolerance_) {
            self(self, t0, p0, t, middle, left - 1);
            self(self, t, middle, t1, p1, left - 1);
        } else {
            points_.push_back(p1);
        }
    };
    points_.push_back(at(first_));
    for (int i = 0; i < pieces; ++i) {
        const double t0 = first_ + (last_ - first_) * i / pieces, t1 = first_ + (last_ - first_) * (i + 1) / pieces;
        follow(follow, t0, points_.back(), t1, at(t1), halvings);
    }
    return points_;
}

// Texts and parts ----------------------------------------------------------------------------------------------------

Bounds BoxText::InWindow(const ViewMapping& view) const {
    const double w = width * view.PixelsPerMillimetre(), h = textHeight * view.PixelsPerMillimetre();
    const double away = row * rowHeight * view.PixelsPerMillimetre();
    // Rows lead away from the place: upwards, or downwards for a text below it. A negative row
    // goes the opposite way.
    const gp_XY at = view.ToWindow(place) + gp_XY(0, vertical < 0 ? away : -away);
    // With horizontal 1, 0 and -1 the left edge is 0, w / 2 and w left of the place; with vertical
    // 1, 0 and -1 the lower edge is 0, h / 2 and h below it.
    const gp_XY lowerLeft(at.X() + (horizontal - 1) * w / 2, at.Y() - (vertical - 1) * h / 2);
    return {lowerLeft - gp_XY(0, h), lowerLeft + gp_XY(w, 0)};
}

std::vector<BoxSegment> CDPKTestGraphic2dUnscalable::InWindow(const ViewMapping& view) const {
    const gp_XY middle = view.ToWindow(anchor);
    const auto at = [&](const gp_XY& offset) {
        return middle + gp_XY(offset.X(), -offset.Y()) * view.PixelsPerMillimetre();
    };
    std::vector<BoxSegment> shown;
    shown.reserve(strokes.size());
    for (const BoxSegment& stroke : strokes) shown.push_back({at(stroke.from), at(stroke.to)});
    return shown;
}

std::vector<Bounds> CDPKTestGraphic2dDimensionBox::SmallSymbols(const ViewMapping& view) const {
    std::vector<Bounds> places;
    if (!isSymbol || text) return places;
    for (const BoxMark& mark : marks) places.push_back(mark.RoomInWindow(view));
    for (const CDPKTestGraphic2dUnscalable* part : VisibleParts(view)) {
        if (!part) continue;
        Bounds& place = places.emplace_back();
        for (const BoxSegment& stroke : part->InWindow(view)) place.Add(Bounds::Between(stroke.from, stroke.to));
    }
    return places;
}

std::array<const CDPKTestGraphic2dUnscalable*, 2>
CDPKTestGraphic2dDimensionBox::VisibleParts(const ViewMapping& view) const {
    if (parts.empty()) return {};
    if (parts.size() < 4) return {&parts[0], parts.size() > 1 ? &parts[1] : nullptr};
    const double gap = (parts[0].anchor - parts[1].anchor).Modulus() * view.PixelsPerUnit();
    // At 4 pixels per millimetre the limit is 30 pixels: anchors 29 apart switch to the second
    // pair, 30 apart keep the first.
    const int first = gap < shortSymbol * view.PixelsPerMillimetre() ? 2 : 0;
    return {&parts[first], &parts[first + 1]};
}

Bounds CDPKTestGraphic2dDimensionBox::GetOwnBounds() const {
    Bounds bounds;
    for (const BoxSegment& segment : segments) {
        bounds.Add(segment.from);
        bounds.Add(segment.to);
    }
    for (const BoxCurve& curve : curves)
        if (!curve.IsContinuation()) bounds.Add(curve.GetBounds());
    for (const BoxMark& mark : marks) bounds.Add(mark.place);
    if (line) bounds.Add(line->location);
    if (text) bounds.Add(text->place);
    for (const CDPKTestGraphic2dUnscalable& part : parts) bounds.Add(part.anchor);
    return bounds;
}

void CDPKTestGraphic2dDimensionBox::UpdateBounds() {
    bounds_ = GetOwnBounds();
    for (const BoxCurve& curve : curves) bounds_.Add(curve.GetBounds());
}

bool CDPKTestGraphic2dDimensionBox::IsVisible(const ViewMapping& view, const Bounds& visible) const {
    if (line) return true;
    // The text can stretch its whole width to one side: 20 millimetres in row 1 need a margin of
    // 24.2 instead of 12.
    const double aroundText = text ? text->width + std::abs(text->row) * rowHeight : 0;
    const double around = std::max(farthestPart, aroundText) * view.PixelsPerMillimetre();
    return !bounds_.IsEmpty() && bounds_.Meets(visible.Grown(around / view.PixelsPerUnit()));
}
