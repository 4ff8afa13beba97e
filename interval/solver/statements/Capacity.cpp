/*
 * Keeps the tasks that run together within a capacity. propagate reads bounds into now, builds the
 * profile of what surely runs and keeps its tight stretches, where some open task may not fit;
 * narrow then moves starts, finishes, amounts and use accordingly. The reasons for each bound are
 * gathered from the state that read left, so read and buildProfile must go first. For tree search,
 * prepareTree states orders between tasks that can't all run together, and branch picks a delay
 * where the lowest times overload the capacity. postCapacity drops tasks that take nothing and
 * posts the rest.
 */
#include "interval/solver/statements/Capacity.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <bit>
#include <limits>
#include <utility>

namespace interval {

namespace {
// The block's length divided by the task's, rounded down, must exceed this: a task of 3 crosses a
// block of 29 at once, but one of 14 step by step.
constexpr Value longBlock = 4; // times the task's length: crossed in one step
constexpr Value never = std::numeric_limits<Value>::max();

// The place of the first number above the limit. Without a branch to guess: this is asked for every task.
std::size_t firstBehind(const std::vector<Value>& sorted, Value limit) {
    // In {2, 5, 9} with limit 5, step 2 gets to place 2, and step 1 stays there as 9 is above.
    // Where no number is above the limit, the answer is the size, so 0 for an empty list.
    std::size_t place = 0;
    for (std::size_t step = std::bit_floor(sorted.size()); step > 0; step /= 2) {
        const std::size_t next = place + step;
        const bool below = next <= sorted.size() && sorted[next - 1] <= limit;
        place = below ? next : place;
    }
    return place;
}

template <class Event>
void sortAgain(std::vector<Event>& events) { // almost sorted
    for (std::size_t i = 1; i < events.size(); ++i) {
        const Event moving = events[i];
        std::size_t place = i;
        for (; place > 0 && events[place - 1].time > moving.time; --place) events[place] = events[place - 1];
        events[place] = moving;
    }
}
} // namespace

Capacity::Capacity(std::vector<Task> all, Term capacity)
    : tasks(std::move(all)), capacity(capacity), now(tasks.size()) {
    rank = Rank::capacity;
    cost = 3 * static_cast<int>(tasks.size());
}

void Capacity::watchAll(Core& core) {
    const int size = static_cast<int>(tasks.size());
    // A task's tag is its place in tasks. The tag behind the last one stands for the capacity, so
    // read must take it out before tags serve as places.
    for (int j = 0; j <= size; ++j) {
        std::vector<Side> sides;
        if (j < size)
            addSides(sides, tasks[j]);
        else
            addSides(sides, capacity);
        watch(core, *this, std::move(sides), j);
    }
}

bool Capacity::propagate(Core& core) {
    const bool changed = read(core);
    if (changed && !buildProfile(core)) return false;
    if (tight.empty()) return true;
    // Another profile may concern every task. If it is the same, only those whose own bounds moved
    // can find something new.
    if (changed) {
        constexpr int asksAfter = 256; // tasks
        for (int j = 0; j < static_cast<int>(tasks.size()); ++j) {
            if (j % asksAfter == asksAfter - 1 && core.stopped()) return true;
            if (now[j].open && !narrow(core, j)) return false;
        }
        return true;
    }
    for (int j : touched)
        if (now[j].open && !narrow(core, j)) return false;
    return true;
}

// True when the profile may be another one.
bool Capacity::read(const Core& core) {
    const int size = static_cast<int>(tasks.size());
    bool changed = room != core.high(capacity);
    room = core.high(capacity);
    // When this count has moved, the touched tasks aren't relied on: all are read and the profile
    // is built anew. The capacity's tag may stay among them then, since propagate goes over all
    // tasks instead.
    if (readAt != core.returns()) {
        readAt = core.returns();
        for (int j = 0; j < size; ++j) changed |= readTask(core, j);
        return true;
    }
    if (std::erase(touched, size)) untouch(size); // the capacity's own tag, if it is watched
    for (int j : touched) changed |= readTask(core, j);
    return changed;
}

bool Capacity::readTask(const Core& core, int j) {
    const Task& task = tasks[j];
    Bounds& bounds = now[j];
    // Taken before the bounds are overwritten: the answer tells whether the task's part in the
    // profile has changed. With starts of 2 to 4 and finishes of 7 to 9, this part is [4, 7).
    const bool ran = bounds.surelyRuns();
    const Bounds before = bounds;
    bounds.earliestStart = core.low(task.start);
    bounds.latestStart = core.high(task.start);
    bounds.earliestFinish = core.low(task.finish);
    bounds.latestFinish = core.high(task.finish);
    bounds.amount = core.low(task.amount);
    bounds.takesPart = surelyUsed(core, task);
    // Open means that narrow may still find something. The lines below override this: an amount to
    // settle keeps a task open, and so does a use that is undecided.
    bounds.open =
        bounds.amount > 0 && (bounds.earliestStart < bounds.latestStart || bounds.earliestFinish < bounds.latestFinish);
    if (!core.fixed(task.amount)) bounds.open = true;
    if (!bounds.takesPart) bounds.open = !core.isFalse(task.used);
    const bool runs = bounds.surelyRuns();
    // The flag keeps a task from having two pairs of events; buildProfile fills in their times.
    if (runs && !bounds.inProfile) {
        bounds.inProfile = true;
        begins.push_back({0, j});
        ends.push_back({0, j});
    }
    if (!ran && !runs) return false;
    return ran != runs || before.latestStart != bounds.latestStart || before.earliestFinish != bounds.earliestFinish ||
           before.amount != bounds.amount;
}

bool Capacity::buildProfile(Core& core) {
    const auto stopped = [this](const Event& event) { return !now[event.task].surelyRuns(); };
    // The flags must go first, while the events that name these tasks are still there.
    for (const Event& event : begins)
        if (stopped(event)) now[event.task].inProfile = false;
    std::erase_if(begins, stopped);
    std::erase_if(ends, stopped);
    for (Event& event : begins) event.time = now[event.task].latestStart;
    for (Event& event : ends) event.time = now[event.task].earliestFinish;
    sortAgain(begins);
    sortAgain(ends);

    longestRun = 0;
    for (const Event& event : begins) longestRun = std::max(longestRun, now[event.task].earliestFinish - event.time);

    // A stretch where even the largest open task fits can push no start or finish: with room 10
    // and largest 3, a load of 7 is left out and 8 is tight.
    Value largestOpen = 0;
    for (const Bounds& bounds : now)
        if (bounds.open) largestOpen = std::max(largestOpen, bounds.amount);
    for (auto* part : {&tightBegins, &tightEnds}) part->clear();
    tight.clear();
    peak = 0;
    Value load = 0;
    for (std::size_t begin = 0, end = 0; end < ends.size();) {
        const auto next = [&] {
            return std::min(begin < begins.size() ? begins[begin].time : never,
                            end < ends.size() ? ends[end].time : never);
        };
        const Value time = next();
        for (; begin < begins.size() && begins[begin].time == time; ++begin) load += now[begins[begin].task].amount;
        for (; end < ends.size() && ends[end].time == time; ++end) load -= now[ends[end].task].amount;
        if (load + largestOpen > room) {
            tight.push_back({time, next(), load});
            tightBegins.push_back(time);
            tightEnds.push_back(next());
        }
        if (load <= peak) continue;
        peak = load;
        if (peak <= core.low(capacity)) continue;
        // The capacity must reach this, or it is a contradiction.
        const Value middle = time + (next() - time) / 2;
        // The reason names one moment in the middle: the others need only start by then and finish
        // later, which holds in more cases than their present bounds would.
        because.clear();
        explainLoad(middle, middle, -1, load);
        if (!core.set(atLeast(capacity, load), because)) return false;
    }
    return true;
}

bool Capacity::narrow(Core& core, int j) {
    // The peak may hold this task's own amount too, so the test may let a task go on in vain, but
    // it stops none that the profile could narrow.
    if (peak + now[j].amount <= room && core.fixed(tasks[j].amount)) return true;
    if (!now[j].takesPart) return limitUncertain(core, j);
    if (!core.fixed(tasks[j].amount) && !limitAmount(core, j)) return false;
    return pushStart(core, j) && pushFinish(core, j);
}

bool Capacity::pushStart(Core& core, int j) {
    const auto& [start, finish, duration, used, taken] = tasks[j];
    const Bounds& task = now[j];
    // From here on the profile holds the task's own amount, which must not be counted twice. Its
    // run begins with an event, so no block lies across this border.
    const Value ownPart = task.surelyRuns() ? task.latestStart : never;
    const Value until = std::min(ownPart, task.earliestFinish);
    auto block = tight.begin() + firstBehind(tightEnds, task.earliestStart);
    while (block != tight.end() && block->begin < until && block->load + task.amount <= room) ++block;
    if (block == tight.end() || block->begin >= until) return true; // most leave here
    for (; block != tight.end() && block->begin < core.low(finish) && block->begin < ownPart; ++block) {
        if (block->load + task.amount <= room) continue;
        // Each turn asks the core anew, as the last one moved the bounds. A task of 3 that
        // finishes at 3 or later meets block [1, 9): it can't run at 2, so it starts at 3 or
        // later; then moments 5 and 8 give 6 and 9.
        while (core.low(start) < std::min(block->end, core.low(finish))) {
            const Value length = core.low(finish) - core.low(start);
            const Value first = std::max(block->begin, core.low(start));
            Value last = std::min(block->end, core.low(finish)) - 1, from = last;
            because.clear();
            // In a long block one reason covers it whole: for [1, 30) a finish of 2 or later is
            // enough to move the start to 30 at once, but the others must run all the way from 1
            // to 29. Without a duration of at least 1 this wouldn't follow, as the task might
            // start and finish at one moment inside.
            if ((block->end - first) / length > longBlock && core.low(duration) > 0) {
                from = first;
                last = block->end - 1;
                explainDuration(j);
            }
            because.push_back(atLeast(finish, from + 1));
            explainTask(j);
            explainLoad(from, last, j, room + 1 - task.amount);
            if (!core.set(atLeast(start, last + 1), because)) return false;
            if (start.side != finish.side) break; // the finish follows later
        }
    }
    return true;
}

bool Capacity::pushFinish(Core& core, int j) {
    const auto& [start, finish, duration, used, taken] = tasks[j];
    const Bounds& task = now[j];
    // The mirror of pushStart: blocks that end by here hold the task's own run or lie before it.
    const Value ownPart = task.surelyRuns() ? task.earliestFinish : -never;
    auto behind = tight.begin() + firstBehind(tightBegins, task.latestFinish - 1);
    while (behind != tight.begin()) {
        const Segment& block = *--behind;
        if (block.end <= core.high(start) || block.end <= ownPart) break;
        if (block.load + task.amount <= room) continue;
        // With block [4, 8), latest start 6 and latest finish 10, the task can't run at 6, so it
        // finishes by 6; if the start follows to 2, the next turn gives 4.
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
            explainLoad(first, to, j, room + 1 - task.amount);
            if (!core.set(atMost(finish, first), because)) return false;
            if (start.side != finish.side) break;
        }
    }
    return true;
}

