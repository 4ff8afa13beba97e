/*
 * Prepares the model for solving as a tree of clusters, and takes that tree apart. The constructor
 * first marks what needs no solving of its own, then builds the clusters of the rigid sets and
 * fills the root with what is still unmarked. TakeApart divides the root by its dependencies and
 * then each plain component by clustering. The marks are kept on the model's own objects, where a
 * state flag that isn't zero keeps a constraint out of the root, so they last as long as this
 * object and the destructor takes them back.
 */
#include "solver/api/DPKDecomposition.h"

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtPolyline.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/core/DPKCluster.h"
#include "solver/core/DPKIntClustering.h"
#include "solver/core/DPKIntDependencyAnalyzer.h"
#include "solver/core/DPKIntFigures.h"
#include "solver/core/DPKIntIncidencePointPoint.h"
#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/core/DPKIntPointsDistance.h"
#include "solver/core/rounded_corners.h"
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

bool HoldsInRigidSet(const DPKExtConstraint& constraint, const DPKExtRigidSet& drawing) {
    if (constraint.GetKind() == DPK_FIXATION || constraint.GetKind() == DPK_CURVE_DEPENDENCY) return false;
    // The set passed in is that of the global frame. A horizontality holds by itself only there,
    // since a body that may turn doesn't keep it, while a distance needs just some set that has
    // both its objects.
    return ConcernsFrame(constraint) ? constraint.IsInRigidSet(drawing) : constraint.GetCommonRigidSet() != nullptr;
}

} // namespace

// --- marks on the model ----------------------------------------------------------------------------------------------

DPKDecomposition::DPKDecomposition(DPKExtContext& context, std::span<DPKExtConstraint* const> leftOut,
                                   DPKIntFigures* figures)
    : context_(context), tree_(&context), root_(tree_.NewCluster(DPKClusterRoot)) {
    leaveFreeSegments(true);
    leaveToRigidSets();
    for (DPKExtConstraint* constraint : leftOut) leave(*constraint);
    // What they share with others stays in the model.
    if (!left_.empty())
        context_.Objects().ForEach<DPKExtConstraint>([](DPKExtConstraint& constraint) {
            if (!constraint.IsLeftToRigidSet()) constraint.LeaveToRigidSet(false);
        });
    findSurplusIncidences();
    buildRigidSets();
    fillRoot(figures);
    DPKMarkRoundedCorners(*root_);
}

DPKDecomposition::~DPKDecomposition() {
    context_.DropAuxIntConstraints();
    context_.CommonPerps().Unseat();
    context_.SetFrameCluster(nullptr);
    context_.DefaultRigidSet().ForgetCluster();
    context_.Objects().ForEach<DPKExtRigidSet>([](DPKExtRigidSet& set) { set.ForgetCluster(); });
    context_.ResumeIncidences();
    // The list has those that this object left, whether for a rigid set or at the caller's wish,
    // so the state can be undone without looking through the sets again.
    for (DPKExtConstraint* constraint : left_) constraint->LeaveToRigidSet(false);
    leaveFreeSegments(false);

    const DPKCluster& model = *context_.ModelCluster();
    for (DPKIntVariable* variable : model.Variables()) {
        variable->SetCurrentActive(variable->DefaultActive());
        variable->SetStateFlags(0);
    }
    // The model outlives this object. A flag that stayed on a constraint would make the next
    // fillRoot pass it by, as if it still lay in a rigid set.
    const auto forget = [](DPKIntGenericConstraint* constraint) {
        constraint->SetEnabled(false);
        constraint->SetStateFlags(0);
    };
    for (DPKIntConstraint* constraint : model.GeoConstraints()) {
        forget(constraint);
        if (constraint->GetKind() == DPKIntKindPointsDistance)
            static_cast<DPKIntPointsDistance*>(constraint)->SetFootLine(nullptr);
    }
    std::for_each(model.EngConstraints().begin(), model.EngConstraints().end(), forget);
}

void DPKDecomposition::leaveFreeSegments(bool left) {
    for (DPKHandle polyline = context_.Objects().First(DPK_POLYLINE, 0); polyline;
         polyline = context_.Objects().Next(DPK_POLYLINE, 0, polyline))
        static_cast<const DPKExtPolyline*>(context_.GetObject(polyline))->LeaveFreeSegments(left);
}

void DPKDecomposition::leave(DPKExtConstraint& constraint) {
    constraint.LeaveToRigidSet(true);
    left_.push_back(&constraint);
}

