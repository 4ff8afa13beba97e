// Applying changes: from the pending edits to solved, checked geometry.
//
// After a structural change the model is laid out as a tree of clusters: rigid sets first, each a cluster of its own,
// then everything else, taken apart into rigid parts where that can be done. An edited value only solves again what
// depends on it. The values that a solve finds are carried down the tree into the global frame and written back, and
// then every constraint is judged by the written geometry.

#include "solver/api/DPKExtSegment.h"
#include "solver/api/visit_objects.h"
#include "solver/core/DPKCluster.h"
#include "solver/core/DPKClusterTree.h"
#include "solver/core/DPKIntClustering.h"
#include "solver/core/DPKIntDependencyAnalyzer.h"
#include "solver/core/DPKIntIncidencePointPoint.h"
#include "solver/core/visit_ahead.h"
#include "solver/foundation/DPKGroups.h"

#include <algorithm>
#include <unordered_map>

namespace {

// These relate an object to the global frame, so only that frame can take them over.
bool ConcernsFrame(const DPKExtConstraint& constraint) {
    switch (constraint.GetKind()) {
    case DPK_FIXATION:
    case DPK_ANGLE_OX:
    case DPK_HORIZONTALITY:
    case DPK_VERTICALITY:
    case DPK_HORIZONTAL_DISTANCE:
    case DPK_VERTICAL_DISTANCE:
        return true;
    default:
        return false;
    }
}

constexpr uint32_t SolveBits = DPKStatus::Satisfied | DPKStatus::Violated | DPKStatus::NoRealSolution |
                               DPKStatus::CheckFailed | DPKStatus::NotConverged;

} // namespace

int DPKExtContext::ApplyChanges() {
    ClearAborted();
    if (PollAbort()) return DPKStopped;
    if (!Pending()) return DPKDone;
    ++solveNumber_;
    ClearFallback(DPKFallback::Construction);

    int result = DPKDone;
    if (solveMode_ & FirstPass) {
        if (lastPass_ == SecondPass) SetPending(DPKPending::Structure | DPKPending::Values);
        result = pass(true);
        if (result == DPKDone && !(Status() & DPKStatus::Satisfied)) result = changeSides();
        if (result == DPKDone && (Status() & DPKStatus::Satisfied)) {
            lastPass_ = FirstPass;
            return DPKDone;
        }
    }
    // A model that contradicts itself does so on every road.
    if (result == DPKRejected) return DPKDone;
    const bool mayTryWhole =
        (solveMode_ & SecondPass) || Options().retryFailed || (Fallback() & DPKFallback::Construction);
    if (result == DPKStopped || !mayTryWhole) return result;

    if (solveMode_ & FirstPass) {
        restoreParams();
        SetPending(DPKPending::Structure | DPKPending::Values);
    }
    lastPass_ = SecondPass;
    result = pass(false);
    return result == DPKRejected ? DPKDone : result;
}

// A circle touches a line on the side where it was drawn, and equal distances keep their signs. Where that can't be,
// the rest is solved without such constraints first: they begin on the side where it leads.
int DPKExtContext::changeSides() {
    std::vector<DPKExtConstraint*> sided;
    forEachObject<DPKExtConstraint>([&](DPKExtConstraint& constraint) {
        if (constraint.KeepsSide() && !constraint.IsLeftToRigidSet()) sided.push_back(&constraint);
    });
    if (sided.empty()) return DPKDone;

    restoreParams();
    SetPending(DPKPending::Structure | DPKPending::Values);
    leftOut_ = sided;
    int result = pass(true);
    leftOut_.clear();
    SetPending(DPKPending::Structure | DPKPending::Values);
    if (result == DPKDone) {
        if (Status() & DPKStatus::Satisfied)
            for (DPKExtConstraint* constraint : sided) constraint->InitFromGeometry();
        else
            restoreParams();
        result = pass(true, false);
    }
    if (result == DPKStopped) {
        restoreParams();
        ClearStatusBits(SolveBits);
    }
    return result;
}

