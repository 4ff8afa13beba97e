#include "scheduler/engine/plan/PlanRepair.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr double impossible = 1e9;     // as a price
constexpr int mostParts = 60;          // of a crew
constexpr std::size_t mostRounds = 20; // so that circles end

// A large crew is counted in parts, and its needs are rounded up: what fits in here fits in truth.
int partOf(int capacity) { return capacity / mostParts + 1; }

template <class List, class Value>
bool contains(const List& list, const Value& value) {
    return std::find(list.begin(), list.end(), value) != list.end();
}

} // namespace

int PlanRepair::Queue::Next() {
    if (next_ == blocks_.size()) {
        blocks_.clear();
        next_ = 0;
        return -1;
    }
    isIn_[blocks_[next_]] = 0;
    return blocks_[next_++];
}

// ---- the plan as items

bool PlanRepair::Knows(const ProjectPlan& plan) {
    const auto isEmpty = [&](int block) {
        return plan.blocks[block].people.empty() && plan.blocks[block].crews.empty() &&
               plan.blocks[block].stocks.empty();
    };
    return std::all_of(plan.people.begin(), plan.people.end(),
                       [](const ProjectPlan::Person& person) { return person.takings.empty(); }) &&
           std::all_of(plan.blocks.begin(), plan.blocks.end(),
                       [](const ProjectPlan::Block& block) { return block.teams.empty(); }) &&
           std::all_of(plan.holds.begin(), plan.holds.end(),
                       [&](const ProjectPlan::Hold& hold) { return isEmpty(hold.first) && isEmpty(hold.last); });
}

PlanRepair::PlanRepair(const ProjectPlan& plan, std::function<bool()> stops)
    : plan_(plan),
      stops_(std::move(stops)),
      groups_(plan.groups),
      lines_(plan.people.size()),
      takersOf_(plan.blocks.size() + plan.holds.size()),
      takersFrom_(plan.stocks.size()),
      toEarly_(plan.blocks.size()),
      toLate_(plan.blocks.size()) {
    for (const int capacity : plan.crews) {
        groups_.emplace_back(capacity / partOf(capacity));
        std::iota(groups_.back().begin(), groups_.back().end(), int(lines_.size()));
        lines_.resize(lines_.size() + groups_.back().size());
    }
    FindShared();
    for (int b = 0; b < int(plan.blocks.size()); ++b) {
        AddItem(b, b, plan.blocks[b].people, plan.blocks[b].crews);
        AddTakers(b);
    }
    for (const ProjectPlan::Hold& hold : plan.holds) AddItem(hold.first, hold.last, hold.people, hold.crews);
    FindUnits();
}

void PlanRepair::FindUnits() {
    constexpr std::size_t largest = 50;
    unitOf_.assign(plan_.blocks.size(), -1);
    for (const int b : plan_.order) {
        const int knot = plan_.blocks[b].knot;
        const bool isLoose = knot >= 0 && plan_.knots[knot].size() > largest;
        if (unitOf_[b] >= 0) continue;
        const std::vector<int> unit = knot < 0 || isLoose ? std::vector<int>{b} : plan_.knots[knot];
        for (const int one : unit) unitOf_[one] = int(units_.size());
        units_.push_back(unit);
        isLoose_.push_back(isLoose);
    }
}

// Groups of people who never need to be alone with what they do: nobody waits for them.
void PlanRepair::FindShared() {
    std::vector<char> isAlone(plan_.people.size());
    const auto note = [&](const std::vector<ProjectPlan::PeopleUse>& uses) {
        for (const ProjectPlan::PeopleUse& use : uses)
            for (const int person : plan_.groups[use.group]) isAlone[person] |= use.exclusive;
    };
    for (const ProjectPlan::Block& block : plan_.blocks) note(block.people);
    for (const ProjectPlan::Hold& hold : plan_.holds) note(hold.people);
    for (const std::vector<int>& group : plan_.groups)
        isShared_.push_back(std::none_of(group.begin(), group.end(), [&](int person) { return isAlone[person]; }));
}

