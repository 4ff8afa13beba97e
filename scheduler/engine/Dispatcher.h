#pragma once

#include "scheduler/engine/Method.h"

#include <vector>

// Makes a schedule job by job, as a foreman would: next comes the job that can start first, with the resources that let
// it finish first. The solver's propagation keeps all rules meanwhile. Such a schedule is mostly good and found at
// once, also where durations depend on who does the work; the search then only has to beat it.
class Dispatcher {
public:
    struct Job {
        unsigned start, finish;
        std::vector<unsigned> choices; // of resources
    };

    Dispatcher(unsigned model, const boxarith::env* environment, std::vector<Job> jobs)
        : model_(model), environment_(environment), jobs_(std::move(jobs)) {}

    // From the model's current values on; null: some job found no place.
    Table Run();

private:
    const unsigned model_;
    const boxarith::env* const environment_;
    std::vector<Job> jobs_;

    boxarith::int_ival Value(unsigned variable) const { return RangeOf(model_, variable); }
    bool Fix(unsigned variable, int value) const;
    bool Choose(unsigned choice, unsigned finish) const;
};
