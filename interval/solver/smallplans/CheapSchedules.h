#pragma once
#include "interval/solver/smallplans/Refusals.h"
#include "interval/solver/smallplans/TimePrices.h"
#include <array>
#include <unordered_map>

// Goes through the schedules of a small plan that cost no more than a limit.
//
// Tasks are placed in the order of their starts: first all ways to place one task, from these all ways to place two,
// and so on. Where one way leaves the same to be done as another one, with nobody free later, no dearer and with no
// less room for the times that orders tie, only that one goes on (dynamic programming over sets of tasks, as M. Held
// and R. M. Karp did it). So does none that would cost too much with all that is left, says the least price of it.
// Nor does a task start later than it could without gaining by it.
//
// Of each number of tasks only so many ways are kept, the most promising ones. If no more were found, it has seen all.
namespace interval {

class CheapSchedules {
public:
    static constexpr std::size_t mostPrices = 2;
    // The highest of the bounds that different prices give counts.
    CheapSchedules(const SmallPlan& plan, const std::vector<TimePrices>& prices, const Refusals& refusals);

    void begin(Value limit, std::size_t width);
    // False: paused, as the work is done. Takes off what it used.
    bool run(long& work);

    // After the run; impossible: there is none.
    Value cost = 0;
    std::vector<int> starts, ways;
    Value leftOut = 0; // at least so much cost those that were not looked at

private:
    using Set = std::uint32_t; // of tasks, a bit each
    static constexpr std::size_t mostTimes = 2 * SmallPlan::mostTasks + SmallPlan::mostEnds;
    struct Window {
        std::int16_t first, last;
    };
    struct State {
        Set undone;
        std::int16_t last;                                    // start
        std::array<std::int16_t, SmallPlan::mostPeople> free; // from when on, by kind; the first come first
        std::array<Window, mostTimes> windows;
        std::array<std::int16_t, SmallPlan::mostTasks> starts, ways;
        Refusals::Set avoided;
        Value cost;
        std::array<Value, mostPrices> spent; // the same with the prices of orders
        Value atLeast;                       // with all that is left; in fractions

        int freeFrom(int person) const { return std::max(free[person], last); } // for a further task
    };
    // What the tasks that are left cost if none of them starts before a time, each as if it were alone.
    struct Rest {
        std::array<Value, SmallPlan::mostTasks> least; // by task, with prices: saved when it starts just then
        Value sum;                                     // with all else
    };
    struct Member { // a task that an end waits for
        int task, shortest, work;
    };
    struct Group { // all of them
        std::vector<Member> members;
        Set kinds = 0;                      // who can do them
        int distance = -SmallPlan::noOrder; // from the last finish to the end, at least
        Set before = 0, after = 0;          // tasks that the end is no earlier or no later than
    };

    const SmallPlan& plan;
    const std::vector<TimePrices>& prices;
    const Refusals& refusals;
    std::vector<int> firstOf;  // by kind: the place of its people
    std::vector<int> tied;     // times in some order
    std::vector<Set> before;   // by task: those that start earlier in any case
    std::vector<Group> groups; // by end

    Value limit = 0; // in fractions
    std::size_t width = 0;
    int placed = 0;
    std::vector<State> now, next;
    std::size_t position = 0;
    struct Known {
        Value cost;
        int busy;  // how long all people together
        int place; // in `next`

        bool mayCover(const Known& other) const { return cost <= other.cost && busy <= other.busy; }
    };
    std::unordered_map<Set, std::vector<Known>> known;
    using Rests = std::array<Rest, mostPrices>; // by prices
    std::vector<std::optional<Rests>> rests;    // of the present state, by time; only those that were asked for
    std::vector<int> asked;                     // these times

    std::optional<State> first() const;
    std::vector<SmallPlan::Window> cheapWindows() const;
    void readGroups();
    void expand(const State& state, long& work);
    void place(const State& state, int task, int way, int start, long& work);
    bool narrow(State& state, int task, int finish) const;
    int earliestStart(const State& state, int task, int crew) const;
    int latestUseful(const State& state, int task, int duration) const;
    Window roomOf(const State& state, int end) const;
    int earliestEnd(const State& state, int end) const;
    Rests restsFrom(const State& state, int time) const;
    void addPhase(const TimePrices& own, int end, Window room, int time, Rest& rest) const;
    Value leastOf(const State& state) const;
    static Value dearerBy(const SmallPlan::End& end, Window own, Window other);
    bool covers(const State& a, const State& b) const;
    Known summary(const State& state, int place) const;
    void keep(const State& state, long& work);
    void finishLayer();
    void trim();
    void finish();
};

} // namespace interval
