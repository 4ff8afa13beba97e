#include "solver/core/DPKIntPresolve.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int MaxIterations = 60;

int unknownCount(const DPKIntEngConstraint& equation) {
    int count = 0;
    for (int i = 0; i < equation.VariableCount(); ++i) count += !equation.Variable(i)->IsActive();
    return count;
}

} // namespace

DPKIntPresolve::DPKIntPresolve(const std::vector<DPKIntEngConstraint*>& equations) {
    std::vector<DPKIntEngConstraint*> ready;
    for (DPKIntEngConstraint* equation : equations)
        if (unknownCount(*equation) == 1) ready.push_back(equation);
    for (std::size_t next = 0; next < ready.size(); ++next) {
        DPKIntEngConstraint* equation = ready[next];
        int unknown = 0;
        while (unknown < equation->VariableCount() && equation->Variable(unknown)->IsActive()) ++unknown;
        if (unknown == equation->VariableCount()) {
            // Another one was quicker.
            surplus_.push_back(equation);
            continue;
        }
        DPKIntVariable* variable = equation->Variable(unknown);
        steps_.push_back({equation, unknown});
        variable->SetCurrentActive(Found);
        for (DPKIntEngConstraint* other : variable->EngConstraints())
            if (other != equation && unknownCount(*other) == 1) ready.push_back(other);
    }
    for (DPKIntEngConstraint* equation : equations)
        if (unknownCount(*equation) > 0) open_.push_back(equation);
}

bool DPKIntPresolve::Solve() {
    return std::count_if(steps_.begin(), steps_.end(), [this](const Step& step) { return !solve(step); }) == 0;
}

// Newton's method from the present value, which decides between several roots; at once for the usual linear equation.
bool DPKIntPresolve::solve(const Step& step) {
    const DPKEPEquation& equation = step.equation->Equation();
    values_.resize(step.equation->VariableCount());
    for (int i = 0; i < step.equation->VariableCount(); ++i) values_[i] = step.equation->Variable(i)->Value();
    double& x = values_[step.unknown];
    double last = INFINITY;
    for (int i = 0; i < MaxIterations; ++i) {
        const double miss = equation.Value(values_.data());
        if (!std::isfinite(miss)) return false;
        if (miss == 0 || (std::abs(miss) < 1e-9 && std::abs(miss) >= last)) {
            step.Variable()->SetValue(x);
            step.Variable()->SetCurrentActive(Found);
            return true;
        }
        last = std::abs(miss);
        const double slope = equation.Derivative(step.unknown, values_.data());
        // At the turning point between two roots either will do.
        x = std::abs(slope) > 1e-12 ? x - miss / slope : x + 1;
    }
    return false;
}
