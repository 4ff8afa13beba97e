/*
 * Prices places for one item, start by start, and keeps the cheapest. Begin names the item, calls
 * of Try follow, and LetHandOver may then improve on the best of them. A trial gathers what has to
 * make room in three steps: neighbours by their lags, rivals of the people, and last the takers of
 * stocks, since what the item takes is worked out with its people. It ends early once it is no
 * cheaper than the best. The schedule is only read: the result says who works, what goes out and
 * which turns change hands.
 */
#include "scheduler/engine/plan/RoomMaker.h"

#include <algorithm>

namespace {

constexpr int farthest = 10; // blocks that nobody works on only pass on what is wanted of them

} // namespace

// Handover asks for prices through this function, so an item that makes room already costs nothing
// more there.
RoomMaker::RoomMaker(const ProjectPlan& plan, const PartialSchedule& schedule, const Prices& prices, Dice& dice)
    : plan_(plan), schedule_(schedule), prices_(prices), dice_(dice), handover_(schedule, [this](int item) {
          return IsOut(item) ? 0 : prices_.Of(item);
      }) {
    for (const ProjectPlan::Person& person : plan.people) areDifferent_ |= !person.takings.empty();
}

// A trial has to be strictly cheaper to count, so the best cost stays impossible when none
// succeeds. The people and lists in it may then still be those of an earlier item.
void RoomMaker::Begin(int item, bool squeezes) {
    best_.item = item;
    best_.cost = Prices::impossible;
    squeezes_ = squeezes;
}

void RoomMaker::Try(Time start) {
    const PartialSchedule::Item& item = ItemAt(best_.item);
    work_ += 5;
    place_.item = best_.item;
    place_.cost = 0;
    place_.start = start;
    place_.people.clear();
    place_.out.clear();
    place_.handed.clear();
    passedOn_ = 0;
    // The ends of a parent keep the distance they have now: with early starts 10 and 30, a trial
    // at 15 puts the last block at 35.
    const Time last = start + schedule_.Early(item.last) - schedule_.Early(item.first);
    if (item.first == item.last) {
        schedule_.ForEachBefore(item.first, [&](int before, Time lag, int) { BeginBy(before, start - lag); });
        schedule_.ForEachAfter(item.first, [&](int after, Time lag, int) { WaitUntil(after, start + lag); });
    } else {
        // A single block asks its neighbours, each with its own lag. A parent asks its first
        // block, from both sides, to begin just then.
        BeginBy(item.first, start);
        WaitUntil(item.first, start);
    }
    for (const PartialSchedule::Use& use : item.uses) {
        if (place_.cost >= best_.cost) return;
        ChoosePeople(use, start + use.begin, last + use.end);
    }
    if (place_.cost >= best_.cost) return; // perhaps there weren't enough people
    FreeStocks();
    // Swapped, not copied: the old best leaves its lists for the next trial to fill.
    if (place_.cost < best_.cost) std::swap(place_, best_);
}

bool RoomMaker::IsOut(int item) const {
    return std::find(place_.out.begin(), place_.out.end(), item) != place_.out.end();
}

// An item is paid for once, however many reasons there are for it to go.
void RoomMaker::Remove(int item) {
    if (IsOut(item)) return;
    place_.out.push_back(item);
    place_.cost += prices_.Of(item);
}

// Two parents that need the same may both stay, if their sub-jobs can come closer together.
void RoomMaker::MeetRival(int item) {
    // The rival stays where it is. The 1 is far below the price of an item, but lets the place
    // with fewer such rivals win.
    if (schedule_.IsHold(item) && schedule_.IsHold(place_.item) && squeezes_)
        place_.cost += 1;
    else
        Remove(item);
}

// Each has many neighbours, which have many, too: some are enough, and none when the place is too dear already.
bool RoomMaker::PassesOn() {
    // Counted over the whole trial, in both directions. Behind this limit, what is in the way goes
    // unnoticed and isn't paid for.
    constexpr int most = 100;
    ++work_;
    return place_.cost < best_.cost && ++passedOn_ <= most;
}

