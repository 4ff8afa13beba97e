#pragma once
#include "interval/solver/smallplans/Placements.h"
#include <unordered_map>

namespace interval {

// Tells which beginnings of a schedule are needless, as another one with the same tasks can do whatever they still can,
// as soon and for no more.
//
// Who would gain by waiting may do so later, as far as those after him let it. So the other one imitates them: these
// tasks wait there just as long, if that moves nobody else, and all others stay where they are. People who are alike in
// all that is left to be done stand in for each other.
class Dominance {
public:
    using Tasks = Staff::Tasks;
    struct Beginning : Placements::Beginning {
        Value sum;                                  // of all starts
        Value gain;                                 // if nobody came after them
        std::array<int, SmallPlan::mostTasks> best; // starts for that
        Staff::Times free;                          // from when on, by place; of those who are alike, the first first
    };

    Dominance(const SmallPlan& plan, const Placements& placements);

    void sortPeople(Beginning& beginning);
    // Both know their people sorted. Of two that are as good, the one with earlier starts goes on: so no best schedule
    // is lost for another one that is lost for it.
    bool covers(const Beginning& own, const Beginning& other);

private:
    using Places = std::vector<int>;
    struct Imitation {
        Tasks tasks; // that wait as in the other one
        std::array<int, SmallPlan::mostTasks> starts;

        bool has(int task) const { return (tasks >> task & 1) != 0; }
    };
    const SmallPlan& plan;
    const Placements& placements;
    std::vector<std::vector<Tasks>> differences;          // by kind, and a lower one: tasks in which they aren't alike
    std::unordered_map<Tasks, std::vector<Places>> known; // groups of people who are alike, by what is undone

    Tasks differencesOf(int kind, int other) const;
    const std::vector<Places>& groupsOf(Tasks undone);
    static void sort(const std::vector<Places>& groups, Staff::Times& free);
    Imitation imitate(const Beginning& own, const Beginning& other) const;
    void keepOrders(Imitation& imitation, const Beginning& own, const Beginning& other) const;
    Value costsMore(const Imitation& imitation, const Beginning& own, const Beginning& other) const;
    bool areFree(const Imitation& imitation, const Beginning& own, const Beginning& other);
};

} // namespace interval
