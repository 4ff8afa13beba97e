/*
 * Turns a plan's schedule into a complete solution of the model, trying the cheapest way first.
 * All ways work on the one set of current values behind `values_`: `Use` puts a snapshot there,
 * `Fix` and `Limit` tighten it, `Narrow` lets the model draw its conclusions, and `Take` saves the
 * outcome. So `FixAll`, `PlanAround` and `Dispatch` each go back to the root first, and `Complete`
 * must directly follow the one that succeeded, as it goes on from the values left there. `Show`
 * goes the other way and feeds a solution to a plan search.
 */
#include "scheduler/engine/Adoption.h"

#include <algorithm>

Adoption::Adoption(const SearchTask& task, const Values& values)
    : task_(task), values_(values), counted_(task.schedule) {
    counted_.insert(counted_.end(), task.others.begin(), task.others.end());
}

Snapshot Adoption::Adopt(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root) const {
    // The allowance grows with the plan and then levels off: 50 jobs get 5,000 units, 200 or more
    // get 20,000.
    constexpr unsigned most = 20'000, forEachJob = 100;
    unsigned work = std::min(most, forEachJob * unsigned(plan.jobs));
    return Adopt(plan, schedule, root, work);
}

Snapshot Adoption::Adopt(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root,
                         unsigned& work) const {
    constexpr int fewJobs = 30;    // hardly any others are left to be planned around those that something names
    constexpr int manyJobs = 1000; // fixing one after the other takes too long to make a good solution better
    // Once the schedule fits as it is, the answer of `Complete` is final, even when it is null.
    if (FixAll(plan, schedule, root)) return Complete(work);
    const auto lengthOf = [this](const Snapshot& solution) { return values_.RangeOf(task_.length, solution).low; };
    const Snapshot around = plan.jobs > fewJobs && PlanAround(plan, schedule, root) ? Complete(work) : nullptr;
    // With a schedule of length 40 and 500 jobs, a result of 44 isn't returned yet, as `Dispatch`
    // may still reach 42. It has only the work that the first `Complete` left over. On a tie the
    // result planned around the named jobs wins.
    if (around && (plan.jobs > manyJobs || lengthOf(around) <= schedule.length)) return around;
    const Snapshot dispatched = Dispatch(plan, schedule, root) ? Complete(work) : nullptr;
    return around && (!dispatched || lengthOf(around) <= lengthOf(dispatched)) ? around : dispatched;
}

void Adoption::Show(const Snapshot& solution, const ProjectPlan& plan, PlanSearch& search) const {
    std::vector<ProjectPlan::Time> starts(plan.blocks.size(), ProjectPlan::never);
    // The first moment found for a block sets its start, so parents only fill blocks that no job's
    // moment has set. Taking off the delay undoes what `FixTimes` adds: value 10 with delay 3
    // means a block start of 7.
    for (const bool ofParents : {false, true}) // they may last longer than their jobs
        for (const ProjectPlan::Moment& moment : plan.moments)
            if (moment.isOfParent == ofParents && starts[moment.block] == ProjectPlan::never)
                starts[moment.block] = values_.RangeOf(moment.variable, solution).low - moment.delay;
    std::vector<int> choices;
    for (const unsigned choice : plan.choices) choices.push_back(values_.RangeOf(choice, solution).low);
    search.Take(std::move(starts), std::move(choices));
}

bool Adoption::FixAll(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root) const {
    values_.Use(root);
    return Choose(plan, schedule) && FixTimes(plan, schedule) && values_.Narrow();
}

bool Adoption::Choose(const ProjectPlan& plan, const PlanSchedule& schedule) const {
    for (std::size_t i = 0; i < schedule.choices.size(); ++i)
        if (!values_.Fix(plan.choices[i], schedule.choices[i])) return false;
    return true;
}

bool Adoption::FixTimes(const ProjectPlan& plan, const PlanSchedule& schedule) const {
    const std::vector<ProjectPlan::Moment>& moments = plan.moments;
    return std::all_of(moments.begin(), moments.end(), [&](const ProjectPlan::Moment& moment) {
        return values_.Fix(moment.variable, int(schedule.starts[moment.block] + moment.delay));
    });
}

// All but the jobs that something else names keep to the schedule's order as far as they can.
bool Adoption::PlanAround(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root) const {
    constexpr long toFind = 10'000, toShorten = 1000; // for each job, in units of 10 nanoseconds
    values_.Use(root);
    // Without a `Narrow` these values may contradict the model; they serve only to read times and
    // choices from.
    if (plan.named.empty() || !Choose(plan, schedule) || !FixTimes(plan, schedule)) return false;
    const Snapshot planned = values_.Take();
    std::vector<Start> named;
    for (const int moment : plan.named) {
        const unsigned start = plan.moments[moment].variable;
        named.push_back({values_.RangeOf(start).low, start});
    }
    // In order of time, so that `FixNear` settles the earlier jobs first and the later ones give
    // way.
    std::sort(named.begin(), named.end(), [](const Start& a, const Start& b) { return a.time < b.time; });
    // Back to the root, or all other jobs would still be tied to the old schedule.
    values_.Use(root);
    if (!FixNear(named)) return false;
    const Snapshot fixed = values_.Take();
    const std::optional<ProjectPlan> others = task_.readPlan();
    if (!others) return false;
    PlanSearch search(*others, task_.stops);
    Show(planned, *others, search);
    if (!search.FindFirst(schedule.length)) search.Improve(toFind * others->jobs, ProjectPlan::never);
    if (!search.HasSchedule()) return false;
    search.Improve(toShorten * others->jobs, schedule.length);
    // The new schedule's blocks and choices are numbered as in `others`, so it can't be combined
    // with `plan`.
    return FixAll(*others, search.Best(), fixed);
}