void PlanRepair::AddItem(int first, int last, const std::vector<ProjectPlan::PeopleUse>& people,
                         const std::vector<ProjectPlan::CrewUse>& crews) {
    Item item{first, last, {}, int(turns_.size())};
    for (const ProjectPlan::PeopleUse& use : people)
        if (!isShared_[use.group])
            item.uses.push_back({use.group, use.count, use.delay, use.delay + use.duration, use.firstChoice});
    for (const ProjectPlan::CrewUse& use : crews) {
        if (first == last && use.duration == 0) continue;
        const int part = partOf(plan_.crews[use.crew]), group = int(plan_.groups.size()) + use.crew;
        const int count = std::min((use.amount + part - 1) / part, int(groups_[group].size()));
        item.uses.push_back({group, count, use.delay, use.delay + use.duration, -1});
    }
    for (const Use& use : item.uses)
        for (int i = 0; i < use.count; ++i) turns_.push_back({int(items_.size()), first, last, use.begin, use.end});
    item.turns = int(turns_.size()) - item.firstTurn;
    items_.push_back(std::move(item));
}

// What a block takes from one stock counts as taken at once.
void PlanRepair::AddTakers(int block) {
    for (const ProjectPlan::StockUse& use : plan_.blocks[block].stocks) {
        const Time delay = use.delay + (use.taking == ProjectPlan::Taking::atFinish ? use.duration : 0);
        const double amount = use.amount * (use.taking == ProjectPlan::Taking::evenly ? double(use.duration) : 1);
        const std::vector<int>& known = takersOf_[block];
        const auto same =
            std::find_if(known.begin(), known.end(), [&](int i) { return takers_[i].stock == use.stock; });
        if (same != known.end()) {
            takers_[*same].delay = std::min(takers_[*same].delay, delay);
            takers_[*same].amount += amount;
            continue;
        }
        takersOf_[block].push_back(int(takers_.size()));
        takersFrom_[use.stock].push_back(int(takers_.size()));
        takers_.push_back({block, use.stock, delay, amount});
    }
}

// ---- a schedule to begin with

void PlanRepair::Take(const Schedule& schedule, Time aim) {
    choices_ = schedule.choices;
    latest_.clear();
    early_.clear();
    for (const ProjectPlan::Block& block : plan_.blocks) {
        latest_.push_back(std::min(block.latest, aim - block.tail));
        early_.push_back(block.earliest);
    }
    late_ = latest_;
    for (std::vector<int>& line : lines_) line.clear();
    for (Turn& turn : turns_) turn.before = turn.after = -1;
    for (Taker& taker : takers_) taker.supply = -1;
    levels_.clear();
    for (const auto& supplies : plan_.stocks) {
        levels_.emplace_back();
        for (const ProjectPlan::Supply& supply : supplies) levels_.back().push_back(supply.quantity);
    }
    std::vector<int> order;
    for (int i = 0; i < int(items_.size()); ++i) {
        Weigh(items_[i]);
        items_[i].isIn = IsFree(i);
        if (!items_[i].isIn) order.push_back(i);
    }
    isStuck_ = !Renew();
    const auto startOf = [&](int item) { return schedule.starts[items_[item].first]; };
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return startOf(a) < startOf(b); });
    open_.clear();
    follows_ = true;
    for (const int item : order)
        if (!Follow(item, startOf(item))) open_.push_back(item);
    follows_ = false;
    std::reverse(open_.begin(), open_.end());
    isStuck_ = isStuck_ || !Renew();
}

// True: the item can stay where it was.
bool PlanRepair::Follow(int item, Time start) {
    best_.cost = impossible;
    if (start <= latest_[items_[item].first]) Try(item, start);
    if (best_.cost > 0) return false;
    Put(item, best_);
    if (SettleEarly()) return true;
    TakeOut(item);
    return false;
}

void PlanRepair::Weigh(Item& item) const {
    constexpr double most = 3;
    const ProjectPlan::Block& block = plan_.blocks[item.first];
    const Time room = std::max<Time>(0, latest_[item.first] - block.earliest);
    const auto isBound = [this](const Use& use) { return std::size_t(use.count) == groups_[use.group].size(); };
    item.weight = 1 + most * double(block.length) / double(room + plan_.unit);
    item.price = room == 0 && std::all_of(item.uses.begin(), item.uses.end(), isBound) ? impossible : 1;
}

