#include "interval/solver/smallplans/TightSchedules.h"
#include "interval/solver/smallplans/CheapestTimes.h"
#include <bit>
#include <numeric>

namespace interval {

static constexpr Value impossible = SmallPlan::impossible;

// ---- the plan

static bool isFree(const std::vector<SmallPlan::Bend>& bends) {
    return std::all_of(bends.begin(), bends.end(), [](SmallPlan::Bend bend) { return bend.cost == 0; });
}

static bool isFree(const SmallPlan::Task& task) {
    return std::all_of(task.ways.begin(), task.ways.end(), [](const auto& way) { return isFree(way.bends); });
}

static int costlyEndOf(const SmallPlan& plan) {
    for (std::size_t end = 0; end < plan.ends.size(); ++end)
        if (!isFree(plan.ends[end].bends)) return static_cast<int>(end);
    return -1;
}

// Working time of single people, or of pairs.
static Value workOf(const SmallPlan::Task& task, int together) {
    Value least = valueLimit;
    for (const SmallPlan::Way& way : task.ways) {
        Value people = 0;
        for (const Need& need : task.crews[way.crew]) people += need.count;
        least = std::min(least, people / together * way.duration);
    }
    return least;
}

static int peopleOf(const SmallPlan& plan) { return std::accumulate(plan.counts.begin(), plan.counts.end(), 0); }

static int latestFinish(const SmallPlan& plan) {
    int latest = 0;
    for (int task = 0; task < plan.size(); ++task)
        latest = std::max(latest, plan.windows[SmallPlan::finishOf(task)].last);
    return latest;
}

static bool areOverSoon(const SmallPlan& plan) {
    constexpr Value share = 20; // of all time may be left
    const Value all = Value{peopleOf(plan)} * latestFinish(plan);
    Value left = all;
    for (const SmallPlan::Task& task : plan.tasks) left -= workOf(task, 1);
    return left <= all / share;
}

// The more the later it is.
static bool costsOnlyItsEnd(const SmallPlan& plan) {
    const int costly = costlyEndOf(plan);
    for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end) {
        const std::vector<SmallPlan::Bend>& bends = plan.ends[end].bends;
        const bool isRising = bends.size() == 2 && bends[0].cost < bends[1].cost;
        if (end == costly ? !isRising : !isFree(bends)) return false;
    }
    const auto isFreeTask = [](const SmallPlan::Task& task) { return isFree(task); };
    return costly >= 0 && std::all_of(plan.tasks.begin(), plan.tasks.end(), isFreeTask);
}

static bool isForward(const SmallPlan& plan, const SmallPlan::Order& order) {
    const bool isOfTask = plan.taskOf(order.first) < plan.size();
    return isOfTask && (plan.taskOf(order.second) >= plan.size() || plan.isForward(order));
}

// Where everybody works alone, SoloSchedules are found faster.
bool TightSchedules::suits(const SmallPlan& plan) {
    constexpr int mostOfKind = 6; // or there are too many teams of them
    const auto needsSeveral = [](const SmallPlan::Task& task) { return workOf(task, 2) > 0; };
    const auto areMany = [](int count) { return count > mostOfKind; };
    const auto isHard = [&](const SmallPlan::Order& order) { return !isForward(plan, order); };
    return peopleOf(plan) <= static_cast<int>(mostPeople) &&
           std::none_of(plan.counts.begin(), plan.counts.end(), areMany) &&
           std::any_of(plan.tasks.begin(), plan.tasks.end(), needsSeveral) &&
           std::none_of(plan.orders.begin(), plan.orders.end(), isHard) &&
           (plan.ends.empty() ? areOverSoon(plan) : costsOnlyItsEnd(plan));
}

