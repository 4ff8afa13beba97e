#pragma once

#include "solver/foundation/DPKEPFunction.h"

#include <iosfwd>
#include <memory>

// An equation f(x) = 0 that can be rewritten: variables fixed or renumbered, derivatives taken as new equations.
// Constraints keep such an equation over a few variables of their own (0, 1, 2 ...) as a template and turn it into an
// equation of a numeric problem by Substitute(). Kinds: DPKEPPolynomial (by far the most common), DPKEPBlackBox,
// DPKEPComposite, DPKEPEllipse, DPKEPRatio, and DPKEPMonomial and DPKEPProduct, which arise as derivatives.
//
// New equations belong to the caller. Coefficients are compared with 0 exactly, so one that cancels to a tiny number
// stays a term.
class DPKEPEquation : public DPKEPFunction {
public:
    using Ptr = std::unique_ptr<DPKEPEquation>;

    explicit DPKEPEquation(unsigned variableCount) : n_(variableCount) {}

    // How many variables the problem has, used by this equation or not.
    unsigned VariableCount() const { return n_; }

    bool IsSame(const DPKEPEquation& other) const { return this == &other; }
    virtual bool IsPolynomial() const { return false; }
    virtual bool IsLinear() const { return false; }
    virtual bool DependsOn(int variable) const;

    // The same equation over newCount variables: a variable i with fixed[i] set becomes the number values[i], every
    // other one becomes the variable renumbering[i].
    virtual Ptr Substitute(unsigned newCount, const int* renumbering, const char* fixed,
                           const double* values) const = 0;
    virtual Ptr Clone() const = 0;
    virtual void FixVariable(int variable, double value) = 0;

    virtual double Derivative(int variable, const double* x) const = 0;
    // out receives all VariableCount() partial derivatives.
    void Gradient(const double* x, double* out) const;
    // df/dx as an equation of its own, null when it is 0 everywhere.
    virtual Ptr DerivativeEquation(int variable) const = 0;
    // From the derivative equations; kinds that are differentiated often have a direct way.
    void AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const override;

    // As text, variables counted from 1: x1^2 - 2*x2 + 3
    virtual void Print(std::ostream& out) const = 0;

protected:
    unsigned n_;
};

std::ostream& operator<<(std::ostream& out, const DPKEPEquation& equation);
