#include "solver/foundation/roots.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace {

constexpr int MostHalvings = 499;

double quartic(const double c[5], double x) { return (((c[0] * x + c[1]) * x + c[2]) * x + c[3]) * x + c[4]; }

int quadraticRoots(double a, double b, double c, double roots[2]) {
    if (a == 0.0) {
        if (b == 0.0) return 0;
        roots[0] = -c / b;
        return 1;
    }
    double d = b * b - 4.0 * a * c;
    if (d < 0.0) return 0;
    double q = -0.5 * (b + std::copysign(std::sqrt(d), b)); // never a difference of two like numbers
    roots[0] = q / a;
    roots[1] = q == 0.0 ? 0.0 : c / q;
    if (roots[0] > roots[1]) std::swap(roots[0], roots[1]);
    return 2;
}

// Cardano's formulas lose digits when roots lie far apart; a few Newton steps win them back.
double polished(const double c[4], double x) {
    for (int i = 0; i < 3; ++i) {
        double value = ((c[0] * x + c[1]) * x + c[2]) * x + c[3];
        double next = x - value / ((3.0 * c[0] * x + 2.0 * c[1]) * x + c[2]);
        double nextValue = ((c[0] * next + c[1]) * next + c[2]) * next + c[3];
        if (!(std::fabs(nextValue) < std::fabs(value))) break;
        x = next;
    }
    return x;
}

} // namespace

// x = y - s turns the cubic into y^3 + p*y + q. One real root: Cardano's sum of two cube roots. Three: the same sum in
// complex numbers, written with cosines.
int EPCubicRoots(const double c[4], double roots[3]) {
    if (c[0] == 0.0) return quadraticRoots(c[1], c[2], c[3], roots);

    const double b = c[1] / c[0], s = b / 3.0;
    const double p = c[2] / c[0] - b * s;
    const double q = (2.0 * b * b * b - 9.0 * b * c[2] / c[0] + 27.0 * c[3] / c[0]) / 27.0;
    const double d = q * q / 4.0 + p * p * p / 27.0;
    int count;
    if (d > 0.0) {
        roots[0] = std::cbrt(std::sqrt(d) - q / 2.0) + std::cbrt(-q / 2.0 - std::sqrt(d)) - s;
        count = 1;
    } else {
        const double size = std::sqrt(-p / 3.0); // d <= 0, so p <= 0
        const double cosine = size == 0.0 ? 1.0 : -q / (2.0 * size * size * size);
        const double angle = std::acos(std::clamp(cosine, -1.0, 1.0)) / 3.0;
        for (int k = 0; k < 3; ++k) roots[k] = 2.0 * size * std::cos(angle - 2.0 * M_PI * k / 3.0) - s;
        count = 3;
    }
    for (int k = 0; k < count; ++k) roots[k] = polished(c, roots[k]);
    std::sort(roots, roots + count);
    return count;
}

// Between two neighbouring extreme points the polynomial only rises or only falls, so a change of sign there holds
// exactly one root. Cauchy's bound closes the outermost intervals.
int EPQuarticRoots(const double c[5], double roots[4]) {
    if (std::fabs(c[0]) <= DBL_EPSILON) return EPCubicRoots(c + 1, roots);

    const double slope[4] = {4.0 * c[0], 3.0 * c[1], 2.0 * c[2], c[3]};
    double points[5];
    const int extremes = EPCubicRoots(slope, points + 1);
    const double bound =
        1.0 + std::max({std::fabs(c[1]), std::fabs(c[2]), std::fabs(c[3]), std::fabs(c[4])}) / std::fabs(c[0]);
    points[0] = -bound;
    points[extremes + 1] = bound;

    int count = 0;
    for (int i = 0; i <= extremes; ++i) {
        bool above = quartic(c, points[i]) > 0.0, aboveNext = quartic(c, points[i + 1]) > 0.0;
        if (above != aboveNext && EPBisect(c, points[i], points[i + 1], &roots[count]) == 0) ++count;
    }
    return count;
}

int EPBisect(const double c[5], double a, double b, double* root) {
    double atA = quartic(c, a), atB = quartic(c, b);
    if (!(atA <= 0.0 && atB >= 0.0) && !(atA >= 0.0 && atB <= 0.0)) return 1;
    for (int i = 0; i < MostHalvings; ++i) {
        double middle = a + (b - a) / 2.0;
        if (!(a < middle && middle < b) && !(b < middle && middle < a)) {
            *root = middle;
            return 0;
        }
        double value = quartic(c, middle);
        if ((atA <= 0.0 && value >= 0.0) || (atA >= 0.0 && value <= 0.0)) {
            b = middle;
        } else {
            a = middle;
            atA = value;
        }
    }
    return 1;
}
