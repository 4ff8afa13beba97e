/*
 * Enters internal objects into one model cluster and takes them out again. Each such change first
 * notes pending work and then asks the cluster, so even a refused one leaves its mark. The calls
 * for an object of any kind only choose the typed method. The lists of clusters get reusable
 * numbers here, through which objects find them again. Questions about external objects get
 * neutral answers unless a derived context overrides them.
 */
#include "solver/core/DPKIntModel.h"

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKCommonPerp.h"
#include "solver/core/DPKDistance.h"
#include "solver/core/DPKIntIncidencePointPoint.h"
#include "solver/core/DPKIntPointsDistance.h"

namespace {
constexpr uint32_t structureAndValues = DPKPending::Structure | DPKPending::Values;
}

// Precision starts as the stricter tolerance: 1e-6 and 1e-9 give 1e-9. The lists of a cluster
// enrol through this model, so memberLists_ and freeMemberLists_ must stay declared ahead of
// modelCluster_.
DPKIntModel::DPKIntModel(double linearTolerance, double angularTolerance)
    : linearTolerance_(linearTolerance),
      angularTolerance_(angularTolerance),
      precision_(std::min(linearTolerance, angularTolerance)),
      modelCluster_(std::make_unique<DPKCluster>(this)) {}

// Members go in reverse order of declaration: the auxiliary constraints before the model cluster,
// whose lists they still have to leave, and the cluster before the table of lists.
DPKIntModel::~DPKIntModel() = default;

bool DPKIntModel::PollAbort() {
    if (!aborted_ && abort_ && abort_(abortUser_) != 0) aborted_ = true;
    return aborted_;
}

void DPKIntModel::SetFramePoint(DPKIntPoint* point) {
    framePoint_ = point;
    point->SetAuxiliary();
}

// Numbers start at 1 and solvedNumber_ at 0, so nothing counts before the first solve. If 7 was
// the last number then, 7 was there and 8 wasn't.
bool DPKIntModel::WasThereWhenSolved(const DPKIntObject& object) const { return object.Number() <= solvedNumber_; }

uint32_t DPKIntModel::AddMemberList(DPKMemberListBase* list) {
    if (freeMemberLists_.empty()) {
        // A new number passes through the free ones, so both cases end alike: with three lists and
        // none free, 3 is pushed, the table grows to four and 3 is taken at once. The size must be
        // read before the table grows.
        freeMemberLists_.push_back(static_cast<uint32_t>(memberLists_.size()));
        memberLists_.emplace_back();
    }
    const uint32_t number = freeMemberLists_.back();
    freeMemberLists_.pop_back();
    memberLists_[number] = list;
    return number;
}

int DPKIntModel::AddIntGeoObject(DPKIntGeoObject* object) {
    SetPending(structureAndValues);
    return modelCluster_->AddMember(object) ? DPKDone : DPKFailed;
}

int DPKIntModel::AddIntConstraint(DPKIntConstraint* constraint) {
    SetPending(structureAndValues);
    if (!modelCluster_->AddConstraint(constraint)) return DPKFailed;
    // Both ends are already one, so the distance is absorbed at once. The caller gets the answer
    // of Absorb, although the cluster has taken the constraint.
    if (constraint->GetKind() == DPKIntKindPointsDistance && constraint->GeoObject(0) == constraint->GeoObject(1))
        return static_cast<DPKIntPointsDistance*>(constraint)->Absorb();
    return DPKDone;
}

int DPKIntModel::AddIntEngConstraint(DPKIntEngConstraint* constraint) {
    SetPending(structureAndValues);
    return modelCluster_->AddEngConstraint(constraint) ? DPKDone : DPKFailed;
}

int DPKIntModel::AddIntVariable(DPKIntVariable* variable) {
    SetPending(structureAndValues);
    return modelCluster_->AddVariable(variable) ? DPKDone : DPKFailed;
}

int DPKIntModel::AddIntDependency(DPKIntDependency* dependency) {
    SetPending(structureAndValues);
    return modelCluster_->AddDependency(dependency) ? DPKDone : DPKFailed;
}

int DPKIntModel::RemoveIntGeoObject(DPKIntGeoObject* object) {
    SetPending(structureAndValues);
    // Auxiliary constraints may name the object, so they go while it still stands: all of them,
    // not just its own.
    DropAuxIntConstraints();
    return modelCluster_->RemoveMember(object) ? DPKDone : DPKFailed;
}

