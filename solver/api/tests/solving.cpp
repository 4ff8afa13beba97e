// Sketches solved through the public interface, judged by their geometry.

#include "solver/api/tests/support/Sketch.h"

namespace {

class Solving : public Sketch {};

TEST_F(Solving, NothingDrawnIsSolved) {
    ExpectSolved();
    // The whole status is compared, so no other flag may be set either.
    EXPECT_EQ(Solve(), uint32_t{DPK_STATUS_SATISFIED});
}

TEST_F(Solving, TriangleKeepsTheSideItWasDrawnOn) {
    for (const double side : {1.0, -1.0}) {
        // Lengths of 3, 4 and 5 fit two triangles that mirror each other in the line through a and
        // b. Where c is drawn has to decide between them.
        const DPKHandle a = FixedPoint(0, 0), b = Point(4.2, 0), c = Point(0.3, 2.8 * side);
        DPKCreateDistance(context, 4, a, b);
        DPKCreateDistance(context, 3, a, c);
        DPKCreateDistance(context, 5, b, c);
        ExpectSolved();
        ExpectAt(a, 0, 0, 0);
        EXPECT_NEAR(Distance(a, b), 4, 2e-6);
        EXPECT_NEAR(Distance(a, c), 3, 2e-6);
        EXPECT_NEAR(Distance(b, c), 5, 2e-6);
        // Cross product of the ways to b and c, with a at the origin. It comes to 12 above and -12
        // below, and side makes both positive.
        EXPECT_GT(side * (X(b) * Y(c) - Y(b) * X(c)), 0);
    }
}

TEST_F(Solving, ImpossibleValueIsReportedAndCanBeCorrected) {
    const DPKHandle a = FixedPoint(0, 0), b = Point(5, 0), c = Point(1, 2);
    // The other two sides reach 3 + 4 = 7 at most, so 10 cannot be closed.
    const DPKHandle length = DPKCreateDistance(context, 10, a, b);
    DPKCreateDistance(context, 3, a, c);
    DPKCreateDistance(context, 4, b, c);
    const uint32_t status = Solve();
    // Just these two of the three bits may be set: a status that claims success beside the
    // violation fails as well.
    EXPECT_EQ(status & (DPK_STATUS_SATISFIED | DPK_STATUS_VIOLATED | DPK_STATUS_CHECK_FAILED),
              uint32_t{DPK_STATUS_VIOLATED | DPK_STATUS_CHECK_FAILED});

    EXPECT_EQ(Edit(length, 0, 5), DPK_OK);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 5, 2e-6);
    EXPECT_NEAR(Distance(a, c), 3, 2e-6);
    EXPECT_NEAR(Distance(b, c), 4, 2e-6);
}

TEST_F(Solving, NothingMovesThatNeedsNot) {
    const DPKHandle a = Point(0, 0), b = Point(4, 0), c = Point(0, 3);
    DPKCreateDistance(context, 4, a, b);
    DPKCreateDistance(context, 3, a, c);
    DPKCreateDistance(context, 5, b, c);
    ExpectSolved();
    // The lone point gives the solved drawing a reason to be solved again and makes it over a
    // thousand times larger. The triangle may not shift for that.
    const DPKHandle far = Point(1e4, -1e4);
    ExpectSolved();
    ExpectAt(a, 0, 0, 1e-6);
    ExpectAt(b, 4, 0, 1e-6);
    ExpectAt(c, 0, 3, 1e-6);
    ExpectAt(far, 1e4, -1e4, 0);
    // Counts what is marked as changed, and so catches moves that the tolerances above let pass.
    EXPECT_EQ(DPKGetObjectCount(context, DPK_ANY_GEOMETRY, DPK_STATE_CHANGED), 0);
}

