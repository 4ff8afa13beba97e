/*
 * Solves the steps of a drag with a row of numeric problems, posed_, ordered by how far they reach
 * from the dragged objects. MoveTo attaches the problem at reach_, has it solved, takes over a
 * solution and detaches it; on the way solve may go further out or back to 0. Problem indices live
 * in the shared objects, so one problem at a time may be attached. Number, Moving and UpdateMoving
 * speak of posed_[reach_] and need a MoveTo before them.
 */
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

// The problem begins where the drawing is now.
void DPKClusterDrag::take(std::size_t reach) {
    reach_ = reach;
    if (reach >= posed_.size()) posed_.resize(reach + 1);
    Posed& posed = posed_[reach];
    if (posed.problem) {
        posed.problem->Attach();
        posed.problem->Restart();
        return;
    }
    // The surroundings are built up afresh from the smallest part, so reach 2 is one Narrow and
    // two Widens, whatever around_ held before. When all is nearby there is no part to widen, and
    // reach stays 0.
    if (!around_.IsAllNearby()) around_.Narrow();
    for (std::size_t i = 0; i < reach; ++i) around_.Widen();
    posed = {std::make_unique<DPKClusterProblem>(cluster_, moved_, around_), cluster_.Context()->NextStamp(),
             around_.IsAll()};
}

void DPKClusterDrag::changeTo(std::size_t reach) {
    problem().Detach(); // two at once would take each other's objects
    take(reach);
}

std::vector<const DPKIntObject*> DPKClusterDrag::Moving() const {
    std::vector<const DPKIntObject*> moving(problem().Variables().begin(), problem().Variables().end());
    moving.insert(moving.end(), problem().MovingMembers().begin(), problem().MovingMembers().end());
    for (const int body : problem().Bodies())
        cluster_.Subclusters()[body]->VisitMembers(
            {}, [&](const DPKIntGeoObject& object, const DPKValues&) { moving.push_back(&object); });
    std::ranges::sort(moving);
    return moving;
}

void DPKClusterDrag::UpdateMoving(const Geo2DMotion& placement) const {
    for (DPKIntGeoObject* object : problem().MovingMembers()) {
        DPKValues values = cluster_.GeoObjectValues(cluster_.MemberIndex(object));
        object->Transform(&values, placement);
        object->SetValues(values);
    }
    for (const int body : problem().Bodies()) {
        Geo2DMotion motion = cluster_.SubclusterValues(body);
        cluster_.Subclusters()[body]->UpdateMembers(*Geo2DComposeMotion(&motion, &placement));
    }
}

int DPKClusterDrag::MoveTo(std::span<const DPKValues> targets) {
    const uint64_t openingsNumber = cluster_.Context()->Drag().OpeningsNumber();
    // The arcs to be kept open are written into a problem when it is posed, so a change of them
    // makes all posed problems useless. reach_ survives, and take poses that one anew.
    if (std::exchange(openingsNumber_, openingsNumber) != openingsNumber) posed_.clear();
    take(reach_);
    const int result = solve(targets);
    if (result == DPKDone) {
        std::exchange(areRecordsDrawn_, true) ? problem().TakeOwnSolution() : problem().TakeSolution();
        problem().NoteStep();
        // What is fixed in the nearer ones may have moved.
        for (std::size_t nearer = 0; nearer < reach_; ++nearer) posed_[nearer] = {};
    }
    problem().Detach();
    return result;
}

int DPKClusterDrag::solve(std::span<const DPKValues> targets) {
    if (around_.IsAllNearby()) return problem().SolveNearTo(targets);
    // Each failure of the full search doubles the pause before the next: 3, 6, 12, 24 and then 24
    // steps. A reach that succeeds sets it back to 3.
    constexpr int fewSteps = 3, manySteps = 24;
    if (stepsNearby_ > 0) {
        const int result = problem().SolveNearTo(targets);
        // Targets that are met end the pause at once, so the next step may look further out again.
        stepsNearby_ = problem().AreTargetsMet() ? 0 : stepsNearby_ - 1;
        return result;
    }
    int result = problem().Reach(targets);
    if (result == DPKDone) patience_ = fewSteps;
    while (result == DPKNotSolved && !posed_[reach_].isOfAll) {
        changeTo(reach_ + 1);
        result = problem().Reach(targets);
    }
    if (result != DPKNotSolved) return result;
    // What can't be reached is come near to by what lies around the hand: with all else it would take seconds.
    changeTo(0);
    // changeTo(0) has restarted the problem, even if it was at 0 already, so this begins at the
    // drawing and not where the failed Reach ended.
    result = problem().SolveNearTo(targets);
    // Whoever pulls at a stretched outline goes on doing so: all is asked ever more seldom.
    if (!problem().AreTargetsMet()) stepsNearby_ = std::exchange(patience_, std::min(2 * patience_, manySteps));
    return result;
}
