/*
 * Turns incidences of points, lines and circles into internal distances and equations, and judges
 * most of them on the application's parameters. A Translate builds its internal objects in place,
 * hands them to Enter and ends by registering them or joining the centres. Variables are built
 * before the objects that point to them. Two lines work differently: they acquire a shared
 * distance, hold its variable at 0, and leave initialising and judging to it.
 */
#include "solver/api/DPKExtIncidence.h"

#include "solver/api/DPKExtLine.h"
#include "solver/api/DPKExtPoint.h"

#include <cmath>

namespace {

constexpr int Radius = 2; // parameter of a circle

// Parameters 0 and 1 are the place of a point and the centre of a circle alike, so one function
// serves both.
double PlaceDistance(const DPKExtGeoObject& a, const DPKExtGeoObject& b) {
    return std::hypot(a.GetParam(0) - b.GetParam(0), a.GetParam(1) - b.GetParam(1));
}

} // namespace

// --- point and line --------------------------------------------------------------------------------------------------

int DPKExtIncidencePointLine::Translate() {
    const DPKExtGeoObject& point = *ArgumentOfKind(DPK_POINT);
    // The arguments come in either order and the carrier may be a segment, so it is found as the
    // one that isn't the point.
    const DPKExtGeoObject& line = Argument(0) == &point ? *Argument(1) : *Argument(0);
    Enter(distance_.emplace(point.GetIntPoint(), line.GetIntLine(), 0.0));
    return RegisterOwned();
}

bool DPKExtIncidencePointLine::IsSatisfied(double linearTolerance, double) {
    const auto* line = static_cast<const DPKExtLine*>(ArgumentOfKind(DPK_LINE));
    if (!line) return true;
    const auto& point = static_cast<const DPKExtPoint&>(*ArgumentOfKind(DPK_POINT));
    double dx, dy;
    line->GetDirection(dx, dy);
    // Cross product of the direction and the way from the line's point: for a line through (0, 0)
    // along (1, 0), the point (5, 3) gives 3 * 1 - 5 * 0 = 3. The sign only tells the side.
    const double offset = (point.GetY() - line->GetParam(1)) * dx - (point.GetX() - line->GetParam(0)) * dy;
    return std::abs(offset) <= linearTolerance;
}

// --- point and circle ------------------------------------------------------------------------------------------------

int DPKExtIncidencePointCircle::Translate() {
    const DPKExtGeoObject &point = *ArgumentOfKind(DPK_POINT), &circle = *ArgumentOfKind(DPK_CIRCLE);
    DPKIntVariable* radius = circle.GetRadiusVariable();
    // A distance can't be negative, so the variable is kept from going there. It starts at the
    // present radius, which already fulfils the equation below.
    Enter(fromCentre_.emplace(&context_, radius->Value(), false))->SetNonNegative(true);
    Enter(distance_.emplace(point.GetIntPoint(), circle.GetIntPoint(), fromCentre_.get()));
    Enter(equation_.emplace(&context_, std::vector{fromCentre_.get(), radius}, DPKEqualForm()));
    return RegisterOwned();
}

bool DPKExtIncidencePointCircle::IsSatisfied(double linearTolerance, double) {
    const DPKExtGeoObject &point = *ArgumentOfKind(DPK_POINT), &circle = *ArgumentOfKind(DPK_CIRCLE);
    return std::abs(PlaceDistance(point, circle) - circle.GetParam(Radius)) <= linearTolerance;
}

// --- two circles -----------------------------------------------------------------------------------------------------

int DPKExtIncidenceCircleCircle::Translate() {
    const DPKExtGeoObject &first = *Argument(0), &second = *Argument(1);
    // A circle paired with itself needs no equation, which would only compare a variable with
    // itself.
    if (&first != &second)
        Enter(equation_.emplace(&context_, std::vector{first.GetRadiusVariable(), second.GetRadiusVariable()},
                                DPKEqualForm()));
    return joinCentres();
}

bool DPKExtIncidenceCircleCircle::IsSatisfied(double linearTolerance, double) {
    const DPKExtGeoObject &first = *Argument(0), &second = *Argument(1);
    return PlaceDistance(first, second) <= linearTolerance &&
           std::abs(first.GetParam(Radius) - second.GetParam(Radius)) <= linearTolerance;
}

// --- two lines -------------------------------------------------------------------------------------------------------

int DPKExtIncidenceLineLine::Translate() {
    // A refusal is passed on before the equation asks for the distance's variable.
    if (const int refused = distance_.Acquire(context_, GetRef(0), GetRef(1), *this)) return refused;
    Enter(equation_.emplace(&context_, std::vector{distance_->Variable()}, DPKEqualForm(), 0));
    return RegisterOwned();
}

void DPKExtIncidenceLineLine::ReleaseInternal() {
    // The equation uses the shared distance's variable, so the constraint's own part is released
    // before the distance.
    DPKExtConstraint::ReleaseInternal();
    distance_.Release(context_, *this);
}

int DPKExtIncidenceLineLine::InitFromGeometry() { return distance_->Translate(); }

bool DPKExtIncidenceLineLine::IsSatisfied(double linearTolerance, double angularTolerance) {
    return distance_->IsSatisfied(linearTolerance, angularTolerance, 0);
}

void DPKExtIncidenceLineLine::LeaveToRigidSet(bool left) {
    DPKExtConstraint::LeaveToRigidSet(left);
    distance_->SetStateFlags(left);
}
