// The turn from the first line's normal to the second's, which is given, or carried by two variables with its sine and
// cosine: so equations with other angles stay polynomial.
#pragma once

#include "solver/core/DPKIntConstraint.h"
#include "solver/core/DPKIntLine.h"

class DPKIntLinesAngle : public DPKIntConstraint {
public:
    DPKIntLinesAngle(DPKIntLine* first, DPKIntLine* second, double angle);
    DPKIntLinesAngle(DPKIntLine* first, DPKIntLine* second, DPKIntVariable* cosine, DPKIntVariable* sine);
    ~DPKIntLinesAngle() override;

    DPKIntKind GetKind() const override { return DPKIntKindLinesAngle; }
    DPKIntGeoObject* GeoObject(int index) const override { return lines_[index]; }
    DPKIntLine* Line(int index) const { return lines_[index]; }
    int VariableCount() const override { return sine_ ? 2 : 0; }
    DPKIntVariable* Variable(int index) const override { return index == 0 ? sine_ : cosine_; }

    double Value() const override;
    void SetValue(double angle) override;
    // Turns the angle by pi when the lines as drawn are nearer to the opposite one: either way will do.
    void Orient();

    // Nobody has asked for the angle itself, it only serves another constraint: when the drawing has it anyway, that is
    // no surplus of the user's.
    void SetAuxiliary(bool auxiliary) { auxiliary_ = auxiliary; }
    bool IsAuxiliary() const { return auxiliary_; }

    // Whoever set the value takes the opposite one as well: the lines just have to be parallel, or perpendicular.
    void SetEitherWay(bool isEitherWay) { isEitherWay_ = isEitherWay; }
    bool HoldsAsDrawn() const override;

    double Tolerance() const override;
    void AddToProblem(DPKNumericProblem* problem) const override;
    void Unlink() override;
    void PrefetchArguments() const override {
        for (const DPKIntLine* line : lines_) line->Prefetch();
    }

private:
    double miss(double measured) const override;

    DPKIntLine* lines_[2];
    DPKIntVariable* sine_ = nullptr;
    DPKIntVariable* cosine_ = nullptr;
    double given_ = 0; // without variables
    bool auxiliary_ = false;
    bool isEitherWay_ = false;
};
