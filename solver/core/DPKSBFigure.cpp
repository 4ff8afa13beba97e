/*
 * Translates a cluster into a figure of numbered points, lines and constraints, and finds numbers
 * for objects and constraints afterwards. The constructor does all the numbering: the cluster's
 * own objects keep their places, objects inside rigid sets follow as they are met, and the
 * auxiliary lines of feet come last. ReadDrawing relies on this order to list the present places
 * by number. The cluster is held by reference and has to outlive the figure.
 */
#include "solver/core/DPKSBFigure.h"

#include "solver/core/DPKIntLinesAngle.h"
#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPointsDistance.h"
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
    std::size_t objects = cluster.GeoObjects().size();
    for (const DPKCluster* body : cluster.Subclusters()) objects += body->GeoObjects().size();
    figure_.isLine.reserve(objects);
    figure_.drawn.reserve(objects);
    DPKVisitAhead(cluster.GeoObjects(), [this](const DPKIntGeoObject* object) {
        if (object->IsAuxiliary()) figure_.auxiliary.push_back(figure_.ObjectCount());
        figure_.isLine.push_back(object->GetKind() == DPKIntKindLine);
        figure_.drawn.push_back(object->Values().place);
    });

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

    places_.reserve(cluster.GeoConstraints().size());
    figure_.constraints.reserve(cluster.GeoConstraints().size());
    // Constraints left out are counted but not noted, so places_ rises with gaps: if 1 of five has
    // an unknown value and 3 joins a number to itself, it holds {0, 2, 4}.
    DPKVisitAhead(cluster.GeoConstraints(), [this, place = -1](DPKIntConstraint* constraint) mutable {
        ++place;
        if (!constraint->AreVariablesActive()) {
            isAnyValueUnknown_ = true;
            return;
        }
        const int a = enter(constraint->GeoObject(0)), b = enter(constraint->GeoObject(1));
        if (a == b) return;
        places_.push_back(place);
        isFoot_.push_back(false);
        figure_.Add(relationOf(*constraint), a, b, constraint->Value());
        figure_.constraints.back().isAuxiliary =
            constraint->GetKind() == DPKIntKindLinesAngle && static_cast<DPKIntLinesAngle*>(constraint)->IsAuxiliary();
        if (constraint->GetKind() == DPKIntKindPointsDistance)
            noteFoot(static_cast<const DPKIntPointsDistance&>(*constraint), b);
    });
    // Only now is nested_ complete, since constraints and feet add to it. The auxiliary lines must
    // come after this, or places and numbers would no longer match.
    for (const DPKIntGeoObject* object : nested_) figure_.drawn.push_back(object->Values().place);
    findPivots();
    for (const Foot& foot : feet_) drawAcross(foot);
}

void DPKSBFigure::findPivots() {
    // A line that no point-line distance speaks of gets a pivot where it is drawn.
    std::vector<char> hasPoints(figure_.isLine.size());
    for (const DPKGCFigure::Constraint& constraint : figure_.constraints)
        if (constraint.relation == DPKGCFigure::Relation::PointLineDistance) hasPoints[constraint.b] = true;
    const auto note = [&](int number, const DPKIntGeoObject* object) {
        if (figure_.isLine[number] && !hasPoints[number])
            figure_.pivots.push_back({number, static_cast<const DPKIntLine*>(object)->DrawnAt()});
    };
    int number = 0;
    for (const DPKIntGeoObject* object : cluster_.GeoObjects()) note(number++, object);
    for (const DPKIntGeoObject* object : nested_) note(number++, object);
}

void DPKSBFigure::noteFoot(const DPKIntPointsDistance& distance, int centre) {
    // The constructor must have noted this constraint just before, as the last entry is taken for
    // its own. When no line touches, or the cluster doesn't hold it, the distance stays a plain
    // one.
    const DPKIntLine* line = distance.FootLine();
    if (!line || !cluster_.ContainsObject(line)) return;
    isFoot_.back() = true;
    feet_.push_back({line, distance.Point(0), enter(line), centre, static_cast<int>(isFoot_.size()) - 1});
}

