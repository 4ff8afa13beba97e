#pragma once
#include "interval/solver/statements/Machine.h"
#include "interval/solver/statements/TaskTree.h"

// What several tasks of a machine say together. Stands beside NoOverlap once there are order booleans, and runs last.
//
//   Known predecessors: all that come before a task have to be done when it starts.
//   Overload: tasks that lie between two times can't need more than the time between them.
//   Edge finding: if a task no longer fits among them, it comes after all of them.
//
// The last sets order booleans, and NoOverlap moves the tasks. Overload and edge finding are one pass: it takes the
// tasks by latest finish and keeps the earliest finish of the set in a tree over the tasks by start (P. Vilim's
// theta-lambda tree): n log n for n tasks. What it finds can wait, so it runs now and then.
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

    // By direction; both orders stay from run to run, almost sorted.
    std::vector<int> byStart[2], byFinish[2];
    // By task, in the direction of this pass.
    std::vector<Value> start, latestFinish, duration;
    std::vector<Word> open;
    std::vector<int> openByStart, place; // and the places there
    struct Block {
        Value start, duration;
        Value allDone; // the earliest finish of all up to here, whatever their order
    };
    std::vector<Block> blocks; // as openByStart
    std::vector<int> later;
    TaskTree tree;
    std::vector<Word> inside;
    std::vector<int> group;
    Literals because;

    bool isOpen(int task) const { return Machine::contains(open.data(), task); }
    bool findOpen();
    void read(const Core& core, Direction d);
    void sortOpen(Direction d);
    bool awaitPredecessors(Core& core, Direction d);
    bool findEdges(Core& core, Direction d);
    bool mayFollow(int task, Direction d) const;
    bool overload(Core& core, Value end, Direction d);
    bool comesLast(Core& core, int task, Value end, Direction d);
    void explainGroup(Value from, Value to, Value spare, int except, Direction d);
    void addUse(int task, Value duration, Literals& reasons) const;
};

// It runs after each run of this NoOverlap, which wakes at all that concerns it.
void postEdgeFinding(Core& core, Machine& machine, Statement& noOverlap);

} // namespace interval
