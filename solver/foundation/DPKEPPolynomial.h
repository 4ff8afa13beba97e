#pragma once

#include "solver/foundation/DPKEPEquation.h"

// A polynomial of degree 2 or less: a plain list of terms c*x_i*x_j, c*x_i and c.
class DPKEPPolynomial : public DPKEPEquation {
public:
    // -1 stands for "no factor": (i, -1) is linear in i, (-1, -1) is a constant.
    struct Term {
        int i, j;
        double c;
    };
    // How a variable occurs, see ClassifyVariables.
    enum Occurrence { OccursLinear = 1, OccursInProduct = 2, OccursSquared = 4 };

    explicit DPKEPPolynomial(unsigned variableCount) : DPKEPEquation(variableCount) {}

    // Append a term; equal ones are not merged.
    void AddTerm(double c, int i, int j) { terms_.push_back({i, j, c}); }
    void AddLinearTerm(double c, int i) { terms_.push_back({i, -1, c}); }
    void AddConstant(double c) { terms_.push_back({-1, -1, c}); }
    // Replace a term: the first one like it takes the coefficient, later ones get 0.
    void SetTerm(double c, int i, int j);
    void SetLinearTerm(double c, int i);
    void SetConstant(double c);

    double QuadraticCoefficient(int i, int j) const;
    double LinearCoefficient(int i) const;
    double ConstantTerm() const;
    const std::vector<Term>& Terms() const { return terms_; }

    // Products first, then linear terms, each by variable, then the constant; equal terms merged, empty ones dropped.
    void Normalize();
    void Reserve(unsigned terms) { terms_.reserve(terms); }
    // out[k]: the Occurrence bits of variable k in this polynomial.
    void ClassifyVariables(int* out) const;
    // d'Hd with H the matrix of second derivatives.
    double SecondOrderTerm(const double* d) const;
    // Clears terms below the threshold, taken as it is or relative to the largest coefficient.
    void DropSmallTerms(bool absolute, double threshold);
    // True for a1*x1^2 + a2*x2^2 + ... + c with all a of one sign.
    bool IsSumOfSquares() const;
    // True for a*x^2 + a*y^2 - a.
    bool IsUnitNorm(int x, int y) const;
    // Linear polynomials only: 0 done, 1 refused.
    int MultiplyByVariable(int k);
    void Append(const DPKEPPolynomial& other);
    // Puts factor*x_other + constant in the place of a variable.
    void ReplaceVariable(int variable, double factor, int other, double constant);

    bool IsPolynomial() const override { return true; }
    bool IsLinear() const override;
    bool DependsOn(int variable) const override;
    void CollectVariables(std::vector<int>& variables) const override; // ascending
    double Value(const double* x) const override;
    double Derivative(int variable, const double* x) const override;
    void AddGradient(const double* x, double factor, double* gradient) const override;
    void AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const override;
    // Fixed variables disappear from the terms: free products stay in order, then come the linear terms by variable
    // and the constant. Without `fixed` and `values` the polynomial is only renumbered.
    Ptr Substitute(unsigned newCount, const int* renumbering, const char* fixed, const double* values) const override;
    Ptr Clone() const override;
    void FixVariable(int variable, double value) override;
    Ptr DerivativeEquation(int variable) const override;
    void Print(std::ostream& out) const override;

private:
    std::vector<Term> terms_;
};
