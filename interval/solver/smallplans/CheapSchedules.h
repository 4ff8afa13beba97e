#pragma once
#include "interval/solver/smallplans/CostTable.h"
#include <array>
#include <unordered_map>

// Goes through the schedules of a small plan that cost no more than a limit, depth first, the most promising ones
// first.
//
// Places one task after the other, as the table does, and drops what breaks an order with those placed, or would cost
// too much with all that is left. Two ways that leave the same to be done, under the same conditions, are one: only the
// cheaper one goes on. Can be paused between any two steps.
namespace interval {

class CheapSchedules {
public:
    enum class Answer { found, none, paused };

    CheapSchedules(const SmallPlan& plan, const CostTable& table) : plan(plan), table(table) {
        starts.resize(plan.size());
        chosen.resize(plan.size());
    }

    void begin(Value limit); // from the plan's beginning
    Answer next(long& work); // takes off what it used
    // Of the schedule that was found; from then on only cheaper ones count.
    Value cost = 0;
    std::vector<int> starts, chosen;

private:
    using Set = CostTable::Set;
    using Cost = CostTable::Cost;
    using Key = std::array<std::uint64_t, 4>;
    struct Hash {
        std::size_t operator()(const Key& key) const;
    };
    struct Node {
        Set undone;
        int resource, time;
        int owed; // a task that this resource has to take: all later ones are like it. -1: none
        Cost spent;
        Value cost;
        std::size_t firstChoice;
    };
    struct Choice {
        Cost atLeast;
        int task, start, resource, owed;
    };

    const SmallPlan& plan;
    const CostTable& table;
    Value most = 0; // that a schedule may cost
    Cost limit = 0; // the same with prices
    std::vector<Node> path;
    std::vector<Choice> choices;                // of all nodes on the path; the best one of each comes last
    std::unordered_map<Key, Value, Hash> known; // what it cost to come there

    void lookUpTo(Value cost);
    bool isNew(const Node& node);
    void enter(Node node, long& work);
    void addChoices(const Node& node, int resource, int time, int owed, long& work);
};

} // namespace interval
