#pragma once
#include "interval/solver/smallplans/TimePrices.h"

// What a long plan costs at least, by prices of time: the same idea as TimePrices, but only the prices are told step by
// step. Tasks start and end whenever they like, and pay for the parts of steps that they use.
//
// So a task's cost with prices is made of straight lines, too, and is least where two of them meet: at a bend of its
// own costs, or where it begins or ends together with a step, or comes too late for another task by such a time.
namespace interval {

class LongPlanPrices {
public:
    static constexpr Value tooHigh = Value{1} << 40; // cost of a schedule

    using Table = std::vector<double>; // by the beginning of each step, and the last one's end
    struct Prices {
        std::vector<Table> time, orders; // by limit and order
    };

    explicit LongPlanPrices(const SmallPlan& plan);

    // Moves the prices once, to raise the bound towards this cost. False: they hardly get any better.
    bool improve(double towards, long& work);
    void takeBest(); // the prices with the highest bound so far
    // From now on only these starts count, by task and way; none where the window is empty. The prices stay.
    using Starts = std::vector<std::vector<SmallPlan::Window>>;
    void lookOnlyAt(const Starts& starts);
    void lookAtAll();
    const Prices& bestPrices() const { return best; }
    void begin(const Prices& others, const Starts& starts); // with prices that were good for something similar

    double least() const { return total; }
    double leastOf(int task) const { return tasks[task].least; } // its part of that sum; tasks, then ends
    double of(int task, int way, int start) const;
    std::vector<double> leastBySteps(int task, int way) const; // no start: infinite

    // For those who go through schedules, once the prices are known.
    const std::vector<WorkLimit>& workLimits() const { return limits; }
    double ofTime(int limit, int from) const { return at(left.time[limit], placeOf(from)); } // all that is left of it
    double ofOrder(int order, int from) const { return at(left.orders[order], placeOf(from)); }
    void fillLater();
    double leastFrom(int task, int way, int start) const; // infinite: that is too late

    int steps() const { return count; }
    int stepLength() const { return length; }
    int chosenStart(int task) const; // the cheapest

private:
    struct Place { // of a time in a table
        int step;
        double part; // of it has passed
    };
    struct Point { // where lines meet
        int start;
        double cost;
        Place begin, end;
    };
    struct Way {
        int duration;
        std::vector<Need> uses; // of limits
        const std::vector<SmallPlan::Bend>* bends;
        std::vector<Point> points;              // and then the first and the last start that count
        std::vector<int> firstPoints;           // by step: the first one from its beginning on
        std::vector<std::vector<Place>> pushes; // by order in which the task is first: when the second may come
        int first, last;                        // the points between those starts
        bool isPossible;
        Table begin, end; // what a start and a finish cost there
        struct Later {
            double cost, least; // just then, and from there on
        };
        std::vector<Later> later; // by point
    };
    struct Task {
        std::vector<Way> ways;
        std::vector<int> first, second; // orders
        int way = 0, point = 0;         // the cheapest
        double least = 0;
    };
    struct Order {
        bool fromFinish, toFinish;
        int lag;
    };
    const SmallPlan& plan;
    const int length, count;
    const std::vector<WorkLimit> limits;
    std::vector<Order> orders;
    std::vector<Task> tasks; // then the ends
    Prices prices, best, direction;
    Prices left; // sums from a moment on
    double total = 0, highest = 0;
    static constexpr double memory = 0.8;
    static constexpr int patience = 6;
    PriceSteps moves{memory, patience};

    void readOrders();
    Way wayOf(const Task& task, int duration, const std::vector<SmallPlan::Bend>& bends) const;
    int pushOf(int order, int duration) const;
    Place placeOf(int time) const;
    static double at(const Table& table, Place place) {
        return table[place.step] + place.part * (table[place.step + 1] - table[place.step]);
    }
    double of(const Task& task, const Way& way, int point) const;
    void fill();
    void narrow(const Task& task, Way& way, SmallPlan::Window starts) const;
    static SmallPlan::Window wholeWindow(const Way& way) { return {way.bends->front().start, way.bends->back().start}; }
    Point pointAt(const Way& way, int start) const;
    int pointFrom(const Way& way, int start) const;
    void fillTables(const Task& task, Way& way) const;
    Prices broken() const;
};

} // namespace interval
