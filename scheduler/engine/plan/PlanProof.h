#pragma once

#include "scheduler/engine/Method.h"
#include "scheduler/engine/plan/PlanSchedule.h"
#include "scheduler/engine/plan/Ticks.h"
#include "scheduler/engine/plan/Workload.h"

#include <functional>

// Proves how short a plan can be, with the solver's branch and bound: on the plan without names of people, and counted
// in its own unit, so that hours don't cost more when they are stated in seconds.
//
// That is allowed, as each schedule stays one when all its times are rounded down to whole units: orders, people, crews
// and what stocks give at once still hold, and it gets no longer. What is taken evenly is taken one unit later here,
// and what doesn't fit into units is left out. So no schedule of the project is shorter than the shortest one here, and
// mostly people can be found for that.
//
// Blocks that are the same to everything here could change places in any schedule: they come in one order only.
class PlanProof {
public:
    using Time = ProjectPlan::Time;

    PlanProof(const ProjectPlan& plan, const Workload& workload, std::function<bool()> stops);
    ~PlanProof();
    PlanProof(const PlanProof&) = delete;
    PlanProof& operator=(const PlanProof&) = delete;

    // Looks for schedules shorter than the best one so far, for so much work in units of 10 microseconds (0: until it
    // is done). True: it is done, and knows the shortest one, or that there is none.
    bool Run(unsigned work, const PlanSchedule& best);

    Time Bound() const { return bound_; }                       // no schedule is shorter
    const std::vector<Time>& Starts() const { return starts_; } // by block, of the last schedule found; empty: none

private:
    const ProjectPlan& plan_;
    const Ticks ticks_;
    const std::function<bool()> stops_;
    boxarith::env* const environment_;
    const unsigned model_, end_;
    std::vector<unsigned> blocks_;        // their starts
    std::vector<std::vector<int>> twins_; // blocks that are the same
    Method search_;
    bool done_ = false;
    Time bound_;
    Time offered_ = ProjectPlan::never; // length of the last schedule that came from elsewhere
    std::vector<Time> starts_;

    uir_task TaskOf(const Workload::Task& task) const;
    uir_task TaskOf(int block, ProjectPlan::Stay stay, int amount) const;
    void StateLinks();
    void FindTwins();
    void StateTwins();
    void StateMoments();
    void StateGroup(const Workload::Group& group);
    void StateMisfits(std::vector<Workload::Task> tasks, int capacity);
    static int ScaleOf(const std::vector<ProjectPlan::Supply>& supplies);
    void StateStock(int stock);
    ProjectPlan::Stay StayOf(const ProjectPlan::StockUse& use, Time lastSupply) const;
    bool Prepare();
    void Offer(const PlanSchedule& schedule);
};
