// Directions that are tied to each other by known turns: angles between lines, and lines of one rigid part.
//
// A forest over all objects, whose links carry the turn from an object to the one above it. Links are never rearranged,
// so that a turn can be changed later: whoever solves the figure again sets the turns anew in the order in which they
// were made. The depth stays logarithmic because the smaller tree always goes below the larger.
#pragma once

#include "solver/foundation/DPKGroups.h"

#include <vector>

class DPKGCDirections {
public:
    explicit DPKGCDirections(int count);

    int Root(int object) const { return classes_.Find(object); }
    bool AreTied(int a, int b) const { return Root(a) == Root(b); }
    int ClassSize(int object) const { return size_[Root(object)]; }
    // The turn from the direction of a to that of b, which are tied.
    double Turn(int a, int b) const;

    // Ties b to a; answers the number of the link, or -1 when they are tied already.
    int Join(int a, int b, double turn);
    void SetTurn(int link, double turn);

private:
    struct Link {
        int a, b;
        int lower, upper; // the roots that it joined
    };

    // The turn to the object from the nearest of the two ends of a link above it.
    double turnBelow(int object, const Link& link) const;

    std::vector<int> above_;
    std::vector<double> turn_; // direction(object) - direction(above)
    std::vector<int> size_;
    DPKGroups classes_;
    std::vector<Link> links_;
};
