#pragma once

#include "scheduler/engine/SearchTask.h"
#include "scheduler/engine/Values.h"

// The solver's branch and bound at work on the whole model. It can be paused, and goes on as if nothing had been.
class SolverRun {
public:
    static constexpr unsigned unlimited = 0; // work

    SolverRun(const SearchTask& task, const Values& values) : task_(task), values_(values) {}

    // From these values on; solutions differ in one of the variables. `proves`: the first solution has the least value
    // of the objective, else any will do. Stopped on the way, it hasn't begun.
    void Begin(const Snapshot& root, unsigned objective, bool proves, const std::vector<unsigned>& variables);
    void End() { method_ = {}; }
    bool HasBegun() const { return method_ != 0; }

    void Offer(const Snapshot& solution) { meth_b_and_b_offer(method_, solution->get()); } // found elsewhere
    void LookBelow(int value) { meth_set_param(method_, param_below, &value); }            // of the objective
    void LimitWork(unsigned work) { meth_set_param(method_, param_work, &work); } // in units of 10 microseconds

    // What it found last, if that is new, becomes the solution.
    bound_answer GoOn(Snapshot& solution);
    bool IsStopped(bound_answer answer) const;

    int steps = 0; // calls of GoOn

private:
    const SearchTask& task_;
    const Values& values_;
    Method method_;
};
