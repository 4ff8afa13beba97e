// The points that a drawing has on a line, kept as sums: they tell which part of it is meant.
#pragma once

#include "solver/core/Geo2D.h"

struct DPKGCPointsOnLine {
    double count = 0;
    double along = 0, square = 0; // of their places along the line

    void Add(const Geo2DLine& line, const Geo2DPoint& point) {
        const double place = point.y * line.cos - point.x * line.sin;
        count += 1;
        along += place;
        square += place * place;
    }

    // Without points, the place that is nearest to the origin.
    Geo2DPoint Middle(const Geo2DLine& line) const {
        const double place = count > 0 ? along / count : 0;
        return {line.cos * line.d - line.sin * place, line.sin * line.d + line.cos * place};
    }

    // The squared distances from the middle.
    double Spread() const { return count > 0 ? square - along * along / count : 0; }
};
