#pragma once

#include "scheduler/engine/plan/Handover.h"
#include "scheduler/engine/plan/KnotPlaces.h"
#include "scheduler/engine/plan/ListSchedule.h"

// Mends a schedule in which some blocks come too late, and leaves the rest as it is.
//
// Whatever is too late is taken out, and put back one after the other: where it fits, or else where it costs least to
// make room for it. Whoever was hard to place costs more each time, and all costs waver, and so the search leaves its
// circles. This is known as guided ejection search.
//
// What has to follow something else soon moves with it (KnotPlaces), where it can't move alone.
//
// Where something has hardly any choice of times, like an appointment, people hand over to each other what keeps them
// from it.
//
// Whoever has to begin first is put back first, also of those who made room. So nobody who has time fills the gaps that
// others can't do without.
class PlanRepair {
public:
    using Time = ProjectPlan::Time;
    using Schedule = ListSchedule::Schedule;

    PlanRepair(const ProjectPlan& plan, std::function<bool()> stops);
    PlanRepair(const PlanRepair&) = delete;

    bool Take(const Schedule& schedule, Time aim); // so that it ends by then; false: it can't
    bool GoOn(long work);                          // true: all is in time
    std::size_t Fewest() const { return fewest_; } // items that were ever left to be placed
    Schedule Result() const;                       // starts and choices
    // Done so far, in units of some 10 nanoseconds.
    long Work() const { return work_ + schedule_.Work() + handover_.Work() + knotPlaces_.Work(); }

private:
    struct Place : PartialSchedule::Place {
        double cost;
        std::vector<int> out;                    // items that make room
        std::vector<std::pair<int, int>> handed; // turns that others take: these people
    };
    struct Range {
        Time first, last;
    };
    struct Gap {
        Time start;
        double cost; // of those who would have to go
    };
    struct Candidate {
        double cost;
        int person;
        bool operator<(const Candidate& other) const { return cost < other.cost; }
    };

    const ProjectPlan& plan_;
    const std::function<bool()> stops_;
    PartialSchedule schedule_;
    Handover handover_;
    KnotPlaces knotPlaces_;
    bool areDifferent_ = false;            // people, in what they take from stocks
    std::vector<double> weights_, prices_; // of taking items out
    std::vector<double> moods_;            // factors for them
    std::vector<int> ranks_;               // of items: in which order they are placed
    std::vector<int> open_;                // items to be placed, the next one last
    std::size_t fewest_ = 0;               // that were open
    long fewestAt_ = 0;                    // in steps
    std::vector<int> choices_;             // as in schedules
    bool follows_ = false;                 // these
    long work_ = 0;
    long steps_ = 0;
    std::minstd_rand random_{1};
    Place place_, best_;     // for the next item: one that is tried, and the cheapest
    Range between_{0, 0};    // its neighbours in the plan: where it can start if they stay
    std::size_t beside_ = 0; // whose turns the start was chosen: a place in the group
    bool squeezes_ = false;  // a parent between others
    int passedOn_ = 0;       // how often blocks that nobody works on passed on what the tried one wants
    std::vector<Candidate> candidates_;
    std::vector<PartialSchedule::Taker> takers_; // of what is tried
    std::vector<double> needed_;                 // from a stock, before each next supply

    int Below(int n) { return int(random_() % unsigned(n)); }
    const PartialSchedule::Item& ItemAt(int item) const { return schedule_.Items()[item]; }
    // Two who want the same place would else take it from each other until both cost more than all others.
    double CostOf(int item) const {
        return weights_[item] * prices_[item] * moods_[std::size_t(item + 7 * steps_) % moods_.size()];
    }
    int CheapestReason() const;
    void Weigh(int item);
    void Rank();
    bool Clear(Time aim);
    std::vector<int> FindOpen(const std::vector<Time>& starts) const;
    bool Follow(int item, Time start);

    void Open(int item);
    void LetOthersFirst();
    void Postpone(int item);
    void PlaceNext();
    void PutOrPostpone(int item);
    bool MovesKnot(int item);
    void PlaceKnot();
    bool MakeRoom();
    void TryBetweenNeighbours(int item);
    int CountOtherTries(int item) const;
    Time AnyStart(int item);
    Time StartBeside(int person, Range range);
    Gap FindGap(const PartialSchedule::Use& use, int person, Time length, Range range);
    void Try(int item, Time start);
    bool IsOut(int item) const;
    void Remove(int item);
    void MeetRival(int item);
    bool IsHold(int item) const { return item >= int(plan_.blocks.size()); }
    bool PassesOn();
    void BeginBy(int block, Time latest, int depth = 0);
    void WaitUntil(int block, Time earliest, int depth = 0);
    bool HasLittleChoice(int item) const;
    bool HasLittleRoom(int item) const;
    Range AnyRange(int item);
    Range WidestRange(const PartialSchedule::Item& item) const {
        return {plan_.blocks[item.first].earliest, schedule_.Latest(item.first)};
    }
    Time LengthOf(const PartialSchedule::Item& item, const PartialSchedule::Use& use) const {
        return schedule_.Early(item.last) + use.end - schedule_.Early(item.first) - use.begin;
    }
    void ChoosePeople(const PartialSchedule::Use& use, Time begin, Time end);
    void RatePeople(const PartialSchedule::Use& use, Time begin, Time end);
    double CostToFollow(const PartialSchedule::Use& use, std::size_t place, Time begin, Time end) const;
    bool IsChosen(int person, const PartialSchedule::Use& use) const;
    void LetHandOver(int item);
    void TakeOver(int asked);
    void FreeStocks();
    void FreeStock(int stock);
    int FindTaker(int stock, int supply);
};
