/*
 * Makes two shared distances equal in size by one equation whose given number is a sign, 1 or -1.
 * Translate acquires both distances, enters the equation and lets orient choose the sign from the
 * measured values; InitFromGeometry measures again and repeats the choice. The equation uses the
 * variables of the shared distances, so these are released after the base.
 */
#include "solver/api/DPKExtEqualDistance.h"

#include <algorithm>
#include <cmath>

int DPKExtEqualDistance::Translate() {
    const bool isMidPoint = GetKind() == DPK_MID_POINT;
    // References a, b, c of a mid point give the pairs (a, b) and (a, c); otherwise a, b, c, d
    // give (a, b) and (c, d).
    const DPKHandle pairs[][2] = {{GetRef(0), GetRef(1)}, {GetRef(isMidPoint ? 0 : 2), GetRef(isMidPoint ? 2 : 3)}};
    for (int i = 0; i < 2; ++i)
        if (const int refused = distances_[i].Acquire(context_, pairs[i][0], pairs[i][1], *this)) return refused;
    // equation_ stays empty then, which InitFromGeometry has to check.
    if (distances_[0] == distances_[1]) return DPKDone; // the same pair twice

    static const DPKEquationForm form = DPKSumForm({{1, 0}, {-1, 1, 2}}); // equal but for the given sign
    Enter(equation_.emplace(&context_, std::vector{distances_[0]->Variable(), distances_[1]->Variable()}, form, 1));
    orient();
    return RegisterOwned();
}

void DPKExtEqualDistance::ReleaseInternal() {
    DPKExtConstraint::ReleaseInternal();
    for (DPKSharedDistance& distance : distances_) distance.Release(context_, *this);
}

int DPKExtEqualDistance::InitFromGeometry() {
    for (DPKSharedDistance& distance : distances_)
        if (const int failure = distance->Translate()) return failure;
    if (equation_) orient();
    return DPKDone;
}

// A circle can't be overlapped by more than its radius.
bool DPKExtEqualDistance::canBe(int which, double value) const {
    return value >= distances_[which]->LeastValue() - context_.LinearTolerance();
}

// Signs stay as drawn, unless one can't: then it has to go out.
void DPKExtEqualDistance::orient() {
    const double first = distances_[0]->Variable()->Value(), second = distances_[1]->Variable()->Value();
    // Values 3 and -5 are tried as 5 and -5. If both can be, the sign is -1 and they stay
    // opposite; if the second can't go below -2, the sign becomes 1.
    const double common = std::max(std::abs(first), std::abs(second));
    const bool canStay = canBe(0, std::copysign(common, first)) && canBe(1, std::copysign(common, second));
    equation_->Give((first * second < 0) == canStay ? -1 : 1);
}

bool DPKExtEqualDistance::IsSatisfied(double linearTolerance, double angularTolerance) {
    const double first = distances_[0]->Variable()->Value(), second = distances_[1]->Variable()->Value();
    return distances_[0]->IsSatisfied(linearTolerance, angularTolerance, first) &&
           distances_[1]->IsSatisfied(linearTolerance, angularTolerance, second) && canBe(0, first) &&
           canBe(1, second) && std::abs(std::abs(first) - std::abs(second)) <= linearTolerance;
}

void DPKExtEqualDistance::LeaveToRigidSet(bool left) {
    DPKExtConstraint::LeaveToRigidSet(left);
    for (DPKSharedDistance& distance : distances_) distance->SetStateFlags(left);
}
