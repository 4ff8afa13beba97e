#pragma once

#include "scheduler/engine/plan/ListSchedule.h"
#include "scheduler/engine/plan/Offspring.h"
#include "scheduler/engine/plan/PlanRepair.h"

#include <optional>

// Breeds ever better schedules of a plan: each new one has most from a good one (Offspring), and is then pushed against
// its end and back, some again and again. Better means less late, then less lost for the plan's goal, then shorter,
// then with less work behind the length that is aimed at.
//
// In turn with that, a late schedule is mended, or the best one so that it ends earlier.
//
// All is counted in work, never timed: equal calls give equal schedules.
class PlanSearch {
public:
    using Time = ProjectPlan::Time;
    using Schedule = PlanSchedule;

    PlanSearch(const ProjectPlan& plan, std::function<bool()> stops);

    // A few list schedules by plain rules, the first for an end at the aim. False: none keeps all times.
    bool FindFirst(Time aim = ProjectPlan::never);
    // Breeds for so much work, or until a schedule is no longer than `aim` (with another goal: until that loses
    // nothing). True: there is a better one.
    bool Improve(long work, Time aim);
    // Takes an order from elsewhere: the starts of a schedule, by block, and who does it, or nothing.
    void Take(std::vector<Time> starts, std::vector<int> choices = {}) {
        given_ = std::move(starts);
        givenChoices_ = std::move(choices);
    }

    bool HasSchedule() const { return best_.lateness == 0; }
    const Schedule& Best() const { return best_; }
    const std::vector<Schedule>& Population() const { return population_; } // good ones, the best first

private:
    using Preference = PlanSchedule::Preference;

    const ProjectPlan& plan_;
    const std::function<bool()> stops_;
    Dice dice_;
    ListSchedule list_;
    Time aim_ = 0;
    long turnEnd_ = 0; // in work
    Schedule best_;
    long bred_ = 0, mended_ = 0; // work without a gain

    const std::size_t size_; // of the population
    Offspring offspring_;
    std::vector<Schedule> population_; // the best first
    int fruitless_ = 0;                // children since the last that was as good as any here
    int plainRules_ = 0;               // tried; they come first
    std::vector<Time> given_;
    std::vector<int> givenChoices_;

    std::optional<PlanRepair> repair_; // none: the plan has something that it doesn't know
    long patience_ = 0;                // with what it has now, in work
    long mostPatience_ = 0;            // whenever that comes closer
    double longer_ = 1;                // the next time, after so many failures
    Time step_ = ProjectPlan::never;   // by which the best schedule should get shorter

    long Work() const { return list_.Work() + (repair_ ? repair_->Work() : 0); }
    bool HasTime() const { return Work() < turnEnd_ && !stops_(); }
    std::tuple<Time, double, Time> Value() const { return {best_.lateness, best_.loss, best_.length}; }
    bool IsGoodEnough() const;
    std::vector<Time> StartsFor(Time end) const;
    void TakeTurn();
    double ShareOfMending() const;
    void Keep(Schedule schedule);

    void Breed();
    Offspring::Recipe NextRecipe();
    const Schedule& AnyParent() { return population_[dice_.Below(int(population_.size()))]; }
    bool CanStagger() const;
    bool Tighten(Schedule& child, const std::vector<int>& choices);
    void TightenLong(Schedule& child);

    bool Mend();
    void KeepForward(Schedule mended);
    bool TakeToMend();
    bool TakeLate();
};
