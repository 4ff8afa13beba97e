/*
 * Builds schedules task by task and measures unfinished ones against each other. begin must run
 * first: it makes the empty beginning, and the ties and twins that later steps read. place adds
 * one task, updating when people are free, what is taken of the rations and the windows of open
 * times, and returns false at a dead end. roomOf and List::covers serve the comparison, List keeps
 * many beginnings in flat arrays, and waysOf turns steps back into ways of the real kinds.
 */
#include "interval/solver/smallplans/Beginnings.h"
#include <cstring>
#include <numeric>

namespace interval {

Beginnings::Beginnings(const SmallPlan& plan, const Refusals& refusals) : plan(plan), refusals(refusals) {
    readPeople();
}

// Where all tasks that need only a part of a crew can be done at once, they wait for nothing but those that need all of
// it: what the first and the last one of the crew do tells everything.
void Beginnings::readPeople() {
    // The people of kind k stand from firsts[k] up to firsts[k + 1], so counts 2 and 3 give 0, 2,
    // 5; the last entry is the number of all people.
    firsts.push_back(0);
    for (int kind = 0; kind < static_cast<int>(plan.counts.size()); ++kind) {
        const int count = plan.counts[kind], first = firsts.back();
        int parts = 0;
        for (const SmallPlan::Task& task : plan.tasks) {
            int most = 0;
            for (const std::vector<Need>& crew : task.crews)
                for (const Need& need : crew)
                    if (need.kind == kind && need.count < count) most = std::max(most, need.count);
            parts += most;
        }
        // With 4 people and tasks that need 1, 2 and 4 of them, parts is 3 and only places 0 and 3
        // tell. One more task that needs 2 makes it 5, and all four places do.
        for (int i = 0; i < count; ++i)
            if (parts > count || i == 0 || i == count - 1) telling.push_back({first + i, plan.holds[kind] != 0});
        firsts.push_back(first + count);
    }
}

const Beginning& Beginnings::begin(const std::vector<SmallPlan::Window>& windows) {
    first.head.undone = (Beginning::Set{1} << plan.size()) - 1;
    for (int time = 0; time < plan.times(); ++time)
        first.windows[time] = {static_cast<std::int16_t>(windows[time].first),
                               static_cast<std::int16_t>(windows[time].last)};
    readTies(windows);
    findTwins();
    return first;
}

// Many orders hold anyway in these windows.
void Beginnings::readTies(const std::vector<SmallPlan::Window>& windows) {
    const auto lagOf = [&](int first, int second) {
        const int lag = plan.lags[first][second];
        // If the first time is at most 4 and the lag is 3, a second one that can't come before 7
        // keeps the order anyway, and the lag is dropped.
        return windows[first].last + lag > windows[second].first ? lag : SmallPlan::noOrder;
    };
    ties.assign(plan.size(), {});
    tied.clear();
    tiedOfTasks = 0;
    for (int time = 0; time < plan.times(); ++time) {
        bool isTied = false;
        for (int own = 0; own < 2 * plan.size(); ++own) {
            const Tie tie{time, plan.isFinish(own), lagOf(own, time), lagOf(time, own)};
            // Times 2 * task and 2 * task + 1 belong to a task, those from 2 * size on to the
            // ends. A task's own two times need no tie.
            const bool isOfSame = time < 2 * plan.size() && time / 2 == own / 2;
            if (isOfSame || (tie.after == SmallPlan::noOrder && tie.before == SmallPlan::noOrder)) continue;
            ties[own / 2].push_back(tie);
            isTied = true;
        }
        if (!isTied) continue;
        // Times are added in ascending order, so those of tasks come first and the ends follow
        // from index tiedOfTasks on; roomOf and covers rely on that.
        tied.push_back(time);
        tiedOfTasks += time < 2 * plan.size();
    }
    // Has to match what roomOf writes: one entry for each telling person and each ration, two for
    // each tied time of a task.
    const std::size_t times = telling.size() + plan.rations.size() + 2 * tiedOfTasks;
    room.assign(std::max<std::size_t>((times + timesInWord - 1) / timesInWord, 1), 0);
}

// ---- who can stand in for each other

void Beginnings::findTwins() {
    twins.clear();
    for (int kind = 0; kind < static_cast<int>(plan.counts.size()); ++kind)
        for (int other = kind + 1; other < static_cast<int>(plan.counts.size()); ++other)
            if (areTwins(kind, other)) {
                twins.push_back({kind, other});
                // One partner is enough: three like kinds 0, 1 and 2 make the pairs 0-1 and 1-2,
                // and sortTwins repeats until the whole chain is in order.
                break;
            }
}

// Whatever one of them can do, the other one can do as well in his place.
bool Beginnings::areTwins(int kind, int other) const {
    if (plan.counts[kind] != plan.counts[other] || plan.holds[kind] != plan.holds[other]) return false;
    std::vector<int> who(plan.counts.size());
    std::iota(who.begin(), who.end(), 0);
    std::swap(who[kind], who[other]);
    for (int task = 0; task < plan.size(); ++task)
        for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way)
            if (wayWith(task, way, who) < 0) return false;
    return true;
}

