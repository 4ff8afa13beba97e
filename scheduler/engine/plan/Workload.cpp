/*
 * Works out a length that no plan can go below, from the work that falls to groups of people and
 * crews. The constructor begins with the longest way through a single block, gathers the groups
 * with their tasks, and then measures one group after another. The order counts: mixed groups grow
 * out of the people and crew groups already there, and each measurement looks at windows half as
 * long as the bound so far, which it may raise for the next. At last the bound moves to a moment
 * at which a shortest plan can end.
 */
#include "scheduler/engine/plan/Workload.h"
#include "scheduler/engine/plan/Ticks.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>

Workload::Workload(const ProjectPlan& plan) : plan_(plan) {
    for (const ProjectPlan::Block& block : plan.blocks) leastLength_ = std::max(leastLength_, block.head + block.tail);
    for (const People& people : FindPeople()) AddPeople(people);
    AddCrews();
    AddMixed();
    for (const Group& group : groups_) Measure(group);
    leastLength_ = Ticks(plan).FirstPlace(leastLength_);
}

// All groups that have work of their own, and what they are together where they share people.
std::vector<Workload::People> Workload::FindPeople() const {
    constexpr std::size_t most = 60; // pools and their unions: beyond, they tell little more
    std::set<People> known;
    std::vector<People> single, several;
    std::vector<char> isUsed(plan_.groups.size());
    for (const ProjectPlan::Block& block : plan_.blocks)
        for (const ProjectPlan::PeopleUse& use : block.people) isUsed[use.group] |= use.exclusive && Counts(use);
    for (const ProjectPlan::Hold& hold : plan_.holds)
        for (const ProjectPlan::PeopleUse& use : hold.people) isUsed[use.group] |= use.exclusive;
    // `known` keeps out a second group of the same people. Single persons aren't joined with
    // others below: a group that shares somebody with them contains them already, so the union
    // would be nothing new.
    for (std::size_t i = 0; i < plan_.groups.size(); ++i)
        if (isUsed[i] && known.insert(plan_.groups[i]).second)
            (plan_.groups[i].size() == 1 ? single : several).push_back(plan_.groups[i]);
    // The list grows while it is walked, so unions are joined in their turn: {1, 2}, {2, 3} and
    // {3, 4} give {1, 2, 3} first, and that with {3, 4} gives {1, 2, 3, 4}.
    for (std::size_t i = 0; i < several.size() && several.size() < most; ++i)
        for (std::size_t j = 0; j < i && several.size() < most; ++j) {
            People both, all;
            std::set_intersection(several[i].begin(), several[i].end(), several[j].begin(), several[j].end(),
                                  std::back_inserter(both));
            std::set_union(several[i].begin(), several[i].end(), several[j].begin(), several[j].end(),
                           std::back_inserter(all));
            if (!both.empty() && known.insert(all).second) several.push_back(std::move(all));
        }
    single.insert(single.end(), several.begin(), several.end());
    return single;
}

// Work counts here only if nobody else could do it, so its whole pool has to lie within these
// people: for {1, 2}, the pool {2} does, but {2, 3} doesn't. Both lists have to be in order for
// std::includes.
void Workload::AddPeople(const People& people) {
    std::vector<char> isInside; // by group
    for (const People& group : plan_.groups)
        isInside.push_back(std::includes(people.begin(), people.end(), group.begin(), group.end()));
    Group all{int(people.size()), {}};
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b)
        for (const ProjectPlan::PeopleUse& use : plan_.blocks[b].people)
            if (use.exclusive && isInside[use.group] && (Counts(use) || (people.size() == 1 && IsMoment(use))))
                all.tasks.push_back({use, int(b), use.count});
    for (const ProjectPlan::Hold& hold : plan_.holds)
        for (const ProjectPlan::PeopleUse& use : hold.people)
            if (hold.isExact && use.exclusive && isInside[use.group])
                all.tasks.push_back({{0, hold.shortest}, hold.first, use.count, hold.last});
    groups_.push_back(std::move(all));
}

