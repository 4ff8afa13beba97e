/*
 * Solves equations with a single unknown one after the other and keeps their order as steps. The
 * constructor finds the order: a value found for a variable sends the other equations of that
 * variable to be tried again. Solve later walks the same steps and repeats those marked stale,
 * passing the mark on where a value has changed. Staleness is kept by the place of the equation in
 * the cluster, solvability by step.
 */
#include "solver/core/DPKIntPresolve.h"

#include "solver/core/DPKCluster.h"
#include "solver/core/visit_ahead.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int MaxIterations = 60;

// The only unknown of an equation; -1 when there is none, -2 when there are several.
int onlyUnknown(const DPKIntEngConstraint& equation) {
    int unknown = -1;
    for (int i = 0; i < equation.VariableCount(); ++i) {
        if (equation.Variable(i)->IsActive()) continue;
        if (unknown >= 0) return -2;
        unknown = i;
    }
    return unknown;
}

} // namespace

DPKIntPresolve::DPKIntPresolve(const DPKCluster& cluster) : isStale_(cluster.EngConstraints().size(), 0) {
    const auto& equations = cluster.EngConstraints();
    std::vector<DPKIntEngConstraint*> open; // with several unknowns so far
    std::vector<DPKIntEngConstraint*> ready;
    // Solves an equation if it has one unknown and returns which; otherwise returns the negative
    // answer of onlyUnknown and adds no step.
    const auto settle = [&](DPKIntEngConstraint* equation, int place) {
        const int unknown = onlyUnknown(*equation);
        if (unknown < 0) return unknown;
        steps_.push_back({equation, unknown, place});
        isUnsolvable_.push_back(!solve(steps_.back()));
        DPKIntVariable* variable = equation->Variable(unknown);
        // Marked even when the solution failed, so that the order of steps doesn't depend on the
        // present values and a later Solve can try again.
        variable->SetCurrentActive(Found);
        for (DPKIntEngConstraint* other : variable->EngConstraints())
            if (other != equation) ready.push_back(other);
        return unknown;
    };
    steps_.reserve(equations.size());
    isUnsolvable_.reserve(equations.size());
    DPKVisitAhead(equations, [&, place = 0](DPKIntEngConstraint* equation) mutable {
        if (settle(equation, place++) == -2) open.push_back(equation);
        // With b = 2a before a = 3, the first is open when visited; the second gives a, which
        // makes the first ready, and b becomes 6. An equation may wait here twice: the second time
        // it has no unknown left and adds nothing.
        while (!ready.empty()) {
            DPKIntEngConstraint* next = ready.back();
            ready.pop_back();
            if (const int other = cluster.EngConstraintIndexOf(next); other >= 0) settle(next, other);
        }
    });
    // Asked again, because values found after an equation was put aside may have settled it.
    isAnyOpen_ = std::any_of(open.begin(), open.end(), [](auto* equation) { return onlyUnknown(*equation) == -2; });

    // What gave no value to anything, though others found the values it speaks of, has nothing to say.
    if (steps_.size() == equations.size()) return;
    std::vector<char> gives(equations.size(), 0);
    for (const Step& step : steps_) gives[step.place] = true;
    for (std::size_t i = 0; i < gives.size(); ++i) {
        DPKIntEngConstraint* equation = equations[i];
        if (gives[i] || onlyUnknown(*equation) != -1) continue;
        bool isAnyFound = false;
        for (int k = 0; k < equation->VariableCount(); ++k)
            isAnyFound |= equation->Variable(k)->CurrentActive() == Found;
        if (isAnyFound)
            surplus_.push_back(equation);
        else
            isAnyIdle_ = true;
    }
}

void DPKIntPresolve::Forget() {
    for (const Step& step : steps_) step.Variable()->SetCurrentActive(step.Variable()->DefaultActive());
}

bool DPKIntPresolve::Solve(const DPKCluster& cluster) {
    changed_.clear();
    for (std::size_t i = 0; i < steps_.size(); ++i) {
        // One pass is enough: another equation with this variable could become a step only after
        // the variable was found, so its mark is met further on.
        if (!std::exchange(isStale_[steps_[i].place], false)) continue;
        DPKIntVariable* variable = steps_[i].Variable();
        const double before = variable->Value();
        isUnsolvable_[i] = !solve(steps_[i]);
        changed_.push_back(variable);
        // A failed solve leaves the value as it was, so it passes nothing on either.
        if (variable->Value() == before) continue;
        for (const DPKIntEngConstraint* other : variable->EngConstraints())
            if (const int index = cluster.EngConstraintIndexOf(other); index >= 0 && other != steps_[i].equation)
                isStale_[index] = true;
    }
    // Steps that weren't repeated count too: a failure stands until its equation is solved again.
    return std::find(isUnsolvable_.begin(), isUnsolvable_.end(), 1) == isUnsolvable_.end();
}

// Newton's method from the present value, which decides between several roots; at once for the usual linear equation.
bool DPKIntPresolve::solve(const Step& step) {
    const DPKEPEquation& equation = step.equation->Form();
    step.equation->ReadValues(values_);
    // A reference into values_, so each correction is seen by the next evaluation. The variable
    // itself changes only on success.
    double& x = values_[step.unknown];
    double last = INFINITY;
    for (int i = 0; i < MaxIterations; ++i) {
        const double miss = equation.Value(values_.data());
        if (!std::isfinite(miss)) return false;
        // A small miss is accepted once it no longer shrinks, as rounding may keep it from
        // reaching 0. For 2x - 6 from x = 0 the miss is -6 and the slope 2, so x becomes 3 and the
        // second round ends with 0.
        if (miss == 0 || (std::abs(miss) < 1e-9 && std::abs(miss) >= last)) {
            step.Variable()->SetValue(x);
            return true;
        }
        last = std::abs(miss);
        const double slope = equation.Derivative(step.unknown, values_.data());
        // At the turning point between two roots either will do.
        x = std::abs(slope) > 1e-12 ? x - miss / slope : x + 1;
    }
    return false;
}
