#pragma once

#include "solver/foundation/DPKEPEquation.h"

// A point (u, v) lies on the ellipse with the radii a and b: u^2/a^2 + v^2/b^2 - 1.
class DPKEPEllipse : public DPKEPEquation {
public:
    DPKEPEllipse(unsigned variableCount, int a, int b, int u, int v);

    void CollectVariables(std::vector<int>& variables) const override; // in the order a, b, u, v
    double Value(const double* x) const override;
    double Derivative(int variable, const double* x) const override;
    void AddGradient(const double* x, double factor, double* gradient) const override;
    Ptr Substitute(unsigned newCount, const int* renumbering, const char* fixed, const double* values) const override;
    Ptr Clone() const override;
    void FixVariable(int variable, double value) override;
    Ptr DerivativeEquation(int variable) const override;
    void Print(std::ostream& out) const override;

private:
    EPOperand a_, b_, u_, v_;
};
