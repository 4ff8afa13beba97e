// Makes the numerical problem of a cluster small: freezes what needn't move.
//
// Only what the violated constraints touch has to give way. Those objects stay free; all others are frozen in groups
// that their constraints, which hold, join, and each group takes part as one rigid body. So an edited value in a large
// figure is solved for a few unknowns, and the rest of the figure keeps its shape.
//
// A variable that an equation is about to change counts as violating every constraint that carries it.
//
// Groups that move as wholes would turn a drawing that isn't fixed when one of its lines has to. So at first all that
// is frozen stays where it is, and some rings of neighbours are free instead. That is a solution only as long as
// nothing goes much further than something misses: otherwise more had better move, each by less.
#pragma once

#include "solver/core/DPKCluster.h"
#include "solver/foundation/DPKGroups.h"

#include <unordered_set>

class DPKIntHRigidification {
public:
    // What is free: the neighbourhood of the violated constraints, while the rest stays; one object of each of them; or
    // all of their objects.
    enum class Free { Near, Cover, All };

    DPKIntHRigidification(DPKCluster& cluster, Free free, int rings = 0);
    ~DPKIntHRigidification();

    // DPKDone when the cluster's records hold a solution; DPKFailed when too little can be frozen or the rest can't be
    // solved: then nothing has changed. DPKStopped by the user.
    int Run();
    // So much is violated that no other choice of what is free pays, either.
    bool IsHopeless() const { return isHopeless_; }
    // The unknowns that the solution made known.
    const std::vector<DPKIntVariable*>& Variables() const { return unknowns_; }

private:
    // A constraint between two members of the cluster, numbered as geometric objects first, then sub-clusters.
    struct Edge {
        DPKIntConstraint* constraint;
        int first, second;
        bool isViolated;
    };

    bool findEdges();
    void findUnknowns();
    void findChangingVariables();
    void follow(std::vector<DPKIntEngConstraint*> open);
    bool isChanging(const DPKIntGenericConstraint& constraint) const;
    void freeAll();
    void freeCover();
    void freeNear();
    bool freeWhatChanges();
    bool isWorthwhile() const;
    bool isTopLevel(const Edge& edge) const { return isFree_[edge.first] || isFree_[edge.second]; }
    void buildReduced();
    void takeSolution();
    void measureFigures();
    double extentOf(const DPKIntGeoObject& object);
    double missOf(const DPKIntConstraint& constraint);
    bool isStretched(const std::vector<DPKIntVariable*>& variables, const std::vector<double>& before);

    int memberIndex(const DPKIntGeoObject* object) const;
    DPKIntGeoObject* member(int index) const;
    int memberCount() const;

    DPKCluster& cluster_;
    Free free_;
    int rings_;
    bool isHopeless_ = false;
    double largestMiss_ = 0; // as a length
    int frame_ = -1;         // the member that is the frame of the drawing
    DPKGroups figures_;
    std::vector<double> extents_; // of figures, once somebody asks
    double reach_ = 0;            // of a line, at least
    std::vector<Edge> edges_;
    std::vector<char> isFree_;
    std::vector<DPKIntVariable*> unknowns_;
    std::unordered_set<const DPKIntVariable*> changing_;
    DPKClusterTree tree_; // what the reduced problem is made of
    DPKCluster* reduced_;
};
