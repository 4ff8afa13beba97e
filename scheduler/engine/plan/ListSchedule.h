#pragma once

#include "scheduler/engine/plan/BlockPlacer.h"

#include <functional>
#include <span>

// Makes schedules of a plan one after the other, each as a foreman would: the blocks come in the order of their keys,
// each at the first moment when all that it needs is free together.
//
// Where a block turns out to begin too long before one behind it, it is pushed later and all is done again. Or the
// knots are tied: then each is placed in one go, and only that again, until all in it follow in time.
//
// Costs some ten steps for each use of each block, whatever the times are.
class ListSchedule {
public:
    using Time = ProjectPlan::Time;
    using Schedule = PlanSchedule;
    using Preference = PlanSchedule::Preference;

    ListSchedule(const ProjectPlan& plan, std::function<bool()> stops);
    ListSchedule(const ListSchedule&) = delete;

    // Each answers whether there is a schedule; `choices` (or nothing) says who did it before.
    bool Run(std::vector<Time> keys, Preference preference, const std::vector<int>& choices);
    // From the end back, in mirrored time: what can wait comes late, but not behind its latest start (by block). So
    // some may begin before the plan does. Only starts and stretches count then.
    bool RunBackward(std::vector<Time> keys, std::vector<Time> latest, Time end);

    // All as late as can be, so that some may begin too early, and as if the plan had no knots: for others to mend.
    // Only starts and choices count then.
    bool RunLate(std::vector<Time> keys, Preference preference);

    // A schedule that was made elsewhere. False: blocks don't follow each other in time.
    bool Take(Schedule schedule);

    void AimAt(Time length) { placer_.AimAt(length); }
    const Schedule& Result() const { return now_; }
    long Work() const { return placer_.Work(); } // done so far, in units of some 10 nanoseconds

private:
    const ProjectPlan& plan_;
    const std::function<bool()> stops_;
    Dice dice_;
    Schedule now_;
    BlockPlacer placer_;
    std::vector<std::vector<const ProjectPlan::TightEnd*>> tightEnds_; // by knot
    std::vector<Time> pushed_;                                         // by block: not before
    std::vector<int> timesLast_;                                       // by block: to end with its parent
    std::vector<char> isTied_;                                         // by knot: it is placed in one go

    // Answers the order.
    std::vector<int> Begin(const std::vector<Time>& keys, Preference preference, const std::vector<int>& choices,
                           bool tiesKnots);
    std::vector<Time> StartsInKnots() const;

    std::vector<int> InOrder(std::vector<Time> keys) const;
    void KeepTogether(std::span<int> knot, std::vector<Time>& keys) const;
    bool IsTied(int block) const { return plan_.blocks[block].knot >= 0 && isTied_[plan_.blocks[block].knot]; }

    bool PlaceAll(std::vector<int> order);
    std::span<const int> NextOf(std::span<const int> order) const;
    bool PlaceKnot(std::span<const int> knot, bool isPatient);
    bool PushInside(std::span<const int> knot);
    bool PlaceOne(int block, bool isPatient) {
        return IsReady(block, isPatient) && placer_.Place(block, pushed_[block]);
    }
    bool IsReady(int block, bool isPatient) const;
    bool MayWait() const { return !plan_.holds.empty() || plan_.isRefilled; } // until others are placed

    bool LetFirstBegin(std::vector<Time>& keys) const;
    std::pair<int, Time> FindFirst(const ProjectPlan::TightEnd& tight) const;
    bool ExcuseLate(std::vector<Time>& keys);
    void MoveTightEnds(std::vector<Time>& keys);
    int MoveTightEnd(const ProjectPlan::TightEnd& tight);
    int DelayStart(const ProjectPlan::TightEnd& tight);
    int DelayLast(const ProjectPlan::TightEnd& tight);
    void PutBehind(std::vector<Time>& keys);
    bool PushLater(bool ties);
    bool PushBehind(int block, const ProjectPlan::Link& link);
    void Measure();
};
