#include "interval/solver/smallplans/CheapSchedules.h"
#include <algorithm>
#include <bit>

namespace interval {

static constexpr int stepsPerState = 60;
static constexpr Value impossible = TimePrices::impossible, fractions = TimePrices::fractions;

CheapSchedules::CheapSchedules(const SmallPlan& plan, const std::vector<TimePrices>& prices, const Refusals& refusals)
    : plan(plan), prices(prices), refusals(refusals) {
    firstOf.push_back(0);
    for (const int count : plan.counts) firstOf.push_back(firstOf.back() + count);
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
}

void CheapSchedules::readGroups() {
    groups.resize(plan.ends.size());
    for (int end = 0; end < static_cast<int>(groups.size()); ++end)
        for (int i = 0; i < plan.size(); ++i) {
            if (plan.lags[plan.timeOf(end)][SmallPlan::startOf(i)] != SmallPlan::noOrder)
                groups[end].after |= Set{1} << i;
            const auto& [crews, ways, isOpen] = plan.tasks[i];
            Member member{i, plan.length, plan.length * SmallPlan::mostPeople};
            Set kinds = 0;
            for (const SmallPlan::Way& way : ways) {
                int people = 0;
                for (const Need& need : crews[way.crew]) {
                    people += need.count;
                    kinds |= Set{1} << need.kind;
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

void CheapSchedules::begin(Value most, std::size_t widest) {
    limit = most * fractions;
    width = widest;
    placed = 0;
    position = 0;
    leftOut = cost = SmallPlan::impossible;
    next.clear();
    known.clear();
    now.clear();
    if (const std::optional<State> start = first()) now.push_back(*start);
}

// None: no schedule is so cheap.
std::optional<CheapSchedules::State> CheapSchedules::first() const {
    const std::vector<SmallPlan::Window> windows = cheapWindows();
    if (std::any_of(windows.begin(), windows.end(), [](const auto& window) { return window.first > window.last; }))
        return {};
    State state{};
    state.undone = (Set{1} << plan.size()) - 1;
    for (std::size_t i = 0; i < prices.size(); ++i) state.spent[i] = prices[i].ofRules();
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
        std::array<Value, mostPrices> most{};
        for (std::size_t i = 0; i < prices.size(); ++i) most[i] = limit - prices[i].leastWithout(task);
        const auto isCheap = [&](int way, int t) {
            return prices[0].of(task, way, t) <= most[0] &&
                   (prices.size() == 1 || prices[1].of(task, way, t) <= most[1]);
        };
        for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way)
            for (int t = 0; t < plan.length; ++t) {
                if (!isCheap(way, t)) continue;
                start.add(t);
                finish.add(t + plan.tasks[task].ways[way].duration);
            }
        windows[SmallPlan::startOf(task)].narrow(start);
        windows[SmallPlan::finishOf(task)].narrow(finish);
    }
    for (int i = 0; i < 2 * plan.size(); ++i)
        for (int j = 0; j < plan.times(); ++j) {
            if (const int lag = plan.lags[i][j]; lag != SmallPlan::noOrder)
                windows[j].first = std::max(windows[j].first, windows[i].first + lag);
            if (const int lag = plan.lags[j][i]; lag != SmallPlan::noOrder)
                windows[j].last = std::min(windows[j].last, windows[i].last - lag);
        }
    return windows;
}

bool CheapSchedules::run(long& work) {
    while (placed < plan.size()) {
        for (; position < now.size(); ++position) {
            if (work <= 0) return false;
            expand(now[position], work);
        }
        finishLayer();
    }
    finish();
    return true;
}

void CheapSchedules::finishLayer() {
    trim();
    std::swap(now, next);
    next.clear();
    known.clear();
    position = 0;
    ++placed;
}

// Keeps only the most promising ways.
void CheapSchedules::trim() {
    std::erase_if(next, [](const State& state) { return state.atLeast == impossible; });
    if (next.size() > width) {
        const auto end = next.begin() + static_cast<std::ptrdiff_t>(width);
        std::nth_element(next.begin(), end, next.end(),
                         [](const State& a, const State& b) { return a.atLeast < b.atLeast; });
        leftOut = std::min(leftOut, (end->atLeast + fractions - 1) / fractions);
        next.resize(width);
    }
    known.clear();
    for (int i = 0; i < static_cast<int>(next.size()); ++i) known[next[i].undone].push_back(summary(next[i], i));
}

// Only the ends are still open.
void CheapSchedules::finish() {
    for (const State& state : now) {
        Value sum = state.cost;
        for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end) {
            const auto [first, last] = roomOf(state, end);
            sum += std::max(plan.ends[end].early[first], plan.ends[end].late[last]);
        }
        if (sum >= cost) continue;
        cost = sum;
        starts.assign(state.starts.begin(), state.starts.begin() + plan.size());
        ways.assign(state.ways.begin(), state.ways.begin() + plan.size());
    }
}

// ---- one task more

void CheapSchedules::expand(const State& state, long& work) {
    const auto isCheap = [&](int task, int way, int start) {
        std::optional<Rests>& rest = rests[start];
        if (!rest) {
            rest = restsFrom(state, start);
            asked.push_back(start);
            work -= stepsPerState;
        }
        for (std::size_t i = 0; i < prices.size(); ++i)
            if ((*rest)[i].sum - (*rest)[i].least[task] + prices[i].of(task, way, start) > limit) return false;
        return true;
    };
    for (Set left = state.undone; left != 0; left &= left - 1) {
        const int task = std::countr_zero(left);
        if ((before[task] & state.undone) != 0) continue;
        for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way) {
            const auto& [crew, duration, costs, teams] = plan.tasks[task].ways[way];
            const int useful =
                std::max(latestUseful(state, task, duration), refusals.latestUseful(task, way, state.avoided));
            int earliest = earliestStart(state, task, crew);
            int latest = std::min<int>(state.windows[SmallPlan::startOf(task)].last, plan.length - 1);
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
                if (isCheap(task, way, start)) place(state, task, way, start, work);
            }
            work -= 1 + std::max(latest - earliest, 0) / 16;
        }
    }
    for (const int start : asked) rests[start].reset();
    asked.clear();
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

void CheapSchedules::place(const State& from, int task, int way, int start, long& work) {
    work -= stepsPerState;
    const auto& [crew, duration, costs, teams] = plan.tasks[task].ways[way];
    const int finish = start + duration;
    State state = from;
    state.undone &= ~(Set{1} << task);
    state.last = state.starts[task] = static_cast<std::int16_t>(start);
    state.ways[task] = static_cast<std::int16_t>(way);
    state.cost += costs[start];
    for (std::size_t i = 0; i < prices.size(); ++i)
        state.spent[i] += costs[start] * fractions + prices[i].ofRules(task, way, start);
    for (const auto& [kind, count] : plan.tasks[task].crews[crew]) {
        const auto begin = state.free.begin() + firstOf[kind], end = state.free.begin() + firstOf[kind + 1];
        const auto busy = std::upper_bound(begin, end, static_cast<std::int16_t>(start));
        std::fill(busy - count, busy, static_cast<std::int16_t>(finish)); // those who were busy last
        std::sort(begin, end);
    }
    state.avoided |= refusals.avoidedBy(task, way, start);
    if (refusals.hasHappened(task, state.avoided, state.undone) || !narrow(state, task, finish)) return;
    state.atLeast = leastOf(state);
    if (state.atLeast <= limit) keep(state, work);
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

CheapSchedules::Rests CheapSchedules::restsFrom(const State& state, int time) const {
    Rests rests;
    for (std::size_t i = 0; i < prices.size(); ++i) {
        rests[i].sum = state.spent[i];
        rests[i].least.fill(impossible);
        for (int kind = 0; kind < static_cast<int>(plan.counts.size()); ++kind)
            for (int person = firstOf[kind]; person < firstOf[kind + 1]; ++person)
                rests[i].sum -= prices[i].ofTime(kind, std::max<int>(state.free[person], time));
    }
    for (Set left = state.undone; left != 0; left &= left - 1) {
        const int task = std::countr_zero(left);
        for (int crew = 0; crew < static_cast<int>(plan.tasks[task].crews.size()); ++crew) {
            const int start = std::max(earliestStart(state, task, crew), time);
            for (std::size_t i = 0; i < prices.size(); ++i)
                rests[i].least[task] = std::min(rests[i].least[task], prices[i].from(task, crew, start));
        }
        for (std::size_t i = 0; i < prices.size(); ++i) rests[i].sum += rests[i].least[task];
    }
    for (int end = 0; end < static_cast<int>(groups.size()); ++end) {
        const Window room = roomOf(state, end);
        const std::vector<int>& tasks = plan.ends[end].tasks;
        const auto isUndone = [&](int task) { return (state.undone >> task & 1) != 0; };
        const bool isAhead = !tasks.empty() && std::all_of(tasks.begin(), tasks.end(), isUndone);
        for (std::size_t i = 0; i < prices.size(); ++i) {
            rests[i].sum += prices[i].ofEnd(end, room.first, room.last);
            if (isAhead) addPhase(prices[i], end, room, time, rests[i]);
        }
    }
    return rests;
}

// None of its tasks has started yet. With them, the end may cost more than each by itself. And who starts now fixes it.
void CheapSchedules::addPhase(const TimePrices& own, int end, Window room, int time, Rest& rest) const {
    const std::vector<int>& tasks = plan.ends[end].tasks;
    const int now = std::min<int>(time, room.last);
    const Value alone = own.ofEnd(end, room.first, room.last);
    Value sum = alone;
    for (const int task : tasks) sum += rest.least[task];
    const Value more = std::max<Value>(own.ofPhase(end, now) - sum, 0);
    rest.sum += more;
    for (const int task : tasks) rest.least[task] += alone + more - own.ofEnd(end, now, now);
}

Value CheapSchedules::leastOf(const State& state) const {
    const Rests rests = restsFrom(state, state.last);
    return prices.size() == 1 ? rests[0].sum : std::max(rests[0].sum, rests[1].sum);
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
    for (Set kinds = groups[end].kinds; kinds != 0; kinds &= kinds - 1)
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

// Whatever b still can do, a can do for no more.
bool CheapSchedules::covers(const State& a, const State& b) const {
    if (a.cost > b.cost || (b.avoided & ~a.avoided) != 0) return false;
    for (int i = 0; i < firstOf.back(); ++i)
        if (a.freeFrom(i) > b.freeFrom(i)) return false;
    Value cost = a.cost;
    for (const int time : tied) {
        const Window mine = a.windows[time], other = b.windows[time];
        if (time >= 2 * plan.size()) {
            cost += dearerBy(plan.ends[time - 2 * plan.size()], mine, other);
            continue;
        }
        if (!(b.undone >> (time / 2) & 1)) continue;
        if (mine.first > std::max(other.first, b.last) || mine.last < other.last) return false;
    }
    return cost <= b.cost;
}

CheapSchedules::Known CheapSchedules::summary(const State& state, int place) const {
    int busy = 0;
    for (int i = 0; i < firstOf.back(); ++i) busy += state.freeFrom(i);
    return {state.cost, busy, place};
}

void CheapSchedules::keep(const State& state, long& work) {
    constexpr std::size_t timesWidth = 2, few = 1000;
    if (next.size() > timesWidth * width + few) trim();
    std::vector<Known>& same = known[state.undone];
    work -= static_cast<long>(same.size()) / 2;
    const Known own = summary(state, static_cast<int>(next.size()));
    for (const Known& other : same)
        if (other.mayCover(own) && covers(next[other.place], state)) return;
    std::erase_if(same, [&](const Known& other) {
        const bool isWorse = own.mayCover(other) && covers(state, next[other.place]);
        if (isWorse) next[other.place].atLeast = impossible;
        return isWorse;
    });
    same.push_back(own);
    next.push_back(state);
}

} // namespace interval
