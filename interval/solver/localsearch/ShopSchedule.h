#pragma once
#include "interval/solver/core/Direction.h"
#include "interval/solver/localsearch/Network.h"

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

    Value length() const { return ways[forward][objective]; }
    Value start(int x) const { return ways[forward][x] - durations[x]; }
    int place(int x) const { return places[x]; } // in one order of all moments that respects everything

    int size() const { return origin; } // with the empty moments; those of the network come first
    int machineOf(int x) const { return machines[x]; }
    Value duration(int x) const { return durations[x]; }
    int before(int x, Direction d) const { return waits[d][x].machine; } // on the machine; there may be nobody
    Value way(int x, Direction d) const { return ways[d][x]; }           // the longest one, with the moment itself
    Value wayByLink(int x, Direction d) const { return ways[d][waits[d][x].link]; }
    bool isFirst(int x, Direction d) const { return ways[d][x] - durations[x] == ways[d][origin]; }

    // One of the longest ways from the beginning to the objective. `coins` decide between equal ones.
    void findPath(std::vector<int>& path, std::uint64_t coins) const;

    // The task goes right behind another one on its machine, in this direction. It can't if that one waits for it by
    // its link.
    bool canMove(int task, int target, Direction d);
    void move(int task, int target, Direction d);

private:
    struct Waits { // for whom; moments without a machine have two links
        int machine, link;
    };

    const int objective;
    int origin = 0, nobody = 0; // where time begins in each direction; the neighbour that isn't there
    bool overlaps = false;      // some link begins before its task ends
    std::vector<Value> durations, ways[2];
    std::vector<Waits> waits[2];
    std::vector<int> machines, order, places;
    std::vector<int> last; // on each machine
    std::vector<int> open; // for how many others a moment waits still
    std::vector<char> marked;
    std::vector<int> shifted;

    void tie(const Network& network);
    void sort();
    void join(int first, int second);
    void updateWays(int from, int to);
    void shiftOrder(int task, Direction d, int from, int to);
};

} // namespace interval
