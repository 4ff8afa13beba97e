/*
 * Keeps the numbers of a shape and carries them to and from the internal model. Changes after
 * construction go through changeParams, which keeps a copy of the old numbers once per solve, so
 * that RestoreParams can undo that solve. SetParam and the moves push new numbers into the
 * internal objects; the Take methods bring solved values back and tell whether they differed
 * enough to count.
 */
#include "solver/api/DPKExtShape.h"

#include "solver/api/DPKEditMemory.h"
#include "solver/core/DPKIntVariable.h"

#include <cmath>

DPKExtShape::DPKExtShape(DPKExtContext& context, const DPKObjectData& data, bool hasDirection)
    : DPKExtGeoObject(context, data.kind, nullptr),
      count_(static_cast<int>(data.reals.size())),
      hasDirection_(hasDirection) {
    for (int i = 0; i < count_; ++i) params_[i] = asParam(i, data.reals[i]);
}

// Radii are sizes, which have no sign.
double DPKExtShape::asParam(int index, double value) const {
    // Radii begin at index 4 after a direction and at index 2 without one, where -3 is stored as
    // 3.
    const int firstRadius = hasDirection_ ? DirectionY + 1 : DirectionX;
    return index >= firstRadius ? std::abs(value) : value;
}

std::array<double, 6>& DPKExtShape::changeParams() {
    // Later changes in the same solve must not overwrite the copy, or it would hold half-solved
    // numbers.
    if (savedIn_ != context_.SolveNumber()) {
        savedIn_ = context_.SolveNumber();
        context_.Edits().NotePlace(GetHandle(), params_);
        saved_ = params_;
    }
    return params_;
}

int DPKExtShape::SetParam(int index, double value) {
    if (!HasParam(index)) return DPK_INVALID_INDEX;
    changeParams()[index] = asParam(index, value);
    if (GetIntObject(0, false)) ApplyParam(index);
    return DPK_OK;
}

void DPKExtShape::RestoreParams() {
    // The copy counts for the current solve alone; an unchanged shape still has its internal
    // objects reset from its parameters.
    if (savedIn_ == context_.SolveNumber()) params_ = saved_;
    for (int i = 0; i < count_; ++i) ApplyParam(i);
}

void DPKExtShape::MoveBy(double dx, double dy) {
    changeParams()[0] += dx;
    changeParams()[1] += dy;
    PlaceIntObjects();
}

void DPKExtShape::RotateAbout(double x, double y, double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    const double ux = params_[0] - x, uy = params_[1] - y;
    auto& params = changeParams();
    params[0] = x + c * ux - s * uy;
    params[1] = y + s * ux + c * uy;
    if (hasDirection_) {
        // A direction turns with the shape but isn't shifted by the centre of rotation.
        const double dx = params[DirectionX], dy = params[DirectionY];
        params[DirectionX] = c * dx - s * dy;
        params[DirectionY] = s * dx + c * dy;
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
    const double way = std::abs(params_[index] - value);
    if (way <= threshold) return false;
    context_.NoteWay(way);
    changeParams()[index] = value;
    return true;
}

bool DPKExtShape::TakeSize(int index, DPKIntVariable& size, double threshold) {
    // A solved radius of -5 becomes 5 in the variable too, even when the parameter is 5 already
    // and no change is reported.
    size.SetValue(std::abs(size.Value()));
    return Take(index, size.Value(), threshold);
}

bool DPKExtShape::TakeDirection(double dx, double dy, double threshold) {
    double oldX, oldY;
    GetDirection(oldX, oldY);
    // The cross and dot products give the signed angle whatever the length of the new direction. A
    // zero vector gives angle 0 and leaves here, before the division below.
    if (std::abs(std::atan2(oldX * dy - oldY * dx, oldX * dx + oldY * dy)) <= threshold) return false;
    const double length = std::hypot(dx, dy);
    changeParams()[DirectionX] = dx / length;
    changeParams()[DirectionY] = dy / length;
    return true;
}
