#pragma once
// How points and edges look.

#include "sketch/view/CDPKTestAISShape.h"

#include <memory>

// Null for what can't be shown.
std::unique_ptr<CDPKTestAISShape> MakeShapePresentation(const TopoDS_Shape& shape, const CDPKTestDoc& document,
                                                        bool isPreview = false, bool isDashed = false);
