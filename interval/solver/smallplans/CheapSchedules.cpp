#include "interval/solver/smallplans/CheapSchedules.h"
#include <algorithm>
#include <bit>

namespace interval {

static constexpr int stepsPerState = 150;
static constexpr Value impossible = TimePrices::impossible, fractions = TimePrices::fractions;

CheapSchedules::CheapSchedules(const SmallPlan& plan, const TimePrices& prices, const Refusals& refusals)
    : plan(plan), prices(prices), refusals(refusals) {
    readPeople();
    firstCrew.push_back(0);
    for (const SmallPlan::Task& task : plan.tasks)
        firstCrew.push_back(firstCrew.back() + static_cast<int>(task.crews.size()));
    for (int time = 0; time < plan.times(); ++time)
        for (int other = 0; other < plan.times(); ++other)
            if (plan.lags[time][other] != SmallPlan::noOrder || plan.lags[other][time] != SmallPlan::noOrder) {
                tied.push_back(time);
                break;
            }
    rests.resize(plan.length);
    before.resize(plan.size());
    for (int first = 0; first < plan.size(); ++first)
        for (int second = 0; second < plan.size(); ++second)
            if (plan.lags[SmallPlan::startOf(first)][SmallPlan::startOf(second)] > 0) before[second] |= Set{1} << first;
    readGroups();
    begin();
}

// Where all tasks that need only a part of a crew can be done at once, they wait for nothing but those that need all of
// it: what the first and the last one of the crew do tells everything.
void CheapSchedules::readPeople() {
    firstOf.push_back(0);
    for (int kind = 0; kind < static_cast<int>(plan.counts.size()); ++kind) {
        const int count = plan.counts[kind], first = firstOf.back();
        int parts = 0;
        for (const SmallPlan::Task& task : plan.tasks) {
            int most = 0;
            for (const std::vector<Need>& crew : task.crews)
                for (const Need& need : crew)
                    if (need.kind == kind && need.count < count) most = std::max(most, need.count);
            parts += most;
        }
        for (int i = 0; i < count; ++i)
            if (parts > count || i == 0 || i == count - 1) telling.push_back(first + i);
        firstOf.push_back(first + count);
    }
}

void CheapSchedules::readGroups() {
    groups.resize(plan.ends.size());
    for (int end = 0; end < static_cast<int>(groups.size()); ++end)
        for (int i = 0; i < plan.size(); ++i) {
            if (plan.lags[plan.timeOf(end)][SmallPlan::startOf(i)] != SmallPlan::noOrder)
                groups[end].after |= Set{1} << i;
            const auto& [crews, ways, isOpen] = plan.tasks[i];
            Member member{i, plan.length, plan.length * SmallPlan::mostPeople};
            SmallPlan::Kinds kinds = 0;
            for (const SmallPlan::Way& way : ways) {
                int people = 0;
                for (const Need& need : crews[way.crew]) {
                    if (plan.holds[need.kind] != 0) continue;
                    people += need.count;
                    kinds |= SmallPlan::Kinds{1} << need.kind;
                }
                member.shortest = std::min(member.shortest, way.duration);
                member.work = std::min(member.work, people * way.duration);
            }
            const int lag = plan.lags[isOpen ? SmallPlan::finishOf(i) : SmallPlan::startOf(i)][plan.timeOf(end)];
            if (lag == SmallPlan::noOrder) continue;
            groups[end].distance = std::min(groups[end].distance, isOpen ? lag : lag - member.shortest);
            groups[end].members.push_back(member);
            groups[end].before |= Set{1} << i;
            groups[end].kinds |= kinds;
        }
}

// ---- rounds

void CheapSchedules::begin() {
    layers.assign(plan.size(), {});
    cost = dropped = SmallPlan::impossible;
}

void CheapSchedules::beginRound(Value most, std::size_t widest, bool arePricesNew) {
    limit = most * fractions;
    width = widest;
    placed = 0;
    if (arePricesNew) layersPriced = stepsPriced = 0;
    std::vector<State>& none = layers[0].states;
    position = none.size();
    if (!none.empty()) return;
    if (const std::optional<State> start = first()) none.push_back(*start);
}

// None: no schedule is so cheap.
std::optional<CheapSchedules::State> CheapSchedules::first() const {
    const std::vector<SmallPlan::Window> windows = cheapWindows();
    if (std::any_of(windows.begin(), windows.end(), [](const auto& window) { return window.first > window.last; }))
        return {};
    State state{};
    state.undone = (Set{1} << plan.size()) - 1;
    state.spent = prices.ofRules();
    for (int time = 0; time < plan.times(); ++time)
        state.windows[time] = {static_cast<std::int16_t>(windows[time].first),
                               static_cast<std::int16_t>(windows[time].last)};
    return state;
}

// Without starts that cost too much whatever all others do, and what follows for other times.
std::vector<SmallPlan::Window> CheapSchedules::cheapWindows() const {
    std::vector<SmallPlan::Window> windows = plan.windows;
    for (int task = 0; task < plan.size(); ++task) {
        SmallPlan::Window start{plan.length, -1}, finish = start;
        const Value most = limit - prices.leastWithout(task);
        for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way)
            for (int t = 0; t < plan.length; ++t) {
                if (prices.of(task, way, t) > most) continue;
                start.add(t);
                finish.add(t + plan.tasks[task].ways[way].duration);
            }
        windows[SmallPlan::startOf(task)].narrow(start);
        windows[SmallPlan::finishOf(task)].narrow(finish);
    }
    plan.followOrders(windows);
    return windows;
}

