#pragma once
#include "interval/solver/statements/statements.h"

// The tasks that run together never take more than the capacity.
//
// A task surely runs from its latest start to its earliest finish. These stretches, piled up, are the profile; where
// it leaves too little room, no further task can run, and starts and finishes move out of the way. The capacity's low
// follows the profile, uncertain tasks that can't fit are dropped, amounts are cut to what is left.
//
// Costs a pass over the tasks and, for each that moves, one over its part of the profile: nothing depends on how long
// times are. A move is explained at one point in time by just enough tasks running there, the largest first; a block
// much longer than the task is crossed in one step.
namespace interval {

class Capacity final : public Statement {
public:
    Capacity(std::vector<Task> tasks, Term capacity);

    bool propagate(Core& core) override;
    // Delays one task of the first overload until another of them can be over.
    Literal branch(const Core& core, const std::vector<Value>* best) const override;

    const std::vector<Task>& members() const { return tasks; }
    Term limit() const { return capacity; }

private:
    struct Stretch { // a task that surely runs
        Value begin, end;
        int task;
    };
    struct Segment { // of the profile
        Value begin, end, load;
    };

    const std::vector<Task> tasks;
    const Term capacity;

    // Of the present run. Both orders stay from run to run, almost sorted.
    std::vector<Value> latestStart, earliestFinish, amount;
    std::vector<char> takesPart;
    std::vector<int> byLatestStart, byEarliestFinish;
    std::vector<Stretch> sure;
    std::vector<Segment> tight; // only where some open task doesn't fit
    Value room = 0;             // the capacity's high
    Value peak = 0;
    Literals because;
    std::vector<std::pair<Value, int>> running;

    Value read(const Core& core);
    bool buildProfile(Core& core, Value largestOpen);
    bool pushStart(Core& core, int j);
    bool pushFinish(Core& core, int j);
    bool limitUncertain(Core& core, int j);
    bool limitAmount(Core& core, int j);
    void explainLoad(Value from, Value to, int except, Value load);
    void explainTask(int j);
    void explainAmount(int j);
    void explainDuration(int j);
};

} // namespace interval
