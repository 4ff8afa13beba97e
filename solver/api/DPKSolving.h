// What a drawing is solved in, and one try to solve it.
//
// After a structural change the model is laid out as a tree of clusters (DPKDecomposition). It stays as long as objects
// neither come nor go: an edited value only solves again what depends on it. The values that a try finds are carried
// down the tree into the global frame and written back, and then every constraint is judged (DPKWriteBack).
//
// What comes of it all when a try fails is up to DPKRoads.
#pragma once

#include "solver/api/DPKObjectTable.h"
#include "solver/api/DPKSurplus.h"
#include "solver/api/DPKWriteBack.h"
#include "solver/core/DPKCoreConstants.h"
#include "solver/core/Geo2D.h"

#include <memory>
#include <span>
#include <vector>

class DPKArcs;
class DPKCluster;
class DPKDecomposition;
class DPKExtContext;
class DPKIntFigures;
class DPKIntGenericConstraint;

class DPKSolving {
public:
    explicit DPKSolving(DPKExtContext& context);
    ~DPKSolving();

    // --- what changes between solves ---
    // Before an object enters or leaves the model.
    void ForgetStructure();
    void Forget(const DPKExtObject& removed);
    void NoteEdited(const DPKExtGeoObject& object);
    void NoteEdited(const DPKExtConstraint& constraint);
    // The constraint looks at the drawing once more when the next try begins.
    void RefreshBeforeSolve(DPKExtConstraint& constraint);
    bool DidAllHold() const { return !mayAnythingMiss_; }

    // --- a solve: one try or several ---
    void Begin() { isBeginning_ = true; }
    // With the rigid parts that the clustering finds, or without, and without the constraints that are left out.
    int Try(bool clustering, std::span<DPKExtConstraint* const> leftOut, bool forgetChanges = true);
    // The next try begins from the drawing as it was, with other clusters.
    void Restart();
    void End(bool doAllHold);
    // What a try tells in the status.
    static constexpr uint32_t StatusBits = DPKStatus::Satisfied | DPKStatus::Violated | DPKStatus::NoRealSolution |
                                           DPKStatus::CheckFailed | DPKStatus::NotConverged;

    // After a try that failed: the constraints that follow from others.
    const std::vector<DPKExtConstraint*>& FindSurplus();

    // --- for whoever goes on from the last try ---
    DPKCluster& Root() const;
    DPKIntFigures& Figures() const { return *figures_; }
    DPKWriteBack& WriteBack() { return writeBack_; }
    DPKArcs& Arcs();
    // Where the global frame lies, seen from the root.
    Geo2DMotion FramePlacement() const;
    // Every point and line gets its place in the global frame. What needn't move stays.
    void Place(bool doAllHold);
    // Everything is where it was when the solve began.
    void ReturnToDrawing();
    bool HasDependentCurves() const;

private:
    int buildDecomposition(std::span<DPKExtConstraint* const> leftOut);
    void chooseJoints();
    void leaveJoints(const DPKExtObject& removed);
    int refreshEdited();
    void beginFigures();
    int solveRoot();

    DPKExtContext& context_;
    DPKObjectTable& objects_;
    DPKWriteBack writeBack_;

    std::unique_ptr<DPKDecomposition> decomposition_; // null while the structure changes
    std::unique_ptr<DPKIntFigures> figures_;          // of the first tree in which the changes at hand were solved
    std::unique_ptr<DPKArcs> arcs_;                   // null until somebody asks for them
    bool isBeginning_ = false;                        // no try of these changes has solved anything yet
    std::vector<DPKExtConstraint*> joined_;           // those with a joint

    // Since everything held: whether anything may miss by now, and otherwise what has another value.
    bool mayAnythingMiss_ = true;
    std::vector<DPKIntGenericConstraint*> changed_;
    // Constraints on geometry that was edited since the last solve.
    std::vector<DPKExtConstraint*> edited_;

    DPKSurplus surplus_;
};
