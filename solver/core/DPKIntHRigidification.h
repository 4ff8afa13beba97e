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

#include "solver/core/DPKIntExtents.h"
#include "solver/core/DPKIntFreedom.h"

#include <optional>

class DPKClusterProblem;

class DPKIntHRigidification {
public:
    // What is free: the neighbourhood of the violated constraints, while the rest stays; one object of each of them; or
    // all of their objects.
    enum class Free { Near, Cover, All };

    // Looks at what the cluster's constraints miss, once for all tries.
    explicit DPKIntHRigidification(DPKCluster& cluster);

    // So much is violated that no choice of what is free pays.
    bool IsHopeless() const { return isHopeless_; }
    // DPKDone when the cluster's records hold a solution; DPKFailed when too little can be frozen or the rest can't be
    // solved: then nothing has changed. DPKStopped by the user. `rings` tells how many neighbours beside the nearest
    // are free; from one try to the next they may only become more.
    int Run(Free free, int rings = 0);
    // The solution isn't good enough: variables get the values back that they had before.
    void TakeBack();
    // The unknowns that the solution made known.
    const std::vector<DPKIntVariable*>& Variables() const { return unknowns_; }

private:
    struct Taken {
        DPKIntVariable* variable;
        double before;
    };

    void findChanges();
    bool findTies();
    void findUnknowns();
    double lengthOfMiss(const DPKIntConstraint& constraint);
    const DPKIntExtents& extents();

    const DPKIntFreedom* choose(Free free, int rings);
    const DPKIntFreedom* chooseNear(int rings, int most);

    void fillReduced(DPKCluster& reduced, const DPKIntFreedom& freedom, bool doesRestStay) const;
    DPKGroups joinFrozen(const DPKIntFreedom& freedom, bool doesRestStay) const;
    void addMembers(DPKCluster& reduced, const DPKGroups& groups) const;
    int solve(DPKCluster& reduced, bool isNear);
    void takeSolution(const DPKCluster& reduced);

    bool goesTooFar(double way) const;
    bool isStretched();
    bool isFarOff(const DPKIntGeoObject& object);

    DPKCluster& cluster_;
    DPKIntTies ties_;
    DPKIntChanges changes_; // that equations ask for
    std::vector<DPKIntVariable*> unknowns_;
    int violated_ = 0;
    bool isHopeless_ = false;
    double largestTurn_ = 0; // that an angle misses
    double largestMiss_ = 0; // as a length
    std::optional<DPKIntExtents> extents_;
    std::optional<DPKIntFreedom> near_, chosen_;
    int rings_ = -1; // of near_
    std::vector<Taken> taken_;
};
