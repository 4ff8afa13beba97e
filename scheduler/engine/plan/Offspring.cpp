#include "scheduler/engine/plan/Offspring.h"
#include "scheduler/engine/plan/projects.h"

#include <algorithm>
#include <set>
#include <tuple>

Offspring::Offspring(const ProjectPlan& plan, Dice& dice) : plan_(plan), dice_(dice), projects_(FindProjects(plan)) {
    double sum = 0;
    for (const ProjectPlan::Block& block : plan.blocks)
        for (const ProjectPlan::PeopleUse& use : block.people) sum += double(use.duration);
    mean_ = sum / double(std::max<std::size_t>(plan.blocks.size(), 1)) + double(plan.unit);
    for (const int project : projects_) projectCount_ = std::max(projectCount_, project + 1);
    FindPools();
}

void Offspring::FindPools() {
    pools_.assign(plan_.people.size(), -1);
    for (std::size_t g = 0; g < plan_.groups.size(); ++g)
        for (const int person : plan_.groups[g])
            if (pools_[person] < 0 || plan_.groups[g].size() > plan_.groups[pools_[person]].size())
                pools_[person] = int(g);
}

int Offspring::PoolOf(const ProjectPlan::PeopleUse& use) const {
    const std::vector<int>& group = plan_.groups[use.group];
    return group.empty() ? -1 : pools_[group[0]];
}

std::vector<Offspring::Time> Offspring::Scatter() {
    std::vector<Time> keys;
    for (const ProjectPlan::Block& block : plan_.blocks) keys.push_back(Noise(3 * mean_) - block.tail);
    return keys;
}

std::vector<Offspring::Time> Offspring::Stagger(Time length) {
    std::vector<double> begins;
    const double last = double(length) * dice_.Below(1001) / 1000;
    for (int i = 0; i < projectCount_; ++i) begins.push_back(last * dice_.Below(1001) / 1000);
    std::vector<Time> keys;
    for (std::size_t b = 0; b < projects_.size(); ++b)
        keys.push_back(Time(begins[projects_[b]]) - plan_.blocks[b].tail);
    return keys;
}

void Offspring::Inherit(const Schedule& parent) {
    constexpr int outOfTen = 6; // follow the parent's choices of people
    next_.keys = parent.starts;
    next_.choices.clear();
    if (dice_.Below(10) < outOfTen) next_.choices = parent.choices;
    next_.preference = dice_.Below(3) ? parent.preference : PlanSchedule::AnyPreference(dice_);
}

Offspring::Recipe Offspring::Shake(const Schedule& parent) {
    Inherit(parent);
    const double most = mean_ * (1 + dice_.Below(12)) / 2;
    for (Time& key : next_.keys) key += Noise(most);
    return std::move(next_);
}

// ---- a little change

Offspring::Recipe Offspring::Change(const Schedule& parent) {
    Inherit(parent);
    ChangeLittle(parent);
    return std::move(next_);
}

void Offspring::ChangeLittle(const Schedule& parent) {
    if (!plan_.losses.empty() && dice_.Below(2)) return MoveWhole(parent);
    if (dice_.Below(2) && HurryLast(parent)) return;
    const std::vector<Task> tasks = TasksOf(LastPool(parent), parent);
    const int way = dice_.Below(4);
    const bool isChanged = way == 0 ? SwapPeople(parent, tasks) : way > 1 && FillGap(parent, tasks);
    if (!isChanged) MoveSome(parent, tasks);
}

// Something that the goal counts comes earlier or later, with all that it needs.
void Offspring::MoveWhole(const Schedule& parent) {
    for (int left = 1 + dice_.Below(2); left > 0; --left) {
        const int block = plan_.losses[dice_.Below(int(plan_.losses.size()))].block;
        const double most = mean_ * (1 << dice_.Below(6));
        const Time later = Noise(2 * most) - Time(most);
        std::vector<int> open{block};
        std::set<int> moved{block};
        while (!open.empty()) {
            const int b = open.back();
            open.pop_back();
            next_.keys[b] = parent.starts[b] + later;
            for (const ProjectPlan::Link& link : plan_.blocks[b].before)
                if (link.orders && moved.insert(link.block).second) open.push_back(link.block);
        }
    }
}

// Somewhere on a way that leads back from the end, what waits for a person comes first, or somebody else does it or
// what it waits for.
bool Offspring::HurryLast(const Schedule& parent) {
    const std::vector<int> late = LateBlocks(parent);
    if (late.empty()) return false;
    const std::vector<Task> tasks = TasksOf(anyPool, parent);
    const std::vector<int> waiting = FindWaiting(parent, tasks, late[dice_.Below(int(late.size()))]);
    if (waiting.empty()) return false;
    next_.choices = parent.choices;
    for (int left = 1 + dice_.Below(2); left > 0; --left) {
        const int i = waiting[dice_.Below(int(waiting.size()))];
        const Task &first = tasks[i - 1], &second = tasks[i];
        if (first.choice >= 0 && dice_.Below(2))
            Relieve(first, tasks);
        else if (second.choice >= 0 && dice_.Below(2))
            next_.choices[second.choice] = 0;
        Hurry(second.block, next_.keys[first.block] - 1);
    }
    return true;
}

