/*
 * Keeps a plan in which only some items are placed, and works out how early and how late each
 * block can start. Blocks and holds are items, and their turns stand in lines, one for each person
 * or part of a crew. Put, TakeOut and HandOver change lines and only note which units to look at
 * again; Settle and SettleLate then bring the early and late starts up to date. If Settle finds a
 * block too late, it puts the early starts back and leaves in reasons_ the blocks that stand in
 * the way.
 */
#include "scheduler/engine/plan/PartialSchedule.h"

#include <numeric>

namespace {

// A large crew is counted in parts, and its needs are rounded up: what fits in here fits in truth.
int partOf(int capacity) {
    constexpr int mostParts = 60;
    // A crew of 59 is counted in parts of 1 and gets 59 lines, one of 150 in parts of 3 (150 / 60
    // + 1) and gets 50. So there are fewer than 60 lines however large the crew is.
    return capacity / mostParts + 1;
}

} // namespace

int PartialSchedule::Queue::Next() {
    if (next_ == units_.size()) {
        units_.clear();
        next_ = 0;
        return -1;
    }
    // Marked as out before it is handed over, so that a unit can be queued again while its own
    // change is still being passed on.
    isIn_[units_[next_]] = 0;
    return units_[next_++];
}

// ---- the plan as items

bool PartialSchedule::Knows(const ProjectPlan& plan) {
    const auto isEmpty = [&](int block) {
        return plan.blocks[block].people.empty() && plan.blocks[block].crews.empty() &&
               plan.blocks[block].stocks.empty();
    };
    // The constructor doesn't ask this itself, so it has to be asked before. Holds are known only
    // if the blocks at both their ends need nothing of their own.
    return !plan.isRefilled && std::all_of(plan.blocks.begin(), plan.blocks.end(), [](const ProjectPlan::Block& block) {
        return block.teams.empty();
    }) && std::all_of(plan.holds.begin(), plan.holds.end(), [&](const ProjectPlan::Hold& hold) {
        return isEmpty(hold.first) && isEmpty(hold.last);
    });
}

PartialSchedule::PartialSchedule(const ProjectPlan& plan)
    : plan_(plan), groups_(plan.groups), lines_(plan.people.size()) {
    for (const int capacity : plan.crews) {
        groups_.emplace_back(capacity / partOf(capacity));
        std::iota(groups_.back().begin(), groups_.back().end(), int(lines_.size()));
        lines_.resize(lines_.size() + groups_.back().size());
    }
    for (const auto& supplies : plan.stocks) stocks_.push_back({supplies, {}, {}});
    const std::vector<char> isShared = FindShared();
    // Blocks go in first and in their order, so that items_[b] is block b. Much below counts on
    // that; holds follow behind.
    for (int b = 0; b < int(plan.blocks.size()); ++b) {
        AddItem(b, b, plan.blocks[b].people, plan.blocks[b].crews, isShared);
        AddTakers(b);
        AddTakersOfPeople(b);
    }
    for (const ProjectPlan::Hold& hold : plan.holds) AddItem(hold.first, hold.last, hold.people, hold.crews, isShared);
    FindUnits();
}

// By group: whether its people never need to be alone with what they do. Nobody waits for them.
std::vector<char> PartialSchedule::FindShared() const {
    // One exclusive use marks a person in all groups, since whoever else wants them has to keep
    // clear of it. One marked person is enough to give a whole group turns.
    std::vector<char> isAlone(plan_.people.size()), isShared;
    const auto note = [&](const std::vector<ProjectPlan::PeopleUse>& uses) {
        for (const ProjectPlan::PeopleUse& use : uses)
            for (const int person : plan_.groups[use.group]) isAlone[person] |= use.exclusive;
    };
    for (const ProjectPlan::Block& block : plan_.blocks) note(block.people);
    for (const ProjectPlan::Hold& hold : plan_.holds) note(hold.people);
    for (std::size_t i = 0; i < isAlone.size(); ++i) isAlone[i] |= !plan_.people[i].takings.empty(); // who is it?
    for (const std::vector<int>& group : plan_.groups)
        isShared.push_back(std::none_of(group.begin(), group.end(), [&](int person) { return isAlone[person]; }));
    return isShared;
}

