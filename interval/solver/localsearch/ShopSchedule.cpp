/*
 * Turns a network into a graph in which each moment has two slots for what it waits for and two
 * for what waits for it, and keeps the longest ways right while tasks change places on their
 * machines. The constructor ties the links once; `arrange` then sets the machine neighbours, sorts
 * all moments and computes every way. After that, `findPath`, `canMove` and `move` take turns, and
 * rely on `order` respecting whatever waits. `focus` narrows them to a range of places until the
 * next `arrange`.
 */
#include "interval/solver/localsearch/ShopSchedule.h"
#include <algorithm>

namespace interval {

namespace {

struct Edge {
    int ends[2]; // from, to
};

// Leaves no moment more edges at this end than it may have: two of them go on as one.
void joinEdges(std::vector<Edge>& edges, int end, std::vector<int>& machines) {
    std::vector<std::vector<int>> all(machines.size());
    for (std::size_t i = 0; i < edges.size(); ++i) all[edges[i].ends[end]].push_back(static_cast<int>(i));
    for (std::size_t x = 0; x < all.size(); ++x) {
        const std::size_t most = machines[x] < 0 ? 2 : 1;
        // Three links a, b, c at a task: a and b go to one joint, whose edge r is appended; then c
        // and r go to a second joint, and a single edge is left. That keeps the other slot of the
        // task free for its neighbour on the machine. A joint has two edges at this end and one at
        // the other, so it needs no look itself.
        for (std::size_t next = 0; all[x].size() - next > most; next += 2) {
            const int joint = static_cast<int>(machines.size());
            machines.push_back(-1);
            for (std::size_t i : {next, next + 1}) edges[all[x][i]].ends[end] = joint;
            all[x].push_back(static_cast<int>(edges.size()));
            Edge rest;
            rest.ends[end] = static_cast<int>(x);
            rest.ends[1 - end] = joint;
            edges.push_back(rest);
        }
    }
}

} // namespace

bool ShopSchedule::knows(const Network& network) {
    for (int i = 0; i < network.size(); ++i) {
        const auto uses = network.uses(i);
        if (uses.size() > 1) return false;
        if (!uses.empty() && (uses[0].delay != 0 || network.capacities[uses[0].resource] != 1)) return false;
        // As no lag is negative, a pause that leads back in time never ends before its task
        // starts.
        for (const Network::Link& link : network.after(i))
            if (link.lag < 0) return false;
    }
    return true;
}

ShopSchedule::ShopSchedule(const Network& network) : objective(network.objective), last(network.capacities.size()) {
    durations.assign(network.size(), 0);
    machines.assign(network.size(), -1);
    for (int i = 0; i < network.size(); ++i)
        for (const Network::Use& use : network.uses(i)) {
            machines[i] = use.resource;
            durations[i] = use.duration;
        }
    tie(network);
    order.resize(origin);
    places.resize(origin + 2, -1);
    path.resize(origin);
    open.resize(origin + 2);
    marked.resize(origin + 2);
}

void ShopSchedule::tie(const Network& network) {
    const Value begin = *std::min_element(network.release.begin(), network.release.end());
    std::vector<Edge> edges;
    // Only good before `joinEdges`, which adds to `machines` but not to `durations`: after it, one
    // index would no longer fit both.
    const auto pause = [&](Value duration) {
        durations.push_back(duration);
        machines.push_back(-1);
        return static_cast<int>(machines.size()) - 1;
    };
    for (int i = 0; i < network.size(); ++i) {
        Value earliest = begin;
        for (const auto& [from, lag] : network.before(i)) {
            earliest = std::max(earliest, network.heads[from] + lag);
            // A lag of 8 behind a task of 5 needs a pause of 3, a lag of 5 needs none, and a lag
            // of 3 needs one of -2.
            const Value rest = lag - durations[from];
            overlaps = overlaps || rest < 0;
            const int end = rest == 0 ? from : pause(rest);
            if (end != from) edges.push_back({{from, end}});
            edges.push_back({{end, i}});
        }
        // This pause has nothing before it, so it starts at `begin`: a release of 12 with `begin`
        // at 2 makes it 10 long.
        if (earliest < network.release[i]) edges.push_back({{pause(network.release[i] - begin), i}});
    }
    for (int end : {0, 1}) joinEdges(edges, end, machines);

    origin = static_cast<int>(machines.size());
    nobody = origin + 1;
    durations.resize(origin + 2);
    machines.resize(origin + 2, -1);
    for (Direction d : {forward, backward}) {
        ways[d].assign(origin + 2, Network::noWay);
        waits[d].assign(origin + 2, {nobody, nobody});
    }
    ways[forward][origin] = begin;
    ways[backward][origin] = 0;
    // The first link takes the slot `link`, a second one the slot `machine`. For a task on a
    // machine `joinEdges` has ruled out a second one, which `join` would overwrite.
    const auto wait = [this](int x, int other, Direction d) {
        Waits& all = waits[d][x];
        (all.link == nobody ? all.link : all.machine) = other;
    };
    for (const auto& [ends] : edges) {
        wait(ends[1], ends[0], forward);
        wait(ends[0], ends[1], backward);
    }
    for (int x = 0; x < origin; ++x)
        if (waits[forward][x].link == nobody) wait(x, origin, forward);
    // The way back starts at the objective. Forward, the objective is what `origin` waits for, so
    // the exit to `origin` measures how long the whole takes.
    wait(objective, origin, backward);
    waits[forward][origin].link = objective;
}

// The chains of the machines are built anew, so `tasks` may be the whole of `inOrder()`, too:
// moments without a machine are skipped. The order must not contradict the links, or `sort` would
// meet a circle and leave moments out.
void ShopSchedule::arrange(const std::vector<int>& tasks) {
    std::fill(last.begin(), last.end(), nobody);
    for (int x : tasks) {
        if (machines[x] < 0) continue;
        int& before = last[machines[x]];
        join(before, x);
        before = x;
    }
    for (int x : last) join(x, nobody);
    sort();
    focusBegin = 0;
    focusEnd = origin;
    findExits();
    updateWays(0, origin - 1);
}

// `order` is its own queue: what waits for nothing more is appended, and the loop reads on until
// it catches up. If the neighbour on the machine is the link as well, it is counted twice in
// `open` and taken off twice.
void ShopSchedule::sort() {
    int sorted = 0;
    const auto arrive = [&](int x) {
        places[x] = sorted;
        order[sorted++] = x;
    };
    for (int x = 0; x < origin; ++x) {
        const auto [machine, link] = waits[forward][x];
        open[x] = (machine < origin) + (link < origin);
        if (open[x] == 0) arrive(x);
    }
    for (int i = 0; i < sorted; ++i) {
        const auto [machine, link] = waits[backward][order[i]];
        for (int x : {machine, link})
            if (x < origin && --open[x] == 0) arrive(x);
    }
}

void ShopSchedule::focus(const std::vector<int>& tasks) {
    if (tasks.empty()) return;
    const auto isEarlier = [this](int a, int b) { return start(a) < start(b); };
    const auto [first, last] = std::minmax_element(tasks.begin(), tasks.end(), isEarlier);
    const Value more = length() / 20, begin = start(*first) - more, end = start(*last) + more;
    sortByStart();
    // Once sorted by start, the stretch can be bounded by two places. A move in it changes no
    // forward way before it and no backward way behind it, and `findLength` needs no others from
    // outside.
    focusBegin = focusEnd = 0;
    for (int x : order) {
        focusBegin += start(x) < begin;
        focusEnd += start(x) <= end;
    }
    findExits();
    findLength();
}

// What begins at the same time keeps its order. A pause that leads back in time comes before the moment it leads to.
void ShopSchedule::sortByStart() {
    const auto begin = [this](int x) { return std::min(start(x), ways[forward][x]); };
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return begin(a) < begin(b); });
    for (int i = 0; i < origin; ++i) places[order[i]] = i;
}

