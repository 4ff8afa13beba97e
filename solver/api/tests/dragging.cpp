// Dragging under constraints, and edits between drags.

#include "solver/api/tests/support/Sketch.h"

#include <random>

namespace {

class Dragging : public Sketch {
protected:
    struct Arm {
        std::vector<DPKHandle> joints, lines;
        std::vector<DPKHandle> LastBar() const { return {joints[joints.size() - 2], joints.back(), lines.back()}; }
    };
    // Bars one after the other, which bend now to one side and now to the other. The first joint is fixed.
    Arm ZigzagArm(int bars, double bend) {
        constexpr double length = 20;
        Arm arm{{FixedPoint(0, 0)}, {}};
        auto& [joints, lines] = arm;
        for (int bar = 0; bar < bars; ++bar) {
            const double c = std::cos(bend), s = bar % 2 ? -std::sin(bend) : std::sin(bend);
            joints.push_back(Point(X(joints[bar]) + length * c, Y(joints[bar]) + length * s));
            lines.push_back(Line(X(joints[bar]), Y(joints[bar]), c, s));
            for (const int end : {bar, bar + 1}) DPKCreateIncidence(context, joints[end], lines[bar]);
            DPKCreateDistance(context, length, joints[bar], joints[bar + 1]);
        }
        ExpectSolved();
        return arm;
    }
    std::vector<std::pair<double, double>> PlacesOf(const std::vector<DPKHandle>& points) const {
        std::vector<std::pair<double, double>> places;
        for (const DPKHandle point : points) places.emplace_back(X(point), Y(point));
        return places;
    }
    // Leads what is held around and home again, by ellipses to all sides. Nothing may go farther in a step than so many
    // of the hand's longest.
    void LeadAround(const std::vector<DPKHandle>& held, const std::vector<DPKHandle>& points, double far, double most) {
        constexpr int steps = 40;
        constexpr double turn = 2 * 3.14159265358979 / steps;
        const auto home = PlacesOf(points);
        const double x = X(held[0]), y = Y(held[0]);
        for (const double width : {0.3, 0.7, 1.0})
            for (const double way : {0, 1, 2, 3, 4, 5}) {
                SCOPED_TRACE(testing::Message() << "along " << way << ", " << width);
                const auto hand = [&](int step) {
                    const double along = far / 2 * (1 - std::cos(step * turn)),
                                 aside = width * far / 2 * std::sin(step * turn);
                    return std::pair(along * std::cos(way) - aside * std::sin(way),
                                     along * std::sin(way) + aside * std::cos(way));
                };
                DPKMoveObjects(context, 0, nullptr, 0, 0);
                for (int step = 0; step < steps; ++step) {
                    const auto before = PlacesOf(points);
                    // One object is moved from where it is, several by as much as the hand goes.
                    const auto from = held.size() > 1 ? hand(step) : std::pair(X(held[0]) - x, Y(held[0]) - y);
                    const auto to = hand(step + 1);
                    ASSERT_EQ(DPKMoveObjects(context, held.size(), held.data(), to.first - from.first,
                                             to.second - from.second),
                              DPK_OK);
                    for (std::size_t i = 0; i < points.size(); ++i)
                        EXPECT_LT(std::hypot(X(points[i]) - before[i].first, Y(points[i]) - before[i].second),
                                  most * far / 2 * turn)
                            << "point " << i << " in step " << step;
                }
                for (std::size_t i = 0; i < points.size(); ++i)
                    ExpectAt(points[i], home[i].first, home[i].second, 1e-4);
            }
    }
};

TEST_F(Dragging, NeedsASolvedModel) {
    const DPKHandle point = Point(1, 1);
    EXPECT_EQ(Drag(point, 1, 0), DPK_REFUSED);
    ExpectSolved();
    EXPECT_EQ(DPKMoveObjects(context, 0, nullptr, 1, 1), DPK_OK);
    ExpectAt(point, 1, 1, 0);
    EXPECT_EQ(Drag(point, 1, 0.5), DPK_OK);
    ExpectAt(point, 2, 1.5);
    EXPECT_EQ(DPKGetObjectState(context, point), uint32_t{DPK_STATE_CHANGED});
    Edit(point, 0, 3);
    EXPECT_EQ(Drag(point, 1, 0), DPK_REFUSED);
}

TEST_F(Dragging, CrankAndSlider) {
    const DPKHandle centre = FixedPoint(0, 0), crank = Point(1, 0), slider = Point(4, 0), rail = Line(0, 0, 1, 0);
    DPKCreateFixation(context, rail);
    DPKCreateDistance(context, 1, centre, crank);
    DPKCreateDistance(context, 3, crank, slider);
    DPKCreateDistance(context, 0, slider, rail);
    ExpectSolved();
    const double step = 2 * 3.14159265358979 / 40;
    for (int i = 1; i <= 40; ++i) {
        const double before = X(slider);
        ASSERT_EQ(Drag(crank, std::cos(i * step) - X(crank), std::sin(i * step) - Y(crank)), DPK_OK);
        EXPECT_NEAR(Distance(centre, crank), 1, 2e-6);
        EXPECT_NEAR(Distance(crank, slider), 3, 2e-6);
        EXPECT_NEAR(Y(slider), 0, 2e-6);
        EXPECT_LT(std::abs(X(slider) - before), 0.3) << "the slider jumped";
        EXPECT_NEAR(X(crank), std::cos(i * step), 1e-3);
        EXPECT_NEAR(Y(crank), std::sin(i * step), 1e-3);
    }
    ExpectAt(centre, 0, 0, 1e-9);
}

TEST_F(Dragging, FarOutOfReachKeepsTheConstraints) {
    const DPKHandle a = FixedPoint(0, 0), b = Point(1, 0), c = Point(2, 0.5);
    DPKCreateDistance(context, 1, a, b);
    DPKCreateDistance(context, 1, b, c);
    ExpectSolved();
    Drag(c, 100, 30);
    EXPECT_NEAR(Distance(a, b), 1, 2e-6);
    EXPECT_NEAR(Distance(b, c), 1, 2e-6);
    ExpectAt(a, 0, 0, 1e-9);
}

// The tip is always where the line from the joint to the hand leaves the circle that it can reach.
TEST_F(Dragging, AnArmFollowsAHandThatCirclesFarOutEvenly) {
    constexpr double reach = 40, away = 100, step = 0.5 / away;
    const DPKHandle tip = ZigzagArm(2, 0).joints.back();
    for (int i = 1; i <= 60; ++i) {
        const double angle = i * step;
        ASSERT_EQ(Drag(tip, away * std::cos(angle) - X(tip), away * std::sin(angle) - Y(tip)), DPK_OK);
        if (i > 5) ExpectAt(tip, reach * std::cos(angle), reach * std::sin(angle), 0.02);
    }
}

TEST_F(Dragging, DraggedPartsStayWhenSomethingElseIsEdited) {
    const DPKHandle a = Point(0, 0), b = Point(2, 0), c = Point(10, 0), d = Point(12, 0);
    const DPKHandle first = DPKCreateDistance(context, 2, a, b), second = DPKCreateDistance(context, 2, c, d);
    ExpectSolved();
    ASSERT_EQ(Drag(b, 0, 5), DPK_OK);
    const double bx = X(b), by = Y(b), ax = X(a), ay = Y(a);
    EXPECT_NEAR(by, 5, 1e-3);
    Edit(second, 0, 3);
    ExpectSolved();
    EXPECT_NEAR(Distance(c, d), 3, 2e-6);
    ExpectAt(a, ax, ay);
    ExpectAt(b, bx, by);
    Edit(first, 0, 4);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 4, 2e-6);
}

