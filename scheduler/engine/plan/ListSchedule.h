#pragma once

#include "scheduler/engine/plan/Dice.h"
#include "scheduler/engine/plan/Undoable.h"
#include "scheduler/engine/plan/calendars.h"

#include <functional>
#include <span>
#include <tuple>

// Makes schedules of a plan one after the other, each as a foreman would: the blocks come in the order of their keys,
// each at the first moment when all that it needs is free together.
//
// People are chosen on the way: those who did it in the schedule that this one is bred from, or else those who are done
// before they have to begin with what nobody else can do; of these, who has least of that to do, or has waited least.
// Where a block turns out to begin too long before one behind it, it is pushed later and all is done again. Or the
// knots are tied: then each is placed in one go, and only that again, until all in it follow in time.
//
// Costs some ten steps for each use of each block, whatever the times are.
class ListSchedule {
public:
    using Time = ProjectPlan::Time;
    // For those who come first in it. `inTime`: as ownWork, but nobody takes so much else that they couldn't be done
    // with it when the plan should be over.
    enum class Preference { ownWork, waiting, both, inTime };
    static constexpr int preferences = 4;
    static Preference AnyPreference(Dice& dice) { return Preference(dice.Below(preferences)); }
    struct Schedule {
        Time lateness = ProjectPlan::never; // all that blocks are behind their latest starts
        double loss = 0;                    // of the goal
        Time length = ProjectPlan::never;
        Time excess = ProjectPlan::never;    // what is done behind the length that is aimed at
        std::vector<Time> starts, stretches; // by block
        std::vector<int> choices;            // places in the groups, from 1; 0: nobody
        Preference preference = Preference::ownWork;

        bool IsBetterThan(const Schedule& other) const {
            return std::tie(lateness, loss, length, excess) <
                   std::tie(other.lateness, other.loss, other.length, other.excess);
        }
    };

    ListSchedule(const ProjectPlan& plan, std::function<bool()> stops)
        : plan_(plan), stops_(std::move(stops)), isTied_(plan.knots.size()) {}

    // Each answers whether there is a schedule; `choices` (or nothing) says who did it before.
    bool Run(std::vector<Time> keys, Preference preference, const std::vector<int>& choices);
    // From the end back, in mirrored time: what can wait comes late, but not behind its latest start (by block). So
    // some may begin before the plan does. Only starts and stretches count then.
    bool RunBackward(std::vector<Time> keys, std::vector<Time> latest, Time end);

    // All as late as can be, so that some may begin too early, and as if the plan had no knots: for others to mend.
    // Only starts and choices count then.
    bool RunLate(std::vector<Time> keys, Preference preference);

    // A schedule that was made elsewhere. False: blocks don't follow each other in time.
    bool Take(Schedule schedule);

    void AimAt(Time length) { aim_ = length; }
    const Schedule& Result() const { return now_; }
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
    const std::function<bool()> stops_;
    Time aim_ = 0;
    long work_ = 0;
    Dice dice_;

    // Of the schedule that is being made.
    Schedule now_;
    bool backward_ = false;
    std::vector<Time> latest_;
    Time end_ = 0;                             // that times are counted back from
    std::vector<int> before_;                  // choices to follow
    std::vector<Time> pushed_;                 // by block: not before
    std::vector<int> teams_;                   // by block
    std::vector<std::vector<Time>> ownStarts_; // by person: when their own work should begin, if that is known
    Undoable<Person> people_;
    Undoable<CrewTimes> crews_;
    Undoable<StockLevels> stocks_;
    Undoable<Held> held_;
    std::vector<char> isTied_; // by knot: it is placed in one go

    // Of the block that is being placed.
    const ProjectPlan::Block* block_ = nullptr;
    const ProjectPlan::Team* team_ = nullptr;
    ProjectPlan::Stay teamStay_{0, 0};
    Time stretch_ = 0;
    std::vector<Chosen> chosen_;
    std::vector<Candidate> candidates_;
    std::vector<Time> free_;

    std::vector<int> InOrder(std::vector<Time> keys) const;
    void KeepTogether(std::span<int> knot, std::vector<Time>& keys) const;
    std::vector<Time> StartsInKnots() const;
    void Begin(const std::vector<Time>& keys, Preference preference, const std::vector<int>& choices, bool tiesKnots);
    void NoteOwnStarts(const std::vector<int>& order, const std::vector<Time>& starts);
    void Clear();
    bool PlaceAll(std::vector<int> order);
    bool IsTied(int block) const { return plan_.blocks[block].knot >= 0 && isTied_[plan_.blocks[block].knot]; }
    std::span<const int> NextOf(std::span<const int> order) const;
    bool PlaceOne(int block, bool isPatient) { return IsReady(block, isPatient) && Place(block); }
    bool PlaceKnot(std::span<const int> knot, bool isPatient);
    void NoteChanges(bool notes);
    void Unplace(std::span<const int> knot);
    bool IsReady(int block, bool isPatient) const;
    bool Place(int block);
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
    const std::vector<int>& Opening() const { return backward_ ? block_->holdsTo : block_->holdsFrom; }
    const std::vector<int>& Closing() const { return backward_ ? block_->holdsFrom : block_->holdsTo; }

    void MoveTightEnds();
    bool PushLater(bool ties);
    bool PushBefore(int block);
    void Measure();
};
