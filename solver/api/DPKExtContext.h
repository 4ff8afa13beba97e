#pragma once
// The solver context: the one object behind the opaque pointer of the public interface.
//
// It owns every external object (points, lines, constraints, rigid sets) and gives the application plain handles for
// them. Each external object translates itself into internal objects, which it registers here; they live together in
// the model cluster. ApplyChanges turns that cluster into a tree of small ones, solves it, places the result in the
// global frame, writes the values back into the external objects and checks them.
//
// The first sections are what the solver core uses. This header names external classes but includes none of them: what
// the core needs of external objects stands in the two small interfaces below.

#include "solver/api/DPKPublicAPI.h"
#include "solver/api/DPKSlotTable.h"

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <unordered_map>
#include <vector>

class DPKCluster;
class DPKClusterType;
class DPKClusterTypes;
class DPKCommonPerp;
class DPKDistance;
class DPKExtConstraint;
class DPKExtCurve;
class DPKExtGeoObject;
class DPKExtObject;
class DPKExtRigidSet;
class DPKIntClustering;
class DPKIntConstraint;
class DPKIntDependency;
class DPKIntEngConstraint;
class DPKIntGeoObject;
class DPKIntIncidencePointPoint;
class DPKIntLine;
class DPKIntObject;
class DPKIntPoint;
class DPKIntVariable;
class DPKModelBuffer;
class DPKScriptJournal;
struct Geo2DMotion;

// Bits of the status word. The low ones are those of DPKGetStatus.
namespace DPKStatus {
inline constexpr uint32_t Satisfied = DPK_STATUS_SATISFIED;
inline constexpr uint32_t Violated = DPK_STATUS_VIOLATED;
inline constexpr uint32_t Rejected = DPK_STATUS_REJECTED;
inline constexpr uint32_t NoRealSolution = DPK_STATUS_NO_REAL_SOLUTION;
inline constexpr uint32_t CheckFailed = DPK_STATUS_CHECK_FAILED;
inline constexpr uint32_t NotConverged = 0x40;
} // namespace DPKStatus

// What happened beside the road during a solve.
namespace DPKFallback {
inline constexpr uint32_t Construction = 1; // a solving block placed something from the present figure: solve again
inline constexpr uint32_t Request = 2;      // the application didn't answer a request; whoever asked clears it
} // namespace DPKFallback

// Switches of the decomposition and of cluster solving, from the environment of the context's creation.
struct DPKSolveOptions {
    bool vDecomposition = true;   // off: DPKNOVD
    bool geoComponenting = true;  // off: DPKNOWD
    bool simplification = true;   // off: DPKNOSMPL
    bool agClustering = false;    // on: DPKAGD
    bool retryFailed = false;     // on: DPKRE
    bool strictRigidParts = true; // first H-rigidification of the general cluster path; off: DPKNOSHR
    bool weakRigidParts = true;   // second one; off: DPKNOWHR
    bool clustering = true;       // set by the pipeline: on in the first pass, off in the second
};

// Three lines, the first two of which mirror each other in the third.
struct DPKSymmIntLines {
    DPKIntLine* first;
    DPKIntLine* second;
    DPKIntLine* axis;
    bool operator==(const DPKSymmIntLines&) const = default;
};

// An external constraint as the core sees it: the user of shared distances and directions, which notes the internal
// constraints that realise it.
class DPKConstraintModel {
public:
    virtual void AddIntConstraint(DPKIntConstraint* constraint) = 0;
    virtual void RemoveIntConstraint(DPKIntConstraint* constraint) = 0;
    virtual void AddIntEngConstraint(DPKIntEngConstraint* constraint) = 0;
    virtual void RemoveIntEngConstraint(DPKIntEngConstraint* constraint) = 0;
    virtual void AddIncidence(DPKIntIncidencePointPoint* incidence) = 0;
    virtual void RemoveIncidence(DPKIntIncidencePointPoint* incidence) = 0;
    // Brings the internal model after the external geometry and the constraint's own value.
    virtual int InitFromGeometry() = 0;

protected:
    ~DPKConstraintModel() = default;
};

