#include "solver/api/DPKExtConcentric.h"

#include "solver/api/DPKExtGeoObject.h"

#include <cmath>

int DPKExtConcentric::Translate() { return joinCentres(); }

int DPKExtConcentric::joinCentres() {
    if (const int refused = RegisterOwned()) return refused;
    AddIncidence(incidence_.emplace(&context_, Argument(0)->GetIntPoint(), Argument(1)->GetIntPoint()));
    return incidence_->Apply();
}

void DPKExtConcentric::ReleaseInternal() {
    if (incidence_) incidence_->Release();
    DPKExtConstraint::ReleaseInternal();
}

bool DPKExtConcentric::IsSatisfied(double linearTolerance, double) {
    const DPKExtGeoObject &first = *Argument(0), &second = *Argument(1);
    return std::hypot(first.GetParam(0) - second.GetParam(0), first.GetParam(1) - second.GetParam(1)) <=
           linearTolerance;
}
