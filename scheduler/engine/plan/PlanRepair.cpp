#include "scheduler/engine/plan/PlanRepair.h"

#include <algorithm>
#include <numeric>
#include <tuple>

namespace {

constexpr double impossible = 1e9, firstPrice = 6; // each time that an item is hard to place adds 1

template <class List, class Value>
bool contains(const List& list, const Value& value) {
    return std::find(list.begin(), list.end(), value) != list.end();
}

} // namespace

PlanRepair::PlanRepair(const ProjectPlan& plan, std::function<bool()> stops)
    : plan_(plan),
      stops_(std::move(stops)),
      schedule_(plan),
      handover_(schedule_, [this](int item) { return IsOut(item) ? 0 : CostOf(item); }),
      knotPlaces_(plan, schedule_, [this](int item) { return CostOf(item); }) {
    constexpr int moods = 1021;
    constexpr double most = 0.3;
    for (const ProjectPlan::Person& person : plan.people) areDifferent_ |= !person.takings.empty();
    for (int i = 0; i < moods; ++i) moods_.push_back(1 + most * Below(1000) / 1000);
}

// ---- a schedule to begin with

bool PlanRepair::Take(const Schedule& schedule, Time aim) {
    if (!Clear(aim)) return false;
    choices_ = schedule.choices;
    open_.clear();
    follows_ = true;
    for (const int item : FindOpen(schedule.starts))
        if (!Follow(item, schedule.starts[ItemAt(item).first])) open_.push_back(item);
    follows_ = false;
    std::sort(open_.begin(), open_.end(), [this](int a, int b) { return ranks_[a] > ranks_[b]; });
    fewest_ = open_.size();
    fewestAt_ = steps_;
    return schedule_.Renew();
}

// False: the plan itself can't end by then.
bool PlanRepair::Clear(Time aim) {
    std::vector<Time> latest;
    for (const ProjectPlan::Block& block : plan_.blocks) latest.push_back(std::min(block.latest, aim - block.tail));
    if (!schedule_.Clear(std::move(latest))) return false;
    weights_.clear();
    prices_.clear();
    for (int i = 0; i < int(schedule_.Items().size()); ++i) Weigh(i);
    Rank();
    return true;
}

// By their latest starts. What can only be far apart for so long comes together.
void PlanRepair::Rank() {
    std::vector<Time> first(plan_.knots.size(), ProjectPlan::never);
    const auto latest = [this](int item) { return schedule_.Latest(ItemAt(item).first); };
    const auto knot = [this](int item) { return plan_.blocks[ItemAt(item).first].knot; };
    std::vector<int> order(schedule_.Items().size());
    std::iota(order.begin(), order.end(), 0);
    for (const int i : order)
        if (knot(i) >= 0) first[knot(i)] = std::min(first[knot(i)], latest(i));
    const auto key = [&](int i) { return std::tuple(knot(i) < 0 ? latest(i) : first[knot(i)], knot(i), latest(i), i); };
    std::sort(order.begin(), order.end(), [&](int a, int b) { return key(a) < key(b); });
    ranks_.resize(order.size());
    for (std::size_t i = 0; i < order.size(); ++i) ranks_[order[i]] = int(i);
}

// All that has no place, in the order of these starts.
std::vector<int> PlanRepair::FindOpen(const std::vector<Time>& starts) const {
    std::vector<int> open;
    for (int i = 0; i < int(schedule_.Items().size()); ++i)
        if (!ItemAt(i).isIn) open.push_back(i);
    std::stable_sort(open.begin(), open.end(),
                     [&](int a, int b) { return starts[ItemAt(a).first] < starts[ItemAt(b).first]; });
    return open;
}

