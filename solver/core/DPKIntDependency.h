// A curve that the application computes from other geometry, so that this has to be solved first.
#pragma once

#include "solver/core/DPKIntGeoObject.h"

class DPKGeometryModel;

class DPKIntDependency : public DPKIntObject {
public:
    // An internal object of the geometry depended on, one of the curve, and both external objects.
    DPKIntDependency(DPKIntGeoObject* source, DPKIntGeoObject* dependent, DPKGeometryModel* sourceObject,
                     DPKGeometryModel* dependentObject);

    DPKIntKind GetKind() const override { return DPKIntKindDependency; }
    void NotifyChanged() override {}

    // A point that is merged with others answers the one that stands for them.
    DPKIntGeoObject* Source() const;
    DPKIntGeoObject* Dependent() const;
    DPKGeometryModel* SourceObject() const { return sourceObject_; }
    DPKGeometryModel* DependentObject() const { return dependentObject_; }

private:
    DPKIntGeoObject* source_;
    DPKIntGeoObject* dependent_;
    DPKGeometryModel* sourceObject_;
    DPKGeometryModel* dependentObject_;
};
