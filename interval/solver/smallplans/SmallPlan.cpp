#include "interval/solver/smallplans/SmallPlan.h"
#include <algorithm>
#include <numeric>

namespace interval {

SmallPlan::End::End(const std::vector<Value>& costs, Extreme extreme) : early(costs), late(costs), extreme(extreme) {
    for (std::size_t t = costs.size() - 1; t-- > 0;) early[t] = std::min(early[t], early[t + 1]);
    for (std::size_t t = 1; t < costs.size(); ++t) late[t] = std::min(late[t], late[t - 1]);
    wish = static_cast<int>(std::find(late.begin(), late.end(), late.back()) - late.begin());
}

Value SmallPlan::costAt(const std::vector<Bend>& bends, int start) {
    const auto next = std::lower_bound(bends.begin(), bends.end(), start,
                                       [](const Bend& bend, int time) { return bend.start < time; });
    if (next->start == start) return next->cost;
    const auto before = std::prev(next);
    return before->cost + (next->cost - before->cost) / (next->start - before->start) * (start - before->start);
}

// ---- times

bool SmallPlan::narrow() {
    windows.assign(times(), {length, -1});
    for (int i = 0; i < size(); ++i)
        for (const Way& way : tasks[i].ways) {
            const auto add = [&](int start) {
                windows[startOf(i)].add(start);
                windows[finishOf(i)].add(start + way.duration);
            };
            for (const Bend& bend : way.bends) add(bend.start);
            for (int t = 0; t < static_cast<int>(way.costs.size()); ++t)
                if (way.costs[t] != impossible) add(t);
        }
    for (int end = 0; end < static_cast<int>(ends.size()); ++end) {
        const auto& [early, late, wish, extreme, first, bends] = ends[end];
        for (const Bend& bend : bends) windows[timeOf(end)].add(bend.start);
        for (int t = 0; t < static_cast<int>(early.size()); ++t)
            if (early[t] != impossible && late[t] != impossible) windows[timeOf(end)].add(t);
    }
    followOrders(windows);
    for (int i = 0; i < times(); ++i)
        for (int j = 0; j < times(); ++j) // many hold anyway
            if (lags[i][j] != noOrder && windows[i].last + lags[i][j] <= windows[j].first) lags[i][j] = noOrder;
    findOrders();
    return std::all_of(windows.begin(), windows.end(), [](const Window& w) { return w.first <= w.last; });
}

void SmallPlan::followOrders(std::vector<Window>& all) const {
    for (int i = 0; i < times(); ++i) // the lags are those of the longest ways: one step is enough
        for (int j = 0; j < times(); ++j) {
            if (lags[i][j] == noOrder) continue;
            all[j].first = std::max(all[j].first, all[i].first + lags[i][j]);
            all[i].last = std::min(all[i].last, all[j].last - lags[i][j]);
        }
}

void SmallPlan::findOrders() {
    std::vector<std::vector<int>> left = lags;
    const auto isOrder = [&](int i, int j) {
        const bool isOwn = i / 2 == j / 2 && std::max(i, j) < 2 * size(); // start and finish of one task
        return left[i][j] != noOrder && !isOwn;
    };
    const auto follows = [&](int i, int j) {
        for (int k = 0; k < times(); ++k)
            if (k != i && k != j && left[i][k] != noOrder && left[k][j] != noOrder &&
                left[i][k] + left[k][j] >= left[i][j])
                return true;
        return false;
    };
    for (int i = 0; i < times(); ++i)
        for (int j = 0; j < times(); ++j)
            if (isOrder(i, j) && follows(i, j)) left[i][j] = noOrder;
    for (int i = 0; i < times(); ++i)
        for (int j = 0; j < times(); ++j)
            if (isOrder(i, j)) orders.push_back({i, j, left[i][j]});
}

// ---- people who are alike

bool SmallPlan::joinAlike() {
    const std::vector<int> given = std::exchange(counts, {}), givenHolds = std::exchange(holds, {});
    std::vector<int> firsts; // by new kind
    for (int kind = 0; kind < static_cast<int>(given.size()); ++kind) {
        isCrew.push_back(given[kind] > 1 || givenHolds[kind] != 0);
        if (givenHolds[kind] == free) {
            classes.push_back(free);
            continue;
        }
        const auto isLike = [&](int first) { return !isCrew[first] && !isCrew[kind] && areAlike(first, kind); };
        const auto found = std::find_if(firsts.begin(), firsts.end(), isLike);
        classes.push_back(static_cast<int>(found - firsts.begin()));
        if (found == firsts.end()) {
            firsts.push_back(kind);
            counts.push_back(0);
            holds.push_back(givenHolds[kind]);
        }
        counts[classes[kind]] += given[kind];
        if (firsts.size() > mostPeople) return false;
    }
    std::vector<int> wanted(counts.size()); // by all tasks together: nobody misses the others
    for (int i = 0; i < size(); ++i) {
        joinWays(i);
        std::vector<int> most(counts.size());
        for (const std::vector<Need>& crew : tasks[i].crews)
            for (const auto& [kind, count] : crew) most[kind] = std::max(most[kind], count);
        for (std::size_t kind = 0; kind < counts.size(); ++kind) wanted[kind] += most[kind];
    }
    for (std::size_t kind = 0; kind < counts.size(); ++kind) counts[kind] = std::min(counts[kind], wanted[kind]);
    return std::accumulate(counts.begin(), counts.end(), 0) <= mostPeople;
}

void SmallPlan::joinWays(int task) {
    auto& [crews, ways, isOpen] = tasks[task];
    std::vector<Way> joined;
    for (Way& way : ways) {
        std::vector<Need> needs = joinedNeeds(task, works[task].teams[way.teams[0]].needs);
        const auto crew = std::find(crews.begin(), crews.end(), needs);
        way.crew = static_cast<int>(crew - crews.begin());
        if (crew == crews.end()) crews.push_back(std::move(needs));
        const auto same = std::find_if(joined.begin(), joined.end(), [&](const Way& other) {
            return other.crew == way.crew && other.duration == way.duration && other.costsLike(way);
        });
        if (same == joined.end())
            joined.push_back(std::move(way));
        else
            same->teams.push_back(way.teams[0]);
    }
    ways = std::move(joined);
}

std::vector<Need> SmallPlan::joinedNeeds(int task, const std::vector<Need>& given) const {
    std::vector<Need> needs;
    for (const auto& [kind, count] : given) {
        const bool startsElsewhere = lasts[task] == Lasts::earlier; // in the model
        if (classes[kind] == free || (startsElsewhere && holds[classes[kind]] != 0)) continue;
        const auto isSame = [&, joined = classes[kind]](const Need& need) { return need.kind == joined; };
        const auto same = std::find_if(needs.begin(), needs.end(), isSame);
        if (same == needs.end())
            needs.push_back({classes[kind], count});
        else
            same->count += count;
    }
    std::sort(needs.begin(), needs.end());
    return needs;
}

// Wherever one of them works, the other could as well, for the same.
bool SmallPlan::areAlike(int a, int b) const {
    const auto hasTwin = [&](int task, const Way& way) {
        const Team& team = works[task].teams[way.teams[0]];
        if (!team.needsKind(a) && !team.needsKind(b)) return true;
        std::vector<Need> needs = team.needs;
        for (Need& need : needs) need.kind = need.kind == a ? b : need.kind == b ? a : need.kind;
        std::sort(needs.begin(), needs.end());
        return std::any_of(tasks[task].ways.begin(), tasks[task].ways.end(), [&](const Way& twin) {
            return twin.duration == way.duration && works[task].teams[twin.teams[0]].needs == needs &&
                   twin.costsLike(way);
        });
    };
    for (int task = 0; task < size(); ++task)
        for (const Way& way : tasks[task].ways)
            if (!hasTwin(task, way)) return false;
    return true;
}

// ---- back to the model

std::vector<std::pair<Variable, Value>> SmallPlan::valuesOf(const std::vector<int>& starts,
                                                            const std::vector<int>& ways) const {
    std::vector<std::pair<Variable, Value>> values;
    const auto add = [&](Term term, Value value) {
        const Value x = value - term.offset;
        if (variableOf(term.side) != 0) values.push_back({variableOf(term.side), term.side & 1 ? -x : x});
    };
    std::vector<int> order(size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return starts[a] < starts[b]; });
    std::vector<int> freeFrom(classes.size());
    for (const int task : order) {
        const Way& way = tasks[task].ways[ways[task]];
        const auto isFree = [&](int team) {
            const std::vector<Need>& needs = works[task].teams[team].needs;
            return std::all_of(needs.begin(), needs.end(),
                               [&](Need need) { return isCrew[need.kind] || freeFrom[need.kind] <= starts[task]; });
        };
        const auto found = std::find_if(way.teams.begin(), way.teams.end(), isFree);
        const Team& team = works[task].teams[found == way.teams.end() ? way.teams[0] : *found];
        for (const Need& need : team.needs) freeFrom[need.kind] = starts[task] + way.duration;
        add(works[task].start, timeAt(starts[task]));
        if (tasks[task].isOpen) add(works[task].finish, timeAt(starts[task] + way.duration));
        for (const auto& [term, value] : team.choices) add(term, value);
    }
    return values;
}

