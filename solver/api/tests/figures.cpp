// Figures that designers draw every day, with the surplus and the slips that come with them.

#include "solver/api/tests/support/Sketch.h"

namespace {

constexpr double Pi = 3.14159265358979323846;

// Each test draws on the context it gets from Sketch, adds constraints, solves and measures the
// result. Creation order and drawn places matter, since where a constraint has several solutions
// the drawing picks one. Parameters 2 and 3 of a line are its direction, parameter 2 of a circle
// is its radius, and Offset is signed: positive to the left of the line's direction, negative to
// the right.
class Figures : public Sketch {
protected:
    bool Absorbed(DPKHandle constraint) { return DPKGetObjectState(context, constraint) & DPK_STATE_ABSORBED; }
    // Signed angle from one line's direction to the other's. The remainder folds the difference
    // into -Pi to Pi: angles of 3 and -3 differ by -6, which comes out as about 0.28. A half turn
    // can come out with either sign, so the callers take abs or sin where that matters.
    double Turn(DPKHandle from, DPKHandle to) {
        return std::remainder(std::atan2(Param(to, 3), Param(to, 2)) - std::atan2(Param(from, 3), Param(from, 2)),
                              2 * Pi);
    }
};

TEST_F(Figures, RectangleOfLinesTakesAFourthRightAngle) {
    const DPKHandle bottom = Line(0, 0, 1, 0.05), right = Line(6, 0, 0.1, 1), top = Line(0, 4.2, 1, -0.03),
                    left = Line(0.2, 0, 0, 1);
    DPKCreatePerpendicularity(context, bottom, right);
    DPKCreatePerpendicularity(context, right, top);
    DPKCreatePerpendicularity(context, top, left);
    const DPKHandle width = DPKCreateDistance(context, 5, left, right),
                    height = DPKCreateDistance(context, 4, top, bottom);
    // The sine is zero for a turn of 0 as well as of Pi, so opposite sides pass whichever way they
    // point. Offset changes its sign with the direction of the line, hence the abs.
    const auto expectRectangle = [&](double w, double h) {
        EXPECT_NEAR(std::abs(Turn(bottom, right)), Pi / 2, 2e-6);
        EXPECT_NEAR(std::sin(Turn(bottom, top)), 0, 2e-6);
        EXPECT_NEAR(std::sin(Turn(left, right)), 0, 2e-6);
        EXPECT_NEAR(std::abs(Offset(right, left)), w, 3e-6);
        EXPECT_NEAR(std::abs(Offset(top, bottom)), h, 3e-6);
    };
    ExpectSolved();
    expectRectangle(5, 4);
    // The three right angles given already imply this one. It must neither spoil the solution nor
    // stop the two dimensions from driving the rectangle afterwards.
    DPKCreatePerpendicularity(context, left, bottom);
    ExpectSolved();
    Edit(width, 0, 7);
    Edit(height, 0, 3);
    ExpectSolved();
    expectRectangle(7, 3);
}

// Lines with a distance are parallel anyway. That their directions are given as well is no surplus of the user's.
TEST_F(Figures, PlateWithStraightSidesAndTwoDimensionsHasNothingSurplus) {
    // The same plate is dimensioned before and after its sides are straightened, since which
    // constraint looks like the surplus one could depend on the order.
    for (const bool dimensionsFirst : {false, true}) {
        const DPKHandle bottom = Line(0, 0, 1, 0.05), right = Line(6, 0, 0.1, 1), top = Line(0, 4.2, 1, -0.03),
                        left = Line(0.2, 0, 0, 1);
        DPKHandle width = 0, height = 0;
        const auto dimension = [&] {
            // The distance is signed: right lies to the right of left, which points up, so it is
            // -5, while top lies to the left of bottom's direction and gets 4.
            width = DPKCreateDistance(context, -5, left, right);
            height = DPKCreateDistance(context, 4, bottom, top);
        };
        if (dimensionsFirst) dimension();
        std::vector<DPKHandle> sides;
        for (const DPKHandle line : {bottom, top}) sides.push_back(DPKCreateHorizontality(context, line));
        for (const DPKHandle line : {left, right}) sides.push_back(DPKCreateVerticality(context, line));
        if (!dimensionsFirst) dimension();
        EXPECT_EQ(Solve(), uint32_t{DPK_STATUS_SATISFIED});
        sides.insert(sides.end(), {width, height});
        // The mask must be zero for each of the six constraints, so that neither the directions
        // nor the dimensions are blamed for the overlap.
        for (const DPKHandle constraint : sides)
            EXPECT_EQ(DPKGetObjectState(context, constraint) & (DPK_STATE_ACTIVE | DPK_STATE_ABSORBED), 0u);
        EXPECT_NEAR(Offset(right, left), -5, 3e-6);
        EXPECT_NEAR(Offset(top, bottom), 4, 3e-6);
        // What the user says twice is still told.
        const DPKHandle rightAngle = DPKCreatePerpendicularity(context, left, bottom);
        // Compared as a whole and not bit by bit: a surplus right angle that agrees with the rest
        // leaves the drawing satisfied and is reported as rejected besides.
        EXPECT_EQ(Solve(), uint32_t{DPK_STATUS_SATISFIED | DPK_STATUS_REJECTED});
        EXPECT_TRUE(Absorbed(rightAngle));
        // The next pass uses the same context and expects a plain satisfied status, so this pass
        // has to clear its plate away.
        for (const DPKHandle line : {bottom, right, top, left}) DPKRemoveObject(context, line);
    }
}

// A sheet with notches, of level and upright sides. All lengths are given but those of two sides.
TEST_F(Figures, NotchesDontTurnOverWhenALengthChanges) {
    // Steps from corner to corner. One component of each is zero and the steps add up to zero in x
    // and in y, so the outline closes.
    constexpr int ways[][2] = {{100, 0}, {0, 20},  {-10, 0}, {0, 20},  {10, 0},  {0, 20},  {-25, 0},
                               {0, -10}, {-10, 0}, {0, 10},  {-30, 0}, {0, -10}, {-10, 0}, {0, 10},
                               {-25, 0}, {0, -20}, {10, 0},  {0, -20}, {-10, 0}, {0, -20}};
    constexpr int count = std::size(ways);
    std::vector<DPKHandle> corners{Point(0, 0)}, sides, lengths;
    // Stops one step early, because the last step leads back to corner 0, which exists already.
    for (int i = 0; i + 1 < count; ++i)
        corners.push_back(Point(X(corners[i]) + ways[i][0], Y(corners[i]) + ways[i][1]));
    // With one component zero, the sum is the signed length: side 6 gives |-25 + 0| = 25.
    const auto length = [&](int side) { return std::abs(ways[side][0] + ways[side][1]); };
    for (int i = 0; i < count; ++i) {
        sides.push_back(Line(X(corners[i]), Y(corners[i]), ways[i][0], ways[i][1]));
        // Side i runs through corner i and the next one. The modulo joins the last side to corner
        // 0.
        for (const int end : {i, (i + 1) % count}) DPKCreateIncidence(context, corners[end], sides[i]);
    }
    for (int i = 0; i < count; ++i)
        ways[i][0] ? DPKCreateHorizontality(context, sides[i]) : DPKCreateVerticality(context, sides[i]);
    // Sides 0 and 19 get no length, since closing the outline determines them. The list therefore
    // starts with side 1, and the length of a side is found at its number less one.
    for (int i = 1; i + 1 < count; ++i)
        lengths.push_back(DPKCreateDistance(context, length(i), corners[i], corners[i + 1]));
    ExpectSolved();
    for (int edited = 1; edited + 1 < count; ++edited)
        for (const double share : {0.1, 0.4, 1.5, 1.0}) {
            SCOPED_TRACE(testing::Message() << "side " << edited << " times " << share);
            Edit(lengths[edited - 1], 0, share * length(edited));
            ExpectSolved();
            for (int i = 1; i + 1 < count; ++i) {
                const double part = i == edited ? share : 1;
                // The signed step is compared, not the length: a distance of 10 would hold as well
                // if side 6, shortened to 0.4, ran to +10 instead of -10, and that is the turning
                // over this test is about.
                EXPECT_NEAR(X(corners[i + 1]) - X(corners[i]), part * ways[i][0], 1e-5);
                EXPECT_NEAR(Y(corners[i + 1]) - Y(corners[i]), part * ways[i][1], 1e-5);
            }
        }
}

// A lever of two eyes and the flanks between them. Who mistypes its length gets it back by the right one.
TEST_F(Figures, FlanksOfALeverStayOnTheirSides) {
    constexpr double hub = 13, eye = 5, length = 80;
    const DPKHandle centres[] = {Point(0, 0), Point(length, 0)}, eyes[] = {Circle(0, 0, hub), Circle(length, 0, eye)};
    std::vector<DPKHandle> ends;
    for (const double side : {1, -1}) {
        // For a line touching both circles from outside, c is the cosine of the angle between the
        // centre line and the radius to the contact. Here c = 8 / 80 = 0.1 and s is about ±0.995,
        // so the upper flank touches the hub at (1.3, 12.9) and the eye at (80.5, 4.97). Its
        // direction (s, -c) is at right angles to that radius.
        const double c = (hub - eye) / length, s = side * std::sqrt(1 - c * c);
        ends.push_back(Point(hub * c, hub * s));
        ends.push_back(Point(length + eye * c, eye * s));
        const DPKHandle flank = Line(hub * c, hub * s, s, -c);
        for (const int i : {0, 1}) {
            // The two points just added are the last in the list: index -2 is the end on the hub,
            // -1 the one on the eye.
            DPKCreateIncidence(context, ends.end()[i - 2], flank);
            DPKCreateIncidence(context, ends.end()[i - 2], eyes[i]);
            DPKCreateTangency(context, flank, eyes[i]);
        }
    }
    for (const int i : {0, 1}) {
        DPKCreateConcentric(context, centres[i], eyes[i]);
        DPKCreateRadius(context, i ? eye : hub, eyes[i]);
    }
    const DPKHandle distance = DPKCreateDistance(context, length, centres[0], centres[1]);
    ExpectSolved();
    // Such flanks exist only while the centres are more than 13 - 5 = 8 apart. At 8.1 the cosine
    // is 0.988 and both flanks stand almost across the lever, where they could easily change
    // places.
    for (const auto& [mistyped, isTakenApartAnew] : {std::pair(8.1, false), {9.0, false}, {20.0, false}, {9.0, true}}) {
        SCOPED_TRACE(mistyped);
        for (const double value : {mistyped, length}) {
            Edit(distance, 0, value);
            // The point is made and removed at once. The drawing ends up as it was, but its set of
            // objects has changed between the edit and the solving.
            if (isTakenApartAnew) DPKRemoveObject(context, Point(50, 50));
            ExpectSolved();
            const double dx = X(centres[1]) - X(centres[0]), dy = Y(centres[1]) - Y(centres[0]);
            for (const int i : {0, 1, 2, 3})
                EXPECT_EQ(dx * (Y(ends[i]) - Y(centres[0])) > dy * (X(ends[i]) - X(centres[0])), i < 2) << value;
        }
    }
}

TEST_F(Figures, PolygonOfPointsAndLinesJoinedByIncidences) {
    // A triangle as a sketch program draws it: three segments with end points of their own.
    const double corners[][2] = {{0, 0}, {4, 0.3}, {1, 3}};
    DPKHandle starts[3], ends[3], sides[3];
    for (int i = 0; i < 3; ++i) {
        const double *a = corners[i], *b = corners[(i + 1) % 3];
        // The start points are drawn slightly off their corners, so that the incidences have
        // something to close.
        starts[i] = Point(a[0] + 0.02 * i, a[1] - 0.01);
        ends[i] = Point(b[0], b[1]);
        sides[i] = Line(a[0], a[1], b[0] - a[0], b[1] - a[1]);
        DPKCreateIncidence(context, starts[i], sides[i]);
        DPKCreateIncidence(context, ends[i], sides[i]);
        // Lengths 3, 4 and 5 make a right angle between the first two sides. With the first one
        // level, the far corner ends up 4 above or 4 below it, and the check at the end tells the
        // two apart.
        DPKCreateDistance(context, 3 + i, starts[i], ends[i]);
    }
    for (int i = 0; i < 3; ++i) DPKCreateIncidence(context, ends[i], starts[(i + 1) % 3]);
    DPKCreateHorizontality(context, sides[0]);
    DPKCreateFixation(context, starts[0]);
    ExpectSolved();
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(Distance(starts[i], ends[i]), 3 + i, 2e-6);
        EXPECT_NEAR(Distance(ends[i], starts[(i + 1) % 3]), 0, 2e-6);
        EXPECT_NEAR(Offset(starts[i], sides[i]), 0, 2e-6);
        EXPECT_NEAR(Offset(ends[i], sides[i]), 0, 2e-6);
    }
    EXPECT_NEAR(Y(ends[0]), Y(starts[0]), 2e-6);
    EXPECT_GT(Y(ends[1]), 1) << "it was drawn upwards";
}

