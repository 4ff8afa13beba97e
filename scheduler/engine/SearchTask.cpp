/*
 * Gathers from a calculated model what the search needs: objectives, a generous project length, a
 * plan, and the variables sorted by their part in telling solutions apart. Each handle lands in at
 * most one of schedule, others and reals, which the order of the loops and one shared Listed
 * ensure.
 */
#include "scheduler/engine/SearchTask.h"
#include "scheduler/engine/Method.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/plan/PlanBuilder.h"

#include <algorithm>
#include <cstdint>

namespace {

// Twice the time that all jobs take one after the other.
int ampleLength(const QXEScheduler& scheduler) {
    constexpr int known = 1'000'000'000; // beyond it a duration is open
    const auto range = [&](const QXEVariable* v) { return RangeOf(scheduler.GetUir(), v->GetVarHandle()); };
    // Summed in 64 bits, as three durations of 900,000,000 already exceed an int. With an earliest
    // finish of 10, a duration of 5 and an open one of at least 3, the result is 2 * 18 = 36. The
    // cap at the bound makes the cast fit.
    std::int64_t length = range(scheduler.GetMainJob()->GetFinish()).low;
    for (const QXEJob* job : scheduler.jobs) {
        const boxarith::int_ival duration = range(job->GetDuration());
        if (!job->IsComplex()) length += duration.high < known ? duration.high : duration.low;
    }
    return int(std::min<std::int64_t>(2 * length, scheduler.GetIntBound()));
}

// Answers whether a variable comes for the first time.
class Listed {
public:
    bool Add(unsigned variable) {
        if (variable >= isListed_.size()) isListed_.resize(variable + 1);
        const bool isNew = !isListed_[variable];
        isListed_[variable] = true;
        return isNew;
    }

private:
    std::vector<bool> isListed_;
};

} // namespace

// readPlan refers to the scheduler, which therefore has to outlive the task.
SearchTask::SearchTask(QXEScheduler& scheduler, std::vector<unsigned> toMinimise)
    : model(scheduler.GetUir()),
      environment(scheduler.GetEnv()),
      objectives(std::move(toMinimise)),
      length(scheduler.GetMainJob()->GetFinish()->GetVarHandle()),
      ample(ampleLength(scheduler)),
      plan(PlanBuilder::Build(scheduler)),
      readPlan([&scheduler] { return PlanBuilder::Build(scheduler); }) {
    const QXEJob* mainJob = scheduler.GetMainJob();
    beginsAtZero = RangeOf(model, mainJob->GetStart()->GetVarHandle()) == boxarith::int_ival{0, 0};
    // With the start fixed at 0, finish and duration are the same number, so either one as first
    // objective means the length.
    minimisesLength = !objectives.empty() && beginsAtZero &&
                      (objectives[0] == length || objectives[0] == mainJob->GetDuration()->GetVarHandle());
    for (const QXEJob* job : scheduler.jobs) {
        // Marks where this job's choices begin, so that the job gets a copy of just its own part.
        const std::size_t first = choices.size();
        for (const QXEPoolUsage* usage : job->GetPoolUsages())
            for (const QXEIntVariable* choice : usage->GetVariables()) choices.push_back(choice->GetVarHandle());
        if (!job->IsComplex())
            jobs.push_back({job->GetStart()->GetVarHandle(), {choices.begin() + std::ptrdiff_t(first), choices.end()}});
    }

    Listed listed;
    // Choices come first and are marked as listed, so the loops below don't repeat them.
    schedule = choices;
    for (const unsigned choice : choices) listed.Add(choice);
    for (const QXEJob* job : scheduler.jobs) {
        if (job->IsComplex()) continue;
        for (const QXEVariable* time : {job->GetStart(), job->GetDuration(), job->GetFinish()})
            if (listed.Add(time->GetVarHandle())) schedule.push_back(time->GetVarHandle());
    }
    for (const QXEVariable* variable : scheduler.variables) {
        const bool counts = variable->Kind() == kind_integer || variable->Kind() == kind_boolean;
        if ((!counts && variable->Kind() != kind_real) || variable->IsConstant()) continue;
        // Also passes over what schedule already holds. Times of jobs with sub-jobs aren't in
        // there, so they can still become others.
        if (!listed.Add(variable->GetVarHandle())) continue;
        (counts ? others : reals).push_back(variable->GetVarHandle());
        if (counts && variable->IsAbandoned()) abandoned.push_back(variable->GetVarHandle());
    }
}
