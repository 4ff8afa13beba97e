/*
 * Carries a segment as one internal line and leaves the positions to its two end points. Translate
 * attaches the segment to both ends, then lays the line through them as their parameters stand.
 * After a solve, a free segment has its line put through the solved ends; otherwise the solved
 * line stands and the stored orientation is read off it. Moves and rotations are passed on to the
 * ends.
 */
#include "solver/api/DPKExtSegment.h"

#include "solver/api/DPKExtPoint.h"

#include <algorithm>
#include <cmath>

DPKExtSegment::DPKExtSegment(DPKExtContext& context, const DPKObjectData& data)
    : DPKExtGeoObject(context, DPK_SEGMENT, nullptr),
      ends_{data.references[0], data.references[1]},
      orientation_(data.integers[0]) {}

DPKExtPoint& DPKExtSegment::GetEndPoint(int index) const {
    return static_cast<DPKExtPoint&>(*context_.GetObject(ends_[index]));
}

int DPKExtSegment::Translate() {
    GetEndPoint(0).AttachDependent(*this);
    GetEndPoint(1).AttachDependent(*this);
    line_.emplace(&context_, GetLinePlace())->SetDrawnAt({GetEndPoint(0).GetX(), GetEndPoint(0).GetY()});
    return context_.AddIntGeoObject(line_.get());
}

void DPKExtSegment::ReleaseInternal() {
    context_.RemoveIntGeoObject(line_.get());
    GetEndPoint(1).DetachDependent(*this);
    GetEndPoint(0).DetachDependent(*this);
}

bool DPKExtSegment::IsFree() const {
    const auto isFree = [](const DPKExtGeoObject* polyline) { return polyline->GetRigidSets().empty(); };
    // A segment without dependents isn't free either, since FollowEnds leaves its line alone.
    return GetConstraints().empty() && !GetDependents().empty() &&
           std::all_of(GetDependents().begin(), GetDependents().end(), isFree);
}

bool DPKExtSegment::UpdateFromSolution(double, double) {
    if (IsFree()) {
        line_->SetValues(lineThrough(solvedEnd(0), solvedEnd(1)));
        return false;
    }
    const DPKExtPoint &start = GetEndPoint(0), &end = GetEndPoint(1);
    const Geo2DLine& line = line_->Place();
    // (sin, -cos) is the direction whose counter-clockwise quarter turn is the line's normal, so a
    // positive product with the way from start to end means orientation 0.
    const double along = (end.GetX() - start.GetX()) * line.sin - (end.GetY() - start.GetY()) * line.cos;
    orientation_ = along > 0 ? 0 : 1;
    return false;
}

void DPKExtSegment::MoveBy(double dx, double dy) {
    GetEndPoint(0).MoveBy(dx, dy);
    GetEndPoint(1).MoveBy(dx, dy);
}

void DPKExtSegment::RotateAbout(double x, double y, double angle) {
    GetEndPoint(0).RotateAbout(x, y, angle);
    GetEndPoint(1).RotateAbout(x, y, angle);
}

Geo2DLine DPKExtSegment::GetLinePlace() const {
    return lineThrough({GetEndPoint(0).GetX(), GetEndPoint(0).GetY()}, {GetEndPoint(1).GetX(), GetEndPoint(1).GetY()});
}

bool DPKExtSegment::FollowEnds() {
    return !GetDependents().empty() && line_->FollowEnds(solvedEnd(0), solvedEnd(1), context_.LinearTolerance());
}

Geo2DPoint DPKExtSegment::solvedEnd(int index) const {
    return GetEndPoint(index).GetIntPoint()->Representative()->Place();
}

Geo2DLine DPKExtSegment::lineThrough(const Geo2DPoint& start, const Geo2DPoint& end) const {
    const double length = Geo2DPointsDistance(&start, &end);
    // Ends this close give no direction to divide by the length; a vertical line through the start
    // stands in.
    if (length < context_.LinearTolerance()) return {{1, 0}, start.x};
    const double side = orientation_ == 0 ? 1 : -1;
    const double dx = side * (end.x - start.x) / length, dy = side * (end.y - start.y) / length;
    // From (1, 2) to (4, 6) with orientation 0, the normal is (-0.8, 0.6) and the offset 0.6 * 2 -
    // 0.8 * 1 = 0.4.
    return {{-dy, dx}, dx * start.y - dy * start.x};
}
