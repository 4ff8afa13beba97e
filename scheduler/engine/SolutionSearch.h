#pragma once

#include "scheduler/engine/Dispatcher.h"
#include "scheduler/engine/IQXEScheduler.h"
#include "scheduler/engine/Method.h"
#include "scheduler/engine/jobshop/ShopGuide.h"

#include <functional>
#include <optional>
#include <set>
#include <vector>

// What the search for solutions needs to know of a model: handles of its variables.
struct SearchTask {
    unsigned model = 0;
    const boxarith::env* environment = nullptr;
    std::vector<unsigned> objectives; // to be made small, the first above all
    unsigned length = 0; // the project's end, by which the solver finds schedules fastest; 0: the first objective is it
    int ample = 0; // a length that mostly suffices; what a schedule needs beyond it is looked for only when it doesn't
    unsigned nothing = 0;              // a variable with one value, to list solutions without an objective
    std::vector<unsigned> schedule;    // times and choices: what makes two schedules differ
    std::vector<unsigned> others;      // what else makes solutions differ
    std::vector<unsigned> reals;       // these have endless values, and make no other solutions
    std::optional<ShopGuide> guide;    // a schedule to try first; then the first objective is the length
    std::vector<Dispatcher::Job> jobs; // to be dispatched where there is no guide; none: not worth the time
    // For narrowed solutions: puts variables for what they decide into the model and answers them; nothing: stopped.
    // Such a solution fixes only these and the objectives, and leaves ranges elsewhere.
    std::function<std::optional<std::vector<unsigned>>()> decisions;
};

// Lists the solutions of a model, the best first, then all others that are as good. Each comes once.
//
// Some schedule is found first, by its length, whatever the objectives are: it bounds them, and is there when the
// search is stopped. Then the solver's branch and bound proves the least value of each objective in turn, and lists the
// solutions that have it. Without objectives the short schedules come first, as the solver finds them fastest.
//
// Some variables may stay open when a schedule is fixed, as nothing ties them to it. Each of their values would repeat
// every schedule: so the list keeps them at their first values until all schedules have come, and only then takes the
// next values.
class SolutionSearch {
public:
    explicit SolutionSearch(SearchTask task); // the current values are the root
    SolutionSearch(const SolutionSearch&) = delete;
    SolutionSearch& operator=(const SolutionSearch&) = delete;

    SolutionState Next(); // ssFound: the model's current values are the solution
    bool HasBest() const { return best_ != nullptr; }
    uir_table* CopyOfBest();             // for the caller; the model's current values become the same
    int Steps() const { return steps_; } // runs of the solver in the last Next

private:
    enum class Stage { beginning, optimising, listing, finished };

    const SearchTask task_;
    Stage stage_ = Stage::beginning;
    int steps_ = 0;
    std::vector<unsigned> asked_; // solutions differ in one of these
    std::size_t objective_ = 0;
    Method method_; // the branch and bound that runs
    Table all_;     // the values at the beginning
    Table root_;    // the same with the objectives as far as they are decided
    Table best_;

    Table listed_;                // the values that the list ranges over
    Table first_;                 // the solution that was found before the list, and will come once more
    std::vector<unsigned> loose_; // open when the schedule is fixed
    Table firstLoose_;            // with their first values
    Method looseValues_;          // goes through the others

    bool triedAmple_ = false;
    bool ample_ = false;  // the running branch and bound looks no further than `ample`
    bool guided_ = false; // only solutions with the guide's schedule come now
    Table scheduled_;     // the root with that schedule

    bool listsByLength_ = false;         // ranges without objectives: those of short schedules first, then all
    std::set<std::vector<int>> decided_; // to tell which of them come again then

    void Use(Table& table) const; // makes a copy the current one
    Table CopyOf(Table& table) const;
    Table Current() const { return Table(uir_clone_val_tbl(task_.model)); }
    void Copy(unsigned variable, uir_table* from) const;
    bool Same(const std::vector<unsigned>& variables, uir_table* a, uir_table* b) const;
    bool Narrow() const { return Propagate(task_.model, task_.environment); }

    void Prepare(Table& root, unsigned objective, int proves = 1);
    void PrepareList(Table& root);
    unsigned Objective() const { return task_.objectives.empty() ? task_.nothing : task_.objectives[objective_]; }
    void PrepareAmple(unsigned objective, int proves);
    void LeaveAmple();
    bool FollowGuide();
    void LeaveGuide();
    void DispatchJobs();
    bound_answer Run(Table& solution);
    bool Stopped(bound_answer answer) const;
    SolutionState Begin();
    SolutionState Optimise();
    SolutionState List();
    SolutionState Found(Table& solution);
    void Limit(unsigned objective, uir_table* solution, bool optimal);
    bool NextLength();
    bool Decide(Table& solution);
    bool Repeats(uir_table* solution);
    bool GivesRanges() const { return task_.decisions != nullptr; }
    void FindLoose(Table& solution);
    SolutionState NextLooseValues();
};
