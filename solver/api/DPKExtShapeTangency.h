#pragma once

#include "solver/api/DPKExtShapeConstraint.h"

// An ellipse or a curve touches a line, a segment, a circle, or another ellipse or curve.
//
// Inside, the two meet in an auxiliary point. Two curved shapes also have an auxiliary line there that touches both; a
// circle has one through its centre, at right angles to the shape, and its radius is the way to the point.
class DPKExtShapeTangency final : public DPKExtShapeConstraint {
public:
    using DPKExtShapeConstraint::DPKExtShapeConstraint;

private:
    bool build() override;
    void findContact(bool isInPlace) override;
    bool holds(double linearTolerance, double angularTolerance) const override;

    // The argument that is neither ellipse nor curve; null when both are.
    DPKExtGeoObject* partner() const;

    DPKIntPoint* point_ = nullptr;
    DPKIntLine* line_ = nullptr;
};
