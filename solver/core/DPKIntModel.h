// The internal model of a context, and what the core needs to know of its context: tolerances, switches, the abort
// callback, and the words in which the steps of one solve leave remarks for each other. The context derives from it.
//
// External objects enter their internal objects here; the model owns none of them. All that it lists lies in one
// cluster that is never solved: the root of a decomposition is built from it.
#pragma once

#include "solver/core/DPKCommonPerps.h"
#include "solver/core/DPKCoreConstants.h"
#include "solver/core/DPKIntDrag.h"

#include <algorithm>
#include <map>
#include <memory>
#include <utility>
#include <vector>

class DPKCluster;
class DPKDistance;
class DPKIntConstraint;
class DPKIntDependency;
class DPKIntEngConstraint;
class DPKIntGeoObject;
class DPKIntIncidencePointPoint;
class DPKIntLine;
class DPKIntObject;
class DPKIntPoint;
class DPKIntVariable;
class DPKMemberListBase;

// Switches of the decomposition and of cluster solving.
struct DPKSolveOptions {
    bool vDecomposition = true;   // place members in closed form where two constraints fix them
    bool geoComponenting = true;  // take figures apart at points that alone hold them together
    bool clustering = true;       // find rigid parts, in the pass at hand
    bool simplification = true;   // let parts of two objects go again
    bool agClustering = false;    // solve every rigid part numerically
    bool retryFailed = false;     // after a failed pass, one more in which everything is solved together
    bool strictRigidParts = true; // before a numerical solve, freeze what needn't move: free as few objects as will do,
    bool weakRigidParts = true;   // or every object that an unsatisfied constraint touches
};

class DPKIntModel {
public:
    using AbortCallback = int (*)(void* user);

    DPKIntModel(double linearTolerance, double angularTolerance);
    virtual ~DPKIntModel();
    DPKIntModel(const DPKIntModel&) = delete;
    DPKIntModel& operator=(const DPKIntModel&) = delete;

    // --- settings ---
    double LinearTolerance() const { return linearTolerance_; }
    double AngularTolerance() const { return angularTolerance_; }
    double Precision() const { return precision_; }
    void SetPrecision(double precision) { precision_ = precision; }
    const DPKSolveOptions& Options() const { return options_; }
    DPKSolveOptions& Options() { return options_; }

    // --- stopping ---
    // Answers the callback that was there.
    AbortCallback SetAbort(AbortCallback callback, void* user) {
        abortUser_ = user;
        return std::exchange(abort_, callback);
    }
    // Asks the callback. Once it said yes, IsAborted answers true until the next solve begins.
    bool PollAbort();
    bool IsAborted() const { return aborted_; }
    void ClearAborted() { aborted_ = false; }

    // --- remarks of the solve at hand ---
    uint32_t Status() const { return status_; }
    void SetStatusBits(uint32_t bits) { status_ |= bits; }
    void ClearStatusBits(uint32_t bits) { status_ &= ~bits; }
    uint32_t Fallback() const { return fallback_; }
    void SetFallback(uint32_t bits) { fallback_ |= bits; }
    void ClearFallback(uint32_t bits) { fallback_ &= ~bits; }

    // Whether the way in which the model was taken apart leaves it open if a constraint follows from others.
    bool MaySurplusHide() const { return maySurplusHide_; }
    void SetSurplusMayHide(bool may) { maySurplusHide_ = may; }

    // What the steps of the drag at hand have in common.
    DPKIntDrag& Drag() { return drag_; }

    // --- what waits for the next solve ---
    uint32_t Pending() const { return pending_; }
    void SetPending(uint32_t bits) { pending_ |= bits; }
    void ClearPending(uint32_t bits) { pending_ &= ~bits; }
    // Objects were added or removed since the last solve: single changes needn't be told to clusters.
    bool IsStructureChanged() const { return pending_ & DPKPending::Structure; }

    // A number that no other call on this context ever gets: for visits and for everything that must not be taken for
    // an older one at the same address.
    uint64_t NextStamp() { return ++stamp_; }
    // For internal objects, in the order they were made.
    uint32_t NextNumber() { return ++number_; }

    // Counts what DPKIntFigures sorts, all through the life of the model, so that older numbers mean nothing.
    uint32_t NextFigureNumber() { return ++figureNumber_; }

    // Everything that is there now holds.
    void NoteSolved() { solvedNumber_ = number_; }
    bool WasThereWhenSolved(const DPKIntObject& object) const;
    bool WasEverSolved() const { return solvedNumber_ > 0; }

    // The lists of all clusters, by number.
    DPKMemberListBase* MemberList(uint32_t number) const { return memberLists_[number]; }
    uint32_t AddMemberList(DPKMemberListBase* list);
    void RemoveMemberList(uint32_t number) { freeMemberLists_.push_back(number); }

