#include "solver/api/DPKExtSegment.h"

#include "solver/api/DPKExtPoint.h"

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
    return context_.AddIntGeoObject(line_.emplace(&context_, GetLinePlace()));
}

void DPKExtSegment::ReleaseInternal() {
    context_.RemoveIntGeoObject(line_.get());
    GetEndPoint(1).DetachDependent(*this);
    GetEndPoint(0).DetachDependent(*this);
}

bool DPKExtSegment::UpdateFromSolution(double, double) {
    const DPKExtPoint &start = GetEndPoint(0), &end = GetEndPoint(1);
    const Geo2DLine& line = line_->Place();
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
    const DPKExtPoint &start = GetEndPoint(0), &end = GetEndPoint(1);
    const double length = std::hypot(end.GetX() - start.GetX(), end.GetY() - start.GetY());
    if (length < context_.LinearTolerance()) return {{1, 0}, start.GetX()};
    const double side = orientation_ == 0 ? 1 : -1;
    const double dx = side * (end.GetX() - start.GetX()) / length, dy = side * (end.GetY() - start.GetY()) / length;
    return {{-dy, dx}, dx * start.GetY() - dy * start.GetX()};
}
