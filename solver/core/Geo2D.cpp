/*
 * Measures points and lines and builds the motion that carries one pair of objects onto another.
 * Both motion builders set the rotation first and the shift after it, as the shift is worked out
 * from the rotated point. Directions are taken to be unit vectors and aren't normalised on the
 * way.
 */
#include "solver/core/Geo2D.h"

namespace {

bool isZero(double value) { return std::abs(value) < Geo2DEpsilon; }

// The rotation that turns u onto v.
void setRotation(Geo2DMotion* motion, const Geo2DDirection* u, const Geo2DDirection* v) {
    motion->cos = u->cos * v->cos + u->sin * v->sin;
    motion->sin = u->cos * v->sin - u->sin * v->cos;
}

// The shift that, after the motion's rotation, brings `from` to `to`.
void setShift(Geo2DMotion* motion, const Geo2DPoint* from, const Geo2DPoint* to) {
    motion->tx = to->x - (from->x * motion->cos - from->y * motion->sin);
    motion->ty = to->y - (from->x * motion->sin + from->y * motion->cos);
}

template <class Record>
const Record* as(const void* record) {
    return static_cast<const Record*>(record);
}

} // namespace

void Geo2DNormaliseMotion(Geo2DMotion* motion) {
    const double length = std::hypot(motion->cos, motion->sin);
    // A rotation part of no length has no direction to keep, so it is left as it is rather than
    // divided by zero.
    if (isZero(length)) return;
    motion->cos /= length;
    motion->sin /= length;
}

double Geo2DPointsDistance(const Geo2DPoint* a, const Geo2DPoint* b) {
    const double dx = a->x - b->x, dy = a->y - b->y;
    return std::sqrt(dy * dy + dx * dx);
}

// By the arc tangent rather than the arc cosine, which loses half of the digits near 0 and pi.
double Geo2DDirectionsAngle(const Geo2DDirection* u, const Geo2DDirection* v) {
    const double dot = u->cos * v->cos + u->sin * v->sin;
    const double cross = u->cos * v->sin - u->sin * v->cos;
    // Rounding may leave a cross product of -1e-17 for opposite directions; the arc tangent would
    // then give -pi, which is outside the range.
    if (isZero(cross)) return dot < 0 ? Geo2DPi : 0.0;
    return std::atan2(cross, dot);
}

double Geo2DFoldAngle(double angle) {
    if (angle > -Geo2DPi && angle <= Geo2DPi) return angle;
    const double folded = std::remainder(angle, 2 * Geo2DPi);
    // The remainder lies in [-pi, pi], so its lower end is moved to pi. An angle of 3*pi/2 folds
    // to -pi/2.
    return folded <= -Geo2DPi ? Geo2DPi : folded;
}

double Geo2DObjectsDistance(int kindA, const void* a, int kindB, const void* b) {
    if (kindA == Geo2DKindPoint && kindB == Geo2DKindPoint)
        return Geo2DPointsDistance(as<Geo2DPoint>(a), as<Geo2DPoint>(b));
    // Whatever isn't a point is read as a line from here on, without a check of the kind.
    if (kindA == Geo2DKindPoint) return Geo2DPointLineDistance(as<Geo2DPoint>(a), as<Geo2DLine>(b));
    if (kindB == Geo2DKindPoint) return Geo2DPointLineDistance(as<Geo2DPoint>(b), as<Geo2DLine>(a));
    return Geo2DDirectionsAngle(as<Geo2DLine>(a), as<Geo2DLine>(b));
}

void Geo2DMotionFromPointPairs(const Geo2DPoint* a1, const Geo2DPoint* a2, const Geo2DPoint* b1, const Geo2DPoint* b2,
                               Geo2DMotion* out) {
    const double scale = 1 / Geo2DPointsDistance(a1, a2);
    const Geo2DDirection from{(a2->x - a1->x) * scale, (a2->y - a1->y) * scale};
    // Scaled by the length of a1 a2, too: with 2 there and 2.2 between b1 and b2, the rotation
    // gets length 1.1 and stretches what it moves.
    const Geo2DDirection to{(b2->x - b1->x) * scale, (b2->y - b1->y) * scale};
    setRotation(out, &from, &to);
    setShift(out, a1, b1);
}

void Geo2DMotionFromFrames(const Geo2DPoint* p, const Geo2DDirection* u, const Geo2DPoint* q, const Geo2DDirection* v,
                           Geo2DMotion* out) {
    setRotation(out, u, v);
    setShift(out, p, q);
}
