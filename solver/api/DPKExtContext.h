#pragma once
// The solver context: the one object behind the opaque pointer of the public interface.
//
// It owns every external object (points, lines, constraints, rigid sets) and gives the application plain handles for
// them. Each external object translates itself into internal objects, which it registers with the internal model that
// this class derives from.
//
// Where things are: context_objects.cpp creates and removes objects, context_requests.cpp asks the application about
// its curves. DPKRoads applies changes: it lets DPKSolving solve the model and give the external objects their new
// values. DPKDragging does the same for the steps of a drag.

#include "solver/api/DPKObjectTable.h"
#include "solver/api/DPKPublicAPI.h"
#include "solver/api/DPKScriptJournal.h"
#include "solver/core/DPKIntModel.h"

#include <algorithm>
#include <memory>
#include <span>
#include <vector>

class DPKDragging;
class DPKEditMemory;
class DPKRoads;
class DPKSolving;
struct DPKObjectData;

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
    DPKExtGeoObject* GetGeoObject(DPKHandle handle) const { return objects_.GetGeometry(handle); }
    bool IsValidHandle(DPKHandle handle) const { return objects_.Get(handle) != nullptr; }
    // Removes the object and all that can't be without it: its constraints, the segments that end in a point, the
    // polylines that lose a part. A polyline takes its points and segments with it.
    int RemoveObject(DPKHandle handle);
    // To find and visit them.
    DPKObjectTable& Objects() { return objects_; }
    const DPKObjectTable& Objects() const { return objects_; }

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
    int MoveObjects(std::span<const DPKHandle> handles, double dx, double dy);
    int ModifyParam(DPKHandle handle, uint32_t index, double value);
    int ObjectModified(DPKHandle handle);
    // Counts solves and the steps of a drag.
    uint32_t SolveNumber() const { return solveNumber_; }
    void BeginStep() {
        ++solveNumber_;
        farthestWay_ = 0;
    }
    // How far anything has gone since then, or a radius has changed.
    double FarthestWay() const { return farthestWay_; }
    void NoteWay(double way) { farthestWay_ = std::max(farthestWay_, way); }
    // The constraint looks at the drawing once more when the next solve begins.
    void RefreshBeforeSolve(DPKExtConstraint& constraint);
    // What belongs to the object has to move, although the solver finds that all holds.
    void NoteMiss(const DPKIntObject& object);
    const DPKRoads& Roads() const { return *roads_; }
    DPKEditMemory& Edits() { return *edits_; }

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
    int32_t GetObjectKind(uint32_t handle) const override { return objects_.KindOf(handle); }
    double GetObjectParam(uint32_t handle, int index) const override;
    Geo2DPoint GetObjectPlace(uint32_t handle) const override;
    bool IsInRigidSet(uint32_t handle) const override;
    DPKIntPoint* GetIntPointOf(uint32_t handle) const override;
    DPKIntLine* GetIntLineOf(uint32_t handle) const override;
    DPKIntVariable* GetIntRadiusOf(uint32_t handle) const override;

private:
    int registerObject(DPKExtObject& object);
    void removeAlone(DPKExtObject& object);
    bool canJoinRigidSet(DPKHandle handle) const;
    // Before an object enters or leaves the model.
    void changeStructure();

    DPKScriptJournal journal_; // first: its last line tells that the context goes
    std::vector<char> stream_;

    DPKObjectTable objects_;
    std::unique_ptr<DPKExtRigidSet> defaultRigidSet_;

    std::unique_ptr<DPKSolving> solving_;
    std::unique_ptr<DPKRoads> roads_;
    std::unique_ptr<DPKEditMemory> edits_;
    std::unique_ptr<DPKDragging> dragging_; // from a structure's first drag
    uint32_t solveNumber_ = 1;
    double farthestWay_ = 0;

    DPKRequestCallback requestCallback_;
};
