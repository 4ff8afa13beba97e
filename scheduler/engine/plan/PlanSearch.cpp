#include "scheduler/engine/plan/PlanSearch.h"
#include "scheduler/engine/plan/projects.h"

#include <algorithm>
#include <set>
#include <tuple>

namespace {

// A large plan takes long for each schedule: fewer of them, more often chosen, are better then.
std::size_t populationSize(std::size_t blocks) { return blocks > 2000 ? 10 : blocks > 300 ? 30 : 60; }

constexpr double growth = 1.5; // of the patience with what is mended next

} // namespace

PlanSearch::PlanSearch(const ProjectPlan& plan, std::function<bool()> stops)
    : plan_(plan), stops_(stops), list_(plan, stops), size_(populationSize(plan.blocks.size())) {
    double sum = 0;
    for (const ProjectPlan::Block& block : plan.blocks)
        for (const ProjectPlan::PeopleUse& use : block.people) sum += double(use.duration);
    mean_ = sum / double(std::max<std::size_t>(plan.blocks.size(), 1)) + double(plan.unit);
    FindPools();
    projects_ = FindProjects(plan);
    for (const int project : projects_) projectCount_ = std::max(projectCount_, project + 1);
    if (PartialSchedule::Knows(plan)) repair_.emplace(plan, stops);
}

// In the order in which the blocks have to start: for an end at the aim, for their own latest times, or for any end at
// all. Where late ones can be mended soon, two are enough.
bool PlanSearch::FindFirst(Time aim) {
    const bool areTwoEnough = repair_ && plan_.holds.empty();
    for (const Time end : {aim, ProjectPlan::never, -ProjectPlan::never})
        for (const Preference preference : {Preference::ownWork, Preference::waiting}) {
            if (HasSchedule()) return true;
            if (areTwoEnough && (preference != Preference::ownWork || end < 0)) continue;
            if (!list_.Run(StartsFor(end), preference, {})) continue;
            Schedule first = list_.Result();
            if (first.lateness > 0 && !areTwoEnough) Tighten(first);
            Keep(std::move(first));
            if (stops_()) return HasSchedule();
        }
    return HasSchedule();
}

// When the blocks have to start for an end like that.
std::vector<PlanSearch::Time> PlanSearch::StartsFor(Time end) const {
    std::vector<Time> starts;
    for (const ProjectPlan::Block& block : plan_.blocks)
        starts.push_back(std::min({block.latest, block.wanted, end - block.tail}));
    return starts;
}

bool PlanSearch::Improve(long work, Time aim) {
    const auto before = Value();
    list_.AimAt(aim_ = aim);
    turnEnd_ = Work() + work;
    while (HasTime() && !IsGoodEnough()) TakeTurn();
    return Value() < before;
}

// Breeds or mends: whoever had a gain goes on, and else they share the time.
void PlanSearch::TakeTurn() {
    const bool isSoonest = !HasSchedule() && plan_.holds.empty();
    const double share = ShareOfMending();
    const double first = isSoonest ? 5000 * double(plan_.blocks.size()) : 0;
    const bool mends =
        repair_ && (!HasSchedule() || plan_.losses.empty()) && double(mended_) <= first + share * double(bred_);
    const long work = Work();
    const auto before = Value();
    const bool isCloser = mends && Mend();
    if (!mends) Breed();
    long& fruitless = mends ? mended_ : bred_;
    if (Value() < before)
        fruitless = 0;
    else if (!isCloser) // no gain yet, as mending always comes closer at first: but it may go on
        fruitless += Work() - work;
}

// Of the time for breeding. Mending finds schedules soonest, and is best at shortening what has to follow soon. But
// what parents hold is mended slowly.
double PlanSearch::ShareOfMending() const {
    if (!plan_.holds.empty()) return HasSchedule() ? 0.125 : 1;
    return HasSchedule() && plan_.knots.empty() ? 1 : 10;
}

bool PlanSearch::IsGoodEnough() const {
    return HasSchedule() && (plan_.losses.empty() ? best_.length <= aim_ : best_.loss == 0);
}

// ---- what the next child has from its parents

