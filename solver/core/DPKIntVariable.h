// A number of the internal model: the value of a distance, the radius of a circle, the parameter of a contact.
// An active variable has a known value; an inactive one is an unknown.
#pragma once

#include "solver/core/DPKIntObject.h"

class DPKIntConstraint;
class DPKIntEngConstraint;
class DPKNumericProblem;
struct EPOperand;

class DPKIntVariable : public DPKIntObject {
public:
    DPKIntVariable(DPKIntModel* context, double value, bool active)
        : DPKIntObject(context), value_(value), currentActive_(active), defaultActive_(active) {}

    DPKIntKind GetKind() const override { return DPKIntKindVariable; }
    void NotifyChanged() override;

    double Value() const { return value_; }
    void SetValue(double value) { value_ = value; }

    // The default is what the model says; the current state is what the solve at hand has come to know.
    bool DefaultActive() const { return defaultActive_; }
    bool IsActive() const { return currentActive_ != 0; }
    int CurrentActive() const { return currentActive_; }
    void SetActive(bool active) { defaultActive_ = active, currentActive_ = active; }
    void SetCurrentActive(int active) { currentActive_ = active; }

    // Distances and radii never become negative.
    void SetNonNegative(bool nonNegative) { nonNegative_ = nonNegative; }
    bool IsLength() const { return nonNegative_; }
    // Of several possible steps the numerical solver takes the one that leaves the highest tags alone.
    void SetTag(int tag) { tag_ = tag; }
    static constexpr int RadiusTag = 10;
    // It only helps to say where a shape is touched.
    void SetDerived() { isDerived_ = true; }
    bool IsDerived() const { return isDerived_; }
    // The size of a shape that is dragged: it stays, though the shape may have to lag behind.
    void KeepInDrag(bool keep) { isKeptInDrag_ = keep; }
    bool IsKeptInDrag() const { return isKeptInDrag_; }

    // Who speaks of it.
    const DPKShortList<DPKIntEngConstraint*, 1>& EngConstraints() const { return engConstraints_; }
    void AddEngConstraint(DPKIntEngConstraint* constraint) { engConstraints_.push_back(constraint); }
    void RemoveEngConstraint(DPKIntEngConstraint* constraint) { engConstraints_.remove(constraint); }
    const DPKShortList<DPKIntConstraint*, 1>& Constraints() const { return constraints_; }
    void AddConstraint(DPKIntConstraint* constraint) { constraints_.push_back(constraint); }
    void RemoveConstraint(DPKIntConstraint* constraint) { constraints_.remove(constraint); }

    // --- numerical solving ---
    void DeclareVariables(DPKNumericProblem* problem);
    int ProblemIndex() const { return problemIndex_; }
    void MarkInProblem() { problemIndex_ = 0; } // until it declares its unknown
    void ResetProblemIndices() { problemIndex_ = -1; }
    void SetProblemIndex(int index) { problemIndex_ = index; }
    // Its unknown, or its value when that is known.
    EPOperand Operand() const;

private:
    double value_;
    DPKShortList<DPKIntEngConstraint*, 1> engConstraints_;
    DPKShortList<DPKIntConstraint*, 1> constraints_;
    int problemIndex_ = -1;
    int tag_ = 0;
    int currentActive_;
    bool defaultActive_;
    bool nonNegative_ = false;
    bool isKeptInDrag_ = false;
    bool isDerived_ = false;
};