TEST_F(Figures, CoincidencesOutliveTheSurplusOne) {
    const DPKHandle p = Point(0, 0), q = Point(1, 0), r = Point(0, 1);
    const DPKHandle pq = DPKCreateIncidence(context, p, q), qr = DPKCreateIncidence(context, q, r),
                    rp = DPKCreateIncidence(context, r, p);
    // Two incidences already join the three points, so the last one made is the surplus one.
    ExpectSolved();
    EXPECT_FALSE(Absorbed(pq));
    EXPECT_FALSE(Absorbed(qr));
    EXPECT_TRUE(Absorbed(rp));
    // With pq gone, rp has to come into force, or p would have nothing to hold it to the others.
    // From here q meets p only by way of r.
    DPKRemoveObject(context, pq);
    Edit(p, 0, 5);
    ExpectSolved();
    EXPECT_NEAR(Distance(p, q), 0, 2e-6);
    EXPECT_NEAR(Distance(p, r), 0, 2e-6);
    EXPECT_FALSE(Absorbed(rp));
    // Now rp alone is left: p and r stay together while q is free to follow the anchor.
    DPKRemoveObject(context, qr);
    const DPKHandle anchor = FixedPoint(9, 9);
    DPKCreateDistance(context, 1, anchor, q);
    ExpectSolved();
    EXPECT_NEAR(Distance(p, r), 0, 2e-6);
    EXPECT_NEAR(Distance(anchor, q), 1, 2e-6);
    EXPECT_GT(Distance(p, q), 1) << "they have parted";
}