// External geometry as the core sees it, when a curve depends on other geometry.
class DPKGeometryModel {
public:
    virtual int GetIntObjectCount() const = 0;
    // With resolve, a point merged with others answers the one that stands for all of them.
    virtual DPKIntGeoObject* GetIntObject(int index, bool resolve) const = 0;
    // Takes the solved values back; true when a parameter changed by more than its threshold.
    virtual bool UpdateFromSolution(double linearTolerance, double angularTolerance) = 0;
    // Where the object's own frame lies in the model, asked anew of the application.
    virtual void GetMotion(Geo2DMotion& motion) = 0;
    // Where that frame lies in a cluster that holds the object.
    virtual void GetMotionFor(Geo2DMotion& motion, DPKCluster& cluster) const = 0;
    // The next write-back reports the object as changed.
    virtual void SetMoved() = 0;
    virtual int GetConstraintCount() const = 0;
    virtual DPKConstraintModel& GetConstraintModel(int index) const = 0;

protected:
    ~DPKGeometryModel() = default;
};

class DPKExtContext {
public:
    DPKExtContext(double linearTolerance, double angularTolerance, DPKRequestCallback callback);
    ~DPKExtContext();
    DPKExtContext(const DPKExtContext&) = delete;
    DPKExtContext& operator=(const DPKExtContext&) = delete;

    // Settings and state that the core reads ------------------------------------------------------------------------
    double LinearTolerance() const { return linearTolerance_; }
    double AngularTolerance() const { return angularTolerance_; }
    double Precision() const { return precision_; }
    void SetPrecision(double precision) { precision_ = precision; }
    const DPKSolveOptions& Options() const { return options_; }

    DPKAbortCallback AbortCallback() const { return abortCallback_; }
    void* AbortUserValue() const { return abortUserValue_; }
    // Asks the abort callback. Once it said yes, IsAborted answers true until the next solve begins.
    bool PollAbort();
    bool IsAborted() const { return aborted_; }

    uint32_t Status() const { return status_; }
    void SetStatusBits(uint32_t bits) { status_ |= bits; }
    void ClearStatusBits(uint32_t bits) { status_ &= ~bits; }
    uint32_t Fallback() const { return fallback_; }
    void SetFallback(uint32_t bits) { fallback_ |= bits; }
    void ClearFallback(uint32_t bits) { fallback_ &= ~bits; }

    // A number that no other call of this context ever gets: for visits, frames and everything that must not be taken
    // for an older one at the same address.
    uint64_t NextStamp() { return ++stamp_; }

    // Objects were added or removed since the last solve: single changes needn't be told to clusters.
    bool IsStructureChanged() const { return structureChanged_; }

    // Internal objects by number: called by the constructor and destructor of DPKIntObject --------------------------
    uint32_t AddIntObject(DPKIntObject* object) { return intObjects_.Add(object); }
    void RemoveIntObject(uint32_t number) { intObjects_.Remove(number); }
    DPKIntObject* GetIntObject(uint32_t number) const { return intObjects_.Get(number); }
    uint32_t IntObjectEnd() const { return intObjects_.End(); }

    // The model: everything that external objects register. The context owns none of it. Answers are 0 or the reason
    // why the object was refused. -----------------------------------------------------------------------------------
    int AddIntGeoObject(DPKIntGeoObject* object);
    int RemoveIntGeoObject(DPKIntGeoObject* object);
    int AddIntVariable(DPKIntVariable* variable);
    int RemoveIntVariable(DPKIntVariable* variable);
    int ActivateIntVariable(DPKIntVariable* variable);
    int DeactivateIntVariable(DPKIntVariable* variable);
    int AddIntConstraint(DPKIntConstraint* constraint);
    int RemoveIntConstraint(DPKIntConstraint* constraint);
    int AddIntEngConstraint(DPKIntEngConstraint* constraint);
    int RemoveIntEngConstraint(DPKIntEngConstraint* constraint);
    int AddIntDependency(DPKIntDependency* dependency);
    int RemoveIntDependency(DPKIntDependency* dependency);
    // Constraints that the context makes itself and owns until the decomposition is dropped.
    int AddAuxIntConstraint(std::unique_ptr<DPKIntConstraint> constraint);
    void DropAuxIntConstraints();

