/*
 * Links the internal origin of the curve to the internal point of each source, one dependency per
 * point: a curve with points P and Q gets two. The base then registers the constraint itself.
 * ReleaseInternal takes the links out of the context before the base lets go.
 */
#include "solver/api/DPKExtCurveDependency.h"

#include "solver/api/DPKExtGeoObject.h"
#include "solver/core/DPKIntDependency.h"
#include "solver/core/DPKIntPoint.h"

DPKExtCurveDependency::DPKExtCurveDependency(DPKExtContext& context, const DPKObjectData& data)
    : DPKExtConstraint(context, data) {}

DPKExtCurveDependency::~DPKExtCurveDependency() = default;

int DPKExtCurveDependency::Translate() {
    DPKExtGeoObject* curve = Argument(0);
    if (!curve || curve->GetKind() != DPK_CURVE || !curve->GetRigidSets().empty()) return DPKFailed;
    // The whole list is checked and built before the first link enters the context, so a wrong
    // reference is refused with the model untouched.
    for (int i = 1; i < GetRefCount(); ++i) {
        DPKExtGeoObject* point = Argument(i);
        if (!point || point->GetKind() != DPK_POINT) return DPKFailed;
        dependencies_.push_back(
            std::make_unique<DPKIntDependency>(point->GetIntPoint(), curve->GetIntPoint(), point, curve));
    }
    for (const auto& dependency : dependencies_)
        if (const int refused = context_.AddIntDependency(dependency.get())) return refused;
    return RegisterOwned();
}

void DPKExtCurveDependency::ReleaseInternal() {
    for (const auto& dependency : dependencies_) context_.RemoveIntDependency(dependency.get());
    DPKExtConstraint::ReleaseInternal();
}
