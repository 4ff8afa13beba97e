#pragma once

#include "scheduler/engine/plan/ProjectPlan.h"

#include <algorithm>
#include <utility>

// A schedule of some of a plan's blocks. It says who does them, and in which order, but not quite when: each block may
// begin anywhere between the earliest and the latest start that the others leave it, and gives way when somebody comes
// before it.
//
// What a parent holds is placed like a block. The members of a crew are people, too, whom nobody knows by name. Blocks
// that need nobody are always in.
class PartialSchedule {
public:
    using Time = ProjectPlan::Time;

    struct Use { // of so many of a group
        int group, count;
        Time begin, end; // behind the start of the item's first block, and of its last
        int firstChoice; // of the choices that name them; -1: there is nothing to choose
        bool isAlone;    // else they may do other such things beside it
    };
    struct Item { // a block, or what a parent holds from one block to another
        int first, last;
        std::vector<Use> uses;
        int firstTurn = 0, turns = 0; // one for each person
        std::vector<int> takers;
        bool isIn = false;

        bool IsFree() const { return turns == 0 && takers.empty(); }
    };
    struct Turn { // of an item with one person
        int item;
        int first, last; // blocks, as in the item
        int group;
        Time begin, end; // as in the use
        bool isAlone;    // likewise
        int person = -1;
        int before = -1, after = -1; // other turns
    };
    struct Taker { // of a stock
        int item, stock;
        Time delay;
        double amount;
        double rate;            // in each unit of time; 0: all at once
        int turn = -1, nth = 0; // it is the nth taking of whoever does this turn; -1: of the item, whoever does it
        int supply = -1;        // it takes behind this one
        Time from = 0;          // the item can't begin earlier, or it would take too soon
    };
    struct Stock {
        const std::vector<ProjectPlan::Supply>& supplies;
        std::vector<double> left; // for the time before each next supply
        std::vector<int> takers;
    };
    struct Place { // for an item
        int item;
        Time start;
        std::vector<int> people; // by turn
    };

    static bool Knows(const ProjectPlan& plan); // all that it consists of

    explicit PartialSchedule(const ProjectPlan& plan);

    // Nothing is placed any more. False: these latest starts, by block, are too early for the plan itself.
    bool Clear(std::vector<Time> latest);
    void Put(const Place& place);
    void TakeOut(int item);
    // Others take these turns, all at the same times.
    void HandOver(const std::vector<std::pair<int, int>>& turnsAndPeople);
    // After each change, finds the earliest starts anew. False: some would be late, and all stay where they were. Then
    // the newest item has to go, or one of the reasons.
    bool Settle();
    const std::vector<int>& Reasons() const { return reasons_; } // none: unknown
    void SettleLate();                                           // finds the latest starts anew
    // Blocks that wait for each other in a large circle don't come earlier by themselves.
    bool HasLargeCircles() const { return hasLargeCircles_; }
    bool Renew(); // finds all starts anew, as if everything had just been placed

    const std::vector<Item>& Items() const { return items_; } // first all blocks, then all that parents hold
    const std::vector<std::vector<int>>& Groups() const { return groups_; }
    const std::vector<int>& Group(const Use& use) const { return groups_[use.group]; }
    const std::vector<Taker>& Takers() const { return takers_; }
    const std::vector<Stock>& Stocks() const { return stocks_; }
    Taker TakerFor(int taker, const Place& place) const; // with a stock of -1: nothing is taken
    int SupplyFor(const Taker& taker, Time start) const;
    // The most that it takes before that supply ends, if its item doesn't begin earlier.
    double AmountBy(const Taker& taker, Time start, std::size_t supply) const;

    Time Early(int block) const { return early_[block]; }
    // Where blocks wait for each other in circles, some late starts may be out of date: none is before the early one.
    Time Late(int block) const { return std::max(late_[block], early_[block]); }
    Time Latest(int block) const { return latest_[block]; } // with nobody else in
    const std::vector<Time>& Starts() const { return early_; }
    const std::vector<int>& Line(int person) const { return lines_[person]; } // of turns
    // The first in the line that ends later.
    std::vector<int>::const_iterator FirstBehind(int person, Time time) const {
        const std::vector<int>& line = lines_[person];
        return std::lower_bound(line.begin(), line.end(), time,
                                [this](int turn, Time begin) { return EarlyEnd(turn) <= begin; });
    }
    // Who works with the person then, or has to begin before the end.
    template <class Do>
    void ForEachRival(int person, Time begin, Time end, bool isAlone, Do act) const {
        const std::vector<int>& line = lines_[person];
        for (auto next = FirstBehind(person, begin); next != line.end(); ++next) {
            const bool isRival = IsRival(*next, begin, end);
            if (isRival && (isAlone || turns_[*next].isAlone)) act(turns_[*next].item);
            if (!isRival && (turns_[*next].isAlone || EarlyBegin(*next) >= end)) return;
        }
    }
    bool IsRival(int turn, Time begin, Time end) const { // if it ends behind the beginning
        return EarlyBegin(turn) < begin || LateBegin(turn) < end;
    }
    const std::vector<Turn>& Turns() const { return turns_; }
    Time EarlyBegin(int turn) const { return early_[turns_[turn].first] + turns_[turn].begin; }
    Time EarlyEnd(int turn) const { return early_[turns_[turn].last] + turns_[turn].end; }
    Time LateBegin(int turn) const { return Late(turns_[turn].first) + turns_[turn].begin; }
    bool IsHold(int item) const { return item >= int(plan_.blocks.size()); }
    bool IsFixed(int item) const;       // it can't be anywhere else
    long Work() const { return work_; } // done so far, in units of some 10 nanoseconds

