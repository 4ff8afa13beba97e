/*
 * Finds what a plan costs at least when orders may be broken for a price, by dynamic programming
 * over sets of tasks. The constructor sorts ways by kinds of people, and kinds whose costs run
 * alike share a table, their pace. solve() turns prices into costs of starts, places what needs
 * nobody, lets fill() find what each set costs one person and divide() share the sets out, and
 * then walks back through the tables for ways and times. Each call overwrites these tables, so the
 * steps have to keep this order.
 */
#include "interval/solver/smallplans/SoloWork.h"
#include <bit>
#include <limits>
#include <numeric>

namespace interval {

static constexpr Value impossible = LeastCost::impossible, dearest = impossible / 2; // as others may earn something
static constexpr int ever = std::numeric_limits<int>::max();

// By kind: how long each of them is busy, or for ever where it is open who does some task.
static std::vector<double> loadsOf(const SmallPlan& plan) {
    std::vector<double> loads(plan.counts.size());
    for (const SmallPlan::Task& task : plan.tasks)
        for (const std::vector<Need>& crew : task.crews)
            for (const Need& need : crew) {
                const bool isSure = std::all_of(task.crews.begin(), task.crews.end(), [&](const auto& other) {
                    return std::find(other.begin(), other.end(), need) != other.end();
                });
                // A need that all crews share comes up once in each, hence the division by their
                // number. Where 2 of 3 people work for 6 moments and there are two crews, each
                // adds 2, which makes 4 in all.
                loads[need.kind] +=
                    isSure ? need.count * task.ways[0].duration / (1.0 * plan.counts[need.kind] * task.crews.size())
                           : HUGE_VAL;
            }
    return loads;
}

// Of those who do a task together, only who has the most to do counts here. The others are helpers.
static const Need& chiefOf(const std::vector<Need>& crew, const std::vector<double>& loads) {
    return *std::max_element(crew.begin(), crew.end(),
                             [&](const Need& a, const Need& b) { return loads[a.kind] < loads[b.kind]; });
}

bool SoloWork::suits(const SmallPlan& plan) {
    constexpr double mostSplits = 3e7; // of sets among people
    const std::vector<double> loads = loadsOf(plan);
    bool hasChoice = false, hasHelpers = false, waysDiffer = false;
    // Grows like the work of divide(), where each person tries all splits. 4 people and 14 tasks
    // make 19 million; a 15th task makes 57 million, which is too many.
    double splits = std::accumulate(plan.counts.begin(), plan.counts.end(), 0);
    for (const SmallPlan::Task& task : plan.tasks) {
        const bool needsNobody = task.crews[0].empty();
        if (!needsNobody) splits *= 3; // a task is in neither part, or in one of them
        for (const std::vector<Need>& crew : task.crews) {
            // The constructor tells by the first crew whether a task needs somebody, so all its
            // crews have to agree on that.
            if (needsNobody != crew.empty()) return false;
            if (needsNobody) continue;
            const auto& [chief, count] = chiefOf(crew, loads);
            const auto isOpen = [&](const Need& need) { return loads[need.kind] == HUGE_VAL; };
            // The tables are about the work of single persons, so one chief has to be enough, and
            // only the chief's kind may be open. The helpers are then the same in all crews.
            if (count > 1 || std::count_if(crew.begin(), crew.end(), isOpen) > 1) return false;
            hasChoice = hasChoice || task.crews.size() > 1 || plan.counts[chief] > 1;
            hasHelpers = hasHelpers || crew.size() > 1;
        }
        for (const SmallPlan::Way& way : task.ways) {
            const auto costs = [](const SmallPlan::Bend& bend) { return bend.cost > 0; };
            waysDiffer = waysDiffer || way.duration != task.ways[0].duration ||
                         std::any_of(way.bends.begin(), way.bends.end(), costs);
        }
    }
    // Helpers don't go with ways that differ, as SoloSchedules counts them by the first way of
    // each task.
    return hasChoice && splits < mostSplits && !(hasHelpers && waysDiffer);
}

SoloWork::SoloWork(const SmallPlan& plan) : plan(plan), loads(loadsOf(plan)) {
    for (int task = 0; task < plan.size(); ++task)
        if (!plan.tasks[task].crews[0].empty()) tasks.push_back(task);
    // Bit i of a set stands for tasks[i], here and in all tables. The sets in later hold what
    // can't start before the task does.
    for (const int first : tasks) {
        later.push_back(0);
        for (std::size_t i = 0; i < tasks.size(); ++i)
            if (plan.lags[SmallPlan::startOf(first)][SmallPlan::startOf(tasks[i])] >= 0) later.back() |= Set{1} << i;
    }
    for (int kind = 0; kind < static_cast<int>(plan.counts.size()); ++kind) addKind(kind);
    for (int task = 0; task < plan.size(); ++task) {
        if (!plan.tasks[task].crews[0].empty()) continue;
        alone.emplace_back();
        for (int way = 0; way < static_cast<int>(plan.tasks[task].ways.size()); ++way)
            addWays(task, way, plan.tasks[task].ways[way].duration, plan.tasks[task].ways[way].bends, alone.back());
    }
    // Ends are handled like tasks that need nobody and take no time, numbered after the real ones.
    for (int end = 0; end < static_cast<int>(plan.ends.size()); ++end)
        addWays(plan.size() + end, 0, 0, plan.ends[end].bends, alone.emplace_back());
    sums.assign(people.size(), std::vector<Value>(std::size_t{1} << tasks.size()));
}

void SoloWork::addKind(int number) {
    Kind kind{0, 0, Ways(tasks.size()), {0}, {}};
    for (std::size_t bit = 0; bit < tasks.size(); ++bit) {
        const auto& [crews, all, isOpen] = plan.tasks[tasks[bit]];
        for (int way = 0; way < static_cast<int>(all.size()); ++way) {
            if (chiefOf(crews[all[way].crew], loads).kind != number) continue;
            addWays(tasks[bit], way, all[way].duration, all[way].bends, kind.ways[bit]);
        }
        if (!kind.ways[bit].empty()) kind.possible |= Set{1} << bit; // within the windows
    }
    if (kind.possible == 0) return;
    kind.pace = paceOf(kind.ways);
    for (std::size_t bit = 0; bit < tasks.size(); ++bit) {
        const Value more = dearerBy(kind.ways[bit], paces[kind.pace].ways[bit]).value_or(0) * fractions;
        // Each task doubles the table: the new half is the old one plus what this task costs more.
        // Extras of 3 and 5 give 0, 3, 5, 8.
        for (std::size_t set = 0; set < std::size_t{1} << bit; ++set) kind.more.push_back(kind.more[set] + more);
    }
    kind.least.resize(kind.more.size());
    people.insert(people.end(), plan.counts[number], static_cast<int>(kinds.size()));
    kinds.push_back(std::move(kind));
}

// Kinds may share a pace if each task that both know costs one of them the same amount more at any
// time. Gaps in the pace are filled from the new kind, so it may know tasks that some of its kinds
// can't do; fill() rules those out.
int SoloWork::paceOf(const Ways& own) {
    const auto isSame = [&](const Pace& pace) {
        for (std::size_t bit = 0; bit < own.size(); ++bit)
            if (!own[bit].empty() && !pace.ways[bit].empty() && !dearerBy(own[bit], pace.ways[bit])) return false;
        return true;
    };
    auto pace = std::find_if(paces.begin(), paces.end(), isSame);
    if (pace == paces.end()) {
        pace = paces.insert(pace, {Ways(tasks.size()), std::vector<LeastCost>(std::size_t{1} << tasks.size())});
        pace->costs[0].setNothing();
    }
    for (std::size_t bit = 0; bit < own.size(); ++bit)
        if (pace->ways[bit].empty()) pace->ways[bit] = own[bit];
    return static_cast<int>(pace - paces.begin());
}

// By the same at any time. Nothing: it depends on that, or some start isn't possible in both ways.
std::optional<Value> SoloWork::dearerBy(const std::vector<int>& own, const std::vector<int>& others) const {
    // Ways are compared by their position, because placeAll() uses a position in the pace to look
    // up the way of the kind.
    if (own.empty() || own.size() != others.size()) return {};
    const Value more = ways[own[0]].costs.lines[0].cost - ways[others[0]].costs.lines[0].cost;
    for (std::size_t i = 0; i < own.size(); ++i) {
        const StartCosts &a = ways[own[i]].costs, &b = ways[others[i]].costs;
        if (!a.isParallelTo(b) || a.lines[0].cost != b.lines[0].cost + more) return {};
    }
    return more;
}

void SoloWork::addWays(int task, int way, int duration, const std::vector<SmallPlan::Bend>& bends,
                       std::vector<int>& numbers) {
    for (const StartCosts& costs : StartCosts::of(bends, duration)) {
        StartCosts possible = costs.within(windowOf(task, duration, plan.windows));
        if (possible.lines.empty()) continue;
        numbers.push_back(static_cast<int>(ways.size()));
        ways.push_back({task, way, std::move(possible)});
    }
}

// Nothing comes back where the windows allow no schedule, or when the search is stopped. The
// schedule points into the ways of this object, so it mustn't outlive them.
std::optional<SoloWork::Schedule> SoloWork::solve(Core& core, const std::vector<SmallPlan::Window>& windows,
                                                  const std::vector<SmallPlan::Order>& orders,
                                                  const std::vector<Value>& prices, long& work) {
    Schedule schedule{
        0, std::vector<const Way*>(plan.tasks.size() + plan.ends.size()), std::vector<int>(plan.times()), {}};
    std::vector<Value> slopes(plan.times());
    // Splits price * (first + lag - second) into a slope for each of the two times and a fixed
    // sum. At a price of 2 and a lag of 5, times of 10 and 12 give 20 - 24 + 10, which is 6 for an
    // order broken for 3.
    for (std::size_t i = 0; i < orders.size(); ++i) {
        const auto& [first, second, lag] = orders[i];
        slopes[first] += prices[i];
        slopes[second] -= prices[i];
        schedule.cost += prices[i] * lag;
    }
    costs.clear();
    for (const Way& way : ways) costs.push_back(costsOf(way, windows, slopes));
    for (const std::vector<int>& own : alone)
        if (!placeAlone(own, schedule)) return {};
    if (people.empty()) return schedule;
    fill(core, work);
    // When stopped, fill() leaves its tables half done, and nothing may be read from them.
    if (core.stopping()) return {};
    divide(work);
    Set left = static_cast<Set>(sums[0].size()) - 1;
    if (sums.back()[left] > dearest) return {};
    // The sums don't tell who got which set, so sets are tried until one gives the sum again. One
    // of them must, as divide() took the least of just these. The first person gets what is left.
    for (std::size_t person = people.size(); person-- > 0;) {
        const Kind& kind = kinds[people[person]];
        Set own = left;
        if (person > 0) {
            const std::vector<Value>& others = sums[person - 1];
            own &= kind.possible;
            while (kind.least[own] + others[left & ~own] != sums[person][left]) own = (own - 1) & left & kind.possible;
        }
        placeAll(kind, own, schedule);
        left &= ~own;
    }
    return schedule;
}

double SoloWork::steepest() const {
    double sum = 0;
    // Of each task and end only the steepest line of all its ways counts, as a schedule uses just
    // one of them.
    std::vector<Value> most(plan.tasks.size() + plan.ends.size());
    for (const Way& way : ways)
        for (const CostLine& line : way.costs.lines) most[way.task] = std::max(most[way.task], std::abs(line.slope));
    for (const Value slope : most) sum += static_cast<double>(slope);
    return sum;
}

// ---- what each set of tasks costs

SmallPlan::Window SoloWork::windowOf(int task, int duration, const std::vector<SmallPlan::Window>& windows) const {
    SmallPlan::Window window = windows[startOf(task)];
    if (task >= plan.size()) return window;
    const auto [first, last] = windows[SmallPlan::finishOf(task)];
    // Starts from 0 to 10 and finishes from 8 to 12 leave starts from 3 to 7 for a duration of 5.
    window.narrow({first - duration, last - duration});
    return window;
}

StartCosts SoloWork::costsOf(const Way& way, const std::vector<SmallPlan::Window>& windows,
                             const std::vector<Value>& prices) const {
    StartCosts costs = way.costs.within(windowOf(way.task, way.costs.duration, windows));
    const Value ofFinish = way.task < plan.size() ? prices[SmallPlan::finishOf(way.task)] : 0;
    const Value sum = ofFinish + prices[startOf(way.task)];
    // A start at s pays its own price times s, and that of the finish times s + duration. So both
    // prices go into the slope, and the duration adds a fixed sum.
    for (auto& [begin, cost, slope] : costs.lines) {
        cost = cost * fractions + sum * begin + ofFinish * costs.duration;
        slope = slope * fractions + sum;
    }
    return costs;
}

// Takes each task that can be the last one of a set, and tells what all cost `with` it.
template <class Action>
void SoloWork::forLastOf(const Pace& pace, Set set, const Action& action) {
    // A task can't be the last one if another in the set has to come later. The costs of the set
    // without it must be known by now. There is just one object `with`, overwritten for each way,
    // so the action has to use it at once.
    for (Set left = set; left != 0; left &= left - 1) {
        const int last = std::countr_zero(left);
        const Set before = set & ~(Set{1} << last);
        if ((later[last] & before) != 0 || !pace.costs[before].exists()) continue;
        for (std::size_t way = 0; way < pace.ways[last].size(); ++way) {
            with.set(pace.costs[before], costs[pace.ways[last][way]]);
            action(last, way);
        }
    }
}

void SoloWork::fill(Core& core, long& work) {
    constexpr Set atOnce = 64; // then it is asked whether the search is stopped
    // A set without one of its tasks has a smaller number, so going up by number finds all that it
    // builds on ready.
    for (Pace& pace : paces)
        for (Set set = 1; set < pace.costs.size(); ++set) {
            if (set % atOnce == 0 && core.stopped()) return;
            LeastCost& least = pace.costs[set];
            least.clear();
            forLastOf(pace, set, [&](int, std::size_t) {
                least.lowerTo(with);
                work -= with.length();
            });
        }
    for (Kind& kind : kinds)
        for (Set set = 0; set < kind.least.size(); ++set) {
            // The table of the pace may have a cost for tasks that this kind can't do, so possible
            // is asked as well.
            const LeastCost& least = paces[kind.pace].costs[set];
            kind.least[set] =
                (set & ~kind.possible) == 0 && least.exists() ? least.ever() + kind.more[set] : impossible;
        }
}

// ---- who does what

void SoloWork::divide(long& work) {
    constexpr long splitsPerStep = 20;
    long splits = 0;
    const Set all = static_cast<Set>(sums[0].size()) - 1;
    sums[0] = kinds[people[0]].least;
    for (std::size_t person = 1; person < people.size(); ++person) {
        const Kind& kind = kinds[people[person]];
        const std::vector<Value>& others = sums[person - 1];
        // From the last person only the sum for all tasks is wanted; those before need one for
        // each set.
        for (Set set = person + 1 == people.size() ? all : 1; set <= all; ++set) {
            const Set possible = set & kind.possible;
            Value least = others[set];
            // Walks through all sets within possible but the empty one, for which others[set]
            // stands already. With bits 0 and 2 these are 5, 4 and 1.
            for (Set own = possible; own != 0; own = (own - 1) & possible)
                least = std::min(least, kind.least[own] + others[set & ~own]);
            sums[person][set] = least;
            splits += 1L << std::popcount(possible);
        }
    }
    work -= splits / splitsPerStep;
}

// From the last one on.
void SoloWork::placeAll(const Kind& kind, Set set, Schedule& schedule) {
    schedule.cost += kind.least[set];
    // Each round takes the task that had best be last of those left, with the soonest finish at
    // that cost. The others must be over when it starts: a finish at 20 and a duration of 6 leave
    // them until 14.
    for (int until = ever, next = -1; set != 0;) {
        Value least = impossible;
        int finish = 0, best = 0, bit = 0;
        forLastOf(paces[kind.pace], set, [&](int last, std::size_t way) {
            const Value cost = with.by(until);
            if (cost >= least) return;
            least = cost;
            finish = with.soonest(until);
            best = kind.ways[last][way];
            bit = last;
        });
        place(best, finish, schedule);
        until = finish - ways[best].costs.duration;
        if (next >= 0) schedule.inTurn.push_back({tasks[bit], next});
        next = tasks[bit];
        set &= ~(Set{1} << bit);
    }
}

// False: it can't be done.
bool SoloWork::placeAlone(const std::vector<int>& own, Schedule& schedule) {
    LeastCost nothing;
    nothing.setNothing();
    Value least = impossible;
    // A cheaper way overwrites what place() noted for the one before. Without any possible way,
    // least stays impossible.
    for (const int way : own) {
        with.set(nothing, costs[way]);
        if (with.ever() >= least) continue;
        least = with.ever();
        place(way, with.soonest(ever), schedule);
    }
    schedule.cost += least;
    return least < impossible;
}

void SoloWork::place(int number, int finish, Schedule& schedule) const {
    const Way& way = ways[number];
    schedule.ways[way.task] = &way;
    schedule.times[startOf(way.task)] = finish - way.costs.duration;
    if (way.task < plan.size()) schedule.times[SmallPlan::finishOf(way.task)] = finish;
}

} // namespace interval
