#include "interval/solver/smallplans/SmallPlan.h"
#include "interval/solver/smallplans/TaskCosts.h"
#include "interval/solver/statements/Capacity.h"
#include "interval/solver/statements/NoOverlap.h"
#include "interval/solver/statements/Pools.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <numeric>

namespace interval {

namespace {

constexpr Value farAway = Value{1} << 50;
constexpr Value never = -valueLimit / 4;

Value floorOf(Value a, Value b) { return a / b - (a % b < 0); }
Value ceilOf(Value a, Value b) { return -floorOf(-a, b); }

// Something whose time is known keeps a resource busy; -1: whichever the task has.
struct Break {
    int resource;
    Value begin, end;

    // The last start before it and the first one after it, for a task that takes so long.
    Value before(Value duration) const { return begin - duration; }
    Value after() const { return end; }
};

struct Use {
    Task task;
    Term choice;
    Value firstChoice;
    std::vector<int> resources; // by choice
    std::vector<Break> breaks;

    Value duration(const Core& core) const { return core.low(task.duration); }
    bool isFree(const Core& core, int resource, Value from, Value to) const { // for a start between these two
        return std::none_of(breaks.begin(), breaks.end(), [&](const Break& pause) {
            return (pause.resource < 0 || pause.resource == resource) && from > pause.before(duration(core)) &&
                   to < pause.after();
        });
    }
};

// Who does what. Several statements may keep the same tasks apart: each counts with the one that has most to do.
class Uses {
public:
    explicit Uses(const Core& core) : core(core) {
        for (const auto& statement : core.statements()) // first, as these know who does what
            if (const auto* pools = dynamic_cast<const Pools*>(statement.get())) add(*pools);
        for (const auto& statement : core.statements()) {
            if (const auto* machine = dynamic_cast<const NoOverlap*>(statement.get())) {
                std::vector<Task> tasks = machine->members().tasks;
                for (Task& task : tasks) task.amount = core.constant(1);
                add(tasks, 1);
            }
            if (const auto* crew = dynamic_cast<const Capacity*>(statement.get()))
                add(crew->members(), core.high(crew->limit()));
        }
        std::stable_sort(groups.begin(), groups.end(), [](const Group& a, const Group& b) {
            return a.uses.size() * b.resources > b.uses.size() * a.resources;
        });
        for (const Group& group : groups) take(group);
    }

    void add(Variable end) { // which takes no time
        all.push_back({{term(end), term(end), core.constant(0)}, core.constant(0), 0, {resources++}, {}});
    }
    std::vector<TaskCosts::Moment> moments() const {
        std::vector<TaskCosts::Moment> result;
        for (const Use& use : all) result.push_back({use.task.start, use.choice});
        return result;
    }
    std::vector<Use> all;

private:
    struct Group {
        std::vector<Use> uses;
        std::vector<Break> breaks;
        std::size_t resources = 0;
    };

    const Core& core;
    std::vector<Group> groups;
    int resources = 0; // so far

    bool counts(const Task& task) const { return surelyUsed(core, task) && core.low(task.duration) > 0; }
    Break breakOf(const Task& task, int resource) const {
        return {resource, core.low(task.start), core.low(task.start) + core.low(task.duration)};
    }
    void add(const Pools& pools) {
        Group group;
        group.resources = static_cast<std::size_t>(pools.resourceCount());
        for (const PoolUse& use : pools.members()) {
            if (use.shares || core.low(use.choice) < 1 || !counts(use.task)) continue;
            const auto [first, last] = pools.placesOf(core, use);
            if (core.fixed(use.task.start)) {
                if (first == last) group.breaks.push_back(breakOf(use.task, pools.resourceAt(use, first)));
                continue;
            }
            group.uses.push_back({use.task, use.choice, first, {}, {}});
            for (Value choice = first; choice <= last; ++choice)
                group.uses.back().resources.push_back(pools.resourceAt(use, choice));
        }
        if (!group.uses.empty()) groups.push_back(std::move(group));
    }
    void add(const std::vector<Task>& tasks, Value capacity) {
        Group group;
        Value least = valueLimit;
        for (const Task& task : tasks)
            if (counts(task) && !core.fixed(task.start) && core.low(task.amount) > 0) {
                least = std::min(least, core.low(task.amount));
                group.uses.push_back({task, core.constant(0), 0, {}, {}});
            }
        if (group.uses.empty()) return;
        group.resources = std::clamp<Value>(capacity / least, 1, static_cast<Value>(group.uses.size()));
        std::vector<int> any(group.resources);
        std::iota(any.begin(), any.end(), 0);
        for (Use& use : group.uses) use.resources = any;
        for (const Task& task : tasks)
            if (counts(task) && core.fixed(task.start) && capacity - core.low(task.amount) < least)
                group.breaks.push_back(breakOf(task, -1));
        groups.push_back(std::move(group));
    }

