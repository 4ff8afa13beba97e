/*
 * Holds the parts into which a plan's schedules are split and moves the search between them. The
 * times of the present part lie in the shared prices, its state here; the others wait in a list
 * with both. So a switch stores or replaces the present part before prices begins another.
 */
#include "interval/solver/smallplans/PlanParts.h"
#include <algorithm>

namespace interval {

void PlanParts::beginWith(TimePrices::Part first) {
    others.push_back({prices.part(), present});
    present = {};
    prices.begin(std::move(first));
}

Value PlanParts::proven() const {
    // Forgotten parts still count, or this bound could be too high.
    Value least = std::min(present.proven, forgotten);
    for (const Part& part : others) least = std::min(least, part.state.proven);
    return least;
}

bool PlanParts::areDone(Value most) const {
    return !present.isOpen(most) &&
           std::none_of(others.begin(), others.end(), [most](const Part& part) { return part.state.isOpen(most); });
}

void PlanParts::openAll() {
    present.isOver = false;
    for (Part& part : others) part.state.isOver = false;
}

std::vector<TimePrices::Part> PlanParts::cheaperThan(Value cost) const {
    std::vector<TimePrices::Part> cheap;
    if (present.proven < cost) cheap.push_back(prices.part());
    for (const Part& part : others)
        if (part.state.proven < cost) cheap.push_back(part.times);
    return cheap;
}

void PlanParts::turn(Value most, Value cheapest) {
    others.push_back({prices.part(), present});
    takeCheapest(most);
    // The part just taken has left the list, so it stays even if it proves no less than cheapest.
    std::erase_if(others, [&](const Part& part) {
        if (part.state.proven < cheapest) return false;
        forgotten = std::min(forgotten, part.state.proven);
        return true;
    });
}

bool PlanParts::halve(Value most, long& work) {
    constexpr std::size_t mostParts = 200;
    if (others.size() >= mostParts) return false;
    std::vector<TimePrices::Part> halves = prices.halves(most, work);
    for (TimePrices::Part& half : halves) {
        // Rounded up to whole costs; most + 1 is enough to close a half: with most 10, 14 becomes
        // 11.
        const Value least = std::min(ceilOf(half.least, TimePrices::fractions), most + 1);
        others.push_back({std::move(half), {std::max(present.proven, least)}});
    }
    // The halves replace the present part, which isn't put back.
    if (!halves.empty()) takeCheapest(most);
    return !halves.empty();
}

void PlanParts::takeCheapest(Value most) {
    // Open parts come before closed ones, however little these cost.
    const auto next = std::min_element(others.begin(), others.end(), [most](const Part& a, const Part& b) {
        const bool isOpen = a.state.isOpen(most);
        return isOpen != b.state.isOpen(most) ? isOpen : a.state.proven < b.state.proven;
    });
    present = next->state;
    prices.begin(std::move(next->times));
    others.erase(next);
}

} // namespace interval
