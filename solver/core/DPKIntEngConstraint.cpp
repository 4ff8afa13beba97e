#include "solver/core/DPKIntEngConstraint.h"

#include "solver/core/DPKIntModel.h"
#include "solver/foundation/DPKNumericProblem.h"

DPKIntEngConstraint::DPKIntEngConstraint(DPKIntModel* context, std::vector<DPKIntVariable*> variables,
                                         const DPKEPEquation& equation)
    : DPKIntGenericConstraint(context),
      variables_(std::move(variables)),
      equation_(equation.Clone()),
      values_(variables_.size()) {
    for (DPKIntVariable* variable : variables_) variable->AddEngConstraint(this);
}

DPKIntEngConstraint::~DPKIntEngConstraint() { Unlink(); }

void DPKIntEngConstraint::Unlink() {
    for (DPKIntVariable* variable : std::exchange(variables_, {})) variable->RemoveEngConstraint(this);
}

double DPKIntEngConstraint::Residual(const DPKCluster&) const {
    for (std::size_t i = 0; i < variables_.size(); ++i) values_[i] = variables_[i]->Value();
    return std::abs(equation_->Value(values_.data()));
}

double DPKIntEngConstraint::Tolerance() const { return Context()->Precision(); }

void DPKIntEngConstraint::AddToProblem(DPKNumericProblem* problem) const {
    std::vector<int> indices(variables_.size());
    std::vector<char> isKnown(variables_.size());
    for (std::size_t i = 0; i < variables_.size(); ++i) {
        indices[i] = variables_[i]->ProblemIndex();
        isKnown[i] = indices[i] < 0;
        values_[i] = variables_[i]->Value();
    }
    problem->AddEquation(equation_->Substitute(problem->Capacity(), indices.data(), isKnown.data(), values_.data()));
}
