// The part of a cluster that a drag looks at.
//
// A large drawing had better not even be looked at as a whole at each step. So a drag begins with some hundred
// constraints around the hand (DPKSurroundings), and Widen() goes further out, until nothing lies beyond.
#pragma once

#include "solver/core/DPKCluster.h"
#include "solver/foundation/DPKSurroundings.h"

#include <optional>

class DPKClusterSurroundings {
public:
    DPKClusterSurroundings(const DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects);

    void Widen();
    void Narrow(); // to where it began
    // Whether nothing lies beyond that could move.
    bool IsAll() const { return !part_ || part_->IsExhausted(); }
    // Whether that was so from the beginning.
    bool IsAllNearby() const { return isAllNearby_; }

    // Those that speak of anything that may move, in the order of the cluster.
    std::vector<DPKIntGenericConstraint*> Constraints() const;
    // By the number of the member.
    bool MayMove(int member) const { return part_ ? part_->IsReleased(member) : member != frame_; }
    // The unknown values that may change, and those of the whole cluster.
    std::vector<DPKIntVariable*> Variables() const;
    const std::vector<DPKIntVariable*>& AllVariables() const { return variables_; }

private:
    void collect(DPKIntGenericConstraint* constraint);
    void growTo(std::size_t size);

    const DPKCluster& cluster_;
    int memberCount_;
    int frame_;              // the member that holds the frame of the drawing; it stays
    std::vector<int> first_; // the members that are dragged
    std::vector<DPKIntGenericConstraint*> constraints_;
    std::vector<DPKIntVariable*> variables_;
    // Things are the members, by their numbers, and behind them the variables.
    DPKLists thingsOf_, constraintsOf_;
    std::optional<DPKSurroundings> part_; // none of a small cluster, which takes part as a whole
    bool isAllNearby_ = false;
};
