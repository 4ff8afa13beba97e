// Only what must move moves, and no farther than it has to.

#include "solver/api/tests/support/Sketch.h"

namespace {

// Checks how far things move when a drawing is solved, edited or dragged. SetUp solves a triangle
// and remembers its place; TearDown compares it after every test, so whatever a test does
// elsewhere must leave an unrelated figure exactly as it was. Tests mostly draw a figure that
// holds or nearly holds, solve it, note its places, change one thing and solve again, then bound
// the movement. Tests must not tie anything to the triangle. The context has to exist before SetUp
// runs.
class Placing : public Sketch {
protected:
    // A triangle that is finished, beside which something else is worked on.
    void SetUp() override {
        // Drawn a little off, with sides of about 3.1, 4.1 and 4.9 for the 3, 4 and 5 asked for
        // below, so the first solve moves them. That is why the places are noted only after it.
        const DPKHandle corners[] = {Point(50, 7), Point(53.1, 7.2), Point(50.2, 11.1)};
        DPKCreateDistance(context, 3, corners[0], corners[1]);
        DPKCreateDistance(context, 4, corners[0], corners[2]);
        DPKCreateDistance(context, 5, corners[1], corners[2]);
        ExpectSolved();
        finished_.assign(std::begin(corners), std::end(corners));
        places_ = Places(finished_);
    }
    // Compares with plain equality, so even a second solve that ends within the precision but in
    // other last digits counts as a failure.
    void TearDown() override { EXPECT_EQ(Places(finished_), places_) << "not a digit of it changes"; }

