// Names the constraints of a figure that others already imply, and which those are.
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
    // Surplus, or one of those that imply a surplus one. Auxiliary angles don't count: they may be left out quietly.
    bool IsInvolved(int constraint) const { return involved_[constraint]; }
    bool IsAnySurplus() const { return anySurplus_; }

private:
    // Constraints that never close a cycle, to ask for the way between two of their objects.
    class Forest;

    void accuse(int constraint) { surplus_[constraint] = involved_[constraint] = anySurplus_ = true; }
    void countAngles(Forest& angles);
    void countOffsets();
    void countFreedoms(Forest& angles);

    const DPKGCFigure& figure_;
    DPKGCDirections directions_;
    std::vector<char> surplus_, involved_;
    bool anySurplus_ = false;
};
