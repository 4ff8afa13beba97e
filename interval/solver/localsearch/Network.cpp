/*
 * Turns the statements and precedences of a core into a network of moments and links, and derives
 * from it a lower bound for the objective. Tasks and arcs are gathered first; variables whose arcs
 * fix their distance are merged into groups, and a reader numbers these as moments in the order it
 * meets them. The lists are filled once all moments are known, then sorted, measured and thinned
 * out, in that order, as each step uses the result of the one before. The bound combines longest
 * ways with the load of one resource at a time. Two last methods translate between moments and
 * values of variables.
 */
#include "interval/solver/localsearch/Network.h"
#include "interval/solver/statements/Capacity.h"
#include "interval/solver/statements/NoOverlap.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <numeric>
#include <queue>

namespace interval {

namespace {

struct Arc { // from + lag <= to, both variables
    Variable from, to;
    Value lag;
};

// Variables at a fixed distance from each other. Each knows one of its group and the distance to it.
class Groups {
public:
    explicit Groups(int size) : parent(size), distance(size) { std::iota(parent.begin(), parent.end(), 0); }

    // The group's chief, and x - chief.
    std::pair<Variable, Value> find(Variable x) {
        Value sum = 0;
        Variable chief = x;
        while (parent[chief] != chief) {
            sum += distance[chief];
            chief = parent[chief];
        }
        // Hangs each variable on the way directly below the chief. With x at 3 from p and p at 4
        // from the chief, sum is 7: x gets 7, rest falls to 4, and the loop ends at p, whose
        // parent is the chief already.
        for (Value rest = sum; parent[x] != chief && x != chief;) { // shortens the way for the next time
            const Variable next = parent[x];
            const Value step = distance[x];
            parent[x] = chief;
            distance[x] = rest;
            rest -= step;
            x = next;
        }
        return {chief, sum};
    }
    void join(Variable x, Variable y, Value yMinusX) {
        const auto [a, xMinusA] = find(x);
        const auto [b, yMinusB] = find(y);
        if (a == b) return;
        parent[b] = a;
        // This is b - a, written as (x - a) + (y - x) - (y - b). With 2, 5 and 1 it is 6. Only
        // chiefs are hung under others, so distances stored further down stay right.
        distance[b] = xMinusA + yMinusX - yMinusB;
    }

private:
    std::vector<Variable> parent;
    std::vector<Value> distance;
};

// The resource is an index into the capacities, which grow by one for each NoOverlap or Capacity
// statement. A task named by several statements has an entry for each.
struct TaskUse {
    const Task* task;
    int resource;
    bool machine;
};

// Only those who surely take part. Times have to be a variable each.
bool collectTasks(const Core& core, std::vector<TaskUse>& uses, std::vector<Value>& capacities) {
    for (const auto& statement : core.statements()) {
        const auto* machine = dynamic_cast<const NoOverlap*>(statement.get());
        const auto* capacity = dynamic_cast<const Capacity*>(statement.get());
        if (!machine && !capacity) continue;
        for (const Task& task : machine ? machine->members().tasks : capacity->members()) {
            // A task whose use is still undecided is passed over. Leaving it out can only lower
            // the bound, never make it too high.
            if (task.used.exists() && !core.isTrue(task.used)) continue;
            if ((task.start.side | task.finish.side) & 1) return false;
            uses.push_back({&task, static_cast<int>(capacities.size()), machine != nullptr});
        }
        // Pushed after the tasks, so that the size taken above is the index of this entry, and
        // pushed even if no task counted. An open limit enters with its highest value, which keeps
        // the bound valid.
        capacities.push_back(machine ? 1 : core.high(capacity->limit()));
    }
    return !uses.empty();
}

std::vector<Arc> collectArcs(const Core& core, const std::vector<TaskUse>& uses) {
    std::vector<Arc> arcs;
    for (const Precedence& arc : core.precedences()) {
        if (core.kind(variableOf(arc.from)) == Kind::real) continue; // quantities are no times
        const bool forward = !(arc.from & 1) && !(arc.to & 1);
        if (forward && (!arc.condition.exists() || core.isTrue(arc.condition)))
            arcs.push_back({variableOf(arc.from), variableOf(arc.to), arc.lag});
    }
    // A duration that is not constant gives at least its lowest value as a distance. The offsets
    // move over to the lag: duration 5 or more, start offset 0 and finish offset 2 make the finish
    // variable at least 3 behind the start variable.
    for (const auto& [task, resource, machine] : uses)
        if (task->start.side != task->finish.side && !isConstant(task->duration))
            arcs.push_back({variableOf(task->start.side), variableOf(task->finish.side),
                            core.low(task->duration) + task->start.offset - task->finish.offset});
    const auto ends = [](const Arc& arc) { return std::pair{arc.from, arc.to}; };
    // Between the same two variables the greatest lag comes first, so that the erase below keeps
    // the strictest arc. The order by ends is also what the binary search in joinFixedDistances
    // relies on.
    std::sort(arcs.begin(), arcs.end(),
              [&](const Arc& a, const Arc& b) { return ends(a) != ends(b) ? ends(a) < ends(b) : a.lag > b.lag; });
    arcs.erase(std::unique(arcs.begin(), arcs.end(), [&](const Arc& a, const Arc& b) { return ends(a) == ends(b); }),
               arcs.end());
    return arcs;
}

// x + d <= y and y - d <= x.
void joinFixedDistances(const std::vector<Arc>& arcs, Groups& groups) {
    for (const Arc& arc : arcs) {
        // Each pair is handled from its smaller variable; the arc back is then looked up.
        if (arc.from > arc.to) continue;
        // Searches for the same arc with its ends swapped. Arcs 3 to 7 with lag 5 and 7 to 3 with
        // lag -5 leave no play: variable 7 is variable 3 plus 5.
        const auto back = std::lower_bound(arcs.begin(), arcs.end(), arc, [](const Arc& a, const Arc& b) {
            return std::pair{a.from, a.to} < std::pair{b.to, b.from};
        });
        if (back != arcs.end() && back->from == arc.to && back->to == arc.from && back->lag == -arc.lag)
            groups.join(arc.from, arc.to, arc.lag);
    }
}

// Tasks at a fixed distance may get in each other's way wherever they go.
bool fits(std::vector<std::pair<int, Network::Use>> uses, const std::vector<Value>& capacities) {
    const auto group = [](const auto& use) { return std::pair{use.first, use.second.resource}; };
    std::sort(uses.begin(), uses.end(), [&](const auto& a, const auto& b) { return group(a) < group(b); });
    for (std::size_t begin = 0, end = 0; begin < uses.size(); begin = end) {
        while (end < uses.size() && group(uses[end]) == group(uses[begin])) ++end;
        // The load can only rise where a use begins, so looking at these times is enough. With
        // capacity 3, amounts of 2 over [0, 5) and [3, 8) pass at 0 but take 4 at 3. A use that is
        // alone in its group was compared with the capacity in addUses.
        for (std::size_t i = begin; end - begin > 1 && i < end; ++i) {
            const Value time = uses[i].second.delay;
            Value taken = 0;
            for (std::size_t j = begin; j < end; ++j) {
                const Network::Use& use = uses[j].second;
                if (use.delay <= time && time < use.delay + use.duration) taken += use.amount;
            }
            if (taken > capacities[uses[i].second.resource]) return false;
        }
    }
    return true;
}

} // namespace

// Variables become moments as they come up.
class Network::Reader {
public:
    Reader(const Core& core, Network& network, const std::vector<Arc>& arcs)
        : core(core),
          network(network),
          groups(core.variableCount()),
          momentOf(core.variableCount(), -1),
          listed(core.variableCount()) {
        // Has to be done before the first call of place: moments are numbered by chief, and a
        // later join would change the chiefs.
        joinFixedDistances(arcs, groups);
    }