TEST_F(Figures, PointsThatMeetCanHaveNoOtherDistance) {
    const DPKHandle a = Point(0, 0), b = Point(3, 0);
    const DPKHandle distance = DPKCreateDistance(context, 3, a, b), incidence = DPKCreateIncidence(context, a, b);
    // Refusing the incidence and accepting it without a solution both pass. If there is one, it
    // must go before the distance can hold again.
    if (incidence) {
        EXPECT_EQ(Solve() & DPK_STATUS_SATISFIED, 0u);
        DPKRemoveObject(context, incidence);
    }
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 3, 2e-6);
    // A distance of 0 is a valid value and brings the points together as the incidence would have.
    Edit(distance, 0, 0);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 0, 2e-6);
}

TEST_F(Figures, RefusedAngleKeepsTheOldOne) {
    const DPKHandle a = Line(0, 0, 1, 0.1), b = Line(0, 1, 1, 0);
    const DPKHandle angle = DPKCreateAngle(context, 1, a, b);
    // This contradicts the angle of 1 but is accepted all the same. A half turn between the same
    // two lines is refused at once, also with the lines named in the other order.
    ASSERT_NE(DPKCreateAngle(context, 0, a, b), 0u);
    EXPECT_EQ(DPKCreateAngle(context, Pi, b, a), 0u) << "they point the same way already";
    EXPECT_NE(Edit(angle, 0, Pi), DPK_OK);
    // A refused edit leaves the old value in place. The 0 set next agrees with the second angle,
    // so that both can hold.
    EXPECT_EQ(Param(angle, 0), 1);
    EXPECT_EQ(Edit(angle, 0, 0), DPK_OK);
    ExpectSolved();
    EXPECT_NEAR(Turn(a, b), 0, 2e-6);
}

