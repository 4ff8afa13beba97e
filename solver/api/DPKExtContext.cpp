/*
 * Ties the outer objects to the solver: it sets up the helpers, takes edits and drags, and starts
 * solves. An edit reaches its object at once but only marks the model as pending; ApplyChanges
 * then solves through roads_, a second time if the edit memory asks for it. Dragging needs a
 * solved model. A change of structure makes the helpers for dragging, edits and solving drop what
 * they keep.
 */
#include "solver/api/DPKExtContext.h"

#include "solver/api/DPKDragging.h"
#include "solver/api/DPKEditMemory.h"
#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/api/DPKRoads.h"
#include "solver/api/DPKSolving.h"
#include "solver/core/DPKIntFigures.h"
#include "solver/core/DPKIntLine.h"

#include <array>
#include <cmath>
#include <cstdlib>

namespace {

// A switch is on as soon as its variable is defined, whatever the value.
bool IsDefined(const char* variable) { return std::getenv(variable) != nullptr; }

} // namespace

DPKExtContext::DPKExtContext(double linearTolerance, double angularTolerance, DPKRequestCallback callback)
    : DPKIntModel(linearTolerance, angularTolerance),
      journal_(linearTolerance, angularTolerance),
      solving_(std::make_unique<DPKSolving>(*this)),
      edits_(std::make_unique<DPKEditMemory>(*this, *solving_)),
      requestCallback_(callback) {
    // The model takes its frame point from this set, and FrameLineX and FrameLineY take their
    // lines from it, so it is made before any other object.
    defaultRigidSet_ = std::make_unique<DPKExtRigidSet>(*this, DPKObjectData{});
    defaultRigidSet_->Translate();
    SetFramePoint(defaultRigidSet_->GetFramePoint());

    DPKSolveOptions& options = Options();
    // Options tested with ! are on until their variable is defined, the others off. Even DPKNOVD=0
    // turns vDecomposition off.
    options.vDecomposition = !IsDefined("DPKNOVD");
    options.geoComponenting = !IsDefined("DPKNOWD");
    options.simplification = !IsDefined("DPKNOSMPL");
    options.agClustering = IsDefined("DPKAGD");
    options.retryFailed = IsDefined("DPKRE");
    options.strictRigidParts = !IsDefined("DPKNOSHR");
    options.weakRigidParts = !IsDefined("DPKNOWHR");
    const char* mode = std::getenv("DPKThread");
    // atoi makes 0 of text that doesn't start with a number.
    roads_ = std::make_unique<DPKRoads>(*this, *solving_, mode ? std::atoi(mode) : DPKRoads::FirstPass);
}

// What refers to other objects goes before them: clusters, then constraints, then geometry and what the model lists.
DPKExtContext::~DPKExtContext() {
    changeStructure();
    std::vector<std::unique_ptr<DPKExtObject>> constraints, geometry;
    // The lists take over ownership of the raw pointers. Handle 0 stands for no object, so the
    // walk ends at 1.
    for (DPKHandle handle = objects_.End(); handle-- > 1;)
        if (DPKExtObject* object = GetObject(handle))
            (object->IsConstraint() ? constraints : geometry).emplace_back(object);
    // Every constraint leaves the internal model while all of them still exist, and only then are
    // they destroyed. The geometry goes last, when its list ends with this function.
    for (const auto& constraint : constraints) constraint->ReleaseInternal();
    constraints.clear();
}

void DPKExtContext::changeStructure() {
    // MoveObjects makes a new one when it is next needed.
    dragging_.reset();
    edits_->Forget();
    solving_->ForgetStructure();
}

DPKIntLine* DPKExtContext::FrameLineX() const { return defaultRigidSet_->GetFrameLineX(); }
DPKIntLine* DPKExtContext::FrameLineY() const { return defaultRigidSet_->GetFrameLineY(); }

// --- solving ---------------------------------------------------------------------------------------------------------

int DPKExtContext::ApplyChanges() {
    edits_->BeginSolve();
    int result = roads_->ApplyChanges();
    if (result != DPKDone) edits_->Forget(); // nobody knows how far it came
    // Without a return the first result stands; otherwise the second run decides, and its failure
    // takes the return back.
    if (!edits_->Return()) return result;
    result = roads_->ApplyChanges();
    if (result != DPKDone) edits_->TakeBackReturn();
    return result;
}

int DPKExtContext::MoveObjects(std::span<const DPKHandle> handles, double dx, double dy) {
    if (Pending() || !Status()) return DPK_REFUSED; // what isn't solved can't be dragged
    // Unusable steps are answered with DPK_OK before anything is touched, so the edit memory and a
    // running drag stay as they are.
    if (!DPKAreUsable(std::array{dx, dy})) return DPK_OK;
    edits_->Forget();
    if (!dragging_) dragging_ = std::make_unique<DPKDragging>(*this, *solving_);
    return dragging_->MoveObjects(handles, dx, dy);
}

int DPKExtContext::ModifyParam(DPKHandle handle, uint32_t index, double value) {
    DPKExtObject* object = GetObject(handle);
    if (!object) return DPK_INVALID_HANDLE;
    if (!std::isfinite(value)) return DPK_REFUSED;
    // Comes before SetParam, while the object still has its old value. Only the first parameter of
    // a constraint is noted; any other edit makes the memory forget.
    object->IsConstraint() && index == 0 ? edits_->NoteValue(handle) : edits_->Forget();
    const int refused = object->SetParam(static_cast<int>(index), value);
    if (object->IsGeometry())
        solving_->NoteEdited(static_cast<const DPKExtGeoObject&>(*object));
    else
        solving_->NoteEdited(static_cast<const DPKExtConstraint&>(*object));
    // A refused value leaves the model as solved as it was.
    if (!refused) SetPending(DPKPending::Values);
    return refused;
}

int DPKExtContext::ObjectModified(DPKHandle handle) {
    const DPKExtObject* object = GetObject(handle);
    if (!object) return DPK_INVALID_HANDLE;
    edits_->Forget();
    if (object->GetKind() == DPK_CURVE) solving_->NoteEdited(static_cast<const DPKExtGeoObject&>(*object));
    SetPending(DPKPending::Values);
    return DPK_OK;
}

// For constraints that read values which may be given after them, such as the radii in a tangency
// of two circles.
void DPKExtContext::RefreshBeforeSolve(DPKExtConstraint& constraint) { solving_->RefreshBeforeSolve(constraint); }

void DPKExtContext::NoteMiss(const DPKIntObject& object) { solving_->Figures().NoteMiss(object); }