PlanRepair::Schedule PlanRepair::Result() const {
    Schedule schedule;
    schedule.starts = early_;
    schedule.stretches.resize(early_.size());
    schedule.choices = choices_;
    return schedule;
}

// ---- when: the earliest and the latest starts that the others allow

template <class Do>
void PlanRepair::ForEachBefore(int block, Do act) const {
    for (const ProjectPlan::Link& link : plan_.blocks[block].before)
        if (items_[link.block].isIn) act(link.block, link.lag);
    const auto findTurns = [&](const Item& item) {
        for (int i = item.firstTurn; i < item.firstTurn + item.turns; ++i)
            if (const int before = turns_[i].before; before >= 0)
                act(turns_[before].last, turns_[before].end - turns_[i].begin);
    };
    findTurns(items_[block]);
    for (const int hold : plan_.blocks[block].holdsFrom) findTurns(items_[plan_.blocks.size() + std::size_t(hold)]);
    for (const int hold : plan_.blocks[block].holdsTo) act(plan_.holds[hold].first, 0);
}

template <class Do>
void PlanRepair::ForEachAfter(int block, Do act) const {
    for (const ProjectPlan::Link& link : plan_.blocks[block].after)
        if (items_[link.block].isIn) act(link.block, link.lag);
    const auto findTurns = [&](const Item& item) {
        for (int i = item.firstTurn; i < item.firstTurn + item.turns; ++i)
            if (const int after = turns_[i].after; after >= 0)
                act(turns_[after].first, turns_[i].end - turns_[after].begin);
    };
    findTurns(items_[block]);
    for (const int hold : plan_.blocks[block].holdsTo) findTurns(items_[plan_.blocks.size() + std::size_t(hold)]);
    for (const int hold : plan_.blocks[block].holdsFrom) act(plan_.holds[hold].last, 0);
}

PlanRepair::Time PlanRepair::EarliestOf(int block) const {
    Time earliest = plan_.blocks[block].earliest;
    for (const int i : takersOf_[block])
        if (const Taker& taker = takers_[i]; taker.supply > 0)
            earliest = std::max(earliest, plan_.stocks[taker.stock][taker.supply].time - taker.delay);
    return earliest;
}

// False: some can't be in time, and all stay as they were.
bool PlanRepair::SettleEarly() {
    bool isInTime = true;
    std::size_t left = mostRounds * units_.size();
    moved_.clear();
    for (int u = toEarly_.Next(); u >= 0; u = toEarly_.Next()) {
        if (!isInTime) continue;
        const std::vector<int>& unit = units_[u];
        const bool isCircle = unit.size() > 1, onlyLater = isLoose_[u] || left == 0;
        left -= left > 0;
        const std::size_t first = moved_.size();
        for (const int b : unit) {
            if (!items_[b].isIn) continue;
            moved_.push_back({b, early_[b]});
            if (isCircle && !onlyLater) early_[b] = EarliestOf(b);
        }
        for (bool again = true; again && isInTime;) {
            again = false;
            for (std::size_t i = first; i < moved_.size(); ++i) {
                const int b = moved_[i].first;
                Time start = onlyLater ? std::max(EarliestOf(b), early_[b]) : EarliestOf(b);
                ForEachBefore(b, [&](int before, Time lag) { start = std::max(start, early_[before] + lag); });
                work_ += 3;
                again |= isCircle && start != early_[b];
                early_[b] = start;
                isInTime &= start <= latest_[b];
            }
        }
        for (std::size_t i = first; i < moved_.size(); ++i)
            if (const int b = moved_[i].first; early_[b] != moved_[i].second)
                ForEachAfter(b, [&](int after, Time) {
                    if (unitOf_[after] != u) toEarly_.Add(unitOf_[after]);
                });
    }
    for (; !isInTime && !moved_.empty(); moved_.pop_back()) early_[moved_.back().first] = moved_.back().second;
    return isInTime;
}

