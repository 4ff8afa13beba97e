// The distance of two points.
#pragma once

#include "solver/core/DPKIntConstraint.h"
#include "solver/core/DPKIntLine.h"
#include "solver/core/DPKIntPoint.h"

class DPKIntPointsDistance : public DPKIntConstraint {
public:
    DPKIntPointsDistance(DPKIntPoint* first, DPKIntPoint* second, DPKIntVariable* variable);
    ~DPKIntPointsDistance() override;

    DPKIntKind GetKind() const override { return DPKIntKindPointsDistance; }
    DPKIntGeoObject* GeoObject(int index) const override { return Point(index); }
    DPKIntPoint* Point(int index) const { return points_[index]->Representative(); }
    int VariableCount() const override { return 1; }
    DPKIntVariable* Variable(int) const override { return variable_; }
    double Value() const override { return variable_->Value(); }
    void SetValue(double value) override { variable_->SetValue(value); }

    double Tolerance() const override;
    void AddToProblem(DPKNumericProblem* problem) const override;
    void Unlink() override;
    void PrefetchArguments() const override {
        for (const DPKIntPoint* point : points_) point->Prefetch();
        variable_->Prefetch();
    }

    // A line that holds one of the points and touches the circle about the other, so that the first is the foot of the
    // second; null when there is none. The distance is then solved as that.
    DPKIntLine* FootLine() const { return footLine_; }
    void SetFootLine(DPKIntLine* line) { footLine_ = line; }

    // When incidences make its points one, the distance is 0 and no equation: it leaves the model. DPKRejected when it
    // has another value.
    int Absorb();
    // Comes back when the points part.
    void Restore();

private:
    double miss(double measured) const override;
    void freeVariable();

    DPKIntPoint* points_[2]; // as given
    DPKIntVariable* variable_;
    DPKIntLine* footLine_ = nullptr;
    bool absorbed_ = false;
};
