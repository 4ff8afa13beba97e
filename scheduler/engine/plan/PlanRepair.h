#pragma once

#include "scheduler/engine/plan/ListSchedule.h"

// Mends a schedule in which some blocks come too late, and leaves the rest as it is.
//
// Whatever is too late is taken out, and put back one after the other: where it fits, or else where it costs least to
// make room for it. Those who make room are put back next. Whoever was hard to place costs more each time, and so the
// search leaves its circles. This is known as guided ejection search.
//
// What is placed keeps its people, and its turn with each of them, but not its time: it may begin anywhere between the
// earliest and the latest start that all others leave it, and gives way when somebody comes before it.
//
// What a parent holds is placed like a block. The members of a crew are people, too, whom nobody knows by name. What is
// taken evenly from a stock counts as taken at once.
class PlanRepair {
public:
    using Time = ProjectPlan::Time;
    using Schedule = ListSchedule::Schedule;

    static bool Knows(const ProjectPlan& plan); // all that it consists of

    PlanRepair(const ProjectPlan& plan, std::function<bool()> stops);

    void Take(const Schedule& schedule, Time aim); // so that it ends by then
    bool GoOn(long work);                          // true: all is in time
    Schedule Result() const;                       // starts and choices
    long Work() const { return work_; }            // done so far, in units of some 10 nanoseconds

private:
    struct Use { // of so many of a group
        int group, count;
        Time begin, end; // behind the start of the item's first block, and of its last
        int firstChoice; // of the choices that name them; -1: there is nothing to choose
    };
    struct Item { // a block, or what a parent holds from one block to another
        int first, last;
        std::vector<Use> uses;
        int firstTurn = 0, turns = 0; // one for each person
        double weight = 1;            // who takes long and has little room is hard to place
        double price = 1;             // of taking it out
        bool isIn = false;
    };
    struct Turn { // of an item with one person
        int item;
        int first, last; // blocks, as in the item
        Time begin, end; // as in the use
        int person = -1;
        int before = -1, after = -1; // other turns
    };
    struct Taker { // of a stock
        int item, stock;
        Time delay;
        double amount;
        int supply = -1; // it takes behind this one
    };
    struct Place {
        int item;
        double cost;
        Time start;
        std::vector<int> people; // by turn
        std::vector<int> out;    // items that make room
    };

    class Queue { // of blocks, each once
    public:
        explicit Queue(std::size_t blocks) : isIn_(blocks) {}
        void Add(int block) {
            if (!std::exchange(isIn_[block], 1)) blocks_.push_back(block);
        }
        int Next(); // -1: none

    private:
        std::vector<int> blocks_;
        std::vector<char> isIn_;
        std::size_t next_ = 0;
    };

    const ProjectPlan& plan_;
    const std::function<bool()> stops_;
    std::vector<std::vector<int>> groups_; // with those of the crews
    std::vector<char> isShared_;           // by group
    std::vector<Item> items_;              // first all blocks, then all holds
    std::vector<Turn> turns_;
    std::vector<std::vector<int>> lines_; // of turns, by person
    std::vector<Taker> takers_;
    std::vector<std::vector<int>> takersOf_, takersFrom_; // by item, and by stock
    std::vector<std::vector<double>> levels_; // of each stock: what is left for the time before each next supply
    std::vector<std::vector<int>> units_;     // of blocks that wait for each other in a circle, or single ones
    std::vector<int> unitOf_;
    std::vector<char> isLoose_;               // of a circle too large for a unit
    std::vector<Time> latest_;                // starts, by block
    std::vector<Time> early_, late_;          // starts that the others allow
    Queue toEarly_, toLate_;                  // blocks for which these may have changed
    std::vector<std::pair<int, Time>> moved_; // blocks, and their early starts before
    std::vector<int> open_;                   // items to be placed, the next one last
    std::vector<int> choices_;                // as in schedules
    long work_ = 0;
    int steps_ = 0;
    bool isStuck_ = false, follows_ = false; // chooses whom the schedule chose
    std::minstd_rand random_{1};

    // Of the item that is being placed.
    Place place_, best_;
    std::vector<std::pair<double, int>> candidates_;

    // The plan as items.
    void FindShared();
    void AddItem(int first, int last, const std::vector<ProjectPlan::PeopleUse>& people,
                 const std::vector<ProjectPlan::CrewUse>& crews);
    void AddTakers(int block);
    void FindUnits();
    bool IsFree(int item) const { return items_[item].turns == 0 && takersOf_[item].empty(); }
    void Weigh(Item& item) const;
    bool Follow(int item, Time start);

    // When.
    Time EarlyBegin(int turn) const { return early_[turns_[turn].first] + turns_[turn].begin; }
    Time EarlyEnd(int turn) const { return early_[turns_[turn].last] + turns_[turn].end; }
    Time LateBegin(int turn) const { return late_[turns_[turn].first] + turns_[turn].begin; }
    template <class Do>
    void ForEachBefore(int block, Do act) const;
    template <class Do>
    void ForEachAfter(int block, Do act) const;
    Time EarliestOf(int block) const;
    bool SettleEarly();
    void SettleLate();
    bool Renew();

    // Where.
    int Below(int n) { return int(random_() % unsigned(n)); }
    void PlaceNext();
    Time AnyStart(int item);
    void Try(int item, Time start);
    bool IsOut(int item) const;
    void Remove(int item);
    void BeginBy(int block, Time latest, int depth = 0);
    void WaitUntil(int block, Time earliest, int depth = 0);
    template <class Do>
    void ForEachRival(int person, Time begin, Time end, Do act) const;
    void ChoosePeople(const Use& use, Time begin, Time end);
    bool IsChosen(int person, const Use& use) const;
    void RatePeople(const Use& use, Time begin, Time end);
    int SupplyFor(const Taker& taker, Time start) const;
    void FreeStock(const Taker& taker, Time start);
    void Join(int before, int after);
    void Put(int item, const Place& place);
    void TakeOut(int item);
};
