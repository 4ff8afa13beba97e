#pragma once
#include "interval/solver/core/Core.h"
#include <cstdint>
#include <span>

// Whether people have time for some tasks, if nobody had to wait for another one.
//
// Each takes a share of them. All together are idle for just so long as their time is longer than the tasks: where that
// is little, few shares fill anybody's time, and these seldom make up all tasks.
namespace interval {

class WorkShares {
public:
    using Tasks = std::uint16_t; // a bit each
    struct Task {
        int duration, people; // at least
    };
    WorkShares(std::vector<Task> tasks, std::vector<Tasks> abilities); // of each person

    // For each person the time that he has. True also where it would take long to tell.
    bool exist(Tasks some, std::span<const int> times) const;

private:
    struct Share {
        int duration;
        Tasks tasks;
        auto operator<=>(const Share&) const = default;
    };
    using Missing = std::vector<Tasks>; // which tasks lack somebody, which lack two, three ...

    const std::vector<Task> tasks;
    const std::vector<Tasks> abilities;
    int mostPeople = 1;        // for a task
    std::vector<Share> shares; // of all tasks; the shortest come first

    Value workOf(Tasks some, int together) const;
    bool divide(const Missing& missing, std::span<const int> times, Value idle, int& patience) const;
};

} // namespace interval
