#include "solver/core/DPKIntEngConstraint.h"

#include "solver/core/DPKIntModel.h"
#include "solver/foundation/DPKNumericProblem.h"

DPKIntEngConstraint::DPKIntEngConstraint(DPKIntModel* context, std::vector<DPKIntVariable*> variables,
                                         const DPKEPEquation& equation)
    : DPKIntGenericConstraint(context), variables_(std::move(variables)), equation_(equation.Clone()) {
    for (DPKIntVariable* variable : variables_) variable->AddEngConstraint(this);
}

DPKIntEngConstraint::~DPKIntEngConstraint() { Unlink(); }

void DPKIntEngConstraint::Unlink() {
    for (DPKIntVariable* variable : std::exchange(variables_, {})) variable->RemoveEngConstraint(this);
}

double DPKIntEngConstraint::Residual(const DPKCluster&) const {
    std::vector<double> values;
    for (const DPKIntVariable* variable : variables_) values.push_back(variable->Value());
    return std::abs(equation_->Value(values.data()));
}

double DPKIntEngConstraint::Tolerance() const { return Context()->Precision(); }

void DPKIntEngConstraint::AddToProblem(DPKNumericProblem* problem) const {
    std::vector<int> indices;
    std::vector<char> isKnown;
    std::vector<double> values;
    for (const DPKIntVariable* variable : variables_) {
        indices.push_back(variable->ProblemIndex());
        isKnown.push_back(variable->ProblemIndex() < 0);
        values.push_back(variable->Value());
    }
    problem->AddEquation(equation_->Substitute(problem->Capacity(), indices.data(), isKnown.data(), values.data()));
}