TEST_F(Dragging, SeveralObjectsMoveTogether) {
    const DPKHandle points[] = {Point(0, 0), Point(2, 0), Point(1, 1)};
    for (int i = 0; i < 3; ++i) DPKCreateDistance(context, i == 0 ? 2 : std::sqrt(2.0), points[i], points[(i + 1) % 3]);
    ExpectSolved();
    ASSERT_EQ(DPKMoveObjects(context, 3, points, 5, -3), DPK_OK);
    ExpectAt(points[0], 5, -3);
    ExpectAt(points[1], 7, -3);
    ExpectAt(points[2], 6, -2);
}

TEST_F(Dragging, CirclesLinesAndWhatIsFixed) {
    const DPKHandle circle = Circle(0, 0, 2), line = Line(0, 5, 1, 0), fixed = FixedPoint(7, 7);
    ExpectSolved();
    ASSERT_EQ(Drag(circle, 1, 2), DPK_OK);
    ExpectAt(circle, 1, 2);
    EXPECT_NEAR(Param(circle, 2), 2, 1e-9);
    ASSERT_EQ(Drag(line, 3, -1), DPK_OK);
    EXPECT_NEAR(Offset(circle, line), 2 - 4, 2e-6);
    Drag(fixed, 3, 3);
    ExpectAt(fixed, 7, 7, 1e-9);
}

// Out of reach, a line turns about the wheel that it touches. What hangs on it comes along, and doesn't slide far off.
TEST_F(Dragging, NothingFliesAway) {
    constexpr double step = 0.2, most = 2.5; // a turn of the line moves what hangs out there by much more than the hand
    std::mt19937 random(1);
    const auto real = [&](double from, double to) { return std::uniform_real_distribution<>(from, to)(random); };
    const DPKHandle wheel = Circle(0, 0, 1);
    DPKCreateFixation(context, wheel);
    for (int i = 0; i < 100; ++i) {
        const double turn = real(-3, 3), way = real(-3, 3), near = real(0.2, 2.5), far = real(2, 5);
        const double c = std::cos(turn), s = std::sin(turn), offset = real(1, 3), length = offset * real(1.01, 1.3);
        const double along = far + std::sqrt(length * length - offset * offset);
        const DPKHandle line = Line(c, s, -s, c), hand = Point(c - near * s, s + near * c);
        const DPKHandle hanging = Point(c - far * s, s + far * c);
        const DPKHandle end = Point(c - along * s + offset * c, s + along * c + offset * s);
        DPKCreateTangency(context, line, wheel);
        for (const DPKHandle point : {hand, hanging}) DPKCreateIncidence(context, point, line);
        DPKCreateDistance(context, length, hanging, end);
        DPKCreateDistance(context, -offset, end, line);
        ExpectSolved();
        for (int k = 0; k < 8; ++k) {
            const double x = X(hanging), y = Y(hanging);
            ASSERT_EQ(Drag(hand, step * std::cos(way), step * std::sin(way)), DPK_OK);
            EXPECT_LT(std::hypot(X(hanging) - x, Y(hanging) - y), most) << i;
        }
        for (const DPKHandle object : {end, hanging, hand, line}) DPKRemoveObject(context, object);
    }
}

