/*
 * Turns the constraints of a cluster into a numeric problem, and its solution back into records.
 * Both constructors gather the objects that take part, settle which bodies are anchors, and then
 * declare the unknowns and constraints. A drag adds start values, first at the homes of the
 * objects and then at the drawing. Objects carry their problem indices themselves, so the lists of
 * members, nested objects, bodies and variables must stay as they are from declare on: Detach,
 * Attach and the writing of the solution walk through them.
 */
#include "solver/core/DPKClusterProblem.h"

#include "solver/core/DPKClusterSurroundings.h"
#include "solver/core/DPKGCFit.h"
#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPoint.h"
#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/foundation/DPKGroups.h"

#include <algorithm>
#include <limits>

namespace {

// The context is the DPKIntModel that declare hands over together with this function.
int pollAbort(void* context) { return static_cast<DPKIntModel*>(context)->PollAbort(); }

int resultOf(DPKNumericProblem::Result result) {
    switch (result) {
    case DPKNumericProblem::Solved:
        return DPKDone;
    case DPKNumericProblem::Aborted:
        return DPKStopped;
    case DPKNumericProblem::NotConverged:
        // This is the result on which a drag looks further out; an abort or a failure ends its
        // step instead.
        return DPKNotSolved;
    case DPKNumericProblem::Failure:
        break;
    }
    return DPKFailed;
}

} // namespace

DPKClusterProblem::DPKClusterProblem(DPKCluster& cluster)
    : cluster_(cluster), bodyUses_(cluster.Subclusters().size()), isAnchor_(cluster.Subclusters().size()) {
    for (DPKIntConstraint* constraint : cluster.GeoConstraints()) {
        if (!cluster.Heeds(*constraint)) continue;
        constraints_.push_back(constraint);
        gather(constraint->GeoObject(0));
        gather(constraint->GeoObject(1));
        for (int i = 0; i < constraint->VariableCount(); ++i) gather(constraint->Variable(i));
    }
    for (DPKIntEngConstraint* equation : cluster.EngConstraints()) {
        // Between known values there is nothing to solve; whether it holds is checked afterwards.
        if (!cluster.Heeds(*equation) || equation->AreVariablesActive()) continue;
        constraints_.push_back(equation);
        for (int i = 0; i < equation->VariableCount(); ++i) gather(equation->Variable(i));
    }
    // The order matters: the arcs may still raise bodyUses_, chooseAnchors weighs the bodies by
    // it, and declare needs to know the anchors.
    gatherArcs();
    chooseAnchors();
    declare(nullptr);
}

DPKClusterProblem::DPKClusterProblem(DPKCluster& cluster, std::span<DPKIntGeoObject* const> moved,
                                     const DPKClusterSurroundings& around)
    : cluster_(cluster),
      moved_(moved.begin(), moved.end()),
      constraints_(around.Constraints()),
      variables_(around.Variables()),
      bodyUses_(cluster.Subclusters().size()) {
    for (DPKIntVariable* variable : variables_) variable->MarkInProblem();
    for (const DPKIntGenericConstraint* constraint : constraints_) {
        // An equation has no objects, and the cast below would be wrong for it.
        if (constraint->GetKind() == DPKIntKindEquation) continue;
        for (const int i : {0, 1}) gather(static_cast<const DPKIntConstraint*>(constraint)->GeoObject(i));
    }
    for (DPKIntGeoObject* object : moved_) gather(object);
    // Nested objects from this position on come in through arcs or as outermost points, neither
    // dragged nor named by a gathered constraint. The number must be taken before those are
    // gathered.
    const std::size_t tied = nested_.size();
    gatherArcs();
    // The surroundings number the members first and the bodies after them: with 10 members, body 2
    // is 12.
    const int firstBody = static_cast<int>(cluster.GeoObjects().size());
    for (int body = 0; body < static_cast<int>(bodyUses_.size()); ++body)
        isAnchor_.push_back(!around.MayMove(firstBody + body));
    // Needs isAnchor_ complete and the nested objects gathered, as it looks for its pivots among
    // them.
    gatherOutermost();
    declare(&around);
    for (std::size_t i = tied; i < nested_.size(); ++i) // they only tell how open an arc is, or how far a body goes
        for (const int coordinate : {0, 1}) problem_->SetDerived(nested_[i].object->FirstProblemIndex() + coordinate);
    // Comes after declare, which gives the points the problem indices used here.
    letPointsRest();
    cluster_.Context()->Drag().Remember(cluster_, constraints_.size(), {}, *problem_);
    beginAtHome();
}

