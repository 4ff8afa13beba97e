#include "interval/solver/smallplans/PlanReader.h"
#include "interval/solver/smallplans/LongPlanSearch.h"
#include "interval/solver/smallplans/SoloWork.h"
#include "interval/solver/smallplans/WholeSteps.h"
#include <algorithm>
#include <numeric>

namespace interval {

static constexpr Value farAway = Value{1} << 50;
static constexpr int partsOfStep = 32;
static_assert(partsOfStep > 2 * static_cast<int>(SmallPlan::mostTasks)); // each may be a moment behind another one

std::optional<SmallPlan> SmallPlan::read(Core& core, std::vector<SidePart> objective, Extent extent) {
    return PlanReader(core, std::move(objective), extent).read();
}

PlanReader::PlanReader(Core& core, std::vector<SidePart> objective, SmallPlan::Extent extent)
    : core(core), objective(std::move(objective)), extent(extent), crews(core), works(crews.works) {}

std::optional<SmallPlan> PlanReader::read() {
    if (!findWorks() || !lags.read(core, works)) return {};
    if (!extent.all && !leaveOutOthers()) return {};
    const std::vector<char> isTied = findTied();
    for (int i = 0; i < static_cast<int>(works.size()); ++i)
        stretches.push_back(works[i].mayLast() && (isTied[i] || costs->favours(i, TaskCosts::Time::duration, true) ||
                                                   (startsEarly(i) && finishesLate(i))));
    dates.emplace(core, crews, *costs, lags, stretches, plan.size(), PlanDates::Length{lengthOfAll(), lengthOfOthers},
                  latestTied);
    plan.isAnywhere = dates->areAnywhere;
    if (!chooseSteps() || (hasOneCost && !plan.isLong) || !readTasks() || !chooseUnit()) return {};
    readOrders();
    readPhases();
    if (!plan.isAnywhere && plan.parts == 1) addBeginning();
    if (!plan.isAnywhere && !plan.isLong) readRations(); // they speak of dates; a long plan doesn't look at them
    if (!plan.narrow() || !plan.joinAlike()) return {};
    while (!plan.isAnywhere && !plan.ends.empty() && isLastEndLoose()) leaveOutLastEnd();
    if (plan.isLong && (hasOneCost || plan.isAnywhere) && !LongPlanSearch::goesThrough(plan)) return {};
    return std::move(plan);
}

// Tasks of which rules say more than orders: it matters when they finish, too, and how long they take.
std::vector<char> PlanReader::findTied() {
    std::vector<char> isTied(works.size());
    if (!extent.rules) return isTied;
    const TimeRules rules(core, works, plan.size());
    for (const Variable x : rules.variables())
        for (const TimeSum::Part& part : rules.sumOf(x).parts) {
            isTied[part.time / 2] = true;
            latestTied = std::max(latestTied, core.high(works[part.time / 2].finish));
        }
    return isTied;
}

bool PlanReader::findWorks() {
    constexpr std::size_t mostOrders = 2000;
    if (core.precedences().size() > mostOrders) return false;
    if (works.size() < 2 || works.size() > SmallPlan::mostTasks || !crews.ask(core)) return false;
    const TaskCosts alone(core, objective, works);
    if (!alone.isLengthOfPhase()) // or its beginning and end are ends
        for (const Variable time : alone.freeTimes())
            if (works.size() < SmallPlan::mostTasks) crews.add(core, time);
    plan.tasks.resize(works.size());
    const std::vector<Variable> ends = TaskCosts(core, objective, works).ends();
    plan.ends.resize(std::min(ends.size(), SmallPlan::mostEnds));
    for (std::size_t i = 0; i < plan.ends.size(); ++i) crews.add(core, ends[i]);
    costs.emplace(core, objective, works, plan.ends.size());
    // Then other searches are faster, but for some long plans.
    hasOneCost = costs->tasksThatCost() == 1 && !teamsVary();
    return costs->tasksThatCost() > 0;
}

// Both are open: how many do something, and how long that takes.
bool PlanReader::teamsVary() const {
    const auto vary = [this](auto valueOf) {
        return std::any_of(works.begin(), works.end(), [&](const Work& work) {
            const auto differs = [&](const Team& team) { return valueOf(work, team) != valueOf(work, work.teams[0]); };
            return std::any_of(work.teams.begin(), work.teams.end(), differs);
        });
    };
    return vary([](const Work&, const Team& team) { return team.needs.size(); }) &&
           vary([](const Work& work, const Team& team) { return team.low(work.duration); });
}

// Who costs nothing can wait until all others are done, unless one of those follows. Where only a length counts, he can
// also come before all.
bool PlanReader::leaveOutOthers() {
    std::vector<char> isLeftOut;
    for (int i = 0; i < static_cast<int>(works.size()); ++i) isLeftOut.push_back(i < plan.size() && !matters(i));
    if (std::count(isLeftOut.begin(), isLeftOut.end(), true) == 0) return true;
    lengthOfOthers = lengthOfAll();
    plan.leavesOut = true;
    std::size_t i = 0;
    std::erase_if(works, [&](const Work&) { return isLeftOut[i++]; });
    plan.tasks.resize(works.size() - plan.ends.size());
    costs.emplace(core, objective, works, plan.ends.size());
    return !plan.tasks.empty() && lags.read(core, works);
}

bool PlanReader::matters(int work) const {
    const Value farApart = lengthOfAll();
    const auto isTied = [&](int first, int second) {
        for (const int from : {SmallPlan::startOf(first), SmallPlan::finishOf(first)})
            for (const int to : {SmallPlan::startOf(second), SmallPlan::finishOf(second)})
                if (lags[from][to] > -farApart) return true;
        return false;
    };
    bool follows = !costs->isLengthOfPhase(), precedes = false;
    for (int other = 0; other < static_cast<int>(works.size()); ++other) {
        if (!costs->hasPart(other)) continue;
        follows = follows || isTied(other, work);
        precedes = precedes || isTied(work, other);
    }
    return costs->hasPart(work) || (follows && precedes);
}

// If one task came after the other, with all waits between them.
Value PlanReader::lengthOfAll() const {
    Value sum = 0;
    for (std::size_t i = 0; i < works.size(); ++i) {
        const bool stretches = i < this->stretches.size() && this->stretches[i];
        Value longest = 0;
        for (const Team& team : works[i].teams)
            longest = std::max(longest, stretches ? team.high(works[i].duration) : team.low(works[i].duration));
        const int task = static_cast<int>(i);
        sum +=
            std::max(longest, lags.longestWait(SmallPlan::startOf(task))) + lags.longestWait(SmallPlan::finishOf(task));
    }
    return sum;
}

// ---- tasks that may take longer

// It may pay where the start has to be early and the finish late. Who only finishes late can start late as well.
bool PlanReader::startsEarly(int work) const {
    const int start = SmallPlan::startOf(work), finish = SmallPlan::finishOf(work);
    const auto isEarly = [&](const Team& team) {
        return team.high(works[work].start) + team.low(works[work].duration) < team.high(works[work].finish);
    };
    if (costs->favours(work, TaskCosts::Time::start, false) || makesExtreme(work, Extreme::first)) return true;
    if (std::any_of(works[work].teams.begin(), works[work].teams.end(), isEarly)) return true;
    for (int other = 0; other < lags.size(); ++other)
        if (other / 2 != work &&
            lags[start][other] > std::max(lags[finish][other] + lags[start][finish], Lags::none / 2))
            return true;
    return false;
}

bool PlanReader::finishesLate(int work) const {
    const int start = SmallPlan::startOf(work), finish = SmallPlan::finishOf(work);
    const auto isLate = [&](const Team& team) {
        return team.low(works[work].start) + team.low(works[work].duration) < team.low(works[work].finish);
    };
    if (costs->favours(work, TaskCosts::Time::finish, true) || makesExtreme(work, Extreme::last)) return true;
    if (std::any_of(works[work].teams.begin(), works[work].teams.end(), isLate)) return true;
    for (int other = 0; other < lags.size(); ++other)
        if (other / 2 != work &&
            lags[other][finish] > std::max(lags[other][start] + lags[start][finish], Lags::none / 2))
            return true;
    return false;
}

// Of a phase that had better begin early, or end late.
bool PlanReader::makesExtreme(int work, Extreme extreme) const {
    const bool isLast = extreme == Extreme::last;
    for (int end = plan.size(); end < static_cast<int>(works.size()); ++end) {
        const int time = SmallPlan::startOf(end);
        const Value lag = isLast ? lags[SmallPlan::finishOf(work)][time] : lags[time][SmallPlan::startOf(work)];
        if (lag != Lags::none && costs->extremeOf(variableOf(works[end].start.side), 1) == extreme &&
            costs->favours(end, TaskCosts::Time::start, isLast))
            return true;
    }
    return false;
}

// ---- time in steps

// The longest steps that meet all bends; the other dates, too, where that doesn't make too many of them. Where these
// steps are too many, the plan is a long one.
bool PlanReader::chooseSteps() {
    constexpr Value most = 2000, longest = Value{1} << 28;
    const Value fine = extent.rules ? 0 : 400; // these have prices for what lies between two steps
    if (dates->first < -farAway || dates->end > farAway) return false;
    const Value date = dates->bends.empty() ? dates->first : dates->bends[0];
    Value& step = plan.step = dates->unit;
    for (const Value bend : dates->bends) step = std::gcd(step, bend - date);
    const auto addDistance = [&](Value distance) {
        if (const Value finer = std::gcd(step, distance); finer > 0 && dates->length() / finer <= fine) step = finer;
    };
    for (const Value other : dates->others) addDistance(other - date);
    for (const Value duration : dates->longestDurations) addDistance(duration);
    if (step == 0) return false;
    if (dates->length() / step > most) {
        plan.isLong = true;
        step = 1;
        const bool stretchesAny = std::any_of(stretches.begin(), stretches.end(), std::identity());
        if (dates->length() > longest || stretchesAny) return false;
    }
    plan.origin = date + floorOf(dates->first - date, step) * step;
    if (!plan.isLong && step > 1 && plan.origin % step == 0) lookBesideSteps();
    if (!plan.isLong && hasMoments(date)) {
        if (extent.moments)
            plan.parts = partsOfStep;
        else
            plan.ignoresMoments = true;
    }
    const int steps = static_cast<int>(ceilOf(dates->end - plan.origin, step));
    plan.length = steps * plan.parts + 1; // for what takes no time and starts at the end
    plan.lastDate = static_cast<int>(floorOf(dates->last - plan.origin, step)) * plan.parts;
    return true;
}

// Where only a length counts, no stock matters: all may lie behind the last date. To look at many exceptions one by one
// takes longer than to look between all steps.
void PlanReader::lookBesideSteps() {
    constexpr std::size_t mostExceptions = 8;
    WholeSteps steps(core, objective, plan.step, dates->end);
    const std::optional<Value> moments = steps.momentsBeside();
    if (plan.isAnywhere) steps.exceptions.clear();
    if (!moments || steps.exceptions.size() > (extent.exceptions ? 0 : mostExceptions)) return;
    plan.beside = *moments;
    plan.exceptions = std::move(steps.exceptions);
}

// Whether tasks have to differ by moments, which the plan can tell apart.
bool PlanReader::hasMoments(Value date) const {
    constexpr Value longest = 8000;
    const bool stretchesAny = std::any_of(stretches.begin(), stretches.end(), std::identity());
    const bool areAnyHeld = std::any_of(crews.areHeldAtStart.begin(), crews.areHeldAtStart.end(), std::identity());
    const auto isAtStep = [&](Value other) { return (other - date) % plan.step == 0; };
    const auto endsAtStep = [&](const Work& work) {
        return std::all_of(work.teams.begin(), work.teams.end(), [&](const Team& team) {
            const Value latest = team.high(work.start);
            return latest + team.low(work.duration) > dates->end || isAtStep(latest);
        });
    };
    return areAnyHeld && !stretchesAny && plan.step > partsOfStep &&
           dates->length() / plan.step * partsOfStep < longest &&
           std::all_of(dates->others.begin(), dates->others.end(), isAtStep) &&
           std::all_of(works.begin(), works.end(), endsAtStep);
}

// No later: so no order asks for more than the model does. Nor for more than one moment beside a step: so many of them
// in a row stay near it.
int PlanReader::inParts(Value time) const {
    const Value moment = plan.parts > 1, steps = floorOf(time + moment, plan.step);
    return static_cast<int>(steps * plan.parts + std::min(time - steps * plan.step, moment));
}

// ---- tasks

// How many starts all ways have together: so much may have to be tried in one go.
Value PlanReader::countStarts() const {
    Value ways = 0;
    for (std::size_t i = 0; i < works.size(); ++i)
        for (const Team& team : works[i].teams) {
            const Value open = team.high(works[i].duration) - team.low(works[i].duration);
            ways += stretches[i] ? open / plan.step + 1 : 1;
        }
    return ways * plan.length;
}

template <class Action>
static void forCosts(std::vector<Value>& costs, std::span<SmallPlan::Bend> bends, const Action& action) {
    for (Value& cost : costs)
        if (cost != SmallPlan::impossible) action(cost);
    for (SmallPlan::Bend& bend : bends) action(bend.cost);
}

// False: there are too many ways, or some task has no start, or costs without limit.
bool PlanReader::readTasks() {
    constexpr Value mostStarts = 600'000;
    if (!plan.isLong && countStarts() > mostStarts) return false;
    plan.least = costs->constant();
    for (int i = 0; i < static_cast<int>(works.size()); ++i) {
        if (core.stopped()) return false;
        std::vector<SmallPlan::Way> ways = waysOf(i);
        if (plan.isAnywhere && i >= plan.size() && costs->favours(i, TaskCosts::Time::start, true)) {
            const int begin = static_cast<int>(ceilOf(dates->roomBefore, plan.step)) * plan.parts;
            for (int time = 0; time < static_cast<int>(ways[0].costs.size()); ++time)
                if (time != begin) ways[0].costs[time] = SmallPlan::impossible;
            if (plan.isLong) ways[0].bends = {{begin, SmallPlan::costAt(ways[0].bends, begin)}};
        }
        Value lowest = SmallPlan::impossible;
        for (SmallPlan::Way& way : ways)
            forCosts(way.costs, way.bends, [&](Value& cost) { lowest = std::min(lowest, cost); });
        if (lowest < -farAway || lowest > farAway) return false;
        plan.least += lowest;
        for (SmallPlan::Way& way : ways) forCosts(way.costs, way.bends, [&](Value& cost) { cost -= lowest; });
        plan.lasts.push_back(stretches[i] || !works[i].mayLast() ? SmallPlan::Lasts::asLong
                             : finishesLate(i)                   ? SmallPlan::Lasts::earlier
                                                                 : SmallPlan::Lasts::later);
        if (i < plan.size())
            plan.tasks[i] = {{}, std::move(ways), works[i].isOpen()};
        else if (plan.isLong)
            plan.ends[i - plan.size()].bends = std::move(ways[0].bends);
        else
            plan.ends[i - plan.size()] =
                SmallPlan::End(ways[0].costs, costs->extremeOf(variableOf(works[i].start.side), plan.step));
    }
    plan.works = works;
    plan.counts = crews.counts;
    const bool tellsMoments = !plan.isLong && (plan.step == 1 || plan.parts > 1);
    for (const char isHeldAtStart : crews.areHeldAtStart)
        plan.holds.push_back(!isHeldAtStart ? 0 : tellsMoments ? 1 : SmallPlan::free);
    for (int kind = 0; plan.isLong && kind < static_cast<int>(plan.counts.size()); ++kind)
        if (isNeedless(kind)) plan.holds[kind] = SmallPlan::free;
    return true;
}

// Any two tasks that need it are kept apart by others, like a machine that tells which ones are too much for a crew.
bool PlanReader::isNeedless(int kind) const {
    const auto areTooMany = [&](const Need& need, const Need& other) {
        return need.kind == other.kind && need.kind != kind && plan.holds[need.kind] == 0 &&
               need.count + other.count > plan.counts[need.kind];
    };
    const auto areApart = [&](const Team& team, const Team& other) {
        return std::any_of(team.needs.begin(), team.needs.end(), [&](const Need& need) {
            return std::any_of(other.needs.begin(), other.needs.end(),
                               [&](const Need& its) { return areTooMany(need, its); });
        });
    };
    std::vector<const Team*> before; // of works that come before
    for (const Work& work : works) {
        const std::size_t count = before.size();
        for (const Team& team : work.teams) {
            if (!team.needsKind(kind)) continue;
            for (std::size_t i = 0; i < count; ++i)
                if (!areApart(team, *before[i])) return false;
            before.push_back(&team);
        }
    }
    return true;
}

std::vector<SmallPlan::Way> PlanReader::waysOf(int work) const {
    std::vector<SmallPlan::Way> ways;
    for (int i = 0; i < static_cast<int>(works[work].teams.size()); ++i) {
        const Team& team = works[work].teams[i];
        const Value shortest = team.low(works[work].duration), longest = team.high(works[work].duration);
        if (plan.isLong)
            for (const SmallPlan::Window starts : startsOf(work, team))
                ways.push_back({0, static_cast<int>(shortest), {}, {i}, bendsOf(work, team, starts)});
        for (Value duration = shortest; !plan.isLong && duration < longest + plan.step; duration += plan.step) {
            ways.push_back({0, inParts(duration), costsOf(work, team, duration), {i}, {}});
            if (!stretches[work]) break;
        }
    }
    return ways;
}

// By start, with one team. A start beside the window, or within an absence, counts when one less than a step away from
// it is possible; and so does the finish of a task that may take longer.
std::vector<Value> PlanReader::costsOf(int work, const Team& team, Value duration) const {
    const auto& [startTime, finishTime, durations, teams] = works[work];
    const bool isOpen = stretches[work] && team.low(durations) < team.high(durations);
    const Value margin = plan.parts > 1 ? 0 : plan.step - 1;
    const CostCurve curve = costs->of(work, team, duration, isOpen ? margin : 0);
    std::vector<Value> result(plan.length, SmallPlan::impossible);
    for (int i = 0; i + std::max(inParts(duration), 1) <= plan.length; ++i) {
        const Value start = plan.timeAt(i), finish = start + duration;
        Value first = std::max(start - margin, team.low(startTime));
        Value last = std::min(start + margin, team.high(startTime));
        Value over = std::max(finish - margin, team.low(finishTime));
        const Value latest = std::min(finish + margin, team.high(finishTime));
        if (!isOpen) {
            first = std::max(first, over - duration);
            last = std::min(last, latest - duration);
            over = first + duration;
        }
        if (first <= last && over <= latest && !crews.isAway(team, last, over)) result[i] = curve.at(start, margin);
    }
    return result;
}

// In a long plan: when a team can start, between its absences.
std::vector<SmallPlan::Window> PlanReader::startsOf(int work, const Team& team) const {
    const auto& [start, finish, durations, teams] = works[work];
    const Value duration = team.low(durations);
    Value first = std::max({team.low(start), team.low(finish) - team.high(durations), plan.origin});
    const Value last = std::min({team.high(start), team.high(finish) - duration, plan.timeAt(plan.length) - duration});
    std::vector<Absence> all;
    for (const Need& need : team.needs)
        all.insert(all.end(), crews.absences[need.kind].begin(), crews.absences[need.kind].end());
    std::sort(all.begin(), all.end(), [](const Absence& a, const Absence& b) { return a.begin < b.begin; });
    std::vector<SmallPlan::Window> starts;
    const auto add = [&](Value until) {
        if (first <= until)
            starts.push_back({static_cast<int>(first - plan.origin), static_cast<int>(until - plan.origin)});
    };
    for (const Absence& absence : all) {
        add(std::min(absence.begin - duration, last));
        first = std::max(first, absence.end);
    }
    add(last);
    return starts;
}

std::vector<SmallPlan::Bend> PlanReader::bendsOf(int work, const Team& team, SmallPlan::Window starts) const {
    const CostCurve curve = costs->of(work, team, team.low(works[work].duration));
    const Value first = plan.timeAt(starts.first), last = plan.timeAt(starts.last);
    std::vector<Value> times = curve.bends();
    for (const Value jump : curve.jumps()) times.insert(times.end(), {jump - 1, jump, jump + 1});
    times.insert(times.end(), {first, last});
    std::sort(times.begin(), times.end());
    times.erase(std::unique(times.begin(), times.end()), times.end());
    std::vector<SmallPlan::Bend> bends;
    for (const Value date : times)
        if (first <= date && date <= last) bends.push_back({static_cast<int>(date - plan.origin), curve.at(date, 0)});
    return bends;
}

// Of the objective: the largest that divides all costs, also those between two bends. False: they are too high to
// reckon with.
bool PlanReader::chooseUnit() {
    const Value tooHigh = plan.isLong ? SoloWork::tooHigh : Value{1} << 40;
    const auto forAll = [&](auto action) {
        for (SmallPlan::Task& task : plan.tasks)
            for (SmallPlan::Way& way : task.ways) forCosts(way.costs, way.bends, action);
        for (SmallPlan::End& end : plan.ends) {
            forCosts(end.early, end.bends, action);
            forCosts(end.late, {}, action);
        }
    };
    Value unit = plan.isLong ? 1 : 0;
    forAll([&](Value& cost) { unit = std::gcd(unit, cost); });
    plan.unit = std::max<Value>(unit, 1);
    forAll([&](Value& cost) { cost /= plan.unit; });
    Value dearest = 0;
    forAll([&](Value& cost) { dearest = std::max(dearest, cost); });
    plan.highest = dearest * static_cast<Value>(works.size());
    return plan.highest < tooHigh;
}

void PlanReader::readOrders() {
    const int tasks = plan.size(), times = plan.times();
    const auto isFinishOfEnd = [&](int time) { return time >= 2 * tasks && time % 2 == 1; };
    const auto numberOf = [&](int time) { return time < 2 * tasks ? time : plan.timeOf(time / 2 - tasks); };
    plan.lags.assign(times, std::vector<int>(times, SmallPlan::noOrder));
    for (int i = 0; i < lags.size(); ++i)
        for (int j = 0; j < lags.size(); ++j)
            if (i != j && !isFinishOfEnd(i) && !isFinishOfEnd(j) && lags[i][j] > -plan.length * plan.step)
                plan.lags[numberOf(i)][numberOf(j)] = inParts(lags[i][j]);
}

// Tasks may have to lie close to each other, like those of a phase whose length is limited. Then it has a beginning of
// its own, and each task is tied to that one instead of to all others.
void PlanReader::addBeginning() {
    const auto lag = [&](int from, int to) { return from == to ? 0 : plan.lags[from][to]; };
    const auto areClose = [&](int i, int j) {
        const int first = SmallPlan::startOf(i), second = SmallPlan::startOf(j);
        return lag(first, second) != SmallPlan::noOrder && lag(second, first) != SmallPlan::noOrder;
    };
    std::vector<int> phase;
    for (int i = 0; i < plan.size(); ++i) {
        std::vector<int> close{i};
        for (int j = 0; j < plan.size(); ++j)
            if (j != i && std::all_of(close.begin(), close.end(), [&](int k) { return areClose(j, k); }))
                close.push_back(j);
        if (close.size() > phase.size()) phase = std::move(close);
    }
    if (phase.size() < 3 || plan.ends.size() == SmallPlan::mostEnds) return;
    std::vector<int> after(plan.times() + 1, SmallPlan::noOrder);
    for (int other = 0; other < plan.times(); ++other) {
        int before = plan.length;
        for (const int task : phase) {
            const int start = SmallPlan::startOf(task);
            before = std::min(before, lag(other, start));
            after[other] = std::max(after[other], lag(start, other));
        }
        plan.lags[other].push_back(before);
    }
    plan.lags.push_back(std::move(after));
    plan.ends.emplace_back();
    if (plan.isLong)
        plan.ends.back().bends = {{0, 0}, {plan.length, 0}};
    else
        plan.ends.back() = SmallPlan::End(std::vector<Value>(plan.length, 0), Extreme::none);
}

// No order is left from or to the last end, and it costs nothing where it can be: like that of a project whose length
// is known by now, or the beginning of tasks that lie so close in any case.
bool PlanReader::isLastEndLoose() const {
    const int time = plan.times() - 1;
    const auto [first, last] = plan.windows[time];
    const auto isTied = [&](const SmallPlan::Order& order) { return order.first == time || order.second == time; };
    const auto isFree = [&](const SmallPlan::Bend& bend) {
        return bend.cost == 0 && bend.start >= first && bend.start <= last;
    };
    const auto costs = [](Value cost) { return cost > 0; };
    const SmallPlan::End& end = plan.ends.back();
    const bool costsNothing =
        plan.isLong ? std::any_of(end.bends.begin(), end.bends.end(), isFree)
                    : end.extreme == Extreme::none && std::none_of(end.early.begin(), end.early.end(), costs);
    return costsNothing && std::none_of(plan.orders.begin(), plan.orders.end(), isTied);
}

void PlanReader::leaveOutLastEnd() {
    plan.ends.pop_back();
    plan.windows.pop_back();
    plan.lags.pop_back();
    for (std::vector<int>& lags : plan.lags) lags.pop_back();
}

void PlanReader::readRations() {
    std::vector<int> longest(plan.tasks.size());
    for (int i = 0; i < plan.size(); ++i) {
        if (plan.lasts[i] == SmallPlan::Lasts::asLong) continue;
        for (const Team& team : works[i].teams) {
            const Value parts = ceilOf(team.high(works[i].duration), plan.step) * plan.parts;
            longest[i] = std::max(longest[i], static_cast<int>(std::min<Value>(parts, 2 * plan.length)));
        }
    }
    plan.rations = Ration::read(core, works, longest, {plan.origin, plan.step, plan.parts});
    // The moments of all tasks together are less than a step: what takes too much at steps does so beside them.
    if (plan.beside < plan.step / static_cast<Value>(SmallPlan::mostTasks))
        for (Ration& ration : plan.rations) ration.allowNoMore();
    std::erase_if(plan.rations, [&](const Ration& ration) { // enough for all
        constexpr int longBefore = -1'000'000;
        int sum = 0;
        for (int i = 0; i < plan.size(); ++i) {
            int most = 0;
            for (const SmallPlan::Way& way : plan.tasks[i].ways)
                most = std::max(most, ration.takenBy(i, longBefore, way.duration));
            sum += most;
        }
        return sum <= ration.whole();
    });
    if (plan.rations.size() > SmallPlan::mostRations)
        plan.rations.erase(plan.rations.begin() + SmallPlan::mostRations, plan.rations.end());
}

// Who starts later in any case isn't the first. Where a task may start earlier than here, the phase can, too, with none
// of them.
void PlanReader::readPhases() {
    std::vector<char> isTaken(plan.tasks.size());
    for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end) {
        if (plan.ends[end].extreme != Extreme::first) continue;
        std::vector<int> tasks;
        for (int task = 0; task < plan.size(); ++task) {
            if (!costs->isOneOf(variableOf(works[plan.size() + end].start.side), task)) continue;
            int& lag = plan.lags[plan.timeOf(end)][SmallPlan::startOf(task)];
            lag = std::max(lag, 0); // no order speaks of a fixed start
            if (lag == 0) tasks.push_back(task);
        }
        const auto isLoose = [&](int task) { return isTaken[task] || plan.lasts[task] == SmallPlan::Lasts::earlier; };
        if (std::any_of(tasks.begin(), tasks.end(), isLoose)) continue;
        for (const int task : tasks) isTaken[task] = true;
        plan.ends[end].tasks = std::move(tasks);
    }
}

} // namespace interval
