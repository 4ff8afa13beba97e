#include "solver/core/DPKIntGeoObject.h"

#include "solver/core/DPKCluster.h"

void DPKIntGeoObject::NotifyChanged() {
    for (int i = 0; i < ClusterCount(); ++i) Cluster(i)->MemberChanged(*this);
}

void DPKIntGeoObject::declare(DPKNumericProblem* problem, std::span<const double> start, bool fixed) {
    firstIndex_ = static_cast<int>(problem->VariableCount());
    for (const double value : start) {
        const int index = problem->AddVariable();
        problem->SetStartValue(index, value);
        if (fixed) problem->FixVariable(index, value);
    }
}
