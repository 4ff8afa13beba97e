#pragma once

#include "solver/api/DPKExtContext.h"
#include "solver/api/DPKExtObject.h"
#include "solver/core/DPKGeometryModel.h"
#include "solver/core/DPKValues.h"
#include "solver/foundation/DPKShortList.h"

#include <vector>

// Geometry: a point, line, circle, ellipse, curve, segment, polyline or rigid set.
//
// Its parameters are what the application sees. The internal objects it is made of lie where the parameters put them,
// until a solve moves them and UpdateFromSolution takes their places over.
//
// It knows the constraints that refer to it and the rigid sets that hold it. There can be several of these: a hinge
// belongs to both bodies it joins, and a fixed object belongs to the global frame beside its own set.
class DPKExtGeoObject : public DPKExtObject, public DPKGeometryModel {
public:
    using DPKExtObject::DPKExtObject;

    void ReleaseInternal() override {}
    bool UpdateFromSolution(double linearTolerance, double angularTolerance) override = 0;

    // As it was when the solve began.
    virtual double GetSavedParam(int /*index*/) const { return DPKNoValue; }
    virtual void RestoreParams() {}
    // Moves or turns the object itself, without asking any constraint. Angles grow counter-clockwise.
    virtual void MoveBy(double dx, double dy) = 0;
    virtual void RotateAbout(double x, double y, double angle) = 0;
    // The unit direction of a line, ellipse or curve; false and (1, 0) for what has none.
    virtual bool GetDirection(double& dx, double& dy) const;

    int GetIntObjectCount() const override { return 0; }
    DPKIntGeoObject* GetIntObject(int /*index*/, bool /*resolve*/) const override { return nullptr; }
    // Where the parameters put that internal object.
    virtual DPKValues GetIntPlace(int /*index*/) const { return {}; }
    // The point, centre or origin; the carrying line or first axis; the radius of a circle. Null for what has none.
    virtual DPKIntPoint* GetIntPoint() const { return nullptr; }
    virtual DPKIntLine* GetIntLine() const { return nullptr; }
    virtual DPKIntVariable* GetRadiusVariable() const { return nullptr; }
    // Radii and the like, which a rigid set keeps as they are.
    virtual std::vector<DPKIntVariable*> GetSizeVariables() const { return {}; }
    void GetMotion(Geo2DMotion& motion) override;

    const DPKShortList<DPKExtConstraint*, 4>& GetConstraints() const { return constraints_; }
    void AttachConstraint(DPKExtConstraint& constraint) { constraints_.push_back(&constraint); }
    void DetachConstraint(DPKExtConstraint& constraint) { constraints_.remove(&constraint); }
    int GetConstraintCount() const override { return static_cast<int>(constraints_.size()); }
    DPKConstraintModel& GetConstraintModel(int index) const override;

    // Geometry that is made of this object and can't be without it: segments of their end points, polylines of both.
    const DPKShortList<DPKExtGeoObject*, 1>& GetDependents() const { return dependents_; }
    void AttachDependent(DPKExtGeoObject& object) { dependents_.push_back(&object); }
    void DetachDependent(DPKExtGeoObject& object) { dependents_.remove(&object); }

    const DPKShortList<DPKExtRigidSet*, 1>& GetRigidSets() const { return rigidSets_; }
    void JoinRigidSet(DPKExtRigidSet& set) { rigidSets_.push_back(&set); }
    void LeaveRigidSet(DPKExtRigidSet& set) { rigidSets_.remove(&set); }
    // By itself, as a part of something that is, or by a point that is one with its own.
    bool IsInRigidSet() const;
    // The sets that hold the object and lie in no other set, each once.
    virtual std::vector<DPKExtRigidSet*> CollectOutermostRigidSets() const;

    void SetMoved() override;

protected:
    // Puts the internal objects where the parameters say, with all points that are merged with them, and tells whoever
    // solved with them.
    void PlaceIntObjects();

private:
    DPKShortList<DPKExtConstraint*, 4> constraints_;
    DPKShortList<DPKExtGeoObject*, 1> dependents_;
    DPKShortList<DPKExtRigidSet*, 1> rigidSets_;
};
