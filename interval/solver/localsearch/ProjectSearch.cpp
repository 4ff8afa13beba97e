#include "interval/solver/localsearch/ProjectSearch.h"

namespace interval {

namespace {
constexpr std::size_t firstRoom = 200;
constexpr std::size_t mostTimes = 2'000'000; // in a whole population
constexpr long familyChildren = 10;          // for each schedule, in a row, that improve nothing: it is one family
constexpr int mutants = 10;                  // one child in so many has a single parent
constexpr int fine = 1000;                   // steps in which noise is drawn
} // namespace

ProjectSearch::ProjectSearch(Network all)
    : ScheduleSearch(std::move(all)),
      longest(network.size()),
      effort(network.size()),
      room(firstRoom),
      sequence(network.size()) {
    const std::vector<Lane> lanes = makeTimelines();
    int count = 0;
    for (int i = 0; i < network.size(); ++i) {
        firstNeed.push_back(static_cast<int>(needs[forward].size()));
        for (const Network::Use& use : network.uses(i)) {
            longest[i] = std::max(longest[i], use.delay + use.duration);
            meanDuration += static_cast<double>(use.duration);
            effort[i] += static_cast<double>(use.duration) * static_cast<double>(use.amount) /
                         static_cast<double>(network.capacities[use.resource]);
            ++count;
            addNeed(i, use, lanes[use.resource]);
        }
    }
    firstNeed.push_back(static_cast<int>(needs[forward].size()));
    needs[backward] = needs[forward];
    for (Need& need : needs[backward]) need.delay = -need.delay - need.duration;
    meanDuration = meanDuration / std::max(count, 1) + 1;
}

// Capacities share timelines; a machine has one of its own, as its tasks need no other machine.
std::vector<ProjectSearch::Lane> ProjectSearch::makeTimelines() {
    std::vector<Lane> lanes;
    int shared = -1;
    for (Value capacity : network.capacities) {
        const bool machine = capacity == 1;
        int timeline = shared;
        if (machine || shared < 0 || !timelines[shared].hasRoomFor(capacity)) {
            timeline = static_cast<int>(timelines.size());
            timelines.emplace_back();
        }
        if (!machine) shared = timeline;
        lanes.push_back({timeline, timelines[timeline].add(capacity)});
    }
    return lanes;
}

// What a moment needs of one timeline over the same time is one need.
void ProjectSearch::addNeed(int moment, const Network::Use& use, const Lane& lane) {
    std::vector<Need>& all = needs[forward];
    const Timeline::Amounts amount = static_cast<Timeline::Amounts>(use.amount) << lane.shift;
    const auto same = std::find_if(all.begin() + firstNeed[moment], all.end(), [&](const Need& n) {
        return n.timeline == lane.timeline && n.delay == use.delay && n.duration == use.duration;
    });
    if (same == all.end())
        all.push_back({lane.timeline, use.delay, use.duration, amount});
    else if (use.duration > 0) // empty tasks don't hinder each other
        same->amounts += amount;
}

bool ProjectSearch::searchRound(Core&, Value, Value length, long& work) {
    if (++children - lastGain > familyChildren * static_cast<long>(room)) {
        lastGain = children;
        population.clear();
        fingerprints.clear();
        if (2 * room * times.size() <= mostTimes) room *= 2;
    }
    wish();
    schedule(work);
    keep();
    if (times[network.objective] >= length) return false;
    moments = times;
    return true;
}

// ---- children

void ProjectSearch::wish() {
    if (!given.empty()) {
        keys = std::move(given);
        given.clear();
    } else if (population.empty()) {
        keys = network.tails;
        for (Value& key : keys) key = -key; // the latest a moment can be
    } else if (population.size() < room || random.oneIn(mutants)) {
        mutate();
    } else {
        cross();
    }
}

void ProjectSearch::mutate() {
    const Schedule& parent = anyone();
    const double most = meanDuration * (1 + random.below(12)) / 2;
    keys = parent.times;
    for (Value& key : keys) key += static_cast<Value>(most * random.below(fine + 1) / fine);
}

// The stretch is the busiest of a few: it took most to get its tasks so close together (peak crossover; V. Valls,
// F. Ballestin, S. Quintanilla). It stays whole: what the other parent has before its middle goes before it.
void ProjectSearch::cross() {
    constexpr int tries = 4;
    const Schedule &a = anyone(), &b = anyone();
    const double length = static_cast<double>(a.length),
                 scale = length / static_cast<double>(std::max<Value>(b.length, 1));
    Value begin = 0, half = 0;
    double busiest = -1;
    for (int i = 0; i < tries; ++i) {
        const Value itsHalf = static_cast<Value>(length * (20 + random.below(41)) / 200);
        const Value itsBegin =
            static_cast<Value>((length - 2 * static_cast<double>(itsHalf)) * random.below(101) / 100);
        const double load = effortWithin(a, itsBegin, itsBegin + 2 * itsHalf) / static_cast<double>(2 * itsHalf + 1);
        if (load <= busiest) continue;
        busiest = load;
        begin = itsBegin;
        half = itsHalf;
    }
    const double noise = meanDuration * random.below(4) / 4;
    for (int i = 0; i < network.size(); ++i) {
        Value time = a.times[i];
        if (time < begin || time >= begin + 2 * half) {
            time = static_cast<Value>(static_cast<double>(b.times[i]) * scale);
            time += time < begin + half ? -half : half;
        }
        keys[i] = time + static_cast<Value>(noise * random.below(fine + 1) / fine);
    }
}

double ProjectSearch::effortWithin(const Schedule& schedule, Value begin, Value end) const {
    double sum = 0;
    for (int i = 0; i < network.size(); ++i)
        sum += schedule.times[i] >= begin && schedule.times[i] < end ? effort[i] : 0;
    return sum;
}

void ProjectSearch::keep() {
    const Value length = times[network.objective];
    const bool full = population.size() == room;
    if (full && length > population.front().length) return;
    std::uint64_t fingerprint = 0;
    for (Value time : times) fingerprint = fingerprint * 0x9E3779B97F4A7C15 + static_cast<std::uint64_t>(time);
    if (!fingerprints.insert(fingerprint).second) return;
    if (!full || length < population.front().length) lastGain = children;
    if (full) {
        std::pop_heap(population.begin(), population.end());
        fingerprints.erase(population.back().fingerprint);
        population.back() = {length, children, fingerprint, times};
    } else {
        population.push_back({length, children, fingerprint, times});
    }
    std::push_heap(population.begin(), population.end());
}

// ---- schedules

// Latest finish first against the end, then earliest start first to the beginning. Equal wishes keep one order, so that
// what a parent had comes back.
void ProjectSearch::schedule(long& work) {
    for (int i = 0; i < network.size(); ++i) keys[i] = -(keys[i] + longest[i]);
    for (int i = 0; i < network.size(); ++i) sequence[i].second = network.order[network.size() - 1 - i];
    place(backward, work);
    for (int i = 0; i < network.size(); ++i) keys[i] = -times[i];
    std::reverse(sequence.begin(), sequence.end());
    place(forward, work);
}

// Places all moments in the order of their keys, each behind those it waits for, as they are in the sequence already.
void ProjectSearch::place(Direction d, long& work) {
    for (auto& [key, moment] : sequence) {
        for (const Link& link : before(moment, d)) keys[moment] = std::max(keys[moment], keys[link.moment]);
        key = keys[moment];
    }
    std::stable_sort(sequence.begin(), sequence.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (Timeline& timeline : timelines) timeline.clear();
    times.assign(network.size(), d == forward ? Network::noWay : 0);
    for (auto [key, moment] : sequence) placeOne(moment, d, work);
    work -= 5L * network.size();
}

void ProjectSearch::placeOne(int moment, Direction d, long& work) {
    Value time = d == forward ? network.release[moment] : times[moment];
    for (const Link& link : before(moment, d)) time = std::max(time, times[link.moment] + link.lag);
    const std::span<const Need> all = needsOf(moment, d);
    places.resize(all.size());
    for (std::size_t fitting = 0, i = 0; fitting < all.size(); i = i + 1 < all.size() ? i + 1 : 0) {
        const auto& [timeline, delay, duration, amounts] = all[i];
        places[i] = timelines[timeline].fit(time + delay, duration, amounts);
        fitting = places[i].time == time + delay ? fitting + 1 : 1;
        time = places[i].time - delay;
        work -= 4;
    }
    for (std::size_t i = 0; i < all.size(); ++i)
        if (all[i].duration > 0) timelines[all[i].timeline].take(places[i], all[i].duration, all[i].amounts);
    times[moment] = time;
}

} // namespace interval
