#include "interval/solver/smallplans/PlanDates.h"
#include "interval/solver/smallplans/SmallPlan.h"
#include "interval/solver/statements/Stock.h"
#include <numeric>

namespace interval {

PlanDates::PlanDates(const Core& core, const Crews& crews, const TaskCosts& costs, const Lags& lags,
                     const std::vector<char>& stretches, int tasks, Length length, Value latestTied)
    : core(core), works(crews.works), costs(costs), lags(lags), tasks(tasks) {
    bool hasJumps = false;
    std::vector<std::vector<Value>> waits;
    for (const Work& work : works) waits.push_back(datesToWaitFor(work));
    const auto forAll = [&](auto action) {
        for (int i = 0; i < static_cast<int>(works.size()); ++i)
            for (const Team& team : works[i].teams) {
                const Value shortest = team.low(works[i].duration), longest = team.high(works[i].duration);
                action(i, team, shortest);
                if (stretches[i] && longest > shortest) action(i, team, longest);
            }
    };
    forAll([&](int i, const Team& team, Value duration) {
        const Value earliest = team.low(works[i].start), latest = team.high(works[i].start);
        if (duration == team.low(works[i].duration))
            unit = std::gcd(unit, duration);
        else
            longestDurations.push_back(duration);
        first = std::min(first, earliest);
        last = std::max(last, earliest);
        end = std::max(end, latest + duration);
        others.push_back(earliest);
        addDates(waits[i], earliest, latest, others);
        const CostCurve curve = costs.of(i, team, duration);
        const Value longer = stretches[i] ? team.high(works[i].duration) - duration : 0; // it may reach a bend so, too
        for (const Value bend : costs.bentDurations(i, team))
            if (bend > duration && bend < duration + longer) unit = std::gcd(unit, bend);
        std::vector<Value> inside = curve.bends(); // where the cost is straight up to the end, that is no bend
        std::erase_if(inside, [&](Value bend) { return bend >= latest + longer; });
        addDates(inside, earliest, latest + longer, bends);
        const std::vector<Value> jumps = curve.jumps();
        hasJumps = hasJumps || !jumps.empty();
        addDates(jumps, earliest, latest, others);
        for (const Need& need : team.needs)
            for (const Absence& absence : crews.absences[need.kind])
                addDates({absence.begin - duration, absence.end}, earliest, latest, others);
    });
    waitForFallingCosts(forAll);
    last = std::max(last, std::min(latestTied, last + length.ofAll));
    // After the last date, a task that waits for nothing may as well start earlier: so all is over in that time.
    end = std::min(end, last + length.ofAll);
    if (costs.isLengthOfPhase() && bends.empty() && !hasJumps) beginAnywhere(length);
}

// If nothing has to be over too early for that, the phase can as well lie behind the last date and all that was left
// out. So the plan begins there, and the phase with it, but for tasks that may come before.
void PlanDates::beginAnywhere(Length length) {
    const Value begin = last + length.ofOthers;
    const auto isLimited = [&](const Work& work) {
        return std::any_of(work.teams.begin(), work.teams.end(),
                           [&](const Team& team) { return team.high(work.start) < begin + 2 * length.ofAll; });
    };
    if (std::any_of(works.begin(), works.end(), isLimited)) return;
    for (int phase = tasks; phase < static_cast<int>(works.size()); ++phase)
        for (int task = 0; task < tasks; ++task)
            if (costs.favours(phase, TaskCosts::Time::start, true) &&
                lags[SmallPlan::startOf(phase)][SmallPlan::startOf(task)] < 0)
                roomBefore = length.ofAll;
    areAnywhere = true;
    first = last = begin;
    end = begin + roomBefore + length.ofAll;
    others.clear();
}

// Some cost may get ever lower. That ends where another one that has to follow rises by as much: a phase begins as late
// as it may, but what counts is how long it takes.
template <class ForAll>
void PlanDates::waitForFallingCosts(const ForAll& forAll) {
    std::vector<Value> slopes(works.size(), valueLimit), latest(works.size());
    forAll([&](int i, const Team& team, Value duration) {
        const CostCurve curve = costs.of(i, team, duration);
        slopes[i] = std::min(slopes[i], curve.at(last + 2, 0) - curve.at(last + 1, 0));
        latest[i] = std::max(latest[i], team.high(works[i].start));
    });
    for (std::size_t i = 0; i < works.size(); ++i) {
        if (slopes[i] >= 0) continue;
        const auto& later = lags[SmallPlan::startOf(static_cast<int>(i))];
        std::size_t other = 0;
        while (other < works.size() &&
               (later[SmallPlan::startOf(static_cast<int>(other))] < 0 || slopes[other] + slopes[i] < 0))
            ++other;
        if (other < works.size())
            slopes[other] += slopes[i];
        else
            last = std::max(last, latest[i]);
    }
}

// When something arrives in a stock, or a rule speaks of the start: the plan doesn't know why, but the task may have to
// wait for that.
std::vector<Value> PlanDates::datesToWaitFor(const Work& work) const {
    std::vector<Value> dates;
    for (const auto& statement : core.statements())
        if (const auto* stock = dynamic_cast<const Stock*>(statement.get()))
            for (const Supply& supply : stock->arrivals()) dates.push_back(core.low(supply.time));
    for (const Clauses::Place place : core.clauses().all())
        for (const Literal l : core.clauses()[place])
            if (core.clauses()[place].permanent && l.side == work.start.side)
                dates.push_back(l.bound + work.start.offset);
    return dates;
}

void PlanDates::addDates(const std::vector<Value>& dates, Value earliest, Value latest, std::vector<Value>& to) {
    for (const Value date : dates) {
        if (date <= earliest || date > latest) continue;
        if (date < latest) to.push_back(date);
        last = std::max(last, date);
    }
}

} // namespace interval
