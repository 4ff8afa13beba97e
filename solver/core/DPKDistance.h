// The distance of two external objects, as one variable that all constraints on the pair share: a distance, an equal
// distance, a mid point. One class for each pair of kinds knows which internal constraints tie the variable to the
// geometry. It exists once for each pair (DPKIntModel::FindDistanceEntity).
#pragma once

#include "solver/core/DPKIntConstraint.h"
#include "solver/core/DPKIntEngConstraint.h"
#include "solver/core/DPKIntIncidencePointPoint.h"
#include "solver/core/DPKIntModel.h"
#include "solver/foundation/DPKInPlace.h"

#include <limits>
#include <memory>

class DPKConstraintModel;

class DPKDistance {
public:
    DPKDistance(DPKIntModel* context, uint32_t first, uint32_t second)
        : context_(context), first_(first), second_(second) {}
    virtual ~DPKDistance() = default;
    DPKDistance(const DPKDistance&) = delete;
    DPKDistance& operator=(const DPKDistance&) = delete;

    // Of the class that fits the kinds of the two objects; null when there is none.
    static std::unique_ptr<DPKDistance> Create(DPKIntModel* context, uint32_t first, uint32_t second);

    // The first user builds the internal model, the last one takes it down. Release after a failed Acquire, too.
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
    // Whether it is measured on one of two sides, the one where the geometry was drawn. Such a distance wants to know
    // the value that it will have: below the least one, the circle reaches through to the other side.
    virtual bool KeepsSide() const { return false; }
    virtual void Expect(double /*value*/) {}
    // Beyond it the variable stands for another distance: at the centre of a circle the way back from it begins.
    virtual double LeastValue() const { return -std::numeric_limits<double>::infinity(); }
    // Measures the geometry as drawn, and tells everybody who solved with the old value. DPKFailed without users.
    int Translate();
    // Of the external objects as they are now.
    virtual bool IsSatisfied(double linearTolerance, double angularTolerance, double value) const = 0;
    // The rigid-set mark of what it is built of.
    virtual void SetStateFlags(int) {}

protected:
    // Building answers why it can't; what was built so far goes with the entity.
    virtual int build() = 0;
    virtual void takeDown();
    virtual double measure() = 0;

    // What a class builds are members of its own.
    int enter(DPKIntGenericConstraint* constraint);
    // Where points are one.
    virtual DPKIntIncidencePointPoint* incidence() const { return nullptr; }

    // Of the external objects as they are now: where one lies, and the unit direction of a line.
    Geo2DPoint pointOf(uint32_t handle) const;
    struct Ray {
        Geo2DPoint start;
        double dx, dy;
        double OffsetOf(const Geo2DPoint& point) const { return (point.y - start.y) * dx - (point.x - start.x) * dy; }
    };
    Ray rayOf(uint32_t line) const;
    double distanceOfPlaces() const;
    bool isLine(uint32_t handle) const;

    DPKIntModel* context_;
    uint32_t first_;
    uint32_t second_;

private:
    int users_ = 0;
    DPKInPlace<DPKIntVariable> variable_;
    DPKShortList<DPKIntGenericConstraint*, 1> constraints_;
};
