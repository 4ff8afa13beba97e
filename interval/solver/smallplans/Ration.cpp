/*
 * Turns stocks into limits that a small plan can count: how much each task takes before an
 * arrival, in shares of what is there. `read` makes a ration for each stock and date, and the
 * constructor turns amounts into shares: by `count` where they have a common unit, else rounded
 * down. Then takenBy gives the whole shares that a task takes at least, and partTakenBy a fraction
 * for exact moments. Uses that aren't sure count for nothing.
 */
#include "interval/solver/smallplans/Ration.h"
#include "interval/solver/smallplans/SmallPlan.h"
#include "interval/solver/statements/Stock.h"
#include <algorithm>
#include <cmath>
#include <set>

namespace interval {

static double leastOf(const Core& core, const Quantity& quantity) { return quantity.lowAt(core.low(quantity.term)); }

std::vector<Ration> Ration::read(const Core& core, const std::vector<Work>& works, const std::vector<int>& longest,
                                 Steps steps) {
    constexpr Value farAway = 1'000'000;
    std::vector<Ration> rations;
    for (const auto& statement : core.statements()) {
        const auto* stock = dynamic_cast<const Stock*>(statement.get());
        const auto gives = [&](const StockUse& use) { return leastOf(core, use.amount) < 0; };
        // Where a task may add to the stock, what is there before a date would hang on the
        // schedule, so such stocks are passed over.
        if (!stock || std::any_of(stock->users().begin(), stock->users().end(), gives)) continue;
        std::vector<Part> parts;
        for (std::size_t task = 0; task < longest.size(); ++task) {
            parts.push_back(partOf(core, works[task], *stock, steps.length));
            parts.back().longest = longest[task];
        }
        std::set<Value> dates;
        for (const Supply& supply : stock->arrivals()) dates.insert(core.low(supply.time));
        for (const Value date : dates) {
            // Rounds the date down to a step, caps it to stay within an int, and counts it in
            // parts: with origin 100, steps of 10 and 3 parts, 137 becomes 3 steps or 9. Nothing
            // can lie before an arrival at zero or earlier, so that makes no ration.
            const Value until = std::min(floorOf(date - steps.origin, steps.length), farAway) * steps.parts;
            if (until > 0)
                rations.push_back(
                    {steps, static_cast<int>(until), steps.length > 1, parts, stock->mostBefore(core, date)});
        }
    }
    return rations;
}

Ration::Ration(Steps steps, int arrival, bool areRough, std::vector<Part> all, double available)
    : steps(steps), arrival(arrival), areRough(areRough), parts(std::move(all)) {
    constexpr double rounding = 1e-9;
    isCounted = count(available);
    if (isCounted) return;
    // Slightly less than the true share, so that roundings don't make a task take too much: 3 of
    // 12 becomes just under 2000 of 8000. More than is there becomes one share above the whole.
    // That also catches an available amount of zero before it would divide.
    for (Part& part : parts)
        if (part.amount > 0)
            part.amount = part.amount <= available ? shares * part.amount / available * (1 - rounding) : shares + 1;
}

// False: the amounts aren't all so many of one unit. Else each unit is more shares than there are tasks, so that a
// share can stand for a little more.
bool Ration::count(double available) {
    constexpr int sharesInUnit = 16, most = mostShares / sharesInUnit;
    static_assert(sharesInUnit > static_cast<int>(SmallPlan::mostTasks));
    constexpr double rounding = 1e-12;
    if (available <= 0) return false;
    // The smallest number of units that fits is taken: with 12 there and amounts of 3 and 4, it is
    // 12. That makes 192 shares, of which they take 48 and 64.
    for (int units = 1; units <= most; ++units) {
        const auto unitsOf = [&](const Part& part) { return part.amount * units / available; };
        const auto isWhole = [&](const Part& part) {
            const double own = unitsOf(part);
            return std::abs(own - std::round(own)) <= rounding * own;
        };
        if (!std::all_of(parts.begin(), parts.end(), isWhole)) continue;
        shares = units * sharesInUnit;
        for (Part& part : parts) part.amount = std::min(std::round(unitsOf(part)) * sharesInUnit, shares + 1.0);
        return true;
    }
    return false;
}

// What the task takes for sure, if it is known when.
Ration::Part Ration::partOf(const Core& core, const Work& work, const Stock& stock, Value step) {
    // The first use that is sure and has the task's own times counts; passing over further ones
    // only makes the result lower. An even use is turned into an amount for each step: 2 with
    // steps of 5 gives 10. If none fits, the amount stays zero.
    for (const auto& [task, quantity, taking] : stock.users()) {
        const bool isSure = !task.used.exists() || core.isTrue(task.used);
        const bool isKnown = work.start == task.start && (taking == Taking::atStart || work.finish == task.finish);
        const double amount = leastOf(core, quantity) * static_cast<double>(taking == Taking::evenly ? step : 1);
        if (isSure && isKnown && amount > 0)
            return {amount, taking, static_cast<int>(core.low(task.duration) / step), 0};
    }
    return {};
}

// Rough times are out by less than a step: who is at work when something arrives has taken more than for the steps that
// are sure, be it ever so little. So several such tasks can't all have taken as little as the steps allow each.
int Ration::takenBy(int task, int start, int duration) const {
    const auto& [amount, taking, shortest, longest] = parts[task];
    if (amount == 0) return 0;
    int times = start < arrival;
    bool isMore = false;
    if (taking == Taking::atFinish) times = start + std::max(duration, longest) < arrival;
    if (taking == Taking::evenly) {
        const int lasts = steps.number(duration);
        // Start and finish may each be out by almost a step, so all but two steps are sure, or the
        // shortest duration if that is more. Say a step has one part, the task lasts 6 steps and
        // at least 5, and the arrival is 4 steps after its start: 5 are sure, 3 of them lie before
        // the arrival, and with counted amounts one share is added.
        const int surely = areRough ? std::max(std::min(lasts, shortest), lasts - 2) : lasts;
        const int before = steps.number(arrival - start) - areRough;
        times = std::clamp(before, 0, surely);
        isMore = areRough && isCounted && before >= 0 && before < surely;
    }
    return static_cast<int>(amount * times) + isMore;
}

double Ration::partTakenBy(int task, int start, int duration) const {
    const auto& [amount, taking, shortest, longest] = parts[task];
    // Time in steps with a fraction, where a moment beside a step is one unit of real time: with 3
    // parts and a length of 10, 8 becomes 2.9 and 10 becomes 3.1.
    const auto timeOf = [this](int time) {
        const int whole = steps.number(time);
        return whole + static_cast<double>(time - whole * steps.parts) / static_cast<double>(steps.length);
    };
    double times = start < arrival;
    if (taking == Taking::atFinish) times = start + std::max(duration, longest) < arrival;
    if (taking == Taking::evenly) times = std::clamp(timeOf(arrival) - timeOf(start), 0.0, timeOf(duration));
    return amount * times / shares;
}

} // namespace interval
