#pragma once
#include "interval/solver/core/Core.h"
#include "interval/solver/smallplans/Ration.h"
#include "interval/solver/smallplans/TimeRules.h"
#include <algorithm>
#include <optional>

// A few tasks for a few people, and an objective that adds up what each task costs: all that the search for small plans
// knows of a model.
//
// Time is counted in steps that divide all durations, and all dates at which a cost bends. With the orders given, what
// is left of such a plan is a linear programme over distances between times: one of its best solutions lies on these
// steps. So no solution of the model is better than the best one of the plan.
//
// Where durations have no such step in common, the plan is a long one: it counts in the model's own units, and knows
// its costs by the starts between which they are straight lines (LongPlanSearch).
namespace interval {

constexpr Value floorOf(Value a, Value b) { return a / b - (a % b < 0); }
constexpr Value ceilOf(Value a, Value b) { return -floorOf(-a, b); }

class SmallPlan {
public:
    static constexpr std::size_t mostTasks = 14, mostEnds = 12;
    static constexpr int mostPeople = 60;
    using Kinds = std::uint64_t; // of people, a bit each
    static constexpr std::size_t mostRations = 8;
    static constexpr int noOrder = -(1 << 30); // longer than any plan
    static constexpr Value impossible = valueLimit;

    struct Bend {
        int start;
        Value cost;
        bool operator==(const Bend&) const = default;
    };
    struct Way { // to do a task
        int crew;
        int duration;
        std::vector<Value> costs; // by start, in units of the objective, above the task's least; none in a long plan
        std::vector<int> teams;   // of the work; any that is free will do
        std::vector<Bend> bends;  // of the costs of a long plan: the first and the last start, and some between them

        bool costsLike(const Way& other) const { return costs == other.costs && bends == other.bends; }
    };
    struct Task {
        std::vector<std::vector<Need>> crews; // who can do it, by kind
        std::vector<Way> ways;
        bool isOpen; // its finish is a time of its own
    };
    // A time that several tasks limit, like the end of a phase: as early or late as they let it, or just that of the
    // first or last of them.
    struct End {
        std::vector<Value> early, late; // by time: the least cost from there on, and up to there
        int wish = 0;                   // nothing is gained by a later time
        Extreme extreme = Extreme::none;
        std::vector<int> tasks;  // one of these starts just then, and none earlier; no other end has them
        std::vector<Bend> bends; // in a long plan, in place of all this

        End() = default;
        End(const std::vector<Value>& costs, Extreme extreme);
    };
    struct Order { // first + lag <= second, by numbers of times
        int first, second, lag;
    };
    struct Window {
        int first, last;

        void add(int t) { *this = {std::min(first, t), std::max(last, t)}; }
        void narrow(Window to) { *this = {std::max(first, to.first), std::min(last, to.last)}; }
    };

    struct Condition { // on how a task is done
        int task;
        Window start, finish;
        std::vector<char> ways; // with which it holds

        bool holds(const SmallPlan& plan, int way, int time) const;
    };

    static Value costAt(const std::vector<Bend>& bends, int start); // between the first and the last
    static bool isFree(const std::vector<Bend>& bends) {
        return std::all_of(bends.begin(), bends.end(), [](Bend bend) { return bend.cost == 0; });
    }

    // What a plan looks at beside all else. Mostly it doesn't matter.
    struct Extent {
        bool all = false;        // tasks that cost nothing, and dates where only a length counts
        bool moments = false;    // times that have to differ by the least there is
        bool exceptions = false; // what lies between the steps, also where only these make it matter
        bool rules = false;      // between times: they get a price
    };
    // Nothing where the model is larger, or its objective is no such sum.
    static std::optional<SmallPlan> read(Core& core, std::vector<SidePart> objective, Extent extent);

    int size() const { return static_cast<int>(tasks.size()); }
    bool hasTasksOf(const SmallPlan& other) const; // the same, in the same order
    std::vector<Task> tasks;
    std::vector<End> ends;
    std::vector<int> counts; // of people, by kind
    std::vector<int> holds;  // by kind: for so many steps from the start on; 0: up to the finish
    int length = 0;          // no task needs to end later
    bool leavesOut = false;  // tasks that cost nothing
    bool isAnywhere = false; // only a length counts: all can lie earlier or later by as much
    int lastDate = 0;        // from there on costs are straight lines
    bool isLong = false;

