#include "solver/core/DPKIntLinesAngle.h"

#include "solver/core/DPKIntModel.h"

DPKIntLinesAngle::DPKIntLinesAngle(DPKIntLine* first, DPKIntLine* second, double angle)
    : DPKIntConstraint(first->Context()),
      lines_{first, second},
      ownSine_(std::make_unique<DPKIntVariable>(first->Context(), std::sin(angle), true)),
      ownCosine_(std::make_unique<DPKIntVariable>(first->Context(), std::cos(angle), true)),
      sine_(ownSine_.get()),
      cosine_(ownCosine_.get()) {
    Context()->AddIntVariable(sine_);
    Context()->AddIntVariable(cosine_);
    link();
}

DPKIntLinesAngle::DPKIntLinesAngle(DPKIntLine* first, DPKIntLine* second, DPKIntVariable* cosine, DPKIntVariable* sine)
    : DPKIntConstraint(first->Context()), lines_{first, second}, sine_(sine), cosine_(cosine) {
    link();
}

DPKIntLinesAngle::~DPKIntLinesAngle() { Unlink(); }

void DPKIntLinesAngle::link() {
    sine_->AddConstraint(this);
    cosine_->AddConstraint(this);
    isLinked_ = true;
}

void DPKIntLinesAngle::Unlink() {
    if (!std::exchange(isLinked_, false)) return;
    sine_->RemoveConstraint(this);
    cosine_->RemoveConstraint(this);
}

double DPKIntLinesAngle::Angle() const { return std::atan2(sine_->Value(), cosine_->Value()); }

void DPKIntLinesAngle::SetValue(double angle) {
    sine_->SetValue(std::sin(angle));
    cosine_->SetValue(std::cos(angle));
}

void DPKIntLinesAngle::OrientVariables() {
    const Geo2DLine &a = lines_[0]->Place(), &b = lines_[1]->Place();
    const double dot = a.cos * b.cos + a.sin * b.sin, cross = a.cos * b.sin - a.sin * b.cos;
    if (sine_->Value() * cross + cosine_->Value() * dot >= 0) return;
    sine_->SetValue(-sine_->Value());
    cosine_->SetValue(-cosine_->Value());
}

// The way round that is shorter. An angle that the clustering left out as redundant holds in either sense.
double DPKIntLinesAngle::miss(double measured) const {
    const double off = std::abs(Geo2DFoldAngle(measured - Angle()));
    return IsEnabled() ? std::min(off, Geo2DPi - off) : off;
}

double DPKIntLinesAngle::Tolerance() const { return Context()->AngularTolerance(); }

void DPKIntLinesAngle::AddToProblem(DPKNumericProblem* problem) const {
    problem->AddLinesAngleEquations(lines_[0]->ProblemIndices(), lines_[1]->ProblemIndices(), sine_->Operand(),
                                    cosine_->Operand());
}
