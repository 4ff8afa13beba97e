/*
 * Sees to it that tasks don't take more from a stock than the initial quantity, the supplies and
 * producing tasks can have brought by then. It looks at the moments just before each supply's
 * earliest arrival, and at the end of time. With many pairs, addUp fills two Ramps from which
 * hasPlenty tells where lookBefore can be skipped. lookBefore compares the sums, limits the total
 * and calls narrow for each task. What narrow sets carries a number, from which explain rebuilds
 * the reasons with the bounds of that time. For the search, branch delays a task at the first
 * shortage.
 */
#include "interval/solver/statements/Stock.h"
#include "interval/solver/core/reals.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <cmath>
#include <numeric>

namespace interval {

namespace {
constexpr double wholeRounding = 1e-6, realRounding = 1e-7; // as decimals are added
constexpr Value endOfTime = valueLimit;

double atLowest(const Core& core, const Quantity& q) { return q.lowAt(atLowest(core, q.term)); }
Literal atMost(const Quantity& q, double limit) {
    // The cap comes before the cast, as a double beyond the range of Value can't be converted.
    // Rounding down keeps a whole quantity within the limit: 7.6 allows 7.
    constexpr double most = 0x1p62; // no whole quantity is larger, but what is left for it may be
    return atMost(q.term, q.whole ? static_cast<Value>(std::floor(std::min(limit, most))) : cellOf(limit));
}

void add(Literals& because, Literal bound) {
    if (variableOf(bound.side) != 0) because.push_back(bound); // those of constants explain nothing
}

// What was found of a task: it takes less, is left out, begins later, or lasts for less.
enum Finding { takesLess, isLeftOut, beginsLater, lastsLess };
constexpr int findings = 4;
} // namespace

Stock::Stock(Quantity initial, std::vector<Supply> all, std::vector<StockUse> users, std::optional<Quantity> total)
    : initial(initial), supplies(std::move(all)), uses(std::move(users)), total(total), taken(uses.size()) {
    rank = Rank::capacity;
    // One initial, supplied or taken quantity that isn't whole is enough to choose the narrower
    // rounding.
    bool whole = initial.whole;
    for (const Supply& supply : supplies) whole = whole && supply.quantity.whole;
    for (const StockUse& use : uses) whole = whole && use.amount.whole;
    rounding = whole ? wholeRounding : realRounding;
}

bool Stock::propagate(Core& core) {
    constexpr std::size_t fewPairs = 1000; // of supplies and tasks: so few are sooner looked at one by one
    // addUp returns false if a task may give something. Then, as with few pairs, each moment is
    // looked at; the index one past the last supply stands for the end of time.
    if (supplies.size() * uses.size() > fewPairs && addUp(core)) return lookWhereScarce(core);
    for (int supply = 0; supply <= static_cast<int>(supplies.size()); ++supply)
        if (!lookBefore(core, supply)) return false;
    return true;
}

bool Stock::lookWhereScarce(Core& core) {
    const View now{core, core.position()};
    std::vector<int> order(supplies.size() + 1);
    std::iota(order.begin(), order.end(), 0);
    // Ramps can't go back in time, so hasPlenty has to be asked in this order.
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return timeOf(now, a) < timeOf(now, b); });
    return std::all_of(order.begin(), order.end(),
                       [&](int supply) { return hasPlenty(core, supply) || lookBefore(core, supply); });
}

// False: some tasks give something.
bool Stock::addUp(const Core& core) {
    const View now{core, core.position()};
    surelyTaken.clear();
    missed.clear();
    mostOpen = mostInAll = 0;
    for (const auto& use : uses) {
        const auto& [task, amount, taking] = use;
        const double least = now.least(amount), most = now.most(amount);
        // The sums below count on amounts that aren't negative, so the caller has to do without
        // them.
        if (least < 0) return false;
        if (task.used.exists() && core.isFalse(task.used)) continue;
        const bool isSure = now.holds(task.used), evenly = taking == Taking::evenly;
        const Term moment = momentOf(use);
        // A task that takes at once is entered as a ramp of length 1: with its moment at 5,
        // before(5) counts nothing and before(6) the whole amount.
        const Value shortest = evenly ? std::max<Value>(0, core.low(task.duration)) : 1;
        const Value longest = evenly ? std::max<Value>(0, core.high(task.duration)) : 1;
        // The least that is gone at a time: the smallest amount, from the latest start on, for the
        // shortest duration.
        if (isSure) surelyTaken.add(core.high(moment), shortest, least);
        // Counts what can no longer be taken from a time on. With a finish by 10 and a duration of
        // up to 4, the ramp runs from 6 to 10: at 8, two units are missed and two are still
        // possible.
        missed.add(evenly ? core.high(task.finish) - longest : core.high(moment), longest, most);
        const double all = most * static_cast<double>(longest), sure = least * static_cast<double>(shortest);
        // How far a single task can go beyond its share in surelyTaken. That share is deducted
        // only where the task is sure and its moment fixed; otherwise the full amount is assumed,
        // which at worst costs a needless look.
        mostOpen = std::max(mostOpen, isSure && core.fixed(moment) ? all - sure : all);
        mostInAll += all;
    }
    surelyTaken.sort();
    missed.sort();
    return true;
}

