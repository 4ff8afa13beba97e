// The values of any geometric object; its kind says which member holds.
#pragma once

#include "solver/core/Geo2D.h"

union DPKValues {
    Geo2DMotion motion; // a cluster: where its frame lies
    Geo2DPoint point;
    Geo2DLine line;

    DPKValues() : motion() {}
    DPKValues(const Geo2DMotion& value) : motion(value) {}
    DPKValues(const Geo2DPoint& value) : point(value) {}
    DPKValues(const Geo2DLine& value) : line(value) {}
};