TEST_F(Solving, ManyEditsLeaveNoTrace) {
    // Two triangles that share nothing: one is edited, the other must stay.
    const DPKHandle a = Point(0, 0), b = Point(4, 0), c = Point(0, 3);
    DPKCreateDistance(context, 4, a, b);
    DPKCreateDistance(context, 3, a, c);
    DPKCreateDistance(context, 5, b, c);
    const DPKHandle d = Point(10, 0), e = Point(14, 0), f = Point(10, 3);
    const DPKHandle edited = DPKCreateDistance(context, 4, d, e);
    DPKCreateDistance(context, 3, d, f);
    DPKCreateDistance(context, 5, e, f);
    ExpectSolved();
    for (int round = 0; round < 100; ++round) {
        // Runs from 3.5 to 4.5. Beside 3 and 5 a triangle closes between 2 and 8, so every round
        // has a solution.
        const double length = 4 + 0.5 * std::sin(round);
        Edit(edited, 0, length);
        Point(100 + round, 0);
        ExpectSolved();
        ASSERT_NEAR(Distance(d, e), length, 2e-6);
        ASSERT_NEAR(Distance(d, f), 3, 2e-6);
        ASSERT_NEAR(Distance(e, f), 5, 2e-6);
    }
    // A drift of 1e-7 per round would reach this limit after 100 rounds.
    ExpectAt(a, 0, 0, 1e-5);
    ExpectAt(b, 4, 0, 1e-5);
    ExpectAt(c, 0, 3, 1e-5);
}

// Four bars in a ring on a fixed point, which can turn and lean in many ways.
class Ring : public Solving {
protected:
    // The bars take their lengths from the drawing, so the first solve finds them met. corners and
    // bars are initialised before this body runs, when the base class has made the context.
    Ring() {
        for (int i = 0; i < 4; ++i) {
            const DPKHandle a = corners[i], b = corners[(i + 1) % 4];
            bars.push_back(DPKCreateDistance(context, Distance(a, b), a, b));
        }
        ExpectSolved();
    }

    // Three free corners have 6 coordinates and the four lengths bind 4 of them, which leaves 2
    // open.
    const std::vector<DPKHandle> corners{FixedPoint(0, 0), Point(10, 0), Point(16, 8), Point(3, 9)};
    std::vector<DPKHandle> bars;
};

TEST_F(Ring, WhoTypesAnOldValueFindsTheOldDrawing) {
    struct Drawing {
        double first, second;
        std::vector<std::pair<double, double>> places;
    };
    const auto draw = [&] {
        Drawing drawing{Param(bars[1], 0), Param(bars[2], 0), {}};
        for (const DPKHandle corner : corners) drawing.places.emplace_back(X(corner), Y(corner));
        return drawing;
    };
    const auto type = [&](double first, double second) {
        Edit(bars[1], 0, first);
        Edit(bars[2], 0, second);
        ExpectSolved();
    };
    std::vector<Drawing> drawings{draw()};
    // One value changes at a time. With the first drawing this makes five, numbered 0 to 4.
    for (const auto& [first, second] : {std::pair(12.0, drawings[0].second), {12.0, 9.0}, {14.0, 9.0}, {14.0, 17.0}}) {
        type(first, second);
        drawings.push_back(draw());
    }
    // Neither the order of drawing nor its reverse, so undoing the last step is not enough.
    for (const int old : {3, 1, 0, 2, 4, 0}) {
        SCOPED_TRACE(old);
        type(drawings[old].first, drawings[old].second);
        // The lengths alone allow endless positions, so landing on the old ones takes a memory of
        // the drawing that went with the values.
        for (int i = 0; i < 4; ++i) ExpectAt(corners[i], drawings[old].places[i].first, drawings[old].places[i].second);
    }
    // Who puts something elsewhere in between wants it there.
    type(12, 9);
    ASSERT_EQ(Drag(corners[2], 2, 1), DPK_OK);
    type(drawings[0].first, drawings[0].second);
    // The lengths are the first ones again, but the corner was dragged by (2, 1) in the meantime
    // and may not jump back to (16, 8).
    EXPECT_GT(std::hypot(X(corners[2]) - 16, Y(corners[2]) - 8), 1);
}

TEST_F(Solving, RemovingOneOfTwoEqualConstraintsKeepsTheOther) {
    const DPKHandle a = FixedPoint(0, 0), b = Point(3, 1);
    const DPKHandle first = DPKCreateDistance(context, 5, a, b);
    DPKCreateDistance(context, 5, b, a);
    ExpectSolved();
    EXPECT_EQ(DPKRemoveObject(context, first), DPK_OK);
    // Removal clears the verdict until the next solve.
    EXPECT_EQ(DPKGetStatus(context), 0u);
    // Moves b away, parameter 0 being its x. Without this the distance would still measure 5 even
    // if both constraints were gone.
    Edit(b, 0, 7);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 5, 2e-6);
}