bool CheapSchedules::run(long& work) {
    if (!priceAnew(work)) return false;
    for (;;) {
        Layer& layer = layers[placed];
        while (layer.states.size() < until && !layer.open.empty()) {
            if (work <= 0) return false;
            choose(work);
        }
        if (layer.states.size() == mostStates) dropOthers();
        for (; position < layer.states.size(); ++position) {
            if (work <= 0) return false;
            if (layer.states[position].atLeast <= limit) expand(static_cast<int>(position), work);
        }
        if (++placed == plan.size()) return true;
        beginLayer();
    }
}

void CheapSchedules::beginLayer() {
    auto& [open, states, known] = layers[placed];
    std::erase_if(open, [this](const Step& step) { return step.atLeast > limit; });
    position = states.size();
    until = std::min(position + std::min(width, open.size()), mostStates);
    states.reserve(until);
}

// From where to go on in this layer: some of the best at a time.
void CheapSchedules::choose(long& work) {
    constexpr std::size_t atOnce = 2000;
    auto& [open, states, known] = layers[placed];
    const std::size_t count = std::min({until - states.size(), open.size(), atOnce});
    const auto end = open.begin() + static_cast<std::ptrdiff_t>(count);
    std::nth_element(open.begin(), end - 1, open.end());
    std::sort(open.begin(), end); // who covers another state costs no more: so it comes first
    for (auto step = open.begin(); step != end; ++step) keep(*after(*step, layers[placed - 1].states[step->from]));
    work -= stepsPerState * static_cast<long>(count);
    open.erase(open.begin(), end);
}

void CheapSchedules::dropOthers() {
    for (const Step& step : layers[placed].open) dropped = std::min(dropped, ceilOf(step.atLeast, fractions));
    layers[placed].open.clear();
}

// Unless it is covered.
void CheapSchedules::keep(const State& state) {
    std::vector<State>& states = layers[placed].states;
    Frontier& known = layers[placed].known[state.undone];
    const std::vector<Times> room = roomOf(state);
    if (known.anyOf(state.cost, room, [&](int other) { return covers(states[other], state); })) return;
    known.add(state.cost, room, static_cast<int>(states.size()));
    states.push_back(state);
}

// What was known to cost so much still does, even where the new prices tell less. False: paused.
bool CheapSchedules::priceAnew(long& work) {
    for (; layersPriced < layers.size(); ++layersPriced, stepsPriced = 0) {
        auto& [open, states, known] = layers[layersPriced];
        for (; stepsPriced < open.size(); ++stepsPriced) {
            if (work <= 0) return false;
            Step& step = open[stepsPriced];
            if (step.atLeast > limit) continue; // this round drops it
            step.atLeast = std::max(step.atLeast, leastOf(*after(step, layers[layersPriced - 1].states[step.from])));
            work -= stepsPerState;
        }
        for (State& state : states) {
            state.spent = prices.ofRules() + state.cost * fractions;
            for (int task = 0; task < plan.size(); ++task)
                if (!(state.undone >> task & 1))
                    state.spent += prices.ofRules(task, state.ways[task], state.starts[task]);
        }
    }
    return true;
}

