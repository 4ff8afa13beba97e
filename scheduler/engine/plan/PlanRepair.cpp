#include "scheduler/engine/plan/PlanRepair.h"

#include <algorithm>
#include <numeric>
#include <tuple>

namespace {

constexpr int asksAfter = 64; // items, whether to stop

} // namespace

PlanRepair::PlanRepair(const ProjectPlan& plan, std::function<bool()> stops)
    : plan_(plan),
      stops_(std::move(stops)),
      schedule_(plan),
      prices_(dice_),
      places_(plan, schedule_, prices_, dice_),
      knotPlaces_(plan, schedule_, prices_) {}

// ---- a schedule to begin with

bool PlanRepair::Take(const Schedule& schedule, Time aim) {
    if (!Clear(aim)) return false;
    choices_ = schedule.choices;
    open_.clear();
    places_.Follow(&choices_);
    int tried = 0;
    for (const int item : FindOpen(schedule.starts)) {
        if (++tried % asksAfter == 0 && stops_()) return false;
        if (!Follow(item, schedule.starts[ItemAt(item).first])) open_.push_back(item);
    }
    places_.Follow(nullptr);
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
    prices_.Reset(plan_, schedule_);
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

// True: the item can stay where it was, or as near as its own times let it.
bool PlanRepair::Follow(int item, Time start) {
    const Place& place = places_.FindNear(item, start);
    if (place.cost > 0) return false;
    schedule_.Put(place);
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
    for (const long end = Work() + work; !open_.empty() && Work() < end;) {
        prices_.Waver();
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
    const Place& place = places_.Find(item);
    if (place.cost > 0) prices_.Raise(item);
    if (MovesKnot(place))
        PlaceKnot();
    else
        PutOrPostpone(place);
}

void PlanRepair::PutOrPostpone(const Place& place) {
    if (place.cost >= Prices::impossible || !MakeRoom(place)) Postpone(place.item);
    schedule_.SettleLate();
}

// Towards the end, what has often been hard to place may come with all that is tied to it, if that costs less.
bool PlanRepair::MovesKnot(const Place& place) {
    constexpr std::size_t few = 100;
    const bool isHard = place.cost > 0 && prices_.IsHigh(place.item);
    if (!isHard || open_.size() >= few || schedule_.IsHold(place.item)) return false;
    const int knot = plan_.blocks[place.item].knot;
    return knot >= 0 && dice_.Below(2) && knotPlaces_.Find(knot, place.cost);
}

void PlanRepair::PlaceKnot() {
    for (const auto& [block, start] : knotPlaces_.Starts())
        if (ItemAt(block).isIn) schedule_.TakeOut(block);
    schedule_.Settle();
    schedule_.SettleLate();
    for (const auto& [block, start] : knotPlaces_.Starts()) {
        std::erase(open_, block);
        PutOrPostpone(places_.FindNear(block, start));
    }
}

// The item goes there, and whoever can't be in time then, or keeps others from it, is open. False: it can't.
bool PlanRepair::MakeRoom(const Place& place) {
    constexpr int mostOut = 5;
    for (const int item : place.out) Open(item);
    schedule_.HandOver(place.handed);
    schedule_.Put(place);
    for (int out = 0; !schedule_.Settle(); ++out) {
        const bool onlySeemedToFit = out == 0 && place.cost == 0;
        // Now and then the item itself goes then: else two could take turns for ever.
        const bool givesUp = out == mostOut || (onlySeemedToFit && dice_.Below(50) == 0);
        const int reason = givesUp ? -1 : CheapestReason();
        if (reason < 0 || onlySeemedToFit) prices_.Raise(place.item);
        if (reason < 0) {
            schedule_.TakeOut(place.item);
            return false;
        }
        Open(reason);
    }
    return true;
}

int PlanRepair::CheapestReason() const {
    int cheapest = -1;
    for (const int item : schedule_.Reasons())
        if (cheapest < 0 || prices_.Of(item) < prices_.Of(cheapest)) cheapest = item;
    return cheapest;
}