// Before this supply, or one behind it, there is enough even if any one task takes the most that it can: so lookBefore
// would find nothing.
bool Stock::hasPlenty(const Core& core, int supply) {
    constexpr double digits = 1e-12; // of sums
    const View now{core, core.position()};
    const Value time = timeOf(now, supply);
    // Half the tolerance, less what may get lost in adding doubles. With a rounding of 1e-6 it
    // turns negative once the sums pass 500,000; then moments are skipped less readily.
    const double come = mostSupplied(now, time), spare = rounding / 2 - digits * (come + mostInAll);
    const double taken = surelyTaken.before(time), tooLate = missed.before(time);
    // mostInAll less tooLate is what tasks can still take from then on, which limitTotal adds up
    // task by task.
    return taken + mostOpen <= come + spare &&
           (!total || isLast(supply) || now.most(*total) <= come + mostInAll - tooLate + spare);
}

Value Stock::timeOf(const View& view, int supply) const {
    // The earliest arrival is used, as this supply surely isn't there before it.
    return isLast(supply) ? endOfTime : view.low(supplies[supply].time);
}

// Just before this supply arrives.
bool Stock::lookBefore(Core& core, int supply) {
    const View now{core, core.position()};
    const Value time = timeOf(now, supply);
    const int count = static_cast<int>(uses.size());
    double all = 0;
    for (int j = 0; j < count; ++j) all += taken[j] = leastTaken(now, uses[j], time);
    double come = mostSupplied(now, time);
    // Comes before the producers are added: limitTotal works with the supplies alone, and
    // explainTotal names no gifts of tasks.
    if (!limitTotal(core, supply, time, come)) return false;
    for (const StockUse& use : uses) come += mostGiven(now, use, supply);
    if (all > come + rounding) {
        Literals because;
        explainShortage(now, supply, -1, because);
        return core.fail(because);
    }
    // The others surely take all - taken[j], and the rest is open to this task. With 10 come and 8
    // surely taken, 3 of them by this task, it may have 5, plus the rounding.
    for (int j = 0; j < count; ++j)
        if (!narrow(core, j, supply, time, come - all + taken[j] + rounding)) return false;
    return true;
}

// For how long, or how many times, it has surely taken its amount before `time`.
Value Stock::leastTimes(const View& view, const StockUse& use, Value time) const {
    // A task that starts by 4 and lasts at least 5 has surely run for 3 units before 7. One that
    // takes at once counts as 1 or 0.
    const Value latest = view.high(momentOf(use));
    if (use.taking != Taking::evenly) return latest < time;
    return std::clamp<Value>(time - latest, 0, std::max<Value>(0, view.low(use.task.duration)));
}

Value Stock::mostTimes(const View& view, const StockUse& use, Value time) const {
    // The mirror of leastTimes, with the earliest start and the longest duration. A moment at
    // `time` itself is not before it.
    const Value earliest = view.low(momentOf(use));
    if (use.taking != Taking::evenly) return earliest < time;
    return std::clamp<Value>(time - earliest, 0, std::max<Value>(0, view.high(use.task.duration)));
}

double Stock::leastTaken(const View& view, const StockUse& use, Value time) const {
    const double amount = view.least(use.amount);
    // An optional task that is still open may take nothing, and what a producer gives is counted
    // by mostGiven.
    if (amount <= 0 || !view.holds(use.task.used)) return 0;
    return amount * static_cast<double>(leastTimes(view, use, time));
}

// By a task that produces.
double Stock::mostGiven(const View& view, const StockUse& use, int supply) const {
    const double amount = -view.least(use.amount);
    if (amount <= 0 || (use.task.used.exists() && view.holds(~use.task.used))) return 0;
    // Runs to the latest arrival, not the earliest: as long as the supply can be late, a producer
    // may go on giving before it.
    const Value time = isLast(supply) ? endOfTime : view.high(supplies[supply].time);
    const Value times = mostTimes(view, use, time);
    // Without this test an infinite amount times zero would be NaN and spoil the sum.
    return times > 0 ? amount * static_cast<double>(times) : 0; // the amount may have no limit
}

