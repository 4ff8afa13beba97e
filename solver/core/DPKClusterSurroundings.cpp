/*
 * Picks the constraints and variables near the dragged objects, so that a drag in a large cluster
 * can be solved in part. The constructor builds a table from constraints to the things they touch,
 * and its transpose; part_ grows over both from the dragged members. Narrow goes back to the first
 * size and Widen enlarges it. Without part_, everything takes part.
 */
#include "solver/core/DPKClusterSurroundings.h"

#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPoint.h"

namespace {
constexpr std::size_t FirstSize = 400, Growth = 4; // in constraints
} // namespace

DPKClusterSurroundings::DPKClusterSurroundings(const DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects)
    : cluster_(cluster), memberCount_(static_cast<int>(cluster.GeoObjects().size() + cluster.Subclusters().size())) {
    for (DPKIntConstraint* constraint : cluster.GeoConstraints())
        if (cluster.Heeds(*constraint)) collect(constraint);
    for (DPKIntEngConstraint* equation : cluster.EngConstraints())
        if (cluster.Heeds(*equation) && !equation->AreVariablesActive()) collect(equation);
    // collect borrowed the problem index as the position in variables_. Left in place, it would
    // pass for membership in a numeric problem.
    for (DPKIntVariable* variable : variables_) variable->ResetProblemIndices();

    const DPKIntPoint* origin = cluster.Context()->FramePoint();
    frame_ = origin ? cluster.MemberIndex(origin) : -1;
    // Dragged objects outside the cluster are dropped, and growth doesn't start from the frame.
    for (const DPKIntGeoObject* object : objects)
        if (const int member = cluster.MemberIndex(object); member >= 0 && member != frame_) first_.push_back(member);
    if (constraints_.size() > FirstSize) {
        constraintsOf_.Transpose(thingsOf_, memberCount_ + static_cast<int>(variables_.size()));
        Narrow();
    }
    isAllNearby_ = IsAll();
}

void DPKClusterSurroundings::Narrow() {
    // Numbers from memberCount_ on are variables: with 12 members, thing 15 is variables_[3].
    part_.emplace(thingsOf_, constraintsOf_,
                  [this](int thing) { return thing >= memberCount_ && variables_[thing - memberCount_]->IsDerived(); });
    if (frame_ >= 0) part_->Hold(frame_);
    part_->Begin(first_);
    growTo(FirstSize);
}

// Needs part_, which small clusters don't have.
void DPKClusterSurroundings::Widen() { growTo(Growth * part_->Constraints().size()); }

void DPKClusterSurroundings::growTo(std::size_t size) {
    part_->GrowTo(size);
    // With 700 constraints the first 400 already release all, as 800 >= 700; with 1000 they don't.
    if (part_->IsExhausted() || 2 * size >= constraints_.size()) part_->ReleaseAll(); // most are as good as all
}

void DPKClusterSurroundings::collect(DPKIntGenericConstraint* constraint) {
    constraints_.push_back(constraint);
    if (constraint->GetKind() != DPKIntKindEquation)
        for (const int i : {0, 1})
            if (const int member = cluster_.MemberIndex(static_cast<const DPKIntConstraint*>(constraint)->GeoObject(i));
                member >= 0)
                thingsOf_.Open().push_back(member);
    for (int i = 0; i < constraint->VariableCount(); ++i) {
        DPKIntVariable* variable = constraint->Variable(i);
        // Known values are no things, so sharing one doesn't make two constraints neighbours.
        if (variable->IsActive() || variable->IsKeptInDrag()) continue;
        if (variable->ProblemIndex() < 0) {
            variable->SetProblemIndex(static_cast<int>(variables_.size()));
            variables_.push_back(variable);
        }
        thingsOf_.Open().push_back(memberCount_ + variable->ProblemIndex());
    }
    // Closed even if nothing was added, so that row i stays that of constraints_[i].
    thingsOf_.Close();
}

std::vector<DPKIntGenericConstraint*> DPKClusterSurroundings::Constraints() const {
    if (!part_) return constraints_;
    std::vector<DPKIntGenericConstraint*> part;
    for (std::size_t i = 0; i < constraints_.size(); ++i)
        if (part_->TakesPart(static_cast<int>(i))) part.push_back(constraints_[i]);
    return part;
}

std::vector<DPKIntVariable*> DPKClusterSurroundings::Variables() const {
    if (!part_) return variables_;
    std::vector<DPKIntVariable*> part;
    for (std::size_t i = 0; i < variables_.size(); ++i)
        if (part_->IsReleased(memberCount_ + static_cast<int>(i))) part.push_back(variables_[i]);
    return part;
}
