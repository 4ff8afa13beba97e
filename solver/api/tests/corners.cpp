// Two shapes that touch, and a point on both: as at rounded corners. Judged by how the shapes run in the point.
#include "solver/api/DPKAuxilary.h"
#include "solver/api/tests/support/Sketch.h"

#include <array>
#include <random>

namespace {

class Corners : public Sketch {
protected:
    double Real(double from, double to) { return std::uniform_real_distribution<double>(from, to)(random); }

    struct Ray {
        double x, y, angle;
    };
    // A shape that passes the place in this direction.
    DPKHandle Draw(int32_t kind, const Ray& place) {
        if (kind == DPK_LINE) return Line(place.x, place.y, std::cos(place.angle), std::sin(place.angle));
        const double a = Real(1.5, 2.5), b = Real(0.8, 1.3), t = Real(-3, 3);
        Ray own{a * std::cos(t), b * std::sin(t), std::atan2(b * std::cos(t), -a * std::sin(t))};
        if (kind == DPK_CIRCLE) own = {a * std::cos(t), a * std::sin(t), t + M_PI / 2};
        if (kind == DPK_CURVE) own = {t * t / 4, t, std::atan2(1, t / 2)};
        const double turn = place.angle - own.angle, c = std::cos(turn), s = std::sin(turn);
        const double origin[] = {place.x - own.x * c + own.y * s, place.y - own.x * s - own.y * c}, axis[] = {c, s};
        if (kind == DPK_CIRCLE) return Circle(origin[0], origin[1], a);
        if (kind == DPK_ELLIPSE) return Ellipse(origin[0], origin[1], c, s, a, b);
        return DPKCreateCurveParabola(context, 1, origin, axis, -4, 4);
    }

    // How the shape runs where the point is, up to half a turn.
    double DirectionAt(DPKHandle shape, DPKHandle point) const {
        const int32_t kind = DPKGetObjectType(context, shape);
        const double x = X(point) - X(shape), y = Y(point) - Y(shape);
        if (kind == DPK_CIRCLE) return std::atan2(x, -y);
        const double turn = std::atan2(Param(shape, 3), Param(shape, 2)), c = std::cos(turn), s = std::sin(turn);
        if (kind == DPK_LINE) return turn;
        const double u = x * c + y * s, v = y * c - x * s;
        if (kind == DPK_CURVE) return turn + std::atan2(1, v / 2);
        return turn + std::atan2(u * std::pow(Param(shape, 5), 2), -v * std::pow(Param(shape, 4), 2));
    }

    struct Corner {
        DPKHandle shapes[2], point, incidences[2], tangency;
    };
    Corner DrawCorner(int32_t first, int32_t second) {
        constexpr double off = 0.05;
        Corner corner;
        for (const int i : {0, 1})
            corner.shapes[i] = Draw(i == 0 ? first : second, {Real(-off, off), Real(-off, off), Real(-off, off)});
        corner.point = Point(Real(-off, off), Real(-off, off));
        corner.tangency = DPKCreateTangency(context, corner.shapes[0], corner.shapes[1]);
        for (const int i : {0, 1}) corner.incidences[i] = DPKCreateIncidence(context, corner.point, corner.shapes[i]);
        // An arc has another end as well. Whole circles and ellipses would have to touch without crossing.
        DPKCreateIncidence(context, Point(Real(2, 3), Real(2, 3)), corner.shapes[0]);
        return corner;
    }
    double BendOf(const Corner& corner) const {
        return std::abs(
            std::sin(DirectionAt(corner.shapes[0], corner.point) - DirectionAt(corner.shapes[1], corner.point)));
    }

    template <class Check>
    void ForAllKinds(const Check& check) {
        constexpr int32_t kinds[] = {DPK_LINE, DPK_CIRCLE, DPK_ELLIPSE, DPK_CURVE};
        for (const int32_t first : kinds)
            for (const int32_t second : kinds) {
                if (first == DPK_LINE && second == DPK_LINE) continue;
                SCOPED_TRACE(testing::Message() << first << " and " << second);
                for (int i = 0; i < 20; ++i) {
                    const Corner corner = DrawCorner(first, second);
                    if (i % 2) DPKCreateFixation(context, corner.shapes[0]);
                    check(corner);
                }
            }
    }