// Who takes long and has little room is hard to place: beside the length, and whatever times are counted in.
void PlanRepair::Weigh(int item) {
    constexpr double most = 10, noRoom = 0.125; // as a part of the length
    const int block = ItemAt(item).first;
    const double length = double(plan_.blocks[block].length);
    const Time room = std::max<Time>(0, schedule_.Latest(block) - plan_.blocks[block].earliest);
    weights_.push_back(1 + most * length / (double(room) + std::max(double(plan_.unit), noRoom * length)));
    prices_.push_back(schedule_.IsFixed(item) ? impossible : firstPrice);
}

// True: the item can stay where it was, or as near as its own times let it.
bool PlanRepair::Follow(int item, Time start) {
    best_.cost = impossible;
    const Range widest = WidestRange(ItemAt(item));
    Try(item, std::max(widest.first, std::min(start, widest.last)));
    if (best_.cost > 0) return false;
    schedule_.Put(best_);
    if (schedule_.Settle()) return true;
    schedule_.TakeOut(item);
    return false;
}

PlanRepair::Schedule PlanRepair::Result() const {
    Schedule schedule;
    schedule.starts = schedule_.Starts();
    schedule.stretches.resize(schedule.starts.size());
    schedule.choices = choices_;
    for (const PartialSchedule::Item& item : schedule_.Items())
        for (int turn = item.firstTurn; const PartialSchedule::Use& use : item.uses)
            for (int i = 0; i < use.count; ++i, ++turn) {
                const std::vector<int>& group = schedule_.Group(use);
                const auto person = std::find(group.begin(), group.end(), schedule_.Turns()[turn].person);
                if (use.firstChoice >= 0) schedule.choices[use.firstChoice + i] = int(person - group.begin()) + 1;
            }
    return schedule;
}

// ---- the search

bool PlanRepair::GoOn(long work) {
    constexpr int asksAfter = 64;
    for (const long end = Work() + work; !open_.empty() && Work() < end;) {
        if (++steps_ % asksAfter == 0) {
            if (stops_()) break;
            if (schedule_.HasLargeCircles()) schedule_.Renew();
        }
        PlaceNext();
    }
    return open_.empty();
}

// It loses its place, and has to find another one.
void PlanRepair::Open(int item) {
    schedule_.TakeOut(item);
    auto next = open_.end();
    while (next != open_.begin() && ranks_[next[-1]] < ranks_[item]) --next;
    open_.insert(next, item);
}

// Some others are placed before it, and change what is around it.
void PlanRepair::Postpone(int item) {
    constexpr std::size_t others = 50;
    open_.insert(open_.end() - std::ptrdiff_t(std::min(others, open_.size())), item);
}

// Where nothing has come of it for long.
void PlanRepair::LetOthersFirst() {
    constexpr int patience = 2000;
    if (open_.size() < fewest_) {
        fewest_ = open_.size();
    } else {
        if (steps_ - fewestAt_ < patience) return;
        const int item = open_.back();
        open_.pop_back();
        Postpone(item);
    }
    fewestAt_ = steps_;
}

void PlanRepair::PlaceNext() {
    LetOthersFirst();
    const int item = open_.back();
    open_.pop_back();
    best_.cost = impossible;
    squeezes_ = IsHold(item) && Below(2);
    TryBetweenNeighbours(item);
    for (int left = CountOtherTries(item); left > 0 && best_.cost > 0; --left) Try(item, AnyStart(item));
    if (best_.cost > 0 && HasLittleChoice(item)) LetHandOver(item);
    if (best_.cost > 0) ++prices_[item];
    if (MovesKnot(item)) return PlaceKnot();
    PutOrPostpone(item);
}

void PlanRepair::PutOrPostpone(int item) { // at the best place
    if (best_.cost >= impossible || !MakeRoom()) Postpone(item);
    schedule_.SettleLate();
}

