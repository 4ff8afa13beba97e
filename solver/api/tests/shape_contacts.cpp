// Ellipses and curves touch: judged by walking round the shapes, never by the status alone.
#include "solver/api/tests/support/Sketch.h"

#include <algorithm>
#include <random>

namespace {

struct Place {
    double x, y;
};

// A wave y = 0.3*sin(x), a bowl y = x*x/4 and a closed egg, each in the frame of its curve.
double Wave(double t, int derivative) { return 0.3 * std::sin(t + derivative * M_PI / 2); }
double Bowl(double t, int derivative) {
    return derivative == 0 ? t * t / 4 : derivative == 1 ? t / 2 : derivative == 2;
}

// A graph over x: y takes x and the order asked for, 0 being the height itself, and x runs from
// first to last.
struct CurveShape {
    double (*y)(double, int);
    double first, last;
};
// Curve stores an index into this table as user data, 0 for the wave and 1 for the bowl. Answer
// and Walk mask it with & 1, so a third entry needs both masks widened.
constexpr CurveShape shapes[] = {{Wave, -6, 6}, {Bowl, -3, 3}};

// The context asks here for the shape of a curve, which is found by the user data of the object.
// What is handled returns 0; another request returns 1 and leaves data as it was.
int Answer(DPKContext context, DPKHandle curve, int32_t request, void* data) {
    const CurveShape& shape = shapes[reinterpret_cast<intptr_t>(DPKGetObjectUserData(context, curve)) & 1];
    if (request == DPK_REQUEST_RANGE) {
        *static_cast<DPKRangeRequest*>(data) = {shape.first, shape.last, 1};
        return 0;
    }
    if (request != DPK_REQUEST_CURVE_ALL) return 1;
    auto* ask = static_cast<DPKCurveRequest*>(data);
    const double t = ask->parameter;
    const double x[] = {t, 1, 0, 0};
    // Order i fills two slots, x and then y. The wave at t = 0 gives 0, 0, then 1, 0.3, then 0, 0,
    // then 0, -0.3, up to rounding.
    for (int i = 0; i < 4; ++i) {
        ask->values[2 * i] = x[i];
        ask->values[2 * i + 1] = shape.y(t, i);
    }
    return 0;
}

class ShapeContacts : public Sketch {
protected:
    // The base class has made a context by now; it is swapped for one that asks Answer about its
    // curves. Objects come after this, as their handles belong to one context.
    ShapeContacts() {
        DPKRemoveContext(context);
        context = DPKCreateContextWithCallback(1e-6, 1e-6, Answer);
    }

    DPKHandle Curve(double x, double y, double angle, int shape) {
        const double origin[] = {x, y}, direction[] = {std::cos(angle), std::sin(angle)};
        const DPKHandle curve = DPKCreateCurve(context, origin, direction);
        DPKSetObjectUserData(context, curve, reinterpret_cast<void*>(static_cast<intptr_t>(shape)));
        return curve;
    }

