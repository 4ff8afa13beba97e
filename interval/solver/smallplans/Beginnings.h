#pragma once
#include "interval/solver/smallplans/Frontier.h"
#include "interval/solver/smallplans/Refusals.h"
#include <array>

// How a small plan can begin: some of its tasks are placed, in the order of their starts.
namespace interval {

struct Beginning {
    using Set = Refusals::Tasks;
    struct Window {
        std::int16_t first, last;
    };
    struct Step {      // one task more
        Value atLeast; // costs the whole plan with it, in fractions
        Value cost;    // up to here
        int from;      // number of the beginning before
        std::int16_t task, way, start;

        bool operator<(const Step& other) const { // more promising
            return atLeast < other.atLeast || (atLeast == other.atLeast && cost < other.cost);
        }
    };
    struct Head {
        Step step;   // the last one
        Value spent; // its cost with the prices of orders
        Refusals::Set avoided;
        Set undone;

        bool isUndone(int task) const { return (undone >> task & 1) != 0; }
        int last() const { return step.start; } // no further task starts earlier
    } head;
    std::array<std::int16_t, SmallPlan::mostPeople> free;   // from when on, by kind; the first come first
    std::array<std::int16_t, SmallPlan::mostRations> taken; // at least
    std::array<Window, 2 * SmallPlan::mostTasks + SmallPlan::mostEnds> windows;

    int freeFrom(int person) const { return std::max<int>(free[person], head.last()); } // for a further task
    int earliestStart(int task) const { return std::max<int>(windows[SmallPlan::startOf(task)].first, head.last()); }
};

// What one more task changes, and which beginnings are as good as others.
class Beginnings {
public:
    Beginnings(const SmallPlan& plan, const Refusals& refusals);

    // Before any task is placed. All others have to come from this one.
    const Beginning& begin(const std::vector<SmallPlan::Window>& windows);
    // False: it can't be. Those who can stand in for each other may change places; `who` tells who has each.
    bool place(Beginning& beginning, const Beginning::Step& step, std::vector<int>* who = nullptr) const;
    // By task, when all are placed like that, one after the other.
    std::vector<int> waysOf(const std::vector<Beginning::Step>& steps) const;
    // Up to then, who waits leaves more room for others that must not lie much earlier, or makes an end late that wants
    // it.
    int latestUseful(const Beginning& beginning, int task, int way) const;
    // Whether a start just then takes less of a ration, or avoids a refusal, than a moment before.
    bool isWorthWaiting(const Beginning& beginning, int task, int way, int start) const;

    int firstOf(int kind) const { return firsts[kind]; } // the place of its people

    // Many of them, each in no more room than the plan needs: people, rations, and windows that orders can narrow.
    class List {
    public:
        explicit List(const Beginnings& rules) : rules(&rules) {}

        std::size_t size() const { return heads.size(); }
        const Beginning::Head& operator[](std::size_t number) const { return heads[number]; }
        Beginning::Head& operator[](std::size_t number) { return heads[number]; }
        void reserve(std::size_t count);
        void add(const Beginning& beginning);
        void read(std::size_t number, Beginning& beginning) const; // all that differs from one to another
        // Whatever the other one still can do, this can do for no more, if it has no less room.
        bool covers(std::size_t number, const Beginning& other, Value cheaperBy = 0) const;

    private:
        const Beginnings* rules;
        std::vector<Beginning::Head> heads;
        std::vector<std::int16_t> times;
        std::vector<Beginning::Window> windows;
    };
    // From when on everybody is free, and when each time can be that is tied to others; in whole steps, who is held for
    // a moment is always free.
    const std::vector<Times>& roomOf(const Beginning& beginning, bool inSteps = false);

private:
    struct Tie { // of a task to a time that isn't its own
        int time;
        bool isOfFinish;
        int after, before; // the least distance from the task to it, and from it to the task
    };
    const SmallPlan& plan;
    const Refusals& refusals;
    Beginning first{};
    std::vector<int> firsts; // by kind
    struct Person {
        int place;
        bool isHeld; // for a moment
    };
    std::vector<Person> telling;            // people whose times matter to others
    std::vector<int> tied;                  // times in some order; ends come last
    std::size_t tiedOfTasks = 0;            // so many of them
    std::vector<std::vector<Tie>> ties;     // by task
    std::vector<std::pair<int, int>> twins; // kinds that can stand in for each other; the next one for each
    std::vector<Times> room;

    void readPeople();
    void readTies(const std::vector<SmallPlan::Window>& windows);
    void findTwins();
    bool areTwins(int kind, int other) const;
    int wayWith(int task, int way, const std::vector<int>& who) const;
    void sortTwins(Beginning& beginning, std::vector<int>* who) const;
    void occupy(Beginning& beginning, const std::vector<Need>& crew, int start, int finish) const;
    bool take(Beginning& beginning, int task, int duration) const;
    bool narrow(Beginning& beginning, int task, int finish) const;
    static Value dearerBy(const SmallPlan::End& end, Beginning::Window own, Beginning::Window other);
};

} // namespace interval
