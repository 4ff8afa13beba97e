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

double atLowest(const Core& core, const Quantity& q) {
    const Value value = atLowest(core, q.term);
    return q.whole ? static_cast<double>(value) : cellLow(value);
}
Literal atMost(const Quantity& q, double limit) {
    return atMost(q.term, q.whole ? static_cast<Value>(std::floor(limit)) : cellOf(limit));
}

void add(Literals& because, Literal bound) {
    if (variableOf(bound.side) != 0) because.push_back(bound); // those of constants explain nothing
}

// What was found of a task: it takes less, is left out, or begins later.
enum Finding { takesLess, isLeftOut, beginsLater };
constexpr int findings = 3;
} // namespace

Stock::Stock(Quantity initial, std::vector<Supply> all, std::vector<StockUse> users)
    : initial(initial), supplies(std::move(all)), uses(std::move(users)), taken(uses.size()) {
    rank = Rank::capacity;
    bool whole = initial.whole;
    for (const Supply& supply : supplies) whole = whole && supply.quantity.whole;
    for (const StockUse& use : uses) whole = whole && use.amount.whole;
    rounding = whole ? wholeRounding : realRounding;
}

bool Stock::propagate(Core& core) {
    for (int supply = 0; supply <= static_cast<int>(supplies.size()); ++supply)
        if (!lookBefore(core, supply)) return false;
    return true;
}

double Stock::View::least(const Quantity& q) const {
    return q.whole ? static_cast<double>(low(q.term)) : cellLow(low(q.term));
}

double Stock::View::most(const Quantity& q) const {
    return q.whole ? static_cast<double>(high(q.term)) : cellHigh(high(q.term));
}

// Just before this supply arrives.
bool Stock::lookBefore(Core& core, int supply) {
    const View now{core, core.position()};
    const Value time = isLast(supply) ? endOfTime : core.low(supplies[supply].time);
    const int count = static_cast<int>(uses.size());
    double all = 0;
    for (int j = 0; j < count; ++j) all += taken[j] = leastTaken(now, uses[j], time);
    const double come = mostCome(now, supply);
    if (all > come + rounding) {
        Literals because;
        explainShortage(now, supply, -1, because);
        return core.fail(because);
    }
    for (int j = 0; j < count; ++j)
        if (!narrow(core, j, supply, time, come - all + taken[j] + rounding)) return false;
    return true;
}

double Stock::leastTaken(const View& view, const StockUse& use, Value time) const {
    const double amount = view.least(use.amount);
    if (amount <= 0 || !view.holds(use.task.used)) return 0;
    if (time == endOfTime) return amount;
    const Value start = view.high(momentOf(use));
    return share(start, use.taking == Taking::evenly ? view.high(use.task.finish) : start, time, amount);
}

// By a task that produces.
double Stock::mostGiven(const View& view, const StockUse& use, int supply) const {
    const double amount = -view.least(use.amount);
    if (amount <= 0 || (use.task.used.exists() && view.holds(~use.task.used))) return 0;
    if (isLast(supply)) return amount;
    const Value start = view.low(momentOf(use)), time = view.high(supplies[supply].time);
    return share(start, use.taking == Taking::evenly ? view.low(use.task.finish) : start, time, amount);
}

double Stock::mostCome(const View& view, int supply) const {
    double sum = view.most(initial);
    for (const StockUse& use : uses) sum += mostGiven(view, use, supply);
    for (int i = 0; i < static_cast<int>(supplies.size()); ++i) {
        if (i == supply) continue;
        const double quantity = view.most(supplies[i].quantity);
        if (isLast(supply) || view.high(supplies[i].time) < view.low(supplies[supply].time))
            sum += quantity;
        else if (view.low(supplies[i].time) < view.high(supplies[supply].time))
            sum += std::max(0.0, quantity);
    }
    return sum;
}

