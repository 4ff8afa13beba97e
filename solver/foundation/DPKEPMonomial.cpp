/*
 * Evaluates, differentiates and rewrites a product of variable powers with a coefficient.
 * AddFactor keeps one factor for each variable and drops those whose exponent reaches 0;
 * Substitute and DerivativeEquation build their results through it and so keep that rule. Known
 * values never stay as factors but are multiplied into the coefficient.
 */
#include "solver/foundation/DPKEPMonomial.h"

#include <algorithm>
#include <cstdlib>
#include <ostream>

namespace {

double power(double x, int exponent) {
    // Exponent 0 gives 1 even for x = 0; 2 to the -3 becomes 1 / 8.
    double result = 1.0;
    for (int i = std::abs(exponent); i > 0; --i) result *= x;
    return exponent < 0 ? 1.0 / result : result;
}

} // namespace

void DPKEPMonomial::AddFactor(int variable, int exponent) {
    if (exponent == 0) return;
    auto at = std::find_if(factors_.begin(), factors_.end(), [=](const Factor& f) { return f.variable == variable; });
    if (at == factors_.end()) {
        factors_.push_back({variable, exponent});
    } else if ((at->exponent += exponent) == 0) {
        factors_.erase(at);
    }
}

void DPKEPMonomial::AddFactor(const EPOperand& operand, int exponent) {
    if (operand.IsFree()) {
        AddFactor(operand.variable, exponent);
    } else {
        c_ *= power(operand.value, exponent);
    }
}

void DPKEPMonomial::CollectVariables(std::vector<int>& variables) const {
    // An index, since push_back may move the storage; only the part appended here is sorted.
    auto first = static_cast<std::ptrdiff_t>(variables.size());
    for (const Factor& f : factors_) variables.push_back(f.variable);
    std::sort(variables.begin() + first, variables.end());
}

double DPKEPMonomial::Value(const double* x) const {
    double product = c_;
    for (const Factor& f : factors_) product *= power(x[f.variable], f.exponent);
    return product;
}

double DPKEPMonomial::Derivative(int variable, const double* x) const {
    double product = c_;
    bool found = false;
    for (const Factor& f : factors_) {
        bool here = f.variable == variable;
        found |= here;
        // Replaces just one factor by its derivative, without dividing the value by x, so x = 0
        // works for positive exponents. For 3 * x^2 * y at x = 2, y = 5 this is 3 * (2 * 2) * 5 =
        // 60.
        product *= here ? f.exponent * power(x[variable], f.exponent - 1) : power(x[f.variable], f.exponent);
    }
    // Without the variable, the product is the plain value and not a slope.
    return found ? product : 0.0;
}

void DPKEPMonomial::AddGradient(const double* x, double factor, double* gradient) const {
    for (const Factor& f : factors_) gradient[f.variable] += factor * Derivative(f.variable, x);
}

DPKEPEquation::Ptr DPKEPMonomial::Substitute(unsigned newCount, const int* renumbering, const char* fixed,
                                             const double* values) const {
    auto result = std::make_unique<DPKEPMonomial>(newCount, c_);
    // Variables that get the same new number merge into one factor here.
    for (const Factor& f : factors_)
        result->AddFactor(EPOperand::Free(f.variable).Substitute(renumbering, fixed, values), f.exponent);
    return result;
}

DPKEPEquation::Ptr DPKEPMonomial::Clone() const { return std::make_unique<DPKEPMonomial>(*this); }

void DPKEPMonomial::FixVariable(int variable, double value) {
    std::erase_if(factors_, [&](const Factor& f) {
        // The test also moves the matching factor into the coefficient just before it is erased.
        if (f.variable != variable) return false;
        c_ *= power(value, f.exponent);
        return true;
    });
}

DPKEPEquation::Ptr DPKEPMonomial::DerivativeEquation(int variable) const {
    auto at = std::find_if(factors_.begin(), factors_.end(), [=](const Factor& f) { return f.variable == variable; });
    if (at == factors_.end()) return nullptr;
    auto result = std::make_unique<DPKEPMonomial>(*this);
    // Must come before AddFactor changes the exponent; 3 * x^2 becomes 6 * x^1, and an exponent of
    // 1 makes the factor vanish. The iterator points into this object's factors, not the copy's.
    result->c_ *= at->exponent;
    result->AddFactor(variable, -1);
    return result;
}

void DPKEPMonomial::Print(std::ostream& out) const {
    out << c_;
    for (const Factor& f : factors_) {
        // Printed numbers start at 1, variables at 0.
        out << " * x" << f.variable + 1 << "^";
        if (f.exponent < 0) {
            out << "(" << f.exponent << ")";
        } else {
            out << f.exponent;
        }
    }
}
