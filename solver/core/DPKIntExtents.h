// How large the figures of a cluster are. What constraints join is one figure, but not what they have yet to bring
// together: two figures far from each other aren't a large one. The frame of the drawing joins nothing, either.
#pragma once

#include "solver/core/DPKIntTies.h"
#include "solver/foundation/DPKGroups.h"

class DPKIntExtents {
public:
    explicit DPKIntExtents(const DPKIntTies& ties);

    // Half the diagonal of the figure that the object belongs to.
    double Of(const DPKIntGeoObject& object) const { return extents_[figures_.Find(ties_.NumberOf(object))]; }
    // Lines are long, though the points on one may lie close together: so long at least.
    double OfLines() const { return ofLines_; }

private:
    struct Box {
        double left = INFINITY, right = -INFINITY, low = INFINITY, high = -INFINITY;
        void Add(const Geo2DPoint& point);
        double Extent() const;
    };
    void measure(const DPKIntGeoObject& object, Box& figure);

    const DPKIntTies& ties_;
    DPKGroups figures_;
    std::vector<double> extents_; // by the number that stands for the figure
    double ofLines_ = 0;
    Box all_;
    int points_ = 0;
};
