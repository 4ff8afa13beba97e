#include "solver/api/shared_points.h"

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtGeoObject.h"
#include "solver/core/DPKIntPoint.h"

#include <algorithm>

namespace {

void takePoints(const DPKExtContext& context, const DPKExtObject& referrer, std::vector<DPKIntPoint*>& points) {
    for (int i = 0; i < referrer.GetRefCount(); ++i)
        if (const DPKExtGeoObject* point = context.GetGeoObject(referrer.GetRef(i));
            point && point->GetKind() == DPK_POINT)
            points.push_back(point->GetIntPoint());
}

std::vector<DPKIntPoint*> pointsOf(const DPKExtContext& context, const DPKExtGeoObject& object,
                                   int32_t constraintKind) {
    std::vector<DPKIntPoint*> points;
    for (const DPKExtConstraint* constraint : object.GetConstraints())
        if (constraint->GetKind() == constraintKind) takePoints(context, *constraint, points);
    return points;
}

std::vector<DPKIntPoint*> pointsOn(const DPKExtContext& context, const DPKExtGeoObject& object) {
    std::vector<DPKIntPoint*> points = pointsOf(context, object, DPK_INCIDENCE);
    if (object.GetKind() == DPK_SEGMENT) takePoints(context, object, points);
    return points;
}

} // namespace

std::vector<DPKIntPoint*> DPKFindSharedPoints(const DPKExtContext& context, const DPKExtGeoObject& first,
                                              const DPKExtGeoObject& second) {
    std::vector<DPKIntPoint*> points = pointsOn(context, first);
    if (points.empty()) return points;
    const std::vector<DPKIntPoint*> others = pointsOn(context, second);
    std::erase_if(points, [&](const DPKIntPoint* point) {
        return std::none_of(others.begin(), others.end(), [&](const DPKIntPoint* other) {
            return other->Representative() == point->Representative();
        });
    });
    return points;
}

std::vector<DPKIntPoint*> DPKFindSourcePoints(const DPKExtContext& context, const DPKExtGeoObject& curve) {
    return pointsOf(context, curve, DPK_CURVE_DEPENDENCY);
}
