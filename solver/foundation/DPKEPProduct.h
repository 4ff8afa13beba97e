/*
 * Declares an equation made of a factor and an inner equation, which it owns and copies along with
 * itself.
 */
#pragma once

#include "solver/foundation/DPKEPEquation.h"

// Another equation times one variable, or times a number.
class DPKEPProduct : public DPKEPEquation {
public:
    // The type of the factor decides its meaning: 2 is the variable with index 2, printed as x3,
    // while 2.0 is the number two.
    DPKEPProduct(unsigned variableCount, int factor, const DPKEPEquation& equation);
    DPKEPProduct(unsigned variableCount, double factor, const DPKEPEquation& equation);

    void CollectVariables(std::vector<int>& variables) const override; // the equation's, then the factor
    double Value(const double* x) const override;
    double Derivative(int variable, const double* x) const override;
    void AddGradient(const double* x, double factor, double* gradient) const override;
    Ptr Substitute(unsigned newCount, const int* renumbering, const char* fixed, const double* values) const override;
    Ptr Clone() const override;
    void FixVariable(int variable, double value) override;
    Ptr DerivativeEquation(int variable) const override;
    void Print(std::ostream& out) const override;

private:
    // Takes over the equation without a copy; the public constructors clone theirs first.
    DPKEPProduct(unsigned variableCount, const EPOperand& factor, Ptr equation);

    EPOperand factor_;
    Ptr equation_;
};
