#pragma once

#include "scheduler/engine/plan/Prices.h"

// Starts for all blocks of a knot, so that least has to make room for them.
//
// What has to follow soon can't be moved alone: each block is held by its neighbours. So the starts are chosen
// together, block by block: each start goes on from the cheapest way to place the blocks before that lets it, and only
// a few of the cheapest ways are kept (beam search). How far any two blocks have to be apart is found out once, with
// all that is between them: so whatever has its start, the others can still follow.
class KnotPlaces {
public:
    using Time = ProjectPlan::Time;
    struct Start {
        int block;
        Time time;
    };

    KnotPlaces(const ProjectPlan& plan, const PartialSchedule& schedule, const Prices& prices);

    // False: none was found that costs less than `most` while the knot's neighbours stay.
    bool Find(int knot, double most);
    const std::vector<Start>& Starts() const { return starts_; } // of the blocks that need somebody
    long Work() const { return work_; }                          // done so far, in units of some 10 nanoseconds

private:
    struct Range {
        Time first, last;
    };
    struct Try {
        Time start;
        double cost;
    };
    struct Way { // to place some blocks
        double cost;
        Time start; // of the last one
        int before; // the way that it goes on from
    };
    using Distances = std::vector<std::vector<Time>>; // at least, from the start of each block to each other's

    const ProjectPlan& plan_;
    const PartialSchedule& schedule_;
    const Prices& prices_;
    std::vector<Distances> distances_; // by knot; empty: not known yet
    Dice dice_;
    long work_ = 0;
    std::vector<Start> starts_;

    // Of the knot that is being placed.
    int knot_ = 0;
    double most_ = 0;
    std::vector<Range> ranges_;          // by place in the knot
    std::vector<int> busy_;              // places of the blocks that need somebody
    std::vector<std::vector<Way>> ways_; // by how many of these have been placed
    std::vector<Range> next_;            // by way: where the next one can start
    std::vector<Time> moments_;
    std::vector<Try> tries_;
    std::vector<double> costs_;

    int BlockOf(std::size_t nth) const { return plan_.knots[knot_][busy_[nth]]; }
    const Distances& FindDistances();
    bool FindRanges();
    Range RangeAlone(int block) const;
    void LimitFirst();
    bool GoOn(std::size_t nth);
    Range RangeBehind(std::size_t nth, int way) const;
    void FindMoments(const PartialSchedule::Item& item);
    void ChooseTries();
    void Rate(const PartialSchedule::Use& use);
    double CostOf(int item) const;
    void ReadStarts();
};
