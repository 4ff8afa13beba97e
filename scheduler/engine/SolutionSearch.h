#pragma once

#include "scheduler/engine/Adoption.h"
#include "scheduler/engine/Decisions.h"
#include "scheduler/engine/GoalSearch.h"
#include "scheduler/engine/IQXEScheduler.h"
#include "scheduler/engine/SolverRun.h"
#include "scheduler/engine/Surroundings.h"
#include "scheduler/engine/plan/Ladder.h"

// Lists the solutions of a model, the best first, then all others that are as good. Each comes once.
//
// Some schedule is found first, whatever the objectives are: from the plan at once, or else by the solver, which finds
// short ones fastest. It bounds the objectives, and is there when the search is stopped. Where the first objective is
// the project's length, the plan's own ladder climbs as far as it can. What is left is for the solver's branch and
// bound on the whole model: it proves the least value of each objective in turn, and lists the solutions that have it.
// Without objectives the short schedules come first.
//
// A search can be stopped at any moment, and goes on with the next call as if nothing had been. What the solver was
// about to find out then is asked anew: so each step first does its work, and then changes where the search stands.
//
// Some variables may stay open when a schedule is fixed, as nothing ties them to it. Each of their values would repeat
// every schedule: so the list keeps them at their first values until all schedules have come, and only then lets them
// go.
class SolutionSearch {
public:
    explicit SolutionSearch(SearchTask task); // the current values are the root
    SolutionSearch(const SolutionSearch&) = delete;
    SolutionSearch& operator=(const SolutionSearch&) = delete;

    SolutionState Next(); // ssFound: the model's current values are the solution
    bool HasBest() const { return best_ != nullptr; }
    uir_table* CopyOfBest();                 // for the caller; the model's current values become the same
    int Steps() const { return run_.steps; } // runs of the solver in the last Next

private:
    enum class Stage { beginning, optimising, listing, finished };

    const SearchTask task_;
    const Values values_;
    const Adoption adoption_;
    SolverRun run_;
    Decisions decisions_; // for narrowed solutions
    Stage stage_ = Stage::beginning;
    std::vector<unsigned> asked_; // solutions differ in one of these
    std::size_t objective_ = 0;
    std::unique_ptr<Ladder> ladder_; // null: not yet, or there is no plan
    Snapshot all_;                   // the values at the beginning
    Snapshot root_;                  // the same with the objectives as far as they are decided
    Snapshot best_;

    Snapshot listed_;                          // the values that the list ranges over
    Snapshot first_;                           // the solution that was found before the list, and will come once more
    std::optional<Surroundings> surroundings_; // of the first one, which come first; none: all is listed at once
    std::vector<unsigned> loose_;              // open when the schedule is fixed
    Snapshot part_;                            // of the surroundings, to be listed next
    bool isListed_ = false;                    // all with the first values of what is loose
    Snapshot toShow_;                          // a solution that was found, but not yet shown

    Snapshot undecided_;         // a narrowed solution that was shown before its decisions were known
    bool listsByLength_ = false; // ranges without objectives: those of short schedules first, then all

    unsigned Objective() const { return task_.objectives.empty() ? task_.nothing : task_.objectives[objective_]; }
    bool IsLength() const { return objective_ == 0 && task_.minimisesLength; }
    bool IsReal(unsigned variable) const { return values_.KindOf(variable) == kind_real; }
    bool IsWhole() const { return !IsReal(Objective()); }
    int ValueOf(const Snapshot& solution) const { return values_.RangeOf(Objective(), solution).high; }
    bool GivesRanges() const { return task_.orders != nullptr; }

    void Use(const Snapshot& solution) const;
    void Shorten(const std::vector<unsigned>& reals, const Snapshot& current) const;

    // The solver's runs.
    void Prepare(const Snapshot& root, unsigned objective, bool proves);
    void OpenGoals(std::size_t first) const;
    bool PrepareList(const Snapshot& model, const Snapshot& part);
    bool ListFromNear(const Snapshot& solution);
    SolutionState PrepareNext();
    bool Settle();

    // A schedule to begin with.
    SolutionState Begin();
    SolutionState AskPlan(unsigned work, Snapshot& solution);
    Snapshot AdoptOther(unsigned work);
    SolutionState FindShort(Snapshot& solution);
    bool PrepareAmple(unsigned length, bool proves);

    // The best solution.
    SolutionState Optimise();
    Snapshot ReachLeast(const Snapshot& solution);
    bool KeepToAmpleLength(Snapshot& solution);
    SolutionState FindBest(Snapshot& solution);
    SolutionState Climb();
    SolutionState Prove(Snapshot& solution);
    SolutionState ProveLength(Snapshot& solution);
    SolutionState ProveGoal(Snapshot& solution);
    std::optional<SolutionState> ProveFor(unsigned work, Snapshot& solution);
    void ImproveLaterGoals();
    void TakeFromPlan();
    void TakeBoundFromPlan();
    void Limit(unsigned objective, const Snapshot& solution, bool isOptimum);
    bool NextLength();

    // The others.
    bool Decide();
    bool KeepReals(const std::vector<unsigned>& reals, const Snapshot& solution);
    SolutionState Show();
    bool FindLoose(const Snapshot& solution);
    SolutionState List();
    void ReleaseLoose();
};
