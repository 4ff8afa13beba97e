/*
 * Checks the edges that the shape functions build and the arcs that the refit functions make when
 * their ends are pulled, without any solver. Edges are made on one shared face and read back
 * through GetEdgeCurve or their vertices, so building and reading are tested together. The refit
 * functions take their conic by reference, and the tests hand the same one in again step after
 * step, as a drag does. What is checked is that arcs meet their ends, move without jumps and leave
 * a conic alone that already fits.
 */
#include "sketch/adapter/arc_refits.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <ElCLib.hxx>
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

// The plane z = 0, given by the coefficients of its equation.
const TopoDS_Face face = BRepBuilderAPI_MakeFace(gp_Pln(0, 0, 1, 0));

gp_Pnt2d EndOf(const TopoDS_Edge& edge, int which) {
    return GetVertexPoint(CollectVertices(edge).at(which), GetFacePlane(face));
}

// Sizes of zero are replaced by tiny ones, so that an edge can still be built: 1e-9 for a
// segment's length, 2e-7 for a circle's radius, 1e-7 for a parabola's range. A negative radius is
// an error and throws.
TEST(Shapes, DegenerateInputStillGivesAnEdge) {
    const EdgeCurve point = GetEdgeCurve(MakeSegmentEdge({2, 3}, {2, 3}, face), face);
    EXPECT_NEAR(point.last - point.first, 1e-9, 1e-12);
    EXPECT_NO_THROW(MakeSegmentEdge({0, 0}, {1e-9, 0}, face));
    EXPECT_DOUBLE_EQ(GetEdgeCurve(MakeCircleEdge({0, 0}, 0, 0, 2 * pi, face), face).Adaptor().Circle().Radius(), 2e-7);
    EXPECT_ANY_THROW(MakeCircleEdge({0, 0}, -1, 0, 2 * pi, face));

    const gp_Elips2d round = GetEdgeCurve(MakeEllipseEdge({0, 0}, 5, 5, 0, 0, 2 * pi, face), face).Adaptor().Ellipse();
    // Equal radii are kept apart by a hair, so that the major one is still the longer.
    EXPECT_NEAR(round.MajorRadius() - round.MinorRadius(), 2e-7, 1e-12);
    const EdgeCurve flat = GetEdgeCurve(MakeEllipseEdge({0, 0}, 5, 0, 0, 0, 2 * pi, face), face);
    EXPECT_NEAR(flat.last - flat.first, 2 * pi, 1e-12);
    // An eccentricity of 1 brings the apex to the focus, but for the last bits.
    EXPECT_NO_THROW(MakeHyperbola2d({0.4, -0.4}, {0.1, 0.1}, {0.1 + (0.4 - 0.1), 0.1 + (-0.4 - 0.1)}));
    const EdgeCurve short_ = GetEdgeCurve(MakeParabolaEdgeByFocus({1, 0}, {0, 0}, 1, 1, face), face);
    EXPECT_NEAR(short_.last - short_.first, 1e-7, 1e-12);
}

// The angles are those of the spokes from the centre, not the curve's parameters. With radii 4 and
// 2, the spoke at π/4 from the major axis meets the ellipse at parameter atan(2) = 1.107, not at
// 0.785; the turn of π/6 is added on top.
TEST(Shapes, AnEllipticArcEndsAtItsPolarAngles) {
    const TopoDS_Edge arc = MakeEllipseEdge({1, 1}, 4, 2, pi / 6, pi / 4, pi / 2, face);
    for (const int end : {0, 1}) {
        const gp_XY spoke = EndOf(arc, end).XY() - gp_XY(1, 1);
        EXPECT_NEAR(std::atan2(spoke.Y(), spoke.X()), pi / 6 + (end == 0 ? pi / 4 : pi / 2), 1e-9);
    }
}

