#pragma once

#include "solver/foundation/DPKEPFunction.h"

// How far a variable is from where it is wanted.
class DPKEPTarget : public DPKEPFunction {
public:
    DPKEPTarget(int variable, double target) : variable_(variable), target_(target) {}
    int Variable() const { return variable_; }
    void SetTarget(double target) { target_ = target; }

    void CollectVariables(std::vector<int>& variables) const override { variables.push_back(variable_); }
    double Value(const double* x) const override { return x[variable_] - target_; }
    void AddGradient(const double*, double factor, double* gradient) const override { gradient[variable_] += factor; }
    void AddHessian(const double*, double, std::vector<EPEntry>&) const override {}

private:
    int variable_;
    double target_;
};