// The drag may have begun before this problem was posed.
void DPKClusterProblem::beginAtHome() {
    DPKIntDrag& drag = cluster_.Context()->Drag();
    for (const int body : bodies_) {
        // The motion of a body at home is found by a least squares fit, from the places of its
        // members in the body to their homes.
        DPKGCFit fit;
        cluster_.Subclusters()[body]->VisitMembers({}, [&](const DPKIntGeoObject& object, const DPKValues& own) {
            const DPKValues& home = drag.HomeOf(object);
            if (object.GetKind() == DPKIntKindPoint)
                fit.AddPoint(own.point, home.point);
            else
                fit.AddLine(own.line, home.line, 1);
        });
        cluster_.Subclusters()[body]->SetStartValues(problem_.get(), fit.Motion({}));
    }
    for (const DPKIntGeoObject* object : members_) object->SetStartValues(problem_.get(), drag.HomeOf(*object));
    for (const Nested& nested : nested_) nested.object->SetStartValues(problem_.get(), drag.HomeOf(*nested.object));
    for (const DPKIntVariable* variable : variables_)
        problem_->SetStartValue(variable->ProblemIndex(), drag.HomeOf(*variable));
    // The start values must be the homes at this call. Restart then replaces them by the present
    // drawing, so the drag counts from its beginning while the solving starts from where things
    // are.
    problem_->BeginDragHere();
    Restart();
}

DPKClusterProblem::~DPKClusterProblem() {
    if (!isDetached_) letGo(); // otherwise they may be gone
}

// A line gives way before the points on it do: who drags one end of it doesn't mean the other.
void DPKClusterProblem::letPointsRest() {
    for (const DPKIntGenericConstraint* constraint : constraints_) {
        if (constraint->GetKind() != DPKIntKindPointLineDistance) continue;
        const auto& distance = static_cast<const DPKIntPointLineDistance&>(*constraint);
        if (distance.AreVariablesActive() && distance.Value() != 0) continue; // it lies beside the line
        const DPKIntPoint* point = distance.Point();
        // Points inside a sub-cluster are left out, as their holder is the body and not the point
        // itself. A dragged point is left out too, since it has to follow the hand.
        if (cluster_.MemberHolding(point) == point && std::ranges::find(moved_, point) == moved_.end())
            problem_->SetResting(point->ProblemIndices());
    }
}

void DPKClusterProblem::Detach() {
    // Without this a second Detach would append to the old indices, and Attach would hand out
    // stale ones.
    indices_.clear();
    for (const DPKIntGeoObject* object : members_) indices_.push_back(object->FirstProblemIndex());
    for (const Nested& nested : nested_) indices_.push_back(nested.object->FirstProblemIndex());
    for (const int body : bodies_) indices_.push_back(cluster_.Subclusters()[body]->FirstProblemIndex());
    for (const DPKIntVariable* variable : variables_) indices_.push_back(variable->ProblemIndex());
    // Only now, as this wipes the indices that were just saved.
    letGo();
    isDetached_ = true;
}

// Reads the indices in the order in which Detach wrote them: with 2 members and 1 nested object,
// indices_[3] belongs to the first body. Any change to one of the four orders must be made in both
// methods. No other problem may hold the same objects at this time.
void DPKClusterProblem::Attach() {
    const int* index = indices_.data();
    for (DPKIntGeoObject* object : members_) object->SetFirstProblemIndex(*index++);
    for (const Nested& nested : nested_) nested.object->SetFirstProblemIndex(*index++);
    for (const int body : bodies_) cluster_.Subclusters()[body]->SetFirstProblemIndex(*index++);
    for (DPKIntVariable* variable : variables_) variable->SetProblemIndex(*index++);
    isDetached_ = false;
}

void DPKClusterProblem::letGo() {
    for (DPKIntGeoObject* object : members_) object->ResetProblemIndices();
    for (const Nested& nested : nested_) nested.object->ResetProblemIndices();
    for (const int body : bodies_) cluster_.Subclusters()[body]->ResetProblemIndices();
    for (DPKIntVariable* variable : variables_) variable->ResetProblemIndices();
}

void DPKClusterProblem::gather(DPKIntGeoObject* object) {
    // The mark keeps out duplicates, so callers may pass an object as often as constraints name
    // it.
    if (object->IsInProblem()) return;
    const DPKIntGeoObject* holder = cluster_.MemberHolding(object);
    // Without a holder the object lies outside this cluster and takes no part.
    if (!holder) return;
    object->MarkInProblem();
    if (holder == object) {
        members_.push_back(object);
    } else {
        const int body = cluster_.SubclusterIndexOf(holder);
        nested_.push_back({object, body});
        // Counts objects, not constraints: a point that three constraints share adds 1.
        ++bodyUses_[body];
    }
}

void DPKClusterProblem::gather(DPKIntVariable* variable) {
    // Known values and variables kept in the drag are no unknowns; an index of 0 or more means
    // that the variable was gathered before.
    if (variable->IsActive() || variable->IsKeptInDrag() || variable->ProblemIndex() >= 0) return;
    variable->MarkInProblem();
    variables_.push_back(variable);
}

