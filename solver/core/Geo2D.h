// The rigid motion kernel: points, lines and motions as plain records, and the free functions that
// measure them, move them, and build the motion that carries one pair of objects onto another.
//
// A line is kept in normal form, cos*x + sin*y = d with (cos, sin) of length 1. That form moves under
// a rotation like a vector and gives signed distances by one product, so the solver never has to ask
// for points on a line.
//
// The motion makers come in two families. The "From" makers carry the first pair onto the second pair;
// the "Onto" makers (used for the reference frame of a cluster) carry the second onto the first. All of
// them always write a motion; where the pair can be degenerate, the flag says whether it was.
#pragma once

#include <cmath>

struct Geo2DPoint {
    double x = 0;
    double y = 0;
};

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

// The kinds of object that the tables and Geo2DObjectsDistance are indexed by; the same numbers as the
// kinds of the internal and the public objects.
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

inline void Geo2DMovedPoint(Geo2DPoint* out, const Geo2DPoint* source, const Geo2DMotion* motion) {
    *out = *source;
    Geo2DApplyToPoint(out, motion);
}

inline void Geo2DMovedLine(Geo2DLine* out, const Geo2DLine* source, const Geo2DMotion* motion) {
    *out = *source;
    Geo2DApplyToLine(out, motion);
}

inline void Geo2DIdentityMotion(Geo2DMotion* out) { *out = Geo2DMotion{}; }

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
inline double Geo2DLinePointDistance(const Geo2DLine* line, const Geo2DPoint* p) {
    return Geo2DPointLineDistance(p, line);
}

// The turn from u to v, in (-pi, pi]; exactly 0 for equal and exactly pi for opposite directions.
double Geo2DDirectionsAngle(const Geo2DDirection* u, const Geo2DDirection* v);

// The same angle in (-pi, pi]. Angles are compared by folding their difference: -pi and pi are one turn.
double Geo2DFoldAngle(double angle);

// Equal or opposite directions, to within `tolerance`.
bool Geo2DAreParallel(const Geo2DDirection* u, const Geo2DDirection* v, double tolerance);

// What a constraint between two objects of the given kinds measures: the distance of two points, the
// signed distance of a point and a line in either order, the angle between the normals of two lines.
double Geo2DObjectsDistance(int kindA, const void* a, int kindB, const void* b);

// Where two lines meet (flag 1). Parallel lines give flag 0 and the foot of the origin on the nearer line.
void Geo2DLineIntersection(Geo2DPoint* out, const Geo2DLine* first, const Geo2DLine* second, int* flag);

// --- motions that carry the first pair onto the second ---------------------------------------------------

// a1 onto b1 and the direction a1->a2 onto b1->b2; a1 and a2 must be distinct, |a1 a2| = |b1 b2|.
void Geo2DMotionFromPointPairs(const Geo2DPoint* a1, const Geo2DPoint* a2, const Geo2DPoint* b1, const Geo2DPoint* b2,
                               Geo2DMotion* out);
// p onto q and the direction u onto v.
void Geo2DMotionFromFrames(const Geo2DPoint* p, const Geo2DDirection* u, const Geo2DPoint* q, const Geo2DDirection* v,
                           Geo2DMotion* out);
void Geo2DMotionFromFramesSwapped(const Geo2DDirection* u, const Geo2DPoint* p, const Geo2DDirection* v,
                                  const Geo2DPoint* q, Geo2DMotion* out);
// L1 onto L3 and L2 onto L4. Flag 0 and the identity when L3 and L4 are parallel: they leave a shift open.
void Geo2DMotionFromLinePairs(const Geo2DLine* l1, const Geo2DLine* l2, const Geo2DLine* l3, const Geo2DLine* l4,
                              Geo2DMotion* out, int* flag);

// --- motions that carry the second pair onto the first ---------------------------------------------------

// b onto a and v onto u.
void Geo2DMotionOntoFrame(const Geo2DPoint* a, const Geo2DDirection* u, const Geo2DPoint* b, const Geo2DDirection* v,
                          Geo2DMotion* out, int* flag);
void Geo2DMotionOntoFrameSwapped(const Geo2DDirection* u, const Geo2DPoint* a, const Geo2DDirection* v,
                                 const Geo2DPoint* b, Geo2DMotion* out, int* flag);
// b1 onto a1 and the direction of b1 - b2 onto that of a1 - a2. Flag 0 when a pair of points coincides.
void Geo2DMotionFromSegments(const Geo2DPoint* a1, const Geo2DPoint* a2, const Geo2DPoint* b1, const Geo2DPoint* b2,
                             Geo2DMotion* out, int* flag);
// The intersection of B1 and B2 onto that of A1 and A2, and B1's normal onto A1's. Flag 0 when a pair is parallel.
void Geo2DMotionFromLineFrames(const Geo2DLine* a1, const Geo2DLine* a2, const Geo2DLine* b1, const Geo2DLine* b2,
                               Geo2DMotion* out, int* flag);

// --- the makers by the kinds of their objects ---------------------------------------------------------------

// Takes the records of the two pairs, writes the motion and always the flag.
using Geo2DMotionMaker = void (*)(const void* a1, const void* a2, const void* b1, const void* b2, Geo2DMotion* out,
                                  int* flag);

// Index = 2 * (first is a line) + (second is a line).
inline constexpr int Geo2DPairIndex(int firstKind, int secondKind) {
    return 2 * (firstKind == Geo2DKindLine) + (secondKind == Geo2DKindLine);
}

extern const Geo2DMotionMaker Geo2DMotionMakers[4];      // first pair onto the second
extern const Geo2DMotionMaker Geo2DFrameMotionMakers[4]; // second pair onto the first
