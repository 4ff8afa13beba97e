#pragma once
#include "interval/solver/core/Core.h"
#include "interval/solver/core/reals.h"
#include <optional>

// Statements of plans: machines, crews, pools and stocks. Each call posts what the core needs to reason over all tasks
// together. False: the model has become inconsistent.
//
// Times are terms: a task of fixed duration is best given as {start, start + d}, with one variable only.
namespace interval {

struct Task {
    Term start, finish;
    Term duration;            // start + duration = finish; stated here where it isn't plain from the terms
    Literal used = noLiteral; // takes part only while this holds; noLiteral: always
    Term amount{lowSide(0), 1};
};

// No two tasks run at the same time. A task of duration 0 lies in no other's inside.
bool postNoOverlap(Core& core, std::vector<Task> tasks);

// At no time do the tasks that run take more than the capacity.
bool postCapacity(Core& core, std::vector<Task> tasks, Term capacity);

// A task that takes one of a pool's resources. The choice n names the n-th, from 1; 0 is none.
struct PoolUse {
    Task task;
    Term choice;
    int pool;
    bool shares = false; // with others that share it, too
};
// Each pool lists resources by numbers from 0; several may have the same. No two tasks that take the same resource run
// at the same time, unless both share it.
bool postPools(Core& core, const std::vector<std::vector<int>>& pools, std::vector<PoolUse> uses);

// What stocks hold: whole numbers, or reals (then the term counts cells).
struct Quantity {
    Term term;
    bool whole = true;

    // What a value of the term stands for lies between these.
    double lowAt(Value value) const { return whole ? static_cast<double>(value) : cellLow(value); }
    double highAt(Value value) const { return whole ? static_cast<double>(value) : cellHigh(value); }
};
enum class Taking { evenly, atStart, atFinish };
struct Supply {
    Term time;
    Quantity quantity;
};
struct StockUse {
    Task task;       // its own amount doesn't count
    Quantity amount; // evenly: in each unit of time
    Taking taking;
};
// At no time have the tasks taken more than the initial quantity and the supplies up to then. `total`: what they take
// in all, if a variable stands for that; its sum is stated elsewhere.
bool postStock(Core& core, Quantity initial, std::vector<Supply> supplies, std::vector<StockUse> uses,
               std::optional<Quantity> total = {});

} // namespace interval
