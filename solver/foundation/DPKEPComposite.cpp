/*
 * Evaluates, differentiates, rewrites and prints a weighted sum by passing each request on to its
 * terms and combining the answers with their weights. Since the sum is linear, no product or chain
 * rule is needed. Operations that return an equation build a new one and leave this one as it is,
 * whereas FixVariable changes the terms in place.
 */
#include "solver/foundation/DPKEPComposite.h"
#include "solver/foundation/printing.h"

#include <algorithm>

void DPKEPComposite::CollectVariables(std::vector<int>& variables) const {
    // An index, because appending may move the vector's storage. What the caller had collected
    // before it stays untouched, so a variable can still occur both there and in the new part.
    auto first = static_cast<std::ptrdiff_t>(variables.size());
    for (const Term& t : terms_) t.equation->CollectVariables(variables);
    std::sort(variables.begin() + first, variables.end());
    variables.erase(std::unique(variables.begin() + first, variables.end()), variables.end());
}

double DPKEPComposite::Value(const double* x) const {
    double sum = 0.0;
    for (const Term& t : terms_) sum += t.c * t.equation->Value(x);
    return sum;
}

double DPKEPComposite::Derivative(int variable, const double* x) const {
    double sum = 0.0;
    for (const Term& t : terms_) sum += t.c * t.equation->Derivative(variable, x);
    return sum;
}

void DPKEPComposite::AddGradient(const double* x, double factor, double* gradient) const {
    // The weight travels down in the factor: with a factor of 2 and a weight of 3, the term adds 6
    // times its gradient.
    for (const Term& t : terms_) t.equation->AddGradient(x, factor * t.c, gradient);
}

void DPKEPComposite::AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const {
    for (const Term& t : terms_) t.equation->AddHessian(x, factor * t.c, entries);
}

DPKEPEquation::Ptr DPKEPComposite::Substitute(unsigned newCount, const int* renumbering, const char* fixed,
                                              const double* values) const {
    auto result = std::make_unique<DPKEPComposite>(newCount);
    for (const Term& t : terms_) result->AddTerm(t.c, t.equation->Substitute(newCount, renumbering, fixed, values));
    return result;
}

DPKEPEquation::Ptr DPKEPComposite::Clone() const {
    auto result = std::make_unique<DPKEPComposite>(n_);
    // This overload clones, so the copy shares no term with the original.
    for (const Term& t : terms_) result->AddTerm(t.c, *t.equation);
    return result;
}

void DPKEPComposite::FixVariable(int variable, double value) {
    for (Term& t : terms_) t.equation->FixVariable(variable, value);
}

DPKEPEquation::Ptr DPKEPComposite::DerivativeEquation(int variable) const {
    auto result = std::make_unique<DPKEPComposite>(n_);
    // A null slope counts as zero and is left out; if no term has one, the sum returns null as
    // well.
    for (const Term& t : terms_)
        if (Ptr slope = t.equation->DerivativeEquation(variable)) result->AddTerm(t.c, std::move(slope));
    if (result->terms_.empty()) return nullptr;
    // A single slope of weight 1 is handed out by itself, which saves a wrapper around it.
    if (result->terms_.size() == 1 && result->terms_[0].c == 1.0) return std::move(result->terms_[0].equation);
    return result;
}

void DPKEPComposite::Print(std::ostream& out) const {
    bool first = true;
    for (const Term& t : terms_) {
        if (t.c == 0.0) continue;
        printSign(out, t.c, first);
        first = false;
        printMagnitude(out, t.c);
        out << "( " << *t.equation << " )";
    }
    // first is still set when there are no terms or all weights are 0.
    if (first) out << "0";
}
