/*
 * Builds a job shop as a model of the interval solver and searches it by branch and bound. The
 * constructor and the Add methods put statements into the model, while windows and horizon stay
 * plain numbers that Narrow writes into it before each search or probe. Start unfolds the finished
 * model, so it belongs after the last statement and before Optimise, NextSolution or RefineStarts.
 * Run copies a schedule that a search has found into starts_ and makespan_, from which the getters
 * and RefineStarts work.
 */
#include "scheduler/engine/jobshop/QxConsum.h"
#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

QxConsum::QxConsum(int count, const int* durations, int direction)
    : direction_(direction),
      environment_(boxarith::env_create(1e-4)),
      model_(uir_create()),
      end_(Nodes{model_}.variable(kind_integer)),
      nothing_(Nodes{model_}.variable(kind_integer)),
      earliest_(std::size_t(count)) {
    const Nodes nodes{model_};
    // As an objective that is always 0 it ranks no schedule above another, which is what
    // NextSolution needs.
    nodes.require(nodes.apply(op_equal, nothing_, nodes.number(0)));
    for (int i = 0; i < count; ++i) {
        const int duration = std::max(durations[i], 0);
        const unsigned start = nodes.variable(kind_integer), length = nodes.number(duration);
        jobs_.push_back({duration, {start, length, nodes.apply(op_plus, start, length), 0, 0}});
        // The horizon is still INT_MAX - 1 here, so start + duration can't overflow: a job of 5
        // gets INT_MAX - 6 as its latest start. SetHorizon doesn't touch these values; it works
        // through the end of the schedule instead.
        latest_.push_back(horizon_ - duration);
        // The end lies at or behind each job's finish, so pushing it down shortens the whole
        // schedule.
        nodes.require(uir_create_precedence(model_, start, duration, end_, 0));
    }
    // The model keeps a pointer to this object, and the abort procedure is looked up at each call.
    // It can therefore be set after construction.
    uir_set_abort(
        model_, [](void* shop) { return static_cast<QxConsum*>(shop)->IsAbortRequested() != 0; }, this);
}

QxConsum::~QxConsum() {
    // The search runs on the model and the environment. Members are destroyed only after this
    // body, so without this line it would outlive both.
    list_ = {};
    uir_destroy(model_);
    boxarith::env_destroy(environment_);
}

int QxConsum::IsAbortRequested() { return abortProc_ && abortProc_->isAbortRequested() ? 1 : 0; }

// ---- the problem

void QxConsum::AddMachine(int count, const int* jobs) {
    std::vector<uir_task> tasks;
    // A job without length never occupies the machine, and a single job has nothing to overlap
    // with.
    for (int i = 0; i < count; ++i)
        if (jobs_[jobs[i]].duration > 0) tasks.push_back(jobs_[jobs[i]].task);
    if (tasks.size() > 1) Nodes{model_}.require(uir_create_no_overlap(model_, tasks.data(), tasks.size()));
}

int QxConsum::AddPrecedence(int from, int to, int lag) {
    const Nodes nodes{model_};
    // The lag counts from the finish: a job of 5 that starts at 10 lets the next one start at 17
    // when the lag is 2.
    nodes.require(uir_create_precedence(model_, jobs_[from].task.finish, lag, jobs_[to].task.start, 0));
    return ++precedences_;
}

void QxConsum::AddCumulative(int count, const int* jobs, const int* amounts, int capacity) {
    const Nodes nodes{model_};
    std::vector<uir_task> tasks;
    for (int i = 0; i < count; ++i) {
        if (jobs_[jobs[i]].duration == 0 || amounts[i] == 0) continue;
        // Such a job doesn't fit even when it runs alone. The flag stays set, and Narrow then
        // refuses each search.
        impossible_ |= amounts[i] > capacity;
        tasks.push_back(jobs_[jobs[i]].task);
        tasks.back().amount = nodes.number(amounts[i]);
    }
    if (!tasks.empty()) nodes.require(uir_create_capacity(model_, tasks.data(), tasks.size(), nodes.number(capacity)));
}

