#pragma once
// The solver context: the one object behind the opaque pointer of the public interface.
//
// It owns every external object (points, lines, constraints, rigid sets) and gives the application plain handles for
// them. Each external object translates itself into internal objects, which it registers with the internal model that
// this class derives from. ApplyChanges builds a tree of clusters from that model, solves it, places the result in the
// global frame, writes the values back into the external objects and checks them.
//
// Where things are: context_objects.cpp creates, finds and removes objects, context_solve.cpp applies changes,
// context_drag.cpp drags and edits values, context_requests.cpp asks the application about its curves.

#include "solver/api/DPKPublicAPI.h"
#include "solver/api/DPKScriptJournal.h"
#include "solver/api/DPKSlotTable.h"
#include "solver/core/DPKIntModel.h"

#include <array>
#include <memory>
#include <span>
#include <vector>

class DPKArcs;
class DPKCluster;
class DPKDecomposition;
class DPKExtConstraint;
class DPKExtGeoObject;
class DPKExtObject;
class DPKExtRigidSet;
class DPKIntFigures;
class DPKIntGenericConstraint;
class DPKSurplusSearch;
struct DPKObjectData;

// Ways to a solution, in the order in which they are tried: the drawing in rigid parts; the same with constraints on
// the other of their two sides; everything at once; without what follows from other constraints.
enum class DPKRoad { RigidParts, OtherSides, Whole, WithoutSurplus };
inline constexpr std::size_t DPKRoadCount = 4;

class DPKExtContext final : public DPKIntModel {
public:
    DPKExtContext(double linearTolerance, double angularTolerance, DPKRequestCallback callback);
    ~DPKExtContext() override;

    // --- external objects ---
    // An object of any kind from its data; null when the data don't fit the kind or name objects that don't.
    std::unique_ptr<DPKExtObject> CreateObject(const DPKObjectData& data);
    // Registers the object, which translates itself. Answers its handle, or 0 when it was refused and destroyed.
    DPKHandle AddHandle(std::unique_ptr<DPKExtObject> object);
    // The same under a free handle of the caller's choice; 0, or the reason of the refusal.
    int SetHandle(DPKHandle handle, std::unique_ptr<DPKExtObject> object);
    DPKExtObject* GetObject(DPKHandle handle) const { return objects_.Get(handle); }
    DPKExtGeoObject* GetGeoObject(DPKHandle handle) const; // null for constraints, too
    bool IsValidHandle(DPKHandle handle) const { return objects_.Get(handle) != nullptr; }
    // Removes the object and all that can't be without it: its constraints, the segments that end in a point, the
    // polylines that lose a part. A polyline takes its points and segments with it.
    int RemoveObject(DPKHandle handle);

    // An object matches when it is of the kind, or of the family that the filter stands for, and its state holds every
    // bit of the mask.
    int CountObjects(int32_t filter, uint32_t mask) const;
    DPKHandle FirstObject(int32_t filter, uint32_t mask) const;
    DPKHandle NextObject(int32_t filter, uint32_t mask, DPKHandle previous) const;

    int AddRigidSetMember(DPKExtRigidSet& set, DPKHandle member);
    void RemoveRigidSetMember(DPKExtRigidSet& set, DPKHandle member);
    int AddObjectsToRigidSet(DPKHandle set, std::span<const DPKHandle> members);
    int RemoveObjectsFromRigidSet(DPKHandle set, std::span<const DPKHandle> members);

    // The set that is the global frame: everything fixed belongs to it. It has no handle.
    DPKExtRigidSet& DefaultRigidSet() const { return *defaultRigidSet_; }
    DPKIntLine* FrameLineX() const; // the x axis
    DPKIntLine* FrameLineY() const; // the y axis

