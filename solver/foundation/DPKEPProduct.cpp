/*
 * Evaluates, differentiates and rewrites the product of a factor and an equation it owns, by
 * passing each request on to both. The factor is either a free variable or a known number, and
 * only a free one adds the second part of the product rule, the equation's own value. The variable
 * of the factor may occur in the equation too.
 */
#include "solver/foundation/DPKEPProduct.h"
#include "solver/foundation/DPKEPComposite.h"

#include <algorithm>
#include <ostream>

DPKEPProduct::DPKEPProduct(unsigned variableCount, int factor, const DPKEPEquation& equation)
    : DPKEPProduct(variableCount, EPOperand::Free(factor), equation.Clone()) {}

DPKEPProduct::DPKEPProduct(unsigned variableCount, double factor, const DPKEPEquation& equation)
    : DPKEPProduct(variableCount, EPOperand::Known(factor), equation.Clone()) {}

DPKEPProduct::DPKEPProduct(unsigned variableCount, const EPOperand& factor, Ptr equation)
    : DPKEPEquation(variableCount), factor_(factor), equation_(std::move(equation)) {}

void DPKEPProduct::CollectVariables(std::vector<int>& variables) const {
    auto first = static_cast<std::ptrdiff_t>(variables.size());
    equation_->CollectVariables(variables);
    // The search covers only what the equation has just added, so a variable the caller had listed
    // before is still reported.
    if (factor_.IsFree() && std::find(variables.begin() + first, variables.end(), factor_.variable) == variables.end())
        variables.push_back(factor_.variable);
}

double DPKEPProduct::Value(const double* x) const { return factor_.At(x) * equation_->Value(x); }

double DPKEPProduct::Derivative(int variable, const double* x) const {
    double slope = factor_.At(x) * equation_->Derivative(variable, x);
    // For x1*(x1^2) at x1 = 2 the slope is 2*4 from the equation plus its value 4, so 12.
    return factor_.IsFree() && variable == factor_.variable ? slope + equation_->Value(x) : slope;
}

void DPKEPProduct::AddGradient(const double* x, double factor, double* gradient) const {
    equation_->AddGradient(x, factor * factor_.At(x), gradient);
    if (factor_.IsFree()) gradient[factor_.variable] += factor * equation_->Value(x);
}

DPKEPEquation::Ptr DPKEPProduct::Substitute(unsigned newCount, const int* renumbering, const char* fixed,
                                            const double* values) const {
    // The constructor that takes over an equation is private, out of reach of std::make_unique,
    // hence the plain new.
    return Ptr(new DPKEPProduct(newCount, factor_.Substitute(renumbering, fixed, values),
                                equation_->Substitute(newCount, renumbering, fixed, values)));
}

DPKEPEquation::Ptr DPKEPProduct::Clone() const { return Ptr(new DPKEPProduct(n_, factor_, equation_->Clone())); }

void DPKEPProduct::FixVariable(int variable, double value) {
    // Both parts are told, as the variable may be in either or in both.
    equation_->FixVariable(variable, value);
    factor_.Fix(variable, value);
}

DPKEPEquation::Ptr DPKEPProduct::DerivativeEquation(int variable) const {
    Ptr slope = equation_->DerivativeEquation(variable);
    if (slope) slope = Ptr(new DPKEPProduct(n_, factor_, std::move(slope)));
    // Null is passed on here when the equation doesn't depend on the variable either.
    if (!factor_.IsFree() || variable != factor_.variable) return slope;
    // The equation is free of the variable, so the derivative of the product is the equation
    // itself.
    if (!slope) return equation_->Clone();
    auto sum = std::make_unique<DPKEPComposite>(n_);
    sum->AddTerm(1.0, std::move(slope));
    sum->AddTerm(1.0, *equation_);
    return sum;
}

void DPKEPProduct::Print(std::ostream& out) const {
    if (factor_.IsFree()) {
        out << "x" << factor_.variable + 1;
    } else {
        out << factor_.value;
    }
    out << "*(" << *equation_ << ")";
}