void PlanSearch::Inherit(const Schedule& parent) {
    constexpr int outOfTen = 6; // follow the parent's choices of people
    keys_ = parent.starts;
    if (Below(10) < outOfTen) choices_ = parent.choices;
    preference_ = Below(3) ? parent.preference : AnyPreference();
}

void PlanSearch::PrepareChild() {
    choices_.clear();
    preference_ = AnyPreference();
    if (!given_.empty()) {
        keys_ = std::move(given_);
        choices_ = std::move(givenChoices_);
        given_.clear();
    } else if (plainRules_ < ListSchedule::preferences) {
        keys_ = StartsFor(aim_);
        preference_ = Preference(plainRules_++);
    } else if (population_.empty()) {
        keys_.clear();
        for (const ProjectPlan::Block& block : plan_.blocks) keys_.push_back(Noise(3 * mean_) - block.tail);
    } else if (CanStagger() && Below(2)) {
        Stagger();
    } else if (population_.size() >= 3 && Below(2)) {
        ChangeLittle(AnyParent());
    } else if (population_.size() < size_ || Below(10) == 0) {
        Shake(AnyParent());
    } else {
        const Schedule& first = AnyParent();
        Cross(first, AnyParent());
    }
}

void PlanSearch::FindPools() {
    pools_.assign(plan_.people.size(), -1);
    for (std::size_t g = 0; g < plan_.groups.size(); ++g)
        for (const int person : plan_.groups[g])
            if (pools_[person] < 0 || plan_.groups[g].size() > plan_.groups[pools_[person]].size())
                pools_[person] = int(g);
}

int PlanSearch::PoolOf(const ProjectPlan::PeopleUse& use) const {
    const std::vector<int>& group = plan_.groups[use.group];
    return group.empty() ? -1 : pools_[group[0]];
}