TightSchedules::TightSchedules(const SmallPlan& plan)
    : plan(plan),
      endThatCosts(costlyEndOf(plan)),
      firsts(Staff::placesOf(plan)),
      waysOf(plan.tasks.size() + plan.ends.size()),
      end(latestFinish(plan)) {
    Beginning none{(Set{1} << plan.size()) - 1, 0, {}, {}, 0};
    for (int task = 0; task < plan.size(); ++task) {
        readTask(task);
        none.earliest[task] = plan.windows[SmallPlan::startOf(task)].first;
    }
    for (int i = 0; i < static_cast<int>(plan.ends.size()); ++i) {
        const SmallPlan::Window window = plan.windows[plan.timeOf(i)];
        none.earliest[plan.size() + i] = window.first;
        for (StartCosts& costs : StartCosts::of(plan.ends[i].bends, 0))
            waysOf[plan.size() + i].push_back({0, costs.within(window)});
    }
    goOnFrom(none, false);
}

void TightSchedules::readTask(int task) {
    const auto& [crews, all, isOpen] = plan.tasks[task];
    const int start = SmallPlan::startOf(task), shortest = plan.shortestOf(task);
    tails.push_back(endThatCosts < 0 ? shortest : plan.lags[start][plan.timeOf(endThatCosts)]);
    const bool isAwaited = tails.back() >= shortest;
    alone.push_back(isAwaited ? workOf(plan.tasks[task], 1) : 0);
    paired.push_back(isAwaited ? workOf(plan.tasks[task], 2) : 0);
    for (int way = 0; way < static_cast<int>(all.size()); ++way)
        for (const StartCosts& costs : StartCosts::of(all[way].bends, all[way].duration))
            if (StartCosts possible = costs.within(plan.windows[start]); !possible.lines.empty())
                waysOf[task].push_back({way, std::move(possible)});
}

Value TightSchedules::Way::leastWithin(int from, int to) const {
    from = std::max(from, first());
    to = std::min(to, costs.last);
    if (from > to) return impossible;
    for (const CostLine& line : costs.lines)
        if (line.slope >= 0) return costs.at(std::clamp(line.begin, from, to));
    return costs.at(to);
}

// ---- all schedules

bool TightSchedules::run(Core& core, Value below, long& work) {
    constexpr long workOfStep = 50;
    if (below < limit) setLimit(below);
    while (!levels.empty()) {
        if (work <= 0 || core.stopped()) return false;
        auto& [beginning, open] = levels.back();
        if (open.empty()) {
            levels.pop_back();
            continue;
        }
        steps.resize(levels.size() - 1);
        steps.push_back(open.back());
        open.pop_back();
        Beginning next = beginning;
        place(next, steps.back());
        work -= workOfStep;
        const int toSpare = timeToSpare(next);
        if (toSpare < 0) continue;
        const Value rest = leastOfRest(next);
        if (rest >= limit) continue;
        const Value least = leastOfDone(next, toSpare);
        if (least + rest >= limit) continue;
        if (next.undone == 0)
            finish();
        else if (isNew(next, least, work)) {
            goOnFrom(next, least < next.cost);
            work -= static_cast<long>(levels.back().next.size());
        }
    }
    return true;
}

void TightSchedules::setLimit(Value below) {
    limit = below;
    if (endThatCosts < 0) return;
    const StartCosts& costs = waysOf[plan.size() + endThatCosts][0].costs;
    const auto& [begin, cost, slope] = costs.lines[0];
    end = static_cast<int>(std::min<Value>(costs.last, begin + floorOf(below - 1 - cost, slope)));
}

// The cheapest times for that order. Ends come as early as they can.
void TightSchedules::finish() {
    std::vector<const StartCosts*> costs(waysOf.size());
    std::vector<SmallPlan::Order> orders;
    std::array<int, mostPeople> before; // task, by person
    before.fill(-1);
    for (const auto& [task, start, way, people, busy] : steps) {
        costs[task] = &way->costs;
        for (Set left = people; left != 0; left &= left - 1) {
            const int other = std::exchange(before[std::countr_zero(left)], task);
            if (other >= 0) orders.push_back({other, task, costs[other]->duration});
        }
    }
    for (std::size_t time = plan.tasks.size(); time < waysOf.size(); ++time) costs[time] = &waysOf[time][0].costs;
    CheapestTimes::addOrders(plan, plan.orders, costs, orders);
    const std::vector<int> found = CheapestTimes::find(costs, orders);
    if (found.empty()) return;
    Value sum = 0;
    for (std::size_t i = 0; i < found.size(); ++i) sum += costs[i]->at(found[i]);
    if (sum >= limit) return;
    cost = sum;
    setLimit(cost);
    starts.assign(found.begin(), found.begin() + plan.size());
    ways.resize(plan.size());
    for (const Step& step : steps) ways[step.task] = step.way->number;
}