// Towards the end, what has often been hard to place may come with all that is tied to it, if that costs less.
bool PlanRepair::MovesKnot(int item) {
    constexpr std::size_t few = 100;
    constexpr double hard = firstPrice + 10;
    if (best_.cost <= 0 || prices_[item] < hard || open_.size() >= few || IsHold(item)) return false;
    const int knot = plan_.blocks[item].knot;
    return knot >= 0 && Below(2) && knotPlaces_.Find(knot, best_.cost);
}

void PlanRepair::PlaceKnot() {
    for (const auto& [block, start] : knotPlaces_.Starts())
        if (ItemAt(block).isIn) schedule_.TakeOut(block);
    schedule_.Settle();
    schedule_.SettleLate();
    for (const auto& [block, start] : knotPlaces_.Starts()) {
        std::erase(open_, block);
        best_.cost = impossible;
        Try(block, start);
        PutOrPostpone(block);
    }
}

// The item goes to the best place, and whoever can't be in time then, or keeps others from it, is open.
bool PlanRepair::MakeRoom() {
    constexpr int mostOut = 5;
    for (const int item : best_.out) Open(item);
    schedule_.HandOver(best_.handed);
    schedule_.Put(best_);
    for (int out = 0; !schedule_.Settle(); ++out) {
        const bool onlySeemedToFit = out == 0 && best_.cost == 0;
        // Now and then the item itself goes then: else two could take turns for ever.
        const bool givesUp = out == mostOut || (onlySeemedToFit && Below(50) == 0);
        const int reason = givesUp ? -1 : CheapestReason();
        if (reason < 0 || onlySeemedToFit) ++prices_[best_.item];
        if (reason < 0) {
            schedule_.TakeOut(best_.item);
            return false;
        }
        Open(reason);
    }
    return true;
}

int PlanRepair::CheapestReason() const {
    int cheapest = -1;
    for (const int item : schedule_.Reasons())
        if (cheapest < 0 || CostOf(item) < CostOf(cheapest)) cheapest = item;
    return cheapest;
}

// ---- when

// Where least has to make room in the time of any who could do it, and its neighbours in the plan can stay.
void PlanRepair::TryBetweenNeighbours(int number) {
    const PartialSchedule::Item& item = ItemAt(number);
    Range& range = between_ = WidestRange(item);
    schedule_.ForEachBefore(item.first, [&](int before, Time lag, int) {
        range.first = std::max(range.first, schedule_.Early(before) + lag);
    });
    schedule_.ForEachAfter(
        item.first, [&](int after, Time lag, int) { range.last = std::min(range.last, schedule_.Late(after) - lag); });
    if (range.first > range.last) return;
    for (const PartialSchedule::Use& use : item.uses) {
        const std::vector<int>& group = schedule_.Group(use);
        Gap best{range.first, impossible};
        const int from = group.empty() ? 0 : Below(int(group.size()));
        for (std::size_t nth = 0; nth < group.size() && best.cost > 0; ++nth) {
            const std::size_t place = (from + nth) % group.size();
            const Gap gap =
                FindGap(use, group[place], LengthOf(item, use), {range.first + use.begin, range.last + use.begin});
            if (gap.cost >= best.cost) continue;
            best = {gap.start - use.begin, gap.cost};
            beside_ = place;
        }
        if (best.cost < impossible && best_.cost > 0) Try(number, best.start);
    }
}

// Where its neighbours can't all stay. Those that it can't leave for long would have to follow it one by one.
int PlanRepair::CountOtherTries(int item) const {
    constexpr int many = 20, few = 4;
    const Range widest = WidestRange(ItemAt(item));
    const bool isTried = between_.first <= between_.last && !ItemAt(item).uses.empty();
    if (widest.first == widest.last) return isTried ? 0 : 1;
    if (!isTried) return many;
    return HasLittleRoom(item) && plan_.blocks[ItemAt(item).first].knot < 0 ? few : 1;
}

// Of times, whatever its neighbours do.
bool PlanRepair::HasLittleChoice(int item) const {
    const Range widest = WidestRange(ItemAt(item));
    return widest.last - widest.first < plan_.blocks[ItemAt(item).first].length;
}

