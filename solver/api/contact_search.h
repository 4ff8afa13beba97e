#pragma once
// Finds where curved shapes of a drawing touch, or would touch if they lay a little nearer or further.
//
// That is where one of them has to be shifted and turned least for it; so it may be the end of a curve. Shapes that
// overlap a little touch where they do, not where they cross, and a shape that was drawn inside another touches it from
// inside.

#include "solver/api/DPKShapeContact.h"

#include <functional>

// A place on a shape in the drawing, and its derivative by the parameter.
struct DPKContactPlace {
    Geo2DPoint point;
    double dx, dy;
};
// In the drawing as the solver has it.
DPKContactPlace DPKPlaceOf(const DPKShapeContact& contact, double parameter);

// What a shape touches: a line, a circle, or a point (radius 0).
struct DPKContactPartner {
    bool isLine = false;
    Geo2DLine line;
    Geo2DPoint centre;
    double radius = 0;
    bool changesSide =
        false; // a circle touches the shape from inside when it was drawn outside, and the other way round
};
// Whether the partner, or the second shape, would be well placed after this shift. Other contacts are only taken where
// there is none such.
using DPKIsWellPlaced = std::function<bool(double dx, double dy)>;

// The parameters, those of shapes that are not free as they are stored.
struct DPKFoundContact {
    double first = 0, second = 0;
    double way = 0;           // that one of them is shifted
    bool isNearest = true;    // or there is a nearer one, which isn't well placed
    bool isWellPlaced = true; // or none is
    bool changesSide = false; // of a circle, as wanted
};
DPKFoundContact DPKFindContact(const DPKShapeContact& shape, const DPKContactPartner& partner,
                               const DPKIsWellPlaced& isWellPlaced = nullptr);
DPKFoundContact DPKFindContact(const DPKShapeContact& first, const DPKShapeContact& second,
                               const DPKIsWellPlaced& isWellPlaced = nullptr);

// A circle or an ellipse, with the direction of its first axis.
struct DPKOval {
    double x, y, dx, dy, first, second;
};
// How far the first reaches through the second's edge, to the side where less of it lies: out of it or, below 0, into
// it. As a part of the second's size; 0 where they only touch.
double DPKReachThrough(const DPKOval& a, const DPKOval& b);
bool DPKDoCross(const DPKOval& a, const DPKOval& b);
