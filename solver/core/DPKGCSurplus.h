// Names constraints of a figure that others already imply, so that it can be solved without them. By counting alone it
// doesn't find all: what the user is told comes from DPKGCRank.
//
// Three counts, from the narrowest to the widest:
// 1. Angles between lines form a forest; one that closes a cycle is surplus.
// 2. Parallel lines and the points tied to them have positions along one axis. Their distances form a forest as well,
//    one for each direction: 3 + 4 = 7 needs no third dimension.
// 3. All other constraints are independent as long as each finds a freedom of its own, on the whole figure and without
//    merging anything: merged parts would hide what depends on a shared point.
#pragma once

#include "solver/core/DPKGCDirections.h"
#include "solver/core/DPKGCFigure.h"

class DPKGCFlow;

// Ties the lines of each rigid body to each other.
void DPKGCTieBodies(const DPKGCFigure& figure, DPKGCDirections& directions);
// Makes each rigid body one vertex.
void DPKGCMergeBodies(const DPKGCFigure& figure, DPKGCFlow& flow);

class DPKGCSurplus {
public:
    explicit DPKGCSurplus(const DPKGCFigure& figure);

    bool IsSurplus(int constraint) const { return surplus_[constraint]; }
    bool IsAnySurplus() const { return anySurplus_; }

private:
    void accuse(int constraint) { surplus_[constraint] = anySurplus_ = true; }
    void countAngles();
    std::vector<std::vector<int>> offsetsByDirection() const;
    void countOffsets();
    void countFreedoms();

    const DPKGCFigure& figure_;
    DPKGCDirections directions_;
    std::vector<char> surplus_;
    bool anySurplus_ = false;
};
