#pragma once

#include "scheduler/engine/Adoption.h"

// Finds good solutions for goals other than the project's length: an early finish of one job, a short phase.
//
// It imagines that the goal is reached so far, lets the model tell what that means for all times, and reads the plan
// anew: list schedules then keep to these times. So it halves what lies between the best solution and the best that can
// be imagined. Whether anything is better still is for the solver to prove.
class GoalSearch {
public:
    GoalSearch(const SearchTask& task, const Values& values, const Adoption& adoption)
        : task_(task), values_(values), adoption_(adoption) {}

    // Within the root; `best` is the best solution so far. Answers a better one, or the same.
    Snapshot Improve(unsigned objective, const Snapshot& root, Snapshot best) const;

private:
    const SearchTask& task_;
    const Values& values_;
    const Adoption& adoption_;

    Snapshot Reach(unsigned objective, int value, const Snapshot& root, const Snapshot& best) const;
};
