// An equation between variables.
#pragma once

#include "solver/core/DPKIntConstraint.h"
#include "solver/foundation/DPKEPEquation.h"

#include <memory>

class DPKIntEngConstraint : public DPKIntGenericConstraint {
public:
    // The template speaks of variables 0, 1, 2 ...: those given, in this order.
    DPKIntEngConstraint(DPKIntModel* context, std::vector<DPKIntVariable*> variables, const DPKEPEquation& equation);
    ~DPKIntEngConstraint() override;

    DPKIntKind GetKind() const override { return DPKIntKindEquation; }
    int VariableCount() const override { return static_cast<int>(variables_.size()); }
    DPKIntVariable* Variable(int index) const override { return variables_[index]; }
    const DPKEPEquation& Equation() const { return *equation_; }

    double Residual(const DPKCluster& cluster) const override;
    double Tolerance() const override;
    void AddToProblem(DPKNumericProblem* problem) const override;
    void Unlink() override;
    void PrefetchArguments() const override {
        __builtin_prefetch(variables_.data());
        __builtin_prefetch(equation_.get());
    }

private:
    std::vector<DPKIntVariable*> variables_;
    std::unique_ptr<DPKEPEquation> equation_;
    mutable std::vector<double> values_; // room to evaluate it
};
