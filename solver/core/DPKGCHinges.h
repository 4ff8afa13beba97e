// Takes a figure apart where nothing but one point holds it together.
//
// Two triangles that share a corner are rigid each for itself, but not together. Counting freedoms over the whole
// figure would give the corner to one of them and leave the other in pieces. So each side gets a copy of the corner, is
// solved on its own, and is hung up on the common point afterwards.
//
// The points are the cut vertices of the graph of objects, bodies and constraints, found by one depth-first search
// with low numbers. Lines and bodies are never cut: two parts on one line can slide, not turn.
#pragma once

#include "solver/core/DPKGCFigure.h"

struct DPKGCHinges {
    // Copies of points follow the objects of the given figure; constraints keep their order.
    explicit DPKGCHinges(DPKGCFigure input);

    DPKGCFigure figure;
    std::vector<int> original; // for each copy: the point that it is a copy of
};
