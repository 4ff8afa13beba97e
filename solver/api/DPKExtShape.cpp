#include "solver/api/DPKExtShape.h"

#include "solver/core/DPKIntGeoObject.h"

#include <algorithm>
#include <cmath>

DPKExtShape::DPKExtShape(DPKExtContext& context, const DPKObjectData& data, bool hasDirection)
    : DPKExtGeoObject(context, data.kind, nullptr),
      count_(static_cast<int>(data.reals.size())),
      hasDirection_(hasDirection) {
    std::copy(data.reals.begin(), data.reals.end(), params_.begin());
    saved_ = params_;
}

int DPKExtShape::SetParam(int index, double value) {
    if (!HasParam(index)) return DPK_INVALID_INDEX;
    params_[index] = value;
    if (GetIntObject(0, false)) ApplyParam(index);
    return DPK_OK;
}

void DPKExtShape::RestoreParams() {
    params_ = saved_;
    for (int i = 0; i < count_; ++i) ApplyParam(i);
}

void DPKExtShape::MoveBy(double dx, double dy) {
    params_[0] += dx;
    params_[1] += dy;
    PlaceIntObjects();
}

void DPKExtShape::RotateAbout(double x, double y, double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    const double ux = params_[0] - x, uy = params_[1] - y;
    params_[0] = x + c * ux - s * uy;
    params_[1] = y + s * ux + c * uy;
    if (hasDirection_) {
        const double dx = params_[DirectionX], dy = params_[DirectionY];
        params_[DirectionX] = c * dx - s * dy;
        params_[DirectionY] = s * dx + c * dy;
    }
    PlaceIntObjects();
}

bool DPKExtShape::GetDirection(double& dx, double& dy) const {
    dx = 1;
    dy = 0;
    if (!hasDirection_) return false;
    const double length = std::hypot(params_[DirectionX], params_[DirectionY]);
    if (length >= context_.LinearTolerance()) {
        dx = params_[DirectionX] / length;
        dy = params_[DirectionY] / length;
    } else if (GetKind() == DPK_LINE) {
        dx = 0;
        dy = -1;
    }
    return true;
}

bool DPKExtShape::Take(int index, double value, double threshold) {
    if (std::abs(params_[index] - value) <= threshold) return false;
    params_[index] = value;
    return true;
}

bool DPKExtShape::TakeDirection(double dx, double dy, double threshold) {
    double oldX, oldY;
    GetDirection(oldX, oldY);
    if (std::abs(std::atan2(oldX * dy - oldY * dx, oldX * dx + oldY * dy)) <= threshold) return false;
    const double length = std::hypot(dx, dy);
    params_[DirectionX] = dx / length;
    params_[DirectionY] = dy / length;
    return true;
}