    // Coincident points: one of each class stands for all of them in the model. -------------------------------------
    int MergeCoincidentPoints(DPKIntGeoObject* first, DPKIntGeoObject* second);
    int SplitCoincidentPoints(DPKIntGeoObject* first, DPKIntGeoObject* second);
    // A distance between two points of one class is taken out of the model, and comes back when they part.
    int AbsorbIntConstraint(DPKIntConstraint* constraint);
    int RestoreIntConstraint(DPKIntConstraint* constraint);
    void AddRedundantIncidence(DPKIntIncidencePointPoint* incidence);
    void RemoveRedundantIncidence(DPKIntIncidencePointPoint* incidence);
    bool IsRedundantIncidence(const DPKIntIncidencePointPoint* incidence) const;
    // Points that are kept apart until the next decomposition merges them again.
    void AddSplitIncidence(DPKIntIncidencePointPoint* incidence);
    void RemoveSplitIncidence(DPKIntIncidencePointPoint* incidence);
    bool IsSplitIncidence(const DPKIntIncidencePointPoint* incidence) const;

    // Shared distances and directions, one for each pair of external objects ----------------------------------------
    DPKDistance* CreateDistanceEntity(DPKHandle first, DPKHandle second);
    DPKDistance* FindDistanceEntity(DPKHandle first, DPKHandle second) const;
    void RemoveDistanceEntity(DPKDistance* entity);
    // The direction common to two straight objects; reversed tells that it was made for (second, first).
    DPKCommonPerp* FindCommonPerp(DPKHandle first, DPKHandle second, bool& reversed) const;
    DPKCommonPerp* AddCommonPerp(std::unique_ptr<DPKCommonPerp> perpendicular);
    void RemoveCommonPerp(DPKCommonPerp* perpendicular);

    void AddSymmIntLines(const DPKSymmIntLines& lines) { symmetricLines_.push_back(lines); }
    void RemoveSymmIntLines(const DPKSymmIntLines& lines);
    const std::vector<DPKSymmIntLines>& SymmIntLines() const { return symmetricLines_; }

    // External geometry by handle -----------------------------------------------------------------------------------
    int32_t GetObjectKind(DPKHandle handle) const;
    double GetObjectParam(DPKHandle handle, int index) const;
    // The point itself, or the centre of a circle or ellipse, or the origin of a curve; null for other kinds.
    DPKIntPoint* GetIntPointOf(DPKHandle handle) const;
    // The line that carries a line or segment, or the first axis of an ellipse or curve; null for other kinds.
    DPKIntLine* GetIntLineOf(DPKHandle handle) const;
    // The radius of a circle; null for other kinds.
    DPKIntVariable* GetIntRadiusOf(DPKHandle handle) const;

    // The global frame: two lines through the origin, along x and along y, and the origin ---------------------------
    DPKIntLine* FrameLineX() const { return frameLineX_; }
    DPKIntLine* FrameLineY() const { return frameLineY_; }
    DPKIntPoint* FramePoint() const { return framePoint_; }
    DPKCluster* GetFrameCluster() const;

    // Clusters ------------------------------------------------------------------------------------------------------
    DPKCluster* ModelCluster() const { return modelCluster_.get(); }
    DPKCluster* RootCluster() const { return rootCluster_; }
    // When the root cluster is the old one, it becomes the new one; answers the root before.
    DPKCluster* ReplaceRootCluster(DPKCluster* old, DPKCluster* replacement);
    // The types of clusters and their patterns; one object for the life of the context.
    DPKClusterTypes& ClusterTypes() const { return *clusterTypes_; }
    // The most specific type that accepts the cluster; never null. Defined with the cluster types.
    DPKClusterType* FindClusterType(DPKCluster& cluster) const;
    // A clustering with a step that waits for the next solve.
    void AddClustering(DPKIntClustering* clustering);
    void RemoveClustering(DPKIntClustering* clustering);