// Before `time`. What comes later than that comes with the next supply or behind it.
double Stock::mostSupplied(const View& view, Value time) const {
    double sum = view.most(initial);
    for (const Supply& supply : supplies) {
        const double quantity = view.most(supply.quantity);
        // A negative quantity counts in full once it has surely come, and as 0 while it only may
        // have: -3 lowers the sum just in the first case.
        if (time == endOfTime || view.high(supply.time) < time)
            sum += quantity;
        else if (view.low(supply.time) < time)
            sum += std::max(0.0, quantity);
    }
    return sum;
}

Value Stock::mostTimesFrom(const View& view, const StockUse& use, Value time) const {
    if (use.taking != Taking::evenly) return view.high(momentOf(use)) >= time;
    // Counts back from the latest finish: a task that finishes by 10 and lasts up to 4 can run for
    // 2 units from 8 on.
    return std::clamp<Value>(view.high(use.task.finish) - time, 0, std::max<Value>(0, view.high(use.task.duration)));
}

// At the end of time that is plain: there isn't more than all supplies together.
bool Stock::limitTotal(Core& core, int supply, Value time, double supplied) {
    if (!total || isLast(supply)) return true;
    const View now{core, core.position()};
    // What is taken before `time` must have been supplied before it, and from then on tasks take
    // at most their largest amounts. With 10 supplied and 4 still possible, the total is at most
    // 14, plus the rounding.
    double most = supplied + rounding;
    for (const StockUse& use : uses) {
        const Value times = mostTimesFrom(now, use, time);
        const double amount = now.most(use.amount);
        const bool isLeftOut = use.task.used.exists() && core.isFalse(use.task.used);
        if (times > 0 && amount > 0 && !isLeftOut) most += amount * static_cast<double>(times);
    }
    if (now.most(*total) <= most) return true;
    Literals because;
    explainTotal(now, time, because);
    return core.set(atMost(*total, most), because);
}

// All others leave so much for this one before `time`.
bool Stock::narrow(Core& core, int j, int supply, Value time, double left) {
    const auto& [task, quantity, taking] = uses[j];
    const View now{core, core.position()};
    const double amount = now.least(quantity);
    const Value most = mostTimes(now, uses[j], time), least = leastTimes(now, uses[j], time);
    // Even at its largest the task fits. The test for 0 comes first, since an amount without limit
    // must not be multiplied by it.
    if (most == 0 || now.most(quantity) * static_cast<double>(most) <= left) return true;
    if (task.used.exists() && core.isFalse(task.used)) return true;

    const auto note = [&](Finding finding) {
        // Packs supply, task and finding into one number. With 5 tasks, supply 2, task 3 and
        // beginsLater give (2 * 5 + 3) * 4 + 2 = 54; explain gets them back as 54 / 4 = 13, 13 / 5
        // = 2, 13 % 5 = 3 and 54 % 4 = 2.
        return (supply * static_cast<int>(uses.size()) + j) * findings + finding;
    };
    // While it is open whether the task takes part, its other bounds stay as they are: either the
    // least it would take fits, or it is left out.
    if (!now.holds(task.used))
        return amount * static_cast<double>(least) <= left || core.set(~task.used, *this, note(isLeftOut));
    // With 12 left and 3 units surely before then, the amount can be 4 at most.
    if (least > 0 && !core.set(atMost(quantity, left / static_cast<double>(least)), *this, note(takesLess)))
        return false;
    if (amount * static_cast<double>(most) <= left) return true;

    // The amount is above zero here: lookBefore has ruled out a shortage, so `left` covers at
    // least what this task surely takes. The result is rounded down: 7 left at 2 each allow 3.
    const Value allowed = static_cast<Value>(left / amount); // times, before then
    if (taking != Taking::evenly) return core.set(atLeast(momentOf(uses[j]), time), *this, note(beginsLater));
    // Even the shortest run is too long to lie before `time`, so it has to reach beyond: with 3
    // units allowed before 20, the task starts at 17 or later.
    if (core.low(task.duration) > allowed)
        return time == endOfTime || core.set(atLeast(task.start, time - allowed), *this, note(beginsLater));
    // Here a short run would still fit. If the task starts by 15 and 3 units are allowed before
    // 20, lasting 4 would already take too much, so the duration is capped at 3. With a latest
    // start of 17 or more nothing follows.
    return time - core.high(task.start) <= allowed || core.set(atMost(task.duration, allowed), *this, note(lastsLess));
}

