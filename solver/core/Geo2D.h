// The rigid motion kernel: points, lines and motions as plain records, and the free functions that
// measure them, move them, and build the motion that carries one pair of objects onto another.
//
// A line is kept in normal form, cos*x + sin*y = d with (cos, sin) of length 1. That form moves under
// a rotation like a vector and gives signed distances by one product, so the solver never has to ask
// for points on a line.
#pragma once

#include <cmath>

struct Geo2DPoint {
    double x = 0;
    double y = 0;
};

inline Geo2DPoint operator-(const Geo2DPoint& a, const Geo2DPoint& b) { return {a.x - b.x, a.y - b.y}; }

// A unit vector by its cosine and sine.
struct Geo2DDirection {
    double cos = 1;
    double sin = 0;
};

// The points with cos*x + sin*y = d. A line can stand wherever the direction of its normal is asked for.
struct Geo2DLine : Geo2DDirection {
    double d = 0;
};

// p -> R*p + t with R = [[cos, -sin], [sin, cos]] and t = (tx, ty).
struct Geo2DMotion {
    double tx = 0;
    double ty = 0;
    double cos = 1;
    double sin = 0;
};

// Below this, a length or a determinant counts as zero.
inline constexpr double Geo2DEpsilon = 1e-12;
inline constexpr double Geo2DPi = 3.14159265358979323846;

// What a record is; the same numbers as the kinds of the internal and the public objects.
enum Geo2DKind : int { Geo2DKindPoint = 3, Geo2DKindLine = 4 };

// --- moving -------------------------------------------------------------------------------------------

inline Geo2DPoint* Geo2DApplyToPoint(Geo2DPoint* point, const Geo2DMotion* motion) {
    const double x = point->x, y = point->y;
    point->x = x * motion->cos - y * motion->sin + motion->tx;
    point->y = x * motion->sin + y * motion->cos + motion->ty;
    return point;
}

inline Geo2DLine* Geo2DApplyToLine(Geo2DLine* line, const Geo2DMotion* motion) {
    const double c = line->cos, s = line->sin;
    line->cos = c * motion->cos - s * motion->sin;
    line->sin = s * motion->cos + c * motion->sin;
    line->d += line->cos * motion->tx + line->sin * motion->ty;
    return line;
}

// Makes `first` the motion "first, then second".
inline Geo2DMotion* Geo2DComposeMotion(Geo2DMotion* first, const Geo2DMotion* second) {
    const Geo2DMotion a = *first;
    const Geo2DMotion b = *second;
    first->tx = a.tx * b.cos - a.ty * b.sin + b.tx;
    first->ty = a.tx * b.sin + a.ty * b.cos + b.ty;
    first->cos = a.cos * b.cos - a.sin * b.sin;
    first->sin = a.sin * b.cos + a.cos * b.sin;
    return first;
}

// The same by value.
inline Geo2DPoint Geo2DMoved(Geo2DPoint point, const Geo2DMotion& motion) {
    return *Geo2DApplyToPoint(&point, &motion);
}
inline Geo2DMotion Geo2DComposed(Geo2DMotion first, const Geo2DMotion& second) {
    return *Geo2DComposeMotion(&first, &second);
}

// The motion that undoes the given one.
inline Geo2DMotion Geo2DInverseMotion(const Geo2DMotion* motion) {
    return {-(motion->cos * motion->tx + motion->sin * motion->ty), motion->sin * motion->tx - motion->cos * motion->ty,
            motion->cos, -motion->sin};
}

// Brings the rotation of a motion that was composed many times back to length 1.
void Geo2DNormaliseMotion(Geo2DMotion* motion);

// --- measuring ----------------------------------------------------------------------------------------

double Geo2DPointsDistance(const Geo2DPoint* a, const Geo2DPoint* b);

// Signed: positive on the side the normal points to.
inline double Geo2DPointLineDistance(const Geo2DPoint* p, const Geo2DLine* line) {
    return line->cos * p->x + line->sin * p->y - line->d;
}

// The turn from u to v, in (-pi, pi]; exactly 0 for equal and exactly pi for opposite directions.
double Geo2DDirectionsAngle(const Geo2DDirection* u, const Geo2DDirection* v);

inline double Geo2DAngleOf(const Geo2DDirection& direction) { return std::atan2(direction.sin, direction.cos); }
inline Geo2DDirection Geo2DDirectionOf(double angle) { return {std::cos(angle), std::sin(angle)}; }

// The same angle in (-pi, pi]. Angles are compared by folding their difference: -pi and pi are one turn.
double Geo2DFoldAngle(double angle);

// What a constraint between two objects of the given kinds measures: the distance of two points, the
// signed distance of a point and a line in either order, the angle between the normals of two lines.
double Geo2DObjectsDistance(int kindA, const void* a, int kindB, const void* b);

// --- motions from one pair onto another ---------------------------------------------------------------

// a1 onto b1 and the direction a1->a2 onto b1->b2; a1 and a2 must be distinct, |a1 a2| = |b1 b2|.
void Geo2DMotionFromPointPairs(const Geo2DPoint* a1, const Geo2DPoint* a2, const Geo2DPoint* b1, const Geo2DPoint* b2,
                               Geo2DMotion* out);
// p onto q and the direction u onto v.
void Geo2DMotionFromFrames(const Geo2DPoint* p, const Geo2DDirection* u, const Geo2DPoint* q, const Geo2DDirection* v,
                           Geo2DMotion* out);
// The motion with the given turn that carries p onto q.
inline Geo2DMotion Geo2DMotionThrough(const Geo2DDirection& turn, const Geo2DPoint& p, const Geo2DPoint& q) {
    return {q.x - turn.cos * p.x + turn.sin * p.y, q.y - turn.sin * p.x - turn.cos * p.y, turn.cos, turn.sin};
}
