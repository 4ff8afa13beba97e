/*
 * Tightens starts and orders of the tasks on a machine by looking at whole sets of them. A run
 * first refreshes who is present, which tasks are open and the bounds, in this order, as later
 * steps read what earlier ones left. The work is written for one direction and done in both; a
 * latest finish is the other direction's start with the sign turned. Failures and new orders carry
 * their reasons along, while a pushed start keeps just a number, from which explain later rebuilds
 * a block of predecessors.
 */
#include "interval/solver/statements/EdgeFinding.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <bit>
#include <numeric>

namespace interval {

namespace {
constexpr int edgesEvery = 3; // runs
// Stands for no bound yet: in a maximum with it, the first real begin wins.
constexpr Value noTime = -valueLimit;
} // namespace

EdgeFinding::EdgeFinding(Machine& machine)
    : machine(machine), duration(machine.size), open(machine.words), inside(machine.words), waitsUntil(machine.size) {
    rank = Rank::sets;
    decidesByOrders = true;
    cost = 7 * machine.size;
    for (Direction d : {forward, backward}) {
        start[d].resize(machine.size);
        byStart[d].resize(machine.size);
        std::iota(byStart[d].begin(), byStart[d].end(), 0);
    }
    // A fixed duration is read once, here; one that may change is read again in each run. Negative
    // ones count as 0, so that adding a task can't shrink the work.
    for (int i = 0; i < machine.size; ++i) {
        const Term length = machine.tasks[i].duration;
        if (isConstant(length))
            duration[i] = std::max<Value>(0, length.offset);
        else
            elastic.push_back(i);
    }
}

void postEdgeFinding(Core& core, Machine& machine, Statement& noOverlap) {
    // No watches are given, only the follower link ties it to noOverlap. The machine is held by
    // reference and has to outlive it.
    noOverlap.follower = &core.post(std::make_unique<EdgeFinding>(machine), {});
}

bool EdgeFinding::propagate(Core& core) {
    present = machine.readPresent(core).data();
    if (!findOpen()) return true;
    read(core);
    // Runs without an open task have returned above and don't count; of the others, the third, the
    // sixth and so on look for edges.
    const bool edges = ++runs % edgesEvery == 0;
    for (Direction d : {forward, backward}) {
        if (!awaitPredecessors(core, d)) return false;
        if (edges && !findEdges(core, d)) return false;
    }
    return true;
}

// A task is open if some other present one is known to be neither before nor after it. With 0 to 3
// present and 1 between 0 and 2, the bits of 0, 2 and 1 itself fall away, bit 3 stays, so 1 is
// open.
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

void EdgeFinding::read(const Core& core) {
    for (Direction d : {forward, backward})
        for (int i = 0; i < machine.size; ++i) start[d][i] = core.low(machine.start(i, d));
    for (int i : elastic) duration[i] = std::max<Value>(0, core.low(machine.tasks[i].duration));
    for (Direction d : {forward, backward}) sortAgain(byStart[d], start[d]);
}

// Each open task, the earliest first, tells those behind it until when they have to wait.
bool EdgeFinding::awaitPredecessors(Core& core, Direction d) {
    std::fill(waitsUntil.begin(), waitsUntil.end(), noTime);
    later.clear();
    for (int task : byStart[d]) {
        const Value begin = start[d][task];
        if (waitsUntil[task] > begin && Machine::contains(present, task)) {
            // The note packs task and direction, which explain takes apart again: task 5 gives 10
            // or 11.
            if (!core.set(atLeast(machine.start(task, d), waitsUntil[task]), *this, 2 * task + d)) return false;
            later.push_back(task); // not at once: the loop needs the order by start
        }
        if (!isOpen(task)) continue;
        const Word* after = machine.following(task, d);
        for (int w = 0; w < machine.words; ++w)
            for (Word bits = after[w]; bits; bits &= bits - 1) {
                Value& until = waitsUntil[w * Machine::wordBits + std::countr_zero(bits)];
                // Predecessors can't overlap, so each adds its duration to the pile, or to its own
                // start after a gap. At 0 for 3 and at 1 for 4: 3, then max(3, 1) + 4 = 7; a third
                // at 9 for 2 gives 11.
                until = std::max(until, begin) + duration[task];
            }
    }
    // Brings moved starts up to date for findEdges and for the other direction, which reads them
    // as latest finishes.
    for (int task : later) start[d][task] = core.low(machine.start(task, d));
    if (!later.empty()) sortAgain(byStart[d], start[d]);
    return true;
}

// Why a task waits: from some time on, its predecessors take until then. The shortest such block will do, and where it
// takes longer than needed, some of its tasks can go.
void EdgeFinding::explain(const Core& core, Literal needed, int before, int note, Literals& reasons) const {
    const int waiting = note / 2;
    const auto d = static_cast<Direction>(note % 2);
    // Reasons have to be older than the bound they explain, so orders, presence and lows are taken
    // as they stood before that entry.
    const auto heldBefore = [&](Literal l) { return !l.exists() || (core.isTrue(l) && core.entryOf(l) < before); };
    const auto lowBefore = [&](Term t) { return core.boundBefore(t.side, before) + t.offset; };
    const Word* preceding = machine.preceding(waiting, d);
    block.clear();
    for (int w = 0; w < machine.words; ++w)
        for (Word bits = preceding[w]; bits; bits &= bits - 1) {
            const int i = w * Machine::wordBits + std::countr_zero(bits);
            if (!heldBefore(machine.order(i, waiting, d)) || !heldBefore(machine.tasks[i].used)) continue;
            block.push_back(
                {lowBefore(machine.start(i, d)), std::max<Value>(0, lowBefore(machine.tasks[i].duration)), i});
        }
    std::sort(block.begin(), block.end(), [](const auto& a, const auto& b) { return a.start > b.start; });

    const Value end = needed.bound + machine.start(waiting, d).offset;
    Value work = 0;
    // Adds tasks from the latest start down until they reach the end. With end 10, at 5 for 4 and
    // at 2 for 5: 5 + 4 = 9 is too little, 2 + 9 = 11 will do, so from is 2 and spare 1. The loop
    // doesn't check for the end of the block: it relies on the push having reached this bound with
    // tasks that are all in it.
    std::size_t first = 0;
    while (block[first].start + (work += block[first].duration) < end) ++first;
    const Value from = block[first].start;
    Value spare = from + work - end;
    // Uses up the spare as it goes, so each task dropped leaves less for the next.
    const auto canGo = [&spare](const Open& p) {
        const bool can = p.duration <= spare;
        if (can) spare -= p.duration;
        return can;
    };
    block.resize(first + 1);
    block.erase(std::remove_if(block.begin(), block.end() - 1, canGo), block.end() - 1); // the first one has to stay
    for (const auto& [start, duration, task] : block) {
        // What is left of the spare lowers the starts asked for: 1 instead of 2 in the example, as
        // 1 + 9 still reaches 10.
        reasons.push_back(atLeast(machine.start(task, d), from - spare));
        reasons.push_back(machine.order(task, waiting, d));
        addUse(task, duration, reasons);
    }
    if (const Literal used = machine.tasks[waiting].used; used.exists()) reasons.push_back(used);
}

// Goes through the times by which open tasks have to be done, the latest first. Those that have to be done by then form
// the group; one that has more time, but can't be done by then together with the group, comes after all of it.
bool EdgeFinding::findEdges(Core& core, Direction d) {
    group.clear();
    for (int task : byStart[d])
        if (isOpen(task)) group.push_back({start[d][task], duration[task], task});
    // Stays complete while the group shrinks: overload and comesLast pick their tasks from it by
    // latest finish.
    openByStart = group;
    inside = open;
    others.clear();
    Value finish = earliestFinish(), longest = 0; // of the group, and the duration of the others: at most
    for (int task : byStart[reverse(d)]) {
        if (!isOpen(task)) continue;
        const Value end = latestFinish(task, d);
        // The value may be too high, as the group has shrunk since. It is renewed only where it
        // could matter: with finish 8 and end 10, a longest of 2 passes both tests below anyway, a
        // longest of 3 doesn't.
        if (finish + longest > end) finish = earliestFinish();
        if (finish > end) return overload(core, end, d);
        if (const Value spare = end - finish; longest > spare) {
            longest = 0;
            // Whoever is known or found to follow leaves the list; as inside only loses tasks,
            // that stays true. Those no longer than the spare aren't tested for fitting. The last
            // one fills the gap, so i stays where it is.
            for (std::size_t i = 0; i < others.size();) {
                const int other = others[i].task;
                const bool asked = others[i].duration > spare;
                if (mayFollow(other, d) && !(asked && isTooMuch(others[i], end))) {
                    longest = std::max(longest, others[i++].duration);
                    continue;
                }
                if (asked && mayFollow(other, d) && !comesLast(core, other, end, d)) return false;
                others[i] = others.back();
                others.pop_back();
            }
        }
        // Found for sure: the group began as all open tasks, and each is visited once. It leaves
        // only after its own end was tested with it inside.
        const auto leaving = std::find_if(group.begin(), group.end(), [task](const Open& t) { return t.task == task; });
        others.push_back(*leaving);
        longest = std::max(longest, leaving->duration);
        group.erase(leaving);
        inside[task / Machine::wordBits] &= ~(Word{1} << (task % Machine::wordBits));
    }
    return true;
}

// Of the group.
Value EdgeFinding::earliestFinish() const {
    // Tries each start, the latest first, with all work from there on. At 0 for 3 and at 2 for 4:
    // 2 + 4 = 6, then 0 + 7 = 7, so 7.
    Value work = 0, finish = noTime;
    for (std::size_t i = group.size(); i-- > 0;) {
        work += group[i].duration;
        finish = std::max(finish, group[i].start + work);
    }
    return finish;
}

// For the group and one more, to be done by `end`.
bool EdgeFinding::isTooMuch(const Open& more, Value end) const {
    // Tasks that start after the extra one are summed untested, since the group alone is known to
    // fit. With end 10, a group at 0 for 4 and at 5 for 3, and one more at 2 for 4: 2 + 7 = 9
    // fits, 0 + 11 doesn't.
    Value work = 0;
    std::size_t i = group.size();
    while (i > 0 && group[i - 1].start > more.start) work += group[--i].duration;
    work += more.duration;
    if (more.start + work > end) return true;
    while (i-- > 0) {
        work += group[i].duration;
        if (group[i].start + work > end) return true;
    }
    return false;
}

// Whether it isn't known yet to come after all that are still inside.
bool EdgeFinding::mayFollow(int task, Direction d) const {
    const Word* before = machine.preceding(task, d);
    for (int w = 0; w < machine.words; ++w)
        if (inside[w] & ~before[w]) return true;
    return false;
}

// Finds the block that sticks out once more, to explain it; the caller has made sure there is one.
// All but one unit of the excess can be given away: from 0, end 10 and sum 13 leave 2, and 13
// still doesn't fit into 12.
bool EdgeFinding::overload(Core& core, Value end, Direction d) {
    Value sum = 0, from = 0;
    for (std::size_t k = openByStart.size(); k-- > 0;) {
        const Open& task = openByStart[k];
        if (latestFinish(task.task, d) > end) continue;
        sum += task.duration;
        from = task.start;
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
        const Open& other = openByStart[k];
        if (other.task == task) {
            taskIn = true;
        } else if (latestFinish(other.task, d) <= end) {
            news = news || !Machine::contains(before, other.task);
        } else {
            continue;
        }
        sum += other.duration;
        // Starts count only once the task itself is in the sum. With the best one goes whether
        // some order there would be new.
        if (!taskIn || other.start + sum <= finish) continue;
        finish = other.start + sum;
        from = other.start;
        worthIt = news;
    }
    if (!worthIt) return true;
    const Value spare = finish - end - 1;
    because.clear();
    explainGroup(from, end, spare, task, d);
    // The task's own finish is no reason: were it not the last, it would be over before another of
    // them, so by the end too, and that is too much work.
    because.push_back(atLeast(machine.start(task, d), from - spare / 2));
    addUse(task, duration[task], because);
    for (int other : named)
        if (!core.set(machine.order(other, task, d), because)) return false;
    return true;
}

// Adds to the reasons, which the caller has cleared, and leaves in named whom it took. The window
// grows by the spare in all: with 3, starts may be 1 earlier and finishes 2 later.
void EdgeFinding::explainGroup(Value from, Value to, Value spare, int except, Direction d) {
    const Value earlier = spare / 2;
    named.clear();
    for (const Open& task : openByStart) {
        const int i = task.task;
        if (i == except || task.start < from || latestFinish(i, d) > to) continue;
        named.push_back(i);
        because.push_back(atLeast(machine.start(i, d), from - earlier));
        because.push_back(atMost(machine.finish(i, d), to + spare - earlier));
        addUse(i, duration[i], because);
    }
}

// An optional task counts only if used, an open duration only as long as it was read; what is
// fixed needs no reason.
void EdgeFinding::addUse(int task, Value duration, Literals& reasons) const {
    const auto& [start, finish, length, used, amount] = machine.tasks[task];
    if (used.exists()) reasons.push_back(used);
    if (!isConstant(length)) reasons.push_back(atLeast(length, duration));
}

} // namespace interval