TEST_F(Solving, AbortChangesNothingAndIsMadeUpFor) {
    const DPKHandle a = FixedPoint(0, 0), b = Point(3, 1);
    DPKCreateDistance(context, 5, a, b);
    bool stop = true;
    // A result other than 0 stops the solve. The flag is read at each call, so clearing stop below
    // is enough to let it run.
    const auto ask = [](void* user) -> int32_t { return *static_cast<bool*>(user); };
    EXPECT_EQ(DPKSetAbortCallback(context, ask, &stop), nullptr);
    EXPECT_EQ(DPKApplyChanges(context), DPK_STOPPED);
    ExpectAt(b, 3, 1, 0);
    stop = false;
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 5, 2e-6);
    EXPECT_EQ(DPKSetAbortCallback(context, nullptr, nullptr), DPKAbortCallback(ask));
}

// Stopped at its first question, its second, and so on, until a solve runs through.
TEST_F(Solving, AbortAtAnyMomentChangesNothing) {
    const DPKHandle a = FixedPoint(0, 0), b = Point(4.5, 0.5), c = Point(0.5, 2.5);
    DPKCreateDistance(context, 4, a, b);
    DPKCreateDistance(context, 3, a, c);
    DPKCreateDistance(context, 5, b, c);
    // This one has to change sides, which takes several attempts.
    const DPKHandle ground = Line(0, 0, 1, 0), ball = Ellipse(9, 3, 1, 0, 2, 1), circle = Circle(9, 1.1, 1);
    DPKCreateFixation(context, ground);
    DPKCreateTangency(context, circle, ground);
    const DPKHandle contact = DPKCreateTangency(context, circle, ball), centre = Point(9, 1.1);
    DPKCreateConcentric(context, centre, circle);
    // Wants the centre at y = -1, while the circle is drawn above the ground at 1.1. It has to
    // cross the very line it touches.
    DPKCreateVerticalDistance(context, -1, a, centre);
    // The contact has a parameter of its own, which a stopped solve must put back as well as the
    // shapes.
    const double place = Param(contact, 0);
    int questions = 0;
    // Counts down: with 2 left, two questions are answered by 0 and the third stops the solve.
    // With 0 left the first one does.
    const auto ask = [](void* left) -> int32_t { return --*static_cast<int*>(left) < 0; };
    DPKSetAbortCallback(context, ask, &questions);
    int stops = 0;
    // Steps of 1 up to 20, then of about a twentieth: early moments are tried one by one, later
    // ones without thousands of solves.
    for (int patience = 0; patience < 5000; patience += 1 + patience / 20) {
        questions = patience;
        if (DPKApplyChanges(context) == DPK_OK) break;
        ++stops;
        ExpectAt(b, 4.5, 0.5, 0);
        ExpectAt(c, 0.5, 2.5, 0);
        ExpectAt(circle, 9, 1.1, 0);
        EXPECT_NEAR(Param(contact, 0), place, 1e-6);
        EXPECT_EQ(DPKGetStatus(context) & DPK_STATUS_SATISFIED, 0u);
    }
    // Without this the test would pass even if the solver did not ask at all.
    EXPECT_GT(stops, 1);
    EXPECT_EQ(DPKGetStatus(context), uint32_t{DPK_STATUS_SATISFIED});
    EXPECT_NEAR(Y(centre), -1, 2e-6);
    EXPECT_NEAR(Distance(b, c), 5, 2e-6);
}

TEST_F(Solving, AnEditIsMadeUpForWheneverItWasStopped) {
    const DPKHandle a = FixedPoint(0, 0), b = Point(3, 1), distance = DPKCreateDistance(context, 5, a, b);
    ExpectSolved();
    const auto ask = [](void* left) -> int32_t { return --*static_cast<int*>(left) < 0; };
    int stops = 0;
    for (int patience = 0; patience < 5; ++patience) {
        const double length = 6 + patience;
        Edit(distance, 0, length);
        int questions = patience;
        DPKSetAbortCallback(context, ask, &questions);
        stops += DPKApplyChanges(context) == DPK_STOPPED;
        // questions ends with the round and the callback holds its address, so the callback has to
        // be taken off first.
        DPKSetAbortCallback(context, nullptr, nullptr);
        // Finishes the edit if it was stopped. If it ran through, this must leave the result as it
        // is.
        DPKApplyChanges(context);
        EXPECT_EQ(DPKGetStatus(context), uint32_t{DPK_STATUS_SATISFIED}) << patience;
        EXPECT_NEAR(Distance(a, b), length, 2e-6) << patience;
    }
    EXPECT_GT(stops, 1);
}

