#include "interval/solver/smallplans/CheapSchedules.h"
#include <algorithm>
#include <bit>

namespace interval {

CheapSchedules::CheapSchedules(const SmallPlan& plan, const CostTable& table)
    : starts(plan.size()), chosen(plan.size()), plan(plan), table(table), before(plan.size()) {
    for (int first = 0; first < plan.size(); ++first)
        for (int second = 0; second < plan.size(); ++second)
            if (plan.lags[first][second] != SmallPlan::noOrder) before[second] |= Set{1} << first;
}

void CheapSchedules::lookUpTo(Value cost) {
    most = cost;
    limit = table.limitFor(cost);
}

void CheapSchedules::begin(Value limitOfCost) {
    lookUpTo(limitOfCost);
    path.clear();
    choices.clear();
    known.clear();
    Node first{table.all, 0, plan.isLikeLater(0) ? 0 : -1, 0, {}, 0};
    first.way.last.fill(static_cast<std::int16_t>(plan.length));
    long work = 0;
    if (table.left(0, table.all, 0) <= limit) enter(first, work);
}

CheapSchedules::Answer CheapSchedules::next(long& work, const std::function<bool(int, int)>& fits) {
    while (!path.empty()) {
        if (work <= 0) return Answer::paused;
        Node node = path.back();
        if (choices.size() == node.firstChoice || choices.back().atLeast > limit) {
            choices.resize(node.firstChoice);
            path.pop_back();
            continue;
        }
        const Choice choice = choices.back();
        choices.pop_back();
        starts[choice.task] = choice.start;
        chosen[choice.task] = choice.resource;
        if (!place(choice, node) || (fits && !fits(static_cast<int>(path.size()) - 1, choice.task))) continue;
        if (node.undone != 0) {
            enter(node, work);
            continue;
        }
        if (node.way.cost > most) continue;
        cost = node.way.cost;
        lookUpTo(cost - 1);
        return Answer::found;
    }
    return Answer::none;
}

// False: some other task has no room left.
bool CheapSchedules::place(const Choice& choice, Node& node) const {
    const auto& [atLeast, task, start, resource, owed] = choice;
    node.undone &= ~(Set{1} << task);
    node.resource = resource;
    node.owed = owed == task ? -1 : owed;
    node.spent += table.of(resource, task, start);
    node.way.time = start + plan.tasks[task].duration;
    node.way.cost += plan.cost(resource, task, start);
    for (Set rest = node.undone; rest != 0; rest &= rest - 1) {
        const int other = std::countr_zero(rest);
        std::int16_t &first = node.way.first[other], &last = node.way.last[other];
        if (const int lag = plan.lags[task][other]; lag != SmallPlan::noOrder)
            first = static_cast<std::int16_t>(std::max<int>(first, start + lag));
        if (const int lag = plan.lags[other][task]; lag != SmallPlan::noOrder)
            last = static_cast<std::int16_t>(std::min<int>(last, start - lag));
        if (first > last) return false;
    }
    return true;
}

// Whether no way so far is as good in everything. Remembers only so many for the same tasks: with more it takes longer
// to compare them than to go on.
bool CheapSchedules::isNew(const Node& node) {
    constexpr std::size_t remembered = 30;
    const Way& way = node.way;
    const bool isLast = node.resource + 1 == plan.resources; // then nothing starts before its time
    const auto isNoWorse = [&](const Way& other) {
        if (other.time > way.time || other.cost > way.cost) return false;
        for (Set rest = node.undone; rest != 0; rest &= rest - 1) {
            const int task = std::countr_zero(rest);
            const int first = isLast ? std::max<int>(way.first[task], way.time) : way.first[task];
            if (other.first[task] > first || other.last[task] < way.last[task]) return false;
        }
        return true;
    };
    std::vector<Way>& ways =
        known[node.undone | std::uint64_t(node.resource) << 32 | std::uint64_t(node.owed + 1) << 48];
    const auto found = std::find_if(ways.begin(), ways.end(), isNoWorse);
    if (found != ways.end()) {
        std::rotate(ways.begin(), found, found + 1);
        return false;
    }
    if (ways.size() == remembered) ways.pop_back();
    ways.insert(ways.begin(), way);
    return true;
}

void CheapSchedules::enter(Node node, long& work) {
    constexpr int stepsPerNode = 20;
    work -= stepsPerNode;
    if (!isNew(node)) return;
    node.firstChoice = choices.size();
    addChoices(node, node.resource, node.way.time, node.owed, work);
    if (node.owed < 0)
        for (int next = node.resource + 1; next < plan.resources; ++next) {
            const int lowest = std::countr_zero(node.undone);
            addChoices(node, next, 0, plan.isLikeLater(next) ? lowest : -1, work);
            if (plan.isLikeLater(next)) break; // to leave it idle for one of the others changes nothing
        }
    std::sort(choices.begin() + static_cast<std::ptrdiff_t>(node.firstChoice), choices.end(),
              [](const Choice& a, const Choice& b) {
                  return a.atLeast != b.atLeast ? a.atLeast > b.atLeast : a.start > b.start;
              });
    path.push_back(node);
}

void CheapSchedules::addChoices(const Node& node, int resource, int time, int owed, long& work) {
    constexpr int startsPerStep = 8;
    if (node.spent + table.left(resource, node.undone, time) > limit) return;
    for (Set rest = node.undone & table.tasksOf(resource); rest != 0; rest &= rest - 1) {
        const int task = std::countr_zero(rest), duration = plan.tasks[task].duration;
        if (table.mustWait(resource, task, node.undone)) continue;
        const int first = std::max<int>(time, node.way.first[task]);
        const int last = std::min<int>(plan.length - std::max(duration, 1), node.way.last[task]);
        const Set after = node.undone & ~(Set{1} << task);
        const bool mayWait = (before[task] & node.undone) != 0;
        Value lowest = SmallPlan::impossible;
        for (int start = first; start <= last; ++start) {
            const Value cost = plan.cost(resource, task, start);
            if (!mayWait && cost >= lowest) continue; // it may as well start earlier
            lowest = cost;
            const Cost atLeast =
                node.spent + table.of(resource, task, start) + table.left(resource, after, start + duration);
            if (atLeast <= limit) choices.push_back({atLeast, task, start, resource, owed});
        }
        work -= std::max(last - first, 0) / startsPerStep;
    }
}

} // namespace interval