    std::vector<double> Places(const std::vector<DPKHandle>& points) const {
        std::vector<double> places;
        // Two numbers for each point: the one at index i has its x at 2i and its y at 2i + 1.
        for (const DPKHandle point : points) places.insert(places.end(), {X(point), Y(point)});
        return places;
    }

private:
    std::vector<DPKHandle> finished_;
    std::vector<double> places_;
};

TEST_F(Placing, LinesTurnWhereTheyLie) {
    for (const double away : {0.0, 100.0, 1000.0})
        for (const bool isAngle : {false, true}) {
            // All six rounds share one context, so figures from earlier rounds are still there
            // while a later one is solved.
            SCOPED_TRACE(away);
            const DPKHandle ends[] = {Point(away, away), Point(away + 5, away), Point(away, away + 3),
                                      Point(away + 5, away + 3.9)};
            const DPKHandle lines[] = {Line(away, away, 1, 0), Line(away, away + 3, 5, 0.9)};
            // i / 2 puts the first two points on the first line and the last two on the second.
            for (int i = 0; i < 4; ++i) DPKCreateIncidence(context, ends[i], lines[i / 2]);
            // Pointers can't be handles, so the braces give the vector a range to copy and not a
            // list of two elements.
            const std::vector<double> before = Places({ends, ends + 4});
            // An angle of 0 and parallelity ask for the same thing and must move the drawing
            // equally little.
            isAngle ? DPKCreateAngle(context, 0, lines[0], lines[1])
                    : DPKCreateParallelity(context, lines[0], lines[1]);
            ExpectSolved();
            const std::vector<double> after = Places({ends, ends + 4});
            // The second line rises 0.9 over its 5, so that is what one end would travel if this
            // line did all the turning. Turning about the origin instead would carry points drawn
            // at 1000 by more than 90, even for half the angle.
            for (std::size_t i = 0; i < before.size(); ++i) EXPECT_LT(std::abs(after[i] - before[i]), 0.9);
        }
}

// Each turns a little. The far one alone would swing about its pin, and its other end would go twice as far.
TEST_F(Placing, FiguresFarApartShareTheTurnThatMakesThemParallel) {
    constexpr double turn = 0.3, length = 13, radius = 1;
    // A bar hangs on the pin with its length given, and an arm goes on from the knee. The knee can
    // swing, and the end is only held to the arm, so this figure has freedom to take its part of
    // the turn.
    const DPKHandle pin = FixedPoint(-60, 0), knee = Point(-57.7, 2.5), end = Point(-52, 0);
    const DPKHandle bar = Line(-60, 0, 2.3, 2.5), arm = Line(-52, 0, 5.7, -2.5);
    for (const DPKHandle point : {pin, knee}) DPKCreateIncidence(context, point, bar);
    for (const DPKHandle point : {knee, end}) DPKCreateIncidence(context, point, arm);
    DPKCreateDistance(context, std::hypot(2.3, 2.5), pin, knee);

    // The slot's direction is the arm's plus 0.3, so the two figures are exactly that far from
    // parallel, whichever of them turns.
    const double way = std::atan2(-2.5, 5.7) + turn, dx = std::cos(way), dy = std::sin(way);
    std::vector<DPKHandle> sides, ends; // of a slot
    for (const double side : {-radius, radius}) {
        // (-dy, dx) is the direction across the slot, so each side lies one radius from its axis.
        sides.push_back(Line(-side * dy, side * dx, dx, dy));
        for (const double along : {0.0, length}) {
            // The order is both ends of one side, then both of the other. So ends[i] and ends[2 +
            // i] lie across from each other, and the arc below joins these two.
            ends.push_back(Point(along * dx - side * dy, along * dy + side * dx));
            DPKCreateIncidence(context, ends.back(), sides.back());
        }
    }
    for (const int i : {0, 1}) {
        const DPKHandle arc = Circle(i * length * dx, i * length * dy, radius);
        for (const DPKHandle point : {ends[i], ends[2 + i]}) DPKCreateIncidence(context, point, arc);
        for (const DPKHandle side : sides) DPKCreateTangency(context, side, arc);
    }
    // One corner is pinned, so the slot can only turn about it. ends[3] is the corner across from
    // it and travels farthest.
    DPKCreateFixation(context, ends[0]);
    ExpectSolved();

    const double x = X(ends[3]), y = Y(ends[3]);
    DPKCreateParallelity(context, arm, sides[0]);
    ExpectSolved();
    // Alone the slot would have to turn by 0.3, which carries this corner about 3.9, as it lies
    // 13.2 from the pin. The limit is 1.95, about half of that.
    EXPECT_LT(std::hypot(X(ends[3]) - x, Y(ends[3]) - y), turn * length / 2);
}

// The far line is upright, so the other one has to turn, with the point that keeps its distance from it. That can stay
// where it is.
TEST_F(Placing, LineSetAtADistanceFromAFarOneTurnsInPlace) {
    for (const double slope : {-0.2, -0.1, 0.1, 0.2})
        for (const int side : {-1, 1}) {
            // The point lies 0.8 beside the line at height 3.5, to the left or the right of it.
            // For slope 0.2 and side 1 that is x = 25 + 0.8 + 0.7 = 26.5.
            const DPKHandle line = Line(25, 0, slope, 1), point = Point(25 + 0.8 * side + 3.5 * slope, 3.5);
            const DPKHandle far = Line(0, 5, 0, 1), circle = Circle(-1.2, 5, 1.2);
            // The distance is taken from the drawing, and the circle touches the far line as
            // drawn, so the first solve has nothing to correct and y below is the height the point
            // was given.
            DPKCreateDistance(context, Offset(point, line), point, line);
            DPKCreateTangency(context, far, circle);
            DPKCreateVerticality(context, far);
            ExpectSolved();
            // Only the height is compared. x may change, since the line has to turn upright at 25
            // from the far one.
            const double y = Y(point);
            DPKCreateDistance(context, 25, line, far);
            ExpectSolved();
            EXPECT_NEAR(Y(point), y, 0.5) << slope << " " << side;
        }
}

// The distance of two lines is measured at a foot that may lie far beyond both: what it misses there is no licence to
// go as far.
TEST_F(Placing, FiguresFarApartTurnForTheDistanceOfTheirSides) {
    for (const double turn : {-0.3, -0.15, 0.15, 0.3}) {
        const double c = std::cos(turn), s = std::sin(turn);
        // Places a point in the bracket's own frame, whose origin is (70, 8) and which is turned
        // by the angle under test. The lines and the arc centre below are written out with the
        // same formula.
        const auto at = [&](double along, double off) {
            return Point(70 + along * c - off * s, 8 + along * s + off * c);
        };
        const DPKHandle slot[] = {Point(8, -2), Point(16, -2), Point(16, 2), Point(8, 2)};
        const DPKHandle below = Line(8, -2, 1, 0), above = Line(16, 2, -1, 0);
        const DPKHandle bracket[] = {at(-6, 0), at(6, 0), at(8, 2), at(8, 8)};
        const DPKHandle side = Line(70, 8, c, s), end = Line(70 + 8 * c - 2 * s, 8 + 8 * s + 2 * c, -s, c);
        const DPKHandle arcs[] = {Circle(8, 0, 2), Circle(16, 0, 2), Circle(70 + 6 * c - 2 * s, 8 + 6 * s + 2 * c, 2)};
        // Each entry has a line, the points at its ends and the arc that begins at each of them. 0
        // means that this end is free, and the loop below then makes neither incidence nor
        // tangency with an arc.
        const struct {
            DPKHandle line, points[2], arcs[2];
        } sides[] = {{below, {slot[0], slot[1]}, {arcs[0], arcs[1]}},
                     {above, {slot[3], slot[2]}, {arcs[0], arcs[1]}},
                     {side, {bracket[0], bracket[1]}, {0, arcs[2]}},
                     {end, {bracket[3], bracket[2]}, {0, arcs[2]}}};
        for (const auto& [line, points, touched] : sides)
            for (const int i : {0, 1}) {
                DPKCreateIncidence(context, points[i], line);
                if (!touched[i]) continue;
                DPKCreateIncidence(context, points[i], touched[i]);
                DPKCreateTangency(context, line, touched[i]);
            }
        // Both lengths are as drawn: 16 - 8 on the slot and 6 + 6 on the bracket.
        DPKCreateDistance(context, 8, slot[0], slot[1]);
        DPKCreateDistance(context, 12, bracket[0], bracket[1]);
        ExpectSolved();
        std::vector<std::pair<double, double>> before;
        for (const DPKHandle point : slot) before.emplace_back(X(point), Y(point));
        for (const DPKHandle point : bracket) before.emplace_back(X(point), Y(point));
        // At the middle of the bracket's side, (70, 8), the height above y = 2 is 6 already, so
        // only the direction is wrong. The line above runs towards negative x, so the side lies to
        // its right, hence the minus.
        DPKCreateDistance(context, -6, above, side);
        ExpectSolved();
        for (std::size_t i = 0; i < before.size(); ++i) {
            const DPKHandle point = i < 4 ? slot[i] : bracket[i - 4];
            // At a turn of 0.3 the bracket's side, extended back to x = 12 over the slot, is 58 *
            // 0.309 = 17.9 away from where it should be. Making up for that by shifting a figure
            // would break this limit at once.
            EXPECT_LT(std::hypot(X(point) - before[i].first, Y(point) - before[i].second), 4) << i << ", " << turn;
        }
    }
}

TEST_F(Placing, ParallelsTurnWhereTheyWereDraggedTo) {
    const double slope = 0.1;
    const DPKHandle point = Point(0, 0), lines[] = {Line(0, 0, 1, 0), Line(0, 2, 1, 0)};
    DPKCreateIncidence(context, point, lines[0]);
    DPKCreateDistance(context, 2, lines[0], lines[1]);
    const DPKHandle angle = DPKCreateAngleOX(context, 0, lines[0]);
    ExpectSolved();
    // Ten steps of 100 take the point to x = 1000, far from where the lines were first drawn. It
    // asserts, since the checks below make sense only there.
    for (int step = 0; step < 10; ++step) ASSERT_EQ(DPKMoveObjects(context, 1, &point, 100, 0), DPK_OK);
    // Turning by 0.1 about the old place at the origin would lift the point by nearly 100, which
    // the check on y would show.
    Edit(angle, 0, slope);
    ExpectSolved();
    EXPECT_NEAR(X(point), 1000, 1e-3) << "nothing else is drawn there, so they turn about it";
    EXPECT_NEAR(Y(point), 0, 1e-3);
}

// Two points lie in the one place where two lines cross: the way from one to the other tells nothing.
TEST_F(Placing, APointAtTheEndOfABarFollowsTheCornerThatHoldsIt) {
    const DPKHandle circle = Circle(25.721, 4.335, 1.128), end = Point(29.89, 7.825), far = Point(32.383, -1.519);
    // Both corners are held to both lines, so they must stay at the crossing and have no distance
    // between them from which a direction could be taken.
    const DPKHandle corners[] = {Point(26.694, 2.824), Point(26.694, 2.824)};
    const DPKHandle lines[] = {Line(27.635, 4.558, std::cos(1.074), std::sin(1.074)),
                               Line(26.251, 2.971, std::cos(0.32), -std::sin(0.32))};
    DPKCreateFixation(context, circle);
    for (const DPKHandle corner : corners)
        for (const DPKHandle line : lines) DPKCreateIncidence(context, corner, line);
    DPKCreateTangency(context, lines[1], circle);
    DPKCreateAngle(context, -1.39401, lines[0], lines[1]);
    // Measured from the circle's edge: the corner is 1.797 from the centre, and the radius is
    // 1.128.
    DPKCreateDistance(context, 0.669661, corners[1], circle);
    DPKCreateDistance(context, -0.423989, end, lines[0]);
    // This distance is all that holds the far point, so it could swing round the corner freely;
    // that it doesn't is what the test is about.
    DPKCreateDistance(context, 7.15772, corners[1], far);
    const DPKHandle length = DPKCreateDistance(context, 5.93521, end, corners[0]);
    ExpectSolved();
    for (const double value : {5.43, 5.9, 5.2, 5.7, 6.1, 5.0}) {
        // Noted anew before each edit, so the limit holds for one step and not for the sum. The
        // largest step, from 6.1 to 5.0, changes the length by 1.1, more than twice what the far
        // point may move.
        const double x = X(far), y = Y(far);
        Edit(length, 0, value);
        ExpectSolved();
        EXPECT_LT(std::hypot(X(far) - x, Y(far) - y), 0.5);
    }
}

TEST_F(Placing, SymmetricLinesMeetWhereTheyWereDrawn) {
    const double x = 1000, y = 500;
    // The corner is drawn 0.2 above the axis, and the slopes 0.9 and -1.1 are no mirror images.
    // Lines that cross and are symmetric meet on the axis, so the corner has to come down to it
    // while both lines turn.
    const DPKHandle corner = Point(x, y + 0.2);
    const DPKHandle axis = Line(x, y, 1, 0.05), lines[] = {Line(x, y + 0.2, 1, 0.9), Line(x, y + 0.2, 1, -1.1)};
    // The axis is drawn slightly slanted and made level first, on its own, so the solve under test
    // starts from a level one.
    DPKCreateHorizontality(context, axis);
    for (const DPKHandle line : lines) DPKCreateIncidence(context, corner, line);
    ExpectSolved();
    DPKCreateSymmetric(context, axis, lines[0], lines[1]);
    ExpectSolved();
    EXPECT_LT(std::hypot(X(corner) - x, Y(corner) - y), 0.5);
}

TEST_F(Placing, ImpossibleValueLeavesTheDrawingAloneAndTheOldOneBringsItHome) {
    const DPKHandle a = FixedPoint(0, 0), b = FixedPoint(5, 0), top = Point(2, 3);
    const DPKHandle length = DPKCreateDistance(context, 4, a, top);
    DPKCreateDistance(context, 4, b, top);
    ExpectSolved();
    const std::vector<double> home = Places({top});
    // The other two sides are 5 and 4, so this one can lie between 1 and 9: 12 and 40 are too
    // long, and 0.5 is too short.
    for (const double impossible : {12.0, 40.0, 0.5}) {
        Edit(length, 0, impossible);
        EXPECT_EQ(Solve() & DPK_STATUS_SATISFIED, 0u);
        EXPECT_EQ(Places({top}), home);
    }
    Edit(length, 0, 4);
    ExpectSolved();
    // The top also fits below the line from a to b. Exact equality holds because the failed solves
    // left the point where it was, so the old value is met again without any movement.
    EXPECT_EQ(Places({top}), home) << "not on the other side";
}

TEST_F(Placing, NoRadiusFallsBelowZeroForAValue) {
    const DPKHandle inner = Circle(0, 0, 1), outer = Circle(0, 0, 2), beside = Circle(4, 0.1, 2);
    DPKCreateRadius(context, 1, inner);
    DPKCreateTangency(context, outer, beside);
    // With the centres together, -1 means that the outer radius is 1 + 1 = 2. By the same sum the
    // 30 set below would need 1 - 30 = -29.
    const DPKHandle gap = DPKCreateDistance(context, -1, outer, inner);
    ExpectSolved();
    // Parameter 2 of a circle is its radius. The neighbour is read too, because it touches the
    // outer circle and would be drawn along by any change of it.
    const auto sizes = [&] { return std::vector{Param(inner, 2), Param(outer, 2), Param(beside, 2), X(beside)}; };
    const std::vector<double> home = sizes();
    EXPECT_NEAR(home[1], 2, 1e-9);
    Edit(gap, 0, 30);
    EXPECT_EQ(Solve() & DPK_STATUS_SATISFIED, 0u);
    EXPECT_EQ(sizes(), home);
    Edit(gap, 0, -1);
    ExpectSolved();
    EXPECT_EQ(sizes(), home);
}

// Elsewhere somebody has given a distance twice, which is left out in search of a solution.
TEST_F(Placing, ANewImpossibleValueLeavesTheDrawingAloneBesideASurplusOne) {
    const DPKHandle point = Point(0, 12), start = Point(7, 0), end = Point(15, 0), line = Line(7, 0, 8, 0);
    for (const DPKHandle on : {start, end}) DPKCreateIncidence(context, on, line);
    // The end lies on a line that is 12 from the point, so the two can never be nearer than 12.
    // The 8 asked for below is therefore impossible.
    DPKCreateDistance(context, 12, point, line);
    const DPKHandle other = Point(30, 0), partner = Point(33, 0);
    // The same distance twice: one of them is surplus, but they agree, so the whole still counts
    // as solved.
    for (int i = 0; i < 2; ++i) DPKCreateDistance(context, 3, other, partner);
    ExpectSolved();
    const DPKHandle tooShort = DPKCreateDistance(context, 8, point, end);
    EXPECT_FALSE(Solve() & DPK_STATUS_SATISFIED);
    // A tolerance of 0 means that the very numbers of the drawing must be there, both after the
    // failed solve and once the bad distance is gone.
    ExpectAt(point, 0, 12, 0);
    ExpectAt(end, 15, 0, 0);
    DPKRemoveObject(context, tooShort);
    ExpectSolved();
    ExpectAt(point, 0, 12, 0);
    ExpectAt(end, 15, 0, 0);
}

TEST_F(Placing, LinesBesideAnImpossibleValueStayWhenItIsTakenBack) {
    const DPKHandle origin = FixedPoint(105.9, 61.9), top = Point(107.3, 64.8), line = Line(107.6, 64.6, -0.6, -0.8);
    DPKCreateDistance(context, -0.4, top, line);
    DPKCreateHorizontalDistance(context, 1.4, origin, top);
    // The horizontal distance alone is 1.4, so the points can't come closer than that, and the 1
    // set below is out of reach. The line hangs only on the top point and has no part in the
    // conflict.
    const DPKHandle length = DPKCreateDistance(context, 3.2, top, origin);
    ExpectSolved();
    // All four numbers of the line are compared, its place and its direction, so a slide along
    // itself or a turn would show, even though the constraint would still hold.
    const auto place = [&] { return std::vector{Param(line, 0), Param(line, 1), Param(line, 2), Param(line, 3)}; };
    const std::vector<double> home = place();
    Edit(length, 0, 1);
    EXPECT_EQ(Solve() & DPK_STATUS_SATISFIED, 0u);
    Edit(length, 0, 3.2);
    ExpectSolved();
    EXPECT_EQ(place(), home);
}

// Measured from the edge, it lies farther off than the centre.
TEST_F(Placing, PointBeyondACentreStaysBesideAnImpossibleValue) {
    const DPKHandle point = Point(0, 0.3), circle = Circle(0, 0, 0.5);
    // From the edge it is 0.5 to the centre and 0.3 beyond it, which makes the 0.8. Inside the
    // circle the value is negative.
    DPKCreateDistance(context, -0.8, point, circle);
    const DPKHandle corners[] = {Point(18, 1.2), Point(16.7, 2.7), Point(13.1, 2.6), Point(15.1, -2.2)};
    DPKCreateDistance(context, 5.1, corners[0], corners[2]);
    DPKCreateDistance(context, 4.4, corners[0], corners[3]);
    // The fourth side gets the length of the first, 5.1, so the corners form a chain of 5.1, 4.4
    // and 5.1. Its ends can be 14.6 apart at most, which the 100 set below exceeds by far.
    DPKCreateEqualDistance(context, corners[3], corners[1], corners[0], corners[2]);
    const DPKHandle side = DPKCreateDistance(context, 3.6, corners[1], corners[2]);
    ExpectSolved();
    const std::vector<double> solved = {Y(point), Y(circle), Param(circle, 2)};
    for (const double value : {100.0, 3.6}) {
        Edit(side, 0, value);
        // The result isn't looked at, since 100 can't be solved and 3.6 can. Only the circle and
        // its point count, and they must keep their exact values both times.
        Solve();
        EXPECT_EQ((std::vector{Y(point), Y(circle), Param(circle, 2)}), solved) << value;
    }
}

TEST_F(Placing, ContradictingConstraintLeavesTheDrawingAlone) {
    const DPKHandle a = FixedPoint(0, 0), b = Point(3, 1), c = Point(2, 5);
    DPKCreateDistance(context, 3, a, b);
    DPKCreateDistance(context, 4, b, c);
    ExpectSolved();
    const std::vector<double> before = Places({b, c});
    // From a over b to c it is 3 + 4 = 7 at most, so 8 contradicts the other two.
    const DPKHandle tooLong = DPKCreateDistance(context, 8, a, c);
    EXPECT_EQ(Solve() & DPK_STATUS_SATISFIED, 0u);
    EXPECT_EQ(Places({b, c}), before);
    DPKRemoveObject(context, tooLong);
    ExpectSolved();
    EXPECT_EQ(Places({b, c}), before);
}

TEST_F(Placing, WhatHangsOnAFixedPointTurnsNoMoreThanItMust) {
    const DPKHandle hinge = FixedPoint(0, 0), end = Point(10, 0.1), tip = Point(10, 3);
    DPKCreateDistance(context, 10, hinge, end);
    DPKCreateDistance(context, 3, end, tip);
    // As drawn the angle at the end is nearly a right one. For 10.6 it has to open by about 0.06,
    // which moves the tip by less than 0.2 if the end stays.
    const DPKHandle reach = DPKCreateDistance(context, std::hypot(10, 3), hinge, tip);
    ExpectSolved();
    Edit(reach, 0, 10.6);
    ExpectSolved();
    // The whole figure is still free to swing about the hinge, and a swing of 0.05 would already
    // move the end by 0.5.
    EXPECT_NEAR(Y(end), 0, 0.3);
    EXPECT_NEAR(Y(tip), 3, 0.5);
}

// Its short side has to turn far, its long ones hardly.
TEST_F(Placing, LongTriangleOnAShortRigidSideStaysWhereItPoints) {
    const DPKHandle hinge = Point(0.25, 0), other = Point(0, 0.2), top = Point(2, 3.8), line = Line(1, 0, -0.26, -1);
    // The two members keep their distance of 0.32, so the long sides can differ by no more than
    // that. From 4.18 - 4.1 = 0.08 the edit goes to 0.24, which is still possible.
    RigidSet({hinge, other});
    DPKCreateDistance(context, -0.7, hinge, line);
    DPKCreateDistance(context, 4.1, other, top);
    const DPKHandle edited = DPKCreateDistance(context, 4.18, hinge, top);
    ExpectSolved();
    const double x = X(top), y = Y(top);
    // The angle between the short side and the long one falls from about 73 to 40 degrees. If the
    // short side kept its direction, the top would have to swing by more than 2, hence the limit
    // of 0.4.
    Edit(edited, 0, 4.34);
    ExpectSolved();
    ExpectAt(top, x, y, 0.4);
}

// The point, which keeps its distance to the first line, lay beyond the second and comes to lie between them.
TEST_F(Placing, ParallelsPointTheSameWayWhenOnePassesAPoint) {
    const DPKHandle fixed = Line(4, -0.7, -0.8, 0.6), first = Line(3.6, -0.6, 0.64, -0.77),
                    second = Line(4.1, 5.2, 0.64, -0.77), point = Point(6.5, 1.9), circle = Circle(5.1, 0.7, 1.8);
    DPKCreateFixation(context, fixed);
    // Measured from the first line, the point stays at 3.8 while the second line goes from 4.1 to
    // 3.4 and so passes it.
    const DPKHandle width = DPKCreateDistance(context, 4.1, first, second);
    DPKCreateDistance(context, 3.8, point, first);
    DPKCreateIncidence(context, point, circle);
    DPKCreateTangency(context, fixed, circle);
    ExpectSolved();
    Edit(width, 0, 3.4);
    ExpectSolved();
    // Drawn with 0.64. A line that had been turned about to meet the distances would show about
    // -0.64 here, and the offset below would change its sign.
    EXPECT_GT(Param(first, 2), 0.6);
    EXPECT_NEAR(Offset(point, first), 3.8, 1e-5);
}

TEST_F(Placing, MembersOfARemovedRigidSetAreFree) {
    const DPKHandle a = Point(0, 0), b = Point(3, 0);
    const DPKHandle set = RigidSet({a, b});
    ExpectSolved();
    // While the set exists it holds the points 3 apart, so the 4 asked for next can be met only if
    // the removal really frees them.
    DPKRemoveObject(context, set);
    DPKCreateDistance(context, 4, a, b);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 4, 2e-6);
}

