/*
 * Measures how far two points are from a wanted distance and hands out the slopes and curvature of
 * that. The three evaluations share the coordinate differences and their length, and treat
 * coinciding points apart because they divide by it.
 */
#include "solver/foundation/DPKEPPointsDistance.h"

#include <cmath>

void DPKEPPointsDistance::CollectVariables(std::vector<int>& variables) const {
    variables.insert(variables.end(), {x1_, y1_, x2_, y2_});
    if (distance_.IsFree()) variables.push_back(distance_.variable);
}

double DPKEPPointsDistance::Value(const double* x) const {
    return std::hypot(x[x1_] - x[x2_], x[y1_] - x[y2_]) - std::fabs(distance_.At(x));
}

void DPKEPPointsDistance::AddGradient(const double* x, double factor, double* gradient) const {
    double dx = x[x1_] - x[x2_], dy = x[y1_] - x[y2_], length = std::hypot(dx, dy);
    // Points that coincide have no direction: any one leads them apart.
    double px = length > 0.0 ? factor * dx / length : factor, py = length > 0.0 ? factor * dy / length : 0.0;
    gradient[x1_] += px;
    gradient[y1_] += py;
    gradient[x2_] -= px;
    gradient[y2_] -= py;
    // The distance enters as -|d|, so its slope is -1 for a positive d and +1 for a negative one.
    if (distance_.IsFree()) gradient[distance_.variable] -= std::copysign(factor, x[distance_.variable]);
}

void DPKEPPointsDistance::AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const {
    double dx = x[x1_] - x[x2_], dy = x[y1_] - x[y2_], length = std::hypot(dx, dy);
    if (length == 0.0) return;
    double scale = factor / (length * length * length);
    const int variables[4] = {x1_, y1_, x2_, y2_};
    // The length curves only across the line between the points: with dx = 3, dy = 4 and factor 1,
    // the entry for x1 twice is 16/125.
    const double across[4] = {dy, -dx, -dy, dx};
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) entries.push_back({variables[i], variables[j], scale * across[i] * across[j]});
}
