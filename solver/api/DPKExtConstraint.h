#pragma once

#include "solver/api/DPKExtContext.h"
#include "solver/api/DPKExtObject.h"

#include <initializer_list>
#include <memory>
#include <utility>
#include <vector>

// A constraint between external objects.
//
// A class of constraints builds its internal model in Translate: it makes variables, internal constraints and
// equations, hands them over with Own, and enters them all into the model with RegisterOwned. ReleaseInternal and the
// destructor of this base then take them down again. What it shares with others (distances, directions, merged points)
// it acquires in Translate and gives back in its own ReleaseInternal.
//
// To add a class: derive from here, take (DPKExtContext&, const DPKObjectData&) in the constructor, and give it a line
// in constraint_classes.cpp.
class DPKExtConstraint : public DPKExtObject, public DPKConstraintModel {
public:
    DPKExtConstraint(DPKExtContext& context, const DPKObjectData& data);
    ~DPKExtConstraint() override;

    // True when the geometry holds the constraint, judged by the external parameters.
    virtual bool IsSatisfied(double linearTolerance, double angularTolerance) = 0;
    // Brings the internal variables after the geometry and the constraint's own value.
    int InitFromGeometry() override { return 0; }

    void ReleaseInternal() override;
    bool UpdateFromSolution(double, double) override { return false; }
    int GetRefCount() const override { return static_cast<int>(references_.size()); }
    DPKHandle GetRef(int index) const override;

    // Whether an internal constraint is active after the solve, and whether all of them are switched off as redundant.
    virtual bool IsAnyIntConstraintActive() const;
    virtual bool AreAllIntConstraintsSwitchedOff() const;
    const std::vector<DPKIntIncidencePointPoint*>& GetIncidences() const { return incidences_; }
    // Leaves the constraint to a rigid set that holds all its objects, or takes it back.
    virtual void LeaveToRigidSet(bool left);
    bool IsLeftToRigidSet() const { return leftToRigidSet_; }
    // Waits to be brought after edited geometry.
    bool IsEdited() const { return edited_; }
    void SetEdited(bool edited) { edited_ = edited; }
    // An outermost rigid set that holds every object of the constraint; null when there is none.
    DPKExtRigidSet* GetCommonRigidSet() const;
    bool IsInRigidSet(const DPKExtRigidSet& set) const;

    void AddIntConstraint(DPKIntConstraint* constraint) override { intConstraints_.push_back(constraint); }
    void RemoveIntConstraint(DPKIntConstraint* constraint) override;
    void AddIntEngConstraint(DPKIntEngConstraint* constraint) override { intEngConstraints_.push_back(constraint); }
    void RemoveIntEngConstraint(DPKIntEngConstraint* constraint) override;
    void AddIncidence(DPKIntIncidencePointPoint* incidence) override { incidences_.push_back(incidence); }
    void RemoveIncidence(DPKIntIncidencePointPoint* incidence) override;

protected:
    // The object under reference i; null when it is no geometry.
    DPKExtGeoObject* Argument(int index) const;
    // The first argument of the kind.
    DPKExtGeoObject* ArgumentOfKind(int32_t kind) const;

    // The internal model that belongs to this constraint alone: variables, auxiliary points and lines, constraints and
    // equations. The last two also enter the lists above.
    DPKIntGeoObject* Own(std::unique_ptr<DPKIntGeoObject> object);
    DPKIntVariable* Own(std::unique_ptr<DPKIntVariable> variable);
    DPKIntConstraint* Own(std::unique_ptr<DPKIntConstraint> constraint);
    DPKIntEngConstraint* Own(std::unique_ptr<DPKIntEngConstraint> constraint);
    DPKIntIncidencePointPoint* Own(std::unique_ptr<DPKIntIncidencePointPoint> incidence);
    // The weighted sum of the variables is 0.
    DPKIntEngConstraint* OwnLinearEquation(std::initializer_list<std::pair<double, DPKIntVariable*>> terms);
    // Enters variables, internal constraints and equations into the model and merges the points of the incidences.
    // Answers 0 or the first refusal.
    int RegisterOwned();
    // After ReleaseInternal, to build another internal model.
    void DropOwned();

    bool IsTranslated() const { return translated_; }

private:
    std::vector<DPKHandle> references_;
    std::vector<DPKIntConstraint*> intConstraints_;
    std::vector<DPKIntEngConstraint*> intEngConstraints_;
    std::vector<DPKIntIncidencePointPoint*> incidences_;
    // Destroyed in the order constraints, equations, variables, geometry.
    std::vector<std::unique_ptr<DPKIntGeoObject>> ownGeoObjects_;
    std::vector<std::unique_ptr<DPKIntVariable>> ownVariables_;
    std::vector<std::unique_ptr<DPKIntEngConstraint>> ownEngConstraints_;
    std::vector<std::unique_ptr<DPKIntConstraint>> ownConstraints_;
    std::vector<std::unique_ptr<DPKIntIncidencePointPoint>> ownIncidences_;
    bool translated_ = false;
    bool leftToRigidSet_ = false;
    bool edited_ = false;
};
