#pragma once

#include <vector>

class DPKExtContext;
class DPKExtGeoObject;
class DPKIntPoint;

// The points that incidences put on both objects, or that segments end in, each as the first object has it. Points that
// are one by other incidences count as shared, too.
std::vector<DPKIntPoint*> DPKFindSharedPoints(const DPKExtContext& context, const DPKExtGeoObject& first,
                                              const DPKExtGeoObject& second);
// The points that the application draws a curve through. They may lie beside it.
std::vector<DPKIntPoint*> DPKFindSourcePoints(const DPKExtContext& context, const DPKExtGeoObject& curve);