// The same way, but with these kinds in place of its own ones; negative: there is none.
int Beginnings::wayWith(int task, int way, const std::vector<int>& who) const {
    const auto& [crews, ways, isOpen] = plan.tasks[task];
    std::vector<Need> crew = crews[ways[way].crew];
    for (Need& need : crew) need.kind = who[need.kind];
    for (int other = 0; other < static_cast<int>(ways.size()); ++other)
        if (ways[other].duration == ways[way].duration && ways[other].costs == ways[way].costs &&
            refusals.areLike(task, way, other) &&
            std::is_permutation(crew.begin(), crew.end(), crews[ways[other].crew].begin(),
                                crews[ways[other].crew].end()))
            return other;
    return -1;
}

// Who is free sooner comes first: so it doesn't matter which of them did what.
void Beginnings::sortTwins(Beginning& beginning, std::vector<int>* who) const {
    for (bool isSorted = false; !isSorted;) {
        isSorted = true;
        // Each swap brings the lexicographically smaller row forward, so the passes come to an
        // end: 3 5 before 2 9 is swapped, as 2 < 3.
        for (const auto& [kind, other] : twins) {
            const auto own = beginning.free.begin() + firsts[kind], end = own + plan.counts[kind];
            const auto its = beginning.free.begin() + firsts[other];
            if (!std::lexicographical_compare(its, its + plan.counts[kind], own, end)) continue;
            std::swap_ranges(own, end, its);
            if (who) std::swap((*who)[kind], (*who)[other]);
            isSorted = false;
        }
    }
}

std::vector<int> Beginnings::waysOf(const std::vector<Beginning::Step>& steps) const {
    std::vector<int> ways(plan.size()), who(plan.counts.size());
    std::iota(who.begin(), who.end(), 0);
    Beginning beginning = first;
    for (const Beginning::Step& step : steps) {
        // Translated before place, which may swap twins again: the step was chosen for the order
        // that stood before it. So the steps must come in the order in which they were placed.
        ways[step.task] = wayWith(step.task, step.way, who);
        place(beginning, step, &who);
    }
    return ways;
}

// ---- one task more

bool Beginnings::place(Beginning& beginning, const Beginning::Step& step, std::vector<int>* who) const {
    const auto& [crew, duration, costs, teams, bends] = plan.tasks[step.task].ways[step.way];
    Beginning::Head& head = beginning.head;
    // The head is set first, since take and narrow read from it, and narrow passes over tasks that
    // are done. After false the beginning is already changed and can't serve for another step.
    head.step = step;
    head.undone &= ~(Beginning::Set{1} << step.task);
    head.avoided |= refusals.avoidedBy(step.task, step.way, step.start);
    occupy(beginning, plan.tasks[step.task].crews[crew], step.start, step.start + duration);
    sortTwins(beginning, who);
    return !refusals.hasHappened(step.task, head.avoided, head.undone) && take(beginning, step.task, duration) &&
           narrow(beginning, step.task, step.start + duration);
}

