/*
 * Builds what all kinds of equations share from their virtual methods: dependence from the
 * collected variables, the gradient from AddGradient and second derivatives from the derivative
 * equations.
 */
#include "solver/foundation/DPKEPEquation.h"

#include <algorithm>
#include <ostream>

bool DPKEPEquation::DependsOn(int variable) const {
    std::vector<int> variables;
    CollectVariables(variables);
    return std::find(variables.begin(), variables.end(), variable) != variables.end();
}

void DPKEPEquation::Gradient(const double* x, double* out) const {
    // AddGradient only adds, so old contents would otherwise remain in the result.
    std::fill(out, out + n_, 0.0);
    AddGradient(x, 1.0, out);
}

void DPKEPEquation::AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const {
    std::vector<int> variables, inner;
    CollectVariables(variables);
    for (int i : variables) {
        Ptr slope = DerivativeEquation(i);
        if (!slope) continue;
        inner.clear();
        slope->CollectVariables(inner);
        // Mixed derivatives come up from both sides, as (i, j) and as (j, i).
        for (int j : inner) entries.push_back({i, j, factor * slope->Derivative(j, x)});
    }
}

std::ostream& operator<<(std::ostream& out, const DPKEPEquation& equation) {
    equation.Print(out);
    return out;
}
