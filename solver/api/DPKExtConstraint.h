#pragma once

#include "solver/api/DPKExtContext.h"
#include "solver/api/DPKExtObject.h"
#include "solver/core/DPKConstraintModel.h"
#include "solver/core/DPKIntEngConstraint.h"
#include "solver/foundation/DPKInPlace.h"

#include <algorithm>
#include <memory>
#include <type_traits>
#include <vector>

// A constraint between external objects.
//
// A class of constraints builds its internal model in Translate: it makes variables, internal constraints and
// equations as members of its own, notes them with Enter, and enters them all into the model with RegisterOwned.
// ReleaseInternal of this base then takes them out again. What it shares with others (distances, directions, merged
// points) it acquires in Translate and gives back in its own ReleaseInternal.
//
// To add a class: derive from here, take (DPKExtContext&, const DPKObjectData&) in the constructor, and give it a line
// in constraint_classes.cpp.
class DPKExtConstraint : public DPKExtObject, public DPKConstraintModel {
public:
    DPKExtConstraint(DPKExtContext& context, const DPKObjectData& data);
    ~DPKExtConstraint() override;

    // True when the geometry holds the constraint, judged by the external parameters.
    virtual bool IsSatisfied(double linearTolerance, double angularTolerance) = 0;
    // Segments have no parameters: what is said of one is judged by its line.
    bool DoSegmentsHold() const;
    // Brings the internal variables after the geometry and the constraint's own value.
    int InitFromGeometry() override { return 0; }
    // The same after a solve that began like that has failed.
    virtual int InitForRetry() { return InitFromGeometry(); }

    void ReleaseInternal() override;
    bool UpdateFromSolution(double, double) override { return false; }
    int GetRefCount() const final { return static_cast<int>(references_.size()); }
    DPKHandle GetRef(int index) const final { return index >= 0 && index < GetRefCount() ? references_[index] : 0; }

    // Whether others join all points that it joins.
    bool AreIncidencesSurplus() const;
    const DPKShortList<DPKIntGenericConstraint*, 2>& GetIntConstraints() const { return intConstraints_; }
    // Whether no other constraint can have it as well.
    bool Owns(const DPKIntObject* part) const { return std::find(parts_.begin(), parts_.end(), part) != parts_.end(); }
    const DPKShortList<DPKIntIncidencePointPoint*, 1>& GetIncidences() const { return incidences_; }
    // Whether it holds on two sides, of which it keeps the one that InitFromGeometry finds.
    virtual bool KeepsSide() const { return false; }
    // Whether there are two ways to touch. It goes over to the other one until it looks at the drawing again.
    virtual bool HasOtherContact() const { return false; }
    virtual void TakeOtherContact() {}
    // Two shapes that touch, and a point that lies on both: that is where they touch. Said like that, the place is in
    // the equations twice and each time as a double root, so that the corner comes out a thousand times less exact than
    // the rest. Such a constraint is built to say that the shapes run the same way in their joint, the point.
    virtual DPKIntPoint* Joint() const { return nullptr; }
    // Looks for it again, before a changed structure is solved.
    virtual void ChooseJoint() {}
    // The point goes.
    virtual void LeaveJoint() {}
    // Leaves the constraint to a rigid set that holds all its objects, or takes it back.
    virtual void LeaveToRigidSet(bool left);
    bool IsLeftToRigidSet() const { return leftToRigidSet_; }
    // Waits to be brought after edited geometry.
    bool IsEdited() const { return edited_; }
    void SetEdited(bool edited) { edited_ = edited; }
    // An outermost rigid set that holds every object of the constraint; null when there is none.
    DPKExtRigidSet* GetCommonRigidSet() const;
    bool IsInRigidSet(const DPKExtRigidSet& set) const;

    void AddIntConstraint(DPKIntGenericConstraint* constraint) override { intConstraints_.push_back(constraint); }
    void RemoveIntConstraint(DPKIntGenericConstraint* constraint) override { intConstraints_.remove(constraint); }
    void AddIncidence(DPKIntIncidencePointPoint* incidence) override { incidences_.push_back(incidence); }
    void RemoveIncidence(DPKIntIncidencePointPoint* incidence) override { incidences_.remove(incidence); }

protected:
    // The object under reference i; null when it is no geometry.
    DPKExtGeoObject* Argument(int index) const;
    // The first argument of the kind.
    DPKExtGeoObject* ArgumentOfKind(int32_t kind) const;

    // The internal model that belongs to this constraint alone: variables, auxiliary points and lines, constraints and
    // equations, in an order in which each speaks of earlier ones.
    template <class Object>
    Object* Enter(Object* object) {
        parts_.push_back(object);
        if constexpr (std::is_base_of_v<DPKIntGenericConstraint, Object>) AddIntConstraint(object);
        return object;
    }
    // Enters all of them into the model. Answers 0 or the first refusal.
    int RegisterOwned();
    // After ReleaseInternal, to build another internal model.
    virtual void ForgetParts();

    bool IsTranslated() const { return translated_; }

private:
    DPKShortList<DPKHandle, 2> references_;
    DPKShortList<DPKIntGenericConstraint*, 2> intConstraints_; // own ones and those of what it shares
    DPKShortList<DPKIntIncidencePointPoint*, 1> incidences_;
    DPKShortList<DPKIntObject*, 1> parts_;
    bool translated_ = false;
    bool leftToRigidSet_ = false;
    bool edited_ = false;
};

// A constraint whose internal model has many parts, or a different number each time.
class DPKExtCompoundConstraint : public DPKExtConstraint {
public:
    using DPKExtConstraint::DPKExtConstraint;
    ~DPKExtCompoundConstraint() override;

protected:
    void ForgetParts() override;

    // Enters the object and keeps it.
    template <class Object>
    Object* Own(std::unique_ptr<Object> object) {
        own_.push_back(std::move(object));
        return Enter(static_cast<Object*>(own_.back().get()));
    }

private:
    std::vector<std::unique_ptr<DPKIntObject>> own_;
};