void PlanRepair::SettleLate() {
    std::size_t left = mostRounds * units_.size();
    std::vector<std::pair<int, Time>> before;
    for (int u = toLate_.Next(); u >= 0; u = toLate_.Next()) {
        const std::vector<int>& unit = units_[u];
        const bool isCircle = unit.size() > 1, onlyEarlier = isLoose_[u] || left == 0;
        left -= left > 0;
        before.clear();
        for (const int b : unit) {
            if (!items_[b].isIn) continue;
            before.push_back({b, late_[b]});
            if (isCircle && !onlyEarlier) late_[b] = latest_[b];
        }
        for (bool again = true; again;) {
            again = false;
            for (std::size_t i = before.size(); i-- > 0;) {
                const int b = before[i].first;
                Time start = onlyEarlier ? std::min(latest_[b], late_[b]) : latest_[b];
                ForEachAfter(b, [&](int after, Time lag) { start = std::min(start, late_[after] - lag); });
                work_ += 3;
                again |= isCircle && start != late_[b];
                late_[b] = start;
            }
        }
        for (const auto& [b, was] : before)
            if (late_[b] != was)
                ForEachBefore(b, [&](int other, Time) {
                    if (unitOf_[other] != u) toLate_.Add(unitOf_[other]);
                });
    }
}

// All anew: blocks that wait for each other in a circle would never come earlier by themselves.
bool PlanRepair::Renew() {
    std::vector<int> order(plan_.blocks.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [this](int a, int b) { return early_[a] < early_[b]; });
    for (const int b : order) {
        early_[b] = EarliestOf(b);
        toEarly_.Add(unitOf_[b]);
    }
    for (auto b = order.rbegin(); b != order.rend(); ++b) {
        late_[*b] = latest_[*b];
        toLate_.Add(unitOf_[*b]);
    }
    if (!SettleEarly()) return false;
    SettleLate();
    return true;
}

// ---- where

bool PlanRepair::GoOn(long work) {
    constexpr int asksAfter = 64, renewsAfter = 64;
    const bool isLoose = contains(isLoose_, 1);
    for (const long end = work_ + work; !open_.empty() && !isStuck_ && work_ < end;) {
        if (++steps_ % asksAfter == 0 && stops_()) break;
        if (isLoose && steps_ % renewsAfter == 0) isStuck_ = !Renew();
        PlaceNext();
    }
    return open_.empty();
}

void PlanRepair::PlaceNext() {
    constexpr int mostTries = 20;
    const int item = open_.back();
    open_.pop_back();
    best_.cost = impossible;
    for (int tries = 0; tries < mostTries && best_.cost > 0; ++tries) Try(item, AnyStart(item));
    if (best_.cost > 0) ++items_[item].price;
    if (best_.cost < impossible) {
        for (const int other : best_.out) {
            TakeOut(other);
            open_.push_back(other);
        }
        Put(item, best_);
        const bool isInTime = SettleEarly();
        if (!isInTime) TakeOut(item);
        SettleLate();
        if (isInTime) return;
    }
    open_.insert(open_.begin(), item);
}

