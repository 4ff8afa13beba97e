#pragma once
#include "interval/solver/smallplans/CostTable.h"
#include <array>
#include <unordered_map>

// Goes through the schedules of a small plan that cost no more than a limit, depth first, the most promising ones
// first.
//
// Places one task after the other, as the table does, and drops what breaks an order with those placed, or would cost
// too much with all that is left. Where one way leaves the same to be done as another one, no later, no dearer and with
// no less room for what orders tie to it, only that one goes on. Nor does a task start later than it could without
// gaining by it. Can be paused between any two steps.
namespace interval {

class CheapSchedules {
public:
    enum class Answer { found, none, paused };

    CheapSchedules(const SmallPlan& plan, const CostTable& table);

    void begin(Value limit); // from the plan's beginning
    // Takes off what it used. `fits`: asked of each task that has been placed after so many others.
    Answer next(long& work, const std::function<bool(int others, int task)>& fits = {});
    // Of the schedule that was found; from then on only cheaper ones count.
    Value cost = 0;
    std::vector<int> starts, chosen;

private:
    using Set = CostTable::Set;
    using Cost = CostTable::Cost;
    using Times = std::array<std::int16_t, SmallPlan::mostTasks>;
    struct Way { // to a set of tasks that are left
        int time;
        Value cost;
        Times first, last; // starts that orders leave them
    };
    struct Node {
        Set undone;
        int resource;
        int owed; // a task that this resource has to take: all later ones are like it. -1: none
        Cost spent;
        Way way;
        std::size_t firstChoice;
    };
    struct Choice {
        Cost atLeast;
        int task, start, resource, owed;
    };

    const SmallPlan& plan;
    const CostTable& table;
    std::vector<Set> before; // by task: those that an order puts before it
    Value most = 0;          // that a schedule may cost
    Cost limit = 0;          // the same with prices
    std::vector<Node> path;
    std::vector<Choice> choices; // of all nodes on the path; the best one of each comes last
    std::unordered_map<std::uint64_t, std::vector<Way>> known; // by what is left, and for whom

    void lookUpTo(Value cost);
    bool place(const Choice& choice, Node& node) const;
    bool isNew(const Node& node);
    void enter(Node node, long& work);
    void addChoices(const Node& node, int resource, int time, int owed, long& work);
};

} // namespace interval
