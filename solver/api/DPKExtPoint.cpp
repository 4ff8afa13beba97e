/*
 * Mirrors the application's x and y in one internal point, and reads solved values from its
 * representative, since the point may have been merged with others.
 */
#include "solver/api/DPKExtPoint.h"

int DPKExtPoint::Translate() { return context_.AddIntGeoObject(point_.emplace(&context_, Geo2DPoint{X(), Y()})); }

void DPKExtPoint::ReleaseInternal() { context_.RemoveIntGeoObject(point_.get()); }

bool DPKExtPoint::UpdateFromSolution(double linearTolerance, double) {
    const Geo2DPoint& solved = point_->Representative()->Place();
    const bool xChanged = Take(0, solved.x, linearTolerance);
    const bool yChanged = Take(1, solved.y, 0.1 * linearTolerance);
    // Both coordinates are taken before this test; a short circuit would leave y behind whenever x
    // changed.
    return xChanged || yChanged;
}

DPKIntGeoObject* DPKExtPoint::GetIntObject(int index, bool resolve) const {
    if (index != 0 || !point_) return nullptr;
    return resolve ? point_->Representative() : point_.get();
}

DPKValues DPKExtPoint::GetIntPlace(int) const { return Geo2DPoint{X(), Y()}; }
