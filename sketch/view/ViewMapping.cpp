/*
 * Converts between rectangles, segments and views with plain arithmetic on coordinates. Changes of
 * the view's size go through Place, which limits it, and the scale is derived anew from window and
 * size at each call. Window sizes are kept at 1 or more so that this scale can't become zero.
 */
#include "sketch/view/ViewMapping.h"

#include <cmath>

// Beyond these, pixels and sketch units no longer fit into one number.
static constexpr double smallestSize = 1e-7;
static constexpr double largestSize = 1e12;

Bounds Bounds::Around(const gp_XY& centre, double halfWidth, double halfHeight) {
    const gp_XY half(halfWidth, halfHeight);
    return {centre - half, centre + half};
}

Bounds Bounds::Between(const gp_XY& a, const gp_XY& b) {
    Bounds bounds;
    bounds.Add(a);
    bounds.Add(b);
    return bounds;
}

// Side by side, the way is cut to the half plane inside.
bool Bounds::Clip(gp_XY& from, gp_XY& to) const {
    // Each side limits the fraction of the way that lies inside. From (-5, 5) to (5, 5) in a box
    // from 0 to 10, the left side gives -5 / -10 = 0.5, so the way starts at (0, 5).
    const gp_XY start = from, way = to - from;
    double first = 0, last = 1;
    const auto cut = [&](double towards, double room) {
        // A way parallel to this side never crosses it: it lies wholly within or wholly outside.
        if (towards == 0) return room >= 0;
        const double at = room / towards;
        if (towards > 0)
            last = std::min(last, at);
        else
            first = std::max(first, at);
        return first <= last;
    };
    if (!cut(-way.X(), start.X() - low.X()) || !cut(way.X(), high.X() - start.X()) ||
        !cut(-way.Y(), start.Y() - low.Y()) || !cut(way.Y(), high.Y() - start.Y()))
        return false;
    from = start + first * way;
    to = start + last * way;
    return true;
}

double DistanceToSegment(const gp_XY& point, const gp_XY& from, const gp_XY& to) {
    const gp_XY way = to - from;
    const double length = way.SquareModulus();
    // Both ends may coincide; then the distance to that point counts and nothing is divided by
    // zero.
    const double at = length > 0 ? std::clamp((point - from) * way / length, 0.0, 1.0) : 0;
    return (point - from - at * way).Modulus();
}

void ViewMapping::SetWindow(double width, double height, double pixelsPerMillimetre) {
    width_ = std::max(width, 1.0);
    height_ = std::max(height, 1.0);
    pixelsPerMillimetre_ = pixelsPerMillimetre;
}

void ViewMapping::Place(const gp_XY& centre, double size) {
    centre_ = centre;
    size_ = std::clamp(size, smallestSize, largestSize);
}

void ViewMapping::Zoom(const gp_XY& from, const gp_XY& to, double speed) {
    const double right = to.X() - from.X(), up = from.Y() - to.Y();
    const double way = std::abs(right) >= std::abs(up) ? right : up;
    // With speed 0.01, 100 pixels give factor 2; the same way back restores the size, unless it
    // was limited.
    const double factor = 1 + speed * std::abs(way);
    Place(centre_, way < 0 ? size_ * factor : size_ / factor);
}

void ViewMapping::ZoomAt(const gp_XY& pixel, double factor) {
    const gp_XY place = ToSketch(pixel);
    Place(centre_, size_ / factor);
    // The size must have changed already: this shift makes up for what the new scale did under the
    // pixel.
    centre_ += place - ToSketch(pixel);
}

void ViewMapping::Pan(const gp_XY& pixels) { centre_ += gp_XY(-pixels.X(), pixels.Y()) / PixelsPerUnit(); }

void ViewMapping::Fit(const Bounds& part) {
    if (part.IsEmpty()) return;
    const double unitsPerPixel = std::max(part.Width() / width_, part.Height() / height_);
    // In a window of 200 by 100, a part of 40 by 10 needs 0.2 units per pixel, so the size is 0.2
    // * 100 / 2 = 10.
    Place(part.Centre(), unitsPerPixel > 0 ? unitsPerPixel * std::min(width_, height_) / 2 : size_);
}
