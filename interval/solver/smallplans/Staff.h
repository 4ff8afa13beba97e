#pragma once
#include "interval/solver/smallplans/SmallPlan.h"

namespace interval {

// The people of a long plan while its tasks are placed in the order of their starts.
class Staff {
public:
    static constexpr std::size_t most = 16;
    using Tasks = std::uint16_t;  // a bit each
    using People = std::uint16_t; // the same, by place
    using Times = std::array<int, most>;

    // Where those of each kind begin, and the end.
    static std::vector<int> placesOf(const SmallPlan& plan);

    Times free{}; // from when on, by place; of each kind, the first come first
    int freeFor(const std::vector<Need>& crew, const std::vector<int>& places) const;

    struct Team {
        int start; // as soon as all are free
        People people;
    };
    // Who could do a task, and not before a time. Mostly that had better be those who are free first, and of these who
    // were busy last. But what some did last may wait, if they have nothing more to do.
    std::vector<Team> teamsFor(const std::vector<Need>& crew, const std::vector<int>& places, int earliest,
                               Tasks waiting) const;
    // Tells what they did last.
    Tasks occupy(People team, const std::vector<int>& places, int task, int finish);
    int lastOf(int place) const { return tasks[place]; } // what he did last; negative: nothing

private:
    static constexpr std::int8_t nothing = -1;
    std::array<std::int8_t, most> tasks = allIdle(); // what each did last

    bool areInTurn(People some, People all) const;
    People whoDid(Tasks some, int firstPlace, int end) const;
    static constexpr std::array<std::int8_t, most> allIdle() {
        std::array<std::int8_t, most> all{};
        all.fill(nothing);
        return all;
    }
};

} // namespace interval