// ---- explanation

void Stock::explain(const Core& core, Literal needed, int before, int note, Literals& because) const {
    // Reads the bounds as they stood at `before`: later ones may already rest on the literal that
    // is being explained.
    const View then{core, before};
    const int count = static_cast<int>(uses.size()), supply = note / findings / count, j = note / findings % count;
    const auto& [task, quantity, taking] = uses[j];
    const Value time = timeOf(then, supply);
    explainShortage(then, supply, j, because);
    const int finding = note % findings;
    // A task that is left out can't be explained by its being used, as that is the opposite of the
    // conclusion.
    if (finding != isLeftOut && task.used.exists()) because.push_back(task.used);
    if (finding != takesLess) add(because, atLeast(quantity.term, then.low(quantity.term)));
    if (finding == takesLess || finding == isLeftOut) explainTimes(then, uses[j], time, because);
    if (taking != Taking::evenly) return;
    // Did it begin earlier, or last longer, than needed, it would take too long before then.
    if (finding == beginsLater) {
        // For a start at 17 or later with `time` at 20, lasting 4 is reason enough, even if the
        // task lasts longer.
        const Value tooLong = time - (needed.bound + task.start.offset) + 1;
        add(because, atLeast(task.duration, std::min(then.low(task.duration), tooLong)));
    } else if (finding == lastsLess && time != endOfTime) {
        // The upper bound is held negated, so offset minus bound is the allowed duration. With 3
        // allowed before 20, a start by 20 - 4 = 16 is reason enough.
        const Value tooLong = task.duration.offset - needed.bound + 1;
        add(because, atMost(task.start, std::max(then.high(task.start), time - tooLong)));
    }
}

// Why it has surely taken something so often, or for so long.
void Stock::explainTimes(const View& view, const StockUse& use, Value time, Literals& because) const {
    const bool evenly = use.taking == Taking::evenly;
    const Value times = leastTimes(view, use, time);
    // Cites the loosest bounds that give this count: 3 units before 7 need a start by 4 and a
    // duration of at least 3. At the end of time the start doesn't matter.
    if (time != endOfTime) add(because, atMost(momentOf(use), time - times));
    if (evenly) add(because, atLeast(use.task.duration, times));
}

void Stock::explainGiven(const View& view, const StockUse& use, int supply, Literals& because) const {
    if (view.least(use.amount) >= 0) return add(because, atLeast(use.amount.term, use.amount.whole ? 0 : cellOf(0)));
    if (use.task.used.exists() && view.holds(~use.task.used)) return because.push_back(~use.task.used);
    add(because, atLeast(use.amount.term, view.low(use.amount.term)));
    const Value time = isLast(supply) ? endOfTime : view.high(supplies[supply].time);
    const Value earliest = view.low(momentOf(use));
    if (time != endOfTime) add(because, atMost(supplies[supply].time, time));
    // Cites what limits the gift: the longest duration where the time would allow more, else the
    // earliest start. A start after `time` is cited as `time`, which is enough for giving nothing.
    if (use.taking == Taking::evenly && time - earliest > view.high(use.task.duration))
        add(because, atMost(use.task.duration, view.high(use.task.duration)));
    else if (time != endOfTime)
        add(because, atLeast(momentOf(use), std::min(earliest, time)));
}

// What all but one have surely taken by then, and why no more can have come.
void Stock::explainShortage(const View& view, int supply, int except, Literals& because) const {
    const Value time = timeOf(view, supply);
    for (int j = 0; j < static_cast<int>(uses.size()); ++j) {
        // The task being narrowed is left out here, as explain adds its reasons itself; -1 leaves
        // out none.
        if (j == except || leastTaken(view, uses[j], time) <= 0) continue;
        if (uses[j].task.used.exists()) because.push_back(uses[j].task.used);
        add(because, atLeast(uses[j].amount.term, view.low(uses[j].amount.term)));
        explainTimes(view, uses[j], time, because);
    }
    explainSupplied(view, time, because);
    for (const StockUse& use : uses) explainGiven(view, use, supply, because);
}

void Stock::explainSupplied(const View& view, Value time, Literals& because) const {
    add(because, atMost(initial.term, view.high(initial.term)));
    for (const auto& [arrival, quantity] : supplies) {
        // That the supply isn't there before `time` is enough, whatever its quantity.
        if (time != endOfTime && view.low(arrival) >= time) {
            add(because, atLeast(arrival, time));
            continue;
        }
        add(because, atMost(quantity.term, view.high(quantity.term)));
        // A negative quantity lowers the sum only because the supply has surely come, so that is
        // part of the reason.
        if (view.most(quantity) < 0 && view.high(arrival) < time && time != endOfTime)
            add(because, atMost(arrival, time - 1));
    }
}

