#pragma once

#include "solver/api/DPKExtShape.h"
#include "solver/core/DPKIntLine.h"
#include "solver/core/DPKIntPoint.h"

#include <memory>

class DPKIntConstraint;

// Geometry with a frame of its own: an ellipse or a curve of the application. Internally it is a point and two lines
// through it, the first along the direction and the second across it, which three constraints hold together.
class DPKExtFrameShape : public DPKExtShape {
public:
    DPKExtFrameShape(DPKExtContext& context, const DPKObjectData& data);
    ~DPKExtFrameShape() override;

    int Translate() override;
    void ReleaseInternal() override;
    int GetIntObjectCount() const override { return 3; }
    // The point, the line along the direction, the line across it.
    DPKIntGeoObject* GetIntObject(int index, bool resolve) const override;
    DPKValues GetIntPlace(int index) const override;
    DPKIntPoint* GetIntPoint() const override { return origin_.get(); }
    DPKIntLine* GetIntLine() const override { return firstAxis_.get(); }
    DPKIntLine* GetSecondAxis() const { return secondAxis_.get(); }

protected:
    bool TakeFrame(double xThreshold, double yThreshold, double angleThreshold);

private:
    std::unique_ptr<DPKIntPoint> origin_;
    std::unique_ptr<DPKIntLine> firstAxis_;
    std::unique_ptr<DPKIntLine> secondAxis_;
    std::vector<std::unique_ptr<DPKIntConstraint>> frameConstraints_;
};
