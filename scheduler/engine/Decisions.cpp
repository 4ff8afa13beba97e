/*
 * Holds the model to one solution's decisions, and later opens the orders as variables by which
 * solutions can be told apart. `Keep` creates the boolean `kept_`, which `Open` sets to its lowest
 * value, so `Keep` has to come first. `AreNew` compares solutions by the variables that `Open`
 * collected.
 */
#include "scheduler/engine/Decisions.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>

void Decisions::Keep(const Snapshot& solution) {
    // Orders are taken from the first solution only; later calls reuse them and copy just the
    // choices anew.
    if (!kept_) {
        kept_ = Nodes{task_.model}.variable(kind_boolean);
        task_.orders->Follow(task_.model, values_, solution, kept_);
        uir_unfold(task_.model, task_.environment);
    }
    values_.SetTrue(kept_);
    for (const unsigned choice : task_.choices) values_.Copy(choice, solution);
}

bool Decisions::Open(Snapshot& root, const Snapshot& solution) {
    if (isOpen_) return true;
    values_.Use(root);
    task_.wasStopped();
    std::optional<std::vector<unsigned>> orders = task_.orders->Make(task_.model, task_.stops);
    if (!orders && !task_.wasStopped()) {
        const TaskOrders::Starts last = FindLast(solution);
        orders = task_.orders->Make(task_.model, task_.stops, &last);
        if (task_.wasStopped()) return false;
        if (orders) KeepOthers(root, solution, last);
    }
    if (!orders) return false;
    uir_unfold(task_.model, task_.environment);
    // The lowest value of the boolean is false, so the orders that `Keep` tied to it no longer
    // bind.
    values_.Use(root);
    values_.FixLowest(kept_);
    root = values_.Take();
    variables_ = task_.choices;
    variables_.insert(variables_.end(), orders->begin(), orders->end());
    return isOpen_ = true;
}

// Of the jobs with open orders, as many as can be listed.
TaskOrders::Starts Decisions::FindLast(const Snapshot& solution) const {
    // If the limit were 10,000, then 50 jobs would give 10,000 / 50 / 2 = 100 last jobs; there is
    // at least one.
    const std::size_t most = std::max<std::size_t>(1, TaskOrders::most / task_.jobs.size() / 2);
    std::vector<std::pair<int, unsigned>> starts;
    for (const unsigned start : task_.orders->FindOpen(task_.model, task_.stops))
        starts.push_back({values_.RangeOf(start, solution).low, start});
    std::sort(starts.rbegin(), starts.rend());
    TaskOrders::Starts last;
    for (std::size_t i = 0; i < std::min(most, starts.size()); ++i) last.insert(starts[i].second);
    return last;
}

void Decisions::KeepOthers(Snapshot& root, const Snapshot& solution, const TaskOrders::Starts& last) const {
    task_.orders->Follow(task_.model, values_, solution, 0, &last);
    for (const SearchTask::Job& job : task_.jobs)
        if (!last.count(job.start))
            for (const unsigned choice : job.choices) values_.Copy(choice, solution);
    root = values_.Take();
}

// Asking also records: the same solution is new only the first time. Before `Open` has succeeded
// there are no variables, so all solutions look the same.
bool Decisions::AreNew(const Snapshot& solution) {
    std::vector<int> all;
    for (const unsigned variable : variables_) all.push_back(values_.RangeOf(variable, solution).low);
    return seen_.insert(std::move(all)).second;
}
