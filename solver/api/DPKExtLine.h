#pragma once

#include "solver/api/DPKExtShape.h"
#include "solver/core/DPKIntLine.h"
#include "solver/foundation/DPKInPlace.h"

// An infinite line. Parameters: a point of it, its direction. The internal normal is the direction turned a quarter
// turn counter-clockwise. A line that a solve moves is given by the point nearest to the origin and a unit direction.
class DPKExtLine final : public DPKExtShape {
public:
    DPKExtLine(DPKExtContext& context, const DPKObjectData& data) : DPKExtShape(context, data, true) {}

    int Translate() override;
    void ReleaseInternal() override;
    int SetParam(int index, double value) override;
    bool UpdateFromSolution(double linearTolerance, double angularTolerance) override;
    int GetIntObjectCount() const override { return 1; }
    DPKIntGeoObject* GetIntObject(int index, bool resolve) const override;
    DPKValues GetIntPlace(int index) const override;
    DPKIntLine* GetIntLine() const override { return line_.get(); }

private:
    DPKInPlace<DPKIntLine> line_;
};
