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

std::vector<DPKIntPoint*> pointsOn(const DPKExtContext& context, const DPKExtGeoObject& object, bool sources) {
    std::vector<DPKIntPoint*> points;
    if (object.GetKind() == DPK_SEGMENT) takePoints(context, object, points);
    for (const DPKExtConstraint* constraint : object.GetConstraints())
        if (constraint->GetKind() == DPK_INCIDENCE || (sources && constraint->GetKind() == DPK_CURVE_DEPENDENCY))
            takePoints(context, *constraint, points);
    return points;
}

} // namespace

std::vector<DPKIntPoint*> DPKFindSharedPoints(const DPKExtContext& context, const DPKExtGeoObject& first,
                                              const DPKExtGeoObject& second, bool sources) {
    std::vector<DPKIntPoint*> points = pointsOn(context, first, sources);
    if (points.empty()) return points;
    const std::vector<DPKIntPoint*> others = pointsOn(context, second, sources);
    std::erase_if(points, [&](const DPKIntPoint* point) {
        return std::none_of(others.begin(), others.end(), [&](const DPKIntPoint* other) {
            return other->Representative() == point->Representative();
        });
    });
    return points;
}
