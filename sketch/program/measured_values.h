#pragma once
// The value that a constraint would have on the geometry as it is.

#include "sketch/app/constraint_types.h"

#include <TDF_Label.hxx>

#include <vector>

class CDPKTestDoc;

// The distance of a single segment is that of its ends: these take its place, so that the value isn't negative. All
// others stand for themselves.
std::vector<TDF_Label> GetMeasuredObjects(const CDPKTestConstrProp& type, const std::vector<TDF_Label>& selection,
                                          const CDPKTestDoc& sketch);

// Shapes that the type accepts. 0 for types without a value.
double MeasureValue(const CDPKTestConstrProp& type, const std::vector<TopoDS_Shape>& shapes, const CDPKTestDoc& sketch);
