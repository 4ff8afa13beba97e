/*
 * Builds a schedule greedily by writing values straight into the model. `Run` takes the jobs one
 * at a time, lets `Choose` try out their resources and then fixes start and finish, while `Fix`
 * propagates after each change. A job once placed isn't moved again, and the first one that fails
 * ends the run. `jobs_` is used up on the way.
 */
#include "scheduler/engine/Dispatcher.h"

#include <algorithm>
#include <optional>

bool Dispatcher::Fix(unsigned variable, int value) const {
    const boxarith::int_ival range = Value(variable);
    // A decided variable is only compared, as the write below would replace its value without a
    // check.
    if (range.low == range.high) return range.low == value;
    uir_addr_set_int(uir_get_value(model_, variable), value, value);
    return Propagate(model_, environment_);
}

bool Dispatcher::Choose(unsigned choice, unsigned finish) const {
    const boxarith::int_ival range = Value(choice);
    if (range.low == range.high) return true;
    std::optional<std::pair<int, int>> best; // earliest finish, choice
    Table before(uir_clone_val_tbl(model_));
    for (int resource = range.low; resource <= range.high; ++resource) {
        if (resource != 0 && Fix(choice, resource)) {
            // Equal finishes go to the lower number: {12, 3} beats both {12, 5} and {14, 2}.
            const std::pair found{Value(finish).low, resource};
            best = best ? std::min(*best, found) : found;
        }
        // The model takes over the table, so each round needs a new clone.
        uir_set_val_tbl(model_, before.release());
        before.reset(uir_clone_val_tbl(model_));
    }
    const bool mayStayEmpty = range.low <= 0;
    return (best || mayStayEmpty) && Fix(choice, best ? best->second : 0);
}

Table Dispatcher::Run() {
    if (!Propagate(model_, environment_)) return {};
    while (!jobs_.empty()) {
        // Of those that can start together the longest.
        const auto rank = [this](const Job& job) {
            const int start = Value(job.start).low;
            // Start 4 with finish 9 gives {4, -5} and comes before finish 6 with {4, -2}.
            return std::pair{start, start - Value(job.finish).low};
        };
        const auto next = std::min_element(jobs_.begin(), jobs_.end(),
                                           [&rank](const Job& a, const Job& b) { return rank(a) < rank(b); });
        const Job job = *next;
        jobs_.erase(next);
        for (const unsigned choice : job.choices)
            if (!Choose(choice, job.finish)) return {};
        // The finish is read only after the fixed start has propagated.
        if (!Fix(job.start, Value(job.start).low) || !Fix(job.finish, Value(job.finish).low)) return {};
    }
    return Table(uir_clone_val_tbl(model_));
}