// Of a segment, of two that are joined, of a triangle and a quadrangle.
TEST_F(Dragging, ACornerOfALooseFigureMovesAlone) {
    constexpr double places[][2] = {{0, 0}, {30, 0}, {30, 20}, {0, 20}};
    for (const auto& [count, isClosed] :
         {std::pair(2, false), std::pair(3, false), std::pair(3, true), std::pair(4, true)}) {
        std::vector<DPKHandle> corners;
        for (int i = 0; i < count; ++i) corners.push_back(Point(100 * count + places[i][0], places[i][1]));
        for (int i = 0; i < count - !isClosed; ++i) {
            const DPKHandle from = corners[i], to = corners[(i + 1) % count];
            const DPKHandle side = Line(X(from), Y(from), X(to) - X(from), Y(to) - Y(from));
            DPKCreateIncidence(context, from, side);
            DPKCreateIncidence(context, to, side);
        }
        ExpectSolved();
        for (int step = 0; step < 10; ++step) ASSERT_EQ(Drag(corners[1], 1, -1), DPK_OK);
        for (int i = 0; i < count; ++i)
            ExpectAt(corners[i], 100 * count + places[i][0] + (i == 1 ? 10 : 0), places[i][1] - (i == 1 ? 10 : 0));
    }
}

// A plate with one rounded corner, of given or free radius; the lower side may have a length.
TEST_F(Dragging, ARoundedCornerElsewhereChangesNothingForTheOthers) {
    constexpr double size = 10, width = 100, height = 60;
    for (const bool hasRadius : {false, true})
        for (const bool hasLength : {false, true}) {
            SCOPED_TRACE(testing::Message() << hasRadius << ", " << hasLength);
            const DPKHandle hand = Point(0, 0), next = Point(width, 0), last = Point(0, height);
            const DPKHandle begin = Point(width, height - size), end = Point(width - size, height);
            const DPKHandle arc = Circle(width - size, height - size, size);
            const std::pair<DPKHandle, DPKHandle> ends[] = {{hand, next}, {next, begin}, {end, last}, {last, hand}};
            std::vector<DPKHandle> sides;
            for (const auto& [from, to] : ends) {
                sides.push_back(Line(X(from), Y(from), X(to) - X(from), Y(to) - Y(from)));
                for (const DPKHandle point : {from, to}) DPKCreateIncidence(context, point, sides.back());
            }
            for (const DPKHandle point : {begin, end}) DPKCreateIncidence(context, point, arc);
            for (const int side : {1, 2}) DPKCreateTangency(context, arc, sides[side]);
            if (hasRadius) DPKCreateRadius(context, size, arc);
            if (hasLength) DPKCreateDistance(context, width, hand, next);
            ExpectSolved();

            for (int step = 0; step < 10; ++step) ASSERT_EQ(Drag(hand, -0.5, -0.4), DPK_OK);
            ExpectAt(hand, -5, -4);
            ExpectAt(last, 0, height, 1e-9);
            EXPECT_NEAR(Param(arc, 2), size, 1e-6);
            if (hasLength) {
                EXPECT_NEAR(Distance(hand, next), width, 2e-6);
            } else {
                ExpectAt(next, width, 0, 1e-9);
                ExpectAt(begin, width, height - size, 1e-9);
                ExpectAt(end, width - size, height, 1e-9);
            }
            for (const DPKHandle object : {hand, next, last, begin, end, arc, sides[0], sides[1], sides[2], sides[3]})
                DPKRemoveObject(context, object);
        }
}

// A profile of lines joined in points, which other programs call a polyline.
TEST_F(Dragging, LeavesAloneWhatIsNotMeant) {
    constexpr int count = 40;
    std::vector<DPKHandle> corners, sides;
    for (int i = 0; i < count; ++i) corners.push_back(Point(3 * i, i % 2));
    for (int i = 0; i + 1 < count; ++i) {
        sides.push_back(Line(3 * i, i % 2, 3, i % 2 ? -1 : 1));
        DPKCreateIncidence(context, corners[i], sides[i]);
        DPKCreateIncidence(context, corners[i + 1], sides[i]);
    }
    ExpectSolved();
    const auto expectOthersUnmoved = [&](int first, int last) {
        for (int i = 0; i < count; ++i)
            if (i < first || i > last) {
                SCOPED_TRACE(i);
                EXPECT_NEAR(X(corners[i]), 3 * i, 1e-9);
                EXPECT_NEAR(Y(corners[i]), i % 2, 1e-9);
            }
    };
    ASSERT_EQ(Drag(corners[0], -1, 2), DPK_OK);
    ExpectAt(corners[0], -1, 2);
    expectOthersUnmoved(0, 0);
    ASSERT_EQ(Drag(corners[0], 1, -2), DPK_OK);
    ASSERT_EQ(Drag(corners[20], 1, 1), DPK_OK);
    ExpectAt(corners[20], 61, 1);
    expectOthersUnmoved(20, 20);

    // The next corner has to follow, but no more than that.
    ASSERT_EQ(Drag(corners[20], -1, -1), DPK_OK);
    DPKCreateDistance(context, std::sqrt(10.0), corners[20], corners[21]);
    ExpectSolved();
    for (int step = 0; step < 10; ++step) ASSERT_EQ(Drag(corners[20], 0.1, 0.1), DPK_OK);
    ExpectAt(corners[20], 61, 1);
    EXPECT_NEAR(Distance(corners[20], corners[21]), std::sqrt(10.0), 2e-6);
    expectOthersUnmoved(20, 21);
}