    Use* find(const Use& other) {
        const auto isSame = [&](const Use& use) { return use.task.start == other.task.start; };
        const auto found = std::find_if(all.begin(), all.end(), isSame);
        return found == all.end() ? nullptr : &*found;
    }
    void take(const Group& group) {
        if (all.size() > SmallPlan::mostTasks) return;
        const std::size_t before = all.size();
        for (const Use& use : group.uses) {
            Use* known = find(use);
            const bool isNew = known == nullptr;
            if (isNew) {
                all.push_back(use);
                known = &all.back();
                for (int& resource : known->resources) resource += resources;
            }
            for (Break pause : group.breaks) {
                if (pause.resource >= 0 && !isNew) continue;
                if (pause.resource >= 0) pause.resource += resources;
                known->breaks.push_back(pause);
            }
        }
        if (all.size() > before) resources += static_cast<int>(group.resources);
    }
};

// Longest ways over precedences that always hold, from start to start.
std::vector<std::vector<Value>> lagsOf(const Core& core, const std::vector<Use>& uses) {
    std::vector<std::vector<Value>> lags;
    for (const Use& from : uses) {
        std::vector<Value> way(2 * core.variableCount(), never);
        way[from.task.start.side] = -from.task.start.offset;
        for (bool changed = true; changed;) {
            changed = false;
            for (const Precedence& order : core.precedences()) {
                if (order.condition.exists() || way[order.from] == never) continue;
                const Value longer = way[order.from] + order.lag;
                if (longer <= way[order.to]) continue;
                way[order.to] = longer;
                changed = true;
            }
        }
        lags.emplace_back();
        for (const Use& to : uses) {
            const Value lag = way[to.task.start.side];
            lags.back().push_back(lag == never || &from == &to ? never : lag + to.task.start.offset);
        }
    }
    return lags;
}

// The times that matter for what tasks cost.
class Dates {
public:
    Dates(const Core& core, const std::vector<Use>& uses, const TaskCosts& costs) {
        for (int i = 0; i < static_cast<int>(uses.size()); ++i) {
            const Value earliest = core.low(uses[i].task.start), latest = core.high(uses[i].task.start);
            first = std::min(first, earliest);
            last = std::max(last, earliest);
            end = std::max(end, latest + uses[i].duration(core));
            others.push_back(earliest);
            add(costs.bends(i), earliest, latest, bends);
            add(costs.jumps(i), earliest, latest, others);
            for (const Break& pause : uses[i].breaks)
                add({pause.before(uses[i].duration(core)), pause.after()}, earliest, latest, others);
        }
        for (int i = 0; i < static_cast<int>(uses.size()); ++i)
            if (falls(costs, i, uses[i])) last = std::max(last, core.high(uses[i].task.start));
    }

