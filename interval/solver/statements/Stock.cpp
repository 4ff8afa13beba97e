#include "interval/solver/statements/Stock.h"
#include "interval/solver/core/reals.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <cmath>

namespace interval {

namespace {
constexpr double wholeRounding = 1e-6, realRounding = 1e-7; // as shares of quantities and decimals are added
constexpr Value endOfTime = valueLimit;

// What a task from start to finish has taken of the amount before `time`.
double share(Value start, Value finish, Value time, double amount) {
    if (time >= finish) return start < time ? amount : 0;
    if (time <= start) return 0;
    return amount * static_cast<double>(time - start) / static_cast<double>(finish - start);
}

double least(const Core& core, const Quantity& q) {
    return q.whole ? static_cast<double>(core.low(q.term)) : cellLow(core.low(q.term));
}
double most(const Core& core, const Quantity& q) {
    return q.whole ? static_cast<double>(core.high(q.term)) : cellHigh(core.high(q.term));
}
double atLowest(const Core& core, const Quantity& q) {
    const Value value = atLowest(core, q.term);
    return q.whole ? static_cast<double>(value) : cellLow(value);
}
Literal atMost(const Quantity& q, double limit) {
    return atMost(q.term, q.whole ? static_cast<Value>(std::floor(limit)) : cellOf(limit));
}
Literal leastNow(const Core& core, const Quantity& q) { return atLeast(q.term, core.low(q.term)); }
Literal mostNow(const Core& core, const Quantity& q) { return atMost(q.term, core.high(q.term)); }
} // namespace

Stock::Stock(Quantity initial, std::vector<Supply> all, std::vector<StockUse> users)
    : initial(initial), supplies(std::move(all)), uses(std::move(users)), taken(uses.size()) {
    rank = Rank::capacity;
    const auto isWhole = [](const auto& part) {
        if constexpr (requires { part.quantity; })
            return part.quantity.whole;
        else
            return part.amount.whole;
    };
    const bool whole = initial.whole && std::all_of(supplies.begin(), supplies.end(), isWhole) &&
                       std::all_of(uses.begin(), uses.end(), isWhole);
    rounding = whole ? wholeRounding : realRounding;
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
    const int count = static_cast<int>(uses.size());
    double all = 0;
    for (int j = 0; j < count; ++j) all += taken[j] = leastTaken(core, uses[j], time);
    const double come = mostCome(core, supply);
    if (all > come + rounding) {
        explain(core, supply, time, -1);
        return core.fail(because);
    }
    for (int j = 0; j < count; ++j)
        if (!narrow(core, j, supply, time, come - all + taken[j] + rounding)) return false;
    return true;
}

double Stock::leastTaken(const Core& core, const StockUse& use, Value time) const {
    const double amount = least(core, use.amount);
    if (amount <= 0 || (use.task.used.exists() && !core.isTrue(use.task.used))) return 0;
    if (time == endOfTime) return amount;
    const Value start = core.high(momentOf(use));
    return share(start, use.taking == Taking::evenly ? core.high(use.task.finish) : start, time, amount);
}

double Stock::mostCome(const Core& core, int supply) const {
    double sum = most(core, initial);
    for (int i = 0; i < static_cast<int>(supplies.size()); ++i) {
        if (i == supply) continue;
        const double quantity = most(core, supplies[i].quantity);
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
    for (int j = 0; j < static_cast<int>(uses.size()); ++j) {
        if (j == except || taken[j] <= 0) continue;
        const auto& [task, amount, taking] = uses[j];
        if (task.used.exists()) because.push_back(task.used);
        add(amount.term, leastNow(core, amount));
        if (time == endOfTime) continue;
        const bool evenly = taking == Taking::evenly;
        const bool partly = evenly && core.high(task.finish) > time;
        const Term& moment = momentOf(uses[j]);
        add(moment, atMost(moment, partly ? core.high(task.start) : time - 1));
        if (evenly) add(task.finish, atMost(task.finish, partly ? core.high(task.finish) : time));
    }
    add(initial.term, mostNow(core, initial));
    for (int i = 0; i < static_cast<int>(supplies.size()); ++i) {
        if (i == supply) continue;
        const auto& [arrival, quantity] = supplies[i];
        add(quantity.term, mostNow(core, quantity));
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

// All others leave so much for this one before `time`.
bool Stock::narrow(Core& core, int j, int supply, Value time, double left) {
    const auto& [task, quantity, taking] = uses[j];
    const Term& moment = momentOf(uses[j]);
    const double amount = least(core, quantity);
    const bool open = task.used.exists() && !core.isTrue(task.used), evenly = taking == Taking::evenly;
    if (most(core, quantity) <= left || (open && core.isFalse(task.used))) return true;

    if (time == endOfTime || core.high(moment) < time) {
        const bool whole = time == endOfTime || !evenly || core.high(task.finish) <= time;
        if (whole) { // it has surely taken all by then, if it takes part
            if (open && amount <= left) return true;
            explain(core, supply, time, j);
            if (time != endOfTime) {
                because.push_back(atMost(moment, time - 1));
                if (evenly) because.push_back(atMost(task.finish, time));
            }
            if (!open) {
                if (task.used.exists()) because.push_back(task.used);
                return core.set(atMost(quantity, left), because);
            }
            because.push_back(leastNow(core, quantity));
            return core.set(~task.used, because);
        }
    }
    if (open || amount <= left) return true;

    Value earliest = time;
    const Value longest = core.high(task.duration);
    if (evenly) { // of the longest duration, the part before `time` takes no more than what is left
        const double part = left / amount * static_cast<double>(longest);
        earliest = time - static_cast<Value>(std::floor(std::min(part, static_cast<double>(longest))));
    }
    if (core.low(moment) >= earliest) return true;
    explain(core, supply, time, j);
    if (task.used.exists()) because.push_back(task.used);
    if (!isConstant(quantity.term)) because.push_back(leastNow(core, quantity));
    if (evenly && !isConstant(task.duration)) because.push_back(atMost(task.duration, longest));
    return core.set(atLeast(moment, earliest), because);
}

// Where every variable is at its lowest, the first shortage: one task has to wait for the supply.
Literal Stock::branch(const Core& core, const std::vector<Value>* best) const {
    std::vector<int> order(supplies.size());
    for (int i = 0; i < static_cast<int>(order.size()); ++i) order[i] = i;
    const auto arrival = [&](int i) { return atLowest(core, supplies[i].time); };
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return arrival(a) < arrival(b); });
    for (int supply : order) {
        const Value time = arrival(supply);
        double left = atLowest(core, initial) + rounding;
        for (int i : order)
            if (arrival(i) < time) left += atLowest(core, supplies[i].quantity);
        for (const StockUse& use : uses) {
            if (!holdsAtLowest(core, use.task.used)) continue;
            const Value begin = atLowest(core, momentOf(use));
            const Value end = use.taking == Taking::evenly ? atLowest(core, use.task.finish) : begin;
            left -= share(begin, end, time, atLowest(core, use.amount));
        }
        if (left >= 0) continue;
        Literal wait = noLiteral;
        Value latest = 0;
        for (const StockUse& use : uses) {
            const Term t = momentOf(use);
            const Literal later = atLeast(t, time);
            if (core.isTrue(later) || core.isFalse(later) || atLowest(core, use.amount) <= 0) continue;
            const Value preferred = isKnown(best, t) ? valueIn(*best, t) : core.high(t);
            if (wait.exists() && preferred <= latest) continue;
            wait = later;
            latest = preferred;
        }
        return wait;
    }
    return noLiteral;
}

bool postStock(Core& core, Quantity initial, std::vector<Supply> supplies, std::vector<StockUse> uses) {
    std::vector<Side> watched;
    addSides(watched, initial.term);
    for (const Supply& supply : supplies)
        for (Term t : {supply.time, supply.quantity.term}) addSides(watched, t);
    for (const StockUse& use : uses) {
        if (!stateDuration(core, use.task)) return false;
        addSides(watched, use.task);
        addSides(watched, use.task.duration);
        addSides(watched, use.amount.term);
    }
    post(core, std::make_unique<Stock>(initial, std::move(supplies), std::move(uses)), std::move(watched));
    return true;
}

} // namespace interval
