/*
 * Collects pairs of points and lines, then finds the turn first and the shift after it, since the
 * shift depends on the turn. With points the shift comes from the fit, without them from the
 * lines.
 */
#include "solver/core/DPKClusterFrame.h"

void DPKClusterFrame::AddPoint(const Geo2DPoint& from, const Geo2DPoint& to) {
    if (fit_.count == 0) firstFrom_ = from, firstTo_ = to;
    const Geo2DPoint q = from - firstFrom_, p = to - firstTo_;
    fit_.AddPoint(q, p);
    square_ += q.x * q.x + q.y * q.y + p.x * p.x + p.y * p.y;
}

void DPKClusterFrame::AddLine(const Geo2DLine& from, const Geo2DLine& to, double reach) {
    lines_.push_back({from, to});
    fit_.AddLine({from.cos, from.sin}, {to.cos, to.sin}, reach * reach);
    square_ += 2 * reach * reach;
}

Geo2DMotion DPKClusterFrame::Motion() const {
    const Geo2DDirection turn = this->turn();
    if (fit_.count == 0) {
        Geo2DMotion motion{0, 0, turn.cos, turn.sin};
        shiftByLines(&motion);
        return motion;
    }
    const Geo2DMotion fromFirst = fit_.MotionWith(turn);
    return Geo2DMotionThrough(turn, firstFrom_, {firstTo_.x + fromFirst.tx, firstTo_.y + fromFirst.ty});
}

Geo2DDirection DPKClusterFrame::turn() const {
    const Geo2DPoint sum = fit_.Turn();
    const double weight = std::hypot(sum.x, sum.y);
    // The bound grows with the size of the figure, so rounding isn't taken for a turn; the second
    // bound covers figures where square_ is 0, such as a single point.
    if (weight > Geo2DEpsilon * square_ && weight > Geo2DEpsilon * Geo2DEpsilon)
        return {sum.x / weight, sum.y / weight};
    if (lines_.empty()) return {};
    const auto& [from, to] = lines_.front();
    const double cos = from.cos * to.cos + from.sin * to.sin, sin = from.cos * to.sin - from.sin * to.cos;
    const double length = std::hypot(cos, sin);
    return {cos / length, sin / length};
}

// Brings the first line to its place, and one that crosses it as well.
void DPKClusterFrame::shiftByLines(Geo2DMotion* motion) const {
    if (lines_.empty()) return;
    const Geo2DLine& line = lines_.front().to;
    // A turn about the origin leaves d as it is, so the shift supplies the difference: from 3 to 5
    // with normal (1, 0) gives tx = 2.
    const double along = line.d - lines_.front().from.d;
    motion->tx = along * line.cos;
    motion->ty = along * line.sin;
    for (const auto& [from, to] : lines_) {
        const double across = line.cos * to.sin - line.sin * to.cos;
        // Nearly parallel lines can't fix the shift along the first; this also passes over the
        // first line itself.
        if (std::abs(across) < 1e-6) continue;
        const double rest = (to.d - from.d) - (to.cos * motion->tx + to.sin * motion->ty);
        // Slides along the first line, which therefore stays in place.
        motion->tx -= line.sin * rest / across;
        motion->ty += line.cos * rest / across;
        return;
    }
}
