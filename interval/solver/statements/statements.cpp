/*
 * Limits the load of tasks that run together. Each task's start, duration and finish are tied
 * first, then tasks that can't add load are dropped, and a Capacity statement over the rest is
 * posted with the sides whose moves concern it. No such statement is posted when even the highest
 * amounts together fit the lowest capacity.
 */
#include "interval/solver/statements/statements.h"
#include "interval/solver/statements/Capacity.h"
#include <algorithm>

namespace interval {

namespace {

bool isConstant(Term t) { return variableOf(t.side) == 0; }

// start + duration = finish, unless the terms say so themselves.
bool stateDuration(Core& core, const Task& task) {
    if (isConstant(task.duration)) {
        const Value d = core.low(task.duration);
        if (task.start + d == task.finish) return true;
        return core.addPrecedence(task.start, d, task.finish) && core.addPrecedence(task.finish, -d, task.start);
    }
    std::vector<Summand> sum;
    Value offset = 0;
    const auto add = [&](Term t, Value sign) {
        // An odd side is the negated variable, so the sign moves into the factor: 5 - x added with
        // sign 1 gives factor -1 and offset 5.
        sum.push_back({t.side & 1 ? -sign : sign, variableOf(t.side)});
        offset += sign * t.offset;
    };
    add(task.start, 1);
    add(task.duration, 1);
    add(task.finish, -1);
    // A sum is bounded from above, so equality takes two: this one keeps start + duration <=
    // finish, the negated one below the reverse.
    if (!core.addSum(sum, -offset)) return false;
    for (Summand& s : sum) s.factor = -s.factor;
    return core.addSum(sum, offset);
}

} // namespace

bool postCapacity(Core& core, std::vector<Task> tasks, Term capacity) {
    for (const Task& task : tasks)
        if (!stateDuration(core, task)) return false;
    std::erase_if(tasks, [&core](const Task& task) {
        return core.high(task.amount) <= 0 || core.high(task.duration) <= 0 ||
               (task.used.exists() && core.isFalse(task.used));
    });
    Value most = 0;
    std::vector<Side> watched;
    const auto watch = [&watched](Term t) {
        if (!isConstant(t))
            for (Side side : {t.side, opposite(t.side)}) watched.push_back(side);
    };
    for (const Task& task : tasks) {
        most += core.high(task.amount);
        watch(task.start);
        // With a fixed duration the finish may be the start's own side plus an offset, and then
        // moves with it.
        if (task.finish.side != task.start.side) watch(task.finish);
        watch(task.amount);
        if (task.used.exists()) watched.push_back(task.used.side);
    }
    if (most <= core.low(capacity)) return true;
    watch(capacity);
    std::sort(watched.begin(), watched.end());
    watched.erase(std::unique(watched.begin(), watched.end()), watched.end());
    core.post(std::make_unique<Capacity>(std::move(tasks), capacity), watched);
    return true;
}

} // namespace interval
