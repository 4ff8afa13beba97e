/*
 * Collects what changes between solves, and in each try solves the drawing, writes the result back
 * and has it judged. ForgetStructure and the NoteEdited methods leave pending bits, edited
 * constraints and changed parts behind. After Begin, a Try builds the tree if the structure
 * changed, refreshes the edited constraints, solves from the root and places the objects. The
 * figures are made in the first try and serve the later ones too. End tells whether everything
 * held, which decides if the next solve may confine itself to the changed parts.
 */
#include "solver/api/DPKSolving.h"

#include "solver/api/DPKArcs.h"
#include "solver/api/DPKDecomposition.h"
#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/api/vanished_sides.h"
#include "solver/core/DPKCommonPerps.h"
#include "solver/core/DPKIntFigures.h"

#include <utility>

DPKSolving::DPKSolving(DPKExtContext& context)
    : context_(context), objects_(context.Objects()), writeBack_(context), surplus_(context) {}

DPKSolving::~DPKSolving() = default;

// Needs a tree, so a Try must have built one since the last ForgetStructure.
DPKCluster& DPKSolving::Root() const { return decomposition_->Root(); }

DPKArcs& DPKSolving::Arcs() {
    if (!arcs_) arcs_ = std::make_unique<DPKArcs>(context_);
    return *arcs_;
}

// --- what changes between solves -------------------------------------------------------------------------------------

void DPKSolving::ForgetStructure() {
    decomposition_.reset();
    surplus_.Forget();
    // Only a beginning solve makes new figures, so Begin has to come before the next Try.
    figures_.reset();
    arcs_.reset();
    context_.SetPending(DPKPending::Structure | DPKPending::Values);
}

void DPKSolving::Forget(const DPKExtObject& removed) {
    leaveJoints(removed);
    std::erase(edited_, &removed);
}

void DPKSolving::NoteEdited(const DPKExtGeoObject& object) {
    // Moved geometry can upset more than a list of changed values would tell, so the next solve
    // looks at everything.
    mayAnythingMiss_ = true;
    if (object.IsInRigidSet()) context_.SetPending(DPKPending::Structure); // the set has another shape
    surplus_.ForgetFigures();
    for (DPKExtConstraint* constraint : object.GetConstraints()) RefreshBeforeSolve(*constraint);
}

// The constraint, and what speaks of the same values.
void DPKSolving::NoteEdited(const DPKExtConstraint& constraint) {
    constexpr std::size_t many = 100; // then the next solve had better look at all
    // Once anything may miss, the list is no longer read, so collecting stops. The size is checked
    // before adding, so the list may grow past the limit once.
    if (mayAnythingMiss_ || changed_.size() > many) {
        mayAnythingMiss_ = true;
        return;
    }
    const auto add = [this](const auto& constraints) {
        changed_.insert(changed_.end(), constraints.begin(), constraints.end());
    };
    add(constraint.GetIntConstraints());
    // A changed value also concerns the constraints that share a variable with this one.
    // Duplicates are not sorted out.
    for (const DPKIntGenericConstraint* part : constraint.GetIntConstraints())
        for (int i = 0; i < part->VariableCount(); ++i) {
            add(part->Variable(i)->Constraints());
            add(part->Variable(i)->EngConstraints());
        }
}

void DPKSolving::RefreshBeforeSolve(DPKExtConstraint& constraint) {
    // The flag keeps a constraint from entering the list twice; refreshEdited lowers it when the
    // list is emptied.
    if (constraint.IsEdited()) return;
    constraint.SetEdited(true);
    edited_.push_back(&constraint);
}

// --- a solve ---------------------------------------------------------------------------------------------------------

int DPKSolving::Try(bool clustering, std::span<DPKExtConstraint* const> leftOut, bool forgetChanges) {
    context_.Options().clustering = clustering;
    if (context_.PollAbort()) return DPKStopped;
    context_.ClearStatusBits(StatusBits);
    if (context_.IsStructureChanged()) {
        // On failure the pending bit stays, so the next try builds the tree again.
        if (const int result = buildDecomposition(leftOut)) return result;
        context_.ClearPending(DPKPending::Structure);
    }
    if (const int result = refreshEdited()) return result;
    // Taken back only here, so a try that fails while building or refreshing leaves the beginning
    // to the next one.
    if (std::exchange(isBeginning_, false)) beginFigures();

    const int result = solveRoot();
    // Geometry that curves depend on has taken its new values already.
    if (result == DPKStopped && HasDependentCurves()) writeBack_.Restore();
    // A try without a solution is still placed and judged, so that the status can tell what is
    // violated. Other failures return here, before anything is placed.
    if (result != DPKDone && result != DPKNotSolved) return result;
    Place(result == DPKDone);
    writeBack_.JudgeAllAnew();
    if (writeBack_.Write(forgetChanges) && !DPKIsAnySideGone(context_)) {
        context_.ClearStatusBits(DPKStatus::Violated);
        context_.SetStatusBits(DPKStatus::Satisfied);
        // With constraints left out, the result holds for the rest only and doesn't count as a
        // solution of the whole drawing.
        if (leftOut.empty()) {
            context_.NoteSolved();
            surplus_.LookAtSolution(*figures_);
        }
    } else {
        context_.ClearStatusBits(DPKStatus::Satisfied);
        context_.SetStatusBits(DPKStatus::Violated | DPKStatus::CheckFailed);
    }
    if (surplus_.IsAnyInvolved()) context_.SetStatusBits(DPKStatus::Rejected);
    context_.ClearPending(~0u);
    // Done means that the try ran to its end; whether the constraints hold is told by the status
    // bits.
    return DPKDone;
}

