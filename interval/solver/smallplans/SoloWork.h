#pragma once
#include "interval/solver/smallplans/LeastCost.h"
#include <cmath>

// Divides the tasks of a long plan among its people so that they cost least, as if nobody had to wait for another one.
//
// For each set of tasks it finds what one person needs for them at least, from the sets with one task less (dynamic
// programming, as M. Held and R. M. Karp did it), and then the best sets for all. Orders between tasks have a price:
// the first task pays it for each moment that it comes later, and the second one gets as much. Whatever the prices are,
// no schedule costs less (Lagrangian relaxation).
namespace interval {

class SoloWork {
public:
    static constexpr Value fractions = 1 << 12;      // of the plan's unit: prices and sums are counted in them
    static constexpr Value tooHigh = Value{1} << 46; // cost of a schedule

    explicit SoloWork(const SmallPlan& plan);
    // It is open who does what, and nobody needs help: else it matters more who waits for whom. Where all that counts
    // is when all is over, a few helpers may be needed, too.
    static bool suits(const SmallPlan& plan);

    // To do a task; an end is a task that takes no time. Costs rise ever faster: where they don't, another way begins.
    struct Way {
        int task, way;
        StartCosts costs;
    };
    struct Schedule {
        Value cost = 0;                          // with prices
        std::vector<const Way*> ways;            // by task, then by end
        std::vector<int> times;                  // as the plan numbers them
        std::vector<std::pair<int, int>> inTurn; // tasks that somebody does one after the other
    };
    // The cheapest one with its times in these windows. Nothing: there is none, or the core is stopping.
    std::optional<Schedule> solve(Core& core, const std::vector<SmallPlan::Window>& windows,
                                  const std::vector<SmallPlan::Order>& orders, const std::vector<Value>& prices,
                                  long& work);
    // Of a kind of which each task needs as many, whoever does it.
    bool mayBeHelper(int kind) const { return loads[kind] < HUGE_VAL; }
    double steepest() const; // so much all tasks together lose in a moment, at most

private:
    using Set = std::uint32_t;                  // of tasks that need somebody, a bit each
    using Ways = std::vector<std::vector<int>>; // by bit
    // What is the same for people who only differ in what their work costs, whenever they do it.
    struct Pace {
        Ways ways;
        std::vector<LeastCost> costs; // by set
    };
    struct Kind { // of people
        int pace;
        Set possible;
        Ways ways;
        std::vector<Value> more, least; // by set: than by the pace alone, and in all
    };

    const SmallPlan& plan;
    const std::vector<double> loads; // by kind of people
    std::vector<Way> ways;
    std::vector<int> tasks; // by bit
    std::vector<Set> later; // by bit: those that start no earlier in any case
    std::vector<Pace> paces;
    std::vector<Kind> kinds;              // that are needed
    std::vector<int> people;              // their kinds
    std::vector<std::vector<int>> alone;  // by task that needs nobody: its ways
    std::vector<std::vector<Value>> sums; // by person and set: what he and all before him need for it
    std::vector<StartCosts> costs;        // by way: with prices, within the windows
    LeastCost with;

    void addWays(int task, int way, int duration, const std::vector<SmallPlan::Bend>& bends, std::vector<int>& numbers);
    void addKind(int number);
    int paceOf(const Ways& own);
    int startOf(int task) const {
        return task < plan.size() ? SmallPlan::startOf(task) : plan.timeOf(task - plan.size());
    }
    std::optional<Value> dearerBy(const std::vector<int>& own, const std::vector<int>& others) const;
    SmallPlan::Window windowOf(int task, int duration, const std::vector<SmallPlan::Window>& windows) const;
    StartCosts costsOf(const Way& way, const std::vector<SmallPlan::Window>& windows,
                       const std::vector<Value>& prices) const; // by time
    template <class Action>
    void forLastOf(const Pace& pace, Set set, const Action& action);
    void fill(Core& core, long& work);
    void divide(long& work);
    void placeAll(const Kind& kind, Set set, Schedule& schedule);
    bool placeAlone(const std::vector<int>& own, Schedule& schedule);
    void place(int way, int finish, Schedule& schedule) const;
};

} // namespace interval