TEST_F(Placing, DragWorksBesideAContradiction) {
    const DPKHandle a = FixedPoint(0, 0), b = FixedPoint(1, 0), free = Point(20, 0), partner = Point(22, 0);
    // Two fixed points 1 apart are asked to be 5 apart, so the context as a whole stays unsolved
    // during the drags.
    DPKCreateDistance(context, 5, a, b);
    DPKCreateDistance(context, 2, free, partner);
    EXPECT_EQ(Solve() & DPK_STATUS_SATISFIED, 0u);
    EXPECT_EQ(Drag(free, 1, 2), DPK_OK);
    // The drag has to bring the point exactly by (1, 2) from (20, 0) and its partner along, though
    // the result of the last solve was a failure.
    ExpectAt(free, 21, 2);
    EXPECT_NEAR(Distance(free, partner), 2, 2e-6);
    // Dragging a fixed point is no error, but it must not move at all, so the tolerance is 0.
    EXPECT_EQ(Drag(a, 1, 0), DPK_OK) << "it has no freedom";
    ExpectAt(a, 0, 0, 0);
}

// A drag is given up: the application puts everything back by hand.
TEST_F(Placing, ParallelLinesThatAreDrawnBackStayThere) {
    const DPKHandle pin = FixedPoint(0, 0), end = Point(4, 1), beside = Point(5, 3);
    const DPKHandle base = Line(0, 0, 4, 1), other = Line(1, 2, 4, 1);
    for (const DPKHandle point : {pin, end}) DPKCreateIncidence(context, point, base);
    DPKCreateIncidence(context, beside, other);
    DPKCreateDistance(context, 2, pin, beside);
    DPKCreateParallelity(context, base, other);
    ExpectSolved();
    // All objects that can move are listed; the pin is fixed. Saving, writing back and comparing
    // go through this list in the same order, which keeps the iterator over the saved numbers in
    // step.
    const DPKHandle moving[] = {end, beside, base, other};
    for (int tries = 0; tries < 3; ++tries) {
        std::vector<double> home;
        for (const DPKHandle object : moving)
            for (int i = 0; i < DPKGetObjectParamCount(context, object); ++i) home.push_back(Param(object, i));
        EXPECT_EQ(Drag(end, -1, 3), DPK_OK);
        auto value = home.begin();
        // The numbers go back one at a time, so the drawing is inconsistent in between. Once the
        // last is in, everything holds again, and the solve must accept that without moving
        // anything.
        for (const DPKHandle object : moving)
            for (int i = 0; i < DPKGetObjectParamCount(context, object); ++i) Edit(object, i, *value++);
        ExpectSolved();
        value = home.begin();
        for (const DPKHandle object : moving)
            for (int i = 0; i < DPKGetObjectParamCount(context, object); ++i) EXPECT_EQ(Param(object, i), *value++);
    }
}