TEST_F(Ring, AbortOnTheWayToTheOldDrawingChangesNothing) {
    const auto ask = [](void* left) -> int32_t { return --*static_cast<int*>(left) < 0; };
    int stops = 0;
    for (int patience = 0; patience < 100; ++patience) {
        // 10 is the length as drawn. Going to 10 and then 15 leaves an old drawing to return to
        // and the ring standing away from it.
        for (const double length : {10, 15}) {
            Edit(bars[1], 0, length);
            ExpectSolved();
        }
        const double x = X(corners[2]), y = Y(corners[2]);
        Edit(bars[1], 0, 10);
        int questions = patience;
        DPKSetAbortCallback(context, ask, &questions);
        const int32_t result = DPKApplyChanges(context);
        DPKSetAbortCallback(context, nullptr, nullptr);
        if (result == DPK_OK) break;
        ++stops;
        ExpectAt(corners[2], x, y, 0);
    }
    EXPECT_GT(stops, 1);
}

TEST_F(Solving, WhatCannotHoldDoesNotSpoilTheRest) {
    const DPKHandle a = FixedPoint(0, 0), b = FixedPoint(5, 0), c = Point(2, 1), d = Point(2, 7);
    // c would have to be 1 from both fixed points, which are 5 apart. For d, lengths of 6 and 7 do
    // meet.
    const DPKHandle impossible[] = {DPKCreateDistance(context, 1, a, c), DPKCreateDistance(context, 1, b, c)};
    const DPKHandle possible[] = {DPKCreateDistance(context, 6, a, d), DPKCreateDistance(context, 7, b, d)};
    EXPECT_EQ(Solve() & DPK_STATUS_SATISFIED, 0u);
    const auto holds = [this](DPKHandle constraint) {
        return (DPKGetObjectState(context, constraint) & DPK_STATE_SATISFIED) != 0;
    };
    EXPECT_FALSE(holds(impossible[0]) && holds(impossible[1]));
    // The sketch as a whole fails, but these two share just fixed points with the others and have
    // a state of their own.
    EXPECT_TRUE(holds(possible[0]) && holds(possible[1]));
    EXPECT_NEAR(Distance(a, d), 6, 2e-6);
    EXPECT_NEAR(Distance(b, d), 7, 2e-6);
    EXPECT_LT(Distance(a, c), 10) << "it stays near";
}

// What must hold for every pair of objects that has a distance, in either order of the arguments.
TEST_F(Solving, DistancesOfAllKindsOfPairs) {
    const double value = 1.5;
    for (const bool swapped : {false, true}) {
        const auto distance = [&](DPKHandle first, DPKHandle second) {
            const DPKHandle constraint = swapped ? DPKCreateDistance(context, value, second, first)
                                                 : DPKCreateDistance(context, value, first, second);
            EXPECT_NE(constraint, 0u);
            ExpectSolved();
        };
        {
            const DPKHandle point = Point(2, 1), line = Line(1, 0, 3, 1);
            distance(point, line);
            EXPECT_NEAR(Offset(point, line), value, 2e-6);
        }
        {
            const DPKHandle point = Point(4, 1), circle = Circle(0, 0, 2);
            distance(point, circle);
            EXPECT_NEAR(Distance(point, circle) - Param(circle, 2), value, 2e-6);
        }
        {
            const DPKHandle circle = Circle(0, 4, 2), line = Line(1, 0, 3, 0.2);
            distance(circle, line);
            EXPECT_NEAR(std::abs(Offset(circle, line)) - Param(circle, 2), value, 2e-6);
        }
        {
            const DPKHandle inner = Circle(0.1, 0, 2), outer = Circle(0, 0, 3);
            distance(inner, outer);
            EXPECT_NEAR(Distance(inner, outer), 0, 2e-6);
            // Signed by the order of arguments: the radius of the second less that of the first.
            // Swapped, the circle called inner has to become larger by 1.5.
            EXPECT_NEAR(Param(outer, 2) - Param(inner, 2), swapped ? -value : value, 2e-6);
        }
        {
            const DPKHandle first = Line(0, 0, 1, 0.1), second = Line(0, 1, 2, 0);
            distance(first, second);
            EXPECT_NEAR(std::abs(Offset(second, first)), value, 2e-6);
            // A distance also makes two lines parallel, and atan2 tells the same direction from
            // the opposite one.
            EXPECT_NEAR(std::atan2(Param(first, 3), Param(first, 2)), std::atan2(Param(second, 3), Param(second, 2)),
                        2e-6);
        }
    }
    // A point and an ellipse can have no distance, and the call answers with 0 instead of a
    // handle.
    EXPECT_EQ(DPKCreateDistance(context, 1, Point(0, 0), Ellipse(0, 0, 1, 0, 2, 1)), 0u);
}