TEST_F(Figures, ParallelLinesCanBeToldToPointTheOtherWay) {
    const DPKHandle a = Line(0, 0, 1, 0.1), b = Line(0, 1, 1, 0);
    DPKCreateParallelity(context, a, b);
    // Parallelity accepts both directions. The lines are drawn nearly the same way, so that is how
    // they stay until an angle says otherwise.
    ExpectSolved();
    EXPECT_NEAR(Turn(a, b), 0, 2e-6);
    const DPKHandle opposite = DPKCreateAngle(context, Pi, a, b);
    ExpectSolved();
    EXPECT_NEAR(std::abs(Turn(a, b)), Pi, 2e-6);
    DPKRemoveObject(context, opposite);
    // The direction is edited one component at a time, and only the sine is checked, since without
    // the angle either way round is parallel again.
    Edit(b, 2, 1);
    Edit(b, 3, 0.5);
    ExpectSolved();
    EXPECT_NEAR(std::sin(Turn(a, b)), 0, 2e-6);
}

TEST_F(Figures, BeltOfCirclesKeepsItsContacts) {
    // Five circles on a line, each tangent to the next, with radii given after the contacts.
    const DPKHandle ground = Line(0, 0, 1, 0);
    DPKCreateFixation(context, ground);
    std::vector<DPKHandle> circles;
    std::vector<DPKHandle> radii;
    for (int i = 0; i < 5; ++i) {
        // The centres start at x = 0, 2.2, 4, 6.2 and 8, with a radius of 1.3 at height 1.2. So
        // the circles cut the ground and overlap their neighbours, and the contacts have to be
        // made from there.
        circles.push_back(Circle(2 * i + 0.2 * (i % 2), 1.2, 1.3));
        DPKCreateTangency(context, circles[i], ground);
        if (i > 0) DPKCreateTangency(context, circles[i - 1], circles[i]);
    }
    for (const DPKHandle circle : circles) radii.push_back(DPKCreateRadius(context, 1, circle));
    const auto expectContacts = [&] {
        for (int i = 0; i < 5; ++i) {
            EXPECT_NEAR(Offset(circles[i], ground), Param(circles[i], 2), 2e-6);
            if (i > 0) {
                EXPECT_NEAR(Distance(circles[i - 1], circles[i]), Param(circles[i - 1], 2) + Param(circles[i], 2),
                            3e-6);
                // The contacts alone would also hold if the chain folded back on itself. With
                // radius 2.5 in the middle, its neighbours' centres must be about 3.16 away in x,
                // not that much on the wrong side.
                EXPECT_GT(X(circles[i]), X(circles[i - 1]));
            }
        }
    };
    ExpectSolved();
    expectContacts();
    Edit(radii[2], 0, 2.5);
    ExpectSolved();
    EXPECT_NEAR(Param(circles[2], 2), 2.5, 2e-6);
    expectContacts();
}

