// Internal constraints: a relation between two points or lines, whose value is given or carried by one or two
// variables, or an equation between variables alone.
//
// Beware of an old name: IsEnabled() answers true for a constraint that is switched OFF, that is left out of the
// equations of its cluster because it is redundant or already solved.
#pragma once

#include "solver/core/DPKIntGeoObject.h"
#include "solver/core/DPKIntVariable.h"

class DPKIntGenericConstraint : public DPKIntObject {
public:
    // Tells every cluster that holds it.
    void NotifyChanged() override;

    virtual int VariableCount() const = 0;
    virtual DPKIntVariable* Variable(int index) const = 0;
    bool AreVariablesActive() const;

    // By how much the places that a cluster gives its objects miss it; infinite when the cluster doesn't place them.
    virtual double Residual(const DPKCluster& cluster) const = 0;
    // The tolerance of the context that fits its kind.
    virtual double Tolerance() const = 0;
    bool IsSatisfied(const DPKCluster& cluster, double tolerance) const { return Residual(cluster) <= tolerance; }
    bool CheckTolerance(const DPKCluster& cluster) const { return IsSatisfied(cluster, Tolerance()); }

    // Whether it holds between the objects as drawn.
    virtual bool HoldsAsDrawn() const = 0;

    // Its equations, between the unknowns that its objects and variables have declared.
    virtual void AddToProblem(DPKNumericProblem* problem) const = 0;
    // Asks memory for what it speaks of.
    virtual void PrefetchArguments() const = 0;

    void SetEnabled(bool switchedOff) { switchedOff_ = switchedOff; }
    bool IsEnabled() const { return switchedOff_; }

protected:
    using DPKIntObject::DPKIntObject;

private:
    bool switchedOff_ = false;
};

class DPKIntConstraint : public DPKIntGenericConstraint {
public:
    // A point that is merged with others answers the one that stands for them.
    virtual DPKIntGeoObject* GeoObject(int index) const = 0;

    // The distance, or the angle from the first line to the second in (-pi, pi].
    virtual double Value() const = 0;
    // What the cluster's places measure to in its stead; false when the cluster doesn't place its objects.
    bool Measure(const DPKCluster& cluster, double* value) const;
    double Residual(const DPKCluster& cluster) const override;
    bool HoldsAsDrawn() const override { return miss(measureDrawn()) <= Tolerance(); }
    // Gives the variables that measure, and makes them known.
    virtual bool UpdateVariables(const DPKCluster& cluster);
    // Takes the value that its objects measure to as drawn, and tells everybody who solved with the old one.
    void TakeDrawnValue();
    virtual void SetValue(double value) = 0;

    // It ties the parts of one thing, which don't move by themselves: the axes of an ellipse to its centre.
    void SetInner() { isInner_ = true; }
    bool IsInner() const { return isInner_; }

protected:
    using DPKIntGenericConstraint::DPKIntGenericConstraint;

    // By how much a measured value misses its own.
    virtual double miss(double measured) const = 0;

    double measureDrawn() const;

    bool isLinked_ = false; // it stands in the lists of its objects and variables

private:
    bool isInner_ = false;
};
