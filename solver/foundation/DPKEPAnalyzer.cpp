/*
 * Simplifies a set of equations by working through a queue of changed ones. An equation simple
 * enough to be solved is switched off, its result is recorded as an elimination and put into the
 * other active equations, and those join the queue again. Once the queue is empty, the recorded
 * eliminations are read backwards to obtain values. Equations must therefore be added before the
 * run, and values asked for after it.
 */
#include "solver/foundation/DPKEPAnalyzer.h"

#include <algorithm>
#include <cmath>

namespace {
// Coefficients below this part of the tolerance are rounding.
constexpr double Negligible = 1e-4;
} // namespace

DPKEPAnalyzer::DPKEPAnalyzer(unsigned variableCount, double tolerance)
    : n_(variableCount),
      tolerance_(tolerance),
      mustStay_(variableCount),
      eliminated_(variableCount),
      users_(variableCount) {}

void DPKEPAnalyzer::AddEquation(const DPKEPEquation& equation) {
    int number = static_cast<int>(equations_.size());
    // The analyzer rewrites its equations as it goes, so it works on a copy and leaves the
    // caller's untouched.
    equations_.push_back(equation.Clone());
    if (equation.IsPolynomial()) static_cast<DPKEPPolynomial&>(*equations_.back()).Normalize();
    active_.push_back(1);
    changed_.insert(number);
    std::vector<int> variables;
    equation.CollectVariables(variables);
    for (int v : variables) {
        users_[v].push_back(number);
        if (!equation.IsPolynomial()) mustStay_[v] = 1; // an expression can't be put in its place there
    }
}

DPKEPAnalyzer::Result DPKEPAnalyzer::Run(const double* values) {
    std::vector<int> unmentioned;
    for (unsigned v = 0; v < n_; ++v)
        if (users_[v].empty()) unmentioned.push_back(static_cast<int>(v));

    while (!changed_.empty()) {
        int equation = *changed_.begin();
        changed_.erase(changed_.begin());
        // An equation may have been removed while it waited in the queue. A contradiction ends the
        // run at once, with the rest unexamined.
        if (active_[equation] && Examine(equation) == Finding::Contradiction) return Inconsistent;
    }
    // No equation restricts these, so they keep the given value and count as determined.
    for (int v : unmentioned) {
        eliminated_[v] = 1;
        eliminations_.push_back({{v}, DPKEPPolynomial(n_)});
        eliminations_.back().value.AddConstant(values[v]);
    }
    auto count = std::count(eliminated_.begin(), eliminated_.end(), 1);
    return count == n_ ? AllDetermined : count == 0 ? NothingDetermined : PartlyDetermined;
}

DPKEPAnalyzer::Finding DPKEPAnalyzer::Examine(int equation) {
    if (!equations_[equation]->IsPolynomial()) return Finding::Nothing;
    auto& p = static_cast<DPKEPPolynomial&>(*equations_[equation]);
    // Must come before the variables are counted: a leftover coefficient from rounding would make
    // a one-variable equation look like one in two. With a tolerance of 1e-6 the limit is 1e-10.
    p.DropSmallTerms(true, tolerance_ * Negligible);
    std::vector<int> variables;
    p.CollectVariables(variables);
    if (variables.empty()) return CheckConstant(equation, p.ConstantTerm());
    if (p.IsLinear() && variables.size() == 1) return SolveForOne(equation, p, variables[0]);
    if (p.IsLinear() && variables.size() == 2) return SolveForTwo(equation, p, variables[0], variables[1]);
    if (p.IsSumOfSquares()) return SplitSquares(equation, p, variables);
    return Finding::Nothing;
}

DPKEPAnalyzer::Finding DPKEPAnalyzer::CheckConstant(int equation, double constant) {
    // Written as a negation so that a constant that is not a number counts as a contradiction too.
    if (!(std::fabs(constant) <= tolerance_)) return Finding::Contradiction;
    Remove(equation);
    return Finding::Acted;
}

DPKEPAnalyzer::Finding DPKEPAnalyzer::SolveForOne(int equation, DPKEPPolynomial& p, int variable) {
    double value = -p.ConstantTerm() / p.LinearCoefficient(variable);
    Remove(equation);
    eliminations_.push_back({{variable}, DPKEPPolynomial(n_)});
    eliminations_.back().value.AddConstant(value);
    Fix(variable, value);
    return Finding::Acted;
}