    // Times are numbered: start and finish of each task, then the ends. Only open tasks have a finish here.
    int times() const { return 2 * size() + static_cast<int>(ends.size()); }
    static int startOf(int task) { return 2 * task; }
    static int finishOf(int task) { return 2 * task + 1; }
    int timeOf(int end) const { return 2 * size() + end; }
    int taskOf(int time) const { return time < 2 * size() ? time / 2 : time - size(); } // ends come after the tasks
    bool isFinish(int time) const { return time < 2 * size() && time == finishOf(time / 2); }
    std::vector<std::vector<int>> lags;   // by first and second time; noOrder: none
    std::vector<Order> orders;            // those that don't follow from others
    int shortestOf(int task) const;       // duration
    int waitOf(const Order& order) const; // since the start of the first one, a task, at least
    // Of an order between tasks: who starts them one after the other, each as soon as he can, is never too early for
    // the second one. They don't have to start together, either.
    bool isForward(const Order& order) const;
    std::vector<Window> windows;                       // by time, as orders narrow them
    void followOrders(std::vector<Window>& all) const; // narrows them
    std::vector<Ration> rations;
    std::vector<Literals> exceptions; // where all bounds of one hold, a better solution may lie between the steps
    bool ignoresMoments = false;      // that some tasks may not start at the same one
    Value costOfMoments() const;      // of the objective, at most, if that were otherwise
    // The same plan, where all that is taken of a ration has a price, and what there is is paid back.
    SmallPlan priced(const std::vector<double>& prices) const;
    SmallPlan withoutSlack() const; // the same, where tasks take no more than there is if they start at steps
    SmallPlan inUnits() const;      // the same, but its costs are counted in units of the objective
    // Such a plan, where sums of times have a price, and only some times are left. None: that is too few.
    std::optional<SmallPlan> priced(const std::vector<TimeSum>& sums, const std::vector<double>& prices,
                                    const std::vector<Window>& only) const;
    // What a part of a sum comes to at least. After the last date, a task may in truth be later than here.
    double leastOf(const TimeSum::Part& part, int time) const {
        return part.factor * (part.factor < 0 && time >= lastDate ? std::max<double>(part.latest, time) : time);
    }
    TimeRules rulesOf(const Core& core) const { return {core, works, size()}; }

    Value objectiveOf(Value cost) const { return least + cost * unit; }
    Value highestCost() const { return highest; }
    // At least so much has a solution whose objective is no less than that, if any schedule is so dear.
    Value costOf(Value objective) const { return std::min((objective - least + unit - 1) / unit, highest + 1); }

    // What a schedule means for the variables of the model. It may start between two steps.
    std::vector<std::pair<Variable, Value>> valuesOf(const std::vector<int>& starts,
                                                     const std::vector<int>& ways) const;
    std::vector<std::pair<Variable, Value>> valuesAt(const std::vector<Value>& times,
                                                     const std::vector<int>& ways) const;
    int partsOfStep() const { return parts; }
    int stepOf(int start) const { return (start + parts / 2) / parts; } // the nearest one
    Value timeAt(int start) const {
        const Value steps = floorOf(start + parts / 2, parts);
        return origin + steps * step + (start - steps * parts);
    }
    // A solution of the model that comes to this start in steps: each of its times lies between the same two steps, or
    // at the same one, or less than a step away from that.
    Value soonest(int start) const { return origin + (ceilOf(start, parts) - 1) * step + 1; }
    Value latest(int start) const { return origin + (floorOf(start, parts) + 1) * step - 1; }
    // It is enough to look there for a best one.
    std::pair<Value, Value> near(int start) const {
        return {std::max(soonest(start), timeAt(start) - beside), std::min(latest(start), timeAt(start) + beside)};
    }
    bool isBestNearSteps() const { return beside < step - 1; }
    // In a long plan: when a task starts. Where it may start earlier in the model, its finish tells.
    bool isKnownByFinish(int task) const { return lasts[task] == Lasts::earlier; }
    Term timeOfTask(int task) const;
    const std::vector<Team::Choice>& choicesOf(int task, int team) const { return works[task].teams[team].choices; }
    // Bounds of all solutions that come to this schedule in steps.
    Literals around(const std::vector<int>& starts, const std::vector<int>& ways) const;
    // What a bound of the model surely says, also of what lies less than a step away. None: it isn't about one task.
    std::optional<Condition> conditionOf(Literal l) const;
    // Tells the core that a task has only such starts, unless one of those literals holds.
    void restrict(Core& core, int task, const std::vector<char>& possible, const Literals& unless) const;

private:
    friend class PlanReader;

    std::vector<Work> works;        // the tasks, then the ends
    std::vector<int> classes;       // by kind as the works count them: as the tasks do
    std::vector<char> isCrew;       // by the former
    static constexpr int free = -1; // a class that hinders nobody
    // A task may take longer than its ways say. Then it is as good here when it starts later, or finishes earlier.
    enum class Lasts { asLong, earlier, later };
    std::vector<Lasts> lasts;   // by task: what it may do in the model
    Value origin = 0, step = 0; // of time
    Value beside = valueLimit;  // by so many moments, at most, some best solution lies beside the steps
    Value least = 0, unit = 1;  // of the objective
    Value highest = 0;          // cost of a schedule, at most

    // Finds windows and orders. False: some time has no room left.
    bool narrow();
    void findOrders();
    // Makes one kind of those who can stand in for each other in all that they do. False: there are too many people.
    bool joinAlike();
    bool areAlike(int a, int b) const;
    void joinWays(int task);
    std::vector<Need> joinedNeeds(int task, const std::vector<Need>& given) const;
    // Where tasks that start at one moment have to differ by the least that there is, each step has some parts for
    // that: the nearer ones stand for so many moments behind it or before the next.
    int parts = 1;
};

} // namespace interval
