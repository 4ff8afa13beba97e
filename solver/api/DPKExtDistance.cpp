/*
 * Holds a pair's measured distance at a value by one equation on the shared distance's variable,
 * which is why Translate must acquire the distance before it can build the equation.
 */
#include "solver/api/DPKExtDistance.h"

int DPKExtDistance::Translate() {
    if (const int refused = distance_.Acquire(context_, GetRef(0), GetRef(1), *this)) return refused;
    distance_->Expect(Value());
    Enter(equation_.emplace(&context_, std::vector{distance_->Variable()}, DPKEqualForm(), Value()));
    return RegisterOwned();
}

void DPKExtDistance::ReleaseInternal() {
    // The equation refers to the shared distance's variable, so the distance is given up last.
    DPKExtValueConstraint::ReleaseInternal();
    distance_.Release(context_, *this);
}

int DPKExtDistance::InitFromGeometry() {
    const int failure = distance_->Translate();
    if (!failure) distance_->Expect(Value());
    return failure;
}

bool DPKExtDistance::IsSatisfied(double linearTolerance, double angularTolerance) {
    return distance_->IsSatisfied(linearTolerance, angularTolerance, Value());
}

void DPKExtDistance::LeaveToRigidSet(bool left) {
    DPKExtValueConstraint::LeaveToRigidSet(left);
    distance_->SetStateFlags(left);
}

int DPKExtDistance::ApplyValue(double value) {
    // Both must learn the value: the shared distance expects it and the equation demands it.
    distance_->Expect(value);
    equation_->Give(value);
    return DPKDone;
}
