#include "scheduler/engine/SolutionSearch.h"

SolutionSearch::SolutionSearch(SearchTask task) : task_(std::move(task)), asked_(task_.schedule), root_(Current()) {
    asked_.insert(asked_.end(), task_.others.begin(), task_.others.end());
}

SolutionState SolutionSearch::Next() {
    steps_ = 0;
    switch (stage_) {
    case Stage::optimising:
        return Optimise();
    case Stage::listing:
        return List();
    default:
        return ssNone;
    }
}

uir_table* SolutionSearch::CopyOfBest() {
    Use(best_);
    return uir_clone_val_tbl(task_.model);
}

// ---- values

void SolutionSearch::Use(Table& table) const {
    uir_set_val_tbl(task_.model, table.release());
    table = Current();
}

void SolutionSearch::Copy(unsigned variable, uir_table* from) const {
    uir_value* place = uir_get_value(task_.model, variable);
    const uir_value* value = uir_get_value_from_tbl(task_.model, variable, from);
    if (!place || !value) return;
    switch (uir_get_value_type(task_.model, variable)) {
    case kind_boolean:
        uir_addr_set_bool(place, uir_addr_get_bool(value));
        break;
    case kind_integer:
        uir_addr_set_int(place, uir_addr_get_int(value).low, uir_addr_get_int(value).high);
        break;
    case kind_real:
        uir_addr_set_real(place, uir_addr_get_real(value));
        break;
    }
}

bool SolutionSearch::Same(const std::vector<unsigned>& variables, uir_table* a, uir_table* b) const {
    for (const unsigned variable : variables) {
        const uir_value* first = uir_get_value_from_tbl(task_.model, variable, a);
        const uir_value* second = uir_get_value_from_tbl(task_.model, variable, b);
        if (!first || !second) continue;
        switch (uir_get_value_type(task_.model, variable)) {
        case kind_boolean:
            if (uir_addr_get_bool(first) != uir_addr_get_bool(second)) return false;
            break;
        case kind_integer:
            if (uir_addr_get_int(first) != uir_addr_get_int(second)) return false;
            break;
        }
    }
    return true;
}

// ---- the solver's runs

void SolutionSearch::Prepare(Table& root) {
    Use(root);
    method_ = Method(meth_create_b_and_b(), task_.model, task_.environment);
    meth_set_param(method_, param_objective, task_.objectives.empty() ? &task_.nothing : &task_.objectives[objective_]);
    for (const unsigned variable : asked_) meth_set_param(method_, param_variable, &variable);
    meth_init(method_);
}

bound_answer SolutionSearch::Run(Table& solution) {
    ++steps_;
    const auto answer = bound_answer(meth_run(method_));
    solution.reset(meth_b_and_b_get_first_solution(method_));
    return answer;
}

// No schedule is shorter than the guide's. If that one fits the whole model, nothing is left to prove.
bool SolutionSearch::FollowGuide() {
    const unsigned length = task_.objectives[0];
    Use(root_);
    const boxarith::int_ival known = uir_addr_get_int(uir_get_value(task_.model, length));
    if (known.low < task_.guide->length)
        uir_addr_set_int(uir_get_value(task_.model, length), task_.guide->length, known.high);
    root_ = Current();
    uir_addr_set_int(uir_get_value(task_.model, length), task_.guide->length, task_.guide->length);
    for (const auto& [start, time] : task_.guide->starts)
        uir_addr_set_int(uir_get_value(task_.model, start), time, time);
    if (!Narrow()) return false;
    Table scheduled = Current();
    Prepare(scheduled);
    return true;
}

SolutionState SolutionSearch::Optimise() {
    for (;;) {
        if (!method_ && objective_ == 0 && task_.guide && !std::exchange(triedGuide_, true)) guided_ = FollowGuide();
        if (!method_) Prepare(root_);
        Table solution;
        const bound_answer answer = Run(solution);
        if (solution && !task_.objectives.empty()) {
            Use(solution);
            best_ = Current();
        }
        if (answer == bound_stopped) return ssAborted;
        if (answer == bound_none) {
            const bool stopped = meth_get_attr_int(method_, attr_inconsistent) == 0;
            if (!stopped && std::exchange(guided_, false)) {
                method_ = {};
                continue;
            }
            if (!stopped) stage_ = Stage::finished;
            return stopped ? ssAborted : ssNone;
        }
        if (!task_.objectives.empty()) FixObjective(solution.get());
        if (objective_ + 1 < task_.objectives.size()) {
            ++objective_;
            guided_ = false;
            method_ = {};
            continue;
        }
        stage_ = Stage::listing;
        if (!task_.narrowed) FindLoose(solution);
        if (std::exchange(guided_, false) || !loose_.empty()) ListAnew(solution);
        return Found(solution);
    }
}

void SolutionSearch::FixObjective(uir_table* solution) {
    const unsigned objective = task_.objectives[objective_];
    Use(root_);
    if (uir_get_value_type(task_.model, objective) == kind_real) {
        const double least = uir_addr_get_real(uir_get_value(task_.model, objective)).low;
        const double best = uir_addr_get_real(uir_get_value_from_tbl(task_.model, objective, solution)).high;
        uir_addr_set_real(uir_get_value(task_.model, objective), {least, best});
    } else
        Copy(objective, solution);
    root_ = Current();
}

SolutionState SolutionSearch::Found(Table& solution) {
    if (!task_.narrowed) {
        Use(solution);
        return ssFound;
    }
    Use(root_);
    for (const unsigned variable : asked_) Copy(variable, solution.get());
    Narrow();
    return ssFound;
}

// ---- the list

void SolutionSearch::FindLoose(Table& solution) {
    Use(root_);
    for (const unsigned variable : task_.schedule) Copy(variable, solution.get());
    if (!Narrow()) return;
    for (const unsigned variable : task_.others)
        if (uir_get_value_ind(task_.model, variable) && !uir_is_exact_value(task_.model, task_.environment, variable))
            loose_.push_back(variable);
}

void SolutionSearch::ListAnew(Table& solution) {
    Use(solution);
    first_ = Current();
    firstLoose_ = Current();
    Use(root_);
    for (const unsigned variable : loose_) Copy(variable, solution.get());
    listed_ = Current();
    method_ = {};
}

SolutionState SolutionSearch::List() {
    for (;;) {
        if (!method_) Prepare(listed_);
        Table solution;
        const bound_answer answer = Run(solution);
        if (answer == bound_found) {
            if (first_ && Same(asked_, solution.get(), first_.get())) {
                first_.reset();
                continue;
            }
            return Found(solution);
        }
        if (answer == bound_stopped || meth_get_attr_int(method_, attr_inconsistent) == 0) return ssAborted;
        const SolutionState next = loose_.empty() ? ssNone : NextLooseValues();
        if (next == ssNone) stage_ = Stage::finished;
        if (next != ssFound) return next;
    }
}

SolutionState SolutionSearch::NextLooseValues() {
    method_ = {};
    first_.reset();
    if (!looseValues_) {
        Use(root_);
        looseValues_ = Method(meth_create_depth_bisect(), task_.model, task_.environment);
        for (const unsigned variable : loose_) meth_set_param(looseValues_, param_variable, &variable);
        if (meth_init(looseValues_) == bisect_refused) return ssNone;
    }
    for (;;) {
        const int answer = meth_run(looseValues_);
        if (answer == bisect_choice) return ssAborted;
        if (answer != bisect_solution) return ssNone;
        listed_ = Current();
        if (!Same(loose_, listed_.get(), firstLoose_.get())) return ssFound;
    }
}
