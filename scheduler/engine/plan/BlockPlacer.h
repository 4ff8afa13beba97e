#pragma once

#include "scheduler/engine/plan/PlanSchedule.h"
#include "scheduler/engine/plan/Undoable.h"
#include "scheduler/engine/plan/calendars.h"

#include <span>

// Places the blocks of a schedule one after the other, each at the first moment when all that it needs is free
// together.
//
// People are chosen on the way: those who did it in the schedule that this one is bred from, or else those who are done
// before they have to begin with what nobody else can do; of these, whoever the schedule's preference says.
//
// Backward, time is mirrored: it counts from the end, and what comes behind a block is placed before it.
class BlockPlacer {
public:
    using Time = ProjectPlan::Time;
    using Preference = PlanSchedule::Preference;

    BlockPlacer(const ProjectPlan& plan, PlanSchedule& schedule, Dice& dice)
        : plan_(plan), now_(schedule), dice_(dice) {}

    void AimAt(Time length) { aim_ = length; }
    Time Aim() const { return aim_; }
    void GoForward(Preference preference, const std::vector<int>& choices);
    // When people should begin with their own work: these starts, in this order.
    void NoteOwnStarts(const std::vector<int>& order, const std::vector<Time>& starts);
    void GoBackward(std::vector<Time> latest, Time end); // latest starts, by block

    void Clear(); // nothing is placed
    bool Place(int block, Time earliest);
    void NoteChanges(bool notes);              // from now on, or no longer
    void Unplace(std::span<const int> blocks); // all that have been placed since then

    bool IsBackward() const { return backward_; }
    const std::vector<ProjectPlan::Link>& LinksBefore(const ProjectPlan::Block& block) const {
        return backward_ ? block.after : block.before;
    }
    const std::vector<int>& Opening(const ProjectPlan::Block& block) const { // what parents hold from then on
        return backward_ ? block.holdsTo : block.holdsFrom;
    }
    long Work() const { return work_; } // done so far, in units of some 10 nanoseconds

private:
    struct Person {
        BusyTimes alone, sharing; // by exclusive uses, and by others
        Time ownWork = 0;         // that nobody else can do, still to come
        std::size_t nextOwn = 0;
    };
    struct Chosen {
        const ProjectPlan::Stay* stay;
        int person;
        bool exclusive;
        int choice, place; // -1: no choice
        int hold;          // -1: none
    };
    struct Candidate {
        Time rank, next;
        int place;
        bool operator<(const Candidate& other) const {
            return std::tie(rank, next, place) < std::tie(other.rank, other.next, other.place);
        }
    };
    struct Held { // while a parent runs
        Time begin = 0;
        std::vector<int> people;
    };

    const ProjectPlan& plan_;
    PlanSchedule& now_;
    Dice& dice_;
    Time aim_ = 0;
    long work_ = 0;

    bool backward_ = false;
    std::vector<Time> latest_; // by block, and the end: where times are counted back from
    Time end_ = 0;
    std::vector<int> before_;                  // choices to follow
    std::vector<int> teams_;                   // by block
    std::vector<std::vector<Time>> ownStarts_; // by person: when their own work should begin, if that is known
    Undoable<Person> people_;
    Undoable<CrewTimes> crews_;
    Undoable<StockLevels> stocks_;
    Undoable<Held> held_;

    // Of the block that is being placed.
    const ProjectPlan::Block* block_ = nullptr;
    Time earliest_ = 0;
    const ProjectPlan::Team* team_ = nullptr;
    ProjectPlan::Stay teamStay_{0, 0};
    Time stretch_ = 0;
    std::vector<Chosen> chosen_;
    std::vector<Candidate> candidates_;
    std::vector<Time> free_;
    std::vector<ProjectPlan::StockUse> taken_; // also by those who were chosen

    const std::vector<int>& Closing(const ProjectPlan::Block& block) const {
        return backward_ ? block.holdsFrom : block.holdsTo;
    }
    void UseTeam(int block, int team);
    void ChooseTeam(int block);
    bool FollowsTeam(const ProjectPlan::Team& team) const;

    Time BeginOf(const ProjectPlan::Stay& stay, Time start) const;
    Time LengthOf(const ProjectPlan::Stay& stay) const { return stay.duration + (stay.isWhole ? stretch_ : 0); }
    Time EarliestStart(int block) const;
    Time FirstFit(Time start);
    Time FirstFree(const ProjectPlan::PeopleUse& use, Time begin, Time duration);
    Time FirstFree(int person, bool exclusive, Time begin, Time duration) const;
    Time FirstFreeInTime(const std::vector<int>& group, bool exclusive, Time begin, Time duration) const;
    Time FirstStocked(const std::vector<ProjectPlan::StockUse>& uses, Time start);
    void TakeFromStock(const ProjectPlan::StockUse& use, Time start);
    bool KeepsOwnWork() const { return now_.preference == Preference::inTime && !backward_; }
    bool EndsInTime(int person, Time free) const { return free + people_[person].ownWork <= aim_; }

    Time ChoosePeople(Time start);
    bool ChooseFor(const ProjectPlan::PeopleUse& use, Time start, int hold);
    bool IsChosen(int person, const ProjectPlan::Stay& stay, int hold) const;
    Candidate Rate(const ProjectPlan::PeopleUse& use, int place, Time begin);
    Time NextChange(Time start) const;
    void Take(int block, Time start);
    void Open(int hold, Time begin);
    void Close(int hold, Time end);
};
