/*
 * Searches depth-first for teamwork schedules in which a single end costs anything, the more the
 * later it is. The stack of levels holds beginnings, each with the steps still open from it; run()
 * takes one step at a time, drops what can't be in time any more and hands whole schedules to
 * finish(). A lower limit means an earlier last moment for the costly end, which hurry() turns
 * into narrower windows for all that follows. suits() has to hold for the plan, as hurry() counts
 * on one rising line.
 */
#include "interval/solver/smallplans/TightSchedules.h"
#include <numeric>

namespace interval {

// ---- the plan

static bool isFree(const SmallPlan::Task& task) {
    return std::all_of(task.ways.begin(), task.ways.end(),
                       [](const auto& way) { return SmallPlan::isFree(way.bends); });
}

static int costlyEndOf(const SmallPlan& plan) {
    for (std::size_t end = 0; end < plan.ends.size(); ++end)
        if (!SmallPlan::isFree(plan.ends[end].bends)) return static_cast<int>(end);
    return -1;
}

// The more the later it is.
static bool costsOnlyItsEnd(const SmallPlan& plan) {
    // This is the first end that costs, so a second one fails in the loop as not free. Two bends
    // mean one straight line, and its rise keeps the slope that hurry() divides by above zero.
    const int costly = costlyEndOf(plan);
    for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end) {
        const std::vector<SmallPlan::Bend>& bends = plan.ends[end].bends;
        const bool isRising = bends.size() == 2 && bends[0].cost < bends[1].cost;
        if (end == costly ? !isRising : !SmallPlan::isFree(bends)) return false;
    }
    const auto isFreeTask = [](const SmallPlan::Task& task) { return isFree(task); };
    return costly >= 0 && std::all_of(plan.tasks.begin(), plan.tasks.end(), isFreeTask);
}

static bool isForward(const SmallPlan& plan, const SmallPlan::Order& order) {
    const bool isOfTask = plan.taskOf(order.first) < plan.size();
    return isOfTask && (plan.taskOf(order.second) >= plan.size() || plan.isForward(order));
}

// Where everybody works alone, SoloSchedules are found faster.
static bool needsSeveral(const SmallPlan::Task& task) {
    return std::all_of(task.crews.begin(), task.crews.end(), [](const auto& crew) { return peopleOf(crew) > 1; });
}

bool TightSchedules::suits(const SmallPlan& plan) {
    const int people = std::accumulate(plan.counts.begin(), plan.counts.end(), 0);
    return people <= static_cast<int>(Staff::most) && costsOnlyItsEnd(plan) &&
           std::any_of(plan.tasks.begin(), plan.tasks.end(), needsSeveral) &&
           std::all_of(plan.orders.begin(), plan.orders.end(),
                       [&](const SmallPlan::Order& order) { return isForward(plan, order); });
}

TightSchedules::TightSchedules(const SmallPlan& plan)
    : LongSchedules(plan), costlyEnd(costlyEndOf(plan)), placements(plan, Placements::allWaysOf(plan), plan.windows) {
    for (std::size_t i = 0; i < plan.ends.size(); ++i)
        costsOfEnds.push_back(StartCosts::of(plan.ends[i].bends, 0)[0].within(plan.windows[plan.timeOf(i)]));
    // Needs the costs of the ends from above, and has to set windows and inTime before any step is
    // judged.
    hurry();
    goOnFrom(placements.begin());
}

// ---- all schedules

bool TightSchedules::run(Core& core, Value below, long& work) {
    constexpr long workOfStep = 50;
    if (below < limit) {
        limit = below;
        hurry();
    }
    // The levels outlive a return for lack of work, so another call goes on where this one ended;
    // true means that nothing is left to try.
    while (!levels.empty()) {
        if (work <= 0 || core.stopped()) return false;
        auto& [beginning, open] = levels.back();
        if (open.empty()) {
            levels.pop_back();
            continue;
        }
        // A copy, since the other open steps of this level start from the same beginning.
        Beginning next = beginning;
        placements.place(next, open.back());
        open.pop_back();
        work -= workOfStep;
        // Steps listed before the limit fell are judged here by the windows of now.
        if (!isPossible(next)) continue;
        if (next.undone == 0)
            finish(next);
        else
            goOnFrom(next);
    }
    return true;
}

// Only what is over soon enough counts from now on.
void TightSchedules::hurry() {
    const StartCosts& costs = costsOfEnds[costlyEnd];
    const auto& [begin, cost, slope] = costs.lines[0];
    // The last end that costs at most limit - 1: with begin 10, cost 4, slope 3 and limit 12 that
    // is 10 + floor(7 / 3) = 12, which costs 10, while 13 would cost 13.
    const int end = static_cast<int>(std::min<Value>(costs.last, begin + floorOf(limit - 1 - cost, slope)));
    windows = plan.windows;
    windows[plan.timeOf(costlyEnd)].last = end;
    plan.followOrders(windows);
    // Urgent are tasks that even at their last start can be over by then: with end 12 and a
    // shortest duration of 3, a last start of 9 counts, 10 doesn't.
    urgent = 0;
    for (int task = 0; task < plan.size(); ++task)
        if (windows[SmallPlan::startOf(task)].last + plan.shortestOf(task) <= end)
            urgent |= static_cast<Staff::Tasks>(1 << task);
    inTime.emplace(plan, windows, urgent);
}

bool TightSchedules::isPossible(const Beginning& beginning) {
    for (int task = 0; task < plan.size(); ++task)
        if (beginning.isUndone(task) && beginning.startOf(task) > windows[SmallPlan::startOf(task)].last) return false;
    for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end)
        if (beginning.earliest[plan.size() + end] > windows[plan.timeOf(end)].last) return false;
    return inTime->isPossible(beginning.undone & urgent, beginning.staff, beginning.last);
}

void TightSchedules::finish(const Beginning& beginning) {
    std::vector<const StartCosts*> costs;
    std::vector<int> own;
    for (int task = 0; task < plan.size(); ++task) {
        const Placements::Way& way = placements.waysOf(task)[beginning.ways[task]];
        costs.push_back(&way.costs);
        own.push_back(way.number);
    }
    // Ends come after all tasks, as in beginning.earliest.
    for (const StartCosts& ofEnd : costsOfEnds) costs.push_back(&ofEnd);
    if (findCheaper(costs, placements.ordersOf(beginning), std::move(own))) hurry();
}

void TightSchedules::goOnFrom(const Beginning& beginning) {
    std::vector<Step> next = placements.stepsFrom(beginning, beginning.last, 0);
    const auto latest = [this](const Step& step) { return windows[SmallPlan::startOf(step.task)].last; };
    // Sorted backwards, as run() takes from the back: the earliest start first, and among equal
    // ones the task that can wait least.
    std::sort(next.begin(), next.end(), [&](const Step& a, const Step& b) {
        return a.start > b.start || (a.start == b.start && latest(a) > latest(b));
    });
    levels.push_back({beginning, std::move(next)});
}

} // namespace interval
