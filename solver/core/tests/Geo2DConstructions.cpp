/*
 * Checks the constructions of points and lines from given distances. Random figures supply the
 * expected answer: the free object is drawn first, its distances and side are measured, and the
 * construction must return that same object. Separate tests cover circles that barely touch or
 * miss each other, and references that coincide, where the answer is either arbitrary or
 * impossible.
 */
#include "solver/core/Geo2DConstructions.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

namespace {

// A figure with its values as drawn, one free object of which a construction has to find again.
struct Figure {
    std::mt19937 engine;
    Geo2DPoint x, p, q;
    Geo2DLine line, l, m;

    // The seed decides the whole figure, so the seed printed by a failing test is enough to draw
    // it again. Changing the order of these draws changes all the figures.
    explicit Figure(unsigned seed) : engine(seed) {
        x = point(), p = point(), q = point();
        line = straight(), l = straight(), m = straight();
    }
    double number(double low, double high) { return std::uniform_real_distribution<double>(low, high)(engine); }
    Geo2DPoint point() { return {number(-5, 5), number(-5, 5)}; }
    Geo2DLine straight() {
        const double angle = number(-Geo2DPi, Geo2DPi);
        return {{std::cos(angle), std::sin(angle)}, number(-5, 5)};
    }
};

struct PointCase {
    const char* name;
    // Measures what it needs from the figure's x and passes only those values and the references
    // on, so that x can serve as the expected result.
    std::function<Geo2DResult(const Figure&, Geo2DPoint*)> construct;
};

double apart(const Geo2DPoint& a, const Geo2DPoint& b) { return Geo2DPointsDistance(&a, &b); }
double above(const Geo2DPoint& a, const Geo2DLine& b) { return Geo2DPointLineDistance(&a, &b); }

// Two circles, or a circle and a line, can meet in two points, so PP and PL also need the side.
// Two lines at signed distances from l and m cross once, so LL needs none.
const PointCase pointCases[] = {
    {"PP",
     [](const Figure& f, Geo2DPoint* out) {
         return Geo2DPointFromPP(out, &f.p, &f.q, apart(f.x, f.p), apart(f.x, f.q),
                                 Geo2DSideOfPointPP(&f.x, &f.p, &f.q));
     }},
    {"PL",
     [](const Figure& f, Geo2DPoint* out) {
         return Geo2DPointFromPL(out, &f.p, &f.l, apart(f.x, f.p), above(f.x, f.l),
                                 Geo2DSideOfPointPL(&f.x, &f.p, &f.l));
     }},
    {"LL", [](const Figure& f,
              Geo2DPoint* out) { return Geo2DPointFromLL(out, &f.l, &f.m, above(f.x, f.l), above(f.x, f.m)); }},
};

} // namespace

// Each construction finds the free object again, on the side where it was drawn.
TEST(Geo2DConstructions, FindPointsAgain) {
    for (const PointCase& test : pointCases)
        for (unsigned seed = 0; seed < 500; ++seed) {
            const Figure figure(seed);
            Geo2DPoint out;
            ASSERT_EQ(test.construct(figure, &out), Geo2DPlaced) << test.name << seed;
            EXPECT_LT(apart(out, figure.x), 1e-9) << test.name << seed;
        }
}

TEST(Geo2DConstructions, FindLinesAgain) {
    for (unsigned seed = 0; seed < 500; ++seed) {
        const Figure f(seed);
        Geo2DLine out;
        ASSERT_EQ(Geo2DLineFromPP(&out, &f.p, &f.q, above(f.p, f.line), above(f.q, f.line),
                                  Geo2DSideOfLinePP(&f.line, &f.p, &f.q)),
                  Geo2DPlaced);
        EXPECT_NEAR(out.cos, f.line.cos, 1e-7);
        EXPECT_NEAR(out.sin, f.line.sin, 1e-7);
        EXPECT_NEAR(out.d, f.line.d, 1e-7);
        // The direction is taken from the drawn line and only the offset has to be found.
        Geo2DLineFromDirection(&out, &f.p, &f.line, above(f.p, f.line));
        EXPECT_NEAR(out.d, f.line.d, 1e-12);
    }
}

TEST(Geo2DConstructions, FlatTrianglesAreFinite) {
    const Geo2DPoint origin{}, far{7, 0};
    Geo2DPoint out;
    // 3 + 4 is just the distance 7, so the two circles touch at (3, 0) and side 0 fits.
    ASSERT_EQ(Geo2DPointFromPP(&out, &origin, &far, 3, 4, 0), Geo2DPlaced);
    EXPECT_LT(apart(out, {3, 0}), 1e-9);
    // Over by less than rounding at this size.
    const Geo2DPoint remote{7e6, 0};
    ASSERT_EQ(Geo2DPointFromPP(&out, &origin, &remote, 3e6, 4e6 - 1e-9, 1), Geo2DPlaced);
    // With a height of almost nothing, rounding can make its square negative, and a root of that
    // would not be finite.
    EXPECT_TRUE(std::isfinite(out.x) && std::isfinite(out.y));
    // 3 + 3.9 leaves a gap of 0.1 between the circles, which the allowance of 0.2 below covers.
    EXPECT_EQ(Geo2DPointFromPP(&out, &origin, &far, 3, 3.9, 0), Geo2DNoSolution);
    // Unless so much is allowed.
    EXPECT_EQ(Geo2DPointFromPP(&out, &origin, &far, 3, 3.9, 0, 0.2), Geo2DPlaced);
}

TEST(Geo2DConstructions, DegenerateReferencesAreTold) {
    const Geo2DPoint p{1, 2};
    const Geo2DLine line{{0, 1}, 0}, opposite{{0, -1}, 0};
    Geo2DPoint point;
    Geo2DLine out;
    // Around one common centre, equal radii leave the whole circle as answer, while radii 2 and 3
    // have no point in common.
    EXPECT_EQ(Geo2DPointFromPP(&point, &p, &p, 2, 2, 0), Geo2DDegenerate);
    EXPECT_EQ(Geo2DPointFromPP(&point, &p, &p, 2, 3, 0), Geo2DNoSolution);
    EXPECT_EQ(Geo2DLineFromPP(&out, &p, &p, 1, 1, 0), Geo2DDegenerate);
    EXPECT_EQ(Geo2DLineFromPP(&out, &p, &p, 1, 2, 0), Geo2DNoSolution);
    // The two lines coincide but face opposite ways, so 2 above one is -2 above the other: each
    // point at y = 2 fits. With 2 and 2 the point would have to be at y = 2 and y = -2 at once.
    EXPECT_EQ(Geo2DPointFromLL(&point, &line, &opposite, 2, -2), Geo2DDegenerate);
    EXPECT_EQ(Geo2DPointFromLL(&point, &line, &opposite, 2, 2), Geo2DNoSolution);
}
