#include "solver/core/DPKClusterSurroundings.h"

#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPoint.h"

#include <algorithm>
#include <utility>

namespace {
constexpr std::size_t FirstSize = 400, Growth = 4; // in constraints
constexpr std::size_t VeryMany = 24;
} // namespace

DPKClusterSurroundings::DPKClusterSurroundings(const DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects)
    : cluster_(cluster), memberCount_(static_cast<int>(cluster.GeoObjects().size() + cluster.Subclusters().size())) {
    for (DPKIntConstraint* constraint : cluster.GeoConstraints())
        if (cluster.Heeds(*constraint)) collect(constraint);
    for (DPKIntEngConstraint* equation : cluster.EngConstraints())
        if (cluster.Heeds(*equation) && !equation->AreVariablesActive()) collect(equation);
    for (DPKIntVariable* variable : variables_) variable->ResetProblemIndices();

    const DPKIntPoint* origin = cluster.Context()->FramePoint();
    frame_ = origin ? cluster.MemberIndex(origin) : -1;
    for (const DPKIntGeoObject* object : objects)
        if (const int member = cluster.MemberIndex(object); member >= 0 && member != frame_) first_.push_back(member);
    if (constraints_.size() > FirstSize) constraintsOf_.Transpose(thingsOf_, thingCount());
    Narrow();
    isAllNearby_ = isAll_;
}

void DPKClusterSurroundings::Narrow() {
    // A small cluster takes part as a whole.
    isAll_ = constraints_.size() <= FirstSize;
    mayChange_.assign(thingCount(), isAll_);
    isPart_.assign(constraints_.size(), isAll_);
    if (frame_ >= 0) mayChange_[frame_] = false;
    if (isAll_) return;

    isMet_.assign(thingCount(), false);
    if (frame_ >= 0) isMet_[frame_] = true;
    for (const int member : first_) isMet_[member] = true;
    queue_ = first_;
    shared_.clear();
    next_ = size_ = 0;
    growTo(FirstSize);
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
        if (variable->IsActive() || variable->IsKeptInDrag()) continue;
        if (variable->ProblemIndex() < 0) {
            variable->SetProblemIndex(static_cast<int>(variables_.size()));
            variables_.push_back(variable);
        }
        thingsOf_.Open().push_back(memberCount_ + variable->ProblemIndex());
    }
    thingsOf_.Close();
}

void DPKClusterSurroundings::Widen() { growTo(Growth * size_); }

void DPKClusterSurroundings::growTo(std::size_t size) {
    while (size_ < size && next_ < queue_.size()) release(queue_[next_++]);
    isAll_ = next_ == queue_.size() || 2 * size >= constraints_.size(); // most are as good as all
    if (!isAll_) return;
    do {
        while (next_ < queue_.size()) release(queue_[next_++]);
        queue_.insert(queue_.end(), shared_.begin(), shared_.end());
        shared_.clear();
    } while (next_ < queue_.size());
}

// With all that only helps to say where it is: that is no way further.
void DPKClusterSurroundings::release(int thing) {
    std::vector<int> open{thing};
    while (!open.empty()) {
        const int released = open.back();
        open.pop_back();
        mayChange_[released] = true;
        for (const int constraint : constraintsOf_[released]) {
            if (std::exchange(isPart_[constraint], true)) continue;
            ++size_;
            for (const int met : thingsOf_[constraint]) {
                if (std::exchange(isMet_[met], true)) continue;
                if (met >= memberCount_ && variables_[met - memberCount_]->IsDerived())
                    open.push_back(met);
                else
                    (constraintsOf_[met].size() <= VeryMany ? queue_ : shared_).push_back(met);
            }
        }
    }
}

std::vector<DPKIntGenericConstraint*> DPKClusterSurroundings::Constraints() const {
    std::vector<DPKIntGenericConstraint*> part;
    for (std::size_t i = 0; i < constraints_.size(); ++i)
        if (isPart_[i]) part.push_back(constraints_[i]);
    return part;
}

std::vector<DPKIntVariable*> DPKClusterSurroundings::Variables() const {
    std::vector<DPKIntVariable*> part;
    for (std::size_t i = 0; i < variables_.size(); ++i)
        if (mayChange_[memberCount_ + i]) part.push_back(variables_[i]);
    return part;
}
