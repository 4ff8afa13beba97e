#pragma once

#include <vector>

class DPKExtContext;
class DPKExtGeoObject;
class DPKIntPoint;

// Whether an incidence puts the point on the object, or a segment ends in it. Points that are one by other incidences
// count as one.
bool DPKIsPutOn(const DPKExtContext& context, const DPKIntPoint& point, const DPKExtGeoObject& object);
// What incidences put on the object, and what they put it on.
std::vector<const DPKExtGeoObject*> DPKFindMeeting(const DPKExtContext& context, const DPKExtGeoObject& object);
// The points that are put on the object, or that the application draws it through.
std::vector<DPKIntPoint*> DPKFindPointsOn(const DPKExtContext& context, const DPKExtGeoObject& object);
// The points that are put on both objects, or that the application draws a curve through, each as the first object has
// it. The latter may lie beside the curve.
std::vector<DPKIntPoint*> DPKFindSharedPoints(const DPKExtContext& context, const DPKExtGeoObject& first,
                                              const DPKExtGeoObject& second);