TEST_F(Solving, MovesOnlyWhatIsFree) {
    // A fixed axis and a circle that has to come nearer: it moves straight down and keeps its size.
    const DPKHandle axis = Line(0, 0, 1, 0), circle = Circle(5, 3, 2);
    DPKCreateFixation(context, axis);
    // 0 between edge and line means touching. Growing to a radius of 3 would do that too, but the
    // size has to stay.
    DPKCreateDistance(context, 0, circle, axis);
    ExpectSolved();
    ExpectAt(circle, 5, 2);
    EXPECT_NEAR(Param(circle, 2), 2, 1e-6);
}

TEST_F(Solving, FixedObjectsOfEveryKindStay) {
    const DPKHandle objects[] = {Point(1, 2), Line(1, 1, 2, 1), Circle(3, 3, 1), Ellipse(0, 5, 1, 1, 2, 1)};
    const DPKHandle free = Point(7, 7);
    std::vector<double> before;
    for (const DPKHandle object : objects) {
        DPKCreateFixation(context, object);
        for (int i = 0; i < DPKGetObjectParamCount(context, object); ++i) before.push_back(Param(object, i));
    }
    for (const DPKHandle object : {objects[0], objects[1], objects[2]}) DPKCreateDistance(context, 1, free, object);
    Solve(); // three distances are one too many: what is fixed may not give way
    // n runs through before in the order it was filled, so both loops have to visit objects and
    // parameters alike.
    for (std::size_t n = 0; const DPKHandle object : objects)
        for (int i = 0; i < DPKGetObjectParamCount(context, object); ++i)
            EXPECT_NEAR(Param(object, i), before[n++], 1e-9);
}

TEST_F(Solving, ALineDoesNotSwingRoundToSpareAPointAShortWay) {
    for (const double x : {0, 6}) Point(x, 5); // the drawing is much larger than the way between the points
    const DPKHandle line = Line(3, 0, 1, 0);
    DPKCreateIncidence(context, Point(3, 0), line);
    DPKCreateIncidence(context, Point(3.2, 0.2), line);
    ExpectSolved();
    // Parameter 3 is the y part of the direction: 0.71 at 45 degrees, 0.2 at about 11.5.
    EXPECT_LT(std::abs(DPKGetObjectParam(context, line, 3)), 0.2); // 45 degrees, were both points to stay
}

// A post whose ends keep their heights can only tilt to get longer: both ends go half the way.
TEST_F(Solving, WhatMustGoFarGoesNoFartherThanItMust) {
    const DPKHandle base = FixedPoint(-5, 0), foot = Point(0, 0), top = Point(0, 10);
    DPKCreateVerticalDistance(context, 0, base, foot);
    DPKCreateVerticalDistance(context, 10, base, top);
    const DPKHandle length = DPKCreateDistance(context, 10, foot, top);
    ExpectSolved();
    Edit(length, 0, 12);
    ExpectSolved();
    // A post of 12 between heights 10 apart leans by sqrt(44) = 6.63, so each end goes 3.32. To
    // which side is left open.
    const double half = std::sqrt(12 * 12 - 10 * 10) / 2;
    EXPECT_NEAR(std::abs(X(foot)), half, 0.1);
    EXPECT_NEAR(std::abs(X(top)), half, 0.1);
}

// It would all but vanish, were only its centre to stay.
TEST_F(Solving, ACircleGivesWayTogetherWithItsRim) {
    const DPKHandle base = FixedPoint(-5, 0), foot = Point(0, 0), top = Point(0, 10), circle = Circle(3, 10, 3);
    DPKCreateVerticalDistance(context, 0, base, foot);
    DPKCreateVerticalDistance(context, 10, base, top);
    DPKCreateIncidence(context, top, circle);
    const DPKHandle length = DPKCreateDistance(context, 10, foot, top);
    ExpectSolved();
    Edit(length, 0, 12);
    ExpectSolved();
    // The top moves by about 3.3 and the centre is 3 from it, so a centre that stayed behind could
    // leave a radius of about 0.3.
    EXPECT_GT(Param(circle, 2), 1.5);
}

