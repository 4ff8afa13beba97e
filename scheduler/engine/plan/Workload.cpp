#include "scheduler/engine/plan/Workload.h"

#include <algorithm>
#include <set>

Workload::Workload(const ProjectPlan& plan) : plan_(plan) {
    for (const ProjectPlan::Block& block : plan.blocks) leastLength_ = std::max(leastLength_, block.head + block.tail);
    for (const People& people : FindPeople()) AddPeople(people);
    AddCrews();
    for (const Group& group : groups_) Measure(group);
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
    for (std::size_t i = 0; i < plan_.groups.size(); ++i)
        if (isUsed[i] && known.insert(plan_.groups[i]).second)
            (plan_.groups[i].size() == 1 ? single : several).push_back(plan_.groups[i]);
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
                all.tasks.push_back({{0, 0}, hold.first, use.count, hold.last});
    groups_.push_back(std::move(all));
}

void Workload::AddCrews() {
    const std::size_t first = groups_.size();
    for (const int capacity : plan_.crews) groups_.push_back({capacity, {}});
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b)
        for (const ProjectPlan::CrewUse& use : plan_.blocks[b].crews)
            if (Counts(use)) groups_[first + use.crew].tasks.push_back({use, int(b), use.amount});
    for (const ProjectPlan::Hold& hold : plan_.holds)
        for (const ProjectPlan::CrewUse& use : hold.crews)
            if (hold.isExact) groups_[first + use.crew].tasks.push_back({{0, 0}, hold.first, use.amount, hold.last});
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
    const Time units = (work / plan_.unit + group.capacity - 1) / group.capacity;
    leastLength_ = std::max(leastLength_, head + units * plan_.unit + tail);
}