// A plate that is open above, with elliptic corners of given radii and free axes. Each step by itself moves the rest as
// little as it can; a hand that wanders and comes back expects to find all of it as it was.
TEST_F(Dragging, WhatComesBackFindsTheRestAsItWas) {
    const DPKHandle ends[] = {Point(12, 0),  Point(88, 0),  Point(100, 8), Point(100, 52),
                              Point(88, 60), Point(12, 60), Point(0, 52),  Point(0, 8)};
    const DPKHandle bottom = Line(12, 0, 1, 0), right = Line(100, 8, 0, 1), left = Line(0, 52, 0, -1);
    DPKCreateHorizontality(context, bottom);
    for (const DPKHandle side : {right, left}) DPKCreateVerticality(context, side);
    const struct {
        double x, y;
        int first;
        std::vector<DPKHandle> sides;
    } corners[] = {{88, 8, 1, {bottom, right}}, {88, 52, 3, {right}}, {12, 52, 5, {left}}, {12, 8, 7, {left, bottom}}};
    std::vector<DPKHandle> all(std::begin(ends), std::end(ends));
    for (const auto& [x, y, first, sides] : corners) {
        const DPKHandle corner = all.emplace_back(Ellipse(x, y, 1, 0, 12, 8));
        for (const int end : {first, (first + 1) % 8}) DPKCreateIncidence(context, ends[end], corner);
        for (const DPKHandle side : sides) DPKCreateTangency(context, corner, side);
        DPKCreateMajorRadius(context, 12, corner);
        DPKCreateMinorRadius(context, 8, corner);
    }
    for (const auto& [end, side] : {std::pair(0, bottom), {1, bottom}, {2, right}, {3, right}, {6, left}, {7, left}})
        DPKCreateIncidence(context, ends[end], side);
    ExpectSolved();

    constexpr int steps = 40;
    constexpr double turn = 2 * 3.14159265358979 / steps;
    for (const int held : {0, 2, 4, 5})
        for (const double size : {3.0, 40.0, 300.0})
            for (const double width : {0.0, 0.3, 1.0}) { // of the way, which is an ellipse
                SCOPED_TRACE(testing::Message() << held << " by " << size << ", " << width);
                std::vector<std::pair<double, double>> home;
                for (const DPKHandle object : all) home.emplace_back(X(object), Y(object));
                for (int i = 1; i <= steps; ++i) {
                    const double x = home[held].first + size / 2 * (1 - std::cos(i * turn));
                    const double y = home[held].second + width * size / 2 * std::sin(i * turn);
                    ASSERT_EQ(Drag(ends[held], x - X(ends[held]), y - Y(ends[held])), DPK_OK);
                }
                for (std::size_t i = 0; i < all.size(); ++i) ExpectAt(all[i], home[i].first, home[i].second, 1e-5);
            }
}

// A closed frame with rounded corners is pulled much farther than it reaches, on ways that lead back. Its corners stay
// on the sides where they were drawn.
TEST_F(Dragging, WhoPullsTooFarFindsTheWayBack) {
    constexpr double width = 100, height = 60, size = 8;
    const double x[] = {0, width, width, 0}, y[] = {0, 0, height, height};
    constexpr int ux[] = {1, 0, -1, 0}, uy[] = {0, 1, 0, -1}; // along the side behind each corner
    for (const bool isElliptic : {false, true}) {
        std::vector<DPKHandle> ends, sides, all;
        for (int i = 0; i < 4; ++i) {
            const double length = (i % 2 ? height : width) - size;
            ends.push_back(Point(x[i] + size * ux[i], y[i] + size * uy[i]));
            ends.push_back(Point(x[i] + length * ux[i], y[i] + length * uy[i]));
            sides.push_back(Line(x[i], y[i], ux[i], uy[i]));
            for (const DPKHandle end : {ends[2 * i], ends[2 * i + 1]}) DPKCreateIncidence(context, end, sides[i]);
        }
        all = ends;
        for (int i = 0; i < 4; ++i) {
            const int before = (i + 3) % 4;
            const double cx = x[i] + size * (ux[i] - ux[before]), cy = y[i] + size * (uy[i] - uy[before]);
            const DPKHandle corner = isElliptic ? Ellipse(cx, cy, 1, 0, size, size - 0.01) : Circle(cx, cy, size);
            for (const int end : {2 * before + 1, 2 * i}) DPKCreateIncidence(context, ends[end], corner);
            for (const int side : {before, i}) DPKCreateTangency(context, corner, sides[side]);
            if (isElliptic) {
                DPKCreateMajorRadius(context, size, corner);
                DPKCreateMinorRadius(context, size - 0.01, corner);
            } else {
                DPKCreateRadius(context, size, corner);
            }
            all.push_back(corner);
        }
        DPKCreateDistance(context, width - 2 * size, ends[0], ends[1]);
        DPKCreateDistance(context, height - 2 * size, ends[2], ends[3]);
        ExpectSolved();

        constexpr int steps = 40;
        constexpr double turn = 2 * 3.14159265358979 / steps, far = 250;
        for (const int held : {0, 6})
            for (const double way : {0.5, 2.0, 5.0})
                for (const double bend : {0.0, 0.3, 1.0}) {
                    SCOPED_TRACE(testing::Message() << isElliptic << ": " << held << " along " << way << ", " << bend);
                    std::vector<std::pair<double, double>> home;
                    for (const DPKHandle object : all) home.emplace_back(X(object), Y(object));
                    for (int i = 1; i <= steps; ++i) {
                        const double along = far / 2 * (1 - std::cos(i * turn)),
                                     aside = bend * far / 2 * std::sin(i * turn);
                        const double handX = home[held].first + along * std::cos(way) - aside * std::sin(way);
                        const double handY = home[held].second + along * std::sin(way) + aside * std::cos(way);
                        ASSERT_EQ(Drag(ends[held], handX - X(ends[held]), handY - Y(ends[held])), DPK_OK);
                    }
                    for (std::size_t i = 0; i < all.size(); ++i) ExpectAt(all[i], home[i].first, home[i].second, 1e-4);
                    DPKMoveObjects(context, 0, nullptr, 0, 0);
                }
        for (const std::vector<DPKHandle>& objects : {all, sides})
            for (const DPKHandle object : objects) DPKRemoveObject(context, object);
    }
}

