/*
 * Picks starts for one item at a time and passes them to room_, whose best cost steers the search.
 * Find first works out between_, the starts that leave the neighbours in the plan where they are,
 * and looks there for gaps in people's lines. If somebody would still have to go, it draws further
 * starts by dice until the cost is gone or its tries are used up. Those later steps read between_,
 * so TryBetweenNeighbours has to run before them.
 */
#include "scheduler/engine/plan/PlaceFinder.h"

#include <algorithm>

PlaceFinder::PlaceFinder(const ProjectPlan& plan, const PartialSchedule& schedule, const Prices& prices, Dice& dice)
    : plan_(plan), schedule_(schedule), prices_(prices), dice_(dice), room_(plan, schedule, prices, dice) {}

const PlaceFinder::Place& PlaceFinder::Find(int item) {
    room_.Begin(item, schedule_.IsHold(item) && dice_.Below(2));
    TryBetweenNeighbours(ItemAt(item));
    for (int left = CountOtherTries(item); left > 0 && Cost() > 0; --left) room_.Try(AnyStart(item));
    // This comes last, when no start tried so far was free. The best start must leave the
    // neighbours alone, as a later try may have moved it out of between_.
    if (Cost() > 0 && HasLittleChoice(item) && IsBetweenNeighbours(room_.Best().start)) room_.LetHandOver();
    return room_.Best();
}

const PlaceFinder::Place& PlaceFinder::FindNear(int item, Time start) {
    const Range widest = WidestRange(ItemAt(item));
    room_.Begin(item);
    // With max outside min, a range that ends before it begins still gives a result, its
    // beginning.
    room_.Try(std::max(widest.first, std::min(start, widest.last)));
    return room_.Best();
}

// Where least has to make room in the time of any who could do it, and its neighbours in the plan can stay.
void PlaceFinder::TryBetweenNeighbours(const PartialSchedule::Item& item) {
    // An empty range stays in between_, too: CountOtherTries takes it as a sign that nothing was
    // tried here.
    between_ = RangeBetweenNeighbours(item);
    if (between_.first > between_.last) return;
    for (const PartialSchedule::Use& use : item.uses) {
        const Gap gap = FindGap(use, schedule_.Early(item.last) - schedule_.Early(item.first));
        if (gap.cost < Prices::impossible && Cost() > 0) room_.Try(gap.start);
    }
}

PlaceFinder::Range PlaceFinder::RangeBetweenNeighbours(const PartialSchedule::Item& item) const {
    Range range = WidestRange(item);
    // Someone before it at 10 with a lag of 5 gives a first start of 15; someone after it at 30 at
    // the latest with a lag of 8 gives a last one of 22. If the two cross, the range is empty.
    schedule_.ForEachBefore(item.first, [&](int before, Time lag, int) {
        range.first = std::max(range.first, schedule_.Early(before) + lag);
    });
    schedule_.ForEachAfter(
        item.first, [&](int after, Time lag, int) { range.last = std::min(range.last, schedule_.Late(after) - lag); });
    return range;
}

// In the time of anybody in the group. The item's last block starts so much behind its first one.
PlaceFinder::Gap PlaceFinder::FindGap(const PartialSchedule::Use& use, Time span) {
    const std::vector<int>& group = schedule_.Group(use);
    Gap best{between_.first, Prices::impossible};
    // Beginning with anybody keeps equal gaps from falling to the same person each time, since a
    // later gap has to be cheaper to win. An empty group leaves the cost at impossible.
    const int from = group.empty() ? 0 : dice_.Below(int(group.size()));
    for (std::size_t nth = 0; nth < group.size() && best.cost > 0; ++nth) {
        const std::size_t place = (from + nth) % group.size();
        const Gap gap = FindGap(use, span, group[place]);
        if (gap.cost >= best.cost) continue;
        best = gap;
        room_.LookFrom(place);
    }
    return best;
}

// From the beginning on, or behind one of the person's turns.
PlaceFinder::Gap PlaceFinder::FindGap(const PartialSchedule::Use& use, Time span, int person) {
    // Slides a window along the line: the turns from first up to end are those who would have to
    // go, and gap.cost is their sum. With fixed turns at 0 to 4 for 3 and at 6 to 10 for 2, an
    // item of length 5 costs 3 at 0, then 2 at 4, and nothing at 10.
    const std::vector<int>& line = schedule_.Line(person);
    const auto costOf = [&](auto next) {
        const PartialSchedule::Turn& turn = schedule_.Turns()[*next];
        return use.isAlone || turn.isAlone ? prices_.Of(turn.item) : 0;
    };
    auto first = schedule_.FirstBehind(person, between_.first + use.begin);
    auto end = first; // of those who would have to go
    Gap best{between_.first, Prices::impossible};
    work_ += 3;
    for (Gap gap{between_.first, 0}; gap.start <= between_.last; ++first, ++work_) {
        const Time begins = gap.start + use.begin, ends = gap.start + span + use.end;
        for (; end != line.end() && schedule_.IsRival(*end, begins, ends); ++end) gap.cost += costOf(end);
        // A window without turns costs nothing and returns here, so first still points to a turn
        // below, even near the end of the line. The limit of 1 also forgives what is left over
        // from subtracting.
        if (gap.cost < 1) return {gap.start, 0}; // nobody costs less
        if (gap.cost < best.cost) best = gap;
        gap.start = schedule_.EarlyEnd(*first) - use.begin;
        gap.cost -= costOf(first);
    }
    return best;
}

