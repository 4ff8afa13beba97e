/*
 * Ties a curve to the geometry it is computed from. Merged points are looked up at each call, not
 * at construction, so that a merge made later still counts.
 */
#include "solver/core/DPKIntDependency.h"

#include "solver/core/DPKGeometryModel.h"
#include "solver/core/DPKIntPoint.h"

DPKIntDependency::DPKIntDependency(DPKIntGeoObject* source, DPKIntGeoObject* dependent, DPKGeometryModel* sourceObject,
                                   DPKGeometryModel* dependentObject)
    : DPKIntObject(source->Context()),
      source_(source),
      dependent_(dependent),
      sourceObject_(sourceObject),
      dependentObject_(dependentObject) {}

namespace {
// The check of the kind is what permits the cast; other objects answer themselves.
DPKIntGeoObject* standsFor(DPKIntGeoObject* object) {
    return object->GetKind() == DPKIntKindPoint ? static_cast<DPKIntPoint*>(object)->Representative() : object;
}
} // namespace

DPKIntGeoObject* DPKIntDependency::Source() const { return standsFor(source_); }
DPKIntGeoObject* DPKIntDependency::Dependent() const { return standsFor(dependent_); }