bool PlanRepair::HasLittleRoom(int item) const { // between its neighbours
    return between_.last - between_.first < plan_.blocks[ItemAt(item).first].length;
}

// Mostly near its neighbours, if these leave it little room: then fewer of them have to go.
PlanRepair::Range PlanRepair::AnyRange(int item) {
    constexpr double farthest = 4; // in lengths of the item
    const Range widest = WidestRange(ItemAt(item));
    if (!HasLittleRoom(item) || Below(5) == 0) return widest;
    const Time away = Time(farthest * double(plan_.blocks[ItemAt(item).first].length) * Below(1000) / 1000);
    const auto [first, last] = std::minmax(between_.first, between_.last);
    return {std::clamp(first - away, widest.first, widest.last), std::clamp(last + away, widest.first, widest.last)};
}

PlanRepair::Time PlanRepair::AnyStart(int number) {
    const PartialSchedule::Item& item = ItemAt(number);
    const Range range = AnyRange(number);
    if (range.first >= range.last || Below(20) == 0) return Below(2) ? range.first : range.last;
    if (!item.takers.empty() && (item.uses.empty() || Below(4) == 0)) {
        const PartialSchedule::Taker& taker = schedule_.Takers()[item.takers[Below(int(item.takers.size()))]];
        if (taker.stock >= 0) {
            const std::vector<ProjectPlan::Supply>& supplies = schedule_.Stocks()[taker.stock].supplies;
            return std::clamp(supplies[Below(int(supplies.size()))].time - taker.delay, range.first, range.last);
        }
    }
    if (item.uses.empty()) return range.first;
    const PartialSchedule::Use& use = item.uses[Below(int(item.uses.size()))];
    const std::vector<int>& group = schedule_.Group(use);
    if (group.empty()) return range.first;
    beside_ = Below(int(group.size()));
    return StartBeside(group[beside_], {range.first + use.begin, range.last + use.begin}) - use.begin;
}

// When something that the person does ends or begins.
PlanRepair::Time PlanRepair::StartBeside(int person, Range range) {
    const std::vector<int>& line = schedule_.Line(person);
    const auto from = std::lower_bound(line.begin(), line.end(), range.first,
                                       [this](int turn, Time time) { return schedule_.EarlyEnd(turn) < time; });
    const auto to = std::lower_bound(from, line.end(), range.last,
                                     [this](int turn, Time time) { return schedule_.EarlyBegin(turn) < time; });
    if (from == to) return range.first;
    const int turn = from[Below(int(to - from))];
    return std::clamp(Below(2) ? schedule_.EarlyEnd(turn) : schedule_.EarlyBegin(turn), range.first, range.last);
}

// Where least has to make room in the person's time: from the beginning on, or behind one of their turns.
PlanRepair::Gap PlanRepair::FindGap(const PartialSchedule::Use& use, int person, Time length, Range range) {
    const std::vector<int>& line = schedule_.Line(person);
    const auto costOf = [&](auto next) {
        const PartialSchedule::Turn& turn = schedule_.Turns()[*next];
        return use.isAlone || turn.isAlone ? CostOf(turn.item) : 0;
    };
    auto first = schedule_.FirstBehind(person, range.first);
    auto end = first; // of those who would have to go
    Gap best{range.first, impossible};
    work_ += 3;
    for (Gap gap{range.first, 0}; gap.start <= range.last; ++first, ++work_) {
        for (; end != line.end() && schedule_.IsRival(*end, gap.start, gap.start + length); ++end)
            gap.cost += costOf(end);
        if (gap.cost < 1) return {gap.start, 0}; // nobody costs less
        if (gap.cost < best.cost) best = gap;
        gap.start = schedule_.EarlyEnd(*first);
        gap.cost -= costOf(first);
    }
    return best;
}