int DPKExtContext::pass(bool clustering, bool forgetChanges) {
    Options().clustering = clustering;
    if (PollAbort()) return DPKStopped;
    ClearStatusBits(SolveBits);
    if (IsStructureChanged()) {
        if (const int result = buildDecomposition()) return result;
        ClearPending(DPKPending::Structure);
    }
    if (const int result = refreshEdited()) return result;

    const int result = solveRoot();
    // Geometry that curves depend on has taken its new values already.
    if (result == DPKStopped && !ModelCluster()->Dependencies().empty()) restoreParams();
    if (result != DPKDone && result != DPKNotSolved) return result;
    place();
    if (writeBack(forgetChanges)) {
        ClearStatusBits(DPKStatus::Violated);
        SetStatusBits(DPKStatus::Satisfied);
    } else {
        ClearStatusBits(DPKStatus::Satisfied);
        SetStatusBits(DPKStatus::Violated | DPKStatus::CheckFailed);
    }
    ClearPending(~0u);
    return DPKDone;
}

// --- the tree of clusters --------------------------------------------------------------------------------------------

int DPKExtContext::buildDecomposition() {
    dropDecomposition();
    ClearStatusBits(DPKStatus::Rejected);
    buildRoot();

    // Curves that depend on other geometry come after it: each component is then taken apart by itself.
    DPKIntDependencyAnalyzer analysis(root_);
    const int result = analysis.Run();
    if (result == DPKRejected) SetStatusBits(DPKStatus::Rejected);
    if (result == DPKFailed) return takeApart(root_);
    if (result != DPKDone) return result;
    root_ = analysis.Result();
    auto& order = static_cast<DPKSBDependency&>(*root_->Block());
    for (DPKCluster* component : order.PlainClusters()) {
        DPKCluster* parts = component;
        if (const int refused = takeApart(parts)) return refused;
        order.ReplaceCluster(component, parts);
    }
    return DPKDone;
}

// Into rigid parts, where the pass at hand asks for it.
int DPKExtContext::takeApart(DPKCluster*& cluster) {
    if (!Options().clustering) return DPKDone;
    DPKIntClustering clustering(cluster);
    const int result = clustering.Run();
    if (result == DPKDone) cluster = clustering.Result();
    return result;
}

void DPKExtContext::dropDecomposition() {
    const bool isAnythingMarked = tree_ != nullptr;
    DropAuxIntConstraints();
    SetFrameCluster(nullptr);
    defaultRigidSet_->ForgetCluster();
    forEachObject<DPKExtRigidSet>([](DPKExtRigidSet& set) { set.ForgetCluster(); });
    root_ = nullptr;
    tree_.reset();
    ResumeIncidences();
    if (!isAnythingMarked) return;
    const DPKCluster& model = *ModelCluster();
    for (DPKIntVariable* variable : model.Variables()) variable->SetCurrentActive(variable->DefaultActive());
    const auto forget = [](DPKIntGenericConstraint* constraint) {
        constraint->SetActive(false);
        constraint->SetEnabled(false);
        constraint->SetStateFlags(0);
    };
    std::for_each(model.GeoConstraints().begin(), model.GeoConstraints().end(), forget);
    std::for_each(model.EngConstraints().begin(), model.EngConstraints().end(), forget);
}

