/*
 * Measures figures by the points in them. Members that unviolated ties connect, other than through
 * the frame, are grouped first; then the points of each member, also those inside clusters, widen
 * the box of its group. A second box around all points gives the length that lines are taken to
 * have.
 */
#include "solver/core/DPKIntExtents.h"

#include "solver/core/DPKIntPoint.h"

#include <algorithm>
#include <cmath>

DPKIntExtents::DPKIntExtents(const DPKIntTies& ties) : ties_(ties), figures_(ties.MemberCount()) {
    for (const DPKIntTies::Tie& tie : ties.All())
        if (!tie.isViolated && tie.first != ties.Frame() && tie.second != ties.Frame())
            figures_.Join(tie.first, tie.second);

    std::vector<Box> boxes(ties.MemberCount());
    for (int member = 0; member < ties.MemberCount(); ++member)
        measure(*ties.Member(member), boxes[figures_.Find(member)]);
    // A figure without points, or with a single one, has extent 0 and gets 1 instead, so no extent
    // is 0.
    for (const Box& box : boxes) extents_.push_back(box.Extent() > 0 ? box.Extent() : 1);
    constexpr double spacings = 2;
    // Twice the half diagonal over the root of the number of points: 100 points with a half
    // diagonal of 50 give 2 * 50 / 10 = 10.
    if (points_ > 0) ofLines_ = spacings * all_.Extent() / std::sqrt(points_);
}

void DPKIntExtents::measure(const DPKIntGeoObject& object, Box& figure) {
    if (object.GetKind() == DPKIntKindCluster) {
        for (const DPKIntGeoObject* part : static_cast<const DPKCluster&>(object).GeoObjects()) measure(*part, figure);
    } else if (object.GetKind() == DPKIntKindPoint) {
        figure.Add(object.Values().point);
        all_.Add(object.Values().point);
        ++points_;
    }
}

void DPKIntExtents::Box::Add(const Geo2DPoint& point) {
    left = std::min(left, point.x), right = std::max(right, point.x);
    low = std::min(low, point.y), high = std::max(high, point.y);
}

// An empty box still has left = INFINITY above right and counts as 0. One of 6 by 8 gives 10 / 2 =
// 5.
double DPKIntExtents::Box::Extent() const { return left <= right ? std::hypot(right - left, high - low) / 2 : 0; }
