// One drag in a cluster, from its first step until anything else changes.
//
// It is solved near the hand first, and further out only when that won't do (DPKClusterSurroundings). The numeric
// problems of each reach are kept from step to step: whoever pulls at a stretched outline asks for all of it again and
// again, and most of the time would go into posing that.
#pragma once

#include "solver/core/DPKClusterProblem.h"
#include "solver/core/DPKClusterSurroundings.h"

class DPKClusterDrag {
public:
    DPKClusterDrag(DPKCluster& cluster, std::span<DPKIntGeoObject* const> moved);

    // Whether these are dragged, and haven't been let go since.
    bool IsFor(std::span<DPKIntGeoObject* const> moved) const;
    // Brings the objects as near to their targets as the constraints let them, and writes that to the cluster's records
    // and the variables. A DPKResult.
    int MoveTo(std::span<const DPKValues> targets);
    // That it may change.
    const std::vector<DPKIntVariable*>& Variables() const { return around_.AllVariables(); }

    // --- what the last step can have moved ---
    bool IsLocal() const { return !around_.IsAllNearby(); }
    // The same as long as nothing else can.
    uint64_t Number() const { return posed_[reach_].number; }
    // Points, lines and variables, by address: to look them up.
    std::vector<const DPKIntObject*> Moving() const;
    // Gives them their places, as DPKCluster::UpdateMembers does for all.
    void UpdateMoving(const Geo2DMotion& placement) const;

private:
    DPKClusterProblem& problem() const { return *posed_[reach_].problem; }
    void take(std::size_t reach);
    void changeTo(std::size_t reach);
    int solve(std::span<const DPKValues> targets);

    DPKCluster& cluster_;
    std::vector<DPKIntGeoObject*> moved_;
    const uint64_t dragNumber_;
    DPKClusterSurroundings around_;
    struct Posed {
        std::unique_ptr<DPKClusterProblem> problem; // null until it is needed
        uint64_t number = 0;
        bool isOfAll = false;
    };
    std::vector<Posed> posed_;     // the nearest first; detached, but for the one that is being solved
    std::size_t reach_ = 0;        // the one that solved the last step
    uint64_t openingsNumber_ = 0;  // of the drag, for which they are posed
    bool areRecordsDrawn_ = false; // of all that doesn't move
    int stepsNearby_ = 0;          // in which nothing further out is asked
    int patience_ = 3;             // how many that will be the next time
};
