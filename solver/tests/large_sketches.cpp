// Taking sketches apart, seen from outside: what was meant is found, edits stay where they belong, surplus dimensions
// are named and harmless.

#include "solver/api/tests/support/Sketch.h"
#include "solver/bench/families.h"

#include <functional>

namespace {

class LargeSketches : public Sketch {
protected:
    // The solver marks a constraint as absorbed when the others already say what it says.
    bool IsRedundant(DPKHandle constraint) const {
        return (DPKGetObjectState(context, constraint) & DPK_STATE_ABSORBED) != 0;
    }
    // In an overdetermined group this mark is on every dimension that takes part in the surplus,
    // the redundant one included.
    bool IsInvolved(DPKHandle constraint) const {
        return (DPKGetObjectState(context, constraint) & DPK_STATE_ACTIVE) != 0;
    }
    // Direction from a to b in radians, between -pi and pi. Differences of two such angles may be
    // off by a full turn.
    double Way(DPKHandle a, DPKHandle b) const { return std::atan2(Y(b) - Y(a), X(b) - X(a)); }
    // Returns the dimensions in the order ab, bc, ca, so that a test can edit one by its index.
    std::vector<DPKHandle> Triangle(DPKHandle a, DPKHandle b, DPKHandle c, double ab, double bc, double ca) {
        return {DPKCreateDistance(context, ab, a, b), DPKCreateDistance(context, bc, b, c),
                DPKCreateDistance(context, ca, c, a)};
    }
};

} // namespace

TEST_F(LargeSketches, TrianglesThatShareACornerKeepTheirTurn) {
    const DPKHandle a = Point(0, 0), b = Point(3, 0.1), shared = Point(1, 2), c = Point(4, 4), d = Point(0, 5);
    const auto first = Triangle(a, b, shared, 3, 2.8, 2.2);
    Triangle(shared, c, d, 3.5, 4, 3.2);
    ExpectSolved();
    // Five points have ten coordinates and the two triangles take six. Besides moving as a whole,
    // one freedom is left: the angle at the shared corner. No dimension sets it, so an edit should
    // leave it alone.
    const double turn = Way(shared, c) - Way(a, b);
    Edit(first[0], 0, 3.6);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 3.6, 2e-6);
    // The remainder takes out full turns, which may come in where a direction passes pi.
    EXPECT_NEAR(std::remainder(Way(shared, c) - Way(a, b) - turn, 2 * M_PI), 0, 1e-5);
}

// Four points have 8 coordinates, 3 of which only place the figure as a whole. Five distances
// settle the rest, so the sixth is one too many.
TEST_F(LargeSketches, OneOfSixSquareDimensionsIsRedundant) {
    const double side = 2, diagonal = 2 * std::sqrt(2.0);
    const DPKHandle p[] = {Point(0, 0), Point(2.1, 0), Point(2, 1.9), Point(0.1, 2)};
    std::vector<DPKHandle> square;
    for (int i = 0; i < 4; ++i) square.push_back(DPKCreateDistance(context, side, p[i], p[(i + 1) % 4]));
    for (int i = 0; i < 2; ++i) square.push_back(DPKCreateDistance(context, diagonal, p[i], p[i + 2]));
    const auto loose = Triangle(Point(6, 0), Point(9, 0), Point(7, 2), 3, 2.8, 2.2);
    ExpectSolved();
    // Which of the six is named is left open; it just has to be a single one.
    int redundant = 0;
    for (DPKHandle dimension : square) {
        redundant += IsRedundant(dimension);
        EXPECT_TRUE(IsInvolved(dimension));
    }
    EXPECT_EQ(redundant, 1);
    for (DPKHandle dimension : loose) EXPECT_FALSE(IsRedundant(dimension) || IsInvolved(dimension));
    EXPECT_NE(DPKGetStatus(context) & DPK_STATUS_REJECTED, 0u);

    // An edit that doesn't agree is told, and taking it back solves again.
    const double shape = Distance(p[0], p[2]);
    // Index 5 is the diagonal from p[1] to p[3]. Four sides of 2 and the other diagonal force it
    // to 2.83, so 3.5 contradicts them.
    Edit(square[5], 0, 3.5);
    // The mask takes both bits, so this also demands that the solver doesn't claim success.
    EXPECT_EQ(Solve() & (DPK_STATUS_SATISFIED | DPK_STATUS_VIOLATED), uint32_t{DPK_STATUS_VIOLATED});
    Edit(square[5], 0, diagonal);
    ExpectSolved();
    EXPECT_NEAR(Distance(p[0], p[2]), shape, 2e-6);
}

