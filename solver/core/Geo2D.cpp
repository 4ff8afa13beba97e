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

// The unit direction from `to` towards `from`; false, and (1, 0), when they coincide.
bool directionBetween(const Geo2DPoint* from, const Geo2DPoint* to, Geo2DDirection* out) {
    const double length = Geo2DPointsDistance(from, to);
    if (isZero(length)) {
        *out = Geo2DDirection{};
        return false;
    }
    *out = {(from->x - to->x) / length, (from->y - to->y) / length};
    return true;
}

template <class Record>
const Record* as(const void* record) {
    return static_cast<const Record*>(record);
}

} // namespace

void Geo2DNormaliseMotion(Geo2DMotion* motion) {
    const double length = std::hypot(motion->cos, motion->sin);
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
    if (isZero(cross)) return dot < 0 ? Geo2DPi : 0.0;
    return std::atan2(cross, dot);
}

double Geo2DFoldAngle(double angle) {
    if (angle > -Geo2DPi && angle <= Geo2DPi) return angle;
    const double folded = std::remainder(angle, 2 * Geo2DPi);
    return folded <= -Geo2DPi ? Geo2DPi : folded;
}

bool Geo2DAreParallel(const Geo2DDirection* u, const Geo2DDirection* v, double tolerance) {
    const double angle = std::abs(Geo2DDirectionsAngle(u, v));
    return angle < tolerance || Geo2DPi - angle < tolerance;
}

double Geo2DObjectsDistance(int kindA, const void* a, int kindB, const void* b) {
    if (kindA == Geo2DKindPoint && kindB == Geo2DKindPoint)
        return Geo2DPointsDistance(as<Geo2DPoint>(a), as<Geo2DPoint>(b));
    if (kindA == Geo2DKindPoint) return Geo2DPointLineDistance(as<Geo2DPoint>(a), as<Geo2DLine>(b));
    if (kindB == Geo2DKindPoint) return Geo2DPointLineDistance(as<Geo2DPoint>(b), as<Geo2DLine>(a));
    return Geo2DDirectionsAngle(as<Geo2DLine>(a), as<Geo2DLine>(b));
}

void Geo2DLineIntersection(Geo2DPoint* out, const Geo2DLine* first, const Geo2DLine* second, int* flag) {
    const double det = first->cos * second->sin - first->sin * second->cos;
    *flag = !isZero(det);
    if (*flag) {
        out->x = (first->d * second->sin - first->sin * second->d) / det;
        out->y = (first->cos * second->d - first->d * second->cos) / det;
        return;
    }
    const Geo2DLine* nearer = first->d * first->d <= second->d * second->d ? first : second;
    *out = {nearer->cos * nearer->d, nearer->sin * nearer->d};
}

void Geo2DMotionFromPointPairs(const Geo2DPoint* a1, const Geo2DPoint* a2, const Geo2DPoint* b1, const Geo2DPoint* b2,
                               Geo2DMotion* out) {
    const double scale = 1 / Geo2DPointsDistance(a1, a2);
    const Geo2DDirection from{(a2->x - a1->x) * scale, (a2->y - a1->y) * scale};
    const Geo2DDirection to{(b2->x - b1->x) * scale, (b2->y - b1->y) * scale};
    setRotation(out, &from, &to);
    setShift(out, a1, b1);
}

void Geo2DMotionFromFrames(const Geo2DPoint* p, const Geo2DDirection* u, const Geo2DPoint* q, const Geo2DDirection* v,
                           Geo2DMotion* out) {
    setRotation(out, u, v);
    setShift(out, p, q);
}

void Geo2DMotionFromFramesSwapped(const Geo2DDirection* u, const Geo2DPoint* p, const Geo2DDirection* v,
                                  const Geo2DPoint* q, Geo2DMotion* out) {
    Geo2DMotionFromFrames(p, u, q, v, out);
}

void Geo2DMotionFromLinePairs(const Geo2DLine* l1, const Geo2DLine* l2, const Geo2DLine* l3, const Geo2DLine* l4,
                              Geo2DMotion* out, int* flag) {
    const double det = l3->cos * l4->sin - l3->sin * l4->cos;
    *flag = !isZero(det);
    if (!*flag) {
        *out = Geo2DMotion{};
        return;
    }
    setRotation(out, l2, l4);
    const double shift3 = l3->d - l1->d, shift4 = l4->d - l2->d;
    out->tx = (l4->sin * shift3 - l3->sin * shift4) / det;
    out->ty = (l3->cos * shift4 - l4->cos * shift3) / det;
}

