// A geometric object of the internal model: point, line or cluster.
//
// It has its own values, which are those the user sees and stay as they are while the model is solved. Each cluster
// that holds it has a record of where the object lies in the cluster's frame.
#pragma once

#include "solver/core/DPKIntObject.h"
#include "solver/core/DPKValues.h"

#include <initializer_list>

class DPKNumericProblem;

class DPKIntGeoObject : public DPKIntObject {
public:
    // Tells every cluster that holds it.
    void NotifyChanged() override;

    const DPKValues& Values() const { return values_; }
    virtual void SetValues(const DPKValues& values) { values_ = values; }
    // Moves values of this kind of object.
    virtual void Transform(DPKValues* values, const Geo2DMotion& motion) const = 0;

    // Whether it isn't drawn: nothing hinges on it, and it doesn't count how far it goes.
    bool IsAuxiliary() const { return isAuxiliary_; }
    void SetAuxiliary() { isAuxiliary_ = true; }

    // --- numerical solving: the unknowns of the problem at hand ---
    virtual int VariableCount() const = 0;
    // Declares them with the given start values; `fixed` makes them known.
    virtual void DeclareVariables(DPKNumericProblem* problem, const DPKValues& start, bool fixed) = 0;
    virtual void SetStartValues(DPKNumericProblem* problem, const DPKValues& start) const = 0;
    // Ties it to a moving frame in which it lies at `values`.
    virtual void AddToProblem(DPKNumericProblem* problem, const DPKValues& values, const DPKCluster& frame) const = 0;
    virtual DPKValues GetProblemValues(const DPKNumericProblem& problem) const = 0;
    virtual void SetTarget(DPKNumericProblem* problem, const DPKValues& target) const = 0;
    bool IsInProblem() const { return firstIndex_ >= 0; }
    int FirstProblemIndex() const { return firstIndex_; }
    void MarkInProblem() { firstIndex_ = 0; } // until it declares its unknowns
    void ResetProblemIndices() { firstIndex_ = -1; }
    void SetFirstProblemIndex(int index) { firstIndex_ = index; }

protected:
    using DPKIntObject::DPKIntObject;

    // One unknown for each value.
    void declare(DPKNumericProblem* problem, const DPKValues& start, bool fixed);
    void setStart(DPKNumericProblem* problem, std::initializer_list<double> values) const;

    DPKValues values_;
    int firstIndex_ = -1; // its unknowns stand one behind the other

private:
    bool isAuxiliary_ = false;
};
