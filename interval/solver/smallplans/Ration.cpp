#include "interval/solver/smallplans/Ration.h"
#include "interval/solver/core/reals.h"
#include "interval/solver/smallplans/SmallPlan.h"
#include "interval/solver/statements/Stock.h"
#include <algorithm>
#include <cmath>
#include <set>

namespace interval {

std::vector<Ration> Ration::read(const Core& core, const std::vector<Work>& works, const std::vector<int>& longest,
                                 Value origin, Value step) {
    const auto least = [&](const Quantity& q) {
        const Value low = q.term.offset + core.bound(q.term.side);
        return q.whole ? static_cast<double>(low) : cellLow(low);
    };
    constexpr Value farAway = 1'000'000;
    const auto partOf = [&](std::size_t task, const StockUse& use) -> Part {
        const bool isSure = !use.task.used.exists() || core.isTrue(use.task.used);
        const double amount = least(use.amount);
        if (!isSure || amount <= 0 || works[task].start != use.task.start) return {};
        if (use.taking != Taking::atStart && works[task].finish != use.task.finish) return {};
        const int shortest = static_cast<int>(core.low(use.task.duration) / step);
        return {use.taking == Taking::evenly ? amount * static_cast<double>(step) : amount, use.taking, shortest,
                longest[task]};
    };
    std::vector<Ration> rations;
    for (const auto& statement : core.statements()) {
        const auto* stock = dynamic_cast<const Stock*>(statement.get());
        if (!stock || std::any_of(stock->users().begin(), stock->users().end(),
                                  [&](const StockUse& use) { return least(use.amount) < 0; }))
            continue;
        std::vector<Part> parts(longest.size());
        for (std::size_t task = 0; task < parts.size(); ++task)
            for (const StockUse& use : stock->users())
                if (parts[task].amount == 0) parts[task] = partOf(task, use);
        std::set<Value> dates;
        for (const Supply& supply : stock->arrivals()) dates.insert(core.low(supply.time));
        for (const Value date : dates) {
            const Value until = floorOf(date - origin, step);
            const double available = stock->mostBefore(core, date);
            if (until <= 0) continue;
            rations.push_back({static_cast<int>(std::min(until, farAway)), step > 1, parts});
            for (Part& part : rations.back().parts)
                if (part.amount > 0) part.amount = part.amount <= available ? all * part.amount / available : all + 1;
        }
    }
    return rations;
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

int Ration::latestUseful(int task, int duration) const {
    const Part& part = parts[task];
    if (part.amount == 0) return -1;
    return part.taking == Taking::atFinish ? arrival - std::max(duration, part.longest) : arrival;
}

} // namespace interval