// Mostly when somebody who could do it is done with something else, or begins with it.
PlanRepair::Time PlanRepair::AnyStart(int number) {
    const Item& item = items_[number];
    Time first = plan_.blocks[item.first].earliest, last = latest_[item.first];
    if (Below(3)) {
        Time low = first, high = last;
        for (const ProjectPlan::Link& link : plan_.blocks[item.first].before)
            if (items_[link.block].isIn) low = std::max(low, early_[link.block] + link.lag);
        for (const ProjectPlan::Link& link : plan_.blocks[item.first].after)
            if (items_[link.block].isIn) high = std::min(high, late_[link.block] - link.lag);
        if (low <= high) {
            first = low;
            last = high;
        }
    }
    if (first == last || Below(20) == 0) return Below(2) ? first : last;
    if (!takersOf_[number].empty() && (item.uses.empty() || Below(4) == 0)) {
        const Taker& taker = takers_[takersOf_[number][Below(int(takersOf_[number].size()))]];
        const auto& supplies = plan_.stocks[taker.stock];
        return std::clamp(supplies[Below(int(supplies.size()))].time - taker.delay, first, last);
    }
    const Use& use = item.uses[Below(int(item.uses.size()))];
    const std::vector<int>& line = lines_[groups_[use.group][Below(int(groups_[use.group].size()))]];
    const auto from = std::lower_bound(line.begin(), line.end(), first + use.begin,
                                       [this](int turn, Time time) { return EarlyEnd(turn) < time; });
    if (Below(2)) { // the first gap between two others
        const Time duration = early_[item.last] + use.end - early_[item.first] - use.begin;
        Time free = first + use.begin;
        auto next = from;
        for (; next != line.end() && LateBegin(*next) - free < duration; ++next) free = std::max(free, EarlyEnd(*next));
        work_ += (next - from) / 4;
        if (free - use.begin <= last) return free - use.begin;
    }
    const auto to = std::lower_bound(from, line.end(), last + use.begin,
                                     [this](int turn, Time time) { return EarlyBegin(turn) < time; });
    if (from == to) return first;
    const int turn = from[Below(int(to - from))];
    return std::clamp((Below(2) ? EarlyEnd(turn) : EarlyBegin(turn)) - use.begin, first, last);
}

// It becomes the best place if it costs less.
void PlanRepair::Try(int number, Time start) {
    const Item& item = items_[number];
    place_.item = number;
    place_.cost = 0;
    place_.start = start;
    place_.people.clear();
    place_.out.clear();
    const Time last = start + early_[item.last] - early_[item.first];
    if (item.first == item.last) {
        for (const ProjectPlan::Link& link : plan_.blocks[item.first].before) BeginBy(link.block, start - link.lag);
        for (const ProjectPlan::Link& link : plan_.blocks[item.first].after) WaitUntil(link.block, start + link.lag);
    } else {
        BeginBy(item.first, start);
        WaitUntil(item.first, start);
    }
    for (const Use& use : item.uses) {
        if (place_.cost >= best_.cost) return;
        ChoosePeople(use, start + use.begin, last + use.end);
    }
    for (const int taker : takersOf_[number]) FreeStock(takers_[taker], start);
    work_ += 5;
    if (place_.cost < best_.cost) std::swap(place_, best_);
}

bool PlanRepair::IsOut(int item) const { return contains(place_.out, item); }

void PlanRepair::Remove(int item) {
    if (IsOut(item)) return;
    place_.out.push_back(item);
    place_.cost += items_[item].price * items_[item].weight;
}

// What can't, makes room. Blocks that nobody works on only pass it on.
void PlanRepair::BeginBy(int b, Time latest, int depth) {
    constexpr int deepest = 10;
    if (!items_[b].isIn || early_[b] <= latest || depth > deepest) return;
    if (!IsFree(b)) return Remove(b);
    if (plan_.blocks[b].earliest > latest) place_.cost = impossible;
    for (const ProjectPlan::Link& link : plan_.blocks[b].before) BeginBy(link.block, latest - link.lag, depth + 1);
    for (const int hold : plan_.blocks[b].holdsFrom) {
        const Item& item = items_[plan_.blocks.size() + std::size_t(hold)];
        for (int i = item.firstTurn; i < item.firstTurn + item.turns; ++i)
            if (const int before = turns_[i].before; before >= 0 && EarlyEnd(before) > latest)
                Remove(turns_[before].item);
    }
}

// What begins before the new item would come before and behind it.
void PlanRepair::WaitUntil(int b, Time earliest, int depth) {
    constexpr int deepest = 10;
    const bool isBefore = early_[b] < place_.start && place_.start <= earliest;
    if (!items_[b].isIn || (late_[b] >= earliest && !isBefore) || depth > deepest) return;
    if (!IsFree(b)) return Remove(b);
    if (latest_[b] < earliest) place_.cost = impossible;
    for (const ProjectPlan::Link& link : plan_.blocks[b].after) WaitUntil(link.block, earliest + link.lag, depth + 1);
    for (const int hold : plan_.blocks[b].holdsTo) {
        const Item& item = items_[plan_.blocks.size() + std::size_t(hold)];
        for (int i = item.firstTurn; i < item.firstTurn + item.turns; ++i)
            if (const int after = turns_[i].after; after >= 0 && LateBegin(after) < earliest)
                Remove(turns_[after].item);
    }
}