// It becomes the best place if it costs less.
void PlanRepair::Try(int number, Time start) {
    const PartialSchedule::Item& item = ItemAt(number);
    work_ += 5;
    place_.item = number;
    place_.cost = 0;
    place_.start = start;
    place_.people.clear();
    place_.out.clear();
    place_.handed.clear();
    passedOn_ = 0;
    const Time last = start + schedule_.Early(item.last) - schedule_.Early(item.first);
    if (item.first == item.last) {
        schedule_.ForEachBefore(item.first, [&](int before, Time lag, int) { BeginBy(before, start - lag); });
        schedule_.ForEachAfter(item.first, [&](int after, Time lag, int) { WaitUntil(after, start + lag); });
    } else {
        BeginBy(item.first, start);
        WaitUntil(item.first, start);
    }
    for (const PartialSchedule::Use& use : item.uses) {
        if (place_.cost >= best_.cost) return;
        ChoosePeople(use, start + use.begin, last + use.end);
    }
    if (place_.cost >= best_.cost) return; // perhaps there weren't enough people
    FreeStocks();
    if (place_.cost < best_.cost) std::swap(place_, best_);
}

bool PlanRepair::IsOut(int item) const { return contains(place_.out, item); }

void PlanRepair::Remove(int item) {
    if (IsOut(item)) return;
    place_.out.push_back(item);
    place_.cost += CostOf(item);
}

// Two parents that need the same may both stay, if their sub-jobs can come closer together.
void PlanRepair::MeetRival(int item) {
    if (IsHold(item) && IsHold(place_.item) && squeezes_)
        place_.cost += 1;
    else
        Remove(item);
}

constexpr int farthest = 10; // blocks that nobody works on only pass on what is wanted of them

// Each has many neighbours, which have many, too: some are enough, and none when the place is too dear already.
bool PlanRepair::PassesOn() {
    constexpr int most = 100;
    ++work_;
    return place_.cost < best_.cost && ++passedOn_ <= most;
}

// Who can't, makes room.
void PlanRepair::BeginBy(int block, Time latest, int depth) {
    if (schedule_.Early(block) <= latest || depth > farthest) return;
    if (!ItemAt(block).IsFree()) return Remove(block);
    if (plan_.blocks[block].earliest > latest) place_.cost = impossible;
    if (!PassesOn()) return;
    schedule_.ForEachBefore(block, [&](int before, Time lag, int item) {
        if (item < 0)
            BeginBy(before, latest - lag, depth + 1);
        else if (schedule_.Early(before) + lag > latest)
            Remove(item);
    });
}

// Likewise. What begins before the new item now would come both before and behind it.
void PlanRepair::WaitUntil(int block, Time earliest, int depth) {
    const bool isBefore = schedule_.Early(block) < place_.start && place_.start <= earliest;
    if ((schedule_.Late(block) >= earliest && !isBefore) || depth > farthest) return;
    if (!ItemAt(block).IsFree()) return Remove(block);
    if (schedule_.Latest(block) < earliest) place_.cost = impossible;
    if (!PassesOn()) return;
    schedule_.ForEachAfter(block, [&](int after, Time lag, int item) {
        if (item < 0)
            WaitUntil(after, earliest + lag, depth + 1);
        else if (schedule_.Late(after) - lag < earliest)
            Remove(item);
    });
}

// ---- who

void PlanRepair::ChoosePeople(const PartialSchedule::Use& use, Time begin, Time end) {
    const std::vector<int>& group = schedule_.Group(use);
    const auto take = [&](int person) {
        place_.people.push_back(person);
        schedule_.ForEachRival(person, begin, end, use.isAlone, [this](int item) { MeetRival(item); });
    };
    if (group.size() == std::size_t(use.count)) {
        std::for_each(group.begin(), group.end(), take);
        return;
    }
    for (std::size_t i = 0, out = 0; i < std::size_t(use.count); ++i) {
        if (i == 0 || place_.out.size() > out) RatePeople(use, begin, end); // some may have become free
        out = place_.out.size();
        if (candidates_.empty()) {
            place_.cost = impossible;
            return;
        }
        const auto cheapest = std::min_element(candidates_.begin(), candidates_.end());
        take(cheapest->person);
        *cheapest = candidates_.back();
        candidates_.pop_back();
    }
}

