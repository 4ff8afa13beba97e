#include "solver/foundation/DPKEPOpening.h"

#include <cmath>
#include <tuple>

DPKEPOpening::DPKEPOpening(Point centre, Point from, Point to, double least, double size)
    : centre_(centre),
      from_(from),
      to_(to),
      size_(size),
      cos_(std::copysign(std::cos(least), least) / size),
      sin_(std::sin(std::fabs(least)) / size) {}

void DPKEPOpening::CollectVariables(std::vector<int>& variables) const {
    for (const Point& point : {centre_, from_, to_}) variables.insert(variables.end(), {point.x, point.y});
}

DPKEPOpening::Arms DPKEPOpening::arms(const double* x) const {
    const double cx = x[centre_.x], cy = x[centre_.y];
    return {x[from_.x] - cx, x[from_.y] - cy, x[to_.x] - cx, x[to_.y] - cy};
}

// Arms that point away from each other are open, whichever way round.
bool DPKEPOpening::isWideOpen(const Arms& arms) { return arms.ax * arms.bx + arms.ay * arms.by <= 0; }

// With the arms at an angle t, this is |a|*|b|*sin(least - t) by the size.
double DPKEPOpening::Value(const double* x) const {
    const Arms now = arms(x);
    if (isWideOpen(now)) return -size_;
    const auto& [ax, ay, bx, by] = now;
    return sin_ * (ax * bx + ay * by) - cos_ * (ax * by - ay * bx);
}

void DPKEPOpening::AddGradient(const double* x, double factor, double* gradient) const {
    const Arms now = arms(x);
    if (isWideOpen(now)) return;
    const auto& [ax, ay, bx, by] = now;
    const auto add = [&](const Point& point, double alongX, double alongY) {
        gradient[point.x] += factor * alongX;
        gradient[point.y] += factor * alongY;
        gradient[centre_.x] -= factor * alongX;
        gradient[centre_.y] -= factor * alongY;
    };
    add(from_, sin_ * bx - cos_ * by, sin_ * by + cos_ * bx);
    add(to_, sin_ * ax + cos_ * ay, sin_ * ay - cos_ * ax);
}

void DPKEPOpening::AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const {
    const double active = isWideOpen(arms(x)) ? 0 : factor; // the pattern stays the same
    const auto addProduct = [&](double c, int a, int b, int centreA, int centreB) {
        for (const auto& [i, j, sign] :
             {std::tuple(a, b, 1), {a, centreB, -1}, {centreA, b, -1}, {centreA, centreB, 1}}) {
            entries.push_back({i, j, sign * c * active});
            entries.push_back({j, i, sign * c * active});
        }
    };
    addProduct(sin_, from_.x, to_.x, centre_.x, centre_.x);
    addProduct(sin_, from_.y, to_.y, centre_.y, centre_.y);
    addProduct(-cos_, from_.x, to_.y, centre_.x, centre_.y);
    addProduct(cos_, from_.y, to_.x, centre_.y, centre_.x);
}
