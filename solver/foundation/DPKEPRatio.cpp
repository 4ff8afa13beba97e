/*
 * Evaluates and differentiates a quotient of two operands by the square of a third, each a free
 * variable or, once fixed, a number. One variable may stand in several places, so slopes are
 * summed over the places. The derivative as an equation is left to a monomial built from the same
 * operands. The third operand must not be 0, since value and slopes divide by its powers.
 */
#include "solver/foundation/DPKEPRatio.h"
#include "solver/foundation/DPKEPMonomial.h"

#include <algorithm>
#include <ostream>

DPKEPRatio::DPKEPRatio(unsigned variableCount, int x, int y, int z)
    : DPKEPEquation(variableCount), x_(EPOperand::Free(x)), y_(EPOperand::Free(y)), z_(EPOperand::Free(z)) {}

void DPKEPRatio::CollectVariables(std::vector<int>& variables) const {
    auto first = static_cast<std::ptrdiff_t>(variables.size());
    // A variable that stands in two places is listed once, at the first of them.
    for (const EPOperand* o : {&x_, &y_, &z_})
        if (o->IsFree() && std::find(variables.begin() + first, variables.end(), o->variable) == variables.end())
            variables.push_back(o->variable);
}

double DPKEPRatio::Value(const double* x) const {
    double z = z_.At(x);
    return x_.At(x) * y_.At(x) / (z * z);
}

double DPKEPRatio::Derivative(int variable, const double* x) const {
    // A negative number names no variable, so it must not be compared with those of the operands.
    if (variable < 0) return 0.0;
    double a = x_.At(x), b = y_.At(x), z = z_.At(x), sum = 0.0;
    // Separate tests, not a chain: for x1*x1/x2^2 at x1 = 3 and x2 = 2 the slope by x1 is 3/4 +
    // 3/4 = 1.5.
    if (x_.variable == variable) sum += b / (z * z);
    if (y_.variable == variable) sum += a / (z * z);
    if (z_.variable == variable) sum -= 2.0 * a * b / (z * z * z);
    return sum;
}

void DPKEPRatio::AddGradient(const double* x, double factor, double* gradient) const {
    double a = x_.At(x), b = y_.At(x), z = z_.At(x);
    if (x_.IsFree()) gradient[x_.variable] += factor * b / (z * z);
    if (y_.IsFree()) gradient[y_.variable] += factor * a / (z * z);
    if (z_.IsFree()) gradient[z_.variable] -= factor * 2.0 * a * b / (z * z * z);
}

DPKEPEquation::Ptr DPKEPRatio::Substitute(unsigned newCount, const int* renumbering, const char* fixed,
                                          const double* values) const {
    auto result = std::make_unique<DPKEPRatio>(*this);
    // The copy still carries the old number of variables.
    result->n_ = newCount;
    for (EPOperand* o : {&result->x_, &result->y_, &result->z_}) *o = o->Substitute(renumbering, fixed, values);
    return result;
}

DPKEPEquation::Ptr DPKEPRatio::Clone() const { return std::make_unique<DPKEPRatio>(*this); }

void DPKEPRatio::FixVariable(int variable, double value) {
    for (EPOperand* o : {&x_, &y_, &z_}) o->Fix(variable, value);
}

DPKEPEquation::Ptr DPKEPRatio::DerivativeEquation(int variable) const {
    // As a monomial the ratio has x and y merged when they are one variable, so one rule serves every case.
    DPKEPMonomial monomial(n_, 1.0);
    monomial.AddFactor(x_, 1);
    monomial.AddFactor(y_, 1);
    // The square below the line is a power of -2.
    monomial.AddFactor(z_, -2);
    return monomial.DerivativeEquation(variable);
}

void DPKEPRatio::Print(std::ostream& out) const {
    auto print = [&](const EPOperand& o) -> std::ostream& {
        return o.IsFree() ? out << "x" << o.variable + 1 : out << o.value;
    };
    print(x_) << "*";
    print(y_) << "/";
    if (z_.IsFree()) {
        print(z_) << "^2";
    } else {
        // A known z is printed already squared: 3 appears as 9.
        out << z_.value * z_.value;
    }
}
