#include "interval/solver/localsearch/ShopSearch.h"
#include <algorithm>
#include <numeric>

namespace interval {

namespace {
constexpr std::size_t poolSize = 8;
constexpr long firstPatience = 1000, mostPatience = 3000; // moves without gain that end a round
constexpr int familyRounds = 24;                          // without gain: the pool has become one family
constexpr int ruleNoise = 50;                             // percent
constexpr int banBits = 16;
constexpr std::size_t longBlock = 64; // tasks: beyond, only an even sample of the moves is looked at
constexpr long stopCheck = 64;        // moves
} // namespace

bool ShopSearch::knows(const Network& network) {
    for (int i = 0; i < network.size(); ++i) {
        const auto uses = network.uses(i);
        if (uses.size() > 1) return false;
        if (!uses.empty() && (uses[0].delay != 0 || network.capacities[uses[0].resource] != 1)) return false;
        for (const Link& link : network.after(i))
            if (link.lag < 0) return false;
    }
    return true;
}

ShopSearch::ShopSearch(Network all)
    : ScheduleSearch(std::move(all)),
      none(network.size()),
      duration(none + 1),
      machine(none + 1, -1),
      shortestStep(none, valueLimit),
      place(none),
      rank(none),
      byMachine(network.capacities.size()),
      earliestRelease(*std::min_element(network.release.begin(), network.release.end())),
      patience(firstPatience),
      bans(std::size_t{1} << banBits),
      marked(none + 1) {
    for (Direction d : {forward, backward}) {
        tasks[d].assign(none + 1, Task{0, Network::noWay, 0, 0, none, none, false});
        tasks[d][none].out = Network::noWay;
        more[d].resize(none + 1);
    }
    std::vector<int> load(network.capacities.size());
    for (int i = 0; i < none; ++i) {
        rank[network.order[i]] = i;
        Value implied = Network::noWay;
        for (const Link& link : network.before(i)) {
            implied = std::max(implied, network.heads[link.moment] + link.lag);
            addLink(forward, i, link);
        }
        if (implied < network.release[i]) addLink(forward, i, {none, network.release[i]});
        for (const Link& link : network.after(i)) {
            addLink(backward, i, link);
            shortestStep[i] = std::min(shortestStep[i], link.lag);
        }
        if (i == network.objective) addLink(backward, i, {none, 0});
        if (network.uses(i).empty()) continue;
        const Network::Use& use = network.uses(i)[0];
        machine[i] = use.resource;
        duration[i] = tasks[forward][i].out = tasks[backward][i].in = use.duration;
        shortestStep[i] = std::min(shortestStep[i], use.duration);
        pairs += load[use.resource]++;
        byMachine[use.resource].push_back(i);
    }

    const int machines = static_cast<int>(load.size());
    const int perMachine = std::accumulate(load.begin(), load.end(), 0) / machines;
    shortestBan = 4 + perMachine / machines;
    longestBan = shortestBan * (perMachine <= 2 * machines ? 14 : 15) / 10 + 1;
}

void ShopSearch::addLink(Direction d, int task, Link link) {
    Task& t = tasks[d][task];
    if (t.lag > Network::noWay) {
        t.hasMore = true;
        more[d][task].push_back(link);
        return;
    }
    t.link = link.moment;
    t.lag = link.lag;
}

bool ShopSearch::searchRound(Core& core, Value aim, Value length, long& work) {
    if (!given.empty()) {
        startFrom(given, rank);
        given.clear();
    } else if (pool.size() < poolSize) {
        startByRule(pool.empty() ? 0 : ruleNoise);
    } else {
        const int a = random.below(poolSize), other = random.below(poolSize - 1), b = other + (other >= a);
        const Value weight = 2 + random.below(2);
        std::vector<Value> between(none);
        for (int i = 0; i < none; ++i) between[i] = pool[a].heads[i] * weight + pool[b].heads[i] * (8 - weight);
        startFrom(between, pool[a].place);
    }
    const Schedule found = improveRound(core, aim, work);
    patience = std::min(mostPatience, patience * 3 / 2);
    keep(found);
    if (found.length >= length) return false;
    moments = found.heads;
    return true;
}

void ShopSearch::keep(const Schedule& schedule) {
    if (best.heads.empty() || schedule.length < best.length) best = schedule;
    ++roundsWithoutGain;
    const auto isShorter = [](const Schedule& a, const Schedule& b) { return a.length < b.length; };
    const auto near =
        std::find_if(pool.begin(), pool.end(), [&](const Schedule& known) { return isNear(schedule, known); });
    if (near == pool.end() && pool.size() < poolSize) {
        pool.push_back(schedule);
        roundsWithoutGain = 0;
    } else {
        Schedule& rival = near != pool.end() ? *near : *std::max_element(pool.begin(), pool.end(), isShorter);
        if (isShorter(schedule, rival)) roundsWithoutGain = 0;
        if (!isShorter(rival, schedule)) rival = schedule;
    }
    if (roundsWithoutGain <= familyRounds) return;
    roundsWithoutGain = 0;
    pool.assign(1, best);
}

// Whether they agree on nearly all orders of two tasks on one machine. Of many tasks, each is compared with some.
bool ShopSearch::isNear(const Schedule& a, const Schedule& b) const {
    constexpr double leastShare = 0.02; // of the orders, that have to differ
    constexpr std::size_t mostCompared = 32;
    int compared = 0, different = 0;
    for (const std::vector<int>& machine : byMachine)
        for (std::size_t i = 0; i < machine.size(); ++i)
            for (std::size_t k = i + 1; k < std::min(machine.size(), i + mostCompared); ++k) {
                const int x = machine[i], y = machine[k];
                ++compared;
                different += (a.place[x] < a.place[y]) != (b.place[x] < b.place[y]);
            }
    return different <= leastShare * compared;
}

// ---- first schedules

// The task that could end first decides which machine goes on; among those that compete for it there, the one with the
// longest way to go is taken (B. Giffler, G. L. Thompson).
void ShopSearch::startByRule(int noise) {
    const std::size_t machines = network.capacities.size();
    std::vector<std::vector<int>> ready(machines);
    std::vector<Value> freeFrom(machines, Network::noWay), firstEnd(machines, valueLimit), start = network.release;
    std::vector<int> open(none), free;
    const auto endAt = [&](int x) { return std::max(start[x], freeFrom[machine[x]]) + duration[x]; };
    const auto arrive = [&](int x) {
        if (machine[x] < 0) return free.push_back(x);
        ready[machine[x]].push_back(x);
        firstEnd[machine[x]] = std::min(firstEnd[machine[x]], endAt(x));
    };
    const auto put = [&](int x) {
        order.push_back(x);
        for (const Link& link : network.after(x)) {
            start[link.moment] = std::max(start[link.moment], start[x] + link.lag);
            if (--open[link.moment] == 0) arrive(link.moment);
        }
    };
    order.clear();
    for (int i = 0; i < none; ++i)
        if ((open[i] = static_cast<int>(network.before(i).size())) == 0) arrive(i);
    while (static_cast<int>(order.size()) < none) {
        if (!free.empty()) {
            const int x = free.back();
            free.pop_back();
            put(x);
            continue;
        }
        const std::size_t m = std::min_element(firstEnd.begin(), firstEnd.end()) - firstEnd.begin();
        std::size_t next = 0;
        double longest = -1;
        for (std::size_t k = 0; k < ready[m].size(); ++k) {
            const int x = ready[m][k];
            if (std::max(start[x], freeFrom[m]) >= firstEnd[m] && duration[x] > 0) continue;
            const double way =
                static_cast<double>(std::max<Value>(network.tails[x], 0)) * (1 + noise * random.below(100) / 10000.0);
            if (way <= longest) continue;
            longest = way;
            next = k;
        }
        const int x = ready[m][next];
        ready[m][next] = ready[m].back();
        ready[m].pop_back();
        start[x] = std::max(start[x], freeFrom[m]);
        freeFrom[m] = start[x] + duration[x];
        firstEnd[m] = valueLimit;
        for (int other : ready[m]) firstEnd[m] = std::min(firstEnd[m], endAt(other));
        put(x);
    }
    sequenceMachines();
}

void ShopSearch::startFrom(const std::vector<Value>& starts, const std::vector<int>& ties) {
    order.resize(none);
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(),
              [&](int a, int b) { return starts[a] != starts[b] ? starts[a] < starts[b] : ties[a] < ties[b]; });
    sequenceMachines();
}