// The solver counts stocks in whole numbers: here in millionths, or coarser where the quantities are large.
int QxConsum::AddProfile(int usages, const int* jobs, const double* atStart, const double* perTime,
                         const double* atFinish, int points, const int* times, const double* quantities) {
    // Amounts and totals share one scale, so the largest of them all decides it. Starting at 1
    // keeps it positive.
    double largest = 1;
    for (int i = 0; i < points; ++i) largest = std::max(largest, std::abs(quantities[i]));
    for (const double* amounts : {atStart, perTime, atFinish})
        for (int i = 0; amounts && i < usages; ++i) largest = std::max(largest, std::abs(amounts[i]));
    // Halving INT_MAX leaves room for sums. With a largest quantity of 5000, a million would give
    // 5e9, so the scale drops once to 100,000 and gives 5e8.
    int scale = 1'000'000;
    while (scale > 1 && largest * scale > INT_MAX / 2) scale /= 10;

    const Nodes nodes{model_};
    const auto quantity = [&](double value) { return nodes.number(int(std::lround(value * scale))); };
    std::vector<std::pair<int, double>> steps;
    for (int i = 0; i < points; ++i) steps.push_back({times[i], quantities[i]});
    std::stable_sort(steps.begin(), steps.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    double initial = 0;
    std::vector<uir_supply> supplies;
    // Totals become steps. (0, 10), (5, 25), (9, 30) gives 10 to begin with, then supplies of 15
    // at 5 and 5 at 9. Of several points up to time 0 the last one counts.
    for (double before = 0; const auto& [time, total] : steps) {
        if (time <= 0)
            initial = total;
        else
            supplies.push_back({nodes.number(time), quantity(total - before)});
        before = total;
    }
    std::vector<uir_task> tasks;
    std::vector<unsigned> takings;
    // Appends one task for each amount that isn't 0, so a job can appear up to three times. The
    // takings run parallel to the tasks and tell how each amount is used up.
    const auto add = [&](const double* amounts, uir_taking taking) {
        for (int i = 0; amounts && i < usages; ++i) {
            if (amounts[i] == 0) continue;
            const Job& job = jobs_[jobs[i]];
            tasks.push_back(job.task);
            tasks.back().amount = quantity(amounts[i]);
            takings.push_back(taking);
        }
    };
    add(atStart, taken_at_start);
    add(perTime, taken_evenly);
    add(atFinish, taken_at_finish);
    if (!tasks.empty())
        nodes.require(uir_create_stock(model_, quantity(initial), supplies.data(), supplies.size(), tasks.data(),
                                       takings.data(), tasks.size()));
    return ++profiles_;
}

int QxConsum::SetEarliestStart(int job, int value) {
    earliest_[job] = std::max(earliest_[job], value);
    // Windows only shrink, so once the two ends have crossed the problem stays impossible.
    return impossible_ |= earliest_[job] > latest_[job];
}

int QxConsum::SetLatestStart(int job, int value) {
    latest_[job] = std::min(latest_[job], value);
    return impossible_ |= earliest_[job] > latest_[job];
}

void QxConsum::SetHorizon(int latestFinish) {
    // The horizon isn't folded into the windows, so a later call may also raise it again. Narrow
    // applies it when the next search begins.
    horizon_ = latestFinish;
    list_ = {};
}

// ---- the search

int QxConsum::Start() {
    list_ = {};
    makespan_ = -1;
    // A failure here isn't answered at once: it makes the searches that follow come back empty.
    impossible_ |= uir_unfold(model_, environment_) != 0;
    return 0;
}

// False: the windows contradict the rest.
bool QxConsum::Narrow(const std::vector<int>& earliest, const std::vector<int>& latest) {
    if (impossible_ || horizon_ < 0) return false;
    uir_addr_set_int(uir_get_value(model_, end_), 0, horizon_);
    for (std::size_t i = 0; i < jobs_.size(); ++i)
        uir_addr_set_int(uir_get_value(model_, jobs_[i].task.start), earliest[i], latest[i]);
    return Propagate(model_, environment_);
}

Method QxConsum::Search(unsigned objective) {
    // An empty method tells Run that there is nothing to search.
    if (!Narrow(earliest_, latest_)) return {};
    Method search(meth_create_b_and_b(), model_, environment_);
    meth_set_param(search, param_objective, &objective);
    // Only the starts are handed over, because the finishes follow from them.
    for (const Job& job : jobs_) meth_set_param(search, param_variable, &job.task.start);
    meth_init(search);
    return search;
}

int QxConsum::Run(const Method& search) {
    // Propagation may have been cut short by an abort, so an empty search proves nothing then.
    if (!search) return IsAbortRequested() ? stopped : none;
    const int answer = meth_run(search);
    // A stopped search may still hold a schedule. It is taken over before the answer is looked at,
    // so callers can use it without the proof.
    if (const Table solution{meth_b_and_b_get_first_solution(search)}) {
        starts_.clear();
        makespan_ = 0;
        for (const Job& job : jobs_) {
            const uir_value* start = uir_get_value_from_tbl(model_, job.task.start, solution.get());
            starts_.push_back(uir_addr_get_int(start).low);
            // Taken from the jobs and not from the end variable, which may lie later when nothing
            // pushes it down.
            makespan_ = std::max(makespan_, starts_.back() + job.duration);
        }
    }
    if (answer == bound_found) return found;
    return answer == bound_stopped || IsAbortRequested() ? stopped : none;
}

int QxConsum::Optimise() {
    list_ = {};
    return Run(Search(end_));
}

int QxConsum::NextSolution() {
    // Later calls go on with the same search, until something drops it.
    if (!list_) list_ = Search(nothing_);
    return Run(list_);
}

// For each job the latest time before which propagation alone shows that it can't start.
const int* QxConsum::RefineStarts() {
    if (makespan_ < 0) return nullptr;
    // The probes below overwrite the ranges on which that search runs.
    list_ = {};
    refined_ = earliest_;
    const auto possible = [this](std::size_t job, int latestStart) {
        std::vector<int> latest = latest_;
        latest[job] = latestStart;
        return Narrow(refined_, latest);
    };
    // A later start for one job can rule out early starts of others, so the rounds go on until one
    // raises nothing.
    for (bool raised = true; raised && !IsAbortRequested();) {
        raised = false;
        for (std::size_t i = 0; i < jobs_.size(); ++i) {
            // Bisects between the bound so far and the start in the last schedule. From 0 to 12,
            // with 7 refuted and 8 possible, it tries 6, 9, 8, 7 and ends at 8.
            int low = refined_[i], high = starts_[i];
            while (low < high && !IsAbortRequested()) {
                const int middle = low + (high - low) / 2;
                if (possible(i, middle))
                    high = middle;
                else
                    low = middle + 1;
            }
            // An abort can make a probe fail without any contradiction, so the bound from this
            // bisection is thrown away.
            if (low <= refined_[i] || IsAbortRequested()) continue;
            refined_[i] = low;
            raised = true;
        }
    }
    return refined_.data();
}

void QxConsum::Print() {
    if (makespan_ < 0) return;
    for (const int start : starts_) std::printf(" %3d", start);
    std::printf("\n");
}