void DPKExtContext::buildRoot() {
    tree_ = std::make_unique<DPKClusterTree>(this);
    root_ = tree_->NewCluster(DPKClusterRoot);
    const DPKCluster& model = *ModelCluster();
    root_->ReserveFor(model);
    leaveToRigidSets();
    findSurplusIncidences();
    buildRigidSets();

    DPKVisitAhead(model.GeoObjects(), [this](DPKIntGeoObject* object) {
        if (!object->StateFlags()) root_->AddMember(object);
    });
    // Only the analysis of dependencies looks for variables by themselves.
    const bool areVariablesNeeded = !model.Dependencies().empty();
    const auto addVariables = [&](const DPKIntGenericConstraint& constraint) {
        for (int i = 0; areVariablesNeeded && i < constraint.VariableCount(); ++i)
            root_->AddVariable(constraint.Variable(i));
    };
    // What refers to an object that is left out is left out, too.
    const auto isThere = [this](const DPKIntGeoObject* object) {
        return !object->StateFlags() || root_->ContainsObject(object);
    };
    DPKVisitAhead(model.GeoConstraints(), [&](DPKIntConstraint* constraint) {
        if (!constraint->StateFlags() && !liesInRigidSet(*constraint) && isThere(constraint->GeoObject(0)) &&
            isThere(constraint->GeoObject(1))) {
            root_->AddConstraint(constraint);
            addVariables(*constraint);
        }
    });
    DPKVisitAhead(model.EngConstraints(), [&](DPKIntEngConstraint* constraint) {
        if (!constraint->StateFlags()) {
            root_->AddEngConstraint(constraint);
            addVariables(*constraint);
        }
    });
    for (DPKIntDependency* dependency : model.Dependencies()) root_->AddDependency(dependency);
}

void DPKExtContext::leaveToRigidSets() {
    bool isAnyLeft = false;
    for (DPKHandle handle = 1; handle < records_.size(); ++handle) {
        Record& record = records_[handle];
        if (record.kind > DPK_ANY_CONSTRAINT) record.state = 0;
        if (!std::exchange(record.isLeftToRigidSet, false)) continue;
        static_cast<DPKExtConstraint*>(GetObject(handle))->LeaveToRigidSet(false);
        isAnyLeft = true;
    }

    const auto isLeft = [this](const DPKExtConstraint& constraint) {
        if (constraint.GetKind() == DPK_FIXATION) return false;
        return ConcernsFrame(constraint) ? constraint.IsInRigidSet(*defaultRigidSet_)
                                         : constraint.GetCommonRigidSet() != nullptr;
    };
    const auto leaveThoseOf = [&](const DPKExtRigidSet& set) {
        for (int i = 0; i < set.GetRefCount(); ++i)
            for (DPKExtConstraint* constraint : GetGeoObject(set.GetRef(i))->GetConstraints()) {
                if (constraint->IsLeftToRigidSet() || !isLeft(*constraint)) continue;
                constraint->SetState(DPK_STATE_ABSORBED);
                constraint->LeaveToRigidSet(true);
                isAnyLeft = records_[constraint->GetHandle()].isLeftToRigidSet = true;
            }
    };
    leaveThoseOf(*defaultRigidSet_);
    forEachObject<DPKExtRigidSet>(leaveThoseOf);
    for (DPKExtConstraint* constraint : leftOut_) {
        constraint->LeaveToRigidSet(true);
        isAnyLeft = records_[constraint->GetHandle()].isLeftToRigidSet = true;
    }

    // What they share with others stays in the model.
    if (isAnyLeft)
        forEachObject<DPKExtConstraint>([](DPKExtConstraint& constraint) {
            if (!constraint.IsLeftToRigidSet()) constraint.LeaveToRigidSet(false);
        });
}

// An incidence is surplus when those of older constraints join its points already.
void DPKExtContext::findSurplusIncidences() {
    std::unordered_map<const DPKIntPoint*, int> numbers;
    DPKGroups joined;
    const auto groupOf = [&](const DPKIntPoint* point) {
        const auto [known, isNew] = numbers.try_emplace(point, joined.Count());
        if (isNew) joined.Add();
        return joined.Find(known->second);
    };
    for (DPKHandle handle = 1; handle < records_.size(); ++handle) {
        if (!records_[handle].joinsPoints) continue;
        for (DPKIntIncidencePointPoint* incidence :
             static_cast<DPKExtConstraint*>(GetObject(handle))->GetIncidences()) {
            const int first = groupOf(incidence->First()), second = groupOf(incidence->Second());
            incidence->SetSurplus(incidence->IsApplied() && first == second);
            if (incidence->IsApplied()) joined.Join(first, second);
        }
    }
}

