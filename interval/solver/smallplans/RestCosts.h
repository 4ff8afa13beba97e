#pragma once
#include "interval/solver/smallplans/Beginnings.h"
#include "interval/solver/smallplans/TimePrices.h"

// What a plan costs at least that begins in some way: the tasks that are left, each as if it were alone, with the
// prices of the time that people have for them, and the ends that wait for them.
namespace interval {

class RestCosts {
public:
    RestCosts(const SmallPlan& plan, const TimePrices& prices, const Beginnings& rules);

    Value leastOf(const Beginning& beginning); // the whole plan

    // What can be said before it is known when the next task starts.
    struct View {
        std::vector<int> free;                   // from when on, by team
        std::vector<Beginning::Window> rooms;    // by end
        std::vector<std::pair<int, int>> groups; // limit, and from when on so many are free as it counts together
    };
    void look(const Beginning& beginning, View& view) const;
    // If none of the tasks that are left starts before a time.
    struct Rest {
        std::array<Value, SmallPlan::mostTasks> least; // by task, with prices: saved when it starts just then
        Value sum;                                     // with all else
    };
    Rest from(const Beginning& beginning, const View& view, int time) const;
    // As far as orders and people let it; other tasks may have started since.
    int earliestStart(const Beginning& beginning, const View& view, int task, int crew) const {
        return std::max<int>(beginning.windows[SmallPlan::startOf(task)].first, view.free[crews[task][crew].team]);
    }
    Beginning::Window roomOf(const Beginning& beginning, int end) const;

private:
    using Window = Beginning::Window;
    struct Member { // a task that an end waits for
        int task, shortest, work;
    };
    struct Group { // all of them
        std::vector<Member> members;
        std::vector<int> people;              // who can do them
        int distance = -SmallPlan::noOrder;   // from the last finish to the end, at least
        Beginning::Set before = 0, after = 0; // tasks that the end is no earlier or no later than
    };
    struct Crew {
        int team; // the same for all tasks that need these people
        const std::vector<Value>* prices;
    };
    struct Person {
        int place, limit; // of the prices
    };
    const SmallPlan& plan;
    const TimePrices& prices;
    std::vector<Group> groups;            // by end
    std::vector<std::vector<Crew>> crews; // by task
    std::vector<std::vector<int>> teams;  // places of people who have to be free
    std::vector<Person> people;
    std::vector<std::pair<int, std::vector<int>>> crowds; // limits of groups, and places of those who form them

    View own; // of the last one that was priced

    void readGroups(const Beginnings& rules);
    void readPeople(const Beginnings& rules);
    void addPhase(int end, Window room, int time, Rest& rest) const;
    int earliestEnd(const Beginning& beginning, int end) const;
    static bool isWorkedOff(const Beginning& beginning, const std::vector<int>& people, int work, int finish);
    static int workedOff(const Beginning& beginning, const std::vector<int>& people, int work);
};

} // namespace interval
