// The best fit of a rigid body to a drawing, kept as sums, so that bodies merge in constant time.
//
// A point lies at q in the body's frame and at p in the drawing. The turn that brings all q nearest to their p follows
// from the sums of their products; lines add their directions with the weight of the points that lie on them, which
// decides for a body of one point. A body already in shape gets the very motion it was drawn with.
#pragma once

#include "solver/core/Geo2D.h"

struct DPKGCFit {
    double count = 0;
    double px = 0, py = 0, qx = 0, qy = 0;
    double dot = 0, cross = 0, square = 0; // p*q, q x p, q*q
    double lineDot = 0, lineCross = 0;

    void AddPoint(const Geo2DPoint& q, const Geo2DPoint& p, double weight = 1) {
        count += weight;
        px += weight * p.x, py += weight * p.y, qx += weight * q.x, qy += weight * q.y;
        dot += weight * (p.x * q.x + p.y * q.y);
        cross += weight * (q.x * p.y - q.y * p.x);
        square += weight * (q.x * q.x + q.y * q.y);
    }

    void AddLine(const Geo2DDirection& q, const Geo2DDirection& p, double weight) {
        lineDot += weight * (p.cos * q.cos + p.sin * q.sin);
        lineCross += weight * (q.cos * p.sin - q.sin * p.cos);
    }

    // Another body, whose frame lies in this one as the motion tells.
    void Add(const DPKGCFit& other, const Geo2DMotion& motion) {
        const double c = motion.cos, s = motion.sin, tx = motion.tx, ty = motion.ty;
        const double x = c * other.qx - s * other.qy, y = s * other.qx + c * other.qy;
        count += other.count;
        px += other.px, py += other.py;
        qx += x + other.count * tx, qy += y + other.count * ty;
        dot += c * other.dot + s * other.cross + other.px * tx + other.py * ty;
        cross += c * other.cross - s * other.dot + tx * other.py - ty * other.px;
        square += other.square + 2 * (x * tx + y * ty) + other.count * (tx * tx + ty * ty);
        lineDot += c * other.lineDot + s * other.lineCross;
        lineCross += c * other.lineCross - s * other.lineDot;
    }

    // The turn as a direction whose length is its weight; zero when nothing tells.
    Geo2DPoint Turn() const {
        const double n = count > 0 ? count : 1;
        return {dot - (px * qx + py * qy) / n + lineDot, cross - (qx * py - qy * px) / n + lineCross};
    }

    // The best turn of those that carry the point `from` of the body onto `to`.
    double TurnAbout(const Geo2DPoint& from, const Geo2DPoint& to) const {
        const double x = dot - (to.x * qx + to.y * qy) - (px * from.x + py * from.y) +
                         count * (to.x * from.x + to.y * from.y) + lineDot;
        const double y = cross - (qx * to.y - qy * to.x) - (from.x * py - from.y * px) +
                         count * (from.x * to.y - from.y * to.x) + lineCross;
        return std::hypot(x, y) > Geo2DEpsilon ? std::atan2(y, x) : 0;
    }

    // The best motion with the given turn.
    Geo2DMotion MotionWith(const Geo2DDirection& turn) const {
        const double n = count > 0 ? count : 1;
        return {(px - turn.cos * qx + turn.sin * qy) / n, (py - turn.sin * qx - turn.cos * qy) / n, turn.cos, turn.sin};
    }

    // The best motion; with this turn where nothing tells one.
    Geo2DMotion Motion(const Geo2DDirection& otherwise) const {
        const Geo2DPoint turn = Turn();
        const double weight = std::hypot(turn.x, turn.y);
        return MotionWith(weight > Geo2DEpsilon ? Geo2DDirection{turn.x / weight, turn.y / weight} : otherwise);
    }

    Geo2DPoint Centre() const { return count > 0 ? Geo2DPoint{qx / count, qy / count} : Geo2DPoint{}; }
    // The squared distances of its points from their centre.
    double Inertia() const { return count > 0 ? square - (qx * qx + qy * qy) / count : 0; }
};
