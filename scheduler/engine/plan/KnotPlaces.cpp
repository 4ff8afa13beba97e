#include "scheduler/engine/plan/KnotPlaces.h"

#include <algorithm>

KnotPlaces::KnotPlaces(const ProjectPlan& plan, const PartialSchedule& schedule, const Prices& prices)
    : plan_(plan), schedule_(schedule), prices_(prices), distances_(plan.knots.size()) {}

bool KnotPlaces::Find(int knot, double most) {
    constexpr std::size_t mostBlocks = 50;
    if (plan_.knots[knot].size() > mostBlocks) return false;
    knot_ = knot;
    most_ = most;
    if (!FindRanges()) return false;
    LimitFirst();
    ways_.resize(std::max(ways_.size(), busy_.size() + 1));
    ways_[0] = {{0, 0, -1}};
    for (std::size_t nth = 0; nth < busy_.size(); ++nth)
        if (!GoOn(nth)) return false;
    ReadStarts();
    return true;
}

// ---- how far the blocks are apart

// The longest ways between any two (Floyd and Warshall). Where durations are open, the shortest ones may have blocks
// push each other for ever: then these ways have no end.
const KnotPlaces::Distances& KnotPlaces::FindDistances() {
    constexpr Time none = -ProjectPlan::never;
    Distances& distances = distances_[knot_];
    if (!distances.empty()) return distances;
    const std::vector<int>& blocks = plan_.knots[knot_];
    const std::size_t count = blocks.size();
    distances.assign(count, std::vector<Time>(count, none));
    for (std::size_t a = 0; a < count; ++a) {
        distances[a][a] = 0;
        for (const ProjectPlan::Link& link : plan_.blocks[blocks[a]].after) {
            const auto other = std::find(blocks.begin(), blocks.end(), link.block);
            if (other == blocks.end()) continue;
            Time& distance = distances[a][std::size_t(other - blocks.begin())];
            distance = std::max(distance, link.lag);
        }
    }
    for (std::size_t over = 0; over < count; ++over)
        for (std::size_t a = 0; a < count; ++a)
            for (std::size_t b = 0; b < count; ++b)
                if (distances[a][over] > none && distances[over][b] > none)
                    distances[a][b] =
                        std::max(distances[a][b], std::min(-none, distances[a][over] + distances[over][b]));
    return distances;
}

// False: there is no time for all of them, or nobody is needed.
bool KnotPlaces::FindRanges() {
    const Distances& distances = FindDistances();
    const std::vector<int>& blocks = plan_.knots[knot_];
    std::vector<Range> alone;
    for (const int block : blocks) alone.push_back(RangeAlone(block));
    ranges_ = alone;
    busy_.clear();
    for (std::size_t a = 0; a < blocks.size(); ++a) {
        if (!schedule_.Items()[blocks[a]].IsFree()) busy_.push_back(int(a));
        for (std::size_t b = 0; b < blocks.size(); ++b) {
            ranges_[a].first = std::max(ranges_[a].first, alone[b].first + distances[b][a]);
            ranges_[a].last = std::min(ranges_[a].last, alone[b].last - distances[a][b]);
        }
    }
    const auto hasTime = [](const Range& range) { return range.first <= range.last; };
    return !busy_.empty() && std::all_of(ranges_.begin(), ranges_.end(), hasTime);
}

// As the plan says, and where the neighbours of the knot are.
KnotPlaces::Range KnotPlaces::RangeAlone(int block) const {
    Range range{plan_.blocks[block].earliest, schedule_.Latest(block)};
    const auto isOutside = [this](const ProjectPlan::Link& link) {
        return plan_.blocks[link.block].knot != knot_ && schedule_.Items()[link.block].isIn;
    };
    for (const ProjectPlan::Link& link : plan_.blocks[block].before)
        if (isOutside(link)) range.first = std::max(range.first, schedule_.Early(link.block) + link.lag);
    for (const ProjectPlan::Link& link : plan_.blocks[block].after)
        if (isOutside(link)) range.last = std::min(range.last, schedule_.Late(link.block) - link.lag);
    return range;
}

// In a long plan not everything can be tried: only what is about the time where the knot was, or about another one.
void KnotPlaces::LimitFirst() {
    constexpr Time farthest = 2; // in lengths of the knot
    Range& range = ranges_[busy_.front()];
    const Time away = farthest * std::max<Time>(0, ranges_[busy_.back()].first - range.first);
    const Time any = range.first + Time(double(range.last - range.first) * dice_.Below(1000) / 1000);
    const Time middle = std::clamp(dice_.Below(5) ? schedule_.Early(BlockOf(0)) : any, range.first, range.last);
    range = {std::max(range.first, middle - away), std::min(range.last, middle + away)};
}

// ---- one block after the other

