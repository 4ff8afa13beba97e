/*
 * Lets a small team swap tasks so that one more fits in. Share gathers the team with its tasks and
 * sorts these by beginning; FindStates then builds one layer of states per task, all in one
 * vector, where each state points back to the one it came from. The cheapest way is read from the
 * last state backwards. Each call overwrites team, ranges, tasks and states.
 */
#include "scheduler/engine/plan/Handover.h"

namespace {

constexpr int nobody = -1;

template <class List>
bool contains(const List& list, int value) {
    return std::find(list.begin(), list.end(), value) != list.end();
}

} // namespace

Handover::Handover(const PartialSchedule& schedule, std::function<double(int)> costOf)
    : schedule_(schedule), costOf_(std::move(costOf)), groups_(schedule.Groups()) {
    // Follow looks people up by binary search, which needs this order.
    for (std::vector<int>& group : groups_) std::sort(group.begin(), group.end());
}

bool Handover::Share(const Task& task, const std::vector<int>& busy, double most) {
    tasks_.clear();
    work_ += 100;
    ChooseTeam(task, busy);
    // Added only now, so that ChooseTeam draws further groups from turns that somebody has
    // already.
    tasks_.push_back(task);
    std::sort(tasks_.begin(), tasks_.end(), [](const Task& a, const Task& b) { return a.begin < b.begin; });
    if (!FindStates(most)) return false;
    // Behind the last task, Add raises all free times to `never`, so its layer holds a single
    // state.
    int state = int(states_.size()) - 1; // all ways lead to it
    for (auto done = tasks_.rbegin(); done != tasks_.rend(); ++done, state = states_[state].before)
        done->person = states_[state].member == nobody ? nobody : team_[states_[state].member];
    return true;
}

// Somebody who can do the task, and others who can do something of what the first ones do, and have time for it. There
// may be fewer of them.
void Handover::ChooseTeam(const Task& task, const std::vector<int>& busy) {
    constexpr int tries = 10;
    team_.fill(nobody);
    ranges_.fill({0, 0});
    int group = task.group;
    for (int i = 0; i < people; ++i) {
        Time least = ProjectPlan::never;
        // The first one is a single draw, the others are the least loaded of up to ten.
        for (int left = i == 0 ? 1 : tries; left > 0; --left) {
            const int person = AnyOf(groups_[group]);
            if (contains(team_, person) || contains(busy, person)) continue;
            const Time work = WorkOf(person, task);
            if (work >= least) continue;
            least = work;
            team_[i] = person;
        }
        // The places left keep `nobody` and an empty range, so Follow gives them nothing.
        if (team_[i] == nobody) return;
        ranges_[i] = AddTasks(team_[i], task);
        if (!tasks_.empty()) group = AnyOf(tasks_).group;
    }
}

Handover::Time Handover::WorkOf(int person, const Task& during) const {
    const std::vector<int>& line = schedule_.Line(person);
    auto turn = schedule_.FirstBehind(person, during.begin);
    Time work = 0;
    // Only the overlap counts: for a task from 10 to 20, a turn from 8 to 13 adds 3.
    for (; turn != line.end() && schedule_.EarlyBegin(*turn) < during.end; ++turn)
        work += std::min(schedule_.EarlyEnd(*turn), during.end) - std::max(schedule_.EarlyBegin(*turn), during.begin);
    return work;
}

// What the person does at that time, and a little before and behind.
Handover::Range Handover::AddTasks(int person, const Task& around) {
    constexpr int most = 4;
    const std::vector<int>& line = schedule_.Line(person);
    auto first = schedule_.FirstBehind(person, around.begin);
    auto end = std::lower_bound(first, line.end(), around.end,
                                [this](int turn, Time time) { return schedule_.EarlyBegin(turn) < time; });
    // Up to three more turns on either side, as far as the line has them.
    first -= std::min<std::ptrdiff_t>(first - line.begin(), dice_.Below(most));
    end += std::min<std::ptrdiff_t>(line.end() - end, dice_.Below(most));
    // What costs nothing is left out, so its time counts as free.
    for (auto turn = first; turn != end; ++turn)
        if (const double cost = costOf_(schedule_.Turns()[*turn].item); cost > 0)
            tasks_.push_back(
                {*turn, schedule_.Turns()[*turn].group, schedule_.EarlyBegin(*turn), schedule_.EarlyEnd(*turn), cost});
    // The turns next to these stay where they are, and bound the time that can be shared out.
    return {first == line.begin() ? 0 : schedule_.EarlyEnd(first[-1]),
            end == line.end() ? ProjectPlan::never : schedule_.EarlyBegin(*end)};
}

bool Handover::FindStates(double most) {
    State begin;
    for (int i = 0; i < people; ++i) begin.free[i] = ranges_[i].first;
    states_.assign(1, begin);
    std::size_t from = 0;
    for (std::size_t t = 0; t < tasks_.size(); ++t) {
        const Time next = t + 1 < tasks_.size() ? tasks_[t + 1].begin : ProjectPlan::never;
        const std::size_t to = states_.size();
        // Follow appends to the same vector, so `to` is fixed beforehand.
        for (std::size_t s = from; s < to; ++s) Follow(int(s), tasks_[t], next, most, to);
        if (states_.size() == to) return false;
        work_ += 10 * long(to - from);
        from = to;
    }
    return true;
}

// Each of them does the task, or nobody.
void Handover::Follow(int before, const Task& task, Time next, double most, std::size_t first) {
    const std::vector<int>& group = groups_[task.group];
    // A copy, as Add may move the vector's contents.
    State state = states_[before];
    state.before = before;
    for (int i = 0; i < people; ++i) {
        const bool isFree = state.free[i] <= task.begin && task.end <= ranges_[i].last;
        if (!isFree || !std::binary_search(group.begin(), group.end(), team_[i])) continue;
        state.member = i;
        // Changed for this one try and put back below, so that the next member starts from the
        // same state.
        const Time free = std::exchange(state.free[i], task.end);
        Add(state, next, first);
        state.free[i] = free;
    }
    state.member = nobody;
    state.cost += task.cost;
    if (state.cost < most) Add(state, next, first);
}

// The cheapest of all ways to the same state stays. Until the next task, it doesn't matter who is free.
void Handover::Add(State state, Time next, std::size_t first) {
    // When a layer is full, new states are dropped, but cheaper ways to those in it still count.
    constexpr std::size_t most = 40;
    // If the next task begins at 8, being free from 5 or from 7 is the same.
    for (Time& free : state.free) free = std::max(free, next);
    const auto same = std::find_if(states_.begin() + std::ptrdiff_t(first), states_.end(),
                                   [&](const State& other) { return other.free == state.free; });
    if (same == states_.end()) {
        if (states_.size() < first + most) states_.push_back(state);
    } else if (state.cost < same->cost) {
        *same = state;
    }
}