void PartialSchedule::AddItem(int first, int last, const std::vector<ProjectPlan::PeopleUse>& people,
                              const std::vector<ProjectPlan::CrewUse>& crews, const std::vector<char>& isShared) {
    // The turns of an item lie in one run from firstTurn on, in the order of its uses. Put and
    // TakerFor find the person for a turn by its place in that run.
    Item item{first, last, {}, int(turns_.size()), 0, {}};
    for (const ProjectPlan::PeopleUse& use : people)
        if (!isShared[use.group])
            item.uses.push_back(
                {use.group, use.count, use.delay, use.delay + use.duration, use.firstChoice, use.exclusive});
    for (const ProjectPlan::CrewUse& use : crews) {
        if (first == last && use.duration == 0) continue;
        const int part = partOf(plan_.crews[use.crew]), group = int(plan_.groups.size()) + use.crew;
        // In parts of 3, a need of 7 takes 3 lines. The bound helps those who need nearly all: a
        // crew of 61 has 30 lines in parts of 2, while a need of 61 would come to 31 and never
        // find a place.
        const int count = std::min((use.amount - 1) / part + 1, int(groups_[group].size()));
        item.uses.push_back({group, count, use.delay, use.delay + use.duration, -1, true});
    }
    for (const Use& use : item.uses)
        for (int i = 0; i < use.count; ++i)
            turns_.push_back({int(items_.size()), first, last, use.group, use.begin, use.end, use.isAlone});
    item.turns = int(turns_.size()) - item.firstTurn;
    items_.push_back(std::move(item));
}

// What a block takes from one stock in several ways counts as taken at once.
void PartialSchedule::AddTakers(int block) {
    std::vector<int>& known = items_[block].takers;
    for (const ProjectPlan::StockUse& use : plan_.blocks[block].stocks) {
        const bool isEven = use.taking == ProjectPlan::Taking::evenly;
        const Time delay = use.delay + (use.taking == ProjectPlan::Taking::atFinish ? use.duration : 0);
        // An even use states its amount for each unit of time: 2 over a duration of 5 makes 10 in
        // all, and the 2 is kept as the rate.
        const double amount = use.amount * (isEven ? double(use.duration) : 1);
        const auto same =
            std::find_if(known.begin(), known.end(), [&](int i) { return takers_[i].stock == use.stock; });
        if (same != known.end()) {
            // The sum counts from the earliest moment and without a rate: 2 at delay 0 and 3 at
            // delay 8 become 5 at delay 0. That may ask for stock too soon, but not too late.
            takers_[*same].delay = std::min(takers_[*same].delay, delay);
            takers_[*same].amount += amount;
            takers_[*same].rate = 0;
            continue;
        }
        known.push_back(int(takers_.size()));
        stocks_[use.stock].takers.push_back(int(takers_.size()));
        takers_.push_back({block, use.stock, delay, amount, isEven ? use.amount : 0});
    }
}

// As many as anybody has who may be chosen.
void PartialSchedule::AddTakersOfPeople(int block) {
    // Runs in step with the turns that AddItem made, also over uses that bring no takers, so that
    // each taker gets the right turn.
    int turn = items_[block].firstTurn;
    for (const Use& use : items_[block].uses) {
        std::vector<char> isTaken(use.firstChoice < 0 ? 0 : stocks_.size());
        std::size_t most = 0;
        // For crews this check is a must: their groups hold numbers of lines behind those of the
        // people, which would reach past the end of plan_.people.
        if (use.firstChoice >= 0)
            for (const int person : groups_[use.group]) {
                most = std::max(most, plan_.people[person].takings.size());
                for (const ProjectPlan::StockTaking& taking : plan_.people[person].takings) isTaken[taking.stock] = 1;
            }
        // With 2 turns and people who have 1 or 3 takings, 6 takers are made. Each is listed at
        // all stocks that one of these people may touch, and has stock -1 until Take knows who it
        // is.
        for (int i = 0; i < use.count; ++i, ++turn)
            for (std::size_t nth = 0; nth < most; ++nth) {
                for (std::size_t stock = 0; stock < isTaken.size(); ++stock)
                    if (isTaken[stock]) stocks_[stock].takers.push_back(int(takers_.size()));
                items_[block].takers.push_back(int(takers_.size()));
                takers_.push_back({block, -1, 0, 0, 0, turn, int(nth)});
            }
    }
}

