#include "solver/core/DPKClusterFrame.h"

Geo2DMotion DPKClusterFrame::Motion() const {
    Geo2DMotion motion;
    if (!turnByPoints(&motion)) turnByLines(&motion);
    if (points_.empty()) {
        shiftByLines(&motion);
        return motion;
    }
    const auto [from, to] = centre();
    motion.tx = to.x - (motion.cos * from.x - motion.sin * from.y);
    motion.ty = to.y - (motion.sin * from.x + motion.cos * from.y);
    return motion;
}

DPKClusterFrame::Pair<Geo2DPoint> DPKClusterFrame::centre() const {
    // Summed as differences to the first point: exact for a figure that only moved, however far it lies.
    const auto& first = points_.front();
    Pair<Geo2DPoint> sum;
    for (const auto& [from, to] : points_) {
        sum.from.x += from.x - first.from.x;
        sum.from.y += from.y - first.from.y;
        sum.to.x += to.x - first.to.x;
        sum.to.y += to.y - first.to.y;
    }
    const double count = static_cast<double>(points_.size());
    return {{first.from.x + sum.from.x / count, first.from.y + sum.from.y / count},
            {first.to.x + sum.to.x / count, first.to.y + sum.to.y / count}};
}

// The turn that makes the sum of R(from)·to, both taken from their centres, greatest.
bool DPKClusterFrame::turnByPoints(Geo2DMotion* motion) const {
    if (points_.size() < 2) return false;
    const auto [fromCentre, toCentre] = centre();
    double dot = 0, cross = 0, size = 0;
    for (const auto& [from, to] : points_) {
        const double fx = from.x - fromCentre.x, fy = from.y - fromCentre.y;
        const double tx = to.x - toCentre.x, ty = to.y - toCentre.y;
        dot += fx * tx + fy * ty;
        cross += fx * ty - fy * tx;
        size += fx * fx + fy * fy + tx * tx + ty * ty;
    }
    const double length = std::hypot(dot, cross);
    if (!(length > Geo2DEpsilon * size) || length < Geo2DEpsilon * Geo2DEpsilon) return false;
    motion->cos = dot / length;
    motion->sin = cross / length;
    return true;
}

void DPKClusterFrame::turnByLines(Geo2DMotion* motion) const {
    if (lines_.empty()) return;
    const auto& [from, to] = lines_.front();
    motion->cos = from.cos * to.cos + from.sin * to.sin;
    motion->sin = from.cos * to.sin - from.sin * to.cos;
    Geo2DNormaliseMotion(motion);
}

// Brings the first line to its place, and one that crosses it as well.
void DPKClusterFrame::shiftByLines(Geo2DMotion* motion) const {
    if (lines_.empty()) return;
    const Geo2DLine& line = lines_.front().to;
    const double along = line.d - lines_.front().from.d;
    motion->tx = along * line.cos;
    motion->ty = along * line.sin;
    for (const auto& [from, to] : lines_) {
        const double across = line.cos * to.sin - line.sin * to.cos;
        if (std::abs(across) < 1e-6) continue;
        const double rest = (to.d - from.d) - (to.cos * motion->tx + to.sin * motion->ty);
        motion->tx -= line.sin * rest / across;
        motion->ty += line.cos * rest / across;
        return;
    }
}