// A task that may still be left out: where it would surely run, is there room?
bool Capacity::limitUncertain(Core& core, int j) {
    if (now[j].amount <= 0) return true;
    // If it were used, it would surely run from its latest start to its earliest finish. One
    // moment there without room is enough, so the first such block decides.
    for (std::size_t i = firstBehind(tightEnds, now[j].latestStart); i < tight.size(); ++i) {
        const Segment& block = tight[i];
        if (block.begin >= now[j].earliestFinish) break;
        const Value from = std::max(block.begin, now[j].latestStart), to = std::min(block.end, now[j].earliestFinish);
        if (from >= to || block.load + now[j].amount <= room) continue;
        because.clear();
        because.push_back(atMost(tasks[j].start, from));
        because.push_back(atLeast(tasks[j].finish, from + 1));
        explainAmount(j);
        explainLoad(from, from, j, room + 1 - now[j].amount);
        return core.set(~tasks[j].used, because);
    }
    return true;
}

bool Capacity::limitAmount(Core& core, int j) {
    for (std::size_t i = firstBehind(tightBegins, now[j].latestStart - 1); i < tight.size(); ++i) {
        const Segment& block = tight[i];
        if (block.end > now[j].earliestFinish) break;
        // The profile holds the least amount of this task: with room 10, load 8 and 2 of that its
        // own, the others take 6 and it may have at most 4.
        const Value others = block.load - (now[j].surelyRuns() ? now[j].amount : 0);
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
    // The amount as it was read, since the loads of the profile were summed from it; the core may
    // know more by now.
    if (variableOf(tasks[j].amount.side) != 0) because.push_back(atLeast(tasks[j].amount, now[j].amount));
}

// Enough tasks that surely run over [from, to] to take this load; the smallest are left out first.
void Capacity::explainLoad(Value from, Value to, int except, Value load) {
    running.clear();
    Value sum = 0;
    // Whoever begins at from - longestRun or earlier is over by from: with 20 and 5, runs that
    // begin by 15 finish by 20. So the search starts behind them.
    const auto first = std::upper_bound(begins.begin(), begins.end(), from - longestRun,
                                        [](Value time, const Event& event) { return time < event.time; });
    for (auto event = first; event != begins.end() && event->time <= from; ++event) {
        const int task = event->task;
        if (now[task].earliestFinish <= to || task == except) continue;
        running.push_back({now[task].amount, task});
        sum += now[task].amount;
    }
    std::sort(running.begin(), running.end());
    // With amounts 1, 3 and 4 and a load of 6, the sum of 8 can spare the 1, but not the 3 as
    // well. Fewer reasons make a fact that holds more often.
    for (auto [taken, task] : running) {
        if (sum - taken >= load) {
            sum -= taken;
            continue;
        }
        // Looser than the present bounds, but enough to run over the whole of [from, to].
        because.push_back(atMost(tasks[task].start, from));
        because.push_back(atLeast(tasks[task].finish, to + 1));
        explainTask(task);
    }
    // Without an excepted task the conclusion is about the capacity itself, so its upper bound is
    // no reason.
    if (except >= 0 && variableOf(capacity.side) != 0) because.push_back(atMost(capacity, room));
}

// ---- tree search

// Each of two tasks pushes the other, as both lie in a phase that may not last for longer.
bool Capacity::someStayClose(const Core& core) const {
    std::vector<std::vector<Side>> following(2 * static_cast<std::size_t>(core.variableCount()));
    for (const Precedence& arc : core.precedences())
        if (!arc.condition.exists()) following[arc.from].push_back(arc.to);
    std::vector<std::vector<char>> pushed; // by task: which sides
    for (const Task& task : tasks) {
        std::vector<char>& sides = pushed.emplace_back(following.size());
        std::vector<Side> waiting{task.start.side};
        while (!waiting.empty()) {
            const Side side = waiting.back();
            waiting.pop_back();
            if (std::exchange(sides[side], true)) continue;
            waiting.insert(waiting.end(), following[side].begin(), following[side].end());
        }
    }
    for (std::size_t i = 0; i < tasks.size(); ++i)
        for (std::size_t j = 0; j < i; ++j) {
            const Side a = tasks[i].start.side, b = tasks[j].start.side;
            if (a != b && pushed[i][b] && pushed[j][a]) return true;
        }
    return false;
}

// How long a task lasts is open: it may hang on other times, or be what the search is for.
bool Capacity::someDurationIsOpen(const Core& core) const {
    return std::any_of(tasks.begin(), tasks.end(), [&core](const Task& task) { return !core.fixed(task.duration); });
}

// The smallest sets of tasks that take too much together, whenever they run. Those that some capacities suffice for
// come last, and are left out if they are too many. None: there are too many anyway.
std::vector<Capacity::Overload> Capacity::findOverloads(const Core& core) const {
    constexpr std::size_t mostSets = 500;
    const auto amount = [&](int task) { return core.low(tasks[task].amount); };
    std::vector<int> members; // the largest first
    for (int j = 0; j < static_cast<int>(tasks.size()); ++j)
        if (surelyUsed(core, tasks[j]) && core.high(tasks[j].duration) > 0 && amount(j) > 0) members.push_back(j);
    std::stable_sort(members.begin(), members.end(), [&](int a, int b) { return amount(a) > amount(b); });

    const Value most = core.high(capacity);
    // First all sets above the smallest possible capacity. If they are more than mostSets, only
    // those above the largest one, which no choice of capacity can allow.
    for (const Value least : {core.low(capacity), most}) {
        std::vector<Overload> sets;
        std::vector<int> chosen;
        const auto add = [&](const auto& self, std::size_t next, Value load) -> bool {
            // As amounts fall, the last member is the smallest. Without it the set still fitted
            // the largest capacity, so it would fit without any other member too. With a capacity
            // of 8 and amounts 5, 4, 3, 2 the sets are {5, 4}, {5, 3, 2} and {4, 3, 2}.
            for (; next < members.size(); ++next) {
                const Value together = load + amount(members[next]);
                chosen.push_back(members[next]);
                if (together > least) sets.push_back({chosen, together});
                if (sets.size() > mostSets || (together <= most && !self(self, next + 1, together))) return false;
                chosen.pop_back();
            }
            return true;
        };
        if (!add(add, 0, 0)) continue;
        std::stable_partition(sets.begin(), sets.end(), [most](const Overload& set) { return set.load > most; });
        return sets;
    }
    return {};
}

// The first is over before the second starts, whenever the order holds.
bool Capacity::stateOrder(Core& core, int first, int second, Literal order) {
    orders[placeOf(first, second)] = order;
    return core.addPrecedence(tasks[first].finish, 0, tasks[second].start, order);
}

bool Capacity::keepApart(Core& core, const Overload& overload) {
    const std::vector<int>& together = overload.tasks;
    const bool mayFit = overload.load <= core.high(capacity);
    const auto takesTime = [&](int task) { return core.low(tasks[task].duration) > 0; };
    // One variable decides both ways, so exactly one order holds. Both tasks must last for that:
    // one of duration 0 might do without an order.
    if (together.size() == 2 && !mayFit && takesTime(together[0]) && takesTime(together[1])) { // as on a machine
        const int i = together[0], j = together[1];
        const Task &a = tasks[i], &b = tasks[j];
        const Variable first = core.newOrder({a.start, a.finish, b.start, b.finish});
        return stateOrder(core, i, j, holds(first)) && stateOrder(core, j, i, fails(first));
    }
    // Tasks that overlap two by two all share a moment. So it is enough that one pair is in order,
    // or that the capacity or a duration gives way.
    Literals some;
    if (mayFit) some.push_back(atLeast(capacity, overload.load));
    for (int first : together) {
        if (!takesTime(first)) some.push_back(atMost(tasks[first].duration, 0)); // then it fits in everywhere
        for (int second : together) {
            if (first == second) continue;
            // A pair may occur in several sets; its order is stated once and shared.
            if (!orderOf(first, second).exists() && !stateOrder(core, first, second, holds(core.newBoolean())))
                return false;
            some.push_back(orderOf(first, second));
        }
    }
    return core.addClause(std::move(some));
}

bool Capacity::prepareTree(Core& core) {
    constexpr std::size_t mostTasks = 20, mostPrecedences = 2000;
    // Orders are stated once, however often this is called. They may be left out, as propagate
    // keeps the capacity without them.
    if (std::exchange(isPrepared, true) || tasks.size() > mostTasks) return true;
    if (core.precedences().size() > mostPrecedences) return true;
    if (!someStayClose(core) && !someDurationIsOpen(core)) return true;
    const std::vector<Overload> overloads = findOverloads(core);
    if (overloads.empty()) return true;
    orders.assign(tasks.size() * tasks.size(), noLiteral);
    return std::all_of(overloads.begin(), overloads.end(),
                       [&](const Overload& overload) { return keepApart(core, overload); });
}

Literal Capacity::branch(const Core& core, const std::vector<Value>* best) const {
    // Everything is taken at its lowest value: if that overloads no moment, the answer is
    // noLiteral.
    const Value most = atLowest(core, capacity);
    struct Stretch {
        Value begin, end;
        int task;
    };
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
        // All who begin at the same moment are gathered before the choice is made.
        if (load <= most || (i + 1 < order.size() && order[i + 1].begin == order[i].begin)) continue;

        std::sort(together.begin(), together.end(), [](const Stretch& a, const Stretch& b) { return a.end < b.end; });
        Literal delay = noLiteral;
        std::pair<Value, Value> latest{-never, 0};
        for (std::size_t k = 0; k < together.size(); ++k) {
            const Task& task = tasks[together[k].task];
            // Each is to wait for the one who finishes first, and that one for the second.
            const Stretch& other = together[k == 0 && together.size() > 1 ? 1 : 0];
            Literal later = orderOf(other.task, together[k].task);
            // Without a usable order between the two, the delay is stated as a time.
            if (!later.exists() || core.isFalse(later)) later = atLeast(task.start, other.end);
            if (core.isTrue(later) || core.isFalse(later)) continue;
            // The one that starts last in the best solution is delayed; where none is known, the
            // one with the latest finish. Equal ones are told apart by their latest start.
            const Value preferred = isKnown(best, task.start) ? valueIn(*best, task.start) : core.high(task.finish);
            const std::pair<Value, Value> key{preferred, core.high(task.start)};
            if (delay.exists() && key <= latest) continue;
            latest = key;
            delay = later;
        }
        return delay;
    }
    return noLiteral;
}

