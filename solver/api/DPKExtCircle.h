/*
 * Declares the circle as a shape with one internal point and one size variable. It holds both
 * itself, so the pointers it hands out must not outlive it.
 */
#pragma once

#include "solver/api/DPKExtShape.h"
#include "solver/core/DPKIntPoint.h"
#include "solver/core/DPKIntVariable.h"
#include "solver/foundation/DPKInPlace.h"

// A circle. Parameters: centre x, centre y, radius.
class DPKExtCircle final : public DPKExtShape {
public:
    DPKExtCircle(DPKExtContext& context, const DPKObjectData& data) : DPKExtShape(context, data, false) {}

    double GetRadius() const { return GetParam(Radius); }

    int Translate() override;
    void ReleaseInternal() override;
    bool UpdateFromSolution(double linearTolerance, double angularTolerance) override;
    int GetIntObjectCount() const override { return 1; }
    // With resolve the answer is the centre's representative, which may be a point of another
    // object.
    DPKIntGeoObject* GetIntObject(int index, bool resolve) const override;
    DPKValues GetIntPlace(int index) const override;
    DPKIntPoint* GetIntPoint() const override { return centre_.get(); }
    DPKIntVariable* GetRadiusVariable() const override { return radius_.get(); }
    std::vector<DPKIntVariable*> GetSizeVariables() const override { return {radius_.get()}; }

private:
    // Comes after the centre's coordinates, which UpdateFromSolution takes as 0 and 1.
    static constexpr int Radius = 2;

    void ApplyParam(int index) override;

    DPKInPlace<DPKIntPoint> centre_;
    DPKInPlace<DPKIntVariable> radius_;
};
