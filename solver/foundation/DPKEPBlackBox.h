#pragma once

#include "solver/foundation/DPKEPEquation.h"

// A value that the application computes: one component of a curve as a function of its parameter. The selector says
// which: 0 x, 1 y, and 2 more for each derivative. The parameter is kept inside its range before the application is
// asked, so a step beyond an end still sees the slope there and finds its way back.
class DPKEPBlackBox : public DPKEPEquation {
public:
    using Callback = void (*)(void* userData, int objectTag, double parameter, double* value, int selector);

    explicit DPKEPBlackBox(unsigned variableCount) : DPKEPEquation(variableCount) {}
    void SetFunction(int parameter, Callback callback, void* userData, int objectTag, int selector);
    void SetRange(double low, double high);

    void CollectVariables(std::vector<int>& variables) const override;
    double Value(const double* x) const override;
    double Derivative(int variable, const double* x) const override; // 0 outside the range
    void AddGradient(const double* x, double factor, double* gradient) const override;
    Ptr Substitute(unsigned newCount, const int* renumbering, const char* fixed, const double* values) const override;
    Ptr Clone() const override;
    void FixVariable(int variable, double value) override;
    Ptr DerivativeEquation(int variable) const override;
    void Print(std::ostream& out) const override;

private:
    double Evaluate(double parameter, int selector) const;

    EPOperand parameter_;
    int selector_ = 0;
    double low_ = 0.0, high_ = 1.0;
    bool fixed_ = false; // then value_ is the function's value
    double value_ = 0.0;
    Callback callback_ = nullptr;
    void* userData_ = nullptr;
    int objectTag_ = 0;
};