TEST_F(Figures, CircleGoesToTheSideItIsToldTo) {
    const DPKHandle ground = Line(0, 0, 1, 0), circle = Circle(3, 2, 1);
    DPKCreateFixation(context, ground);
    DPKCreateRadius(context, 1, circle);
    const DPKHandle arguments[] = {circle, ground};
    // The circle is drawn above the ground, so without this value the drawing would put the
    // contact there. The number given to the tangency overrules it and stays readable as its
    // integer 0.
    const int32_t below = 2;
    const DPKHandle tangency = DPKCreateObject(context, DPK_TANGENCY, 0, 0, nullptr, 2, arguments, 1, &below);
    ASSERT_NE(tangency, 0u);
    EXPECT_EQ(DPKGetObjectInt(context, tangency, 0), 2);
    ExpectSolved();
    EXPECT_NEAR(Offset(circle, ground), -1, 2e-6);
}

// Nothing but the drawing says on which side of a line they lie.
TEST_F(Figures, ValuesCanAskForTheOtherSide) {
    const DPKHandle ground = Line(0, 0, 1, 0), origin = FixedPoint(0, 0), circle = Circle(3, 1.2, 1);
    DPKCreateFixation(context, ground);
    DPKCreateTangency(context, circle, ground);
    DPKCreateRadius(context, 1, circle);
    const DPKHandle centre = Point(3, 1), image = Point(5, 1),
                    off = DPKCreateVerticalDistance(context, 1, origin, centre);
    DPKCreateConcentric(context, circle, centre);
    DPKCreateEqualDistance(context, centre, ground, image, ground);
    const DPKHandle imageOff = DPKCreateVerticalDistance(context, 1, origin, image);
    for (const double side : {1, -1, 1}) {
        // At -1 the circle has to change sides while the image is held at 1. This works only if
        // neither the tangency nor the equal distance clings to the side it was drawn on.
        Edit(off, 0, side);
        ExpectSolved();
        EXPECT_NEAR(Offset(circle, ground), side, 2e-6);
        EXPECT_NEAR(Y(image), 1, 2e-6);
    }
    Edit(off, 0, 2);
    EXPECT_EQ(Solve() & DPK_STATUS_SATISFIED, 0u) << "the radius is 1";
    Edit(off, 0, -1);
    Edit(imageOff, 0, -1);
    ExpectSolved();
    // No constraint speaks of x, so changing sides several times mustn't have shifted the circle
    // along the ground.
    EXPECT_NEAR(X(circle), 3, 2e-6);
}