// Why no more than that can be taken from then on.
void Stock::explainTotal(const View& view, Value time, Literals& because) const {
    explainSupplied(view, time, because);
    for (const StockUse& use : uses) {
        const Task& task = use.task;
        if (task.used.exists() && view.holds(~task.used)) {
            because.push_back(~task.used);
            continue;
        }
        const Value times = mostTimesFrom(view, use, time);
        if (times > 0) add(because, atMost(use.amount.term, view.high(use.amount.term)));
        if (times > 0 && view.most(use.amount) <= 0) continue;
        if (use.taking != Taking::evenly && times == 0) add(because, atMost(momentOf(use), time - 1));
        if (use.taking != Taking::evenly) continue;
        // Cites the bound that mostTimesFrom ran into. With a finish by 10 and a duration of up to
        // 4, 2 units are possible from 8 on, so the finish by 10 is the reason and the duration
        // isn't needed.
        if (view.high(task.finish) - time <= times)
            add(because, atMost(task.finish, time + times));
        else
            add(because, atMost(task.duration, times));
    }
}

// ---- branching

// Where every variable is at its lowest, the first shortage: one task has to wait, for the supply or, if it takes
// evenly, until it takes so much less before.
Literal Stock::branch(const Core& core, const std::vector<Value>* best) const {
    std::vector<int> order(supplies.size());
    for (int i = 0; i < static_cast<int>(order.size()); ++i) order[i] = i;
    const auto arrival = [&](int i) { return atLowest(core, supplies[i].time); };
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return arrival(a) < arrival(b); });
    for (int supply : order) {
        const Value time = arrival(supply);
        const auto timesOf = [&](const StockUse& use) -> Value {
            const Value begin = atLowest(core, momentOf(use));
            if (use.taking != Taking::evenly) return begin < time;
            // Units run before the supply, if the task starts and ends as early as it can; 0 if it
            // begins later.
            return std::max<Value>(0, std::min(time, atLowest(core, use.task.finish)) - begin);
        };
        double left = atLowest(core, initial) + rounding;
        for (int i : order)
            if (arrival(i) < time) left += atLowest(core, supplies[i].quantity);
        for (const StockUse& use : uses)
            if (holdsAtLowest(core, use.task.used))
                left -= atLowest(core, use.amount) * static_cast<double>(timesOf(use));
        if (left >= 0) continue;
        Literal wait = noLiteral;
        Value latest = 0;
        for (const StockUse& use : uses) {
            const double amount = atLowest(core, use.amount);
            if (amount <= 0) continue;
            const Term t = momentOf(use);
            Value until = time;
            if (use.taking == Taking::evenly) {
                // `left` is negative here, so the division takes off the units that are too many.
                // A task that takes 2 in each of 6 units before 10, with 4 short, keeps 6 - 2 = 4
                // units and is to start at 6.
                const double stays = static_cast<double>(timesOf(use)) + left / amount; // before the supply
                if (stays > 0) until -= static_cast<Value>(stays);
            }
            const Literal later = atLeast(t, until);
            if (core.isTrue(later) || core.isFalse(later)) continue;
            const Value preferred = isKnown(best, t) ? valueIn(*best, t) : core.high(t);
            // Of the tasks that can wait, the one with the latest start in the best solution is
            // delayed, or else the one with the latest possible start. On a tie the first one
            // stays.
            if (wait.exists() && preferred <= latest) continue;
            wait = later;
            latest = preferred;
        }
        // Later shortages aren't looked at, even if no task can wait here.
        return wait;
    }
    return noLiteral;
}

bool postStock(Core& core, Quantity initial, std::vector<Supply> supplies, std::vector<StockUse> uses,
               std::optional<Quantity> total) {
    std::vector<Side> watched;
    addSides(watched, initial.term);
    for (const Supply& supply : supplies)
        for (Term t : {supply.time, supply.quantity.term}) addSides(watched, t);
    for (const StockUse& use : uses) {
        if (!stateDuration(core, use.task)) return false;
        addSides(watched, use.task);
        addSides(watched, use.task.duration);
        addSides(watched, use.amount.term);
        if (use.task.used.exists()) watched.push_back(opposite(use.task.used.side)); // who doesn't come gives nothing
    }
    post(core, std::make_unique<Stock>(initial, std::move(supplies), std::move(uses), total), std::move(watched));
    return true;
}

} // namespace interval
