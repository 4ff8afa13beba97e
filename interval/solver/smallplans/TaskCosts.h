#pragma once
#include "interval/solver/core/Core.h"
#include <optional>

// An objective as a sum of what single tasks cost: each by when it starts and by who does it.
//
// Sums lead from the objective to what it adds up; precedences and clauses tell what a task's start and choice imply
// for that. Whatever other rules say is left out: the objective is never less than this sum.
namespace interval {

class TaskCosts {
public:
    struct Moment {
        Term start, choice; // a constant choice: there is none
    };
    TaskCosts(const Core& core, Variable objective, std::vector<Moment> tasks);

    Value constant() const { return itsConstant; } // what no task has a part in
    int tasksThatCost() const;
    // Variables that several tasks have a part in, like the end of all: they cost by themselves, as tasks that take no
    // time and follow those.
    const std::vector<Variable>& ends() const { return itsEnds; }

    // What the task costs when it starts then. A cost that jumps counts only if it is as high within `margin` on both
    // sides: so who looks only at some moments misses no lower one between them. For the same reason the cost goes on
    // in a straight line where the task can't start any more.
    Value of(int task, Value start, Value choice, Value margin) const;
    // Between two neighbours of these starts the cost is a straight line.
    std::vector<Value> bends(int task) const;
    std::vector<Value> jumps(int task) const; // first and last starts of costs that don't begin at such a bend

private:
    static constexpr Value noWay = -valueLimit;

    struct Range {
        Value first = -valueLimit, last = valueLimit;
        bool contains(Value value) const { return value >= first && value <= last; }
    };
    struct Step { // while start and choice lie there
        Value value;
        Range start, choice;
    };
    struct Part {                             // factor * the largest of: least, start + rising, falling - start, steps
        Value factor, least, rising, falling; // noWay: no such line
        std::vector<Step> steps;
    };
    // A side that is, or is at least, the task's start or its negative, shifted; task < 0: none.
    struct Link {
        int task = -1;
        bool rises = true;
        Value shift = 0;
    };

    const Core& core;
    const std::vector<Moment> moments;
    std::vector<std::vector<Part>> parts; // by task
    std::vector<char> isExpanded;         // by variable
    bool isBounded = true;
    Value itsConstant = 0;
    std::vector<Variable> itsEnds;

    std::vector<std::vector<std::pair<Side, Value>>> before; // by side: others that are less by so much at least
    std::vector<Link> exact;                                 // by side

    void readOrders();
    void followMoments();
    std::vector<Link> linksTo(Side side) const;
    bool expand(const SidePart& summand, std::vector<SidePart>& open);
    bool attribute(const SidePart& summand);
    std::optional<Step> stepOf(const Clause& clause, Literal follows, int& task) const;
};

} // namespace interval