// Who can't, makes room.
void RoomMaker::BeginBy(int block, Time latest, int depth) {
    // A block's number is used as that of its item, too. One that can begin early enough already
    // asks nothing of others.
    if (schedule_.Early(block) <= latest || depth > farthest) return;
    if (!ItemAt(block).IsFree()) return Remove(block);
    // The cost is enough to end this: PassesOn refuses then, as no best costs more than
    // impossible.
    if (plan_.blocks[block].earliest > latest) place_.cost = Prices::impossible;
    if (!PassesOn()) return;
    // With a latest start of 40 and a lag of 5, the block before has to begin by 35. A lag that
    // comes with an item isn't passed on: that item goes out if it is in the way.
    schedule_.ForEachBefore(block, [&](int before, Time lag, int item) {
        if (item < 0)
            BeginBy(before, latest - lag, depth + 1);
        else if (schedule_.Early(before) + lag > latest)
            Remove(item);
    });
}

// Likewise. What begins before the new item now would come both before and behind it.
void RoomMaker::WaitUntil(int block, Time earliest, int depth) {
    // This holds even where there is room behind: with a start of 10 and 15 wanted, a block that
    // could wait until 20 but now begins at 8 isn't left as it is.
    const bool isBefore = schedule_.Early(block) < place_.start && place_.start <= earliest;
    if ((schedule_.Late(block) >= earliest && !isBefore) || depth > farthest) return;
    if (!ItemAt(block).IsFree()) return Remove(block);
    if (schedule_.Latest(block) < earliest) place_.cost = Prices::impossible;
    if (!PassesOn()) return;
    schedule_.ForEachAfter(block, [&](int after, Time lag, int item) {
        if (item < 0)
            WaitUntil(after, earliest + lag, depth + 1);
        else if (schedule_.Late(after) - lag < earliest)
            Remove(item);
    });
}

// ---- who

void RoomMaker::ChoosePeople(const PartialSchedule::Use& use, Time begin, Time end) {
    // People are added use by use, in the order of the uses. IsChosen and LetHandOver find out by
    // that order who does what.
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
            place_.cost = Prices::impossible;
            return;
        }
        // Without a new rating, whoever is chosen has to leave the list, or the same person could
        // be chosen twice.
        const auto cheapest = std::min_element(candidates_.begin(), candidates_.end());
        take(cheapest->person);
        *cheapest = candidates_.back();
        candidates_.pop_back();
    }
}

void RoomMaker::RatePeople(const PartialSchedule::Use& use, Time begin, Time end) {
    constexpr double little = 1e-6;
    constexpr std::size_t enough = 10; // of a large group
    const std::vector<int>& group = schedule_.Group(use);
    // With a schedule to follow, the whole group is rated: whoever did it before may stand
    // anywhere in it.
    const std::size_t most = followed_ ? group.size() : use.count + enough;
    int free = 0;
    candidates_.clear();
    for (std::size_t nth = 0; nth < group.size() && candidates_.size() < most; ++nth) {
        const std::size_t i = (beside_ + nth) % group.size();
        work_ += 3;
        if (IsChosen(group[i], use)) continue;
        // At most about 0.001, to choose at random among equals. A rival that isn't out yet costs
        // at least 6, so a cost below 1 means that nobody has to make room.
        double cost = little * dice_.Below(1000);
        schedule_.ForEachRival(group[i], begin, end, use.isAlone,
                               [&](int item) { cost += IsOut(item) ? 0 : prices_.Of(item); });
        if (followed_) cost += CostToFollow(use, i, begin, end);
        candidates_.push_back({cost, group[i]});
        if (cost < 1 && ++free == use.count && !followed_) return; // nobody costs less
    }
}

