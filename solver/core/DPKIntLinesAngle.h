// The turn from the first line's normal to the second's. Two variables carry its sine and cosine, so that equations
// with other angles stay polynomial and -pi and pi are the same value.
#pragma once

#include "solver/core/DPKIntConstraint.h"
#include "solver/core/DPKIntLine.h"

#include <memory>

class DPKIntLinesAngle : public DPKIntConstraint {
public:
    // With variables of its own that hold a known angle.
    DPKIntLinesAngle(DPKIntLine* first, DPKIntLine* second, double angle);
    // With the variables of somebody else.
    DPKIntLinesAngle(DPKIntLine* first, DPKIntLine* second, DPKIntVariable* cosine, DPKIntVariable* sine);
    ~DPKIntLinesAngle() override;

    DPKIntKind GetKind() const override { return DPKIntKindLinesAngle; }
    DPKIntGeoObject* GeoObject(int index) const override { return lines_[index]; }
    DPKIntLine* Line(int index) const { return lines_[index]; }
    int VariableCount() const override { return 2; }
    DPKIntVariable* Variable(int index) const override { return index == 0 ? sine_ : cosine_; }

    double Angle() const;
    double Value() const override { return Angle(); }
    void SetValue(double angle) override;
    // Turns the angle by pi when the lines as drawn are nearer to the opposite one.
    void OrientVariables();

    // Nobody has asked for the angle itself, it only serves another constraint: when the drawing has it anyway, that is
    // no surplus of the user's.
    void SetAuxiliary(bool auxiliary) { auxiliary_ = auxiliary; }
    bool IsAuxiliary() const { return auxiliary_; }

    double Tolerance() const override;
    void AddToProblem(DPKNumericProblem* problem) const override;
    void Unlink() override;
    void PrefetchArguments() const override {
        for (const DPKIntLine* line : lines_) line->Prefetch();
        sine_->Prefetch();
        cosine_->Prefetch();
    }

private:
    double miss(double measured) const override;
    void link();

    DPKIntLine* lines_[2];
    std::unique_ptr<DPKIntVariable> ownSine_, ownCosine_;
    DPKIntVariable* sine_;
    DPKIntVariable* cosine_;
    bool auxiliary_ = false;
};
