/*
 * Measures how far two arms from a common centre have opened against a least angle, with gradient
 * and second derivatives. The constructor folds angle and size into three constants; the rest
 * depends only on the differences in arms, and is bilinear in them.
 */
#include "solver/foundation/DPKEPOpening.h"

#include <cmath>
#include <tuple>

// The sign of least chooses the turning direction: only cos_ carries it. Both factors are divided
// by size, which must not be zero.
DPKEPOpening::DPKEPOpening(Point centre, Point from, Point to, double least, double size)
    : centre_(centre),
      from_(from),
      to_(to),
      margin_(LeastSize * std::sin(std::fabs(least)) * size),
      cos_(std::copysign(std::cos(least), least) / size),
      sin_(std::sin(std::fabs(least)) / size) {}

void DPKEPOpening::CollectVariables(std::vector<int>& variables) const {
    for (const Point& point : {centre_, from_, to_}) variables.insert(variables.end(), {point.x, point.y});
}

DPKEPOpening::Arms DPKEPOpening::arms(const double* x) const {
    const double cx = x[centre_.x], cy = x[centre_.y];
    return {x[from_.x] - cx, x[from_.y] - cy, x[to_.x] - cx, x[to_.y] - cy};
}

// With the arms at an angle t, this is |a|*|b|*sin(least - t) by the size, and a margin that short arms don't reach.
double DPKEPOpening::Value(const double* x) const {
    const auto [ax, ay, bx, by] = arms(x);
    // With least 0.1, size 10 and arms of length 10, an angle of 0 gives about margin_ + 1, 0.1
    // gives margin_, and 0.3 about margin_ - 2.
    return margin_ + sin_ * (ax * bx + ay * by) - cos_ * (ax * by - ay * bx);
}

void DPKEPOpening::AddGradient(const double* x, double factor, double* gradient) const {
    const auto [ax, ay, bx, by] = arms(x);
    const auto add = [&](const Point& point, double alongX, double alongY) {
        gradient[point.x] += factor * alongX;
        gradient[point.y] += factor * alongY;
        // The centre takes the opposite share, as shifting all three points together changes
        // nothing.
        gradient[centre_.x] -= factor * alongX;
        gradient[centre_.y] -= factor * alongY;
    };
    add(from_, sin_ * bx - cos_ * by, sin_ * by + cos_ * bx);
    add(to_, sin_ * ax + cos_ * ay, sin_ * ay - cos_ * ax);
}

void DPKEPOpening::AddHessian(const double*, double factor, std::vector<EPEntry>& entries) const {
    const auto addProduct = [&](double c, int a, int b, int centreA, int centreB) {
        for (const auto& [i, j, sign] :
             {std::tuple(a, b, 1), {a, centreB, -1}, {centreA, b, -1}, {centreA, centreB, 1}}) {
            // Both orders go in, for symmetry. Where centreA equals centreB they meet on the
            // diagonal and have to add up: the second derivative of a square is 2.
            entries.push_back({i, j, sign * c * factor});
            entries.push_back({j, i, sign * c * factor});
        }
    };
    addProduct(sin_, from_.x, to_.x, centre_.x, centre_.x);
    addProduct(sin_, from_.y, to_.y, centre_.y, centre_.y);
    addProduct(-cos_, from_.x, to_.y, centre_.x, centre_.y);
    addProduct(cos_, from_.y, to_.x, centre_.y, centre_.x);
}
