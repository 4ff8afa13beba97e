#pragma once

#include "interval/solver/solver.h"
#include "scheduler/engine/plan/ProjectPlan.h"

#include <chrono>
#include <functional>
#include <optional>
#include <vector>

class QXEScheduler;
class TaskOrders;

// What the search for solutions needs to know of a model: handles of its variables, and its plain part as a plan.
struct SearchTask {
    struct Job { // without sub-jobs
        unsigned start;
        std::vector<unsigned> choices; // of resources
    };

    SearchTask(QXEScheduler& scheduler, std::vector<unsigned> objectives); // once the model is calculated

    unsigned model;
    const boxarith::env* environment;
    std::vector<unsigned> objectives; // to be made small, the first above all
    unsigned length;                  // the project's end
    bool beginsAtZero;                // the project: its end is its length
    bool minimisesLength;             // the first objective is that length
    int ample; // a length that mostly suffices; what a schedule needs beyond it is looked for only when it doesn't
    std::vector<Job> jobs;
    std::vector<unsigned> schedule;                       // times and choices: what makes two schedules differ
    std::vector<unsigned> others;                         // what else makes solutions differ
    std::vector<unsigned> abandoned;                      // of these, those of deleted objects: nobody asks for them
    std::vector<unsigned> reals;                          // these have endless values, and make no other solutions
    std::optional<ProjectPlan> plan;                      // none: there are no jobs
    std::function<std::optional<ProjectPlan>()> readPlan; // anew, by the model's current values

    unsigned nothing = 0;             // a variable with one value, to list solutions without an objective
    std::function<bool()> stops;      // asked now and then; true: the user wants no more
    std::function<bool()> wasStopped; // whether `stops` was true, or the solver heard it, since this was asked last
    std::function<void(std::chrono::milliseconds)> holdStops; // for so long: a schedule is about to be there

    // For narrowed solutions, which fix only these, the choices and the objectives, and leave ranges elsewhere. Null:
    // solutions are exact.
    const TaskOrders* orders = nullptr;
    std::vector<unsigned> choices; // of resources
};