// The outline of a plate with 12 sides, whose corners are rounded or not.
TEST_F(Solving, ASideThatChangesMovesNothingButItsNeighbours) {
    constexpr int sides = 12;
    constexpr double pi = 3.14159265358979323846, size = 10;
    for (const bool isRound : {false, true}) {
        std::vector<DPKHandle> points, lines;
        const auto point = [&](double x, double y) {
            points.push_back(Point(x, y));
            return points.back();
        };
        std::vector<DPKHandle> starts, ends;
        for (int i = 0; i < sides; ++i) {
            const double from = 2 * pi * i / sides, to = 2 * pi * (i + 1) / sides, cut = isRound ? 0.2 : 0;
            const double x = size * std::cos(from), y = size * std::sin(from);
            const double dx = size * std::cos(to) - x, dy = size * std::sin(to) - y;
            starts.push_back(point(x + cut * dx, y + cut * dy));
            ends.push_back(point(x + (1 - cut) * dx, y + (1 - cut) * dy));
            lines.push_back(Line(x, y, dx, dy));
            DPKCreateIncidence(context, starts[i], lines[i]);
            DPKCreateIncidence(context, ends[i], lines[i]);
        }
        for (int i = 0; i < sides; ++i) {
            const int next = (i + 1) % sides;
            if (!isRound) {
                DPKCreateIncidence(context, ends[i], starts[next]);
                continue;
            }
            const double corner = 2 * pi * (i + 1) / sides, length = Distance(starts[i], ends[i]);
            // The tangent points lie a fifth of a side from the corner, which is a third of
            // length. Divided by tan(15 degrees) this gives the radius, 1.035 / 0.268 = 3.86, and
            // puts the centre 4 inside the corner, at off = 6.
            const double radius = length / 3 / std::tan(pi / sides), off = size - radius / std::cos(pi / sides);
            const DPKHandle arc = Circle(off * std::cos(corner), off * std::sin(corner), radius);
            for (const DPKHandle end : {ends[i], starts[next]}) DPKCreateIncidence(context, end, arc);
            for (const DPKHandle line : {lines[i], lines[next]}) DPKCreateTangency(context, arc, line);
        }
        ExpectSolved();
        std::vector<std::pair<double, double>> before;
        for (const DPKHandle corner : points) before.emplace_back(X(corner), Y(corner));

        DPKCreateHorizontality(context, lines[2]); // 15 degrees off
        ExpectSolved();
        EXPECT_NEAR(Y(starts[2]), Y(ends[2]), 5e-6);
        int moved = 0;
        for (std::size_t i = 0; i < points.size(); ++i)
            moved += std::hypot(X(points[i]) - before[i].first, Y(points[i]) - before[i].second) > 1e-5;
        // With sharp corners two points meet at each corner, so 8 points are the four corners of
        // the side and its two neighbours.
        EXPECT_LE(moved, 8) << (isRound ? "rounded" : "sharp corners");
    }
}

// Of a chain that is bent at right angles, each side in turn is made 0 and long again. Its ends coincide in between;
// they come apart on the side where they were, however the chain lies.
TEST_F(Solving, ALengthThatWasZeroGrowsBackToItsSide) {
    constexpr int sides = 3;
    for (double angle = 0.1; angle < 6; angle += 0.8) {
        std::vector<DPKHandle> corners{FixedPoint(0, 0)}, lengths;
        for (int i = 0; i < sides; ++i) {
            const double way = angle + (i % 2 ? 3.14159265358979 / 2 : 0), dx = std::cos(way), dy = std::sin(way);
            const double x = X(corners[i]), y = Y(corners[i]);
            corners.push_back(Point(x + 5 * dx, y + 5 * dy));
            // direction is a fixed line that carries the angle, so the side keeps it at a length
            // of 0, when its ends no longer show one. Forwards or backwards stays open.
            const DPKHandle side = Line(x, y, dx, dy), direction = Line(50, 50, dx, dy);
            DPKCreateFixation(context, direction);
            DPKCreateParallelity(context, side, direction);
            for (const int end : {i, i + 1}) DPKCreateIncidence(context, corners[end], side);
            lengths.push_back(DPKCreateDistance(context, 5, corners[i], corners[i + 1]));
        }
        ExpectSolved();
        std::vector<std::pair<double, double>> home;
        for (const DPKHandle corner : corners) home.emplace_back(X(corner), Y(corner));
        for (int side = 0; side < sides; ++side) {
            SCOPED_TRACE(testing::Message() << "side " << side << " at " << angle);
            for (const double length : {0.0, 5.0}) {
                Edit(lengths[side], 0, length);
                ExpectSolved();
                EXPECT_NEAR(Distance(corners[side], corners[side + 1]), length, 2e-6);
            }
            for (int i = 0; i <= sides; ++i) ExpectAt(corners[i], home[i].first, home[i].second);
        }
        // Three corners then lie on one spot, and two directions have to come back together.
        for (const double length : {0.0, 5.0}) { // two neighbours at once
            for (const int side : {0, 1}) Edit(lengths[side], 0, length);
            ExpectSolved();
        }
        for (int i = 0; i <= sides; ++i) ExpectAt(corners[i], home[i].first, home[i].second);
    }
}