// Bars from joint to joint: the end is drawn along a bend, let go, and taken again.
TEST_F(Dragging, WhoTakesItAgainComesBackToWhereItWasThen) {
    std::vector<DPKHandle> joints{FixedPoint(0, 0)};
    for (int bar = 0; bar < 3; ++bar) {
        const double way = 0.9 * std::sin(0.7 * bar + 0.5);
        joints.push_back(Point(X(joints.back()) + 10 * std::cos(way), Y(joints.back()) + 10 * std::sin(way)));
        DPKCreateDistance(context, 10, joints[bar], joints[bar + 1]);
    }
    ExpectSolved();
    const DPKHandle hand = joints.back();
    for (int step = 0; step < 20; ++step) ASSERT_EQ(Drag(hand, -std::cos(0.3 * step), -std::sin(0.3 * step)), DPK_OK);
    DPKMoveObjects(context, 0, nullptr, 0, 0);

    std::vector<std::pair<double, double>> home;
    for (const DPKHandle joint : joints) home.emplace_back(X(joint), Y(joint));
    for (const int step : {1, 2, 3, 4, 5, 4, 3, 2, 1, 0})
        ASSERT_EQ(Drag(hand, home.back().first + 0.2 * step - X(hand), home.back().second + 0.1 * step - Y(hand)),
                  DPK_OK);
    for (std::size_t i = 0; i < joints.size(); ++i) ExpectAt(joints[i], home[i].first, home[i].second, 1e-5);
}

// A four-bar linkage, of which a whole bar is pulled farther than it can go.
TEST_F(Dragging, AWholeBarComesHome) {
    const DPKHandle joints[] = {FixedPoint(0, 0), Point(3, 9), Point(23, 14), FixedPoint(25, 0)};
    std::vector<DPKHandle> bars;
    for (int i = 0; i < 3; ++i) {
        const DPKHandle from = joints[i], to = joints[i + 1];
        bars.push_back(Line(X(from), Y(from), X(to) - X(from), Y(to) - Y(from)));
        for (const DPKHandle end : {from, to}) DPKCreateIncidence(context, end, bars[i]);
        DPKCreateDistance(context, Distance(from, to), from, to);
    }
    ExpectSolved();
    for (const int held : {0, 1, 2})
        for (const double way : {0.0, 1.5, 3.0, 4.5}) {
            SCOPED_TRACE(testing::Message() << "bar " << held << " along " << way);
            const DPKHandle bar[] = {bars[held], joints[held], joints[held + 1]};
            for (int step = 0; step < 60; ++step) {
                ASSERT_EQ(DPKMoveObjects(context, 3, bar, step % 2 ? NAN : 1e13, 1), DPK_OK) << "no way at all";
                const double length = step < 30 ? 1 : -1;
                ASSERT_EQ(DPKMoveObjects(context, 3, bar, length * std::cos(way), length * std::sin(way)), DPK_OK);
            }
            DPKMoveObjects(context, 0, nullptr, 0, 0);
            ExpectAt(joints[1], 3, 9, 1e-4);
            ExpectAt(joints[2], 23, 14, 1e-4);
        }
}

