#include "interval/solver/localsearch/ShopSearch.h"
#include <algorithm>

namespace interval {

namespace {
constexpr long firstPatience = 1000, mostPatience = 3000; // moves without gain that end a round
constexpr int ruleNoise = 50;                             // percent
constexpr long stopCheck = 64;                            // moves
} // namespace

ShopSearch::ShopSearch(Network all)
    : ScheduleSearch(std::move(all)), tabu(network), family(network), patience(firstPatience) {
    std::vector<double> load(network.capacities.size());
    for (int i = 0; i < network.size(); ++i)
        for (const Network::Use& use : network.uses(i)) pairs += load[use.resource]++;
    members = static_cast<int>(std::clamp(pairs / 240, 8.0, 16.0)); // large shops have more to combine
    family.found(members);
}

bool ShopSearch::searchRound(Core& core, Value aim, Value length, long& work) {
    if (family.isSpent()) family.found(members);
    if (!given.empty()) {
        tabu.schedule.arrange(orderOf(given));
        given.clear();
    } else if (family.needsFounders()) {
        tabu.schedule.arrange(orderByRule(begun ? ruleNoise : 0));
        begun = true;
    } else {
        tabu.schedule.arrange(family.breed(random));
    }
    const ShopFamily::Schedule found = shorten(core, aim, work);
    patience = std::min(mostPatience, patience * 3 / 2);
    family.take(found);
    if (found.length >= length) return false;
    moments = found.starts;
    return true;
}

ShopFamily::Schedule ShopSearch::shorten(Core& core, Value aim, long& work) {
    const ShopSchedule& now = tabu.schedule;
    const auto save = [&] {
        ShopFamily::Schedule schedule{now.length(), {}, {}};
        for (int i = 0; i < network.size(); ++i) {
            schedule.starts.push_back(now.start(i));
            schedule.places.push_back(now.place(i));
        }
        return schedule;
    };
    ShopFamily::Schedule record = save();
    const long before = tabu.work;
    for (long lastGain = tabu.moves(); tabu.moves() - lastGain < patience && record.length > aim;) {
        if (tabu.moves() % stopCheck == 0 && core.stopped()) break;
        if (!tabu.step(record.length)) break;
        if (now.length() >= record.length) continue;
        record = save();
        lastGain = tabu.moves();
    }
    work -= tabu.work - before + 10L * network.size();
    return record;
}

// The task that could end first decides which machine goes on; among those that compete for it there, the one with the
// longest way to go is taken (B. Giffler, G. L. Thompson).
std::vector<int> ShopSearch::orderByRule(int noise) {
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
    return order;
}

// By start; the network's own order decides between equal ones.
std::vector<int> ShopSearch::orderOf(const std::vector<Value>& starts) const {
    std::vector<int> order = network.order;
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return starts[a] < starts[b]; });
    return order;
}

} // namespace interval
