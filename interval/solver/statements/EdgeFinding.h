#pragma once
#include "interval/solver/statements/Machine.h"

// What several tasks of a machine say together. Stands beside NoOverlap once there are order booleans, and runs last.
//
//   Known predecessors: all that come before a task have to be done when it starts.
//   Overload: tasks that lie between two times can't need more than the time between them.
//   Edge finding: if a task no longer fits among them, it comes after all of them.
//
// The last sets order booleans, and NoOverlap moves the tasks. Overload and edge finding are one pass over the tasks by
// latest finish: n^2 short steps for n tasks. A tree over them would take n log n, but each of its steps is ten times
// as long, and most steps here fall away: they can't find anything while the others are shorter than the time to spare.
// What this pass finds can wait, so it runs now and then.
//
// A task whose order with each other one is known cuts the machine in two: what it has to say, NoOverlap does. So only
// the others count, the open ones, and deep in the search these are few. An explanation names the two times and the
// open tasks between them; time to spare widens the two.
namespace interval {

class EdgeFinding final : public Statement {
public:
    explicit EdgeFinding(Machine& machine);

    bool propagate(Core& core) override;
    void explain(const Core& core, Literal needed, int before, int note, Literals& because) const override;

private:
    using Word = Machine::Word;

    Machine& machine;
    const Word* present = nullptr;
    int runs = 0;

    // By direction. The order by start is the one by latest finish, last first, of the other direction. Both stay from
    // run to run, almost sorted.
    std::vector<Value> start[2];
    std::vector<int> byStart[2];
    std::vector<Value> duration;
    std::vector<int> elastic; // tasks whose duration may change
    std::vector<Word> open;

    struct Open {
        Value start, duration;
        int task;
    };
    std::vector<Open> openByStart, group, others;
    std::vector<Word> inside; // the group
    std::vector<int> named;   // by an explanation
    std::vector<Value> waitsUntil;
    std::vector<int> later;
    mutable std::vector<Open> block; // of an explanation
    Literals because;

    bool isOpen(int task) const { return Machine::contains(open.data(), task); }
    Value latestFinish(int task, Direction d) const { return -start[reverse(d)][task]; }
    bool findOpen();
    void read(const Core& core);
    bool awaitPredecessors(Core& core, Direction d);
    bool findEdges(Core& core, Direction d);
    Value earliestFinish() const;
    bool isTooMuch(const Open& more, Value end) const;
    bool mayFollow(int task, Direction d) const;
    bool overload(Core& core, Value end, Direction d);
    bool comesLast(Core& core, int task, Value end, Direction d);
    void explainGroup(Value from, Value to, Value spare, int except, Direction d);
    void addUse(int task, Value duration, Literals& reasons) const;
};

// It runs after each run of this NoOverlap, which wakes at all that concerns it.
void postEdgeFinding(Core& core, Machine& machine, Statement& noOverlap);

} // namespace interval
