/*
 * Calculates when resources, discretes and pools are taken, and answers from tables that are kept
 * until something changes. A question goes through find, which drops outdated tables and has a
 * missing one filled for all objects of the kind. The fill methods split jobs into sure and
 * possible parts with forEachPart and feed these to one Sweep for each object, which turns them
 * into ranges. Resources add up Uses, discretes and pools add up Amount, and a Sweep starts a new
 * range where the meaning of the sum changes.
 */
#include "scheduler/session/TQXRanges.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <vector>

// The order of the tests matters: free comes first, so nothing taken from a capacity of 0 is free
// and not full. With a fixed capacity of 5, an amount of 3 to 4 is within, 3 to 5 may be full, 3
// to 7 may be overused and 6 to 7 is overused.
TQXDiscreteState TQXDiscreteRange::getState(const TIValue& capacity) const {
    const TIInt limit = capacity.asIInt();
    if (amount.lo == 0 && amount.hi == 0) return dsFree;
    if (limit.lo == limit.hi && amount.lo == limit.lo && amount.hi == limit.lo) return dsFull;
    if (amount.lo > limit.hi) return dsOverused;
    if (amount.hi < limit.lo) return dsWithin;
    return amount.hi == limit.lo ? dsMaybeFull : dsMaybeOverused;
}

// Unlike a discrete, a pool is not told to be perhaps full: at level 5, an amount of 2 to 5 is
// within, 5 to 5 is full and 2 to 6 may be overused.
TQXPoolState TQXPoolRange::getState(int level) const {
    if (amount.lo == 0 && amount.hi == 0) return psFree;
    if (amount.lo == level && amount.hi == level) return psFull;
    if (amount.hi <= level) return psWithin;
    return amount.lo > level ? psOverused : psMaybeOverused;
}

namespace {

// A stretch in which a job surely runs, or may run.
struct Part {
    int begin, end;
    bool sure;
};

TIInt timeOf(const IQXJob& job, JobSlot slot, const IQXSolution* solution) {
    return valueIn(solution, *job.getSlots().getAt(slot)).asIInt();
}

// A start of 2 to 4 and a finish of 7 to 9 give a possible part from 2 to 4, a sure one from 4 to
// 7 and a possible one from 7 to 9. When both times are fixed, the possible parts are empty and
// left out.
template <class Take>
void forEachPart(const IQXJob& job, const IQXSolution* solution, Take take) {
    const TIInt start = timeOf(job, startSlot, solution), finish = timeOf(job, finishSlot, solution);
    const auto takePart = [&](int begin, int end, bool sure) {
        if (begin < end) take(Part{begin, end, sure});
    };
    // The job may be over before its latest start, so no moment is sure: a start of 2 to 6 and a
    // finish of 5 to 9 give one possible part from 2 to 9.
    if (finish.lo < start.hi) {
        takePart(start.lo, finish.hi, false);
        return;
    }
    takePart(start.lo, start.hi, false);
    takePart(start.hi, finish.lo, true);
    takePart(finish.lo, finish.hi, false);
}

// Adds up what begins and ends at each point of time, and makes one range for each stretch in which the sum means the
// same. The first range begins at minus infinity; a last one stands at infinity and ends at 0.
template <class Sum>
class Sweep {
public:
    void add(int begin, int end, const Sum& what) {
        changes.push_back({begin, what, true});
        changes.push_back({end, what, false});
    }

    template <class Ranges, class MakeRange>
    std::unique_ptr<Ranges> run(int infinity, MakeRange makeRange) {
        // Changes at the same time may come in any order, as they are all summed before the
        // meaning is looked at.
        std::sort(changes.begin(), changes.end(), [](const Change& a, const Change& b) { return a.time < b.time; });
        auto ranges = std::make_unique<Ranges>();
        Sum sum{};
        int begin = -infinity;
        auto meaning = sum.meaning();
        for (auto change = changes.begin(); change != changes.end();) {
            const int time = change->time;
            for (; change != changes.end() && change->time == time; ++change)
                sum.add(change->what, change->begins ? 1 : -1);
            // Where a use of 2 ends at 7 and another use of 2 begins at 7, the sum means the same
            // as before, and the range goes on across 7.
            if (sum.meaning() == meaning) continue;
            // A change at or before minus infinity has no stretch in front of it; it only sets the
            // meaning with which the first range starts.
            if (time > begin) ranges->append(makeRange(meaning, begin, time));
            meaning = sum.meaning();
            begin = std::max(time, -infinity);
            if (time >= infinity) break;
        }
        if (begin < infinity) ranges->append(makeRange(meaning, begin, infinity));
        ranges->append(makeRange(Sum{}.meaning(), infinity, 0));
        return ranges;
    }

private:
    struct Change {
        int time;
        Sum what;
        bool begins;
    };
    std::vector<Change> changes;
};

// How many jobs use a resource in each way.
struct Uses {
    // Each shared way stands right behind its exclusive one, because fillResources adds 1 to get
    // from one to the other.
    enum Way { sureExclusive, sureShared, maybeExclusive, maybeShared, wayCount };
    std::array<int, wayCount> count{};