// A rounded plate that lies askew hangs at one end of a side, and is pulled by the side next to that. Between them is
// the corner, about which all of the plate can turn, so that its far end goes that much farther than the hand; but no
// more, however little else brings the side nearer to the hand. And no step is refused.
TEST_F(Dragging, NothingLeapsWhenASideIsPulled) {
    constexpr double size = 6, width = 100, height = 60, askew = 0.5;
    const double farthest = 1.25 * std::hypot(width, height) / size;
    const double c = std::cos(askew), s = std::sin(askew), x[] = {0, width, width, 0}, y[] = {0, 0, height, height};
    constexpr int ux[] = {1, 0, -1, 0}, uy[] = {0, 1, 0, -1}; // along the side behind each corner
    for (const bool hasParallelSides : {false, true}) {
        std::vector<DPKHandle> ends, sides, corners;
        for (int i = 0; i < 4; ++i) {
            const double length = (i % 2 ? height : width) - size;
            for (const double along : {size, length}) {
                const double px = x[i] + along * ux[i], py = y[i] + along * uy[i];
                ends.push_back(Point(c * px - s * py, s * px + c * py));
            }
            const DPKHandle from = ends[2 * i], to = ends[2 * i + 1];
            sides.push_back(Line(X(from), Y(from), X(to) - X(from), Y(to) - Y(from)));
            for (const DPKHandle end : {from, to}) DPKCreateIncidence(context, end, sides[i]);
        }
        for (int i = 0; i < 4; ++i) {
            const int before = (i + 3) % 4;
            const double px = x[i] + size * (ux[i] - ux[before]), py = y[i] + size * (uy[i] - uy[before]);
            corners.push_back(Circle(c * px - s * py, s * px + c * py, size));
            for (const int end : {2 * before + 1, 2 * i}) DPKCreateIncidence(context, ends[end], corners[i]);
            for (const int side : {before, i}) DPKCreateTangency(context, corners[i], sides[side]);
            DPKCreateRadius(context, size, corners[i]);
        }
        for (const int side : {0, 1})
            if (hasParallelSides) DPKCreateParallelity(context, sides[side], sides[side + 2]);
        DPKCreateDistance(context, height - 2 * size, ends[2], ends[3]);
        DPKCreateFixation(context, ends[0]);
        ExpectSolved();

        constexpr int steps = 40;
        const DPKHandle held[] = {ends[6], ends[7], sides[3]};
        for (double way = 0; way < 6; way += 0.8) {
            SCOPED_TRACE(testing::Message() << hasParallelSides << " along " << way);
            DPKMoveObjects(context, 0, nullptr, 0, 0);
            for (int step = 0; step < steps; ++step) {
                std::vector<std::pair<double, double>> before;
                for (const DPKHandle end : ends) before.emplace_back(X(end), Y(end));
                const double length = step < steps / 2 ? 1 : -1;
                ASSERT_EQ(DPKMoveObjects(context, 3, held, length * std::cos(way), length * std::sin(way)), DPK_OK);
                for (std::size_t i = 0; i < ends.size(); ++i)
                    EXPECT_LT(std::hypot(X(ends[i]) - before[i].first, Y(ends[i]) - before[i].second), farthest)
                        << step;
            }
        }
        for (const std::vector<DPKHandle>& objects : {ends, sides, corners})
            for (const DPKHandle object : objects) DPKRemoveObject(context, object);
    }
}

// The end of a bar is led around and back out of its reach. Events of the mouse needn't mean that it has moved, as on a
// grid.
TEST_F(Dragging, ABarAlwaysPointsToTheHand) {
    constexpr double length = 10, far = 20;
    const DPKHandle end = Point(length, 0);
    DPKCreateDistance(context, length, FixedPoint(0, 0), end);
    ExpectSolved();
    for (int step = 1; step <= 60; ++step) {
        SCOPED_TRACE(step);
        const double x = length + far * std::sin(0.1 * step), y = far * (1 - std::cos(0.1 * step));
        const double share = length / std::hypot(x, y);
        for (int event = 0; event < 5; ++event) {
            Drag(end, x - X(end), y - Y(end));
            ExpectAt(end, share * x, share * y, 1e-3);
        }
    }
}

// An arm of bars, of which the last is led around and home again by another way. The joints between have many ways to
// follow; if they drifted off on the way, they would have to leap at the end of it.
TEST_F(Dragging, AnArmComesHomeByAnyWayWithoutALeap) {
    const Arm arm = ZigzagArm(6, 0.5);
    LeadAround(arm.LastBar(), arm.joints, 15, 5);
}

// A long lever hangs on a crank and is held near that, also out of its reach. Its far end takes part in no constraint
// but those that make it one piece.
TEST_F(Dragging, TheFarEndOfALeverComesHomeWithoutALeap) {
    const DPKHandle crank = Point(20, 5), grip = Point(30, 5), end = Point(25, 45);
    for (const auto& [a, b] : {std::pair(FixedPoint(0, 0), crank), {crank, grip}, {crank, end}, {grip, end}})
        DPKCreateDistance(context, Distance(a, b), a, b);
    ExpectSolved();
    LeadAround({grip}, {crank, grip, end}, 60, 8);
}

// A long side begins at a rounded corner of any radius, and is pulled back there, out of its reach: a little more of
// the arc swings its far end round, which only the length of the side speaks of.
TEST_F(Dragging, TheFarEndOfASideBehindACornerDoesntLeap) {
    constexpr double radius = 9, turn = 0.3, length = 50, way = 0.5;
    const double c = std::cos(turn), s = std::sin(turn), x = radius * s, y = radius * (1 - c);
    const DPKHandle begin = FixedPoint(0, 0), grip = Point(x, y), end = Point(x + length * c, y + length * s);
    const DPKHandle base = Line(0, 0, 1, 0), side = Line(x, y, c, s), arc = Circle(0, radius, radius);
    DPKCreateFixation(context, base);
    for (const DPKHandle point : {begin, grip}) DPKCreateIncidence(context, point, arc);
    for (const DPKHandle point : {grip, end}) DPKCreateIncidence(context, point, side);
    for (const DPKHandle line : {base, side}) DPKCreateTangency(context, arc, line);
    DPKCreateDistance(context, length, grip, end);
    ExpectSolved();
    for (int step = 1; step <= 20; ++step) {
        const double endX = X(end), endY = Y(end);
        ASSERT_EQ(DPKMoveObjects(context, 1, &grip, x - step * way - X(grip), y - Y(grip)), DPK_OK);
        EXPECT_LT(std::hypot(X(end) - endX, Y(end) - endY), 8 * way) << "step " << step;
    }
}

