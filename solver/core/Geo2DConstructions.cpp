/*
 * Places one point or line against two known objects by closed formulas. The constructions with
 * two mirror solutions refuse values that miss by more than the allowance, clamp the rest so that
 * no root is taken of a negative number, and let the side choose the sign of that root. The side
 * functions read the same choice off a drawing.
 */
#include "solver/core/Geo2DConstructions.h"

#include <algorithm>

namespace {

double cross(double ux, double uy, double vx, double vy) { return ux * vy - uy * vx; }

// What counts as a hit grows with the figure: rounding does too.
double allowance(double slack, double size) { return std::max(slack, Geo2DEpsilon * size); }

} // namespace

Geo2DResult Geo2DPointFromPP(Geo2DPoint* out, const Geo2DPoint* p1, const Geo2DPoint* p2, double r1, double r2,
                             int side, double slack) {
    r1 = std::abs(r1);
    r2 = std::abs(r2);
    const double gap = Geo2DPointsDistance(p1, p2);
    const double allowed = allowance(slack, gap + r1 + r2);
    if (gap > r1 + r2 + allowed || r1 > gap + r2 + allowed || r2 > gap + r1 + allowed) return Geo2DNoSolution;
    // Comes after the refusal: around a common centre, radii 2 and 3 have no solution, while 2 and
    // 2 leave the direction open.
    if (gap < Geo2DEpsilon) return Geo2DDegenerate;

    // The foot of the new point on the line p1 p2, and its height by the triangle's four half-sums: they don't cancel
    // in flat triangles as 1 - cos^2 does.
    const double along = std::clamp((gap * gap + r1 * r1 - r2 * r2) / (2 * gap), -r1, r1);
    // For p1 = (0, 0), p2 = (5, 0), r1 = 3 and r2 = 4, along is 1.8 and the product 2*6*4*12 =
    // 576. The height is 24 / 10 = 2.4, and side 0 gives (1.8, 2.4).
    const double product = (r1 + r2 - gap) * (gap + r2 - r1) * (gap + r1 - r2) * (gap + r1 + r2);
    const double height = std::sqrt(std::max(0.0, product)) / (2 * gap) * (side ? -1 : 1);
    const double ux = (p2->x - p1->x) / gap, uy = (p2->y - p1->y) / gap;
    *out = {p1->x + along * ux - height * uy, p1->y + along * uy + height * ux};
    return Geo2DPlaced;
}

Geo2DResult Geo2DPointFromPL(Geo2DPoint* out, const Geo2DPoint* p, const Geo2DLine* line, double r, double s, int side,
                             double slack) {
    r = std::abs(r);
    double height = s - Geo2DPointLineDistance(p, line); // from p to the shifted line
    if (std::abs(height) > r + allowance(slack, r + std::abs(s) + std::abs(line->d))) return Geo2DNoSolution;
    // For p = (2, 0), the line x = 0 with its normal to the right, r = 5 and s = 5, the height is
    // 3 and along is 4, so side 0 gives (5, 4).
    height = std::clamp(height, -r, r);
    const double along = std::sqrt((r - height) * (r + height)) * (side ? -1 : 1);
    *out = {p->x + height * line->cos - along * line->sin, p->y + height * line->sin + along * line->cos};
    return Geo2DPlaced;
}

Geo2DResult Geo2DPointFromLL(Geo2DPoint* out, const Geo2DLine* l1, const Geo2DLine* l2, double s1, double s2,
                             double slack) {
    const double turn = cross(l1->cos, l1->sin, l2->cos, l2->sin);
    const double dot = l1->cos * l2->cos + l1->sin * l2->sin;
    const double d1 = l1->d + s1, d2 = l2->d + s2;
    if (std::abs(turn) < 1e-9) {
        // Opposite normals write one line with opposite d: x = 3 is (1, 0, 3) or (-1, 0, -3). So
        // d2 changes its sign before the two are compared.
        const double apart = d1 - (dot < 0 ? -d2 : d2);
        return std::abs(apart) > allowance(slack, std::abs(d1)) ? Geo2DNoSolution : Geo2DDegenerate;
    }
    // The point is d1 times the first normal plus a way along the first line. Its product with the
    // second normal has to be d2, and that gives the way.
    const double along = (d2 - d1 * dot) / turn;
    *out = {d1 * l1->cos - along * l1->sin, d1 * l1->sin + along * l1->cos};
    return Geo2DPlaced;
}

Geo2DResult Geo2DLineFromPP(Geo2DLine* out, const Geo2DPoint* p1, const Geo2DPoint* p2, double a, double b, int side,
                            double slack) {
    const double gap = Geo2DPointsDistance(p1, p2), rise = b - a;
    if (std::abs(rise) > gap + allowance(slack, gap)) return Geo2DNoSolution;
    if (gap < Geo2DEpsilon) return Geo2DDegenerate;
    const double cosine = std::clamp(rise / gap, -1.0, 1.0);
    // For p1 = (0, 0), p2 = (5, 0), a = 0 and b = 3 the cosine is 0.6 and the sine 0.8, so side 0
    // has the normal (0.6, 0.8).
    const double sine = std::sqrt((1 - cosine) * (1 + cosine)) * (side ? -1 : 1);
    const double ux = (p2->x - p1->x) / gap, uy = (p2->y - p1->y) / gap;
    const Geo2DDirection normal{cosine * ux - sine * uy, cosine * uy + sine * ux};
    Geo2DLineFromDirection(out, p1, &normal, a);
    return Geo2DPlaced;
}

void Geo2DLineFromDirection(Geo2DLine* out, const Geo2DPoint* p, const Geo2DDirection* normal, double a) {
    *out = {{normal->cos, normal->sin}, normal->cos * p->x + normal->sin * p->y - a};
}

int Geo2DSideOfPointPP(const Geo2DPoint* x, const Geo2DPoint* p1, const Geo2DPoint* p2) {
    // A point exactly on the line through p1 and p2 counts as side 0.
    return cross(p2->x - p1->x, p2->y - p1->y, x->x - p1->x, x->y - p1->y) < 0;
}

int Geo2DSideOfPointPL(const Geo2DPoint* x, const Geo2DPoint* p, const Geo2DDirection* normal) {
    return cross(normal->cos, normal->sin, x->x - p->x, x->y - p->y) < 0;
}

int Geo2DSideOfLinePP(const Geo2DDirection* x, const Geo2DPoint* p1, const Geo2DPoint* p2) {
    return cross(p2->x - p1->x, p2->y - p1->y, x->cos, x->sin) < 0;
}