int DPKIntModel::RemoveIntConstraint(DPKIntConstraint* constraint) {
    SetPending(structureAndValues);
    return modelCluster_->RemoveConstraint(constraint) ? DPKDone : DPKFailed;
}

int DPKIntModel::RemoveIntEngConstraint(DPKIntEngConstraint* constraint) {
    SetPending(structureAndValues);
    return modelCluster_->RemoveEngConstraint(constraint) ? DPKDone : DPKFailed;
}

int DPKIntModel::RemoveIntVariable(DPKIntVariable* variable) {
    SetPending(structureAndValues);
    return modelCluster_->RemoveVariable(variable) ? DPKDone : DPKFailed;
}

int DPKIntModel::RemoveIntDependency(DPKIntDependency* dependency) {
    SetPending(structureAndValues);
    return modelCluster_->RemoveDependency(dependency) ? DPKDone : DPKFailed;
}

int DPKIntModel::AddIntObject(DPKIntObject* object) {
    switch (object->GetKind()) {
    case DPKIntKindVariable:
        return AddIntVariable(static_cast<DPKIntVariable*>(object));
    case DPKIntKindEquation:
        return AddIntEngConstraint(static_cast<DPKIntEngConstraint*>(object));
    case DPKIntKindDependency:
        return AddIntDependency(static_cast<DPKIntDependency*>(object));
    case DPKIntKindPointsDistance:
    case DPKIntKindPointLineDistance:
    case DPKIntKindLinesAngle:
        return AddIntConstraint(static_cast<DPKIntConstraint*>(object));
    // Whatever has no case above is taken for a geometric object. A new kind of another sort needs
    // its own case here and in RemoveIntObject, or the cast is wrong.
    default:
        return AddIntGeoObject(static_cast<DPKIntGeoObject*>(object));
    }
}

int DPKIntModel::RemoveIntObject(DPKIntObject* object) {
    switch (object->GetKind()) {
    case DPKIntKindVariable:
        return RemoveIntVariable(static_cast<DPKIntVariable*>(object));
    case DPKIntKindEquation:
        return RemoveIntEngConstraint(static_cast<DPKIntEngConstraint*>(object));
    case DPKIntKindDependency:
        return RemoveIntDependency(static_cast<DPKIntDependency*>(object));
    case DPKIntKindPointsDistance:
    case DPKIntKindPointLineDistance:
    case DPKIntKindLinesAngle:
        return RemoveIntConstraint(static_cast<DPKIntConstraint*>(object));
    default:
        return RemoveIntGeoObject(static_cast<DPKIntGeoObject*>(object));
    }
}

int DPKIntModel::ActivateIntVariable(DPKIntVariable* variable) {
    SetPending(DPKPending::Structure);
    variable->SetActive(true);
    return DPKDone;
}

int DPKIntModel::DeactivateIntVariable(DPKIntVariable* variable) {
    SetPending(DPKPending::Structure);
    variable->SetActive(false);
    return DPKDone;
}

int DPKIntModel::AddAuxIntConstraint(std::unique_ptr<DPKIntConstraint> constraint) {
    // Owned before it is entered: a refused constraint stays here until the next drop.
    auxConstraints_.push_back(std::move(constraint));
    return AddIntConstraint(auxConstraints_.back().get());
}

void DPKIntModel::DropAuxIntConstraints() { auxConstraints_.clear(); }

void DPKIntModel::ResumeIncidences() {
    // The list is emptied first, so an incidence suspended meanwhile waits for the next call and
    // doesn't disturb this loop.
    for (DPKIntIncidencePointPoint* incidence : std::exchange(suspended_, {})) incidence->Apply();
}

int32_t DPKIntModel::GetObjectKind(uint32_t) const { return 0; }
double DPKIntModel::GetObjectParam(uint32_t, int) const { return 0; }
Geo2DPoint DPKIntModel::GetObjectPlace(uint32_t) const { return {}; }
bool DPKIntModel::IsInRigidSet(uint32_t) const { return false; }
DPKIntPoint* DPKIntModel::GetIntPointOf(uint32_t) const { return nullptr; }
DPKIntLine* DPKIntModel::GetIntLineOf(uint32_t) const { return nullptr; }
DPKIntVariable* DPKIntModel::GetIntRadiusOf(uint32_t) const { return nullptr; }