    // Points all along a circle, ellipse or curve.
    std::vector<Place> Walk(DPKHandle object) const {
        // The step limits how exact a check can be. With a radius of 4 neighbours lie at most 4 *
        // 2 * pi / 20000 = 0.0013 apart, and the distance to a point off the edge errs by about
        // the square of that, so 1e-5 is within reach.
        constexpr int steps = 20000;
        const int32_t kind = DPKGetObjectType(context, object);
        // These values fit a circle, with its radius in parameter 2. Other kinds hold a direction
        // in 2 and 3, and an ellipse its radii in 4 and 5. For a curve a and b don't matter, as x
        // and y are replaced below.
        double ux = 1, uy = 0, a = Param(object, 2), b = a;
        if (kind != DPK_CIRCLE) {
            const double length = std::hypot(Param(object, 2), Param(object, 3));
            ux = Param(object, 2) / length;
            uy = Param(object, 3) / length;
            a = Param(object, 4);
            b = Param(object, 5);
        }
        std::vector<Place> places;
        for (int i = 0; i <= steps; ++i) {
            double x = a * std::cos(2 * M_PI * i / steps), y = b * std::sin(2 * M_PI * i / steps);
            if (kind == DPK_CURVE) {
                const CurveShape& shape = shapes[reinterpret_cast<intptr_t>(DPKGetObjectUserData(context, object)) & 1];
                x = shape.first + (shape.last - shape.first) * i / steps;
                y = shape.y(x, 0);
            }
            // Turned first, then moved; the other order would turn the origin as well.
            places.push_back({X(object) + x * ux - y * uy, Y(object) + x * uy + y * ux});
        }
        return places;
    }
};

// The smallest and largest distance from a point.
std::pair<double, double> Extent(const std::vector<Place>& places, double x, double y) {
    std::pair<double, double> extent{1e300, 0};
    for (const Place& place : places) {
        const double distance = std::hypot(place.x - x, place.y - y);
        extent = {std::min(extent.first, distance), std::max(extent.second, distance)};
    }
    return extent;
}

// Nothing is removed between rounds, so later solves carry the earlier pairs along.
TEST_F(ShapeContacts, PointsLieOnShapes) {
    std::mt19937 random(1);
    std::uniform_real_distribution<> place(-2, 2), angle(0, 2 * M_PI);
    for (int i = 0; i < 60; ++i) {
        const DPKHandle shape = i % 3 == 0 ? Ellipse(place(random), place(random), std::cos(i), std::sin(i), 3, 1)
                                           : Curve(place(random), place(random), angle(random), i % 2);
        const DPKHandle point = Point(place(random), place(random));
        // On odd rounds the point has to come to a fixed shape, on even ones the shape has to move
        // or change for a fixed point.
        DPKCreateFixation(context, i % 2 ? shape : point);
        ASSERT_NE(DPKCreateIncidence(context, i % 4 ? point : shape, i % 4 ? shape : point), 0u);
        ExpectSolved();
        // Looser than elsewhere, because the point lies on the edge and may fall midway between
        // two places. With a radius of 3 these are up to 0.00094 apart, which leaves up to 0.00047
        // though the contact is exact.
        EXPECT_LT(Extent(Walk(shape), X(point), Y(point)).first, 1e-3) << i;
    }
}

// A circle outside stays outside, one inside stays inside, and neither crosses the ellipse.
TEST_F(ShapeContacts, EllipseAndCircleTouchFromTheSideTheyWereDrawnOn) {
    std::mt19937 random(2);
    std::uniform_real_distribution<> angle(0, 2 * M_PI), off(-0.2, 0.2);
    for (int i = 0; i < 40; ++i) {
        const double turn = angle(random), around = angle(random);
        const DPKHandle ellipse = Ellipse(1, 2, std::cos(turn), std::sin(turn), 4, 2);
        const bool isInside = i % 2;
        // Inside, the circle reaches 1 + 0.7 = 1.7 from the middle and fits within the smaller
        // radius of 2. Outside, its centre is beyond the larger radius of 4, though its edge may
        // overlap a little.
        const double away = isInside ? 1 : 6;
        const DPKHandle circle =
            Circle(1 + away * std::cos(around), 2 + away * std::sin(around), isInside ? 0.7 : 2.0 + off(random));
        DPKCreateFixation(context, ellipse);
        DPKCreateTangency(context, circle, ellipse);
        ExpectSolved();
        const auto [nearest, farthest] = Extent(Walk(ellipse), X(circle), Y(circle));
        // Right for both sides: a circle that touches without crossing, from within or without,
        // has the nearest place a radius away. One that crosses has places nearer than that.
        EXPECT_NEAR(nearest, Param(circle, 2), 1e-5) << i;
        const double dx = X(circle) - 1, dy = Y(circle) - 2;
        // The centre in the frame of the ellipse, divided by its radii. There the ellipse is the
        // unit circle, so a length below 1 is inside. The drawn numbers still hold because the
        // ellipse is fixed.
        const double u = (dx * std::cos(turn) + dy * std::sin(turn)) / 4,
                     v = (dy * std::cos(turn) - dx * std::sin(turn)) / 2;
        EXPECT_EQ(std::hypot(u, v) < 1, isInside) << i;
        DPKRemoveObject(context, ellipse);
        DPKRemoveObject(context, circle);
    }
}

// Drawn by a hand that is a little off; one may lie within the other, and just fit there.
TEST_F(ShapeContacts, EllipseAndCircleThatTouchDontCross) {
    constexpr int drawings = 300, dragSteps = 5;
    std::mt19937 random(5);
    const auto real = [&](double from, double to) { return std::uniform_real_distribution<>(from, to)(random); };
    // i counts accepted drawings and is raised further down; a rejected one is drawn anew from the
    // next random numbers.
    for (int i = 0; i < drawings;) {
        const double a = real(1, 3), b = a * real(0.4, 0.9), turn = real(0, 2 * M_PI), on = real(0, 2 * M_PI);
        const DPKHandle ellipse = Ellipse(0, 0, std::cos(turn), std::sin(turn), a, b);
        const auto places = Walk(ellipse);
        // Length of the tangent; divided by it, (b * cos(on), a * sin(on)) is the unit normal
        // pointing outward. With a = 2, on = 0 and r = 0.5 the centre lands at cu = 2.5 for odd i
        // and at 1.5 for even.
        const double speed = std::hypot(a * std::sin(on), b * std::cos(on)), r = real(0.3, 3);
        const double u = a * std::cos(on), v = b * std::sin(on), side = i % 2 ? r : -r;
        const double cu = u + side * b * std::cos(on) / speed, cv = v + side * a * std::sin(on) / speed;
        const double x = cu * std::cos(turn) - cv * std::sin(turn), y = cu * std::sin(turn) + cv * std::cos(turn);
        // Zero if they touch without crossing: the nearest place is a radius away when they lie
        // apart or the circle lies within, the farthest when the ellipse lies within the circle.
        const auto gap = [](const std::pair<double, double>& extent, double radius) {
            return std::min(std::abs(extent.first - radius), std::abs(extent.second - radius));
        };
        if (gap(Extent(places, x, y), r) > 1e-5) {
            DPKRemoveObject(context, ellipse); // it would cross elsewhere
            continue;
        }
        const double off = 0.03;
        const DPKHandle circle = Circle(x + real(-off, off), y + real(-off, off), r + real(-off, off));
        if (++i % 3 == 0) DPKCreateFixation(context, ellipse);
        DPKCreateTangency(context, ellipse, circle);
        ExpectSolved();
        EXPECT_LT(gap(Extent(Walk(ellipse), X(circle), Y(circle)), Param(circle, 2)), 1e-4) << i;
        for (int step = 0; step < dragSteps; ++step) {
            Drag(circle, 0.1, 0);
            EXPECT_LT(gap(Extent(Walk(ellipse), X(circle), Y(circle)), Param(circle, 2)), 1e-4) << i << ' ' << step;
        }
        DPKRemoveObject(context, ellipse);
        DPKRemoveObject(context, circle);
    }
}

// Even where they touch already, as long as one of them may grow or shrink.
TEST_F(ShapeContacts, CircleThatIsTooLargeForItsEllipseIsMadeToFit) {
    for (const double radius : {1.2, 1.5, 1.9}) {
        // The tops coincide at y = 1, so they touch as drawn. With a radius of 1.2 the bottom is
        // at -1.4, below the ellipse's -1, so they cross all the same.
        const DPKHandle ellipse = Ellipse(0, 0, 1, 0, 2, 1), circle = Circle(0, 1 - radius, radius);
        DPKCreateTangency(context, circle, ellipse);
        ExpectSolved();
        const auto [nearest, farthest] = Extent(Walk(ellipse), X(circle), Y(circle));
        EXPECT_LT(std::min(std::abs(nearest - Param(circle, 2)), std::abs(farthest - Param(circle, 2))), 1e-5);
        DPKRemoveObject(context, ellipse);
        DPKRemoveObject(context, circle);
    }
}

// Drawn across each other, and neither may change its size.
TEST_F(ShapeContacts, WhatIsTooLargeToLieInsideGoesOutside) {
    std::mt19937 random(7);
    const auto real = [&](double from, double to) { return std::uniform_real_distribution<>(from, to)(random); };
    for (int i = 0; i < 200; ++i) {
        const auto draw = [&] {
            const double turn = real(0, 2 * M_PI), a = real(1.3, 2), b = real(0.6, 1.1);
            const DPKHandle ellipse = Ellipse(real(-1, 1), real(-1, 1), std::cos(turn), std::sin(turn), a, b);
            DPKCreateMajorRadius(context, a, ellipse);
            DPKCreateMinorRadius(context, b, ellipse);
            return ellipse;
        };
        const DPKHandle ellipse = draw(), other = i % 2 ? draw() : Circle(real(-1, 1), real(-1, 1), real(0.5, 1.5));
        if (i % 2 == 0) DPKCreateRadius(context, Param(other, 2), other);
        DPKCreateTangency(context, ellipse, other);
        ExpectSolved();
        const Place centre{X(ellipse), Y(ellipse)};
        const double c = Param(ellipse, 2), s = Param(ellipse, 3), a = Param(ellipse, 4), b = Param(ellipse, 5);
        double least = 1e300, most = -1e300; // how far out of the ellipse the edge of the other lies
        for (const Place& place : Walk(other)) {
            const double x = place.x - centre.x, y = place.y - centre.y;
            const double side = std::hypot((x * c + y * s) / a, (y * c - x * s) / b) - 1;
            least = std::min(least, side);
            most = std::max(most, side);
        }
        // least is 0 when the other touches from outside or around, most when it touches from
        // within. If they cross, least is below 0 and most above it.
        EXPECT_LT(std::min(std::abs(least), std::abs(most)), 1e-5) << i;
        DPKRemoveObject(context, ellipse);
        DPKRemoveObject(context, other);
    }
}

// What can follow the hand, or slide, isn't deformed.
TEST_F(ShapeContacts, SizesStayInADrag) {
    constexpr double major = 3, minor = 1.5, radius = 1;
    for (const bool isOnLine : {true, false}) {
        SCOPED_TRACE(isOnLine);
        // Tilted like this the ellipse reaches 1.685 below its centre, so at 1.7 it all but
        // touches the line.
        const DPKHandle ellipse = Ellipse(0, 1.7, std::cos(0.3), std::sin(0.3), major, minor);
        const DPKHandle other = isOnLine ? Line(0, 0, 1, 0) : Circle(4.1, 1.9, radius);
        if (isOnLine) DPKCreateFixation(context, other);
        DPKCreateTangency(context, ellipse, other);
        ExpectSolved();
        const double x = X(ellipse), y = Y(ellipse);
        for (int step = 0; step < 20; ++step) ASSERT_EQ(Drag(ellipse, 0.2, 0), DPK_OK);
        ExpectAt(ellipse, x + 4, y);
        // Pressed into something fixed, it slides.
        for (int step = 0; step < 10 && isOnLine; ++step) ASSERT_EQ(Drag(ellipse, 0.1, -0.1), DPK_OK);
        if (isOnLine) {
            EXPECT_GT(X(ellipse), x + 4.8);
        }
        EXPECT_NEAR(Param(ellipse, 4), major, 1e-5);
        EXPECT_NEAR(Param(ellipse, 5), minor, 1e-5);
        const auto places = Walk(ellipse);
        if (isOnLine) {
            const auto isLower = [](const Place& a, const Place& b) { return a.y < b.y; };
            EXPECT_NEAR(std::min_element(places.begin(), places.end(), isLower)->y, 0, 1e-5);
        } else {
            EXPECT_NEAR(Param(other, 2), radius, 1e-5);
            EXPECT_NEAR(Extent(places, X(other), Y(other)).first, radius, 1e-5);
        }
    }
}

// However hard it is pressed against it.
TEST_F(ShapeContacts, EllipseIsDraggedTheSameWhereverItLies) {
    std::vector<double> directions;
    for (const double away : {0.0, 300.0}) {
        const DPKHandle ground = Line(away, -away, 1, 0), ellipse = Ellipse(away, 1 - away, 1, 0, 2, 1);
        DPKCreateFixation(context, ground);
        DPKCreateTangency(context, ellipse, ground);
        ExpectSolved();
        for (int step = 0; step < 10; ++step) ASSERT_EQ(Drag(ellipse, 0.1, -0.1), DPK_OK);
        EXPECT_NEAR(X(ellipse), away + 1, 0.02);
        directions.push_back(Param(ellipse, 3));
    }
    EXPECT_NEAR(directions[0], 0, 0.03);
    EXPECT_NEAR(directions[1], directions[0], 1e-4);
}

// The radii are free, so the contact could also be kept by squashing the ellipse as the hand goes
// down through the line. That and a jump to the far side are ruled out at each step.
TEST_F(ShapeContacts, DraggedEllipseStaysOnItsSideOfALineAndIsntFlattened) {
    std::mt19937 random(6);
    const auto real = [&](double from, double to) { return std::uniform_real_distribution<>(from, to)(random); };
    const DPKHandle ground = Line(0, 0, 1, 0);
    DPKCreateFixation(context, ground);
    for (int i = 0; i < 40; ++i) {
        const double turn = real(0, 2 * M_PI), way = real(-2.8, -0.3), step = i % 2 ? 0.2 : 0.05;
        const DPKHandle ellipse = Ellipse(0, 3.2, std::cos(turn), std::sin(turn), 3, 1.5);
        DPKCreateTangency(context, ellipse, ground);
        ExpectSolved();
        for (double gone = 0; gone < 5; gone += step) {
            Drag(ellipse, step * std::cos(way), step * std::sin(way));
            ASSERT_GT(Y(ellipse), 0) << i;
            ASSERT_GT(std::min(Param(ellipse, 4), Param(ellipse, 5)), 0.1) << i;
        }
        DPKRemoveObject(context, ellipse);
    }
}

// The centre is held and the radius is not, so the circle has to shrink with the point: 195 steps
// of 0.1 take 19.5 off 20.
TEST_F(ShapeContacts, APointOnACircleMakesItAsSmallAsWanted) {
    const DPKHandle circle = Circle(0, 0, 20), point = Point(20, 0);
    DPKCreateConcentric(context, FixedPoint(0, 0), circle);
    DPKCreateIncidence(context, point, circle);
    ExpectSolved();
    for (int step = 0; step < 195; ++step) ASSERT_EQ(Drag(point, -0.1, 0), DPK_OK);
    EXPECT_NEAR(Param(circle, 2), 0.5, 1e-5);
}

TEST_F(ShapeContacts, LinesTouchEllipsesAndCurves) {
    std::mt19937 random(3);
    std::uniform_real_distribution<> angle(0, 2 * M_PI), off(-0.3, 0.3);
    for (int i = 0; i < 40; ++i) {
        const double turn = angle(random);
        const DPKHandle shape = i % 2 ? Ellipse(0, 0, std::cos(turn), std::sin(turn), 3, 1.5) : Curve(0, 0, turn, 1);
        // The bowl is touched from below.
        const double along = i % 2 ? angle(random) : turn + off(random);
        const double distance = i % 2 ? 3.2 : 0.4;
        const DPKHandle line =
            Line(distance * std::sin(along), -distance * std::cos(along), std::cos(along), std::sin(along));
        DPKCreateFixation(context, shape);
        DPKCreateTangency(context, shape, line);
        ExpectSolved();
        double nearest = 1e300, farthest = -1e300;
        for (const Place& place : Walk(shape)) {
            // Signed distance from the line, positive to the left of its direction. The shape is
            // drawn on that side, so a nearest of 0 means it touches and doesn't cross.
            const double offset = (place.y - Y(line)) * Param(line, 2) - (place.x - X(line)) * Param(line, 3);
            nearest = std::min(nearest, offset);
            farthest = std::max(farthest, offset);
        }
        EXPECT_NEAR(nearest, 0, 1e-5) << i;
        EXPECT_GT(farthest, 0.1) << i;
        DPKRemoveObject(context, shape);
        DPKRemoveObject(context, line);
    }
}

TEST_F(ShapeContacts, TwoShapesTouchWithoutOverlap) {
    std::mt19937 random(4);
    std::uniform_real_distribution<> angle(0, 2 * M_PI), off(-0.15, 0.15);
    for (int i = 0; i < 40; ++i) {
        const double turn = angle(random);
        // The bowl hangs upside down with its top at (0, 2.5), and the second ellipse is drawn
        // above it.
        const DPKHandle first =
            i % 2 ? Ellipse(0, 0, std::cos(turn), std::sin(turn), 3, 2) : Curve(0, 2.5, M_PI + off(random), 1);
        const double around = i % 2 ? angle(random) : -M_PI / 2 + 5 * off(random) + M_PI;
        const double away = i % 2 ? 4.3 : 4.1;
        const DPKHandle second = Ellipse(away * std::cos(around), away * std::sin(around), 1, 0.3, 1.6, 1.2);
        DPKCreateFixation(context, first);
        DPKCreateTangency(context, first, second);
        ExpectSolved();
        // How deep the first reaches into the second, 0 when they touch.
        const double length = std::hypot(Param(second, 2), Param(second, 3));
        double deepest = 1e300;
        for (const Place& place : Walk(first)) {
            const double dx = place.x - X(second), dy = place.y - Y(second);
            const double u = (dx * Param(second, 2) + dy * Param(second, 3)) / length / Param(second, 4);
            const double v = (dy * Param(second, 2) - dx * Param(second, 3)) / length / Param(second, 5);
            // Below 0 as soon as a place of the first lies within the second, whose edge is the
            // unit circle in u and v.
            deepest = std::min(deepest, std::hypot(u, v) - 1);
        }
        EXPECT_NEAR(deepest, 0, 1e-5) << i;
        DPKRemoveObject(context, first);
        DPKRemoveObject(context, second);
    }
}

TEST_F(ShapeContacts, HeldContactStays) {
    const DPKHandle ellipse = Ellipse(0, 0, 1, 0, 4, 2), point = Point(3, 3);
    DPKCreateFixation(context, ellipse);
    const double angle = M_PI / 2;
    const DPKHandle references[] = {point, ellipse};
    const int32_t held = 2;
    // The general call also passes the angle of the contact and the value in held, which
    // DPKCreateIncidence has no arguments for.
    const DPKHandle incidence = DPKCreateObject(context, DPK_INCIDENCE, 100, 1, &angle, 2, references, 1, &held);
    ASSERT_NE(incidence, 0u);
    ExpectSolved();
    // Radii 4 and 2 at an angle of pi / 2 give (0, 2), so the point goes there and not to the
    // place nearest to (3, 3).
    ExpectAt(point, 0, 2);
    EXPECT_EQ(Edit(incidence, 0, 0), DPK_OK);
    ExpectSolved();
    ExpectAt(point, 4, 0);
    // Held at (4, 0) the point is 4 from the centre, and no place on the ellipse is nearer than 2.
    DPKCreateDistance(context, 1, point, FixedPoint(0, 0));
    EXPECT_FALSE(Solve() & DPK_STATUS_SATISFIED);
}

TEST_F(ShapeContacts, LinesTouchTheVertexThatIsNear) {
    for (const double turn : {0.0, 90.0, 180.0, 270.0})
        for (const double side : {0.0, 90.0, 180.0, 270.0}) {
            SCOPED_TRACE(testing::Message() << "ellipse turned by " << turn << ", line at " << side);
            const double a = turn * M_PI / 180, b = side * M_PI / 180;
            // 0.2 more than the radius that faces the line: 3 where the major axis points at it, 2
            // where the two are a quarter turn apart.
            const double distance = std::abs(std::cos(a - b)) > 0.5 ? 3.2 : 2.2;
            const DPKHandle ellipse = Ellipse(0, 0, std::cos(a), std::sin(a), 3, 2);
            const DPKHandle line = Line(distance * std::cos(b), distance * std::sin(b), -std::sin(b), std::cos(b));
            DPKCreateFixation(context, ellipse);
            DPKCreateTangency(context, line, ellipse);
            ExpectSolved();
            EXPECT_NEAR(Offset(ellipse, line), distance - 0.2, 5e-6);
        }
}

} // namespace