TEST(Shapes, ASplineMeetsItsPointsAndStaysNearThem) {
    const std::vector<gp_Pnt2d> hook = {{12, 13}, {13.8, 4.3}, {15, 0.5}, {15, 20}},
                                wave = {{0, 10}, {20, 35}, {45, 5}, {60, 30}, {85, 2}, {100, 38}, {125, 8}, {140, 25}};
    for (const std::vector<gp_Pnt2d>& points : {hook, wave}) {
        const Handle(Geom2d_Curve) curve = GetEdgeCurve(MakeSplineEdge(points, face), face).curve;
        for (const gp_Pnt2d& point : points)
            EXPECT_LT(point.Distance(curve->Value(ProjectPointOnCurve(point, curve))), 1e-6);
        const auto [lowest, highest] = std::minmax_element(
            points.begin(), points.end(), [](const gp_Pnt2d& a, const gp_Pnt2d& b) { return a.Y() < b.Y(); });
        // The curve may leave the band of its points by a quarter of the height on either side.
        // For the hook, from 0.5 to 20, that is 14.625 about the middle 10.25, so y stays between
        // -4.375 and 24.875.
        const double middle = (lowest->Y() + highest->Y()) / 2, height = highest->Y() - lowest->Y();
        for (double part = 0; part < 1; part += 0.01)
            ASSERT_LT(std::abs(curve->Value(part).Y() - middle), 0.75 * height) << part;
    }
}

// A translation is kept as the location of the shape and not worked into its geometry, so reading
// the curve has to apply it. Both curves are evaluated at the same parameter, which means that the
// parametrisation must survive as well as the form.
TEST(Shapes, MovedEdgesKeepTheirCurves) {
    gp_Trsf motion;
    motion.SetTranslation(gp_Vec(3, -1, 0));
    for (const TopoDS_Edge& edge :
         {MakeSplineEdge({{0, 0}, {1, 2}, {3, 1}}, face), MakeSegmentEdge({0, 0}, {1, 2}, face),
          MakeHyperbolaEdge(MakeHyperbola2d({5, 0}, {0, 0}, {3, 0}), -1, 1, face)}) {
        const EdgeCurve before = GetEdgeCurve(edge, face);
        const EdgeCurve after = GetEdgeCurve(BRepBuilderAPI_Transform(edge, motion).Shape(), face);
        const double middle = (before.first + before.last) / 2;
        EXPECT_LT(after.curve->Value(middle).Distance(before.curve->Value(middle).Translated(gp_Vec2d(3, -1))), 1e-9);
    }
}

// Pulls one end of an arc about: at every step the arc runs between its ends.
template <class Conic, class Refit>
void PullAbout(const char* name, const Conic& conic, double first, double last, const Refit& refit) {
    // A fixed seed gives the same pulls on each run, so the step named in a failure can be reached
    // again.
    std::mt19937 random(7);
    std::uniform_real_distribution<double> shift(-8, 8);
    for (const int moving : {0, 1}) {
        // Carried from step to step, so a refit starts from whatever the one before left in it.
        Conic dragged = conic;
        for (int step = 0; step < 200; ++step) {
            // The ends start from the conic as it was given, so the pulls don't add up: the moving
            // end stays within 8 of its first place in x and in y.
            ArcEnds ends{ElCLib::Value(first, conic), ElCLib::Value(last, conic)};
            ends[moving].SetXY(ends[moving].XY() + gp_XY(shift(random), shift(random)));
            // The fixed end comes first, then the moving one. Circles and ellipses are refitted
            // without them, so their lambdas drop both.
            const TopoDS_Edge arc = refit(dragged, ends, 1 - moving, moving);
            ASSERT_LT(EndOf(arc, 0).Distance(ends[0]) + EndOf(arc, 1).Distance(ends[1]), 1e-5) << name << " " << step;
        }
    }
}

TEST(ArcRefits, TheArcPassesThroughBothEnds) {
    PullAbout("circle", gp_Circ2d(gp::OX2d(), 5), 0.2, 2,
              [](auto& conic, const ArcEnds& ends, int, int) { return RefitCircularArc(conic, ends, face); });
    PullAbout("ellipse", gp_Elips2d(gp::OX2d(), 5, 3), 0.2, 2,
              [](auto& conic, const ArcEnds& ends, int, int) { return RefitEllipticArc(conic, ends, face); });
    PullAbout("parabola", gp_Parab2d(gp::OX2d(), 1), -1, 2, [](auto& conic, const ArcEnds& ends, int f, int m) {
        return RefitParabolicArc(conic, ends, f, m, face);
    });
    PullAbout("hyperbola", gp_Hypr2d(gp::OX2d(), 3, 2), -1, 1.5, [](auto& conic, const ArcEnds& ends, int f, int m) {
        return RefitHyperbolicArc(conic, ends, f, m, face);
    });
}

