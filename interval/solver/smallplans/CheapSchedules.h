#pragma once
#include "interval/solver/smallplans/Frontier.h"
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
// It goes in rounds. Each takes the most promising ways to place one task, then two, and so on, and goes on from these:
// so the first rounds soon find good schedules. The last one leaves nothing to go on from: then it has seen all.
namespace interval {

class CheapSchedules {
public:
    CheapSchedules(const SmallPlan& plan, const TimePrices& prices, const Refusals& refusals);

    void begin(); // anew
    // The next round: it goes on from so many ways to place each number of tasks. The limit never rises. Prices may be
    // better than in the last round.
    void beginRound(Value limit, std::size_t width, bool arePricesNew);
    // False: paused, as the work is done. Takes off what it used.
    bool run(long& work);

    // The cheapest schedule since the beginning; impossible: there is none.
    Value cost = SmallPlan::impossible;
    std::vector<int> starts, ways;
    bool hasSeenAll() const;
    Value leftOut() const;         // at least so much cost those that it hasn't seen
    void end() { layers.clear(); } // no further round: this gives back the memory

private:
    using Set = std::uint32_t;                        // of tasks, a bit each
    static constexpr std::size_t mostStates = 30'000; // with as many tasks placed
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
        std::array<std::int16_t, SmallPlan::mostRations> taken; // at least
        Refusals::Set avoided;
        Value cost;
        Value spent;   // the same with the prices of orders
        Value atLeast; // with all that is left; in fractions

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
        SmallPlan::Kinds kinds = 0;         // who can do them
        int distance = -SmallPlan::noOrder; // from the last finish to the end, at least
        Set before = 0, after = 0;          // tasks that the end is no earlier or no later than
    };

    struct Step { // to a state with one task more
        Value atLeast, cost;
        int from; // in the layer before
        std::int16_t task, way, start;

        bool operator<(const Step& other) const { // more promising
            return atLeast < other.atLeast || (atLeast == other.atLeast && cost < other.cost);
        }
    };
    struct Layer {                               // all ways to place so many tasks
        std::vector<Step> open;                  // from which it has yet to go on
        std::vector<State> states;               // from which it went on
        std::unordered_map<Set, Frontier> known; // these, by what is undone
    };
    // What can be said of a state before it is known when the next task starts.
    struct View {
        std::vector<std::int16_t> earliest;    // start, by crew of each task
        std::vector<Window> rooms;             // by end
        std::vector<std::pair<int, int>> free; // limit of the prices, and from when on somebody is free for it
    };

    const SmallPlan& plan;
    const TimePrices& prices;
    const Refusals& refusals;
    std::vector<int> firstOf;   // by kind: the place of its people
    std::vector<int> telling;   // people whose times matter to others
    std::vector<int> firstCrew; // by task
    std::vector<int> tied;      // times in some order
    std::vector<Set> before;    // by task: those that start earlier in any case
    std::vector<Group> groups;  // by end

    Value limit = 0; // in fractions; cheaper than the cheapest schedule
    std::vector<Layer> layers;
    Value dropped = SmallPlan::impossible; // there was no room for states that cost so much at least

    std::size_t layersPriced = 0, stepsPriced = 0; // as the present prices are: these, and so many of the next one
    std::size_t width = 0;                         // of the present round
    int placed = 0;                                // tasks, in the present layer
    std::size_t position = 0;                      // the next state there from which the round goes on
    std::size_t until = 0;                         // so many states there are to be, at most
    View here, there;                              // of the present state, and of one with a task more
    std::vector<std::optional<Rest>> rests;        // of the present state, by time; only those that were asked for
    std::vector<int> asked;                        // these times

    void readPeople();
    void readGroups();
    std::optional<State> first() const;
    std::vector<SmallPlan::Window> cheapWindows() const;
    void beginLayer();
    void choose(long& work);
    void dropOthers();
    void keep(const State& state);
    bool priceAnew(long& work);
    void expand(int place, long& work);
    const Rest& restAt(const State& state, int time, long& work);
    int latestStart(const State& state, long& work);
    void add(Step step, const State& from, long& work);
    std::optional<State> after(const Step& step, const State& from) const;
    Value leastOf(const State& state);
    bool narrow(State& state, int task, int finish) const;
    bool take(State& state, int task, int duration) const;
    void complete(const State& state);
    int earliestStart(const State& state, int task, int crew) const;
    int latestUseful(const State& state, int task, int duration) const;
    Window roomOf(const State& state, int end) const;
    int earliestEnd(const State& state, int end) const;
    void look(const State& state, View& view) const;
    Rest restFrom(const State& state, const View& view, int time) const;
    void addPhase(int end, Window room, int time, Rest& rest) const;
    static Value dearerBy(const SmallPlan::End& end, Window own, Window other);
    bool covers(const State& a, const State& b) const;
    std::vector<Times> roomOf(const State& state) const;
};

} // namespace interval
