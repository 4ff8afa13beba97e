#pragma once

#include "scheduler/engine/plan/RoomMaker.h"

// Finds a place for an item in a schedule: where it fits, or else where it costs least to make room for it.
//
// Looks between its neighbours in the plan first, and there in the time of any who could do it. Where these can't all
// stay, it tries some other times. And where something has hardly any choice of times, like an appointment, people hand
// over to each other what keeps them from it.
class PlaceFinder {
public:
    using Time = ProjectPlan::Time;
    using Place = RoomMaker::Place;

    PlaceFinder(const ProjectPlan& plan, const PartialSchedule& schedule, const Prices& prices, Dice& dice);

    void Follow(const std::vector<int>* choices) { room_.Follow(choices); } // as RoomMaker does
    const Place& Find(int item);                                            // costs Prices::impossible: there is none
    const Place& FindNear(int item, Time start);                            // or as near as its own times let it
    long Work() const { return work_ + room_.Work(); } // done so far, in units of some 10 nanoseconds

private:
    struct Range {
        Time first, last;
    };
    struct Gap { // for an item
        Time start;
        double cost; // of those who would have to go
    };

    const ProjectPlan& plan_;
    const PartialSchedule& schedule_;
    const Prices& prices_;
    Dice& dice_;
    RoomMaker room_;
    long work_ = 0;
    Range between_{0, 0}; // the item's neighbours in the plan: where it can start if they stay

    double Cost() const { return room_.Best().cost; }
    const PartialSchedule::Item& ItemAt(int item) const { return schedule_.Items()[item]; }
    Range WidestRange(const PartialSchedule::Item& item) const {
        return {plan_.blocks[item.first].earliest, schedule_.Latest(item.first)};
    }
    void TryBetweenNeighbours(const PartialSchedule::Item& item);
    Range RangeBetweenNeighbours(const PartialSchedule::Item& item) const;
    bool IsBetweenNeighbours(Time start) const { return between_.first <= start && start <= between_.last; }
    Gap FindGap(const PartialSchedule::Use& use, Time span);
    Gap FindGap(const PartialSchedule::Use& use, Time span, int person);
    int CountOtherTries(int item) const;
    bool HasLittleChoice(int item) const;
    bool HasLittleRoom(int item) const;
    Range AnyRange(int item);
    Time AnyStart(int item);
    Time StartBehindSupply(const PartialSchedule::Taker& taker, Range range);
    Time StartBeside(const PartialSchedule::Use& use, Range range);
};
