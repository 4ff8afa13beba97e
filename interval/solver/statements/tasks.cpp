#include "interval/solver/statements/tasks.h"
#include <algorithm>

namespace interval {

bool stateDuration(Core& core, const Task& task) {
    if (isConstant(task.duration)) {
        const Value d = core.low(task.duration);
        if (task.start + d == task.finish) return true;
        return core.addPrecedence(task.start, d, task.finish) && core.addPrecedence(task.finish, -d, task.start);
    }
    std::vector<Summand> sum;
    Value offset = 0;
    const auto add = [&](Term t, Value sign) {
        sum.push_back({t.side & 1 ? -sign : sign, variableOf(t.side)});
        offset += sign * t.offset;
    };
    add(task.start, 1);
    add(task.duration, 1);
    add(task.finish, -1);
    if (!core.addSum(sum, -offset)) return false;
    for (Summand& s : sum) s.factor = -s.factor;
    if (!core.addSum(sum, offset)) return false;
    // As precedences, the least and the most tell which orders leave too little room, wherever the task lies.
    return core.addPrecedence(task.start, core.low(task.duration), task.finish) &&
           core.addPrecedence(task.finish, -core.high(task.duration), task.start);
}

void addSides(std::vector<Side>& watched, Term t) {
    if (!isConstant(t)) watched.insert(watched.end(), {t.side, opposite(t.side)});
}

void addSides(std::vector<Side>& watched, const Task& task) {
    for (Term t : {task.start, task.finish, task.amount}) addSides(watched, t);
    if (task.used.exists()) watched.push_back(task.used.side);
}

static void keepDifferent(std::vector<Side>& sides) {
    std::sort(sides.begin(), sides.end());
    sides.erase(std::unique(sides.begin(), sides.end()), sides.end());
}

void post(Core& core, std::unique_ptr<Statement> statement, std::vector<Side> watched) {
    keepDifferent(watched);
    core.post(std::move(statement), watched);
}

void watch(Core& core, Statement& statement, std::vector<Side> sides, int tag) {
    keepDifferent(sides);
    for (Side side : sides) core.watch(statement, side, tag);
}

} // namespace interval
