#pragma once

#include "scheduler/engine/plan/PlanSchedule.h"

// Says how the next schedule is made: the order of a good one with a few blocks or one stretch of time moved, or one
// stretch from another.
//
// Separate projects, as the houses of a building firm, are also tried one after the other: if all begin at once, those
// who come last in each have nothing to do at first.
//
// In a large plan, mostly few people keep the end from coming sooner. Often they have not an hour to lose, and each has
// to be busy from the first to the last: so most changes concern what they do, fill a gap, or let two change places.
// Others follow one way back from the end, and hurry something on it.
class Offspring {
public:
    using Time = ProjectPlan::Time;
    using Schedule = PlanSchedule;
    struct Recipe { // as ListSchedule::Run takes it
        std::vector<Time> keys;
        std::vector<int> choices;
        PlanSchedule::Preference preference;
    };

    Offspring(const ProjectPlan& plan, Dice& dice);

    void AimAt(Time length) { aim_ = length; } // what comes later keeps the plan from being over

    Recipe Change(const Schedule& parent); // a little
    Recipe Shake(const Schedule& parent);  // everything
    Recipe Cross(const Schedule& first, const Schedule& second);

    std::vector<Time> Scatter(); // keys without parents
    bool AreProjects() const {   // rather than single blocks
        return projectCount_ > 1 && 3 * projectCount_ < int(projects_.size());
    }
    std::vector<Time> Stagger(Time length); // keys with which they begin one after the other

private:
    struct Task { // of one person, or on one machine
        int person;
        Time begin, end;
        int block, group;
        int choice; // -1: nobody else can do it
    };

    static constexpr int anyPool = -2;

    const ProjectPlan& plan_;
    Dice& dice_;
    double mean_ = 1;                 // length of a use
    std::vector<int> pools_;          // by person or machine: the largest group with it
    const std::vector<int> projects_; // by block, as FindProjects
    int projectCount_ = 0;
    Time aim_ = 0;
    Recipe next_;

    Time Noise(double most) { return Time(most * dice_.Below(1001) / 1000); }
    void Inherit(const Schedule& parent);

    void ChangeLittle(const Schedule& parent);
    void MoveWhole(const Schedule& parent);
    bool HurryLast(const Schedule& parent);
    void Relieve(const Task& task, const std::vector<Task>& tasks);
    std::vector<int> FindWaiting(const Schedule& parent, const std::vector<Task>& tasks, int block);
    void Hurry(int block, Time latest);
    bool FillGap(const Schedule& parent, const std::vector<Task>& tasks);
    bool SwapPeople(const Schedule& parent, const std::vector<Task>& tasks);
    void MoveSome(const Schedule& parent, const std::vector<Task>& tasks);

    void TakeTasks(const Schedule& first, const Schedule& second, double scale);
    void TakeTimes(const Schedule& first, const Schedule& second, double scale);

    void FindPools();
    int PoolOf(const ProjectPlan::PeopleUse& use) const;
    std::vector<int> LateBlocks(const Schedule& schedule) const;
    int LastPool(const Schedule& schedule);
    std::vector<Task> TasksOf(int pool, const Schedule& schedule) const;
};
