/*
 * Keeps the tasks of one machine from overlapping, with the same code for both directions of time.
 * A run refreshes the cached earliest times, turns touched tags into queued tasks and takes these
 * out by time; each may push others, which are queued in turn until nothing moves. Before a tree
 * search pairs are compared by their bounds and a move carries its reasons. After `prepareTree`
 * has made orders, a push carries a note instead, which `explain` and `pushesOf` decode. Tasks
 * that may be left out push nobody until they surely take part; the end of a run only tests
 * whether they still fit.
 */
#include "interval/solver/statements/NoOverlap.h"
#include "interval/solver/core/Inequality.h"
#include "interval/solver/statements/EdgeFinding.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <bit>

namespace interval {

namespace {
constexpr int mostWithOrders = 500; // tasks of one machine: beyond, a boolean for each pair takes too much memory
constexpr int mostOrders = 500'000; // of a model

// What was found of a pair: `first` pushes `second`, in a direction of time; or `first` no longer fits before `second`.
enum Finding { pushesForward = 0, pushesBackward = 1, noLongerFits = 2, unexplained = -1 };
constexpr int findings = 3;
} // namespace

NoOverlap::NoOverlap(std::vector<Task> tasks) : machine(std::move(tasks)), queued(2 * machine.size) {
    rank = Rank::orders;
    cost = 2 * machine.size;
    for (Direction d : {forward, backward}) {
        start[d].resize(machine.size);
        finish[d].resize(machine.size);
        pushes[d].resize(machine.size);
    }
    std::vector<Variable> times;
    for (const Task& task : machine.tasks) {
        someOptional = someOptional || task.used.exists();
        times.push_back(variableOf(task.start.side));
        if (task.finish.side != task.start.side) times.push_back(variableOf(task.finish.side));
    }
    // With one use shared by all, either every task takes part or none does. So they can be
    // compared before that is known, and the shared use is no reason against itself.
    allTogether = someOptional && std::all_of(machine.tasks.begin(), machine.tasks.end(),
                                              [this](const Task& task) { return task.used == machine.tasks[0].used; });
    std::sort(times.begin(), times.end());
    restsAfterRun = std::adjacent_find(times.begin(), times.end()) == times.end(); // else a move is one of two tasks
}

void NoOverlap::watchAll(Core& core) {
    for (int i = 0; i < machine.size; ++i) {
        // A backward start is the negated finish, so its lower bound is the finish's upper bound:
        // the two directions cover both bounds. A start and finish on one side move together and
        // need one watch.
        for (Direction d : {forward, backward}) {
            const Side sides[] = {machine.start(i, d).side, machine.finish(i, d).side};
            core.watch(*this, sides[0], 2 * i + d);
            if (sides[1] != sides[0]) core.watch(*this, sides[1], 2 * i + d);
        }
        if (machine.tasks[i].used.exists()) core.watch(*this, machine.tasks[i].used.side, tagOfUse(i));
    }
}

bool NoOverlap::prepareTree(Core& core) {
    if (machine.hasOrders() || machine.size > mostWithOrders) return true;
    // 500 tasks need 124,750 booleans, so four such machines fit with 499,000, and a fifth goes on
    // without orders.
    if (core.orderCount() + machine.size * (machine.size - 1) / 2 > mostOrders) return true;
    machine.makeOrders(core);
    for (int i = 0; i < machine.size; ++i)
        for (int j = 0; j < machine.size; ++j)
            if (i != j) core.watch(*this, machine.order(i, j).side, tagOfOrder(i, j));
    touchAll();
    decidesByOrders = true;
    postEdgeFinding(core, machine, *this);
    return true;
}

// ---- propagation

bool NoOverlap::propagate(Core& core) {
    read(core);
    for (auto [time, tag] : queue) queued[tag] = false; // left over from a contradiction
    queue.clear();
    // With many changes it is cheaper to ask who is pushed than to compare each changed task with
    // all others. This branch queues the pushed tasks, the other one the changed ones;
    // `spreadWithoutOrders` looks at a pair both ways, so either will do.
    if (!machine.hasOrders() && touched.size() > LastEnds::fewMoved) {
        enqueuePushed(forward);
        enqueuePushed(backward);
    } else {
        for (int tag : touched)
            if (!takeUp(core, tag)) return false;
    }
    while (!queue.empty()) {
        std::pop_heap(queue.begin(), queue.end(), std::greater<>());
        const int tag = queue.back().second;
        queue.pop_back();
        // Cleared before the task spreads, so that it can be queued again if it is itself pushed
        // meanwhile: `spread` goes on with the finish it read when it began.
        queued[tag] = false;
        const int task = tag / 2;
        const auto d = static_cast<Direction>(tag % 2);
        if (!isPresent(task)) continue;
        if (!(machine.hasOrders() ? spread(core, task, d) : spreadWithoutOrders(core, task, d))) return false;
        if (!machine.hasOrders() && core.stopped()) return true;
    }
    return !someOptional || dropUncertain(core);
}

// Between two returns only what moved has to be read again.
void NoOverlap::read(const Core& core) {
    const auto readTask = [&](int tag) {
        const int task = tag / 2;
        const auto d = static_cast<Direction>(tag % 2);
        start[d][task] = core.low(machine.start(task, d));
        finish[d][task] = core.low(machine.finish(task, d));
    };
    // After a return bounds may be lower again, so none of the cached times can be kept.
    if (readAt != core.returns()) {
        readAt = core.returns();
        for (int tag = 0; tag < 2 * machine.size; ++tag) readTask(tag);
    } else {
        for (int tag : touched)
            if (tag < 2 * machine.size) readTask(tag);
    }
    // Push counts and links hold for one run only, as the orders behind them may be undone later.
    for (int tag : pushed) pushes[tag % 2][tag / 2] = {};
    pushed.clear();
    if (someOptional || !present) present = machine.readPresent(core).data();
}

void NoOverlap::enqueue(int task, Direction d) {
    const int tag = 2 * task + d;
    // A task already queued keeps the place of its old start. That affects only the sequence,
    // since its times are looked up when it is taken out.
    if (queued[tag]) return;
    queued[tag] = true;
    queue.push_back({start[d][task], tag});
    std::push_heap(queue.begin(), queue.end(), std::greater<>());
}

void NoOverlap::sortEnds(Direction d) {
    ends.clear();
    for (int task = 0; task < machine.size; ++task)
        if (isPresent(task) || allTogether) ends.add(task, latestStart(task, d), finish[d][task]);
    ends.sort();
}

// Mostly nobody: then the run is over after n log n steps, where a look at all pairs would take n^2.
void NoOverlap::enqueuePushed(Direction d) {
    sortEnds(d);
    // Say a task starts at 4 and ends at 8 at the earliest, and another has to start by 5 and ends
    // at 9 or later. As 5 is before 8, the other goes first, and as 9 is after 4, the task is
    // pushed.
    for (int task = 0; task < machine.size; ++task)
        if (isPresent(task) && ends.pushes(task, start[d][task], finish[d][task])) enqueue(task, d);
}

bool NoOverlap::takeUp(Core& core, int tag) {
    if (tag < 2 * machine.size) {
        enqueue(tag / 2, static_cast<Direction>(tag % 2));
        return true;
    }
    if (tag >= tagOfOrder(0, 0)) {
        const int pair = tag - tagOfOrder(0, 0), first = pair / machine.size, second = pair % machine.size;
        return first == second || !core.isTrue(machine.order(first, second)) || keepOrder(core, first, second);
    }
    const int task = tag - tagOfUse(0);
    enqueue(task, forward);
    enqueue(task, backward);
    // Spreading moves only the neighbours; what the orders known so far ask of the new task itself
    // has to be caught up here.
    for (int other = 0; machine.hasOrders() && other < machine.size; ++other) {
        if (other == task) continue;
        if (core.isTrue(machine.order(task, other)) && !keepOrder(core, task, other)) return false;
        if (core.isTrue(machine.order(other, task)) && !keepOrder(core, other, task)) return false;
    }
    return true;
}

// The task's earliest finish may have moved: what comes after it gives way, and what can't come after comes before.
bool NoOverlap::spread(Core& core, int task, Direction d) {
    const Word *following = machine.following(task, d), *preceding = machine.preceding(task, d);
    const Value end = finish[d][task];
    const std::vector<Value>& others = finish[reverse(d)];
    for (int w = 0; w < machine.words; ++w) {
        const Word after = following[w] & present[w];
        Word open = present[w] & ~(following[w] | preceding[w]);
        if (w == task / Machine::wordBits) open &= ~(Word{1} << (task % Machine::wordBits));
        for (Word bits = after; bits; bits &= bits - 1) {
            const int other = w * Machine::wordBits + std::countr_zero(bits);
            if (end > start[d][other] && !push(core, task, other, d)) return false;
        }
        for (Word bits = open; bits; bits &= bits - 1) {
            const int other = w * Machine::wordBits + std::countr_zero(bits);
            // The negated finish of the other direction is the latest start in this one. If the
            // task ends at 9 or later and the other has to start by 7, the other comes first.
            // Backwards the two trade places, as orders are stored in forward time.
            if (end <= -others[other]) continue;
            if (!(d == forward ? findOrder(core, other, task) : findOrder(core, task, other))) return false;
        }
    }
    return true;
}

// The same before there are order booleans: each move carries the reason for its order.
bool NoOverlap::spreadWithoutOrders(Core& core, int task, Direction d) {
    const auto follow = [&](int first, int second) { // as the second no longer fits before the first
        // Read anew for each pair, since an earlier call may have moved either task. If the first
        // starts by 5 and ends at 9 or later, and the second ends at 7 or later, then 7 is after 5
        // and the second starts at 9 or later.
        const Value end = finish[d][first], latest = latestStart(first, d);
        if (end <= start[d][second]) return true;
        because.assign({atLeast(machine.finish(first, d), end), atMost(machine.start(first, d), latest),
                        atLeast(machine.finish(second, d), latest + 1)});
        addUses(first, second, because);
        return move(core, second, d, end, unexplained);
    };
    for (int other = 0; other < machine.size; ++other) {
        if (other == task || !isPresent(other)) continue;
        if (finish[d][task] > latestStart(other, d) && !follow(other, task)) return false;
        if (finish[d][other] > latestStart(task, d) && !follow(task, other)) return false;
    }
    return true;
}

bool NoOverlap::keepOrder(Core& core, int first, int second) {
    if (!isPresent(first) || !isPresent(second)) return true;
    if (finish[forward][first] > start[forward][second] && !push(core, first, second, forward)) return false;
    // Backward times are negated: if the second has to start by 12 and the first may end at 15,
    // -12 is above -15 and the first's latest finish falls to 12.
    return finish[backward][second] <= start[backward][first] || push(core, second, first, backward);
}

// Orders that run in a circle push their tasks round and round, one duration at a time, to the end of time.
bool NoOverlap::closesCircle(int first, int second, Direction d) {
    because.clear();
    Value gain = 0;
    // Follows `by` back from `first`. The steps are bounded, as the links may run in a circle that
    // misses `second`. Durations add up on the way: two tasks of 3 gain 6, which no start can make
    // up for. A circle of empty tasks gains 0 and is no contradiction, as all may start at once.
    for (int from = first, to = second, steps = 0; from >= 0 && steps <= machine.size; ++steps) {
        const Term begin = machine.start(from, d), end = machine.finish(from, d);
        if (begin.side != end.side) return false; // its duration isn't fixed: the core watches over it
        gain += end.offset - begin.offset;
        because.push_back(machine.order(from, to, d));
        addUses(from, to, because);
        if (from == second) return gain > 0;
        to = from;
        from = pushes[d][from].by;
    }
    return false;
}

bool NoOverlap::push(Core& core, int first, int second, Direction d) {
    constexpr int suspicious = 3; // a task may well be pushed by several others in turn
    Pushes& last = pushes[d][second];
    if (last.count == 0) pushed.push_back(2 * second + d);
    if (++last.count >= suspicious && closesCircle(first, second, d)) return core.fail(because);
    last.by = first;
    // With 4 tasks, 1 pushing 2 backward gives (1 * 4 + 2) * 3 + 1 = 19. Then 19 % 3 is the
    // direction again, and 19 / 3 = 6 yields tasks 1 and 2. Orders exist for at most 500 tasks, so
    // notes stay below 750,000.
    return move(core, second, d, finish[d][first], (first * machine.size + second) * findings + d);
}

bool NoOverlap::move(Core& core, int second, Direction d, Value to, int note) {
    const Term begin = machine.start(second, d), end = machine.finish(second, d);
    const Literal later = atLeast(begin, to);
    if (!(note == unexplained ? core.set(later, because) : core.set(later, *this, note))) return false;
    start[d][second] = to;
    if (begin.side != end.side) return true; // the finish follows by itself
    finish[d][second] = to + end.offset - begin.offset;
    enqueue(second, d);
    return true;
}

// The first comes before the second, as the other order no longer fits.
bool NoOverlap::findOrder(Core& core, int first, int second) {
    // The note names first the task that no longer fits before the other, so the two are swapped.
    const int note = (second * machine.size + first) * findings + noLongerFits;
    return core.set(machine.order(first, second), *this, note) && keepOrder(core, first, second);
}

bool NoOverlap::dropUncertain(Core& core) {
    sortEnds(forward);
    for (int i = 0; i < machine.size; ++i) {
        const Literal used = machine.tasks[i].used;
        if (isPresent(i) || core.isFalse(used)) continue;
        const Value latestI = latestStart(i, forward);
        // The latest finish decides: if that one is over by the latest start of i, so are the
        // others that i can't precede. Say i starts by 2 and ends at 6 or later, and j starts by 4
        // and ends at 5 or later: 6 is after 4 and 5 is after 2, so neither order fits and i is
        // left out.
        const LastEnds::End* end = ends.before(finish[forward][i]);
        if (!end || end->last <= latestI || end->task == i) continue;
        const int j = end->task;
        const Value latestJ = latestStart(j, forward);
        because.assign({atMost(machine.start(i, forward), latestI), atMost(machine.start(j, forward), latestJ),
                        atLeast(machine.finish(i, forward), latestJ + 1),
                        atLeast(machine.finish(j, forward), latestI + 1)});
        if (machine.tasks[j].used.exists() && !allTogether) because.push_back(machine.tasks[j].used);
        if (!core.set(~used, because)) return false;
    }
    return true;
}

// ---- explanation

void NoOverlap::explain(const Core& core, Literal needed, int before, int note, Literals& reasons) const {
    const int pair = note / findings, first = pair / machine.size, second = pair % machine.size;
    if (note % findings == noLongerFits) {
        // Time to spare weakens one of the two bounds, so that both were true as early as possible: from there on the
        // conflict teaches something. Mostly that of the second, as conflicts are about starts that come too late.
        const Term finish = machine.finish(first, forward), start = machine.start(second, forward);
        const int finishMove = core.lastMove(finish.side, before);
        const int startMove = core.lastMove(opposite(start.side), before);
        const auto since = [&](Value end) { // the later one first
            const int a = core.entryOf(atLeast(finish, end), finishMove);
            const int b = core.entryOf(atMost(start, end - 1), startMove);
            return std::pair(std::max(a, b), std::min(a, b));
        };
        // Any `end` from `least` up to the known finish proves the conflict. With a finish of at
        // least 10 and a start by 6, an `end` of 10 asks for finish 10 and start by 9, while 7
        // asks for finish 7 and start by 6. Only these two are compared, and a tie keeps the
        // first.
        Value end = finish.offset + core.boundAt(finish.side, finishMove);
        const Value least = start.offset - core.boundAt(opposite(start.side), startMove) + 1;
        if (least < end && since(least) < since(end)) end = least;
        reasons.push_back(atLeast(finish, end));
        reasons.push_back(atMost(start, end - 1));
    } else {
        const auto d = static_cast<Direction>(note % findings);
        // Asks for no more than was needed: if the second had to start at 10 while the push gave
        // 12, a finish of 10 is enough.
        reasons.push_back(atLeast(machine.finish(first, d), needed.bound + machine.start(second, d).offset));
        reasons.push_back(machine.order(first, second, d));
    }
    addUses(first, second, reasons);
}

std::vector<Statement::Push> NoOverlap::pushesOf(const Core&, int, int note, Literals& conditions) const {
    if (note < 0 || note % findings == noLongerFits) return {};
    const int pair = note / findings, first = pair / machine.size, second = pair % machine.size;
    const auto d = static_cast<Direction>(note % findings);
    conditions.push_back(machine.order(first, second, d));
    addUses(first, second, conditions);
    const Term end = machine.finish(first, d), begin = machine.start(second, d);
    return {{end.side, end.offset - begin.offset}};
}

void NoOverlap::addOrders(std::vector<Inequality>& rows) const {
    for (int first = 0; machine.hasOrders() && first < machine.size; ++first)
        for (int second = 0; second < machine.size; ++second) {
            if (first == second) continue;
            Literals conditions{machine.order(first, second)};
            addUses(first, second, conditions);
            const Term end = machine.tasks[first].finish, begin = machine.tasks[second].start;
            // With a finish of x + 5 and a start of y, the row says that y is at least x + 5 while
            // the order holds and both take part.
            rows.push_back(inOrder(end.side, end.offset - begin.offset, begin.side, std::move(conditions)));
        }
}

void NoOverlap::addUses(int i, int j, Literals& reasons) const {
    if (!someOptional) return;
    for (int task : {i, j})
        if (machine.tasks[task].used.exists()) reasons.push_back(machine.tasks[task].used);
}

// ---- branching

// The first two tasks that overlap where every variable is at its lowest: decides their order as in the best solution.
Literal NoOverlap::branch(const Core& core, const std::vector<Value>* best) const {
    std::vector<std::pair<Value, int>> byStart;
    for (int i = 0; i < machine.size; ++i)
        if (holdsAtLowest(core, machine.tasks[i].used)) byStart.push_back({atLowest(core, machine.tasks[i].start), i});
    std::sort(byStart.begin(), byStart.end());
    int running = -1;
    Value end = 0;
    for (auto [begin, task] : byStart) {
        const Value itsEnd = atLowest(core, machine.tasks[task].finish);
        if (running < 0 || begin >= end) {
            running = task;
            end = itsEnd;
            continue;
        }
        const Task &a = machine.tasks[running], &b = machine.tasks[task];
        if (itsEnd == begin && atLowest(core, a.start) == begin) continue; // an empty task at the other's start
        // Start plus finish is twice the middle, which is enough to compare: 2 to 6 gives 8 and 5
        // to 7 gives 12, so the former goes first.
        const auto middle = [&](const Task& t) { // of where it may lie; in the best solution, where that is known
            if (isKnown(best, t.start) && isKnown(best, t.finish))
                return valueIn(*best, t.start) + valueIn(*best, t.finish);
            return core.low(t.start) + core.high(t.finish);
        };
        const bool inOrder = middle(a) <= middle(b);
        const auto open = [&core](Literal l) { return !core.isTrue(l) && !core.isFalse(l); };
        if (machine.hasOrders()) {
            const Literal order = machine.order(running, task);
            if (open(order)) return inOrder ? order : ~order;
        }
        const Literal delays[] = {atLeast(b.start, end), atLeast(a.start, itsEnd)};
        // The preferred delay is tried first, then the other one. When both are decided already,
        // the sweep goes on with whichever task ends later.
        for (Literal l : {delays[!inOrder], delays[inOrder]})
            if (open(l)) return l;
        if (itsEnd > end) {
            running = task;
            end = itsEnd;
        }
    }
    return noLiteral;
}

bool postNoOverlap(Core& core, std::vector<Task> tasks) {
    for (Task& task : tasks) {
        if (!stateDuration(core, task)) return false;
        task.amount = core.constant(1); // of the machine, whatever it takes elsewhere
    }
    // Tasks that are surely left out are dropped; fewer than two can't overlap, so nothing is
    // posted then.
    std::erase_if(tasks, [&core](const Task& task) { return task.used.exists() && core.isFalse(task.used); });
    if (tasks.size() < 2) return true;
    auto statement = std::make_unique<NoOverlap>(std::move(tasks));
    NoOverlap& machine = *statement;
    // Ownership goes to the core, but the reference stays valid, as moving the pointer doesn't
    // move the statement. The watches come afterwards, since `watchAll` gives them tags of its
    // own.
    core.post(std::move(statement), {});
    machine.watchAll(core);
    return true;
}

} // namespace interval