// All others leave so much for this one before `time`.
bool Stock::narrow(Core& core, int j, int supply, Value time, double left) {
    const auto& [task, quantity, taking] = uses[j];
    const View now{core, core.position()};
    const Term& moment = momentOf(uses[j]);
    const double amount = now.least(quantity);
    const bool open = !now.holds(task.used), evenly = taking == Taking::evenly;
    if (now.most(quantity) <= left || (open && core.isFalse(task.used))) return true;

    const auto note = [&](Finding finding) {
        return (supply * static_cast<int>(uses.size()) + j) * findings + finding;
    };
    if (time == endOfTime || core.high(moment) < time) {
        const bool whole = time == endOfTime || !evenly || core.high(task.finish) <= time;
        if (whole) { // it has surely taken all by then, if it takes part
            if (!open) return core.set(atMost(quantity, left), *this, note(takesLess));
            return amount <= left || core.set(~task.used, *this, note(isLeftOut));
        }
    }
    if (open || amount <= left) return true;

    Value earliest = time;
    if (evenly) { // of the longest duration, the part before `time` takes no more than what is left
        const double longest = static_cast<double>(core.high(task.duration));
        earliest = time - static_cast<Value>(std::floor(std::min(left / amount * longest, longest)));
    }
    return core.set(atLeast(moment, earliest), *this, note(beginsLater));
}

// ---- explanation

void Stock::explain(const Core& core, Literal, int before, int note, Literals& because) const {
    const int count = static_cast<int>(uses.size()), supply = note / findings / count, j = note / findings % count;
    const View then{core, before};
    const auto& [task, quantity, taking] = uses[j];
    explainShortage(then, supply, j, because);
    const int finding = note % findings;
    if (finding != isLeftOut && task.used.exists()) because.push_back(task.used);
    if (finding != takesLess) add(because, atLeast(quantity.term, then.low(quantity.term)));
    if (finding == beginsLater) {
        if (taking == Taking::evenly) add(because, atMost(task.duration, then.high(task.duration)));
    } else if (!isLast(supply)) {
        const Value time = then.low(supplies[supply].time);
        add(because, atMost(momentOf(uses[j]), time - 1));
        if (taking == Taking::evenly) add(because, atMost(task.finish, time));
    }
}

void Stock::explainGiven(const View& view, const StockUse& use, int supply, Literals& because) const {
    if (view.least(use.amount) >= 0) return add(because, atLeast(use.amount.term, use.amount.whole ? 0 : cellOf(0)));
    if (use.task.used.exists() && view.holds(~use.task.used)) return because.push_back(~use.task.used);
    add(because, atLeast(use.amount.term, view.low(use.amount.term)));
    if (isLast(supply)) return;
    const Value time = view.high(supplies[supply].time);
    add(because, atMost(supplies[supply].time, time));
    add(because, atLeast(momentOf(use), std::min(view.low(momentOf(use)), time)));
    if (use.taking == Taking::evenly) add(because, atLeast(use.task.finish, view.low(use.task.finish)));
}

// What all but one have surely taken by then, and why no more can have come.
void Stock::explainShortage(const View& view, int supply, int except, Literals& because) const {
    const Value time = isLast(supply) ? endOfTime : view.low(supplies[supply].time);
    for (int j = 0; j < static_cast<int>(uses.size()); ++j) {
        if (j == except || leastTaken(view, uses[j], time) <= 0) continue;
        const auto& [task, amount, taking] = uses[j];
        if (task.used.exists()) because.push_back(task.used);
        add(because, atLeast(amount.term, view.low(amount.term)));
        if (time == endOfTime) continue;
        const bool evenly = taking == Taking::evenly;
        const bool partly = evenly && view.high(task.finish) > time;
        const Term& moment = momentOf(uses[j]);
        add(because, atMost(moment, partly ? view.high(task.start) : time - 1));
        if (evenly) add(because, atMost(task.finish, partly ? view.high(task.finish) : time));
    }
    add(because, atMost(initial.term, view.high(initial.term)));
    for (const StockUse& use : uses) explainGiven(view, use, supply, because);
    for (int i = 0; i < static_cast<int>(supplies.size()); ++i) {
        if (i == supply) continue;
        const auto& [arrival, quantity] = supplies[i];
        add(because, atMost(quantity.term, view.high(quantity.term)));
        if (time == endOfTime) continue;
        const Value latest = view.high(supplies[supply].time);
        if (view.low(arrival) >= latest) {
            add(because, atLeast(arrival, latest));
            add(because, atMost(supplies[supply].time, latest));
        } else if (view.high(arrival) < time) {
            add(because, atMost(arrival, time - 1));
        }
    }
    if (time != endOfTime) add(because, atLeast(supplies[supply].time, time));
}

// ---- branching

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
