#pragma once

#include <vector>

class DPKExtContext;
class DPKExtGeoObject;
class DPKIntPoint;

// The points that incidences put on both objects, or that segments end in, each as the first object has it. Points that
// are one by other incidences count as shared, too. With `sources`, also those that the application draws a curve
// through; they may lie beside it.
std::vector<DPKIntPoint*> DPKFindSharedPoints(const DPKExtContext& context, const DPKExtGeoObject& first,
                                              const DPKExtGeoObject& second, bool sources = false);