// Six points have 12 - 3 = 9 inner freedoms and there are nine distances, just enough. No three of
// the points are tied in a triangle, so the figure can't be put together corner by corner and has
// to be solved as a whole.
TEST_F(LargeSketches, ThreePointsTiedToThreeAreRigid) {
    const double meant[6][2] = {{0, 0}, {4, 0.5}, {1.5, 3}, {1, 5}, {5, 4}, {3, -2}};
    std::vector<DPKHandle> p;
    // The number of points made so far serves as an index, which puts each one up to 0.06 off the
    // meant place.
    for (const auto& place : meant)
        p.push_back(Point(place[0] + 0.03 * (p.size() % 3), place[1] - 0.02 * (p.size() % 4)));
    for (int i = 0; i < 3; ++i)
        for (int k = 3; k < 6; ++k)
            DPKCreateDistance(context, std::hypot(meant[i][0] - meant[k][0], meant[i][1] - meant[k][1]), p[i], p[k]);
    ExpectSolved();
    // These three distances were not given. They come out right only if the solver found the meant
    // figure, as other shapes may satisfy the nine as well.
    for (int i = 0; i < 3; ++i)
        for (int k = i + 1; k < 3; ++k)
            EXPECT_NEAR(Distance(p[i], p[k]), std::hypot(meant[i][0] - meant[k][0], meant[i][1] - meant[k][1]), 1e-5);
    // One rigid part: dragged by a point, all follow.
    Drag(p[0], 2, 1);
    EXPECT_NEAR(X(p[4]), meant[4][0] + 2, 0.1);
}

TEST_F(LargeSketches, PartsThatFitDoNotMove) {
    const DPKHandle p[] = {Point(0, 0), Point(2, 0), Point(1, 1), Point(4, 1), Point(6, 1), Point(5, 3)};
    for (int first : {0, 3})
        for (int i = 0; i < 3; ++i) {
            // Each dimension gets the length that is there already, so every constraint holds from
            // the start and solving has nothing to correct.
            const DPKHandle a = p[first + i], b = p[first + (i + 1) % 3];
            DPKCreateDistance(context, Distance(a, b), a, b);
        }
    ExpectSolved();
    // Ties the two triangles together after they were solved, again with the length that is there.
    DPKCreateDistance(context, Distance(p[1], p[3]), p[1], p[3]);
    ExpectSolved();
    ExpectAt(p[0], 0, 0, 0);
    ExpectAt(p[5], 5, 3, 0);
}

TEST_F(LargeSketches, FlatTriangleIsFinite) {
    // 3 + 4 = 7, so c has to lie between a and b and the triangle has no height. If rounding takes
    // a number below 0 before a root is drawn, the result is NaN, and the check of the distance
    // fails.
    const DPKHandle a = FixedPoint(0, 0), b = Point(7.1, 0.1), c = Point(3.1, 0.2);
    Triangle(a, c, b, 3, 4, 7);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 7, 2e-6);
}

// The figure that was meant is found from careful and from careless sketches.
TEST(Families, AreFoundFromRoughSketches) {
    struct Case {
        const char* name;
        std::function<void(Family&)> build;
        // How far the sketch starts from the meant figure, once careful and once careless. The
        // circles get a smaller careless value than the rest.
        double offs[2];
        int floating; // points of a figure that nothing fixes
    };
    const Case cases[] = {
        {"strip", [](Family& f) { Family::Strip(f, 300); }, {0.05, 0.3}, 0},
        {"rectangles", [](Family& f) { Family::Rectangles(f, 50); }, {0.05, 0.3}, 4},
        {"profile", [](Family& f) { Family::Profile(f, 100); }, {0.05, 0.3}, 0},
        {"circles", [](Family& f) { Family::Circles(f, 50); }, {0.05, 0.15}, 0},
        {"grid", [](Family& f) { Family::Grid(f, 40); }, {0.05, 0.3}, 0},
    };
    for (const Case& test : cases)
        for (const double off : test.offs)
            for (unsigned seed = 1; seed <= 10; ++seed) {
                // Built anew for each start, as the build functions add to the family they are
                // given. The seed makes a failure repeatable.
                Family family(off, seed);
                test.build(family);
                EXPECT_TRUE(family.Solve()) << test.name << " off " << off << " seed " << seed;
                // Solving alone isn't enough, since another shape could satisfy the same
                // dimensions. Missed is told how many points belong to a figure that nothing
                // fixes.
                EXPECT_LT(family.Missed(test.floating), 1e-5) << test.name << " off " << off << " seed " << seed;
            }
}

