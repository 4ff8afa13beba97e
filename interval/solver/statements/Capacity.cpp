#include "interval/solver/statements/Capacity.h"
#include <algorithm>
#include <limits>
#include <numeric>

namespace interval {

namespace {
constexpr Value longBlock = 4; // times the task's length: crossed in one step
constexpr Value never = std::numeric_limits<Value>::max();

void sortAgain(std::vector<int>& order, const std::vector<Value>& key) {
    for (std::size_t i = 1; i < order.size(); ++i) {
        const int moving = order[i];
        std::size_t place = i;
        for (; place > 0 && key[order[place - 1]] > key[moving]; --place) order[place] = order[place - 1];
        order[place] = moving;
    }
}

// The value of a term where every variable is at its low.
Value atLowest(const Core& core, Term t) {
    const Value x = core.low(variableOf(t.side));
    return t.offset + (t.side & 1 ? -x : x);
}
bool holdsAtLowest(const Core& core, Literal l) { return !l.exists() || atLowest(core, {l.side, 0}) >= l.bound; }
} // namespace

Capacity::Capacity(std::vector<Task> all, Term capacity)
    : tasks(std::move(all)),
      capacity(capacity),
      latestStart(tasks.size()),
      earliestFinish(tasks.size()),
      amount(tasks.size()),
      takesPart(tasks.size()),
      byLatestStart(tasks.size()) {
    rank = Rank::capacity;
    std::iota(byLatestStart.begin(), byLatestStart.end(), 0);
    byEarliestFinish = byLatestStart;
}

bool Capacity::propagate(Core& core) {
    const Value largestOpen = read(core);
    if (sure.empty()) return true;
    if (!buildProfile(core, largestOpen)) return false;
    if (tight.empty()) return true;
    for (int j = 0; j < static_cast<int>(tasks.size()); ++j) {
        if (peak + amount[j] <= room) continue;
        if (!takesPart[j]) {
            if (!limitUncertain(core, j)) return false;
            continue;
        }
        if (!core.fixed(tasks[j].amount) && !limitAmount(core, j)) return false;
        if (core.fixed(tasks[j].start) && core.fixed(tasks[j].finish)) continue;
        if (!pushStart(core, j) || !pushFinish(core, j)) return false;
    }
    return true;
}

// Answers the largest amount among tasks that can still be narrowed.
Value Capacity::read(const Core& core) {
    sure.clear();
    room = core.high(capacity);
    Value largest = 0;
    for (int j = 0; j < static_cast<int>(tasks.size()); ++j) {
        const Task& task = tasks[j];
        latestStart[j] = core.high(task.start);
        earliestFinish[j] = core.low(task.finish);
        amount[j] = core.low(task.amount);
        takesPart[j] = !task.used.exists() || core.isTrue(task.used);
        if (!takesPart[j] && core.isFalse(task.used)) amount[j] = 0;
        if (takesPart[j] && latestStart[j] < earliestFinish[j] && amount[j] > 0)
            sure.push_back({latestStart[j], earliestFinish[j], j});
        const bool open = !takesPart[j] || core.low(task.start) < latestStart[j] ||
                          earliestFinish[j] < core.high(task.finish) || !core.fixed(task.amount);
        if (open) largest = std::max(largest, amount[j]);
    }
    return largest;
}

bool Capacity::buildProfile(Core& core, Value largestOpen) {
    sortAgain(byLatestStart, latestStart);
    sortAgain(byEarliestFinish, earliestFinish);
    const auto isSure = [this](int j) { return takesPart[j] && latestStart[j] < earliestFinish[j] && amount[j] > 0; };
    const auto skip = [&](const std::vector<int>& order, std::size_t i) {
        while (i < order.size() && !isSure(order[i])) ++i;
        return i;
    };
    tight.clear();
    peak = 0;
    Value load = 0;
    std::size_t begin = skip(byLatestStart, 0), end = skip(byEarliestFinish, 0);
    while (end < tasks.size()) {
        const auto next = [&] {
            const Value b = begin < tasks.size() ? latestStart[byLatestStart[begin]] : never;
            const Value e = end < tasks.size() ? earliestFinish[byEarliestFinish[end]] : never;
            return std::min(b, e);
        };
        const Value now = next();
        for (; begin < tasks.size() && latestStart[byLatestStart[begin]] == now; begin = skip(byLatestStart, begin + 1))
            load += amount[byLatestStart[begin]];
        for (; end < tasks.size() && earliestFinish[byEarliestFinish[end]] == now;
             end = skip(byEarliestFinish, end + 1))
            load -= amount[byEarliestFinish[end]];
        if (load + largestOpen > room) tight.push_back({now, next(), load});
        if (load > peak) {
            peak = load;
            if (peak > core.low(capacity)) { // the capacity must reach this, or it is a contradiction
                const Value middle = now + (next() - now) / 2;
                because.clear();
                explainLoad(middle, middle, -1, load);
                if (!core.set(atLeast(capacity, load), because)) return false;
            }
        }
    }
    return true;
}

bool Capacity::pushStart(Core& core, int j) {
    const auto& [start, finish, duration, used, taken] = tasks[j];
    const Value ownPart = latestStart[j] < earliestFinish[j] ? latestStart[j] : never;
    auto block = std::upper_bound(tight.begin(), tight.end(), core.low(start),
                                  [](Value t, const Segment& s) { return t < s.end; });
    for (; block != tight.end() && block->begin < core.low(finish) && block->begin < ownPart; ++block) {
        if (block->load + amount[j] <= room) continue;
        while (core.low(start) < std::min(block->end, core.low(finish))) {
            const Value length = core.low(finish) - core.low(start);
            const Value first = std::max(block->begin, core.low(start));
            Value last = std::min(block->end, core.low(finish)) - 1, from = last;
            because.clear();
            if ((block->end - first) / length > longBlock && core.low(duration) > 0) {
                from = first;
                last = block->end - 1;
                explainDuration(j);
            }
            because.push_back(atLeast(finish, from + 1));
            explainTask(j);
            explainLoad(from, last, j, room + 1 - amount[j]);
            if (!core.set(atLeast(start, last + 1), because)) return false;
            if (start.side != finish.side) break; // the finish follows later
        }
    }
    return true;
}

bool Capacity::pushFinish(Core& core, int j) {
    const auto& [start, finish, duration, used, taken] = tasks[j];
    const Value ownPart = latestStart[j] < earliestFinish[j] ? earliestFinish[j] : -never;
    auto behind = std::lower_bound(tight.begin(), tight.end(), core.high(finish),
                                   [](const Segment& s, Value t) { return s.begin < t; });
    while (behind != tight.begin()) {
        const Segment& block = *--behind;
        if (block.end <= core.high(start) || block.end <= ownPart) break;
        if (block.load + amount[j] <= room) continue;
        while (core.high(finish) > std::max(block.begin, core.high(start))) {
            const Value length = core.high(finish) - core.high(start);
            const Value last = std::min(block.end, core.high(finish));
            Value first = std::max(block.begin, core.high(start)), to = first;
            because.clear();
            if ((last - block.begin) / length > longBlock && core.low(duration) > 0) {
                first = block.begin;
                to = last - 1;
                explainDuration(j);
            }
            because.push_back(atMost(start, to));
            explainTask(j);
            explainLoad(first, to, j, room + 1 - amount[j]);
            if (!core.set(atMost(finish, first), because)) return false;
            if (start.side != finish.side) break;
        }
    }
    return true;
}

// A task that may still be left out: where it would surely run, is there room?
bool Capacity::limitUncertain(Core& core, int j) {
    if (amount[j] <= 0) return true;
    for (const Segment& block : tight) {
        const Value from = std::max(block.begin, latestStart[j]), to = std::min(block.end, earliestFinish[j]);
        if (from >= to || block.load + amount[j] <= room) continue;
        because.clear();
        because.push_back(atMost(tasks[j].start, from));
        because.push_back(atLeast(tasks[j].finish, from + 1));
        explainAmount(j);
        explainLoad(from, from, j, room + 1 - amount[j]);
        return core.set(~tasks[j].used, because);
    }
    return true;
}

bool Capacity::limitAmount(Core& core, int j) {
    for (const Segment& block : tight) {
        if (block.begin < latestStart[j] || block.end > earliestFinish[j]) continue;
        const Value others = block.load - std::max<Value>(amount[j], 0);
        if (core.high(tasks[j].amount) + others <= room) continue;
        because.clear();
        because.push_back(atMost(tasks[j].start, block.begin));
        because.push_back(atLeast(tasks[j].finish, block.begin + 1));
        if (tasks[j].used.exists()) because.push_back(tasks[j].used);
        explainLoad(block.begin, block.begin, j, others);
        if (!core.set(atMost(tasks[j].amount, room - others), because)) return false;
    }
    return true;
}

void Capacity::explainTask(int j) {
    if (tasks[j].used.exists()) because.push_back(tasks[j].used);
    explainAmount(j);
}

// A task of duration 0 lies in no block, however long.
void Capacity::explainDuration(int j) {
    if (variableOf(tasks[j].duration.side) != 0) because.push_back(atLeast(tasks[j].duration, 1));
}

void Capacity::explainAmount(int j) {
    if (variableOf(tasks[j].amount.side) != 0) because.push_back(atLeast(tasks[j].amount, amount[j]));
}

// Enough tasks that surely run over [from, to] to take this load; the smallest are left out first.
void Capacity::explainLoad(Value from, Value to, int except, Value load) {
    running.clear();
    Value sum = 0;
    for (const Stretch& s : sure)
        if (s.begin <= from && s.end > to && s.task != except) {
            running.push_back({amount[s.task], s.task});
            sum += amount[s.task];
        }
    std::sort(running.begin(), running.end());
    for (auto [taken, task] : running) {
        if (sum - taken >= load) {
            sum -= taken;
            continue;
        }
        because.push_back(atMost(tasks[task].start, from));
        because.push_back(atLeast(tasks[task].finish, to + 1));
        explainTask(task);
    }
    if (except >= 0 && variableOf(capacity.side) != 0) because.push_back(atMost(capacity, room));
}

Literal Capacity::branch(const Core& core, const std::vector<Value>* best) const {
    const Value most = atLowest(core, capacity);
    std::vector<Stretch> order;
    for (int j = 0; j < static_cast<int>(tasks.size()); ++j) {
        const Value begin = atLowest(core, tasks[j].start), end = atLowest(core, tasks[j].finish);
        if (begin < end && holdsAtLowest(core, tasks[j].used)) order.push_back({begin, end, j});
    }
    std::sort(order.begin(), order.end(), [](const Stretch& a, const Stretch& b) { return a.begin < b.begin; });

    std::vector<Stretch> together;
    Value load = 0;
    for (std::size_t i = 0; i < order.size(); ++i) {
        std::erase_if(together, [&](const Stretch& s) {
            if (s.end > order[i].begin) return false;
            load -= atLowest(core, tasks[s.task].amount);
            return true;
        });
        together.push_back(order[i]);
        load += atLowest(core, tasks[order[i].task].amount);
        if (load <= most || (i + 1 < order.size() && order[i + 1].begin == order[i].begin)) continue;

        std::sort(together.begin(), together.end(), [](const Stretch& a, const Stretch& b) { return a.end < b.end; });
        Literal delay = noLiteral;
        std::pair<Value, Value> latest{-never, 0};
        for (std::size_t k = 0; k < together.size(); ++k) {
            const Task& task = tasks[together[k].task];
            const Value otherEnds = together[k == 0 && together.size() > 1 ? 1 : 0].end;
            const Literal later = atLeast(task.start, otherEnds);
            if (core.isTrue(later) || core.isFalse(later)) continue;
            const Variable x = variableOf(task.start.side);
            const bool known = best && x < static_cast<Variable>(best->size());
            const Value preferred =
                known ? task.start.offset + (task.start.side & 1 ? -(*best)[x] : (*best)[x]) : core.high(task.finish);
            const std::pair<Value, Value> key{preferred, core.high(task.start)};
            if (delay.exists() && key <= latest) continue;
            latest = key;
            delay = later;
        }
        return delay;
    }
    return noLiteral;
}

} // namespace interval
