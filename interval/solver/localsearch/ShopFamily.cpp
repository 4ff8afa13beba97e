#include "interval/solver/localsearch/ShopFamily.h"
#include <algorithm>
#include <numeric>

namespace interval {

ShopFamily::ShopFamily(const Network& network) : network(network), byMachine(network.capacities.size()) {
    for (int i = 0; i < network.size(); ++i)
        for (const Network::Use& use : network.uses(i)) byMachine[use.resource].push_back(i);
}

void ShopFamily::found(int newSize) {
    members.clear();
    size = newSize;
    born = fruitless = 0;
    apart = leastApart;
}

void ShopFamily::take(const Schedule& schedule) {
    constexpr double firstShare = 0.6, narrower = 0.8;
    constexpr std::size_t patience = 3; // schedules without gain, for each member
    ++born;
    fruitless = admit(schedule) ? 0 : fruitless + 1;
    if (born == size) apart = std::max(leastApart, firstShare * meanDistance());
    if (born <= size || fruitless <= static_cast<int>(patience * members.size())) return;
    fruitless = 0;
    apart *= narrower;
}

// True: the family gained by it. A schedule has to be better than those it is near to, and replaces them; or else
// better than the worst.
bool ShopFamily::admit(const Schedule& schedule) {
    const auto near = std::partition(members.begin(), members.end(),
                                     [&](const Schedule& known) { return distance(schedule, known) > apart; });
    const auto isShorter = [](const Schedule& a, const Schedule& b) { return a.length < b.length; };
    if (near != members.end()) {
        const Value best = std::min_element(near, members.end(), isShorter)->length;
        if (best < schedule.length) return false;
        const bool gains = schedule.length < best || members.end() - near > 1;
        members.erase(near, members.end());
        members.push_back(schedule);
        return gains;
    }
    if (static_cast<int>(members.size()) < size) {
        members.push_back(schedule);
        return true;
    }
    Schedule& worst = *std::max_element(members.begin(), members.end(), isShorter);
    if (!isShorter(schedule, worst)) return false;
    worst = schedule;
    return true;
}

std::vector<int> ShopFamily::breed(Random& random) const {
    const int count = static_cast<int>(members.size());
    const int first = random.below(count), other = random.below(count - 1), second = other + (other >= first);
    const std::vector<Value> starts = cross(members[first], members[second], random);
    const std::vector<int>& places = members[first].places;
    std::vector<int> order(starts.size());
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(),
              [&](int x, int y) { return starts[x] != starts[y] ? starts[x] < starts[y] : places[x] < places[y]; });
    return order;
}

// One stretch of time from the second schedule, the rest from the first. A task that the seam would put before one that
// it waits for comes right behind it.
std::vector<Value> ShopFamily::cross(const Schedule& first, const Schedule& second, Random& random) const {
    constexpr double share = 0.3; // of the length; the stretch may begin before the schedule, or end behind it
    const double length = static_cast<double>(first.length);
    const double begin = (random.below(1001) * (1 + share) / 1000 - share) * length, end = begin + share * length;
    std::vector<Value> starts = first.starts;
    for (std::size_t i = 0; i < starts.size(); ++i) {
        const double middle = static_cast<double>(first.starts[i]) / 2 + static_cast<double>(second.starts[i]) / 2;
        if (middle >= begin && middle < end) starts[i] = second.starts[i];
    }
    for (int x : network.order)
        for (const Network::Link& link : network.before(x)) starts[x] = std::max(starts[x], starts[link.moment]);
    return starts;
}

// In how many orders of two tasks on a machine they differ, as a share. Of many tasks, each is compared with some.
double ShopFamily::distance(const Schedule& a, const Schedule& b) const {
    constexpr std::size_t mostCompared = 32;
    int compared = 0, different = 0;
    for (const std::vector<int>& machine : byMachine)
        for (std::size_t i = 0; i < machine.size(); ++i)
            for (std::size_t k = i + 1; k < std::min(machine.size(), i + mostCompared); ++k) {
                const int x = machine[i], y = machine[k];
                ++compared;
                different += (a.places[x] < a.places[y]) != (b.places[x] < b.places[y]);
            }
    return compared > 0 ? static_cast<double>(different) / compared : 0;
}

double ShopFamily::meanDistance() const {
    double sum = 0;
    for (std::size_t i = 0; i < members.size(); ++i)
        for (std::size_t k = 0; k < i; ++k) sum += distance(members[i], members[k]);
    return members.size() < 2 ? 0 : 2 * sum / static_cast<double>(members.size() * (members.size() - 1));
}

} // namespace interval
