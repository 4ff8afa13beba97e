#pragma once
#include "interval/solver/smallplans/CheapSchedules.h"
#include "interval/solver/smallplans/PlanParts.h"

// Finds the cheapest schedule of a small plan, and proves that it is.
//
// CheapSchedules goes through those that are cheaper than the best one, in rounds. The first take few ways at a time,
// and soon find good schedules; between them the prices are made better. The round after which nothing is left is the
// proof. Where too much is left, the schedules are parted (PlanParts), and each part has prices and rounds of its own.
namespace interval {

class PlanRounds {
public:
    explicit PlanRounds(const SmallPlan& plan);
    PlanRounds(const PlanRounds&) = delete; // they look at each other's members

    // From what is known of the same plan in whole steps, where this one tells moments apart.
    void beginFrom(const PlanRounds& coarser);

    // Whether there is a schedule that costs no more than `most`; false also when the work is over, or the search is
    // stopped. What is as dear as `cheapest` will never be asked for.
    bool find(Core& core, Value most, Value cheapest, long& work);
    Value cost() const { return schedules.cost; } // of the one that was found
    const std::vector<int>& starts() const { return schedules.starts; }
    const std::vector<int>& ways() const { return schedules.ways; }

    Value proven() const { return parts.proven(); } // none costs less
    bool isDone(Value most) const { return parts.areDone(most); }

    // These bounds can't be true together, though they are in the schedule that was found. False: they can't be told
    // from others that may be possible.
    bool exclude(const Literals& together);
    bool excludesAny() const { return refusals.size() > 0; }
    bool canExclude() const { return !refusals.isFull(); }
    void beginAgain();

    // By task and start: whether a schedule that is cheaper than that may have it.
    std::vector<std::vector<char>> possibleStarts(Value cheapest) const;

private:
    const SmallPlan& plan;
    Refusals refusals;
    TimePrices prices; // of the present part
    PlanParts parts;
    CheapSchedules schedules;

    std::size_t width; // of the present round
    Value limit = 0;   // the same
    bool isRunning = false;
    bool hasBestPrices = false; // more work on them gained little
    std::size_t leftBefore = 0; // steps to go on from, after the last round
    bool isTooMuch = false;     // what is left of the present part

    TimePrices::Part pricesOf(const PlanRounds& coarser) const;
    bool beginRound(Value most, Value cheapest, long& work);
    void choosePart(Value most, Value cheapest, long& work);
    void endRound();
};

} // namespace interval