// Whoever did it before comes first, then whoever is free: others could still come later, but then no longer follow.
double RoomMaker::CostToFollow(const PartialSchedule::Use& use, std::size_t place, Time begin, Time end) const {
    // Choices count from 1 within the group. The bonus decides only among people who are nearly
    // free: with a rival at 6, whoever did it before costs 5, and somebody free wins with 0.
    if (use.firstChoice >= 0) {
        const int* chosen = &(*followed_)[use.firstChoice];
        if (std::find(chosen, chosen + use.count, int(place) + 1) != chosen + use.count) return -1;
    }
    const int person = schedule_.Group(use)[place];
    const auto next = schedule_.FirstBehind(person, begin);
    const bool isFree = next == schedule_.Line(person).end() || schedule_.EarlyBegin(*next) >= end ||
                        (!use.isAlone && !schedule_.Turns()[*next].isAlone);
    return isFree ? 0 : 0.5;
}

// For something else in the same item, at the same time.
bool RoomMaker::IsChosen(int person, const PartialSchedule::Use& use) const {
    // Goes through the chosen people along with the uses they were chosen for; the list ends
    // within the use that is being filled.
    std::size_t next = 0;
    for (const PartialSchedule::Use& other : ItemAt(place_.item).uses) {
        // Uses from 0 to 10 and from 10 to 20 may have the same person. Those with the same begin
        // may not, so a use also excludes its own people.
        const bool isApart = other.begin != use.begin && (other.end <= use.begin || use.end <= other.begin);
        for (int i = 0; i < other.count && next < place_.people.size(); ++i)
            if (place_.people[next++] == person && !isApart) return true;
    }
    return false;
}

// But not where it matters to a stock who does it.
void RoomMaker::LetHandOver() {
    const PartialSchedule::Item& item = ItemAt(best_.item);
    if (areDifferent_ || item.turns == 0 || item.first != item.last || best_.cost >= Prices::impossible) return;
    const PartialSchedule::Turn* turns = &schedule_.Turns()[item.firstTurn];
    // One turn is drawn, and the others keep their people. The cost is counted anew, beginning
    // with the rivals of those others.
    const int asked = dice_.Below(item.turns);
    place_ = best_;
    place_.cost = 0;
    place_.out.clear();
    for (int i = 0; i < item.turns; ++i)
        if (i != asked)
            schedule_.ForEachRival(best_.people[i], best_.start + turns[i].begin, best_.start + turns[i].end,
                                   turns[i].isAlone, [this](int rival) { Remove(rival); });
    // TakeOver puts somebody back at this very position, as people and turns are matched by their
    // order.
    place_.people.erase(place_.people.begin() + asked);
    // The -1 marks the task of the new item, which has no turn in the schedule yet.
    const Handover::Task task{-1, turns[asked].group, best_.start + turns[asked].begin, best_.start + turns[asked].end,
                              Prices::impossible};
    // Sharing may only cost what is left below the best. If it fails, the best is untouched, as
    // only the tried place was changed.
    if (!handover_.Share(task, place_.people, best_.cost - place_.cost)) return;
    TakeOver(asked);
    FreeStocks();
    // Items that went out, perhaps only now for a stock, have no turns left to hand over.
    std::erase_if(place_.handed, [this](const auto& turn) { return IsOut(schedule_.Turns()[turn.first].item); });
    if (place_.cost < best_.cost) std::swap(place_, best_);
}

// As the tasks were shared out.
void RoomMaker::TakeOver(int asked) {
    // A task that nobody takes costs its whole item, and one that stays with its person needs no
    // entry.
    for (const Handover::Task& task : handover_.Tasks())
        if (task.turn < 0)
            place_.people.insert(place_.people.begin() + asked, task.person);
        else if (task.person < 0)
            Remove(schedule_.Turns()[task.turn].item);
        else if (task.person != schedule_.Turns()[task.turn].person)
            place_.handed.push_back({task.turn, task.person});
}

// ---- stocks