bool CheapSchedules::hasSeenAll() const {
    return std::all_of(layers.begin(), layers.end(), [this](const Layer& layer) {
        return std::all_of(layer.open.begin(), layer.open.end(),
                           [this](const Step& step) { return step.atLeast > limit; });
    });
}

Value CheapSchedules::leftOut() const {
    Value least = impossible;
    for (const Layer& layer : layers)
        for (const Step& step : layer.open) least = std::min(least, step.atLeast);
    return std::min(dropped, least == impossible ? SmallPlan::impossible : ceilOf(least, fractions));
}

// ---- one task more

void CheapSchedules::expand(int place, long& work) {
    const State& state = layers[placed].states[place];
    const auto isCheap = [&](int task, int way, int start) {
        const Rest& rest = restAt(state, start, work);
        return rest.sum - rest.least[task] + prices.of(task, way, start) <= limit;
    };
    look(state, here);
    const int until = latestStart(state, work);
    for (Set left = state.undone; left != 0; left &= left - 1) {
        const int task = std::countr_zero(left);
        if ((before[task] & state.undone) != 0) continue;
        for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way) {
            const auto& [crew, duration, costs, teams, bends] = plan.tasks[task].ways[way];
            const int useful =
                std::max(latestUseful(state, task, duration), refusals.latestUseful(task, way, state.avoided));
            int earliest = here.earliest[firstCrew[task] + crew];
            int latest = until;
            if (plan.tasks[task].isOpen) {
                const auto [first, last] = state.windows[SmallPlan::finishOf(task)];
                earliest = std::max(earliest, first - duration);
                latest = std::min(latest, last - duration);
            }
            Value lowest = SmallPlan::impossible;
            for (int start = std::max(earliest, useful); start < state.last; ++start)
                lowest = std::min(lowest, costs[start]);
            if (lowest != SmallPlan::impossible) ++lowest; // who starts earlier for the same comes another way
            for (int start = std::max<int>(earliest, state.last); start <= latest; ++start) {
                if (costs[start] >= lowest) continue;
                if (start >= useful) lowest = costs[start];
                if (isCheap(task, way, start))
                    add({0, 0, place, static_cast<std::int16_t>(task), static_cast<std::int16_t>(way),
                         static_cast<std::int16_t>(start)},
                        state, work);
            }
            work -= 1 + std::max(latest - earliest, 0) / 16;
        }
    }
    for (const int start : asked) rests[start].reset();
    asked.clear();
}

const CheapSchedules::Rest& CheapSchedules::restAt(const State& state, int time, long& work) {
    std::optional<Rest>& rest = rests[time];
    if (!rest) {
        rest = restFrom(state, here, time);
        asked.push_back(time);
        work -= stepsPerState;
    }
    return *rest;
}

// Of the next task: if none starts by then, some of them come too late, or all together cost too much.
int CheapSchedules::latestStart(const State& state, long& work) {
    int cheap = state.last, dear = plan.length;
    for (Set left = state.undone; left != 0; left &= left - 1)
        dear = std::min(dear, state.windows[SmallPlan::startOf(std::countr_zero(left))].last + 1);
    while (dear - cheap > 1) {
        const int middle = (cheap + dear) / 2;
        (restAt(state, middle, work).sum <= limit ? cheap : dear) = middle;
    }
    return cheap;
}

// As far as orders and people let it; other tasks may have started since.
int CheapSchedules::earliestStart(const State& state, int task, int crew) const {
    int start = state.windows[SmallPlan::startOf(task)].first;
    for (const auto& [kind, count] : plan.tasks[task].crews[crew])
        start = std::max<int>(start, state.free[firstOf[kind] + count - 1]);
    return start;
}

