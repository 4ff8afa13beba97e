#pragma once
#include "interval/solver/smallplans/SmallPlan.h"
#include <bit>
#include <cstdint>

// Schedules that the whole model refuses, though its small plan knows nothing against them: stocks, or a rule that
// somebody wrote. The model tells which times and teams can't go together; that excludes all schedules that have them.
namespace interval {

class Refusals {
public:
    using Set = std::uint64_t;   // of refusals, a bit each
    using Tasks = std::uint32_t; // the same

    explicit Refusals(const SmallPlan& plan);

    // These bounds of a schedule can't be true together. False: they can't be told from others that may be possible.
    bool add(const Literals& together, const std::vector<int>& starts, const std::vector<int>& ways);
    void add(const Refusals& others); // of the same tasks in a plan that counts time in another way

    bool isFull() const { return size() == most; }
    int size() const { return static_cast<int>(tasks.size()); }
    int tasksOf(int refusal) const { return std::popcount(tasks[refusal]); }
    // Whose part of the task comes true when it is done so.
    Set metBy(int task, int way, int start) const { return met[task][way][start]; }
    // Those that can't happen any more then.
    Set avoidedBy(int task, int way, int start) const { return concerned[task] & ~met[task][way][start]; }
    bool areLike(int task, int way, int other) const { return met[task][way] == met[task][other]; }
    bool hasHappened(int lastTask, Set avoided, Tasks undone) const;
    // Whether one more can't happen then that still could a moment before.
    bool isAvoidedFrom(int start, int task, int way, Set avoided) const {
        return (met[task][way][start - 1] & ~met[task][way][start] & ~avoided) != 0;
    }

private:
    static constexpr int most = 64;
    const SmallPlan& plan;
    std::vector<Literals> bounds;                   // by refusal
    std::vector<Tasks> tasks;                       // the same
    std::vector<Set> concerned;                     // by task
    std::vector<std::vector<std::vector<Set>>> met; // by task, way and start

    std::vector<SmallPlan::Condition> conditionsOf(const Literals& together) const;
    void add(const Literals& together, const std::vector<SmallPlan::Condition>& conditions);
};

} // namespace interval
