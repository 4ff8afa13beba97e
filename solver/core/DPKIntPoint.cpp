/*
 * Moves points in and out of the numeric problem, and joins or parts the classes that incidences
 * make of them. Applying an incidence puts the first point's class under the second's
 * representative, and only that one stays in the model. Releasing it follows the incidences that
 * are left to see whether the class still hangs together, and splits it if not. Distances are
 * absorbed when their ends become one and restored when the ends part.
 */
#include "solver/core/DPKIntPoint.h"

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKIntIncidencePointPoint.h"
#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPointsDistance.h"

// The model holds only the representative, so the news goes there. The base method is named
// outright: a virtual call would come back here without end.
void DPKIntPoint::NotifyChanged() { Representative()->DPKIntGeoObject::NotifyChanged(); }

void DPKIntPoint::SetValues(const DPKValues& values) {
    values_ = values;
    // Only a representative has others_, so a call on any other point of the class moves that
    // point alone.
    for (DPKIntPoint* other : others_) other->values_ = values;
}

void DPKIntPoint::Transform(DPKValues* values, const Geo2DMotion& motion) const {
    Geo2DApplyToPoint(&values->point, &motion);
}

void DPKIntPoint::DeclareVariables(DPKNumericProblem* problem, const DPKValues& start, bool fixed) {
    declare(problem, start, fixed);
}

void DPKIntPoint::SetStartValues(DPKNumericProblem* problem, const DPKValues& start) const {
    setStart(problem, {start.point.x, start.point.y});
}

void DPKIntPoint::AddToProblem(DPKNumericProblem* problem, const DPKValues& values, const DPKCluster& frame) const {
    problem->AddPointPlacement(ProblemIndices(), values.point.x, values.point.y, frame.ProblemIndices());
}

DPKValues DPKIntPoint::GetProblemValues(const DPKNumericProblem& problem) const {
    return Geo2DPoint{problem.Solution(firstIndex_), problem.Solution(firstIndex_ + 1)};
}

void DPKIntPoint::SetTarget(DPKNumericProblem* problem, const DPKValues& target) const {
    problem->SetTarget(firstIndex_, target.point.x);
    problem->SetTarget(firstIndex_ + 1, target.point.y);
}

DPKIntIncidencePointPoint::DPKIntIncidencePointPoint(DPKIntModel* context, DPKIntPoint* first, DPKIntPoint* second)
    : context_(context), first_(first), second_(second) {}

// A suspended incidence is not applied, so Release does nothing for it. It still has to leave the
// model's list, or ResumeIncidences would call a dead object.
DPKIntIncidencePointPoint::~DPKIntIncidencePointPoint() {
    Release();
    context_->RemoveSuspendedIncidence(this);
}

int DPKIntIncidencePointPoint::Apply() {
    if (applied_) return DPKDone;
    applied_ = true;
    // Noted even if both ends are one already: Release needs every link to tell what else holds
    // the class together.
    first_->incidences_.push_back(this);
    second_->incidences_.push_back(this);

    DPKIntPoint* kept = second_->Representative();
    DPKIntPoint* joining = first_->Representative();
    if (joining == kept) return DPKDone;

    // If A stands for B and joins C, A leaves the model, and both A and B then point straight at
    // C. Representative() thus never needs more than one step.
    context_->RemoveIntGeoObject(joining);
    std::vector<DPKIntPoint*> joined(joining->others_.begin(), joining->others_.end());
    joining->others_.clear();
    joined.push_back(joining);
    for (DPKIntPoint* point : joined) {
        point->representative_ = kept;
        kept->others_.push_back(point);
    }
    return absorbDistances(joined);
}

// Distances between points that have become one are 0.
int DPKIntIncidencePointPoint::absorbDistances(const std::vector<DPKIntPoint*>& points) {
    // One failure doesn't stop the walk; the last answer other than zero is kept.
    int result = DPKDone;
    for (DPKIntPoint* point : points)
        for (DPKIntPointsDistance* distance : point->Distances())
            if (distance->Point(0) == distance->Point(1))
                if (const int absorbed = distance->Absorb()) result = absorbed;
    return result;
}

void DPKIntIncidencePointPoint::Release() {
    if (!applied_) return;
    applied_ = false;
    first_->incidences_.remove(this);
    second_->incidences_.remove(this);

    // A fresh stamp makes all older visit marks void, so none have to be cleared.
    const uint64_t visit = context_->NextStamp();
    const auto isJoined = [visit](const DPKIntPoint* point) { return point->visit_ == visit; };
    std::vector<DPKIntPoint*> joined{second_};
    second_->visit_ = visit;
    // Walks by index because the vector grows on the way, which would spoil iterators.
    for (std::size_t i = 0; i < joined.size(); ++i)
        for (const DPKIntIncidencePointPoint* incidence : joined[i]->incidences_)
            for (DPKIntPoint* point : {incidence->first_, incidence->second_})
                if (!isJoined(point)) {
                    point->visit_ = visit;
                    joined.push_back(point);
                }
    // Another path still joins them: with A-B, B-C and A-C, releasing A-C leaves A and C one
    // through B.
    if (isJoined(first_)) return;

    // The part that the representative lies in keeps it, the other one gets its own.
    DPKIntPoint* kept = second_->Representative();
    // Say C stands for A and B through A-B and B-C. Releasing B-C marks C alone, so A and B part,
    // and A, the first of them, stands for B. The parting side is never empty, as it holds at
    // least one end of this incidence.
    const bool keptIsJoined = isJoined(kept);
    std::vector<DPKIntPoint*> staying, parting;
    for (DPKIntPoint* point : kept->others_) (isJoined(point) == keptIsJoined ? staying : parting).push_back(point);
    kept->others_.assign(staying.begin(), staying.end());
    DPKIntPoint* representative = parting.front();
    for (DPKIntPoint* point : parting) point->representative_ = representative;
    representative->representative_ = nullptr;
    representative->others_.assign(parting.begin() + 1, parting.end());
    context_->AddIntGeoObject(representative);

    // A distance across the split has an end among the parting points, so looking there is enough.
    // One whose ends parted together stays absorbed.
    for (const DPKIntPoint* point : parting)
        for (DPKIntPointsDistance* distance : point->Distances())
            if (distance->Point(0) != distance->Point(1)) distance->Restore();
}

void DPKIntIncidencePointPoint::Suspend() {
    if (!applied_) return;
    Release();
    context_->AddSuspendedIncidence(this);
}