// ---- one task more

void TightSchedules::goOnFrom(const Beginning& beginning, bool mayWait) {
    std::vector<Step> next;
    for (int task = 0; task < plan.size(); ++task) {
        const auto comesBefore = [&](const SmallPlan::Order& order) {
            const int first = plan.taskOf(order.first);
            return plan.taskOf(order.second) == task && first < plan.size() && beginning.isUndone(first);
        };
        if (!beginning.isUndone(task) || std::any_of(plan.orders.begin(), plan.orders.end(), comesBefore)) continue;
        for (const Way& way : waysOf[task]) addSteps(beginning, task, way, mayWait, next);
    }
    std::sort(next.begin(), next.end(), [this](const Step& a, const Step& b) {
        return a.start > b.start || (a.start == b.start && tails[a.task] < tails[b.task]);
    });
    levels.push_back({beginning, std::move(next)});
}

// One for each team. Where nobody before gains by waiting, one is enough: whoever else can start, those who were busy
// last can as well.
void TightSchedules::addSteps(const Beginning& beginning, int task, const Way& way, bool mayWait,
                              std::vector<Step>& next) const {
    std::vector<Step> teams{{task, std::max(beginning.startOf(task), way.first()), &way, 0, 0}};
    for (const auto& [kind, count] : plan.tasks[task].crews[plan.tasks[task].ways[way.number].crew]) {
        Set idle = 0; // who hasn't done anything yet: these come in turn
        for (int i = 0; i < plan.counts[kind]; ++i)
            if (beginning.free[firsts[kind] + i] == 0) idle |= Set{1} << i;
        std::vector<Step> larger;
        for (Set some = 0; some < Set{1} << plan.counts[kind]; ++some) {
            const bool isInTurn = (idle & ~some & (std::bit_floor(idle & some) - 1)) == 0 || (idle & some) == 0;
            if (std::popcount(some) != count || !isInTurn) continue;
            for (Step team : teams) {
                team.people |= some << firsts[kind];
                larger.push_back(team);
            }
        }
        teams = std::move(larger);
    }
    for (Step& team : teams)
        for (Set left = team.people; left != 0; left &= left - 1) {
            const int free = beginning.free[std::countr_zero(left)];
            team.start = std::max(team.start, free);
            team.busy += free;
        }
    const auto isBetter = [](const Step& a, const Step& b) {
        return a.start < b.start || (a.start == b.start && a.busy > b.busy);
    };
    if (!mayWait) teams = {*std::min_element(teams.begin(), teams.end(), isBetter)};
    for (const Step& team : teams)
        if (team.start <= way.costs.last) next.push_back(team);
}

void TightSchedules::place(Beginning& beginning, const Step& step) const {
    const auto& [task, start, way, people, busy] = step;
    beginning.undone &= ~(Set{1} << task);
    beginning.last = start;
    beginning.cost += way->costs.at(start);
    for (Set left = people; left != 0; left &= left - 1)
        beginning.free[std::countr_zero(left)] = start + way->costs.duration;
    for (const auto& [first, second, lag] : plan.orders) {
        if (plan.taskOf(first) != task) continue;
        int& earliest = beginning.earliest[plan.taskOf(second)];
        earliest = std::max(earliest, start + lag + (plan.isFinish(first) ? way->costs.duration : 0));
    }
}

// ---- which ones go on

