// A cluster: objects that are solved together and then move as one rigid body.
//
// Clusters form a shallow tree. Each has a frame of its own and holds, for each direct member, a record of where that
// lies in the frame: a point, a line, or for a sub-cluster the motion that carries its frame there. Solving goes from
// the leaves up and writes these records; it never touches the values the user sees. When the root is done,
// UpdateMembers carries the motions down and gives every point and line its new values.
//
// How a cluster is solved: by its block when it has one; a rigid set keeps its shape; all others numerically, with the
// sub-clusters as rigid bodies. It stays solved until something in it changes.
//
// The reference frame tells where a cluster lies in the drawing: the best fit of its solved points to where the user
// sees them. A part that hasn't changed shape thus starts exactly where it is, and one that has starts where the whole
// of it is, whatever became of a single short edge.
#pragma once

#include "solver/core/DPKClusterTree.h"
#include "solver/core/DPKIntConstraint.h"
#include "solver/core/DPKIntDependency.h"
#include "solver/core/DPKIntEngConstraint.h"
#include "solver/core/DPKMemberList.h"
#include "solver/core/DPKStaticBuffer.h"
#include "solver/foundation/DPKNumericProblem.h"

#include <functional>
#include <memory>
#include <span>

class DPKClusterDrag;

class DPKCluster final : public DPKIntGeoObject {
public:
    // The tree is where new clusters of the same decomposition come from (DPKClusterTree::NewCluster); the cluster that
    // only lists the model has none.
    explicit DPKCluster(DPKIntModel* context, DPKClusterState state = DPKClusterRoot, DPKClusterTree* tree = nullptr);
    ~DPKCluster() override;

    DPKIntKind GetKind() const override { return DPKIntKindCluster; }
    DPKClusterTree* Tree() const { return tree_; }
    DPKClusterState State() const { return state_; }

    // --- members ---
    // Adding answers false when the cluster holds it already, removing when it doesn't. Both take constant time.
    bool AddMember(DPKIntGeoObject* object); // a point, a line or a sub-cluster
    bool RemoveMember(DPKIntGeoObject* object);
    bool AddConstraint(DPKIntConstraint* constraint) { return changed(constraints_.Add(constraint)); }
    bool RemoveConstraint(DPKIntConstraint* constraint) { return changed(constraints_.Remove(constraint)); }
    bool AddEngConstraint(DPKIntEngConstraint* constraint) { return changed(engConstraints_.Add(constraint)); }
    bool RemoveEngConstraint(DPKIntEngConstraint* constraint) { return changed(engConstraints_.Remove(constraint)); }
    bool AddVariable(DPKIntVariable* variable) { return changed(variables_.Add(variable)); }
    bool RemoveVariable(DPKIntVariable* variable) { return changed(variables_.Remove(variable)); }
    bool AddDependency(DPKIntDependency* dependency) { return changed(dependencies_.Add(dependency)); }
    bool RemoveDependency(DPKIntDependency* dependency) { return changed(dependencies_.Remove(dependency)); }
    // Makes room for all that the other cluster holds.
    void ReserveFor(const DPKCluster& other);
    // The other cluster takes this one's place wherever this one is a member.
    void ReplaceBy(DPKCluster* cluster);

    const std::vector<DPKCluster*>& Subclusters() const { return subclusters_.Items(); }
    const std::vector<DPKIntGeoObject*>& GeoObjects() const { return geoObjects_.Items(); }
    const std::vector<DPKIntConstraint*>& GeoConstraints() const { return constraints_.Items(); }
    const std::vector<DPKIntEngConstraint*>& EngConstraints() const { return engConstraints_.Items(); }
    const std::vector<DPKIntVariable*>& Variables() const { return variables_.Items(); }
    const std::vector<DPKIntDependency*>& Dependencies() const { return dependencies_.Items(); }

    // A point or line, or a sub-cluster, that is a direct member.
    bool HasMember(const DPKIntGeoObject* object) const {
        return geoObjects_.Holds(object) || subclusters_.Holds(object);
    }
    // The direct member that is the object or contains it at any depth; null when there is none.
    const DPKIntGeoObject* MemberHolding(const DPKIntGeoObject* object) const;
    int SubclusterIndexOf(const DPKIntGeoObject* part) const { return part ? subclusters_.IndexOf(part) : -1; }
    // The number of the member that is or holds the object: geometric objects first, then sub-clusters; -1 for none.
    int MemberIndex(const DPKIntGeoObject* object) const;
    // The place of a constraint in GeoConstraints() or EngConstraints(), -1 when it isn't there.
    int GeoConstraintIndexOf(const DPKIntObject* constraint) const { return constraints_.IndexOf(constraint); }
    int EngConstraintIndexOf(const DPKIntObject* equation) const { return engConstraints_.IndexOf(equation); }
    bool ContainsObject(const DPKIntGeoObject* object) const { return MemberHolding(object) != nullptr; }

