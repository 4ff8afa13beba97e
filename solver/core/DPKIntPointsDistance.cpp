/*
 * Ties two points to the variable that carries their distance, and moves the constraint between
 * being an equation and being a plain zero. Construction registers it with both points and the
 * variable; Unlink undoes that once, however often it is called. Absorb takes it out of the model
 * cluster and holds the variable at 0, and Restore puts it back.
 */
#include "solver/core/DPKIntPointsDistance.h"

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKIntModel.h"

DPKIntPointsDistance::DPKIntPointsDistance(DPKIntPoint* first, DPKIntPoint* second, DPKIntVariable* variable)
    : DPKIntConstraint(first->Context()), points_{first, second}, variable_(variable) {
    for (DPKIntPoint* point : points_) point->AddDistance(this);
    variable_->AddConstraint(this);
    isLinked_ = true;
}

DPKIntPointsDistance::~DPKIntPointsDistance() { Unlink(); }

void DPKIntPointsDistance::Unlink() {
    if (!std::exchange(isLinked_, false)) return;
    // Before the variable loses this constraint, since an absorbed one still holds it at 0.
    if (absorbed_) freeVariable();
    for (DPKIntPoint* point : points_) point->RemoveDistance(this);
    variable_->RemoveConstraint(this);
}

int DPKIntPointsDistance::Absorb() {
    if (absorbed_) return DPKDone;
    // Only a given value refuses. An unknown one takes 0, whatever it is now.
    if (variable_->DefaultActive() && variable_->Value() != 0) return DPKRejected;
    absorbed_ = true;
    Context()->ModelCluster()->RemoveConstraint(this);
    variable_->SetValue(0);
    variable_->SetActive(true);
    return DPKDone;
}

void DPKIntPointsDistance::Restore() {
    if (!absorbed_) return;
    freeVariable();
    Context()->ModelCluster()->AddConstraint(this);
}

// Unknown again, unless it is also the distance of other points that are one.
void DPKIntPointsDistance::freeVariable() {
    // Cleared first, or the search below would find this constraint itself.
    absorbed_ = false;
    const auto& users = variable_->Constraints();
    const bool isStillNothing = std::any_of(users.begin(), users.end(), [](const DPKIntConstraint* user) {
        return user->GetKind() == DPKIntKindPointsDistance && static_cast<const DPKIntPointsDistance*>(user)->absorbed_;
    });
    if (!isStillNothing) variable_->SetActive(false);
}

// The sign of the variable doesn't count: -5 with points 5 apart misses by 0.
double DPKIntPointsDistance::miss(double measured) const { return std::abs(measured - std::abs(variable_->Value())); }

double DPKIntPointsDistance::Tolerance() const { return Context()->LinearTolerance(); }

void DPKIntPointsDistance::AddToProblem(DPKNumericProblem* problem) const {
    if (footLine_ && footLine_->IsInProblem()) {
        problem->AddFootEquation(Point(0)->ProblemIndices(), Point(1)->ProblemIndices(), footLine_->ProblemIndices());
        return;
    }
    problem->AddPointsDistanceEquation(Point(0)->ProblemIndices(), Point(1)->ProblemIndices(), variable_->Operand());
}