// The figures stay, and the pending structure makes the next Try build another tree for them.
void DPKSolving::Restart() {
    writeBack_.Restore();
    figures_->NoteDrawing();
    context_.SetPending(DPKPending::Structure | DPKPending::Values);
}

void DPKSolving::End(bool doAllHold) {
    // From a solve in which all held, NoteEdited can collect single changes again.
    mayAnythingMiss_ = !doAllHold;
    changed_.clear();
}

int DPKSolving::buildDecomposition(std::span<DPKExtConstraint* const> leftOut) {
    decomposition_.reset();
    context_.ClearStatusBits(DPKStatus::Rejected);
    context_.SetSurplusMayHide(context_.CommonPerps().MayAnyBeSurplus());
    for (DPKHandle handle = 1; handle < objects_.End(); ++handle)
        if (DPKIsConstraintKind(objects_.KindOf(handle))) objects_.RecordOf(handle).state = 0;
    // In all tries the figures are those of the first.
    if (isBeginning_) {
        mayAnythingMiss_ = true;
        surplus_.Forget();
        figures_.reset();
        chooseJoints();
        figures_ = std::make_unique<DPKIntFigures>(context_);
    }
    // Later trees get null, so the figures remain those of the first.
    decomposition_ = std::make_unique<DPKDecomposition>(context_, leftOut, isBeginning_ ? figures_.get() : nullptr);
    return decomposition_->TakeApart();
}

void DPKSolving::chooseJoints() {
    // Lists the tangencies with a joint, so that leaveJoints needn't search all of them when an
    // object goes.
    joined_.clear();
    for (DPKHandle handle = objects_.First(DPK_TANGENCY, 0); handle; handle = objects_.Next(DPK_TANGENCY, 0, handle)) {
        auto& tangency = static_cast<DPKExtConstraint&>(*objects_.Get(handle));
        tangency.ChooseJoint();
        if (tangency.Joint()) joined_.push_back(&tangency);
    }
}

void DPKSolving::leaveJoints(const DPKExtObject& removed) {
    if (removed.GetKind() != DPK_POINT && removed.GetKind() != DPK_TANGENCY) return;
    const DPKIntPoint* point = context_.GetIntPointOf(removed.GetHandle()); // null of a constraint
    std::erase_if(joined_, [&](DPKExtConstraint* constraint) {
        if (constraint == &removed) return true;
        // When a tangency is removed the point is null, which no joint in the list is, so only the
        // tangency itself is dropped.
        if (constraint->Joint() != point) return false;
        constraint->LeaveJoint();
        return true;
    });
}

int DPKSolving::refreshEdited() {
    // Lines follow their ends before any constraint reads its values from the geometry.
    writeBack_.MoveLinesWithEnds();
    if (!edited_.empty()) context_.CommonPerps().Follow();
    for (DPKExtConstraint* constraint : edited_)
        if (!constraint->IsLeftToRigidSet())
            if (const int refused = constraint->InitFromGeometry()) return refused;
    for (DPKExtConstraint* constraint : std::exchange(edited_, {})) constraint->SetEdited(false);
    return DPKDone;
}

void DPKSolving::beginFigures() {
    // The short list is complete only if everything held after the last solve and no geometry was
    // edited since.
    mayAnythingMiss_ ? figures_->Begin() : figures_->Begin(changed_);
    if (HasDependentCurves()) figures_->NoteDrawing(); // what they depend on is written during the solve
}

bool DPKSolving::HasDependentCurves() const { return !context_.ModelCluster()->Dependencies().empty(); }

int DPKSolving::solveRoot() {
    const int result = Root().Solve();
    if (result == DPKRejected) context_.SetStatusBits(DPKStatus::Rejected);
    // Stopped without an abort by the user means that no solution was found, and Try goes on to
    // place and judge that.
    if (result == DPKStopped && !context_.IsAborted()) return DPKNotSolved;
    return result;
}

const std::vector<DPKExtConstraint*>& DPKSolving::FindSurplus() {
    if (figures_ && !surplus_.IsKnown()) {
        // The figures are swapped for the look at the drawing and swapped back, so whoever goes on
        // from the last try finds them unchanged. Without figures the list is returned as it
        // stands.
        figures_->Swap();
        surplus_.LookAtDrawing();
        figures_->Swap();
    }
    return surplus_.Constraints();
}

// --- after a try -----------------------------------------------------------------------------------------------------

// The cluster of the global frame lies there by itself, so the root is moved back by where the solve put that cluster.
Geo2DMotion DPKSolving::FramePlacement() const {
    // If the solve moved the frame's cluster by 3 to the right, everything is moved by 3 to the
    // left.
    DPKValues frame;
    return Root().GetObjectValues(context_.GetFrameCluster(), &frame) ? Geo2DInverseMotion(&frame.motion)
                                                                      : Geo2DMotion{};
}

void DPKSolving::Place(bool doAllHold) {
    const Geo2DMotion placement = FramePlacement();
    // Curves are computed from places that the solve found: these count, however little they differ from the drawn
    // ones.
    if (doAllHold && HasDependentCurves())
        Root().UpdateMembers(placement);
    else
        figures_->Place(Root(), placement, doAllHold);
}

// Unlike Restart it keeps the tree, which is prepared anew once the drawing has its old values
// back.
void DPKSolving::ReturnToDrawing() {
    writeBack_.Restore();
    Root().PrepareSolve();
}
