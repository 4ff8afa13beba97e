#pragma once
#include "interval/solver/statements/LastEnds.h"
#include "interval/solver/statements/Machine.h"
#include "interval/solver/statements/tasks.h"

// No two tasks of a machine run at the same time: of each pair one is over before the other starts.
//
// When one order of a pair no longer fits, the other one holds, and moves both tasks out of each other's way. Looks
// only at tasks that moved, the earliest first: each costs one pass over its pairs, or, where the order is known, over
// the bits of its successors. A task that may be left out is dropped when it fits neither before nor after another.
//
// With order booleans (from prepareTree on) an order that no longer fits sets its boolean, explained by the two bounds
// in the way; a move is explained by the boolean and the one bound that pushed.
namespace interval {

class NoOverlap final : public Statement {
public:
    explicit NoOverlap(std::vector<Task> tasks);
    void watchAll(Core& core); // after posting

    bool propagate(Core& core) override;
    void explain(const Core& core, Literal needed, int before, int note, Literals& because) const override;
    std::vector<Push> pushesOf(const Core& core, int before, int note, Literals& conditions) const override;
    void addOrders(std::vector<Inequality>& rows) const override;
    void addWork(const Core& core, std::span<const Summand> weights, std::vector<Inequality>& rows) const override {
        interval::addWork(core, machine.tasks, core.constant(1), weights, rows);
    }
    bool prepareTree(Core& core) override;
    Literal branch(const Core& core, const std::vector<Value>* best) const override;

    const Machine& members() const { return machine; }

private:
    using Word = Machine::Word;

    Machine machine;
    bool someOptional = false;
    bool allTogether = false; // they take part, or not, by the same condition

    // By direction and task.
    std::vector<Value> start[2], finish[2];
    long readAt = -1; // Core::returns
    const Word* present = nullptr;
    std::vector<std::pair<Value, int>> queue; // earliest first: moved tasks, as 2 * task + direction
    std::vector<char> queued;
    Literals because;
    struct Pushes {
        int by = -1; // the task that pushed last
        int count = 0;
    };
    std::vector<Pushes> pushes[2]; // of the present run
    std::vector<int> pushed;       // as 2 * task + direction
    LastEnds ends;                 // of the present tasks, in one direction

    // Tags: 2 * task + direction, then the tasks that may be left out, then pairs.
    int tagOfUse(int task) const { return 2 * machine.size + task; }
    int tagOfOrder(int first, int second) const { return (3 + first) * machine.size + second; }

    Value latestStart(int task, Direction d) const { return -finish[reverse(d)][task]; }
    bool isPresent(int task) const { return Machine::contains(present, task); }

    void read(const Core& core);
    void enqueue(int task, Direction d);
    void enqueuePushed(Direction d);
    void sortEnds(Direction d);
    bool takeUp(Core& core, int tag);
    bool spread(Core& core, int task, Direction d);
    bool spreadWithoutOrders(Core& core, int task, Direction d);
    bool keepOrder(Core& core, int first, int second);
    bool push(Core& core, int first, int second, Direction d);
    bool closesCircle(int first, int second, Direction d);
    bool move(Core& core, int second, Direction d, Value to, int note);
    bool findOrder(Core& core, int first, int second);
    bool dropUncertain(Core& core);
    void addUses(int i, int j, Literals& because) const;
};

} // namespace interval