// A dimension too many is named and does no harm: edits that agree with it work, others are told and can be taken back.
TEST(Families, SurplusDimensionsAreHarmless) {
    Family family(0.05);
    Family::Rectangles(family, 30);
    family.AddDistance(41, 42); // opposite of one that is given
    // Taken right after AddDistance, while the surplus dimension is still the last. The one at
    // index 21 is the opposite side of the same rectangle.
    const DPKHandle surplus = family.dimensions.back(), given = family.dimensions[21];
    ASSERT_TRUE(family.Solve());
    // The newcomer is named, not the dimension that was there before.
    EXPECT_NE(DPKGetObjectState(family.context, surplus) & DPK_STATE_ABSORBED, 0u);
    int named = 0;
    for (DPKHandle dimension : family.dimensions)
        named += (DPKGetObjectState(family.context, dimension) & DPK_STATE_ABSORBED) != 0;
    EXPECT_EQ(named, 1);

    const double length = DPKGetObjectParam(family.context, given, 0);
    // Changes the value without solving, so that each step below decides for itself when the two
    // dimensions have to agree.
    const auto edit = [&](DPKHandle dimension, double value) {
        EXPECT_EQ(DPKModifyObjectParamValue(family.context, dimension, 0, value), DPK_OK);
    };
    // Opposite sides have to be equal. One alone at length + 0.5 contradicts the other; with both
    // there it solves. The way back goes through a contradiction again, and the end must be the
    // first figure, so failed solves may leave nothing behind.
    edit(given, length + 0.5);
    EXPECT_FALSE(family.Solve());
    edit(surplus, length + 0.5);
    EXPECT_TRUE(family.Solve());
    edit(surplus, length);
    EXPECT_FALSE(family.Solve());
    edit(given, length);
    EXPECT_TRUE(family.Solve());
    EXPECT_LT(family.Missed(4), 1e-5);
}

TEST(Families, StripFollowsEditsAndDrags) {
    Family strip(0.05);
    Family::Strip(strip, 1000, 1);
    ASSERT_TRUE(strip.Solve());
    const std::size_t last = strip.points.size() - 1;
    const Family::Place before = strip.PlaceOf(last);
    // Twenty steps ask for 10 to the left and 100 up. At least half of that has to be reached, as
    // the point may be held back by the strip.
    for (int step = 0; step < 20; ++step)
        EXPECT_EQ(DPKMoveObjects(strip.context, 1, &strip.points[last], -0.5, 5), DPK_OK);
    EXPECT_GT(std::hypot(strip.PlaceOf(last).x - before.x, strip.PlaceOf(last).y - before.y), 50);

    DPKModifyObjectParamValue(strip.context, strip.dimensions[900], 0, 1.1);
    // Read after the edit but before Solve, so that just the movement by solving is measured, not
    // the drags before it.
    const Family::Place start = strip.PlaceOf(100);
    EXPECT_TRUE(strip.Solve());
    EXPECT_LT(std::hypot(strip.PlaceOf(100).x - start.x, strip.PlaceOf(100).y - start.y), 20);
}

