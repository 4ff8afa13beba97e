#pragma once
// Where a place of the sketch lies in the window. The view knows its centre and its size: half of the window's shorter
// side in sketch units. Windows count pixels from the top left, sketches from their origin upwards.

#include <gp_XY.hxx>

#include <algorithm>
#include <limits>

// An upright rectangle; empty until something is added.
struct Bounds {
    gp_XY low{std::numeric_limits<double>::max(), std::numeric_limits<double>::max()};
    gp_XY high{std::numeric_limits<double>::lowest(), std::numeric_limits<double>::lowest()};

    static Bounds Around(const gp_XY& centre, double halfWidth, double halfHeight);
    static Bounds Between(const gp_XY& a, const gp_XY& b);

    bool IsEmpty() const { return low.X() > high.X(); }
    double Width() const { return high.X() - low.X(); }
    double Height() const { return high.Y() - low.Y(); }
    gp_XY Centre() const { return (low + high) / 2; }
    void Add(const gp_XY& point) {
        low.SetCoord(std::min(low.X(), point.X()), std::min(low.Y(), point.Y()));
        high.SetCoord(std::max(high.X(), point.X()), std::max(high.Y(), point.Y()));
    }
    void Add(const Bounds& other) {
        if (other.IsEmpty()) return;
        Add(other.low);
        Add(other.high);
    }
    Bounds Grown(double by) const { return {low - gp_XY(by, by), high + gp_XY(by, by)}; }
    bool Contains(const gp_XY& point) const {
        return point.X() >= low.X() && point.X() <= high.X() && point.Y() >= low.Y() && point.Y() <= high.Y();
    }
    bool Meets(const Bounds& other) const {
        return low.X() <= other.high.X() && other.low.X() <= high.X() && low.Y() <= other.high.Y() &&
               other.low.Y() <= high.Y();
    }
    // The part of the way between two points that lies inside; false: none.
    bool Clip(gp_XY& from, gp_XY& to) const;
};

double DistanceToSegment(const gp_XY& point, const gp_XY& from, const gp_XY& to);

class ViewMapping {
public:
    // Keeps centre and size.
    void SetWindow(double width, double height, double pixelsPerMillimetre);
    double GetWidth() const { return width_; }
    double GetHeight() const { return height_; }
    double PixelsPerMillimetre() const { return pixelsPerMillimetre_; }
    double PixelsPerUnit() const { return std::min(width_, height_) / 2 / size_; }

    gp_XY ToWindow(const gp_XY& place) const {
        const double scale = PixelsPerUnit();
        return {width_ / 2 + (place.X() - centre_.X()) * scale, height_ / 2 - (place.Y() - centre_.Y()) * scale};
    }
    gp_XY ToSketch(const gp_XY& pixel) const {
        const double scale = PixelsPerUnit();
        return {centre_.X() + (pixel.X() - width_ / 2) / scale, centre_.Y() - (pixel.Y() - height_ / 2) / scale};
    }
    Bounds VisiblePart() const { return Bounds::Between(ToSketch({0, 0}), ToSketch({width_, height_})); }

    const gp_XY& GetCentre() const { return centre_; }
    double GetSize() const { return size_; }
    void Place(const gp_XY& centre, double size);
    // A drag to the right or upwards enlarges.
    void Zoom(const gp_XY& from, const gp_XY& to, double speed);
    // The place under this pixel stays there.
    void ZoomAt(const gp_XY& pixel, double factor);
    void Pan(const gp_XY& pixels);
    // Shows this much of the sketch as large as it fits. A single point comes to the centre and the size stays.
    void Fit(const Bounds& part);

private:
    double width_ = 100;
    double height_ = 100;
    double pixelsPerMillimetre_ = 96 / 25.4;
    gp_XY centre_{0, 0};
    double size_ = 50;
};
