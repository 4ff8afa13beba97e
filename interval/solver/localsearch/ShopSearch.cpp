#include "interval/solver/localsearch/ShopSearch.h"
#include <algorithm>

namespace interval {

namespace {
constexpr long firstPatience = 1000, mostPatience = 3000; // moves without gain that end a round
constexpr int ruleNoise = 50;                             // percent
constexpr long stopCheck = 64;                            // moves
} // namespace

ShopSearch::ShopSearch(Network all)
    : ScheduleSearch(std::move(all)), rule(network), tabu(network), family(network), patience(firstPatience) {
    std::vector<double> load(network.capacities.size());
    for (int i = 0; i < network.size(); ++i)
        for (const Network::Use& use : network.uses(i)) pairs += load[use.resource]++;
    const double scale = pairs / 700; // large shops have many more regions: 8 members for 15 x 15, 29 for 20 x 20
    members = static_cast<int>(std::clamp(scale * scale, 8.0, 30.0));
    family.found(members);
}

bool ShopSearch::searchRound(Core& core, Value aim, Value length, long& work) {
    if (family.isSpent()) family.found(members);
    if (!given.empty()) {
        tabu.schedule.arrange(orderOf(given));
        given.clear();
    } else if (family.needsFounders()) {
        tabu.schedule.arrange(rule.order(begun ? ruleNoise : 0, random));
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
    ShopFamily::Schedule best = present();
    const long before = tabu.work;
    for (long lastGain = tabu.moves(); tabu.moves() - lastGain < patience && best.length > aim;) {
        if (tabu.moves() % stopCheck == 0 && core.stopped()) break;
        if (!tabu.step(best.length)) break;
        if (tabu.schedule.length() >= best.length) continue;
        best = present();
        lastGain = tabu.moves();
    }
    work -= tabu.work - before + 10L * network.size();
    return best;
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
