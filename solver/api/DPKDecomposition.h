// The tree of clusters in which a model is solved, with every mark that building it leaves on the model.
//
// It lies there after a structural change: rigid sets first, each a cluster of its own, then everything else, taken
// apart into rigid parts where that can be done. Constraints that a rigid set fulfils by itself are left to it. All of
// this ends with the tree: its destructor leaves the model as if nothing had been built. So it has to go before any
// object of the model does.
#pragma once

#include "solver/core/DPKClusterTree.h"

#include <span>
#include <vector>

class DPKCluster;
class DPKExtConstraint;
class DPKExtContext;
class DPKExtGeoObject;
class DPKExtRigidSet;
class DPKIntConstraint;
class DPKIntFigures;

class DPKDecomposition {
public:
    // The tree does without the constraints that are left out. `figures`, unless null, learns what hangs together.
    DPKDecomposition(DPKExtContext& context, std::span<DPKExtConstraint* const> leftOut, DPKIntFigures* figures);
    ~DPKDecomposition();
    DPKDecomposition(const DPKDecomposition&) = delete;
    DPKDecomposition& operator=(const DPKDecomposition&) = delete;

    // Finds the rigid parts, as far as the context's options ask for them, and the order of curves that depend on other
    // geometry. DPKDone, or what ends the solve: DPKRejected for a curve that depends on itself.
    int TakeApart();

    DPKCluster& Root() const { return *root_; }

private:
    void leaveFreeSegments(bool left);
    void leaveThoseOf(const DPKExtGeoObject& object);
    void leaveToRigidSets();
    void leave(DPKExtConstraint& constraint);
    void findSurplusIncidences();
    void buildRigidSets();
    void fillRoot(DPKIntFigures* figures);
    bool liesInRigidSet(DPKIntConstraint& constraint) const;
    int takeApart(DPKCluster*& cluster);

    DPKExtContext& context_;
    DPKClusterTree tree_;
    DPKCluster* root_;
    std::vector<DPKExtConstraint*> left_; // to rigid sets, or out
};
