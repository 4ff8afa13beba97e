/*
 * Gathers the tasks of a solver's statements as works, with the kinds of resources that each may
 * need, and lists the teams that could do each work. The constructor reads the statements; ask()
 * then sorts the absences, looks for modes, combines places into teams and tries each team in the
 * core, keeping the bounds that follow. Kinds index counts and absences, and works index places
 * and always, so these have to grow together. Tasks and crews that don't fit the picture are left
 * out.
 */
#include "interval/solver/smallplans/Crews.h"
#include "interval/solver/smallplans/SmallPlan.h"
#include "interval/solver/statements/Capacity.h"
#include "interval/solver/statements/NoOverlap.h"
#include "interval/solver/statements/Pools.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <map>
#include <set>

namespace interval {

namespace {
constexpr std::size_t mostTeams = 700; // of all tasks
constexpr int nobody = Pools::nobody;

bool counts(const Core& core, const Task& task) { return surelyUsed(core, task) && core.low(task.duration) > 0; }
bool isFixed(const Core& core, const Task& task) { return core.fixed(task.start) && core.fixed(task.duration); }
// Exact only when start and duration are fixed, so callers test isFixed first. The end itself no
// longer belongs to the absence.
Absence absenceOf(const Core& core, const Task& task) {
    return {core.low(task.start), core.low(task.start) + core.low(task.duration)};
}
} // namespace

Crews::Crews(const Core& core) {
    for (const auto& statement : core.statements()) // first, as these know who does what
        if (const auto* pools = dynamic_cast<const Pools*>(statement.get())) add(core, *pools);
    const auto isMoment = [&](const Task& task) { return core.fixed(task.duration) && core.low(task.duration) == 1; };
    std::vector<const std::vector<Task>*> moments; // may be all that some tasks need of a machine
    for (const auto& statement : core.statements()) {
        if (const auto* machine = dynamic_cast<const NoOverlap*>(statement.get())) {
            const std::vector<Task>& tasks = machine->members().tasks;
            if (std::all_of(tasks.begin(), tasks.end(), isMoment))
                moments.push_back(&tasks);
            else
                add(core, tasks, 1);
        }
        // The limit may still be open; its upper bound rules out nothing that could yet be
        // allowed.
        if (const auto* crew = dynamic_cast<const Capacity*>(statement.get()))
            add(core, crew->members(), core.high(crew->limit()));
    }
    // These come last, as addHeldAtStart recognises only works that other statements have entered.
    // A list that it refuses is treated as an ordinary machine.
    for (const std::vector<Task>* tasks : moments)
        if (!addHeldAtStart(core, *tasks)) add(core, *tasks, 1);
    areHeldAtStart.resize(counts.size());
}

// Its number. The same task may be told by several statements. None where one of them holds only a part of its time.
std::optional<int> Crews::find(const Task& task) {
    const auto isSame = [&](const Work& work) { return work.start == task.start; };
    const auto found = std::find_if(works.begin(), works.end(), isSame);
    if (found != works.end() && found->finish != task.finish) return {};
    if (found != works.end()) return static_cast<int>(found - works.begin());
    works.push_back({task.start, task.finish, task.duration, {}});
    places.emplace_back();
    always.emplace_back();
    return static_cast<int>(works.size()) - 1;
}

void Crews::add(const Core& core, const Pools& pools) {
    const int before = static_cast<int>(counts.size());
    counts.resize(counts.size() + static_cast<std::size_t>(pools.resourceCount()), 1);
    absences.resize(counts.size());
    countSharers(core, pools, before);
    for (const PoolUse& use : pools.members()) {
        const Value lowest = core.low(use.choice);
        const auto [first, last] = pools.placesOf(core, use);
        const bool maybeBeyond = core.high(use.choice) > last; // who chooses that takes nobody
        if (lowest < 0 || last < 1 || maybeBeyond || !interval::counts(core, use.task)) continue;
        // The choice is settled here, as it can't go beyond last either. Such a task needs no
        // planning; it just takes its resource away for a while, unless it shares it.
        if (isFixed(core, use.task) && lowest == last) {
            if (!use.shares) absences[before + pools.resourceAt(use, last)].push_back(absenceOf(core, use.task));
            continue;
        }
        if (works.size() > SmallPlan::mostTasks) return;
        // kinds[i] has to belong to the choice lowest + i, as formTeams counts on it: for choices
        // 0 to 2, the kinds are nobody and then two resources.
        Place place{use.choice, lowest, {}, use.shares};
        if (lowest == 0) place.kinds.push_back(nobody);
        for (Value choice = first; choice <= last; ++choice)
            place.kinds.push_back(before + pools.resourceAt(use, choice));
        if (const std::optional<int> work = find(use.task)) places[*work].push_back(std::move(place));
    }
}

// Somebody whom several tasks may share is like a crew: each of them takes one, who needs him alone takes all.
void Crews::countSharers(const Core& core, const Pools& pools, int before) {
    for (const PoolUse& use : pools.members()) {
        if (!use.shares || core.low(use.choice) < 0 || !interval::counts(core, use.task)) continue;
        const auto [first, last] = pools.placesOf(core, use);
        for (Value choice = first; choice <= last; ++choice) ++counts[before + pools.resourceAt(use, choice)];
    }
    // The counts came in as 1, so one is taken off again: three sharers give 4 - 1 = 3, and
    // without any it stays 1.
    for (auto count = counts.begin() + before; count != counts.end(); ++count) *count = std::max(*count - 1, 1);
}

void Crews::add(const Core& core, const std::vector<Task>& tasks, Value capacity) {
    constexpr Value largestCrew = 10; // of a larger one only so many count as can work at once
    std::map<int, Value> amounts;     // by work
    Value least = valueLimit;
    for (const Task& task : tasks) {
        const Value amount = core.low(task.amount);
        if (!interval::counts(core, task) || isFixed(core, task) || amount <= 0) continue;
        if (works.size() > SmallPlan::mostTasks) return;
        if (const std::optional<int> work = find(task)) amounts[*work] += amount;
    }
    for (const auto& [work, amount] : amounts) least = std::min(least, amount);
    // The size is tested first, because isKnown reads the two smallest entries and so needs two
    // works.
    if (amounts.size() < 2 || isKnown({amounts.begin(), amounts.end()}, capacity)) return;
    // A large crew is counted in works instead of units: with capacity 100 and a least amount of
    // 30, 3 can work at once, and each takes 1. A small one keeps its units: with capacity 4,
    // amounts 3 and 2 stay as they are.
    const bool isLarge = capacity > largestCrew;
    const Value units = isLarge ? capacity / least : capacity;
    if (units > largestCrew) return;
    const int kind = static_cast<int>(counts.size());
    counts.push_back(static_cast<int>(units));
    absences.emplace_back();
    for (const auto& [work, amount] : amounts)
        always[work].push_back({kind, isLarge ? 1 : static_cast<int>(std::min(amount, units))});
    // With capacity 5 and a least amount of 2, a fixed task of 4 leaves 1, so the crew is away for
    // everybody. One that leaves enough for some work is ignored.
    for (const Task& task : tasks) // beside which none of the others can run
        if (interval::counts(core, task) && isFixed(core, task) && capacity - core.low(task.amount) < least)
            absences[kind].push_back(absenceOf(core, task));
}

// False: these tasks are over then.
bool Crews::addHeldAtStart(const Core& core, const std::vector<Task>& tasks) {
    std::vector<std::pair<int, Value>> amounts;
    bool goesOn = false;
    for (const Task& task : tasks) {
        // find() won't do here: it gives nothing when the finish differs, and it is just such
        // works that go on after their moment.
        const auto isSame = [&](const Work& work) { return work.start == task.start; };
        const auto found = std::find_if(works.begin(), works.end(), isSame);
        if (found == works.end() || !interval::counts(core, task)) continue;
        goesOn = goesOn || found->finish != task.finish;
        amounts.push_back({static_cast<int>(found - works.begin()), 1});
    }
    if (!goesOn) return false;
    // True, though nothing is added, so that the constructor doesn't enter the list as an ordinary
    // machine.
    if (amounts.size() < 2 || isKnown(amounts, 1)) return true;
    for (const auto& [work, amount] : amounts) always[work].push_back({static_cast<int>(counts.size()), 1});
    counts.push_back(1);
    absences.emplace_back();
    areHeldAtStart.resize(counts.size());
    areHeldAtStart.back() = true;
    return true;
}

// It follows from who takes part in these tasks anyway.
bool Crews::isKnown(const std::vector<std::pair<int, Value>>& amounts, Value capacity) const {
    std::set<int> all;
    std::vector<std::size_t> together;
    bool isCovered = true;
    for (const auto& [work, amount] : amounts) {
        // Only the first kind can be nobody, so it alone shows whether the place may stay empty.
        const auto isSurelyAlone = [](const Place& place) { return !place.shares && place.kinds[0] != nobody; };
        const auto alone = std::count_if(places[work].begin(), places[work].end(), isSurelyAlone);
        together.push_back(static_cast<std::size_t>(alone));
        isCovered = isCovered && alone >= amount;
        for (const Place& place : places[work]) all.insert(place.kinds.begin(), place.kinds.end());
    }
    all.erase(nobody);
    std::sort(together.begin(), together.end());
    // The two works that surely take the fewest resources decide: if each takes 2 out of 3, any
    // two have one in common and never run together, whatever the capacity.
    const bool neverTwo = together[0] + together[1] > all.size();
    // Otherwise the resources themselves may keep the limit: if each work has amount 1 and surely
    // takes one of 3 resources, a capacity of 3 can't be exceeded.
    return neverTwo || (isCovered && static_cast<Value>(all.size()) <= capacity);
}

void Crews::sortAbsences() {
    for (std::vector<Absence>& all : absences) {
        std::sort(all.begin(), all.end(), [](const Absence& a, const Absence& b) { return a.begin < b.begin; });
        // Each end becomes the latest so far: absences from 0 to 10 and from 2 to 4 both end at 10
        // then, so isAway has to look at only one.
        for (std::size_t i = 1; i < all.size(); ++i) all[i].end = std::max(all[i].end, all[i - 1].end);
    }
}

// The last absence that begins before the task would be over is the one that ends last.
bool Crews::isAway(const Team& team, Value start, Value finish) const {
    // Relies on sortAbsences, both for the binary search and for the running ends. An absence that
    // ends just when the task starts is no obstacle.
    return std::any_of(team.needs.begin(), team.needs.end(), [&](const Need& need) {
        const std::vector<Absence>& all = absences[need.kind];
        const auto next = std::partition_point(all.begin(), all.end(),
                                               [&](const Absence& absence) { return absence.begin < finish; });
        return next != all.begin() && std::prev(next)->end > start;
    });
}

// False means that there is nothing to plan with: too many teams, a work without any possible
// team, or a core that has stopped. The core is back at its former level in each case.
bool Crews::ask(Core& core) {
    constexpr std::size_t mostBounds = 4'000'000;
    const int level = core.level();
    sortAbsences();
    findModes(core);
    std::size_t teams = 0;
    for (int i = 0; i < static_cast<int>(works.size()); ++i) {
        if (!formTeams(i)) return false;
        teams += works[i].teams.size();
    }
    // Each team stores a bound for both sides of every variable: 500 teams with 4000 variables are
    // just within the limit.
    if (teams > mostTeams || teams * static_cast<std::size_t>(2 * core.variableCount()) > mostBounds) return false;
    for (Work& work : works) {
        std::erase_if(work.teams, [&](Team& team) {
            Literals chosen;
            for (const auto& [term, value] : team.choices)
                if (!core.fixed(term)) chosen.insert(chosen.end(), {atLeast(term, value), atMost(term, value)});
            const bool isPossible = core.assume(chosen) && core.propagate();
            for (Side side = 0; isPossible && side < 2 * core.variableCount(); ++side)
                team.bounds.push_back(core.bound(side));
            // Needed for impossible teams as well, so that the next one is tried from the same
            // bounds.
            core.backTo(level);
            return !isPossible;
        });
        if (work.teams.empty() || core.stopped()) return false;
    }
    return true;
}

// Few values, and a rule ties them to how long some task takes. Numbers come first: a truth may only stand for one.
std::vector<Variable> Crews::possibleModes(const Core& core) const {
    constexpr Value mostValues = 8;
    constexpr std::size_t mostAsked = 100;
    std::set<Variable> durations, others, found;
    for (const Work& work : works) {
        if (!core.fixed(work.duration)) durations.insert(variableOf(work.duration.side));
        others.insert({variableOf(work.start.side), variableOf(work.finish.side)});
    }
    if (durations.empty()) return {};
    for (const std::vector<Place>& own : places)
        for (const Place& place : own) others.insert(variableOf(place.choice.side));
    const auto isOfDuration = [&](Literal l) { return durations.count(variableOf(l.side)) > 0; };
    for (const Clauses::Place place : core.clauses().all()) {
        const Clause& clause = core.clauses()[place];
        if (std::none_of(clause.begin(), clause.end(), isOfDuration)) continue;
        for (const Literal l : clause) {
            const Variable x = variableOf(l.side);
            // A difference below 8 means up to 8 values. Starts, finishes and choices of places
            // are no modes; the choices are already part of the teams.
            if (!core.fixed(x) && core.high(x) - core.low(x) < mostValues && !isOfDuration(l) && others.count(x) == 0)
                found.insert(x);
        }
    }
    std::vector<Variable> all(found.begin(), found.end());
    std::stable_partition(all.begin(), all.end(), [&](Variable x) { return core.kind(x) == Kind::integer; });
    all.resize(std::min(all.size(), mostAsked));
    return all;
}

// A variable with whose values it is known how long one task takes, and no other.
void Crews::findModes(Core& core) {
    const int level = core.level();
    modes.resize(works.size());
    for (const Variable x : possibleModes(core)) {
        std::vector<int> decided;
        // Works that have a mode aren't asked again, so the first variable that fits is kept.
        for (int i = 0; i < static_cast<int>(works.size()); ++i)
            if (!modes[i] && !core.fixed(works[i].duration)) decided.push_back(i);
        for (Value value = core.low(x); value <= core.high(x) && !decided.empty(); ++value) {
            const bool isPossible = core.assume(Literals{atLeast(x, value), atMost(x, value)}) && core.propagate();
            // An impossible value says nothing against a work, but a possible one strikes out
            // those whose duration it leaves open. Of two works, if each value of x fixes only the
            // first one's duration, just that one remains and x becomes its mode.
            if (isPossible) std::erase_if(decided, [&](int work) { return !core.fixed(works[work].duration); });
            // Has to come before the loop reads core.high(x) again, which the assumption may have
            // lowered.
            core.backTo(level);
        }
        if (decided.size() == 1) modes[decided[0]] = {x, core.low(x), core.high(x)};
    }
}

bool Crews::formTeams(int work) {
    std::vector<Team>& teams = works[work].teams;
    // Begins with one team of the needs that don't depend on a choice and multiplies it place by
    // place: 3 kinds and then 2 give up to 6 teams.
    teams = {{always[work], {}, {}}};
    for (const auto& [choice, first, kinds, shares] : places[work]) {
        std::vector<Team> larger;
        for (const Team& team : teams)
            for (std::size_t i = 0; i < kinds.size(); ++i) {
                // Nobody is never entered as a need, so several places may stay empty. A resource
                // that is already in the team can be taken again only by sharing, and its need
                // then stays at 1.
                const auto isHere = [&](const Need& need) { return need.kind == kinds[i]; };
                const auto here = std::find_if(team.needs.begin(), team.needs.end(), isHere);
                const bool isNew = here == team.needs.end();
                if (!isNew && (!shares || here->count == counts[kinds[i]])) continue; // one of the places has him alone
                larger.push_back(team);
                if (isNew && kinds[i] != nobody)
                    larger.back().needs.push_back({kinds[i], shares ? 1 : counts[kinds[i]]});
                larger.back().choices.push_back({choice, first + static_cast<Value>(i)});
            }
        teams = std::move(larger);
        if (teams.size() > mostTeams) return false;
    }
    for (Team& team : teams) std::sort(team.needs.begin(), team.needs.end());
    // Each value of the mode makes a team of its own, so 4 teams and 3 values give 12. This
    // product isn't limited here; ask() tests the total.
    if (const std::optional<Mode>& mode = modes[work]) {
        std::vector<Team> all;
        for (const Team& team : teams)
            for (Value value = mode->first; value <= mode->last; ++value) {
                all.push_back(team);
                all.back().choices.push_back({term(mode->variable), value});
            }
        teams = std::move(all);
    }
    return true;
}

// Adds a work without duration that starts and finishes at the given variable, with a single team
// that needs nobody and has the core's present bounds. It gets no entry in places and always, so
// it has to come after ask(), which reads both for each work.
void Crews::add(const Core& core, Variable end) {
    Team nobody;
    for (Side side = 0; side < 2 * core.variableCount(); ++side) nobody.bounds.push_back(core.bound(side));
    works.push_back({term(end), term(end), core.constant(0), {std::move(nobody)}});
}

} // namespace interval
