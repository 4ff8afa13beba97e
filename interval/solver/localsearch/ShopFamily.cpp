#include "interval/solver/localsearch/ShopFamily.h"
#include <algorithm>
#include <bit>
#include <numeric>

namespace interval {

namespace {
constexpr double firstShare = 0.6; // of the founders' mean distance
constexpr double leastApart = 0.01;
constexpr double narrower = 0.8;
constexpr int pace = 20; // children for each member, until they may be closer

const auto isShorter = [](const ShopFamily::Schedule& a, const ShopFamily::Schedule& b) { return a.length < b.length; };
} // namespace

ShopFamily::ShopFamily(const Network& network, int size) : network(network), size(size), apart(leastApart) {
    constexpr std::size_t mostCompared = 32; // of many tasks, each is compared with some
    std::vector<std::vector<int>> byMachine(network.capacities.size());
    for (int i = 0; i < network.size(); ++i)
        for (const Network::Use& use : network.uses(i)) byMachine[use.resource].push_back(i);
    for (const std::vector<int>& machine : byMachine)
        for (std::size_t i = 0; i < machine.size(); ++i)
            for (std::size_t k = i + 1; k < std::min(machine.size(), i + mostCompared); ++k)
                pairs.push_back({machine[i], machine[k]});
}

void ShopFamily::take(const Schedule& schedule) {
    Member member{schedule, std::vector<std::uint64_t>(pairs.size() / 64 + 1)};
    for (std::size_t i = 0; i < pairs.size(); ++i)
        if (schedule.places[pairs[i].first] < schedule.places[pairs[i].second])
            member.orders[i / 64] |= std::uint64_t{1} << i % 64;
    receive(std::move(member));
    while (isSpent()) beginNext();
}

bool ShopFamily::isSpent() const { return !needsFounders() && (members.size() < 2 || apart < leastApart); }

void ShopFamily::beginNext() {
    Spent spent{rank, std::exchange(members, {})};
    born = 0;
    apart = leastApart;
    if (waiting.empty() || waiting.back().rank != rank) {
        waiting.push_back(std::move(spent));
        rank = 0;
        return;
    }
    Spent other = std::move(waiting.back());
    waiting.pop_back();
    ++rank;
    unite(std::move(other.members), std::move(spent.members));
}

// The best of both come first: they decide how far apart all have to be.
void ShopFamily::unite(std::vector<Member> first, std::vector<Member> second) {
    for (std::vector<Member>* all : {&first, &second}) std::sort(all->begin(), all->end(), isShorter);
    for (std::size_t i = 0; i < std::max(first.size(), second.size()); ++i)
        for (std::vector<Member>* all : {&first, &second})
            if (i < all->size()) receive(std::move((*all)[i]));
}

void ShopFamily::receive(Member member) {
    admit(std::move(member));
    ++born;
    if (born == size)
        apart = std::max(leastApart, firstShare * meanDistance());
    else if (born > size && (born - size) % (pace * size) == 0)
        apart *= narrower;
}

// It has to be better than those it is near to, and replaces them; or else better than the worst.
void ShopFamily::admit(Member member) {
    const auto isFar = [&](const Member& known) { return distance(member, known) > apart; };
    const auto near = std::partition(members.begin(), members.end(), isFar);
    if (near != members.end()) {
        if (std::min_element(near, members.end(), isShorter)->length < member.length) return;
        members.erase(near, members.end());
    } else if (static_cast<int>(members.size()) == size) {
        const auto worst = std::max_element(members.begin(), members.end(), isShorter);
        if (worst->length <= member.length) return;
        members.erase(worst);
    }
    members.push_back(std::move(member));
}

// One stretch of time from the second parent, the rest from the first. A task that the seam would put before one that
// it waits for comes right behind it.
ShopFamily::Child ShopFamily::breed(Random& random) const {
    constexpr double share = 0.5; // of the length; the stretch may begin before the schedule, or end behind it
    const int count = static_cast<int>(members.size());
    const int i = random.below(count), k = random.below(count - 1);
    const Schedule &first = members[i], &second = members[k + (k >= i)];
    const double length = static_cast<double>(first.length);
    const double begin = (random.below(1001) * (1 + share) / 1000 - share) * length, end = begin + share * length;

    Child child;
    std::vector<Value> starts = first.starts;
    for (int x = 0; x < network.size(); ++x) {
        const double middle = static_cast<double>(first.starts[x]) / 2 + static_cast<double>(second.starts[x]) / 2;
        if (middle < begin || middle >= end) continue;
        starts[x] = second.starts[x];
        child.adopted.push_back(x);
    }
    for (int x : network.order)
        for (const Network::Link& link : network.before(x)) starts[x] = std::max(starts[x], starts[link.moment]);

    child.order.resize(starts.size());
    std::iota(child.order.begin(), child.order.end(), 0);
    std::sort(child.order.begin(), child.order.end(), [&](int x, int y) {
        return starts[x] != starts[y] ? starts[x] < starts[y] : first.places[x] < first.places[y];
    });
    return child;
}

double ShopFamily::distance(const Member& a, const Member& b) const {
    int different = 0;
    for (std::size_t i = 0; i < a.orders.size(); ++i) different += std::popcount(a.orders[i] ^ b.orders[i]);
    return different / std::max(1.0, static_cast<double>(pairs.size()));
}

double ShopFamily::meanDistance() const {
    double sum = 0;
    for (std::size_t i = 0; i < members.size(); ++i)
        for (std::size_t k = 0; k < i; ++k) sum += distance(members[i], members[k]);
    return members.size() < 2 ? 0 : 2 * sum / static_cast<double>(members.size() * (members.size() - 1));
}

} // namespace interval
