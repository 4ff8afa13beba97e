#pragma once

#include "scheduler/engine/plan/Dice.h"
#include "scheduler/engine/plan/PartialSchedule.h"

#include <array>
#include <functional>

// Five people share out anew what they do around some time, so that one of them can do something more then. Everything
// keeps its time, and what is left over costs as little as possible.
//
// Goes through their tasks in the order of the beginnings, and keeps the cheapest way to each state: from when on each
// of them is free. They have only few states at any time; if there are more, some are left out.
class Handover {
public:
    using Time = ProjectPlan::Time;
    struct Task {
        int turn; // of the schedule; -1: it is new
        int group;
        Time begin, end;
        double cost;     // of leaving it over
        int person = -1; // who does it now; -1: nobody
    };

    // Items cost something to leave over, or nothing if they have left the schedule already.
    Handover(const PartialSchedule& schedule, std::function<double(int)> costOf);

    // False: it would cost `most` or more. Those who are busy have no time for anything else.
    bool Share(const Task& task, const std::vector<int>& busy, double most);
    const std::vector<Task>& Tasks() const { return tasks_; } // as they are shared out now
    long Work() const { return work_; }                       // done so far, in units of some 10 nanoseconds

private:
    static constexpr int people = 5;
    struct Range {
        Time first, last;
    };
    struct State {
        std::array<Time, people> free{};
        double cost = 0;
        int before = -1; // the state that it comes from
        int member = -1; // who does the last task; -1: nobody
    };

    const PartialSchedule& schedule_;
    const std::function<double(int)> costOf_;
    std::vector<std::vector<int>> groups_; // sorted
    Dice dice_;
    long work_ = 0;
    std::array<int, people> team_{};
    std::array<Range, people> ranges_{}; // of the times that they share out
    std::vector<Task> tasks_;
    std::vector<State> states_;

    template <class List>
    auto AnyOf(const List& list) {
        return list[dice_.Below(int(list.size()))];
    }
    void ChooseTeam(const Task& task, const std::vector<int>& busy);
    Time WorkOf(int person, const Task& during) const;
    Range AddTasks(int person, const Task& around);
    bool FindStates(double most);
    // `next`: when the next task begins; `first`: of the states behind this task.
    void Follow(int before, const Task& task, Time next, double most, std::size_t first);
    void Add(State state, Time next, std::size_t first);
};