// The end of a side is tied to that of an arc, from however far: it goes there, and nothing else moves.
TEST_F(Placing, TiedEndsTakeAlongOnlyTheirSide) {
    for (const double gap : {1, 8, 20}) {
        SCOPED_TRACE(gap);
        const DPKHandle arc = Circle(0, 0, 5), begin = Point(5, 0), end = Point(3, 4);
        // The end points of the side are drawn 0.1 and gap away from those of the arc, and the
        // direction (gap - 2, 3.9) leads from one to the other.
        const DPKHandle side = Line(5, 0.1, gap - 2, 3.9), ends[] = {Point(5, 0.1), Point(3 + gap, 4)};
        for (const DPKHandle point : {begin, end}) DPKCreateIncidence(context, point, arc);
        for (const DPKHandle point : ends) DPKCreateIncidence(context, point, side);
        ExpectSolved();
        DPKCreateIncidence(context, ends[0], begin);
        DPKCreateIncidence(context, ends[1], end);
        ExpectSolved();
        ExpectAt(ends[0], 5, 0);
        ExpectAt(ends[1], 3, 4);
        // Nothing fixes the arc, so it could have come part of the way; its centre has to stay all
        // the same.
        ExpectAt(arc, 0, 0);
    }
}

// A side that nothing else speaks of comes to one that is level, whichever is named first.
TEST_F(Placing, FreeSidesComeToThoseThatAreHeld) {
    for (const bool isLevelNamedFirst : {false, true}) {
        SCOPED_TRACE(isLevelNamedFirst);
        const DPKHandle start = Point(0, 0), end = Point(10, 0), from = Point(13, 4), to = Point(18, 5);
        const DPKHandle level = Line(0, 0, 1, 0), free = Line(13, 4, 5, 1);
        for (const DPKHandle point : {start, end}) DPKCreateIncidence(context, point, level);
        for (const DPKHandle point : {from, to}) DPKCreateIncidence(context, point, free);
        DPKCreateHorizontality(context, level);
        ExpectSolved();
        // An incidence of two points makes them one. The order of the arguments is the only
        // difference between the rounds, and it must not decide which side moves.
        isLevelNamedFirst ? DPKCreateIncidence(context, end, from) : DPKCreateIncidence(context, from, end);
        ExpectSolved();
        ExpectAt(start, 0, 0);
        // The level side may be shifted as a whole and stay level, so nothing but the solver's
        // choice keeps it in place. The free side alone comes over, from (13, 4) to (10, 0), and
        // its other end stays.
        ExpectAt(from, 10, 0);
        ExpectAt(to, 18, 5);
    }
}

