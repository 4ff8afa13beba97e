/*
 * Lets several equations be used as one. Each sum owns its terms' equations, so changing or
 * destroying it affects no other equation.
 */
#pragma once

#include "solver/foundation/DPKEPEquation.h"

// A weighted sum of other equations.
class DPKEPComposite : public DPKEPEquation {
public:
    explicit DPKEPComposite(unsigned variableCount) : DPKEPEquation(variableCount) {}
    // The caller keeps its equation, and later changes to it don't reach the sum.
    void AddTerm(double c, const DPKEPEquation& equation) { AddTerm(c, equation.Clone()); }
    // Takes the equation over without copying.
    void AddTerm(double c, Ptr equation) { terms_.push_back({c, std::move(equation)}); }

    void CollectVariables(std::vector<int>& variables) const override; // ascending
    double Value(const double* x) const override;
    double Derivative(int variable, const double* x) const override;
    void AddGradient(const double* x, double factor, double* gradient) const override;
    void AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const override;
    Ptr Substitute(unsigned newCount, const int* renumbering, const char* fixed, const double* values) const override;
    Ptr Clone() const override;
    void FixVariable(int variable, double value) override;
    Ptr DerivativeEquation(int variable) const override;
    void Print(std::ostream& out) const override;

private:
    struct Term {
        double c;
        Ptr equation;
    };
    // Kept in the order they were added; equal equations aren't merged, and an empty list has the
    // value 0.
    std::vector<Term> terms_;
};