void DPKExtContext::buildRigidSets() {
    // The frame comes first: what is fixed lies there, whatever else it belongs to.
    root_->AddMember(defaultRigidSet_->BuildCluster(*tree_));
    SetFrameCluster(defaultRigidSet_->GetCluster());
    forEachObject<DPKExtRigidSet>([this](DPKExtRigidSet& set) {
        if (set.GetRigidSets().empty()) root_->AddMember(set.BuildCluster(*tree_));
    });
}

// What lies between members of one set holds by itself. An unknown that such a constraint measures is known then.
bool DPKExtContext::liesInRigidSet(DPKIntConstraint& constraint) {
    const DPKIntGeoObject* first = constraint.GeoObject(0);
    if (!first->StateFlags()) return false;
    for (int i = 0; i < first->ClusterCount(); ++i) {
        const DPKCluster* set = first->Cluster(i);
        if (set->State() != DPKClusterRigidSet || !set->HasMember(constraint.GeoObject(1))) continue;
        constraint.SetStateFlags(1);
        if (!constraint.AreVariablesActive()) constraint.UpdateVariables(*set);
        return true;
    }
    return false;
}

// --- solving ---------------------------------------------------------------------------------------------------------

int DPKExtContext::refreshEdited() {
    moveSegmentsWithEnds();
    if (isGeometryEdited_) {
        defaultRigidSet_->RefreshCluster();
        forEachObject<DPKExtRigidSet>([](DPKExtRigidSet& set) { set.RefreshCluster(); });
        isGeometryEdited_ = false;
    }
    for (DPKExtConstraint* constraint : edited_)
        if (!constraint->IsLeftToRigidSet())
            if (const int refused = constraint->InitFromGeometry()) return refused;
    for (DPKExtConstraint* constraint : std::exchange(edited_, {})) constraint->SetEdited(false);
    return DPKDone;
}

// A polyline's lines go where its points were moved, or stayed when a solve failed: solved as they stand, they would
// pull the points along.
void DPKExtContext::moveSegmentsWithEnds() {
    if (counts_[DPK_SEGMENT] == 0) return;
    for (DPKHandle handle = 1; handle < records_.size(); ++handle) {
        if (records_[handle].kind != DPK_SEGMENT) continue;
        auto& segment = static_cast<DPKExtSegment&>(*GetObject(handle));
        if (!segment.FollowEnds()) continue;
        for (DPKExtConstraint* constraint : segment.GetConstraints()) RefreshBeforeSolve(*constraint);
    }
}

int DPKExtContext::solveRoot() {
    const int result = root_->Solve();
    if (result == DPKRejected) SetStatusBits(DPKStatus::Rejected);
    if (result == DPKStopped && !IsAborted()) return DPKNotSolved;
    return result;
}

// Every point and line gets its place in the global frame. The cluster of that frame lies there by itself, so the root
// is moved back by where the solve put that cluster.
void DPKExtContext::place() {
    DPKValues frame;
    root_->UpdateMembers(root_->GetObjectValues(GetFrameCluster(), &frame) ? Geo2DInverseMotion(&frame.motion)
                                                                           : Geo2DMotion{});
}

// In one go through the drawing: each constraint is judged when all its objects have their values. Tiny moves aren't
// written back, lest half the drawing seem changed. Where a constraint misses its tolerance for want of them, they are.
bool DPKExtContext::writeBack(bool forgetChanges) {
    bool allHold = true;
    std::vector<DPKExtConstraint*> early; // they speak of objects with higher handles
    forEachObject<DPKExtObject>([&](DPKExtObject& object) {
        if (object.IsGeometry()) return writeBack(static_cast<DPKExtGeoObject&>(object), forgetChanges);
        auto& constraint = static_cast<DPKExtConstraint&>(object);
        for (int i = 0; i < constraint.GetRefCount(); ++i)
            if (constraint.GetRef(i) > constraint.GetHandle()) return early.push_back(&constraint);
        allHold &= judge(constraint, 0);
    });
    for (DPKExtConstraint* constraint : early) allHold &= judge(*constraint, 0);
    allHold &= judgeRigidSets();

    constexpr int rounds = 3; // far from the origin even exact values seem to move
    for (int round = 0; round < rounds && !allHold && writeBackExactly(); ++round) {
        allHold = true;
        forEachObject<DPKExtConstraint>(
            [&](DPKExtConstraint& constraint) { allHold &= judge(constraint, DPK_STATE_CHANGED); });
        allHold &= judgeRigidSets();
    }
    return allHold;
}

