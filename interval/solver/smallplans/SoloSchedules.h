#pragma once
#include "interval/solver/smallplans/LongSchedules.h"
#include "interval/solver/smallplans/SoloWork.h"

// Finds the best schedule of a long plan in which hardly anybody needs help.
//
// SoloWork tells what all schedules with their times in some windows cost at least, and who had better do what in which
// order; the cheapest times for that make a schedule. Where cheaper ones may be left, the prices of orders are made
// better first. Then a moment divides them, at which an order is broken, or keeps its tasks further apart than it need:
// both of them lie before it, or both after it, or it lies between them. Where helpers would be needed twice at a time,
// one task has to wait for another: each of these orders makes a part.
namespace interval {

class SoloSchedules final : public LongSchedules {
public:
    explicit SoloSchedules(const SmallPlan& plan);

    bool run(Core& core, Value below, long& work) override;
    Value leastCost() const override;

private:
    struct Part { // all schedules with such times
        std::vector<SmallPlan::Window> windows;
        std::vector<SmallPlan::Order> orders; // those of the plan, and then of tasks that need the same helpers
        std::vector<double> prices;           // by order
        Value least;                          // cost, in fractions

        bool operator<(const Part& other) const { // less promising, or as much but less is known
            return least > other.least || (least == other.least && orders.size() < other.orders.size());
        }
    };
    struct Known { // what was the best with some prices
        double cost;
        std::vector<int> times;

        bool isIn(const std::vector<SmallPlan::Window>& windows) const;
        double broken(const SmallPlan::Order& order) const { // for so long
            return times[order.first] + order.lag - times[order.second];
        }
        double costWith(const Part& part, const std::vector<double>& prices) const;
    };

    SoloWork solo;
    const bool hasHelpers;
    double highestPrice = 0; // as much as all tasks together lose in a moment
    std::vector<int> times;  // of the cheapest schedule, as the plan numbers them
    std::vector<Part> open;  // a heap: the most promising one comes first
    std::vector<Known> known;

    void add(Part part);
    void explore(Part part, Core& core, long& work);
    void offer(const Part& part, const SoloWork::Schedule& schedule);
    void take(const SoloWork::Schedule& schedule, const std::vector<const StartCosts*>& costs,
              const std::vector<int>& found);
    std::vector<int> tooMany(const Part& part, const std::vector<int>& startsOfTasks) const;
    static Known knownOf(const Part& part, const SoloWork::Schedule& schedule, const std::vector<double>& prices);
    static std::vector<Value> rounded(std::vector<double>& prices); // in fractions
    bool raisePrices(const Part& part, std::vector<double>& prices) const;
    bool raisePrices(const Part& part, const std::vector<const Known*>& all, double towards,
                     std::vector<double>& prices) const;
    void divide(const Part& part, const Known& best);
    bool divideByHelpers(const Part& part, const Known& best);
    int momentBetween(int a, int b, int time) const;
    bool narrow(Part& part) const;
    void addCheap(const std::vector<SmallPlan::Bend>& bends, SmallPlan::Window& cheap) const;
};

} // namespace interval
