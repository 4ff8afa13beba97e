/*
 * Shares one measured variable among counted users. The first Acquire makes the variable, lets the
 * derived class build its constraints and measures the drawing; the last Release undoes it.
 * Measuring works on the internal points and lines, while the helpers at the end read the external
 * objects for IsSatisfied.
 */
#include "solver/core/DPKDistance.h"

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKConstraintModel.h"
#include "solver/core/DPKIntPoint.h"

#include <cmath>

// The user is counted even when building fails, which is why Release must follow in that case too.
// The variable comes before build, which ties its constraints to it.
int DPKDistance::Acquire(DPKConstraintModel& user) {
    int result = DPKDone;
    if (users_++ == 0) {
        context_->AddIntVariable(variable_.emplace(context_, 0.0, false));
        result = build();
        if (result == DPKDone) result = Translate();
    }
    for (DPKIntGenericConstraint* constraint : constraints_) user.AddIntConstraint(constraint);
    if (incidence()) user.AddIncidence(incidence());
    return result;
}

void DPKDistance::Release(DPKConstraintModel& user) {
    if (users_ == 0) return;
    // The user has to forget the constraints while they still exist; takeDown may end them.
    for (DPKIntGenericConstraint* constraint : constraints_) user.RemoveIntConstraint(constraint);
    if (incidence()) user.RemoveIncidence(incidence());
    if (--users_ == 0) takeDown();
}

void DPKDistance::takeDown() {
    for (DPKIntGenericConstraint* constraint : constraints_) {
        context_->RemoveIntObject(constraint);
        constraint->Unlink();
    }
    constraints_.clear();
    if (variable_) context_->RemoveIntVariable(variable_.get());
    variable_.reset();
}

void DPKDistance::SetValue(double value) {
    variable_->SetValue(value);
    variable_->NotifyChanged();
}

int DPKDistance::Translate() {
    if (!variable_) return DPKFailed;
    // Measuring may also set helper variables and place auxiliary points, so it runs even if the
    // value isn't taken.
    const double value = measure();
    // An absorbed distance is known to be 0. One that thousands of constraints share is measured for each of them.
    if (!variable_->DefaultActive() && variable_->Value() != value) SetValue(value);
    return DPKDone;
}

int DPKDistance::enter(DPKIntGenericConstraint* constraint) {
    // Noted before it is added, so that takeDown finds it after a failure as well.
    constraints_.push_back(constraint);
    return context_->AddIntObject(constraint);
}

Geo2DPoint DPKDistance::pointOf(uint32_t handle) const { return context_->GetObjectPlace(handle); }

DPKDistance::Ray DPKDistance::rayOf(uint32_t line) const {
    // The parameters (3, 4) give the direction (0.6, 0.8). A direction of length 0 would give no
    // usable numbers.
    const double dx = context_->GetObjectParam(line, 2), dy = context_->GetObjectParam(line, 3);
    const double length = std::hypot(dx, dy);
    return {pointOf(line), dx / length, dy / length};
}

double DPKDistance::distanceOfPlaces() const {
    const Geo2DPoint first = pointOf(first_), second = pointOf(second_);
    return Geo2DPointsDistance(&first, &second);
}

// A segment has no line of its own to be checked by: its distance holds when those of its ends do.
bool DPKDistance::isLine(uint32_t handle) const { return context_->GetObjectKind(handle) == DPKIntKindLine; }