// A radius that nobody gave is left to the numerical solver, with what hangs on it; everything else is none the worse.
TEST_F(LargeSketches, UnknownRadiiStandBesideRigidParts) {
    const DPKHandle a = Point(0, 0), b = Point(4, 0), c = Point(1, 3);
    Triangle(a, b, c, 4.2, 4, 3);
    // Centre and radius are three unknowns, and two points on the circle take two of them. The
    // centre can still slide along x = 12, with the radius following.
    const DPKHandle p = FixedPoint(10, 0), q = FixedPoint(14, 0), circle = Circle(12.1, 2, 2.5);
    // Distance 0 to a circle puts the point on its line, as the checks against the radius below
    // show.
    DPKCreateDistance(context, 0, p, circle);
    DPKCreateDistance(context, 0, q, circle);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 4.2, 2e-6);
    EXPECT_NEAR(Distance(p, circle), Param(circle, 2), 2e-6);

    const double x = X(c), y = Y(c);
    EXPECT_EQ(Drag(a, 0.5, -1), DPK_OK);
    EXPECT_NEAR(Distance(a, b), 4.2, 2e-6);
    // c goes exactly as far as a was dragged: the triangle moves as one piece and doesn't turn.
    EXPECT_NEAR(X(c), x + 0.5, 1e-5);
    EXPECT_NEAR(Y(c), y - 1, 1e-5);
    const double height = Y(circle);
    EXPECT_EQ(Drag(circle, 0, 1), DPK_OK);
    EXPECT_NEAR(Distance(q, circle), Param(circle, 2), 2e-6);
    // The dragged centre gets where it was asked to go, and the radius, which nobody gave, adapts
    // so that both points stay on the circle.
    EXPECT_NEAR(Y(circle), height + 1, 1e-5);
}

TEST_F(LargeSketches, RadiusGivesWayWhereItMust) {
    // The points are 4 apart, so a circle through both needs a radius of at least 2. The drawn 1.5
    // can't be kept, wherever the centre goes.
    const DPKHandle p = FixedPoint(10, 0), q = FixedPoint(14, 0), circle = Circle(12.1, 2, 1.5);
    DPKCreateDistance(context, 0, p, circle);
    DPKCreateDistance(context, 0, q, circle);
    ExpectSolved();
    EXPECT_NEAR(Distance(p, circle), Param(circle, 2), 2e-6);
    EXPECT_NEAR(Distance(q, circle), Param(circle, 2), 2e-6);
}

// Where a segment touches an arc in its end point, the figure is singular: nothing is surplus all the same.
TEST_F(LargeSketches, RoundedOutlinesHaveNothingSurplus) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> shake(-1, 1);
    // Up to 1 off in either direction, so that the solver has something to do.
    const auto shaken = [&](double value) { return value + shake(random); };
    for (int outline = 0; outline < 20; ++outline) {
        // Two arcs 80 apart, joined by two segments.
        const double top = 200.0 * outline, radius = outline % 2 ? 10 : 15;
        const DPKHandle arcs[] = {Circle(shaken(0), shaken(top), shaken(radius)),
                                  Circle(shaken(80), shaken(top), shaken(10))};
        const DPKHandle centres[] = {Point(0, top), Point(80, top)};
        // Kept as functions, so that the constraints can be created in a shuffled order. They copy
        // the handles, because arrays and loop variables are gone by the time they are called.
        std::vector<std::function<DPKHandle()>> constraints;
        for (int i = 0; i < 2; ++i) {
            constraints.push_back([=, this] { return DPKCreateRadius(context, i ? 10 : radius, arcs[i]); });
            constraints.push_back([=, this] { return DPKCreateConcentric(context, centres[i], arcs[i]); });
        }
        // One segment above the centres and one below. With equal radii they are parallel to the
        // line of centres; with 15 and 10 they slant.
        for (const double side : {1.0, -1.0}) {
            const DPKHandle ends[] = {Point(shaken(0), shaken(top + side * radius)),
                                      Point(shaken(80), shaken(top + side * 10))};
            const DPKHandle segment = Line(X(ends[0]), Y(ends[0]), X(ends[1]) - X(ends[0]), Y(ends[1]) - Y(ends[0]));
            for (int i = 0; i < 2; ++i) {
                const DPKHandle arc = arcs[i], end = ends[i];
                // At the solution the end lies where the segment touches the arc. For small
                // movements the error of the first of these three constraints is then the sum of
                // the other two, so their slopes are dependent and a mere count of independent
                // slopes would call one surplus. Yet each of them is needed to hold the figure.
                constraints.push_back([=, this] { return DPKCreateIncidence(context, end, arc); });
                constraints.push_back([=, this] { return DPKCreateIncidence(context, end, segment); });
                constraints.push_back([=, this] { return DPKCreateTangency(context, segment, arc); });
            }
        }
        constraints.push_back([=, this] { return DPKCreateDistance(context, 80, centres[0], centres[1]); });
        std::shuffle(constraints.begin(), constraints.end(), random);
        std::vector<DPKHandle> made;
        for (const auto& create : constraints) made.push_back(create());
        // The whole status is compared, so any further bit, such as the one for rejected
        // constraints, fails as well.
        EXPECT_EQ(Solve(), uint32_t{DPK_STATUS_SATISFIED}) << outline;
        for (DPKHandle constraint : made) EXPECT_FALSE(IsRedundant(constraint)) << outline;
    }
}

