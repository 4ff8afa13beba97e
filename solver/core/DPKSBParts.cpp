#include "solver/core/DPKSBParts.h"

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKIntModel.h"

#include <algorithm>

namespace {

using Relation = DPKGCFigure::Relation;

Relation relationOf(const DPKIntConstraint& constraint) {
    switch (constraint.GetKind()) {
    case DPKIntKindLinesAngle:
        return Relation::LinesAngle;
    case DPKIntKindPointLineDistance:
        return Relation::PointLineDistance;
    default:
        return Relation::PointsDistance;
    }
}

// Deviations far below the tolerance are no reason to call values impossible.
constexpr double NegligiblePart = 1e-2;

} // namespace

DPKSBParts::DPKSBParts(DPKCluster& cluster, std::unique_ptr<DPKIntPresolve> presolve) : presolve_(std::move(presolve)) {
    presolve_->Solve(cluster);
    const double tolerance = NegligiblePart * cluster.Context()->LinearTolerance();
    assembly_ = std::make_unique<DPKGCAssembly>(buildFigure(cluster), tolerance);
    markSurplus(cluster);
}

DPKGCFigure DPKSBParts::buildFigure(const DPKCluster& cluster) {
    DPKGCFigure figure;
    const auto& objects = cluster.GeoObjects();
    figure.isLine.reserve(objects.size());
    for (const DPKIntGeoObject* object : objects) figure.isLine.push_back(object->GetKind() == DPKIntKindLine);

    // Of each rigid set, a point and a line tell where it lies; others come when a constraint speaks of them.
    const auto& bodies = cluster.Subclusters();
    figure.bodyCount = static_cast<int>(bodies.size());
    for (int body = 0; body < figure.bodyCount; ++body) {
        if (bodies[body] == cluster.Context()->GetFrameCluster()) figure.heldBody = body;
        for (const DPKIntKind kind : {DPKIntKindPoint, DPKIntKindLine}) {
            const auto& members = bodies[body]->GeoObjects();
            const auto found =
                std::find_if(members.begin(), members.end(), [&](auto* m) { return m->GetKind() == kind; });
            if (found != members.end()) addNested(*found, body, figure);
        }
    }

    constraints_.reserve(cluster.GeoConstraints().size());
    numbers_.reserve(cluster.GeoConstraints().size());
    for (DPKIntConstraint* constraint : cluster.GeoConstraints()) {
        const int a = numberOf(cluster, constraint->GeoObject(0), figure);
        const int b = numberOf(cluster, constraint->GeoObject(1), figure);
        numbers_.push_back(a == b ? -1 : static_cast<int>(constraints_.size()));
        if (a == b) continue;
        figure.Add(relationOf(*constraint), a, b, constraint->Value());
        constraints_.push_back(constraint);
    }
    readDrawing(cluster);
    figure.drawn = drawn_;
    return figure;
}

int DPKSBParts::numberOf(const DPKCluster& cluster, const DPKIntGeoObject* object, DPKGCFigure& figure) {
    const int member = cluster.MemberIndex(object), direct = static_cast<int>(cluster.GeoObjects().size());
    return member < direct ? member : addNested(object, member - direct, figure);
}

int DPKSBParts::addNested(const DPKIntGeoObject* object, int body, DPKGCFigure& figure) {
    const auto [known, isNew] = nestedNumbers_.emplace(object, static_cast<int>(figure.isLine.size()));
    if (isNew) {
        figure.isLine.push_back(object->GetKind() == DPKIntKindLine);
        figure.memberships.push_back({known->second, body});
        nested_.push_back(object);
    }
    return known->second;
}

void DPKSBParts::markSurplus(const DPKCluster& cluster) {
    for (int i = 0; i < static_cast<int>(constraints_.size()); ++i) {
        if (!assembly_->IsInvolved(i)) continue;
        constraints_[i]->SetActive(true);
        if (!assembly_->IsSurplus(i)) continue;
        constraints_[i]->SetEnabled(true);
        surplus_.push_back(i);
    }
    if (surplus_.empty() && presolve_->Surplus().empty()) return;
    cluster.Context()->SetStatusBits(DPKStatus::Rejected);

    // An equation goes with what it gives a value to.
    for (const DPKIntPresolve::Step& step : presolve_->Steps()) {
        const auto& users = step.Variable()->Constraints();
        const auto isOff = [](const DPKIntConstraint* user) { return user->IsEnabled(); };
        if (!users.empty() && std::all_of(users.begin(), users.end(), isOff)) step.equation->SetEnabled(true);
    }
    for (DPKIntEngConstraint* equation : presolve_->Surplus()) {
        equation->SetEnabled(true);
        equation->SetActive(true);
        for (int i = 0; i < equation->VariableCount(); ++i)
            for (DPKIntEngConstraint* other : equation->Variable(i)->EngConstraints()) other->SetActive(true);
    }
}

