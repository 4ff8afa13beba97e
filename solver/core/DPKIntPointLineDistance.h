// The signed distance of a point from a line, positive on the side its normal points to.
#pragma once

#include "solver/core/DPKIntConstraint.h"
#include "solver/core/DPKIntLine.h"
#include "solver/core/DPKIntPoint.h"

#include <memory>

class DPKIntPointLineDistance : public DPKIntConstraint {
public:
    // With a variable of its own that holds a known distance.
    DPKIntPointLineDistance(DPKIntPoint* point, DPKIntLine* line, double value);
    // With the variable of somebody else.
    DPKIntPointLineDistance(DPKIntPoint* point, DPKIntLine* line, DPKIntVariable* variable);
    ~DPKIntPointLineDistance() override;

    DPKIntKind GetKind() const override { return DPKIntKindPointLineDistance; }
    DPKIntGeoObject* GeoObject(int index) const override;
    DPKIntPoint* Point() const { return point_->Representative(); }
    int VariableCount() const override { return 1; }
    DPKIntVariable* Variable(int) const override { return variable_; }

    double Tolerance() const override;
    void AddToProblem(DPKNumericProblem* problem) const override;
    void Unlink() override;
    void PrefetchArguments() const override {
        point_->Prefetch();
        line_->Prefetch();
        variable_->Prefetch();
    }

private:
    double miss(double measured) const override;
    void link();

    DPKIntPoint* point_; // as given
    DPKIntLine* line_;
    std::unique_ptr<DPKIntVariable> ownVariable_;
    DPKIntVariable* variable_;
};
