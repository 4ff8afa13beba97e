/*
 * Each round takes one schedule to start from, shortens it and offers the result to the family,
 * whether or not it is a new best. The start is a schedule handed in by `take` if there is one,
 * else a founder while the family needs them, else a child of two members. All of them use the one
 * schedule inside `tabu`, which `shorten` leaves arranged as the best it met, for `present` to
 * read.
 */
#include "interval/solver/localsearch/ShopSearch.h"
#include <algorithm>

namespace interval {

namespace {
constexpr long firstPatience = 1000, mostPatience = 3000; // moves without gain that end the search around a founder
constexpr long stretchPatience = 1000, childPatience = 300;
constexpr int ruleNoise = 50;  // percent
constexpr long stopCheck = 64; // moves

double countPairs(const Network& network) { // of tasks on one machine
    double pairs = 0;
    std::vector<int> load(network.capacities.size());
    // Each task counts those already on its machine: four tasks give 0 + 1 + 2 + 3 = 6.
    for (int i = 0; i < network.size(); ++i)
        for (const Network::Use& use : network.uses(i)) pairs += load[use.resource]++;
    return pairs;
}

// Large shops have more regions: 8 members for 15 x 15, 17 for 20 x 20.
int familySize(double pairs) { return static_cast<int>(std::clamp(pairs / 220, 8.0, 18.0)); }
} // namespace

ShopSearch::ShopSearch(Network all)
    : ScheduleSearch(std::move(all)),
      pairs(countPairs(network)),
      rule(network),
      tabu(network),
      family(network, familySize(pairs)),
      foundersPatience(firstPatience) {}

bool ShopSearch::searchRound(Core& core, Value aim, Value length, long& work) {
    if (!given.empty()) {
        tabu.schedule.arrange(orderOf(given));
        given.clear();
        shorten(core, aim, childPatience, work);
    } else if (family.needsFounders()) {
        tabu.schedule.arrange(rule.order(begun ? ruleNoise : 0, random));
        begun = true;
        shorten(core, aim, foundersPatience, work);
        // The patience grows from 1000 to 1500, 2250 and then 3000, and stays there for later
        // families, too.
        foundersPatience = std::min(mostPatience, foundersPatience * 3 / 2);
    } else {
        const ShopFamily::Child child = family.breed(random);
        tabu.schedule.arrange(child.order);
        // `arrange` clears the focus, so it has to come before. The one at the end of the first
        // `shorten` clears it again, so the second searches everywhere.
        tabu.schedule.focus(child.adopted);
        shorten(core, aim, stretchPatience, work);
        shorten(core, aim, childPatience, work);
    }
    const ShopFamily::Schedule found = present();
    family.take(found);
    if (found.length >= length) return false;
    moments = found.starts;
    return true;
}

// Until nothing was gained for some moves; leaves the best schedule that it met.
void ShopSearch::shorten(Core& core, Value aim, long patience, long& work) {
    ShopSchedule& schedule = tabu.schedule;
    const long before = tabu.work;
    Value best = schedule.length();
    shortest = schedule.inOrder();
    for (long lastGain = tabu.moves(); tabu.moves() - lastGain < patience && best > aim;) {
        if (tabu.moves() % stopCheck == 0 && core.stopped()) break;
        if (!tabu.step(best)) break;
        if (schedule.length() >= best) continue;
        best = schedule.length();
        shortest = schedule.inOrder();
        lastGain = tabu.moves();
    }
    // Lifts the focus as well and sets all ways right, so that every start can be read.
    schedule.arrange(shortest);
    // The fixed part makes a call cost something even without a move, so the loop in `improve`
    // comes to an end.
    work -= tabu.work - before + 10L * network.size();
}

ShopFamily::Schedule ShopSearch::present() const {
    const ShopSchedule& now = tabu.schedule;
    ShopFamily::Schedule schedule{now.length(), {}, {}};
    for (int i = 0; i < network.size(); ++i) {
        schedule.starts.push_back(now.start(i));
        schedule.places.push_back(now.place(i));
    }
    return schedule;
}

// By start; the network's own order decides between equal ones.
std::vector<int> ShopSearch::orderOf(const std::vector<Value>& starts) const {
    std::vector<int> order = network.order;
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return starts[a] < starts[b]; });
    return order;
}

} // namespace interval