void RoomMaker::FreeStocks() {
    takers_.clear();
    for (const int taker : ItemAt(place_.item).takers) takers_.push_back(schedule_.TakerFor(taker, place_));
    // FreeStock counts all takers of a stock together, so each stock may come up only once.
    for (std::size_t i = 0; i < takers_.size(); ++i) {
        const auto isSame = [&](const PartialSchedule::Taker& taker) { return taker.stock == takers_[i].stock; };
        if (takers_[i].stock >= 0 && std::none_of(takers_.begin(), takers_.begin() + std::ptrdiff_t(i), isSame))
            FreeStock(takers_[i].stock);
    }
}

// Others make room until there is enough from that time on.
void RoomMaker::FreeStock(int stock) {
    constexpr double rounding = 1e-9;
    // Sums of fractions aren't exact: with 1000 supplied in all, a lack of up to 0.000001 is let
    // pass.
    const double slack = rounding * std::max(1.0, schedule_.Stocks()[stock].supplies.back().quantity);
    const std::size_t first = FindSpare(stock);
    const auto isShort = [&](double spare) { return spare < -slack; };
    const auto findShort = [&] { return std::find_if(spare_.begin() + std::ptrdiff_t(first), spare_.end(), isShort); };
    if (findShort() == spare_.end()) return;
    // What already makes room gives back first, as that costs nothing more.
    for (const int item : place_.out) GiveBack(stock, item);
    // Each round takes out one more item, so this ends: nothing is lacking, no taker is found, or
    // the place is too dear.
    for (auto lacking = findShort(); lacking != spare_.end(); lacking = findShort()) {
        const int cheapest = FindTaker(stock, int(lacking - spare_.begin()));
        if (cheapest < 0 || place_.cost >= best_.cost) {
            place_.cost = Prices::impossible;
            return;
        }
        Remove(cheapest);
        GiveBack(stock, cheapest);
    }
}

// Answers the first supply that the item takes behind.
std::size_t RoomMaker::FindSpare(int stock) {
    // A copy, so trials don't disturb each other. If 5, 5 and 8 are left and the item takes 6 from
    // the second supply on, that makes 5, -1 and 2.
    spare_ = schedule_.Stocks()[stock].left;
    std::size_t first = spare_.size();
    for (const PartialSchedule::Taker& taker : takers_) {
        if (taker.stock != stock) continue;
        const std::size_t supply = std::size_t(schedule_.SupplyFor(taker, place_.start));
        for (std::size_t i = supply; i < spare_.size(); ++i) spare_[i] -= schedule_.AmountBy(taker, place_.start, i);
        first = std::min(first, supply);
    }
    return first;
}

void RoomMaker::GiveBack(int stock, int item) {
    // A taker with a negative supply has no position in the list, and gives nothing back.
    for (const int i : ItemAt(item).takers)
        if (const PartialSchedule::Taker& taker = schedule_.Takers()[i]; taker.stock == stock && taker.supply >= 0)
            for (std::size_t s = std::size_t(taker.supply); s < spare_.size(); ++s)
                spare_[s] += schedule_.AmountBy(taker, taker.from, s);
}

// The cheapest one of some items that take from the stock before that supply ends; -1: none was found.
int RoomMaker::FindTaker(int stock, int supply) {
    // Drawn at random, perhaps twice the same, so long lists cost no more work. Takers can be
    // missed, and the place is given up if none turns up.
    constexpr int tries = 20;
    const std::vector<int>& takers = schedule_.Stocks()[stock].takers;
    int cheapest = -1;
    work_ += tries;
    for (int i = 0; i < tries; ++i) {
        const PartialSchedule::Taker& one = schedule_.Takers()[takers[dice_.Below(int(takers.size()))]];
        // Who takes only from a later supply on would give nothing back for this one.
        const bool takesBefore = one.stock == stock && one.supply >= 0 && one.supply <= supply && !IsOut(one.item);
        if (takesBefore && (cheapest < 0 || prices_.Of(one.item) < prices_.Of(cheapest))) cheapest = one.item;
    }
    return cheapest;
}
