#pragma once

#include "scheduler/engine/plan/KnotPlaces.h"
#include "scheduler/engine/plan/PlaceFinder.h"
#include "scheduler/engine/plan/PlanSchedule.h"

// Mends a schedule in which some blocks come too late, and leaves the rest as it is.
//
// Whatever is too late is taken out, and put back one after the other: where it fits, or else where it costs least to
// make room for it (PlaceFinder). Whoever was hard to place costs more each time (Prices), and so the search leaves its
// circles. This is known as guided ejection search.
//
// What has to follow something else soon moves with it (KnotPlaces), where it can't move alone.
//
// Whoever has to begin first is put back first, also of those who made room. So nobody who has time fills the gaps that
// others can't do without.
class PlanRepair {
public:
    using Time = ProjectPlan::Time;
    using Schedule = PlanSchedule;

    PlanRepair(const ProjectPlan& plan, std::function<bool()> stops);
    PlanRepair(const PlanRepair&) = delete;

    bool Take(const Schedule& schedule, Time aim); // so that it ends by then; false: it can't
    bool GoOn(long work);                          // true: all is in time
    std::size_t Fewest() const { return fewest_; } // items that were ever left to be placed
    Schedule Result() const;                       // starts and choices
    // Done so far, in units of some 10 nanoseconds.
    long Work() const { return places_.Work() + schedule_.Work() + knotPlaces_.Work(); }

private:
    using Place = PlaceFinder::Place;

    const ProjectPlan& plan_;
    const std::function<bool()> stops_;
    Dice dice_;
    PartialSchedule schedule_;
    Prices prices_;
    PlaceFinder places_;
    KnotPlaces knotPlaces_;
    std::vector<int> ranks_;   // of items: in which order they are placed
    std::vector<int> open_;    // items to be placed, the next one last
    std::size_t fewest_ = 0;   // that were open
    long fewestAt_ = 0;        // in steps
    std::vector<int> choices_; // as in schedules
    long steps_ = 0;

    const PartialSchedule::Item& ItemAt(int item) const { return schedule_.Items()[item]; }
    bool Clear(Time aim);
    void Rank();
    std::vector<int> FindOpen(const std::vector<Time>& starts) const;
    bool Follow(int item, Time start);

    void Open(int item);
    void Postpone(int item);
    void LetOthersFirst();
    void PlaceNext();
    void PutOrPostpone(const Place& place);
    bool MovesKnot(const Place& place);
    void PlaceKnot();
    bool MakeRoom(const Place& place);
    int CheapestReason() const;
};