// The slanted side of a trapezium can't be parallel to its floor. If the upright one had no length, all would hold.
TEST_F(Placing, NoSideVanishesToAgreeWithAnotherDirection) {
    const std::vector<DPKHandle> corners{FixedPoint(0, 0), Point(10, 0), Point(7, 6), Point(0, 6)};
    std::vector<DPKHandle> sides;
    for (const int i : {0, 1, 2, 3}) {
        // The remainder closes the ring: the last side leads from corners[3] back to corners[0].
        const DPKHandle from = corners[i], to = corners[(i + 1) % 4];
        sides.push_back(Line(X(from), Y(from), X(to) - X(from), Y(to) - Y(from)));
        for (const DPKHandle end : {from, to}) DPKCreateIncidence(context, end, sides.back());
    }
    for (const int level : {0, 2}) DPKCreateHorizontality(context, sides[level]);
    ExpectSolved();
    const std::vector<double> before = Places(corners);
    for (const bool isAngle : {false, true}) {
        // If the slanted side lay level, corners[2] would sink to the floor, and the level top
        // with corners[3] would follow it. The height of 6 would be lost, which the solver must
        // refuse in both forms of the request.
        const DPKHandle wrong = isAngle ? DPKCreateAngle(context, 0, sides[0], sides[1])
                                        : DPKCreateParallelity(context, sides[0], sides[1]);
        EXPECT_FALSE(Solve() & DPK_STATUS_SATISFIED);
        EXPECT_FALSE(DPKGetObjectState(context, wrong) & DPK_STATE_SATISFIED);
        EXPECT_EQ(Places(corners), before);
        // Taken out before the next round, so each form is tried on its own against a drawing that
        // holds.
        DPKRemoveObject(context, wrong);
        ExpectSolved();
        EXPECT_EQ(Places(corners), before);
    }
    DPKCreateParallelity(context, sides[0], sides[1]);
    DPKCreateDistance(context, 0, corners[0], corners[3]); // but who asks for it gets it
    ExpectSolved();
}