    std::mt19937 random{1};
};

TEST_F(Corners, AreExact) {
    ForAllKinds([this](const Corner& corner) {
        ExpectSolved();
        EXPECT_LT(BendOf(corner), 1e-8);
        for (int step = 0; step < 5; ++step) ASSERT_EQ(Drag(corner.point, 0.1, 0.05), DPK_OK);
        EXPECT_LT(BendOf(corner), 1e-6);
        DPKRemoveObject(context, corner.shapes[0]);
        DPKRemoveObject(context, corner.shapes[1]);
    });
}

// The shapes go on touching when the point leaves one of them, or is removed, and meet in it again when it is back.
TEST_F(Corners, OutliveTheirPoint) {
    ForAllKinds([this](const Corner& corner) {
        ExpectSolved();
        DPKRemoveObject(context, corner.incidences[0]);
        ExpectSolved();
        for (int step = 0; step < 3; ++step) ASSERT_EQ(Drag(corner.point, 0.1, 0.1), DPK_OK);
        EXPECT_EQ(DPKGetObjectState(context, corner.tangency) & DPK_STATE_SATISFIED, DPK_STATE_SATISFIED);
        DPKCreateIncidence(context, corner.shapes[0], corner.point);
        ExpectSolved();
        EXPECT_LT(BendOf(corner), 1e-6); // less than that isn't worth moving what lies there
        DPKRemoveObject(context, corner.point);
        ExpectSolved();
        EXPECT_EQ(DPKGetObjectState(context, corner.tangency) & DPK_STATE_SATISFIED, DPK_STATE_SATISFIED);
        DPKRemoveObject(context, corner.shapes[0]);
        DPKRemoveObject(context, corner.shapes[1]);
    });
}

// The end of a segment is their common point, without any incidence on the segment's side.
TEST_F(Corners, SegmentsEndSmoothly) {
    for (const int32_t kind : {DPK_CIRCLE, DPK_ELLIPSE, DPK_CURVE})
        for (int i = 0; i < 20; ++i) {
            SCOPED_TRACE(testing::Message() << kind << ", " << i);
            const DPKHandle shape = Draw(kind, {0, 0, 0}),
                            ends[] = {Point(Real(-0.1, 0.1), Real(-0.1, 0.1)), Point(3, Real(-0.3, 0.3))};
            const int32_t flag = 0;
            const DPKHandle segment = DPKCreateObject(context, DPK_SEGMENT, 0, 0, nullptr, 2, ends, 1, &flag);
            const DPKHandle parts[] = {ends[0], ends[1], segment};
            const DPKHandle chain = DPKCreateObject(context, DPK_POLYLINE, 0, 0, nullptr, 3, parts, 1, &flag);
            DPKCreateFixation(context, i % 2 ? shape : ends[1]);
            DPKCreateIncidence(context, ends[0], shape);
            DPKCreateTangency(context, segment, shape);
            const auto bend = [&] {
                return std::abs(std::sin(std::atan2(Y(ends[1]) - Y(ends[0]), X(ends[1]) - X(ends[0])) -
                                         DirectionAt(shape, ends[0])));
            };
            ExpectSolved();
            EXPECT_LT(bend(), 1e-8);
            for (int step = 0; step < 5; ++step) ASSERT_EQ(Drag(ends[0], 0.05, 0.02), DPK_OK);
            EXPECT_LT(bend(), 1e-6);
            DPKRemoveObject(context, chain);
            DPKRemoveObject(context, shape);
        }
}

// Floor and wall are joined by an arc that touches only the floor. A longer wall pushes the end of the arc down past
// the other one. That gives way, or the arc would vanish and come back as nearly a whole circle.
TEST_F(Corners, DontTurnInsideOutWhenAValueChanges) {
    for (const double height : {22, 26})
        for (const bool isNew : {false, true}) {
            SCOPED_TRACE(testing::Message() << height << ", " << isNew);
            const DPKHandle first = FixedPoint(0, 0), begin = Point(18, 0), end = Point(20, 2),
                            top = FixedPoint(20, 20);
            const DPKHandle floor = Line(0, 0, 1, 0), wall = Line(20, 2, 0, 1), arc = Circle(18, 2, 2);
            for (const DPKHandle point : {first, begin}) DPKCreateIncidence(context, point, floor);
            for (const DPKHandle point : {end, top}) DPKCreateIncidence(context, point, wall);
            for (const DPKHandle point : {begin, end}) DPKCreateIncidence(context, point, arc);
            DPKCreateTangency(context, arc, floor);
            DPKCreateRadius(context, 2, arc);
            const DPKHandle length = isNew ? 0 : DPKCreateDistance(context, 18, end, top);
            ExpectSolved();
            isNew ? DPKCreateDistance(context, height, end, top) : Edit(length, 0, height);
            ExpectSolved();
            EXPECT_NEAR(Distance(end, top), height, 2e-6);
            const double ax = X(begin) - X(arc), ay = Y(begin) - Y(arc), bx = X(end) - X(arc), by = Y(end) - Y(arc);
            EXPECT_GT(ax * by - ay * bx, 0);
            for (const DPKHandle object : {first, begin, end, top, floor, wall, arc}) DPKRemoveObject(context, object);
        }
}

// Two sides joined by an arc of any size.
class RoundedCorners : public Sketch {
protected:
    void Draw(double bend, double radius) {
        const double c = std::cos(bend), s = std::sin(bend);
        const double endX = 10 + radius * s, endY = radius - radius * c;
        ends = {FixedPoint(0, 0), Point(10, 0), Point(endX, endY), Point(endX + 10 * c, endY + 10 * s)};
        sides = {Line(0, 0, 1, 0), Line(endX, endY, c, s)};
        arc = Circle(10, radius, radius);
        for (const int i : {0, 1, 2, 3}) DPKCreateIncidence(context, ends[i], sides[i / 2]);
        for (const int i : {1, 2}) DPKCreateIncidence(context, ends[i], arc);
        for (const DPKHandle side : sides) DPKCreateTangency(context, arc, side);
    }
    double Opening() const {
        const double ax = X(ends[1]) - X(arc), ay = Y(ends[1]) - Y(arc);
        const double bx = X(ends[2]) - X(arc), by = Y(ends[2]) - Y(arc);
        return std::atan2(ax * by - ay * bx, ax * bx + ay * by);
    }

