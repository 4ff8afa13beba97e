#pragma once

#include "scheduler/engine/plan/Handover.h"
#include "scheduler/engine/plan/Prices.h"

// Finds out who could do an item from some time on, and what has to make room for that: whatever these people do then,
// what would come too late before the item or too early behind it, and who takes what it needs from a stock. Of all
// times that are tried, the cheapest place stays.
class RoomMaker {
public:
    using Time = ProjectPlan::Time;
    struct Place : PartialSchedule::Place {
        double cost;
        std::vector<int> out;                    // items that make room
        std::vector<std::pair<int, int>> handed; // turns that others take: these people
    };

    RoomMaker(const ProjectPlan& plan, const PartialSchedule& schedule, const Prices& prices, Dice& dice);

    // Whoever did it in this schedule comes first from now on, then whoever is free. Null: no longer.
    void Follow(const std::vector<int>* choices) { followed_ = choices; }

    // Nothing has been tried for the item. A parent that squeezes may come where others that need the same people are.
    void Begin(int item, bool squeezes = false);
    void Try(Time start);
    void LookFrom(std::size_t place) { beside_ = place; } // in a large group: only some people from there on are tried
    // At the best time so far, some hand over to others what keeps one person from it.
    void LetHandOver();
    const Place& Best() const { return best_; }

    long Work() const { return work_ + handover_.Work(); } // done so far, in units of some 10 nanoseconds

private:
    struct Candidate {
        double cost;
        int person;
        bool operator<(const Candidate& other) const { return cost < other.cost; }
    };

    const ProjectPlan& plan_;
    const PartialSchedule& schedule_;
    const Prices& prices_;
    Dice& dice_;
    Handover handover_;
    bool areDifferent_ = false; // people, in what they take from stocks
    const std::vector<int>* followed_ = nullptr;
    long work_ = 0;
    Place place_{}, best_{}; // one that is tried, and the cheapest
    bool squeezes_ = false;
    std::size_t beside_ = 0;
    int passedOn_ = 0; // how often blocks that nobody works on passed on what the tried one wants
    std::vector<Candidate> candidates_;
    std::vector<PartialSchedule::Taker> takers_; // of what is tried
    std::vector<double> spare_;                  // that a stock has beyond that, before each next supply

    const PartialSchedule::Item& ItemAt(int item) const { return schedule_.Items()[item]; }
    bool IsOut(int item) const;
    void Remove(int item);
    void MeetRival(int item);
    bool PassesOn();
    void BeginBy(int block, Time latest, int depth = 0);
    void WaitUntil(int block, Time earliest, int depth = 0);
    void ChoosePeople(const PartialSchedule::Use& use, Time begin, Time end);
    void RatePeople(const PartialSchedule::Use& use, Time begin, Time end);
    double CostToFollow(const PartialSchedule::Use& use, std::size_t place, Time begin, Time end) const;
    bool IsChosen(int person, const PartialSchedule::Use& use) const;
    void TakeOver(int asked);
    void FreeStocks();
    void FreeStock(int stock);
    std::size_t FindSpare(int stock);
    void GiveBack(int stock, int item);
    int FindTaker(int stock, int supply);
};
