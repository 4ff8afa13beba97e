// Roots of cubics and quartics, against polynomials that were multiplied out of known factors.
#include "solver/foundation/roots.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

namespace {

// Coefficients run from the highest power down, as EPCubicRoots and EPQuarticRoots take them: {1,
// -r} is x - r.
std::vector<double> times(const std::vector<double>& a, const std::vector<double>& b) {
    std::vector<double> c(a.size() + b.size() - 1);
    for (size_t i = 0; i < a.size(); ++i)
        for (size_t j = 0; j < b.size(); ++j) c[i + j] += a[i] * b[j];
    return c;
}

TEST(Roots, FindsEveryKnownRoot) {
    std::mt19937 random(3);
    std::uniform_real_distribution<double> number(-10, 10);
    for (int round = 0; round < 5000; ++round) {
        // Complex roots come in pairs, so a cubic has 3 or 1 real roots and a quartic 4, 2 or 0.
        int degree = 3 + round % 2, real = degree - 2 * int(random() % (degree / 2 + 1));
        std::vector<double> roots, p{std::exp(number(random) / 3)};
        for (int i = 0; i < real; ++i) roots.push_back(number(random));
        std::sort(roots.begin(), roots.end());
        bool apart = true;
        for (int i = 1; i < real; ++i) apart &= roots[i] - roots[i - 1] > 1e-3;
        // Roots that nearly coincide react strongly to rounding; neither their count nor 1e-6
        // could be expected.
        if (!apart) continue;
        for (double r : roots) p = times(p, {1, -r});
        for (int i = real; i < degree; i += 2) {
            double a = number(random), b = 0.1 + std::fabs(number(random));
            // The factor has the roots a + bi and a - bi. As b is at least 0.1, they can't be
            // taken for a real double root.
            p = times(p, {1, -2 * a, a * a + b * b});
        }
        double found[4];
        int count = degree == 3 ? EPCubicRoots(p.data(), found) : EPQuarticRoots(p.data(), found);
        ASSERT_EQ(count, real);
        for (int i = 0; i < real; ++i) EXPECT_NEAR(found[i], roots[i], 1e-6);
    }
}

TEST(Roots, TakesTheLowerDegree) {
    double r[4];
    // Leading zeros lower the degree: x^2 - 3x + 2, then 2x - 8, then a constant without roots.
    const double cubic[4] = {0, 1, -3, 2}, line[4] = {0, 0, 2, -8}, constant[4] = {0, 0, 0, 1};
    ASSERT_EQ(EPCubicRoots(cubic, r), 2);
    EXPECT_DOUBLE_EQ(r[0], 1);
    EXPECT_DOUBLE_EQ(r[1], 2);
    ASSERT_EQ(EPCubicRoots(line, r), 1);
    EXPECT_DOUBLE_EQ(r[0], 4);
    EXPECT_EQ(EPCubicRoots(constant, r), 0);
    const double quartic[5] = {0, 1, 0, -1, 0};
    ASSERT_EQ(EPQuarticRoots(quartic, r), 3);
    EXPECT_NEAR(r[0], -1, 1e-15);
    EXPECT_NEAR(r[1], 0, 1e-15);
    EXPECT_NEAR(r[2], 1, 1e-15);
}

TEST(Roots, ReachesRootsThatOnlyTheConstantPushesOut) {
    double r[4];
    // x^4 + x - 100 has its roots near the fourth root of 100, about 3.16, though the other
    // coefficients are just 0 or 1.
    const double far[5] = {1, 0, 0, 1, -100}, none[5] = {1, 0, 0, 0, 1};
    ASSERT_EQ(EPQuarticRoots(far, r), 2);
    EXPECT_NEAR(r[0], -3.2, 0.1);
    EXPECT_NEAR(r[1], 3.1, 0.1);
    EXPECT_EQ(EPQuarticRoots(none, r), 0);
}

} // namespace
