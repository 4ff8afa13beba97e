/*
 * Holds two lines at an angle that is either a plain number or given by two variables, its sine
 * and cosine. Value and SetValue hide the difference, and sine_ being null marks the plain number.
 * Deviations are folded before they are compared, and in some states a half turn off counts as
 * holding.
 */
#include "solver/core/DPKIntLinesAngle.h"

#include "solver/core/DPKIntModel.h"

DPKIntLinesAngle::DPKIntLinesAngle(DPKIntLine* first, DPKIntLine* second, double angle)
    : DPKIntConstraint(first->Context()), lines_{first, second}, given_(Geo2DFoldAngle(angle)) {}

DPKIntLinesAngle::DPKIntLinesAngle(DPKIntLine* first, DPKIntLine* second, DPKIntVariable* cosine, DPKIntVariable* sine)
    : DPKIntConstraint(first->Context()), lines_{first, second}, sine_(sine), cosine_(cosine) {
    sine_->AddConstraint(this);
    cosine_->AddConstraint(this);
    isLinked_ = true;
}

DPKIntLinesAngle::~DPKIntLinesAngle() { Unlink(); }

void DPKIntLinesAngle::Unlink() {
    // A second call does nothing, so the destructor may follow an explicit Unlink.
    if (!std::exchange(isLinked_, false)) return;
    sine_->RemoveConstraint(this);
    cosine_->RemoveConstraint(this);
}

double DPKIntLinesAngle::Value() const { return sine_ ? std::atan2(sine_->Value(), cosine_->Value()) : given_; }

void DPKIntLinesAngle::SetValue(double angle) {
    if (!sine_) {
        given_ = Geo2DFoldAngle(angle);
        return;
    }
    sine_->SetValue(std::sin(angle));
    cosine_->SetValue(std::cos(angle));
}

void DPKIntLinesAngle::Orient() {
    isEitherWay_ = true;
    const double drawn = Geo2DDirectionsAngle(&lines_[0]->Place(), &lines_[1]->Place());
    // A negative cosine means more than a quarter turn off. Drawn at 170 degrees with a value of
    // 0, the value becomes a half turn and is only 10 degrees off.
    if (std::cos(drawn - Value()) < 0) SetValue(Value() + Geo2DPi);
}

// The way round that is shorter. An angle that the clustering left out as redundant holds in either sense.
double DPKIntLinesAngle::miss(double measured) const {
    // Without folding, 179 against -179 degrees would miss 358 instead of 2.
    const double off = std::abs(Geo2DFoldAngle(measured - Value()));
    return IsEnabled() ? std::min(off, Geo2DPi - off) : off;
}

bool DPKIntLinesAngle::HoldsAsDrawn() const {
    const double off = std::abs(Geo2DFoldAngle(measureDrawn() - Value()));
    // Once Orient has run, 180 degrees off is as good as 0.
    return off <= Tolerance() || (isEitherWay_ && Geo2DPi - off <= Tolerance());
}

double DPKIntLinesAngle::Tolerance() const { return Context()->AngularTolerance(); }

void DPKIntLinesAngle::AddToProblem(DPKNumericProblem* problem) const {
    // Both sine and cosine go in, as one alone leaves two angles open: a sine of 0.5 fits 30 and
    // 150 degrees.
    problem->AddLinesAngleEquations(lines_[0]->ProblemIndices(), lines_[1]->ProblemIndices(),
                                    sine_ ? sine_->Operand() : EPOperand::Known(std::sin(given_)),
                                    cosine_ ? cosine_->Operand() : EPOperand::Known(std::cos(given_)));
}
