#include "solver/core/DPKClusterDrag.h"

#include "solver/core/DPKIntModel.h"

#include <algorithm>
#include <utility>

DPKClusterDrag::DPKClusterDrag(DPKCluster& cluster, std::span<DPKIntGeoObject* const> moved)
    : cluster_(cluster),
      moved_(moved.begin(), moved.end()),
      dragNumber_(cluster.Context()->Drag().Number()),
      around_(cluster, moved) {}

bool DPKClusterDrag::IsFor(std::span<DPKIntGeoObject* const> moved) const {
    return dragNumber_ == cluster_.Context()->Drag().Number() && std::ranges::equal(moved, moved_);
}

void DPKClusterDrag::pose() {
    problem_.reset(); // two at once would take each other's objects
    problem_ = std::make_unique<DPKClusterProblem>(cluster_, moved_, around_);
    number_ = cluster_.Context()->NextStamp();
}

std::vector<const DPKIntObject*> DPKClusterDrag::Moving() const {
    const std::vector<DPKIntVariable*> variables = around_.Variables();
    std::vector<const DPKIntObject*> moving(variables.begin(), variables.end());
    for (const DPKIntGeoObject* object : problem_->Members())
        if (around_.MayMove(cluster_.MemberIndex(object))) moving.push_back(object);
    for (const int body : problem_->Bodies())
        cluster_.Subclusters()[body]->VisitMembers(
            {}, [&](const DPKIntGeoObject& object, const DPKValues&) { moving.push_back(&object); });
    std::ranges::sort(moving);
    return moving;
}

void DPKClusterDrag::UpdateMoving(const Geo2DMotion& placement) const {
    for (DPKIntGeoObject* object : problem_->Members()) {
        const int member = cluster_.MemberIndex(object);
        if (!around_.MayMove(member)) continue;
        DPKValues values = cluster_.GeoObjectValues(member);
        object->Transform(&values, placement);
        object->SetValues(values);
    }
    for (const int body : problem_->Bodies()) {
        Geo2DMotion motion = cluster_.SubclusterValues(body);
        cluster_.Subclusters()[body]->UpdateMembers(*Geo2DComposeMotion(&motion, &placement));
    }
}

int DPKClusterDrag::MoveTo(std::span<const DPKValues> targets) {
    const uint64_t openingsNumber = cluster_.Context()->Drag().OpeningsNumber();
    if (std::exchange(openingsNumber_, openingsNumber) != openingsNumber) problem_.reset();
    if (problem_) {
        problem_->Attach();
        problem_->Restart();
    } else {
        pose();
    }
    const int result = solve(targets);
    if (result == DPKDone) {
        std::exchange(areRecordsDrawn_, true) ? problem_->TakeOwnSolution() : problem_->TakeSolution();
        problem_->NoteStep();
    }
    problem_->Detach();
    return result;
}

int DPKClusterDrag::solve(std::span<const DPKValues> targets) {
    if (around_.IsAllNearby()) return problem_->SolveNearTo(targets);
    constexpr int fewSteps = 3, manySteps = 24;
    if (stepsNearby_ > 0) {
        const int result = problem_->SolveNearTo(targets);
        stepsNearby_ = problem_->AreTargetsMet() ? 0 : stepsNearby_ - 1;
        return result;
    }
    int result = problem_->Reach(targets);
    if (result == DPKDone) patience_ = fewSteps;
    while (result == DPKNotSolved && !around_.IsAll()) {
        around_.Widen();
        pose();
        result = problem_->Reach(targets);
    }
    if (result != DPKNotSolved) return result;
    // What can't be reached is come near to by what lies around the hand: with all else it would take seconds.
    around_.Narrow();
    pose();
    result = problem_->SolveNearTo(targets);
    // Whoever pulls at a stretched outline goes on doing so: all is asked ever more seldom.
    if (!problem_->AreTargetsMet()) stepsNearby_ = std::exchange(patience_, std::min(2 * patience_, manySteps));
    return result;
}
