#include "interval/solver/statements/EdgeFinding.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <numeric>

namespace interval {

namespace {
constexpr int edgesEvery = 3; // runs
}

EdgeFinding::EdgeFinding(Machine& machine)
    : machine(machine),
      start(machine.size),
      latestFinish(machine.size),
      duration(machine.size),
      open(machine.words),
      place(machine.size),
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
    if (!findOpen()) return true;
    const bool edges = ++runs % edgesEvery == 0;
    for (Direction d : {forward, backward}) {
        read(core, d);
        if (!awaitPredecessors(core, d)) return false;
        if (edges && !findEdges(core, d)) return false;
    }
    return true;
}

bool EdgeFinding::findOpen() {
    std::fill(open.begin(), open.end(), 0);
    bool any = false;
    for (int i = 0; i < machine.size; ++i) {
        if (!Machine::contains(present, i)) continue;
        const Word *after = machine.following(i, forward), *before = machine.preceding(i, forward);
        Word unknown = 0;
        for (int w = 0; w < machine.words; ++w) {
            const Word itself = w == i / Machine::wordBits ? Word{1} << (i % Machine::wordBits) : 0;
            unknown |= present[w] & ~(after[w] | before[w] | itself);
        }
        if (unknown == 0) continue;
        open[i / Machine::wordBits] |= Word{1} << (i % Machine::wordBits);
        any = true;
    }
    return any;
}

void EdgeFinding::read(const Core& core, Direction d) {
    for (int i = 0; i < machine.size; ++i) {
        start[i] = core.low(machine.start(i, d));
        latestFinish[i] = core.high(machine.finish(i, d));
        duration[i] = std::max<Value>(0, core.low(machine.tasks[i].duration));
    }
    sortAgain(byStart[d], start);
}

void EdgeFinding::sortOpen(Direction d) {
    openByStart.clear();
    for (int task : byStart[d])
        if (isOpen(task)) openByStart.push_back(task);
}

// The latest-starting block of known predecessors decides when a task can start.
bool EdgeFinding::awaitPredecessors(Core& core, Direction d) {
    later.clear();
    blocks.clear();
    openByStart.clear();
    Value allDone = noTime;
    for (int task : byStart[d]) {
        if (!Machine::contains(present, task)) continue;
        const Word* before = machine.preceding(task, d);
        Value sum = 0, earliest = start[task];
        for (std::size_t i = blocks.size(); i-- > 0 && blocks[i].allDone + sum > earliest;) {
            // Without a branch: one that doesn't come before adds nothing, and starts too early to matter.
            sum += blocks[i].duration & -static_cast<Value>(Machine::contains(before, openByStart[i]));
            earliest = std::max(earliest, blocks[i].start + sum);
        }
        if (earliest > start[task]) {
            if (!core.set(atLeast(machine.start(task, d), earliest), *this, 2 * task + d)) return false;
            later.push_back(task); // not at once: the loop needs the order by start
        }
        if (!isOpen(task)) continue;
        allDone = std::max(allDone, start[task]) + duration[task];
        blocks.push_back({start[task], duration[task], allDone});
        openByStart.push_back(task);
    }
    for (int task : later) start[task] = core.low(machine.start(task, d));
    if (!later.empty()) sortAgain(byStart[d], start);
    return true;
}

// Why a task waits: from some time on, its predecessors take until then. The shortest such block will do, and where it
// takes longer than needed, some of its tasks can go.
void EdgeFinding::explain(const Core& core, Literal needed, int before, int note, Literals& reasons) const {
    const int waiting = note / 2;
    const auto d = static_cast<Direction>(note % 2);
    const auto heldBefore = [&](Literal l) { return !l.exists() || (core.isTrue(l) && core.entryOf(l) < before); };
    const auto lowBefore = [&](Term t) { return core.boundBefore(t.side, before) + t.offset; };
    struct Predecessor {
        Value start, duration;
        int task;
    };
    std::vector<Predecessor> block;
    for (int i = 0; i < machine.size; ++i)
        if (i != waiting && heldBefore(machine.order(i, waiting, d)) && heldBefore(machine.tasks[i].used))
            block.push_back(
                {lowBefore(machine.start(i, d)), std::max<Value>(0, lowBefore(machine.tasks[i].duration)), i});
    std::sort(block.begin(), block.end(), [](const auto& a, const auto& b) { return a.start > b.start; });

    const Value end = needed.bound + machine.start(waiting, d).offset;
    Value work = 0;
    std::size_t first = 0;
    while (block[first].start + (work += block[first].duration) < end) ++first;
    const Value from = block[first].start;
    Value spare = from + work - end;
    const auto canGo = [&spare](const Predecessor& p) {
        const bool can = p.duration <= spare;
        if (can) spare -= p.duration;
        return can;
    };
    block.resize(first + 1);
    block.erase(std::remove_if(block.begin(), block.end() - 1, canGo), block.end() - 1); // the first one has to stay
    for (const auto& [start, duration, task] : block) {
        reasons.push_back(atLeast(machine.start(task, d), from - spare));
        reasons.push_back(machine.order(task, waiting, d));
        addUse(task, duration, reasons);
    }
    if (const Literal used = machine.tasks[waiting].used; used.exists()) reasons.push_back(used);
}

// Starts with all open tasks in the set and takes them out by latest finish, last first; those that are out are
// candidates: the one that can't be done among the rest comes after all of them.
bool EdgeFinding::findEdges(Core& core, Direction d) {
    sortOpen(d);
    sortAgain(byFinish[d], latestFinish);
    tree.clear(static_cast<int>(openByStart.size()));
    for (int k = 0; int task : openByStart) {
        tree.leaf(k) = Work::of(start[task], duration[task]);
        place[task] = k++;
    }
    tree.joinAll();
    inside = open;
    for (int k = machine.size - 1; k >= 0; --k) {
        const int task = byFinish[d][k];
        if (!isOpen(task)) continue;
        const Value end = latestFinish[task];
        if (tree.root().finish > end) return overload(core, end, d);
        while (tree.root().finishWithOne > end) {
            const int last = openByStart[tree.latestCandidate()];
            if (mayFollow(last, d) && !comesLast(core, last, end, d)) return false;
            tree.set(place[last], {});
        }
        inside[task / Machine::wordBits] &= ~(Word{1} << (task % Machine::wordBits));
        tree.set(place[task], mayFollow(task, d) ? Work::candidate(start[task], duration[task]) : Work{});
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
    for (std::size_t k = openByStart.size(); k-- > 0;) {
        const int task = openByStart[k];
        if (latestFinish[task] > end) continue;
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
    for (std::size_t k = openByStart.size(); k-- > 0;) {
        const int other = openByStart[k];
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
    addUse(task, duration[task], because);
    for (int other : group)
        if (!core.set(machine.order(other, task, d), because)) return false;
    return true;
}

void EdgeFinding::explainGroup(Value from, Value to, Value spare, int except, Direction d) {
    const Value earlier = spare / 2;
    group.clear();
    for (int i : openByStart) {
        if (i == except || start[i] < from || latestFinish[i] > to) continue;
        group.push_back(i);
        because.push_back(atLeast(machine.start(i, d), from - earlier));
        because.push_back(atMost(machine.finish(i, d), to + spare - earlier));
        addUse(i, duration[i], because);
    }
}

void EdgeFinding::addUse(int task, Value duration, Literals& reasons) const {
    const auto& [start, finish, length, used, amount] = machine.tasks[task];
    if (used.exists()) reasons.push_back(used);
    if (!isConstant(length)) reasons.push_back(atLeast(length, duration));
}

} // namespace interval
