#pragma once
#include "interval/solver/statements/Machine.h"
#include "interval/solver/statements/TaskTree.h"

// What several tasks of a machine say together. Stands beside NoOverlap once there are order booleans, and runs last.
//
//   Known predecessors: all that come before a task have to be done when it starts.
//   Overload: tasks that lie between two times can't need more than the time between them.
//   Edge finding: if a task no longer fits among them, it comes after all of them.
//
// The last sets order booleans, and NoOverlap moves the tasks. Overload and edge finding take the tasks by latest
// finish and keep the earliest finish of the set in a tree over the tasks by start (P. Vilim's theta-lambda tree):
// n log n for n tasks. Edge finding finds little that the overload test doesn't find soon after, so it runs only now
// and then. An explanation names the two times and the tasks between them; time to spare widens the two.
namespace interval {

class EdgeFinding final : public Statement {
public:
    explicit EdgeFinding(Machine& machine);

    bool propagate(Core& core) override;

private:
    using Word = Machine::Word;

    Machine& machine;
    const Word* present = nullptr;
    int runs = 0;

    // By direction; both orders stay from run to run, almost sorted.
    std::vector<int> byStart[2], byFinish[2];
    // By task, in the direction of this pass.
    std::vector<Value> start, latestFinish, duration;
    std::vector<int> place; // in byStart
    struct Block {
        Value start, duration, allUpToHere;
    };
    std::vector<Block> inOrder; // by start
    std::vector<std::pair<int, Value>> later;
    TaskTree<Work> work;
    TaskTree<WorkAndOne> workAndOne;
    std::vector<Word> inside;
    std::vector<int> group;
    Literals because;

    bool isPresent(int task) const { return Machine::contains(present, task); }
    bool allOrdered() const;
    void read(const Core& core, Direction d);
    bool awaitPredecessors(Core& core, Direction d);
    void explainWait(int task, Value earliest, Direction d);
    bool findOverload(Core& core, Direction d);
    bool findEdges(Core& core, Direction d);
    bool mayFollow(int task, Direction d) const;
    bool overload(Core& core, Value end, Direction d);
    bool comesLast(Core& core, int task, Value end, Direction d);
    void explainGroup(Value from, Value to, Value spare, int except, Direction d);
    void explainDuration(int task);
};

// It runs after each run of this NoOverlap, which wakes at all that concerns it.
void postEdgeFinding(Core& core, Machine& machine, Statement& noOverlap);

} // namespace interval