// Those who were busy last.
void Beginnings::occupy(Beginning& beginning, const std::vector<Need>& crew, int start, int finish) const {
    for (const auto& [kind, count] : crew) {
        // Such a kind is needed only for the first part of a task: with holds 2, a task from 5 to
        // 9 keeps it until 7.
        const int until = plan.holds[kind] == 0 ? finish : std::min(start + plan.holds[kind], finish);
        std::int16_t* const people = beginning.free.data();
        // Free times ascend within a kind, and at least count people must be free at the start.
        // With 0 3 5 9 and two people needed from 5 to 10, next stops at the 9, which moves down
        // two places; the row becomes 0 9 10 10, still in order.
        int next = firsts[kind]; // who isn't free at the start
        while (next < firsts[kind + 1] && people[next] <= start) ++next;
        for (; next < firsts[kind + 1] && people[next] < until; ++next) people[next - count] = people[next];
        std::fill(people + next - count, people + next, static_cast<std::int16_t>(until));
    }
}

// False: there isn't so much.
bool Beginnings::take(Beginning& beginning, int task, int duration) const {
    for (std::size_t i = 0; i < plan.rations.size(); ++i) {
        const int sum = beginning.taken[i] + plan.rations[i].takenBy(task, beginning.head.last(), duration);
        if (sum > plan.rations[i].whole()) return false;
        beginning.taken[i] = static_cast<std::int16_t>(sum);
    }
    return true;
}

// False: some time has no room left.
bool Beginnings::narrow(Beginning& beginning, int task, int finish) const {
    const int start = beginning.head.last();
    for (const auto& [time, isOfFinish, after, before] : ties[task]) {
        const bool isOfTask = time < 2 * plan.size();
        if (isOfTask && !beginning.head.isUndone(time / 2)) continue;
        auto& [first, last] = beginning.windows[time];
        const int own = isOfFinish ? finish : start;
        if (after != SmallPlan::noOrder) first = static_cast<std::int16_t>(std::max<int>(first, own + after));
        if (before != SmallPlan::noOrder) last = static_cast<std::int16_t>(std::min<int>(last, own - before));
        // Later tasks are taken to start no sooner than this one: an open start with window 3 to 4
        // is lost once a task starts at 5.
        if ((isOfTask && !plan.isFinish(time) ? std::max<int>(first, start) : first) > last) return false;
    }
    return true;
}

// The latest start up to which waiting can still help a tied time; -1 if there is none. If a time
// with last 10 must lie 2 before the finish of a task of length 3, that is 10 + 2 - 3 = 9: from
// then on its last isn't lowered. An end gains nothing past its wish.
int Beginnings::latestUseful(const Beginning& beginning, int task, int way) const {
    const int duration = plan.tasks[task].ways[way].duration;
    int useful = -1;
    for (const auto& [time, isOfFinish, after, before] : ties[task]) {
        const bool isOfTask = time < 2 * plan.size();
        if (isOfTask && !beginning.head.isUndone(time / 2)) continue;
        const SmallPlan::End* end = isOfTask ? nullptr : &plan.ends[time - 2 * plan.size()];
        const auto [first, last] = beginning.windows[time];
        const int later = isOfFinish ? duration : 0;
        if (before != SmallPlan::noOrder)
            useful = std::max(useful, (end ? std::min<int>(last, end->wish) : last) + before - later);
        if (after != SmallPlan::noOrder && end && end->extreme == Extreme::last && first < end->wish)
            useful = std::max(useful, end->wish - after - later);
    }
    return useful;
}

// True if this very start brings something that one unit earlier didn't: less taken of a ration,
// or something avoided. Start 0 has no earlier one to compare with.
bool Beginnings::isWorthWaiting(const Beginning& beginning, int task, int way, int start) const {
    if (start == 0) return false;
    const int duration = plan.tasks[task].ways[way].duration;
    return refusals.isAvoidedFrom(start, task, way, beginning.head.avoided) ||
           std::any_of(plan.rations.begin(), plan.rations.end(), [&](const Ration& ration) {
               return ration.takenBy(task, start, duration) < ration.takenBy(task, start - 1, duration);
           });
}

// ---- which ones go on

