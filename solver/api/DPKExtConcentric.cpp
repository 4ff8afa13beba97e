#include "solver/api/DPKExtConcentric.h"

#include "solver/api/DPKExtGeoObject.h"
#include "solver/core/DPKIntIncidencePointPoint.h"

#include <cmath>

int DPKExtConcentric::Translate() {
    Own(std::make_unique<DPKIntIncidencePointPoint>(&context_, Argument(0)->GetIntPoint(), Argument(1)->GetIntPoint()));
    return RegisterOwned();
}

bool DPKExtConcentric::IsSatisfied(double linearTolerance, double) {
    const DPKExtGeoObject &first = *Argument(0), &second = *Argument(1);
    return std::hypot(first.GetParam(0) - second.GetParam(0), first.GetParam(1) - second.GetParam(1)) <=
           linearTolerance;
}