// Whoever drags a corner of a long outline only moves what lies around it, unless that is too much for it; and however
// far a step goes, the corner gets there, everything holds, and what has moved is told.
TEST(Families, OutlinesFollowTheHand) {
    using Corner = Family::Corner;
    constexpr int corners = 150;
    for (const Corner kind : {Corner::Equal, Corner::Free, Corner::Symmetric, Corner::Elliptic}) {
        SCOPED_TRACE(static_cast<int>(kind));
        Family outline(0);
        Family::Outline(outline, corners, kind);
        ASSERT_TRUE(outline.Solve());
        // The last argument of DPKGetObjectCount filters by state; with 0 it counts all
        // constraints.
        const auto allHold = [&] {
            const int all = DPKGetObjectCount(outline.context, DPK_ANY_CONSTRAINT, 0);
            return DPKGetObjectCount(outline.context, DPK_ANY_CONSTRAINT, DPK_STATE_SATISFIED) == all;
        };
        const auto placesOfAll = [&] {
            std::vector<Family::Place> places;
            for (std::size_t i = 0; i < outline.points.size(); ++i) places.push_back(outline.PlaceOf(i));
            return places;
        };
        // Works both ways: a point that moved must carry the mark, and one without it must be
        // exactly where it was. The comparison has no tolerance, so even the smallest shift has to
        // be told.
        const auto isToldWhatMoved = [&](const std::vector<Family::Place>& from) {
            const std::vector<Family::Place> to = placesOfAll();
            for (std::size_t i = 0; i < to.size(); ++i) {
                const bool isTold = (DPKGetObjectState(outline.context, outline.points[i]) & DPK_STATE_CHANGED) != 0;
                if (isTold != (from[i].x != to[i].x || from[i].y != to[i].y)) return false;
            }
            return true;
        };
        // From the open end and from the middle, where the outline has to give way on both sides.
        for (const std::size_t dragged : {outline.points.size() - 1, outline.points.size() / 2})
            for (const double way : {0.02, 0.5, 15.0}) {
                const Family::Place before = outline.PlaceOf(dragged), first = outline.PlaceOf(1);
                for (int step = 1; step <= 4; ++step) {
                    // Odd steps go there and even ones come back. For way 0.5 the point is
                    // expected 0.5 to the left and above after step 1, and at its first place
                    // after step 2.
                    const double there = step % 2 * way, dy = step % 2 ? way : -way; // and back
                    // Taken anew before each move, since the marks are compared with what this one
                    // move changed.
                    const std::vector<Family::Place> places = placesOfAll();
                    ASSERT_EQ(DPKMoveObjects(outline.context, 1, &outline.points[dragged], -dy, dy), DPK_OK);
                    EXPECT_NEAR(outline.PlaceOf(dragged).x, before.x - there, 1e-5) << dragged << " by " << way;
                    EXPECT_NEAR(outline.PlaceOf(dragged).y, before.y + there, 1e-5) << dragged << " by " << way;
                    EXPECT_TRUE(allHold()) << dragged << " by " << way;
                    EXPECT_TRUE(isToldWhatMoved(places)) << dragged << " by " << way;
                }
                // Points 2i and 2i + 1 are the ends of side i, and corners + 1 sides lie between
                // and beside the corners.
                for (int i = 0; i <= corners; ++i) {
                    const Family::Place a = outline.PlaceOf(2 * i), b = outline.PlaceOf(2 * i + 1);
                    EXPECT_NEAR(std::hypot(a.x - b.x, a.y - b.y), 8, 2e-6);
                }
                if (way < 1) {
                    // A small step has to stay local: the start of the outline may not move by
                    // even a rounding error. For a step of 15 this isn't asked.
                    EXPECT_EQ(outline.PlaceOf(1).x, first.x) << dragged << " by " << way;
                }
            }
    }
}

