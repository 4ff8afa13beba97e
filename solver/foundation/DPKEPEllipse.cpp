/*
 * Evaluates, differentiates and rewrites the equation of a point on an ellipse. Its four operands
 * are variables at first and can become numbers by Substitute or FixVariable. The derivatives work
 * in two halves, a_ with u_ and b_ with v_, and add up what each gives. Radii are divisors, so
 * they must not be 0.
 */
#include "solver/foundation/DPKEPEllipse.h"
#include "solver/foundation/DPKEPComposite.h"
#include "solver/foundation/DPKEPMonomial.h"

#include <algorithm>
#include <ostream>

// One variable may stand in several places: a circle is an ellipse whose two radii are one variable. So every
// derivative is a sum over the places where the variable stands.

DPKEPEllipse::DPKEPEllipse(unsigned variableCount, int a, int b, int u, int v)
    : DPKEPEquation(variableCount),
      a_(EPOperand::Free(a)),
      b_(EPOperand::Free(b)),
      u_(EPOperand::Free(u)),
      v_(EPOperand::Free(v)) {}

void DPKEPEllipse::CollectVariables(std::vector<int>& variables) const {
    // Only what this call adds is searched for duplicates; variables already in the list may
    // appear again. An index is kept because push_back can invalidate iterators. A circle adds
    // three variables.
    auto first = static_cast<std::ptrdiff_t>(variables.size());
    for (const EPOperand* o : {&a_, &b_, &u_, &v_})
        if (o->IsFree() && std::find(variables.begin() + first, variables.end(), o->variable) == variables.end())
            variables.push_back(o->variable);
}

double DPKEPEllipse::Value(const double* x) const {
    double p = u_.At(x) / a_.At(x), q = v_.At(x) / b_.At(x);
    return p * p + q * q - 1.0;
}

double DPKEPEllipse::Derivative(int variable, const double* x) const {
    double sum = 0.0;
    auto half = [&](const EPOperand& radius, const EPOperand& coordinate) {
        double r = radius.At(x), w = coordinate.At(x);
        // Both conditions can hold in both halves, so nothing returns early. For a circle with
        // radius 2 and u = v = 1, each half gives -2 / 8 = -0.25, and the slope by the radius is
        // -0.5.
        if (radius.variable == variable) sum -= 2.0 * w * w / (r * r * r);
        if (coordinate.variable == variable) sum += 2.0 * w / (r * r);
    };
    // A negative index names no variable, so the slope stays 0, in line with the null of
    // DerivativeEquation.
    if (variable >= 0) {
        half(a_, u_);
        half(b_, v_);
    }
    return sum;
}

// Adds to what the array holds and never clears it, so several equations can be summed with their
// factors. Fixed operands are passed over, as they have no entry there.
void DPKEPEllipse::AddGradient(const double* x, double factor, double* gradient) const {
    auto half = [&](const EPOperand& radius, const EPOperand& coordinate) {
        double r = radius.At(x), w = coordinate.At(x);
        if (radius.IsFree()) gradient[radius.variable] -= factor * 2.0 * w * w / (r * r * r);
        if (coordinate.IsFree()) gradient[coordinate.variable] += factor * 2.0 * w / (r * r);
    };
    half(a_, u_);
    half(b_, v_);
}

DPKEPEquation::Ptr DPKEPEllipse::Substitute(unsigned newCount, const int* renumbering, const char* fixed,
                                            const double* values) const {
    // The copy is rewritten and this equation stays as it is, so it can serve as a template again.
    auto result = std::make_unique<DPKEPEllipse>(*this);
    result->n_ = newCount;
    for (EPOperand* o : {&result->a_, &result->b_, &result->u_, &result->v_})
        *o = o->Substitute(renumbering, fixed, values);
    return result;
}

DPKEPEquation::Ptr DPKEPEllipse::Clone() const { return std::make_unique<DPKEPEllipse>(*this); }

void DPKEPEllipse::FixVariable(int variable, double value) {
    // Changes this equation itself and keeps the numbering. All four are asked, as one variable
    // may stand in several.
    for (EPOperand* o : {&a_, &b_, &u_, &v_}) o->Fix(variable, value);
}

DPKEPEquation::Ptr DPKEPEllipse::DerivativeEquation(int variable) const {
    if (variable < 0) return nullptr;
    auto sum = std::make_unique<DPKEPComposite>(n_);
    Ptr only;
    int places = 0;
    auto add = [&](double c, const EPOperand& coordinate, int power, const EPOperand& radius, int rootPower) {
        auto term = std::make_unique<DPKEPMonomial>(n_, c);
        term->AddFactor(coordinate, power);
        term->AddFactor(radius, rootPower);
        // The first term is held back, since it may be the only one and then needs no sum around
        // it. A second one moves both into the sum. The radius of a circle gives two, -2u^2/r^3
        // and -2v^2/r^3.
        if (++places == 1) {
            only = std::move(term);
            return;
        }
        if (only) sum->AddTerm(1.0, std::move(only));
        sum->AddTerm(1.0, std::move(term));
    };
    auto half = [&](const EPOperand& radius, const EPOperand& coordinate) {
        if (coordinate.variable == variable) add(2.0, coordinate, 1, radius, -2);
        if (radius.variable == variable) add(-2.0, coordinate, 2, radius, -3);
    };
    half(a_, u_);
    half(b_, v_);
    if (places > 1) return sum;
    // Still null if the variable stands nowhere, which callers have to expect.
    return only;
}

void DPKEPEllipse::Print(std::ostream& out) const {
    auto print = [&](const EPOperand& o, const char* behind) {
        if (o.IsFree()) {
            out << "x" << o.variable + 1 << "^2";
        } else {
            // Fixed numbers are printed already squared, a radius of 3 as 9, while variables keep
            // their ^2.
            out << o.value * o.value;
        }
        out << behind;
    };
    print(u_, "/");
    print(a_, " + ");
    print(v_, "/");
    print(b_, " - 1");
}
