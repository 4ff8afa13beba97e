#pragma once

#include "solver/api/DPKExtConstraint.h"
#include "solver/core/DPKIntIncidencePointPoint.h"

// Two objects share one centre; a point is its own. This is the incidence of two points, too. Their internal points are
// merged into one.
class DPKExtConcentric : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;

    int Translate() override;
    void ReleaseInternal() override;
    bool IsSatisfied(double linearTolerance, double angularTolerance) override;

protected:
    // Enters the internal model with the merged centres.
    int joinCentres();

private:
    DPKInPlace<DPKIntIncidencePointPoint> incidence_;
};