    // --- where things lie in this cluster's frame ---
    // The records of the direct members, by their index in GeoObjects() and Subclusters().
    DPKValues& GeoObjectValues(int index) { return geoObjectValues_[index]; }
    const DPKValues& GeoObjectValues(int index) const { return geoObjectValues_[index]; }
    Geo2DMotion& SubclusterValues(int index) { return subclusterValues_[index]; }
    const Geo2DMotion& SubclusterValues(int index) const { return subclusterValues_[index]; }
    // Of an object at any depth; false when the cluster doesn't contain it.
    bool GetObjectValues(const DPKIntGeoObject* object, DPKValues* values) const;
    // The motion from this cluster's frame into the drawing.
    Geo2DMotion GetReferenceFrame() const;

    // --- solving ---
    // Room for the records of all members; Solve does it too.
    void AllocateBuffers();
    // DPKDone, DPKNotSolved, or the answer that made a part of it end the solve (DPKStopped, DPKRejected ...).
    int Solve();
    bool IsSolved() const { return solved_; }
    // Something in it changed: it and every cluster that holds it has to be solved again.
    void NotifyChanged() override;
    void MemberChanged(DPKIntObject& object);
    // Takes the geometry as drawn for the solution, here and in all parts.
    void PrepareSolve();
    // The records become the members' places as drawn.
    void StoreCurrentValues();
    // Gives every point and line of the tree its place, moved from this cluster's frame by `placement`.
    void UpdateMembers(const Geo2DMotion& placement) const;
    // Shows them instead, each with that place.
    using PlaceVisitor = std::function<void(DPKIntGeoObject& object, const DPKValues& place)>;
    void VisitMembers(const Geo2DMotion& placement, const PlaceVisitor& visit) const;

    // Moves the objects by the given motion as far as the constraints let them. DPKDone when they did or nothing moved.
    int MoveObjects(std::span<DPKIntGeoObject* const> objects, const Geo2DMotion& motion);
    // Which has done all that the last call did, and nothing has changed since; null for none.
    const DPKClusterDrag* Drag() const { return isDragAlone_ ? dragging_.get() : nullptr; }

    DPKStaticBuffer* Block() const { return block_.get(); }
    void SetBlock(std::unique_ptr<DPKStaticBuffer> block) { block_ = std::move(block); }

    // --- as a rigid body in the numeric problem of the cluster that holds it ---
    void Transform(DPKValues* values, const Geo2DMotion& motion) const override;
    int VariableCount() const override { return 4; }
    void DeclareVariables(DPKNumericProblem* problem, const DPKValues& start, bool fixed) override;
    void SetStartValues(DPKNumericProblem* problem, const DPKValues& start) const override;
    void AddToProblem(DPKNumericProblem* problem, const DPKValues& values, const DPKCluster& frame) const override;
    DPKValues GetProblemValues(const DPKNumericProblem& problem) const override;
    void SetTarget(DPKNumericProblem*, const DPKValues&) const override {}
    EPMotionIndices ProblemIndices() const { return {firstIndex_, firstIndex_ + 1, firstIndex_ + 2, firstIndex_ + 3}; }

    // Whether the solve heeds a constraint: not one that is switched off, nor, in a rigid part, one whose value is
    // still unknown and follows from the part.
    bool Heeds(const DPKIntGenericConstraint& constraint) const;

private:
    bool changed(bool members) {
        if (members) NotifyChanged();
        return members;
    }
    Geo2DPoint drawnMiddle() const;
    int solveOnce();
    int solveParts();
    int solveNumerically();
    int solvePartially();
    void makeKnown(const std::vector<DPKIntVariable*>& variables);
    void forgetFound();
    void measureUnknowns();
    bool checkOwnConstraints() const;
    bool switchConstraintsOn();

    DPKClusterTree* tree_;
    DPKClusterState state_;
    bool solved_ = false;
    bool failed_ = false;

    DPKMemberList<DPKCluster> subclusters_{this};
    DPKMemberList<DPKIntGeoObject> geoObjects_{this};
    DPKMemberList<DPKIntConstraint> constraints_{this};
    DPKMemberList<DPKIntEngConstraint> engConstraints_{this};
    DPKMemberList<DPKIntVariable> variables_{this};
    DPKMemberList<DPKIntDependency> dependencies_{this};
    std::vector<Geo2DMotion> subclusterValues_;
    std::vector<DPKValues> geoObjectValues_;

    std::vector<DPKIntVariable*> found_; // unknowns that this cluster's solve made known
    std::unique_ptr<DPKStaticBuffer> block_;
    std::unique_ptr<DPKClusterDrag> dragging_;
    bool isDragAlone_ = false;
};
