#pragma once
#include "interval/solver/localsearch/Random.h"
#include "interval/solver/localsearch/ShopSchedule.h"

// Good schedules for machines, kept apart.
//
// A schedule between two good ones is new only as long as those differ. If the best were always kept, all would soon be
// alike, and poor. So any two have to differ in some share of their orders: at first in more than half of what founders
// do that know nothing of each other, then in less and less. So the family closes in on the best place slowly, and
// there it is spent (C. Segura and others, explicit control of diversity).
//
// That place is the best of a region, seldom of all. So the next family is founded anew and knows nothing of the first.
// When it is spent, too, the two become one, whose members have to differ as much as at first; mostly it gets further
// than both. Families unite only with their equals, as in a tournament: two that never united, then two that did once.
// A stronger one would soon displace the other.
namespace interval {

class ShopFamily {
public:
    struct Schedule {
        Value length = 0;
        std::vector<Value> starts;
        std::vector<int> places; // decide between equal starts
    };
    struct Child {
        std::vector<int> order;   // of all tasks; it respects the links
        std::vector<int> adopted; // tasks that start as in the second parent; all others do as in the first
    };

    ShopFamily(const Network& network, int size);

    bool needsFounders() const { return born < size; }
    void take(const Schedule& schedule); // if it is good enough

    // In a stretch of time like one member, before and behind it like another. So what is good in either stays
    // together.
    Child breed(Random& random) const;

private:
    struct Member : Schedule {
        std::vector<std::uint64_t> orders; // a bit for each two tasks of a machine: which of them comes first
    };
    struct Spent { // a family that waits for its equal
        int rank;
        std::vector<Member> members;
    };

    const Network& network;
    const int size;
    std::vector<std::pair<int, int>> pairs; // whose orders are compared
    std::vector<Member> members;
    int born = 0;
    double apart;               // how much members have to differ, as a share of all pairs
    int rank = 0;               // how often the family has united
    std::vector<Spent> waiting; // by falling rank

    bool isSpent() const;
    void beginNext();
    void unite(std::vector<Member> first, std::vector<Member> second);
    void receive(Member member);
    void admit(Member member);
    double distance(const Member& a, const Member& b) const;
    double meanDistance() const;
};

} // namespace interval
