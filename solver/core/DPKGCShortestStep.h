// The shortest solution of linear equations, fewer or more than their unknowns, by an orthogonal decomposition.
//
// Equations that say nothing new are left out. Which these are depends on the order: next comes the equation that adds
// the most to those before it.
#pragma once

#include <vector>

class DPKGCShortestStep {
public:
    // Equations for so many unknowns, all their factors still 0.
    void Begin(int equations, int unknowns);
    double& Factor(int equation, int unknown) { return row(equation)[unknown]; }
    // Makes up for the residuals, by equation. The step comes in with a 0 for each unknown. Answers how many equations
    // count; the factors are gone then.
    int Solve(const std::vector<double>& residuals, std::vector<double>& step);

private:
    double* row(int equation) { return factors_.data() + static_cast<std::size_t>(equation) * unknowns_; }
    void decompose();
    void takeNext(int equation);

    int equations_ = 0, unknowns_ = 0;
    std::vector<double> factors_;
    std::vector<int> order_;    // of the equations
    std::vector<double> added_; // by equation, squared: what it would add to those before
    // Each equation that counts turned the later ones by a reflection. Its row keeps the result up to the diagonal, and
    // behind that the reflection, whose first element stands here.
    std::vector<double> reflections_;
};
