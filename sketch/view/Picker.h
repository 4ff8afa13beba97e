#pragma once
// Finds what the pointer means: the smaller thing first, then the nearer one.

#include "sketch/view/CDPKTestGraphic2dDimensionBox.h"

// Ordered by precedence.
enum class PickedPart {
    Mark,         // a point on its mark, a constraint inside its ring or on its value
    Symbol,       // strokes, rings and surroundings of the text of a constraint
    Letter,       // a text that says no value
    Curve,        // geometry
    Leader,       // the lines that lead from a symbol to geometry
    Surroundings, // nothing is drawn here
    Nothing,
};

struct Pick {
    PickedPart part = PickedPart::Nothing;
    double distance = 0; // pixels

    bool operator<(const Pick& other) const {
        return part != other.part ? part < other.part : distance < other.distance;
    }
};

Pick PickAt(const CDPKTestGraphic2dDimensionBox& box, const ViewMapping& view, const gp_XY& pixel);
// Segments and open curves need to lie inside; of circles, marks and symbols any part is enough.
bool PickInside(const CDPKTestGraphic2dDimensionBox& box, const ViewMapping& view, const Bounds& pixels);