    // The application's curves. An index of -1 asks for x, y and their first three derivatives at once, 0 to 7 for one
    // of these values. When the application doesn't answer, the outputs are zeros and DPKFallback::Request is set.
    int RequestCurveValue(DPKHandle curve, double parameter, double* values, int index);
    int RequestCurveRange(DPKHandle curve, double& first, double& last, int32_t& flag);
    int RequestCurveReset(DPKHandle curve, double point[2], double direction[2]);
    int RequestPointAndTangent(DPKHandle curve, double parameter, double values[4]);

    // External objects ==============================================================================================
    // Registers the object, which translates itself. Answers its handle, or 0 when it was refused and destroyed.
    DPKHandle AddHandle(std::unique_ptr<DPKExtObject> object);
    // The same under a handle of the caller's choice; 0, or the reason of the refusal.
    int SetHandle(DPKHandle handle, std::unique_ptr<DPKExtObject> object);
    DPKExtObject* GetObject(DPKHandle handle) const { return objects_.Get(handle); }
    DPKExtGeoObject* GetGeoObject(DPKHandle handle) const;
    DPKExtConstraint* GetConstraint(DPKHandle handle) const;
    bool IsValidHandle(DPKHandle handle) const { return objects_.Get(handle) != nullptr; }
    int RemoveObject(DPKHandle handle);

    int CountObjects(int32_t filter, uint32_t mask) const;
    DPKHandle FirstObject(int32_t filter, uint32_t mask) const;
    DPKHandle NextObject(int32_t filter, uint32_t mask, DPKHandle previous) const;

    int AddRigidSetMember(DPKExtRigidSet& set, DPKHandle member);
    int RemoveRigidSetMember(DPKExtRigidSet& set, DPKHandle member);
    int AddObjectsToRigidSet(DPKHandle set, std::span<const DPKHandle> members);
    int RemoveObjectsFromRigidSet(DPKHandle set, std::span<const DPKHandle> members);
    DPKExtRigidSet& DefaultRigidSet() const { return *defaultRigidSet_; }

    // Solving and editing -------------------------------------------------------------------------------------------
    int ApplyChanges();
    int MoveObjects(std::span<const DPKHandle> handles, double dx, double dy);
    int ModifyParam(DPKHandle handle, uint32_t index, double value);
    int ObjectModified(DPKHandle handle);
    DPKAbortCallback SetAbortCallback(DPKAbortCallback callback, void* userValue);
    DPKRequestCallback RequestCallback() const { return requestCallback_; }

private:
    double linearTolerance_;
    double angularTolerance_;
    double precision_;
    DPKSolveOptions options_;
    DPKRequestCallback requestCallback_;
    DPKAbortCallback abortCallback_ = nullptr;
    void* abortUserValue_ = nullptr;
    bool aborted_ = false;
    uint32_t status_ = 0;
    uint32_t fallback_ = 0;
    uint64_t stamp_ = 0;
    bool structureChanged_ = false;
    bool valuesChanged_ = false;

    DPKSlotTable<DPKIntObject> intObjects_;
    DPKSlotTable<DPKExtObject> objects_;
    std::unique_ptr<DPKClusterTypes> clusterTypes_;
    std::unique_ptr<DPKCluster> modelCluster_;
    DPKCluster* rootCluster_ = nullptr;
    std::unique_ptr<DPKExtRigidSet> defaultRigidSet_;
    DPKIntLine* frameLineX_ = nullptr;
    DPKIntLine* frameLineY_ = nullptr;
    DPKIntPoint* framePoint_ = nullptr;
    std::vector<DPKSymmIntLines> symmetricLines_;
};
