#pragma once
#include "interval/solver/core/AllSums.h"
#include "interval/solver/statements/statements.h"

// Sums of times, where a pool has hardly any time to spare.
//
// Tasks may take whole hours, while their finishes have to add up to some odd number of minutes. When each resource is
// busy but for less than an hour, each task begins a whole number of hours and at most that little after the first of
// all. So what is odd in a sum tells how little that may be. A search that puts tasks in order would try all orders.
namespace interval {

class FullPool final : public Statement {
public:
    // Each task surely takes one of so many resources for itself, and for a known time. Posted only if some sum of
    // these tasks' times is known, and nobody need be idle for long.
    static void post(Core& core, std::vector<Task> tasks, int resources);

    bool propagate(Core& core) override;

private:
    struct TimeSum {                   // of starts, each with a factor
        Value total;                   // what they add up to
        Value rising = 0, falling = 0; // sums of the positive factors, and of the negative ones without their sign
        Value factorStep = 0;          // divides all factors
    };

    struct Time { // so much later than the start of a task
        int task;
        Value distance;
    };

    const std::vector<Task> tasks;
    const Value step;     // divides all durations
    const Value shortest; // all tasks take so long, if nobody is idle
    std::vector<TimeSum> sums;

    FullPool(std::vector<Task> tasks, Value step, Value shortest)
        : tasks(std::move(tasks)), step(step), shortest(shortest) {
        rank = Rank::capacity;
    }
    void readSums(const Core& core);
    static std::optional<TimeSum> read(const Weighted& parts, Value total, const std::map<Variable, Time>& times);
    Value leastRoom(Value first) const;
    Value leastRest(const TimeSum& sum, Value first) const;
};

} // namespace interval
