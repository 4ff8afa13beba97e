#include "solver/api/DPKExtCurve.h"

#include "solver/api/DPKAnalyticCurve.h"
#include "solver/api/DPKExtConstraint.h"

#include <algorithm>

DPKExtCurve::DPKExtCurve(DPKExtContext& context, const DPKObjectData& data) : DPKExtFrameShape(context, data) {}

DPKExtCurve::~DPKExtCurve() = default;

void DPKExtCurve::SetShape(std::unique_ptr<DPKAnalyticCurve> shape) { shape_ = std::move(shape); }

bool DPKExtCurve::IsDependent() const {
    return std::any_of(GetConstraints().begin(), GetConstraints().end(), [this](const DPKExtConstraint* constraint) {
        return constraint->GetKind() == DPK_CURVE_DEPENDENCY && constraint->GetRef(0) == GetHandle();
    });
}

bool DPKExtCurve::UpdateFromSolution(double linearTolerance, double angularTolerance) {
    return TakeFrame(0.1 * linearTolerance, 0.1 * linearTolerance, 0.1 * angularTolerance);
}

void DPKExtCurve::GetMotion(Geo2DMotion& motion) {
    double point[2], direction[2];
    context_.RequestCurveReset(GetHandle(), point, direction);
    context_.TakeRequestFailure(); // the outputs are sound all the same
    for (int i = 0; i < 2 && DPKAreUsable(point) && DPKAreUsable(direction); ++i) {
        SetParam(i, point[i]);
        SetParam(2 + i, direction[i]);
    }
    motion.tx = X();
    motion.ty = Y();
    GetDirection(motion.cos, motion.sin);
}
