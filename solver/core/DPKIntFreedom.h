// Which members of a cluster give way while the others stay frozen, and which unknowns change with them.
//
// Three choices lead from what is violated. FreeAll takes the members of all violated constraints, FreeCover only one
// of each. Grow takes their neighbourhood while everything else stays in place: then an unknown that is measured at a
// free member changes, and so does all that measures it.
#pragma once

#include "solver/core/DPKIntTies.h"

#include <unordered_set>

// Unknowns that change, with all that equations tie to them.
class DPKIntChanges {
public:
    void Add(const DPKIntVariable& variable);
    void Add(const DPKIntGenericConstraint& constraint); // all that it speaks of
    bool Holds(const DPKIntVariable& variable) const { return known_.contains(&variable); }
    bool Touch(const DPKIntGenericConstraint& constraint) const;
    const std::vector<const DPKIntVariable*>& All() const { return all_; }

private:
    void enter(const DPKIntVariable& variable);

    std::unordered_set<const DPKIntVariable*> known_;
    std::vector<const DPKIntVariable*> all_; // in the order they were found
};

class DPKIntFreedom {
public:
    DPKIntFreedom(const DPKIntTies& ties, const DPKIntChanges& changes);

    void FreeAll();
    void FreeCover();
    // With one more ring of neighbours each time. Stops soon after more than `most` constraints speak of what is free.
    void Grow(int most);

    bool IsFree(int member) const { return isFree_[member]; }
    bool IsFree(const DPKIntTies::Tie& tie) const { return isFree_[tie.first] || isFree_[tie.second]; }
    int FreeTieCount() const { return freeTieCount_; }
    const DPKIntChanges& Changes() const { return changes_; }

private:
    void free(int member);
    void freeEnds(const DPKIntTies::Tie& tie);
    void follow(int freeMember);
    void follow(const DPKIntVariable& changing);

    const DPKIntTies& ties_;
    DPKIntChanges changes_;
    std::vector<char> isFree_;
    std::vector<int> freeMembers_; // in the order they became so
    int freeTieCount_ = 0;
    std::size_t followedMembers_ = 0, followedUnknowns_ = 0;
};
