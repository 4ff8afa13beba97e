/*
 * Checks plane geometry with random figures and a few exact cases. Motions are applied, composed
 * and inverted, and distances measured before and after must agree. Further tests pin down the
 * sign and the ends of the angle range, and recover a motion from a pair of objects before and
 * after it.
 */
#include "solver/core/Geo2D.h"

#include <gtest/gtest.h>

#include <random>

namespace {

struct Random {
    // The fixed seed makes a failure repeatable; the figures depend on the order in which the
    // methods are called.
    std::mt19937 engine{7};
    double operator()(double low, double high) { return std::uniform_real_distribution<double>(low, high)(engine); }
    Geo2DPoint point() { return {(*this)(-5, 5), (*this)(-5, 5)}; }
    Geo2DLine line() {
        // Going through an angle gives a direction of length 1, as distances to the line need.
        const double angle = (*this)(-Geo2DPi, Geo2DPi);
        return {{std::cos(angle), std::sin(angle)}, (*this)(-5, 5)};
    }
    Geo2DMotion motion() {
        const double angle = (*this)(-Geo2DPi, Geo2DPi);
        return {(*this)(-5, 5), (*this)(-5, 5), std::cos(angle), std::sin(angle)};
    }
};

// Takes the point by value because the motion is applied in place; the caller's point stays as it
// was.
Geo2DPoint moved(Geo2DPoint point, const Geo2DMotion& motion) { return *Geo2DApplyToPoint(&point, &motion); }

void expectSame(const Geo2DPoint& a, const Geo2DPoint& b) { EXPECT_LT(Geo2DPointsDistance(&a, &b), 1e-12); }

void expectSame(const Geo2DMotion& a, const Geo2DMotion& b) {
    // Two different points are enough to pin down a motion made of a rotation and a shift, so
    // agreement at both means agreement everywhere, up to rounding.
    for (const Geo2DPoint probe : {Geo2DPoint{0, 0}, Geo2DPoint{3, -2}}) {
        const Geo2DPoint byA = moved(probe, a), byB = moved(probe, b);
        EXPECT_LT(Geo2DPointsDistance(&byA, &byB), 1e-9);
    }
}

} // namespace

TEST(Geo2D, RigidMotionsKeepDistancesAndCompose) {
    Random random;
    for (int i = 0; i < 100; ++i) {
        Geo2DPoint p = random.point(), q = random.point();
        Geo2DLine line = random.line();
        const Geo2DMotion first = random.motion(), second = random.motion();
        Geo2DMotion both = first;
        Geo2DComposeMotion(&both, &second);
        Geo2DPoint atOnce = p;
        Geo2DApplyToPoint(&atOnce, &both);

        // Measured first, since the loop below overwrites p, q and the line.
        const double apart = Geo2DPointsDistance(&p, &q), above = Geo2DPointLineDistance(&p, &line);
        for (const Geo2DMotion& motion : {first, second}) {
            Geo2DApplyToPoint(&p, &motion);
            Geo2DApplyToPoint(&q, &motion);
            Geo2DApplyToLine(&line, &motion);
        }
        // The loop applied first and then second, so this also fixes the order in which composing
        // works: the second argument acts after what is already in the first.
        expectSame(p, atOnce);
        EXPECT_NEAR(Geo2DPointsDistance(&p, &q), apart, 1e-12);
        EXPECT_NEAR(Geo2DPointLineDistance(&p, &line), above, 1e-12);

        const Geo2DMotion back = Geo2DInverseMotion(&both);
        Geo2DComposeMotion(&both, &back);
        expectSame(both, Geo2DMotion{});
    }
}

TEST(Geo2D, AnglesAreSignedAndExactAtTheirEnds) {
    const Geo2DDirection u{0.6, 0.8}, opposite{-0.6, -0.8};
    EXPECT_EQ(Geo2DDirectionsAngle(&u, &u), 0.0);
    EXPECT_EQ(Geo2DDirectionsAngle(&u, &opposite), Geo2DPi);
    // At 1e-8 the cosine rounds to 1, so an angle taken from the cosine alone would come out as 0
    // and lose its sign.
    for (const double angle : {-3.0, -1e-8, 1e-8, 0.5, 3.1}) {
        const Geo2DDirection v{u.cos * std::cos(angle) - u.sin * std::sin(angle),
                               u.sin * std::cos(angle) + u.cos * std::sin(angle)};
        EXPECT_NEAR(Geo2DDirectionsAngle(&u, &v), angle, 1e-14);
    }
    // The folded range includes Pi but not -Pi, so opposite directions have a single angle.
    EXPECT_EQ(Geo2DFoldAngle(-Geo2DPi), Geo2DPi);
    EXPECT_NEAR(Geo2DFoldAngle(Geo2DPi + 0.1), 0.1 - Geo2DPi, 1e-14);
}

// The makers find the motion again by which a pair was moved.
TEST(Geo2D, MotionMakersFindTheMotionAgain) {
    Random random;
    for (int i = 0; i < 50; ++i) {
        const Geo2DMotion motion = random.motion();
        const Geo2DPoint p = random.point(), q = random.point();
        const Geo2DPoint movedP = moved(p, motion), movedQ = moved(q, motion);
        Geo2DLine line = random.line(), movedLine = line;
        Geo2DApplyToLine(&movedLine, &motion);
        Geo2DMotion found;
        Geo2DMotionFromPointPairs(&p, &q, &movedP, &movedQ, &found);
        expectSame(found, motion);
        // The line's direction settles the rotation and the point settles the shift.
        Geo2DMotionFromFrames(&p, &line, &movedP, &movedLine, &found);
        expectSame(found, motion);
    }
}
