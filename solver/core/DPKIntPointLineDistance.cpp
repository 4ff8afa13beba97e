#include "solver/core/DPKIntPointLineDistance.h"

#include "solver/core/DPKIntModel.h"

DPKIntPointLineDistance::DPKIntPointLineDistance(DPKIntPoint* point, DPKIntLine* line, double value)
    : DPKIntConstraint(point->Context()),
      point_(point),
      line_(line),
      ownVariable_(std::make_unique<DPKIntVariable>(point->Context(), value, true)),
      variable_(ownVariable_.get()) {
    Context()->AddIntVariable(variable_);
    link();
}

DPKIntPointLineDistance::DPKIntPointLineDistance(DPKIntPoint* point, DPKIntLine* line, DPKIntVariable* variable)
    : DPKIntConstraint(point->Context()), point_(point), line_(line), variable_(variable) {
    link();
}

DPKIntPointLineDistance::~DPKIntPointLineDistance() { Unlink(); }

void DPKIntPointLineDistance::link() {
    variable_->AddConstraint(this);
    isLinked_ = true;
}

void DPKIntPointLineDistance::Unlink() {
    if (!std::exchange(isLinked_, false)) return;
    variable_->RemoveConstraint(this);
}

DPKIntGeoObject* DPKIntPointLineDistance::GeoObject(int index) const {
    if (index == 0) return Point();
    return line_;
}

double DPKIntPointLineDistance::miss(double measured) const { return std::abs(measured - variable_->Value()); }

double DPKIntPointLineDistance::Tolerance() const { return Context()->LinearTolerance(); }

void DPKIntPointLineDistance::AddToProblem(DPKNumericProblem* problem) const {
    problem->AddPointLineDistanceEquation(Point()->ProblemIndices(), line_->ProblemIndices(), variable_->Operand());
}