void ShopSearch::sequenceMachines() {
    std::vector<int> last(network.capacities.size(), none);
    for (int i = 0; i < none; ++i) {
        const int x = order[i];
        place[x] = i;
        if (machine[x] < 0) continue;
        int& before = last[machine[x]];
        join(before, x);
        before = x;
    }
    for (int x : last) join(x, none);
    updateWays(forward, 0);
    updateWays(backward, none - 1);
}

// On the machine.
void ShopSearch::join(int first, int second) {
    if (first != none) tasks[backward][first].before = second;
    if (second != none) tasks[forward][second].before = first;
}

// ---- longest ways

inline Value ShopSearch::wayByLinks(int task, Direction d) const {
    const Task* side = tasks[d].data();
    const Task& t = side[task];
    Value way = side[t.link].way + t.lag;
    if (t.hasMore)
        for (const Link& link : more[d][task]) way = std::max(way, side[link.moment].way + link.lag);
    return way;
}

void ShopSearch::updateWays(Direction d, int from) {
    Task* side = tasks[d].data();
    const int step = d == forward ? 1 : -1, end = d == forward ? none : -1;
    visits += std::abs(end - from);
    for (int i = from; i != end; i += step) {
        Task& task = side[order[i]];
        const Task& before = side[task.before];
        Value way = std::max(side[task.link].way + task.lag, before.way + before.out + task.in);
        if (task.hasMore) way = std::max(way, wayByLinks(order[i], d));
        task.way = way;
    }
}