    // --- solving ---
    int ApplyChanges();
    // How often a road was walked since the context was made.
    int CountWalked(DPKRoad road) const { return walked_[static_cast<std::size_t>(road)]; }
    int MoveObjects(std::span<const DPKHandle> handles, double dx, double dy);
    int ModifyParam(DPKHandle handle, uint32_t index, double value);
    int ObjectModified(DPKHandle handle);
    // Counts solves and the steps of a drag.
    uint32_t SolveNumber() const { return solveNumber_; }
    // The constraint looks at the drawing once more when the next solve begins.
    void RefreshBeforeSolve(DPKExtConstraint& constraint);
    // What belongs to the object has to move, although the solver finds that all holds.
    void NoteMiss(const DPKIntObject& object);
    DPKAbortCallback SetAbortCallback(DPKAbortCallback callback, void* userValue);

    // --- records ---
    // The model as bytes; they stay valid until the next call.
    const std::vector<char>& BuildStream();
    DPKScriptJournal& Journal() { return journal_; }

    // --- curves of the application ---
    // Sends a request about an object; what answers differently than 0 fails.
    int Request(DPKHandle object, int32_t request, void* data);
    bool HasRequestCallback() const { return requestCallback_ != nullptr; }
    // An index of -1 asks for x, y and their first three derivatives at once, 0 to 7 for one of these values. When the
    // application doesn't answer, the outputs are zeros and DPKFallback::Request is set.
    int RequestCurveValue(DPKHandle curve, double parameter, double* values, int index);
    int RequestCurveRange(DPKHandle curve, double& first, double& last, int32_t& flag);
    int RequestCurveReset(DPKHandle curve, double point[2], double direction[2]);
    int RequestPointAndTangent(DPKHandle curve, double parameter, double values[4]);
    // True, once, when a request failed since the last call.
    bool TakeRequestFailure();

    // --- external geometry as the core sees it ---
    int32_t GetObjectKind(uint32_t handle) const override {
        return handle < records_.size() ? records_[handle].kind : 0;
    }
    double GetObjectParam(uint32_t handle, int index) const override;
    DPKIntPoint* GetIntPointOf(uint32_t handle) const override;
    DPKIntLine* GetIntLineOf(uint32_t handle) const override;
    DPKIntVariable* GetIntRadiusOf(uint32_t handle) const override;

private:
    friend class DPKExtObject; // its state is one of the records
    friend class DPKExtGeoObject;
    friend class DPKDecomposition; // visits all objects
    friend class DPKSurplusSearch;

    DPKScriptJournal journal_; // first: its last line tells that the context goes
    std::vector<char> stream_;

    int registerObject(DPKHandle handle, DPKExtObject& object);
    void removeAlone(DPKExtObject& object);
    DPKHandle findFrom(DPKHandle handle, int32_t filter, uint32_t mask) const;
    bool canJoinRigidSet(DPKHandle handle) const;

    // Before an object enters or leaves the model.
    void changeStructure();
    int walkRoads();
    void restart();
    bool isOpen(DPKRoad road);
    int walk(DPKRoad road);
    int changeSides();
    int changeSides(const std::vector<DPKExtConstraint*>& sided);
    int solveWithoutSurplus();
    bool doOthersHold() const;
    void findSurplus();
    void findSurplusAsDrawn();
    void noteSurplus(const DPKSurplusSearch& search);
    void forgetSurplus();
    std::vector<DPKExtConstraint*> collectSided() const;
    // One try: with the rigid parts that the clustering finds, or without.
    int pass(bool clustering, bool forgetChanges = true);
    int buildDecomposition();
    void chooseJoints();
    void leaveJoints(const DPKExtObject& removed);
    DPKCluster& root() const;
    int refreshEdited();
    void moveSegmentsWithEnds();
    void beginFigures();
    bool hasDependentCurves() const;
    int solveRoot();
    Geo2DMotion framePlacement() const;
    void place(bool doAllHold);
    // Gives the geometry its solved values and judges every constraint and rigid set by them; true when all hold.
    // What the solve before has changed is no news any more.
    bool writeBack(bool forgetChanges);
    void writeBackMoving();
    void writeBack(DPKExtGeoObject& object, bool forgetChanges);
    bool holdsAsBefore(const DPKExtConstraint& constraint, bool forgetChanges);
    bool mayHaveMoved(DPKHandle unchanged) const;
    bool judge(DPKExtConstraint& constraint);
    bool judgeRigidSets();
    bool isAnyMovedInVain() const;
    bool isAnyOutOfSight() const;
    void leaveAsDrawn();
    void restoreParams();
    void stayAsDrawn(); // a step of a drag that is no good