void DPKSBParts::readDrawing(const DPKCluster& cluster) {
    drawn_.clear();
    for (const DPKIntGeoObject* object : cluster.GeoObjects()) drawn_.push_back(object->Values());
    for (const DPKIntGeoObject* object : nested_) drawn_.push_back(object->Values());
}

void DPKSBParts::Changed(DPKCluster& cluster, DPKIntObject& object) {
    if (object.GetKind() == DPKIntKindEquation)
        presolve_->NoteChanged(cluster.EngConstraintIndexOf(&object));
    else if (const int index = cluster.GeoConstraintIndexOf(&object); index >= 0)
        readValue(cluster, *cluster.GeoConstraints()[index]);
}

void DPKSBParts::readValue(const DPKCluster& cluster, const DPKIntConstraint& constraint) {
    const int index = cluster.GeoConstraintIndexOf(&constraint);
    if (index >= 0 && numbers_[index] >= 0) assembly_->SetValue(numbers_[index], constraint.Value());
}

bool DPKSBParts::readValues(const DPKCluster& cluster) {
    const bool hasValues = presolve_->Solve(cluster);
    for (const DPKIntVariable* variable : presolve_->Changed())
        for (const DPKIntConstraint* constraint : variable->Constraints()) readValue(cluster, *constraint);
    return hasValues;
}

int DPKSBParts::Place(DPKCluster& cluster) {
    const bool hasValues = readValues(cluster);
    readDrawing(cluster);
    bodyFrames_.clear();
    for (const DPKCluster* body : cluster.Subclusters()) bodyFrames_.push_back(body->GetReferenceFrame());

    dragging_.reset();
    const DPKGCAssembly::Result result = assembly_->Solve(drawn_);
    isSolved_ = hasValues && result == DPKGCAssembly::Solved;
    if (result == DPKGCAssembly::NotConverged) return DPKStopped;
    writePlaces(cluster);
    if (!isSolved_) return DPKNoRealSolution;
    return doSurplusHold(cluster) ? DPKDone : DPKNotSolved;
}

// All others were solved for.
bool DPKSBParts::doSurplusHold(const DPKCluster& cluster) const {
    return std::all_of(surplus_.begin(), surplus_.end(),
                       [&](int number) { return constraints_[number]->CheckTolerance(cluster); }) &&
           std::all_of(presolve_->Surplus().begin(), presolve_->Surplus().end(),
                       [&](const DPKIntEngConstraint* equation) { return equation->CheckTolerance(cluster); });
}

void DPKSBParts::writePlaces(DPKCluster& cluster) const {
    const auto& places = assembly_->Places();
    for (int i = 0; i < static_cast<int>(cluster.GeoObjects().size()); ++i) cluster.GeoObjectValues(i) = places[i];
    for (int i = 0; i < static_cast<int>(bodyFrames_.size()); ++i) {
        Geo2DMotion frame = bodyFrames_[i];
        const Geo2DMotion moved = assembly_->BodyMotion(i);
        cluster.SubclusterValues(i) = *Geo2DComposeMotion(&frame, &moved);
    }
}

int DPKSBParts::Move(DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects, const Geo2DMotion& motion) {
    if (!isSolved_) return DPKStopped;
    std::vector<int> moved;
    std::vector<DPKValues> targets;
    for (const DPKIntGeoObject* object : objects) {
        const int member = cluster.MemberIndex(object), direct = static_cast<int>(cluster.GeoObjects().size());
        if (member < 0) continue;
        const auto nested = nestedNumbers_.find(object);
        if (member >= direct && nested == nestedNumbers_.end()) return DPKStopped;
        moved.push_back(member < direct ? member : nested->second);
        targets.push_back(object->Values());
        object->Transform(&targets.back(), motion);
    }
    DPKIntModel* context = cluster.Context();
    if (!dragging_ || !dragging_->IsFor(moved))
        dragging_ = std::make_unique<DPKGCDragging>(
            *assembly_, moved, context->Precision(),
            [](void* user) -> int { return static_cast<DPKIntModel*>(user)->PollAbort(); }, context);
    const DPKNumericProblem::Result result = dragging_->Move(targets);
    if (result == DPKNumericProblem::Aborted) return DPKStopped;
    if (result != DPKNumericProblem::Solved) return DPKNotSolved;
    assembly_->UpdatePlaces();
    writePlaces(cluster);
    return DPKDone;
}
