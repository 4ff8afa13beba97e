#include "interval/solver/smallplans/CheapSchedules.h"
#include <algorithm>
#include <bit>

namespace interval {

std::size_t CheapSchedules::Hash::operator()(const Key& key) const {
    std::uint64_t hash = 0;
    for (std::uint64_t word : key) {
        hash = (hash ^ word) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 32;
    }
    return hash;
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
    long work = 0;
    if (table.left(0, table.all, 0) <= limit) enter({table.all, 0, 0, plan.isLikeLater(0) ? 0 : -1, 0, 0, 0}, work);
}

CheapSchedules::Answer CheapSchedules::next(long& work) {
    while (!path.empty()) {
        if (work <= 0) return Answer::paused;
        const Node node = path.back();
        if (choices.size() == node.firstChoice || choices.back().atLeast > limit) {
            choices.resize(node.firstChoice);
            path.pop_back();
            continue;
        }
        const auto [atLeast, task, start, resource, owed] = choices.back();
        choices.pop_back();
        starts[task] = start;
        chosen[task] = resource;
        const Node after{node.undone & ~(Set{1} << task),
                         resource,
                         start + plan.tasks[task].duration,
                         owed == task ? -1 : owed,
                         node.spent + table.of(resource, task, start),
                         node.cost + plan.cost(resource, task, start),
                         choices.size()};
        if (after.undone != 0) {
            enter(after, work);
            continue;
        }
        if (after.cost > most) continue;
        cost = after.cost;
        lookUpTo(cost - 1);
        return Answer::found;
    }
    return Answer::none;
}

// What matters for the rest: what is left to be done, from when on, and the starts of tasks tied to that by orders.
bool CheapSchedules::isNew(const Node& node) {
    constexpr int bits = 11; // for a time
    Key key{node.undone | std::uint64_t(node.resource) << 16 | std::uint64_t(node.owed + 1) << 24 |
            std::uint64_t(node.time) << 32};
    int place = 64;
    const auto isTied = [&](int task) {
        for (Set rest = node.undone; rest != 0; rest &= rest - 1) {
            const int other = std::countr_zero(rest);
            if (plan.lags[task][other] != SmallPlan::noOrder || plan.lags[other][task] != SmallPlan::noOrder)
                return true;
        }
        return false;
    };
    for (Set done = table.all & ~node.undone; done != 0; done &= done - 1) {
        const int task = std::countr_zero(done);
        if (!isTied(task)) continue;
        if (place / 64 != (place + bits - 1) / 64) place = (place / 64 + 1) * 64;
        key[place / 64] |= std::uint64_t(starts[task]) << place % 64;
        place += bits;
    }
    const auto [found, isFirst] = known.try_emplace(key, node.cost);
    if (isFirst) return true;
    if (found->second <= node.cost) return false;
    found->second = node.cost;
    return true;
}

void CheapSchedules::enter(Node node, long& work) {
    constexpr int stepsPerNode = 20;
    work -= stepsPerNode;
    if (!isNew(node)) return;
    node.firstChoice = choices.size();
    addChoices(node, node.resource, node.time, node.owed, work);
    if (node.owed < 0)
        for (int next = node.resource + 1; next < plan.resources; ++next) {
            const int lowest = std::countr_zero(node.undone);
            addChoices(node, next, 0, plan.isLikeLater(next) ? lowest : -1, work);
            if (plan.isLikeLater(next)) break; // to leave it idle for one of the others changes nothing
        }
    std::sort(choices.begin() + static_cast<std::ptrdiff_t>(node.firstChoice), choices.end(),
              [](const Choice& a, const Choice& b) { return a.atLeast > b.atLeast; });
    path.push_back(node);
}

void CheapSchedules::addChoices(const Node& node, int resource, int time, int owed, long& work) {
    constexpr int startsPerStep = 8;
    if (node.spent + table.left(resource, node.undone, time) > limit) return;
    for (Set rest = node.undone; rest != 0; rest &= rest - 1) {
        const int task = std::countr_zero(rest), duration = plan.tasks[task].duration;
        if (table.mustWait(resource, task, node.undone)) continue;
        int first = time, last = plan.length - duration;
        for (Set done = table.all & ~node.undone; done != 0; done &= done - 1) {
            const int other = std::countr_zero(done);
            if (const int lag = plan.lags[other][task]; lag != SmallPlan::noOrder)
                first = std::max(first, starts[other] + lag);
            if (const int lag = plan.lags[task][other]; lag != SmallPlan::noOrder)
                last = std::min(last, starts[other] - lag);
        }
        const Set after = node.undone & ~(Set{1} << task);
        for (int start = first; start <= last; ++start) {
            const Cost atLeast =
                node.spent + table.of(resource, task, start) + table.left(resource, after, start + duration);
            if (atLeast <= limit) choices.push_back({atLeast, task, start, resource, owed});
        }
        work -= std::max(last - first, 0) / startsPerStep;
    }
}

} // namespace interval
