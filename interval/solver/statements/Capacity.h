#pragma once
#include "interval/solver/statements/tasks.h"

// The tasks that run together never take more than the capacity.
//
// A task surely runs from its latest start to its earliest finish. These stretches, piled up, are the profile; where
// it leaves too little room, no further task can run, and starts and finishes move out of the way. The capacity's low
// follows the profile, uncertain tasks that can't fit are dropped, amounts are cut to what is left.
//
// Costs a pass over the tasks and, for each that moves, one over its part of the profile: nothing depends on how long
// times are. A move is explained at one point in time by just enough tasks running there, the largest first; a block
// much longer than the task is crossed in one step.
//
// What is learnt from points in time holds only there: where a few tasks don't fit into a phase that may lie anywhere,
// a tree search would find that out moment by moment. So where precedences keep some of a small group close together,
// or it is open how long one of them lasts, it decides on orders. Of tasks that take too much together, some two follow
// each other: there is a boolean for each such pair, and a clause for each such set. Elsewhere these would only slow
// down the search.
namespace interval {

class Capacity final : public Statement {
public:
    Capacity(std::vector<Task> tasks, Term capacity);
    void watchAll(Core& core); // after posting

    bool propagate(Core& core) override;
    bool prepareTree(Core& core) override;
    void addWork(const Core& core, std::span<const Summand> weights, std::vector<Inequality>& rows) const override {
        interval::addWork(core, tasks, capacity, weights, rows);
    }
    // Delays one task of the first overload until another of them can be over.
    Literal branch(const Core& core, const std::vector<Value>* best) const override;

    const std::vector<Task>& members() const { return tasks; }
    Term limit() const { return capacity; }
    // That the first is over before the second starts; noLiteral: nothing depends on it.
    Literal orderOf(int first, int second) const { return orders.empty() ? noLiteral : orders[placeOf(first, second)]; }

private:
    // Bounds of a task as of the last run. As long as the search doesn't go back, only tasks that moved are read again,
    // and if none of them changed the profile, only they are looked at.
    struct Bounds {
        Value earliestStart = 0, latestStart = 0, earliestFinish = 0, latestFinish = 0;
        Value amount = 0; // at least
        bool takesPart = false, open = false, inProfile = false;

        bool surelyRuns() const { return takesPart && latestStart < earliestFinish && amount > 0; }
        bool operator==(const Bounds&) const = default;
    };
    struct Event {
        Value time;
        int task;
    };
    struct Segment { // of the profile
        Value begin, end, load;
    };

    const std::vector<Task> tasks;
    const Term capacity;

    std::vector<Bounds> now;
    long readAt = -1;                // Core::returns
    Value room = 0;                  // the capacity's high
    std::vector<Event> begins, ends; // of the tasks that surely run; almost sorted from run to run
    std::vector<Segment> tight;      // of the profile, only where some open task doesn't fit
    std::vector<Value> tightBegins, tightEnds;
    Value peak = 0, longestRun = 0; // load, and how long a task surely runs
    Literals because;
    std::vector<std::pair<Value, int>> running;

    struct Overload {
        std::vector<int> tasks; // the largest first
        Value load;             // at least; an open capacity may suffice for it
    };
    bool isPrepared = false;
    std::vector<Literal> orders; // by pair; empty, or noLiteral: none

    std::size_t placeOf(int first, int second) const {
        return static_cast<std::size_t>(first) * tasks.size() + static_cast<std::size_t>(second);
    }
    bool someStayClose(const Core& core) const;
    bool someDurationIsOpen(const Core& core) const;
    std::vector<Overload> findOverloads(const Core& core) const;
    bool stateOrder(Core& core, int first, int second, Literal order);
    bool keepApart(Core& core, const Overload& overload);

    bool read(const Core& core);
    bool readTask(const Core& core, int j);
    bool buildProfile(Core& core);
    bool narrow(Core& core, int j);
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