void DPKExtContext::writeBack(DPKExtGeoObject& object, bool forgetChanges) {
    Record& record = records_[object.GetHandle()];
    if (forgetChanges) record.state &= ~uint32_t{DPK_STATE_CHANGED};
    const bool isMoved = std::exchange(record.isMoved, false);
    if (object.UpdateFromSolution(LinearTolerance(), AngularTolerance()) || isMoved) record.state = DPK_STATE_CHANGED;
}

bool DPKExtContext::writeBackExactly() {
    constexpr double fineness = 1e-3;
    bool any = false;
    const auto update = [&](const DPKExtObject& referrer) {
        if (referrer.GetState() & DPK_STATE_SATISFIED) return;
        for (int i = 0; i < referrer.GetRefCount(); ++i) {
            DPKExtGeoObject* object = GetGeoObject(referrer.GetRef(i));
            if (!object || !object->UpdateFromSolution(fineness * LinearTolerance(), fineness * AngularTolerance()))
                continue;
            object->SetState(DPK_STATE_CHANGED);
            any = true;
        }
    };
    forEachObject<DPKExtConstraint>([&](DPKExtConstraint& constraint) {
        if (!constraint.IsLeftToRigidSet()) update(constraint);
    });
    forEachObject<DPKExtRigidSet>(update);
    return any;
}

// By the written geometry; the result goes into the state.
bool DPKExtContext::judge(DPKExtConstraint& constraint, uint32_t keptBits) {
    Record& record = records_[constraint.GetHandle()];
    uint32_t state = record.state & keptBits;
    if (record.isLeftToRigidSet) {
        // Between fixed objects there is nothing to solve, but what doesn't fit is told.
        if (!constraint.IsInRigidSet(*defaultRigidSet_)) return true;
        constraint.InitFromGeometry();
        state = DPK_STATE_ABSORBED;
    } else {
        const bool isAnythingSurplus = Status() & DPKStatus::Rejected;
        if (constraint.UpdateFromSolution(LinearTolerance(), AngularTolerance())) state |= DPK_STATE_CHANGED;
        if (isAnythingSurplus && constraint.IsAnyIntConstraintActive()) state |= DPK_STATE_ACTIVE;
        if ((isAnythingSurplus || record.joinsPoints) && constraint.AreAllIntConstraintsSwitchedOff())
            state |= DPK_STATE_ABSORBED;
    }
    const bool holds = constraint.IsSatisfied(LinearTolerance(), AngularTolerance());
    if (!holds && record.isLeftToRigidSet) state |= DPK_STATE_ACTIVE;
    record.state = holds ? state | DPK_STATE_SATISFIED : state;
    return holds;
}

bool DPKExtContext::judgeRigidSets() {
    bool allHold = true;
    forEachObject<DPKExtRigidSet>([&](DPKExtRigidSet& set) {
        uint32_t& state = records_[set.GetHandle()].state;
        const bool holds = set.CheckRigidity(LinearTolerance(), AngularTolerance());
        state = holds ? state | DPK_STATE_SATISFIED : state & ~uint32_t{DPK_STATE_SATISFIED};
        allHold &= holds;
    });
    return allHold;
}

// --- before and after ------------------------------------------------------------------------------------------------

void DPKExtContext::restoreParams() {
    forEachObject<DPKExtGeoObject>([](DPKExtGeoObject& object) { object.RestoreParams(); });
    moveSegmentsWithEnds();
    forEachObject<DPKExtConstraint>([](DPKExtConstraint& constraint) { constraint.InitFromGeometry(); });
}
