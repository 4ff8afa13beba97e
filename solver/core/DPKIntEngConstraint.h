// An equation between variables.
#pragma once

#include "solver/core/DPKIntConstraint.h"
#include "solver/foundation/DPKEPEquation.h"

#include <initializer_list>
#include <memory>
#include <vector>

// What an equation says. It speaks of variables 0, 1, 2 ... and, behind them, of the number that a constraint gives,
// such as a length. All constraints of a kind share one form.
using DPKEquationForm = std::shared_ptr<const DPKEPEquation>;

// A term c * x_i * x_j, c * x_i (j = -1) or c (both -1).
struct DPKTerm {
    double c;
    int i = -1;
    int j = -1;
};
// The terms add up to 0.
DPKEquationForm DPKSumForm(std::initializer_list<DPKTerm> terms);
// A variable equals another one, or the given number.
const DPKEquationForm& DPKEqualForm();

class DPKIntEngConstraint : public DPKIntGenericConstraint {
public:
    DPKIntEngConstraint(DPKIntModel* context, const std::vector<DPKIntVariable*>& variables, DPKEquationForm form,
                        double given = 0);
    ~DPKIntEngConstraint() override;

    DPKIntKind GetKind() const override { return DPKIntKindEquation; }
    int VariableCount() const override { return static_cast<int>(variables_.size()); }
    DPKIntVariable* Variable(int index) const override { return variables_[index]; }
    const DPKEPEquation& Form() const { return *form_; }
    // Tells everybody who solved with the old number.
    void Give(double number);
    // All that the form speaks of.
    void ReadValues(std::vector<double>& values) const;

    double Residual(const DPKCluster&) const override { return miss(); }
    bool HoldsAsDrawn() const override;
    double Tolerance() const override;
    void AddToProblem(DPKNumericProblem* problem) const override;
    void Unlink() override;
    void PrefetchArguments() const override {
        for (const DPKIntVariable* variable : variables_) variable->Prefetch();
    }

private:
    double miss() const;

    DPKShortList<DPKIntVariable*, 2> variables_;
    DPKEquationForm form_;
    double given_;
};