bool postCapacity(Core& core, std::vector<Task> tasks, Term capacity) {
    for (const Task& task : tasks)
        if (!stateDuration(core, task)) return false;
    // Who needs more than there is can't run at all: else that is found out moment by moment.
    for (const Task& task : tasks) {
        if (core.low(task.amount) <= core.high(capacity)) continue;
        Literals idle{atMost(task.duration, 0)};
        if (task.used.exists()) idle.push_back(~task.used);
        if (!core.addClause(std::move(idle))) return false;
    }
    std::erase_if(tasks, [&core](const Task& task) {
        return core.high(task.amount) <= 0 || core.high(task.duration) <= 0 ||
               (task.used.exists() && core.isFalse(task.used));
    });
    Value most = 0; // amounts may have no limit: so the sum goes no further than it matters
    for (const Task& task : tasks)
        if (most <= core.low(capacity)) most += core.high(task.amount);
    // Even all at once fit into the smallest capacity, so nothing needs to be watched.
    if (most <= core.low(capacity)) return true;
    // Who runs needs room by itself; the profile only knows the moments at which somebody surely runs.
    for (const Task& task : tasks)
        if (core.low(task.duration) > 0 && core.high(task.amount) > core.low(capacity) &&
            !core.addPrecedence(task.amount, 0, capacity, task.used))
            return false;
    auto& posted = static_cast<Capacity&>(core.post(std::make_unique<Capacity>(std::move(tasks), capacity), {}));
    posted.watchAll(core);
    return true;
}

} // namespace interval