// Who works with the person then, or has to begin before the end.
template <class Do>
void PlanRepair::ForEachRival(int person, Time begin, Time end, Do act) const {
    const std::vector<int>& line = lines_[person];
    auto next = std::lower_bound(line.begin(), line.end(), begin,
                                 [this](int turn, Time time) { return EarlyEnd(turn) <= time; });
    for (; next != line.end() && (EarlyBegin(*next) < begin || LateBegin(*next) < end); ++next) act(turns_[*next].item);
}

void PlanRepair::ChoosePeople(const Use& use, Time begin, Time end) {
    const std::vector<int>& group = groups_[use.group];
    const auto remove = [this](int item) { Remove(item); };
    if (group.size() == std::size_t(use.count)) {
        place_.people.insert(place_.people.end(), group.begin(), group.end());
        for (const int person : group) ForEachRival(person, begin, end, remove);
        return;
    }
    std::size_t out = 0;
    for (int nth = 0; nth < use.count; ++nth) {
        if (nth == 0 || place_.out.size() > out) RatePeople(use, begin, end); // who is free through them comes next
        out = place_.out.size();
        if (candidates_.empty()) {
            place_.cost = impossible;
            return;
        }
        const auto cheapest = std::min_element(candidates_.begin(), candidates_.end());
        place_.people.push_back(cheapest->second);
        ForEachRival(cheapest->second, begin, end, remove);
        *cheapest = candidates_.back();
        candidates_.pop_back();
    }
}

// For something else in the same item, at the same time.
bool PlanRepair::IsChosen(int person, const Use& use) const {
    const Turn* turn = &turns_[items_[place_.item].firstTurn];
    return std::any_of(place_.people.begin(), place_.people.end(), [&](int other) {
        const Turn& its = *turn++;
        return other == person && (its.begin == use.begin || (its.begin < use.end && use.begin < its.end));
    });
}

void PlanRepair::RatePeople(const Use& use, Time begin, Time end) {
    constexpr double little = 1e-6;
    const std::vector<int>& group = groups_[use.group];
    candidates_.clear();
    work_ += 3 * long(group.size());
    for (std::size_t i = 0; i < group.size(); ++i) {
        const int person = group[i];
        if (IsChosen(person, use)) continue;
        double cost = little * Below(1000);
        if (follows_ && use.firstChoice >= 0 &&
            contains(std::span(choices_).subspan(std::size_t(use.firstChoice), std::size_t(use.count)), int(i) + 1))
            cost = -1;
        ForEachRival(person, begin, end, [&](int item) {
            if (!IsOut(item)) cost += items_[item].price * items_[item].weight;
        });
        candidates_.push_back({cost, person});
    }
}

int PlanRepair::SupplyFor(const Taker& taker, Time start) const {
    const auto& supplies = plan_.stocks[taker.stock];
    const auto next = std::upper_bound(supplies.begin() + 1, supplies.end(), start + taker.delay,
                                       [](Time time, const ProjectPlan::Supply& supply) { return time < supply.time; });
    return int(next - supplies.begin()) - 1;
}