// The line comes past the centre, so that the circle touches it on the other side.
TEST_F(Figures, NewDirectionsCanAskForTheOtherSide) {
    const DPKHandle circle = Circle(2.8, 3.4, 1.8), centre = Point(2.8, 3.4), hinge = Point(3.1, -0.5),
                    touching = Line(2.2, 0.9, 0.53, -0.85), beside = Line(-1.3, 2, 0.53, -0.85);
    DPKCreateConcentric(context, centre, circle);
    DPKCreateIncidence(context, hinge, touching);
    DPKCreateDistance(context, -2.4, touching, beside);
    DPKCreateHorizontalDistance(context, -0.3, hinge, centre);
    DPKCreateTangency(context, touching, circle);
    ExpectSolved();
    // The distance keeps both lines parallel, so this turns the touching line upright about its
    // hinge. The centre is 0.3 from the hinge in x, and the radius, which nobody gave, has to
    // shrink from 1.8 to 0.3.
    DPKCreateVerticality(context, beside);
    ExpectSolved();
    EXPECT_NEAR(Param(circle, 2), 0.3, 2e-6);
}

TEST_F(Figures, CirclesTouchFromTheOtherSideWhereTheyMust) {
    const auto expectBeside = [this](DPKHandle a, DPKHandle b) {
        ExpectSolved();
        EXPECT_NEAR(Distance(a, b), Param(a, 2) + Param(b, 2), 3e-6);
    };
    // The wheel holds the pin's centre, but doesn't reach around it.
    const DPKHandle road = Circle(0, 0, 2.34), wheel = Circle(1.86, 2, 0.4), pin = Circle(1.8, 2.4, 0.62);
    for (const DPKHandle fixed : {road, pin}) DPKCreateFixation(context, fixed);
    DPKCreateRadius(context, 0.4, wheel);
    DPKCreateTangency(context, wheel, road);
    ExpectSolved();
    // Inside the pin, the wheel's centre would be 0.62 - 0.4 = 0.22 from the pin's and 2.74 from
    // the road's. The pin's centre is 3 from the road's, which leaves at least 2.78, so only
    // contact from outside, at 1.02, is possible.
    DPKCreateTangency(context, wheel, pin);
    expectBeside(wheel, pin);

    // Equal ones can't lie in each other, with a point on one that is away from the other.
    const DPKHandle outer = Circle(10, 0, 2), inner = Circle(10.5, 0, 1.5), point = Point(8.8, -1.6);
    DPKCreateTangency(context, outer, inner);
    DPKCreateIncidence(context, point, outer);
    DPKCreateDistance(context, std::hypot(1.7, 1.6) - 1.5, point, inner);
    ExpectSolved();
    // One of two equal circles can touch the other from within only if their centres meet. The
    // point on the outer one would then be at distance 0 from the inner, but it is held at about
    // 0.83.
    DPKCreateEqualRadius(context, outer, inner);
    expectBeside(outer, inner);
}

