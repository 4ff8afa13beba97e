/*
 * Takes the residual as the turn of the second direction less those of the first and of the wanted
 * angle. Value finds it with one atan2; since the three turns simply add up, the derivatives treat
 * each direction by itself, with its sign.
 */
#include "solver/foundation/DPKEPLinesAngle.h"

#include <cmath>

void DPKEPLinesAngle::CollectVariables(std::vector<int>& variables) const {
    for (const Direction* d : {&first_, &second_, &angle_})
        for (const EPOperand* o : {&d->cos, &d->sin})
            if (o->IsFree()) variables.push_back(o->variable);
}

double DPKEPLinesAngle::Value(const double* x) const {
    double c1 = first_.cos.At(x), s1 = first_.sin.At(x), c2 = second_.cos.At(x), s2 = second_.sin.At(x);
    double c = angle_.cos.At(x), s = angle_.sin.At(x);
    // Both carry the product of the two lengths, which cancels in atan2. From (1, 0) to (0, 1)
    // with wanted (1, 0) gives atan2(1, 0), pi/2.
    double dot = c1 * c2 + s1 * s2, cross = c1 * s2 - s1 * c2;
    return std::atan2(cross * c - dot * s, dot * c + cross * s);
}

void DPKEPLinesAngle::AddGradient(const double* x, double factor, double* gradient) const {
    auto add = [&](const Direction& d, double sign) {
        double c = d.cos.At(x), s = d.sin.At(x), scale = sign * factor / (c * c + s * s);
        if (d.cos.IsFree()) gradient[d.cos.variable] -= scale * s;
        if (d.sin.IsFree()) gradient[d.sin.variable] += scale * c;
    };
    add(first_, -1.0);
    add(second_, 1.0);
    add(angle_, -1.0);
}

void DPKEPLinesAngle::AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const {
    auto add = [&](const Direction& d, double sign) {
        if (!d.cos.IsFree() || !d.sin.IsFree()) return;
        int i = d.cos.variable, j = d.sin.variable;
        double c = x[i], s = x[j], r = c * c + s * s, scale = sign * factor / (r * r);
        // These differentiate -s/r and c/r once more. No entry mixes two directions.
        entries.push_back({i, i, scale * 2 * c * s});
        entries.push_back({j, j, -scale * 2 * c * s});
        entries.push_back({i, j, scale * (s * s - c * c)});
        entries.push_back({j, i, scale * (s * s - c * c)});
    };
    add(first_, -1.0);
    add(second_, 1.0);
    add(angle_, -1.0);
}
