// The signed distance of a point from a line, positive on the side its normal points to.
#pragma once

#include "solver/core/DPKIntConstraint.h"
#include "solver/core/DPKIntLine.h"
#include "solver/core/DPKIntPoint.h"

class DPKIntPointLineDistance : public DPKIntConstraint {
public:
    // A given distance.
    DPKIntPointLineDistance(DPKIntPoint* point, DPKIntLine* line, double value);
    // One that a variable carries.
    DPKIntPointLineDistance(DPKIntPoint* point, DPKIntLine* line, DPKIntVariable* variable);
    ~DPKIntPointLineDistance() override;

    DPKIntKind GetKind() const override { return DPKIntKindPointLineDistance; }
    DPKIntGeoObject* GeoObject(int index) const override;
    DPKIntPoint* Point() const { return point_->Representative(); }
    // Before the model is taken apart: the distance is that of another point from now on.
    void SetPoint(DPKIntPoint* point) { point_ = point; }
    DPKIntLine* Line() const { return line_; }
    int VariableCount() const override { return variable_ ? 1 : 0; }
    DPKIntVariable* Variable(int) const override { return variable_; }
    double Value() const override { return variable_ ? variable_->Value() : given_; }
    void SetValue(double value) override { variable_ ? variable_->SetValue(value) : void(given_ = value); }

    double Tolerance() const override;
    void AddToProblem(DPKNumericProblem* problem) const override;
    void Unlink() override;
    void PrefetchArguments() const override {
        point_->Prefetch();
        line_->Prefetch();
    }

private:
    double miss(double measured) const override;

    DPKIntPoint* point_; // as given
    DPKIntLine* line_;
    DPKIntVariable* variable_ = nullptr;
    double given_ = 0; // without a variable
};
