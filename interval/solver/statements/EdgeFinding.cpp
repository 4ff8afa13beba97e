#include "interval/solver/statements/EdgeFinding.h"
#include "interval/solver/statements/tasks.h"
#include <bit>
#include <numeric>

namespace interval {

namespace {
constexpr int edgesEvery = 5; // runs
}

EdgeFinding::EdgeFinding(Machine& machine)
    : machine(machine),
      start(machine.size),
      latestFinish(machine.size),
      duration(machine.size),
      place(machine.size),
      inOrder(machine.size),
      work(machine.size),
      workAndOne(machine.size),
      inside(machine.words) {
    rank = Rank::sets;
    decidesByOrders = true;
    cost = 7 * machine.size;
    for (Direction d : {forward, backward}) {
        byStart[d].resize(machine.size);
        std::iota(byStart[d].begin(), byStart[d].end(), 0);
        byFinish[d] = byStart[d];
    }
}

void postEdgeFinding(Core& core, Machine& machine, Statement& noOverlap) {
    noOverlap.follower = &core.post(std::make_unique<EdgeFinding>(machine), {});
}

bool EdgeFinding::propagate(Core& core) {
    present = machine.readPresent(core).data();
    if (allOrdered()) return true;
    const bool edges = ++runs % edgesEvery == 0;
    for (Direction d : {forward, backward}) {
        read(core, d);
        if (!awaitPredecessors(core, d)) return false;
        if (edges ? !findEdges(core, d) : d == forward && !findOverload(core, d)) return false;
    }
    return true;
}

bool EdgeFinding::allOrdered() const {
    const auto count = [this](auto&& wordOf) {
        int sum = 0;
        for (int w = 0; w < machine.words; ++w) sum += std::popcount(wordOf(w));
        return sum;
    };
    const int all = count([this](int w) { return present[w]; });
    for (int i = 0; i < machine.size; ++i) {
        if (!isPresent(i)) continue;
        const Word *after = machine.following(i, forward), *before = machine.preceding(i, forward);
        if (count([&](int w) { return (after[w] | before[w]) & present[w]; }) < all - 1) return false;
    }
    return true;
}

void EdgeFinding::read(const Core& core, Direction d) {
    for (int i = 0; i < machine.size; ++i) {
        start[i] = core.low(machine.start(i, d));
        latestFinish[i] = core.high(machine.finish(i, d));
        duration[i] = std::max<Value>(0, core.low(machine.tasks[i].duration));
    }
    sortAgain(byStart[d], start);
}

// The latest-starting block of known predecessors decides when a task can start.
bool EdgeFinding::awaitPredecessors(Core& core, Direction d) {
    const std::vector<int>& order = byStart[d];
    Value all = 0;
    for (int k = 0; k < machine.size; ++k) {
        const Value counted = isPresent(order[k]) ? duration[order[k]] : 0;
        inOrder[k] = {start[order[k]], counted, all += counted};
    }
    later.clear();
    for (int k = 0; k < machine.size; ++k) {
        const int task = order[k];
        if (!isPresent(task)) continue;
        const Word* before = machine.preceding(task, d);
        Value sum = 0, earliest = start[task];
        for (int i = k - 1; i >= 0; --i) {
            const auto& [begin, length, upToHere] = inOrder[i];
            if (begin + sum + upToHere <= earliest) break; // even if all before came before
            // Without a branch: one that doesn't come before adds nothing, and starts too early to matter.
            sum += length & -static_cast<Value>(Machine::contains(before, order[i]));
            earliest = std::max(earliest, begin + sum);
        }
        if (earliest == start[task]) continue;
        explainWait(task, earliest, d);
        if (!core.set(atLeast(machine.start(task, d), earliest), because)) return false;
        later.push_back({task, earliest}); // not at once: the loop needs the order by start
    }
    for (auto [task, earliest] : later) start[task] = earliest;
    if (!later.empty()) sortAgain(byStart[d], start);
    return true;
}

// The shortest block that makes it wait so long.
void EdgeFinding::explainWait(int task, Value earliest, Direction d) {
    const Word* before = machine.preceding(task, d);
    const auto counts = [&](int other) { return Machine::contains(before, other) && isPresent(other); };
    Value sum = 0, blockStart = 0;
    for (int k = machine.size - 1; k >= 0; --k) {
        const int other = byStart[d][k];
        if (!counts(other)) continue;
        sum += duration[other];
        blockStart = start[other];
        if (blockStart + sum == earliest) break;
    }
    because.clear();
    for (int i = 0; i < machine.size; ++i) {
        if (start[i] < blockStart || !counts(i)) continue;
        because.push_back(atLeast(machine.start(i, d), blockStart));
        because.push_back(machine.order(i, task, d));
        explainDuration(i);
    }
    if (machine.tasks[task].used.exists()) because.push_back(machine.tasks[task].used);
}

bool EdgeFinding::findOverload(Core& core, Direction d) {
    sortAgain(byFinish[d], latestFinish);
    for (int k = 0; k < machine.size; ++k) place[byStart[d][k]] = k;
    work.clear();
    for (int task : byFinish[d]) {
        if (!isPresent(task)) continue;
        work.set(place[task], Work(start[task], duration[task]));
        if (work.root().finish > latestFinish[task]) return overload(core, latestFinish[task], d);
    }
    return true;
}

// Starts with all tasks in the set and takes them out by latest finish, last first; those that are out are candidates:
// the one that can't be done among the rest comes after all of them.
bool EdgeFinding::findEdges(Core& core, Direction d) {
    sortAgain(byFinish[d], latestFinish);
    for (int k = 0; k < machine.size; ++k) place[byStart[d][k]] = k;
    workAndOne.clear();
    std::copy(present, present + machine.words, inside.begin());
    for (int i = 0; i < machine.size; ++i)
        if (isPresent(i)) workAndOne.leaf(place[i]) = WorkAndOne(start[i], duration[i]);
    workAndOne.joinAll();
    for (int k = machine.size - 1; k >= 0; --k) {
        const int task = byFinish[d][k];
        if (!isPresent(task)) continue;
        const Value end = latestFinish[task];
        if (workAndOne.root().finish > end) return overload(core, end, d);
        while (workAndOne.root().finishWithOne > end && workAndOne.root().inFinish >= 0) {
            const int last = static_cast<int>(workAndOne.root().inFinish);
            if (mayFollow(last, d) && !comesLast(core, last, end, d)) return false;
            workAndOne.set(place[last], {});
        }
        inside[task / Machine::wordBits] &= ~(Word{1} << (task % Machine::wordBits));
        workAndOne.set(place[task],
                       mayFollow(task, d) ? WorkAndOne::candidate(task, start[task], duration[task]) : WorkAndOne{});
    }
    return true;
}

// Whether it isn't known yet to come after all that are still inside.
bool EdgeFinding::mayFollow(int task, Direction d) const {
    const Word* before = machine.preceding(task, d);
    for (int w = 0; w < machine.words; ++w)
        if (inside[w] & ~before[w]) return true;
    return false;
}

bool EdgeFinding::overload(Core& core, Value end, Direction d) {
    Value sum = 0, from = 0;
    for (int k = machine.size - 1; k >= 0; --k) {
        const int task = byStart[d][k];
        if (!isPresent(task) || latestFinish[task] > end) continue;
        sum += duration[task];
        from = start[task];
        if (from + sum > end) break;
    }
    because.clear();
    explainGroup(from, end, from + sum - end - 1, -1, d);
    return core.fail(because);
}

// The task can't be done by `end` together with those that must: it follows them. Takes the start of the group that
// leaves the most to spare, if that brings an order that isn't known.
bool EdgeFinding::comesLast(Core& core, int task, Value end, Direction d) {
    const Word* before = machine.preceding(task, d);
    Value sum = 0, finish = end, from = 0;
    bool taskIn = false, news = false, worthIt = false;
    for (int k = machine.size - 1; k >= 0; --k) {
        const int other = byStart[d][k];
        if (!isPresent(other)) continue;
        if (other == task) {
            taskIn = true;
        } else if (latestFinish[other] <= end) {
            news = news || !Machine::contains(before, other);
        } else {
            continue;
        }
        sum += duration[other];
        if (!taskIn || start[other] + sum <= finish) continue;
        finish = start[other] + sum;
        from = start[other];
        worthIt = news;
    }
    if (!worthIt) return true;
    const Value spare = finish - end - 1;
    because.clear();
    explainGroup(from, end, spare, task, d);
    because.push_back(atLeast(machine.start(task, d), from - spare / 2));
    explainDuration(task);
    for (int other : group)
        if (!core.set(machine.order(other, task, d), because)) return false;
    return true;
}

void EdgeFinding::explainGroup(Value from, Value to, Value spare, int except, Direction d) {
    const Value earlier = spare / 2;
    group.clear();
    for (int i = 0; i < machine.size; ++i) {
        if (i == except || !isPresent(i) || start[i] < from || latestFinish[i] > to) continue;
        group.push_back(i);
        because.push_back(atLeast(machine.start(i, d), from - earlier));
        because.push_back(atMost(machine.finish(i, d), to + spare - earlier));
        explainDuration(i);
    }
}

void EdgeFinding::explainDuration(int task) {
    const auto& [start, finish, length, used, amount] = machine.tasks[task];
    if (used.exists()) because.push_back(used);
    if (!isConstant(length)) because.push_back(atLeast(length, duration[task]));
}

} // namespace interval
