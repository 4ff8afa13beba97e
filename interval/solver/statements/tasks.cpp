#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <numeric>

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

// While all that some tasks need is done as densely as can be, from the earliest start on, half of it is done in the
// first half of the time. So the sum of amount * duration * (middle of the task) is at least what it is then.
void addWork(const Core& core, const std::vector<Task>& tasks, Term capacity, std::span<const Summand> weights,
             std::vector<Inequality>& rows) {
    struct Part {
        double urgency; // weight for so much work
        Value start, offset, duration, amount;
        Variable variable;
    };
    std::vector<Part> parts;
    // At the root: a search may be on its way.
    const auto low = [&core](Term t) { return t.offset + core.rootBound(t.side); };
    const auto high = [&core](Term t) { return t.offset - core.rootBound(opposite(t.side)); };
    const auto isModerate = [](Value value) { return value < Value{1} << 32 && value > -(Value{1} << 32); };
    const Value most = high(capacity);
    if (most <= 0 || !isModerate(most)) return;
    for (const Task& task : tasks) {
        const Value start = low(task.start), duration = low(task.duration), amount = low(task.amount);
        const bool isOptional = task.used.exists() && core.rootBound(task.used.side) < task.used.bound;
        if (isOptional || duration <= 0 || duration != high(task.duration) || amount <= 0) continue;
        if (!isModerate(start) || !isModerate(task.start.offset) || duration >= valueLimit / amount ||
            !isModerate(duration * amount))
            continue;
        const Variable variable = variableOf(task.start.side);
        const auto isWeight = [&](const Summand& weight) { return weight.factor > 0 && weight.variable == variable; };
        const auto weight = std::find_if(weights.begin(), weights.end(), isWeight);
        const auto isSame = [&](const Part& part) { return part.variable == variable; };
        if (weight == weights.end() || task.start.side != lowSide(variable) ||
            std::any_of(parts.begin(), parts.end(), isSame))
            continue;
        const double urgency = static_cast<double>(weight->factor) / static_cast<double>(duration * amount);
        parts.push_back({urgency, start, task.start.offset, duration, amount, variable});
    }
    std::stable_sort(parts.begin(), parts.end(), [](const Part& a, const Part& b) { return a.urgency > b.urgency; });
    std::vector<Summand> sum;
    __int128 work = 0, squares = 0, offsets = 0;
    Value first = valueLimit, common = 0;
    for (const Part& part : parts) {
        const Value own = part.duration * part.amount;
        work += own;
        squares += __int128{own} * part.duration;
        offsets += __int128{own} * part.offset;
        first = std::min(first, part.start);
        common = std::gcd(common, own);
        sum.push_back({-own, part.variable});
        if (sum.size() < 2) continue;
        // 2 * most * (sum of own * start) >= work^2 - most * squares + 2 * most * first * work
        const __int128 least = work * work - most * squares + 2 * most * (first * work - offsets);
        const __int128 divisor = __int128{2} * most * common;
        rows.push_back({sum, -(least / divisor + (least % divisor > 0)), {}});
        for (Summand& summand : rows.back().parts) summand.factor /= common;
    }
}

} // namespace interval
