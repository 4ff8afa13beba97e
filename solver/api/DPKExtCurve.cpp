/*
 * Covers what sets an application's curve apart from other frame shapes: where its frame comes
 * from and what it moves with. Its sources are read afresh from its dependency constraints, where
 * reference 0 is the curve and the later ones are the sources; CollectOutermostRigidSets builds on
 * that list. GetMotion stores the frame that the application answers in the parameters before it
 * derives the motion from them.
 */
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

std::vector<const DPKExtGeoObject*> DPKExtCurve::CollectSources() const {
    std::vector<const DPKExtGeoObject*> sources;
    for (const DPKExtConstraint* constraint : GetConstraints())
        for (int i = 1; constraint->GetKind() == DPK_CURVE_DEPENDENCY && i < constraint->GetRefCount(); ++i)
            sources.push_back(context_.GetGeoObject(constraint->GetRef(i)));
    return sources;
}

std::vector<DPKExtRigidSet*> DPKExtCurve::CollectOutermostRigidSets() const {
    const std::vector<const DPKExtGeoObject*> sources = CollectSources();
    // Without sources the curve's own sets count. With sources it is their intersection: {A, B}
    // and {B} leave {B}, and a source in no set leaves nothing.
    if (sources.empty()) return DPKExtGeoObject::CollectOutermostRigidSets();
    std::vector<DPKExtRigidSet*> common = sources.front()->CollectOutermostRigidSets();
    for (const DPKExtGeoObject* source : sources) {
        if (common.empty()) break;
        const std::vector<DPKExtRigidSet*> sets = source->CollectOutermostRigidSets();
        std::erase_if(common, [&](auto* set) { return std::find(sets.begin(), sets.end(), set) == sets.end(); });
    }
    return common;
}

bool DPKExtCurve::UpdateFromSolution(double linearTolerance, double angularTolerance) {
    return TakeFrame(0.1 * linearTolerance, 0.1 * linearTolerance, 0.1 * angularTolerance);
}

void DPKExtCurve::GetMotion(Geo2DMotion& motion) {
    double point[2], direction[2];
    context_.RequestCurveReset(GetHandle(), point, direction);
    context_.TakeRequestFailure(); // the outputs are sound all the same
    // Point and direction are both tested before a parameter is written, so the frame is taken
    // whole or not at all; in the latter case the motion comes from the parameters as they were.
    for (int i = 0; i < 2 && DPKAreUsable(point) && DPKAreUsable(direction); ++i) {
        SetParam(i, point[i]);
        SetParam(2 + i, direction[i]);
    }
    motion.tx = X();
    motion.ty = Y();
    GetDirection(motion.cos, motion.sin);
}
