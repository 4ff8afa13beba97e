#include "interval/solver/statements/Stock.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <cmath>

namespace interval {

namespace {
constexpr double rounding = 1e-6; // of quantities, as shares of them are added
constexpr Value endOfTime = valueLimit;

// What a task from start to finish has taken of the amount before `time`.
double share(Value start, Value finish, Value time, Value amount) {
    if (time >= finish) return start < time ? static_cast<double>(amount) : 0;
    if (time <= start) return 0;
    return static_cast<double>(amount) * static_cast<double>(time - start) / static_cast<double>(finish - start);
}
} // namespace

Stock::Stock(Term initial, std::vector<Supply> supplies, std::vector<Task> tasks, std::vector<Taking> takings)
    : initial(initial),
      supplies(std::move(supplies)),
      tasks(std::move(tasks)),
      takings(std::move(takings)),
      taken(this->tasks.size()) {
    rank = Rank::capacity;
}

bool Stock::propagate(Core& core) {
    for (int supply = 0; supply <= static_cast<int>(supplies.size()); ++supply)
        if (!lookBefore(core, supply)) return false;
    return true;
}

// Just before this supply arrives; the one behind the last is the end of time.
bool Stock::lookBefore(Core& core, int supply) {
    const bool last = supply == static_cast<int>(supplies.size());
    const Value time = last ? endOfTime : core.low(supplies[supply].time);
    double all = 0;
    for (int j = 0; j < static_cast<int>(tasks.size()); ++j) all += taken[j] = leastTaken(core, j, time);
    const double come = mostCome(core, supply);
    if (all > come + rounding) {
        explain(core, supply, time, -1);
        return core.fail(because);
    }
    for (int j = 0; j < static_cast<int>(tasks.size()); ++j)
        if (!narrow(core, j, supply, time, come - all + taken[j])) return false;
    return true;
}

double Stock::leastTaken(const Core& core, int j, Value time) const {
    const Task& task = tasks[j];
    const Value amount = core.low(task.amount);
    if (amount <= 0 || (task.used.exists() && !core.isTrue(task.used))) return 0;
    if (time == endOfTime) return static_cast<double>(amount);
    const Value start = core.high(moment(j));
    return share(start, takings[j] == Taking::evenly ? core.high(task.finish) : start, time, amount);
}

double Stock::mostCome(const Core& core, int supply) const {
    double sum = static_cast<double>(core.high(initial));
    for (int i = 0; i < static_cast<int>(supplies.size()); ++i) {
        if (i == supply) continue;
        const double quantity = static_cast<double>(core.high(supplies[i].quantity));
        const bool last = supply == static_cast<int>(supplies.size());
        if (last || core.high(supplies[i].time) < core.low(supplies[supply].time))
            sum += quantity;
        else if (core.low(supplies[i].time) < core.high(supplies[supply].time))
            sum += std::max(0.0, quantity);
    }
    return sum;
}

void Stock::explain(const Core& core, int supply, Value time, int except) {
    because.clear();
    const auto add = [this](Term t, Literal l) {
        if (!isConstant(t)) because.push_back(l);
    };
    for (int j = 0; j < static_cast<int>(tasks.size()); ++j) {
        if (j == except || taken[j] <= 0) continue;
        const Task& task = tasks[j];
        if (task.used.exists()) because.push_back(task.used);
        add(task.amount, atLeast(task.amount, core.low(task.amount)));
        if (time == endOfTime) continue;
        const bool evenly = takings[j] == Taking::evenly;
        const bool partly = evenly && core.high(task.finish) > time;
        add(moment(j), atMost(moment(j), partly ? core.high(task.start) : time - 1));
        if (evenly) add(task.finish, atMost(task.finish, partly ? core.high(task.finish) : time));
    }
    add(initial, atMost(initial, core.high(initial)));
    for (int i = 0; i < static_cast<int>(supplies.size()); ++i) {
        if (i == supply) continue;
        const auto& [arrival, quantity] = supplies[i];
        add(quantity, atMost(quantity, core.high(quantity)));
        if (time == endOfTime) continue;
        const Value latest = core.high(supplies[supply].time);
        if (core.low(arrival) >= latest) {
            add(arrival, atLeast(arrival, latest));
            add(supplies[supply].time, atMost(supplies[supply].time, latest));
        } else if (core.high(arrival) < time) {
            add(arrival, atMost(arrival, time - 1));
        }
    }
    if (time != endOfTime) add(supplies[supply].time, atLeast(supplies[supply].time, time));
}

// All others leave so much for this task before `time`.
bool Stock::narrow(Core& core, int j, int supply, Value time, double left) {
    const Task& task = tasks[j];
    const Value amount = core.low(task.amount), room = static_cast<Value>(std::floor(left + rounding));
    const bool open = task.used.exists() && !core.isTrue(task.used);
    if (core.high(task.amount) <= room || (open && core.isFalse(task.used))) return true;

    if (time == endOfTime || core.high(moment(j)) < time) {
        const bool whole = time == endOfTime || takings[j] != Taking::evenly || core.high(task.finish) <= time;
        if (whole) { // it has surely taken all by then, if it takes part
            if (open && amount <= room) return true;
            explain(core, supply, time, j);
            if (time != endOfTime) {
                because.push_back(atMost(moment(j), time - 1));
                if (takings[j] == Taking::evenly) because.push_back(atMost(task.finish, time));
            }
            if (!open) {
                if (task.used.exists()) because.push_back(task.used);
                return core.set(atMost(task.amount, room), because);
            }
            because.push_back(atLeast(task.amount, amount));
            return core.set(~task.used, because);
        }
    }
    if (open || amount <= room) return true;

    Value earliest = time;
    const bool evenly = takings[j] == Taking::evenly;
    const Value longest = core.high(task.duration);
    if (evenly) { // of the longest duration, the part before `time` takes no more than what is left
        const double part = (left + rounding) / static_cast<double>(amount) * static_cast<double>(longest);
        earliest = time - static_cast<Value>(std::floor(std::min(part, static_cast<double>(longest))));
    }
    if (core.low(moment(j)) >= earliest) return true;
    explain(core, supply, time, j);
    if (task.used.exists()) because.push_back(task.used);
    if (!isConstant(task.amount)) because.push_back(atLeast(task.amount, amount));
    if (evenly && !isConstant(task.duration)) because.push_back(atMost(task.duration, longest));
    return core.set(atLeast(moment(j), earliest), because);
}

// Where every variable is at its lowest, the first shortage: one task has to wait for the supply.
Literal Stock::branch(const Core& core, const std::vector<Value>* best) const {
    std::vector<int> order(supplies.size());
    for (int i = 0; i < static_cast<int>(order.size()); ++i) order[i] = i;
    const auto arrival = [&](int i) { return atLowest(core, supplies[i].time); };
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return arrival(a) < arrival(b); });
    for (int supply : order) {
        const Value time = arrival(supply);
        double left = static_cast<double>(atLowest(core, initial)) + rounding;
        for (int i : order)
            if (arrival(i) < time) left += static_cast<double>(atLowest(core, supplies[i].quantity));
        for (int j = 0; j < static_cast<int>(tasks.size()); ++j) {
            if (!holdsAtLowest(core, tasks[j].used)) continue;
            const Value begin = atLowest(core, moment(j));
            const Value end = takings[j] == Taking::evenly ? atLowest(core, tasks[j].finish) : begin;
            left -= share(begin, end, time, atLowest(core, tasks[j].amount));
        }
        if (left >= 0) continue;
        Literal wait = noLiteral;
        Value latest = 0;
        for (int j = 0; j < static_cast<int>(tasks.size()); ++j) {
            const Term t = moment(j);
            const Literal later = atLeast(t, time);
            if (core.isTrue(later) || core.isFalse(later) || atLowest(core, tasks[j].amount) <= 0) continue;
            const Value preferred = isKnown(best, t) ? valueIn(*best, t) : core.high(t);
            if (wait.exists() && preferred <= latest) continue;
            wait = later;
            latest = preferred;
        }
        return wait;
    }
    return noLiteral;
}

bool postStock(Core& core, Term initial, std::vector<Supply> supplies, std::vector<Task> tasks,
               std::vector<Taking> takings) {
    std::vector<Side> watched;
    addSides(watched, initial);
    for (const Supply& supply : supplies)
        for (Term t : {supply.time, supply.quantity}) addSides(watched, t);
    for (const Task& task : tasks) {
        if (!stateDuration(core, task)) return false;
        addSides(watched, task);
        addSides(watched, task.duration);
    }
    post(core, std::make_unique<Stock>(initial, std::move(supplies), std::move(tasks), std::move(takings)),
         std::move(watched));
    return true;
}

} // namespace interval
