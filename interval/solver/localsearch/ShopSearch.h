#pragma once
#include "interval/solver/localsearch/DispatchRule.h"
#include "interval/solver/localsearch/Random.h"
#include "interval/solver/localsearch/ScheduleSearch.h"
#include "interval/solver/localsearch/ShopFamily.h"
#include "interval/solver/localsearch/TabuSearch.h"

// Machines: finds short schedules by two searches, one within the other.
//
// The inner one shortens a single schedule: it moves one task after the other along the path that makes the schedule as
// long as it is (TabuSearch). Within some thousand moves it finds the best of a region, but seldom leaves that region.
// The outer one finds new regions: a child of two good schedules is like one of them in a stretch of time, and like the
// other before and behind it (ShopFamily).
//
//   1. The founders of a family are made by a dispatching rule, with some noise, and shortened.
//   2. Each child is bred from two members. First it is shortened around the stretch of time in which its parents meet,
//      where moves are cheap and needed most, then everywhere. It stays if it is better than those it is like, or than
//      the worst.
//
// A schedule that the tree search found is shortened, too, and taken in like a child.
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
    const double pairs; // of tasks on one machine
    DispatchRule rule;
    TabuSearch tabu;
    ShopFamily family;
    Random random;
    std::vector<Value> given; // a schedule of the tree search, to go on from
    long foundersPatience;
    bool begun = false;
    std::vector<int> shortest; // the order of the best schedule while one is shortened

    std::vector<int> orderOf(const std::vector<Value>& starts) const;
    void shorten(Core& core, Value aim, long patience, long& work);
    ShopFamily::Schedule present() const;
};

} // namespace interval