// Others come later, or not at all, until there is enough from that time on.
void PlanRepair::FreeStock(const Taker& taker, Time start) {
    constexpr double rounding = 1e-9;
    const double needed = taker.amount - rounding * std::max(1.0, plan_.stocks[taker.stock].back().quantity);
    const int supply = SupplyFor(taker, start);
    const auto isShort = [&](double left) { return left < needed; };
    const std::vector<double>& levels = levels_[taker.stock];
    if (std::none_of(levels.begin() + supply, levels.end(), isShort)) return;

    std::vector<double> left = levels;
    const auto giveBack = [&](const Taker& other) {
        for (std::size_t i = std::size_t(other.supply); i < left.size(); ++i) left[i] += other.amount;
    };
    for (const int i : takersFrom_[taker.stock])
        if (items_[takers_[i].item].isIn && IsOut(takers_[i].item)) giveBack(takers_[i]);
    while (place_.cost < best_.cost) {
        const auto lacking = std::find_if(left.begin() + supply, left.end(), isShort);
        if (lacking == left.end()) return;
        const Taker* cheapest = nullptr;
        const auto priceOf = [this](const Taker& one) { return items_[one.item].price * items_[one.item].weight; };
        for (const int i : takersFrom_[taker.stock]) {
            const Taker& one = takers_[i];
            const bool isEarlier = one.supply >= 0 && one.supply <= lacking - left.begin() && !IsOut(one.item);
            if (isEarlier && (!cheapest || priceOf(one) < priceOf(*cheapest))) cheapest = &one;
        }
        if (!cheapest) {
            place_.cost = impossible;
            return;
        }
        Remove(cheapest->item);
        giveBack(*cheapest);
    }
}

void PlanRepair::Join(int before, int after) {
    if (before >= 0) turns_[before].after = after;
    if (after >= 0) turns_[after].before = before;
}

void PlanRepair::Put(int number, const Place& place) {
    Item& item = items_[number];
    item.isIn = true;
    if (item.first == item.last) early_[item.first] = place.start;
    for (int i = 0; i < item.turns; ++i) {
        const int turn = item.firstTurn + i;
        std::vector<int>& line = lines_[turns_[turn].person = place.people[i]];
        const auto next = std::lower_bound(line.begin(), line.end(), place.start + turns_[turn].begin,
                                           [this](int other, Time time) { return EarlyEnd(other) <= time; });
        const auto at = line.insert(next, turn);
        Join(at == line.begin() ? -1 : at[-1], turn);
        Join(turn, at + 1 == line.end() ? -1 : at[1]);
    }
    for (int nth = 0; const Use& use : item.uses)
        for (int i = 0; i < use.count; ++i, ++nth)
            if (use.firstChoice >= 0) {
                const std::vector<int>& group = groups_[use.group];
                const auto person = std::find(group.begin(), group.end(), place.people[nth]);
                choices_[use.firstChoice + i] = int(person - group.begin()) + 1;
            }
    for (const int i : takersOf_[number]) {
        Taker& taker = takers_[i];
        taker.supply = SupplyFor(taker, place.start);
        std::vector<double>& levels = levels_[taker.stock];
        for (std::size_t s = std::size_t(taker.supply); s < levels.size(); ++s) levels[s] -= taker.amount;
    }
    if (item.first == item.last) {
        late_[item.last] = latest_[item.last];
        ForEachAfter(item.last,
                     [&](int after, Time lag) { late_[item.last] = std::min(late_[item.last], late_[after] - lag); });
    }
    toEarly_.Add(unitOf_[item.first]);
    toLate_.Add(unitOf_[item.last]);
    ForEachAfter(item.last, [this](int after, Time) { toEarly_.Add(unitOf_[after]); });
    ForEachBefore(item.first, [this](int before, Time) { toLate_.Add(unitOf_[before]); });
}

void PlanRepair::TakeOut(int number) {
    Item& item = items_[number];
    ForEachAfter(item.last, [this](int after, Time) { toEarly_.Add(unitOf_[after]); });
    ForEachBefore(item.first, [this](int before, Time) { toLate_.Add(unitOf_[before]); });
    for (int turn = item.firstTurn; turn < item.firstTurn + item.turns; ++turn) {
        std::vector<int>& line = lines_[turns_[turn].person];
        line.erase(std::find(line.begin(), line.end(), turn));
        Join(turns_[turn].before, turns_[turn].after);
        turns_[turn].before = turns_[turn].after = -1;
    }
    for (const int i : takersOf_[number]) {
        Taker& taker = takers_[i];
        std::vector<double>& levels = levels_[taker.stock];
        for (std::size_t s = std::size_t(taker.supply); s < levels.size(); ++s) levels[s] += taker.amount;
        taker.supply = -1;
    }
    item.isIn = false;
}
