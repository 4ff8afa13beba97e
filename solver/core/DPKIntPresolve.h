// Finds the values that equations give to variables one after the other: the distance that a constraint sets, the
// distance of two centres from the radii of touching circles.
//
// Which equation gives which variable follows from the structure alone: one with a single unknown is solved for it,
// which may leave others with a single unknown. That order is found once. When values change, only what depends on them
// is solved again. Equations that stay with several unknowns are left to the numerical solver.
#pragma once

#include "solver/core/DPKIntEngConstraint.h"

#include <vector>

class DPKCluster;

class DPKIntPresolve {
public:
    // For the equations of the cluster, which it solves at once. Variables with a value found here are marked as known.
    explicit DPKIntPresolve(const DPKCluster& cluster);

    // How they are marked, so that a numerical solve leaves them alone.
    static constexpr int Found = 2;
    // Makes them unknown again.
    void Forget();

    // The equation speaks of a new value.
    void NoteChanged(int equation) { isStale_[equation] = true; }
    // Solves what has changed. Answers false when an equation has no real solution.
    bool Solve(const DPKCluster& cluster);
    // The variables that the last solve gave another value.
    const std::vector<DPKIntVariable*>& Changed() const { return changed_; }

    struct Step {
        DPKIntEngConstraint* equation;
        int unknown; // among the variables of the equation
        int place;   // of the equation in the cluster
        DPKIntVariable* Variable() const { return equation->Variable(unknown); }
    };
    const std::vector<Step>& Steps() const { return steps_; }
    // Equations that others leave no unknown to.
    const std::vector<DPKIntEngConstraint*>& Surplus() const { return surplus_; }
    // Whether an equation speaks of given values only, such as the distance of points that are one.
    bool IsAnyIdle() const { return isAnyIdle_; }
    // Whether equations with several unknowns are left.
    bool IsAnyOpen() const { return isAnyOpen_; }

private:
    bool solve(const Step& step);

    std::vector<Step> steps_;
    std::vector<char> isStale_;      // by equation
    std::vector<char> isUnsolvable_; // by step
    std::vector<DPKIntEngConstraint*> surplus_;
    bool isAnyIdle_ = false;
    bool isAnyOpen_ = false;
    std::vector<DPKIntVariable*> changed_;
    std::vector<double> values_;
};
