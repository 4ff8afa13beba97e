#pragma once
#include "interval/solver/core/Direction.h"
#include "interval/solver/localsearch/Network.h"
#include <span>

// A schedule for machines: the order of the tasks on each, and the longest ways that follow from it.
//
// A search changes nearly all of these ways with each move, so they have to be simple. Each moment waits for two others
// at most, and at most two wait for it: for a task these are its neighbour on the machine and one link. What has more
// links, or waits longer than a task takes, is tied by empty moments made for it.
//
// Ways lead forward from the beginning to the end of each moment, and backward from the end of all to its start.
namespace interval {

class ShopSchedule {
public:
    static bool knows(const Network& network); // machines only, one for a task, no negative lags
    explicit ShopSchedule(const Network& network);

    // Lines the tasks up on their machines, in an order that respects all links.
    void arrange(const std::vector<int>& tasks);

    // Until the next `arrange`, only what starts at about the time of these tasks is moved, and only its ways are kept
    // right: so a move takes half as long. The length is right all the same.
    void focus(const std::vector<int>& tasks);

    Value length() const { return longest; }
    Value start(int x) const { return ways[forward][x] - durations[x]; }
    const std::vector<int>& inOrder() const { return order; } // all moments, so that everything is respected
    int place(int x) const { return places[x]; }              // in that order

    int size() const { return origin; } // with the empty moments; those of the network come first
    int sizeInFocus() const { return focusEnd - focusBegin; }
    int machineOf(int x) const { return machines[x]; }

    struct Stop {
        int task;
        bool leadsOn;    // the next stop is its neighbour on the machine
        bool isFirst[2]; // on the way, or behind a neighbour on the machine that is out of focus
        Value duration;
        Value way[2];                  // with the task itself
        Value byMachine[2], byLink[2]; // those that lead to it
    };
    // One of the longest ways from the beginning to the objective, as far as it is in focus; `coins` decide between
    // equal ones. What it returns is good until the next path.
    std::span<const Stop> findPath(std::uint64_t coins);

    // The task goes right behind another one on its machine, in this direction. It can't if that one waits for it by
    // its link.
    bool canMove(int task, int target, Direction d);
    void move(int task, int target, Direction d);

private:
    struct Waits { // for whom; moments without a machine have two links
        int machine, link;
    };
    struct Exit { // a way out of focus, to a later moment
        int to;
        bool byMachine;
    };

    const int objective;
    int origin = 0, nobody = 0; // where time begins in each direction; the neighbour that isn't there
    bool overlaps = false;      // some link begins before its task ends
    std::vector<Value> durations, ways[2];
    std::vector<Waits> waits[2];
    std::vector<int> machines, order, places;
    std::vector<int> last; // on each machine

    int focusBegin = 0, focusEnd = 0; // places
    std::vector<Exit> exits;          // all
    Exit longestExit{};               // the longest way leads through it
    Value longest = 0;
    std::vector<Stop> path; // filled from behind

    std::vector<int> open; // for how many others a moment waits still
    std::vector<char> marked;
    std::vector<int> shifted;

    void tie(const Network& network);
    void sort();
    void join(int first, int second);
    void updateWays(int from, int to);
    void sortByStart();
    void findExits();
    void findLength();
    int comesFrom(const Exit& exit) const;
    void shiftOrder(int task, Direction d, int from, int to);
};

} // namespace interval