// A unit is settled as a whole: a knot of up to 50 blocks, or a single block. Larger knots are
// split into single blocks; as their circles then run through several units, Settle lets these
// starts move only one way.
void PartialSchedule::FindUnits() {
    constexpr std::size_t largest = 50;
    unitOf_.assign(plan_.blocks.size(), -1);
    for (const int b : plan_.order) {
        if (unitOf_[b] >= 0) continue;
        const int knot = plan_.blocks[b].knot;
        const bool isPart = knot >= 0 && plan_.knots[knot].size() > largest;
        hasLargeCircles_ |= isPart;
        units_.push_back({knot < 0 || isPart ? std::vector<int>{b} : plan_.knots[knot], isPart});
        for (const int one : units_.back().blocks) unitOf_[one] = int(units_.size()) - 1;
    }
}

// Taking such an item out gains nothing: its start has no room, and each use needs its whole group
// anyway. So FindReasons doesn't name it.
bool PartialSchedule::IsFixed(int number) const {
    const Item& item = items_[number];
    return latest_[item.first] <= plan_.blocks[item.first].earliest &&
           std::all_of(item.uses.begin(), item.uses.end(),
                       [this](const Use& use) { return std::size_t(use.count) == Group(use).size(); });
}

// ---- what is placed

bool PartialSchedule::Clear(std::vector<Time> latest) {
    latest_ = std::move(latest);
    // On false only latest_ has been replaced; lines, stocks and starts are still the old ones.
    for (std::size_t b = 0; b < latest_.size(); ++b)
        if (latest_[b] < plan_.blocks[b].earliest) return false;
    early_.assign(latest_.size(), 0);
    late_ = latest_;
    for (std::vector<int>& line : lines_) line.clear();
    for (Turn& turn : turns_) turn.before = turn.after = -1;
    for (Taker& taker : takers_) taker.supply = -1;
    // left[i] is what is still there while supply i is the last to have come. Take lowers all
    // later entries with it.
    for (Stock& stock : stocks_) {
        stock.left.clear();
        for (const ProjectPlan::Supply& supply : stock.supplies) stock.left.push_back(supply.quantity);
    }
    // Items that need nothing are in from the beginning, so that they pass times on without being
    // put anywhere.
    for (Item& item : items_) item.isIn = item.IsFree();
    return Renew();
}

void PartialSchedule::Put(const Place& place) {
    Item& item = items_[place.item];
    item.isIn = true;
    newest_ = place.item;
    newestStart_ = place.start;
    // Has to be set before the turns enter their lines, where their ends are compared. A hold has
    // no start of its own and leaves those of its blocks alone.
    if (item.first == item.last) early_[item.first] = place.start;
    for (int i = 0; i < item.turns; ++i) {
        const int turn = item.firstTurn + i;
        Enter(turn, place.people[i], place.start + turns_[turn].begin);
    }
    for (const int i : item.takers) Take(i, place);
    if (item.first == item.last) { // a good guess
        late_[item.last] = latest_[item.last];
        ForEachAfter(item.last, [&](int after, Time lag, int) {
            late_[item.last] = std::min(late_[item.last], Late(after) - lag);
        });
    }
    // Comes last, when the turns are linked to their new neighbours.
    Ask(item);
}

void PartialSchedule::TakeOut(int number) {
    Item& item = items_[number];
    // Asked before the turns leave, while their neighbours can still be found through the lines.
    Ask(item);
    for (int turn = item.firstTurn; turn < item.firstTurn + item.turns; ++turn) Leave(turn);
    for (const int i : item.takers) GiveBack(takers_[i]);
    item.isIn = false;
    if (newest_ == number) newest_ = -1;
}

void PartialSchedule::HandOver(const std::vector<std::pair<int, int>>& turnsAndPeople) {
    // All leave before any enters: if two people swap turns, neither turn is sorted in beside one
    // that is about to go. The old neighbours are asked here, the new ones at the end.
    for (const auto& [turn, person] : turnsAndPeople) {
        Ask(items_[turns_[turn].item]);
        Leave(turn);
    }
    for (const auto& [turn, person] : turnsAndPeople) Enter(turn, person, EarlyBegin(turn));
    for (const auto& [turn, person] : turnsAndPeople) Ask(items_[turns_[turn].item]);
}

void PartialSchedule::Enter(int turn, int person, Time begin) {
    std::vector<int>& line = lines_[turns_[turn].person = person];
    // Of those that run at the same time, the one that ends first comes first. What a parent holds may come where
    // another one still does: then that has to be done sooner.
    const auto comesBehind = [&](int other) {
        // True: the new turn goes further back. One that is alone and begins at 10 passes one that
        // begins at 8, but stays ahead of another that begins at 10. One that isn't alone stops at
        // the first that is.
        return turns_[turn].isAlone ? EarlyBegin(other) < begin
                                    : !turns_[other].isAlone && EarlyEnd(other) < EarlyEnd(turn);
    };
    auto next = FirstBehind(person, begin);
    while (next != line.end() && comesBehind(*next)) ++next;
    const auto at = line.insert(next, turn);
    // The two calls also replace the old link between the neighbours; -1 stands for an end of the
    // line.
    Join(at == line.begin() ? -1 : at[-1], turn);
    Join(turn, at + 1 == line.end() ? -1 : at[1]);
}

