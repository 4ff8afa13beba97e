#pragma once

#include "solver/api/DPKExtShapeConstraint.h"
#include "solver/api/contact_search.h"

#include <optional>

// An ellipse or a curve touches a line, a segment, a circle, or another ellipse or curve.
//
// Inside, the two meet in an auxiliary point. Two curved shapes also have an auxiliary line there that touches both; a
// circle has one through its centre, at right angles to the shape, and its radius is the way to the point.
class DPKExtShapeTangency final : public DPKExtShapeConstraint {
public:
    using DPKExtShapeConstraint::DPKExtShapeConstraint;

    int InitForRetry() override;

private:
    bool build() override;
    void findContact(bool isInPlace) override;
    bool holds(double linearTolerance, double angularTolerance) const override;

    DPKFoundContact storedContact();
    std::optional<DPKFoundContact> findJoint() const;
    DPKFoundContact searchContact();
    // The argument that is neither ellipse nor curve; null when both are.
    DPKExtGeoObject* partner() const;

    // Whole circles and ellipses that touch don't cross elsewhere. With points on them, they may be arcs of which only
    // a part counts, and a place that was given counts before all.
    bool doCross(double dx = 0, double dy = 0) const;
    bool areWhole() const;
    void fitSizes();

    DPKIntPoint* point_ = nullptr;
    DPKIntLine* line_ = nullptr;
};
