#pragma once
#include "interval/solver/smallplans/Refusals.h"

// What a small plan costs at least from any point on.
//
// Everybody's time has a price, moment by moment, and so has each order, for each step of time by which it is broken,
// and each refusal, for its last task to come true; who leaves time unused, or keeps more than the rule asks for, gets
// as much back. Then no task minds any other: each takes the start and the team that are cheapest for itself. Only the
// beginning of a phase minds its tasks, as one of them has to start just then. Whatever the prices are, no schedule
// costs less than this sum (Lagrangian relaxation over moments). Better prices raise it: dearer where the tasks come
// into each other's way, cheaper where nobody wants to work (subgradient steps, as M. Held and R. M. Karp took them).
namespace interval {

class TimePrices {
public:
    static constexpr Value fractions = 64; // of the plan's unit: all costs here are counted in them
    static constexpr Value impossible = Value{1} << 58;

    // An end that waits for several tasks can say most about itself. But prices of orders know it only as a mean of
    // what it waits for. So it may pay to have prices without them, too.
    enum class Orders { all, betweenTasks };
    TimePrices(const SmallPlan& plan, const Refusals& refusals, Orders which);

    // Raises the bound towards this cost. Takes off the work that it used.
    void improve(Value towards, long& work);
    Value least() const { return total; }

    // For those who go through schedules: what is left of a kind's time, for one of them who is free from then on.
    Value ofTime(int kind, int from) const { return timeLeft[kind][from]; }
    Value ofRules() const { return rulesAlone; } // that no task pays
    Value of(int task, int way, int start) const { return at[task][way][start]; }
    // The least from there on, by one of those who can do it; nobody is cheaper than `impossible`.
    Value from(int task, int crew, int start) const { return later[task][crew][start]; }
    Value leastWithout(int task) const;               // of all others together
    Value ofEnd(int end, int first, int last) const { // at the best time between these
        return std::max(ends[end].later[first], ends[end].earlier[last]);
    }
    // From there on, together with the tasks whose first start it is.
    Value ofPhase(int end, int first) const { return ends[end].withTasks[first]; }
    Value ofRules(int task, int way, int start) const; // beside what the people's time costs

private:
    struct End { // by time: the least from there on, and up to there
        std::vector<Value> later, earlier, withTasks;
    };
    const SmallPlan& plan;
    const Refusals& refusals;
    std::vector<SmallPlan::Order> orders;   // that have a price
    std::vector<std::vector<Value>> prices; // by kind and moment
    std::vector<Value> rulePrices;          // of the orders, then of the refusals

    std::vector<std::vector<Value>> timeLeft;           // by kind: the sum of prices from a moment on
    std::vector<Value> slopes;                          // by time
    std::vector<std::vector<std::vector<Value>>> at;    // by task, way and start
    std::vector<std::vector<std::vector<Value>>> later; // by task, crew and start
    std::vector<End> ends;
    std::vector<std::vector<Value>> cheapest; // by task and start: with the best way
    std::vector<Value> lowest;                // by task
    Value total = 0, rulesAlone = 0;

    struct Choice {
        int start, way;
    };
    std::vector<Choice> chosen; // the cheapest for each task
    std::vector<int> endTimes;

    void fill();
    void fillTask(int task);
    void fillEnd(int end);
    void fillPhase(int end);
    void choose(int task, int start);
    long stepsOfFill() const;
    struct Direction { // in which the prices move
        std::vector<std::vector<double>> time;
        std::vector<double> rules;
        double square = 0; // of its length
    };
    void turn(Direction& direction) const;
    void move(const Direction& direction, double length);
    int timeOf(int time) const;
};

} // namespace interval
