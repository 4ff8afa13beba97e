#include "interval/solver/smallplans/SmallPlan.h"
#include "interval/solver/smallplans/Uses.h"
#include <algorithm>
#include <numeric>

namespace interval {

namespace {

constexpr Value farAway = Value{1} << 50;
constexpr Value never = -valueLimit / 4;

Value floorOf(Value a, Value b) { return a / b - (a % b < 0); }
Value ceilOf(Value a, Value b) { return -floorOf(-a, b); }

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
    if (!plan.readCosts(core, uses, costs)) return {};
    plan.compareResources();
    return plan;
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

// A start beside the window, or within a break, counts when one less than a step away from it is possible. False: some
// task has no start, or costs without limit.
bool SmallPlan::readCosts(const Core& core, const std::vector<Use>& uses, const TaskCosts& given) {
    costs.assign(static_cast<std::size_t>(resources) * tasks.size() * length, impossible);
    least = given.constant();
    unit = 0;
    for (int i = 0; i < size(); ++i) {
        const Task& task = tasks[i];
        const Value earliest = core.low(task.start), latest = core.high(task.start);
        const auto forAll = [&](auto action) {
            for (std::size_t c = 0; c < task.resources.size(); ++c)
                for (int start = 0; start + std::max(task.duration, 1) <= length; ++start) {
                    const Value from = std::max(timeAt(start) - step + 1, earliest);
                    const Value to = std::min(timeAt(start) + step - 1, latest);
                    if (from <= to && uses[i].isFree(core, task.resources[c], from, to))
                        action(costs[placeOf(task.resources[c], i) + start], start, task.firstChoice + Value(c));
                }
        };
        Value lowest = impossible;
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
    return true;
}

void SmallPlan::compareResources() {
    const auto ownCosts = static_cast<std::ptrdiff_t>(placeOf(1, 0));
    for (int resource = 0; resource < resources; ++resource) {
        const auto own = costs.begin() + resource * ownCosts;
        likeLater.push_back(resource + 1 < resources);
        for (int later = resource + 1; later < resources; ++later)
            if (!std::equal(own, own + ownCosts, costs.begin() + later * ownCosts)) likeLater.back() = false;
    }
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