// What begins too late, or later than a goal wants. If nothing does: what still goes on when the plan should be over.
std::vector<int> PlanSearch::LateBlocks(const Schedule& schedule) const {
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
int PlanSearch::LastPool(const Schedule& schedule) {
    std::vector<int> last;
    for (const int b : LateBlocks(schedule))
        for (const ProjectPlan::PeopleUse& use : plan_.blocks[b].people) last.push_back(PoolOf(use));
    return last.empty() ? -1 : last[Below(int(last.size()))];
}

// All that is done by the pool, or by anybody, in the order of people and times.
std::vector<PlanSearch::Task> PlanSearch::TasksOf(int pool, const Schedule& schedule) const {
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

void PlanSearch::ChangeLittle(const Schedule& parent) {
    Inherit(parent);
    if (!plan_.losses.empty() && Below(2)) return MoveWhole(parent);
    if (Below(2) && HurryLast(parent)) return;
    const std::vector<Task> tasks = TasksOf(LastPool(parent), parent);
    const int way = Below(4);
    const bool isChanged = way == 0 ? SwapPeople(parent, tasks) : way > 1 && FillGap(parent, tasks);
    if (!isChanged) MoveSome(parent, tasks);
}

// Something that the goal counts comes earlier or later, with all that it needs.
void PlanSearch::MoveWhole(const Schedule& parent) {
    for (int left = 1 + Below(2); left > 0; --left) {
        const int block = plan_.losses[Below(int(plan_.losses.size()))].block;
        const double most = mean_ * (1 << Below(6));
        const Time later = Noise(2 * most) - Time(most);
        std::vector<int> open{block};
        std::set<int> moved{block};
        while (!open.empty()) {
            const int b = open.back();
            open.pop_back();
            keys_[b] = parent.starts[b] + later;
            for (const ProjectPlan::Link& link : plan_.blocks[b].before)
                if (link.orders && moved.insert(link.block).second) open.push_back(link.block);
        }
    }
}

// Somewhere on a way that leads back from the end, what waits for a person comes first, or somebody else does it or
// what it waits for.
bool PlanSearch::HurryLast(const Schedule& parent) {
    const std::vector<int> late = LateBlocks(parent);
    if (late.empty()) return false;
    const std::vector<Task> tasks = TasksOf(anyPool, parent);
    const std::vector<int> waiting = FindWaiting(parent, tasks, late[Below(int(late.size()))]);
    if (waiting.empty()) return false;
    choices_ = parent.choices;
    for (int left = 1 + Below(2); left > 0; --left) {
        const int i = waiting[Below(int(waiting.size()))];
        const Task &first = tasks[i - 1], &second = tasks[i];
        if (first.choice >= 0 && Below(2))
            Relieve(first, tasks);
        else if (second.choice >= 0 && Below(2))
            choices_[second.choice] = 0;
        Hurry(second.block, keys_[first.block] - 1);
    }
    return true;
}

// Somebody else does it, and leaves a shorter task from about the same time for it.
void PlanSearch::Relieve(const Task& task, const std::vector<Task>& tasks) {
    constexpr int tries = 50;
    const Task* other = nullptr;
    const auto distance = [&](const Task& one) { return std::abs(one.begin - task.begin); };
    for (int i = 0; i < tries; ++i) {
        const Task& one = tasks[Below(int(tasks.size()))];
        const bool fits = one.choice >= 0 && one.group == task.group && one.person != task.person &&
                          one.end - one.begin < task.end - task.begin;
        if (fits && (!other || distance(one) < distance(*other))) other = &one;
    }
    if (other)
        std::swap(choices_[task.choice], choices_[other->choice]);
    else
        choices_[task.choice] = 0;
}

// One way back from the block: each on it begins as soon as another one lets it, which has to come first or keeps a
// person busy. Answers the tasks that wait for their person, who is busy with the task before.
std::vector<int> PlanSearch::FindWaiting(const Schedule& parent, const std::vector<Task>& tasks, int block) {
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
        std::swap(reasons[0], reasons[Below(int(reasons.size()))]);
        if (reasons[0].waiting >= 0) waiting.push_back(reasons[0].waiting);
    }
}

// With all that has to come first.
void PlanSearch::Hurry(int block, Time latest) {
    std::vector<std::pair<int, Time>> open{{block, latest}};
    while (!open.empty()) {
        const auto [b, key] = open.back();
        open.pop_back();
        if (keys_[b] <= key) continue;
        keys_[b] = key;
        for (const ProjectPlan::Link& link : plan_.blocks[b].before)
            if (link.orders) open.push_back({link.block, key - std::max<Time>(link.lag, 0)});
    }
}

// Somebody waits, and something that they could do by then comes later: now it comes first.
bool PlanSearch::FillGap(const Schedule& parent, const std::vector<Task>& tasks) {
    constexpr int mostTries = 50;
    std::vector<std::pair<int, Time>> gaps; // who waits, and from when on
    for (std::size_t i = 0; i < tasks.size(); ++i) {
        const bool isFirst = i == 0 || tasks[i - 1].person != tasks[i].person;
        const Time free = isFirst ? 0 : tasks[i - 1].end;
        if (tasks[i].begin > free) gaps.push_back({tasks[i].person, free});
    }
    if (gaps.empty()) return false;
    const auto [person, free] = gaps[Below(int(gaps.size()))];
    for (int tries = 0; tries < mostTries; ++tries) {
        const Task& later = tasks[Below(int(tasks.size()))];
        if (later.begin <= free || plan_.blocks[later.block].head > free) continue;
        const std::vector<int>& group = plan_.groups[later.group];
        const auto place = std::find(group.begin(), group.end(), person);
        if (place == group.end()) continue;
        choices_ = parent.choices;
        if (later.choice >= 0) choices_[later.choice] = int(place - group.begin()) + 1;
        keys_[later.block] -= later.begin - free;
        return true;
    }
    return false;
}

// Each of two people does what the other did, which takes longer or shorter.
bool PlanSearch::SwapPeople(const Schedule& parent, const std::vector<Task>& tasks) {
    constexpr int mostTries = 30;
    for (int tries = 0; tries < mostTries && !tasks.empty(); ++tries) {
        const Task &one = tasks[Below(int(tasks.size()))], &other = tasks[Below(int(tasks.size()))];
        if (one.choice < 0 || other.choice < 0 || one.group != other.group || one.person == other.person) continue;
        if (one.end - one.begin == other.end - other.begin) continue;
        choices_ = parent.choices;
        std::swap(choices_[one.choice], choices_[other.choice]);
        return true;
    }
    return false;
}

// A few single blocks, or all in one stretch of time.
void PlanSearch::MoveSome(const Schedule& parent, const std::vector<Task>& tasks) {
    std::vector<int> blocks;
    if (!tasks.empty() && Below(4))
        for (const Task& one : tasks) blocks.push_back(one.block);
    else
        blocks = plan_.order;
    if (Below(2)) {
        for (int left = 1 + Below(8); left > 0; --left)
            keys_[blocks[Below(int(blocks.size()))]] += Noise(16 * mean_) - Time(8 * mean_);
        return;
    }
    const Time begin = Noise(double(parent.length)), end = begin + Time(mean_ * (2 + Below(6)));
    for (const int b : blocks)
        if (parent.starts[b] >= begin && parent.starts[b] < end)
            keys_[b] = parent.starts[b] + Noise(6 * mean_) - Time(3 * mean_);
}

void PlanSearch::Shake(const Schedule& parent) {
    Inherit(parent);
    const double most = mean_ * (1 + Below(12)) / 2;
    for (Time& key : keys_) key += Noise(most);
}

bool PlanSearch::CanStagger() const {
    const bool areProjects = projectCount_ > 1 && 3 * projectCount_ < int(projects_.size()); // not single blocks
    return areProjects && HasSchedule() && plan_.losses.empty() && population_.size() < size_;
}

// Separate projects begin one after the other.
void PlanSearch::Stagger() {
    std::vector<double> begins;
    const double last = double(best_.length) * Below(1001) / 1000;
    for (int i = 0; i < projectCount_; ++i) begins.push_back(last * Below(1001) / 1000);
    keys_.clear();
    for (std::size_t b = 0; b < projects_.size(); ++b)
        keys_.push_back(Time(begins[projects_[b]]) - plan_.blocks[b].tail);
}

void PlanSearch::Cross(const Schedule& first, const Schedule& second) {
    Inherit(first);
    const double scale = double(first.length) / double(std::max<Time>(second.length, 1));
    if (Below(2))
        TakeTasks(first, second, scale);
    else
        TakeTimes(first, second, scale);
}

// What the last pool does comes from the second, the rest from the first.
void PlanSearch::TakeTasks(const Schedule& first, const Schedule& second, double scale) {
    for (const Task& task : TasksOf(LastPool(first), first)) {
        keys_[task.block] = Time(double(second.starts[task.block]) * scale);
        if (!choices_.empty() && task.choice >= 0) choices_[task.choice] = second.choices[task.choice];
    }
}

// One stretch of time from the first, the rest from the second.
void PlanSearch::TakeTimes(const Schedule& first, const Schedule& second, double scale) {
    const double length = double(first.length);
    const Time begin = Noise(length), end = begin + Time(length * (20 + Below(41)) / 100);
    const double most = mean_ * Below(4) / 4;
    for (std::size_t b = 0; b < keys_.size(); ++b) {
        if (keys_[b] < begin || keys_[b] >= end) keys_[b] = Time(double(second.starts[b]) * scale);
        keys_[b] += Noise(most);
    }
}

// ---- children

// Goes on with one schedule for some time, then with another. True: it isn't done, but less is left to be placed.
bool PlanSearch::Mend() {
    if (patience_ <= 0 && !TakeToMend()) {
        Breed();
        return false;
    }
    const long before = repair_->Work();
    const std::size_t fewest = repair_->Fewest();
    const bool isDone = repair_->GoOn(std::min(patience_, turnEnd_ - Work()));
    patience_ -= repair_->Work() - before;
    const bool isCloser = repair_->Fewest() < fewest;
    if (isCloser) patience_ = mostPatience_;
    if (isDone) {
        if (list_.Take(repair_->Result())) KeepForward(list_.Result());
        patience_ = 0;
        longer_ = 1;
    } else if (patience_ <= 0) {
        if (!HasSchedule() || step_ <= plan_.unit) longer_ *= growth;
        step_ /= 2;
    }
    return isCloser && !isDone;
}

// What makes room for others is put back wherever there is some, perhaps much later than it could be done: so all are
// pulled forward once more, mostly with the same people, and if that loses nothing. Where there are knots, it would
// take too long.
void PlanSearch::KeepForward(Schedule mended) {
    const bool isAsGood = plan_.knots.empty() && list_.Run(mended.starts, mended.preference, mended.choices) &&
                          !mended.IsBetterThan(list_.Result());
    Keep(isAsGood ? list_.Result() : std::move(mended));
}

// The best one, if it is in time, so that it ends earlier; or one that isn't.
bool PlanSearch::TakeToMend() {
    constexpr double toFind = 6000, toShorten = 2000; // work for each block
    if (HasSchedule()) {
        const Time most = std::min(best_.length - aim_, best_.length / 10) / 2;
        step_ = std::clamp(step_, plan_.unit, std::max(plan_.unit, most));
        if (!repair_->Take(best_, best_.length - step_)) {
            step_ /= 2;
            return false;
        }
    } else if (!TakeLate()) {
        longer_ = std::max(longer_, growth); // so the next one is another
        return false;
    }
    patience_ = mostPatience_ = long(longer_ * (HasSchedule() ? toShorten : toFind)) * long(plan_.blocks.size());
    return true;
}

// One that leaves as much time as can be before each block. But that tears apart what has to follow soon: there, and if
// no parent holds anything, the best one so far.
bool PlanSearch::TakeLate() {
    const bool isFirst = longer_ == 1 || population_.empty();
    if (isFirst && !population_.empty() && !plan_.knots.empty() && plan_.holds.empty())
        return repair_->Take(population_.front(), ProjectPlan::never);
    return list_.RunLate(isFirst ? StartsFor(ProjectPlan::never) : AnyParent().starts,
                         isFirst ? Preference::ownWork : AnyPreference()) &&
           repair_->Take(list_.Result(), ProjectPlan::never);
}

void PlanSearch::Breed() {
    constexpr int mostFruitless = 2000; // then the population has nothing more to give
    if (++fruitless_ > mostFruitless) {
        fruitless_ = 0;
        population_.clear();
    }
    PrepareChild();
    if (!list_.Run(std::move(keys_), preference_, choices_)) return;
    Schedule child = list_.Result();
    Tighten(child);
    const bool isPromising = population_.size() < size_ || child.IsBetterThan(population_.back());
    if (isPromising && plan_.losses.empty() && Below(3) == 0) TightenLong(child);
    Keep(std::move(child));
}

// With anybody free to do anything again, until nothing comes of it: large plans, where all have to be busy from the
// first to the last hour, gain most from this.
void PlanSearch::TightenLong(Schedule& child) {
    constexpr int mostFruitless = 10;
    choices_.clear();
    for (int fruitless = 0; fruitless < mostFruitless && HasTime();) fruitless = Tighten(child) ? 0 : fruitless + 1;
}

// Pushes a schedule against its end and back. True: it is better.
bool PlanSearch::Tighten(Schedule& child) {
    std::vector<Time> keys, latest;
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b) {
        const ProjectPlan::Block& block = plan_.blocks[b];
        keys.push_back(-(list_.Result().starts[b] + block.length + list_.Result().stretches[b]));
        latest.push_back(std::min(block.latest, std::max(block.wanted, child.starts[b]))); // so the goal loses no more
    }
    if (!list_.RunBackward(std::move(keys), std::move(latest), child.length)) return false;
    keys = list_.Result().starts;
    const Time first = *std::max_element(keys.begin(), keys.end()); // counted from the end
    for (Time& key : keys) key = first - key;
    if (!list_.Run(std::move(keys), child.preference, choices_)) return false;
    const bool isBetter = list_.Result().IsBetterThan(child);
    if (!child.IsBetterThan(list_.Result())) child = list_.Result();
    return isBetter;
}

void PlanSearch::Keep(Schedule child) {
    const auto isBetter = [](const Schedule& a, const Schedule& b) { return a.IsBetterThan(b); };
    if (child.IsBetterThan(best_)) best_ = child;
    const bool isFull = population_.size() >= size_;
    if (isFull && population_.back().IsBetterThan(child)) return;
    const auto [first, last] = std::equal_range(population_.begin(), population_.end(), child, isBetter);
    if (std::any_of(first, last, [&child](const Schedule& other) { return other.starts == child.starts; })) return;
    if (population_.empty() || child.IsBetterThan(population_.back())) fruitless_ = 0;
    population_.insert(last, std::move(child));
    if (isFull) population_.pop_back();
}