// Its points lie close together and are drawn a little off: they say less about directions than the long lines do.
TEST_F(Placing, ASmallArcTurnsNoLongLine) {
    const DPKHandle start = FixedPoint(10, 0), from = Point(0, 3.5), to = Point(-1.3, 2), end = Point(2.2, -9);
    // The two points are drawn 1.12 and 1.17 from the centre, not 1.14, so the arc and its points
    // disagree slightly from the start.
    const DPKHandle beside = Point(7, -3.2), arc = Circle(-0.2, 2.4, 1.14);
    // Draws a line through two points that exist already and holds both to it, so the lines begin
    // in agreement with the points.
    const auto connect = [this](DPKHandle a, DPKHandle b) {
        const DPKHandle line = Line(X(a), Y(a), X(b) - X(a), Y(b) - Y(a));
        for (const DPKHandle point : {a, b}) DPKCreateIncidence(context, point, line);
        return line;
    };
    // These lines are about 10.6 and 11.5 long, while the arc's points are 2 apart. A direction
    // taken from the arc would be little wrong there but much at the far ends.
    const DPKHandle first = connect(start, from), second = connect(to, end);
    for (const DPKHandle point : {from, to}) DPKCreateIncidence(context, point, arc);
    for (const DPKHandle line : {first, second}) DPKCreateTangency(context, arc, line);
    DPKCreateRadius(context, 1.14, arc);
    DPKCreateVerticalDistance(context, -5.75, beside, end);
    ExpectSolved();
    ExpectAt(from, 0, 3.5, 0.3);
    ExpectAt(to, -1.3, 2, 0.3);
    ExpectAt(end, 2.2, -9, 0.3);
}