    // --- the model ---
    // Each notes what is pending. The answer is DPKDone or the reason of the refusal.
    int AddIntGeoObject(DPKIntGeoObject* object);
    int AddIntConstraint(DPKIntConstraint* constraint);
    int AddIntEngConstraint(DPKIntEngConstraint* constraint);
    int AddIntVariable(DPKIntVariable* variable);
    int AddIntDependency(DPKIntDependency* dependency);
    int RemoveIntGeoObject(DPKIntGeoObject* object);
    int RemoveIntConstraint(DPKIntConstraint* constraint);
    int RemoveIntEngConstraint(DPKIntEngConstraint* constraint);
    int RemoveIntVariable(DPKIntVariable* variable);
    int RemoveIntDependency(DPKIntDependency* dependency);
    // The same for an object of any kind.
    int AddIntObject(DPKIntObject* object);
    int RemoveIntObject(DPKIntObject* object);
    int ActivateIntVariable(DPKIntVariable* variable);
    int DeactivateIntVariable(DPKIntVariable* variable);

    // Everything above by order of entry. Points that another point stands for, and distances between such points, are
    // not in it.
    DPKCluster* ModelCluster() const { return modelCluster_.get(); }

    // Constraints that the model makes itself, to tie an object that two rigid sets share to the second of them.
    int AddAuxIntConstraint(std::unique_ptr<DPKIntConstraint> constraint);
    void DropAuxIntConstraints();

    // Incidences within one rigid set, whose points are apart until the next root is built.
    void AddSuspendedIncidence(DPKIntIncidencePointPoint* incidence) { suspended_.push_back(incidence); }
    void RemoveSuspendedIncidence(DPKIntIncidencePointPoint* incidence) { std::erase(suspended_, incidence); }
    void ResumeIncidences();

    // The cluster of the default rigid set, which is the frame of the drawing; null before the first root is built.
    DPKCluster* GetFrameCluster() const { return frameCluster_; }
    void SetFrameCluster(DPKCluster* cluster) { frameCluster_ = cluster; }
    // The origin of that frame.
    DPKIntPoint* FramePoint() const { return framePoint_; }
    void SetFramePoint(DPKIntPoint* point);

    // --- distances and directions that several constraints share, one for each pair of external objects ---
    // For this pair in either order, as far as it serves both; null when there is none.
    DPKDistance* FindDistanceEntity(uint32_t first, uint32_t second) const;
    // Null when the two kinds have no distance.
    DPKDistance* CreateDistanceEntity(uint32_t first, uint32_t second);
    void RemoveDistanceEntity(DPKDistance* distance);
    DPKCommonPerps& CommonPerps() { return perpendiculars_; }
    const DPKCommonPerps& CommonPerps() const { return perpendiculars_; }

    // --- external objects by handle, for distances and directions that several constraints share ---
    virtual int32_t GetObjectKind(uint32_t handle) const;
    virtual double GetObjectParam(uint32_t handle, int index) const;
    virtual Geo2DPoint GetObjectPlace(uint32_t handle) const; // of a point or centre
    virtual bool IsInRigidSet(uint32_t handle) const;         // or fixed
    // The point itself, or the centre of a circle or ellipse, or the origin of a curve; null for other kinds.
    virtual DPKIntPoint* GetIntPointOf(uint32_t handle) const;
    // The line that carries a line or segment, or the first axis of an ellipse or curve; null for other kinds.
    virtual DPKIntLine* GetIntLineOf(uint32_t handle) const;
    // The radius of a circle; null for other kinds.
    virtual DPKIntVariable* GetIntRadiusOf(uint32_t handle) const;

private:
    double linearTolerance_;
    double angularTolerance_;
    double precision_;
    DPKSolveOptions options_;
    AbortCallback abort_ = nullptr;
    void* abortUser_ = nullptr;
    bool aborted_ = false;
    uint32_t status_ = 0;
    uint32_t fallback_ = 0;
    uint32_t pending_ = 0;
    bool maySurplusHide_ = false;
    uint32_t number_ = 0;
    uint32_t figureNumber_ = 0;
    uint32_t solvedNumber_ = 0;
    DPKIntDrag drag_;
    uint64_t stamp_ = 0;

    std::vector<DPKMemberListBase*> memberLists_;
    std::vector<uint32_t> freeMemberLists_;
    std::unique_ptr<DPKCluster> modelCluster_;
    std::vector<std::unique_ptr<DPKIntConstraint>> auxConstraints_;
    std::vector<DPKIntIncidencePointPoint*> suspended_;
    using Pair = std::pair<uint32_t, uint32_t>;
    std::map<Pair, std::unique_ptr<DPKDistance>> distances_;
    DPKCommonPerps perpendiculars_{*this};
    DPKCluster* frameCluster_ = nullptr;
    DPKIntPoint* framePoint_ = nullptr;
};
