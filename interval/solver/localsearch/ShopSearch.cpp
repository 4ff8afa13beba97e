#include "interval/solver/localsearch/ShopSearch.h"
#include <algorithm>
#include <numeric>

namespace interval {

namespace {
constexpr std::size_t poolSize = 8;
constexpr long firstPatience = 1000, mostPatience = 3000; // moves without gain that end a round
constexpr int familyRounds = 24;                          // without gain: the pool has become one family
constexpr int ruleNoise = 60;                             // percent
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
      tasks(none + 1),
      shortestStep(none, valueLimit),
      place(none),
      rank(none),
      byMachine(network.capacities.size()),
      earliestRelease(*std::min_element(network.release.begin(), network.release.end())),
      patience(firstPatience),
      bans(std::size_t{1} << banBits),
      marked(none + 1) {
    std::vector<int> load(network.capacities.size());
    for (int i = 0; i < none; ++i) {
        Task& task = tasks[i];
        const auto before = network.before(i), after = network.after(i);
        task.release = network.release[i];
        task.before = before.empty() ? Link{none, 0} : before[0];
        task.after = after.empty() ? Link{none, 0} : after[0];
        task.moreBefore = before.size() > 1;
        task.moreAfter = after.size() > 1;
        for (const Link& link : after) shortestStep[i] = std::min(shortestStep[i], link.lag);
        rank[network.order[i]] = i;
        if (network.uses(i).empty()) continue;
        const Network::Use& use = network.uses(i)[0];
        task.machine = use.resource;
        task.duration = use.duration;
        shortestStep[i] = std::min(shortestStep[i], use.duration);
        pairs += load[use.resource]++;
        byMachine[use.resource].push_back(i);
    }
    tasks[none].head = tasks[none].tail = Network::noWay;

    const int machines = static_cast<int>(load.size());
    const int perMachine = std::accumulate(load.begin(), load.end(), 0) / machines;
    shortestBan = 4 + perMachine / machines;
    longestBan = shortestBan * (perMachine <= 2 * machines ? 14 : 15) / 10 + 1;
}

bool ShopSearch::searchRound(Core& core, Value aim, Value length, long& work) {
    if (!given.empty()) {
        startFrom(given, rank);
        given.clear();
    } else if (pool.size() < poolSize) {
        startByRule(pool.empty() ? 0 : ruleNoise);
    } else {
        const int a = random.below(poolSize), other = random.below(poolSize - 1), b = other + (other >= a);
        const Value weight = 3 + random.below(3);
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
    const auto endAt = [&](int x) { return std::max(start[x], freeFrom[tasks[x].machine]) + tasks[x].duration; };
    const auto arrive = [&](int x) {
        if (tasks[x].machine < 0) return free.push_back(x);
        ready[tasks[x].machine].push_back(x);
        firstEnd[tasks[x].machine] = std::min(firstEnd[tasks[x].machine], endAt(x));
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
            if (std::max(start[x], freeFrom[m]) >= firstEnd[m] && tasks[x].duration > 0) continue;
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
        freeFrom[m] = start[x] + tasks[x].duration;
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
        Task& task = tasks[x];
        place[x] = i;
        task.machineBefore = task.machineAfter = none;
        if (task.machine < 0) continue;
        int& before = last[task.machine];
        task.machineBefore = before;
        if (before != none) tasks[before].machineAfter = x;
        before = x;
    }
    updateHeads(0);
    updateTails(none - 1);
}

// ---- longest ways

inline Value ShopSearch::headByLinks(int x) const {
    const Task& task = tasks[x];
    Value head = std::max(task.release, tasks[task.before.moment].head + task.before.lag);
    if (task.moreBefore)
        for (const Link& link : network.before(x)) head = std::max(head, tasks[link.moment].head + link.lag);
    return head;
}

inline Value ShopSearch::tailByLinks(int x) const {
    const Task& task = tasks[x];
    Value tail = tasks[task.after.moment].tail + task.after.lag;
    if (task.moreAfter)
        for (const Link& link : network.after(x)) tail = std::max(tail, tasks[link.moment].tail + link.lag);
    return x == network.objective ? std::max<Value>(tail, 0) : tail;
}

void ShopSearch::updateHeads(int from) {
    visits += none - from;
    for (int i = from; i < none; ++i) {
        const int x = order[i];
        tasks[x].head = std::max(headByLinks(x), endOf(tasks[x].machineBefore));
    }
}

void ShopSearch::updateTails(int from) {
    visits += from;
    for (int i = from; i >= 0; --i) {
        const int x = order[i];
        tasks[x].tail = std::max(tailByLinks(x), tasks[x].duration + tasks[tasks[x].machineAfter].tail);
    }
}

// ---- one round

ShopSearch::Schedule ShopSearch::improveRound(Core& core, Value aim, long& work) {
    const auto save = [this] {
        Schedule schedule{length(), std::vector<Value>(none), place};
        for (int i = 0; i < none; ++i) schedule.heads[i] = tasks[i].head;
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
        const Task& first = tasks[path[i]];
        std::size_t end = i + 1;
        while (end < path.size() && first.machine >= 0 && tasks[path[end - 1]].machineAfter == path[end]) ++end;
        const Task& last = tasks[path[end - 1]];
        if (end - i > 1)
            tryBlock({&path[i], end - i}, first.head == earliestRelease, last.tail == last.duration, record);
        i = end;
    }
    if (possible == 0) return false;
    make(bestMove.first < 0 ? anyMove : bestMove);
    return true;
}

// One of the longest ways from the beginning to the objective.
void ShopSearch::findPath() {
    path.clear();
    for (int x = network.objective;;) {
        path.push_back(x);
        const Task& task = tasks[x];
        if (task.head == task.release) break;
        int ways = 0, next = none;
        const auto consider = [&](int before, Value head) {
            if (head == task.head && random.oneIn(++ways)) next = before;
        };
        if (task.machineBefore != none) consider(task.machineBefore, endOf(task.machineBefore));
        for (const Link& link : network.before(x)) consider(link.moment, tasks[link.moment].head + link.lag);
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
        if (!isFirst || !isLast) tryMove({front, back, true}, record);
        return;
    }
    const std::size_t stride = size > longBlock ? size / longBlock + 1 : 1;
    const std::size_t start = stride > 1 ? random.below(static_cast<int>(stride)) : 0;
    for (std::size_t i = start; i < size; i += stride) {
        const int x = block[i];
        if (!isLast && x != back) {
            tryMove({x, back, true}, record);
            if (x != front) tryMove({x, back, false}, record);
        }
        if (!isFirst && x != front) {
            tryMove({front, x, false}, record);
            if (x != back) tryMove({front, x, true}, record);
        }
    }
}

void ShopSearch::tryMove(const Move& move, Value record) {
    if (!keepsOrder(move)) return;
    if (random.oneIn(++possible)) anyMove = move;
    const Value value = valueOf(move);
    if (bestMove.first >= 0 && value > bestValue) return;
    if (value >= record && isForbidden(move)) return;
    if (bestMove.first < 0 || value < bestValue) equallyGood = 0;
    bestValue = value;
    if (random.oneIn(++equallyGood)) bestMove = move;
}

// Surely closes no circle: there is no way from what waits for the first to the second, as it would be too long.
bool ShopSearch::keepsOrder(const Move& move) const {
    const auto [first, second, delays] = move;
    if (delays) {
        for (const Link& link : network.after(first))
            if (link.moment == second || tasks[link.moment].tail >= tasks[second].tail + shortestStep[link.moment])
                return false;
    } else {
        for (const Link& link : network.before(second))
            if (link.moment == first || tasks[link.moment].head >= tasks[first].head + shortestStep[first])
                return false;
    }
    return true;
}

// The longest way through the tasks between the two places, as all others stand now.
Value ShopSearch::valueOf(const Move& move) {
    const auto [first, second, delays] = move;
    const int before = tasks[first].machineBefore, behind = tasks[second].machineAfter;
    Value end = endOf(before), longest = Network::noWay;
    newHeads.clear();
    const auto go = [&](int x) {
        const Value head = std::max(headByLinks(x), end);
        newHeads.push_back(head);
        end = head + tasks[x].duration;
    };
    Value tail = tasks[behind].tail;
    const auto comeBack = [&](int x) {
        tail = std::max(tailByLinks(x), tasks[x].duration + tail);
        longest = std::max(longest, newHeads.back() + tail);
        newHeads.pop_back();
        visits += 2;
    };
    if (delays) {
        for (int x = tasks[first].machineAfter; x != behind; x = tasks[x].machineAfter) go(x);
        go(first);
        comeBack(first);
        for (int x = second; x != first; x = tasks[x].machineBefore) comeBack(x);
    } else {
        go(second);
        for (int x = first; x != second; x = tasks[x].machineAfter) go(x);
        for (int x = tasks[second].machineBefore; x != before; x = tasks[x].machineBefore) comeBack(x);
        comeBack(second);
    }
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
    const auto [first, second, delays] = move;
    if (delays)
        for (int x = second; x != first; x = tasks[x].machineBefore) action(first, x);
    else
        for (int x = first; x != second; x = tasks[x].machineAfter) action(x, second);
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
    const auto [first, second, delays] = move;
    const int from = place[first], to = place[second];
    const int moving = delays ? first : second;
    const auto join = [this](int a, int b) {
        if (a != none) tasks[a].machineAfter = b;
        if (b != none) tasks[b].machineBefore = a;
    };
    join(tasks[moving].machineBefore, tasks[moving].machineAfter);
    const int before = delays ? second : tasks[first].machineBefore;
    const int behind = delays ? tasks[second].machineAfter : first;
    join(before, moving);
    join(moving, behind);
    shiftOrder(move);
    updateHeads(from);
    updateTails(to);
}

// Between the two places, what depends on the delayed task moves behind the other one; mirrored, what it depends on.
void ShopSearch::shiftOrder(const Move& move) {
    const auto [first, second, delays] = move;
    const int from = place[first], to = place[second];
    const int moving = delays ? first : second, step = delays ? 1 : -1;
    shifted.assign(1, moving);
    marked[moving] = true;
    int next = delays ? from : to;
    const auto put = [&](int x) {
        order[next] = x;
        place[x] = next;
        next += step;
    };
    for (int i = next + step; i >= from && i <= to; i += step) {
        const int x = order[i];
        bool depends = marked[delays ? tasks[x].machineBefore : tasks[x].machineAfter];
        for (const Link& link : delays ? network.before(x) : network.after(x)) depends = depends || marked[link.moment];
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
