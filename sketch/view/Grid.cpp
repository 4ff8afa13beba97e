/*
 * Rounds places to the crossings of a grid and works out which lines, circles or points of it a
 * view has to draw. Both jobs go over to the grid's own directions around its origin, count in
 * whole steps there, and turn the result back. Snapping uses the true steps while drawing may
 * widen them, so a place can snap to a crossing that isn't drawn. Steps and divisions must be
 * above zero, as the IsUsable methods demand: they are divided by, and a step of zero would never
 * grow wide enough to end the search for a visible one.
 */
#include "sketch/view/Grid.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double smallestGap = 6; // pixels between two lines

// Turns around zero by radians, from the x axis towards the y axis; a negative angle undoes it.
gp_XY Turned(const gp_XY& way, double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    return {c * way.X() - s * way.Y(), s * way.X() + c * way.Y()};
}

// Halves go away from zero: with a step of 1, 2.5 becomes 3 and -2.5 becomes -3.
double RoundTo(double value, double step) { return std::round(value / step) * step; }

// The step itself, or the smallest tenfold of it that leaves room between the lines.
double VisibleStep(double step, const ViewMapping& view) {
    while (step * view.PixelsPerUnit() < smallestGap) step *= 10;
    // At 0.5 pixels for each unit, a step of 1 grows to 10, which is 5 pixels and still too close,
    // and then to 100.
    return step;
}

// Takes the whole number of a line counted from the origin, negative ones too. It counts visible
// steps, so after widening every tenth of the remaining lines stands out.
bool IsTenth(double number) { return std::fmod(number, 10) == 0; }

} // namespace

void Grid::Activate(Type type, DrawMode mode) {
    isActive_ = true;
    type_ = type;
    mode_ = mode;
}

gp_XY Grid::Snap(const gp_XY& place) const {
    if (!isActive_) return place;
    if (type_ == Type::Rectangular) {
        const gp_XY origin(rectangular.x, rectangular.y);
        // Rounding works only along the axes, so the grid's angle is taken out first and put back
        // afterwards.
        const gp_XY inside = Turned(place - origin, -rectangular.angle);
        return origin + Turned({RoundTo(inside.X(), rectangular.xStep), RoundTo(inside.Y(), rectangular.yStep)},
                               rectangular.angle);
    }
    const gp_XY origin(circular.x, circular.y), way = place - origin;
    const double radius = RoundTo(way.Modulus(), circular.radiusStep);
    // The angle counts from the first ray. With the default values, (9, 8) is 12.04 from the
    // centre at about 41.6 degrees and snaps to radius 10 at 45 degrees. Within half a step of the
    // centre the radius becomes 0, and the angle no longer matters.
    const double angle =
        RoundTo(std::atan2(way.Y(), way.X()) - circular.angle, 2 * std::numbers::pi / circular.divisions);
    return origin + Turned({radius, 0}, angle + circular.angle);
}

GridPicture Grid::Show(const ViewMapping& view) const {
    if (!isActive_) return {};
    return type_ == Type::Rectangular ? ShowNet(view) : ShowCircles(view);
}

GridPicture Grid::ShowNet(const ViewMapping& view) const {
    const gp_XY origin(rectangular.x, rectangular.y);
    const double angle = rectangular.angle;
    const Bounds visible = view.VisiblePart();
    Bounds part; // in the grid's own directions
    // All four corners are needed: in a turned grid any of them may be the outermost. The part
    // then covers the whole view, and somewhat more.
    for (const double x : {visible.low.X(), visible.high.X()})
        for (const double y : {visible.low.Y(), visible.high.Y()}) part.Add(Turned(gp_XY(x, y) - origin, -angle));

    const double dx = VisibleStep(rectangular.xStep, view), dy = VisibleStep(rectangular.yStep, view);
    const double left = std::ceil(part.low.X() / dx), right = std::floor(part.high.X() / dx);
    const double lower = std::ceil(part.low.Y() / dy), upper = std::floor(part.high.Y() / dy);
    const auto at = [&](double x, double y) { return origin + Turned({x, y}, angle); };
    GridPicture picture;
    if (mode_ == DrawMode::Points) {
        for (double i = left; i <= right; ++i)
            for (double j = lower; j <= upper; ++j) picture.points.push_back(at(i * dx, j * dy));
        return picture;
    }
    // Each line crosses the whole part, so its ends lie on or beyond the edge of the view.
    for (double i = left; i <= right; ++i)
        picture.lines.push_back({at(i * dx, part.low.Y()), at(i * dx, part.high.Y()), IsTenth(i)});
    for (double j = lower; j <= upper; ++j)
        picture.lines.push_back({at(part.low.X(), j * dy), at(part.high.X(), j * dy), IsTenth(j)});
    return picture;
}

GridPicture Grid::ShowCircles(const ViewMapping& view) const {
    const gp_XY origin(circular.x, circular.y);
    const Bounds visible = view.VisiblePart();
    double farthest = 0;
    for (const double x : {visible.low.X(), visible.high.X()})
        for (const double y : {visible.low.Y(), visible.high.Y()})
            farthest = std::max(farthest, (gp_XY(x, y) - origin).Modulus());
    // The visible place closest to the centre, which is the centre itself when it is in view.
    // Smaller circles than this can't reach the view, nor can any beyond the farthest corner.
    const gp_XY nearest(std::clamp(origin.X(), visible.low.X(), visible.high.X()),
                        std::clamp(origin.Y(), visible.low.Y(), visible.high.Y()));
    const double step = VisibleStep(circular.radiusStep, view);
    // Circle 0 would have no radius. With a step of 10, a view between 25 and 58 from the centre
    // gets circles 3 to 5.
    const double first = std::max(1.0, std::ceil((nearest - origin).Modulus() / step));
    const double last = std::floor(farthest / step);

    // More rays than pixels between them can't be told apart.
    const double room = 2 * std::numbers::pi * farthest * view.PixelsPerUnit() / smallestGap;
    // It is all rays or none. With the farthest corner at 628 pixels around, there is room for 104
    // rays, so 8 divisions are drawn and 360 are not.
    const int rays = circular.divisions <= room ? circular.divisions : 0;
    GridPicture picture;
    const auto at = [&](double radius, int ray) {
        return origin + Turned({radius, 0}, circular.angle + 2 * std::numbers::pi * ray / circular.divisions);
    };
    if (mode_ == DrawMode::Points) {
        picture.points.push_back(origin);
        // A circle in range may have just a short arc in view, so each point is checked by itself.
        for (double i = first; i <= last; ++i)
            for (int ray = 0; ray < rays; ++ray)
                if (const gp_XY point = at(i * step, ray); visible.Contains(point)) picture.points.push_back(point);
        return picture;
    }
    for (double i = first; i <= last; ++i) picture.circles.push_back({origin, i * step, IsTenth(i)});
    for (int ray = 0; ray < rays; ++ray) picture.lines.push_back({origin, at(farthest, ray), false});
    return picture;
}
