#pragma once

#include <cstdint>
#include <utility>
#include <vector>

// The plain part of a project as data: what is done and in what order, who does it, and what it takes from stocks. Of
// it list schedules are made in milliseconds (ListSchedule), and a proof of how short the project can be (PlanProof).
//
// Jobs that start at a fixed distance of each other are one block. Jobs with sub-jobs are two empty ones: their start
// comes before all sub-jobs, their finish behind them. A block has one start, and what happens in it has a delay.
struct ProjectPlan {
    using Time = std::int64_t;
    static constexpr Time never = Time{1} << 60;

    // One block starts at least `lag` after another. Where a duration depends on who works, the lag is for the shortest
    // one, and grows with what the first block takes longer, or shrinks with the second one.
    struct Link {
        int block; // the other one
        Time lag;
        Time doubt = 0;       // the solver may find durations with which so much less will do
        bool fromEnd = false; // of a job whose duration depends on who works
        bool toEnd = false;
        bool isStrict = false; // one moment of the lag only excludes the same time
        bool orders = false;   // list schedules place the second block behind the first
    };

    struct Stay {
        Time delay, duration;
        bool isWhole = true; // lasts longer when the team takes longer
    };
    struct PeopleUse : Stay { // so many of a group
        int group, count;
        bool exclusive;
        int firstChoice = -1; // of the choices that name them; -1: there is nothing to choose
        bool byTeam = false;  // they come with the block's team
    };
    struct CrewUse : Stay {
        int crew, amount;
    };
    enum class Taking { evenly, atStart, atFinish }; // as ConsumptionType and uir_taking
    struct StockUse : Stay {
        int stock;
        double amount; // evenly: for each unit of time; negative: it gives
        Taking taking;
        Time doubt;     // the solver may find a duration that is so much longer
        double own = 0; // of the amount: what the same block gives by then
    };
    // Where the duration depends on who works: people who do a job together, and how much longer they take than the
    // fastest ones.
    struct Member {
        int choice, place; // what this choice takes, from 1; 0: nobody
        int person;        // -1: nobody
        bool exclusive;
    };
    struct Team {
        Time stretch, longest; // as short as can be; the solver may find that it takes longer
        std::vector<Member> members;
    };

    // What a parent needs from its start to its finish, however long its sub-jobs take. So the uses have no duration.
    struct Hold {
        std::vector<PeopleUse> people;
        std::vector<CrewUse> crews;
        int first = 0, last = 0;                  // blocks where it begins and ends
        Time shortest = 0;                        // between their starts, by what is inside
        bool isExact = false;                     // it does so at their very starts
        bool mayMove = false;                     // the first one is nothing but its beginning
        std::vector<std::pair<int, Time>> starts; // of the sub-jobs: blocks and delays
        std::vector<int> before, after;           // blocks that something inside waits for, or that wait for it
    };

    struct Block {
        Time earliest = 0, latest = never; // start, as far as the whole model knows
        Time stated = 0;                   // earliest start by what was stated
        Time wanted = never;               // latest start with which a goal is reached at its best
        Time length = 0;                   // to the last finish in it
        Time head = 0, tail = 0;           // at least so long from the project's start, and to its end
        std::vector<PeopleUse> people;
        std::vector<CrewUse> crews;
        std::vector<StockUse> stocks;
        std::vector<int> holdsFrom, holdsTo; // that begin and end with it
        std::vector<Link> before, after;
        std::vector<Team> teams; // none: the duration is known. Else the block is one job
        int knot = -1;           // that it belongs to; -1: none
    };

    struct StockTaking { // by whom a resource is chosen for
        int stock;
        double amount;
        Taking taking;
    };
    struct Person {
        std::vector<StockTaking> takings;
        Time ownWork = 0; // that nobody else can do
    };
    struct Supply {
        Time time;
        double quantity; // with all earlier ones
    };
    // An end of a parent that is the first start, or the last finish, of these moments.
    struct Place {
        int block;
        Time delay;
    };
    struct TightEnd {
        Place end;
        bool isFinish;
        std::vector<Place> moments;
    };

    struct Moment : Place {
        unsigned variable; // of the solver's model
        bool isOfParent;
    };

    // What a goal loses for each unit of time that a block begins later than wanted.
    struct Loss {
        int block;
        double weight;
    };

    std::vector<Block> blocks;
    std::vector<int> order; // of the blocks: those before others come first
    // Blocks that wait for each other in a circle: mostly some that others have to follow soon. In their order.
    std::vector<std::vector<int>> knots;
    std::vector<Hold> holds;
    std::vector<Loss> losses;        // none: the shortest schedule is the best
    std::vector<TightEnd> tightEnds; // inner parents first
    std::vector<Person> people;
    std::vector<std::vector<int>> groups;    // of people, in order
    std::vector<int> crews;                  // capacities
    std::vector<std::vector<Supply>> stocks; // the first supply is there from the beginning
    bool isRefilled = false;                 // some blocks give to stocks
    std::vector<Moment> moments;             // that make a schedule
    std::vector<unsigned> choices;           // variables too
    std::vector<int> named;                  // of the moments: jobs that something names which no plan can say
    int jobs = 0;
    Time unit = 1; // divides all durations and lags that were stated
};
