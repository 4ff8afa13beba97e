#pragma once

#include "scheduler/engine/Adoption.h"

// Finds good solutions for a goal that adds up what several jobs lose, like the delay of many deliveries, when not all
// can have what they want.
//
// The model tells what each job wants when the goal is as good as can be imagined, and how far it gives way when the
// goal may be a little worse: so much the goal loses with each unit of time. List schedules are bred that lose less.
class LossSearch {
public:
    // Within the root; `best` is the best solution so far.
    LossSearch(const SearchTask& task, const Values& values, const Adoption& adoption, unsigned objective,
               const Snapshot& root, const Snapshot& best);
    LossSearch(const LossSearch&) = delete;
    LossSearch& operator=(const LossSearch&) = delete;

    // Beside a longer search, for so much work in units of 10 microseconds, and ever less while nothing comes of it.
    // Answers a better solution; null: there is none yet.
    Snapshot GoOn(unsigned work);

private:
    const Values& values_;
    const Adoption& adoption_;
    const unsigned objective_;
    const Snapshot root_;
    int best_; // the goal's value
    std::optional<ProjectPlan> plan_;
    std::optional<PlanSearch> search_; // none: nothing can be told of what the goal loses
    double share_ = 1;                 // of the work

    std::optional<ProjectPlan> PlanFor(std::int64_t value, const SearchTask& task) const;
    void ReadLosses(const SearchTask& task);
};