    void add(const Uses& other, int sign) {
        for (int way = 0; way < wayCount; ++way) count[way] += sign * other.count[way];
    }
    // What one more use in a way makes of a state; after a few equal uses nothing changes any more.
    TQXResourceState meaning() const {
        static constexpr int next[wayCount][8] = {
            {1, 3, 7, 7, 7, 7, 7, 7}, {2, 3, 2, 3, 7, 7, 7, 7}, {4, 6, 6, 3, 6, 7, 6, 7}, {5, 6, 2, 3, 4, 5, 6, 7}};
        int state = rsFree;
        // The ways are applied in a fixed order, so the state depends on the counts alone and not
        // on which job was added first.
        for (int way = 0; way < wayCount; ++way)
            for (int i = std::min(count[way], 8); i > 0; --i) state = next[way][state];
        return TQXResourceState(state);
    }
};

// How much is taken, at least and at most.
struct Amount {
    // Wider than int, so that sums stay exact: two uses of 2000000000 make 4000000000, which is
    // shown as 2147483646, and when one of them ends, 2000000000 is left.
    std::int64_t lo = 0, hi = 0;

    static Amount of(const TIInt& taken, bool sure) {
        // What may be taken may also not be, so the amount is widened to reach 0: 3 to 5 becomes 0
        // to 5, and -4 to -2 becomes -4 to 0.
        return sure ? Amount{taken.lo, taken.hi} : Amount{std::min(taken.lo, 0), std::max(taken.hi, 0)};
    }
    void add(const Amount& other, int sign) {
        lo += sign * other.lo;
        hi += sign * other.hi;
    }
    struct Meaning {
        int lo, hi;
        bool operator==(const Meaning&) const = default;
        operator TIInt() const { return {lo, hi}; }
    };
    Meaning meaning() const { return {clamp(lo), clamp(hi)}; }

private:
    static int clamp(std::int64_t value) {
        constexpr std::int64_t most = std::numeric_limits<int>::max() - 1;
        return int(std::clamp(value, -most, most));
    }
};

} // namespace

void TQXRanges::calculate(Kind kind, bool on) {
    const std::lock_guard lock(mutex);
    calculated[kind] = on;
}

template <class Ranges, class Fill>
const Ranges* TQXRanges::find(Kind kind, Tables<Ranges>& tables, const IQXObject& object, const IQXSolution* solution,
                              Fill fill) const {
    if (!calculated[kind]) return nullptr;
    const std::lock_guard lock(mutex);
    // Read before the filling: a change that comes in meanwhile leaves the table with an older
    // number, and the next question fills it anew.
    const unsigned projectState = projectChanges, solutionState = solutionChanges;
    // Solutions come and go with every search; the ranges of those that went go, too.
    std::erase_if(tables, [=](const auto& entry) {
        const auto& [of, known] = entry;
        // The table of the project itself has an empty ID and outlasts changes of solutions; the
        // table of a solution goes with either kind of change.
        return known.projectState != projectState || (!of.isEmpty() && known.solutionState != solutionState);
    });
    const auto [place, isNew] = tables.try_emplace(solution ? solution->getID() : TUid());
    Table<Ranges>& table = place->second;
    if (isNew) {
        fill(table, solution);
        // Set only after the filling: if that throws, the table keeps 0, which differs from the
        // counters that start at 1, so the next question drops it.
        table.projectState = projectState;
        table.solutionState = solutionState;
    }
    const auto found = table.ranges.find(&object);
    // The table stays the owner. The pointer is good until a later question of the same kind finds
    // a change and erases the table.
    return found == table.ranges.end() ? nullptr : found->second.get();
}

const IQXResourceRanges* TQXRanges::get(const IQXResource& resource, const IQXSolution* solution) const {
    return find(resources, resourceTables, resource, solution,
                [this](auto& table, const IQXSolution* of) { fillResources(table, of); });
}

const IQXDiscreteRanges* TQXRanges::get(const IQXDiscrete& discrete, const IQXSolution* solution) const {
    return find(discretes, discreteTables, discrete, solution,
                [this](auto& table, const IQXSolution* of) { fillDiscretes(table, of); });
}