void Workload::AddCrews() {
    // A crew's group is found by its distance from here, so even a crew without tasks needs one.
    const std::size_t first = groups_.size();
    for (const int capacity : plan_.crews) groups_.push_back({capacity, {}, true});
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b)
        for (const ProjectPlan::CrewUse& use : plan_.blocks[b].crews)
            if (Counts(use)) groups_[first + use.crew].tasks.push_back({use, int(b), use.amount});
    for (const ProjectPlan::Hold& hold : plan_.holds)
        for (const ProjectPlan::CrewUse& use : hold.crews)
            if (hold.isExact)
                groups_[first + use.crew].tasks.push_back({{0, hold.shortest}, hold.first, use.amount, hold.last});
}

namespace {

// All that the block needs, it needs from its start to its end.
bool isPlain(const ProjectPlan::Block& block) {
    // AddMixed counts a block with its full length. If a need covered only a part of it, two
    // blocks that share this need could still overlap, and the count would be too high.
    const auto isAll = [&](const ProjectPlan::Stay& stay) {
        return !stay.isWhole || (stay.delay == 0 && stay.duration == block.length);
    };
    return std::all_of(block.people.begin(), block.people.end(), isAll) &&
           std::all_of(block.crews.begin(), block.crews.end(), isAll);
}

} // namespace

bool Workload::AreApart(int block, int other) const {
    const ProjectPlan::Block &a = plan_.blocks[block], &b = plan_.blocks[other];
    for (const ProjectPlan::PeopleUse& use : a.people)
        for (const ProjectPlan::PeopleUse& rival : b.people)
            if (use.isWhole && rival.isWhole && use.exclusive && rival.exclusive && use.group == rival.group &&
                plan_.groups[use.group].size() == 1)
                return true;
    if (a.length == 0 || b.length == 0) return false; // it takes no crew
    // In a crew of 5, needs of 3 and 3 keep two blocks apart, as 3 > 5 - 3; needs of 3 and 2
    // don't.
    for (const ProjectPlan::CrewUse& use : a.crews)
        for (const ProjectPlan::CrewUse& rival : b.crews)
            if (use.crew == rival.crew && use.amount > plan_.crews[use.crew] - rival.amount) return true;
    return false;
}

// Each machine, and the large needs of each crew, with whatever else can't run beside any of them.
void Workload::AddMixed() {
    constexpr std::size_t most = 50; // blocks
    const int count = int(plan_.blocks.size());
    if (plan_.blocks.size() > most) return;
    std::set<std::vector<int>> known;
    for (std::size_t g = 0, single = groups_.size(); g < single; ++g) {
        std::vector<int> together;
        // A block joins only if it is apart from each one already in, so no two of them ever
        // overlap. Who comes first decides: the result needn't be the largest such set.
        const auto add = [&](int block) {
            const bool fits = isPlain(plan_.blocks[block]) && std::all_of(together.begin(), together.end(), [&](int b) {
                                  return b != block && AreApart(b, block);
                              });
            if (fits) together.push_back(block);
        };
        // Two tasks that each take more than half can't run side by side: of 5, 3 is enough (3 >
        // 2), 2 isn't (2 > 3).
        for (const Task& task : groups_[g].tasks)
            if (task.last < 0 && task.amount > groups_[g].capacity - task.amount) add(task.block);
        const std::size_t own = together.size();
        for (int block = 0; block < count; ++block) add(block);
        // Sorted, so that `known` recognises the same blocks when another group leads to them. If
        // no block has joined beyond the group's own, there is nothing to add.
        std::sort(together.begin(), together.end());
        if (together.size() == own || !known.insert(together).second) continue;
        Group mixed{1, {}};
        for (const int block : together) mixed.tasks.push_back({{0, plan_.blocks[block].length}, block, 1});
        groups_.push_back(std::move(mixed));
    }
}

void Workload::Measure(const Group& group) {
    Time work = 0, head = ProjectPlan::never, tail = ProjectPlan::never;
    for (const Task& task : group.tasks) {
        if (task.last >= 0) continue; // it may take no time
        const ProjectPlan::Block& block = plan_.blocks[task.block];
        work += task.duration * task.amount;
        head = std::min(head, block.head + task.delay);
        tail = std::min(tail, block.tail - task.delay - task.duration);
    }
    if (work == 0 || group.capacity <= 0) return;
    // Rounded up, as somebody has to do the odd unit: 5 units for 2 people take (5 + 2 - 1) / 2 =
    // 3.
    const Time units = (work / plan_.unit + group.capacity - 1) / group.capacity;
    leastLength_ = std::max(leastLength_, head + units * plan_.unit + tail);
    // No plan is shorter than the bound so far, so its first and last halves can't overlap in any
    // plan.
    const Time half = leastLength_ / 2; // so that no idle time counts twice
    const Time taken = work + LeastIdleTime(group, false, half) + LeastIdleTime(group, true, half);
    leastLength_ = std::max(leastLength_, (taken + group.capacity - 1) / group.capacity);
}

