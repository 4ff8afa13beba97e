#include "solver/core/DPKSBFigure.h"

#include "solver/core/DPKIntLinesAngle.h"
#include "solver/core/DPKIntModel.h"
#include "solver/core/visit_ahead.h"

#include <algorithm>

namespace {

DPKGCFigure::Relation relationOf(const DPKIntConstraint& constraint) {
    switch (constraint.GetKind()) {
    case DPKIntKindLinesAngle:
        return DPKGCFigure::Relation::LinesAngle;
    case DPKIntKindPointLineDistance:
        return DPKGCFigure::Relation::PointLineDistance;
    default:
        return DPKGCFigure::Relation::PointsDistance;
    }
}

} // namespace

DPKSBFigure::DPKSBFigure(const DPKCluster& cluster) : cluster_(cluster) {
    const auto& objects = cluster.GeoObjects();
    figure_.isLine.reserve(objects.size());
    for (const DPKIntGeoObject* object : objects) figure_.isLine.push_back(object->GetKind() == DPKIntKindLine);

    // Of each rigid set, a point and a line tell where it lies; others come when a constraint speaks of them.
    const auto& bodies = cluster.Subclusters();
    figure_.bodyCount = static_cast<int>(bodies.size());
    for (int body = 0; body < figure_.bodyCount; ++body) {
        if (bodies[body] == cluster.Context()->GetFrameCluster()) figure_.heldBody = body;
        bodies_.push_back(-1);
        for (const DPKIntKind kind : {DPKIntKindLine, DPKIntKindPoint}) {
            const auto& members = bodies[body]->GeoObjects();
            const auto found =
                std::find_if(members.begin(), members.end(), [&](auto* m) { return m->GetKind() == kind; });
            if (found != members.end()) bodies_.back() = addNested(*found, body);
        }
    }

    constraints_.reserve(cluster.GeoConstraints().size());
    numbers_.reserve(cluster.GeoConstraints().size());
    figure_.constraints.reserve(cluster.GeoConstraints().size());
    DPKVisitWithArguments(cluster.GeoConstraints(), [this](DPKIntConstraint* constraint) {
        numbers_.push_back(-1);
        if (!constraint->AreVariablesActive()) {
            isAnyValueUnknown_ = true;
            return;
        }
        const int a = enter(constraint->GeoObject(0)), b = enter(constraint->GeoObject(1));
        if (a == b) return;
        numbers_.back() = static_cast<int>(constraints_.size());
        constraints_.push_back(constraint);
        figure_.Add(relationOf(*constraint), a, b, constraint->Value());
        figure_.constraints.back().isAuxiliary =
            constraint->GetKind() == DPKIntKindLinesAngle && static_cast<DPKIntLinesAngle*>(constraint)->IsAuxiliary();
    });
    ReadDrawing(figure_.drawn);
}

int DPKSBFigure::enter(const DPKIntGeoObject* object) {
    const int member = cluster_.MemberIndex(object), direct = static_cast<int>(cluster_.GeoObjects().size());
    return member < direct ? member : addNested(object, member - direct);
}

int DPKSBFigure::addNested(const DPKIntGeoObject* object, int body) {
    const auto [known, isNew] = nestedNumbers_.emplace(object, static_cast<int>(figure_.isLine.size()));
    if (isNew) {
        figure_.isLine.push_back(object->GetKind() == DPKIntKindLine);
        figure_.memberships.push_back({known->second, body});
        nested_.push_back(object);
    }
    return known->second;
}

int DPKSBFigure::NumberOf(const DPKIntGeoObject* object) const {
    const int member = cluster_.MemberIndex(object);
    if (member < static_cast<int>(cluster_.GeoObjects().size())) return member;
    const auto known = nestedNumbers_.find(object);
    return known == nestedNumbers_.end() ? -1 : known->second;
}

void DPKSBFigure::ReadDrawing(std::vector<DPKValues>& drawn) const {
    drawn.clear();
    drawn.reserve(cluster_.GeoObjects().size() + nested_.size());
    DPKVisitAhead(cluster_.GeoObjects(), [&](const DPKIntGeoObject* object) { drawn.push_back(object->Values()); });
    for (const DPKIntGeoObject* object : nested_) drawn.push_back(object->Values());
}
