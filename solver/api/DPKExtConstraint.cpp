#include "solver/api/DPKExtConstraint.h"

#include "solver/api/DPKExtGeoObject.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/core/DPKIntEngConstraint.h"
#include "solver/core/DPKIntGeoObject.h"
#include "solver/core/DPKIntIncidencePointPoint.h"
#include "solver/core/DPKIntVariable.h"
#include "solver/foundation/DPKEPPolynomial.h"

#include <algorithm>

namespace {

// The application can tell objects it never set data for.
void* const NoUserData = reinterpret_cast<void*>(-1);

template <typename Constraints>
bool AllOf(const Constraints& constraints, bool (DPKIntGenericConstraint::*is)() const) {
    return std::all_of(constraints.begin(), constraints.end(), [is](const auto* c) { return (c->*is)(); });
}

template <typename Constraints>
bool AnyOf(const Constraints& constraints, bool (DPKIntGenericConstraint::*is)() const) {
    return std::any_of(constraints.begin(), constraints.end(), [is](const auto* c) { return (c->*is)(); });
}

} // namespace

DPKExtConstraint::DPKExtConstraint(DPKExtContext& context, const DPKObjectData& data)
    : DPKExtObject(context, data.kind, NoUserData), references_(data.references.begin(), data.references.end()) {}

DPKExtConstraint::~DPKExtConstraint() = default;

void DPKExtConstraint::ReleaseInternal() {
    for (const auto& incidence : ownIncidences_) incidence->Release();
    for (const auto& constraint : ownConstraints_) {
        context_.RemoveIntConstraint(constraint.get());
        constraint->Unlink();
    }
    for (const auto& constraint : ownEngConstraints_) {
        context_.RemoveIntEngConstraint(constraint.get());
        constraint->Unlink();
    }
    for (const auto& variable : ownVariables_) context_.RemoveIntVariable(variable.get());
    for (const auto& object : ownGeoObjects_) context_.RemoveIntGeoObject(object.get());
}

DPKHandle DPKExtConstraint::GetRef(int index) const {
    return index >= 0 && index < GetRefCount() ? references_[index] : 0;
}

bool DPKExtConstraint::IsAnyIntConstraintActive() const {
    return AnyOf(intConstraints_, &DPKIntGenericConstraint::IsActive) ||
           AnyOf(intEngConstraints_, &DPKIntGenericConstraint::IsActive);
}

bool DPKExtConstraint::AreAllIntConstraintsSwitchedOff() const {
    return AllOf(intConstraints_, &DPKIntGenericConstraint::IsEnabled) &&
           AllOf(intEngConstraints_, &DPKIntGenericConstraint::IsEnabled) &&
           std::all_of(incidences_.begin(), incidences_.end(), [](const auto* i) { return i->IsSurplus(); });
}

void DPKExtConstraint::LeaveToRigidSet(bool left) {
    leftToRigidSet_ = left;
    for (DPKIntConstraint* constraint : intConstraints_) constraint->SetStateFlags(left);
    for (DPKIntEngConstraint* constraint : intEngConstraints_) constraint->SetStateFlags(left);
    for (const auto& object : ownGeoObjects_) object->SetStateFlags(left);
    if (left)
        for (DPKIntIncidencePointPoint* incidence : incidences_) incidence->Suspend();
}

bool DPKExtConstraint::IsInRigidSet(const DPKExtRigidSet& set) const {
    return std::all_of(references_.begin(), references_.end(), [&](DPKHandle handle) {
        DPKExtGeoObject* object = context_.GetGeoObject(handle);
        if (!object || object->GetRigidSets().empty()) return false;
        std::vector<DPKExtRigidSet*> sets;
        object->CollectOutermostRigidSets(sets);
        return std::find(sets.begin(), sets.end(), &set) != sets.end();
    });
}

DPKExtRigidSet* DPKExtConstraint::GetCommonRigidSet() const {
    DPKExtGeoObject* first = references_.empty() ? nullptr : context_.GetGeoObject(references_.front());
    if (!first || first->GetRigidSets().empty()) return nullptr;
    std::vector<DPKExtRigidSet*> sets;
    first->CollectOutermostRigidSets(sets);
    const auto common = std::find_if(sets.begin(), sets.end(), [this](auto* set) { return IsInRigidSet(*set); });
    return common == sets.end() ? nullptr : *common;
}