void PartialSchedule::Leave(int turn) {
    std::vector<int>& line = lines_[turns_[turn].person];
    // The turn has to stand in this line: erase must not be given the end.
    line.erase(std::find(line.begin(), line.end(), turn));
    Join(turns_[turn].before, turns_[turn].after);
    turns_[turn].before = turns_[turn].after = -1;
}

void PartialSchedule::Join(int before, int after) {
    if (before >= 0) turns_[before].after = after;
    if (after >= 0) turns_[after].before = before;
}

PartialSchedule::Taker PartialSchedule::TakerFor(int number, const Place& place) const {
    // Works on a copy, so that a place can be looked at without booking anything. What the block
    // itself takes is ready as it is; the rest depends on who has the turn.
    Taker taker = takers_[number];
    if (taker.turn < 0) return taker;
    const int person = place.people[std::size_t(taker.turn - items_[taker.item].firstTurn)];
    const std::vector<ProjectPlan::StockTaking>& takings = plan_.people[person].takings;
    // Stays -1 if this person has fewer takings, and then Take and GiveBack pass the taker over.
    taker.stock = -1;
    if (std::size_t(taker.nth) >= takings.size()) return taker;
    const auto& [stock, amount, taking] = takings[std::size_t(taker.nth)];
    const Turn& turn = turns_[taker.turn];
    const bool isEven = taking == ProjectPlan::Taking::evenly;
    taker.stock = stock;
    taker.delay = taking == ProjectPlan::Taking::atFinish ? turn.end : turn.begin;
    taker.amount = amount * (isEven ? double(turn.end - turn.begin) : 1);
    taker.rate = isEven ? amount : 0;
    return taker;
}

int PartialSchedule::SupplyFor(const Taker& taker, Time start) const {
    const std::vector<ProjectPlan::Supply>& supplies = stocks_[taker.stock].supplies;
    // Finds the last supply that has come when the taking begins. With supplies at 0, 10 and 20, a
    // taking at 10 gives 1 and one at 25 gives 2. The first is left out of the search, so that
    // anything before it gives 0 too. Supplies have to be sorted, and there must be at least one.
    const auto next = std::upper_bound(supplies.begin() + 1, supplies.end(), start + taker.delay,
                                       [](Time time, const ProjectPlan::Supply& supply) { return time < supply.time; });
    return int(next - supplies.begin()) - 1;
}

double PartialSchedule::AmountBy(const Taker& taker, Time start, std::size_t supply) const {
    const std::vector<ProjectPlan::Supply>& supplies = stocks_[taker.stock].supplies;
    if (taker.rate == 0 || supply + 1 == supplies.size()) return taker.amount;
    // At a rate of 2 from time 3 on, with the next supply at 8, 10 are gone by then, even if 20
    // are taken in the end.
    return std::min(taker.amount, taker.rate * double(supplies[supply + 1].time - start - taker.delay));
}

// What is taken evenly up to the next supply is known only for this start, or a later one.
void PartialSchedule::Take(int number, const Place& place) {
    Taker& taker = takers_[number] = TakerFor(number, place);
    if (taker.stock < 0) return;
    Stock& stock = stocks_[taker.stock];
    taker.supply = SupplyFor(taker, place.start);
    // The earliest start for which this booking holds: with the supply at 10 and a delay of 2 it
    // is 8, even if the place is at 9. StartAlone keeps the block from going before it.
    taker.from = taker.supply > 0 ? stock.supplies[taker.supply].time - taker.delay : -ProjectPlan::never;
    // An earlier start would take more before the next supply than is booked, a later one only
    // less.
    if (taker.rate > 0 && std::size_t(taker.supply) + 1 < stock.left.size()) taker.from = place.start;
    for (std::size_t i = std::size_t(taker.supply); i < stock.left.size(); ++i)
        stock.left[i] -= AmountBy(taker, taker.from, i);
}

