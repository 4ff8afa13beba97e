// The best fit of one figure to another: the rigid motion that carries points and lines as near as it can to where
// others lie. Points and the ends of lines decide by least squares; lines without ends only where that leaves the turn
// or the shift open.
#pragma once

#include "solver/core/DPKGCFit.h"

#include <vector>

class DPKClusterFrame {
public:
    void AddPoint(const Geo2DPoint& from, const Geo2DPoint& to);
    // `reach`: how far the line goes.
    void AddLine(const Geo2DLine& from, const Geo2DLine& to, double reach);

    bool HasPoints() const { return fit_.count > 0; }
    // The identity without any object.
    Geo2DMotion Motion() const;

private:
    struct LinePair {
        Geo2DLine from, to;
    };

    Geo2DDirection turn() const;
    void shiftByLines(Geo2DMotion* motion) const;

    // The points as seen from the first of them: exact for a figure that only moved, however far it lies.
    Geo2DPoint firstFrom_, firstTo_;
    DPKGCFit fit_;
    double square_ = 0; // of all their distances from the first
    std::vector<LinePair> lines_;
};