// One arc after the other, tangent to the lines between which they lie; every fifth angle is free. Whoever drags the
// end only moves what has to follow, and everything still holds.
TEST_F(Placing, RoundedOutlineFollowsTheHand) {
    constexpr int corners = 60;
    constexpr double radius = 1, side = 8, turn = 0.8;
    // Collects every constraint for the check at the end. A refused creation would put in a 0,
    // whose state is 0, so it fails there too.
    std::vector<DPKHandle> made;
    double x = 0, y = 0, angle = 0;
    DPKHandle lastLine = 0, lastEnd = 0;
    for (int i = 0; i <= corners; ++i) {
        const double dx = std::cos(angle), dy = std::sin(angle);
        // Only the very first start is fixed. Together with the angle of the first line, set
        // below, it anchors the whole outline.
        const DPKHandle line = Line(x, y, dx, dy), start = i ? Point(x, y) : FixedPoint(x, y);
        x += side * dx, y += side * dy;
        const DPKHandle end = Point(x, y);
        for (const DPKHandle point : {start, end}) made.push_back(DPKCreateIncidence(context, point, line));
        made.push_back(DPKCreateDistance(context, side, start, end));
        if (i == 0) made.push_back(DPKCreateAngleOX(context, 0, line));
        // The bends alternate in sign, so the outline zigzags between the directions 0 and 0.8 and
        // doesn't close on itself.
        const double bend = i % 2 ? -turn : turn, outwards = bend > 0 ? 1 : -1;
        if (i > 0) {
            // The arc before this line, which turned by the opposite bend.
            const DPKHandle arc = Circle(X(start) + outwards * dy * radius, Y(start) - outwards * dx * radius, radius);
            for (const DPKHandle point : {lastEnd, start}) made.push_back(DPKCreateIncidence(context, point, arc));
            for (const DPKHandle other : {lastLine, line}) made.push_back(DPKCreateTangency(context, arc, other));
            // -bend is the bend before this line, measured from the last line to this one. For i =
            // 5, 10 and so on up to 60 it is left out, which gives the twelve joints at which the
            // outline can give way.
            if (i % 5) made.push_back(DPKCreateAngle(context, -bend, lastLine, line));
        }
        // The next line starts where the arc ends. For an arc that turns by the bend, the straight
        // way there is 2 * sin(0.4) = 0.78 long and points halfway between the two directions.
        const double half = bend / 2, chord = 2 * radius * std::sin(std::abs(half));
        x += chord * std::cos(angle + half), y += chord * std::sin(angle + half);
        angle += bend;
        lastLine = line, lastEnd = end;
    }
    ExpectSolved();
    const std::vector<double> before = Places({lastEnd});
    for (int step = 1; step <= 10; ++step) {
        EXPECT_EQ(Drag(lastEnd, 0.2, -0.3), DPK_OK);
        // The places are counted from the start and not from the last step, so small errors can't
        // add up unseen over the ten drags.
        ExpectAt(lastEnd, before[0] + 0.2 * step, before[1] - 0.3 * step, 1e-5);
        for (const DPKHandle constraint : made)
            EXPECT_NE(DPKGetObjectState(context, constraint) & DPK_STATE_SATISFIED, 0u) << step << ' ' << constraint;
    }
}

} // namespace
