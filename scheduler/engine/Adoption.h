#pragma once

#include "scheduler/engine/SearchTask.h"
#include "scheduler/engine/Values.h"
#include "scheduler/engine/plan/PlanSearch.h"

#include <span>

// Makes solutions of the whole model from schedules of its plan.
//
// Mostly a schedule fits as it is. Where something wants it otherwise that no plan knows of, like a text, it mostly
// names a few jobs: these are fixed first, and all others are planned anew around them.
//
// Where that doesn't help, the jobs are fixed one after the other in the schedule's order, each as soon as the model
// still allows then: as a foreman would go on when the day turns out differently. In a large plan that takes long.
class Adoption {
public:
    Adoption(const SearchTask& task, const Values& values);

    // Within the given values. Null: it can't be made to fit, or not soon.
    Snapshot Adopt(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root) const;
    // For so much work of the solver at most, in units of 10 microseconds; what it did is taken off.
    Snapshot Adopt(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root, unsigned& work) const;

    // The other way round: the order and the people of a solution, for others to be bred from them.
    void Show(const Snapshot& solution, const ProjectPlan& plan, PlanSearch& search) const;

private:
    const SearchTask& task_;
    const Values& values_;
    std::vector<unsigned> counted_; // all variables with whole values

    struct Start {
        int time;
        unsigned variable;
    };

    // True: the current values are a schedule that agrees with the model.
    bool FixAll(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root) const;
    bool PlanAround(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root) const;
    bool Dispatch(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root) const;

    bool Choose(const ProjectPlan& plan, const PlanSchedule& schedule) const;
    bool FixTimes(const ProjectPlan& plan, const PlanSchedule& schedule) const;
    bool FixNear(std::span<const Start> starts) const;
    bool FixNear(Start start, const Snapshot& open) const;
    Snapshot Complete(unsigned& work) const;
};
