#include "solver/api/DPKExtConcentric.h"

#include "solver/api/DPKExtGeoObject.h"
#include "solver/api/shared_points.h"

#include <cmath>
#include <utility>

int DPKExtConcentric::Translate() { return joinCentres(); }

// The one that less hangs on goes to the other: from there, what is finished needn't come back, which it might do the
// other way round. Where that is equal, as with the ends of two sides, what hangs on the sides decides.
int DPKExtConcentric::joinCentres() {
    if (const int refused = RegisterOwned()) return refused;
    const auto hangsOn = [](const DPKExtGeoObject& object) {
        return object.GetConstraints().size() + object.GetDependents().size();
    };
    const auto hangsBeyond = [&](const DPKExtGeoObject& object) {
        std::size_t count = 0;
        for (const DPKExtGeoObject* other : DPKFindMeeting(context_, object)) count += hangsOn(*other);
        return count;
    };
    const DPKExtGeoObject *going = Argument(0), *staying = Argument(1);
    const std::size_t onGoing = hangsOn(*going), onStaying = hangsOn(*staying);
    if (onGoing > onStaying || (onGoing == onStaying && hangsBeyond(*going) > hangsBeyond(*staying)))
        std::swap(going, staying);
    AddIncidence(incidence_.emplace(&context_, going->GetIntPoint(), staying->GetIntPoint()));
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