    void noteEdited(DPKExtGeoObject& object);
    void noteChanged(const DPKExtConstraint& constraint);
    void beginDrag(std::span<const DPKHandle> handles);
    int follow(double dx, double dy);
    void aimAtHand(double way);
    int moveBy(std::span<const DPKHandle> handles, double dx, double dy);
    std::vector<DPKIntGeoObject*> collectParts(std::span<const DPKHandle> objects) const;
    void keepSizes(std::span<const DPKHandle> shapes, bool keep) const;
    bool isMovingKnown() const;
    void noteMoving();
    int showMoving(const std::vector<DPKHandle>& holding);
    int showAll(int result, const std::vector<DPKHandle>& holding, const Geo2DMotion& way);
    int settle(int result, const std::vector<DPKHandle>& constraints);
    std::vector<DPKHandle> collectHolding() const;
    std::vector<DPKHandle> collectHolding(const std::vector<DPKHandle>& constraints) const;
    bool doHold(const std::vector<DPKHandle>& constraints) const;

    // Visits all objects, geometry, constraints or rigid sets in the order of their handles. Defined with the classes.
    template <typename Object, typename Visit>
    void forEachObject(Visit visit) const;

    DPKSlotTable<DPKExtObject> objects_;
    // What is asked of all objects lies side by side, by handle.
    struct Record {
        int32_t kind = 0;
        uint32_t state = 0;
        uint32_t number = 0;       // counts objects as they came
        uint32_t surplusState = 0; // of a constraint that follows from others, or from which others do
        bool isMoved = false;      // geometry that the next write-back reports as changed, whatever it finds
        bool joinsPoints = false;  // a constraint that makes points one
    };
    std::vector<Record> records_{1};
    std::array<int, 48> counts_{}; // by kind
    std::unique_ptr<DPKExtRigidSet> defaultRigidSet_;

    std::unique_ptr<DPKDecomposition> decomposition_; // null while the structure changes
    std::unique_ptr<DPKIntFigures> figures_;          // of the first tree in which the changes at hand were solved
    bool isBeginning_ = false;                        // no pass of these changes has solved anything yet
    // Since everything held: whether anything may miss by now, and otherwise what has another value.
    bool mayAnythingMiss_ = true;
    std::vector<DPKIntGenericConstraint*> changed_;
    // Constraints on geometry that was edited since the last solve.
    std::vector<DPKExtConstraint*> edited_;
    bool isGeometryEdited_ = false;
    bool areStatesTrue_ = false; // those of constraints, for the geometry as it is
    // What a step of a drag can move, and the constraints on it: the steps after it needn't look at all else.
    struct Moving {
        uint64_t drag = 0; // its number
        std::vector<DPKHandle> geometry, constraints;
    } moving_;
    std::vector<DPKExtConstraint*> leftOut_; // of the pass at hand
    std::vector<DPKExtConstraint*> joined_;  // those with a joint
    std::unique_ptr<DPKArcs> arcs_;          // from a structure's first drag

    // What follows from other constraints: found once for each structure.
    bool isSurplusKnown_ = false;
    bool isAnyInvolved_ = false;
    std::vector<DPKExtConstraint*> surplus_;

    uint32_t solveNumber_ = 1;
    std::vector<DPKHandle> dragged_;                            // in the last drag
    std::vector<std::pair<DPKIntGeoObject*, DPKValues>> begun_; // where several dragged objects were when it began
    Geo2DMotion handWay_;                                       // since then
    uint32_t dragStep_ = 0;                                     // the number of its last step
    bool mayRegroup_ = false;                                   // in the step at hand
    int solveMode_ = FirstPass;
    DPKRoad lastRoad_ = DPKRoad::RigidParts;
    std::array<int, DPKRoadCount> walked_{};
    static constexpr int FirstPass = 1;
    static constexpr int SecondPass = 2;

    DPKRequestCallback requestCallback_;
    DPKAbortCallback abortCallback_ = nullptr;
};
