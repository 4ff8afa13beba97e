#include "solver/api/DPKExtDistance.h"

int DPKExtDistance::Translate() {
    if (const int refused = distance_.Acquire(context_, GetRef(0), GetRef(1), *this)) return refused;
    valueVariable_ = Own(std::make_unique<DPKIntVariable>(&context_, Value(), true));
    OwnLinearEquation({{1, valueVariable_}, {-1, distance_->Variable()}});
    return RegisterOwned();
}

void DPKExtDistance::ReleaseInternal() {
    DPKExtValueConstraint::ReleaseInternal();
    distance_.Release(context_, *this);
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
