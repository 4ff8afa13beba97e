#pragma once

#include "solver/api/DPKExtConstraint.h"

class DPKIntDependency;

// The application computes a curve from points. References: the curve, then the points.
class DPKExtCurveDependency final : public DPKExtConstraint {
public:
    DPKExtCurveDependency(DPKExtContext& context, const DPKObjectData& data);
    ~DPKExtCurveDependency() override;

    // Refused for a curve that a rigid set holds.
    int Translate() override;
    void ReleaseInternal() override;
    bool IsSatisfied(double, double) override { return true; }

private:
    std::vector<std::unique_ptr<DPKIntDependency>> dependencies_;
};
