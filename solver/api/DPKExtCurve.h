#pragma once

#include "solver/api/DPKExtFrameShape.h"

class DPKAnalyticCurve;

// A curve whose shape the application gives through the request callback, in the frame of the curve. Parameters: origin
// and direction of that frame.
class DPKExtCurve final : public DPKExtFrameShape {
public:
    DPKExtCurve(DPKExtContext& context, const DPKObjectData& data);
    ~DPKExtCurve() override;

    bool UpdateFromSolution(double linearTolerance, double angularTolerance) override;
    void GetMotion(Geo2DMotion& motion) override;

    // The application computes the curve from other geometry. Such a curve can't belong to a rigid set.
    bool IsDependent() const;
    std::vector<const DPKExtGeoObject*> CollectSources() const;
    // It moves with the sets that hold all that it is computed from.
    std::vector<DPKExtRigidSet*> CollectOutermostRigidSets() const override;

    // A shape that the solver knows itself and for which it never asks the application; null for all others.
    DPKAnalyticCurve* Shape() const { return shape_.get(); }
    void SetShape(std::unique_ptr<DPKAnalyticCurve> shape);

private:
    std::unique_ptr<DPKAnalyticCurve> shape_;
};