// ---- one round

ShopSearch::Schedule ShopSearch::improveRound(Core& core, Value aim, long& work) {
    const auto save = [this] {
        Schedule schedule{length(), std::vector<Value>(none), place};
        for (int i = 0; i < none; ++i) schedule.heads[i] = tasks[forward][i].way;
        return schedule;
    };
    Schedule record = save();
    long lastGain = moves;
    work -= 10L * none;
    while (moves - lastGain < patience && record.length > aim) {
        if (moves % stopCheck == 0 && core.stopped()) break;
        if (!step(record.length)) break;
        work -= visits / 2;
        visits = 0;
        if (length() >= record.length) continue;
        record = save();
        lastGain = moves;
    }
    return record;
}

// Makes the best move that isn't forbidden; false: no move is possible.
bool ShopSearch::step(Value record) {
    ++moves;
    findPath();
    bestMove = anyMove = {};
    equallyGood = possible = 0;
    for (std::size_t i = 0; i < path.size();) {
        const int first = path[i];
        std::size_t end = i + 1;
        while (end < path.size() && machine[first] >= 0 && behind(path[end - 1], forward) == path[end]) ++end;
        const int last = path[end - 1];
        if (end - i > 1)
            tryBlock({&path[i], end - i}, tasks[forward][first].way == earliestRelease,
                     tasks[backward][last].way == duration[last], record);
        i = end;
    }
    if (possible == 0) return false;
    make(bestMove.task < 0 ? anyMove : bestMove);
    return true;
}

// One of the longest ways from the beginning to the objective.
void ShopSearch::findPath() {
    path.clear();
    const Task* side = tasks[forward].data();
    for (int x = network.objective; x != none;) {
        path.push_back(x);
        const Task& task = side[x];
        int ways = 0, next = none;
        const auto consider = [&](int before, Value way) {
            if (way == task.way && (++ways == 1 || random.oneIn(ways))) next = before;
        };
        consider(task.before, side[task.before].way + side[task.before].out);
        consider(task.link, side[task.link].way + task.lag);
        if (task.hasMore)
            for (const Link& link : more[forward][x]) consider(link.moment, side[link.moment].way + link.lag);
        x = next;
    }
    std::reverse(path.begin(), path.end());
    visits += 4 * static_cast<long>(path.size());
}

// A block that starts the path as early as can be is no shorter with another first task, nor one at its end with
// another last one.
void ShopSearch::tryBlock(std::span<const int> block, bool isFirst, bool isLast, Value record) {
    const std::size_t size = block.size();
    const int front = block[0], back = block[size - 1];
    if (size == 2) {
        if (!isFirst || !isLast) tryMove({front, back, forward}, record);
        return;
    }
    const std::size_t stride = size > longBlock ? size / longBlock + 1 : 1;
    const std::size_t start = stride > 1 ? random.below(static_cast<int>(stride)) : 0;
    for (std::size_t i = start; i < size; i += stride) {
        const int x = block[i];
        if (!isLast && x != back) {
            tryMove({x, back, forward}, record);
            if (x != front) tryMove({back, x, backward}, record);
        }
        if (!isFirst && x != front) {
            tryMove({x, front, backward}, record);
            if (x != back) tryMove({front, x, forward}, record);
        }
    }
}

