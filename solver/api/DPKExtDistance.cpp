#include "solver/api/DPKExtDistance.h"

#include "solver/core/DPKDistance.h"
#include "solver/core/DPKIntEngConstraint.h"
#include "solver/foundation/DPKEPPolynomial.h"

int DPKExtDistance::Translate() {
    distance_ = context_.FindDistanceEntity(GetRef(0), GetRef(1));
    if (!distance_) distance_ = context_.CreateDistanceEntity(GetRef(0), GetRef(1));
    if (!distance_) return DPKFailed;
    if (const int refused = distance_->Acquire(*this)) return refused;

    valueVariable_ = Own(std::make_unique<DPKIntVariable>(&context_, Value(), true));
    DPKEPPolynomial equal(2);
    equal.AddLinearTerm(1, 0);
    equal.AddLinearTerm(-1, 1);
    Own(std::make_unique<DPKIntEngConstraint>(&context_, std::vector{valueVariable_, distance_->Variable()}, equal));
    return RegisterOwned();
}

void DPKExtDistance::ReleaseInternal() {
    DPKExtValueConstraint::ReleaseInternal();
    if (!distance_) return;
    distance_->Release(*this);
    if (!distance_->HasUsers()) context_.RemoveDistanceEntity(distance_);
    distance_ = nullptr;
}

int DPKExtDistance::InitFromGeometry() { return distance_->Translate(); }

bool DPKExtDistance::IsSatisfied(double linearTolerance, double angularTolerance) {
    return distance_->IsSatisfied(linearTolerance, angularTolerance, Value());
}

void DPKExtDistance::LeaveToRigidSet(bool left) {
    DPKExtValueConstraint::LeaveToRigidSet(left);
    distance_->SetStateFlags(left);
}

int DPKExtDistance::ApplyValue(double value) {
    valueVariable_->SetValue(value);
    valueVariable_->NotifyChanged();
    return DPKDone;
}
