/*
 * Searches for a way to share out tasks among people so that each has time for his share. The
 * constructor lists all sets of tasks that need somebody, sorted by duration. exist first compares
 * work and time for groups of each size, then has divide give each person one of these sets in
 * turn. What is left of the idle time and of the patience is handed on from person to person.
 */
#include "interval/solver/smallplans/WorkShares.h"
#include <algorithm>
#include <bit>
#include <functional>

namespace interval {

WorkShares::WorkShares(std::vector<Task> all, std::vector<Tasks> ofPeople)
    : tasks(std::move(all)), abilities(std::move(ofPeople)), shares{{0, 0}} {
    for (std::size_t task = 0; task < tasks.size(); ++task) {
        const auto& [duration, people] = tasks[task];
        mostPeople = std::max(mostPeople, people);
        // The count is taken before the loop, which lengthens the list: each task doubles it.
        for (std::size_t i = 0, count = people > 0 ? shares.size() : 0; i < count; ++i)
            shares.push_back({shares[i].duration + duration, static_cast<Tasks>(shares[i].tasks | 1 << task)});
    }
    std::sort(shares.begin(), shares.end());
}

// Of groups of so many people.
Value WorkShares::workOf(Tasks some, int together) const {
    Value sum = 0;
    for (Tasks left = some; left != 0; left &= left - 1) {
        const auto& [duration, people] = tasks[std::countr_zero(left)];
        sum += Value{people / together} * duration;
    }
    return sum;
}

bool WorkShares::exist(Tasks some, std::span<const int> times) const {
    std::vector<int> longest(times.begin(), times.end());
    std::sort(longest.begin(), longest.end(), std::greater());
    Value idle = 0;
    for (int together = mostPeople; together > 0; --together) {
        idle = -workOf(some, together);
        // Times of 8, 6, 5 and 3 give pairs 6 + 3 = 9. The last round, of single people, leaves in
        // idle what divide may spend.
        for (std::size_t i = together - 1; i < longest.size(); i += together) idle += longest[i];
        if (idle < 0) return false;
    }
    Missing missing(times.size() + 1);
    for (Tasks left = some; left != 0; left &= left - 1)
        for (int i = 0; i < tasks[std::countr_zero(left)].people; ++i) missing[i] |= left & -left;
    int patience = 3000; // shares to look at
    return divide(missing, times, idle, patience);
}

// Among those who are left: the first one takes what he must, and so much that he isn't idle for too long.
bool WorkShares::divide(const Missing& missing, std::span<const int> times, Value idle, int& patience) const {
    if (times.empty()) return missing[0] == 0;
    // Tasks that lack as many people as are left need every one of them, so this one too. Times
    // and abilities must be in the same order.
    const Tasks possible = missing[0] & abilities[abilities.size() - times.size()], needed = missing[times.size() - 1];
    const auto isShorter = [](const Share& share, Value duration) { return share.duration < duration; };
    for (auto share = std::lower_bound(shares.begin(), shares.end(), times[0] - idle, isShorter);
         share != shares.end() && share->duration <= times[0]; ++share) {
        // Out of patience the answer is true: undecided, not proven.
        if (--patience < 0) return true;
        if ((share->tasks & ~possible) != 0 || (needed & ~share->tasks) != 0) continue;
        Missing next = missing;
        for (std::size_t i = 0; i + 1 < next.size(); ++i)
            next[i] = static_cast<Tasks>((missing[i] & ~share->tasks) | (missing[i + 1] & share->tasks));
        if (divide(next, times.subspan(1), idle - (times[0] - share->duration), patience)) return true;
    }
    return false;
}

} // namespace interval
