// The best fit of one figure to another: the rigid motion that carries points and lines as near as it can to where
// others lie. Points decide by least squares; lines only where the points leave the turn or the shift open.
#pragma once

#include "solver/core/Geo2D.h"

#include <vector>

class DPKClusterFrame {
public:
    void AddPoint(const Geo2DPoint& from, const Geo2DPoint& to) { points_.push_back({from, to}); }
    void AddLine(const Geo2DLine& from, const Geo2DLine& to) { lines_.push_back({from, to}); }

    // The identity without any object.
    Geo2DMotion Motion() const;

private:
    template <class Record>
    struct Pair {
        Record from, to;
    };

    bool turnByPoints(Geo2DMotion* motion) const;
    void turnByLines(Geo2DMotion* motion) const;
    void shiftByLines(Geo2DMotion* motion) const;
    Pair<Geo2DPoint> centre() const;

    std::vector<Pair<Geo2DPoint>> points_;
    std::vector<Pair<Geo2DLine>> lines_;
};