// Of all people together, beside what is left to be done: that may need pairs, of whom there are fewer. Negative: they
// can't do it.
int TightSchedules::timeToSpare(const Beginning& beginning) const {
    Value ofAll = 0, ofPairs = 0;
    for (int task = 0; task < plan.size(); ++task) {
        if (!beginning.isUndone(task)) continue;
        if (beginning.startOf(task) + tails[task] > end) return -1;
        ofAll -= alone[task];
        ofPairs -= paired[task];
    }
    std::array<int, mostPeople> free;
    const int people = firsts.back();
    for (int i = 0; i < people; ++i) free[i] = beginning.freeFrom(i);
    std::sort(free.begin(), free.begin() + people);
    for (int i = 0; i < people; ++i) {
        const int left = std::max(end - free[i], 0);
        ofAll += left;
        if (i % 2 == 1) ofPairs += left;
    }
    return ofPairs < 0 ? -1 : static_cast<int>(std::min<Value>(ofAll, end));
}

// From the last one on: how late can each be?
Value TightSchedules::leastOfDone(const Beginning& beginning, int toSpare) const {
    if (endThatCosts >= 0) return 0;
    std::array<int, mostPeople> latest; // finish, by person
    for (int i = 0; i < firsts.back(); ++i) latest[i] = std::min(beginning.freeFrom(i) + toSpare, end);
    Value sum = 0;
    for (std::size_t i = steps.size(); i-- > 0;) {
        const auto& [task, start, way, people, busy] = steps[i];
        int last = way->costs.last;
        for (Set left = people; left != 0; left &= left - 1)
            last = std::min(last, latest[std::countr_zero(left)] - way->costs.duration);
        for (Set left = people; left != 0; left &= left - 1) latest[std::countr_zero(left)] = last;
        sum += way->leastWithin(start, std::max(last, start));
    }
    return sum;
}

// No task starts before there are enough people for it.
Value TightSchedules::leastOfRest(const Beginning& beginning) const {
    std::array<int, mostPeople> free = beginning.free;
    for (std::size_t kind = 0; kind + 1 < firsts.size(); ++kind)
        std::sort(free.begin() + firsts[kind], free.begin() + firsts[kind + 1]);
    Value sum = 0;
    for (int time = 0; time < static_cast<int>(waysOf.size()); ++time) {
        const bool isTask = time < plan.size();
        if (isTask && !beginning.isUndone(time)) continue;
        Value least = impossible;
        for (const Way& way : waysOf[time]) {
            int start = isTask ? beginning.startOf(time) : beginning.earliest[time];
            if (isTask)
                for (const auto& [kind, count] : plan.tasks[time].crews[plan.tasks[time].ways[way.number].crew])
                    start = std::max(start, free[firsts[kind] + count - 1]);
            least = std::min(least, way.leastWithin(start, way.costs.last));
        }
        if (least == impossible) return impossible;
        sum += least;
    }
    return sum;
}

// Whatever this one still can do, another one can do as soon and for no more.
bool TightSchedules::isNew(const Beginning& beginning, Value least, long& work) {
    std::vector<int> times;
    for (int i = 0; i < firsts.back(); ++i) times.push_back(beginning.freeFrom(i));
    for (std::size_t kind = 0; kind + 1 < firsts.size(); ++kind)
        std::sort(times.begin() + firsts[kind], times.begin() + firsts[kind + 1]);
    for (int time = 0; time < static_cast<int>(waysOf.size()); ++time)
        if (time >= plan.size() || beginning.isUndone(time)) times.push_back(beginning.startOf(time));
    constexpr long workToKeep = 200, comparedAtOnce = 16;
    std::vector<Known>& others = known[beginning.undone];
    work -= workToKeep + static_cast<long>(others.size()) / comparedAtOnce;
    const auto covers = [&](const Known& other) {
        return other.cost <= least &&
               std::equal(times.begin(), times.end(), other.times.begin(), [](int own, int its) { return its <= own; });
    };
    if (std::any_of(others.begin(), others.end(), covers)) return false;
    others.push_back({beginning.cost, std::move(times)});
    return true;
}

} // namespace interval