// Those that are to be kept open.
void DPKClusterProblem::gatherArcs() {
    for (const DPKIntDrag::Opening& arc : cluster_.Context()->Drag().Openings())
        for (DPKIntPoint* point : {arc.centre, arc.from, arc.to}) gather(point);
}

// Of a body also the point that its turns send farthest takes part: or no step would heed how far that goes.
void DPKClusterProblem::gatherOutermost() {
    // The first point gathered in a body stands for the centre of its turns. A body with no
    // gathered point, perhaps only lines, gets no outermost one.
    std::vector<const DPKIntGeoObject*> pivots(bodyUses_.size());
    for (const auto& [object, body] : nested_)
        if (object->GetKind() == DPKIntKindPoint && !pivots[body]) pivots[body] = object;
    for (std::size_t body = 0; body < pivots.size(); ++body) {
        if (isAnchor_[body] || !pivots[body]) continue;
        DPKValues pivot;
        cluster_.Subclusters()[body]->GetObjectValues(pivots[body], &pivot);
        DPKIntGeoObject* outermost = nullptr;
        // The comparison is strict, so a point that coincides with the pivot is not chosen, and a
        // body with no other place to offer adds nothing.
        double farthest = 0;
        cluster_.Subclusters()[body]->VisitMembers({}, [&](DPKIntGeoObject& object, const DPKValues& place) {
            if (object.GetKind() != DPKIntKindPoint) return;
            if (const double distance = Geo2DPointsDistance(&pivot.point, &place.point); distance > farthest) {
                farthest = distance;
                outermost = &object;
            }
        });
        // gather appends to nested_, which is why the pivots were collected in a loop of their own
        // before.
        if (outermost) gather(outermost);
    }
}

void DPKClusterProblem::chooseAnchors() {
    if (bodyUses_.empty()) return;
    const DPKIntPoint* origin = cluster_.Context()->FramePoint();
    const int frame = origin ? cluster_.SubclusterIndexOf(cluster_.MemberHolding(origin)) : -1;
    if (frame >= 0) isAnchor_[frame] = true;

    // Groups of members that constraints join, each with the body that is used most.
    DPKGroups groups(static_cast<int>(cluster_.GeoObjects().size() + bodyUses_.size()));
    for (const DPKIntConstraint* constraint : cluster_.GeoConstraints()) {
        if (!cluster_.Heeds(*constraint)) continue;
        const int first = cluster_.MemberIndex(constraint->GeoObject(0));
        const int second = cluster_.MemberIndex(constraint->GeoObject(1));
        // A negative index is an object that no member of this cluster holds; such a constraint
        // joins nothing.
        if (first >= 0 && second >= 0) groups.Join(first, second);
    }
    const int firstBody = static_cast<int>(cluster_.GeoObjects().size());
    // The body with the frame outweighs any other in its group. Otherwise the uses decide, and the
    // lower number wins a tie: of bodies used 4, 7 and 7 times the second is held.
    const auto weight = [&](int body) { return body == frame ? std::numeric_limits<int>::max() : bodyUses_[body]; };
    // Indexed by the number that stands for a group, with -1 where there is no body. A group of
    // loose points and lines thus gets no anchor, while a body that nothing joins is a group of
    // its own and is held.
    std::vector<int> heaviest(cluster_.GeoObjects().size() + bodyUses_.size(), -1);
    for (int body = 0; body < static_cast<int>(bodyUses_.size()); ++body) {
        int& best = heaviest[groups.Find(firstBody + body)];
        if (best < 0 || weight(body) > weight(best)) best = body;
    }
    for (const int body : heaviest)
        if (body >= 0) isAnchor_[body] = true;
}

