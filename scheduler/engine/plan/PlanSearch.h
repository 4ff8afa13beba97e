#pragma once

#include "scheduler/engine/plan/PlanRepair.h"

#include <optional>

// Breeds ever better schedules of a plan: each new one takes the order of a good one with a few blocks or one stretch
// of time moved, or one stretch from another, and is then pushed against its end and back, some again and again. Better
// means less late, then less lost for the plan's goal, then shorter, then with less work behind the length that is
// aimed at.
//
// Separate projects, as the houses of a building firm, are also tried one after the other: if all begin at once, those
// who come last in each have nothing to do at first.
//
// In a large plan, mostly few people keep the end from coming sooner. Often they have not an hour to lose, and each has
// to be busy from the first to the last: so most changes concern what they do, fill a gap, or let two change places.
// Others follow one way back from the end, and hurry something on it.
//
// In turn with that, a late schedule is mended, or the best one so that it ends earlier.
//
// All is counted in work, never timed: equal calls give equal schedules.
class PlanSearch {
public:
    using Time = ProjectPlan::Time;
    using Schedule = ListSchedule::Schedule;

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
    using Preference = ListSchedule::Preference;
    struct Task { // of one person, or on one machine
        int person;
        Time begin, end;
        int block, group;
        int choice; // -1: nobody else can do it
    };

    static constexpr int anyPool = -2;

    const ProjectPlan& plan_;
    const std::function<bool()> stops_;
    ListSchedule list_;
    const std::size_t size_; // of the population
    double mean_ = 1;        // length of a use
    Schedule best_;
    std::vector<Schedule> population_; // the best first
    int fruitless_ = 0;                // children since the last that was as good as any here
    int plainRules_ = 0;               // tried; they come first
    std::optional<PlanRepair> repair_; // none: the plan has something that it doesn't know
    long patience_ = 0;                // with what it has now, in work
    long mostPatience_ = 0;            // whenever that comes closer
    double longer_ = 1;                // the next time, after so many failures
    Time step_ = ProjectPlan::never;   // by which the best schedule should get shorter
    long bred_ = 0, mended_ = 0;       // work without a gain
    std::vector<Time> given_;
    std::vector<int> givenChoices_;
    Time aim_ = 0;
    long turnEnd_ = 0;          // in work
    std::vector<int> pools_;    // by person or machine: the largest group with it
    std::vector<int> projects_; // by block, as FindProjects
    int projectCount_ = 0;
    std::minstd_rand random_{1};

    // Of the next child.
    std::vector<Time> keys_;
    std::vector<int> choices_;
    Preference preference_ = Preference::ownWork;

    long Work() const { return list_.Work() + (repair_ ? repair_->Work() : 0); }
    bool HasTime() const { return Work() < turnEnd_ && !stops_(); }
    std::tuple<Time, double, Time> Value() const { return {best_.lateness, best_.loss, best_.length}; }
    bool IsGoodEnough() const;
    int Below(int n) { return int(random_() % unsigned(n)); }
    Time Noise(double most) { return Time(most * Below(1001) / 1000); }
    Preference AnyPreference() { return Preference(Below(ListSchedule::preferences)); }
    const Schedule& AnyParent() { return population_[Below(int(population_.size()))]; }
    std::vector<Time> StartsFor(Time end) const;
    void Inherit(const Schedule& parent);
    void PrepareChild();
    void FindPools();
    int PoolOf(const ProjectPlan::PeopleUse& use) const;
    std::vector<int> LateBlocks(const Schedule& schedule) const;
    int LastPool(const Schedule& schedule);
    std::vector<Task> TasksOf(int pool, const Schedule& schedule) const;
    void ChangeLittle(const Schedule& parent);
    void MoveWhole(const Schedule& parent);
    bool HurryLast(const Schedule& parent);
    void Relieve(const Task& task, const std::vector<Task>& tasks);
    std::vector<int> FindWaiting(const Schedule& parent, const std::vector<Task>& tasks, int block);
    void Hurry(int block, Time latest);
    bool FillGap(const Schedule& parent, const std::vector<Task>& tasks);
    bool SwapPeople(const Schedule& parent, const std::vector<Task>& tasks);
    void MoveSome(const Schedule& parent, const std::vector<Task>& tasks);
    void Shake(const Schedule& parent);
    bool CanStagger() const;
    void Stagger();
    void Cross(const Schedule& first, const Schedule& second);
    void TakeTasks(const Schedule& first, const Schedule& second, double scale);
    void TakeTimes(const Schedule& first, const Schedule& second, double scale);
    void TakeTurn();
    double ShareOfMending() const;
    bool Mend();
    void KeepForward(Schedule mended);
    bool TakeToMend();
    bool TakeLate();
    void Breed();
    bool Tighten(Schedule& child);
    void TightenLong(Schedule& child);
    void Keep(Schedule child);
};