// Somebody else does it, and leaves a shorter task from about the same time for it.
void Offspring::Relieve(const Task& task, const std::vector<Task>& tasks) {
    constexpr int tries = 50;
    const Task* other = nullptr;
    const auto distance = [&](const Task& one) { return std::abs(one.begin - task.begin); };
    for (int i = 0; i < tries; ++i) {
        const Task& one = tasks[dice_.Below(int(tasks.size()))];
        const bool fits = one.choice >= 0 && one.group == task.group && one.person != task.person &&
                          one.end - one.begin < task.end - task.begin;
        if (fits && (!other || distance(one) < distance(*other))) other = &one;
    }
    if (other)
        std::swap(next_.choices[task.choice], next_.choices[other->choice]);
    else
        next_.choices[task.choice] = 0;
}

// One way back from the block: each on it begins as soon as another one lets it, which has to come first or keeps a
// person busy. Answers the tasks that wait for their person, who is busy with the task before.
std::vector<int> Offspring::FindWaiting(const Schedule& parent, const std::vector<Task>& tasks, int block) {
    std::vector<std::vector<int>> byBlock(plan_.blocks.size());
    for (std::size_t i = 0; i < tasks.size(); ++i) byBlock[tasks[i].block].push_back(int(i));
    struct Reason {
        int block;
        int waiting; // a task; -1: the order says so
    };
    std::vector<int> waiting;
    for (std::vector<Reason> reasons;; block = reasons[0].block) {
        reasons.clear();
        const Time start = parent.starts[block];
        for (const ProjectPlan::Link& link : plan_.blocks[block].before)
            if (parent.starts[link.block] + link.lag + (link.fromEnd ? parent.stretches[link.block] : 0) >= start)
                reasons.push_back({link.block, -1});
        for (const int i : byBlock[block])
            if (i > 0 && tasks[i - 1].person == tasks[i].person && tasks[i - 1].end == tasks[i].begin)
                reasons.push_back({tasks[i - 1].block, i});
        std::erase_if(reasons, [&](const Reason& reason) { return parent.starts[reason.block] >= start; });
        if (reasons.empty()) return waiting;
        std::swap(reasons[0], reasons[dice_.Below(int(reasons.size()))]);
        if (reasons[0].waiting >= 0) waiting.push_back(reasons[0].waiting);
    }
}

// With all that has to come first.
void Offspring::Hurry(int block, Time latest) {
    std::vector<std::pair<int, Time>> open{{block, latest}};
    while (!open.empty()) {
        const auto [b, key] = open.back();
        open.pop_back();
        if (next_.keys[b] <= key) continue;
        next_.keys[b] = key;
        for (const ProjectPlan::Link& link : plan_.blocks[b].before)
            if (link.orders) open.push_back({link.block, key - std::max<Time>(link.lag, 0)});
    }
}

// Somebody waits, and something that they could do by then comes later: now it comes first.
bool Offspring::FillGap(const Schedule& parent, const std::vector<Task>& tasks) {
    constexpr int mostTries = 50;
    std::vector<std::pair<int, Time>> gaps; // who waits, and from when on
    for (std::size_t i = 0; i < tasks.size(); ++i) {
        const bool isFirst = i == 0 || tasks[i - 1].person != tasks[i].person;
        const Time free = isFirst ? 0 : tasks[i - 1].end;
        if (tasks[i].begin > free) gaps.push_back({tasks[i].person, free});
    }
    if (gaps.empty()) return false;
    const auto [person, free] = gaps[dice_.Below(int(gaps.size()))];
    for (int tries = 0; tries < mostTries; ++tries) {
        const Task& later = tasks[dice_.Below(int(tasks.size()))];
        if (later.begin <= free || plan_.blocks[later.block].head > free) continue;
        const std::vector<int>& group = plan_.groups[later.group];
        const auto place = std::find(group.begin(), group.end(), person);
        if (place == group.end()) continue;
        next_.choices = parent.choices;
        if (later.choice >= 0) next_.choices[later.choice] = int(place - group.begin()) + 1;
        next_.keys[later.block] -= later.begin - free;
        return true;
    }
    return false;
}

