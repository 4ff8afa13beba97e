// What lies around some objects of a cluster, for a drag.
//
// Who drags a point doesn't mean what lies far away, and a large drawing had better not even be looked at as a whole
// at each step. So a drag begins with some hundred constraints around the hand: what only these speak of may move, all
// else stays where it is drawn. Widen() goes further out, until nothing lies beyond.
//
// What very many constraints speak of, such as a radius that all arcs share, would lead everywhere at once: it stays,
// too, until all that hangs together with the objects may move.
#pragma once

#include "solver/core/DPKCluster.h"
#include "solver/foundation/DPKLists.h"

#include <cstddef>

class DPKClusterSurroundings {
public:
    DPKClusterSurroundings(const DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects);

    void Widen();
    void Narrow(); // to where it began
    // Whether nothing lies beyond that could move.
    bool IsAll() const { return isAll_; }
    // Whether that was so from the beginning.
    bool IsAllNearby() const { return isAllNearby_; }

    // Those that speak of anything that may move, in the order of the cluster.
    std::vector<DPKIntGenericConstraint*> Constraints() const;
    // By the number of the member.
    bool MayMove(int member) const { return mayChange_[member] != 0; }
    // The unknown values that may change, and those of the whole cluster.
    std::vector<DPKIntVariable*> Variables() const;
    const std::vector<DPKIntVariable*>& AllVariables() const { return variables_; }

private:
    int thingCount() const { return memberCount_ + static_cast<int>(variables_.size()); }
    void collect(DPKIntGenericConstraint* constraint);
    void growTo(std::size_t size);
    void release(int thing);

    const DPKCluster& cluster_;
    int memberCount_;
    int frame_;              // the member that holds the frame of the drawing; it stays
    std::vector<int> first_; // the members that are dragged
    std::vector<DPKIntGenericConstraint*> constraints_;
    std::vector<DPKIntVariable*> variables_;
    // Things are the members, by their numbers, and behind them the variables.
    DPKLists thingsOf_, constraintsOf_;
    std::vector<char> mayChange_, isMet_; // by thing
    std::vector<char> isPart_;            // by constraint
    std::size_t size_ = 0;                // of the part, in constraints
    std::vector<int> queue_;              // things in the order in which they were met
    std::size_t next_ = 0;                // of these, to be released
    std::vector<int> shared_;             // things of very many constraints
    bool isAll_ = false, isAllNearby_ = false;
};
