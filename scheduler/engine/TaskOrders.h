#pragma once

#include "scheduler/engine/Values.h"

#include <functional>
#include <optional>
#include <unordered_set>
#include <vector>

// The orders of tasks that a model keeps apart. With the choices of resources, they are what a narrowed solution
// decides.
class TaskOrders {
public:
    struct Use {
        uir_task task;
        bool isExclusive = true;       // others may share it with each other
        std::vector<unsigned> choices; // it is used only when one of these has the value `place`; none: always
        int place = 0;
    };
    using Machine = std::vector<Use>; // all uses of one resource

    void Add(std::function<Machine()> machine) { machines_.push_back(std::move(machine)); } // asked when it is needed
    void Clear() { machines_.clear(); }
    bool IsEmpty() const { return machines_.empty(); }

    using Starts = std::unordered_set<unsigned>; // tell tasks from each other

    // Puts the orders that a solution has into the model, without those of some tasks. They hold while a boolean does
    // (0: always).
    void Follow(unsigned model, const Values& values, const Snapshot& solution, unsigned condition,
                const Starts* without = nullptr) const;

    // The tasks whose order with any other the model's current values leave open; not all when stopped.
    Starts FindOpen(unsigned model, const std::function<bool()>& stops) const;

    // Puts a boolean into the model for each two tasks whose order its current values leave open, or only for those of
    // some tasks with all, and answers them. Nothing: stopped, or there are more than `most`.
    std::optional<std::vector<unsigned>> Make(unsigned model, const std::function<bool()>& stops,
                                              const Starts* only = nullptr) const;
    static constexpr std::size_t most = 30'000;

private:
    std::vector<std::function<Machine()>> machines_;
};
