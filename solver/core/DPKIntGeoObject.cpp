/*
 * Passes an object's change on to its clusters and gives it a consecutive run of unknowns in a
 * numerical problem.
 */
#include "solver/core/DPKIntGeoObject.h"

#include "solver/core/DPKCluster.h"

void DPKIntGeoObject::NotifyChanged() {
    for (int i = 0; i < ClusterCount(); ++i) Cluster(i)->MemberChanged(*this);
}

void DPKIntGeoObject::declare(DPKNumericProblem* problem, const DPKValues& start, bool fixed) {
    firstIndex_ = static_cast<int>(problem->VariableCount());
    for (int i = 0; i < VariableCount(); ++i) problem->AddVariable();
    // Start values come before fixing, because a fixed unknown is held at the start value read
    // back from the problem.
    SetStartValues(problem, start);
    for (int i = firstIndex_; fixed && i < firstIndex_ + VariableCount(); ++i)
        problem->FixVariable(i, problem->StartValue(i));
}

void DPKIntGeoObject::setStart(DPKNumericProblem* problem, std::initializer_list<double> values) const {
    int index = firstIndex_;
    for (const double value : values) problem->SetStartValue(index++, value);
}