    std::vector<std::pair<int, Use>> uses;           // by moment, like all of these
    std::vector<std::pair<int, Link>> before, after; // their links
    std::vector<std::pair<int, Member>> members;

    // The moment of a variable, and its delay there; none when it is that of a task's start.
    Link place(Variable x, Value start = 0);
    bool addUses(const std::vector<TaskUse>& tasks); // false: a task needs more than there is
    void addLinks(const std::vector<Arc>& arcs);

private:
    const Core& core;
    Network& network;
    Groups groups;
    std::vector<int> momentOf; // by chief
    std::vector<char> listed;
    // Indexed by moment and extended together with the network's release, so the two keep the same
    // length.
    std::vector<Value> origins; // the moment - its chief
};

// The first variable of a group to come up fixes where its moment lies; for later ones start has
// no effect. A variable at 4 from its chief with start 2 sets the origin to 6 and gets delay -2,
// so the task's start itself lies at delay 0.
Network::Link Network::Reader::place(Variable x, Value start) {
    const auto [chief, distance] = groups.find(x);
    int& moment = momentOf[chief];
    if (moment < 0) {
        moment = network.size();
        network.release.push_back(noWay);
        origins.push_back(distance + start);
    }
    const Value delay = distance - origins[moment];
    // Lists a variable once, and lets its lower bound push the release of the whole moment. As a
    // new moment comes with an unlisted variable, no moment is left without a member, which
    // momentsOf needs.
    if (!listed[x]) {
        listed[x] = true;
        members.push_back({moment, {x, delay}});
        network.release[moment] = std::max(network.release[moment], core.low(x) - delay);
    }
    return {moment, delay};
}

bool Network::Reader::addUses(const std::vector<TaskUse>& tasks) {
    for (const auto& [task, resource, machine] : tasks) {
        const Value duration = std::max<Value>(0, core.low(task->duration));
        const Value amount = machine ? 1 : core.low(task->amount);
        const auto [moment, delay] = place(variableOf(task->start.side), task->start.offset);
        // The finish needs a place even if the use is skipped below, so that valuesOf gives it a
        // value too.
        if (task->finish.side != task->start.side) place(variableOf(task->finish.side));
        // Without an amount or a duration a task takes nothing from a capacity. On a machine an
        // empty task is kept, as it still may not lie inside another one.
        if (amount <= 0 || (duration == 0 && !machine)) continue;
        if (amount > network.capacities[resource]) return false;
        uses.push_back({moment, {resource, delay + task->start.offset, duration, amount}});
    }
    return true;
}

// Runs after addUses, so that moments with tasks have their origin at a task's start and not at
// whatever variable an arc names first.
void Network::Reader::addLinks(const std::vector<Arc>& arcs) {
    for (const Arc& arc : arcs) {
        const auto [from, fromDelay] = place(arc.from);
        const auto [to, toDelay] = place(arc.to);
        // Both ends move together here, and a link from a moment to itself would look like a
        // circle to sort.
        if (from == to) continue;
        // Rewrites the arc from variables to moments. Lag 5 with delays 2 and 3 makes the later
        // moment come at least 4 after the earlier one.
        const Value lag = arc.lag + fromDelay - toDelay;
        before.push_back({to, {from, lag}});
        after.push_back({from, {to, lag}});
    }
}

std::optional<Network> Network::read(Core& core, Variable objective) {
    Network network;
    std::vector<TaskUse> tasks;
    if (!collectTasks(core, tasks, network.capacities) || core.stopped()) return {};
    const std::vector<Arc> arcs = collectArcs(core, tasks);
    if (core.stopped()) return {};
    Reader reader(core, network, arcs);
    if (!reader.addUses(tasks) || core.stopped() || !fits(reader.uses, network.capacities) || core.stopped()) return {};
    reader.addLinks(arcs);
    const auto [goal, goalDelay] = reader.place(objective);
    network.objective = goal;
    network.objectiveVariable = objective;
    network.objectiveDelay = goalDelay;
    // Taken after the last call of place, since links and the objective may still add moments.
    const int size = network.size();
    network.predecessors.fill(size, reader.before);
    network.successors.fill(size, reader.after);
    network.allUses.fill(size, reader.uses);
    network.members.fill(size, reader.members);
    if (network.before(goal).empty() || core.stopped() || !network.sort()) return {};
    network.measure();
    network.dropImplied(reader.before, reader.after);
    return network;
}

// Mostly every task is stated to end before the objective: all but the last ones of their chains say nothing new.
void Network::dropImplied(std::vector<std::pair<int, Link>>& before, std::vector<std::pair<int, Link>>& after) {
    // Compares a direct link to the objective with the longest way through another successor. If
    // that one is 4 behind and has a tail of 3, a direct lag of 7 says nothing new, while 8 stays.
    // It reads the successors as filled before, so they must not be refilled until both lists are
    // thinned.
    const auto isImplied = [this](int from, const Link& link) {
        if (link.moment != objective) return false;
        const std::span<const Link> all = successors.of(from);
        return std::any_of(all.begin(), all.end(), [&](const Link& other) {
            return other.moment != objective && other.lag + tails[other.moment] >= link.lag;
        });
    };
    std::erase_if(before, [&](const auto& entry) {
        return entry.first == objective && isImplied(entry.second.moment, {objective, entry.second.lag});
    });
    std::erase_if(after, [&](const auto& entry) { return isImplied(entry.first, entry.second); });
    predecessors.fill(size(), before);
    successors.fill(size(), after);
}

// False: the precedences run in a circle.
bool Network::sort() {
    std::vector<int> waiting(size());
    for (int i = 0; i < size(); ++i)
        if ((waiting[i] = static_cast<int>(before(i).size())) == 0) order.push_back(i);
    // The order serves as its own queue: a moment joins when its last predecessor is done. Moments
    // on a circle, or behind one, never get down to zero and are missing in the end.
    for (std::size_t i = 0; i < order.size(); ++i)
        for (const Link& link : after(order[i]))
            if (--waiting[link.moment] == 0) order.push_back(link.moment);
    return static_cast<int>(order.size()) == size();
}

void Network::measure() {
    heads = release;
    tails.assign(size(), noWay);
    tails[objective] = 0;
    for (int i : order)
        for (const Link& link : before(i)) heads[i] = std::max(heads[i], heads[link.moment] + link.lag);
    for (auto i = order.rbegin(); i != order.rend(); ++i)
        for (const Link& link : after(*i))
            if (tails[link.moment] > noWay) tails[*i] = std::max(tails[*i], tails[link.moment] + link.lag);
}

// ---- the bound

Value Network::lowestObjective() const {
    std::vector<std::vector<Part>> parts(capacities.size());
    for (int i = 0; i < size(); ++i)
        for (const Use& use : uses(i))
            if (tails[i] > noWay && use.duration > 0)
                parts[use.resource].push_back(
                    {heads[i] + use.delay, use.duration, tails[i] - use.delay - use.duration, use.amount});
    Value lowest = heads[objective];
    for (std::size_t r = 0; r < parts.size(); ++r)
        if (!parts[r].empty())
            lowest = std::max(lowest, capacities[r] == 1 ? interrupted(parts[r]) : loaded(parts[r], capacities[r]));
    return lowest + objectiveDelay;
}

// One machine, tasks may be interrupted: at any time the one with the longest tail runs (J. R. Jackson's rule).
Value Network::interrupted(std::vector<Part>& parts) {
    std::sort(parts.begin(), parts.end(), [](const Part& a, const Part& b) { return a.head < b.head; });
    std::priority_queue<std::pair<Value, Value>> ready; // tail, what is left of the duration
    Value now = parts[0].head, lowest = noWay;
    for (std::size_t next = 0; next < parts.size() || !ready.empty();) {
        if (ready.empty()) now = std::max(now, parts[next].head);
        for (; next < parts.size() && parts[next].head <= now; ++next)
            ready.push({parts[next].tail, parts[next].duration});
        const auto [tail, left] = ready.top();
        ready.pop();
        // Runs until the task is done or the next one arrives, as that one may have a longer tail.
        // All heads up to now are in the queue already, so the run is longer than zero.
        const Value run = next < parts.size() ? std::min(left, parts[next].head - now) : left;
        now += run;
        if (run < left)
            ready.push({tail, left - run});
        else
            lowest = std::max(lowest, now + tail);
    }
    return lowest;
}

// The work of all tasks that can't start before some time, and leave at least some tail, has to fit between the two.
Value Network::loaded(std::vector<Part>& parts, Value capacity) {
    constexpr std::size_t mostStarts = 300; // looked at, so that thousands of tasks cost no seconds
    // With falling tails, the part just added has the smallest tail of all the work summed so far.
    std::sort(parts.begin(), parts.end(), [](const Part& a, const Part& b) { return a.tail > b.tail; });
    std::vector<Value> starts;
    for (const Part& part : parts) starts.push_back(part.head);
    std::sort(starts.begin(), starts.end());
    starts.erase(std::unique(starts.begin(), starts.end()), starts.end());
    Value lowest = noWay;
    // Up to 299 starts are all looked at; 900 give a step of 4 and 225 looks. A skipped start can
    // make the bound weaker but not wrong.
    const std::size_t step = starts.size() / mostStarts + 1;
    for (std::size_t i = 0; i < starts.size(); i += step) {
        Value work = 0;
        for (const Part& part : parts) {
            if (part.head < starts[i]) continue;
            work += part.duration * part.amount;
            // The work is divided by the capacity and rounded up: 7 units on capacity 2 take 4, so
            // from start 0 with a tail of 5 the bound is 9.
            lowest = std::max(lowest, starts[i] + (work + capacity - 1) / capacity + part.tail);
        }
    }
    return lowest;
}

// ---- solutions

std::vector<std::pair<Variable, Value>> Network::valuesOf(const std::vector<Value>& moments) const {
    std::vector<std::pair<Variable, Value>> values;
    for (int i = 0; i < size(); ++i)
        for (const Member& member : members.of(i)) values.push_back({member.variable, moments[i] + member.delay});
    return values;
}

std::vector<Value> Network::momentsOf(const std::vector<Value>& solution) const {
    std::vector<Value> moments;
    for (int i = 0; i < size(); ++i) {
        // Any member would do for a solution that keeps the fixed distances, so the first is
        // taken. This undoes valuesOf.
        const Member& member = members.of(i)[0];
        moments.push_back(solution[member.variable] - member.delay);
    }
    return moments;
}

} // namespace interval
