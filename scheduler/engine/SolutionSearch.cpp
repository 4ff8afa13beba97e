#include "scheduler/engine/SolutionSearch.h"
#include "scheduler/engine/LossSearch.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>

namespace {

// Of work, in units of 10 microseconds.
constexpr unsigned toBegin = 30 /* for each job */, toImprove = 2'000;

constexpr std::chrono::milliseconds lastMoment{60}; // in which a stopped search may still complete a schedule

// The solver and the plan take turns that get longer and longer.
class Turn {
public:
    unsigned Work() const { return unsigned(work_); }
    void Grow() { work_ = std::min(1.3 * work_, longest); }

private:
    static constexpr double first = 1000, longest = 100'000;
    double work_ = first;
};

} // namespace

SolutionSearch::SolutionSearch(SearchTask task)
    : task_(std::move(task)),
      values_(task_.model, task_.environment),
      adoption_(task_, values_),
      run_(task_, values_),
      decisions_(task_, values_),
      asked_(task_.schedule),
      all_(values_.Take()),
      root_(all_) {
    asked_.insert(asked_.end(), task_.others.begin(), task_.others.end());
}

SolutionState SolutionSearch::Next() {
    run_.steps = 0;
    if (stage_ == Stage::finished) return ssNone;
    if (toShow_) return Show();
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

// The model's current values become the solution.
void SolutionSearch::Use(const Snapshot& solution) const {
    values_.Use(solution);
    Shorten(task_.reals, solution);
}

// Reals are known up to the accuracy: if the model lets them, they get few decimals, as a stock needs 40 and not
// 39.99998. Else the current values stay as they are in the snapshot.
void SolutionSearch::Shorten(const std::vector<unsigned>& reals, const Snapshot& current) const {
    const auto shorten = [this](unsigned real) { return values_.FixShortest(real); };
    if (std::count_if(reals.begin(), reals.end(), shorten) == 0) return;
    task_.holdStops(lastMoment);
    if (!values_.FitRuns() || !values_.Narrow()) values_.Use(current);
    task_.holdStops({});
}

// ---- the solver's runs

void SolutionSearch::Prepare(const Snapshot& root, unsigned objective, bool proves) {
    run_.Begin(root, objective, proves, asked_);
}

// The optima are known. Not quite fixed, they let the solver find schedules as fast as at first.
void SolutionSearch::OpenGoals(std::size_t first) const {
    for (std::size_t i = first; i < task_.objectives.size(); ++i) {
        const unsigned goal = task_.objectives[i];
        if (IsReal(goal)) continue;
        const int optimum = values_.RangeOf(goal).high, least = values_.RangeOf(goal, all_).low;
        values_.Limit(goal, std::max(optimum - 1, least), optimum);
    }
}

// A part of the model's values. Ranges have their own model by then (Decide). False: stopped on the way.
bool SolutionSearch::PrepareList(const Snapshot& model, const Snapshot& part) {
    values_.Use(model);
    OpenGoals(0);
    if (!GivesRanges()) uir_unfold(task_.model, task_.environment);
    if (!Settle()) return false;
    values_.Use(part);
    OpenGoals(objective_);
    Prepare(values_.Take(), Objective(), task_.objectives.empty());
    return run_.HasBegun();
}

// False: the plan is small enough to be listed as a whole.
bool SolutionSearch::ListFromNear(const Snapshot& solution) {
    if (task_.jobs.size() < Surroundings::least) return false;
    surroundings_.emplace(task_, values_, solution);
    return true;
}

// What is to be listed next. ssNone: nothing is left.
SolutionState SolutionSearch::PrepareNext() {
    if (listsByLength_) {
        Prepare(listed_, task_.length, false);
        return run_.HasBegun() ? ssFound : ssAborted;
    }
    if (!surroundings_) return PrepareList(listed_, listed_) ? ssFound : ssAborted;
    if (!part_) part_ = surroundings_->Next(listed_);
    if (!part_) {
        surroundings_.reset();
        return ssNone;
    }
    // Ranges go beyond the part: if that were all the solver knew, each would end its search.
    if (!PrepareList(GivesRanges() ? root_ : part_, part_)) return ssAborted;
    part_.reset();
    return ssFound;
}

// Narrows the current values. False: stopped on the way.
bool SolutionSearch::Settle() {
    task_.wasStopped();
    values_.Narrow();
    return !task_.wasStopped();
}

// ---- a schedule to begin with

SolutionState SolutionSearch::Begin() {
    Snapshot found;
    if (task_.plan && !ladder_) {
        ladder_ = std::make_unique<Ladder>(*task_.plan, values_.RangeOf(task_.length, root_).low, task_.stops);
        if (AskPlan(toBegin * unsigned(task_.plan->jobs), found) == ssNone) return ssNone;
    }
    if (!found && task_.minimisesLength) return ssFound; // its own search finds schedules as fast
    if (!found)
        if (const SolutionState answer = FindShort(found); answer != ssFound) return answer;
    if (!task_.objectives.empty()) {
        best_ = std::move(found);
        return ssFound;
    }
    if (!GivesRanges()) Limit(task_.length, found, false);
    first_ = std::move(found);
    return ssFound;
}

// Looks on in the plan for a schedule that fits the whole model. ssNone: there can't be one; ssNotStarted: not yet.
SolutionState SolutionSearch::AskPlan(unsigned work, Snapshot& solution) {
    if (!ladder_ || root_ != all_) return ssNotStarted;
    if (task_.beginsAtZero && ladder_->Bound() > values_.RangeOf(task_.length, root_).high) return ssNone;
    task_.holdStops(lastMoment);
    const Ladder::First answer = ladder_->FindNext(work);
    if (answer == Ladder::First::found) {
        if (task_.objectives.empty()) ladder_->Improve(toImprove);
        solution = adoption_.Adopt(*task_.plan, ladder_->Best(), root_);
        if (!solution) solution = AdoptOther(work);
    } else if (const std::optional<PlanSchedule> draft = ladder_->TakeDraft()) {
        solution = adoption_.Adopt(*task_.plan, *draft, root_);
    }
    task_.holdStops({});
    return solution ? ssFound : answer == Ladder::First::none ? ssNone : ssNotStarted;
}

// One of the plan's other schedules, if the whole model refuses the best.
Snapshot SolutionSearch::AdoptOther(unsigned work) {
    const int most = 5 + 1000 / task_.plan->jobs; // each costs the more, the larger the plan is
    int tried = 0;
    for (const PlanSchedule& schedule : ladder_->FindOthers(work)) {
        if (schedule.lateness > 0 || ++tried > most || work == 0 || task_.stops()) break;
        if (const Snapshot solution = adoption_.Adopt(*task_.plan, schedule, root_, work)) return solution;
    }
    return nullptr;
}

// Where times have no end, bounds can creep for long. Whoever wants a short schedule looks only so far at first. False:
// that is all there is.
bool SolutionSearch::PrepareAmple(unsigned length, bool proves) {
    Prepare(root_, length, proves);
    const boxarith::int_ival range = values_.RangeOf(length, root_);
    if (task_.ample <= range.low || task_.ample >= range.high) return false;
    run_.LookBelow(task_.ample + 1);
    return true;
}

// By the solver, in turns with the plan.
SolutionState SolutionSearch::FindShort(Snapshot& solution) {
    bool mayBeLonger = PrepareAmple(task_.length, false);
    for (Turn turn;; turn.Grow()) {
        run_.LimitWork(turn.Work());
        const bound_answer answer = run_.GoOn(solution);
        if (solution) break;
        if (run_.IsStopped(answer)) return ssAborted;
        if (answer == bound_none) {
            if (!std::exchange(mayBeLonger, false)) return ssNone;
            Prepare(root_, task_.length, false);
        } else if (const SolutionState found = AskPlan(turn.Work(), solution); found != ssNotStarted) {
            run_.End();
            return found;
        }
    }
    if (!task_.objectives.empty()) run_.End(); // else it goes on to list those that are no longer
    run_.LimitWork(SolverRun::unlimited);
    return ssFound;
}

// All solutions up to the present length have been listed.
bool SolutionSearch::NextLength() {
    if (!task_.objectives.empty() || GivesRanges()) return false;
    const int listed = values_.RangeOf(task_.length, root_).high, longest = values_.RangeOf(task_.length, all_).high;
    if (listed >= longest) return false;
    values_.Use(all_);
    values_.Limit(task_.length, listed + 1, longest);
    root_ = values_.Take();
    surroundings_.reset();
    part_.reset();
    isListed_ = false;
    loose_.clear();
    run_.End();
    first_.reset();
    stage_ = Stage::beginning;
    return true;
}

// ---- the best solution

SolutionState SolutionSearch::Optimise() {
    for (;;) {
        Snapshot solution = first_;
        if (const SolutionState answer = solution ? ssFound : FindBest(solution); answer != ssFound) return answer;
        if (!task_.objectives.empty()) {
            if (!IsWhole()) {
                task_.wasStopped();
                solution = first_ = ReachLeast(solution);
                if (task_.wasStopped()) return ssAborted;
            }
            best_ = solution;
            Limit(Objective(), solution, true);
        }
        if (objective_ + 1 < task_.objectives.size()) {
            ++objective_;
            first_.reset();
            run_.End();
            continue;
        }
        if (!GivesRanges() && !(KeepToAmpleLength(solution) && FindLoose(solution))) {
            first_ = solution;
            return ssAborted;
        }
        stage_ = Stage::listing;
        toShow_ = solution;
        if (GivesRanges()) {
            listed_ = root_;
            undecided_ = solution;
            return Show();
        }
        if (ListFromNear(solution)) {
            first_ = solution;
            run_.End();
        }
        if (run_.HasBegun()) first_.reset();
        return Show();
    }
}

// A search for the least real number is content with 40.0001 where 40 is enough: the same schedule with what it needs.
Snapshot SolutionSearch::ReachLeast(const Snapshot& solution) {
    run_.End();
    values_.Use(root_);
    for (const unsigned variable : asked_) values_.Copy(variable, solution);
    if (!values_.Narrow()) return solution;
    values_.FixLowest(Objective());
    if (!values_.Narrow()) return solution;
    for (const unsigned real : task_.reals)
        if (!values_.IsExact(real)) values_.FixLowest(real);
    return values_.Settle() ? values_.Take() : solution;
}

// In a project without an end, what no goal concerns could be done at any time up to infinity. If all goals leave it
// the choice, it is done in ample time. False: stopped.
bool SolutionSearch::KeepToAmpleLength(Snapshot& solution) {
    constexpr int endless = 1'000'000'000;
    constexpr unsigned toShorten = 20'000;
    const boxarith::int_ival length = values_.RangeOf(task_.length, root_);
    if (task_.objectives.empty() || length.high < endless || length.low > task_.ample) return true;
    if (values_.RangeOf(task_.length, solution).high > task_.ample) {
        Prepare(root_, task_.length, false);
        run_.LookBelow(task_.ample + 1);
        run_.LimitWork(toShorten);
        Snapshot shorter;
        if (const bound_answer answer = run_.GoOn(shorter); !shorter && run_.IsStopped(answer)) return false;
        if (shorter) solution = shorter;
    }
    if (values_.RangeOf(task_.length, solution).high <= task_.ample) {
        values_.Use(root_);
        values_.Limit(task_.length, length.low, task_.ample);
        root_ = values_.Take();
    }
    first_ = solution;
    run_.End();
    return true;
}

SolutionState SolutionSearch::FindBest(Snapshot& solution) {
    const SolutionState answer = IsLength() && best_ ? Climb() : ssNone;
    if (answer == ssNone) return Prove(solution);
    if (answer == ssFound) solution = first_ = best_;
    return answer;
}

// ssNone: the plan alone can't tell.
SolutionState SolutionSearch::Climb() {
    const Ladder::Answer answer = ladder_->Climb();
    TakeFromPlan();
    if (answer == Ladder::Answer::stopped) return ssAborted;
    return ValueOf(best_) <= ladder_->Bound() ? ssFound : ssNone;
}

// By the whole model.
SolutionState SolutionSearch::Prove(Snapshot& solution) {
    if (IsLength()) return ProveLength(solution);
    if (IsWhole() && task_.plan) return ProveGoal(solution);
    if (!IsWhole()) Limit(Objective(), best_, false);
    Prepare(root_, Objective(), true);
    if (run_.HasBegun()) run_.Offer(best_); // of a real goal no value is told
    return *ProveFor(SolverRun::unlimited, solution);
}

// In turns with the plan, which goes on to look for a shorter schedule, or for any.
SolutionState SolutionSearch::ProveLength(Snapshot& solution) {
    if (best_ && ladder_) TakeBoundFromPlan();
    bool mayBeLonger = false;
    if (best_)
        Prepare(root_, Objective(), true);
    else
        mayBeLonger = PrepareAmple(Objective(), true);
    for (Turn turn;; turn.Grow()) {
        if (const std::optional<SolutionState> end = ProveFor(turn.Work(), solution)) {
            if (*end != ssNone || !std::exchange(mayBeLonger, false)) return *end;
            Prepare(root_, Objective(), true);
        } else if (!best_) {
            if (AskPlan(turn.Work(), best_) == ssNone) return ssNone;
        } else if (ladder_ && ladder_->GoOn(turn.Work())) {
            TakeFromPlan();
        }
    }
}

// In turns with list schedules that keep to what the goal wants.
SolutionState SolutionSearch::ProveGoal(Snapshot& solution) {
    best_ = GoalSearch(task_, values_, adoption_).Improve(Objective(), root_, best_);
    ImproveLaterGoals();
    Prepare(root_, Objective(), true);
    std::optional<LossSearch> losses; // made when the solver turns out to need longer
    for (Turn turn;; turn.Grow()) {
        const Snapshot before = best_;
        if (const std::optional<SolutionState> end = ProveFor(turn.Work(), solution)) return *end;
        if (!losses) losses.emplace(task_, values_, adoption_, Objective(), root_, best_);
        const Snapshot better = losses->GoOn(turn.Work());
        if (better && ValueOf(better) < ValueOf(best_)) best_ = better;
        if (best_ != before) ImproveLaterGoals();
    }
}

// The solver's next turn. Nothing: it hasn't finished.
std::optional<SolutionState> SolutionSearch::ProveFor(unsigned work, Snapshot& solution) {
    if (best_ && IsWhole()) run_.LookBelow(ValueOf(best_));
    run_.LimitWork(work);
    Snapshot found;
    const bound_answer answer = run_.GoOn(found);
    if (found && (!best_ || !IsWhole() || ValueOf(found) < ValueOf(best_))) best_ = found;
    if (answer == bound_paused) return {};
    if (run_.IsStopped(answer)) return ssAborted;
    if (answer == bound_found) { // it goes on to list those that are as good
        run_.LimitWork(SolverRun::unlimited);
        solution = found;
        return ssFound;
    }
    run_.End();
    solution = first_ = best_; // nothing is better
    return best_ ? ssFound : ssNone;
}

// Whoever stops the search before the present goal is proven has something of the others, too.
void SolutionSearch::ImproveLaterGoals() {
    Snapshot root = root_;
    for (std::size_t i = objective_; i + 1 < task_.objectives.size(); ++i) {
        const unsigned goal = task_.objectives[i], next = task_.objectives[i + 1];
        if (IsReal(goal) || IsReal(next)) return;
        values_.Use(root);
        values_.Limit(goal, values_.RangeOf(goal).low, values_.RangeOf(goal, best_).high);
        root = values_.Take();
        best_ = GoalSearch(task_, values_, adoption_).Improve(next, root, best_);
    }
}

// The plan's best schedule, if it is shorter than the best solution so far.
void SolutionSearch::TakeFromPlan() {
    if (ladder_->Best().length >= ValueOf(best_)) return;
    task_.holdStops(lastMoment);
    const Snapshot better = adoption_.Adopt(*task_.plan, ladder_->Best(), root_);
    task_.holdStops({});
    if (better && ValueOf(better) < ValueOf(best_)) best_ = better;
}

// No schedule is shorter than any of the plan, which leaves out what it doesn't know.
void SolutionSearch::TakeBoundFromPlan() {
    values_.Use(root_);
    const boxarith::int_ival range = values_.RangeOf(Objective());
    const auto shortest = std::clamp<Ladder::Time>(ladder_->Bound(), range.low, range.high);
    values_.Limit(Objective(), int(shortest), range.high);
    root_ = values_.Take();
}

// The objective can't be worse than in the solution; or, when that is the optimum, is the same.
void SolutionSearch::Limit(unsigned objective, const Snapshot& solution, bool isOptimum) {
    values_.Use(root_);
    if (IsReal(objective))
        values_.LimitHigh(objective, solution);
    else {
        const int value = values_.RangeOf(objective, solution).high;
        values_.Limit(objective, isOptimum ? value : values_.RangeOf(objective).low, value);
    }
    root_ = values_.Take();
}

// ---- narrowed solutions

// The decisions of the first solution follow from the schedule that was found. False: stopped.
bool SolutionSearch::Decide() {
    if (!undecided_) return true;
    if (!decisions_.Open(root_, undecided_)) return false;
    listed_ = root_;
    values_.Use(root_);
    OpenGoals(0);
    if (!Settle()) return false;
    for (const unsigned variable : asked_) values_.Copy(variable, undecided_);
    if (!Settle()) return false;
    asked_ = decisions_.Variables();
    first_ = values_.Take();
    undecided_.reset();
    run_.End();
    listsByLength_ = !ListFromNear(first_) && task_.objectives.empty();
    decisions_.AreNew(first_); // it won't come again
    return true;
}

// The current values are narrowed to the solution's values of these. Its last digits may contradict the rest: then they
// count roughly, and at worst all values are the solution's. False: stopped.
bool SolutionSearch::KeepReals(const std::vector<unsigned>& reals, const Snapshot& solution) {
    if (reals.empty()) return Settle();
    const Snapshot open = values_.Take();
    for (const bool roughly : {false, true}) {
        values_.Use(open);
        for (const unsigned real : reals) roughly ? values_.CopyRoughly(real, solution) : values_.Copy(real, solution);
        task_.wasStopped();
        const bool fits = values_.Narrow();
        if (task_.wasStopped()) return false;
        if (fits) return true;
    }
    values_.Use(solution);
    return true;
}

// The model's values become the solution, or what its decisions leave open.
SolutionState SolutionSearch::Show() {
    if (!GivesRanges()) {
        Use(std::exchange(toShow_, nullptr));
        return ssFound;
    }
    values_.Use(root_);
    if (undecided_)
        decisions_.Keep(toShow_);
    else
        for (const unsigned variable : asked_) values_.Copy(variable, toShow_);
    std::vector<unsigned> reals;
    std::copy_if(task_.objectives.begin(), task_.objectives.end(), std::back_inserter(reals),
                 [this](unsigned objective) { return IsReal(objective); });
    if (!KeepReals(reals, toShow_)) return ssAborted;
    if (!reals.empty()) Shorten(reals, values_.Take());
    toShow_.reset();
    return ssFound;
}

// ---- the list

// Keeps what is loose as it is in the solution. False: stopped.
bool SolutionSearch::FindLoose(const Snapshot& solution) {
    listed_ = root_;
    values_.Use(root_);
    for (const unsigned variable : task_.schedule) values_.Copy(variable, solution);
    if (!Settle()) return false;
    const auto isOpen = [this](unsigned variable) {
        return uir_get_value_ind(task_.model, variable) && !values_.IsExact(variable);
    };
    std::copy_if(task_.others.begin(), task_.others.end(), std::back_inserter(loose_), isOpen);
    if (loose_.empty()) return true;
    first_ = solution;
    values_.Use(root_);
    for (const unsigned variable : loose_) values_.Copy(variable, solution);
    listed_ = values_.Take();
    std::erase_if(loose_, [this](unsigned variable) { // these stay there
        return std::find(task_.abandoned.begin(), task_.abandoned.end(), variable) != task_.abandoned.end();
    });
    run_.End();
    return true;
}

SolutionState SolutionSearch::List() {
    if (task_.stops() || !Decide()) return ssAborted;
    if (GivesRanges() && asked_.empty()) return ssNone; // there was only one
    for (;;) {
        if (isListed_) {
            if (loose_.empty()) return ssNone;
            ReleaseLoose();
        }
        if (!run_.HasBegun()) {
            const SolutionState next = PrepareNext();
            if (next == ssAborted) return ssAborted;
            isListed_ = next == ssNone;
            if (isListed_) continue;
        }
        Snapshot solution;
        const bound_answer answer = run_.GoOn(solution);
        if (answer == bound_found) {
            if (first_ && values_.AreSame(asked_, solution, first_)) {
                first_.reset();
                continue;
            }
            if (GivesRanges() && !decisions_.AreNew(solution)) continue;
            toShow_ = solution;
            return Show();
        }
        if (run_.IsStopped(answer)) return ssAborted;
        run_.End();
        isListed_ = !surroundings_ && !std::exchange(listsByLength_, false);
    }
}

// What is left to be listed has other values there.
void SolutionSearch::ReleaseLoose() {
    const unsigned differs = values_.MakeDiffer(loose_, listed_);
    values_.Use(root_);
    for (const unsigned variable : task_.abandoned) values_.Copy(variable, listed_);
    values_.SetTrue(differs);
    listed_ = values_.Take();
    loose_.clear();
    first_.reset();
    isListed_ = false;
}
