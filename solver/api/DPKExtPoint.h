/*
 * Declares the point that constraints reach in two ways: through its x and y parameters when they
 * judge, and through its internal point when they build the model.
 */
#pragma once

#include "solver/api/DPKExtShape.h"
#include "solver/core/DPKIntPoint.h"
#include "solver/foundation/DPKInPlace.h"

// A point. Parameters: x, y.
class DPKExtPoint final : public DPKExtShape {
public:
    DPKExtPoint(DPKExtContext& context, const DPKObjectData& data) : DPKExtShape(context, data, false) {}

    double GetX() const { return X(); }
    double GetY() const { return Y(); }

    int Translate() override;
    void ReleaseInternal() override;
    bool UpdateFromSolution(double linearTolerance, double angularTolerance) override;
    int GetIntObjectCount() const override { return 1; }
    DPKIntGeoObject* GetIntObject(int index, bool resolve) const override;
    DPKValues GetIntPlace(int index) const override;
    DPKIntPoint* GetIntPoint() const override { return point_.get(); }

private:
    // Empty until Translate; internal constraints are given its address through GetIntPoint.
    DPKInPlace<DPKIntPoint> point_;
};
