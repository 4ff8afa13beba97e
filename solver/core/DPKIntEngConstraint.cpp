/*
 * Equations between variables, built from a form that many constraints can share and a number of
 * their own. The form sees one row of values, the variables first and the given number behind
 * them, and both the check of the drawing and the numeric problem read that row through
 * ReadValues. A constraint registers with its variables when it is made and signs off in Unlink.
 */
#include "solver/core/DPKIntEngConstraint.h"

#include "solver/core/DPKIntModel.h"
#include "solver/foundation/DPKEPPolynomial.h"
#include "solver/foundation/DPKNumericProblem.h"

DPKEquationForm DPKSumForm(std::initializer_list<DPKTerm> terms) {
    int last = 0;
    // An absent index is -1 and never raises last. For the terms {1, 0} and {-1, 1} last is 1, so
    // the polynomial is made for two variables.
    for (const DPKTerm& term : terms) last = std::max({last, term.i, term.j});
    auto sum = std::make_shared<DPKEPPolynomial>(last + 1);
    for (const DPKTerm& term : terms) sum->AddTerm(term.c, term.i, term.j);
    return sum;
}

const DPKEquationForm& DPKEqualForm() {
    // Says x0 - x1 = 0. With one variable, index 1 is the given number; with two it is the second
    // variable, and the given number behind them isn't used.
    static const DPKEquationForm equal = DPKSumForm({{1, 0}, {-1, 1}});
    return equal;
}

DPKIntEngConstraint::DPKIntEngConstraint(DPKIntModel* context, const std::vector<DPKIntVariable*>& variables,
                                         DPKEquationForm form, double given)
    : DPKIntGenericConstraint(context), form_(std::move(form)), given_(given) {
    variables_.assign(variables.begin(), variables.end());
    for (DPKIntVariable* variable : variables_) variable->AddEngConstraint(this);
}

DPKIntEngConstraint::~DPKIntEngConstraint() { Unlink(); }

void DPKIntEngConstraint::Unlink() {
    for (DPKIntVariable* variable : variables_) variable->RemoveEngConstraint(this);
    // Emptying the list lets the destructor call this again after an earlier Unlink without
    // signing off twice.
    variables_.clear();
}

void DPKIntEngConstraint::Give(double number) {
    if (given_ == number) return;
    given_ = number;
    NotifyChanged();
}

void DPKIntEngConstraint::ReadValues(std::vector<double>& values) const {
    values.clear();
    for (const DPKIntVariable* variable : variables_) values.push_back(variable->Value());
    // Has to come last: forms address the given number by the index behind the variables.
    values.push_back(given_);
}

double DPKIntEngConstraint::miss() const {
    static thread_local std::vector<double> values; // called for every equation again and again
    ReadValues(values);
    return std::abs(form_->Value(values.data()));
}

// Its variables are what the drawing has; those of lengths are no more exact than that.
bool DPKIntEngConstraint::HoldsAsDrawn() const { return miss() <= Context()->LinearTolerance(); }

double DPKIntEngConstraint::Tolerance() const { return Context()->Precision(); }

void DPKIntEngConstraint::AddToProblem(DPKNumericProblem* problem) const {
    std::vector<double> values;
    ReadValues(values);
    std::vector<int> indices;
    std::vector<char> isKnown;
    for (const DPKIntVariable* variable : variables_) {
        indices.push_back(variable->ProblemIndex());
        // A negative index means that the variable is no unknown of this problem, so its present
        // value is put into the equation as a constant. The given number, added below, is treated
        // the same way.
        isKnown.push_back(indices.back() < 0);
    }
    indices.push_back(-1);
    isKnown.push_back(true);
    problem->AddEquation(form_->Substitute(problem->Capacity(), indices.data(), isKnown.data(), values.data()));
}