Term SmallPlan::timeOfTask(int task) const {
    return (isKnownByFinish(task) ? works[task].finish : works[task].start) + -origin;
}

Literals SmallPlan::around(const std::vector<int>& starts, const std::vector<int>& ways) const {
    Literals bounds;
    const Value margin = step - 1;
    for (int i = 0; i < size(); ++i) {
        const auto& [crew, duration, costs, teams, bends] = tasks[i].ways[ways[i]];
        const auto add = [&](Term time, int at, bool isStart) {
            if (!isStart || lasts[i] != Lasts::earlier) bounds.push_back(atLeast(time, timeAt(at) - margin));
            if (at < lastDate && (isStart || lasts[i] != Lasts::later))
                bounds.push_back(atMost(time, timeAt(at) + margin));
        };
        add(works[i].start, starts[i], true);
        if (tasks[i].isOpen) add(works[i].finish, starts[i] + duration, false);
        const std::vector<Team::Choice>& choices = works[i].teams[teams[0]].choices;
        for (std::size_t place = 0; place < choices.size(); ++place) {
            Value first = choices[place].value, last = first;
            for (const int team : teams) {
                const Value value = works[i].teams[team].choices[place].value;
                first = std::min(first, value);
                last = std::max(last, value);
            }
            bounds.push_back(atLeast(choices[place].term, first));
            bounds.push_back(atMost(choices[place].term, last));
        }
    }
    return bounds;
}