    std::array<DPKHandle, 4> ends{};
    std::array<DPKHandle, 2> sides{};
    DPKHandle arc = 0;
};

// Lifted ends turn the sides. The arc may get small or nearly flat, but neither vanishes to come back inside out.
TEST_F(RoundedCorners, StayCornersWhenAnEndIsLifted) {
    constexpr struct {
        double bend, radius;
        int lifted;
        double height;
    } cases[] = {{0.3, 1, 1, 5}, {0.3, 4, 1, 3}, {0.6, 5, 2, 6}, {0.5, 3, 2, 6}, {0.4, 3, 2, 5}};
    for (const auto& [bend, radius, lifted, height] : cases) {
        SCOPED_TRACE(testing::Message() << bend << ", " << radius);
        Draw(bend, radius);
        ExpectSolved();
        DPKCreateVerticalDistance(context, height, ends[0], ends[lifted]);
        ExpectSolved();
        EXPECT_GT(Opening(), 0);
    }
}

// Parallel sides leave nothing of the arc that could be lost.
TEST_F(RoundedCorners, FollowTheHandWhenTheyAreFlat) {
    for (const double bend : {0.2, 0.3, 0.4, 0.5, 0.6}) {
        SCOPED_TRACE(bend);
        Draw(bend, 5);
        DPKCreateParallelity(context, sides[0], sides[1]);
        ExpectSolved();
        for (const DPKHandle dragged : {ends[3], ends[1], ends[2], arc})
            for (int step = 0; step < 10; ++step) ASSERT_EQ(Drag(dragged, 0.1, 0.3), DPK_OK) << step;
    }
}

// Only the ends of the arc are drawn well.
TEST_F(RoundedCorners, LieWhereTheirEndsAre) {
    for (const double low : {0.5, -0.2}) {
        Draw(1.5, 3);
        Edit(arc, 0, 12.5);
        Edit(arc, 1, low);
        ExpectSolved();
        EXPECT_GT(Opening(), 0);
    }
}

} // namespace