// Up to then, who waits leaves more room for others that must not lie much earlier, or makes an end late that wants it.
int CheapSchedules::latestUseful(const State& state, int task, int duration) const {
    int useful = -1;
    const auto wait = [&](int lag, int until) {
        if (lag != SmallPlan::noOrder) useful = std::max(useful, until);
    };
    for (const Ration& ration : plan.rations) useful = std::max(useful, ration.latestUseful(task, duration));
    const int start = SmallPlan::startOf(task), finish = SmallPlan::finishOf(task);
    for (const int time : tied) {
        if (time / 2 == task || (time < 2 * plan.size() && !(state.undone >> (time / 2) & 1))) continue;
        const SmallPlan::End* end = time < 2 * plan.size() ? nullptr : &plan.ends[time - 2 * plan.size()];
        const int last = end ? std::min<int>(state.windows[time].last, end->wish) : state.windows[time].last;
        wait(plan.lags[time][start], last + plan.lags[time][start]);
        wait(plan.lags[time][finish], last + plan.lags[time][finish] - duration);
        if (!end || end->extreme != Extreme::last || state.windows[time].first >= end->wish) continue;
        wait(plan.lags[start][time], end->wish - plan.lags[start][time]);
        wait(plan.lags[finish][time], end->wish - plan.lags[finish][time] - duration);
    }
    return useful;
}

void CheapSchedules::add(Step step, const State& from, long& work) {
    constexpr std::size_t most = 200'000;
    work -= stepsPerState;
    const std::optional<State> state = after(step, from);
    if (!state) return;
    if (state->undone == 0) return complete(*state);
    step.atLeast = leastOf(*state);
    step.cost = state->cost;
    if (step.atLeast > limit) return;
    std::vector<Step>& open = layers[placed + 1].open;
    if (open.size() < most)
        open.push_back(step);
    else
        dropped = std::min(dropped, ceilOf(step.atLeast, fractions));
}

// None: it can't be.
std::optional<CheapSchedules::State> CheapSchedules::after(const Step& step, const State& from) const {
    const auto& [atLeast, knownCost, place, task, way, start] = step;
    const auto& [crew, duration, costs, teams, bends] = plan.tasks[task].ways[way];
    const int finish = start + duration;
    std::optional<State> result = from;
    State& state = *result;
    state.undone &= ~(Set{1} << task);
    state.last = state.starts[task] = start;
    state.ways[task] = way;
    state.atLeast = atLeast;
    state.cost += costs[start];
    state.spent += costs[start] * fractions + prices.ofRules(task, way, start);
    for (const auto& [kind, count] : plan.tasks[task].crews[crew]) {
        const auto begin = state.free.begin() + firstOf[kind], end = state.free.begin() + firstOf[kind + 1];
        const auto busy = std::upper_bound(begin, end, start);
        const int until = plan.holds[kind] == 0 ? finish : std::min(start + plan.holds[kind], finish);
        std::fill(busy - count, busy, static_cast<std::int16_t>(until)); // those who were busy last
        std::sort(begin, end);
    }
    state.avoided |= refusals.avoidedBy(task, way, start);
    if (refusals.hasHappened(task, state.avoided, state.undone) || !take(state, task, duration) ||
        !narrow(state, task, finish))
        result.reset();
    return result;
}

Value CheapSchedules::leastOf(const State& state) {
    look(state, there);
    return restFrom(state, there, state.last).sum;
}

// False: there isn't so much.
bool CheapSchedules::take(State& state, int task, int duration) const {
    for (std::size_t i = 0; i < plan.rations.size(); ++i) {
        const int sum = state.taken[i] + plan.rations[i].takenBy(task, state.last, duration);
        if (sum > Ration::whole) return false;
        state.taken[i] = static_cast<std::int16_t>(sum);
    }
    return true;
}

// Only the ends are still open.
void CheapSchedules::complete(const State& state) {
    Value sum = state.cost;
    for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end) {
        const auto [first, last] = roomOf(state, end);
        sum += std::max(plan.ends[end].early[first], plan.ends[end].late[last]);
    }
    if (sum >= cost) return;
    cost = sum;
    starts.assign(state.starts.begin(), state.starts.begin() + plan.size());
    ways.assign(state.ways.begin(), state.ways.begin() + plan.size());
    limit = std::min(limit, (cost - 1) * fractions);
}

