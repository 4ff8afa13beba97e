#include "solver/core/DPKDistance.h"

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKIntPoint.h"
#include "solver/foundation/DPKEPPolynomial.h"

#include <cmath>

DPKDistance::~DPKDistance() { DPKDistance::takeDown(); }

int DPKDistance::Acquire(DPKConstraintModel& user) {
    int result = DPKDone;
    if (users_++ == 0) {
        variable_ = std::make_unique<DPKIntVariable>(context_, 0.0, false);
        context_->AddIntVariable(variable_.get());
        result = build();
        if (result == DPKDone) result = Translate();
    }
    for (const auto& constraint : constraints_) user.AddIntConstraint(constraint.get());
    for (const auto& equation : equations_) user.AddIntEngConstraint(equation.get());
    if (incidence_) user.AddIncidence(incidence_.get());
    return result;
}

void DPKDistance::Release(DPKConstraintModel& user) {
    if (users_ == 0) return;
    for (const auto& constraint : constraints_) user.RemoveIntConstraint(constraint.get());
    for (const auto& equation : equations_) user.RemoveIntEngConstraint(equation.get());
    if (incidence_) user.RemoveIncidence(incidence_.get());
    if (--users_ == 0) takeDown();
}

void DPKDistance::takeDown() {
    for (const auto& equation : equations_) context_->RemoveIntEngConstraint(equation.get());
    for (const auto& constraint : constraints_) context_->RemoveIntConstraint(constraint.get());
    equations_.clear();
    constraints_.clear();
    incidence_.reset();
    for (const auto& variable : otherVariables_) context_->RemoveIntVariable(variable.get());
    otherVariables_.clear();
    if (variable_) context_->RemoveIntVariable(variable_.get());
    variable_.reset();
}

void DPKDistance::SetValue(double value) {
    variable_->SetValue(value);
    variable_->NotifyChanged();
}

int DPKDistance::Translate() {
    if (!variable_) return DPKFailed;
    const double value = measure();
    // An absorbed distance is known to be 0.
    if (!variable_->DefaultActive()) SetValue(value);
    return DPKDone;
}

DPKIntVariable* DPKDistance::newVariable() {
    otherVariables_.push_back(std::make_unique<DPKIntVariable>(context_, 0.0, false));
    context_->AddIntVariable(otherVariables_.back().get());
    return otherVariables_.back().get();
}

int DPKDistance::enter(std::unique_ptr<DPKIntConstraint> constraint) {
    constraints_.push_back(std::move(constraint));
    return context_->AddIntConstraint(constraints_.back().get());
}

int DPKDistance::enterEquation(std::vector<DPKIntVariable*> variables, std::initializer_list<Term> terms) {
    DPKEPPolynomial polynomial(static_cast<unsigned>(variables.size()));
    for (const Term& term : terms) polynomial.AddTerm(term.c, term.i, term.j);
    equations_.push_back(std::make_unique<DPKIntEngConstraint>(context_, std::move(variables), polynomial));
    return context_->AddIntEngConstraint(equations_.back().get());
}

int DPKDistance::enterIncidence(DPKIntPoint* first, DPKIntPoint* second) {
    incidence_ = std::make_unique<DPKIntIncidencePointPoint>(context_, first, second);
    return incidence_->Apply();
}

double DPKDistance::Place::DistanceTo(const Place& other) const { return std::hypot(other.x - x, other.y - y); }

DPKDistance::Place DPKDistance::placeOf(uint32_t handle) const {
    Place place{context_->GetObjectParam(handle, 0), context_->GetObjectParam(handle, 1), 0, 0};
    if (!isLine(handle)) return place;
    place.dx = context_->GetObjectParam(handle, 2);
    place.dy = context_->GetObjectParam(handle, 3);
    const double length = std::hypot(place.dx, place.dy);
    place.dx /= length;
    place.dy /= length;
    return place;
}

// A segment has no line of its own to be checked by: its distance holds when those of its ends do.
bool DPKDistance::isLine(uint32_t handle) const { return context_->GetObjectKind(handle) == DPKIntKindLine; }
