#pragma once

#include "scheduler/model/model.h"
#include "scheduler/session/TQXRange.h"

#include <array>
#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <unordered_map>

// When resources, discretes and pools are taken.
//
// A change of the model only marks what was calculated as out of date; the next question calculates it anew for all
// objects of a kind, by one sorted sweep over the parts of the jobs that use each of them. The worker of a search may
// make changes while a window asks: what a window holds is replaced only when it asks again.
class TQXRanges {
public:
    enum Kind { resources, discretes, pools, kindCount };

    explicit TQXRanges(const IQXSession& session) : session(session) {}

    void calculate(Kind kind, bool on);
    bool isCalculated(Kind kind) const { return calculated[kind]; }

    // A change of an object of that type.
    void follow(TQXObjectType type) { type == otSolution ? ++solutionChanges : ++projectChanges; }
    void projectChanged() { ++projectChanges; }

    // Null when that kind isn't calculated or the object is not in the project.
    const IQXResourceRanges* get(const IQXResource& resource, const IQXSolution* solution) const;
    const IQXDiscreteRanges* get(const IQXDiscrete& discrete, const IQXSolution* solution) const;
    const IQXPoolRanges* get(const IQXResourcePool& pool) const;

private:
    template <class Ranges>
    struct Table {
        unsigned projectState = 0, solutionState = 0; // the changes that it knows; the first change is number 1
        std::unordered_map<const IQXObject*, std::unique_ptr<Ranges>> ranges;
    };
    template <class Ranges>
    using Tables = std::map<TUid, Table<Ranges>>; // by solution, nil for the project as it stands

    template <class Ranges, class Fill>
    const Ranges* find(Kind kind, Tables<Ranges>& tables, const IQXObject& object, const IQXSolution* solution,
                       Fill fill) const;
    void fillResources(Table<TQXResourceRanges>& table, const IQXSolution* solution) const;
    void fillDiscretes(Table<TQXDiscreteRanges>& table, const IQXSolution* solution) const;
    void fillPools(Table<TQXPoolRanges>& table) const;

    const IQXSession& session;
    std::array<std::atomic<bool>, kindCount> calculated{};
    std::atomic<unsigned> projectChanges = 1, solutionChanges = 1;
    mutable std::mutex mutex;
    mutable Tables<TQXResourceRanges> resourceTables;
    mutable Tables<TQXDiscreteRanges> discreteTables;
    mutable Tables<TQXPoolRanges> poolTables;
};