// False: some time has no room left.
bool CheapSchedules::narrow(State& state, int task, int finish) const {
    const bool isOpen = plan.tasks[task].isOpen;
    for (const int time : tied) {
        if (time < 2 * plan.size() && !(state.undone >> (time / 2) & 1)) continue;
        auto& [first, last] = state.windows[time];
        const auto follow = [&, &first = first, &last = last](int own, int at) {
            if (const int lag = plan.lags[own][time]; lag != SmallPlan::noOrder)
                first = static_cast<std::int16_t>(std::max<int>(first, at + lag));
            if (const int lag = plan.lags[time][own]; lag != SmallPlan::noOrder)
                last = static_cast<std::int16_t>(std::min<int>(last, at - lag));
        };
        follow(SmallPlan::startOf(task), state.last);
        if (isOpen) follow(SmallPlan::finishOf(task), finish);
        const bool isStart = time < 2 * plan.size() && time == SmallPlan::startOf(time / 2);
        if ((isStart ? std::max(first, state.last) : first) > last) return false;
    }
    return true;
}

// ---- what is left costs at least

void CheapSchedules::look(const State& state, View& view) const {
    view.earliest.resize(firstCrew.back());
    for (Set left = state.undone; left != 0; left &= left - 1) {
        const int task = std::countr_zero(left);
        for (int crew = 0; crew < static_cast<int>(plan.tasks[task].crews.size()); ++crew)
            view.earliest[firstCrew[task] + crew] = static_cast<std::int16_t>(earliestStart(state, task, crew));
    }
    view.rooms.clear();
    for (int end = 0; end < static_cast<int>(groups.size()); ++end) view.rooms.push_back(roomOf(state, end));
    view.free.clear();
    for (int limit = 0; limit < static_cast<int>(prices.limits().size()); ++limit) {
        const auto& [kinds, people, together, hold] = prices.limits()[limit];
        std::array<int, SmallPlan::mostPeople> free;
        int count = 0;
        for (SmallPlan::Kinds left = kinds; left != 0; left &= left - 1)
            for (int i = firstOf[std::countr_zero(left)]; i < firstOf[std::countr_zero(left) + 1]; ++i)
                free[count++] = state.free[i];
        if (together > 1) std::sort(free.begin(), free.begin() + count);
        for (int i = together - 1; i < count; i += together) view.free.push_back({limit, free[i]});
    }
}

CheapSchedules::Rest CheapSchedules::restFrom(const State& state, const View& view, int time) const {
    Rest rest;
    rest.sum = state.spent;
    for (const auto& [limit, free] : view.free) rest.sum -= prices.ofTime(limit, std::max(free, time));
    for (Set left = state.undone; left != 0; left &= left - 1) {
        const int task = std::countr_zero(left);
        Value least = impossible;
        for (int crew = 0; crew < static_cast<int>(plan.tasks[task].crews.size()); ++crew)
            least =
                std::min(least, prices.from(task, crew, std::max<int>(view.earliest[firstCrew[task] + crew], time)));
        rest.least[task] = least;
        rest.sum += least;
    }
    for (int end = 0; end < static_cast<int>(groups.size()); ++end) {
        const Window room = view.rooms[end];
        const std::vector<int>& tasks = plan.ends[end].tasks;
        const auto isUndone = [&](int task) { return (state.undone >> task & 1) != 0; };
        rest.sum += prices.ofEnd(end, room.first, room.last);
        if (!tasks.empty() && std::all_of(tasks.begin(), tasks.end(), isUndone)) addPhase(end, room, time, rest);
    }
    return rest;
}

// None of its tasks has started yet. With them, the end may cost more than each by itself. And who starts now fixes it.
void CheapSchedules::addPhase(int end, Window room, int time, Rest& rest) const {
    const std::vector<int>& tasks = plan.ends[end].tasks;
    const int now = std::min<int>(time, room.last);
    const Value alone = prices.ofEnd(end, room.first, room.last);
    Value sum = alone;
    for (const int task : tasks) sum += rest.least[task];
    const Value more = std::max<Value>(prices.ofPhase(end, now) - sum, 0);
    rest.sum += more;
    for (const int task : tasks) rest.least[task] += alone + more - prices.ofEnd(end, now, now);
}

