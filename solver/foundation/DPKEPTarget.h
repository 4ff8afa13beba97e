#pragma once

#include "solver/foundation/DPKEPFunction.h"

#include <tuple>

// How far a variable is from where it is wanted. The distance of a line from the origin changes by much when the line
// merely turns: there, it is how far the line passes from a place on the one that is wanted.
class DPKEPTarget : public DPKEPFunction {
public:
    DPKEPTarget(int variable, double target) : variable_(variable), target_(target) {}
    int Variable() const { return variable_; }
    double Target() const { return target_; }
    void SetTarget(double target) { target_ = target; }
    // The variable is the distance of a line with this direction, which is wanted, too.
    void SetDirection(const DPKEPTarget* cos, const DPKEPTarget* sin) {
        cos_ = cos;
        sin_ = sin;
    }
    // The line is there.
    void SetPlace(std::pair<double, double> place) { std::tie(x_, y_) = place; }

    void CollectVariables(std::vector<int>& variables) const override {
        variables.push_back(variable_);
        if (cos_) variables.insert(variables.end(), {cos_->variable_, sin_->variable_});
    }
    double Value(const double* x) const override {
        const double off = x[variable_] - target_;
        return cos_ ? off - x_ * cos_->Value(x) - y_ * sin_->Value(x) : off;
    }
    void AddGradient(const double*, double factor, double* gradient) const override {
        gradient[variable_] += factor;
        if (!cos_) return;
        gradient[cos_->variable_] -= factor * x_;
        gradient[sin_->variable_] -= factor * y_;
    }
    void AddHessian(const double*, double, std::vector<EPEntry>&) const override {}

private:
    int variable_;
    double target_;
    const DPKEPTarget *cos_ = nullptr, *sin_ = nullptr;
    double x_ = 0, y_ = 0;
};