void PartialSchedule::GiveBack(Taker& taker) {
    if (taker.stock < 0) return;
    std::vector<double>& left = stocks_[taker.stock].left;
    // Counts from the same start as Take did, not from where the block is now, so that just what
    // was booked comes back.
    for (std::size_t i = std::size_t(taker.supply); i < left.size(); ++i) left[i] += AmountBy(taker, taker.from, i);
    taker.supply = -1;
}

// ---- when

// The item and its neighbours may have to come at other times.
void PartialSchedule::Ask(const Item& item) {
    // Early starts act on those behind and late ones on those before, so each neighbour is queued
    // only on the side where this item has a say.
    toEarly_.Add(unitOf_[item.first]);
    toLate_.Add(unitOf_[item.last]);
    ForEachAfter(item.last, [this](int after, Time, int) { toEarly_.Add(unitOf_[after]); });
    ForEachBefore(item.first, [this](int before, Time, int) { toLate_.Add(unitOf_[before]); });
}

bool PartialSchedule::Settle() {
    const int late = Settle(Side::early);
    if (late < 0) {
        newest_ = -1;
        return true;
    }
    // Has to come before the undoing, as it reads the starts that failed. Moves are undone from
    // the last to the first, so that a block moved several times gets its oldest start back.
    FindReasons(late);
    for (; !moved_.empty(); moved_.pop_back()) early_[moved_.back().first] = moved_.back().second;
    // The failed run has emptied the queue, so what hangs on the newest item is queued anew.
    if (newest_ >= 0) Ask(items_[newest_]);
    return false;
}

void PartialSchedule::SettleLate() { Settle(Side::late); }

// Each unit comes behind those that it waits for. Whoever has been asked before would be out of this order: then
// changes would run along a busy machine's line again and again.
bool PartialSchedule::Renew() {
    for (Queue* queue : {&toEarly_, &toLate_}) queue->Reset(units_.size());
    std::vector<int> order(plan_.blocks.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [this](int a, int b) { return early_[a] < early_[b]; });
    for (const int b : order) {
        // Falls back to what the block demands by itself; Settle then lets the others push it up
        // again.
        early_[b] = StartAlone(Side::early, b);
        toEarly_.Add(unitOf_[b]);
    }
    if (!Settle()) return false;
    for (auto b = order.rbegin(); b != order.rend(); ++b) {
        late_[*b] = StartAlone(Side::late, *b);
        toLate_.Add(unitOf_[*b]);
    }
    SettleLate();
    return true;
}

PartialSchedule::Time PartialSchedule::StartAlone(Side side, int block) const {
    if (side == Side::late) return latest_[block];
    Time earliest = plan_.blocks[block].earliest;
    // Only booked takers have a supply, so those of items that are out don't count.
    for (const int i : items_[block].takers)
        if (takers_[i].supply >= 0) earliest = std::max(earliest, takers_[i].from);
    return earliest;
}

// Answers a block that would be late; -1: there is none.
int PartialSchedule::Settle(Side side) {
    // Where blocks wait for each other in circles, changes may run round without an end: from some time on, only those
    // count that make starts worse. If these don't end either, the newest item makes some push each other for ever.
    const std::size_t many = 10 * units_.size(), some = plan_.knots.empty() ? many : 300;
    // With knots, 200 units and a newest item, starts may move both ways for 300 steps, and the
    // run is given up after 300 + 2000. Without a newest item it may go on for 300 + 200000.
    const std::size_t most = some + (newest_ >= 0 ? many : 100 * many);
    Queue& open = side == Side::early ? toEarly_ : toLate_;
    const std::vector<Time>& starts = side == Side::early ? early_ : late_;
    std::size_t settled = 0;
    int late = -1;
    moved_.clear();
    for (int u = open.Next(); u >= 0; u = open.Next()) {
        // After a failure the queue is only drained, so that no unit stays marked as queued.
        if (late >= 0) continue;
        const std::size_t first = moved_.size();
        ++settled;
        const bool onlyWorse = units_[u].isPart || settled > some;
        late = settled > most ? units_[u].blocks[0] : SettleUnit(side, u, onlyWorse);
        const auto ask = [&](int other, Time, int) {
            if (unitOf_[other] != u) open.Add(unitOf_[other]);
        };
        for (std::size_t i = first; i < moved_.size(); ++i) {
            const auto [block, before] = moved_[i];
            // A start that comes out the same wakes nobody, and so the run dies down.
            if (starts[block] == before) continue;
            if (side == Side::early)
                ForEachAfter(block, ask);
            else
                ForEachBefore(block, ask);
        }
    }
    return late;
}