// When it can be. The first or last of some tasks is no other time than theirs.
CheapSchedules::Window CheapSchedules::roomOf(const State& state, int end) const {
    const int time = plan.timeOf(end);
    const std::int16_t last = state.windows[time].last;
    const std::int16_t first = static_cast<std::int16_t>(std::min<int>(earliestEnd(state, end), last));
    if (plan.ends[end].extreme == Extreme::last && (groups[end].before & state.undone) == 0) return {first, first};
    if (plan.ends[end].extreme != Extreme::first) return {first, last};
    int earliest = last;
    for (Set left = groups[end].after & state.undone; left != 0; left &= left - 1) {
        const int start = SmallPlan::startOf(std::countr_zero(left));
        earliest = std::min(earliest, std::max(state.windows[start].first, state.last) - plan.lags[time][start]);
    }
    return {std::max(first, static_cast<std::int16_t>(earliest)), last};
}

// All that it waits for has to be worked off by then.
int CheapSchedules::earliestEnd(const State& state, int end) const {
    int earliest = state.windows[plan.timeOf(end)].first, work = 0;
    for (const auto& [task, shortest, own] : groups[end].members) {
        if (!(state.undone >> task & 1)) continue;
        work += own;
        earliest = std::max(earliest, std::max(state.windows[SmallPlan::startOf(task)].first, state.last) + shortest +
                                          groups[end].distance);
    }
    if (work == 0) return earliest;
    std::array<int, SmallPlan::mostPeople> free{};
    int people = 0;
    for (SmallPlan::Kinds kinds = groups[end].kinds; kinds != 0; kinds &= kinds - 1)
        for (int i = firstOf[std::countr_zero(kinds)]; i < firstOf[std::countr_zero(kinds) + 1]; ++i)
            free[people++] = state.freeFrom(i);
    std::sort(free.begin(), free.begin() + people);
    int sum = work, last = 0;
    for (int i = 0; i < people && (i == 0 || last > free[i]); ++i) {
        sum += free[i];
        last = (sum + i) / (i + 1);
    }
    return std::max(earliest, last + groups[end].distance);
}

// ---- which states go on

// So much more an end may cost in one window than in the other.
Value CheapSchedules::dearerBy(const SmallPlan::End& end, Window own, Window other) {
    Value cost = 0;
    if (own.first > other.first) cost += end.early[own.first] - end.early[other.first];
    if (own.last < other.last) cost += end.late[own.last] - end.late[other.last];
    if (own.first < other.first && end.extreme == Extreme::last) cost += end.late[own.first] - end.late[other.first];
    if (own.last > other.last && end.extreme == Extreme::first) cost += end.early[own.last] - end.early[other.last];
    return cost;
}

// Whatever b still can do, a can do for no more, if it has no less room.
bool CheapSchedules::covers(const State& a, const State& b) const {
    if ((b.avoided & ~a.avoided) != 0) return false;
    Value cost = a.cost;
    for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end)
        cost += dearerBy(plan.ends[end], a.windows[plan.timeOf(end)], b.windows[plan.timeOf(end)]);
    return cost <= b.cost;
}

// From when on everybody is free, and when each time can be that is tied to others.
std::vector<Times> CheapSchedules::roomOf(const State& state) const {
    std::vector<Times> room(1);
    int count = 0;
    const auto add = [&](int time) {
        if (count > 0 && count % timesInWord == 0) room.push_back(0);
        room.back() |= static_cast<Times>(time) << count++ % timesInWord * bitsOfTime;
    };
    for (const int person : telling) add(state.freeFrom(person));
    for (std::size_t i = 0; i < plan.rations.size(); ++i) // of what has arrived, all may be taken
        add(plan.rations[i].until() > state.last ? state.taken[i] : 0);
    for (const int time : tied) {
        if (time >= 2 * plan.size()) break; // an end has its price
        const bool isOpen = state.undone >> (time / 2) & 1;
        const auto [first, last] = state.windows[time];
        add(isOpen ? std::max(first, state.last) : 0);
        add(isOpen ? plan.length - last : 0);
    }
    return room;
}

} // namespace interval
