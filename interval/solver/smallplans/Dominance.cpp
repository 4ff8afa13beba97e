/*
 * Decides whether one beginning of a schedule makes another with the same tasks needless. The
 * constructor compares the kinds of people once; from that, groups of those alike for the undone
 * tasks are made on demand and kept. Both beginnings must have gone through sortPeople before
 * covers, which compares free times place by place. If cost alone stands in the way, this
 * beginning imitates the waits of the other one, as far as orders, costs and people allow.
 */
#include "interval/solver/smallplans/Dominance.h"

namespace interval {

// ---- people who are alike

Dominance::Dominance(const SmallPlan& plan, const Placements& placements) : plan(plan), placements(placements) {
    // Each kind is compared with lower ones only, so differences[kind][other] needs other < kind.
    // groupsOf keeps to that: the first kind of a group is lower than those who join.
    for (int kind = 0; kind < static_cast<int>(plan.counts.size()); ++kind) {
        differences.emplace_back();
        for (int other = 0; other < kind; ++other) differences.back().push_back(differencesOf(kind, other));
    }
}

// Where somebody of one kind works without one of the other, that one could as well in his place, for the same.
Dominance::Tasks Dominance::differencesOf(int kind, int other) const {
    const auto hasTwin = [&](const SmallPlan::Task& task, const SmallPlan::Way& way, int own, int its) {
        const std::vector<Need>& crew = task.crews[way.crew];
        // No swap to judge: nobody of the one kind is in this crew, or everybody of the other
        // already is, so none is left to step in.
        if (countOf(own, crew) == 0 || countOf(its, crew) == plan.counts[its]) return true;
        std::vector<Need> needs;
        // By kind and without zeros, to be comparable with the crews of the task. If kind 0 gives
        // way to kind 2, one of kind 0 and two of kind 1 become two of kind 1 and one of kind 2.
        for (int i = 0; i < static_cast<int>(plan.counts.size()); ++i)
            if (const int count = countOf(i, crew) - (i == own) + (i == its); count > 0) needs.push_back({i, count});
        return std::any_of(task.ways.begin(), task.ways.end(), [&](const SmallPlan::Way& twin) {
            return task.crews[twin.crew] == needs && twin.duration == way.duration && twin.costsLike(way);
        });
    };
    Tasks tasks = 0;
    for (int i = 0; i < plan.size(); ++i) {
        const SmallPlan::Task& task = plan.tasks[i];
        const auto hasTwins = [&](const SmallPlan::Way& way) {
            return hasTwin(task, way, kind, other) && hasTwin(task, way, other, kind);
        };
        if (!std::all_of(task.ways.begin(), task.ways.end(), hasTwins)) tasks |= static_cast<Tasks>(1 << i);
    }
    return tasks;
}

const std::vector<Dominance::Places>& Dominance::groupsOf(Tasks undone) {
    // The groups depend on undone alone. The map never moves its values, so the reference stays
    // good when other sets are added.
    std::vector<Places>& groups = known[undone];
    if (!groups.empty()) return groups;
    std::vector<int> firsts; // kinds, by group
    for (int kind = 0; kind < static_cast<int>(plan.counts.size()); ++kind) {
        const auto group = std::find_if(firsts.begin(), firsts.end(),
                                        [&](int first) { return (differences[kind][first] & undone) == 0; });
        const std::size_t number = static_cast<std::size_t>(group - firsts.begin());
        if (group == firsts.end()) {
            firsts.push_back(kind);
            groups.emplace_back();
        }
        for (int place = placements.places[kind]; place < placements.places[kind + 1]; ++place)
            groups[number].push_back(place);
    }
    return groups;
}

void Dominance::sort(const std::vector<Places>& groups, Staff::Times& free) {
    // The places of a group keep their numbers and only the times move: places 2 and 5, free from
    // 9 and 4, get 4 and 9. Afterwards a time no longer tells whose it is.
    for (const Places& group : groups) // few are out of order
        for (std::size_t last = 1; last < group.size(); ++last)
            for (std::size_t i = last; i > 0 && free[group[i]] < free[group[i - 1]]; --i)
                std::swap(free[group[i]], free[group[i - 1]]);
}

void Dominance::sortPeople(Beginning& beginning) {
    for (int place = 0; place < placements.places.back(); ++place) beginning.free[place] = beginning.freeFrom(place);
    sort(groupsOf(beginning.undone), beginning.free);
}

// ---- which ones are needless

bool Dominance::covers(const Beginning& own, const Beginning& other) {
    // As both are sorted, the first to be free in a group meets the first of the other one, and so
    // on; a single later time refuses.
    for (int place = 0; place < placements.places.back(); ++place)
        if (own.free[place] > other.free[place]) return false;
    for (int task = 0; task < plan.size(); ++task)
        if (other.isUndone(task) && own.startOf(task) > other.startOf(task)) return false;
    const auto isNoDearer = [&](Value more) { return more < 0 || (more == 0 && own.sum <= other.sum); };
    // The other one is credited with its whole gain. Costs of 10 here and 12 there with a gain of
    // 1 make 10 - 11 = -1, which covers it; with a gain of 3 they make 1, and imitation has to
    // help.
    if (isNoDearer(own.cost - (other.cost - other.gain))) return true;
    Imitation imitation = imitate(own, other);
    if (imitation.tasks == 0 || !isNoDearer(costsMore(imitation, own, other))) return false;
    keepOrders(imitation, own, other);
    return isNoDearer(costsMore(imitation, own, other)) && areFree(imitation, own, other);
}

// Where that may pay. No task starts earlier than in either of them.
Dominance::Imitation Dominance::imitate(const Beginning& own, const Beginning& other) const {
    Imitation imitation{0, own.starts};
    for (int task = 0; task < plan.size(); ++task) {
        if (own.isUndone(task)) continue;
        const StartCosts& costs = placements.costsOf(own, task);
        if (own.ways[task] != other.ways[task] && !costs.isParallelTo(placements.costsOf(other, task))) continue;
        const int start = std::max(own.starts[task], other.starts[task]);
        const bool waits = other.best[task] > other.starts[task];
        // Where the other one has nothing to wait for, a later start must make the task cheaper
        // here. Where it waits, the task is taken even if it gets dearer, as costsMore then
        // credits the other's wait only up to the common start.
        if (!waits && costs.at(start) >= costs.at(own.starts[task])) continue;
        imitation.tasks |= static_cast<Tasks>(1 << task);
        imitation.starts[task] = start;
    }
    return imitation;
}

// Who would move others, or has to come before somebody whom he needn't mind in the other one, stays where he is.
void Dominance::keepOrders(Imitation& imitation, const Beginning& own, const Beginning& other) const {
    const std::vector<SmallPlan::Order> orders = placements.ordersOf(own);
    const auto isKept = [&](const SmallPlan::Order& order) {
        const auto& [first, second, lag] = order;
        // With the second at 10 and a lag of 4, the first must start by 6. If the second stays
        // put, even the longest wait of the first, up to latest, has to end by then.
        const int next = imitation.starts[second] - lag, latest = std::max(other.best[first], imitation.starts[first]);
        if (!imitation.has(second)) return latest <= next;
        const bool isOfPlan = (own.before[second] >> first & 1) == 0;
        const bool isSame = isOfPlan || (other.before[second] >> first & 1) != 0;
        return imitation.starts[first] <= next && (isSame || latest <= other.starts[second] - lag);
    };
    // A task put back to its own start may now break an order in which it comes second, so all
    // orders are gone through again. This ends because tasks only ever leave the imitation.
    for (bool hasChanged = true; hasChanged;) {
        hasChanged = false;
        for (const SmallPlan::Order& order : orders) {
            if (!imitation.has(order.first) || isKept(order)) continue;
            imitation.tasks &= static_cast<Tasks>(~(1 << order.first));
            imitation.starts[order.first] = own.starts[order.first];
            hasChanged = true;
        }
    }
}

// Than the other one, at most, however long its tasks wait: up to the imitated start, or up to the best one.
Value Dominance::costsMore(const Imitation& imitation, const Beginning& own, const Beginning& other) const {
    Value more = 0;
    for (int task = 0; task < plan.size(); ++task) {
        if (own.isUndone(task)) continue;
        const int start = imitation.starts[task], latest = imitation.has(task) ? start : other.best[task];
        more += placements.costsOf(own, task).at(start) -
                placements.costsOf(other, task).leastWithin(other.starts[task], latest);
    }
    return more;
}

// So are as many as in the other one, however long those wait.
bool Dominance::areFree(const Imitation& imitation, const Beginning& own, const Beginning& other) {
    const std::vector<Places>& groups = groupsOf(own.undone);
    Staff::Times free;
    for (const Places& group : groups) {
        std::array<int, SmallPlan::mostTasks> more{}; // people who did it last than in the other one, by task
        for (const int place : group) {
            const int task = own.staff.lastOf(place), its = other.staff.lastOf(place);
            free[place] = own.freeFrom(place);
            // Counted within a group: if two people here but one there did a task last, more is 1.
            // Were that task to wait on in the other one, an additional person would be held up
            // here, so this is refused below.
            if (its >= 0) --more[its];
            if (task < 0 || !imitation.has(task)) continue;
            ++more[task];
            free[place] = std::max(free[place], imitation.starts[task] + placements.costsOf(own, task).duration);
        }
        for (int task = 0; task < plan.size(); ++task)
            if (more[task] > 0 && other.best[task] > other.starts[task]) return false;
    }
    // The imitated finishes may have put times out of order, and the comparison by place needs
    // them sorted.
    sort(groups, free);
    for (int place = 0; place < placements.places.back(); ++place)
        if (free[place] > other.free[place]) return false;
    return true;
}

} // namespace interval