void ShopSearch::tryMove(const Move& move, Value record) {
    if (!keepsOrder(move)) return;
    if (random.oneIn(++possible)) anyMove = move;
    const Value value = valueOf(move, bestMove.task >= 0 ? bestValue : valueLimit);
    if (bestMove.task >= 0 && value > bestValue) return;
    if (value >= record && isForbidden(move)) return;
    if (bestMove.task < 0 || value < bestValue) equallyGood = 0;
    bestValue = value;
    if (++equallyGood == 1 || random.oneIn(equallyGood)) bestMove = move;
}

// Surely closes no circle: there is no way from what waits for the task to the target, as it would be too long.
bool ShopSearch::keepsOrder(const Move& move) const {
    const Direction back = reverse(move.direction);
    const Task* side = tasks[back].data();
    const Value way = side[move.target].way;
    const auto isApart = [&](int waiting) {
        const int earlier = move.direction == forward ? waiting : move.target;
        return waiting == none || (waiting != move.target && side[waiting].way < way + shortestStep[earlier]);
    };
    const Task& task = side[move.task];
    if (!isApart(task.link)) return false;
    if (task.hasMore)
        for (const Link& link : more[back][move.task])
            if (!isApart(link.moment)) return false;
    return true;
}

// The longest way through the tasks between the two places, as all others stand now.
Value ShopSearch::valueOf(const Move& move, Value most) {
    const auto [task, target, d] = move;
    const Direction back = reverse(d);
    const Task *side = tasks[d].data(), *other = tasks[back].data();
    const int before = side[task].before, behind = other[target].before;
    Value way = side[before].way + side[before].out;
    newWays.clear();
    const auto go = [&](int x) {
        const Value here = std::max(wayByLinks(x, d), way + side[x].in);
        newWays.push_back(here);
        way = here + side[x].out;
    };
    for (int x = other[task].before; x != behind; x = other[x].before) go(x);
    go(task);

    Value longest = Network::noWay;
    way = other[behind].way + other[behind].out;
    const auto comeBack = [&](int x) {
        const Value here = std::max(wayByLinks(x, back), way + other[x].in);
        longest = std::max(longest, newWays.back() + here);
        newWays.pop_back();
        way = here + other[x].out;
        visits += 2;
    };
    comeBack(task);
    for (int x = target; x != task && longest <= most; x = side[x].before) comeBack(x);
    return longest;
}

// ---- forbidden orders

inline long& ShopSearch::ban(int before, int after) {
    const std::uint32_t hash =
        static_cast<std::uint32_t>(before) * 0x9E3779B1u ^ static_cast<std::uint32_t>(after) * 0x85EBCA77u;
    return bans[hash >> (32 - banBits)];
}

// All pairs (a, b) whose order the move turns round: a was before b.
template <class Action>
void ShopSearch::forUndone(const Move& move, Action action) const {
    const auto [task, target, d] = move;
    for (int x = target; x != task; x = tasks[d][x].before) d == forward ? action(task, x) : action(x, task);
}

bool ShopSearch::isForbidden(const Move& move) {
    bool forbidden = false;
    forUndone(move, [&](int a, int b) { forbidden = forbidden || ban(b, a) > moves; });
    return forbidden;
}

// ---- making a move

void ShopSearch::make(const Move& move) {
    const long until = moves + shortestBan + random.below(longestBan - shortestBan + 1);
    forUndone(move, [&](int a, int b) { ban(a, b) = until; });
    const auto [task, target, d] = move;
    const int from = place[task], to = place[target];
    const auto joinAlong = [&](int a, int b) { d == forward ? join(a, b) : join(b, a); };
    joinAlong(tasks[d][task].before, behind(task, d));
    joinAlong(task, behind(target, d));
    joinAlong(target, task);
    shiftOrder(move, from, to);
    updateWays(d, from);
    updateWays(reverse(d), to);
}

// Between the two places, what depends on the task moves behind the target with it.
void ShopSearch::shiftOrder(const Move& move, int from, int to) {
    const Direction d = move.direction;
    const int step = d == forward ? 1 : -1;
    const Task* side = tasks[d].data();
    shifted.assign(1, move.task);
    marked[move.task] = true;
    int next = from;
    const auto put = [&](int x) {
        order[next] = x;
        place[x] = next;
        next += step;
    };
    for (int i = from + step; i != to + step; i += step) {
        const int x = order[i];
        bool depends = marked[side[x].before] || marked[side[x].link];
        if (side[x].hasMore)
            for (const Link& link : more[d][x]) depends = depends || marked[link.moment];
        if (!depends) {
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
