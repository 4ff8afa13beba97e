/*
 * Translates a frame of origin and direction into a point and two lines, and back. GetIntPlace
 * computes the places from the parameters, Translate builds and registers the objects there and
 * then adds the constraints between them, and TakeFrame reads the solved frame back.
 * ReleaseInternal goes the other way, constraints before the objects they refer to.
 */
#include "solver/api/DPKExtFrameShape.h"

#include "solver/core/DPKIntLinesAngle.h"
#include "solver/core/DPKIntPointLineDistance.h"

DPKExtFrameShape::DPKExtFrameShape(DPKExtContext& context, const DPKObjectData& data)
    : DPKExtShape(context, data, true) {}

DPKExtFrameShape::~DPKExtFrameShape() = default;

int DPKExtFrameShape::Translate() {
    origin_ = std::make_unique<DPKIntPoint>(&context_, GetIntPlace(0).point);
    firstAxis_ = std::make_unique<DPKIntLine>(&context_, GetIntPlace(1).line);
    secondAxis_ = std::make_unique<DPKIntLine>(&context_, GetIntPlace(2).line);
    for (DPKIntLine* axis : {firstAxis_.get(), secondAxis_.get()}) axis->SetDrawnAt(origin_->Place());
    for (int i = 0; i < GetIntObjectCount(); ++i)
        if (const int refused = context_.AddIntGeoObject(GetIntObject(i, false))) return refused;

    // The angle fits the normals of GetIntPlace: (-dy, dx) turned by -90 degrees is (dx, dy). The
    // two zero distances keep both lines on the origin.
    frameConstraints_.push_back(std::make_unique<DPKIntLinesAngle>(firstAxis_.get(), secondAxis_.get(), -Geo2DPi / 2));
    frameConstraints_.push_back(std::make_unique<DPKIntPointLineDistance>(origin_.get(), firstAxis_.get(), 0.0));
    frameConstraints_.push_back(std::make_unique<DPKIntPointLineDistance>(origin_.get(), secondAxis_.get(), 0.0));
    for (const auto& constraint : frameConstraints_) {
        constraint->SetInner();
        if (const int refused = context_.AddIntConstraint(constraint.get())) return refused;
    }
    return DPKDone;
}

void DPKExtFrameShape::ReleaseInternal() {
    for (const auto& constraint : frameConstraints_) {
        context_.RemoveIntConstraint(constraint.get());
        constraint->Unlink();
    }
    for (int i = 0; i < GetIntObjectCount(); ++i) context_.RemoveIntGeoObject(GetIntObject(i, false));
}

DPKIntGeoObject* DPKExtFrameShape::GetIntObject(int index, bool resolve) const {
    switch (index) {
    case 0:
        // The origin may be merged with other points, and then the representative stands for it.
        // Registering and removing ask for the shape's own point instead. Before Translate there
        // is no point to resolve.
        return resolve && origin_ ? origin_->Representative() : origin_.get();
    case 1:
        return firstAxis_.get();
    case 2:
        return secondAxis_.get();
    default:
        return nullptr;
    }
}

DPKValues DPKExtFrameShape::GetIntPlace(int index) const {
    double dx, dy;
    GetDirection(dx, dy);
    switch (index) {
    case 0:
        return Geo2DPoint{X(), Y()};
    case 1:
        // A line is its unit normal and the normal's dot product with a point on it. For origin
        // (3, 4) and direction (1, 0), the first axis is (0, 1) with 4 and the second (1, 0) with
        // 3.
        return Geo2DLine{{-dy, dx}, dx * Y() - dy * X()};
    default:
        return Geo2DLine{{dx, dy}, dx * X() + dy * Y()};
    }
}

bool DPKExtFrameShape::TakeFrame(double xThreshold, double yThreshold, double angleThreshold) {
    const Geo2DPoint& origin = origin_->Representative()->Place();
    const Geo2DLine& axis = firstAxis_->Place();
    const bool xChanged = Take(0, origin.x, xThreshold);
    const bool yChanged = Take(1, origin.y, yThreshold);
    // Undoes the normal of the first axis: cos is -dy and sin is dx, so the direction is (sin,
    // -cos). The second axis needn't be read, since the frame constraints tie it to the first.
    const bool turned = TakeDirection(axis.sin, -axis.cos, angleThreshold);
    return xChanged || yChanged || turned;
}