void PlanRepair::RatePeople(const PartialSchedule::Use& use, Time begin, Time end) {
    constexpr double little = 1e-6;
    constexpr std::size_t enough = 10; // of a large group
    const std::vector<int>& group = schedule_.Group(use);
    const std::size_t most = follows_ ? group.size() : use.count + enough;
    int free = 0;
    candidates_.clear();
    for (std::size_t nth = 0; nth < group.size() && candidates_.size() < most; ++nth) {
        const std::size_t i = (beside_ + nth) % group.size();
        work_ += 3;
        if (IsChosen(group[i], use)) continue;
        double cost = little * Below(1000);
        schedule_.ForEachRival(group[i], begin, end, use.isAlone,
                               [&](int item) { cost += IsOut(item) ? 0 : CostOf(item); });
        if (follows_) cost += CostToFollow(use, i, begin, end);
        candidates_.push_back({cost, group[i]});
        if (cost < 1 && ++free == use.count && !follows_) return; // nobody costs less
    }
}

// Whoever did it before comes first, then whoever is free: others could still come later, but then no longer follow.
double PlanRepair::CostToFollow(const PartialSchedule::Use& use, std::size_t place, Time begin, Time end) const {
    if (use.firstChoice >= 0) {
        const int* chosen = &choices_[use.firstChoice];
        if (std::find(chosen, chosen + use.count, int(place) + 1) != chosen + use.count) return -1;
    }
    const int person = schedule_.Group(use)[place];
    const auto next = schedule_.FirstBehind(person, begin);
    const bool isFree = next == schedule_.Line(person).end() || schedule_.EarlyBegin(*next) >= end ||
                        (!use.isAlone && !schedule_.Turns()[*next].isAlone);
    return isFree ? 0 : 0.5;
}

// For something else in the same item, at the same time.
bool PlanRepair::IsChosen(int person, const PartialSchedule::Use& use) const {
    std::size_t next = 0;
    for (const PartialSchedule::Use& other : ItemAt(place_.item).uses) {
        const bool isApart = other.begin != use.begin && (other.end <= use.begin || use.end <= other.begin);
        for (int i = 0; i < other.count && next < place_.people.size(); ++i)
            if (place_.people[next++] == person && !isApart) return true;
    }
    return false;
}

// At the best time so far, some hand over to others what keeps one person from it. But not where it matters to a stock
// who does it.
void PlanRepair::LetHandOver(int number) {
    const PartialSchedule::Item& item = ItemAt(number);
    if (areDifferent_ || item.turns == 0 || item.first != item.last || best_.cost >= impossible) return;
    if (best_.start < between_.first || best_.start > between_.last) return;
    const auto taskOf = [&](int nth) -> Handover::Task {
        const PartialSchedule::Turn& turn = schedule_.Turns()[item.firstTurn + nth];
        return {-1, turn.group, best_.start + turn.begin, best_.start + turn.end, impossible};
    };
    const int asked = Below(item.turns);
    place_ = best_;
    place_.cost = 0;
    place_.out.clear();
    for (int i = 0; i < item.turns; ++i)
        if (const Handover::Task task = taskOf(i); i != asked)
            schedule_.ForEachRival(best_.people[i], task.begin, task.end, schedule_.Turns()[item.firstTurn + i].isAlone,
                                   [this](int rival) { Remove(rival); });
    place_.people.erase(place_.people.begin() + asked);
    if (!handover_.Share(taskOf(asked), place_.people, best_.cost - place_.cost)) return;
    TakeOver(asked);
    FreeStocks();
    std::erase_if(place_.handed, [this](const auto& turn) { return IsOut(schedule_.Turns()[turn.first].item); });
    if (place_.cost < best_.cost) std::swap(place_, best_);
}

