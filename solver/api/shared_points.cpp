/*
 * Finds which points lie on an object by reading its constraints instead of measuring coordinates.
 * Incidences, and for segments their own references, supply the points; curve dependencies are
 * added where wanted. Points are compared by representative, so two that were merged count as one.
 */
#include "solver/api/shared_points.h"

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtGeoObject.h"
#include "solver/core/DPKIntPoint.h"

#include <algorithm>

namespace {

// References that yield no object or something other than a point are passed over, so a constraint
// can be handed in whole.
void takePoints(const DPKExtContext& context, const DPKExtObject& referrer, std::vector<DPKIntPoint*>& points) {
    for (int i = 0; i < referrer.GetRefCount(); ++i)
        if (const DPKExtGeoObject* point = context.GetGeoObject(referrer.GetRef(i));
            point && point->GetKind() == DPK_POINT)
            points.push_back(point->GetIntPoint());
}

// A point may be listed twice, for instance as a segment's end and again through an incidence. If
// the object is itself a point, its incidences list it too.
std::vector<DPKIntPoint*> pointsOn(const DPKExtContext& context, const DPKExtGeoObject& object, bool withSources) {
    std::vector<DPKIntPoint*> points;
    if (object.GetKind() == DPK_SEGMENT) takePoints(context, object, points);
    for (const DPKExtConstraint* constraint : object.GetConstraints())
        if (constraint->GetKind() == DPK_INCIDENCE || (withSources && constraint->GetKind() == DPK_CURVE_DEPENDENCY))
            takePoints(context, *constraint, points);
    return points;
}

bool isAmong(const std::vector<DPKIntPoint*>& points, const DPKIntPoint& point) {
    return std::any_of(points.begin(), points.end(),
                       [&](const DPKIntPoint* other) { return other->Representative() == point.Representative(); });
}

} // namespace

bool DPKIsPutOn(const DPKExtContext& context, const DPKIntPoint& point, const DPKExtGeoObject& object) {
    return isAmong(pointsOn(context, object, false), point);
}

std::vector<const DPKExtGeoObject*> DPKFindMeeting(const DPKExtContext& context, const DPKExtGeoObject& object) {
    std::vector<const DPKExtGeoObject*> others;
    // The comparison serves as an index: if reference 0 is this object it gives 1, otherwise 0,
    // which picks the other party.
    for (const DPKExtConstraint* constraint : object.GetConstraints())
        if (constraint->GetKind() == DPK_INCIDENCE)
            others.push_back(context.GetGeoObject(constraint->GetRef(constraint->GetRef(0) == object.GetHandle())));
    return others;
}

std::vector<DPKIntPoint*> DPKFindPointsOn(const DPKExtContext& context, const DPKExtGeoObject& object) {
    return pointsOn(context, object, true);
}

std::vector<DPKIntPoint*> DPKFindSharedPoints(const DPKExtContext& context, const DPKExtGeoObject& first,
                                              const DPKExtGeoObject& second) {
    std::vector<DPKIntPoint*> points = DPKFindPointsOn(context, first);
    if (points.empty()) return points;
    const std::vector<DPKIntPoint*> others = DPKFindPointsOn(context, second);
    // Filtering the first list keeps its own pointers, even where the second object holds a
    // different point with the same representative.
    std::erase_if(points, [&](const DPKIntPoint* point) { return !isAmong(others, *point); });
    return points;
}
