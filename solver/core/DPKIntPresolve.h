// Finds the values that equations give to variables one after the other: the distance that a constraint sets, the
// distance of two centres from the radii of touching circles.
//
// Which equation gives which variable follows from the structure alone: one with a single unknown is solved for it,
// which may leave others with a single unknown. That order is found once and replayed whenever values change.
// Equations that stay with several unknowns are left to the numerical solver.
#pragma once

#include "solver/core/DPKIntEngConstraint.h"

#include <vector>

class DPKIntPresolve {
public:
    explicit DPKIntPresolve(const std::vector<DPKIntEngConstraint*>& equations);

    // Gives every variable its value and makes it known. False when an equation has no real solution.
    bool Solve();

    struct Step {
        DPKIntEngConstraint* equation;
        int unknown; // among the variables of the equation
        DPKIntVariable* Variable() const { return equation->Variable(unknown); }
    };
    const std::vector<Step>& Steps() const { return steps_; }
    // Equations that others leave no unknown to.
    const std::vector<DPKIntEngConstraint*>& Surplus() const { return surplus_; }
    // Equations with several unknowns.
    const std::vector<DPKIntEngConstraint*>& Open() const { return open_; }

    // How variables found here are marked, so that a numerical solve leaves them alone.
    static constexpr int Found = 2;

private:
    bool solve(const Step& step);

    std::vector<Step> steps_;
    std::vector<DPKIntEngConstraint*> surplus_, open_;
    std::vector<double> values_;
};
