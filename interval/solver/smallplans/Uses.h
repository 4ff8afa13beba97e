#pragma once
#include "interval/solver/smallplans/TaskCosts.h"
#include "interval/solver/statements/statements.h"

// Who does what in a small plan: the tasks of all machines, crews and pools, and when these are busy otherwise.
namespace interval {

class Pools;

// Something whose time is known keeps a resource busy; -1: whichever the task has.
struct Break {
    int resource;
    Value begin, end;

    // The last start before it and the first one after it, for a task that takes so long.
    Value before(Value duration) const { return begin - duration; }
    Value after() const { return end; }
};

struct Use {
    Task task;
    Term choice; // a constant: nobody chooses
    Value firstChoice;
    std::vector<int> resources; // by choice
    std::vector<Break> breaks;

    Value duration(const Core& core) const { return core.low(task.duration); }
    bool isFree(const Core& core, int resource, Value from, Value to) const; // for a start between these two
};

// Resources are numbered from 0. A crew counts as so many as can work at once. Several statements may keep the same
// tasks apart: each task belongs to the one that has most to do. Only tasks that surely take part are here.
class Uses {
public:
    explicit Uses(const Core& core); // more than a small plan has: not all of them

    void add(Variable end); // as a task that takes no time
    std::vector<TaskCosts::Moment> moments() const;

    std::vector<Use> all;

private:
    struct Group { // one statement
        std::vector<Use> uses;
        std::vector<Break> breaks;
        std::size_t resources = 0;
    };

    const Core& core;
    std::vector<Group> groups;
    int resources = 0; // so far

    bool counts(const Task& task) const;
    Break breakOf(const Task& task, int resource) const;
    void add(const Pools& pools);
    void add(const std::vector<Task>& tasks, Value capacity);
    Use* find(const Use& other);
    void take(const Group& group);
};

} // namespace interval