    // Each block that comes before this one, how much earlier it has to begin, and the item that makes it so by a
    // person's turn; -1: the plan does.
    template <class Do>
    void ForEachBefore(int block, Do act) const {
        for (const ProjectPlan::Link& link : plan_.blocks[block].before)
            if (items_[link.block].isIn) act(link.block, link.lag, -1);
        const auto findTurns = [&](const Item& item) {
            for (int i = item.firstTurn; i < item.firstTurn + item.turns; ++i)
                ForEachNext(i, &Turn::before,
                            [&](const Turn& before) { act(before.last, before.end - turns_[i].begin, before.item); });
        };
        findTurns(items_[block]);
        for (const int hold : plan_.blocks[block].holdsFrom) findTurns(items_[HoldItem(hold)]);
        for (const int hold : plan_.blocks[block].holdsTo) act(plan_.holds[hold].first, 0, -1);
    }
    template <class Do>
    void ForEachAfter(int block, Do act) const {
        for (const ProjectPlan::Link& link : plan_.blocks[block].after)
            if (items_[link.block].isIn) act(link.block, link.lag, -1);
        const auto findTurns = [&](const Item& item) {
            for (int i = item.firstTurn; i < item.firstTurn + item.turns; ++i)
                ForEachNext(i, &Turn::after,
                            [&](const Turn& after) { act(after.first, turns_[i].end - after.begin, after.item); });
        };
        findTurns(items_[block]);
        for (const int hold : plan_.blocks[block].holdsTo) findTurns(items_[HoldItem(hold)]);
        for (const int hold : plan_.blocks[block].holdsFrom) act(plan_.holds[hold].last, 0, -1);
    }

private:
    // Blocks that wait for each other in a circle come earlier only together.
    struct Unit {
        std::vector<int> blocks;
        bool isPart; // of a circle that is too large
    };
    class Queue { // of units, each once
    public:
        void Reset(std::size_t units) {
            units_.clear();
            isIn_.assign(units, 0);
            next_ = 0;
        }
        void Add(int unit) {
            if (!std::exchange(isIn_[unit], 1)) units_.push_back(unit);
        }
        int Next(); // -1: none

    private:
        std::vector<int> units_;
        std::vector<char> isIn_;
        std::size_t next_ = 0;
    };
    enum class Side { early, late };
    struct Push { // of one block of a unit by another
        int before, after;
        Time lag;
    };

    const ProjectPlan& plan_;
    std::vector<std::vector<int>> groups_; // with those of the crews
    std::vector<Item> items_;
    std::vector<Turn> turns_;
    std::vector<Taker> takers_;
    std::vector<Stock> stocks_;
    std::vector<Unit> units_;
    std::vector<int> unitOf_;             // by block
    std::vector<std::vector<int>> lines_; // by person
    std::vector<Time> latest_, early_, late_;
    Queue toEarly_, toLate_;                  // units whose starts may have changed
    std::vector<std::pair<int, Time>> moved_; // blocks, and where they were
    std::vector<Push> pushes_;                // inside the unit that is being settled
    int newest_ = -1;                         // an item
    Time newestStart_ = 0;
    std::vector<int> reasons_; // items
    bool hasLargeCircles_ = false;
    long work_ = 0;

    // In the line: those that can't run beside this turn, up to the first that runs beside none.
    template <class Do>
    void ForEachNext(int turn, int Turn::*next, Do act) const {
        for (int other = turns_[turn].*next; other >= 0; other = turns_[other].*next) {
            if (turns_[turn].isAlone || turns_[other].isAlone) act(turns_[other]);
            if (turns_[other].isAlone) return;
        }
    }

    int HoldItem(int hold) const { return int(plan_.blocks.size()) + hold; }
    std::vector<char> FindShared() const;
    void AddItem(int first, int last, const std::vector<ProjectPlan::PeopleUse>& people,
                 const std::vector<ProjectPlan::CrewUse>& crews, const std::vector<char>& isShared);
    void AddTakers(int block);
    void AddTakersOfPeople(int block);
    void FindUnits();

    void Enter(int turn, int person, Time begin);
    void Leave(int turn);
    void Join(int before, int after);
    void Take(int taker, const Place& place);
    void GiveBack(Taker& taker);
    void Ask(const Item& item);
    Time StartAlone(Side side, int block) const;
    Time StartAmongOthers(Side side, int block, bool onlyWorse);
    int Settle(Side side);
    int SettleUnit(Side side, int unit, bool onlyWorse);
    int PushInside(Side side, std::size_t blocks);
    bool Apply(Side side, const Push& push);
    bool IsLate(int block) const;
    void FindReasons(int block);
};
