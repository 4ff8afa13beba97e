#include "scheduler/engine/SolutionSearch.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>

SolutionSearch::SolutionSearch(SearchTask task)
    : task_(std::move(task)), asked_(task_.schedule), all_(Current()), root_(Current()) {
    asked_.insert(asked_.end(), task_.others.begin(), task_.others.end());
}

SolutionState SolutionSearch::Next() {
    steps_ = 0;
    if (stage_ == Stage::finished) return ssNone;
    SolutionState answer = ssNone;
    do {
        answer = stage_ == Stage::beginning ? Begin() : ssFound;
        if (answer != ssFound) break;
        if (stage_ == Stage::beginning) stage_ = Stage::optimising;
        answer = stage_ == Stage::listing ? List() : Optimise();
    } while (answer == ssNone && NextLength());
    if (answer == ssNone) stage_ = Stage::finished;
    return answer;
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

Table SolutionSearch::CopyOf(Table& table) const {
    Use(table);
    return Current();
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

void SolutionSearch::Prepare(Table& root, unsigned objective, int proves) {
    Use(root);
    method_ = Method(meth_create_b_and_b(), task_.model, task_.environment);
    meth_set_param(method_, param_objective, &objective);
    meth_set_param(method_, param_optimal, &proves);
    for (const unsigned variable : asked_) meth_set_param(method_, param_variable, &variable);
    meth_init(method_);
}

// Where times have no end, bounds can creep for long. Whoever wants a short schedule needs none.
void SolutionSearch::PrepareAmple(unsigned objective, int proves) {
    Use(root_);
    uir_value* place = uir_get_value(task_.model, objective);
    const boxarith::int_ival length = uir_addr_get_int(place);
    ample_ = task_.ample > length.low && task_.ample < length.high;
    if (!ample_) return Prepare(root_, objective, proves);
    uir_addr_set_int(place, length.low, task_.ample);
    Table nearer = Current();
    uir_unfold(task_.model, task_.environment);
    Prepare(nearer, objective, proves);
}

void SolutionSearch::LeaveAmple() {
    ample_ = false;
    method_ = {};
    Use(root_);
    uir_unfold(task_.model, task_.environment);
}

// The optimum is known. Not quite fixed, and as a part of the model, it lets the solver find schedules as fast as at
// first.
void SolutionSearch::PrepareList(Table& root) {
    if (!loose_.empty() || task_.objectives.empty()) return Prepare(root, Objective());
    Use(root);
    uir_value* place = uir_get_value(task_.model, Objective());
    if (uir_get_value_type(task_.model, Objective()) != kind_real) {
        const int optimum = uir_addr_get_int(place).high;
        const int least = uir_addr_get_int(uir_get_value_from_tbl(task_.model, Objective(), all_.get())).low;
        uir_addr_set_int(place, std::max(optimum - 1, least), optimum);
    }
    Table wide = Current();
    uir_unfold(task_.model, task_.environment);
    Prepare(wide, Objective(), 0);
}

bound_answer SolutionSearch::Run(Table& solution) {
    ++steps_;
    const auto answer = bound_answer(meth_run(method_));
    solution.reset(meth_b_and_b_get_first_solution(method_));
    return answer;
}

// Without a solution the solver tells only by the contradiction whether it was stopped.
bool SolutionSearch::Stopped(bound_answer answer) const {
    return answer == bound_stopped || (answer == bound_none && meth_get_attr_int(method_, attr_inconsistent) == 0);
}

// No schedule is shorter than the guide's shortest. If that one fits the whole model, nothing is left to prove.
bool SolutionSearch::FollowGuide() {
    const unsigned length = task_.objectives[0];
    const ShopGuide& guide = *task_.guide;
    Use(root_);
    const boxarith::int_ival known = RangeOf(task_.model, length);
    if (guide.shortest && known.low < guide.length)
        uir_addr_set_int(uir_get_value(task_.model, length), guide.length, known.high);
    root_ = Current();
    uir_addr_set_int(uir_get_value(task_.model, length), guide.length, guide.length);
    for (const auto& [start, time] : guide.starts) uir_addr_set_int(uir_get_value(task_.model, start), time, time);
    if (!Narrow()) return false;
    scheduled_ = Current();
    for (const auto& [choice, resource] : guide.choices)
        uir_addr_set_int(uir_get_value(task_.model, choice), resource, resource);
    const auto exact = [this](unsigned variable) {
        return uir_is_exact_value(task_.model, task_.environment, variable) != 0;
    };
    const auto allExact = [&exact](const auto& all) { return std::all_of(all.begin(), all.end(), exact); };
    if (Narrow() && allExact(asked_) && allExact(task_.reals)) first_ = Current();
    return true;
}

// All solutions with the guide's schedule have been listed: the others differ in some start.
void SolutionSearch::LeaveGuide() {
    guided_ = false;
    first_.reset();
    method_ = {};
    const Nodes nodes{task_.model};
    unsigned other = 0;
    for (const auto& [start, time] : task_.guide->starts)
        other = nodes.join(op_or, other, nodes.apply(op_not_equal, start, nodes.number(time)));
    nodes.require(other);
    uir_unfold(task_.model, task_.environment);
}

void SolutionSearch::DispatchJobs() {
    Use(root_);
    Table scheduled = Dispatcher(task_.model, task_.environment, task_.jobs).Run();
    if (!scheduled) return;
    Prepare(scheduled, Objective(), 0);
    Table solution;
    Run(solution);
    method_ = {};
    if (!solution) return;
    Limit(Objective(), solution.get(), false);
    best_ = std::move(solution);
    Use(root_); // with that bound as a part of the model
    uir_unfold(task_.model, task_.environment);
}

SolutionState SolutionSearch::Begin() {
    if (task_.guide) {
        guided_ = FollowGuide();
        return ssFound;
    }
    if (!task_.jobs.empty()) DispatchJobs();
    if (task_.length == 0) return ssFound;
    PrepareAmple(task_.length, 0);
    Table solution;
    bound_answer answer = Run(solution);
    if (ample_ && answer == bound_none && !Stopped(answer)) {
        LeaveAmple();
        Prepare(root_, task_.length, 0);
        answer = Run(solution);
    }
    const bool stopped = Stopped(answer);
    if (task_.objectives.empty() && solution) {
        if (!GivesRanges()) Limit(task_.length, solution.get(), false);
        first_ = std::move(solution);
        return ssFound; // this run goes on to list those that are no longer
    }
    method_ = {};
    if (!solution) return stopped ? ssAborted : ssNone;
    Limit(Objective(), solution.get(), false);
    best_ = std::move(solution);
    return ssFound;
}

// All solutions up to the present length have been listed.
bool SolutionSearch::NextLength() {
    if (!task_.objectives.empty() || GivesRanges()) return false;
    const int listed = uir_addr_get_int(uir_get_value_from_tbl(task_.model, task_.length, root_.get())).high;
    const int longest = uir_addr_get_int(uir_get_value_from_tbl(task_.model, task_.length, all_.get())).high;
    if (listed >= longest) return false;
    Use(all_);
    uir_addr_set_int(uir_get_value(task_.model, task_.length), listed + 1, longest);
    root_ = Current();
    loose_.clear();
    looseValues_ = {};
    method_ = {};
    first_.reset();
    stage_ = Stage::beginning;
    return true;
}

SolutionState SolutionSearch::Optimise() {
    for (;;) {
        Table solution;
        if (first_)
            solution = CopyOf(first_);
        else {
            const bool byLength = objective_ == 0 && task_.length == 0;
            if (!method_ && byLength && !guided_ && !std::exchange(triedAmple_, true))
                PrepareAmple(Objective(), 1);
            else if (!method_)
                Prepare(guided_ ? scheduled_ : root_, Objective());
            const bound_answer answer = Run(solution);
            if (ample_ && answer == bound_none && !Stopped(answer)) {
                LeaveAmple();
                continue;
            }
            if (solution && !task_.objectives.empty()) best_ = CopyOf(solution);
            if (Stopped(answer)) return ssAborted;
            if (answer == bound_none && !guided_) return ssNone;
        }
        if (guided_ && (!solution || !task_.guide->shortest)) {
            if (solution) best_ = std::move(solution);
            guided_ = false;
            first_.reset();
            method_ = {};
            if (!task_.guide->shortest) return ssAborted;
            Use(root_); // with the guide's bound as a part of the model
            uir_unfold(task_.model, task_.environment);
            continue;
        }
        if (!task_.objectives.empty()) {
            best_ = CopyOf(solution);
            Limit(Objective(), solution.get(), true);
        }
        if (objective_ + 1 < task_.objectives.size()) {
            ++objective_;
            guided_ = false;
            first_.reset();
            method_ = {};
            continue;
        }
        if (GivesRanges()) {
            if (!Decide(solution)) return ssAborted;
            Repeats(solution.get());
        }
        const bool isOnlyOne = GivesRanges() && asked_.empty();
        stage_ = isOnlyOne ? Stage::finished : Stage::listing;
        listed_ = CopyOf(root_);
        if (!GivesRanges()) FindLoose(solution);
        if (method_) first_.reset();
        return Found(solution);
    }
}

// The objective can't be worse than in the solution; or, when that is the optimum, is the same.
void SolutionSearch::Limit(unsigned objective, uir_table* solution, bool optimal) {
    Use(root_);
    uir_value* place = uir_get_value(task_.model, objective);
    const uir_value* found = uir_get_value_from_tbl(task_.model, objective, solution);
    if (uir_get_value_type(task_.model, objective) == kind_real)
        uir_addr_set_real(place, {uir_addr_get_real(place).low, uir_addr_get_real(found).high});
    else {
        const int value = uir_addr_get_int(found).high;
        uir_addr_set_int(place, optimal ? value : uir_addr_get_int(place).low, value);
    }
    root_ = Current();
}

// From now on solutions differ in their decisions. The first one follows from the schedule that was found.
bool SolutionSearch::Decide(Table& solution) {
    first_ = CopyOf(solution);
    Use(root_);
    std::optional<std::vector<unsigned>> decisions = task_.decisions();
    if (!decisions) return false;
    asked_ = std::move(*decisions);
    Use(root_);
    Narrow();
    for (const unsigned variable : task_.schedule) Copy(variable, solution.get());
    if (!Narrow()) return false;
    solution = Current();
    first_ = CopyOf(solution);
    guided_ = false;
    method_ = {};
    listsByLength_ = task_.objectives.empty();
    return true;
}

// Whether the same decisions were listed before.
bool SolutionSearch::Repeats(uir_table* solution) {
    if (!GivesRanges() || !task_.objectives.empty()) return false;
    std::vector<int> decisions;
    for (const unsigned variable : asked_) {
        const uir_value* value = uir_get_value_from_tbl(task_.model, variable, solution);
        const bool boolean = uir_get_value_type(task_.model, variable) == kind_boolean;
        decisions.push_back(boolean ? int(uir_addr_get_bool(value)) : uir_addr_get_int(value).low);
    }
    return !decided_.insert(std::move(decisions)).second;
}

SolutionState SolutionSearch::Found(Table& solution) {
    if (!GivesRanges()) {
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
    if (loose_.empty()) return;
    firstLoose_ = CopyOf(solution);
    Use(root_);
    for (const unsigned variable : loose_) Copy(variable, solution.get());
    listed_ = Current();
    if (guided_) return;
    first_ = CopyOf(solution);
    method_ = {};
}

SolutionState SolutionSearch::List() {
    for (;;) {
        if (!method_ && listsByLength_)
            Prepare(listed_, task_.length, 0);
        else if (!method_)
            PrepareList(guided_ ? scheduled_ : listed_);
        Table solution;
        const bound_answer answer = Run(solution);
        if (answer == bound_found) {
            if (first_ && Same(asked_, solution.get(), first_.get())) {
                first_.reset();
                continue;
            }
            if (Repeats(solution.get())) continue;
            return Found(solution);
        }
        if (Stopped(answer)) return ssAborted;
        if (guided_) {
            LeaveGuide();
            continue;
        }
        if (std::exchange(listsByLength_, false)) {
            method_ = {};
            continue;
        }
        const SolutionState next = loose_.empty() ? ssNone : NextLooseValues();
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
