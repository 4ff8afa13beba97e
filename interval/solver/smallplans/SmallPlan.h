#pragma once
#include "interval/solver/core/Core.h"
#include <algorithm>
#include <optional>

// A few tasks for a few resources, and an objective that adds up what each task costs: all that the tables of small
// plans know of a model.
//
// Time is counted in steps that divide all durations, and all dates at which a cost bends. With the orders given, what
// is left of such a plan is a linear programme over distances between times: one of its best solutions lies on these
// steps. So no solution of the model is better than the best one of the plan.
namespace interval {

class TaskCosts;
struct Use;

class SmallPlan {
public:
    struct Task {
        Term start;
        int duration;
        Term choice; // a constant: nobody chooses
        Value firstChoice;
        std::vector<int> resources; // by choice
    };
    struct Order { // start of the first + lag <= start of the second
        int first, second, lag;
    };
    struct Window { // of starts
        int first, last;
    };
    static constexpr std::size_t mostTasks = 14;
    static constexpr int noOrder = -1'000'000;
    static constexpr Value impossible = valueLimit;

    // Nothing where the model is larger, or its objective is no such sum.
    static std::optional<SmallPlan> read(const Core& core, Variable objective);

    int size() const { return static_cast<int>(tasks.size()); }
    std::vector<Task> tasks;
    int resources = 0;
    int length = 0;                     // no task needs to end later
    std::vector<std::vector<int>> lags; // by first and second task; noOrder: none
    std::vector<Order> orders;          // those that don't follow from others

    // In units of the objective, above its least value: by resource, task and start.
    Value cost(int resource, int task, int start) const { return costs[placeOf(resource, task) + start]; }
    std::vector<Window> windows; // by task
    // As orders narrow them. False: some task has no start left.
    bool narrow(std::vector<Window>& windows) const;
    // No later one of the resources differs from it in anything.
    bool isLikeLater(int resource) const { return likeLater[resource]; }
    Value objectiveOf(Value cost) const { return least + cost * unit; }
    // At least so much has a solution whose objective is no less than that. Tables know nothing as dear as the highest.
    Value costOf(Value objective) const {
        constexpr Value highest = Value{1} << 50;
        return std::min((objective - least + unit - 1) / unit, highest);
    }

    // What the task's start and resource mean for the variables of the model.
    std::vector<std::pair<Variable, Value>> valuesOf(int task, int start, int resource) const;
    // Tells the core that tasks have only such starts and resources, unless that literal holds.
    void restrict(Core& core, const std::vector<char>& possible, Literal unless) const;

private:
    int lastDate = 0;           // from there on costs are straight lines
    Value origin = 0, step = 0; // of time
    Value least = 0, unit = 1;  // of the objective
    std::vector<Value> costs;
    std::vector<char> likeLater;

    bool chooseSteps(Value longestStep, Value first, Value last, const std::vector<Value>& bends,
                     const std::vector<Value>& others);
    void readOrders(const std::vector<std::vector<Value>>& given);
    bool readCosts(const Core& core, const std::vector<Use>& uses, const TaskCosts& given);
    void compareResources();
    std::size_t placeOf(int resource, int task) const {
        return (static_cast<std::size_t>(resource) * tasks.size() + task) * length;
    }
    Value timeAt(int start) const { return origin + start * step; }
};

} // namespace interval
