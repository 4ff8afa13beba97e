/*
 * Declares an equation for a fixed form of quotient, which starts with three variables and can
 * have them replaced by numbers.
 */
#pragma once

#include "solver/foundation/DPKEPEquation.h"

// x*y/z^2
class DPKEPRatio : public DPKEPEquation {
public:
    DPKEPRatio(unsigned variableCount, int x, int y, int z);

    void CollectVariables(std::vector<int>& variables) const override; // in the order x, y, z
    double Value(const double* x) const override;
    double Derivative(int variable, const double* x) const override;
    void AddGradient(const double* x, double factor, double* gradient) const override;
    Ptr Substitute(unsigned newCount, const int* renumbering, const char* fixed, const double* values) const override;
    Ptr Clone() const override;
    void FixVariable(int variable, double value) override;
    Ptr DerivativeEquation(int variable) const override;
    void Print(std::ostream& out) const override;

private:
    // Held by value, so the copy that Clone and Substitute make can be changed without touching
    // this one.
    EPOperand x_, y_, z_;
};