bool SmallPlan::Condition::holds(const SmallPlan& plan, int way, int time) const {
    const int over = time + plan.tasks[task].ways[way].duration;
    return ways[way] && time >= start.first && time <= start.last && over >= finish.first && over <= finish.last;
}

std::optional<SmallPlan::Condition> SmallPlan::conditionOf(Literal l) const {
    if (isAnywhere) return {}; // it may hold only here
    const Window any{0, length};
    const Value margin = step - 1;
    const auto numberOf = [&](Value number) { return static_cast<int>(std::clamp<Value>(number, -1, length + 1)); };
    for (int i = 0; i < size(); ++i) {
        Condition condition{i, any, any, std::vector<char>(tasks[i].ways.size(), true)};
        const auto isOf = [&](Term time) { return variableOf(time.side) == variableOf(l.side); };
        const bool isStart = isOf(works[i].start);
        if (isStart || isOf(works[i].finish)) {
            const Term time = isStart ? works[i].start : works[i].finish;
            const bool isLower = l.side == time.side;
            if (lasts[i] == (isLower ? Lasts::earlier : Lasts::later) && isStart == isLower) return {};
            Window& window = isStart ? condition.start : condition.finish;
            if (isLower) {
                window.first = numberOf(ceilOf(l.bound + time.offset + margin - origin, step));
            } else {
                window.last = numberOf(floorOf(time.offset - l.bound - margin - origin, step));
                window.last = std::min(window.last, lastDate - 1); // behind that date, it may start still later
            }
            return condition;
        }
        const auto& choices = works[i].teams[0].choices;
        if (std::none_of(choices.begin(), choices.end(), [&](const Team::Choice& c) { return isOf(c.term); })) continue;
        for (std::size_t way = 0; way < tasks[i].ways.size(); ++way) {
            const std::vector<int>& teams = tasks[i].ways[way].teams;
            condition.ways[way] =
                std::all_of(teams.begin(), teams.end(), [&](int team) { return works[i].teams[team].makesTrue(l); });
        }
        return condition;
    }
    return {};
}

// Between two steps the cost is no less than at one of them. Beyond the plan's end a start is as good as one after the
// last date.
void SmallPlan::restrict(Core& core, int task, const std::vector<char>& possible, const Literals& unless) const {
    if (lasts[task] == Lasts::earlier || isAnywhere) return;
    const Term start = works[task].start;
    int last = -1;
    for (int t = 0; t < length; ++t) {
        if (!possible[t]) continue;
        Literals outside = unless;
        outside.push_back(atLeast(start, timeAt(t) - step + 1));
        if (last >= 0) outside.push_back(atMost(start, timeAt(last) + step - 1));
        if (last < 0 || t - last > 1) core.addClause(std::move(outside));
        last = t;
    }
    if (last >= lastDate) return;
    Literals later = unless;
    later.push_back(atMost(start, timeAt(last) + step - 1));
    core.addClause(std::move(later));
}

} // namespace interval