// Expresses one variable by the other. In 2x + 4y - 8 = 0 the larger coefficient belongs to y, so
// y = 2 - 0.5x is recorded and put in its place elsewhere. Dividing by the larger coefficient
// keeps the factor within -1 to 1, so errors don't grow.
DPKEPAnalyzer::Finding DPKEPAnalyzer::SolveForTwo(int equation, DPKEPPolynomial& p, int first, int second) {
    bool takeFirst = std::fabs(p.LinearCoefficient(first)) > std::fabs(p.LinearCoefficient(second));
    int gone = takeFirst ? first : second, other = takeFirst ? second : first;
    if (mustStay_[gone]) return Finding::Nothing;
    double a = p.LinearCoefficient(gone);
    double constant = -p.ConstantTerm() / a, factor = -p.LinearCoefficient(other) / a;
    // Switched off before the replacement, which would otherwise put the expression into the
    // equation it came from.
    Remove(equation);
    eliminations_.push_back({{gone}, DPKEPPolynomial(n_)});
    eliminations_.back().value.AddLinearTerm(factor, other);
    eliminations_.back().value.AddConstant(constant);
    Replace(gone, factor, other, constant);
    return Finding::Acted;
}

DPKEPAnalyzer::Finding DPKEPAnalyzer::SplitSquares(int equation, DPKEPPolynomial& p,
                                                   const std::vector<int>& variables) {
    double constant = p.ConstantTerm();
    // The sign decides when the constant is not negligible: 2x² + 3y² + 5 = 0 has 5 / 2 > 0 and
    // can't hold, while with -5 many solutions remain and nothing is settled. A constant within
    // the tolerance forces each variable to 0.
    if (std::fabs(constant) >= tolerance_)
        return constant / p.QuadraticCoefficient(variables[0], variables[0]) > 0.0 ? Finding::Contradiction
                                                                                   : Finding::Nothing;
    Remove(equation);
    eliminations_.push_back({variables, DPKEPPolynomial(n_)});
    for (int v : variables) Fix(v, 0.0);
    return Finding::Acted;
}

void DPKEPAnalyzer::Fix(int variable, double value) {
    eliminated_[variable] = 1;
    for (int e : users_[variable]) {
        if (!active_[e]) continue;
        equations_[e]->FixVariable(variable, value);
        if (equations_[e]->IsPolynomial()) static_cast<DPKEPPolynomial&>(*equations_[e]).Normalize();
        changed_.insert(e);
    }
}

void DPKEPAnalyzer::Replace(int variable, double factor, int other, double constant) {
    eliminated_[variable] = 1;
    for (int e : users_[variable]) {
        if (!active_[e]) continue;
        // The cast is valid because SolveForTwo refuses variables that occur in an equation other
        // than a polynomial.
        static_cast<DPKEPPolynomial&>(*equations_[e]).ReplaceVariable(variable, factor, other, constant);
        // The equation may mention the other variable only from now on, and a later value for that
        // one has to reach it. Duplicate entries do no harm, as the queue is a set.
        users_[other].push_back(e);
        changed_.insert(e);
    }
}

// From the newest elimination to the oldest, since an expression mentions only what was eliminated later or never.
std::vector<int> DPKEPAnalyzer::DeterminedVariables(double* values) const {
    std::vector<int> determined, mentioned;
    std::vector<char> known(n_);
    for (size_t i = eliminations_.size(); i-- > 0;) {
        const Elimination& e = eliminations_[i];
        mentioned.clear();
        e.value.CollectVariables(mentioned);
        // If y = 2 - 0.5x was recorded first and x = 4 later, x is known when y's turn comes and y
        // becomes 0. If x was never settled, y is skipped and its entry in values stays as it was.
        if (!std::all_of(mentioned.begin(), mentioned.end(), [&](int v) { return known[v]; })) continue;
        double value = e.value.Value(values);
        for (int v : e.variables) {
            values[v] = value;
            known[v] = 1;
            determined.push_back(v);
        }
    }
    return determined;
}
