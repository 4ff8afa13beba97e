/*
 * Keeps when the person at each place is free and what he did last, and proposes teams for a task.
 * The places of a kind lie side by side, sorted by when they are free, and the bounds from
 * `placesOf` tell where a kind begins. `teamsFor` and `freeFor` only look; `occupy` puts a team to
 * work and sorts again, so a set of places holds only until the next `occupy`.
 */
#include "interval/solver/smallplans/Staff.h"
#include <algorithm>
#include <bit>

namespace interval {

std::vector<int> Staff::placesOf(const SmallPlan& plan) {
    std::vector<int> places{0};
    for (const int count : plan.counts) places.push_back(places.back() + count);
    return places;
}

int Staff::freeFor(const std::vector<Need>& crew, const std::vector<int>& places) const {
    int time = 0;
    for (const auto& [kind, count] : crew) time = std::max(time, free[places[kind] + count - 1]);
    return time;
}

Staff::People Staff::whoDid(Tasks some, int firstPlace, int end) const {
    People all = 0;
    for (int place = firstPlace; place < end; ++place)
        if (tasks[place] != nothing && (some >> tasks[place] & 1) != 0) all |= static_cast<People>(1 << place);
    return all;
}

// Of those who did the same last, the first come first: they are free at the same time.
bool Staff::areInTurn(People some, People all) const {
    // Last tasks of which somebody at an earlier place was left out. If places 2 and 3 both did
    // task 5, {2} and {2, 3} pass but {3} doesn't, as it would be {2} once more.
    std::uint32_t missing = 0; // by last task
    for (People left = all; left != 0; left &= left - 1) {
        const int place = std::countr_zero(left);
        const std::uint32_t task = 1U << tasks[place];
        if ((some >> place & 1) == 0)
            missing |= task;
        else if ((missing & task) != 0)
            return false;
    }
    return true;
}

std::vector<Staff::Team> Staff::teamsFor(const std::vector<Need>& crew, const std::vector<int>& places, int earliest,
                                         Tasks waiting) const {
    std::vector<Team> teams{{earliest, 0}};
    for (const auto& [kind, count] : crew) { // first those of them whose last task may wait
        const People mayWait = whoDid(waiting, places[kind], places[kind + 1]);
        std::vector<Team> larger;
        // Goes through the subsets of `mayWait` down to the empty one. `areInTurn` accepts that
        // one in any case, so the `continue` can't skip the way out.
        for (People some = mayWait;; some = (some - 1) & mayWait) {
            if (!areInTurn(some, mayWait)) continue;
            int start = earliest, missing = count - std::popcount(some);
            for (int place = places[kind]; place < places[kind + 1]; ++place)
                if ((some >> place & 1) != 0 || ((mayWait >> place & 1) == 0 && missing-- > 0))
                    start = std::max(start, free[place]);
            if (missing <= 0 && std::popcount(some) <= count)
                for (const Team& team : teams)
                    larger.push_back({std::max(team.start, start), static_cast<People>(team.people | some)});
            if (some == 0) break;
        }
        teams = std::move(larger);
    }
    // Only now is it known when a team starts, as one kind may hold up another. So the rest are
    // chosen from the back among those free by then: with free times 0, 5 and 8 and a start at 6,
    // it is the one free at 5.
    for (Team& team : teams)
        for (const auto& [kind, count] : crew) {
            const People mayWait = whoDid(waiting, places[kind], places[kind + 1]);
            int missing = count - std::popcount(static_cast<People>(team.people & mayWait));
            for (int place = places[kind + 1]; place-- > places[kind] && missing > 0;) {
                if (free[place] > team.start || (mayWait >> place & 1) != 0) continue;
                team.people |= static_cast<People>(1 << place);
                --missing;
            }
        }
    return teams;
}

Staff::Tasks Staff::occupy(People team, const std::vector<int>& places, int task, int finish) {
    Tasks before = 0;
    for (People left = team; left != 0; left &= left - 1) {
        const int place = std::countr_zero(left);
        if (tasks[place] != nothing) before |= static_cast<Tasks>(1 << tasks[place]);
        tasks[place] = static_cast<std::int8_t>(task);
        free[place] = finish;
    }
    // Both arrays are swapped together, else a last task would pass to somebody else. If the first
    // of 3, 5, 9 is now busy until 7, then 7, 5, 9 becomes 5, 7, 9.
    for (std::size_t kind = 0; kind + 1 < places.size(); ++kind) // few are out of order
        for (int last = places[kind] + 1; last < places[kind + 1]; ++last)
            for (int i = last; i > places[kind] && free[i] < free[i - 1]; --i) {
                std::swap(free[i], free[i - 1]);
                std::swap(tasks[i], tasks[i - 1]);
            }
    return before;
}

} // namespace interval