// First what others say, whose starts stay where they are; then what the unit's own blocks do to each other.
int PartialSchedule::SettleUnit(Side side, int unit, bool onlyWorse) {
    const std::vector<int>& blocks = units_[unit].blocks;
    pushes_.clear();
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        const int b = side == Side::early ? blocks[i] : blocks[blocks.size() - 1 - i];
        if (!items_[b].isIn) continue;
        Time& start = (side == Side::early ? early_ : late_)[b];
        // Noted before anything changes the start, PushInside included, so that Settle can compare
        // and undo.
        moved_.push_back({b, start});
        start = StartAmongOthers(side, b, onlyWorse);
        work_ += 3;
        if (side == Side::early && IsLate(b)) return b;
    }
    return PushInside(side, blocks.size());
}

// Notes what others of the same unit do to it. Who works for the block twice keeps it from moving back.
PartialSchedule::Time PartialSchedule::StartAmongOthers(Side side, int block, bool onlyWorse) {
    Time start = StartAlone(side, block);
    if (side == Side::early) {
        // In a circle the start can then only rise, until it comes to rest or is too late.
        if (onlyWorse) start = std::max(start, early_[block]);
        ForEachBefore(block, [&](int before, Time lag, int) {
            // The start of the other may still change while this unit is settled, so the push is
            // kept for PushInside.
            if (before != block && unitOf_[before] == unitOf_[block])
                pushes_.push_back({before, block, lag});
            else
                start = std::max(start, early_[before] + lag);
        });
    } else {
        if (onlyWorse) start = std::min(start, late_[block]);
        ForEachAfter(block, [&](int after, Time lag, int) {
            if (after != block && unitOf_[after] == unitOf_[block])
                pushes_.push_back({block, after, lag});
            else
                start = std::min(start, Late(after) - lag);
        });
    }
    return start;
}

// Until nothing moves any more.
int PartialSchedule::PushInside(Side side, std::size_t blocks) {
    bool isMoving = !pushes_.empty();
    for (std::size_t round = 0; isMoving; ++round) {
        // Among n blocks a push is passed on at most n - 1 times unless it runs in a circle.
        // Whatever still moves after that would go on without end, and any block of the unit will
        // do as the answer.
        if (round > blocks) return pushes_[0].after; // they push each other for ever
        isMoving = false;
        for (const Push& push : pushes_) {
            if (!Apply(side, push)) continue;
            if (side == Side::early && IsLate(push.after)) return push.after;
            isMoving = true;
        }
        work_ += long(pushes_.size()) / 4;
    }
    return -1;
}

// True: one of the two has moved.
bool PartialSchedule::Apply(Side side, const Push& push) {
    // Starts move only one way here, later on the early side and earlier on the late side;
    // otherwise the rounds need not come to rest.
    if (side == Side::early) {
        const Time start = early_[push.before] + push.lag;
        if (start <= early_[push.after]) return false;
        early_[push.after] = start;
    } else {
        const Time start = Late(push.after) - push.lag;
        if (start >= late_[push.before]) return false;
        late_[push.before] = start;
    }
    return true;
}

bool PartialSchedule::IsLate(int block) const {
    const bool isNewest = newest_ >= 0 && block == items_[newest_].first; // it never ends to push itself
    // Put at 40 and pushed to 41, the newest item's block counts as late even if it may start up
    // to 60. So a place is refused rather than moved back.
    return early_[block] > latest_[block] || (isNewest && early_[block] > newestStart_);
}

// Who makes the block come so late, except for the newest item: whoever of them went, it would come earlier.
void PartialSchedule::FindReasons(int block) {
    constexpr int farthest = 100;
    reasons_.clear();
    // Follows one chain back from the late block. The bound also ends a walk through a circle in
    // which there is nobody to note.
    for (int steps = 0; steps < farthest && block >= 0; ++steps) {
        const Item& item = items_[block];
        // Blocks that fail this test are not noted, but the chain still leads on through them.
        if (item.isIn && !item.IsFree() && block != newest_ && !IsFixed(block)) {
            if (std::find(reasons_.begin(), reasons_.end(), block) != reasons_.end()) return;
            reasons_.push_back(block);
        }
        Time latest = -ProjectPlan::never;
        int reason = -1;
        ForEachBefore(block, [&](int before, Time lag, int) {
            // The strongest push decides, not the latest start: 4 with a lag of 3 beats 6 with
            // none. Among equals the first one stays.
            if (early_[before] + lag <= latest) return;
            latest = early_[before] + lag;
            reason = before;
        });
        block = reason;
    }
}