// Curves that are computed from a member are no members themselves, but move with the set, too.
void DPKDecomposition::leaveThoseOf(const DPKExtGeoObject& object) {
    for (DPKExtConstraint* constraint : object.GetConstraints()) {
        // Reference 0 is the curve that depends on the others. When it is the object itself, going
        // on would visit the same curve again without end, so only a source leads on to its curve.
        if (constraint->GetKind() == DPK_CURVE_DEPENDENCY && constraint->GetRef(0) != object.GetHandle())
            leaveThoseOf(*context_.GetGeoObject(constraint->GetRef(0)));
        // A constraint between two members is met from both sides. The second time it is left
        // already and is skipped, so it isn't listed twice.
        if (constraint->IsLeftToRigidSet() || !HoldsInRigidSet(*constraint, context_.DefaultRigidSet())) continue;
        constraint->SetState(DPK_STATE_ABSORBED);
        leave(*constraint);
    }
}

void DPKDecomposition::leaveToRigidSets() {
    const auto leaveAll = [this](const DPKExtRigidSet& set) {
        for (int i = 0; i < set.GetRefCount(); ++i) leaveThoseOf(*context_.GetGeoObject(set.GetRef(i)));
    };
    leaveAll(context_.DefaultRigidSet());
    context_.Objects().ForEach<DPKExtRigidSet>(leaveAll);
}

// An incidence is surplus when those of older constraints join its points already.
void DPKDecomposition::findSurplusIncidences() {
    std::unordered_map<const DPKIntPoint*, int> numbers;
    DPKGroups joined;
    const auto groupOf = [&](const DPKIntPoint* point) {
        // A new point gets the present count as its number, which is the number of the group that
        // Add then makes for it.
        const auto [known, isNew] = numbers.try_emplace(point, joined.Count());
        if (isNew) joined.Add();
        return joined.Find(known->second);
    };
    for (DPKHandle handle = 1; handle < context_.Objects().End(); ++handle) {
        if (!context_.Objects().RecordOf(handle).joinsPoints) continue;
        for (DPKIntIncidencePointPoint* incidence :
             static_cast<DPKExtConstraint*>(context_.GetObject(handle))->GetIncidences()) {
            const int first = groupOf(incidence->First()), second = groupOf(incidence->Second());
            // The mark is written for applied and other incidences alike, so an old one can't
            // stay. Only applied ones join groups. With A-B, B-C and A-C in this order, the third
            // finds A and C in one group and is surplus.
            incidence->SetSurplus(incidence->IsApplied() && first == second);
            if (incidence->IsApplied()) joined.Join(first, second);
        }
    }
}

// --- the tree --------------------------------------------------------------------------------------------------------

void DPKDecomposition::buildRigidSets() {
    // The frame comes first: what is fixed lies there, whatever else it belongs to.
    root_->AddMember(context_.DefaultRigidSet().BuildCluster(tree_));
    // The frame's cluster exists only after BuildCluster above, and has to be known to the context
    // before it is fetched for seating and before fillRoot tells it from the bodies.
    context_.SetFrameCluster(context_.DefaultRigidSet().GetCluster());
    context_.CommonPerps().Seat(*context_.GetFrameCluster());
    context_.Objects().ForEach<DPKExtRigidSet>([this](DPKExtRigidSet& set) {
        if (set.GetRigidSets().empty()) root_->AddMember(set.BuildCluster(tree_));
    });
}

