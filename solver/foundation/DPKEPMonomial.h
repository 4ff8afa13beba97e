#pragma once

#include "solver/foundation/DPKEPEquation.h"

// A coefficient times whole powers of variables; exponents may be negative.
class DPKEPMonomial : public DPKEPEquation {
public:
    DPKEPMonomial(unsigned variableCount, double c) : DPKEPEquation(variableCount), c_(c) {}
    // Exponents of one variable add up.
    void AddFactor(int variable, int exponent);
    // A free operand becomes a factor, a known one part of the coefficient.
    void AddFactor(const EPOperand& operand, int exponent);

    void CollectVariables(std::vector<int>& variables) const override; // ascending
    double Value(const double* x) const override;
    double Derivative(int variable, const double* x) const override;
    void AddGradient(const double* x, double factor, double* gradient) const override;
    Ptr Substitute(unsigned newCount, const int* renumbering, const char* fixed, const double* values) const override;
    Ptr Clone() const override;
    void FixVariable(int variable, double value) override;
    Ptr DerivativeEquation(int variable) const override;
    void Print(std::ostream& out) const override;

private:
    struct Factor {
        int variable, exponent; // the exponent is never 0
    };
    double c_;
    std::vector<Factor> factors_;
};
