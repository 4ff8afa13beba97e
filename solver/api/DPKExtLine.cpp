/*
 * Converts between a line given by a point and a direction and the internal form, a normal (cos,
 * sin) with an offset d from the origin.
 */
#include "solver/api/DPKExtLine.h"

#include <cmath>

int DPKExtLine::Translate() {
    line_.emplace(&context_, GetIntPlace(0).line)->SetDrawnAt({X(), Y()});
    return context_.AddIntGeoObject(line_.get());
}

int DPKExtLine::SetParam(int index, double value) {
    const int refused = DPKExtShape::SetParam(index, value);
    if (line_) line_->SetDrawnAt({X(), Y()});
    return refused;
}

void DPKExtLine::ReleaseInternal() { context_.RemoveIntGeoObject(line_.get()); }

bool DPKExtLine::UpdateFromSolution(double linearTolerance, double angularTolerance) {
    const Geo2DLine solved = line_->Place();
    // The offset is judged where the line was given, not at the origin, which may be far away.
    const Geo2DPoint location{X(), Y()};
    const bool moved = std::abs(Geo2DPointLineDistance(&location, &solved)) >= 0.1 * linearTolerance;
    // Turning the normal back a quarter turn gives the direction. A moved line passes a negative
    // threshold, so that an unchanged direction is taken too.
    const bool turned = TakeDirection(solved.sin, -solved.cos, moved ? -1 : 0.1 * angularTolerance);
    if (!moved && !turned) return false;
    Take(0, solved.cos * solved.d, 0);
    Take(1, solved.sin * solved.d, 0);
    return true;
}

DPKIntGeoObject* DPKExtLine::GetIntObject(int index, bool) const { return index == 0 ? line_.get() : nullptr; }

DPKValues DPKExtLine::GetIntPlace(int) const {
    double dx, dy;
    GetDirection(dx, dy);
    // Through (3, 2) along (1, 0) the normal is (0, 1) and d is 1 * 2 - 0 * 3 = 2.
    return Geo2DLine{{-dy, dx}, dx * Y() - dy * X()};
}