TEST_F(Solving, ALengthThatWasZeroGrowsBackFromAFixedPointInEitherOrder) {
    const DPKHandle post = FixedPoint(6, 0), first = Point(6, 3), second = Point(9, 0);
    const DPKHandle lengths[] = {DPKCreateDistance(context, 3, first, post),
                                 DPKCreateDistance(context, 3, post, second)};
    for (const bool isDrawing : {false, true})
        for (const double length : {3.0, 0.0, 5.0}) {
            // The second pass adds an unrelated point before each edit, so the sides have to be
            // remembered through a change of the sketch itself.
            if (isDrawing) Point(0, length);
            for (const DPKHandle distance : lengths) Edit(distance, 0, length);
            ExpectSolved();
            // No constraint tells the direction, and at 0 both points lie on the post. Still 5 has
            // to lead up and to the right, as 3 did.
            ExpectAt(first, 6, length);
            ExpectAt(second, 6 + length, 0);
        }
}

TEST_F(Solving, WhatWasMadeOneByMistakePartsToItsOldSide) {
    const DPKHandle post = FixedPoint(0, 0), point = Point(5, 0), circle = Circle(0, 5, 2), wheel = Circle(0, -5, 2);
    DPKCreateRadius(context, 2, wheel);
    DPKCreateDistance(context, 5, point, post);
    DPKCreateDistance(context, 3, post, circle);
    DPKCreateDistance(context, 3, post, wheel);
    ExpectSolved();
    // Each mistake puts on the post what a distance keeps away from it, the point by 5 and the
    // circles by 3 from their edges.
    std::vector<DPKHandle> mistakes{DPKCreateIncidence(context, post, point)};
    for (const DPKHandle round : {circle, wheel}) mistakes.push_back(DPKCreateConcentric(context, post, round));
    EXPECT_FALSE(Solve() & DPK_STATUS_SATISFIED);
    for (const DPKHandle mistake : mistakes) DPKRemoveObject(context, mistake);
    ExpectSolved();
    ExpectAt(point, 5, 0);
    ExpectAt(circle, 0, Param(circle, 2) + 3);
    ExpectAt(wheel, 0, -5);
}

// Where points are one, a distance between them pushes nothing: not even by a little, edit by edit.
TEST_F(Solving, AContradictionThatStaysMovesNothingAnyMore) {
    const DPKHandle one = Point(0, 0), other = Point(5, 0), distance = DPKCreateDistance(context, 5, one, other);
    DPKCreateIncidence(context, one, other);
    const auto solveWith = [&](double value) {
        Edit(distance, 0, value);
        Solve();
    };
    // Two edits to settle: the contradiction may move the points at first, and the place they
    // reach is then the measure.
    for (const double value : {4, 5}) solveWith(value);
    const double x = X(one), y = Y(one);
    for (const double value : {6, 7, 8}) solveWith(value);
    for (const DPKHandle point : {one, other}) ExpectAt(point, x, y, 1e-9);
}

// Two parallel lines that touch a circle on the same side are one, and enclose no angle.
TEST_F(Solving, ContradictionsDriveNothingOutOfSight) {
    const DPKHandle point = Point(1.5, 5), one = Line(1.5, -3.5, -0.5, 1), other = Line(3, 0, 0.5, 1);
    const DPKHandle circle = Circle(-3, -3, 2);
    DPKCreateTangency(context, other, circle);
    DPKCreateParallelity(context, other, one);
    DPKCreateTangency(context, one, circle);
    const DPKHandle distance = DPKCreateDistance(context, 3, point, other);
    DPKCreateIncidence(context, point, one);
    // one and other are held parallel, so an angle of 1 between them cannot be had.
    const DPKHandle angle = DPKCreateAngle(context, 1, other, one);
    EXPECT_TRUE(Solve() & DPK_STATUS_VIOLATED);
    EXPECT_LT(std::hypot(X(point), Y(point)), 100);

    DPKRemoveObject(context, angle);
    // With the angle gone, the lines may be one and the point lie on both, so a distance of 0 has
    // a solution.
    Edit(distance, 0, 0);
    ExpectSolved();
    EXPECT_LT(std::hypot(X(point), Y(point)), 100);
}