// Sizes that nobody gave would be the cheapest to change; but who drags an outline doesn't want its corners to vanish.
TEST(Families, CornersOfFreeSizeOutliveALongDrag) {
    Family outline(0);
    Family::Outline(outline, 100, Family::Corner::Elliptic);
    // Asks for the first one again each time, since the handle just removed can't serve to go on.
    // The loop ends when no size of this kind is left.
    for (const int kind : {DPK_GIVEN_MAJOR_RADIUS, DPK_GIVEN_MINOR_RADIUS})
        while (const DPKHandle size = DPKGetFirstObject(outline.context, kind, 0))
            DPKRemoveObject(outline.context, size);
    ASSERT_TRUE(outline.Solve());
    const std::size_t end = outline.points.size() - 1;
    const Family::Place before = outline.PlaceOf(end);
    for (int step = 1; step <= 60; ++step) {
        ASSERT_EQ(DPKMoveObjects(outline.context, 1, &outline.points[end], -1, 1.5), DPK_OK) << step;
        // Measured from where the drag began, not from the last step, so small errors can't add up
        // over the sixty steps.
        ASSERT_NEAR(outline.PlaceOf(end).x, before.x - step, 1e-5);
        ASSERT_NEAR(outline.PlaceOf(end).y, before.y + 1.5 * step, 1e-5);
    }
    // Handle 0 starts the walk and also ends it. Parameters 4 and 5 are the two radii of a corner;
    // neither may shrink to nearly nothing to make the drag cheaper.
    for (DPKHandle corner = 0; (corner = DPKGetNextObject(outline.context, DPK_ELLIPSE, 0, corner));)
        for (const int radius : {4, 5}) EXPECT_GT(DPKGetObjectParam(outline.context, corner, radius), 0.09);
}

// A side grows in the middle of a long outline: half of it has to move on by that, and nothing goes twice as far.
TEST(Families, OutlinesFollowAnEdit) {
    using Corner = Family::Corner;
    constexpr int corners = 150, side = corners / 2;
    constexpr double longer = 0.3;
    for (const Corner kind : {Corner::Equal, Corner::Free, Corner::Symmetric, Corner::Elliptic}) {
        SCOPED_TRACE(static_cast<int>(kind));
        Family outline(0);
        Family::Outline(outline, corners, kind);
        ASSERT_TRUE(outline.Solve());
        std::vector<Family::Place> before;
        for (std::size_t i = 0; i < outline.points.size(); ++i) before.push_back(outline.PlaceOf(i));
        // The dimension at this index belongs to side 75, between points 150 and 151, which grows
        // from 8 to 8.3.
        DPKModifyObjectParamValue(outline.context, outline.dimensions[side], 0, 8 + longer);
        ASSERT_TRUE(outline.Solve());
        double farthest = 0;
        for (std::size_t i = 0; i < outline.points.size(); ++i)
            farthest =
                std::max(farthest, std::hypot(outline.PlaceOf(i).x - before[i].x, outline.PlaceOf(i).y - before[i].y));
        // No point may go 0.6 or farther. A solution that satisfies all dimensions but swings the
        // outline around would fail here.
        EXPECT_LT(farthest, 2 * longer);
        for (int i = 0; i <= corners; ++i) {
            const Family::Place a = outline.PlaceOf(2 * i), b = outline.PlaceOf(2 * i + 1);
            // Just the edited side has the new length; the others may not have given way to make
            // room for it.
            EXPECT_NEAR(std::hypot(a.x - b.x, a.y - b.y), i == side ? 8 + longer : 8, 2e-6);
        }
    }
}