TEST_F(Dragging, ADragBeginsWhereTheOneBeforeLeftThings) {
    const DPKHandle fixed = FixedPoint(0, 0), end = Point(10, 10), other = Point(20, 10);
    DPKCreateDistance(context, 10, end, other);
    ExpectSolved();
    const DPKHandle both[] = {fixed, end};
    for (int step = 0; step < 3; ++step) ASSERT_EQ(DPKMoveObjects(context, 2, both, 1, 2), DPK_OK);
    const double x = X(other), y = Y(other);
    ASSERT_EQ(DPKMoveObjects(context, 1, &end, 0.1, 0.1), DPK_OK);
    ExpectAt(other, x, y, 0.5);
    ASSERT_EQ(DPKMoveObjects(context, 1, &end, -0.1, -0.1), DPK_OK);
    ExpectAt(other, x, y, 1e-5);
}

// No point of a line says how far it was left behind.
TEST_F(Dragging, ALineThatWasPulledOutOfReachComesHome) {
    const DPKHandle hinge = FixedPoint(0, 0), end = Point(6, 8), line = Line(0, 8, 1, 0);
    DPKCreateDistance(context, 10, hinge, end);
    DPKCreateIncidence(context, end, line);
    DPKCreateHorizontality(context, line);
    ExpectSolved();
    for (const double way : {3, -3})
        for (int step = 0; step < 6; ++step) ASSERT_EQ(DPKMoveObjects(context, 1, &line, 0, way), DPK_OK);
    ExpectAt(end, 6, 8, 1e-5);
}

// An arm is led about, sometimes farther than it reaches. As long as the hand then stands still, so does the arm.
TEST_F(Dragging, NothingMovesWhileTheHandStandsStill) {
    constexpr int bars = 8;
    const Arm arm = ZigzagArm(bars, 0.3);
    const std::vector<DPKHandle>& joints = arm.joints;
    const std::vector<DPKHandle> held = arm.LastBar();
    for (const double way : {0, 1, 2, 3, 4, 5}) {
        SCOPED_TRACE(way);
        DPKMoveObjects(context, 0, nullptr, 0, 0);
        for (int step = 0; step < 25; ++step) {
            const double aside = 2.4 * std::cos(0.3 * step);
            DPKMoveObjects(context, 3, held.data(), 2 * std::cos(way), 2 * std::sin(way) + aside);
        }
        const auto places = PlacesOf(joints);
        for (int step = 0; step < 5; ++step) ASSERT_EQ(DPKMoveObjects(context, 3, held.data(), 0, 0), DPK_OK);
        for (int i = 0; i <= bars; ++i) ExpectAt(joints[i], places[i].first, places[i].second);
    }
}

// Two sides joined by an arc, and one of them is pulled over to the other side. The corner gets flat, and then goes
// along: an arc whose ends pass each other would vanish and come back as nearly a whole circle.
TEST_F(Dragging, CornersDontTurnInsideOut) {
    for (const bool isElliptic : {false, true})
        for (const double step : {0.1, 1.0, 5.0}) {
            SCOPED_TRACE(testing::Message() << isElliptic << ", " << step);
            const DPKHandle first = FixedPoint(0, 0), begin = Point(18, 0), end = Point(20, 2), hand = Point(20, 20);
            const DPKHandle level = Line(0, 0, 1, 0), upright = Line(20, 2, 0, 1);
            const DPKHandle arc = isElliptic ? Ellipse(18, 2, 1, 0, 2, 1.9) : Circle(18, 2, 2);
            for (const DPKHandle point : {first, begin}) DPKCreateIncidence(context, point, level);
            for (const DPKHandle point : {end, hand}) DPKCreateIncidence(context, point, upright);
            for (const DPKHandle point : {begin, end}) DPKCreateIncidence(context, point, arc);
            for (const DPKHandle side : {level, upright}) DPKCreateTangency(context, arc, side);
            if (isElliptic) {
                DPKCreateMajorRadius(context, 2, arc);
                DPKCreateMinorRadius(context, 1.9, arc);
            } else {
                DPKCreateRadius(context, 2, arc);
            }
            DPKCreateDistance(context, 18, first, begin);
            DPKCreateDistance(context, 18, end, hand);
            ExpectSolved();
            for (double gone = step; gone <= 60; gone += step) {
                ASSERT_EQ(Drag(hand, 20 - X(hand), 20 - gone - Y(hand)), DPK_OK);
                const double ax = X(begin) - X(arc), ay = Y(begin) - Y(arc), bx = X(end) - X(arc), by = Y(end) - Y(arc);
                ASSERT_GT(ax * by - ay * bx, 0) << gone;
                EXPECT_NEAR(Distance(end, hand), 18, 2e-6);
            }
            for (const DPKHandle object : {first, begin, end, hand, level, upright, arc})
                DPKRemoveObject(context, object);
        }
}

