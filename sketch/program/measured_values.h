#pragma once
// The value that a constraint would have on the geometry as it is.

#include "sketch/app/constraint_types.h"

class CDPKTestDoc;

// Shapes that the type accepts. 0 for types without a value.
double MeasureValue(const CDPKTestConstrProp& type, const std::vector<TopoDS_Shape>& shapes, const CDPKTestDoc& sketch);
