#include "scheduler/engine/Adoption.h"

#include <algorithm>

Adoption::Adoption(const SearchTask& task, const Values& values)
    : task_(task), values_(values), counted_(task.schedule) {
    counted_.insert(counted_.end(), task.others.begin(), task.others.end());
}

Snapshot Adoption::Adopt(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root) const {
    constexpr unsigned most = 20'000, forEachJob = 100;
    unsigned work = std::min(most, forEachJob * unsigned(plan.jobs));
    return Adopt(plan, schedule, root, work);
}

Snapshot Adoption::Adopt(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root,
                         unsigned& work) const {
    values_.Use(root);
    const bool fits = Choose(plan, schedule) && FixTimes(plan, schedule) && values_.Narrow();
    return fits || Dispatch(plan, schedule, root) ? Complete(work) : nullptr;
}

void Adoption::Show(const Snapshot& solution, const ProjectPlan& plan, PlanSearch& search) const {
    std::vector<ProjectPlan::Time> starts(plan.blocks.size(), ProjectPlan::never);
    for (const bool ofParents : {false, true}) // they may last longer than their jobs
        for (const ProjectPlan::Moment& moment : plan.moments)
            if (moment.isOfParent == ofParents && starts[moment.block] == ProjectPlan::never)
                starts[moment.block] = values_.RangeOf(moment.variable, solution).low - moment.delay;
    std::vector<int> choices;
    for (const unsigned choice : plan.choices) choices.push_back(values_.RangeOf(choice, solution).low);
    search.Take(std::move(starts), std::move(choices));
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

// Many jobs at once as long as that goes well, and one by one where it doesn't. A few that fit neither when they should
// nor at once are left to the end.
bool Adoption::Dispatch(const ProjectPlan& plan, const PlanSchedule& schedule, const Snapshot& root) const {
    constexpr int mostSteps = 300, mostOpen = 3;
    struct Start {
        ProjectPlan::Time time;
        unsigned variable;
    };
    std::vector<Start> starts;
    for (const ProjectPlan::Moment& moment : plan.moments)
        if (!moment.isOfParent) starts.push_back({schedule.starts[moment.block] + moment.delay, moment.variable});
    std::stable_sort(starts.begin(), starts.end(), [](const Start& a, const Start& b) { return a.time < b.time; });

    values_.Use(root);
    if (!Choose(plan, schedule) || !values_.Narrow()) return false;
    Snapshot placed = values_.Take();
    std::size_t next = 0, together = starts.size() / 2 + 1;
    for (int step = 0, open = 0; next < starts.size(); ++step) {
        if (step == mostSteps || task_.stops()) return false;
        const std::size_t end = std::min(starts.size(), next + together);
        const auto place = [&](bool asPlanned) {
            values_.Use(placed);
            for (std::size_t i = next; i < end; ++i) {
                const int earliest = values_.RangeOf(starts[i].variable).low;
                const int time = asPlanned ? std::max(earliest, int(starts[i].time)) : earliest;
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
        if (isSingle && ++open > mostOpen) return false;
        next += isSingle;
        together = std::max<std::size_t>(1, together / 4);
    }
    values_.Use(placed);
    return true;
}

// What nothing ties to the schedule, like the project's end, is as little as can be.
Snapshot Adoption::Complete(unsigned& work) const {
    const Snapshot scheduled = values_.Take();
    const auto isExact = [this](unsigned variable) { return values_.IsExact(variable); };
    for (const std::vector<unsigned>* variables : {&counted_, &task_.reals})
        for (const unsigned variable : *variables)
            if (!isExact(variable)) values_.FixLowest(variable);
    if (values_.Settle() && std::all_of(counted_.begin(), counted_.end(), isExact)) return values_.Take();

    if (work == 0) return nullptr;
    values_.Use(scheduled);
    const Method search(meth_create_b_and_b(), task_.model, task_.environment);
    const int proves = 0;
    meth_set_param(search, param_objective, &task_.length);
    meth_set_param(search, param_optimal, &proves);
    meth_set_param(search, param_work, &work);
    for (const unsigned variable : counted_) meth_set_param(search, param_variable, &variable);
    meth_init(search);
    meth_run(search);
    work -= std::min(work, unsigned(meth_get_attr_int(search, attr_work)) + 1);
    Table solution(meth_b_and_b_get_first_solution(search));
    return solution ? std::make_shared<Table>(std::move(solution)) : nullptr;
}