// From then on, each of the group has so much to do that it makes no difference what else comes.
Workload::Time Workload::BusyFrom(const Group& group, bool atEnd) const {
    const std::size_t enough = std::max<std::size_t>(1000, 20 * std::size_t(group.capacity));
    if (group.tasks.size() <= enough) return ProjectPlan::never;
    std::vector<Time> begins;
    begins.reserve(group.tasks.size());
    for (const Task& task : group.tasks) begins.push_back(EarliestBegin(task, atEnd));
    // Only this one place has to be right, so a full sort isn't needed: with `enough` at 1,000,
    // that many tasks can begin by the time returned, or earlier.
    std::nth_element(begins.begin(), begins.begin() + std::ptrdiff_t(enough), begins.end());
    return begins[enough];
}

// However the group works, so much of its time is lost within the first time of the plan, or the last: each task begins
// as soon as what comes before it allows, and only those wait for each other that need the same person or machine.
Workload::Time Workload::LeastIdleTime(const Group& group, bool atEnd, Time within) const {
    // A shorter window can only find less idle time, so the bound stays true.
    within = std::min(within, BusyFrom(group, atEnd));
    struct Work {
        Time begin, duration;
        int amount;
        bool operator<(const Work& other) const { return begin < other.begin; }
    };
    std::map<std::array<int, 3>, std::vector<Work>> queues; // of each such person or machine, for equal amounts
    std::vector<std::pair<Time, Time>> changes;             // of how many work
    const auto add = [&](const Work& work) {
        changes.push_back({work.begin, work.amount});
        changes.push_back({work.begin + work.duration, -work.amount});
    };
    for (std::size_t i = 0, nth = 0; i < group.tasks.size(); ++i) {
        const Task& task = group.tasks[i];
        // Tasks of one block stand next to each other in the list, and their number gives each a
        // queue of its own. In a common queue the second would wait for the first, and too much
        // idle time would be counted.
        nth = i > 0 && group.tasks[i - 1].block == task.block ? nth + 1 : 0; // of one block run at the same time
        if (task.last >= 0) continue;
        const Time begin = EarliestBegin(task, atEnd);
        if (begin >= within) continue;
        if (const int keeper = KeeperOf(task); keeper >= 0)
            queues[{keeper, task.amount, int(nth)}].push_back({begin, task.duration, task.amount});
        else
            add({begin, task.duration, task.amount});
    }
    for (auto& [keeper, queue] : queues) {
        std::sort(queue.begin(), queue.end());
        Time free = 0;
        // Two tasks of one machine that could both begin at 0 and take 2 and 3 run from 0 to 2 and
        // from 2 to 5.
        for (Work& work : queue) {
            work.begin = std::max(free, work.begin);
            free = work.begin + work.duration;
            add(work);
        }
    }
    changes.push_back({within, 0});
    std::sort(changes.begin(), changes.end());
    Time now = 0, working = 0, idle = 0, most = 0;
    for (const auto& [time, change] : changes) {
        if (time > within) break;
        idle += (group.capacity - working) * (time - now);
        // More may be at work than the capacity, and then the sum falls. But what was lost up to
        // an earlier moment stays lost, so the highest sum counts: two people without work until 3
        // lose 6, and five tasks at once for 1 afterwards lower the sum to 3, not the result.
        most = std::max(most, idle);
        now = time;
        working += change;
    }
    return most;
}

// The person or machine that the task needs all the time: the busiest one, if there are several; -1: none.
int Workload::KeeperOf(const Task& task) const {
    int keeper = -1;
    for (const ProjectPlan::PeopleUse& use : plan_.blocks[task.block].people) {
        const std::vector<int>& people = plan_.groups[use.group];
        const bool isKept = use.exclusive && use.isWhole && people.size() == 1 && use.delay == task.delay &&
                            use.duration == task.duration;
        if (isKept && (keeper < 0 || plan_.people[people[0]].ownWork > plan_.people[keeper].ownWork))
            keeper = people[0];
    }
    return keeper;
}
