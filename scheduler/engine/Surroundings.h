#pragma once

#include "scheduler/engine/SearchTask.h"
#include "scheduler/engine/Values.h"

// Large plans have more schedules than anybody can list, and a solver that begins anew takes long for the second one.
// Near a schedule that is known others are easy to find: so its surroundings are listed first. There only the last jobs
// may differ, then twice as many, and so on to all.
class Surroundings {
public:
    static constexpr std::size_t least = 5; // jobs: smaller plans are listed as a whole

    Surroundings(const SearchTask& task, const Values& values, const Snapshot& center);

    // The part of these values that comes next. The model now excludes the parts before. Null: there are no more.
    Snapshot Next(const Snapshot& all);

private:
    const SearchTask& task_;
    const Values& values_;
    const Snapshot center_;
    std::vector<const SearchTask::Job*> jobs_; // the last ones first
    std::size_t free_ = 0;
    std::vector<unsigned> excluded_; // booleans: while they hold, solutions lie outside of that part

    void ExcludeLast();
};
