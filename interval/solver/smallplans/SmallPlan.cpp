/*
 * Keeps a small scheduling problem in whole steps, with a table of costs for each way to do a
 * task, and translates between it and the model. narrow draws the windows of times from those
 * costs and the lags, then reduces the lags to a short list of orders. joinAlike merges people who
 * can stand in for each other, and with them the ways that differ only by such people. The priced
 * copies move the price of rations or sums of times into the costs of starts. valuesAt, around,
 * conditionOf and restrict lead back to variables, literals and clauses of the core.
 */
#include "interval/solver/smallplans/SmallPlan.h"
#include <algorithm>
#include <cmath>
#include <numeric>
#include <ranges>

namespace interval {

// `early` becomes the least cost at a step or after it, `late` the least cost up to it, and `wish`
// the first step that reaches the least of all. Costs 5, 3, 4, 3 give early 3, 3, 3, 3, late 5, 3,
// 3, 3 and wish 1. There has to be at least one cost.
SmallPlan::End::End(const std::vector<Value>& costs, Extreme extreme) : early(costs), late(costs), extreme(extreme) {
    for (std::size_t t = costs.size() - 1; t-- > 0;) early[t] = std::min(early[t], early[t + 1]);
    for (std::size_t t = 1; t < costs.size(); ++t) late[t] = std::min(late[t], late[t - 1]);
    wish = static_cast<int>(std::find(late.begin(), late.end(), late.back()) - late.begin());
}

// Bends have to be sorted by start, and `start` has to lie between the first and the last of them,
// or there is no neighbour to read. The slope is divided first, so it is whole: between cost 100
// at 10 and 140 at 14, a start at 12 costs 100 + 10 * 2 = 120.
Value SmallPlan::costAt(const std::vector<Bend>& bends, int start) {
    const auto next = std::lower_bound(bends.begin(), bends.end(), start,
                                       [](const Bend& bend, int time) { return bend.start < time; });
    if (next->start == start) return next->cost;
    const auto before = std::prev(next);
    return before->cost + (next->cost - before->cost) / (next->start - before->start) * (start - before->start);
}

// Compares only the variables and offsets of the starts, in order. Ways, costs and people may
// differ.
bool SmallPlan::hasTasksOf(const SmallPlan& other) const {
    const auto isSame = [](const Work& own, const Work& its) { return own.start == its.start; };
    return size() == other.size() && std::equal(works.begin(), works.begin() + size(), other.works.begin(), isSame);
}

// ---- times

bool SmallPlan::narrow() {
    // An empty window, first behind last, that add widens. What stays empty makes narrow return
    // false.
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
    // An order is dropped if the windows alone keep it: when i is over by 4 at the latest, j
    // starts at 6 at the earliest and the lag is 2, then 4 + 2 <= 6. This needs the windows after
    // followOrders, and has to come before findOrders.
    for (int i = 0; i < times(); ++i)
        for (int j = 0; j < times(); ++j) // many hold anyway
            if (lags[i][j] != noOrder && windows[i].last + lags[i][j] <= windows[j].first) lags[i][j] = noOrder;
    // Adds to `orders` without clearing it, so whoever narrows a copied plan again has to empty
    // the list first.
    findOrders();
    return std::all_of(windows.begin(), windows.end(), [](const Window& w) { return w.first <= w.last; });
}

void SmallPlan::followOrders(std::vector<Window>& all) const {
    for (int i = 0; i < times(); ++i) // the lags are those of the longest ways: one step is enough
        for (int j = 0; j < times(); ++j) {
            if (lags[i][j] == noOrder) continue;
            // A lag means that j is no earlier than i plus the lag, so it pushes j's first step up
            // and i's last step down. A window may end up empty here; that is left to the caller
            // to notice.
            all[j].first = std::max(all[j].first, all[i].first + lags[i][j]);
            all[i].last = std::min(all[i].last, all[j].last - lags[i][j]);
        }
}

int SmallPlan::shortestOf(int task) const {
    int shortest = tasks[task].ways[0].duration;
    for (const Way& way : tasks[task].ways) shortest = std::min(shortest, way.duration);
    return shortest;
}

int SmallPlan::waitOf(const Order& order) const {
    // Counted from the start of the first task, even if the order ties its finish: a lag of 1
    // after a task that takes at least 3 steps makes 4.
    return order.lag + (isFinish(order.first) ? shortestOf(taskOf(order.first)) : 0);
}

bool SmallPlan::isForward(const Order& order) const {
    const int first = startOf(taskOf(order.first)), second = startOf(taskOf(order.second));
    // A lag of zero or more back from the second start to the first would mean that the first
    // can't be earlier. With a wait of 0 both ways they start together, and neither comes before
    // the other.
    return !isFinish(order.second) && waitOf(order) >= 0 && lags[second][first] < 0;
}

void SmallPlan::findOrders() {
    std::vector<std::vector<int>> left = lags;
    const auto isOrder = [&](int i, int j) {
        // Times 2k and 2k + 1 belong to task k. Ends are numbered behind them and may share i / 2
        // too, so the second test keeps orders between two ends.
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
    // Drops what follows from two others: with lags of 2 from A to B and 3 from B to C, a lag of 5
    // from A to C says nothing new, but one of 6 does. The copy changes on the way, so two orders
    // that follow from each other aren't both lost. Lags within a task are never dropped, but they
    // do serve as links.
    for (int i = 0; i < times(); ++i)
        for (int j = 0; j < times(); ++j)
            if (isOrder(i, j) && follows(i, j)) left[i][j] = noOrder;
    for (int i = 0; i < times(); ++i)
        for (int j = 0; j < times(); ++j)
            if (isOrder(i, j)) orders.push_back({i, j, left[i][j]});
}

// ---- people who are alike

bool SmallPlan::joinAlike() {
    // The old kinds are taken out and `counts` and `holds` are filled anew by class, while
    // `classes` and `isCrew` stay by old kind. If 0 and 2 of three single people are alike, the
    // classes are 0, 1, 0 and the counts 2, 1.
    const std::vector<int> given = std::exchange(counts, {}), givenHolds = std::exchange(holds, {});
    std::vector<int> firsts; // by new kind
    for (int kind = 0; kind < static_cast<int>(given.size()); ++kind) {
        isCrew.push_back(given[kind] > 1 || givenHolds[kind] != 0);
        if (givenHolds[kind] == free) {
            classes.push_back(free);
            continue;
        }
        // Must come before joinWays: areAlike looks at the first team of each way only, and until
        // the ways are joined that is the only one.
        const auto isLike = [&](int first) { return !isCrew[first] && !isCrew[kind] && areAlike(first, kind); };
        const auto found = std::find_if(firsts.begin(), firsts.end(), isLike);
        classes.push_back(static_cast<int>(found - firsts.begin()));
        if (found == firsts.end()) {
            firsts.push_back(kind);
            counts.push_back(0);
            holds.push_back(givenHolds[kind]);
        }
        counts[classes[kind]] += given[kind];
        // Leaves the plan half joined. A plan for which this returns false isn't to be used.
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
    // Even if the tasks all run at once, no more people are busy than they want together: of ten
    // people, three tasks that want two each keep six.
    for (std::size_t kind = 0; kind < counts.size(); ++kind) counts[kind] = std::min(counts[kind], wanted[kind]);
    return std::accumulate(counts.begin(), counts.end(), 0) <= mostPeople;
}

void SmallPlan::joinWays(int task) {
    auto& [crews, ways, isOpen] = tasks[task];
    std::vector<Way> joined;
    for (Way& way : ways) {
        // From here on a way knows a crew of classes. The teams it stands for are kept in `teams`,
        // so that valuesAt can choose real people again.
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
        // Free kinds are sorted out first, as they have no place in `holds`.
        if (classes[kind] == free || (startsElsewhere && holds[classes[kind]] != 0)) continue;
        const auto isSame = [&, joined = classes[kind]](const Need& need) { return need.kind == joined; };
        const auto same = std::find_if(needs.begin(), needs.end(), isSame);
        if (same == needs.end())
            needs.push_back({classes[kind], count});
        else
            same->count += count;
    }
    // Sorted, so that joinWays finds equal crews by plain comparison.
    std::sort(needs.begin(), needs.end());
    return needs;
}

// Wherever one of them works, the other could as well, for the same.
bool SmallPlan::areAlike(int a, int b) const {
    const auto hasTwin = [&](int task, const Way& way) {
        const Team& team = works[task].teams[way.teams[0]];
        // Swaps a and b in the team and looks for a way with just those needs, the same duration
        // and the same costs. If a works with c somewhere, b has to be able to work with c there
        // as well. A team that has neither is its own twin.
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

// ---- moments

// Each task may be as many moments beside a step as there are others.
Value SmallPlan::costOfMoments() const {
    const auto steepest = [](const std::vector<Value>& costs) {
        Value most = 0;
        // Steps to or from an impossible start are no slope, and would drown the others.
        for (std::size_t t = 1; t < costs.size(); ++t)
            if (costs[t] != impossible && costs[t - 1] != impossible)
                most = std::max(most, std::abs(costs[t] - costs[t - 1]));
        return most;
    };
    Value sum = 0;
    for (const Task& task : tasks) {
        Value most = 0;
        for (const Way& way : task.ways) most = std::max(most, steepest(way.costs));
        sum += most;
    }
    for (const End& end : ends) sum += steepest(end.early) + steepest(end.late);
    // The slopes are per step, so they are divided by the step to get a cost per moment, and then
    // multiplied by the number of tasks. With slopes of 50 in sum, unit 1, step 10 and four tasks
    // this is 50 / 10 * 4 + 1 = 21.
    return sum * unit / step * size() + 1;
}

// ---- prices

SmallPlan SmallPlan::inUnits() const {
    SmallPlan made = *this;
    // The factor is that of this plan, since made.unit is 1 already. Impossible costs are left as
    // they are, or they would no longer be recognized.
    const auto multiply = [this](std::vector<Value>& costs) {
        for (Value& cost : costs)
            if (cost != impossible) cost *= unit;
    };
    made.unit = 1;
    made.highest *= unit;
    for (End& end : made.ends) {
        multiply(end.early);
        multiply(end.late);
    }
    for (Task& task : made.tasks)
        for (Way& way : task.ways) multiply(way.costs);
    return made;
}

// The objective is whole: so a little may be lost in the sum, but no more.
SmallPlan SmallPlan::priced(const std::vector<double>& prices) const {
    constexpr double little = 0.01;
    SmallPlan made = inUnits();
    // Each price is taken off once in full, and the starts pay it back by the part of the ration
    // they take. The small allowance absorbs errors of doubles: a price of 3.005 takes off 3, not
    // 4.
    for (const double price : prices) made.least -= static_cast<Value>(std::ceil(price - little));
    for (int task = 0; task < size(); ++task)
        for (Way& way : made.tasks[task].ways)
            for (int start = 0; start < static_cast<int>(way.costs.size()); ++start) {
                if (way.costs[start] == impossible) continue;
                double paid = little;
                for (std::size_t i = 0; i < prices.size(); ++i)
                    paid += prices[i] * rations[i].partTakenBy(task, start, way.duration);
                way.costs[start] += static_cast<Value>(paid);
            }
    made.highest += static_cast<Value>(std::accumulate(prices.begin(), prices.end(), 0.0) * size());
    return made;
}

std::optional<SmallPlan> SmallPlan::priced(const std::vector<TimeSum>& sums, const std::vector<double>& prices,
                                           const std::vector<Window>& only) const {
    SmallPlan made = *this;
    std::vector<std::vector<double>> paid(times(), std::vector<double>(length + 1)); // by time and when it is
    for (std::size_t i = 0; i < sums.size(); ++i) {
        // Rounded down here and below, so that the priced plan never claims more than the sums are
        // worth. A mere cast would turn -1.7 into -1.
        made.least += static_cast<Value>(std::floor(prices[i] * sums[i].constant));
        for (const TimeSum::Part& part : sums[i].parts)
            for (int t = 0; t <= length; ++t) paid[part.time][t] += prices[i] * leastOf(part, t);
    }
    const auto isWithin = [](Window window, int t) { return window.first <= t && t <= window.last; };
    for (int task = 0; task < size(); ++task) {
        const int start = startOf(task), finish = finishOf(task);
        Value lowest = impossible, dearest = 0;
        for (Way& way : made.tasks[task].ways)
            for (int t = 0; t < static_cast<int>(way.costs.size()); ++t) {
                Value& cost = way.costs[t];
                const int over = t + way.duration;
                // This comes before `paid` is read: a finish may lie beyond the table, and only
                // the window, which has to end within the plan's length, keeps it out.
                if (!isWithin(only[start], t) || !isWithin(only[finish], over)) cost = impossible;
                if (cost == impossible) continue;
                cost += static_cast<Value>(std::floor(paid[start][t] + paid[finish][over]));
                lowest = std::min(lowest, cost);
                dearest = std::max(dearest, cost);
            }
        if (lowest == impossible) return {};
        // Prices may make costs negative. Moving the lowest into `least` sets the cheapest start
        // to zero: 3, -2, 5 become 5, 0, 7, and `least` falls by 2.
        for (Way& way : made.tasks[task].ways)
            for (Value& cost : way.costs)
                if (cost != impossible) cost -= lowest;
        made.least += lowest;
        made.highest += std::max<Value>(dearest - lowest, 0);
    }
    // The copy brought its orders along, and narrow would add to them.
    made.orders.clear();
    return made.narrow() ? std::optional(std::move(made)) : std::nullopt;
}

SmallPlan SmallPlan::withoutSlack() const {
    SmallPlan made = *this;
    for (Ration& ration : made.rations) ration.allowNoMore();
    return made;
}

// ---- back to the model

std::vector<std::pair<Variable, Value>> SmallPlan::valuesOf(const std::vector<int>& starts,
                                                            const std::vector<int>& ways) const {
    std::vector<Value> times;
    for (const int start : starts) times.push_back(timeAt(start));
    return valuesAt(times, ways);
}

std::vector<std::pair<Variable, Value>> SmallPlan::valuesAt(const std::vector<Value>& times,
                                                            const std::vector<int>& ways) const {
    std::vector<std::pair<Variable, Value>> values;
    const auto add = [&](Term term, Value value) {
        // A term is its variable, negated on odd sides, plus an offset. For value 12, offset 5 and
        // an odd side, x is -7. Variable 0 gets no value.
        const Value x = value - term.offset;
        if (variableOf(term.side) != 0) values.push_back({variableOf(term.side), term.side & 1 ? -x : x});
    };
    std::vector<int> order(size());
    std::iota(order.begin(), order.end(), 0);
    // In order of start, so that `freeFrom` tells who is done by then. It is kept by old kind,
    // since here the people of a class have to be told apart.
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return times[a] < times[b]; });
    std::vector<Value> freeFrom(classes.size(), origin);
    for (const int task : order) {
        const Way& way = tasks[task].ways[ways[task]];
        const Value finish = times[task] + timeAt(way.duration) - origin;
        const auto isFree = [&](int team) {
            const std::vector<Need>& needs = works[task].teams[team].needs;
            return std::all_of(needs.begin(), needs.end(),
                               [&](Need need) { return isCrew[need.kind] || freeFrom[need.kind] <= times[task]; });
        };
        const auto found = std::find_if(way.teams.begin(), way.teams.end(), isFree);
        // Of the teams that were joined, the first whose single people are all free is taken. If
        // none is, the first team stands in, and the values may then have somebody work twice at
        // once.
        const Team& team = works[task].teams[found == way.teams.end() ? way.teams[0] : *found];
        for (const Need& need : team.needs) freeFrom[need.kind] = finish;
        add(works[task].start, times[task]);
        if (tasks[task].isOpen) add(works[task].finish, finish);
        for (const auto& [term, value] : team.choices) add(term, value);
    }
    return values;
}

Term SmallPlan::timeOfTask(int task) const {
    return (isKnownByFinish(task) ? works[task].finish : works[task].start) + -origin;
}

Literals SmallPlan::around(const std::vector<int>& starts, const std::vector<int>& ways) const {
    Literals bounds;
    for (int i = 0; i < size(); ++i) {
        const auto& [crew, duration, costs, teams, bends] = tasks[i].ways[ways[i]];
        const auto add = [&](Term time, int at, bool isStart) {
            const auto [first, last] = near(at);
            // A task that lasts from earlier on has no lower bound on its start, and one that
            // lasts till later no upper bound on its finish. From the last date on there is no
            // upper bound at all, as later times count alike.
            if (!isStart || lasts[i] != Lasts::earlier) bounds.push_back(atLeast(time, first));
            if (at < lastDate && (isStart || lasts[i] != Lasts::later)) bounds.push_back(atMost(time, last));
        };
        add(works[i].start, starts[i], true);
        if (tasks[i].isOpen) add(works[i].finish, starts[i] + duration, false);
        const std::vector<Team::Choice>& choices = works[i].teams[teams[0]].choices;
        for (std::size_t place = 0; place < choices.size(); ++place) {
            // The way stands for several teams, so each choice gets the span of their values.
            // Where two teams have 0 and 1 both stay possible; where they agree, the value is
            // fixed. The teams need the same choices in the same places.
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

// `time` is the start; the finish follows from the duration of the way, and both have to be in
// their windows.
bool SmallPlan::Condition::holds(const SmallPlan& plan, int way, int time) const {
    const int over = time + plan.tasks[task].ways[way].duration;
    return ways[way] && time >= start.first && time <= start.last && over >= finish.first && over <= finish.last;
}

// Finds what a task has to do in the plan for the literal to be surely true. None means that the
// plan can't tell: no task has the variable, or the bound is on a side that the plan leaves open.
std::optional<SmallPlan::Condition> SmallPlan::conditionOf(Literal l) const {
    if (isAnywhere) return {}; // it may hold only here
    const Window any{0, length};
    const auto countStarts = [this](auto before) { // those that lie before others
        const auto all = std::views::iota(0, length + 1);
        return static_cast<int>(std::ranges::partition_point(all, before) - all.begin());
    };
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
                // The whole surroundings of a step have to keep the bound. If they reached from
                // 10t - 5 to 10t + 5, x >= 23 would hold from step 3 on, and x <= 23 up to step 1.
                // Counting needs near(t) to grow with t.
                window.first = countStarts([&](int t) { return near(t).first < l.bound + time.offset; });
            } else {
                window.last = countStarts([&](int t) { return near(t).second <= time.offset - l.bound; }) - 1;
                window.last = std::min(window.last, lastDate - 1); // behind that date, it may start still later
            }
            return condition;
        }
        const auto& choices = works[i].teams[0].choices;
        if (std::none_of(choices.begin(), choices.end(), [&](const Team::Choice& c) { return isOf(c.term); })) continue;
        for (std::size_t way = 0; way < tasks[i].ways.size(); ++way) {
            const std::vector<int>& teams = tasks[i].ways[way].teams;
            // It isn't settled yet which of the teams does the work, so the way counts only if
            // each of them makes the literal true.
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
        // One clause per gap: the start is up to the last possible step or from the next one on,
        // or a literal of `unless` holds. For possible steps 2, 3 and 6 there is a clause before 2
        // and one between 3 and 6, but none between 2 and 3.
        Literals outside = unless;
        outside.push_back(atLeast(start, soonest(t)));
        if (last >= 0) outside.push_back(atMost(start, latest(last)));
        if (last < 0 || t - last > 1) core.addClause(std::move(outside));
        last = t;
    }
    // If a step from the last date on is possible, the start has no upper bound.
    if (last >= lastDate) return;
    Literals later = unless;
    later.push_back(atMost(start, latest(last)));
    core.addClause(std::move(later));
}

} // namespace interval