TEST_F(Figures, CirclesOfOneCentreTouchWhenTheyAreEqual) {
    const DPKHandle a = Circle(0, 0, 1), b = Circle(3, 0, 2);
    DPKCreateConcentric(context, a, b);
    ExpectSolved();
    // With a common centre the distance between the circles is the difference of their radii, and
    // a contact makes that zero. Neither radius is given, so they can meet.
    DPKCreateTangency(context, a, b);
    ExpectSolved();
    EXPECT_NEAR(Param(a, 2), Param(b, 2), 2e-6);
}

TEST_F(Figures, DistanceOfCirclesIsThatOfTheSecondFromTheFirst) {
    const DPKHandle a = Circle(0, 0, 1), b = Circle(0.5, 0, 2);
    DPKCreateEqualDistance(context, b, a, Point(5, 0), Point(6, 0)); // the other way round
    // The drawn radii differ by 1, so the distance of 1.5 has to change them. The two points
    // aren't fixed and can follow.
    DPKCreateDistance(context, 1.5, a, b);
    ExpectSolved();
    EXPECT_NEAR(Param(b, 2) - Param(a, 2), 1.5, 2e-6);
}

// A circle that is drawn across a line has to leave it to be that far away.
TEST_F(Figures, OverlappingCircleGetsAnEqualDistance) {
    for (const double side : {1, -1}) {
        const DPKHandle line = Line(0, 0, 1, 0), circle = Circle(0, side * 0.5, 1), a = Point(5, 0), b = Point(8, 0);
        for (const DPKHandle fixed : {line, a, b}) DPKCreateFixation(context, fixed);
        DPKCreateEqualDistance(context, circle, line, a, b);
        ExpectSolved();
        // The points are 3 apart, so a circle that kept its radius of 1 would have its centre 4
        // from the line. The radius is free, hence only the gap is checked.
        EXPECT_NEAR(std::abs(Offset(circle, line)) - Param(circle, 2), 3, 5e-6);
    }
}

// The centre is as deep inside a circle as can be. Rounding mustn't tell that it has to go out.
TEST_F(Figures, CentreOfACircleMayBeAsFarFromItAsOthersAreApart) {
    // Measured from within, the centre is 2 from its circle, and the points are 1e-7 further apart
    // than that. Taken at its word, the difference would send the centre outside, to 4 from where
    // it is.
    const DPKHandle circle = Circle(5, 5, 2), centre = Point(5, 5), a = Point(0, 0), b = Point(2.0000001, 0);
    DPKCreateEqualDistance(context, circle, centre, a, b);
    ExpectSolved();
    ExpectAt(centre, 5, 5);
    ExpectAt(circle, 5, 5);
}

// Lines look the same whichever way they point.
TEST_F(Figures, LinesTurnRoundWhenTheyAreToldTo) {
    const DPKHandle base = Line(0, 0, 1, 0), upright = Line(2, 0, 0, 1), along = Line(0, 3, 1, 0);
    DPKCreateFixation(context, base);
    DPKCreatePerpendicularity(context, base, upright);
    DPKCreateParallelity(context, base, along);
    ExpectSolved();
    // The right angle and the parallelity hold for both directions, so the angles to the x axis
    // may reverse the lines: (0, 1) becomes (0, -1) and (1, 0) becomes (-1, 0).
    DPKCreateAngleOX(context, -Pi / 2, upright);
    DPKCreateAngleOX(context, Pi, along);
    ExpectSolved();
    EXPECT_NEAR(Param(upright, 3), -1, 1e-6);
    EXPECT_NEAR(Param(along, 2), -1, 1e-6);
    EXPECT_NEAR(std::abs(Offset(along, base)), 3, 1e-5) << "nothing but the direction changes";
}

TEST_F(Figures, CircleLeavesALineThroughItsCentre) {
    const DPKHandle circle = Circle(1, 1, 2), line = Line(1, 1, 1, 0);
    DPKCreateDistance(context, 1, circle, line);
    ExpectSolved();
    // The centre lies exactly on the line, so no side is preferred and either is accepted. The gap
    // of 1 is measured from the rim: 2 + 1 = 3.
    EXPECT_NEAR(std::abs(Offset(circle, line)), 3, 5e-6);
    EXPECT_NEAR(Param(circle, 2), 2, 1e-6);
}

} // namespace