void DPKExtConstraint::RemoveIntConstraint(DPKIntConstraint* constraint) { std::erase(intConstraints_, constraint); }

void DPKExtConstraint::RemoveIntEngConstraint(DPKIntEngConstraint* constraint) {
    std::erase(intEngConstraints_, constraint);
}

void DPKExtConstraint::RemoveIncidence(DPKIntIncidencePointPoint* incidence) { std::erase(incidences_, incidence); }

DPKExtGeoObject* DPKExtConstraint::Argument(int index) const { return context_.GetGeoObject(GetRef(index)); }

DPKExtGeoObject* DPKExtConstraint::ArgumentOfKind(int32_t kind) const {
    const auto found = std::find_if(references_.begin(), references_.end(),
                                    [&](DPKHandle handle) { return context_.GetObjectKind(handle) == kind; });
    return found == references_.end() ? nullptr : context_.GetGeoObject(*found);
}

DPKIntVariable* DPKExtConstraint::Own(std::unique_ptr<DPKIntVariable> variable) {
    ownVariables_.push_back(std::move(variable));
    return ownVariables_.back().get();
}

DPKIntGeoObject* DPKExtConstraint::Own(std::unique_ptr<DPKIntGeoObject> object) {
    ownGeoObjects_.push_back(std::move(object));
    return ownGeoObjects_.back().get();
}

DPKIntConstraint* DPKExtConstraint::Own(std::unique_ptr<DPKIntConstraint> constraint) {
    ownConstraints_.push_back(std::move(constraint));
    AddIntConstraint(ownConstraints_.back().get());
    return ownConstraints_.back().get();
}

DPKIntEngConstraint* DPKExtConstraint::Own(std::unique_ptr<DPKIntEngConstraint> constraint) {
    ownEngConstraints_.push_back(std::move(constraint));
    AddIntEngConstraint(ownEngConstraints_.back().get());
    return ownEngConstraints_.back().get();
}

DPKIntIncidencePointPoint* DPKExtConstraint::Own(std::unique_ptr<DPKIntIncidencePointPoint> incidence) {
    ownIncidences_.push_back(std::move(incidence));
    AddIncidence(ownIncidences_.back().get());
    return ownIncidences_.back().get();
}

DPKIntEngConstraint* DPKExtConstraint::OwnLinearEquation(
    std::initializer_list<std::pair<double, DPKIntVariable*>> terms) {
    DPKEPPolynomial sum(static_cast<unsigned>(terms.size()));
    std::vector<DPKIntVariable*> variables;
    for (const auto& [factor, variable] : terms) {
        sum.AddLinearTerm(factor, static_cast<int>(variables.size()));
        variables.push_back(variable);
    }
    return Own(std::make_unique<DPKIntEngConstraint>(&context_, std::move(variables), sum));
}

int DPKExtConstraint::RegisterOwned() {
    translated_ = true;
    for (const auto& object : ownGeoObjects_)
        if (const int refused = context_.AddIntGeoObject(object.get())) return refused;
    for (const auto& variable : ownVariables_)
        if (const int refused = context_.AddIntVariable(variable.get())) return refused;
    for (const auto& constraint : ownConstraints_)
        if (const int refused = context_.AddIntConstraint(constraint.get())) return refused;
    for (const auto& constraint : ownEngConstraints_)
        if (const int refused = context_.AddIntEngConstraint(constraint.get())) return refused;
    for (const auto& incidence : ownIncidences_)
        if (const int refused = incidence->Apply()) return refused;
    return DPKDone;
}

void DPKExtConstraint::DropOwned() {
    for (const auto& constraint : ownConstraints_) RemoveIntConstraint(constraint.get());
    for (const auto& constraint : ownEngConstraints_) RemoveIntEngConstraint(constraint.get());
    for (const auto& incidence : ownIncidences_) RemoveIncidence(incidence.get());
    ownIncidences_.clear();
    ownConstraints_.clear();
    ownEngConstraints_.clear();
    ownVariables_.clear();
    ownGeoObjects_.clear();
}
