/*
 * Tells whether a set of tasks can still be done within their windows, given when everybody is
 * free; costs play no part. The constructor gathers people into groups who can do the same tasks
 * in the same time, and groups into circles that lie side by side. isPossible first asks what is
 * known for the same tasks, then checks whether the time left in each circle could suffice, and
 * only then tries the tasks one after the other, calling itself for the rest.
 */
#include "interval/solver/smallplans/InTime.h"
#include <bit>
#include <map>
#include <numeric>

namespace interval {

// ---- the people

// By kind: a number for each circle. If a task needs somebody of one, nobody else can stand in for him.
static std::vector<int> circlesOf(const SmallPlan& plan) {
    std::vector<int> circles(plan.counts.size());
    std::iota(circles.begin(), circles.end(), 0);
    for (const SmallPlan::Task& task : plan.tasks) {
        int first = -1;
        for (int kind = 0; kind < static_cast<int>(circles.size()); ++kind) {
            const auto needsAsMany = [&](const auto& crew) {
                return countOf(kind, crew) == countOf(kind, task.crews[0]);
            };
            // A kind that every crew needs in the same number can't be replaced in this task. If
            // one crew has somebody of kind 0 and another one of kind 1 instead, both differ and
            // their circles become one.
            if (std::all_of(task.crews.begin(), task.crews.end(), needsAsMany)) continue;
            if (first < 0) first = circles[kind];
            // The old number is copied, since replace takes it by reference and would otherwise
            // overwrite it on the way.
            std::replace(circles.begin(), circles.end(), int{circles[kind]}, first);
        }
    }
    return circles;
}

using Abilities = std::vector<std::pair<int, int>>; // to do a task, and how long it takes

static Abilities abilitiesOf(const SmallPlan& plan, int kind, InTime::Tasks tasks) {
    Abilities all;
    for (; tasks != 0; tasks &= tasks - 1) {
        const int number = std::countr_zero(tasks);
        const SmallPlan::Task& task = plan.tasks[number];
        for (const SmallPlan::Way& way : task.ways)
            if (countOf(kind, task.crews[way.crew]) > 0) all.push_back({number, way.duration});
    }
    std::sort(all.begin(), all.end());
    all.erase(std::unique(all.begin(), all.end()), all.end());
    return all;
}

InTime::InTime(const SmallPlan& plan, const std::vector<SmallPlan::Window>& windows, Tasks all)
    : plan(plan), groups(plan.counts.size(), none), places{0}, tasks(plan.tasks.size()) {
    const std::vector<int> numbers = circlesOf(plan);
    // Sorted by circle first, so the groups of a circle follow each other and its people fill one
    // unbroken run of places. Kinds that can do none of the tasks get no place.
    std::map<std::pair<int, Abilities>, std::vector<int>> alike; // kinds, by circle
    for (int kind = 0; kind < static_cast<int>(numbers.size()); ++kind)
        if (Abilities own = abilitiesOf(plan, kind, all); !own.empty())
            alike[{numbers[kind], std::move(own)}].push_back(kind);
    std::map<int, int> ends; // of circles
    for (const auto& [own, kinds] : alike) {
        places.push_back(places.back());
        for (const int kind : kinds) {
            groups[kind] = static_cast<int>(places.size()) - 2;
            places.back() += plan.counts[kind];
        }
        ends[own.first] = places.back();
    }
    // All ways are read before any circle is added: they settle end, from which addCircle starts.
    for (; all != 0; all &= all - 1) readWays(std::countr_zero(all), windows);
    int begin = 0;
    for (const auto& [number, last] : ends) addCircle(std::exchange(begin, last), last);
}

void InTime::readWays(int number, const std::vector<SmallPlan::Window>& windows) {
    const SmallPlan::Window starts = windows[SmallPlan::startOf(number)],
                            finishes = windows[SmallPlan::finishOf(number)];
    Task& task = tasks[number];
    task.first = starts.first;
    for (const SmallPlan::Way& way : plan.tasks[number].ways) {
        std::vector<int> counts(places.size() - 1);
        for (const auto& [kind, count] : plan.tasks[number].crews[way.crew]) counts[groups[kind]] += count;
        // A start by 20 and a finish by 25 leave a way of duration 8 a last start of 17.
        Way own{{}, way.duration, std::min(starts.last, finishes.last - way.duration)};
        end = std::max(end, own.last + own.duration);
        for (int group = 0; group < static_cast<int>(counts.size()); ++group)
            if (counts[group] > 0) own.crew.push_back({group, counts[group]});
        if (std::find(task.ways.begin(), task.ways.end(), own) == task.ways.end()) task.ways.push_back(std::move(own));
    }
}

void InTime::addCircle(int begin, int last) {
    std::vector<WorkShares::Task> work(tasks.size());
    std::vector<Tasks> abilities(last - begin);
    for (std::size_t task = 0; task < tasks.size(); ++task) {
        work[task] = {end, last - begin};
        for (const Way& way : tasks[task].ways) {
            int people = 0;
            for (const auto& [group, count] : way.crew) {
                if (places[group] < begin || places[group] >= last) continue;
                people += count;
                for (int place = places[group]; place < places[group + 1]; ++place)
                    abilities[place - begin] |= static_cast<Tasks>(1 << task);
            }
            // Duration and people are each the least of all ways, even if no single way has both:
            // three people for 4 or one for 10 count as one for 4. So the work is never overrated,
            // and haveTime doesn't refuse a set for work it could avoid.
            work[task] = {std::min(work[task].duration, way.duration), std::min(work[task].people, people)};
        }
        if (tasks[task].ways.empty()) work[task].people = 0;
    }
    circles.push_back({begin, last, {std::move(work), std::move(abilities)}});
}

// ---- their time

bool InTime::isPossible(Tasks some, const Staff& staff, int from) {
    // Places beyond the last group stay 0 in every call, because areNoLater compares the whole
    // array.
    Times free{};
    std::vector<int> next = places;
    auto own = staff.free.begin();
    // own moves on for kinds without a group too, as staff lists everybody.
    for (std::size_t kind = 0; kind < groups.size(); own += plan.counts[kind++]) {
        if (groups[kind] == none) continue;
        int& place = next[groups[kind]];
        std::copy_n(own, plan.counts[kind], free.begin() + place);
        place += plan.counts[kind];
    }
    for (std::size_t group = 0; group + 1 < places.size(); ++group)
        std::sort(free.begin() + places[group], free.begin() + places[group + 1]);
    return isPossible(some, free, from);
}

static bool areNoLater(const Staff::Times& some, const Staff::Times& others) {
    return std::equal(some.begin(), some.end(), others.begin(), [](int a, int b) { return a <= b; });
}

bool InTime::isPossible(Tasks some, Times free, int from) {
    if (some == 0) return true;
    for (int place = 0; place < places.back(); ++place) free[place] = std::max(free[place], from);
    auto& [possible, impossible] = known[some]; // which stay where they are
    const auto areSooner = [&](const Times& others) { return areNoLater(others, free); };
    const auto areLater = [&](const Times& others) { return areNoLater(free, others); };
    // If it was impossible with people free from 4 and 6, it is with 5 and 6; if it was possible,
    // it is with 3 and 6. So of the possible ones only the latest times are worth keeping, and of
    // the impossible ones the soonest.
    if (std::any_of(impossible.begin(), impossible.end(), areSooner)) return false;
    if (std::any_of(possible.begin(), possible.end(), areLater)) return true;
    const bool isPossible = haveTime(some, free) && tryAll(some, free, from);
    if (isPossible) {
        std::erase_if(possible, areSooner);
        possible.push_back(free);
    } else {
        std::erase_if(impossible, areLater);
        impossible.push_back(free);
    }
    return isPossible;
}

bool InTime::haveTime(Tasks some, const Times& free) const {
    Times left;
    std::transform(free.begin(), free.end(), left.begin(), [this](int time) { return std::max(end - time, 0); });
    return std::all_of(circles.begin(), circles.end(), [&](const Circle& circle) {
        return circle.shares.exist(some, std::span(left).subspan(circle.begin, circle.end - circle.begin));
    });
}

bool InTime::tryAll(Tasks some, const Times& free, int from) {
    // Each task left is tried as the next to start. Its start is handed on as from, so later ones
    // can't start before it and a schedule is built up in the order of its starts.
    for (Tasks left = some; left != 0; left &= left - 1) {
        const Task& task = tasks[std::countr_zero(left)];
        for (const Way& way : task.ways) {
            int start = std::max(task.first, from);
            // Within a group the times are sorted, so this is when count of its people are free.
            for (const auto& [group, count] : way.crew) start = std::max(start, free[places[group] + count - 1]);
            if (start > way.last) continue;
            Times next = free;
            occupy(next, way, start);
            if (isPossible(static_cast<Tasks>(some & ~(left & -left)), next, start)) return true;
        }
    }
    return false;
}

// Of those who are free, the last ones do it.
void InTime::occupy(Times& free, const Way& way, int start) const {
    for (const auto& [group, count] : way.crew) {
        const auto last = free.begin() + places[group + 1];
        // For times 2, 5 and 9, a start at 6 and a duration of 5, the one free from 5 is taken
        // until 11, and sorting gives 2, 9 and 11. Those before him are untouched, so only the
        // part from him on needs sorting.
        const auto busy = std::upper_bound(free.begin() + places[group], last, start);
        std::fill(busy - count, busy, start + way.duration);
        std::sort(busy - count, last);
    }
}

} // namespace interval
