#pragma once
#include "interval/solver/smallplans/PriceSteps.h"
#include "interval/solver/smallplans/Refusals.h"
#include "interval/solver/smallplans/WorkLimit.h"

// What a small plan costs at least from any point on.
//
// Everybody's time has a price, moment by moment. So has each order, for each moment at which the second has come
// though the first hasn't been for long enough, and each refusal, for its last task to come true; who leaves time
// unused, or keeps more than the rule asks for, gets as much back. Then no task minds any other: each takes the start
// and the team that are cheapest for itself. Only the beginning of a phase minds its tasks, as one of them has to start
// just then. Whatever the prices are, no schedule costs less than this sum (Lagrangian relaxation over moments). Better
// prices raise it: dearer where the tasks come into each other's way, cheaper where nobody wants to work (subgradient
// steps, as M. Held and R. M. Karp took them).
//
// They may be those of a part of all schedules: where each time lies between two moments.
namespace interval {

class TimePrices {
public:
    static constexpr Value fractions = 64; // of the plan's unit: all costs here are counted in them
    static constexpr Value impossible = Value{1} << 58;

    TimePrices(const SmallPlan& plan, const Refusals& refusals);

    // Raises the bound towards this cost. Takes off the work that it used.
    void improve(Value towards, long& work);
    // From now on, only schedules matter that cost no more.
    void narrow(Value most);
    // When each time can be in these: no task starts where it costs too much whatever all others do.
    std::vector<SmallPlan::Window> cheapWindows(Value most) const;
    Value least() const { return total; }

    struct Prices {
        std::vector<std::vector<Value>> time, orders; // by limit or order, and moment
        std::vector<Value> rules, rations;            // of the refusals, and for all of each ration
        std::vector<double> sums;                     // of times, for each step that they are too high
    };
    struct Part {
        std::vector<SmallPlan::Window> windows; // by time
        Prices prices;
        Value least;               // which its schedules cost
        std::vector<TimeSum> sums; // in steps: these aren't above zero there
    };
    Part part() const { return {windows, prices, total, sums}; }
    void begin(Part part);
    // Halves this part where that raises the bound most. Empty: all times are known.
    std::vector<Part> halves(Value towards, long& work) const;

    const std::vector<WorkLimit>& limits() const { return itsLimits; }

    // For those who go through schedules: what is left of a limit's time, for one who is free from then on.
    Value ofTime(int limit, int from) const { return timeLeft[limit][from]; }
    Value ofRules() const { return rulesAlone; } // that no task pays
    Value of(int task, int way, int start) const { return at[task][way][start]; }
    // By start: the least from there on, by one of those who can do it; nobody is cheaper than `impossible`.
    const std::vector<Value>& from(int task, int crew) const { return later[task][crew]; }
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
    using Window = SmallPlan::Window;
    std::vector<Window> windows; // by time
    std::vector<TimeSum> sums;
    std::vector<WorkLimit> itsLimits;
    std::vector<std::vector<std::vector<Need>>> uses; // of limits, by task and crew
    Prices prices;
    struct {
        std::vector<Window> time, orders;
    } matters; // from when on, and up to when, these prices can tell anything

    std::vector<std::vector<Value>> timeLeft;           // by limit: the sum of prices from a moment on
    std::vector<std::vector<Value>> ordersAt;           // by time and when it is: what its orders cost
    std::vector<std::vector<std::vector<Value>>> at;    // by task, way and start
    std::vector<std::vector<std::vector<Value>>> later; // by task, crew and start
    std::vector<End> ends;
    std::vector<std::vector<Value>> cheapest; // by task and start: with the best way
    std::vector<Value> lowest;                // by task
    Value total = 0, rulesAlone = 0;
    Refusals::Set pricedRefusals = 0; // most cost nothing

    struct Choice {
        int start, way;
    };
    std::vector<Choice> chosen; // the cheapest for each task
    std::vector<int> endTimes;
    std::vector<double> averages; // of each time in the last choices

    Value ofRefusals(int task, int way, int start) const; // and of rations
    void begin();
    void fill();
    void fillLater();
    void fillOrders();
    void fillTask(int task);
    void fillEnd(int end);
    void fillPhase(int end);
    void choose(int task, int start);
    long stepsOfFill() const;
    struct Direction { // in which the prices move
        std::vector<std::vector<double>> time, orders;
        std::vector<double> rules, rations, sums;
    };
    void turn(Direction& direction, PriceSteps& steps) const;
    void move(const Direction& direction, double length);
    int timeOf(int time) const;
    void average();
    std::vector<Part> halvesAt(int time) const;
    bool tellsAll(int time) const;
};

} // namespace interval
