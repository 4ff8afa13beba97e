#include "interval/solver/localsearch/TabuSearch.h"
#include <algorithm>

namespace interval {

namespace {
constexpr int banBits = 16;
constexpr int longBlock = 64; // tasks: beyond, only an even sample of the moves is looked at
constexpr Value anything = valueLimit;
} // namespace

TabuSearch::TabuSearch(const Network& network)
    : schedule(network), newWays(schedule.size()), bans(std::size_t{1} << banBits), rankOnMachine(schedule.size()) {
    const int machines = static_cast<int>(network.capacities.size());
    std::vector<int> load(machines);
    int tasks = 0;
    for (int x = 0; x < schedule.size(); ++x) {
        if (schedule.machineOf(x) < 0) continue;
        ++tasks;
        rankOnMachine[x] = load[schedule.machineOf(x)]++;
        mostOnMachine = std::max(mostOnMachine, load[schedule.machineOf(x)]);
    }
    const int perMachine = tasks / machines;
    shortestBan = 4 + perMachine / machines;
    longestBan = shortestBan * (perMachine <= 2 * machines ? 14 : 15) / 10 + 1;
}

bool TabuSearch::step(Value record) {
    ++made;
    path = schedule.findPath(random.next());
    choose(record);
    if (best.from < 0) choose(anything);
    if (best.from < 0) return false;
    make(best);
    work += (schedule.sizeInFocus() + 12 * static_cast<long>(path.size())) / 6; // as measured
    return true;
}

void TabuSearch::choose(Value record) {
    best = {};
    bestValue = anything;
    const int size = static_cast<int>(path.size());
    for (int front = 0, back; front < size; front = back + 1) {
        for (back = front; path[back].leadsOn;) ++back;
        if (back > front) tryBlock(front, back, record);
    }
}

// A block that starts the path is no shorter with another first task, nor one at its end with another last one.
void TabuSearch::tryBlock(int front, int back, Value record) {
    const bool keepsFirst = path[front].isFirst[forward], keepsLast = path[back].isFirst[backward];
    if (keepsFirst && keepsLast) return;
    const int size = back - front + 1;
    if (size == 2) return tryMove<forward>(front, back, record);

    // Neighbours first: mostly one of these moves is the best, and the others are soon seen to be worse.
    const int stride = size > longBlock ? size / longBlock + 1 : 1;
    const int skipped = stride > 1 ? random.below(stride) : 0;
    for (int i = back - 1 - skipped; i >= front && !keepsLast; i -= stride) {
        tryMove<forward>(i, back, record);
    }
    for (int i = front + 1 + skipped; i <= back && !keepsFirst; i += stride) {
        tryMove<backward>(i, front, record);
    }
}

template <Direction d>
void TabuSearch::tryMove(int from, int to, Value record) {
    const Value value = valueOf<d>(from, to);
    if (value > bestValue) return;
    if (value >= record && isForbidden({from, to})) return;
    if (!schedule.canMove(path[from].task, path[to].task, d)) return;
    if (value < bestValue) equallyGood = 0;
    bestValue = value;
    if (++equallyGood == 1 || random.oneIn(equallyGood)) best = {from, to};
}

// The longest way through the tasks between the two places, as all others stand now; less, if it is above the best
// value anyhow.
template <Direction d>
inline Value TabuSearch::valueOf(int from, int to) {
    constexpr int step = d == forward ? 1 : -1;
    constexpr Direction back = reverse(d);
    const Stop *moved = &path[from], *target = &path[to];
    Value way = moved->byMachine[d];
    Value rest = std::max(target->byMachine[back], moved->byLink[back]) + moved->duration;
    const Value least = std::max(way, moved[step].byLink[d]) + target->way[d] - moved->way[d] + rest;
    if (least > bestValue) return least;

    Value* next = newWays.data();
    for (const Stop* stop = moved; stop != target;) {
        stop += step;
        *next++ = way = std::max(way, stop->byLink[d]);
        way += stop->duration;
    }
    Value longest = std::max(way, moved->byLink[d]) + rest;
    for (const Stop* stop = target; stop != moved && longest <= bestValue; stop -= step) {
        rest = std::max(rest, stop->byLink[back]) + stop->duration;
        longest = std::max(longest, *--next + rest);
    }
    return longest;
}

// ---- forbidden orders

inline long& TabuSearch::ban(int before, int after) {
    const auto pair = static_cast<std::uint32_t>(before) * static_cast<std::uint32_t>(mostOnMachine) +
                      static_cast<std::uint32_t>(rankOnMachine[after]);
    return bans[pair % (1u << banBits)];
}

// All pairs (a, b) whose order the move turns round: a was before b.
template <class Action>
inline void TabuSearch::forUndone(const Move& move, Action action) {
    const int task = path[move.from].task;
    for (int i = move.to; i > move.from; --i) action(task, path[i].task);
    for (int i = move.to; i < move.from; ++i) action(path[i].task, task);
}

bool TabuSearch::isForbidden(const Move& move) {
    bool forbidden = false;
    forUndone(move, [&](int a, int b) { forbidden = forbidden || ban(b, a) > made; });
    return forbidden;
}

void TabuSearch::make(const Move& move) {
    const long until = made + shortestBan + random.below(longestBan - shortestBan + 1);
    forUndone(move, [&](int a, int b) { ban(a, b) = until; });
    schedule.move(path[move.from].task, path[move.to].task, move.from < move.to ? forward : backward);
}

} // namespace interval
