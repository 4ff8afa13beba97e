/*
 * Keeps a circle's outer parameters in step with two internal objects, a centre point and a radius
 * variable. Translate builds them from the parameters, UpdateFromSolution takes a solution back,
 * and ApplyParam passes a single edit inward.
 */
#include "solver/api/DPKExtCircle.h"

int DPKExtCircle::Translate() {
    centre_.emplace(&context_, Geo2DPoint{X(), Y()});
    radius_.emplace(&context_, GetRadius(), false);
    radius_->SetTag(DPKIntVariable::RadiusTag);
    radius_->SetNonNegative(true);
    if (const int refused = context_.AddIntVariable(radius_.get())) return refused;
    return context_.AddIntGeoObject(centre_.get());
}

void DPKExtCircle::ReleaseInternal() {
    context_.RemoveIntVariable(radius_.get());
    context_.RemoveIntGeoObject(centre_.get());
}

bool DPKExtCircle::UpdateFromSolution(double linearTolerance, double) {
    // Read from the representative, because once centres are merged another point may stand for
    // this one.
    const Geo2DPoint& solved = centre_->Representative()->Place();
    const bool xChanged = Take(0, solved.x, 0.1 * linearTolerance);
    const bool yChanged = Take(1, solved.y, 0.1 * linearTolerance);
    const bool radiusChanged = TakeSize(Radius, *radius_, linearTolerance);
    // Combined only here: with the calls inside the ||, a changed x would keep y and the radius
    // from being taken.
    return xChanged || yChanged || radiusChanged;
}

DPKIntGeoObject* DPKExtCircle::GetIntObject(int index, bool resolve) const {
    if (index != 0 || !centre_) return nullptr;
    return resolve ? centre_->Representative() : centre_.get();
}

DPKValues DPKExtCircle::GetIntPlace(int) const { return Geo2DPoint{X(), Y()}; }

void DPKExtCircle::ApplyParam(int index) {
    if (index != Radius) return PlaceIntObjects();
    radius_->SetValue(GetRadius());
    radius_->NotifyChanged();
}
