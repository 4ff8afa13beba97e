/*
 * Passes changes of a number on to the constraints that speak of it, and enters it into a
 * numerical problem as an unknown.
 */
#include "solver/core/DPKIntVariable.h"

#include "solver/core/DPKIntConstraint.h"
#include "solver/core/DPKIntEngConstraint.h"
#include "solver/core/DPKIntModel.h"
#include "solver/foundation/DPKNumericProblem.h"

void DPKIntVariable::NotifyChanged() {
    if (Context()->IsStructureChanged()) return;
    for (DPKIntEngConstraint* constraint : engConstraints_) constraint->NotifyChanged();
    for (DPKIntConstraint* constraint : constraints_) constraint->NotifyChanged();
}

void DPKIntVariable::DeclareVariables(DPKNumericProblem* problem) {
    problemIndex_ = problem->AddVariable(nonNegative_);
    problem->SetVariableTag(problemIndex_, tag_);
    if (isDerived_) problem->SetDerived(problemIndex_);
    problem->SetStartValue(problemIndex_, value_);
}

// Without an index the present value goes in as a constant. After MarkInProblem the index is only
// a mark, so DeclareVariables has to run first.
EPOperand DPKIntVariable::Operand() const {
    return problemIndex_ >= 0 ? EPOperand::Free(problemIndex_) : EPOperand::Known(value_);
}