// ---- other times

// Where its neighbours can't all stay. Those that it can't leave for long would have to follow it one by one.
int PlaceFinder::CountOtherTries(int item) const {
    constexpr int many = 20, few = 4;
    const Range widest = WidestRange(ItemAt(item));
    const bool isTried = between_.first <= between_.last && !ItemAt(item).uses.empty();
    // A single possible start needs one try, or none if the gaps have covered it. Without a search
    // between the neighbours, as for items that need nobody, the dice get the most tries.
    if (widest.first == widest.last) return isTried ? 0 : 1;
    if (!isTried) return many;
    return HasLittleRoom(item) && plan_.blocks[ItemAt(item).first].knot < 0 ? few : 1;
}

// Of times, whatever its neighbours do.
bool PlaceFinder::HasLittleChoice(int item) const {
    const Range widest = WidestRange(ItemAt(item));
    return widest.last - widest.first < plan_.blocks[ItemAt(item).first].length;
}

bool PlaceFinder::HasLittleRoom(int item) const { // between its neighbours
    return between_.last - between_.first < plan_.blocks[ItemAt(item).first].length;
}

// Mostly near its neighbours, if these leave it little room: then fewer of them have to go.
PlaceFinder::Range PlaceFinder::AnyRange(int item) {
    constexpr double farthest = 4; // in lengths of the item
    const Range widest = WidestRange(ItemAt(item));
    if (!HasLittleRoom(item) || dice_.Below(5) == 0) return widest;
    // Up to four lengths on either side: with a length of 10 and a draw of 500, this is 20, so 100
    // to 105 becomes 80 to 125. The neighbours' range may be crossed, hence the minmax.
    const Time away = Time(farthest * double(plan_.blocks[ItemAt(item).first].length) * dice_.Below(1000) / 1000);
    const auto [first, last] = std::minmax(between_.first, between_.last);
    return {std::clamp(first - away, widest.first, widest.last), std::clamp(last + away, widest.first, widest.last)};
}

PlaceFinder::Time PlaceFinder::AnyStart(int number) {
    const PartialSchedule::Item& item = ItemAt(number);
    const Range range = AnyRange(number);
    // Once in 20 times an end of the range is taken, even where there is more to choose from.
    if (range.first >= range.last || dice_.Below(20) == 0) return dice_.Below(2) ? range.first : range.last;
    if (!item.takers.empty() && (item.uses.empty() || dice_.Below(4) == 0)) {
        const PartialSchedule::Taker& taker = schedule_.Takers()[item.takers[dice_.Below(int(item.takers.size()))]];
        if (taker.stock >= 0) return StartBehindSupply(taker, range);
    }
    return item.uses.empty() ? range.first : StartBeside(item.uses[dice_.Below(int(item.uses.size()))], range);
}

PlaceFinder::Time PlaceFinder::StartBehindSupply(const PartialSchedule::Taker& taker, Range range) {
    const std::vector<ProjectPlan::Supply>& supplies = schedule_.Stocks()[taker.stock].supplies;
    // The taking then falls just on the supply: one at 50 and a delay of 8 give a start of 42.
    return std::clamp(supplies[dice_.Below(int(supplies.size()))].time - taker.delay, range.first, range.last);
}

// When something ends or begins that somebody in the group does.
PlaceFinder::Time PlaceFinder::StartBeside(const PartialSchedule::Use& use, Range range) {
    const std::vector<int>& group = schedule_.Group(use);
    if (group.empty()) return range.first;
    const std::size_t place = std::size_t(dice_.Below(int(group.size())));
    room_.LookFrom(place);
    const std::vector<int>& line = schedule_.Line(group[place]);
    // Both searches rely on the line being in order of time. They leave the turns that end at or
    // behind the first possible begin and begin before the last one.
    const auto from = std::lower_bound(line.begin(), line.end(), range.first + use.begin,
                                       [this](int turn, Time time) { return schedule_.EarlyEnd(turn) < time; });
    const auto to = std::lower_bound(from, line.end(), range.last + use.begin,
                                     [this](int turn, Time time) { return schedule_.EarlyBegin(turn) < time; });
    if (from == to) return range.first;
    const int turn = from[dice_.Below(int(to - from))];
    const Time time = dice_.Below(2) ? schedule_.EarlyEnd(turn) : schedule_.EarlyBegin(turn);
    // A turn can reach over an edge of the range, so its begin or end may lie outside.
    return std::clamp(time - use.begin, range.first, range.last);
}
