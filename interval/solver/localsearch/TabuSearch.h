#pragma once
#include "interval/solver/localsearch/Random.h"
#include "interval/solver/localsearch/ShopSchedule.h"

// Shortens a schedule for machines by moving tasks along its critical path.
//
// The path that makes a schedule as long as it is has to be broken: it is cut into blocks, tasks that follow each other
// on one machine, and only moves to or from the ends of a block can help (E. Nowicki, C. Smutnicki; E. Balas,
// A. Vazacopoulos; C. Zhang and others). Each move is valued by the tasks between its two places alone. The best one is
// made even if the schedule grows, and the orders it undid are forbidden for a while, else the search would run in a
// circle (F. Glover).
namespace interval {

class TabuSearch {
public:
    explicit TabuSearch(const Network& network);

    ShopSchedule schedule;

    // Makes the best move that isn't forbidden, or any that leads below the record; false: no move is possible.
    bool step(Value record);

    long moves() const { return made; }
    long work = 0; // done so far, in steps of LocalSearch::improve

private:
    using Stop = ShopSchedule::Stop;
    struct Move { // from one place in the path to another
        int from = -1, to = -1;
    };

    std::span<const Stop> path;
    std::vector<Value> newWays;
    Move best;
    Value bestValue = 0;
    int equallyGood = 0;

    long made = 0;
    std::vector<long> bans; // until which move, by two tasks of a machine: the first before the second
    std::vector<int> rankOnMachine;
    int mostOnMachine = 0, shortestBan = 0, longestBan = 0;
    Random random;

    void choose(Value record);
    void tryBlock(int front, int back, Value record);
    template <Direction d>
    void tryMove(int from, int to, Value record);
    template <Direction d>
    Value valueOf(int from, int to);
    void make(const Move& move);
    long& ban(int before, int after);
    template <class Action>
    void forUndone(const Move& move, Action action);
    bool isForbidden(const Move& move);
};

} // namespace interval
