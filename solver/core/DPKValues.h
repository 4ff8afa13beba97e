// The values of any geometric object; its kind says which member holds.
#pragma once

#include "solver/core/Geo2D.h"

// Of a point or a line.
union DPKPlace {
    Geo2DLine line;
    Geo2DPoint point;

    DPKPlace() : line() {}
    DPKPlace(const Geo2DPoint& value) : point(value) {}
    DPKPlace(const Geo2DLine& value) : line(value) {}
};

union DPKValues {
    Geo2DMotion motion; // a cluster: where its frame lies
    DPKPlace place;
    Geo2DPoint point;
    Geo2DLine line;

    DPKValues() : motion() {}
    DPKValues(const Geo2DMotion& value) : motion(value) {}
    DPKValues(const DPKPlace& value) : place(value) {}
    DPKValues(const Geo2DPoint& value) : point(value) {}
    DPKValues(const Geo2DLine& value) : line(value) {}
};
