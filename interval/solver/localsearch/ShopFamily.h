#pragma once
#include "interval/solver/localsearch/Random.h"
#include "interval/solver/localsearch/ShopSchedule.h"

// Good schedules for machines, kept apart.
//
// A schedule between two good ones is new only as long as those differ. If the best were always kept, all would soon be
// alike, and poor. So any two have to differ in some share of their orders: at first in more than half of what founders
// do that know nothing of each other, then, whenever nothing more is gained, in less. So the family closes in on the
// best place slowly, and there it ends (C. Segura and others, explicit control of diversity).
namespace interval {

class ShopFamily {
public:
    struct Schedule {
        Value length = 0;
        std::vector<Value> starts;
        std::vector<int> places; // decide between equal starts
    };

    explicit ShopFamily(const Network& network);

    void found(int size); // begins a new one
    bool needsFounders() const { return born < size; }
    bool isSpent() const { return !needsFounders() && (members.size() < 2 || apart < leastApart); }
    void take(const Schedule& schedule); // if it is good enough

    // An order of all tasks that respects the links: in a stretch of time as in one member, before and behind it as in
    // another. So what is good in either stays together.
    std::vector<int> breed(Random& random) const;

private:
    static constexpr double leastApart = 0.02; // as a share of all orders of two tasks on a machine

    const Network& network;
    std::vector<std::vector<int>> byMachine;
    std::vector<Schedule> members;
    int size = 0, born = 0, fruitless = 0;
    double apart = leastApart;

    std::vector<Value> cross(const Schedule& first, const Schedule& second, Random& random) const;
    bool admit(const Schedule& schedule);
    double distance(const Schedule& a, const Schedule& b) const;
    double meanDistance() const;
};

} // namespace interval