const IQXPoolRanges* TQXRanges::get(const IQXResourcePool& pool) const {
    return find(pools, poolTables, pool, nullptr, [this](auto& table, const IQXSolution*) { fillPools(table); });
}

// A usage of a pool counts for the resources chosen, and for all of the pool while none is.
void TQXRanges::fillResources(Table<TQXResourceRanges>& table, const IQXSolution* solution) const {
    std::unordered_map<const IQXObject*, Sweep<Uses>> sweeps;
    for (const IQXJob& job : session.getProject().getJobs()) {
        // For a refined solution the usages come from the job itself, as they do for the project;
        // another solution is asked for its own.
        const bool asStored = !solution || solution->isRefined();
        const IQXObjectContainer<IQXResourceUsage>* usages = asStored ? &job.getResources() : solution->findUsages(job);
        if (!usages || usages->getCount() == 0) continue;
        std::map<const IQXObject*, bool> exclusive; // a later usage of the same resource counts
        for (const IQXResourceUsage& usage : *usages) {
            const auto note = [&](const IQXObjectContainer<IQXResource>& used) {
                for (const IQXResource& resource : used) exclusive[&resource] = usage.isExclusive();
            };
            if (usage.getType() == rutResource) {
                if (usage.getResource())
                    exclusive[dynamic_cast<const IQXResource*>(usage.getResource())] = usage.isExclusive();
            } else if (usage.getResources().getCount() > 0) {
                note(usage.getResources());
            } else if (const auto* pool = dynamic_cast<const IQXResourcePool*>(usage.getResource())) {
                note(pool->getResources());
            }
        }
        // The usages were gathered by resource first, so a job that names a resource twice counts
        // once for it.
        forEachPart(job, solution, [&](const Part& part) {
            for (const auto& [resource, isExclusive] : exclusive) {
                Uses one;
                one.count[(part.sure ? Uses::sureExclusive : Uses::maybeExclusive) + !isExclusive] = 1;
                sweeps[resource].add(part.begin, part.end, one);
            }
        });
    }
    // A resource that no job uses gets an empty sweep here, which still gives one free range up to
    // infinity and the closing one.
    for (const IQXResource& resource : session.getProject().getResources())
        table.ranges[&resource] = sweeps[&resource].run<TQXResourceRanges>(
            session.getIntInf(),
            [](TQXResourceState state, int begin, int end) { return new TQXResourceRange(state, begin, end); });
}

void TQXRanges::fillDiscretes(Table<TQXDiscreteRanges>& table, const IQXSolution* solution) const {
    for (const IQXDiscrete& discrete : session.getProject().getDiscretes()) {
        Sweep<Amount> sweep;
        for (const IQXDiscreteUsage& usage : discrete.getDiscreteUsages()) {
            if (!usage.getJob()) continue;
            const IQXVariable* variable = usage.getType() == dutVariable ? usage.getConsumptionVariable() : nullptr;
            if (usage.getType() == dutVariable && !variable) continue;
            // A value that the solution has for the usage goes before the usage's own; where a
            // variable gives the amount, neither counts.
            const TIValue* found = solution ? solution->findObject(usage) : nullptr;
            const TIValue& value = found ? *found : usage.getConsumptionValue();
            const TIInt amount = (variable ? valueIn(solution, *variable) : value).asIInt();
            forEachPart(*usage.getJob(), solution,
                        [&](const Part& part) { sweep.add(part.begin, part.end, Amount::of(amount, part.sure)); });
        }
        table.ranges[&discrete] =
            sweep.run<TQXDiscreteRanges>(session.getIntInf(), [](TIInt amount, int begin, int end) {
                return new TQXDiscreteRange(amount, begin, end);
            });
    }
}

void TQXRanges::fillPools(Table<TQXPoolRanges>& table) const {
    for (const IQXResourcePool& pool : session.getProject().getResourcePools()) {
        Sweep<Amount> sweep;
        for (const IQXResourceUsage& usage : pool.getResourceUsages()) {
            if (!usage.getJob()) continue;
            // The quantity is fixed: 3 counts as 3 to 3 in a sure part and as 0 to 3 in a possible
            // one.
            const TIInt amount{usage.getQuantity(), usage.getQuantity()};
            forEachPart(*usage.getJob(), nullptr,
                        [&](const Part& part) { sweep.add(part.begin, part.end, Amount::of(amount, part.sure)); });
        }
        table.ranges[&pool] = sweep.run<TQXPoolRanges>(
            session.getIntInf(), [](TIInt amount, int begin, int end) { return new TQXPoolRange(amount, begin, end); });
    }
}
