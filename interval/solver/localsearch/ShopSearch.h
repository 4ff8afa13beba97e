#pragma once
#include "interval/solver/localsearch/Random.h"
#include "interval/solver/localsearch/ScheduleSearch.h"
#include "interval/solver/localsearch/ShopFamily.h"
#include "interval/solver/localsearch/TabuSearch.h"

// Machines: finds short schedules by breeding them, family after family, and shortening each child by moves.
//
// A round shortens one schedule until nothing was gained for some thousand moves. The founders of a family come from a
// dispatching rule, the others from between two good schedules.
namespace interval {

class ShopSearch final : public ScheduleSearch {
public:
    static bool knows(const Network& network) { return ShopSchedule::knows(network); }
    explicit ShopSearch(Network network);

    // A tree search needs a boolean for each pair of tasks on one machine.
    bool wantsTree() const override { return pairs <= 50'000; }

protected:
    bool searchRound(Core& core, Value aim, Value length, long& work) override;
    void take(const std::vector<Value>& schedule) override {
        if (schedule != moments) given = schedule; // its own ones come back, too
    }

private:
    TabuSearch tabu;
    ShopFamily family;
    Random random;
    std::vector<Value> given; // a schedule of the tree search, to go on from
    double pairs = 0;
    int members = 0; // of a family
    long patience;
    bool begun = false;

    std::vector<int> orderByRule(int noise);
    std::vector<int> orderOf(const std::vector<Value>& starts) const;
    ShopFamily::Schedule shorten(Core& core, Value aim, long& work);
};

} // namespace interval