// They begin as near as can be to when they should: mostly just then, which costs one look at the model for many.
bool Adoption::FixNear(std::span<const Start> starts) const {
    const Snapshot open = values_.Take();
    const auto fix = [this](const Start& start) { return values_.Fix(start.variable, start.time); };
    if (std::all_of(starts.begin(), starts.end(), fix) && values_.Narrow()) return true;
    // A failed try leaves some starts fixed, so the halves begin from the saved values, and the
    // second builds on what the first one fixed. There must be at least one start; halves of two
    // or more are never empty.
    values_.Use(open);
    if (task_.stops()) return false;
    if (starts.size() == 1) return FixNear(starts[0], open);
    const std::size_t half = starts.size() / 2;
    return FixNear(starts.first(half)) && FixNear(starts.subspan(half));
}

// At the next moment that the model allows, or at the last one before, or else as soon as it can be.
bool Adoption::FixNear(Start start, const Snapshot& open) const {
    const auto& [time, variable] = start;
    const boxarith::int_ival range = values_.RangeOf(variable, open);
    // With a range of 0 to 20 and time 8, the tries are the lowest value left in 8 to 20, the
    // highest in 0 to 8, and the lowest in 0 to 20. The end is read after `Narrow`, which may have
    // moved it.
    const auto fixFirst = [&](int from, int to, int boxarith::int_ival::*first) {
        values_.Use(open);
        if (from > to) return false;
        values_.Limit(variable, from, to);
        return values_.Narrow() && values_.Fix(variable, values_.RangeOf(variable).*first) && values_.Narrow();
    };
    return fixFirst(std::max(time, range.low), range.high, &boxarith::int_ival::low) ||
           fixFirst(range.low, std::min(time, range.high), &boxarith::int_ival::high) ||
           fixFirst(range.low, range.high, &boxarith::int_ival::low);
}

// Many jobs at once as long as that goes well, and one by one where it doesn't. A few that fit neither when they should
// nor at once are left to the end.
bool Adoption::Dispatch(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root) const {
    constexpr int mostSteps = 300, mostOpen = 3;
    std::vector<Start> starts;
    for (const ProjectPlan::Moment& moment : plan.moments)
        if (!moment.isOfParent) starts.push_back({int(schedule.starts[moment.block] + moment.delay), moment.variable});
    std::stable_sort(starts.begin(), starts.end(), [](const Start& a, const Start& b) { return a.time < b.time; });

    values_.Use(root);
    if (!Choose(plan, schedule) || !values_.Narrow()) return false;
    Snapshot placed = values_.Take();
    // `placed` holds the narrowed values with the groups before `next` dealt with. Ten starts
    // begin with a group of 6; if that fails, the next has 6 / 4 = 1, and each success doubles the
    // size again.
    std::size_t next = 0, together = starts.size() / 2 + 1;
    for (int step = 0, open = 0; next < starts.size(); ++step) {
        if (step == mostSteps || task_.stops()) return false;
        const std::size_t end = std::min(starts.size(), next + together);
        const auto place = [&](bool asPlanned) {
            values_.Use(placed);
            for (std::size_t i = next; i < end; ++i) {
                const int earliest = values_.RangeOf(starts[i].variable).low;
                const int time = asPlanned ? std::max(earliest, starts[i].time) : earliest;
                if (!values_.Fix(starts[i].variable, time)) return false;
            }
            return values_.Narrow();
        };
        const bool isSingle = together == 1;
        if (place(true) || (isSingle && place(false))) {
            placed = values_.Take();
            next = end;
            together *= 2;
            continue;
        }
        // A single job that fits neither way is skipped and stays open; the fourth such job ends
        // the attempt.
        if (isSingle && ++open > mostOpen) return false;
        next += isSingle;
        together = std::max<std::size_t>(1, together / 4);
    }
    // The last try may have failed, so `Complete` gets the values that worked.
    values_.Use(placed);
    return true;
}

// What nothing ties to the schedule, like the project's end, is as little as can be.
Snapshot Adoption::Complete(unsigned& work) const {
    const Snapshot scheduled = values_.Take();
    const auto isExact = [this](unsigned variable) { return values_.IsExact(variable); };
    const auto fixLowest = [&](const std::vector<unsigned>& variables) {
        for (const unsigned variable : variables)
            if (!isExact(variable)) values_.FixLowest(variable);
    };
    fixLowest(counted_);
    if (values_.Narrow()) fixLowest(task_.reals); // mostly they follow
    // Each whole-valued variable must be exact. Otherwise the lowest values were a wrong guess,
    // and the solver searches from the scheduled values instead.
    if (values_.Settle() && std::all_of(counted_.begin(), counted_.end(), isExact)) return values_.Take();

    if (work == 0) return nullptr;
    values_.Use(scheduled);
    const Method search(meth_create_b_and_b(), task_.model, task_.environment);
    // A solution will do without proof that it is the best.
    const int proves = 0;
    meth_set_param(search, param_objective, &task_.length);
    meth_set_param(search, param_optimal, &proves);
    meth_set_param(search, param_work, &work);
    for (const unsigned variable : counted_) meth_set_param(search, param_variable, &variable);
    meth_init(search);
    meth_run(search);
    // A run costs at least one unit, and `min` keeps the unsigned rest from wrapping: 50 with 12
    // used leaves 37, 50 with 50 used leaves 0.
    work -= std::min(work, unsigned(meth_get_attr_int(search, attr_work)) + 1);
    Table solution(meth_b_and_b_get_first_solution(search));
    return solution ? std::make_shared<Table>(std::move(solution)) : nullptr;
}
