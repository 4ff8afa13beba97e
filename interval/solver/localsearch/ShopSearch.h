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
    using Link = Network::Link;
    struct Task {                 // a moment with the task that starts there, if any
        Value head = 0, tail = 0; // longest ways: to its start, and from there to the end
        Value duration = 0, release = 0;
        Link before{}, after{};                  // the first link of each kind; most tasks have no other
        int machineBefore = 0, machineAfter = 0; // the neighbours there
        int machine = -1;
        bool moreBefore = false, moreAfter = false;
    };
    struct Schedule {
        Value length = 0;
        std::vector<Value> heads;
        std::vector<int> place;
    };
    struct Move { // on one machine, `first` before `second`
        int first = -1, second = -1;
        bool delays = true; // the first goes right behind the second; else the second right before the first
    };

    const int none; // the neighbour that isn't there; stands behind all tasks
    std::vector<Task> tasks;
    std::vector<Value> shortestStep; // to anything that waits for the task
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
    std::vector<Value> newHeads;
    std::vector<char> marked;
    Move bestMove, anyMove;
    Value bestValue = 0;
    int equallyGood = 0, possible = 0;

    Value length() const { return tasks[network.objective].head; }
    Value headByLinks(int x) const;
    Value tailByLinks(int x) const;
    Value endOf(int x) const { return tasks[x].head + tasks[x].duration; }

    void startByRule(int noise);
    void startFrom(const std::vector<Value>& starts, const std::vector<int>& ties);
    void sequenceMachines();
    void updateHeads(int from);
    void updateTails(int from);

    Schedule improveRound(Core& core, Value aim, long& work);
    bool step(Value record);
    void findPath();
    void tryBlock(std::span<const int> block, bool isFirst, bool isLast, Value record);
    void tryMove(const Move& move, Value record);
    bool keepsOrder(const Move& move) const;
    Value valueOf(const Move& move);
    void make(const Move& move);
    void shiftOrder(const Move& move);
    template <class Action>
    void forUndone(const Move& move, Action action) const;
    long& ban(int before, int after);
    bool isForbidden(const Move& move);
    void keep(const Schedule& schedule);
    bool isNear(const Schedule& a, const Schedule& b) const;
};

} // namespace interval