// Two lines are parallel only because of a bar that just reaches. By what the tolerances leave it, they cross a million
// away, where a wheel that doesn't fit between them would.
TEST_F(Solving, WhatDoesntFitBetweenParallelsStaysAsDrawn) {
    const DPKHandle corner = FixedPoint(0, 0), end = Point(38, 0), floor = Line(0, 0, 1, 0),
                    ceiling = Line(0, 40, 1, 0);
    DPKCreateFixation(context, ceiling);
    for (const DPKHandle point : {corner, end}) DPKCreateIncidence(context, point, floor);
    DPKCreateDistance(context, 38, corner, end);
    // Leaves end just a height of 0. But a height h adds only about h * h / 76 to the distance:
    // 0.01 makes 1.3e-6, so the floor can tilt a little and hardly show it.
    DPKCreateHorizontalDistance(context, 38, corner, end);
    const DPKHandle wheel = Circle(20, 19, 2);
    DPKCreateRadius(context, 2, wheel);
    const DPKHandle height = DPKCreateDistance(context, 17, wheel, floor);
    // Negative as the wheel lies below the ceiling: 19 - 40 - 2 = -23. This asks for a centre at
    // 19, and so does 17 + 2 above the floor.
    DPKCreateDistance(context, -23, wheel, ceiling);
    ExpectSolved();
    // Now 20 + 2 = 22 is asked for from below and still 19 from above.
    Edit(height, 0, 20);
    EXPECT_TRUE(Solve() & DPK_STATUS_VIOLATED);
    ExpectAt(wheel, 20, 19, 1e-6);
    Edit(height, 0, 17);
    ExpectSolved();
    ExpectAt(wheel, 20, 19, 1e-6);
}

// A narrow angle, or a value that is larger than the drawing, leads far away.
TEST_F(Solving, WhatIsMeantToBeFarAwayGoesThere) {
    const DPKHandle left = FixedPoint(0, 0), right = FixedPoint(1, 0), top = Point(0.5, 0.5);
    const DPKHandle wall = Line(0, 0, 0, 1), roof = Line(1, 0, -1, 1);
    DPKCreateFixation(context, wall);
    for (const DPKHandle line : {wall, roof}) DPKCreateIncidence(context, top, line);
    DPKCreateIncidence(context, right, roof);
    const DPKHandle angle = DPKCreateAngle(context, std::atan(1), wall, roof);
    const DPKHandle other = Point(0, -1), distance = DPKCreateDistance(context, 1, left, other);
    ExpectSolved();
    Edit(angle, 0, 0.001);
    ExpectSolved();
    // wall and roof are 1 apart at the base, so at this angle they meet about 1000 above it.
    EXPECT_NEAR(Y(top), 1 / std::tan(0.001), 0.01);
    Edit(distance, 0, 1e6);
    ExpectSolved();
    EXPECT_NEAR(std::hypot(X(other), Y(other)), 1e6, 1e-3);
}

// A circle is as large as its radius, not as small as the gap between its centre and a point.
TEST_F(Solving, WhatHoldsIsSolvedBesideAContradictionInALargeCircle) {
    const DPKHandle circle = Circle(0, 0, 50), point = Point(0.01, 0);
    DPKCreateFixation(context, circle);
    DPKCreateIncidence(context, point, circle);
    const DPKHandle near = Point(0, 0.01), nearer = Point(0, 0.02);
    // 1 and 2 between the same two points cannot both hold. The point and the large circle have no
    // part in that and must still come together, 50 from the centre.
    DPKCreateDistance(context, 1, near, nearer);
    DPKCreateDistance(context, 2, near, nearer);
    EXPECT_TRUE(Solve() & DPK_STATUS_VIOLATED);
    EXPECT_NEAR(std::hypot(X(point), Y(point)), 50, 1e-6);
}

} // namespace
