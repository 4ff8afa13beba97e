#pragma once

#include "scheduler/engine/plan/ProjectPlan.h"

#include <vector>

// What the people and crews of a plan have to do between them, whoever does it in the end.
//
// Two pools that share people are three groups: each by itself, and all their people together, who have the work of
// both to do. So no plan is shorter than any group's work, divided by its people. Added to the work is the time in
// which some of them have to stand idle: at first, and in the end, there may be less to do than they could.
//
// Jobs may be kept apart by one thing here and by another there: some need the same person, others too many of a crew.
// In small plans those of which no two can run together are a group of their own.
class Workload {
public:
    using Time = ProjectPlan::Time;
    struct Task : ProjectPlan::Stay {
        int block, amount;
        int last = -1; // it runs until this block, perhaps longer than it says; -1: just so long
    };
    struct Group { // of which the running tasks never take more than the capacity
        int capacity;
        std::vector<Task> tasks;
        bool isCrew = false; // then who takes no time fits in everywhere
    };

    explicit Workload(const ProjectPlan& plan);

    const std::vector<Group>& Groups() const { return groups_; }
    Time LeastLength() const { return leastLength_; }

private:
    using People = std::vector<int>; // in order

    const ProjectPlan& plan_;
    std::vector<Group> groups_;
    Time leastLength_ = 0;

    std::vector<People> FindPeople() const;
    void AddPeople(const People& people);
    void AddCrews();
    void AddMixed();
    bool AreApart(int block, int other) const;
    bool Counts(const ProjectPlan::Stay& stay) const {
        return stay.isWhole && stay.duration > 0 && stay.duration % plan_.unit == 0;
    }
    // Who needs somebody for no time at all still can't come in the middle of another's work.
    static bool IsMoment(const ProjectPlan::Stay& stay) { return stay.isWhole && stay.duration == 0; }
    void Measure(const Group& group);
    Time EarliestBegin(const Task& task, bool atEnd) const {
        const ProjectPlan::Block& block = plan_.blocks[task.block];
        return atEnd ? block.tail - task.delay - task.duration : block.head + task.delay;
    }
    Time BusyFrom(const Group& group, bool atEnd) const;
    Time LeastIdleTime(const Group& group, bool atEnd, Time within) const;
    int KeeperOf(const Task& task) const;
};