// A way to the end crosses just once from a place before `focusEnd` to a later one or to `origin`,
// so the longest way over these crossings is the length. An exit names only where it leads: a move
// may put another task in front of it, which `comesFrom` then looks up.
void ShopSchedule::findExits() {
    exits.clear();
    const auto add = [this](Exit exit) {
        const int from = comesFrom(exit);
        if (from != nobody && places[from] < focusEnd) exits.push_back(exit);
    };
    for (int i = focusEnd; i < origin; ++i)
        for (bool byMachine : {true, false}) add({order[i], byMachine});
    add({origin, false});
}

int ShopSchedule::comesFrom(const Exit& exit) const {
    const Waits& all = waits[forward][exit.to];
    return exit.byMachine ? all.machine : all.link;
}

void ShopSchedule::findLength() {
    longest = Network::noWay;
    for (const Exit& exit : exits) {
        const Value length = ways[forward][comesFrom(exit)] + ways[backward][exit.to];
        if (length <= longest) continue;
        longest = length;
        longestExit = exit;
    }
}

// On the machine.
void ShopSchedule::join(int first, int second) {
    if (first != nobody) waits[backward][first].machine = second;
    if (second != nobody) waits[forward][second].machine = first;
}

// Forward from one place on, backward from another: side by side, since each pass waits for what it has just written.
void ShopSchedule::updateWays(int from, int to) {
    const auto pass = [this](Direction d) {
        return [time = durations.data(), all = waits[d].data(), way = ways[d].data()](unsigned x) {
            const auto machine = static_cast<unsigned>(all[x].machine), link = static_cast<unsigned>(all[x].link);
            way[x] = std::max(way[machine], way[link]) + time[x];
        };
    };
    const auto forth = pass(forward), back = pass(backward);
    const int* all = order.data();
    const int together = std::min(focusEnd - from, to + 1 - focusBegin);
#pragma GCC unroll 4
    for (int i = 0; i < together; ++i) {
        forth(all[from + i]);
        back(all[to - i]);
    }
#pragma GCC unroll 4
    for (int i = from + together; i < focusEnd; ++i) forth(all[i]);
#pragma GCC unroll 4
    for (int i = to - together; i >= focusBegin; --i) back(all[i]);
    findLength();
}