// The two points lie on a line across the one that touches there: closed forms can say that.
void DPKSBFigure::drawAcross(const Foot& foot) {
    const int across = figure_.AddLine(placeAcross(foot).line);
    // Replaced where it stands, the constraint keeps its number; the two added below lie beyond
    // ConstraintCount. The reference must be used before they are added, since that may move the
    // array.
    DPKGCFigure::Constraint& distance = figure_.constraints[foot.constraint];
    distance = {0, distance.a, across, DPKGCFigure::Relation::PointLineDistance};
    figure_.Add(DPKGCFigure::Relation::PointLineDistance, foot.centre, across, 0);
    figure_.Add(DPKGCFigure::Relation::LinesAngle, foot.lineNumber, across, Geo2DPi / 2);
    figure_.constraints.back().isAuxiliary = true;
}

DPKPlace DPKSBFigure::placeAcross(const Foot& foot) const {
    // The new line's normal is the old one turned by a right angle, and its offset is the point
    // measured along it: for normal (1, 0) touched at (5, 2), this gives normal (0, 1) and offset
    // 2.
    const Geo2DLine& line = foot.line->Place();
    const Geo2DPoint& point = foot.point->Place();
    return Geo2DLine{{-line.sin, line.cos}, point.y * line.cos - point.x * line.sin};
}

int DPKSBFigure::enter(const DPKIntGeoObject* object) {
    // Rigid sets are numbered after the direct objects: with 7 of these, member 9 is rigid set 2.
    const int member = cluster_.MemberIndex(object), direct = static_cast<int>(cluster_.GeoObjects().size());
    return member < direct ? member : addNested(object, member - direct);
}

int DPKSBFigure::addNested(const DPKIntGeoObject* object, int body) {
    const auto [known, isNew] = nestedNumbers_.try_emplace(object, static_cast<int>(figure_.isLine.size()));
    if (isNew) {
        figure_.isLine.push_back(object->GetKind() == DPKIntKindLine);
        figure_.memberships.push_back({known->second, body});
        nested_.push_back(object);
        if (object->IsAuxiliary()) figure_.auxiliary.push_back(known->second);
    }
    return known->second;
}

int DPKSBFigure::NumberOf(const DPKIntGeoObject* object) const {
    const int member = cluster_.MemberIndex(object);
    // An object that the cluster doesn't hold leaves here too, with -1. Unlike enter, this adds
    // nothing.
    if (member < static_cast<int>(cluster_.GeoObjects().size())) return member;
    const auto known = nestedNumbers_.find(object);
    return known == nestedNumbers_.end() ? -1 : known->second;
}

int DPKSBFigure::NumberOfConstraint(int placeInCluster) const {
    // With places {0, 2, 4}, place 2 gives number 1 and place 3 gives -1.
    const auto found = std::lower_bound(places_.begin(), places_.end(), placeInCluster);
    return found != places_.end() && *found == placeInCluster ? static_cast<int>(found - places_.begin()) : -1;
}

const std::vector<DPKPlace>& DPKSBFigure::ReadDrawing() {
    // Nothing is read from figure_, so this also works after TakeFigure. The auxiliary lines are
    // worked out anew from where their lines and points lie now.
    drawn_.clear();
    drawn_.reserve(cluster_.GeoObjects().size() + nested_.size() + feet_.size());
    DPKVisitAhead(cluster_.GeoObjects(),
                  [&](const DPKIntGeoObject* object) { drawn_.push_back(object->Values().place); });
    for (const DPKIntGeoObject* object : nested_) drawn_.push_back(object->Values().place);
    for (const Foot& foot : feet_) drawn_.push_back(placeAcross(foot));
    return drawn_;
}
