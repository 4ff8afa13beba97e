#include "interval/solver/localsearch/ProjectSearch.h"
#include <algorithm>

namespace interval {

namespace {
constexpr std::size_t firstRoom = 200;
constexpr std::size_t mostTimes = 2'000'000; // in a whole population
constexpr std::size_t familyChildren = 10;   // for each schedule, in a row, that improve nothing: it is one family
constexpr int mutants = 10;                  // one child in so many has a single parent
constexpr int fine = 1000;                   // steps in which noise is drawn
} // namespace

ProjectSearch::ProjectSearch(Network all) : ScheduleSearch(std::move(all)), longest(network.size()), room(firstRoom) {
    // Capacities share timelines; a machine has one of its own, as its tasks need no other machine.
    std::vector<std::pair<int, int>> lanes; // by resource: its timeline and place there
    int shared = -1, next = Timeline::width;
    for (Value capacity : network.capacities) {
        const bool alone = capacity == 1;
        if (!alone && next == Timeline::width) {
            shared = static_cast<int>(capacities.size());
            next = 0;
        }
        lanes.push_back(alone ? std::pair{static_cast<int>(capacities.size()), 0} : std::pair{shared, next++});
        if (lanes.back().second == 0) capacities.push_back({});
        capacities[lanes.back().first][lanes.back().second] = capacity;
    }
    timelines.resize(capacities.size());

    int count = 0;
    for (int i = 0; i < network.size(); ++i) {
        firstNeed.push_back(static_cast<int>(needs[forward].size()));
        for (const Network::Use& use : network.uses(i)) {
            const auto [timeline, lane] = lanes[use.resource];
            const auto same =
                std::find_if(needs[forward].begin() + firstNeed[i], needs[forward].end(), [&](const Need& n) {
                    return n.timeline == timeline && n.delay == use.delay && n.duration == use.duration;
                });
            if (same != needs[forward].end()) {
                Value& amount = same->amounts[lane]; // empty tasks don't hinder each other
                amount = use.duration > 0 ? amount + use.amount : std::max(amount, use.amount);
            } else
                needs[forward].push_back({timeline, use.delay, use.duration, {}}),
                    needs[forward].back().amounts[lane] = use.amount;
            longest[i] = std::max(longest[i], use.delay + use.duration);
            meanDuration += static_cast<double>(use.duration);
            ++count;
        }
    }
    firstNeed.push_back(static_cast<int>(needs[forward].size()));
    needs[backward] = needs[forward];
    for (Need& need : needs[backward]) need.delay = -need.delay - need.duration;
    meanDuration = meanDuration / std::max(count, 1) + 1;
}

bool ProjectSearch::searchRound(Core& core, Value, Value length, long& work) {
    if (++childrenWithoutGain > familyChildren * room) {
        childrenWithoutGain = 0;
        population.clear();
        if (2 * room * times.size() <= mostTimes) room *= 2;
    }
    if (!given.empty()) {
        keys = std::move(given);
        given.clear();
    } else if (population.empty()) {
        keys = network.heads;
        for (int i = 0; i < network.size(); ++i) keys[i] = -network.tails[i]; // the latest a moment can be
    } else if (population.size() < room || random.oneIn(mutants)) {
        mutate();
    } else {
        cross();
    }
    place(forward, work);
    shorten(core, work);
    keep();
    const Schedule& best = population.front();
    if (best.length >= length) return false;
    moments = best.times;
    return true;
}

// ---- children

void ProjectSearch::mutate() {
    const Schedule& parent = population[random.below(static_cast<int>(population.size()))];
    const double most = meanDuration * (1 + random.below(12)) / 2;
    keys = parent.times;
    for (Value& key : keys) key += static_cast<Value>(most * random.below(fine + 1) / fine);
}

void ProjectSearch::cross() {
    const int size = static_cast<int>(population.size());
    const Schedule &a = population[random.below(size)], &b = population[random.below(size)];
    const double length = static_cast<double>(a.length), stretch = length / static_cast<double>(b.length);
    const Value begin = static_cast<Value>(length * random.below(101) / 100);
    const Value end = begin + static_cast<Value>(length * (20 + random.below(41)) / 100);
    const double most = meanDuration * random.below(4) / 4;
    for (int i = 0; i < network.size(); ++i) {
        const Value time = a.times[i];
        const Value key =
            time >= begin && time < end ? time : static_cast<Value>(static_cast<double>(b.times[i]) * stretch);
        keys[i] = key + static_cast<Value>(most * random.below(fine + 1) / fine);
    }
}

void ProjectSearch::keep() {
    const Value length = times[network.objective];
    if (population.size() == room && length > population.back().length) return;
    const auto longer = [](const Schedule& a, const Schedule& b) { return a.length < b.length; };
    const Schedule child{length, times};
    const auto [first, last] = std::equal_range(population.begin(), population.end(), child, longer);
    if (std::any_of(first, last, [this](const Schedule& s) { return s.times == times; })) return;
    if (population.empty() || length < population.back().length) childrenWithoutGain = 0;
    population.insert(last, child);
    if (population.size() > room) population.pop_back();
}

// ---- schedules

// Latest first against the end, then by start to the beginning, as long as that gains something.
void ProjectSearch::shorten(Core& core, long& work) {
    for (Value length = times[network.objective]; !core.stopped();) {
        const std::vector<Value> last = times;
        for (int i = 0; i < network.size(); ++i) keys[i] = -(times[i] + longest[i]);
        place(backward, work);
        for (int i = 0; i < network.size(); ++i) keys[i] = -times[i];
        place(forward, work);
        const Value shorter = times[network.objective];
        if (shorter > length) times = last;
        if (shorter >= length) return;
        length = shorter;
    }
}

// Places all moments in the order of their keys, each behind those it waits for.
void ProjectSearch::place(Direction d, long& work) {
    byKey.clear();
    const int size = network.size();
    for (int i = 0; i < size; ++i) {
        const int moment = network.order[d == forward ? i : size - 1 - i];
        for (const Link& link : before(moment, d)) keys[moment] = std::max(keys[moment], keys[link.moment]);
        byKey.push_back({keys[moment], i});
    }
    std::sort(byKey.begin(), byKey.end());
    for (std::size_t i = 0; i < timelines.size(); ++i) timelines[i].clear(capacities[i]);
    times.assign(size, d == forward ? Network::noWay : 0);
    for (auto [key, i] : byKey) placeOne(network.order[d == forward ? i : size - 1 - i], d, work);
    work -= 4L * size;
}

void ProjectSearch::placeOne(int moment, Direction d, long& work) {
    Value time = d == forward ? network.release[moment] : times[moment];
    for (const Link& link : before(moment, d)) time = std::max(time, times[link.moment] + link.lag);
    const std::span<const Need> all = needsOf(moment, d);
    places.clear();
    for (const Need& need : all) places.push_back(timelines[need.timeline].find(time + need.delay));
    for (std::size_t fitting = 0, i = 0; fitting < all.size(); i = i + 1 < all.size() ? i + 1 : 0) {
        const auto& [timeline, delay, duration, amounts] = all[i];
        const Value fit = timelines[timeline].fit(time + delay, duration, amounts, places[i]) - delay;
        fitting = fit == time ? fitting + 1 : 1;
        time = fit;
        work -= 4;
    }
    for (std::size_t i = 0; i < all.size(); ++i) {
        const auto& [timeline, delay, duration, amounts] = all[i];
        if (duration > 0) timelines[timeline].take(time + delay, time + delay + duration, amounts, places[i]);
    }
    times[moment] = time;
}

} // namespace interval