std::span<const ShopSchedule::Stop> ShopSchedule::findPath(std::uint64_t coins) {
    const Value *forth = ways[forward].data(), *back = ways[backward].data();
    Stop *const end = path.data() + path.size(), *stop = end;
    int x = comesFrom(longestExit), next = -1;
    bool byMachine = false;
    for (; places[x] >= focusBegin; coins = std::rotr(coins, 1)) {
        const Waits before = waits[forward][x], after = waits[backward][x];
        const Value duration = durations[x], way = forth[x] - duration, rest = back[x] - duration;
        const Value byNeighbour = forth[before.machine], byLink = forth[before.link];
        *--stop = {.task = x,
                   .leadsOn = after.machine == next && machines[x] >= 0,
                   .isFirst = {way == forth[origin], rest == back[origin]},
                   .duration = duration,
                   .way = {forth[x], back[x]},
                   .byMachine = {byNeighbour, back[after.machine]},
                   .byLink = {byLink, back[after.link]}};
        // The way came by the link unless that one is too short. If both are long enough, the
        // lowest coin decides, and the rotation brings up another coin for the next stop.
        byMachine = byLink != way || (byNeighbour == way && (coins & 1));
        next = x;
        if (byMachine)
            x = before.machine;
        else
            x = before.link;
    }
    if (stop != end) {
        stop->isFirst[forward] |= byMachine;
        end[-1].isFirst[backward] |= longestExit.byMachine;
    }
    return {stop, end};
}

bool ShopSchedule::canMove(int task, int target, Direction d) {
    const Direction back = reverse(d);
    // What waits for the task by its link. If a chain leads from there to the target, the move
    // would close a circle.
    const int first = waits[back][task].link;
    if (first >= origin) return true;
    if (first == target) return false;
    // A way from there to the target would be longer than the one from the target on.
    if (!overlaps && ways[back][first] - durations[first] < ways[back][target]) return true;
    const int step = d == forward ? 1 : -1, from = places[first], end = places[target] + step;
    if ((end - from) * step <= 0) return true;
    marked[first] = true;
    for (int i = from + step; i != end; i += step) {
        const auto [machine, link] = waits[d][order[i]];
        marked[order[i]] = marked[machine] || marked[link];
    }
    const bool waiting = marked[target];
    for (int i = from; i != end; i += step) marked[order[i]] = false;
    return !waiting;
}

void ShopSchedule::move(int task, int target, Direction d) {
    const int from = places[task], to = places[target];
    const auto joinAlong = [&](int a, int b) { d == forward ? join(a, b) : join(b, a); };
    // The task is taken out first, then put between the target and its follower, which has to be
    // read before the last join overwrites it.
    joinAlong(waits[d][task].machine, waits[reverse(d)][task].machine);
    joinAlong(task, waits[reverse(d)][target].machine);
    joinAlong(target, task);
    // This needs the new neighbours: by the old ones, the follower of the task would still wait
    // for it and be moved along.
    shiftOrder(task, d, from, to);
    updateWays(std::min(from, to), std::max(from, to));
}

// Between the two places, what waits for the task moves behind the target with it.
void ShopSchedule::shiftOrder(int task, Direction d, int from, int to) {
    const int step = d == forward ? 1 : -1;
    int next = from;
    const auto put = [&](int x) {
        order[next] = x;
        places[x] = next;
        next += step;
    };
    // From T a b U, where only a waits for T by its link, comes b U T a.
    shifted.assign(1, task);
    marked[task] = true;
    for (int i = from + step; i != to + step; i += step) {
        const int x = order[i];
        const auto [machine, link] = waits[d][x];
        if (!marked[machine] && !marked[link]) {
            put(x);
            continue;
        }
        marked[x] = true;
        shifted.push_back(x);
    }
    for (int x : shifted) {
        marked[x] = false;
        put(x);
    }
}

} // namespace interval