TEST(ArcRefits, AnEllipseTooShortForItsEndsGrowsBetweenThem) {
    gp_Elips2d ellipse(gp::OX2d(), 5, 3);
    for (const gp_XY& chord : {gp_XY(20, 0), gp_XY(0, -12), gp_XY(30, 18)}) {
        const ArcEnds ends{gp_Pnt2d(1, 2), gp_Pnt2d(gp_XY(1, 2) + chord)};
        const gp_Elips2d fitted = GetEdgeCurve(RefitEllipticArc(ellipse, ends, face), face).Adaptor().Ellipse();
        // The chord measured in the ellipse's diameters, 10 and 6. Above 1 it can't fit, and the
        // ellipse grows until the chord is a diameter: (20, 0) gives 2, so radii 10 and 6, with
        // the centre halfway between the ends.
        const double growth = std::hypot(chord.X() / 10, chord.Y() / 6);
        EXPECT_NEAR(fitted.MajorRadius(), 5 * growth, 1e-9);
        EXPECT_NEAR(fitted.MinorRadius(), 3 * growth, 1e-9);
        EXPECT_LT(fitted.Location().Distance(gp_Pnt2d((ends[0].XY() + ends[1].XY()) / 2)), 1e-9);
        EXPECT_DOUBLE_EQ(ellipse.MajorRadius(), 5) << "the drag goes on with the old radii";
    }
}

// Pulls the end out of the ellipse's reach and back: each small step moves the arc a little only.
TEST(ArcRefits, AnEllipticArcFollowsItsEndWithoutJumps) {
    // From a flat ellipse to one with equal radii, each pulled in six directions.
    for (const double minor : {1.0, 3.0, 5.0}) {
        for (const double angle : {0, 1, 2, 3, 4, 5}) {
            gp_Elips2d ellipse(gp_Ax2d({2, 1}, gp_Dir2d(0.8, 0.6)), 5, minor);
            const ArcEnds start{ElCLib::Value(0.3, ellipse), ElCLib::Value(2, ellipse)};
            // The parameter halfway between 0.3 and 2, so the middle of the arc before any pull.
            const gp_Pnt2d first = ElCLib::Value(1.15, ellipse);
            gp_Pnt2d last = first;
            for (int step = 0; step <= 4000; ++step) {
                // Out by 0.01 a step to 20 at step 2000, then back the same way to nothing.
                const gp_XY way = 0.01 * std::min(step, 4000 - step) * gp_XY(std::cos(angle), std::sin(angle));
                const EdgeCurve arc =
                    GetEdgeCurve(RefitEllipticArc(ellipse, {start[0], start[1].XY() + way}, face), face);
                const gp_Pnt2d middle = arc.curve->Value((arc.first + arc.last) / 2);
                // The first step pulls nothing and has to give the drawn arc. Later the middle may
                // move by up to 1, far more than the end does, but less than a flip to the other
                // side of the ellipse would as a rule take.
                ASSERT_LT(middle.Distance(last), step ? 1 : 1e-6) << minor << " " << angle << " " << step;
                last = middle;
            }
            // Back at the start, the arc is the one it began with: the long way out has left no
            // drift in the ellipse.
            EXPECT_LT(last.Distance(first), 1e-6) << minor << " " << angle;
        }
    }
}

TEST(ArcRefits, AnEndThatStaysOnItsConicLeavesItThere) {
    gp_Parab2d parabola(gp::OX2d(), 1);
    gp_Hypr2d hyperbola(gp::OX2d(), 3, 2);
    // Both ends already lie on the curve, so the conic, which is changed in place, must keep its
    // focus at (1, 0); the hyperbola below keeps its centre likewise.
    RefitParabolicArc(parabola, {ElCLib::Value(-1, parabola), ElCLib::Value(3, parabola)}, 0, 1, face);
    RefitHyperbolicArc(hyperbola, {ElCLib::Value(-1, hyperbola), ElCLib::Value(1, hyperbola)}, 0, 1, face);
    EXPECT_LT(parabola.Focus().Distance({1, 0}), 1e-6);
    EXPECT_LT(hyperbola.Location().Distance({0, 0}), 1e-6);
}

} // namespace
