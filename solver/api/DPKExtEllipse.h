/*
 * Extends the frame shape by two radii, whose variables exist from Translate on and are handed out
 * as sizes for a rigid set to keep.
 */
#pragma once

#include "solver/api/DPKExtFrameShape.h"
#include "solver/core/DPKIntVariable.h"

// An ellipse. Parameters: centre, direction of the major axis, major and minor radius.
class DPKExtEllipse final : public DPKExtFrameShape {
public:
    using DPKExtFrameShape::DPKExtFrameShape;

    double GetMajorRadius() const { return GetParam(MajorRadius); }
    double GetMinorRadius() const { return GetParam(MinorRadius); }
    DPKIntVariable* GetMajorRadiusVariable() const { return majorRadius_.get(); }
    DPKIntVariable* GetMinorRadiusVariable() const { return minorRadius_.get(); }

    int Translate() override;
    void ReleaseInternal() override;
    bool UpdateFromSolution(double linearTolerance, double angularTolerance) override;
    std::vector<DPKIntVariable*> GetSizeVariables() const override { return {majorRadius_.get(), minorRadius_.get()}; }

private:
    // Indices 0 to 3 hold the centre and the direction, so the radii follow at 4 and 5.
    static constexpr int MajorRadius = 4;
    static constexpr int MinorRadius = 5;
    static constexpr int RadiusTag = 12;

    void ApplyParam(int index) override;
    std::unique_ptr<DPKIntVariable> MakeRadius(double value) const;

    // Owned here while the context is given plain pointers to them, so ReleaseInternal has to run
    // before they are destroyed.
    std::unique_ptr<DPKIntVariable> majorRadius_;
    std::unique_ptr<DPKIntVariable> minorRadius_;
};
