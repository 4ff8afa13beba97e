#include "interval/solver/smallplans/TaskCosts.h"
#include "interval/solver/core/Sum.h"
#include <algorithm>

namespace interval {

static constexpr Value largestFactor = Value{1} << 28, farAway = Value{1} << 32; // their products add up

TaskCosts::TaskCosts(const Core& core, Variable objective, std::vector<Moment> tasks)
    : core(core), moments(std::move(tasks)), parts(moments.size()), isExpanded(core.variableCount()) {
    readOrders();
    followMoments();
    const SidePart goal{1, lowSide(objective)};
    std::vector<SidePart> open;
    if (!expand(goal, open)) open.push_back(goal);
    while (!open.empty()) {
        const SidePart next = open.back();
        open.pop_back();
        isBounded = isBounded && next.factor < largestFactor && core.rootBound(next.side) > -farAway;
        if (!isBounded) return;
        if (!attribute(next) && !expand(next, open)) itsConstant += next.factor * core.rootBound(next.side);
    }
}

int TaskCosts::tasksThatCost() const {
    if (!isBounded) return 0;
    return static_cast<int>(std::count_if(parts.begin(), parts.end(), [](const auto& own) { return !own.empty(); }));
}

// ---- what the times of a task say of other variables

void TaskCosts::readOrders() {
    before.resize(2 * core.variableCount());
    for (const Precedence& order : core.precedences())
        if (!order.condition.exists()) before[order.to].push_back({order.from, order.lag});
}

// Its start, its finish and all else that lies at a fixed distance.
void TaskCosts::followMoments() {
    exact.resize(2 * core.variableCount());
    std::vector<Side> reached;
    for (int task = 0; task < static_cast<int>(moments.size()); ++task) {
        const Term start = moments[task].start;
        exact[start.side] = {task, true, -start.offset};
        exact[opposite(start.side)] = {task, false, start.offset};
        reached.insert(reached.end(), {start.side, opposite(start.side)});
    }
    while (!reached.empty()) {
        const Side side = reached.back();
        reached.pop_back();
        for (const auto& [other, lag] : before[side]) { // other + lag <= side
            if (exact[other].task >= 0 || variableOf(other) == 0) continue;
            const bool isExact = std::any_of(before[other].begin(), before[other].end(), [&](const auto& back) {
                return back.first == side && back.second == -lag;
            });
            if (!isExact) continue;
            exact[other] = exact[side];
            exact[other].shift -= lag;
            reached.push_back(other);
        }
    }
}

// All that the side is no less than, over variables that belong to no task.
std::vector<TaskCosts::Link> TaskCosts::linksTo(Side side) const {
    std::vector<Link> links;
    std::vector<char> seen(before.size());
    std::vector<std::pair<Side, Value>> open{{side, 0}};
    while (!open.empty()) {
        const auto [next, lag] = open.back();
        open.pop_back();
        if (exact[next].task >= 0) {
            links.push_back(exact[next]);
            links.back().shift += lag;
        } else if (!std::exchange(seen[next], true) && variableOf(next) != 0) {
            for (const auto& [other, between] : before[next]) open.push_back({other, lag + between});
        }
    }
    return links;
}

// ---- the sum

// In place of a variable what it adds up.
bool TaskCosts::expand(const SidePart& summand, std::vector<SidePart>& open) {
    const Sum* longest = nullptr;
    for (const auto& statement : core.statements()) {
        const auto* sum = dynamic_cast<const Sum*>(statement.get());
        if (!sum || sum->onlyIf().exists()) continue;
        const auto isDefined = [&](const SidePart& part) {
            return part.side == opposite(summand.side) && part.factor == 1;
        };
        const auto leadsBack = [&](const SidePart& part) { return isExpanded[variableOf(part.side)] != 0; };
        const std::vector<SidePart>& all = sum->summands();
        if (std::any_of(all.begin(), all.end(), leadsBack)) continue;
        if (std::any_of(all.begin(), all.end(), isDefined) && (!longest || all.size() > longest->summands().size()))
            longest = sum;
    }
    if (!longest) return false;
    isExpanded[variableOf(summand.side)] = true;
    itsConstant -= summand.factor * longest->upperLimit();
    for (const auto& [factor, side] : longest->summands())
        if (side != opposite(summand.side)) open.push_back({summand.factor * factor, side});
    return true;
}

// To the task whose start or choice says most of it.
bool TaskCosts::attribute(const SidePart& summand) {
    const std::vector<Link> links = linksTo(summand.side);
    std::vector<std::pair<int, Step>> steps;
    for (const Clauses::Place place : core.clauses().all()) {
        const Clause& clause = core.clauses()[place];
        for (const Literal l : clause) {
            int task = -1;
            if (l.side != summand.side || l.bound <= core.rootBound(l.side)) continue;
            if (const std::optional<Step> step = stepOf(clause, l, task)) steps.push_back({task, *step});
        }
    }
    std::vector<std::size_t> says(moments.size());
    for (const Link& link : links) says[link.task] += steps.size() + 1; // more than any steps
    for (const auto& [task, step] : steps) ++says[task];
    const Variable x = variableOf(summand.side);
    const auto isOther = [&](const Link& link) { return link.task != links[0].task; };
    if (std::any_of(links.begin(), links.end(), isOther) && core.kind(x) == Kind::integer &&
        std::find(itsEnds.begin(), itsEnds.end(), x) == itsEnds.end())
        itsEnds.push_back(x);
    const auto most = std::max_element(says.begin(), says.end());
    if (most == says.end() || *most == 0) return false;
    const int task = static_cast<int>(most - says.begin());
    Part part{summand.factor, core.rootBound(summand.side), noWay, noWay, {}};
    for (const Link& link : links)
        if (link.task == task) {
            Value& shift = link.rises ? part.rising : part.falling;
            shift = std::max(shift, link.shift);
        }
    // Where a rising and a falling line cross between two moments, one of them gives way.
    if (part.rising > noWay && part.falling > noWay && (part.falling - part.rising) % 2 != 0) --part.rising;
    for (const auto& [owner, step] : steps)
        if (owner == task) part.steps.push_back(step);
    parts[task].push_back(std::move(part));
    return true;
}

// When all other literals of the clause fail, and that lies in the hands of one task.
std::optional<TaskCosts::Step> TaskCosts::stepOf(const Clause& clause, Literal follows, int& task) const {
    Step step{follows.bound, {}, {}};
    for (const Literal l : clause) {
        if (l == follows) continue;
        const Literal fails = ~l;
        Link link = exact[fails.side];
        Range* range = &step.start;
        for (int i = 0; link.task < 0 && i < static_cast<int>(moments.size()); ++i) {
            const Term choice = moments[i].choice;
            if (variableOf(choice.side) == 0 || variableOf(choice.side) != variableOf(fails.side)) continue;
            link = {i, fails.side == choice.side, fails.side == choice.side ? -choice.offset : choice.offset};
            range = &step.choice;
        }
        if (link.task < 0 || (task >= 0 && link.task != task)) return {};
        task = link.task;
        if (link.rises)
            range->first = std::max(range->first, fails.bound - link.shift);
        else
            range->last = std::min(range->last, link.shift - fails.bound);
    }
    return task < 0 ? std::nullopt : std::optional(step);
}

// ---- costs

Value TaskCosts::of(int task, Value start, Value choice, Value margin) const {
    const Value earliest = core.low(moments[task].start), latest = core.high(moments[task].start);
    const Value within = std::clamp(start, earliest, latest);
    const Range around{std::max(start - margin, earliest), std::min(start + margin, latest)};
    Value sum = 0;
    for (const Part& part : parts[task]) {
        Value highest = -valueLimit, value = 0;
        // Beyond the window that line goes on which was the highest at its end.
        const auto add = [&](Value there, Value slope) {
            const Value here = there + slope * (start - within);
            if (there >= highest) value = there > highest ? here : std::min(value, here);
            highest = std::max(highest, there);
        };
        add(part.least, 0);
        if (part.rising > noWay) add(within + part.rising, 1);
        if (part.falling > noWay) add(part.falling - within, -1);
        for (const Step& step : part.steps)
            if (step.choice.contains(choice) && step.start.contains(around.first) && step.start.contains(around.last))
                add(step.value, 0);
        sum += part.factor * value;
    }
    return sum;
}

std::vector<Value> TaskCosts::bends(int task) const {
    std::vector<Value> result;
    for (const Part& part : parts[task]) {
        const bool rises = part.rising > noWay, falls = part.falling > noWay;
        const Value crossing = rises && falls ? (part.rising + part.falling) / 2 : -valueLimit;
        if (crossing > part.least) result.push_back(crossing - part.rising);
        const auto add = [&](Value level) {
            if (level < crossing) return;
            if (rises) result.push_back(level - part.rising);
            if (falls) result.push_back(part.falling - level);
        };
        add(part.least);
        for (const Step& step : part.steps) add(step.value);
    }
    return result;
}

// Costs that are lower before the first start of a step, or after the last one.
std::vector<Value> TaskCosts::jumps(int task) const {
    std::vector<Value> result;
    for (const Part& part : parts[task])
        for (const Step& step : part.steps) {
            if (step.start.first > -valueLimit) result.push_back(step.start.first - 1);
            if (step.start.last < valueLimit) result.push_back(step.start.last + 1);
        }
    return result;
}

} // namespace interval
