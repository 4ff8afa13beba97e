#pragma once
#include "interval/solver/localsearch/Random.h"
#include "interval/solver/localsearch/ScheduleSearch.h"
#include "interval/solver/localsearch/TabuSearch.h"

// Machines: finds short schedules by shortening many and breeding new ones from the best.
//
// A round ends when nothing was gained for some thousand moves. The first rounds start from a dispatching rule, later
// ones from between two good schedules: sorting all tasks by a mean of their starts keeps every order that both agree
// on. So the good ones are kept in a small pool, and apart: two that differ in few orders have nothing between them.
namespace interval {

class ShopSearch final : public ScheduleSearch {
public:
    static bool knows(const Network& network) { return ShopSchedule::knows(network); }
    explicit ShopSearch(Network network);

    // A tree search needs a boolean for each pair of tasks on one machine.
    bool wantsTree() const override { return pairs <= 50'000; }

protected:
    bool searchRound(Core& core, Value aim, Value length, long& work) override;
    void take(const std::vector<Value>& schedule) override { given = schedule; }

private:
    struct Found {
        Value length = 0;
        std::vector<Value> starts;
        std::vector<int> places; // decide between equal starts
    };

    TabuSearch tabu;
    std::vector<std::vector<int>> byMachine;
    double pairs = 0;
    Random random;

    std::vector<Found> pool;
    Found best;
    std::vector<Value> given; // a schedule of the tree search, to go on from
    long patience;
    int roundsWithoutGain = 0;

    void startByRule(int noise);
    void startFrom(const std::vector<Value>& starts, const std::vector<int>& ties);
    Found improveRound(Core& core, Value aim, long& work);
    void keep(const Found& schedule);
    bool isNear(const Found& a, const Found& b) const;
};

} // namespace interval
