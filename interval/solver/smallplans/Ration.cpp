#include "interval/solver/smallplans/Ration.h"
#include "interval/solver/core/reals.h"
#include "interval/solver/smallplans/SmallPlan.h"
#include "interval/solver/statements/Stock.h"
#include <algorithm>
#include <cmath>
#include <set>

namespace interval {

static double leastOf(const Core& core, const Quantity& quantity) {
    const Value low = quantity.term.offset + core.bound(quantity.term.side);
    return quantity.whole ? static_cast<double>(low) : cellLow(low);
}

std::vector<Ration> Ration::read(const Core& core, const std::vector<Work>& works, const std::vector<int>& longest,
                                 Value origin, Value step) {
    constexpr Value farAway = 1'000'000;
    std::vector<Ration> rations;
    for (const auto& statement : core.statements()) {
        const auto* stock = dynamic_cast<const Stock*>(statement.get());
        const auto gives = [&](const StockUse& use) { return leastOf(core, use.amount) < 0; };
        if (!stock || std::any_of(stock->users().begin(), stock->users().end(), gives)) continue;
        std::vector<Part> parts;
        for (std::size_t task = 0; task < longest.size(); ++task) {
            parts.push_back(partOf(core, works[task], *stock, step));
            parts.back().longest = longest[task];
        }
        std::set<Value> dates;
        for (const Supply& supply : stock->arrivals()) dates.insert(core.low(supply.time));
        for (const Value date : dates) {
            const Value until = std::min(floorOf(date - origin, step), farAway);
            if (until > 0) rations.push_back({static_cast<int>(until), step > 1, parts, stock->mostBefore(core, date)});
        }
    }
    return rations;
}

Ration::Ration(int arrival, bool areRough, std::vector<Part> all, double available)
    : arrival(arrival), areRough(areRough), parts(std::move(all)) {
    for (Part& part : parts)
        if (part.amount > 0) part.amount = part.amount <= available ? whole * part.amount / available : whole + 1;
}

// What the task takes for sure, if it is known when.
Ration::Part Ration::partOf(const Core& core, const Work& work, const Stock& stock, Value step) {
    for (const auto& [task, quantity, taking] : stock.users()) {
        const bool isSure = !task.used.exists() || core.isTrue(task.used);
        const bool isKnown = work.start == task.start && (taking == Taking::atStart || work.finish == task.finish);
        const double amount = leastOf(core, quantity) * static_cast<double>(taking == Taking::evenly ? step : 1);
        if (isSure && isKnown && amount > 0)
            return {amount, taking, static_cast<int>(core.low(task.duration) / step), 0};
    }
    return {};
}

int Ration::takenBy(int task, int start, int duration) const {
    constexpr double rounding = 1e-6;
    const auto& [amount, taking, shortest, longest] = parts[task];
    int times = start < arrival;
    if (taking == Taking::atFinish) times = start + std::max(duration, longest) < arrival;
    if (taking == Taking::evenly) {
        const int surely = areRough ? std::max(std::min(duration, shortest), duration - 2) : duration;
        times = std::clamp(arrival - start - areRough, 0, surely);
    }
    return static_cast<int>(std::max(amount * times - rounding, 0.0));
}

} // namespace interval