// Three sides joined by arcs, the first of them fixed. Whoever leads the end about finds that a corner stops before it
// is flat, while the rest goes on following: no step is refused, and all comes home with the hand.
TEST_F(Dragging, ACornerThatGetsFlatStopsAndTheRestFollows) {
    constexpr double length = 40, size = 5, turn = 1;
    constexpr int steps = 40;
    std::vector<DPKHandle> ends, sides, arcs;
    double x = 0, y = 0;
    for (int i = 0; i < 3; ++i) {
        const double c = std::cos(i * turn), s = std::sin(i * turn);
        for (const double along : {0.0, length}) ends.push_back(Point(x + along * c, y + along * s));
        sides.push_back(Line(x, y, c, s));
        for (const int end : {2 * i, 2 * i + 1}) DPKCreateIncidence(context, ends[end], sides[i]);
        DPKCreateDistance(context, length, ends[2 * i], ends[2 * i + 1]);
        const double centreX = x + length * c - size * s, centreY = y + length * s + size * c;
        x = centreX + size * std::sin((i + 1) * turn);
        y = centreY - size * std::cos((i + 1) * turn);
        if (i < 2) arcs.push_back(Circle(centreX, centreY, size));
    }
    for (int i = 0; i < 2; ++i) {
        for (const int end : {2 * i + 1, 2 * i + 2}) DPKCreateIncidence(context, ends[end], arcs[i]);
        for (const int side : {i, i + 1}) DPKCreateTangency(context, arcs[i], sides[side]);
        DPKCreateRadius(context, size, arcs[i]);
    }
    for (const DPKHandle object : {ends[0], sides[0]}) DPKCreateFixation(context, object);
    ExpectSolved();

    const auto home = PlacesOf(ends);
    for (const double far : {40.0, 120.0})
        for (const double width : {0.0, 0.5})
            for (const double way : {0, 1, 2, 3, 4, 5}) {
                SCOPED_TRACE(testing::Message() << far << " along " << way << ", " << width);
                DPKMoveObjects(context, 0, nullptr, 0, 0);
                for (int step = 1; step <= steps; ++step) {
                    const double angle = 2 * 3.14159265358979 * step / steps;
                    const double along = far / 2 * (1 - std::cos(angle)), aside = width * far / 2 * std::sin(angle);
                    const double handX = home[5].first + along * std::cos(way) - aside * std::sin(way);
                    const double handY = home[5].second + along * std::sin(way) + aside * std::cos(way);
                    ASSERT_EQ(Drag(ends[5], handX - X(ends[5]), handY - Y(ends[5])), DPK_OK) << step;
                }
                for (int i = 0; i < 6; ++i) ExpectAt(ends[i], home[i].first, home[i].second, 1e-4);
            }
}

// Two bars with an elliptic corner between them, of which one end is fixed: the hand pulls at the corner from afar.
TEST_F(Dragging, AnEllipticCornerOutOfReachDoesntFlicker) {
    const DPKHandle first = FixedPoint(0, 0), from = Point(35, 0), to = Point(40, 5), last = Point(40, 40);
    const DPKHandle sides[] = {Line(0, 0, 1, 0), Line(40, 0, 0, 1)}, corner = Ellipse(35, 5, 1, 0, 5.1, 5);
    for (const DPKHandle end : {first, from}) DPKCreateIncidence(context, end, sides[0]);
    for (const DPKHandle end : {to, last}) DPKCreateIncidence(context, end, sides[1]);
    for (const DPKHandle end : {from, to}) DPKCreateIncidence(context, end, corner);
    for (const DPKHandle side : sides) DPKCreateTangency(context, corner, side);
    DPKCreateMajorRadius(context, 5.1, corner);
    DPKCreateMinorRadius(context, 5, corner);
    DPKCreateDistance(context, 35, first, from);
    DPKCreateDistance(context, 35, to, last);
    ExpectSolved();
    const std::vector<DPKHandle> seen{from, to, last, corner};
    const double x = X(corner), y = Y(corner);
    for (int step = 1; step <= 300; ++step) {
        const auto before = PlacesOf(seen);
        ASSERT_EQ(Drag(corner, x + 0.48 * step - X(corner), y + 0.15 * step - Y(corner)), DPK_OK);
        const auto after = PlacesOf(seen);
        for (std::size_t i = 0; i < seen.size(); ++i)
            ASSERT_LT(std::hypot(after[i].first - before[i].first, after[i].second - before[i].second), 5) << step;
    }
}

// The side touches a wheel that can't come along, and is pulled on until the arc between it and the floor is gone. Who
// drags hears that the rest of the way is still to go.
TEST_F(Dragging, AStepThatLosesAnArcFails) {
    const DPKHandle wheel = Circle(0, 5, 5), begin = FixedPoint(0, 0), end = Point(5, 5), hand = Point(5, 20);
    const DPKHandle side = Line(5, 5, 0, 1);
    DPKCreateFixation(context, wheel);
    for (const DPKHandle point : {begin, end}) DPKCreateIncidence(context, point, wheel);
    for (const DPKHandle point : {end, hand}) DPKCreateIncidence(context, point, side);
    DPKCreateTangency(context, side, wheel);
    ExpectSolved();
    int failures = 0;
    for (int step = 0; step < 20; ++step) {
        const double x = X(hand), y = Y(hand);
        const bool isMoved = Drag(hand, 25 - x, -10 - y) == DPK_OK;
        EXPECT_EQ(isMoved, std::hypot(X(hand) - x, Y(hand) - y) > 1e-6) << step;
        EXPECT_GT(X(end), 0);
        failures += !isMoved;
    }
    EXPECT_GT(failures, 0);
}

} // namespace