// Each of two people does what the other did, which takes longer or shorter.
bool Offspring::SwapPeople(const Schedule& parent, const std::vector<Task>& tasks) {
    constexpr int mostTries = 30;
    for (int tries = 0; tries < mostTries && !tasks.empty(); ++tries) {
        const Task &one = tasks[dice_.Below(int(tasks.size()))], &other = tasks[dice_.Below(int(tasks.size()))];
        if (one.choice < 0 || other.choice < 0 || one.group != other.group || one.person == other.person) continue;
        if (one.end - one.begin == other.end - other.begin) continue;
        next_.choices = parent.choices;
        std::swap(next_.choices[one.choice], next_.choices[other.choice]);
        return true;
    }
    return false;
}

// A few single blocks, or all in one stretch of time.
void Offspring::MoveSome(const Schedule& parent, const std::vector<Task>& tasks) {
    std::vector<int> blocks;
    if (!tasks.empty() && dice_.Below(4))
        for (const Task& one : tasks) blocks.push_back(one.block);
    else
        blocks = plan_.order;
    if (dice_.Below(2)) {
        for (int left = 1 + dice_.Below(8); left > 0; --left)
            next_.keys[blocks[dice_.Below(int(blocks.size()))]] += Noise(16 * mean_) - Time(8 * mean_);
        return;
    }
    const Time begin = Noise(double(parent.length)), end = begin + Time(mean_ * (2 + dice_.Below(6)));
    for (const int b : blocks)
        if (parent.starts[b] >= begin && parent.starts[b] < end)
            next_.keys[b] = parent.starts[b] + Noise(6 * mean_) - Time(3 * mean_);
}

// ---- two parents

Offspring::Recipe Offspring::Cross(const Schedule& first, const Schedule& second) {
    Inherit(first);
    const double scale = double(first.length) / double(std::max<Time>(second.length, 1));
    if (dice_.Below(2))
        TakeTasks(first, second, scale);
    else
        TakeTimes(first, second, scale);
    return std::move(next_);
}

// What the last pool does comes from the second, the rest from the first.
void Offspring::TakeTasks(const Schedule& first, const Schedule& second, double scale) {
    for (const Task& task : TasksOf(LastPool(first), first)) {
        next_.keys[task.block] = Time(double(second.starts[task.block]) * scale);
        if (!next_.choices.empty() && task.choice >= 0) next_.choices[task.choice] = second.choices[task.choice];
    }
}

// One stretch of time from the first, the rest from the second.
void Offspring::TakeTimes(const Schedule& first, const Schedule& second, double scale) {
    const double length = double(first.length);
    const Time begin = Noise(length), end = begin + Time(length * (20 + dice_.Below(41)) / 100);
    const double most = mean_ * dice_.Below(4) / 4;
    for (std::size_t b = 0; b < next_.keys.size(); ++b) {
        if (next_.keys[b] < begin || next_.keys[b] >= end) next_.keys[b] = Time(double(second.starts[b]) * scale);
        next_.keys[b] += Noise(most);
    }
}

// ---- who does what

// What begins too late, or later than a goal wants. If nothing does: what still goes on when the plan should be over.
std::vector<int> Offspring::LateBlocks(const Schedule& schedule) const {
    std::vector<int> late;
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b) {
        const ProjectPlan::Block& block = plan_.blocks[b];
        const bool isLate = schedule.lateness > 0 ? schedule.starts[b] > block.latest
                            : schedule.loss > 0   ? schedule.starts[b] > block.wanted
                                                  : schedule.starts[b] + block.length + schedule.stretches[b] > aim_;
        if (isLate) late.push_back(int(b));
    }
    return late;
}

// One of the pools, or machines, that still work then; -1: none.
int Offspring::LastPool(const Schedule& schedule) {
    std::vector<int> last;
    for (const int b : LateBlocks(schedule))
        for (const ProjectPlan::PeopleUse& use : plan_.blocks[b].people) last.push_back(PoolOf(use));
    return last.empty() ? -1 : last[dice_.Below(int(last.size()))];
}

// All that is done by the pool, or by anybody, in the order of people and times.
std::vector<Offspring::Task> Offspring::TasksOf(int pool, const Schedule& schedule) const {
    std::vector<Task> tasks;
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b)
        for (const ProjectPlan::PeopleUse& use : plan_.blocks[b].people)
            for (int i = 0; i < use.count && (pool == anyPool || PoolOf(use) == pool); ++i) {
                const int choice = use.firstChoice < 0 ? -1 : use.firstChoice + i;
                const int place = choice < 0 ? i + 1 : schedule.choices[choice];
                if (place == 0 || place > int(plan_.groups[use.group].size())) continue;
                const Time begin = schedule.starts[b] + use.delay;
                const Time end = begin + use.duration + (use.isWhole ? schedule.stretches[b] : 0);
                tasks.push_back({plan_.groups[use.group][place - 1], begin, end, int(b), use.group, choice});
            }
    std::sort(tasks.begin(), tasks.end(),
              [](const Task& a, const Task& b) { return std::tie(a.person, a.begin) < std::tie(b.person, b.begin); });
    return tasks;
}