void DPKDecomposition::fillRoot(DPKIntFigures* figures) {
    const DPKCluster& model = *context_.ModelCluster();
    root_->ReserveFor(model);
    // Bodies are entered before the single objects and the constraints, so that they are there
    // when Join is called. The frame is not entered as a body.
    if (figures)
        for (const DPKCluster* body : root_->Subclusters())
            if (body != context_.GetFrameCluster()) figures->EnterBody(*body);
    DPKVisitAhead(model.GeoObjects(), [&](DPKIntGeoObject* object) {
        // The reach is forgotten for flagged lines as well, and before the constraints are
        // visited: there ReachTo builds it up anew from the points at a distance from the line.
        if (object->GetKind() == DPKIntKindLine) static_cast<DPKIntLine*>(object)->ForgetReach();
        if (!object->StateFlags()) {
            root_->AddMember(object);
            if (figures) figures->Enter(*object);
        }
    });
    // Only the analysis of dependencies looks for variables by themselves.
    const bool areVariablesNeeded = !model.Dependencies().empty();
    const auto addVariables = [&](const DPKIntGenericConstraint& constraint) {
        for (int i = 0; areVariablesNeeded && i < constraint.VariableCount(); ++i)
            root_->AddVariable(constraint.Variable(i));
    };
    // What refers to an object that is left out is left out, too.
    const auto isThere = [this](const DPKIntGeoObject* object) {
        // An object without flags was added to the root just now. A flagged one may still be there
        // as part of a rigid set, and the root is asked for that.
        return !object->StateFlags() || root_->ContainsObject(object);
    };
    DPKVisitAhead(model.GeoConstraints(), [&](DPKIntConstraint* constraint) {
        // The order matters: liesInRigidSet isn't a mere test but marks the constraint and may set
        // its variables, so it is asked before the objects are looked for and not at all for a
        // constraint that is flagged already.
        if (!constraint->StateFlags() && !liesInRigidSet(*constraint) && isThere(constraint->GeoObject(0)) &&
            isThere(constraint->GeoObject(1))) {
            root_->AddConstraint(constraint);
            if (constraint->GetKind() == DPKIntKindPointLineDistance) {
                const auto& distance = static_cast<const DPKIntPointLineDistance&>(*constraint);
                distance.Line()->ReachTo(distance.Point()->Place());
            }
            if (figures) figures->Join(*constraint);
            addVariables(*constraint);
        }
    });
    DPKVisitAhead(model.EngConstraints(), [&](DPKIntEngConstraint* constraint) {
        if (!constraint->StateFlags()) {
            root_->AddEngConstraint(constraint);
            if (figures) figures->Join(*constraint);
            addVariables(*constraint);
        }
    });
    for (DPKIntDependency* dependency : model.Dependencies()) {
        root_->AddDependency(dependency);
        if (figures) figures->Join(*dependency);
    }
}

// What lies between members of one set holds by itself. An unknown that such a constraint measures is known then.
bool DPKDecomposition::liesInRigidSet(DPKIntConstraint& constraint) const {
    const DPKIntGeoObject* first = constraint.GeoObject(0);
    // An object without flags was placed in no set, which settles most of the work before any
    // cluster is searched.
    if (!first->StateFlags()) return false;
    for (int i = 0; i < first->ClusterCount(); ++i) {
        const DPKCluster* set = first->Cluster(i);
        // An object may be in several clusters, as when a point is shared by two bodies. One rigid
        // set that has both objects is enough; two sets with one each are not.
        if (set->State() != DPKClusterRigidSet || !set->HasMember(constraint.GeoObject(1))) continue;
        constraint.SetStateFlags(1);
        if (!constraint.AreVariablesActive()) constraint.UpdateVariables(*set);
        return true;
    }
    return false;
}

int DPKDecomposition::TakeApart() {
    // Curves that depend on other geometry come after it: each component is then taken apart by itself.
    DPKIntDependencyAnalyzer analysis(root_);
    const int result = analysis.Run();
    // The status is set in addition to the result, which still goes back to the caller below.
    if (result == DPKRejected) context_.SetStatusBits(DPKStatus::Rejected);
    // Without an order from the analysis, the root is clustered as one piece.
    if (result == DPKFailed) return takeApart(root_);
    if (result != DPKDone) return result;
    root_ = analysis.Result();
    auto& order = static_cast<DPKSBDependency&>(*root_->Block());
    for (DPKCluster* component : order.PlainClusters()) {
        // The copy is needed because takeApart replaces the pointer it is given, while
        // ReplaceCluster has to be told both the old cluster and the new one.
        DPKCluster* parts = component;
        // A result other than zero ends the work at once. Components before this one are replaced
        // by then, those after it are still whole.
        if (const int refused = takeApart(parts)) return refused;
        order.ReplaceCluster(component, parts);
    }
    return DPKDone;
}

int DPKDecomposition::takeApart(DPKCluster*& cluster) {
    // With clustering switched off the cluster stays in one piece, and this counts as done.
    if (!context_.Options().clustering) {
        context_.SetSurplusMayHide(true);
        return DPKDone;
    }
    DPKIntClustering clustering(cluster);
    const int result = clustering.Run();
    // The caller's pointer changes only on success. After any other result it still refers to the
    // undivided cluster.
    if (result == DPKDone) cluster = clustering.Result();
    return result;
}