// As the tasks were shared out.
void PlanRepair::TakeOver(int asked) {
    for (const Handover::Task& task : handover_.Tasks())
        if (task.turn < 0)
            place_.people.insert(place_.people.begin() + asked, task.person);
        else if (task.person < 0)
            Remove(schedule_.Turns()[task.turn].item);
        else if (task.person != schedule_.Turns()[task.turn].person)
            place_.handed.push_back({task.turn, task.person});
}

// ---- stocks

void PlanRepair::FreeStocks() {
    takers_.clear();
    for (const int taker : ItemAt(place_.item).takers) takers_.push_back(schedule_.TakerFor(taker, place_));
    for (std::size_t i = 0; i < takers_.size(); ++i) {
        const auto isSame = [&](const PartialSchedule::Taker& taker) { return taker.stock == takers_[i].stock; };
        if (takers_[i].stock >= 0 && std::none_of(takers_.begin(), takers_.begin() + std::ptrdiff_t(i), isSame))
            FreeStock(takers_[i].stock);
    }
}

// Others make room until there is enough from that time on.
void PlanRepair::FreeStock(int number) {
    constexpr double rounding = 1e-9;
    const PartialSchedule::Stock& stock = schedule_.Stocks()[number];
    const double slack = rounding * std::max(1.0, stock.supplies.back().quantity);
    needed_.assign(stock.left.size(), -slack);
    std::size_t first = needed_.size();
    for (const PartialSchedule::Taker& taker : takers_) {
        if (taker.stock != number) continue;
        const std::size_t supply = std::size_t(schedule_.SupplyFor(taker, place_.start));
        for (std::size_t i = supply; i < needed_.size(); ++i) needed_[i] += schedule_.AmountBy(taker, place_.start, i);
        first = std::min(first, supply);
    }
    const auto findShort = [&](const std::vector<double>& left) {
        std::size_t supply = first;
        while (supply < left.size() && left[supply] >= needed_[supply]) ++supply;
        return supply;
    };
    if (findShort(stock.left) == stock.left.size()) return;

    std::vector<double> left = stock.left;
    const auto giveBack = [&](int item) {
        for (const int i : ItemAt(item).takers)
            if (const PartialSchedule::Taker& other = schedule_.Takers()[i]; other.stock == number && other.supply >= 0)
                for (std::size_t s = std::size_t(other.supply); s < left.size(); ++s)
                    left[s] += schedule_.AmountBy(other, other.from, s);
    };
    for (const int item : place_.out) giveBack(item);
    for (;;) {
        const std::size_t lacking = findShort(left);
        if (lacking == left.size()) return;
        const int cheapest = FindTaker(number, int(lacking));
        if (cheapest < 0 || place_.cost >= best_.cost) {
            place_.cost = impossible;
            return;
        }
        Remove(cheapest);
        giveBack(cheapest);
    }
}

// The cheapest one of some items that take from the stock before that supply ends; -1: none was found.
int PlanRepair::FindTaker(int stock, int supply) {
    constexpr int tries = 20;
    const std::vector<int>& takers = schedule_.Stocks()[stock].takers;
    int cheapest = -1;
    work_ += tries;
    for (int i = 0; i < tries; ++i) {
        const PartialSchedule::Taker& one = schedule_.Takers()[takers[Below(int(takers.size()))]];
        const bool takesBefore = one.stock == stock && one.supply >= 0 && one.supply <= supply && !IsOut(one.item);
        if (takesBefore && (cheapest < 0 || CostOf(one.item) < CostOf(cheapest))) cheapest = one.item;
    }
    return cheapest;
}
