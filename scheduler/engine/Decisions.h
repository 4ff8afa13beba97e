#pragma once

#include "scheduler/engine/SearchTask.h"
#include "scheduler/engine/TaskOrders.h"

#include <set>

// What narrowed solutions decide: who does which job, and the orders of jobs that can't be done at the same time. All
// else stays open in them.
class Decisions {
public:
    Decisions(const SearchTask& task, const Values& values) : task_(task), values_(values) {}

    // The model's current values keep to what that solution decides. No other orders need to be known for it yet.
    void Keep(const Snapshot& solution);

    // Makes a variable of each order that the root leaves open: solutions differ in these from now on. Where they are
    // more than anybody could list, only the last jobs may still come in another order, and the root keeps to what the
    // solution decides of all others. False: stopped.
    bool Open(Snapshot& root, const Snapshot& solution);
    const std::vector<unsigned>& Variables() const { return variables_; } // then

    bool AreNew(const Snapshot& solution); // false: a solution before had the same

private:
    const SearchTask& task_;
    const Values& values_;
    unsigned kept_ = 0; // a boolean with which the orders of the solution hold that was kept first
    bool isOpen_ = false;
    std::vector<unsigned> variables_;
    std::set<std::vector<int>> seen_;

    TaskOrders::Starts FindLast(const Snapshot& solution) const;
    void KeepOthers(Snapshot& root, const Snapshot& solution, const TaskOrders::Starts& last) const;
};
