#pragma once
#include "interval/solver/smallplans/TimePrices.h"

// All schedules of a small plan, in parts with prices of their own.
//
// Prices tell little where cheap schedules are very unlike: a task that is early in some and late in others pays for
// what lies in between. So a part with too many of them to go through is halved, again and again. The cheapest part
// comes next: the best schedule is often there, and none of all costs less than it tells (branch and bound).
namespace interval {

class PlanParts {
public:
    explicit PlanParts(TimePrices& prices) : prices(prices) {} // they are those of the present part: at first of all

    void beginWith(TimePrices::Part first); // which belongs to them
    Value proven() const;                   // no schedule costs less
    bool areSeveral() const { return !others.empty(); }
    bool areDone(Value most) const; // nothing more can be found out about schedules that cost no more
    void openAll();                 // it can: the model refuses others than before
    std::vector<TimePrices::Part> cheaperThan(Value cost) const;

    bool isPresentDone(Value most) const { return !present.isOpen(most); }
    void prove(Value cost) { present.proven = std::max(present.proven, cost); }
    void endPresent() { present.isOver = true; }
    // The next one is the cheapest in which something can be found out. Those without cheaper schedules are forgotten.
    void turn(Value most, Value cheapest);
    // The same, after halving the present one. False: it is too small, or there are too many.
    bool halve(Value most, long& work);

private:
    struct State {
        Value proven = 0;
        bool isOver = false;

        bool isOpen(Value most) const { return !isOver && proven <= most; }
    };
    struct Part {
        TimePrices::Part times;
        State state;
    };
    TimePrices& prices;
    State present;
    std::vector<Part> others;
    Value forgotten = SmallPlan::impossible; // so much cost those at least

    void takeCheapest(Value most);
};

} // namespace interval
