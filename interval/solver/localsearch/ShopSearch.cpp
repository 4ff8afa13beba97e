#include "interval/solver/localsearch/ShopSearch.h"
#include <algorithm>
#include <numeric>

namespace interval {

namespace {
constexpr std::size_t poolSize = 8;
constexpr long firstPatience = 1000, mostPatience = 3000; // moves without gain that end a round
constexpr int familyRounds = 24;                          // without gain: the pool has become one family
constexpr int ruleNoise = 50;                             // percent
constexpr long stopCheck = 64;                            // moves
} // namespace

ShopSearch::ShopSearch(Network all)
    : ScheduleSearch(std::move(all)), tabu(network), byMachine(network.capacities.size()), patience(firstPatience) {
    for (int i = 0; i < network.size(); ++i)
        for (const Network::Use& use : network.uses(i)) {
            pairs += static_cast<double>(byMachine[use.resource].size());
            byMachine[use.resource].push_back(i);
        }
}

bool ShopSearch::searchRound(Core& core, Value aim, Value length, long& work) {
    if (!given.empty()) {
        std::vector<int> ranks(network.size());
        for (int i = 0; i < network.size(); ++i) ranks[network.order[i]] = i;
        startFrom(given, ranks);
        given.clear();
    } else if (pool.size() < poolSize) {
        startByRule(pool.empty() ? 0 : ruleNoise);
    } else {
        const int a = random.below(poolSize), other = random.below(poolSize - 1), b = other + (other >= a);
        const Value weight = 2 + random.below(2);
        std::vector<Value> between(network.size());
        for (int i = 0; i < network.size(); ++i)
            between[i] = pool[a].starts[i] * weight + pool[b].starts[i] * (8 - weight);
        startFrom(between, pool[a].places);
    }
    const Found found = improveRound(core, aim, work);
    patience = std::min(mostPatience, patience * 3 / 2);
    keep(found);
    if (found.length >= length) return false;
    moments = found.starts;
    return true;
}

ShopSearch::Found ShopSearch::improveRound(Core& core, Value aim, long& work) {
    const auto save = [this] {
        Found found{tabu.schedule.length(), std::vector<Value>(network.size()), std::vector<int>(network.size())};
        for (int i = 0; i < network.size(); ++i) {
            found.starts[i] = tabu.schedule.start(i);
            found.places[i] = tabu.schedule.place(i);
        }
        return found;
    };
    Found record = save();
    const long before = tabu.work;
    for (long lastGain = tabu.moves(); tabu.moves() - lastGain < patience && record.length > aim;) {
        if (tabu.moves() % stopCheck == 0 && core.stopped()) break;
        if (!tabu.step(record.length)) break;
        if (tabu.schedule.length() >= record.length) continue;
        record = save();
        lastGain = tabu.moves();
    }
    work -= tabu.work - before + 10L * network.size();
    return record;
}

void ShopSearch::keep(const Found& schedule) {
    if (best.starts.empty() || schedule.length < best.length) best = schedule;
    ++roundsWithoutGain;
    const auto isShorter = [](const Found& a, const Found& b) { return a.length < b.length; };
    const auto near =
        std::find_if(pool.begin(), pool.end(), [&](const Found& known) { return isNear(schedule, known); });
    if (near == pool.end() && pool.size() < poolSize) {
        pool.push_back(schedule);
        roundsWithoutGain = 0;
    } else {
        Found& rival = near != pool.end() ? *near : *std::max_element(pool.begin(), pool.end(), isShorter);
        if (isShorter(schedule, rival)) roundsWithoutGain = 0;
        if (!isShorter(rival, schedule)) rival = schedule;
    }
    if (roundsWithoutGain <= familyRounds) return;
    roundsWithoutGain = 0;
    pool.assign(1, best);
}

// Whether they agree on nearly all orders of two tasks on one machine. Of many tasks, each is compared with some.
bool ShopSearch::isNear(const Found& a, const Found& b) const {
    constexpr double leastShare = 0.02; // of the orders, that have to differ
    constexpr std::size_t mostCompared = 32;
    int compared = 0, different = 0;
    for (const std::vector<int>& machine : byMachine)
        for (std::size_t i = 0; i < machine.size(); ++i)
            for (std::size_t k = i + 1; k < std::min(machine.size(), i + mostCompared); ++k) {
                const int x = machine[i], y = machine[k];
                ++compared;
                different += (a.places[x] < a.places[y]) != (b.places[x] < b.places[y]);
            }
    return different <= leastShare * compared;
}

// ---- first schedules

// The task that could end first decides which machine goes on; among those that compete for it there, the one with the
// longest way to go is taken (B. Giffler, G. L. Thompson).
void ShopSearch::startByRule(int noise) {
    const int count = network.size();
    const std::size_t machines = network.capacities.size();
    std::vector<std::vector<int>> ready(machines);
    std::vector<Value> freeFrom(machines, Network::noWay), firstEnd(machines, valueLimit), start = network.release;
    std::vector<int> open(count), free, order;
    const auto machine = [this](int x) { return tabu.schedule.machineOf(x); };
    const auto duration = [this](int x) { return tabu.schedule.duration(x); };
    const auto endAt = [&](int x) { return std::max(start[x], freeFrom[machine(x)]) + duration(x); };
    const auto arrive = [&](int x) {
        if (machine(x) < 0) return free.push_back(x);
        ready[machine(x)].push_back(x);
        firstEnd[machine(x)] = std::min(firstEnd[machine(x)], endAt(x));
    };
    const auto put = [&](int x) {
        order.push_back(x);
        for (const Network::Link& link : network.after(x)) {
            start[link.moment] = std::max(start[link.moment], start[x] + link.lag);
            if (--open[link.moment] == 0) arrive(link.moment);
        }
    };
    for (int i = 0; i < count; ++i)
        if ((open[i] = static_cast<int>(network.before(i).size())) == 0) arrive(i);
    while (static_cast<int>(order.size()) < count) {
        if (!free.empty()) {
            const int x = free.back();
            free.pop_back();
            put(x);
            continue;
        }
        const std::size_t m = std::min_element(firstEnd.begin(), firstEnd.end()) - firstEnd.begin();
        std::size_t next = 0;
        double longest = -1;
        for (std::size_t k = 0; k < ready[m].size(); ++k) {
            const int x = ready[m][k];
            if (std::max(start[x], freeFrom[m]) >= firstEnd[m] && duration(x) > 0) continue;
            const double way =
                static_cast<double>(std::max<Value>(network.tails[x], 0)) * (1 + noise * random.below(100) / 10000.0);
            if (way <= longest) continue;
            longest = way;
            next = k;
        }
        const int x = ready[m][next];
        ready[m][next] = ready[m].back();
        ready[m].pop_back();
        start[x] = std::max(start[x], freeFrom[m]);
        freeFrom[m] = start[x] + duration(x);
        firstEnd[m] = valueLimit;
        for (int other : ready[m]) firstEnd[m] = std::min(firstEnd[m], endAt(other));
        put(x);
    }
    tabu.schedule.arrange(order);
}

void ShopSearch::startFrom(const std::vector<Value>& starts, const std::vector<int>& ties) {
    std::vector<int> order(network.size());
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(),
              [&](int a, int b) { return starts[a] != starts[b] ? starts[a] < starts[b] : ties[a] < ties[b]; });
    tabu.schedule.arrange(order);
}

} // namespace interval