void DPKClusterProblem::declare(const DPKClusterSurroundings* around) {
    const auto& bodies = cluster_.Subclusters();
    // The numeric problem wants the number of unknowns when it is made, so they are counted before
    // anything is declared. Anchors are counted too although they declare no motion, so the number
    // may be too large.
    std::size_t unknowns = variables_.size();
    for (const DPKIntGeoObject* object : members_) unknowns += object->VariableCount();
    for (const Nested& nested : nested_) unknowns += nested.object->VariableCount();
    for (const int uses : bodyUses_) unknowns += uses ? bodies.front()->VariableCount() : 0;
    DPKIntModel* context = cluster_.Context();
    problem_ =
        std::make_unique<DPKNumericProblem>(static_cast<unsigned>(unknowns), context->Precision(), pollAbort, context);

    std::vector<Geo2DMotion> frames(bodies.size());
    for (int i = 0; i < static_cast<int>(bodies.size()); ++i)
        if (bodyUses_[i]) {
            // Fetched for anchors as well: the start values of their nested objects are worked out
            // with it below.
            frames[i] = bodies[i]->GetReferenceFrame();
            if (isAnchor_[i]) continue;
            bodies_.push_back(i);
            bodies[i]->DeclareVariables(problem_.get(), frames[i], false);
        }
    for (DPKIntGeoObject* object : members_) {
        // Without surroundings nothing stays. A member that stays is still declared, since
        // constraints may refer to it, but is not listed as moving.
        const bool stays = around && !around->MayMove(cluster_.MemberIndex(object));
        object->DeclareVariables(problem_.get(), object->Values(), stays);
        if (!stays) movingMembers_.push_back(object);
    }
    for (const auto& [object, body] : nested_) {
        // Two sets of coordinates are needed. A point at (2, 0) in a body shifted by (10, 0)
        // starts at (12, 0) in the drawing, while (2, 0) is what ties it to the moving body. In an
        // anchor it is declared as staying, and no tie is needed.
        DPKValues inBody;
        bodies[body]->GetObjectValues(object, &inBody);
        DPKValues start = inBody;
        object->Transform(&start, frames[body]);
        object->DeclareVariables(problem_.get(), start, isAnchor_[body]);
        if (!isAnchor_[body]) object->AddToProblem(problem_.get(), inBody, *bodies[body]);
    }
    for (DPKIntVariable* variable : variables_) variable->DeclareVariables(problem_.get());
    // Constraints follow the declarations, when the objects and variables they speak of have their
    // indices.
    for (const DPKIntGenericConstraint* constraint : constraints_) constraint->AddToProblem(problem_.get());
    for (const auto& [centre, from, to, least, size] : context->Drag().Openings())
        if (centre->IsInProblem() && from->IsInProblem() && to->IsInProblem())
            problem_->KeepOpen(centre->ProblemIndices(), from->ProblemIndices(), to->ProblemIndices(), least, size);
}

void DPKClusterProblem::Restart() {
    const auto start = [this](const DPKIntGeoObject& object, const DPKValues& values) {
        object.SetStartValues(problem_.get(), values);
    };
    for (const DPKIntGeoObject* object : members_) start(*object, object->Values());
    // Objects in an anchor were declared as staying at their place, so they need no new start.
    for (const auto& [object, body] : nested_)
        if (!isAnchor_[body]) start(*object, object->Values());
    for (const int body : bodies_)
        start(*cluster_.Subclusters()[body], cluster_.Subclusters()[body]->GetReferenceFrame());
    for (const DPKIntVariable* variable : variables_)
        problem_->SetStartValue(variable->ProblemIndex(), variable->Value());
}

int DPKClusterProblem::Solve() { return resultOf(problem_->Solve()); }
int DPKClusterProblem::SolveBriefly() { return resultOf(problem_->SolveBriefly()); }

// targets runs parallel to moved_ and must be as long. An object that isn't in the problem is
// skipped, but its target keeps its place in the list.
void DPKClusterProblem::setTargets(std::span<const DPKValues> targets) {
    for (std::size_t i = 0; i < moved_.size(); ++i)
        if (moved_[i]->IsInProblem()) moved_[i]->SetTarget(problem_.get(), targets[i]);
}

int DPKClusterProblem::SolveNearTo(std::span<const DPKValues> targets) {
    setTargets(targets);
    return resultOf(problem_->SolveWithObjective());
}

int DPKClusterProblem::Reach(std::span<const DPKValues> targets) {
    setTargets(targets);
    return resultOf(problem_->ReachGently());
}

void DPKClusterProblem::TakeSolution() {
    // The buffers must exist before records are written, here and in TakeOwnSolution.
    cluster_.AllocateBuffers();
    for (int i = 0; const DPKIntGeoObject* object : cluster_.GeoObjects()) {
        if (!object->IsInProblem()) cluster_.GeoObjectValues(i) = object->Values();
        ++i;
    }
    // Anchors are not in bodies_, so TakeOwnSolution won't write their records; they get their
    // present frame here.
    for (int i = 0; const DPKCluster* body : cluster_.Subclusters()) {
        if (!body->IsInProblem()) cluster_.SubclusterValues(i) = body->GetReferenceFrame();
        ++i;
    }
    TakeOwnSolution();
}

void DPKClusterProblem::TakeOwnSolution() {
    // Must run while the problem is attached, because the solution is looked up by the indices in
    // the objects.
    for (const DPKIntGeoObject* object : members_)
        cluster_.GeoObjectValues(cluster_.MemberIndex(object)) = object->GetProblemValues(*problem_);
    for (const int body : bodies_)
        cluster_.SubclusterValues(body) = cluster_.Subclusters()[body]->GetProblemValues(*problem_).motion;
    for (DPKIntVariable* variable : variables_) variable->SetValue(problem_->Solution(variable->ProblemIndex()));
}
