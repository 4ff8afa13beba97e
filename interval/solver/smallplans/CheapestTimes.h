#pragma once
#include "interval/solver/smallplans/LeastCost.h"

// The cheapest starts of tasks when it is known who comes first.
//
// All begin as early as they can. Then some move later together, as long as they gain by it: who moves pushes those
// behind him, and has to make good what they lose. So gains flow to the losses that they cause, and whose gain isn't
// used up by that moves, with all that he pushes (a maximum flow finds the best tasks to move).
namespace interval {

class CheapestTimes {
public:
    // Costs rise ever faster. Orders are between starts. Empty: they can't all hold.
    static std::vector<int> find(const std::vector<const StartCosts*>& costs, std::vector<SmallPlan::Order> orders);
    // Adds what orders between any times of a plan mean for starts. After the tasks come the ends.
    static void addOrders(const SmallPlan& plan, const std::vector<SmallPlan::Order>& ofTimes,
                          const std::vector<const StartCosts*>& costs, std::vector<SmallPlan::Order>& orders);

private:
    const std::vector<const StartCosts*>& costs; // by task
    const std::vector<SmallPlan::Order> orders;
    std::vector<int> starts;
    std::vector<Value> losses;  // not yet made good, by task
    std::vector<Value> passed;  // gains, by order
    std::vector<char> isPushed; // by task

    CheapestTimes(const std::vector<const StartCosts*>& costs, std::vector<SmallPlan::Order> orders);
    bool beginEarly();
    bool findMove();
    Value pass(int task, Value gain);
    void move();
};

} // namespace interval
