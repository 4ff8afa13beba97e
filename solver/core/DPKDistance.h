// The distance of two external objects, as one variable that all constraints on the pair share: a distance, an equal
// distance, a mid point. One class for each pair of kinds knows which internal constraints tie the variable to the
// geometry. It exists once for each pair (DPKIntModel::FindDistanceEntity).
#pragma once

#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntVariable.h"

#include <memory>

class DPKDistance {
public:
    DPKDistance(DPKIntModel* context, uint32_t first, uint32_t second)
        : context_(context), first_(first), second_(second) {}
    virtual ~DPKDistance();
    DPKDistance(const DPKDistance&) = delete;
    DPKDistance& operator=(const DPKDistance&) = delete;

    // The class that fits the kinds of the two objects; null when there is none.
    static std::unique_ptr<DPKDistance> Create(DPKIntModel* context, uint32_t first, uint32_t second);

    // The first user builds the internal model, the last one takes it down.
    int Acquire(DPKConstraintModel& user);
    void Release(DPKConstraintModel& user);
    bool HasUsers() const { return users_ > 0; }

    uint32_t First() const { return first_; }
    uint32_t Second() const { return second_; }
    // Whether it measures something else for the pair the other way round, which then needs an entity of its own.
    virtual bool IsDirected() const { return false; }

    // Null without users.
    DPKIntVariable* Variable() const { return variable_.get(); }
    void SetValue(double value);
    // Measures the geometry as drawn. Tells the variable's equations, so that nothing goes on with the old value.
    int Translate();
    // Of the external objects, as they are now.
    virtual bool IsSatisfied(double linearTolerance, double angularTolerance, double value) const = 0;
    // The rigid-set mark of what it is built of.
    virtual void SetStateFlags(int) {}

protected:
    virtual int build(DPKConstraintModel& user) = 0;
    virtual void takeDown(DPKConstraintModel& user) = 0;
    virtual void measure() = 0;

    DPKIntModel* context_;
    uint32_t first_;
    uint32_t second_;
    std::unique_ptr<DPKIntVariable> variable_;

private:
    int users_ = 0;
};
