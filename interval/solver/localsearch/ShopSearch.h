#pragma once
#include "interval/solver/localsearch/Random.h"
#include "interval/solver/localsearch/ScheduleSearch.h"

// Machines: finds short schedules by moving tasks along the critical path.
//
// The path that makes a schedule as long as it is has to be broken: it is cut into blocks, tasks that follow each other
// on one machine, and only moves to or from the ends of a block can help (E. Nowicki, C. Smutnicki; E. Balas,
// A. Vazacopoulos). Each move is valued by the tasks between its two places alone. The best one is made even if the
// schedule grows, and the orders it undid are forbidden for a while, else the search would run in a circle.
//
// A round ends when nothing was gained for some thousand moves. The first rounds start from a dispatching rule, later
// ones from between two good schedules: sorting all tasks by a mean of their starts keeps every order that both agree
// on. So the good ones are kept in a small pool, and apart: two that differ in few orders have nothing between them.
//
// Time runs in two directions: forward to the start of each task, and backward from the end to the same moment. So
// each rule is written once.
namespace interval {

class ShopSearch final : public ScheduleSearch {
public:
    static bool knows(const Network& network); // machines only, one for a task, no negative lags
    explicit ShopSearch(Network network);

    // A tree search needs a boolean for each pair of tasks on one machine.
    bool wantsTree() const override { return pairs <= 50'000; }

protected:
    bool searchRound(Core& core, Value aim, Value length, long& work) override;
    void take(const std::vector<Value>& schedule) override { given = schedule; }

private:
    enum Direction : int { forward = 0, backward = 1 };
    static constexpr Direction reverse(Direction d) { return d == forward ? backward : forward; }

    using Link = Network::Link;
    struct Task {      // a moment with the task that starts there, if any, seen in one direction
        Value way = 0; // the longest one from where time begins
        Value lag = Network::noWay;
        Value in = 0, out = 0; // from the task before on the machine it takes that one's `out` and this one's `in`
        int link;              // the moment that is `lag` before; most have no other
        int before;            // on the machine
        bool hasMore = false;  // links, in `more`
    };
    struct Schedule {
        Value length = 0;
        std::vector<Value> heads;
        std::vector<int> place;
    };
    struct Move { // in this direction, the task goes right behind another one on its machine
        int task = -1, target = -1;
        Direction direction = forward;
    };

    const int none; // stands for where time begins, and for the neighbour that isn't there
    std::vector<Task> tasks[2];
    std::vector<Value> duration;
    std::vector<int> machine;
    std::vector<std::vector<Link>> more[2];
    std::vector<Value> shortestStep; // to anything that waits for the moment
    std::vector<int> order, place;   // each task behind those it waits for
    std::vector<int> rank;           // place in the network's order
    std::vector<std::vector<int>> byMachine;
    Value earliestRelease = 0;
    double pairs = 0;
    Random random;

    std::vector<Schedule> pool;
    Schedule best;
    std::vector<Value> given; // a schedule of the tree search, to go on from
    long patience;
    int roundsWithoutGain = 0;

    long moves = 0;
    long visits = 0;        // of tasks, to count the work
    std::vector<long> bans; // until which move, by a hash of two tasks: the first before the second
    int shortestBan = 0, longestBan = 0;

    // Of the present move.
    std::vector<int> path, shifted;
    std::vector<Value> newWays;
    std::vector<char> marked;
    Move bestMove, anyMove;
    Value bestValue = 0;
    int equallyGood = 0, possible = 0;

    Value length() const { return tasks[forward][network.objective].way; }
    int behind(int task, Direction d) const { return tasks[reverse(d)][task].before; } // on the machine
    void addLink(Direction d, int task, Link link);
    Value wayByLinks(int task, Direction d) const;
    void join(int first, int second);

    void startByRule(int noise);
    void startFrom(const std::vector<Value>& starts, const std::vector<int>& ties);
    void sequenceMachines();
    void updateWays(Direction d, int from);

    Schedule improveRound(Core& core, Value aim, long& work);
    bool step(Value record);
    void findPath();
    void tryBlock(std::span<const int> block, bool isFirst, bool isLast, Value record);
    void tryMove(const Move& move, Value record);
    bool keepsOrder(const Move& move) const;
    Value valueOf(const Move& move, Value most);
    void make(const Move& move);
    void shiftOrder(const Move& move, int from, int to);
    template <class Action>
    void forUndone(const Move& move, Action action) const;
    long& ban(int before, int after);
    bool isForbidden(const Move& move);
    void keep(const Schedule& schedule);
    bool isNear(const Schedule& a, const Schedule& b) const;
};

} // namespace interval
