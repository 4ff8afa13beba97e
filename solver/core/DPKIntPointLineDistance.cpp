/*
 * Ties a point to a line at a distance that is either given or carried by a variable, and hands it
 * to the numeric problem as one equation.
 */
#include "solver/core/DPKIntPointLineDistance.h"

#include "solver/core/DPKIntModel.h"

DPKIntPointLineDistance::DPKIntPointLineDistance(DPKIntPoint* point, DPKIntLine* line, double value)
    : DPKIntConstraint(point->Context()), point_(point), line_(line), given_(value) {}

DPKIntPointLineDistance::DPKIntPointLineDistance(DPKIntPoint* point, DPKIntLine* line, DPKIntVariable* variable)
    : DPKIntConstraint(point->Context()), point_(point), line_(line), variable_(variable) {
    variable_->AddConstraint(this);
    isLinked_ = true;
}

DPKIntPointLineDistance::~DPKIntPointLineDistance() { Unlink(); }

void DPKIntPointLineDistance::Unlink() {
    // The flag is cleared as it is read, so the destructor may follow an earlier call without
    // harm. With a given value it is never set, and variable_ isn't touched.
    if (std::exchange(isLinked_, false)) variable_->RemoveConstraint(this);
}

DPKIntGeoObject* DPKIntPointLineDistance::GeoObject(int index) const {
    if (index == 0) return Point();
    return line_;
}

// The sign counts: -3 measured against 3 misses by 6.
double DPKIntPointLineDistance::miss(double measured) const { return std::abs(measured - Value()); }

double DPKIntPointLineDistance::Tolerance() const { return Context()->LinearTolerance(); }

void DPKIntPointLineDistance::AddToProblem(DPKNumericProblem* problem) const {
    problem->AddPointLineDistanceEquation(Point()->ProblemIndices(), line_->ProblemIndices(),
                                          variable_ ? variable_->Operand() : EPOperand::Known(given_));
}