const std::vector<Times>& Beginnings::roomOf(const Beginning& beginning, bool inSteps) {
    std::array<std::int16_t, SmallPlan::mostPeople + SmallPlan::mostRations + 4 * SmallPlan::mostTasks> times;
    std::size_t count = 0;
    const int start = beginning.head.last();
    const auto add = [&](int time) { times[count++] = static_cast<std::int16_t>(time); };
    const auto timeOf = [&](int time) { return inSteps ? plan.stepOf(time) : time; };
    // Smaller is better in each entry: sooner free, less taken, a wider window, which is why last
    // is turned into length - last. What no longer matters counts as 0, so it can't tell two
    // beginnings apart.
    for (const auto& [person, isHeld] : telling) add(inSteps && isHeld ? 0 : timeOf(beginning.freeFrom(person)));
    for (std::size_t i = 0; i < plan.rations.size(); ++i) // of what has arrived, all may be taken
        add(plan.rations[i].until() > start ? beginning.taken[i] : 0);
    for (std::size_t i = 0; i < tiedOfTasks; ++i) { // an end has its price
        const auto [first, last] = beginning.windows[tied[i]];
        const bool isOpen = beginning.head.isUndone(tied[i] / 2);
        add(isOpen ? timeOf(std::max<int>(first, start)) : 0);
        add(isOpen ? plan.length - timeOf(last) : 0);
    }
    std::memcpy(room.data(), times.data(), count * sizeof(times[0]));
    return room;
}

// So much more an end may cost in one window than in the other.
Value Beginnings::dearerBy(const SmallPlan::End& end, Beginning::Window own, Beginning::Window other) {
    Value cost = 0;
    // Window 6 to 9 against 4 to 9 adds early[6] - early[4] and nothing else; equal windows give
    // 0. The last two sums are for an own window that reaches further, and depend on the end's
    // extreme.
    if (own.first > other.first) cost += end.early[own.first] - end.early[other.first];
    if (own.last < other.last) cost += end.late[own.last] - end.late[other.last];
    if (own.first < other.first && end.extreme == Extreme::last) cost += end.late[own.first] - end.late[other.first];
    if (own.last > other.last && end.extreme == Extreme::first) cost += end.early[own.last] - end.early[other.last];
    return cost;
}

bool Beginnings::List::covers(std::size_t number, const Beginning& other, Value cheaperBy) const {
    // What the other one has avoided, this one must have avoided too: 0b011 can cover 0b001 but
    // not 0b100. People, rations and the windows of tasks aren't compared here; roomOf holds
    // those.
    if ((other.head.avoided & ~heads[number].avoided) != 0) return false;
    Value cost = heads[number].step.cost;
    const Beginning::Window* own = windows.data() + number * rules->tied.size();
    for (std::size_t i = rules->tiedOfTasks; i < rules->tied.size(); ++i) {
        const int time = rules->tied[i];
        cost += dearerBy(rules->plan.ends[time - 2 * rules->plan.size()], own[i], other.windows[time]);
    }
    return cost + cheaperBy <= other.head.step.cost;
}

// ---- many of them

void Beginnings::List::reserve(std::size_t count) {
    heads.reserve(count);
    times.reserve(count * (rules->firsts.back() + rules->plan.rations.size()));
    windows.reserve(count * rules->tied.size());
}

// Only windows of tied times are stored, since narrow changes no others; read leaves the rest as
// the target has them. The widths of the rows come from rules, so a list is valid only for the
// begin under which it was filled.
void Beginnings::List::add(const Beginning& beginning) {
    heads.push_back(beginning.head);
    times.insert(times.end(), beginning.free.begin(), beginning.free.begin() + rules->firsts.back());
    times.insert(times.end(), beginning.taken.begin(),
                 beginning.taken.begin() + static_cast<std::ptrdiff_t>(rules->plan.rations.size()));
    for (const int time : rules->tied) windows.push_back(beginning.windows[time]);
}

void Beginnings::List::read(std::size_t number, Beginning& beginning) const {
    const std::size_t people = rules->firsts.back(), rations = rules->plan.rations.size();
    const auto own = times.begin() + static_cast<std::ptrdiff_t>(number * (people + rations));
    beginning.head = heads[number];
    std::copy_n(own, people, beginning.free.begin());
    std::copy_n(own + static_cast<std::ptrdiff_t>(people), rations, beginning.taken.begin());
    const std::vector<int>& tied = rules->tied;
    for (std::size_t i = 0; i < tied.size(); ++i) beginning.windows[tied[i]] = windows[number * tied.size() + i];
}

} // namespace interval