// False: there is no place for this one.
bool KnotPlaces::GoOn(std::size_t nth) {
    constexpr std::size_t mostWays = 10;
    constexpr double little = 1e-6; // so that of equal ones, it isn't always the first
    const PartialSchedule::Item& item = schedule_.Items()[BlockOf(nth)];
    const std::vector<Way>& before = ways_[nth];
    next_.clear();
    for (std::size_t way = 0; way < before.size(); ++way) next_.push_back(RangeBehind(nth, int(way)));
    FindMoments(item);
    ChooseTries();
    for (const PartialSchedule::Use& use : item.uses) Rate(use);
    std::vector<Way>& ways = ways_[nth + 1];
    ways.clear();
    for (const Try& one : tries_) {
        Way best{most_, one.start, -1};
        for (std::size_t way = 0; way < before.size(); ++way)
            if (before[way].cost < best.cost && next_[way].first <= one.start && one.start <= next_[way].last)
                best = {before[way].cost, one.start, int(way)};
        best.cost += one.cost + little * dice_.Below(1000);
        if (best.cost < most_) ways.push_back(best);
    }
    work_ += long(before.size() * tries_.size()) / 5;
    std::sort(ways.begin(), ways.end(), [](const Way& a, const Way& b) { return a.cost < b.cost; });
    ways.resize(std::min(ways.size(), mostWays));
    return !ways.empty();
}

KnotPlaces::Range KnotPlaces::RangeBehind(std::size_t nth, int way) const {
    const Distances& distances = distances_[knot_];
    const int place = busy_[nth];
    Range range = ranges_[place];
    for (; nth > 0; --nth) {
        const Way& before = ways_[nth][way];
        range.first = std::max(range.first, before.start + distances[busy_[nth - 1]][place]);
        range.last = std::min(range.last, before.start - distances[place][busy_[nth - 1]]);
        way = before.before;
    }
    return range;
}

// As early or as late as can be, or when something that somebody does ends or begins.
void KnotPlaces::FindMoments(const PartialSchedule::Item& item) {
    constexpr int mostPeople = 4;
    moments_.clear();
    Range all{ProjectPlan::never, -ProjectPlan::never};
    for (const Range& range : next_) {
        moments_.push_back(range.first);
        moments_.push_back(range.last);
        all = {std::min(all.first, range.first), std::max(all.last, range.last)};
    }
    for (const PartialSchedule::Use& use : item.uses) {
        const std::vector<int>& group = schedule_.Group(use);
        const int from = group.empty() ? 0 : dice_.Below(int(group.size()));
        for (int i = 0; i < std::min(mostPeople, int(group.size())); ++i) {
            const int person = group[std::size_t(from + i) % group.size()];
            const std::vector<int>& line = schedule_.Line(person);
            for (auto turn = schedule_.FirstBehind(person, all.first + use.begin); turn != line.end(); ++turn) {
                const Time before = schedule_.EarlyBegin(*turn) - use.end;
                if (before > all.last) break;
                moments_.push_back(before);
                moments_.push_back(schedule_.EarlyEnd(*turn) - use.begin);
            }
        }
    }
    work_ += long(moments_.size());
}

// Some of the moments, in order.
void KnotPlaces::ChooseTries() {
    constexpr std::size_t most = 50;
    std::sort(moments_.begin(), moments_.end());
    moments_.erase(std::unique(moments_.begin(), moments_.end()), moments_.end());
    tries_.clear();
    std::size_t open = std::min(moments_.size(), most);
    for (std::size_t i = 0; open > 0; ++i)
        if (std::size_t(dice_.Below(int(moments_.size() - i))) < open) {
            tries_.push_back({moments_[i], 0});
            --open;
        }
}

// What has to go for each of the tries. As they come in order, each person's time is gone through once.
void KnotPlaces::Rate(const PartialSchedule::Use& use) {
    constexpr std::size_t enough = 10; // of a large group
    const std::vector<int>& group = schedule_.Group(use);
    const std::size_t count = std::size_t(use.count), people = std::min(group.size(), count + enough);
    const std::size_t from = group.empty() ? 0 : std::size_t(dice_.Below(int(group.size())));
    costs_.assign(tries_.size() * count, most_); // for each: of the cheapest people, in order
    for (std::size_t i = 0; i < people; ++i) {
        const int person = group[(from + i) % group.size()];
        const std::vector<int>& line = schedule_.Line(person);
        auto turn = schedule_.FirstBehind(person, tries_[0].start + use.begin);
        auto cheapest = costs_.begin();
        for (const Try& one : tries_) {
            const Time begin = one.start + use.begin, end = one.start + use.end;
            while (turn != line.end() && schedule_.EarlyEnd(*turn) <= begin) ++turn;
            double cost = 0;
            for (auto next = turn; next != line.end() && schedule_.IsRival(*next, begin, end); ++next)
                if (const PartialSchedule::Turn& rival = schedule_.Turns()[*next]; use.isAlone || rival.isAlone)
                    cost += CostOf(rival.item);
            for (std::size_t place = 0; place < count; ++place, ++cheapest)
                if (cost < *cheapest) std::swap(cost, *cheapest);
        }
        work_ += 2 * long(tries_.size());
    }
    for (std::size_t i = 0; i < costs_.size(); ++i) tries_[i / count].cost += costs_[i];
}

// The knot itself leaves its places.
double KnotPlaces::CostOf(int item) const {
    const bool isOwn = !schedule_.IsHold(item) && plan_.blocks[item].knot == knot_;
    return isOwn ? 0 : prices_.Of(item);
}

// The cheapest way, from its end back.
void KnotPlaces::ReadStarts() {
    starts_.clear();
    for (std::size_t nth = busy_.size(), way = 0; nth-- > 0; way = std::size_t(ways_[nth + 1][way].before))
        starts_.push_back({BlockOf(nth), ways_[nth + 1][way].start});
    std::reverse(starts_.begin(), starts_.end());
}
