/*
 * Wraps a callback as an equation term in a single variable. The parameter is limited to a range
 * before the callback sees it, and derivatives come from the same callback under a higher
 * selector. Once the variable is fixed, the value is computed one last time and stored, and from
 * then on the term is a constant that mentions no variable.
 */
#include "solver/foundation/DPKEPBlackBox.h"

#include <algorithm>
#include <ostream>

namespace {
// The selectors of a curve's x and y alternate, so its next derivative is two further on.
constexpr int NextDerivative = 2;
} // namespace

// The callback and its user data are kept as passed and used by later evaluations and by clones,
// so they must stay valid that long. Setting a function also undoes an earlier fixing.
void DPKEPBlackBox::SetFunction(int parameter, Callback callback, void* userData, int objectTag, int selector) {
    parameter_ = EPOperand::Free(parameter);
    callback_ = callback;
    userData_ = userData;
    objectTag_ = objectTag;
    selector_ = selector;
    fixed_ = false;
}

void DPKEPBlackBox::SetRange(double low, double high) {
    low_ = low;
    high_ = high;
}

double DPKEPBlackBox::Evaluate(double parameter, int selector) const {
    double value = 0.0;
    // Without a callback the value is 0. A parameter of 7 in a range from 0 to 5 is evaluated at
    // 5.
    if (callback_) callback_(userData_, objectTag_, std::min(std::max(parameter, low_), high_), &value, selector);
    return value;
}

void DPKEPBlackBox::CollectVariables(std::vector<int>& variables) const {
    if (!fixed_ && parameter_.IsFree()) variables.push_back(parameter_.variable);
}

double DPKEPBlackBox::Value(const double* x) const { return fixed_ ? value_ : Evaluate(parameter_.At(x), selector_); }

double DPKEPBlackBox::Derivative(int variable, const double* x) const {
    if (fixed_ || !parameter_.IsFree() || variable != parameter_.variable) return 0.0;
    double t = x[variable];
    // Beyond the range Value() stays at that of the nearer end, so the slope there is 0. The ends
    // themselves still ask the callback.
    return t < low_ || t > high_ ? 0.0 : Evaluate(t, selector_ + NextDerivative);
}

void DPKEPBlackBox::AddGradient(const double* x, double factor, double* gradient) const {
    if (fixed_ || !parameter_.IsFree()) return;
    int t = parameter_.variable;
    gradient[t] += factor * Evaluate(x[t], selector_ + NextDerivative);
}

DPKEPEquation::Ptr DPKEPBlackBox::Substitute(unsigned newCount, const int* renumbering, const char* fixed,
                                             const double* values) const {
    auto result = std::make_unique<DPKEPBlackBox>(*this);
    result->n_ = newCount;
    if (fixed_ || !parameter_.IsFree()) return result;
    int t = parameter_.variable;
    // Both arrays are indexed by the old number, and the copy still carries it here, so
    // FixVariable recognises it.
    if (fixed[t]) {
        result->FixVariable(t, values[t]);
    } else {
        result->parameter_ = EPOperand::Free(renumbering[t]);
    }
    return result;
}

DPKEPEquation::Ptr DPKEPBlackBox::Clone() const { return std::make_unique<DPKEPBlackBox>(*this); }

void DPKEPBlackBox::FixVariable(int variable, double value) {
    if (fixed_ || !parameter_.IsFree() || variable != parameter_.variable) return;
    fixed_ = true;
    // Uses the range in force now; a later SetRange no longer changes the stored value.
    value_ = Evaluate(value, selector_);
}

DPKEPEquation::Ptr DPKEPBlackBox::DerivativeEquation(int variable) const {
    // A null result stands for a derivative that is 0 everywhere.
    if (fixed_ || !parameter_.IsFree() || variable != parameter_.variable) return nullptr;
    auto result = std::make_unique<DPKEPBlackBox>(*this);
    result->selector_ += NextDerivative;
    return result;
}

void DPKEPBlackBox::Print(std::ostream& out) const {
    out << "Black Box ";
    if (fixed_) {
        out << "with fixed param. Value = " << value_;
    } else {
        // Printed numbers start at 1, so variable 0 appears as x1.
        out << "with param x" << parameter_.variable + 1;
    }
}
