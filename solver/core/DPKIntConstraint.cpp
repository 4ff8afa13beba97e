/*
 * Measures a constraint between its two objects, either at the places that a cluster gives them or
 * as drawn, and passes measured values on to the variables. Residual and UpdateVariables build on
 * Measure, TakeDrawnValue on measureDrawn.
 */
#include "solver/core/DPKIntConstraint.h"

#include "solver/core/DPKCluster.h"

#include <limits>

void DPKIntGenericConstraint::NotifyChanged() {
    for (int i = 0; i < ClusterCount(); ++i) Cluster(i)->MemberChanged(*this);
}

// True for a constraint without variables.
bool DPKIntGenericConstraint::AreVariablesActive() const {
    for (int i = 0; i < VariableCount(); ++i)
        if (!Variable(i)->IsActive()) return false;
    return true;
}

// Changes neither value nor variables when the cluster doesn't place both objects.
bool DPKIntConstraint::UpdateVariables(const DPKCluster& cluster) {
    double value;
    if (!Measure(cluster, &value)) return false;
    SetValue(value);
    for (int i = 0; i < VariableCount(); ++i) Variable(i)->SetCurrentActive(1);
    return true;
}

bool DPKIntConstraint::Measure(const DPKCluster& cluster, double* value) const {
    const DPKIntGeoObject &first = *GeoObject(0), &second = *GeoObject(1);
    DPKValues a, b;
    if (!cluster.GetObjectValues(&first, &a) || !cluster.GetObjectValues(&second, &b)) return false;
    *value = Geo2DObjectsDistance(first.GetKind(), &a, second.GetKind(), &b);
    return true;
}

// Infinity exceeds any finite tolerance, so a constraint that isn't placed doesn't pass for
// satisfied.
double DPKIntConstraint::Residual(const DPKCluster& cluster) const {
    double measured;
    return Measure(cluster, &measured) ? miss(measured) : std::numeric_limits<double>::infinity();
}

double DPKIntConstraint::measureDrawn() const {
    const DPKIntGeoObject &first = *GeoObject(0), &second = *GeoObject(1);
    return Geo2DObjectsDistance(first.GetKind(), &first.Values(), second.GetKind(), &second.Values());
}

// The value is set before the variables notify, so that whoever reacts finds the new one.
void DPKIntConstraint::TakeDrawnValue() {
    SetValue(measureDrawn());
    for (int i = 0; i < VariableCount(); ++i) Variable(i)->NotifyChanged();
}
