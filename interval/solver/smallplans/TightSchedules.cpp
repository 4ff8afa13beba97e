#include "interval/solver/smallplans/TightSchedules.h"
#include <bit>
#include <numeric>

namespace interval {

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
    return peopleOf(plan) <= static_cast<int>(Staff::most) &&
           std::none_of(plan.counts.begin(), plan.counts.end(), areMany) &&
           std::any_of(plan.tasks.begin(), plan.tasks.end(), needsSeveral) &&
           std::none_of(plan.orders.begin(), plan.orders.end(), isHard) &&
           (plan.ends.empty() ? areOverSoon(plan) : costsOnlyItsEnd(plan));
}

TightSchedules::TightSchedules(const SmallPlan& plan)
    : LongSchedules(plan),
      endThatCosts(costlyEndOf(plan)),
      placements(plan, Placements::allWaysOf(plan), plan.windows),
      end(latestFinish(plan)) {
    for (int task = 0; task < plan.size(); ++task) readTask(task);
    for (int i = 0; i < static_cast<int>(plan.ends.size()); ++i)
        costsOfEnds.push_back(StartCosts::of(plan.ends[i].bends, 0)[0].within(plan.windows[plan.timeOf(i)]));
    goOnFrom(placements.begin(), false);
}

void TightSchedules::readTask(int task) {
    const int shortest = plan.shortestOf(task);
    tails.push_back(endThatCosts < 0 ? shortest : plan.lags[SmallPlan::startOf(task)][plan.timeOf(endThatCosts)]);
    const bool isAwaited = tails.back() >= shortest;
    alone.push_back(isAwaited ? workOf(plan.tasks[task], 1) : 0);
    paired.push_back(isAwaited ? workOf(plan.tasks[task], 2) : 0);
}

// ---- all schedules

bool TightSchedules::run(Core& core, Value below, long& work) {
    constexpr long workOfStep = 50;
    if (below < limit) {
        limit = below;
        setEnd();
    }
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
        placements.place(next, steps.back());
        work -= workOfStep;
        const int toSpare = timeToSpare(next);
        if (toSpare < 0) continue;
        const Value rest = leastOfRest(next);
        if (rest >= limit) continue;
        const Value least = leastOfDone(next, toSpare);
        if (least + rest >= limit) continue;
        if (next.undone == 0)
            finish(next);
        else if (isNew(next, least, work)) {
            goOnFrom(next, least < next.cost);
            work -= static_cast<long>(levels.back().next.size());
        }
    }
    return true;
}

void TightSchedules::setEnd() {
    if (endThatCosts < 0) return;
    const StartCosts& costs = costsOfEnds[endThatCosts];
    const auto& [begin, cost, slope] = costs.lines[0];
    end = static_cast<int>(std::min<Value>(costs.last, begin + floorOf(limit - 1 - cost, slope)));
}

void TightSchedules::finish(const Beginning& beginning) {
    std::vector<const StartCosts*> costs;
    std::vector<int> own;
    for (int task = 0; task < plan.size(); ++task) {
        const Placements::Way& way = placements.waysOf(task)[beginning.ways[task]];
        costs.push_back(&way.costs);
        own.push_back(way.number);
    }
    for (const StartCosts& ofEnd : costsOfEnds) costs.push_back(&ofEnd);
    if (findCheaper(costs, placements.ordersOf(beginning), std::move(own))) setEnd();
}

// Where nobody before gains by waiting, one team is enough for each task: whoever else can start, those who were busy
// last can as well.
void TightSchedules::goOnFrom(const Beginning& beginning, bool mayWait) {
    const auto done = static_cast<Staff::Tasks>(~beginning.undone);
    std::vector<Step> next = placements.stepsFrom(beginning, beginning.last, mayWait ? done : 0);
    std::sort(next.begin(), next.end(), [this](const Step& a, const Step& b) {
        return a.start > b.start || (a.start == b.start && tails[a.task] < tails[b.task]);
    });
    levels.push_back({beginning, std::move(next)});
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
    Staff::Times free;
    const int people = placements.places.back();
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
    std::array<int, SmallPlan::mostTasks> latest; // finish
    latest.fill(end);
    Value sum = 0;
    for (std::size_t i = steps.size(); i-- > 0;) {
        const int task = steps[i].task, start = steps[i].start;
        const StartCosts& costs = placements.costsOf(beginning, task);
        const int finish = start + costs.duration;
        if (beginning.staff.countWith(task) > 0)
            latest[task] = std::min(latest[task], std::max(finish, beginning.last) + toSpare);
        const int last = std::min(costs.last, latest[task] - costs.duration);
        for (Staff::Tasks left = beginning.before[task]; left != 0; left &= left - 1) {
            int& before = latest[std::countr_zero(left)];
            before = std::min(before, last);
        }
        sum += costs.leastWithin(start, std::max(last, start));
    }
    return sum;
}

Value TightSchedules::leastOfRest(const Beginning& beginning) const {
    Value sum = 0;
    for (int task = 0; task < plan.size(); ++task) {
        if (!beginning.isUndone(task)) continue;
        const Value least = leastOf(beginning, task);
        if (least == SmallPlan::impossible) return least;
        sum += least;
    }
    for (int end = 0; end < static_cast<int>(costsOfEnds.size()); ++end) {
        const StartCosts& costs = costsOfEnds[end];
        const int earliest = beginning.earliest[plan.size() + end];
        if (earliest > costs.last) return SmallPlan::impossible;
        sum += costs.leastWithin(earliest, costs.last);
    }
    return sum;
}

// It doesn't start before there are enough people for it.
Value TightSchedules::leastOf(const Beginning& beginning, int task) const {
    Value least = SmallPlan::impossible;
    for (const Placements::Way& way : placements.waysOf(task)) {
        const StartCosts& costs = way.costs;
        if (costs.lines.empty()) continue;
        const int start = std::max({beginning.startOf(task), costs.lines[0].begin,
                                    beginning.staff.freeFor(placements.crewOf(task, way), placements.places)});
        if (start <= costs.last) least = std::min(least, costs.leastWithin(start, costs.last));
    }
    return least;
}

// Whatever this one still can do, another one can do as soon and for no more.
bool TightSchedules::isNew(const Beginning& beginning, Value least, long& work) {
    std::vector<int> times;
    for (int place = 0; place < placements.places.back(); ++place) times.push_back(beginning.freeFrom(place));
    for (int time = 0; time < plan.size() + static_cast<int>(plan.ends.size()); ++time)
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
