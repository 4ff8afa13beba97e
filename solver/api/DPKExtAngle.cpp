/*
 * Turns angles, right angles and parallels into solver parts, and judges from the drawn directions
 * alone whether they hold. An angle has two forms: a line angle with a value, or, for two objects
 * that point the same or the opposite way, a shared direction. Translate picks the form,
 * ApplyValue changes it when a new value needs the other one, and ReleaseInternal gives the shared
 * direction back.
 */
#include "solver/api/DPKExtAngle.h"

#include "solver/api/DPKExtGeoObject.h"

#include <algorithm>
#include <cmath>

namespace {

// Where an object can't tell its direction, isKnown is false, and the constraint then counts as
// satisfied.
struct Direction {
    double x = 1, y = 0;
    bool isKnown = true;

    static Direction Of(const DPKExtGeoObject& object) {
        Direction direction;
        direction.isKnown = object.GetDirection(direction.x, direction.y);
        return direction;
    }
};
constexpr Direction XAxis{1, 0}, YAxis{0, 1};

// Signed, between -π and π, from cross and dot product, so neither vector needs unit length: (1,
// 0) to (0, 2) gives atan2(2, 0) = π/2.
double Turn(const Direction& from, const Direction& to) {
    return std::atan2(from.x * to.y - from.y * to.x, from.x * to.x + from.y * to.y);
}

} // namespace

// --- angle -----------------------------------------------------------------------------------------------------------

int DPKExtAngle::Translate() { return build(Value()); }

// Takes the value as an argument because ApplyValue tries a new one while Value() still returns
// the old.
int DPKExtAngle::build(double value) {
    if (GetKind() == DPK_ANGLE)
        if (const DPKCommonPerp::Mode mode = modeOf(value); mode != DPKCommonPerp::Free) {
            const int refused = direction_.Acquire(context_, GetRef(0), GetRef(1), mode, *this);
            return refused ? refused : RegisterOwned();
        }
    DPKIntLine* first = GetKind() == DPK_ANGLE ? Argument(0)->GetIntLine() : context_.FrameLineX();
    DPKIntLine* second = GetKind() == DPK_ANGLE ? Argument(1)->GetIntLine() : Argument(0)->GetIntLine();
    if (!first || !second) return DPKFailed;
    Enter(angle_.emplace(first, second, value));
    return RegisterOwned();
}

// Whether the objects have to point the same way, the opposite way, or neither.
DPKCommonPerp::Mode DPKExtAngle::modeOf(double value) const {
    // The sign doesn't matter here: -π gives a turn of π and so Opposite, while π/2 is Free.
    const double turn = std::abs(Geo2DFoldAngle(value));
    if (turn < context_.AngularTolerance()) return DPKCommonPerp::Equal;
    return Geo2DPi - turn < context_.AngularTolerance() ? DPKCommonPerp::Opposite : DPKCommonPerp::Free;
}

void DPKExtAngle::ReleaseInternal() {
    DPKExtValueConstraint::ReleaseInternal();
    direction_.Release(context_, *this);
}

int DPKExtAngle::ApplyValue(double value) {
    // A line angle takes a new value in place unless that asks for a shared direction. Going from
    // 90° to 180°, back again, or from 0° to 180° means building anew; an angle to the x axis
    // never does.
    const bool staysAngle = angle_ && (GetKind() != DPK_ANGLE || modeOf(value) == DPKCommonPerp::Free);
    if (staysAngle) {
        angle_->SetValue(value);
        angle_->NotifyChanged();
        return DPKDone;
    }
    const auto rebuild = [this](double newValue) {
        ReleaseInternal();
        ForgetParts();
        angle_.reset();
        return build(newValue);
    };
    const int refused = rebuild(value);
    // The old value is built again, but the caller still learns of the refusal.
    if (refused) rebuild(Value());
    return refused;
}

bool DPKExtAngle::IsSatisfied(double, double angularTolerance) {
    const Direction first = GetKind() == DPK_ANGLE ? Direction::Of(*Argument(0)) : XAxis;
    const Direction second = Direction::Of(*Argument(GetRefCount() - 1));
    if (!first.isKnown || !second.isKnown) return true;
    // The difference is folded as well: a drawn 179° against a wanted -179° is 358° apart, which
    // is only 2° off.
    return std::abs(Geo2DFoldAngle(Turn(first, second) - Value())) <= angularTolerance;
}

void DPKExtAngle::LeaveToRigidSet(bool left) {
    DPKExtValueConstraint::LeaveToRigidSet(left);
    // Only the parallel form has a shared direction.
    if (direction_) direction_->SetLineFlags(left);
}

// --- perpendicularity ------------------------------------------------------------------------------------------------

int DPKExtPerpendicularity::Translate() {
    DPKIntLine* first = nullptr;
    switch (GetKind()) {
    case DPK_HORIZONTALITY:
        first = context_.FrameLineY();
        break;
    case DPK_VERTICALITY:
        first = context_.FrameLineX();
        break;
    default:
        first = Argument(0)->GetIntLine();
        break;
    }
    DPKIntLine* second = Argument(GetRefCount() - 1)->GetIntLine();
    if (!first || !second) return DPKFailed;
    Enter(angle_.emplace(first, second, Geo2DPi / 2))->Orient();
    return RegisterOwned();
}

int DPKExtPerpendicularity::InitFromGeometry() {
    angle_->Orient();
    angle_->NotifyChanged();
    return DPKDone;
}

bool DPKExtPerpendicularity::IsSatisfied(double, double angularTolerance) {
    const Direction second = Direction::Of(*Argument(GetRefCount() - 1));
    Direction first = XAxis;
    if (GetKind() == DPK_HORIZONTALITY) first = YAxis;
    if (GetKind() == DPK_PERPENDICULARITY) first = Direction::Of(*Argument(0));
    if (!first.isKnown || !second.isKnown) return true;
    // Turns of 90° and -90° both fit; 80° misses by 10°.
    return std::abs(std::abs(Turn(first, second)) - Geo2DPi / 2) <= angularTolerance;
}

// --- parallelity -----------------------------------------------------------------------------------------------------

int DPKExtParallelity::Translate() {
    // Free here still shares a direction, but leaves open which way the objects point.
    const int refused = direction_.Acquire(context_, GetRef(0), GetRef(1), DPKCommonPerp::Free, *this);
    return refused ? refused : RegisterOwned();
}

void DPKExtParallelity::ReleaseInternal() {
    DPKExtConstraint::ReleaseInternal();
    direction_.Release(context_, *this);
}

// Needs a Translate that succeeded, since direction_ is used unchecked.
int DPKExtParallelity::InitFromGeometry() { return direction_->Refresh(); }

bool DPKExtParallelity::IsSatisfied(double, double angularTolerance) {
    const Direction first = Direction::Of(*Argument(0)), second = Direction::Of(*Argument(1));
    if (!first.isKnown || !second.isKnown) return true;
    const double turn = std::abs(Turn(first, second));
    // Lines have no way round here, so turns of 1° and 179° both miss by 1°.
    return std::min(turn, Geo2DPi - turn) <= angularTolerance;
}

void DPKExtParallelity::LeaveToRigidSet(bool left) {
    DPKExtConstraint::LeaveToRigidSet(left);
    direction_->SetLineFlags(left);
}