    Value first = valueLimit, last = -valueLimit;
    Value end = -valueLimit; // of the last task, at the latest
    std::vector<Value> bends, others;

private:
    void add(const std::vector<Value>& dates, Value earliest, Value latest, std::vector<Value>& to) {
        for (const Value date : dates) {
            if (date <= earliest) continue;
            if (date < latest) to.push_back(date);
            last = std::max(last, std::min(date, latest));
        }
    }
    // The cost gets ever lower after the last date.
    bool falls(const TaskCosts& costs, int task, const Use& use) const {
        for (std::size_t i = 0; i < use.resources.size(); ++i) {
            const Value choice = use.firstChoice + static_cast<Value>(i);
            if (costs.of(task, last + 2, choice, 0) < costs.of(task, last + 1, choice, 0)) return true;
        }
        return false;
    }
};

} // namespace

std::optional<SmallPlan> SmallPlan::read(const Core& core, Variable objective) {
    constexpr std::size_t mostOrders = 2000;
    if (core.precedences().size() > mostOrders) return {};
    Uses known(core);
    if (known.all.size() < 2 || known.all.size() > mostTasks) return {};
    const std::vector<Variable> ends = TaskCosts(core, objective, known.moments()).ends();
    for (Variable end : ends)
        if (known.all.size() < mostTasks) known.add(end);
    const std::vector<Use>& uses = known.all;
    const TaskCosts costs(core, objective, known.moments());
    if (costs.tasksThatCost() < 2) return {};
    const std::vector<std::vector<Value>> lags = lagsOf(core, uses);
    const Dates dates(core, uses, costs);

    // After the last date, a task that waits for nothing may as well start earlier: so all is over in that time.
    Value work = 0, step = 0;
    for (std::size_t i = 0; i < uses.size(); ++i) {
        const Value duration = uses[i].duration(core);
        step = std::gcd(step, duration);
        work += duration;
        for (const Value lag : lags[i]) work += std::max<Value>(lag - duration, 0);
    }
    if (dates.first < -farAway || dates.last > farAway || work > farAway) return {};

    SmallPlan plan;
    if (!plan.chooseSteps(step, dates.first, std::min(dates.last + work, dates.end), dates.bends, dates.others))
        return {};
    plan.lastDate = static_cast<int>(floorOf(dates.last - plan.origin, plan.step));
    for (const Use& use : uses) {
        plan.tasks.push_back({use.task.start, static_cast<int>(use.duration(core) / plan.step), use.choice,
                              use.firstChoice, use.resources});
        for (int resource : use.resources) plan.resources = std::max(plan.resources, resource + 1);
    }
    constexpr std::size_t largestTable = std::size_t{1} << 24;
    if ((static_cast<std::size_t>(plan.resources * plan.length) << plan.size()) > largestTable) return {};
    plan.readOrders(lags);
    const auto isFree = [&](int task, int resource, Value from, Value to) {
        return uses[task].isFree(core, resource, from, to);
    };
    return plan.readCosts(core, costs, isFree) ? std::optional(std::move(plan)) : std::nullopt;
}

// The longest steps that meet all bends; the other dates, too, where that doesn't make too many of them.
bool SmallPlan::chooseSteps(Value longestStep, Value first, Value last, const std::vector<Value>& bends,
                            const std::vector<Value>& others) {
    constexpr Value most = 2000, fine = 400;
    const Value date = bends.empty() ? first : bends[0];
    step = longestStep;
    for (const Value bend : bends) step = std::gcd(step, bend - date);
    for (const Value other : others)
        if (const Value finer = std::gcd(step, other - date); (last - first) / finer <= fine) step = finer;
    if ((last - first) / step > most) return false;
    origin = date + floorOf(first - date, step) * step;
    length = static_cast<int>(ceilOf(last - origin, step)) + 1; // for what takes no time and starts at the end
    return true;
}

void SmallPlan::readOrders(const std::vector<std::vector<Value>>& given) {
    lags.assign(size(), std::vector<int>(size(), noOrder));
    for (int i = 0; i < size(); ++i)
        for (int j = 0; j < size(); ++j)
            if (given[i][j] > -length * step) lags[i][j] = static_cast<int>(floorOf(given[i][j], step));
    const auto follows = [this](int i, int j) {
        for (int k = 0; k < size(); ++k)
            if (k != i && k != j && lags[i][k] != noOrder && lags[k][j] != noOrder &&
                lags[i][k] + lags[k][j] >= lags[i][j])
                return true;
        return false;
    };
    for (int i = 0; i < size(); ++i)
        for (int j = 0; j < size(); ++j)
            if (lags[i][j] != noOrder && !follows(i, j)) orders.push_back({i, j, lags[i][j]});
}

bool SmallPlan::readCosts(const Core& core, const TaskCosts& given,
                          const std::function<bool(int task, int resource, Value from, Value to)>& isFree) {
    costs.assign(static_cast<std::size_t>(resources) * tasks.size() * length, impossible);
    least = given.constant();
    unit = 0;
    for (int i = 0; i < size(); ++i) {
        const Task& task = tasks[i];
        const Value earliest = core.low(task.start), latest = core.high(task.start);
        Value lowest = impossible;
        const auto forAll = [&](auto action) {
            for (std::size_t c = 0; c < task.resources.size(); ++c)
                for (int start = 0; start + std::max(task.duration, 1) <= length; ++start) {
                    const Value from = std::max(timeAt(start) - step + 1, earliest);
                    const Value to = std::min(timeAt(start) + step - 1, latest);
                    if (from <= to && isFree(i, task.resources[c], from, to))
                        action(costs[placeOf(task.resources[c], i) + start], start, task.firstChoice + Value(c));
                }
        };
        windows.push_back({length, -1});
        forAll([&](Value& cost, int start, Value choice) {
            cost = given.of(i, timeAt(start), choice, step - 1);
            lowest = std::min(lowest, cost);
            windows[i] = {std::min(windows[i].first, start), std::max(windows[i].last, start)};
        });
        if (lowest < -farAway || lowest > farAway) return false;
        least += lowest;
        forAll([&](Value& cost, int, Value) {
            cost -= lowest;
            unit = std::gcd(unit, cost);
        });
    }
    unit = std::max<Value>(unit, 1);
    for (Value& cost : costs)
        if (cost != impossible) cost /= unit;
    for (int r = 0; r < resources; ++r) {
        const auto begin = costs.begin() + static_cast<std::ptrdiff_t>(placeOf(r, 0));
        const auto next = begin + static_cast<std::ptrdiff_t>(tasks.size()) * length;
        likeLater.push_back(r + 1 < resources);
        for (auto other = next; other != costs.end(); other += next - begin)
            likeLater.back() = likeLater.back() && std::equal(begin, next, other);
    }
    return true;
}

bool SmallPlan::narrow(std::vector<Window>& all) const {
    for (int i = 0; i < size(); ++i) // the lags are those of the longest ways: one step is enough
        for (int j = 0; j < size(); ++j) {
            if (lags[i][j] == noOrder) continue;
            all[j].first = std::max(all[j].first, all[i].first + lags[i][j]);
            all[i].last = std::min(all[i].last, all[j].last - lags[i][j]);
        }
    return std::all_of(all.begin(), all.end(), [](const Window& window) { return window.first <= window.last; });
}

void SmallPlan::restrict(Core& core, const std::vector<char>& possible, Literal unless) const {
    for (int i = 0; i < size(); ++i) {
        const Task& task = tasks[i];
        std::vector<char> starts(length);
        for (std::size_t c = 0; c < task.resources.size(); ++c) {
            const auto own = possible.begin() + static_cast<std::ptrdiff_t>(placeOf(task.resources[c], i));
            const Value choice = task.firstChoice + static_cast<Value>(c);
            if (std::none_of(own, own + length, [](char is) { return is; }))
                core.addClause({unless, atMost(task.choice, choice - 1), atLeast(task.choice, choice + 1)});
            for (int start = 0; start < length; ++start) starts[start] |= own[start];
        }
        // Between two steps the cost is no less than at one of them. Beyond the plan's end a start is as good as one
        // after the last date.
        int last = -1;
        for (int start = 0; start < length; ++start) {
            if (!starts[start]) continue;
            Literals outside{unless, atLeast(task.start, timeAt(start) - step + 1)};
            if (last >= 0) outside.push_back(atMost(task.start, timeAt(last) + step - 1));
            if (last < 0 || start - last > 1) core.addClause(std::move(outside));
            last = start;
        }
        if (last < lastDate) core.addClause({unless, atMost(task.start, timeAt(last) + step - 1)});
    }
}

std::vector<std::pair<Variable, Value>> SmallPlan::valuesOf(int task, int start, int resource) const {
    std::vector<std::pair<Variable, Value>> values;
    const auto add = [&](Term term, Value value) {
        const Value x = value - term.offset;
        if (variableOf(term.side) != 0) values.push_back({variableOf(term.side), term.side & 1 ? -x : x});
    };
    const auto& [begin, duration, choice, firstChoice, all] = tasks[task];
    add(begin, timeAt(start));
    add(choice, firstChoice + (std::find(all.begin(), all.end(), resource) - all.begin()));
    return values;
}

} // namespace interval
