/*
 * Keeps tasks that choose the same resource from overlapping, by moving their bounds, dropping an
 * optional one or pushing a choice off the end of its range. After posting, watchAll tags each use
 * with its index, and propagate finds these in touched: few are compared one by one, many go
 * through compareAll, which filters by resource and leaves the verdict to compare. From there
 * follow orders two tasks and chooseAnother moves a choice. When tree search starts, prepareTree
 * may hand the work to NoOverlap machines; hasMachines and someShare then tell propagate, mayMeet
 * and branch what is left to do here.
 */
#include "interval/solver/statements/Pools.h"
#include "interval/solver/statements/FullPool.h"
#include "interval/solver/statements/tasks.h"
#include <algorithm>
#include <map>
#include <utility>

namespace interval {

namespace {

// Both limits are compared with counts kept as doubles, so a huge number of pairs can't overflow
// them.
constexpr double mostPairs = 100'000;   // of tasks that may choose the same resource: a machine has a boolean for each
constexpr double mostMixedPairs = 1000; // of which one shares it: each is a machine of its own

void addUse(Literals& because, const Task& task) {
    if (task.used.exists()) because.push_back(task.used);
}

// Needs a fixed choice: its low value is stated from both sides, and the upper half would be false
// if the range were still open. A choice of 3 gives at least 3 and at most 3.
void addChoice(const Core& core, Literals& because, const PoolUse& use) {
    if (isConstant(use.choice)) return;
    const Value choice = core.low(use.choice);
    because.insert(because.end(), {atLeast(use.choice, choice), atMost(use.choice, choice)});
}

// Why the first can't be over when the second starts.
void addMisfit(const Core& core, Literals& because, const Task& first, const Task& second) {
    // The finish is cited just as late as the misfit needs: with a start by 10 and a finish of 15
    // at the earliest, the reason says at least 11, which holds in more cases.
    const Value latest = core.high(second.start);
    because.push_back(atMost(second.start, latest));
    because.push_back(atLeast(first.finish, latest + 1));
}

// Touching is allowed: a finish of 10 and a start of 10 fit. True means that the order is still
// possible, not that it holds.
bool fits(const Core& core, const Task& first, const Task& second) {
    return core.low(first.finish) <= core.high(second.start);
}

// A literal that holds exactly if all of them do; noLiteral: always.
Literal joined(Core& core, Literals all) {
    // What is already true adds nothing and goes first, so an empty rest means always, and one
    // false literal stands for the whole. A new boolean is made just for two or more open ones.
    std::erase_if(all, [&core](Literal l) { return core.isTrue(l); });
    const auto fails = std::find_if(all.begin(), all.end(), [&core](Literal l) { return core.isFalse(l); });
    if (all.empty()) return noLiteral;
    if (fails != all.end()) return *fails;
    if (all.size() == 1) return all[0];
    // The clauses run both ways. For a and b they are (~both, a), (~both, b) and (both, ~a, ~b).
    const Literal both = holds(core.newBoolean());
    Literals otherwise{both};
    for (Literal l : all) {
        core.addClause({~both, l});
        otherwise.push_back(~l);
    }
    core.addClause(std::move(otherwise));
    return both;
}

} // namespace

Pools::Pools(std::vector<std::vector<int>> all, std::vector<PoolUse> users)
    : pools(std::move(all)), uses(std::move(users)) {
    rank = Rank::orders;
    cost = static_cast<int>(uses.size());
    // Resource numbers are used as indexes, so there is a place for each number up to the highest:
    // pools {0, 4} and {2} give 5.
    for (const auto& pool : pools)
        for (int resource : pool) resources = std::max(resources, resource + 1);
    ends.resize(resources);
    for (const PoolUse& use : uses) someShare = someShare || use.shares;
}

void Pools::watchAll(Core& core) {
    for (int i = 0; i < static_cast<int>(uses.size()); ++i) {
        std::vector<Side> sides;
        for (Term t : {uses[i].task.start, uses[i].task.finish, uses[i].choice}) addSides(sides, t);
        // Watched only on the side where the task comes to be used: being left out gives the
        // others no new reason to move.
        if (uses[i].task.used.exists()) sides.push_back(uses[i].task.used.side);
        watch(core, *this, std::move(sides), i);
    }
}

// ---- propagation

bool Pools::propagate(Core& core) {
    if (hasMachines && !someShare) return true;
    const bool isFirst = !std::exchange(hasRun, true); // fixed tasks never move: they are compared only then
    const bool manyMoved = touched.size() > LastEnds::fewMoved;
    // One direction finds who is pushed to a later time, the other who is pushed to an earlier
    // one, so both must run before the pairs below can be skipped.
    if ((isFirst || manyMoved) && !(compareAll(core, false) && compareAll(core, true))) return false;
    if (manyMoved) return true;
    for (int i : touched)
        for (const PoolUse& other : uses)
            if (&other != &uses[i] && mayMeet(uses[i], other) && !compare(core, uses[i], other)) return false;
    return true;
}

// Time runs forward or backward, where a task starts at minus its finish.
bool Pools::compareAll(Core& core, bool backward) {
    // A task from 3 to 5 runs from -5 to -3 backward, and its latest start there is minus its
    // earliest finish. So one loop serves both directions.
    const auto start = [&](const PoolUse& use) { return core.low(backward ? -use.task.finish : use.task.start); };
    const auto finish = [&](const PoolUse& use) { return core.low(backward ? -use.task.start : use.task.finish); };
    const auto latest = [&](const PoolUse& use) { return core.high(backward ? -use.task.finish : use.task.start); };
    const int count = static_cast<int>(uses.size());

    std::vector<std::vector<int>> takers(resources);
    // Only a task that surely takes part and whose resource is known can push others. Optional
    // ones and open choices are checked against these below.
    for (int i = 0; i < count; ++i)
        if (const int resource = resourceOf(core, uses[i]); resource != nobody && surelyUsed(core, uses[i].task))
            takers[resource].push_back(i);
    for (int resource = 0; resource < resources; ++resource) {
        auto& [alone, all] = ends[resource];
        alone.clear();
        all.clear();
        // A sharing use must keep clear of those in `alone`, any other use of everyone in `all`.
        // That is why those that don't share are entered in both.
        for (int i : takers[resource]) {
            all.add(i, latest(uses[i]), finish(uses[i]));
            if (!uses[i].shares) alone.add(i, latest(uses[i]), finish(uses[i]));
        }
        alone.sort();
        all.sort();
    }
    for (int i = 0; i < count; ++i) {
        // Stopping early is no failure: what was set so far holds.
        if (core.stopped()) return true;
        const PoolUse& use = uses[i];
        const auto rivals = [&](int resource) -> const LastEnds& {
            return use.shares ? ends[resource].alone : ends[resource].all;
        };
        if (const int own = resourceOf(core, use); own != nobody) {
            // A quick test on the sorted ends. Where it finds something, compare reads the bounds
            // afresh for each taker, as earlier rounds of this loop may have moved them.
            if (!rivals(own).pushes(i, start(use), finish(use))) continue;
            for (int other : takers[own])
                if (other != i && mayMeet(use, uses[other]) && !compare(core, use, uses[other])) return false;
        } else if (!core.fixed(use.choice)) {
            // An open choice is a range, from which a value can be taken only at its ends: of 2 to
            // 6, just 2 and 6 are tried.
            for (Value choice : {core.low(use.choice), core.high(use.choice)}) {
                const int resource = resourceAt(use, choice);
                if (resource == nobody) continue;
                const LastEnds::End* end = rivals(resource).before(finish(use));
                if (end && end->last > latest(use) && !compare(core, use, uses[end->task])) return false;
            }
        }
    }
    return true;
}

bool Pools::compare(Core& core, const PoolUse& a, const PoolUse& b) const {
    const bool abFits = fits(core, a.task, b.task), baFits = fits(core, b.task, a.task);
    // While either order can still hold, no bound, choice or presence follows from the pair.
    if (abFits && baFits) return true;
    const int resourceA = resourceOf(core, a), resourceB = resourceOf(core, b);
    if (resourceA == nobody && resourceB == nobody) return true;
    for (const PoolUse* use : {&a, &b})
        if (use->task.used.exists() && core.isFalse(use->task.used)) return true;
    // One sure task can force an optional one out, but two uncertain ones decide nothing.
    const bool usedA = surelyUsed(core, a.task), usedB = surelyUsed(core, b.task), overlap = !abFits && !baFits;
    if (!usedA && !usedB) return true;

    if (core.fixed(a.choice) && core.fixed(b.choice)) {
        if (resourceA != resourceB) return true;
        Literals same;
        for (const PoolUse* use : {&a, &b}) addChoice(core, same, *use);
        // If neither order fits, the first follow asks for a start beyond the latest one and so
        // fails. Otherwise the one whose opposite order is impossible does the work.
        if (usedA && usedB) return follow(core, a.task, b.task, same) && follow(core, b.task, a.task, same);
        if (!overlap) return true;
        // Both misfits together prove the overlap; with equal choices and the presence of the sure
        // task they rule the optional one out.
        addMisfit(core, same, a.task, b.task);
        addMisfit(core, same, b.task, a.task);
        addUse(same, usedA ? a.task : b.task);
        return core.set(~(usedA ? b : a).task.used, same);
    }
    if (!overlap || !usedA || !usedB) return true;
    // Here one choice is fixed to a resource and the other is open: two fixed ones were handled
    // above, and without a known resource the method has returned.
    return resourceA != nobody ? chooseAnother(core, a, b) : chooseAnother(core, b, a);
}

// If the second no longer fits before the first, it follows it.
bool Pools::follow(Core& core, const Task& first, const Task& second, const Literals& same) const {
    if (fits(core, second, first)) return true;
    Literals because = same;
    addUse(because, first);
    addUse(because, second);
    // Say the second can't be over before 12 and the first starts by 10: then the first goes
    // first. If it ends at 8 at the earliest and the second starts by 20, the second's start
    // becomes at least 8 and the first's finish at most 20.
    addMisfit(core, because, second, first);
    // Both conclusions share the reasons up to here. Each adds the one bound that pushes it, so
    // that of the first is cut off before the second is explained.
    const std::size_t common = because.size();
    const Value end = core.low(first.finish), start = core.high(second.start);
    because.push_back(atLeast(first.finish, end));
    if (!core.set(atLeast(second.start, end), because)) return false;
    because.resize(common);
    because.push_back(atMost(second.start, start));
    return core.set(atMost(first.finish, start), because);
}

bool Pools::chooseAnother(Core& core, const PoolUse& known, const PoolUse& other) const {
    const int taken = resourceOf(core, known);
    const Value lowest = core.low(other.choice), highest = core.high(other.choice);
    // If both ends name the taken resource, the lower one moves now. The choice is open, so its
    // range has at least two values and one step can't empty it.
    const bool atLow = resourceAt(other, lowest) == taken;
    if (!atLow && resourceAt(other, highest) != taken) return true;
    // The end of the range belongs to the reason: that place 2 is taken gives at least 3 only
    // together with at least 2.
    Literals because{atLow ? atLeast(other.choice, lowest) : atMost(other.choice, highest)};
    addChoice(core, because, known);
    addUse(because, known.task);
    addUse(because, other.task);
    addMisfit(core, because, known.task, other.task);
    addMisfit(core, because, other.task, known.task);
    return core.set(atLow ? atLeast(other.choice, lowest + 1) : atMost(other.choice, highest - 1), because);
}

// ---- tree search

bool Pools::prepareTree(Core& core) {
    if (hasMachines) return true;
    if (!haveRoomInPhases(core)) return false;
    std::vector<double> rivals(resources);
    // Visits each place that a use may still choose. The test of `shares` sits in the loop
    // condition, so uses of the other kind get no round at all.
    const auto forCandidates = [&](bool shares, auto action) {
        for (const PoolUse& use : uses) {
            const auto [first, last] = placesOf(core, use);
            for (Value choice = first; use.shares == shares && choice <= last; ++choice) action(use, choice);
        }
    };
    double pairs = 0, mixedPairs = 0;
    // Each candidate counts those before it on its resource: four of them give 0 + 1 + 2 + 3 = 6
    // pairs. The next pass needs the totals left in `rivals`, so the order of the two matters.
    forCandidates(false, [&](const PoolUse& use, Value choice) { pairs += rivals[resourceAt(use, choice)]++; });
    forCandidates(true, [&](const PoolUse& use, Value choice) { mixedPairs += rivals[resourceAt(use, choice)]; });
    // With too many pairs hasMachines stays false, and propagate and branch go on as before.
    if (pairs > mostPairs) return true;

    const auto candidates = [&](bool shares) {
        std::vector<std::vector<Task>> tasks(resources);
        forCandidates(shares, [&](const PoolUse& use, Value choice) {
            // Each copy of the task gets a literal that holds if the task takes part and chose
            // just this place. A task with three places left has three copies, of which at most
            // one counts.
            Literals taken{atLeast(use.choice, choice), atMost(use.choice, choice)};
            addUse(taken, use.task);
            std::vector<Task>& machine = tasks[resourceAt(use, choice)];
            machine.push_back(use.task);
            machine.back().used = joined(core, std::move(taken));
        });
        return tasks;
    };
    const std::vector<std::vector<Task>> alone = candidates(false);
    for (const std::vector<Task>& machine : alone)
        if (!postNoOverlap(core, machine)) return false;
    hasMachines = true;
    // With too many mixed pairs someShare stays true, and propagate goes on keeping these pairs
    // apart, which mayMeet then singles out.
    if (someShare && mixedPairs <= mostMixedPairs) {
        const std::vector<std::vector<Task>> sharing = candidates(true);
        for (int resource = 0; resource < resources; ++resource)
            for (const Task& a : alone[resource])
                for (const Task& b : sharing[resource])
                    if (!postNoOverlap(core, {a, b})) return false;
        someShare = false;
    }
    decidesByOrders = !someShare;
    postFullPool(core);
    return true;
}

bool Pools::takesOneAlone(const Core& core, const PoolUse& use) const {
    // Both ends must lie between 1 and the pool's size, so that whatever value is chosen names a
    // place.
    const bool isSure = core.low(use.choice) > 0 && core.high(use.choice) <= static_cast<Value>(pools[use.pool].size());
    return isSure && !use.shares && surelyUsed(core, use.task);
}

// All that lies between two times, of which one follows soon after the other, like the ends of a phase. Where that is
// more than its resources can do, a search that puts tasks in order would try all orders, wherever the phase begins.
bool Pools::haveRoomInPhases(const Core& core) const {
    // Keeps the sum of work from overflowing: the test below lets at most 100,000 uses through,
    // and 100,000 times 2^40 is about 1.1e17, far below 2^63.
    constexpr Value longest = Value{1} << 40;
    const std::span<const Precedence> orders = core.precedences();
    const auto limits =
        std::count_if(orders.begin(), orders.end(), [](const Precedence& order) { return order.lag < 0; });
    if (limits == 0 || static_cast<double>(limits) * static_cast<double>(uses.size()) > mostPairs) return true;
    std::map<std::pair<Side, Side>, Value> lags;
    // An order says that `to` is at least `from` plus the lag, so of several for one pair the
    // largest lag is the tightest. One with a condition may not hold and proves nothing here.
    for (const Precedence& order : orders) {
        if (order.condition.exists()) continue;
        Value& lag = lags.try_emplace({order.from, order.to}, order.lag).first->second;
        lag = std::max(lag, order.lag);
    }
    // Finds direct orders, not chains of them. With a lag of 3 from x to y, x + 2 is known to be
    // no later than y, as 2 <= 0 + 3.
    const auto isOrdered = [&](Term first, Term second) {
        if (first.side == second.side) return first.offset <= second.offset;
        const auto order = lags.find({first.side, second.side});
        return order != lags.end() && first.offset <= second.offset + order->second;
    };
    for (const auto& [sides, lag] : lags) {
        if (lag >= 0) continue;
        // A lag of -10 says that the end is at most the beginning plus 10: a phase of length 10.
        const Term end{sides.first, 0}, begin{sides.second, 0};
        std::vector<char> isNeeded(resources);
        Value work = 0;
        for (const PoolUse& use : uses) {
            if (!isOrdered(begin, use.task.start) || !isOrdered(use.task.finish, end)) continue;
            if (!takesOneAlone(core, use)) continue;
            work += std::clamp<Value>(core.low(use.task.duration), 0, longest);
            const auto [first, last] = placesOf(core, use);
            for (Value choice = first; choice <= last; ++choice) isNeeded[resourceAt(use, choice)] = true;
        }
        // Compares the rounded-up share of each resource with the phase. Two resources do 20 units
        // of work in a phase of 10: 20 gives 19 / 2 = 9 and passes, 21 gives 10 and fails. Work
        // above zero means that some use has marked its places, so the count isn't zero.
        if (work > 0 && (work - 1) / std::count(isNeeded.begin(), isNeeded.end(), true) >= -lag) return false;
    }
    return true;
}

void Pools::postFullPool(Core& core) const {
    std::vector<Task> tasks;
    std::vector<char> isNeeded(resources);
    for (const PoolUse& use : uses) {
        // Leaves out uses whose start is fixed, or whose duration is open or zero. The resources
        // counted are those that the remaining uses may choose.
        if (!takesOneAlone(core, use) || core.fixed(use.task.start)) continue;
        if (!core.fixed(use.task.duration) || core.low(use.task.duration) <= 0) continue;
        tasks.push_back(use.task);
        const auto [first, last] = placesOf(core, use);
        for (Value choice = first; choice <= last; ++choice) isNeeded[resourceAt(use, choice)] = true;
    }
    FullPool::post(core, std::move(tasks), static_cast<int>(std::count(isNeeded.begin(), isNeeded.end(), true)));
}

// The first two that overlap where every variable is at its lowest: the later one takes a resource that is free then;
// if none is, one waits for the other, or they choose as they did in the best solution.
Literal Pools::branch(const Core& core, const std::vector<Value>* best) const {
    if (hasMachines && !someShare) return noLiteral;
    std::vector<std::pair<Value, int>> byStart;
    for (int i = 0; i < static_cast<int>(uses.size()); ++i)
        if (holdsAtLowest(core, uses[i].task.used)) byStart.push_back({atLowest(core, uses[i].task.start), i});
    std::sort(byStart.begin(), byStart.end());
    struct Running {
        const PoolUse* use = nullptr;
        Value end = -valueLimit;
    };
    std::vector<Running> alone(resources), all(resources); // the latest to end
    const auto open = [&core](Literal l) { return !core.isTrue(l) && !core.isFalse(l); };
    for (auto [start, i] : byStart) {
        const PoolUse& use = uses[i];
        const Value choice = atLowest(core, use.choice), end = atLowest(core, use.task.finish);
        const int resource = resourceAt(use, choice);
        if (resource == nobody) continue;
        const std::vector<Running>& rivals = use.shares ? alone : all;
        const Running other = rivals[resource];
        // An unused resource ends at -valueLimit, so the first test holds and its null use isn't
        // read. The second lets a task without length pass: 5 to 5 beside one from 5 to 8.
        if (other.end <= start || end <= atLowest(core, other.use->task.start)) {
            for (auto* running : {&alone, &all})
                if ((running == &all || !use.shares) && end >= (*running)[resource].end)
                    (*running)[resource] = {&use, end};
            continue;
        }
        const Value known = isKnown(best, use.choice) ? valueIn(*best, use.choice) : choice;
        if (const Literal l = atLeast(use.choice, known); known > choice && open(l)) return l;
        // Jumps over the places that are still busy at this start. A choice that names no resource
        // is accepted too.
        for (Value next = choice + 1; next <= core.high(use.choice); ++next) {
            const int free = resourceAt(use, next);
            if (free != nobody && rivals[free].end > start) continue;
            if (const Literal l = atLeast(use.choice, next); open(l)) return l;
        }
        // Without a best solution, low plus high orders the starts by the middles of their ranges.
        const auto preferred = [&](const Task& t) {
            return isKnown(best, t.start) ? valueIn(*best, t.start) : core.low(t.start) + core.high(t.start);
        };
        const bool inOrder = preferred(other.use->task) <= preferred(use.task);
        const Literal delays[] = {atLeast(use.task.start, other.end), atLeast(other.use->task.start, end)};
        // The index puts the preferred order first: if the other task is preferred earlier, this
        // one waits for its end, else the other waits for this one. Choices come last, as no free
        // place was found.
        const Literal ways[] = {delays[!inOrder], delays[inOrder], atLeast(use.choice, choice + 1),
                                atLeast(other.use->choice, atLowest(core, other.use->choice) + 1)};
        for (Literal l : ways)
            if (open(l)) return l;
        return noLiteral;
    }
    return noLiteral;
}

bool postPools(Core& core, const std::vector<std::vector<int>>& pools, std::vector<PoolUse> uses) {
    for (const PoolUse& use : uses)
        if (!stateDuration(core, use.task)) return false;
    auto statement = std::make_unique<Pools>(pools, std::move(uses));
    // The reference stays valid, since only the owning pointer is moved. No watches are passed to
    // post: watchAll adds them, with the index of each use.
    Pools& posted = *statement;
    core.post(std::move(statement), {});
    posted.watchAll(core);
    return true;
}

} // namespace interval