void Geo2DMotionOntoFrame(const Geo2DPoint* a, const Geo2DDirection* u, const Geo2DPoint* b, const Geo2DDirection* v,
                          Geo2DMotion* out, int* flag) {
    *flag = 1;
    Geo2DMotionFromFrames(b, v, a, u, out);
}

void Geo2DMotionOntoFrameSwapped(const Geo2DDirection* u, const Geo2DPoint* a, const Geo2DDirection* v,
                                 const Geo2DPoint* b, Geo2DMotion* out, int* flag) {
    Geo2DMotionOntoFrame(a, u, b, v, out, flag);
}

void Geo2DMotionFromSegments(const Geo2DPoint* a1, const Geo2DPoint* a2, const Geo2DPoint* b1, const Geo2DPoint* b2,
                             Geo2DMotion* out, int* flag) {
    Geo2DDirection u, v;
    const bool distinctA = directionBetween(a1, a2, &u);
    const bool distinctB = directionBetween(b1, b2, &v);
    Geo2DMotionFromFrames(b1, &v, a1, &u, out);
    *flag = distinctA && distinctB;
}

void Geo2DMotionFromLineFrames(const Geo2DLine* a1, const Geo2DLine* a2, const Geo2DLine* b1, const Geo2DLine* b2,
                               Geo2DMotion* out, int* flag) {
    Geo2DPoint a, b;
    int crossingA, crossingB;
    Geo2DLineIntersection(&a, a1, a2, &crossingA);
    Geo2DLineIntersection(&b, b1, b2, &crossingB);
    Geo2DMotionFromFrames(&b, b1, &a, a1, out);
    *flag = crossingA && crossingB;
}

const Geo2DMotionMaker Geo2DMotionMakers[4] = {
    [](const void* a1, const void* a2, const void* b1, const void* b2, Geo2DMotion* out, int* flag) {
        *flag = !isZero(Geo2DPointsDistance(as<Geo2DPoint>(a1), as<Geo2DPoint>(a2)));
        if (*flag)
            Geo2DMotionFromPointPairs(as<Geo2DPoint>(a1), as<Geo2DPoint>(a2), as<Geo2DPoint>(b1), as<Geo2DPoint>(b2),
                                      out);
        else
            *out = Geo2DMotion{};
    },
    [](const void* a1, const void* a2, const void* b1, const void* b2, Geo2DMotion* out, int* flag) {
        *flag = 1;
        Geo2DMotionFromFrames(as<Geo2DPoint>(a1), as<Geo2DLine>(a2), as<Geo2DPoint>(b1), as<Geo2DLine>(b2), out);
    },
    [](const void* a1, const void* a2, const void* b1, const void* b2, Geo2DMotion* out, int* flag) {
        *flag = 1;
        Geo2DMotionFromFramesSwapped(as<Geo2DLine>(a1), as<Geo2DPoint>(a2), as<Geo2DLine>(b1), as<Geo2DPoint>(b2), out);
    },
    [](const void* a1, const void* a2, const void* b1, const void* b2, Geo2DMotion* out, int* flag) {
        Geo2DMotionFromLinePairs(as<Geo2DLine>(a1), as<Geo2DLine>(a2), as<Geo2DLine>(b1), as<Geo2DLine>(b2), out, flag);
    },
};

const Geo2DMotionMaker Geo2DFrameMotionMakers[4] = {
    [](const void* a1, const void* a2, const void* b1, const void* b2, Geo2DMotion* out, int* flag) {
        Geo2DMotionFromSegments(as<Geo2DPoint>(a1), as<Geo2DPoint>(a2), as<Geo2DPoint>(b1), as<Geo2DPoint>(b2), out,
                                flag);
    },
    [](const void* a1, const void* a2, const void* b1, const void* b2, Geo2DMotion* out, int* flag) {
        Geo2DMotionOntoFrame(as<Geo2DPoint>(a1), as<Geo2DLine>(a2), as<Geo2DPoint>(b1), as<Geo2DLine>(b2), out, flag);
    },
    [](const void* a1, const void* a2, const void* b1, const void* b2, Geo2DMotion* out, int* flag) {
        Geo2DMotionOntoFrameSwapped(as<Geo2DLine>(a1), as<Geo2DPoint>(a2), as<Geo2DLine>(b1), as<Geo2DPoint>(b2), out,
                                    flag);
    },
    [](const void* a1, const void* a2, const void* b1, const void* b2, Geo2DMotion* out, int* flag) {
        Geo2DMotionFromLineFrames(as<Geo2DLine>(a1), as<Geo2DLine>(a2), as<Geo2DLine>(b1), as<Geo2DLine>(b2), out,
                                  flag);
    },
};
